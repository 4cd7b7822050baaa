#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Values/ZKGeometry.h"

struct ZKAudioSampleRing;
struct ZKFileCacheRequest;
class ZKSoundFile;

/// A player of a sound file. What it will play next lies in memory in time, so that the audio thread never waits for
/// the disk.
///
///     ZKSoundFileClient* client = soundFile->addClient();
///     client->requestRange(start, count, secondsBefore, secondsAfter);                     // editing side, at a jump
///     client->fillSampleRing(ring, channel, start, count, secondsBefore, secondsAfter);    // audio thread, each
///     buffer soundFile->removeClient(client);
///
/// The two durations are those of ZKSoundFile::getCachePrefetchDuration and getCacheBufferDuration.
class ZKSoundFileClient : public ZKObject {
    ZK_OBJECT(ZKSoundFileClient, ZKObject)
public:
    /// Null once the client is removed.
    ZKSoundFile* getSoundFile() const { return _soundFile; }

    /// Keeps the beginning of the range in memory, for a loop or a restart. A length of 0 only stores it.
    void setPlayRange(int32_t start, int32_t length, double secondsBefore, double secondsAfter);
    ZKRange getPlayRange() const { return _playRange; }
    /// Has the range in memory when it returns.
    void requestRange(int64_t start, int32_t count, double secondsBefore, double secondsAfter);
    void clearRequests();

    /// Audio thread. Lets the ring hold the samples, and asks for those that come next. False, and an empty ring, when
    /// they are not in memory.
    bool fillSampleRing(ZKAudioSampleRing* ring, int32_t channel, int64_t start, int32_t count, double secondsBefore,
                        double secondsAfter);

    ZKFileCacheRequest* getRequest() const { return _positionRequest; }
    ZKFileCacheRequest* getStartRequest() const { return _startRequest; }

private:
    friend class ZKSoundFile;

    ZKRef<ZKSoundFile> _soundFile;
    ZKFileCacheRequest* _positionRequest = nullptr;
    ZKFileCacheRequest* _startRequest = nullptr;
    ZKRange _playRange;
};
