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
    for (ZKFileCacheRequest** request : {&_positionRequest, &_startRequest, &_jumpRequest})
        *request = cache->addRequest();
}

void ZKSoundFileClient::disconnect() {
    for (ZKFileCacheRequest** request : {&_positionRequest, &_startRequest, &_jumpRequest})
        _cache->removeRequest(std::exchange(*request, nullptr));
    _cache = nullptr;
    _soundFile = nullptr;
}

void ZKSoundFileClient::setPlayRange(int32_t start, int32_t length, double secondsBefore, double secondsAfter) {
    _playRange = {start, std::max(length, 0)};
    if (!_soundFile || _playRange.length == 0)
        return;
    _soundFile->setClientStartRequest(this, secondsBefore, secondsAfter);
    _soundFile->refillCache();
}

void ZKSoundFileClient::requestRange(int64_t start, int32_t count, double secondsBefore, double secondsAfter) {
    if (!_soundFile)
        return;
    _readLength = count;
    // The audio thread may move the position request back to what it still plays.
    _cache->setRequestRange(_jumpRequest, start, count);
    _soundFile->setClientPositionRequest(this, start, count);
    _soundFile->refillCache();
    _soundFile->requestRangeForClient(this, start, count, secondsBefore, secondsAfter);
    _soundFile->refillCache();
}

void ZKSoundFileClient::clearRequests() {
    if (_cache)
        for (ZKFileCacheRequest* request : {_positionRequest, _startRequest, _jumpRequest})
            _cache->clearRequestRange(request);
}

int32_t ZKSoundFileClient::getDropoutCount() const { return _cache ? _cache->getDropoutCount() : 0; }

bool ZKSoundFileClient::fillSampleRing(ZKAudioSampleRing* ring, int32_t channel, int64_t start, int32_t count,
                                       double secondsBefore, double secondsAfter) {
    if (_soundFile)
        return _soundFile->fillSampleRingForClient(this, ring, channel, start, count, secondsBefore, secondsAfter);
    ring->start = -1;
    return false;
}
