#pragma once

#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"

#include <vector>

/// Renders a hundredth of a second when a test says so, and tells when that sounds, as a device in real time does.
class SampleClockDevice : public ZKAudioNullDevice {
public:
    void initObject() override {
        ZKAudioNullDevice::initObject();
        setBufferSize(441);
        setDeviceInputChannelCount(getMaximumInputChannelCount());
    }
    int32_t getMaximumInputChannelCount() override { return 2; }
    ZKList* getAvailableBufferSizes() override { return createNumberList({441}); }
    double getOutputLatency() override { return latency; }
    void processDeviceBuffer() override {
        if (!_input.empty())
            fillInputs();
        ZKAudioTimeManager::getDefaultTimeManager()->getTimeStamp()->setSystemTime(now);
        ZKAudioNullDevice::processDeviceBuffer();
        now += getBufferSize() / getSampleRate();
    }
    void render(double seconds) {
        const double end = now + seconds - 1e-9;
        while (now < end)
            renderNextBuffer();
    }
    /// What a musician plays from now on.
    void play(std::vector<float> samples) {
        _input = std::move(samples);
        _playedFrames = 0;
    }

    /// The sound is held up: what is played meanwhile is lost.
    void loseTime(double seconds) {
        now += seconds;
        _playedFrames += static_cast<size_t>(seconds * getSampleRate());
    }

    double now = 100; ///< when the next buffer begins
    double latency = 0.01;

private:
    void fillInputs() {
        for (int32_t frame = 0; frame < getBufferSize(); ++frame, ++_playedFrames)
            for (int32_t channel = 0; channel < getDeviceInputChannelCount(); ++channel)
                _deviceInputBuffers[channel][frame] = _playedFrames < _input.size() ? _input[_playedFrames] : 0;
    }

    std::vector<float> _input;
    size_t _playedFrames = 0;
};
