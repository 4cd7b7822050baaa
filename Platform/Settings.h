#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

// What is remembered from one run to the next, for all programs of this system: two trees of keys that hold values.
// Each tree is one file in the user's configuration folder, or in the folder that the environment variable
// ORVO_SETTINGS_FOLDER names. Names and texts may have any length and hold any character.
namespace platform {

struct SettingsValue {
    enum class Type { text, binary };

    Type type = Type::text;
    std::string bytes;

    bool operator==(const SettingsValue&) const = default;
};

struct SettingsKey {
    std::map<std::string, SettingsValue> values; ///< the key's own value has the empty name
    std::map<std::string, SettingsKey> keys;

    bool operator==(const SettingsKey&) const = default;
};

enum class SettingsRoot { currentUser, localMachine };

/// The names from below the root down to the key.
using SettingsPath = std::vector<std::string>;

/// The key with all below it. Nothing when it does not exist, which `lastError` calls ENOENT, also where the file is
/// damaged; or when the file is there and cannot be read now.
std::optional<SettingsKey> readSettings(SettingsRoot root, const SettingsPath& path);

/// Lets `change` edit the key, which is created when it is missing, and stores the result in one step; nothing is
/// stored when `change` answers false or has changed nothing. Other processes and threads wait meanwhile, so that no
/// change is lost; `change` itself must not come back here. A file that is damaged is first set aside under another
/// name. False when the change was not stored.
bool changeSettings(SettingsRoot root, const SettingsPath& path, const std::function<bool(SettingsKey&)>& change);

/// Deletes the key with all below it. False when there is none, or it cannot be deleted.
bool deleteSettings(SettingsRoot root, const SettingsPath& path);

} // namespace platform
