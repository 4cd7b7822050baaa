#pragma once

#include <span>
#include <string>
#include <vector>

namespace platform {

/// A shared library that is loaded while the program runs. Letting go of it unloads it.
class Library {
public:
    Library() = default;
    Library(Library&& other) noexcept;
    Library& operator=(Library&& other) noexcept;
    ~Library();

    /// Empty on failure, and the reason, when asked for, in the system's own words.
    static Library open(const std::string& path, std::string* reason = nullptr);

    explicit operator bool() const { return _handle != nullptr; }

    /// Null when the library has nothing of that name.
    void* find(const char* name) const;

private:
    void* _handle = nullptr;
};

/// Whether the file is a library for this machine that offers something under one of the names. Only reads it: nothing
/// of the library runs.
bool offersAnyOf(const std::string& path, std::span<const char* const> names);

/// What this program itself, or a library that it began with, offers under that name; null when there is none.
void* findInProgram(const char* name);

/// Where this machine keeps the effects for all programs: the folders of VST_PATH that exist, or else the usual ones,
/// the user's own first.
std::vector<std::string> sharedEffectsFolders();

} // namespace platform
