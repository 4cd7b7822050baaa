#include "Platform/linux/UserFolders.h"

#include "Platform/linux/System.h"

#include <cstdlib>
#include <pwd.h>
#include <unistd.h>

namespace platform {

std::optional<std::string> folderIn(const char* variable) {
    const char* path = std::getenv(variable);
    return path && *path == '/' ? std::optional(fromSystemPath(path)) : std::nullopt;
}

std::string homeFolder() {
    if (const auto folder = folderIn("HOME"))
        return *folder;
    char texts[4096];
    passwd entry;
    passwd* found = nullptr;
    getpwuid_r(getuid(), &entry, texts, sizeof texts, &found);
    return found ? fromSystemPath(found->pw_dir) : std::string();
}

std::string userFolder(const char* variable, const char* placeInHome) {
    if (const auto folder = folderIn(variable))
        return *folder;
    const std::string home = homeFolder();
    return home.empty() ? home : home + "/" + placeInHome;
}

} // namespace platform
