/*
 * Reads and deletes keys of the platform's settings store, after splitting paths at their
 * backslashes into lists of names. Some functions imply the tree and take a path below it; the
 * others take a whole path, whose first name chooses the tree in ZKRegistryParsePath.
 */
#include "ZKFoundation/System/ZKRegistry.h"

#include "Platform/Errors.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"

#include <cerrno>
#include <sstream>

namespace {

using platform::SettingsKey;
using platform::SettingsPath;
using platform::SettingsRoot;
using platform::SettingsValue;

// Empty names are dropped, so "\Software\\Orvo\" gives the two names "Software" and "Orvo".
SettingsPath splitPath(ZKString* path) {
    SettingsPath names;
    std::istringstream text(path->getUTF8String());
    for (std::string name; std::getline(text, name, '\\');)
        if (!name.empty())
            names.push_back(std::move(name));
    return names;
}

std::string nameOrDefault(ZKString* name) { return name ? name->getUTF8String() : std::string(); }

// Null covers three cases: no such key, no such value in it, or a value that is not text.
ZKString* readText(SettingsRoot root, ZKString* keyPath, ZKString* valueName) {
    const std::optional<SettingsKey> key = platform::readSettings(root, splitPath(keyPath));
    if (!key)
        return nullptr;
    const auto value = key->values.find(nameOrDefault(valueName));
    if (value == key->values.end() || value->second.type != SettingsValue::Type::text)
        return nullptr;
    return ZKString::createWithUTF8String(value->second.bytes);
}

} // namespace

ZKString* ZKRegistryGetStringFromLocalMachine(ZKString* keyPath, ZKString* valueName) {
    return readText(SettingsRoot::localMachine, keyPath, valueName);
}

ZKString* ZKRegistryGetStringFromCurrentUser(ZKString* keyPath, ZKString* valueName) {
    return readText(SettingsRoot::currentUser, keyPath, valueName);
}

bool ZKRegistryDeleteKey(ZKString* keyPath, ZKString* subkeyName) {
    SettingsPath path = splitPath(keyPath);
    path.push_back(nameOrDefault(subkeyName));
    return platform::deleteSettings(SettingsRoot::localMachine, path);
}

// The list is empty, not null, when the key cannot be read.
ZKList* ZKRegistryGetSubkeyNames(ZKString* keyPath) {
    ZKRef<ZKList> names = ZKNew<ZKList>();
    if (const auto key = platform::readSettings(SettingsRoot::localMachine, splitPath(keyPath)))
        for (const auto& [name, subkey] : key->keys)
            names->addObject(ZKString::createWithUTF8String(name));
    return names.autorelease();
}

std::optional<ZKRegistryPath> ZKRegistryParsePath(ZKString* path) {
    SettingsPath names = splitPath(path);
    // The tree and two levels make three names: "HKEY_CURRENT_USER\Software" is refused,
    // "HKEY_CURRENT_USER\Software\Orvo" is taken. This also keeps ZKRegistryDeletePath from
    // deleting a key near the top of a tree.
    if (names.size() < 3)
        return std::nullopt;
    // A copy, because erasing the first name moves the others forward.
    const std::string root = names.front();
    names.erase(names.begin());
    if (root == "HKEY_CURRENT_USER")
        return ZKRegistryPath{SettingsRoot::currentUser, std::move(names)};
    if (root == "HKEY_LOCAL_MACHINE")
        return ZKRegistryPath{SettingsRoot::localMachine, std::move(names)};
    return std::nullopt;
}

int32_t ZKRegistryDeletePath(ZKString* parentPath, ZKString* name) {
    auto path = ZKRegistryParsePath(parentPath);
    // Stands when the parent path cannot be parsed; nothing is deleted then.
    int32_t error = EINVAL;
    if (path) {
        // The name is added whole: a backslash in it does not lead to a deeper level.
        path->names.push_back(name->getUTF8String());
        // The error is fetched directly after the failure, before another call can replace it.
        error = platform::deleteSettings(path->root, path->names) ? 0 : platform::lastError();
    }
    if (error != 0)
        ZKLog("ZKRegistryDeletePath failed for '%s' Error 0x%08x (%d)", name, error, error);
    return error;
}
