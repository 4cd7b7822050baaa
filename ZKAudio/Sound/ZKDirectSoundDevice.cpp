#include "ZKAudio/Sound/ZKDirectSoundDevice.h"

#include "Platform/Sound/SoundOutput.h"
#include "ZKAudio/Mixer/ZKAudioMixing.h"
#include "ZKAudio/Processing/ZKAudioJoint.h"
#include "ZKAudio/Sound/ZKSoundClock.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <vector>

ZK_DESCRIBE(ZKDirectSoundDevice);

namespace {

// Enough for a busy desktop; a player hears what he plays soon enough.
constexpr int32_t defaultBlockCount = 4;

int32_t getPreferredBlockCount() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    ZKString* key = "ZKDirectSoundBufferCount"_zk;
    if (!preferences || !preferences->getObjectForKey(key))
        return defaultBlockCount;
    const int32_t count = std::clamp(preferences->getIntForKey(key), 2, 128);
    ZKLog("DirectSound: Using %i buffers.", count);
    return count;
}

/// The device's buffers as loudspeakers take them.
class JoinedSamples {
public:
    JoinedSamples(int32_t channelCount, int32_t frames)
        : _joints(static_cast<size_t>(channelCount)), _samples(static_cast<size_t>(channelCount * frames)) {}

    std::span<const float> take(const ZKAudioChannels& channels, bool isCut) noexcept {
        const size_t channelCount = _joints.size();
        for (size_t channel = 0; channel < channelCount; ++channel)
            _joints[channel].join({channels[channel], _samples.size() / channelCount}, isCut);
        for (size_t index = 0; index < _samples.size(); ++index)
            _samples[index] = std::clamp(channels[index % channelCount][index / channelCount], -1.0f, 1.0f);
        return _samples;
    }

private:
    std::vector<ZKAudioJoint> _joints;
    std::vector<float> _samples;
};

// Loudspeakers that raise are gone, as those that say so: the thread's exceptions would end the program.
template <class Work>
auto tryWithLoudspeakers(Work&& work) noexcept -> std::invoke_result_t<Work> {
    try {
        return work();
    } catch (...) {
        return {};
    }
}

bool isHeard(std::span<const float> samples) {
    constexpr float quietestLevel = 1.0f / 32768;
    return ZKAudioGetPeakLevel(samples.data(), static_cast<int32_t>(samples.size())) > quietestLevel;
}

// Whoever opens another song stops the device while the one that plays is still on its way to the ear. He waits for its
// end, but not where nothing sounds any more, nor too long.
bool isWorthWaitingFor(double soundEnd, double timeUntilRoom = 0) {
    constexpr double longestWait = 0.5;
    const double rest = soundEnd - ZKGetTime();
    return rest > 0 && rest < longestWait + timeUntilRoom;
}

// Returns when the samples have been heard.
bool playToEnd(platform::SoundOutput& output, std::span<const float> samples, double endTime) {
    if (!output.play(samples))
        return false;
    const double rest = std::max(endTime - ZKGetTime(), 0.0);
    platform::sleepFor(platform::Milliseconds(static_cast<int>(rest * 1000)));
    return true;
}

// Loudspeakers of one moment: they tell whether they still play, and are looked for again each second.
class LoudspeakerWatch {
public:
    bool isDue() {
        const double now = platform::monotonicSeconds();
        if (now < _nextTime)
            return false;
        _nextTime = now + 1;
        return true;
    }

private:
    double _nextTime = platform::monotonicSeconds() + 1;
};

} // namespace

ZKDirectSoundDevice::ZKDirectSoundDevice() : _blockCount(defaultBlockCount) {
    _outputChannelCount = 2;
    setOutputChannelFormat(ZKAudioStereo);
}

void ZKDirectSoundDevice::releaseObjects() {
    for (ZKAudioTimeStamp* timeStamp : {_timeStamp.get(), _referenceTimeStamp.get()})
        ZKAudioTimeManager::getDefaultTimeManager()->forgetTimeStamp(timeStamp);
    ZKAudioTimeManager::getDefaultTimeManager()->setStartReferenceSource(nullptr);
    Inherited::releaseObjects();
}

ZKString* ZKDirectSoundDevice::getDeviceName() { return "DirectX"_zk; }

ZKList* ZKDirectSoundDevice::getAvailableBufferSizes() { return createNumberList({256, 512, 1024, 2048, 4096, 8192}); }

// A buffer begins when all those before it have been taken: so many are still to be heard then.
double ZKDirectSoundDevice::getOutputLatency() { return _blockCount * getBufferSize() / getSampleRate(); }

