#pragma once

#include <memory>
#include <span>

namespace platform {

/// The machine's loudspeakers.
class SoundOutput {
public:
    virtual ~SoundOutput() = default;

    /// Null on a machine without any. It is asked for so many frames at a time, and is that much late.
    static std::unique_ptr<SoundOutput> open(int channelCount, int sampleRate, int frameCount);

    /// Waits until there is room for the samples. The channels of a frame lie side by side.
    virtual void play(std::span<const float> samples) = 0;
};

} // namespace platform
