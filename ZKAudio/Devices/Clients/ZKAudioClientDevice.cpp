#include "ZKAudio/Devices/Clients/ZKAudioClientDevice.h"

#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKMemory.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/Text/ZKLocale.h"

#include <algorithm>

ZK_DESCRIBE(ZKAudioClientDevice);

ZKAudioClientDevice::ZKAudioClientDevice(int32_t channelCount, int32_t bufferSize) {
    _outputChannelCount = channelCount;
    ZKAudioProcessor::setBufferSize(bufferSize);
}

void ZKAudioClientDevice::initObject() {
    Inherited::initObject();
    _timeStamp = ZKNew<ZKAudioTimeStamp>();
}

void ZKAudioClientDevice::releaseObjects() {
    ZKAudioTimeManager::getDefaultTimeManager()->forgetTimeStamp(_timeStamp);
    Inherited::releaseObjects();
}

ZKString* ZKAudioClientDevice::getDeviceName() { return ZKLocalizedString("Rewire Slave", "Audio"); }

void ZKAudioClientDevice::setDeviceInputChannelCount(int32_t) { ZKAssertNamed(false, "0"); }
void ZKAudioClientDevice::setDeviceOutputChannelCount(int32_t) { ZKAssertNamed(false, "0"); }

// -- Running

void ZKAudioClientDevice::run() {
    if (isRunning())
        return;
    const BufferLock lock = waitForBufferEnd();
    runConnectedProcessors(this, this);
    Inherited::run();
}

void ZKAudioClientDevice::stop() {
    if (!isRunning())
        return;
    const BufferLock lock = waitForBufferEnd();
    Inherited::stop();
    stopConnectedProcessors(this, this);
}

// -- The device's thread

void ZKAudioClientDevice::placeBuffer(int64_t sampleIndex, double beat) {
    _timeStamp->invalidate();
    _timeStamp->setSampleIndex(sampleIndex);
    _timeStamp->setBeat(beat);
    _timeStamp->setSystemTime(ZKAudioTimeManager::getCurrentSystemTime());
}

int64_t ZKAudioClientDevice::getSampleIndex() const {
    return _timeStamp->isSampleIndexValid() ? _timeStamp->getSampleIndex() : 0;
}

ZKAudioClientDevice::BufferLock ZKAudioClientDevice::renderBuffer() {
    BufferLock lock(_bufferLock, std::try_to_lock);
    if (!lock || !canRender())
        return {};
    if (const Link::Reader source = readSourceProcessor(); !*source || !(*source)->isRunning())
        return {};
    ZKAudioTimeManager::getDefaultTimeManager()->setCurrentTimeStamp(_timeStamp);
    ZKEnterInterruptLevel();
    const ZKScopeExit leave([] { ZKLeaveInterruptLevel(); });
    processDeviceBuffer();
    return lock;
}

// -- The host's tracks

void ZKAudioClientDevice::changeTracks(const std::function<void(ZKAudioMixer& mixer)>& change) {
    const ZKRef<ZKAudioMixer> mixer = ZKCast<ZKAudioMixer>(getSourceProcessor());
    if (!mixer)
        return;
    ZKWorkWithoutUndo(mixer->getUndoManager(), [&] {
        {
            const ZKAudioMixer::Edit edit(mixer);
            change(*mixer);
        }
        const ZKEach<ZKAudioMixerTrack> tracks(mixer->getTracks());
        const bool isArmed = std::ranges::any_of(tracks, [](ZKAudioMixerTrack* track) { return track->isRecording(); });
        const int32_t mode = isArmed ? ZKAudioMixer::PunchRecording : ZKAudioMixer::NoRecording;
        if (mixer->getRecordingMode() != mode)
            mixer->setRecordingMode(mode);
    });
}

void ZKAudioClientDevice::setArmed(ZKAudioMixerTrack* track, bool isArmed) {
    if (track->isRecording() != isArmed)
        track->setIsRecording(isArmed);
}

// -- Requests to the transport

void ZKAudioClientDeviceSyncSampleRate(ZKAudioTimeManager* timeManager, ZKAudioDevice* device, double sampleRate) {
    if (ZKAudioClientDeviceIsSampleRate(sampleRate) && device->getSampleRate() != sampleRate)
        timeManager->enqueueSetSampleRate(sampleRate);
}

void ZKAudioClientDeviceRequestCycle(ZKAudioTimeManager* timeManager, double startBeat, double endBeat, bool isOn) {
    timeManager->enqueueSetCycle(ZKAudioClientDeviceMakeTimeStamp(startBeat), ZKAudioClientDeviceMakeTimeStamp(endBeat),
                                 isOn);
}

ZKRef<ZKAudioTimeStamp> ZKAudioClientDeviceMakeTimeStamp(double beat) {
    ZKRef<ZKAudioTimeStamp> timeStamp = ZKNew<ZKAudioTimeStamp>();
    timeStamp->setBeat(beat);
    return timeStamp;
}
