#pragma once

#include <optional>
#include <string>

namespace platform {

/// The folder that an environment variable names. Nothing when it names none, or not from the root.
std::optional<std::string> folderIn(const char* variable);

/// Empty when the user has none.
std::string homeFolder();

/// One of the folders that desktop programs share: what the environment variable names, or else the place below the
/// user's home.
std::string userFolder(const char* variable, const char* placeInHome);

} // namespace platform
