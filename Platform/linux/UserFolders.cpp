#include "Platform/linux/UserFolders.h"

#include "Platform/linux/System.h"

#include <cstdlib>
#include <pwd.h>
#include <unistd.h>

namespace platform {

std::string homeFolder() {
    const char* set = std::getenv("HOME");
    if (set && *set == '/')
        return fromSystemPath(set);
    char texts[4096];
    passwd entry;
    passwd* found = nullptr;
    getpwuid_r(getuid(), &entry, texts, sizeof texts, &found);
    return found ? fromSystemPath(found->pw_dir) : std::string();
}

std::string userFolder(const char* variable, const char* placeInHome) {
    const char* set = std::getenv(variable);
    if (set && *set == '/')
        return fromSystemPath(set);
    const std::string home = homeFolder();
    return home.empty() ? home : home + "/" + placeInHome;
}

} // namespace platform
