#pragma once

#include "Platform/Threads.h"
#include "ZKAudio/Processing/ZKAudioSampleFormat.h"
#include "ZKAudio/Processing/ZKHandOver.h"

#include <atomic>
#include <functional>

/// Samples on their way from the audio thread to a sound file. The audio thread gets empty buffers and gives them back
/// full. While the editing side is held up for long, as by a dialog that an effect has opened, there come to be more of
/// them.
class ZKSoundFileWriteQueue {
public:
    using Write = std::function<void(float* const* channelBuffers, int32_t frameCount)>;

    /// With room for at least so many frames.
    ZKSoundFileWriteQueue(int32_t channelFormat, int32_t framesPerBuffer, int32_t frameCount);
    ~ZKSoundFileWriteQueue();
    ZKSoundFileWriteQueue(const ZKSoundFileWriteQueue&) = delete;
    ZKSoundFileWriteQueue& operator=(const ZKSoundFileWriteQueue&) = delete;

    int32_t getFramesPerBuffer() const { return _framesPerBuffer; }
    int32_t getDropoutCount() const { return _dropoutCount.load(std::memory_order_relaxed); }
    /// Those of `record`.
    int64_t getLostFrameCount() const { return _lostFrameCount.load(std::memory_order_relaxed); }

    /// Audio thread. Takes all samples or, when there is no room for them, none, and counts a dropout.
    bool queue(const float* const* channelBuffers, int32_t frameCount) noexcept;
    /// The same for sound that does not come twice: what is lost becomes silence, so that what follows keeps its time.
    void record(const float* const* channelBuffers, int32_t frameCount) noexcept;

    /// Editing side: hands over what waits, in its order.
    void writeAll(const Write& write);

private:
    void addBuffers();
    void makeRoomUntilEnd();
    void writeWhatFits(const ZKAudioChannels& channels, int32_t frameCount, const Write& write);

    struct Buffer {
        ZKAudioChannels channels;
        int32_t frameCount = 0;
        int64_t silentFrameCount = 0; ///< before these frames
    };

    const int32_t _channelFormat;
    const int32_t _channelCount;
    const int32_t _framesPerBuffer;
    const int32_t _usualBufferCount;
    std::atomic<int32_t> _dropoutCount{0};
    std::atomic<int64_t> _lostFrameCount{0};
    int64_t _missingFrameCount = 0; ///< the audio thread's: lost since the last frames that were taken
    const ZKAudioChannels _silence;
    std::atomic<int32_t> _freeBufferCount{0};
    ZKMailbox<Buffer> _buffers;
    ZKMailbox<Buffer>::Letters _freeBuffers; ///< those that the audio thread holds
    platform::Event _end;
    platform::Thread _roomMaker;
};
