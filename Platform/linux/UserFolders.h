#pragma once

#include <string>

namespace platform {

// Empty when the user has none.
std::string homeFolder();

// One of the folders that desktop programs share: what the environment variable names, or else the place below the
// user's home.
std::string userFolder(const char* variable, const char* placeInHome);

} // namespace platform