// -- Opening: the loudspeakers themselves are taken only while the device runs, so that other programs sound, too.

std::unique_ptr<platform::SoundOutput> ZKDirectSoundDevice::openOutput() {
    return tryWithLoudspeakers([this] {
        const double duration = getBufferSize() / getSampleRate();
        std::unique_ptr<platform::SoundOutput> output = platform::SoundOutput::open(
            {_outputChannelCount, static_cast<int>(getSampleRate()), getBufferSize(), _blockCount});
        if (output)
            output->waitWhile([this, duration] { return !_isEnding || isWorthWaitingFor(_soundEnd, duration); });
        return output;
    });
}

void ZKDirectSoundDevice::open() {
    if (_isOpen)
        return;
    clearStatusMessage();
    _blockCount = getPreferredBlockCount();
    _isOpen = openOutput() != nullptr;
    if (_isOpen)
        return;
    ZKLog("There are no loudspeakers.");
    appendStatusMessage(ZKLocalizedString("There are no loudspeakers.", "Audio"));
}

void ZKDirectSoundDevice::close() { _isOpen = false; }

// -- Running

void ZKDirectSoundDevice::run() {
    if (isRunning())
        return;
    for (ZKRef<ZKAudioTimeStamp>* timeStamp : {&_timeStamp, &_referenceTimeStamp}) {
        if (!*timeStamp)
            *timeStamp = ZKNew<ZKAudioTimeStamp>();
        (*timeStamp)->setSampleIndex(0);
    }
    clearStatusMessage();
    runConnectedProcessors(this, this);
    Inherited::run();
    _isEnding = false;
    _soundEnd = 0;
    std::shared_ptr<std::unique_ptr<platform::SoundOutput>> output =
        std::make_shared<std::unique_ptr<platform::SoundOutput>>(openOutput());
    _thread = platform::Thread::start([this, output] {
        platform::setCurrentThreadPriority(platform::ThreadPriority::timeCritical);
        playUntilEnd(std::move(*output));
    });
}

void ZKDirectSoundDevice::stop() {
    if (!isRunning())
        return;
    _isEnding = true;
    _thread.join();
    Inherited::stop();
    stopConnectedProcessors(this, this);
}

// The device's thread.
void ZKDirectSoundDevice::playUntilEnd(std::unique_ptr<platform::SoundOutput> output) {
    const double duration = getBufferSize() / getSampleRate();
    JoinedSamples samples(_outputChannelCount, getBufferSize());
    LoudspeakerWatch watch;
    ZKSoundClock clock;
    while (!_isEnding) {
        // Who was woken late finds less that waits, and the sound goes on evenly: so does its time.
        const std::optional<int> waitingFrames =
            output ? tryWithLoudspeakers([&] { return output->delay(); }) : std::nullopt;
        renderBuffer(waitingFrames ? *waitingFrames / getSampleRate()
                     : output      ? getOutputLatency()
                                   : getOutputLatency() + clock.getTimeUntilNextSound());
        const std::span<const float> sound = samples.take(_deviceOutputBuffers, isCut());
        if (isHeard(sound))
            _soundEnd = _timeStamp->getSystemTime() + duration;
        if (output && tryWithLoudspeakers([&] { return output->play(sound); }))
            continue;
        if (_isEnding)
            return;
        if (std::exchange(output, nullptr))
            clock = {};
        _underrunOccurred = true;
        clock.waitForSound(duration);
        if (watch.isDue())
            output = openOutput();
    }
    if (!output || !isWorthWaitingFor(_soundEnd))
        return;
    ZKAudioClearChannels(_deviceOutputBuffers.get(), ZKAudioFloat32, getBufferSize(), ZKAudioBus | _outputChannelCount);
    const std::span<const float> end = samples.take(_deviceOutputBuffers, true);
    tryWithLoudspeakers([&] { return playToEnd(*output, end, _soundEnd + duration); });
}

void ZKDirectSoundDevice::renderBuffer(double delay) {
    const double now = ZKGetTime();
    for (const auto& [timeStamp, delayOfStamp] :
         {std::pair(_timeStamp.get(), delay), std::pair(_referenceTimeStamp.get(), 0.0)}) {
        const int64_t sampleIndex = timeStamp->getSampleIndex() + getBufferSize();
        timeStamp->invalidate();
        timeStamp->setSampleIndex(sampleIndex);
        timeStamp->setSystemTime(now + delayOfStamp);
    }
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    timeManager->setCurrentTimeStamp(_timeStamp);
    timeManager->setStartReferenceSource(_referenceTimeStamp);
    processDeviceBuffer();
}
