#include "Platform/FlushToZero.h"
#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKAudio/Processing/ZKDriverPool.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKMemory.h"
#include "ZKFoundation/Runtime/ZKThread.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

// How a device runs the processors that are connected to it, and what it does for each buffer.

namespace {

// So much of its time may a buffer take.
constexpr float greatestLoad = 0.95f;

// Of whichever device has processed the last buffer. The end is 0 before the first one.
std::atomic<double> previousEndTime{0};
std::atomic<float> lastLoad{0};

// How many change sections are open. There until the process ends, and so are the threads that read it.
ZKPublished<int32_t>& changeSectionDepth = *new ZKPublished<int32_t>;

/// Of the time that there was for a buffer. After a hitch some come one behind the other, and none of them is late.
float measureLoad(double startTime, double bufferDuration) {
    const double now = ZKGetTime();
    const double previousEnd = previousEndTime.exchange(now);
    if (previousEnd != 0)
        lastLoad = static_cast<float>((now - startTime) / std::max(now - previousEnd, bufferDuration));
    return lastLoad;
}

// Null for one that is none of the system's own.
ZKException* getCaughtException() {
    try {
        throw;
    } catch (ZKException* exception) {
        return exception;
    } catch (...) {
        return nullptr;
    }
}

double findPlayback(const ZKAudioTimeManager& timeManager) {
    const ZKAudioTimeStamp* start = timeManager.getStartReferenceTimeStamp();
    return timeManager.isPlaying() && start->isSystemTimeValid() ? start->getSystemTime() : 0;
}

void silence(const ZKAudioChannels& buffers, int32_t channelCount, int32_t frames) {
    if (buffers)
        ZKAudioClearChannels(buffers.get(), ZKAudioFloat32, frames, ZKAudioBus | channelCount);
}

} // namespace

// -- Running

void ZKAudioDevice::runConnectedProcessors(ZKAudioProcessor* model, ZKAudioProcessor* caller) {
    previousEndTime = 0;
    lastLoad = 0;
    _underrunOccurred = false;
    _isOverloaded = false;
    _overloadCount = 0;
    _playback = 0;
    getIgnoresBufferUnderrunsPreference(); // read now, since the audio thread asks for it
    allocateDeviceBuffers();
    Inherited::runConnectedProcessors(model, caller);
    silence(_deviceInputBuffers, _inputChannelCount, getBufferSize());
    silence(_deviceOutputBuffers, _outputChannelCount, getBufferSize());
}

void ZKAudioDevice::stopConnectedProcessors(ZKAudioProcessor* model, ZKAudioProcessor* caller) {
    Inherited::stopConnectedProcessors(model, caller);
    if (_underrunOccurred)
        ZKNotificationCenter::getDefaultCenter()->postNotification("ZKAudioDeviceBufferUnderrunNotification"_zk, this,
                                                                   nullptr, ZKPostNow);
}

float ZKAudioDevice::getProcessorLoad() { return isRunning() ? lastLoad.load() : 0; }

// -- Change sections

void ZKAudioDevice::beginChangeSection() {
    changeSectionDepth.change([](int32_t& depth) { ++depth; });
    // The buffer in progress still reads the old depth. Those that begin now are silent and short.
    while (changeSectionDepth.hasRetired()) {
        ZKThread::yield();
        changeSectionDepth.collect();
    }
}

void ZKAudioDevice::endChangeSection() {
    changeSectionDepth.change([](int32_t& depth) { --depth; });
}

bool ZKAudioDevice::isInChangeSection() { return *changeSectionDepth.read() > 0; }

// -- Buffers

void ZKAudioDevice::processDeviceBuffer() {
    const platform::FlushToZero mode;
    _playbackBefore = _playback;
    const auto sectionDepth = changeSectionDepth.read(); // no section opens while this is read
    if (*sectionDepth > 0)
        return silenceOutput();
    const ZKDriverPool pool;
    try {
        processBuffer();
    } catch (...) {
        recoverFromException();
    }
}

void ZKAudioDevice::processBuffer() {
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    const double startTime = ZKGetTime();
    timeManager->beginBuffer(getBufferSize());
    runProcessors();
    updateOverload(measureLoad(startTime, getBufferSize() / getSampleRate()));
    timeManager->endBuffer();
}

// An overloaded device leaves out a buffer of what sounds, but nothing of what comes in: a recording would lose it, and
// all that follows would be early.
void ZKAudioDevice::runProcessors() {
    const int32_t frames = getBufferSize();
    const Link::Reader destination = readDestinationProcessor();
    if (*destination && !_isOverloaded && (*destination)->needsDriving())
        (*destination)->drive(frames, getSampleRate(), getInputChannelFormat(), this);
    const Link::Reader source = readSourceProcessor();
    if (*source && (*source)->acceptsDeviceInput())
        (*source)->receiveDeviceInput(_deviceInputBuffers.get(), frames, getSampleRate(), getInputChannelFormat(),
                                      this);
    if (!*source || _isOverloaded)
        return silenceOutput();
    (*source)->renderOutput(_deviceOutputBuffers.get(), frames);
    _playback = findPlayback(*ZKAudioTimeManager::getDefaultTimeManager());
    if (_deviceOutputBuffers)
        ZKAudioSilenceInvalidSamples(_deviceOutputBuffers.get(), _outputChannelCount, frames);
}

void ZKAudioDevice::updateOverload(float load) {
    _overloadCount = load >= greatestLoad && !ignoresBufferUnderruns() ? _overloadCount + 1 : 0;
    _isOverloaded = _overloadCount > 1;
}

void ZKAudioDevice::silenceOutput() {
    silence(_deviceOutputBuffers, _outputChannelCount, getBufferSize());
    _playback = 0;
}

// The buffer is lost, but the next one is processed as usual.
void ZKAudioDevice::recoverFromException() {
    ZKException* exception = getCaughtException();
    silenceOutput();
    try {
        ZKAudioTimeManager::getDefaultTimeManager()->endBuffer();
        const ZKRef<ZKDictionary> info = ZKNew<ZKDictionary>();
        if (exception)
            info->setObjectForKey(exception, "exception"_zk);
        ZKNotificationCenter::getDistributedCenter()->postNotification(
            "ZKAudioDeviceProcessingExceptionNotification"_zk, this, info);
    } catch (...) {
    }
}

void ZKAudioDevice::renderOutput(float** out, int32_t frames) {
    if (!_deviceInputBuffers)
        return;
    for (int32_t channel = 0; channel < _inputChannelCount; ++channel)
        std::copy_n(_deviceInputBuffers[channel], frames, out[channel]);
}

void ZKAudioDevice::receiveRecordingInput(float** buffers, int32_t frames, int32_t inputIndex, int32_t reserved,
                                          ZKAudioTimeStamp* timeStamp) {
    if (const Link::Reader source = readSourceProcessor(); *source)
        (*source)->receiveRecordingInput(buffers, frames, inputIndex, reserved, timeStamp);
}
