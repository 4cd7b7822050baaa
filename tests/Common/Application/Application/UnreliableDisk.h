#pragma once

#include "tests/Platform/Child.h"

#include <filesystem>
#include <optional>
#include <string>

/// The disk on which a folder lies: it may be full, or pulled out.
class UnreliableDisk {
public:
    explicit UnreliableDisk(std::string folder) : _folder(std::move(folder)) {}
    ~UnreliableDisk() { repair(); }
    UnreliableDisk(const UnreliableDisk&) = delete;

    /// No file can become longer than that.
    void fillUp(rlim_t length) { _fullDisk.emplace(length); }
    /// What is saved there meanwhile is hidden when it comes back.
    void pullOut(bool leavesFolder) {
        std::filesystem::rename(_folder, getPlaceAside());
        if (leavesFolder)
            std::filesystem::create_directory(_folder);
    }
    bool isGone() const { return std::filesystem::exists(getPlaceAside()); }
    void repair() {
        _fullDisk.reset();
        if (!isGone())
            return;
        std::filesystem::remove_all(_folder);
        std::filesystem::rename(getPlaceAside(), _folder);
    }

private:
    std::string getPlaceAside() const { return _folder + " (pulled out)"; }

    const std::string _folder;
    std::optional<FullDisk> _fullDisk;
};
