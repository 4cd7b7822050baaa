#pragma once

#include "ZKAudio/Processing/ZKHandOver.h"

#include <atomic>
#include <vector>

/// Samples on their way from the audio thread to a sound file. The audio thread gets empty buffers and gives them back
/// full.
class ZKSoundFileWriteQueue {
public:
    struct Buffer {
        std::vector<std::vector<float>> channels;
        int32_t frameCount = 0;
    };

    ZKSoundFileWriteQueue(int32_t channelCount, int32_t framesPerBuffer, int32_t bufferCount);

    int32_t getFramesPerBuffer() const { return _framesPerBuffer; }
    int32_t getDropoutCount() const { return _dropoutCount.load(std::memory_order_relaxed); }

    /// Audio thread. Takes all samples or, when there is no room for them, none.
    bool queue(const float* const* channelBuffers, int32_t frameCount) noexcept;

    /// Editing side: the buffers that are full, in their order. They are free again with the next call.
    template <class Write>
    void writeAll(Write&& write);

private:
    const int32_t _framesPerBuffer;
    std::atomic<int32_t> _dropoutCount{0};
    std::atomic<int32_t> _freeBufferCount{0};
    ZKMailbox<Buffer> _buffers;
    ZKMailbox<Buffer>::Letters _freeBuffers;
};
