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

// A card has some gaps until it has found out how its input comes in. Greater buffers would not help.
void ZKAudioASIODevice::placeBuffer(std::optional<int64_t> position) {
    constexpr double settlingTime = 6; // seconds
    const double sampleRate = getSampleRate();
    const bool hasLostFrames = position && _nextPosition != 0 && *position != _nextPosition;
    if (hasLostFrames && *position > settlingTime * sampleRate &&
        ZKAudioTimeManager::getDefaultTimeManager()->isPlaying())
        _underrunOccurred = true;
    const int64_t sampleIndex = position.value_or(_nextPosition);
    _nextPosition = sampleIndex + getBufferSize();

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
    for (size_t index = 0; index < static_cast<size_t>(_outputChannelCount); ++index) {
        const std::span<float> samples(_deviceOutputBuffers[index], frames);
        _joints[index].join(samples, isCut());
        ZKWriteSoundCardSamples(_outputs[index].sampleType, samples, _outputs[index].halves[half]);
    }
}

// Whoever opens another song stops the device before a buffer can end the one that plays.
void ZKAudioASIODevice::playSilence(size_t half) {
    std::array<float, ZKAudioJoint::length> rest;
    const size_t frames = std::min(rest.size(), static_cast<size_t>(getBufferSize()));
    for (size_t index = 0; index < _outputs.size(); ++index) {
        const auto& [sampleType, halves] = _outputs[index];
        rest.fill(0);
        const bool isCut = !_joints[index].isJoining(); // or else it goes on in the next buffer
        _joints[index].join({rest.data(), frames}, isCut);
        ZKSilenceSoundCardSamples(sampleType, halves[half], static_cast<size_t>(getBufferSize()));
        ZKWriteSoundCardSamples(sampleType, {rest.data(), frames}, halves[half]);
    }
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
