#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Values/ZKGeometry.h"

struct ZKAudioSampleRing;
struct ZKFileCacheRequest;
class ZKSoundFile;
class ZKSoundFileCache;

/// A player of a sound file. What it will play next lies in memory in time, so that the audio thread never waits for
/// the disk.
///
///     ZKSoundFileClient* client = soundFile->addClient();
///     client->requestRange(start, ring->capacity, before, after);          // before it starts or jumps
///     client->fillSampleRing(ring, channel, start, count, before, after);  // audio thread, for each buffer
///     soundFile->removeClient(client);                                     // when the audio thread has let it go
///
/// Before and after are the seconds around its position that a player has in memory, as a rule those of
/// ZKSoundFile::getCachePrefetchDuration and getCacheBufferDuration.
class ZKSoundFileClient : public ZKObject {
    ZK_OBJECT(ZKSoundFileClient, ZKObject)
public:
    /// Null once the client is removed. All that follows does nothing then.
    ZKSoundFile* getSoundFile() const { return _soundFile; }

    // -- Editing side

    /// Keeps the beginning of the range in memory, for a loop or a restart. A length of 0 is only stored.
    void setPlayRange(int32_t start, int32_t length, double secondsBefore, double secondsAfter);
    ZKRange getPlayRange() const { return _playRange; }
    /// Has the range in memory when it returns, and until the next call, whatever is played meanwhile.
    void requestRange(int64_t start, int32_t count, double secondsBefore, double secondsAfter);
    /// For a player that has stopped.
    void clearRequests();

    /// How often the file's players got silence because their sound came too late or could not be read.
    int32_t getDropoutCount() const;

    // -- Audio thread

    /// Lets the ring hold the samples, and asks for those that come next. When they are not in memory the answer is
    /// false, the ring is empty, and its storage has silence in their place.
    bool fillSampleRing(ZKAudioSampleRing* ring, int32_t channel, int64_t start, int32_t count, double secondsBefore,
                        double secondsAfter);

    ZKFileCacheRequest* getRequest() const { return _positionRequest; }
    ZKFileCacheRequest* getStartRequest() const { return _startRequest; }

private:
    friend class ZKSoundFile;

    void connect(ZKSoundFile* soundFile, ZKSoundFileCache* cache);
    void disconnect();

    ZKRef<ZKSoundFile> _soundFile;
    ZKRef<ZKSoundFileCache> _cache;
    ZKFileCacheRequest* _positionRequest = nullptr; ///< around what is played
    ZKFileCacheRequest* _startRequest = nullptr;    ///< the beginning of the play range
    ZKFileCacheRequest* _preparedRequest = nullptr; ///< where it was last told to go on
    ZKRange _playRange;
    int32_t _preparedLength = 0; ///< what it reads at once after a jump
};
