#pragma once

#include <string>

namespace platform {

/// The text with each accent in its letter, where there is such a letter. Some systems write "é" as "e" and an accent.
std::string composedText(const std::string& text);

/// The text as those systems write it.
std::string decomposedText(const std::string& text);

} // namespace platform
