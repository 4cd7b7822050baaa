#pragma once

#include <fcntl.h>
#include <filesystem>
#include <string>
#include <unistd.h>

/// A file whose disk has gone: it is not at its place, and whoever has it open can't read it any more. It can come
/// back, but only for those who open it anew.
class LostFile {
public:
    explicit LostFile(const std::string& path) : _path(path) {
        const int unreadable = open("/dev/null", O_WRONLY);
        for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
            std::error_code error; // the folder's own number is gone already
            if (std::filesystem::read_symlink(entry, error) == std::filesystem::canonical(path))
                dup2(unreadable, std::stoi(entry.path().filename()));
        }
        close(unreadable);
        std::filesystem::rename(_path, _path + ".away");
    }
    LostFile(const LostFile&) = delete;

    void comeBack() { std::filesystem::rename(_path + ".away", _path); }

private:
    const std::string _path;
};
