/*
 * Lets the clients of a sound file share one cache and ask ahead for the ranges they will play.
 * The first client brings the cache and its refill timer into being, and the last one to leave
 * takes them away. Clients set request ranges, a refill serves them, by the timer or at once in
 * synchronous mode, and reading copies from the cache or reports a failure. The two durations and
 * the synchronous mode hold for all files together.
 */
#include "ZKAudio/Processing/ZKOfflineScope.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKAudio/SoundFiles/ZKSoundFileCache.h"
#include "ZKAudio/SoundFiles/ZKSoundFileClient.h"
#include "ZKAudio/SoundFiles/ZKSoundFileRingFilling.h"
#include "ZKFoundation/Collections/ZKList.h"

#include <algorithm>
#include <atomic>

// How ZKSoundFile serves its players.

namespace {

constexpr double usualPrefetchDuration = 1;
constexpr double usualBufferDuration = 4;

// The audio thread reads them while somebody changes his settings.
std::atomic<double> cachePrefetchDuration{usualPrefetchDuration};
std::atomic<double> cacheBufferDuration{usualBufferDuration};
std::atomic<bool> isRefillSynchronous{false};

} // namespace

double ZKSoundFile::getCachePrefetchDuration() { return cachePrefetchDuration; }
// Zero brings back the usual duration; other values are taken as they are.
void ZKSoundFile::setCachePrefetchDuration(double seconds) {
    cachePrefetchDuration = seconds != 0 ? seconds : usualPrefetchDuration;
}
double ZKSoundFile::getCacheBufferDuration() { return cacheBufferDuration; }
void ZKSoundFile::setCacheBufferDuration(double seconds) {
    cacheBufferDuration = seconds != 0 ? seconds : usualBufferDuration;
}
// Synchronous either for everyone, by the switch, or just for a calling thread that is offline.
bool ZKSoundFile::refillsCacheSynchronously() { return isRefillSynchronous || ZKOfflineScope::isThreadOffline(); }
void ZKSoundFile::setSynchronousCacheRefill(bool isSynchronous) { isRefillSynchronous = isSynchronous; }

// -- Clients and their cache

ZKSoundFileClient* ZKSoundFile::addClient() {
    // The cache has to exist before the client connects, since `connect` is given it.
    if (!_cache)
        createCache();
    const ZKRef<ZKSoundFileClient> client = ZKNew<ZKSoundFileClient>();
    client->connect(this, _cache);
    _clients->addObject(client);
    // The list holds a reference too, so the pointer outlives the local one until `removeClient`.
    return client;
}

void ZKSoundFile::removeClient(ZKSoundFileClient* client) {
    // A client that is not in the list, or no longer, changes nothing.
    if (!_clients->containsObject(client))
        return;
    const ZKRef<ZKSoundFile> thisFile(this); // the client may hold the last reference
    client->disconnect();
    _clients->removeObject(client);
    if (_clients->getCount() > 0)
        return;
    _cache->stopRefillTimer();
    _cache = nullptr;
}

void ZKSoundFile::createCache() {
    _cache = ZKNew<ZKSoundFileCache>();
    _cache->initWithSoundFile(this);
    _cache->startRefillTimer();
}

void ZKSoundFile::refillCache() {
    if (_cache)
        _cache->refill();
}

// -- What clients ask for

void ZKSoundFile::setClientPositionRequest(ZKSoundFileClient* client, int64_t start, int64_t count) {
    if (_cache)
        _cache->setRequestRange(client->_positionRequest, start, count);
}

void ZKSoundFile::requestRangeForClient(ZKSoundFileClient* client, int64_t start, int64_t count, double secondsBefore,
                                        double secondsAfter) {
    if (_cache)
        _cache->setRequestRange(client->_positionRequest, start, count, secondsBefore, secondsAfter);
}

void ZKSoundFile::setClientStartRequest(ZKSoundFileClient* client, double secondsBefore, double secondsAfter) {
    if (!_cache)
        return;
    const ZKRange range = client->_playRange;
    int64_t count = _cache->countFrames(secondsAfter);
    // Zero frames stay zero and clear the request below. Otherwise the longer one wins: with 4800
    // frames wanted and 8192 prepared, 8192 are requested.
    if (count > 0)
        count = std::max<int64_t>(count, client->_preparedLength); // a loop begins with what a jump reads
    // A request that the cache does not take is cleared as well, so that no earlier range stays
    // behind.
    if (range.length == 0 || count == 0 || !_cache->setRequestRange(client->_startRequest, range.location, count))
        _cache->clearRequestRange(client->_startRequest);
}

// -- Reading

bool ZKSoundFile::readSamplesOfChannel(float* samples, int32_t channel, int64_t start, int32_t count, bool direct) {
    if (direct)
        return getSamplesOfChannelForRange(samples, channel, start, count);
    // Frames before the file's beginning are silence. With a start of -100 and a count of 256, the
    // first 100 samples become zero and the other 156 are read from frame 0 on. A start of zero or
    // more gives a count of 0 here.
    const auto countBefore = static_cast<int32_t>(std::clamp<int64_t>(-start, 0, count));
    std::fill_n(samples, countBefore, 0.0f);
    if (_cache && _cache->readSamples(samples + countBefore, channel, start + countBefore, count - countBefore))
        return true;
    // Clears the whole buffer, so that a failed read leaves nothing half filled.
    std::fill_n(samples, count, 0.0f);
    return false;
}

bool ZKSoundFile::fillSampleRingForClient(ZKSoundFileClient* client, ZKAudioSampleRing* ring, int32_t channel,
                                          int64_t start, int32_t count, double secondsBefore, double secondsAfter) {
    if (!client)
        return fillSampleRing(ring, channel, start, count);
    // After a jump the ring takes what follows, as it does when it is empty, and not what lies before.
    if (start > ring->start + ring->capacity)
        ring->start = -1;
    if (refillsCacheSynchronously()) {
        // The request comes before the refill, which would otherwise not know of this range. It
        // asks for at least a whole ring, even if the caller needs less.
        requestRangeForClient(client, start, std::max(count, ring->capacity), secondsBefore, secondsAfter);
        refillCache();
    }
    // Reads through the cache without asking whether there is one: the client must still be
    // connected, for a connected client keeps the cache in being.
    const bool isFilled = ZKSoundFileFillRing(*ring, start, count, [&](float* samples, int64_t first, int32_t length) {
        return _cache->readSamples(samples, channel, first, length);
    });
    if (isFilled)
        requestRangeForClient(client, start, count, secondsBefore, secondsAfter);
    else // the next time the whole ring is filled, from there on
        requestRangeForClient(client, start + count, ring->capacity, secondsBefore, secondsAfter);
    return isFilled;
}
