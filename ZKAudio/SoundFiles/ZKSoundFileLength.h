#pragma once

#include <cstdint>

class ZKString;

/// Why that many frames fit into no sound file, whatever its kind; null where they do.
ZKString* ZKSoundFileFindLengthProblem(int64_t frameCount, int32_t channelCount, int32_t sampleFormat);
