#pragma once

#include "tools/Play/DemoPhrase.h"

#include <span>

class Progress;

/// The soundbank that comes with the program: it is made where it is first wanted.
class DemoSoundbank {
public:
    /// Makes it in that folder, unless it is there, and answers its path. It has the date of the program, and is made
    /// anew for another one. Raises std::runtime_error when it cannot be made.
    static std::string provide(const std::string& folder, Progress& progress);
    /// Replaces the file whole.
    static void write(const std::string& path, std::span<const DemoPhrase> phrases, Progress& progress);
};
