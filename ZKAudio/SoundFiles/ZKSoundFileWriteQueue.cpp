#include "ZKAudio/SoundFiles/ZKSoundFileWriteQueue.h"

#include <algorithm>
#include <utility>

namespace {

constexpr int32_t framesWrittenAtOnce = 1 << 16;

} // namespace

ZKSoundFileWriteQueue::ZKSoundFileWriteQueue(int32_t channelFormat, int32_t framesPerBuffer, int32_t frameCount)
    : _channelFormat(channelFormat), _channelCount(ZKAudioGetChannelCount(channelFormat)),
      _framesPerBuffer(framesPerBuffer), _silence(ZKAudioMakeChannels(framesPerBuffer, channelFormat)),
      _freeBufferCount(frameCount / framesPerBuffer + 1) {
    for (int32_t i = 0; i < _freeBufferCount; ++i)
        _buffers.send({ZKAudioMakeChannels(framesPerBuffer, channelFormat)});
}

bool ZKSoundFileWriteQueue::queue(const float* const* channelBuffers, int32_t frameCount) noexcept {
    const int32_t neededBuffers = (frameCount + _framesPerBuffer - 1) / _framesPerBuffer;
    if (neededBuffers > _freeBufferCount.load(std::memory_order_acquire)) {
        _dropoutCount.fetch_add(1, std::memory_order_relaxed);
        return false;
    }
    _freeBufferCount.fetch_sub(neededBuffers, std::memory_order_relaxed);

    for (int32_t done = 0; done < frameCount; done += _framesPerBuffer) {
        if (_freeBuffers.isEmpty())
            _freeBuffers = _buffers.take();
        Buffer& buffer = *_freeBuffers.begin();
        buffer.frameCount = std::min(_framesPerBuffer, frameCount - done);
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
    _missingFrameCount += frameCount;
    _lostFrameCount.fetch_add(frameCount, std::memory_order_relaxed);
}

// Many small writes would take a slow disk many times as long.
void ZKSoundFileWriteQueue::writeAll(const std::function<void(float* const*, int32_t)>& write) {
    const int32_t room = std::max(framesWrittenAtOnce, _framesPerBuffer);
    const ZKAudioChannels gathered = ZKAudioMakeChannels(room, _channelFormat);
    int32_t gatheredCount = 0;
    const auto writeGathered = [&] {
        if (gatheredCount > 0)
            write(gathered.get(), std::exchange(gatheredCount, 0));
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
        for (int64_t left = buffer.silentFrameCount; left > 0; left -= _framesPerBuffer)
            gather(_silence, static_cast<int32_t>(std::min<int64_t>(left, _framesPerBuffer)));
        gather(buffer.channels, buffer.frameCount);
        ++writtenBuffers;
        return true;
    });
    writeGathered();
    _freeBufferCount.fetch_add(writtenBuffers, std::memory_order_release);
}
