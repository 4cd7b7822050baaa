/*
 * Loads libraries, finds symbols in them and lists the folders of shared effects. A Library owns
 * its handle and closes it at its end, so what find() returned must not be used longer than that.
 */
#include "Platform/Libraries.h"

#include "Platform/linux/System.h"
#include "Platform/linux/UserFolders.h"

#include <dlfcn.h>

#include <cstdlib>
#include <filesystem>
#include <sstream>
#include <utility>

namespace platform {

Library Library::open(const std::string& path, std::string* reason) {
    Library library;
    // RTLD_NOW lets a library with unresolved functions fail here instead of at a later call.
    library._handle = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!library && reason) {
        const char* error = dlerror();
        *reason = error ? error : "";
    }
    return library;
}

Library::Library(Library&& other) noexcept : _handle(std::exchange(other._handle, nullptr)) {}

Library& Library::operator=(Library&& other) noexcept {
    // The library held before is closed when the other object ends, not here.
    std::swap(_handle, other._handle);
    return *this;
}

Library::~Library() {
    if (_handle)
        dlclose(_handle);
}

void* Library::find(const char* name) const { return _handle ? dlsym(_handle, name) : nullptr; }

// Doesn't see what Library::open() has loaded, as RTLD_LOCAL keeps those symbols private.
void* findInProgram(const char* name) { return dlsym(RTLD_DEFAULT, name); }

std::vector<std::string> sharedEffectsFolders() {
    const char* const chosen = std::getenv("VST_PATH");
    const std::string home = toSystemPath(homeFolder());
    std::istringstream folders(chosen
                                   ? chosen
                                   : home + "/.vst:" + home +
                                         "/.lxvst:/usr/lib/vst:/usr/local/lib/vst:/usr/lib/lxvst:/usr/local/lib/lxvst");
    std::vector<std::string> found;
    std::error_code error; // a folder that can't be read is none
    // "/a::b:/c" gives /a and /c if they are folders; empty and relative entries are dropped.
    for (std::string folder; std::getline(folders, folder, ':');)
        if (folder.starts_with('/') && std::filesystem::is_directory(folder, error))
            found.push_back(fromSystemPath(folder));
    return found;
}

} // namespace platform
