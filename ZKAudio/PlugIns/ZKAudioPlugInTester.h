#pragma once

#include <optional>

/// A program begins with it: when it was started to test a library, that is done, and the answer is its exit code.
/// Nothing when it was started for its own work. See ZKAudioPlugInBinary::testPlugIn.
std::optional<int> ZKAudioRunPlugInTest(int argumentCount, char** arguments);
