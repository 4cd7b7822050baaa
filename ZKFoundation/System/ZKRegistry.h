#pragma once

#include "Platform/Settings.h"
#include "ZKFoundation/ZKForward.h"

#include <optional>

// What is kept from one run to the next, in trees of keys. The names on the way to a key are separated by backslashes.

/// The text of a value, or null when there is none.
ZKString* ZKRegistryGetStringFromLocalMachine(ZKString* keyPath, ZKString* valueName);
ZKString* ZKRegistryGetStringFromCurrentUser(ZKString* keyPath, ZKString* valueName);

/// Deletes a key below the key of the path, with all that it holds. Both lie in the local machine's tree.
bool ZKRegistryDeleteKey(ZKString* keyPath, ZKString* subkeyName);
/// The names of the keys directly below that key of the local machine's tree.
ZKList* ZKRegistryGetSubkeyNames(ZKString* keyPath);

/// A key as the settings store takes it.
struct ZKRegistryPath {
    platform::SettingsRoot root;
    platform::SettingsPath names;
};
/// The key that a whole path names, such as "HKEY_CURRENT_USER\Software\Orvo". Nothing when it begins with no tree
/// or names fewer than two levels below it.
std::optional<ZKRegistryPath> ZKRegistryParsePath(ZKString* path);

/// Deletes the key of that name below the key that a whole path names, with all that it holds. Answers the system's
/// error code, with a line in the log; 0 when it is gone.
int32_t ZKRegistryDeletePath(ZKString* parentPath, ZKString* name);
