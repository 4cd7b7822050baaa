#pragma once

#include "ZKAudio/SoundFiles/ZKFileCache.h"

class ZKSoundFile;

/// The samples of a sound file that its players need, as floats, in blocks of all channels.
class ZKSoundFileCache : public ZKFileCache {
    ZK_OBJECT(ZKSoundFileCache, ZKFileCache)
public:
    static constexpr int32_t framesPerBlock = 16384;

    /// The file owns the cache, and is not retained.
    ZKSoundFileCache* initWithSoundFile(ZKSoundFile* soundFile);

    int32_t getSampleCount() const { return _sampleCount; }
    /// How often players got silence because a block came too late or could not be read.
    int32_t getDropoutCount() const { return _dropoutCount.load(std::memory_order_relaxed); }

    /// Writes into the log, too, what came too late since the last pass.
    void refill() override;

    // -- On any thread, the audio thread among them. The request may be null.

    /// None for a negative time.
    int64_t countFrames(double seconds) const noexcept;

    /// False for a range outside the sound, which leaves the request as it was.
    bool setRequestRange(ZKFileCacheRequest* request, int64_t start, int64_t count) noexcept;
    /// The same for a range and what lies so many seconds before and after it.
    bool setRequestRange(ZKFileCacheRequest* request, int64_t start, int64_t count, double secondsBefore,
                         double secondsAfter) noexcept;
    void clearRequestRange(ZKFileCacheRequest* request) noexcept;
    /// From a start that is not negative. Beyond the end is silence; false when a block is missing.
    bool readSamples(float* samples, int32_t channel, int64_t start, int32_t count) noexcept;

protected:
    bool loadBlock(int32_t block, std::byte* buffer) override;

private:
    struct Underrun {
        int32_t start;
        int32_t count; ///< 0 for none
    };

    void countUnderrun(int64_t start, int64_t count) noexcept;

    ZKSoundFile* _soundFile = nullptr;
    int32_t _sampleCount = 0;
    int32_t _channelCount = 0;
    double _sampleRate = 0;
    std::atomic<int32_t> _dropoutCount{0};
    std::atomic<Underrun> _lastUnderrun{Underrun{0, 0}}; ///< for the log
};
