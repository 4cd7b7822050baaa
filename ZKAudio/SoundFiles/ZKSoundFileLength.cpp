/*
 * Compares a number of frames with the greatest one that fits both a 32-bit byte length and a
 * signed 32-bit frame count.
 */
#include "ZKAudio/SoundFiles/ZKSoundFileLength.h"

#include "ZKAudio/Processing/ZKAudioSampleFormat.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <limits>

// The lengths in their headers have 32 bits.
ZKString* ZKSoundFileFindLengthProblem(int64_t frameCount, int32_t channelCount, int32_t sampleFormat) {
    constexpr int64_t roomForChunks = 1 << 20; // around the sound
    constexpr int64_t greatestLength = std::numeric_limits<uint32_t>::max() - roomForChunks;
    constexpr int64_t greatestFrameCount = std::numeric_limits<int32_t>::max();
    // At least 1, so that no channels cannot cause a division by zero. Frames of 4 bytes allow
    // 4293918719 / 4 = 1073479679 of them; with 1 byte the frame count limits first, at
    // 2147483647.
    const int64_t frameLength = std::max(channelCount * ZKAudioGetBytesPerSample(sampleFormat), 1);
    return frameCount > std::min(greatestLength / frameLength, greatestFrameCount)
               ? "A sound file cannot be longer than 4 GB."_zk
               : nullptr;
}
