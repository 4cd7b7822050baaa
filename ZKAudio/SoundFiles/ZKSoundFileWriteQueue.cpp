/*
 * Carries samples from the audio thread to a writer through a fixed set of buffers that grows when
 * they run short. `queue` takes free buffers and fills them; `writeAll` empties them on the
 * editing side into large blocks; a thread of its own adds buffers, so that the audio thread does
 * not have to allocate. The count of free buffers ties the three together: it falls before buffers
 * are filled and rises after they are added or written.
 */
#include "ZKAudio/SoundFiles/ZKSoundFileWriteQueue.h"

#include "ZKFoundation/Runtime/ZKException.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace {

constexpr int32_t framesWrittenAtOnce = 1 << 16;

} // namespace

// The division rounds down and one buffer is added, so the room is never too small: 1000 frames in
// buffers of 512 give 2 buffers, or 1024 frames.
ZKSoundFileWriteQueue::ZKSoundFileWriteQueue(int32_t channelFormat, int32_t framesPerBuffer, int32_t frameCount)
    : _channelFormat(channelFormat), _channelCount(ZKAudioGetChannelCount(channelFormat)),
      _framesPerBuffer(framesPerBuffer), _usualBufferCount(frameCount / framesPerBuffer + 1),
      _silence(ZKAudioMakeChannels(framesPerBuffer, channelFormat)) {
    addBuffers();
    // Started last, when the first buffers are in, so that `addBuffers` does not run on two
    // threads at once.
    _roomMaker = platform::Thread::start([this] { makeRoomUntilEnd(); });
}

ZKSoundFileWriteQueue::~ZKSoundFileWriteQueue() {
    // The signal ends the wait of the thread early. The join must come before the members go,
    // because the thread uses them.
    _end.signal();
    _roomMaker.join();
}

void ZKSoundFileWriteQueue::addBuffers() {
    for (int32_t i = 0; i < _usualBufferCount; ++i)
        _buffers.sendMore({ZKAudioMakeChannels(_framesPerBuffer, _channelFormat)});
    // Counted only after they have been sent. With the acquiring load in `queue`, whoever sees the
    // new count also finds the buffers.
    _freeBufferCount.fetch_add(_usualBufferCount, std::memory_order_release);
}

void ZKSoundFileWriteQueue::makeRoomUntilEnd() {
    constexpr platform::Milliseconds interval(1000);
    constexpr int32_t mostAdditions = 30; // of a recording's ten seconds
    try {
        // Looks once a second and adds a full usual set when less than half of one is free. With
        // 862 usual buffers that happens below 431.
        for (int32_t additions = 0; additions < mostAdditions && !_end.wait(interval);)
            if (_freeBufferCount.load(std::memory_order_relaxed) < _usualBufferCount / 2) {
                addBuffers();
                ++additions;
            }
    } catch (const std::bad_alloc&) {
        // What waits stays, and the rest is lost, as on a slow disk.
    }
}

bool ZKSoundFileWriteQueue::queue(const float* const* channelBuffers, int32_t frameCount) noexcept {
    // Rounded up: 1000 frames need 2 buffers of 512, the second one with 488 frames.
    const int32_t neededBuffers = (frameCount + _framesPerBuffer - 1) / _framesPerBuffer;
    if (neededBuffers > _freeBufferCount.load(std::memory_order_acquire)) {
        _dropoutCount.fetch_add(1, std::memory_order_relaxed);
        return false;
    }
    // Only this method lowers the count, so it cannot have fallen since the check above.
    _freeBufferCount.fetch_sub(neededBuffers, std::memory_order_relaxed);

    for (int32_t done = 0; done < frameCount; done += _framesPerBuffer) {
        if (_freeBuffers.isEmpty())
            _freeBuffers = _buffers.take();
        Buffer& buffer = *_freeBuffers.begin();
        buffer.frameCount = std::min(_framesPerBuffer, frameCount - done);
        // The first buffer takes over the whole gap and the following ones get 0, so the silence
        // is written once, just before the first frames that came through.
        buffer.silentFrameCount = std::exchange(_missingFrameCount, 0);
        for (int32_t channel = 0; channel < _channelCount; ++channel)
            std::copy_n(channelBuffers[channel] + done, buffer.frameCount, buffer.channels[channel]);
        _freeBuffers.giveBackFirst();
    }
    return true;
}

void ZKSoundFileWriteQueue::record(const float* const* channelBuffers, int32_t frameCount) noexcept {
    if (queue(channelBuffers, frameCount))
        return;
    // Adds up over several losses in a row until `queue` succeeds again.
    _missingFrameCount += frameCount;
    _lostFrameCount.fetch_add(frameCount, std::memory_order_relaxed);
}

// Until the disk is full.
void ZKSoundFileWriteQueue::writeWhatFits(const ZKAudioChannels& channels, int32_t frameCount, const Write& write) {
    // Walks through the samples by moving a copy of the channel pointers. The first piece that
    // fails ends it with the exception, and the pieces before it stay written.
    std::vector<float*> place(channels.get(), channels.get() + _channelCount);
    for (int32_t left = frameCount; left > 0; left -= _framesPerBuffer) {
        write(place.data(), std::min(left, _framesPerBuffer));
        for (float*& channel : place)
            channel += _framesPerBuffer;
    }
}

// Many small writes would take a slow disk many times as long.
void ZKSoundFileWriteQueue::writeAll(const Write& write) {
    // At least one buffer long, so that after `writeGathered` has emptied the block the next piece
    // fits.
    const int32_t room = std::max(framesWrittenAtOnce, _framesPerBuffer);
    const ZKAudioChannels gathered = ZKAudioMakeChannels(room, _channelFormat);
    int32_t gatheredCount = 0;
    const auto writeGathered = [&] {
        const int32_t count = std::exchange(gatheredCount, 0);
        if (count == 0)
            return;
        try {
            write(gathered.get(), count);
        } catch (ZKException*) {
            writeWhatFits(gathered, count, write);
        }
    };
    const auto gather = [&](const ZKAudioChannels& channels, int32_t frameCount) {
        if (gatheredCount + frameCount > room)
            writeGathered();
        for (int32_t channel = 0; channel < _channelCount; ++channel)
            std::copy_n(channels[channel], frameCount, gathered[channel] + gatheredCount);
        gatheredCount += frameCount;
    };
    int32_t writtenBuffers = 0;
    _buffers.collect([&](Buffer& buffer) {
        // A gap can be longer than the block of silence: 1300 frames in buffers of 512 are
        // gathered as 512, 512 and 276.
        for (int64_t left = buffer.silentFrameCount; left > 0; left -= _framesPerBuffer)
            gather(_silence, static_cast<int32_t>(std::min<int64_t>(left, _framesPerBuffer)));
        gather(buffer.channels, buffer.frameCount);
        ++writtenBuffers;
        return true;
    });
    writeGathered();
    // Given back only after the last block is written. An exception on the way skips this.
    _freeBufferCount.fetch_add(writtenBuffers, std::memory_order_release);
}
