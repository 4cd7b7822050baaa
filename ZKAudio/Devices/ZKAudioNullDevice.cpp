/*
 * Processes buffers on demand, with a clock that it counts itself in samples. It is opened first,
 * which makes the output buffers, then run, which prepares the processors and resets the count,
 * and then each renderNextBuffer moves the count on and processes one buffer.
 */
#include "ZKAudio/Devices/ZKAudioNullDevice.h"

#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKAudioNullDevice);

ZKAudioNullDevice::ZKAudioNullDevice() {
    _outputChannelCount = 2;
    setOutputChannelFormat(ZKAudioStereo);
}

void ZKAudioNullDevice::releaseObjects() {
    ZKAudioTimeManager::getDefaultTimeManager()->forgetTimeStamp(_timeStamp);
    Inherited::releaseObjects();
}

ZKString* ZKAudioNullDevice::getDeviceName() { return "Null Device"_zk; }

ZKList* ZKAudioNullDevice::getAvailableSampleRates() {
    return createNumberList({11025.0, 22050.0, 44100.0, 48000.0, 88200.0, 96000.0, 192000.0});
}

void ZKAudioNullDevice::open() {
    if (_isOpen)
        return;
    _deviceOutputBuffers = makeDeviceBuffers(_outputChannelCount);
    _isOpen = true;
}

void ZKAudioNullDevice::close() {
    _isOpen = false;
    _deviceOutputBuffers = nullptr;
}

void ZKAudioNullDevice::run() {
    if (isRunning())
        return;
    // The processors are prepared before the device counts as running; stop() goes the opposite
    // way.
    runConnectedProcessors(this, this);
    if (!_timeStamp)
        _timeStamp = ZKNew<ZKAudioTimeStamp>();
    _timeStamp->invalidate();
    _timeStamp->setSampleIndex(0);
    Inherited::run();
}

void ZKAudioNullDevice::stop() {
    if (!isRunning())
        return;
    Inherited::stop();
    stopConnectedProcessors(this, this);
}

void ZKAudioNullDevice::renderNextBuffer() {
    // Does nothing before the first run, which makes the time stamp.
    if (!_timeStamp)
        return;
    // The count moves on before processing: with 512 frames, the first buffer after run() is
    // stamped 512 and the second 1024.
    const int64_t sampleIndex = _timeStamp->getSampleIndex() + getBufferSize();
    _timeStamp->invalidate();
    _timeStamp->setSampleIndex(sampleIndex);
    _timeStamp->setSystemTime(0);
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    timeManager->setCurrentTimeStamp(_timeStamp);
    timeManager->setStartReferenceSource(nullptr);
    processDeviceBuffer();
}
