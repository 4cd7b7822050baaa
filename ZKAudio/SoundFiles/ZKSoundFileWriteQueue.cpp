#include "ZKAudio/SoundFiles/ZKSoundFileWriteQueue.h"

#include <algorithm>
#include <utility>

ZKSoundFileWriteQueue::ZKSoundFileWriteQueue(int32_t channelFormat, int32_t framesPerBuffer, int32_t frameCount)
    : _channelCount(ZKAudioGetChannelCount(channelFormat)), _framesPerBuffer(framesPerBuffer),
      _silence(ZKAudioMakeChannels(framesPerBuffer, channelFormat)),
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

void ZKSoundFileWriteQueue::writeAll(const std::function<void(float* const*, int32_t)>& write) {
    int32_t writtenBuffers = 0;
    _buffers.collect([&](Buffer& buffer) {
        for (int64_t left = buffer.silentFrameCount; left > 0; left -= _framesPerBuffer)
            write(_silence.get(), static_cast<int32_t>(std::min<int64_t>(left, _framesPerBuffer)));
        write(buffer.channels.get(), buffer.frameCount);
        ++writtenBuffers;
        return true;
    });
    _freeBufferCount.fetch_add(writtenBuffers, std::memory_order_release);
}
