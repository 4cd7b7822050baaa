#pragma once

#include "Platform/Settings.h"

#include <string_view>

// How a tree of settings is written down, one line a value. A "%" and two digits stand for what would break a line:
//
//     settings 1
//     key prefs
//     text =Dict
//     text Title=Two%0Alines
//     data Window=00ff
//     end
//     end
//
namespace platform {

/// Nothing when the keys are nested deeper than will be read.
std::optional<std::string> writeSettingsText(const SettingsKey& root);

/// Nothing when the text is cut off, or was not written here.
std::optional<SettingsKey> readSettingsText(std::string_view text);

} // namespace platform
