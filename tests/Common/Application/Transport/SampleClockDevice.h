#pragma once

#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"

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
    void processDeviceBuffer() override {
        ZKAudioTimeManager::getDefaultTimeManager()->getTimeStamp()->setSystemTime(now);
        ZKAudioNullDevice::processDeviceBuffer();
        now += getBufferSize() / getSampleRate();
    }
    void render(double seconds) {
        const double end = now + seconds - 1e-9;
        while (now < end)
            renderNextBuffer();
    }

    double now = 100; ///< when the next buffer begins
};
