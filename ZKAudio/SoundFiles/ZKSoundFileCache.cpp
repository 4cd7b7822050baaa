/*
 * Keeps blocks of a sound in memory, so that the audio thread gets its samples without reading the
 * file. Players give ranges in frames, which setRequestRange stores as block numbers; loadBlock
 * fills a block from the sound file, and readSamples copies from the blocks that are there. Within
 * a block the channels follow one another, each with framesPerBlock floats. A block missing on the
 * audio thread is noted as an underrun, which refill() logs later.
 */
#include "ZKAudio/SoundFiles/ZKSoundFileCache.h"

#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>

ZK_DESCRIBE(ZKSoundFileCache);

ZKSoundFileCache* ZKSoundFileCache::initWithSoundFile(ZKSoundFile* soundFile) {
    ZKAssert(soundFile);
    _soundFile = soundFile;
    _channelCount = std::max(soundFile->getChannelCount(), 1); // a file that is not open has none
    // The functions for the audio thread reckon with these copies and need not ask the sound file.
    _sampleCount = soundFile->getSampleCount();
    _sampleRate = soundFile->getSampleRate();
    constexpr auto sampleSize = static_cast<int32_t>(sizeof(float));
    setBlockSize(_channelCount * framesPerBlock * sampleSize);
    // Widened before multiplying: two channels of 400 million frames take 3.2 billion bytes, more
    // than 32 bits with a sign can hold.
    setup(int64_t{_channelCount} * _sampleCount * sampleSize, 0);
    return this;
}

// -- Loading

void ZKSoundFileCache::refill() {
    // Reading and resetting in one step loses no underrun that the audio thread stores meanwhile,
    // and logs none twice. Only the latest is kept here; _dropoutCount counts them all.
    const Underrun underrun = _lastUnderrun.exchange(Underrun{0, 0}, std::memory_order_relaxed);
    if (underrun.count > 0)
        forEachRequest([&](ZKFileCacheRequest::Blocks blocks) {
            ZKLog("ZKSoundFileCache: buffer unnderrun at sample index %i (%i samples) with pending request from %i to "
                  "%i",
                  underrun.start, underrun.count, blocks.first * framesPerBlock, blocks.last * framesPerBlock);
        });
    Inherited::refill();
}

bool ZKSoundFileCache::loadBlock(int32_t block, std::byte* buffer) {
    float* const samples = reinterpret_cast<float*>(buffer);
    std::vector<float*> channels;
    for (int32_t channel = 0; channel < _channelCount; ++channel)
        channels.push_back(samples + channel * framesPerBlock);
    const auto read = [&] {
        return _soundFile->readSamples(channels.data(), int64_t{block} * framesPerBlock, framesPerBlock);
    };
    if (read())
        return true;
    // What cannot be read is silence, and not the block that lay here before. Disks seldom fail, and so it is cleared
    // only then, and what can be read of it is read again.
    std::fill_n(samples, _channelCount * framesPerBlock, 0.0f);
    if (read())
        return true;
    // The same counter as for underruns, so it also rises for blocks that could not be read.
    _dropoutCount.fetch_add(1, std::memory_order_relaxed);
    return false;
}

// -- On the audio thread. Requests are relaxed atomics: they carry nothing but themselves.

static_assert(decltype(ZKFileCacheRequest::blocks)::is_always_lock_free);

int64_t ZKSoundFileCache::countFrames(double seconds) const noexcept {
    // Zero, negative and NaN seconds all give 0; half a second at 44100 gives 22050.
    return seconds > 0 ? ZKTruncate(seconds * _sampleRate) : 0;
}

bool ZKSoundFileCache::setRequestRange(ZKFileCacheRequest* request, int64_t start, int64_t count) noexcept {
    // Cut to the sound: start -100 with count 300 gives 0 to 200 in a longer one. When false is
    // returned, the former request stays in force.
    const int64_t first = std::max<int64_t>(start, 0);
    const int64_t last = std::min<int64_t>(start + count, _sampleCount - 1);
    if (!request || first >= _sampleCount || last < first)
        return false;
    // Both numbers go in one atomic store, so the loading side never sees the first block of one
    // request with the last of another.
    request->blocks.store({static_cast<int32_t>(first / framesPerBlock), static_cast<int32_t>(last / framesPerBlock)},
                          std::memory_order_relaxed);
    return true;
}

bool ZKSoundFileCache::setRequestRange(ZKFileCacheRequest* request, int64_t start, int64_t count, double secondsBefore,
                                       double secondsAfter) noexcept {
    const int64_t framesBefore = countFrames(secondsBefore);
    // The count grows by framesBefore because the start moves back by as much. At 44100, start
    // 44100 and count 512 with 0.5 seconds before and 1 after become start 22050 and count 66662.
    return setRequestRange(request, start - framesBefore, framesBefore + count + countFrames(secondsAfter));
}

void ZKSoundFileCache::clearRequestRange(ZKFileCacheRequest* request) noexcept {
    if (request)
        request->blocks.store(ZKFileCacheRequest::none, std::memory_order_relaxed);
}

bool ZKSoundFileCache::readSamples(float* samples, int32_t channel, int64_t start, int32_t count) noexcept {
    // A channel the sound lacks is taken from the nearest one, so a mono sound also serves a
    // player's second channel.
    const int64_t firstOfChannel = int64_t{std::clamp(channel, 0, _channelCount - 1)} * framesPerBlock;
    // Where the sound ends within the range: with 1000 samples, start 900 and count 256, end is
    // 1000 and the last 156 samples become silence. The count must not be negative, as std::clamp
    // needs its bounds in order.
    const int64_t end = std::clamp<int64_t>(_sampleCount, start, start + count);
    std::fill(samples + (end - start), samples + count, 0.0f);
    const Reader reader(*this);
    while (start < end) {
        const auto* block = reinterpret_cast<const float*>(reader.find(start / framesPerBlock));
        if (!block) {
            // From here to end the caller's buffer is left as it was; the false result tells him
            // so.
            countUnderrun(start, end - start);
            return false;
        }
        const int64_t offset = start % framesPerBlock;
        // Goes at most to the end of the block: with 10 frames left in it and 30 wanted, 10 are
        // copied now and 20 from the next block.
        const int64_t length = std::min(framesPerBlock - offset, end - start);
        samples = std::copy_n(block + firstOfChannel + offset, length, samples);
        start += length;
    }
    return true;
}

void ZKSoundFileCache::countUnderrun(int64_t start, int64_t count) noexcept {
    _dropoutCount.fetch_add(1, std::memory_order_relaxed);
    // A later underrun overwrites one that refill() has not fetched yet.
    _lastUnderrun.store({static_cast<int32_t>(start), static_cast<int32_t>(count)}, std::memory_order_relaxed);
}
