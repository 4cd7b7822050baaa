/*
 * Keeps three requests in a sound file's cache for one player, and passes the player's calls on to
 * the file and that cache. The requests exist between connect and disconnect. Ranges set from the
 * editing side are loaded at once through refillCache, while fillSampleRing serves the audio
 * thread. Without a file no request is touched, and a ring gets silence.
 */
#include "ZKAudio/SoundFiles/ZKSoundFileClient.h"

#include "ZKAudio/Processing/ZKAudioSampleRing.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKAudio/SoundFiles/ZKSoundFileCache.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"

#include <algorithm>

ZK_DESCRIBE(ZKSoundFileClient);

void ZKSoundFileClient::connect(ZKSoundFile* soundFile, ZKSoundFileCache* cache) {
    _soundFile = soundFile;
    _cache = cache;
    for (ZKFileCacheRequest** request : {&_positionRequest, &_startRequest, &_preparedRequest})
        *request = cache->addRequest();
}

void ZKSoundFileClient::disconnect() {
    // The members become null as their requests are removed, which has to happen while _cache is
    // still set.
    for (ZKFileCacheRequest** request : {&_positionRequest, &_startRequest, &_preparedRequest})
        _cache->removeRequest(std::exchange(*request, nullptr));
    _cache = nullptr;
    _soundFile = nullptr;
}

void ZKSoundFileClient::setPlayRange(int32_t start, int32_t length, double secondsBefore, double secondsAfter) {
    // The range is stored even without a file, and a negative length becomes 0.
    _playRange = {start, std::max(length, 0)};
    if (!_soundFile || _playRange.length == 0)
        return;
    _soundFile->setClientStartRequest(this, secondsBefore, secondsAfter);
    _soundFile->refillCache();
}

void ZKSoundFileClient::requestRange(int64_t start, int32_t count, double secondsBefore, double secondsAfter) {
    if (!_soundFile)
        return;
    _preparedLength = count;
    // This request is not the audio thread's, which goes on asking for what it still plays.
    _cache->setRequestRange(_preparedRequest, start, count);
    // The bare range is refilled first, so that it need not wait for the seconds around it, which
    // the second pass adds.
    _soundFile->refillCache();
    _cache->setRequestRange(_preparedRequest, start, count, secondsBefore, secondsAfter);
    _soundFile->refillCache();
}

void ZKSoundFileClient::clearRequests() {
    if (_cache)
        for (ZKFileCacheRequest* request : {_positionRequest, _startRequest, _preparedRequest})
            _cache->clearRequestRange(request);
}

int32_t ZKSoundFileClient::getDropoutCount() const { return _cache ? _cache->getDropoutCount() : 0; }

namespace {

// For players that do not look whether a ring could be filled.
void silence(ZKAudioSampleRing& ring, int64_t start, int64_t count) {
    // More than one capacity would only clear the same places again. With a capacity of 8 and a
    // mask of 7, frame 10 lies at place 2.
    for (int64_t frame = start; frame < start + std::min<int64_t>(count, ring.capacity); ++frame)
        ring.storage[static_cast<size_t>(frame & ring.mask)] = 0;
}

} // namespace

bool ZKSoundFileClient::fillSampleRing(ZKAudioSampleRing* ring, int32_t channel, int64_t start, int32_t count,
                                       double secondsBefore, double secondsAfter) {
    if (_soundFile &&
        _soundFile->fillSampleRingForClient(this, ring, channel, start, count, secondsBefore, secondsAfter))
        return true;
    // ZKSoundFileFillRing takes a negative start for an empty ring and then reads a whole capacity
    // anew.
    ring->start = -1;
    silence(*ring, start, count);
    return false;
}
