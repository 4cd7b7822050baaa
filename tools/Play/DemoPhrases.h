#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <functional>
#include <string>
#include <vector>

/// The sounds of the demo soundbank: loops and voices that somebody recorded, and melodies of our own.
///
/// Each lies at its place in a folder, as a sound file that tells how many beats it lasts.
class DemoPhrases {
public:
    /// Told of each sound before it is made; the numbers begin with 1.
    using Progress = std::function<void(int32_t number, int32_t count, const std::string& name)>;

    /// Such as "Basses/Rolling Bass".
    static std::vector<std::string> getPlaces();
    /// Raises std::runtime_error when one of them cannot be made.
    static void write(const std::string& folder, const Progress& progress);
};
