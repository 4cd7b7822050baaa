#include "ZKAudio/SoundFiles/ZKSoundFileWriteQueue.h"

#include <algorithm>

ZKSoundFileWriteQueue::ZKSoundFileWriteQueue(int32_t channelFormat, int32_t framesPerBuffer, int32_t frameCount)
    : _channelCount(ZKAudioGetChannelCount(channelFormat)), _framesPerBuffer(framesPerBuffer),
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
        for (int32_t channel = 0; channel < _channelCount; ++channel)
            std::copy_n(channelBuffers[channel] + done, buffer.frameCount, buffer.channels[channel]);
        _freeBuffers.giveBackFirst();
    }
    return true;
}

void ZKSoundFileWriteQueue::writeAll(const std::function<void(float* const*, int32_t)>& write) {
    int32_t writtenBuffers = 0;
    _buffers.collect([&](Buffer& buffer) {
        write(buffer.channels.get(), buffer.frameCount);
        ++writtenBuffers;
        return true;
    });
    _freeBufferCount.fetch_add(writtenBuffers, std::memory_order_release);
}
