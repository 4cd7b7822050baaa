#include "ZKAudio/Sound/ZKAudioASIODevice.h"
#include "ZKAudio/Sound/ZKSoundCardSamples.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>

// What happens on the card's thread.

void ZKAudioASIODevice::processHalf(int half, std::optional<int64_t> position) noexcept {
    if (_isResetPending)
        return;
    const auto isProcessing = _isProcessing.read(); // the device does not stop while this is read
    placeBuffer(position);
    if (*isProcessing)
        processInputsAndOutputs(static_cast<size_t>(half));
    else
        playSilence(static_cast<size_t>(half));
}

void ZKAudioASIODevice::placeBuffer(std::optional<int64_t> position) {
    const bool hasLostFrames = position && _nextPosition != 0 && *position != _nextPosition;
    if (hasLostFrames && ZKAudioTimeManager::getDefaultTimeManager()->isPlaying())
        _underrunOccurred = true;
    const int64_t sampleIndex = position.value_or(_nextPosition);
    _nextPosition = sampleIndex + getBufferSize();

    const double sampleRate = getSampleRate();
    if (hasLostFrames)
        _clock.restart();
    const double now = _clock.getTimeOfBuffer(ZKGetTime(), getBufferSize() / sampleRate);
    _timeStamp->invalidate();
    _timeStamp->setSampleIndex(sampleIndex);
    _timeStamp->setSystemTime(now + _outputLatency / sampleRate);
    _inputTimeStamp->setSystemTime(now - _inputLatency / sampleRate);
}

void ZKAudioASIODevice::processInputsAndOutputs(size_t half) {
    const size_t frames = static_cast<size_t>(getBufferSize());
    for (size_t index = 0; index < static_cast<size_t>(_inputChannelCount); ++index)
        ZKReadSoundCardSamples(_inputs[index].sampleType, _inputs[index].halves[half],
                               {_deviceInputBuffers[index], frames});
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    timeManager->setCurrentTimeStamp(_timeStamp);
    timeManager->setStartReferenceSource(_inputTimeStamp);
    processDeviceBuffer();
    softenStop(frames);
    for (size_t index = 0; index < static_cast<size_t>(_outputChannelCount); ++index)
        ZKWriteSoundCardSamples(_outputs[index].sampleType, {_deviceOutputBuffers[index], frames},
                                _outputs[index].halves[half]);
}

// A song that is stopped ends between two samples, and what comes next would begin with a click: it begins where the
// sound was, and goes over to its own within a moment. The transport may have stopped during the buffer before.
void ZKAudioASIODevice::softenStop(size_t frames) {
    constexpr size_t longest = 128;
    constexpr int32_t softenedBuffers = 2;
    const bool isPlaying = ZKAudioTimeManager::getDefaultTimeManager()->isPlaying();
    const bool isSoftened = !isPlaying && _buffersToSoften > 0;
    if (isPlaying)
        _buffersToSoften = softenedBuffers;
    else if (isSoftened)
        --_buffersToSoften;
    const size_t length = std::min(frames, longest);
    for (size_t index = 0; index < static_cast<size_t>(_outputChannelCount); ++index) {
        float* samples = _deviceOutputBuffers[index];
        const float jump = _lastSamples[index] - samples[0];
        for (size_t frame = 0; isSoftened && frame < length; ++frame)
            samples[frame] += jump * static_cast<float>(length - frame) / static_cast<float>(length);
        _lastSamples[index] = samples[frames - 1];
    }
}

void ZKAudioASIODevice::playSilence(size_t half) {
    for (const platform::SoundCard::Channel& output : _outputs)
        ZKSilenceSoundCardSamples(output.sampleType, output.halves[half], static_cast<size_t>(getBufferSize()));
    std::ranges::fill(_lastSamples, 0.0F);
}

// The main thread opens the card anew.
void ZKAudioASIODevice::requestReset() noexcept {
    if (_isResetPending.exchange(true))
        return;
    ZKEnter([this] { ZKNotificationCenter::getDistributedCenter()->postNotification(getResetRequestName(), this); });
}

void ZKAudioASIODevice::latenciesDidChange(platform::SoundCardLatencies latencies) noexcept {
    _inputLatency = latencies.input;
    _outputLatency = latencies.output;
}
