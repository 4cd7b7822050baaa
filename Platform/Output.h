#pragma once

#include <string_view>

namespace platform {

/// To be called first of all: a program that was started without some standard streams would give their numbers to what
/// it opens next, and print into that.
void provideStandardStreams() noexcept;

/// To the standard output stream, at once. Nothing happens where nobody reads it any more.
void print(std::string_view text) noexcept;

/// From now on whatever this process prints goes to the standard error stream.
bool sendOutputToErrors() noexcept;

} // namespace platform
