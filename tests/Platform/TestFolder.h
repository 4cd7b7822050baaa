/*
 * Gives a test a new folder below the system's temporary folder or another parent, and helps to
 * build paths, write, read and count in it.
 */
#pragma once

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <unistd.h>

/// A folder for one test, deleted after it.
class TestFolder {
public:
    explicit TestFolder(const std::filesystem::path& parent = std::filesystem::temp_directory_path()) {
        // mkdtemp puts the real name over the six X in place, so it needs a string that may be
        // written to.
        std::string pattern = parent / "platform-test-XXXXXX";
        _path = mkdtemp(pattern.data());
    }
    ~TestFolder() { std::filesystem::remove_all(_path); }
    // A copy would delete the folder while the other one still uses it.
    TestFolder(const TestFolder&) = delete;

    const std::string& path() const { return _path; }
    std::string operator/(const std::string& name) const { return _path + "/" + name; }

    std::string write(const std::string& name, const std::string& content) const {
        std::ofstream(*this / name, std::ios::binary) << content;
        return *this / name;
    }

    std::string read(const std::string& name) const {
        std::ifstream file(*this / name, std::ios::binary);
        return {std::istreambuf_iterator(file), {}};
    }

    // Counts what lies directly in the folder, not what is in folders below it.
    size_t count() const { return static_cast<size_t>(std::distance(std::filesystem::directory_iterator(_path), {})); }

private:
    std::string _path;
};
