#pragma once

#include "ZKAudio/SoundFiles/ZKFileCache.h"

class ZKSoundFile;

/// The samples of a sound file that its players need, as floats, in blocks of all channels.
class ZKSoundFileCache : public ZKFileCache {
    ZK_OBJECT(ZKSoundFileCache, ZKFileCache)
public:
    /// The file owns the cache, and is not retained.
    ZKSoundFileCache* initWithSoundFile(ZKSoundFile* soundFile);

    /// False for a range beyond the end, which leaves the request as it was.
    bool setRequestRange(ZKFileCacheRequest* request, int64_t start, int64_t count);
    void clearRequestRange(ZKFileCacheRequest* request);
    /// Audio thread. False when a block is missing.
    bool readSamples(float* samples, int32_t channel, int64_t start, int32_t count) noexcept;
};
