#include "Platform/Clock.h"
#include "ZKAudio/Midi/ZKMidiPlaces.h"
#include "ZKAudio/PlugIns/ZKAudioPlugInActivation.h"
#include "ZKAudio/PlugIns/ZKAudioVSTInterface.h"
#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"
#include "ZKAudio/Processing/ZKAudioProcessorEvent.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/Runtime/ZKCaughtException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <array>
#include <utility>

// How an effect gets its sound and its events, and what it says of itself to the mixer.

namespace {

// Effects get a moment to settle, before they are switched on and after it.
constexpr platform::Milliseconds settlingTime{100};

constexpr int32_t greatestMessageCount = 512;

} // namespace

/// All that a buffer needs. An effect may have more channels than there are around it, and it may not work in place.
struct ZKAudioVSTPlugIn::Buffers {
    Buffers(const AEffect& effect, int32_t outputCount, int32_t frames)
        : inputs(static_cast<size_t>(effect.numInputs)), outputs(static_cast<size_t>(effect.numOutputs)),
          channels(ZKAudioMakeChannels(frames, ZKAudioBus | (outputCount + 2))), silence(channels[0]),
          unheard(channels[1]), inPlace(channels.get() + 2) {}

    std::vector<float*> inputs;
    std::vector<float*> outputs;
    ZKAudioChannels channels;
    float* silence;
    float* unheard;  ///< takes what nobody hears
    float** inPlace; ///< for each output that is also an input

    std::array<VstMidiEvent, greatestMessageCount> messages{};
    VstEvents events{};
};

ZKAudioVSTPlugIn::ZKAudioVSTPlugIn() = default;
ZKAudioVSTPlugIn::~ZKAudioVSTPlugIn() = default;

// -- Running

bool ZKAudioVSTPlugIn::supportsChannelFormats(int32_t input, int32_t output) {
    if (!_effect)
        return false;
    const int32_t inputCount = ZKAudioGetChannelCount(input);
    const int32_t outputCount = ZKAudioGetChannelCount(output);
    if (inputCount == _effect->numInputs && outputCount == _effect->numOutputs)
        return true;
    if (hasFlag(effFlagsCanMono) && input == ZKAudioMono &&
        (output == ZKAudioMono || outputCount == _effect->numOutputs))
        return true;
    return hasFlag(effFlagsIsSynth) && (_effect->numInputs == 0 || _effect->numInputs == inputCount) &&
           outputCount <= _effect->numOutputs;
}

void ZKAudioVSTPlugIn::prepare() {
    ZKAssert(_effect);
    Inherited::prepare();
    setRenderedRange(0, 0);
    _buffers = std::make_unique<Buffers>(*_effect, getOutputChannelCount(), getBufferSize());
    ZKAudioTimeManager::getDefaultTimeManager(); // or the audio thread would be the first to need it
    const ZKAudioPlugInActivation activation(getPlugInDescription(), ZKAudioPlugInActivation::OpeningSong);
    try {
        const ExpectedFailures failures;
        switchOn();
        _hasFailed = false;
        tellWhetherItFails();
    } catch (...) { // the song plays on without it
        _hasFailed = true;
        tellWhetherItFails(ZKGetCaughtException()->getReason());
    }
}

// The audio thread can't tell. Who stands at the mixer hears of a failure once, and of its end.
void ZKAudioVSTPlugIn::tellWhetherItFails(ZKString* reason) {
    const bool hasFailed = _hasFailed;
    if (std::exchange(_isFailureTold, hasFailed) == hasFailed)
        return;
    if (hasFailed)
        ZKLog("%@ does not run: %@", getName(), reason ? reason : "it has failed while it played."_zk);
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKAudioPlugInFailureDidChangeNotification"_zk, this,
                                                               nullptr, ZKPostWhenIdle);
}

void ZKAudioVSTPlugIn::switchOn() {
    _isResumed = true;
    send(effSetSampleRate, 0, 0, nullptr, static_cast<float>(getSampleRate()));
    send(effSetBlockSize, 0, getBufferSize());
    platform::sleepFor(settlingTime);
    send(effMainsChanged, 0, 1);
    platform::sleepFor(settlingTime);
    send(effStartProcess);
}

void ZKAudioVSTPlugIn::unprepare() {
    ZKAssert(_effect);
    tellWhetherItFails();
    setRenderedRange(0, 0);
    _isResumed = false;
    send(effStopProcess);
    send(effMainsChanged, 0, 0);
    _buffers = nullptr;
    Inherited::unprepare();
}

void ZKAudioVSTPlugIn::reset() {
    if (!_isResumed)
        return;
    send(effMainsChanged, 0, 0);
    send(effMainsChanged, 0, 1);
}

double ZKAudioVSTPlugIn::getTailTime() {
    const intptr_t samples = send(effGetTailSize);
    return samples > 1 && getSampleRate() > 0 ? static_cast<double>(samples) / getSampleRate() : 0;
}

double ZKAudioVSTPlugIn::getLatency() {
    return _effect && getSampleRate() > 0 ? _effect->initialDelay / getSampleRate() : 0;
}

void ZKAudioVSTPlugIn::setBypass(bool isBypassed) {
    Inherited::setBypass(isBypassed);
    send(effSetBypass, 0, isBypassed);
}

bool ZKAudioVSTPlugIn::usesProcessReplacing() const {
    return _alwaysReplaces || _usesReplacing.load(std::memory_order_relaxed);
}

void ZKAudioVSTPlugIn::setUsesProcessReplacing(bool usesProcessReplacing) {
    if (hasFlag(effFlagsCanReplacing))
        _usesReplacing.store(usesProcessReplacing, std::memory_order_relaxed);
}

// -- Audio thread

void ZKAudioVSTPlugIn::process(float** in, float** out, int32_t frames) {
    ZKAssert(_effect);
    if (_hasFailed)
        return Inherited::process(in, out, frames);
    _isProcessing = true;
    try {
        const ExpectedFailures failures;
        processWithEffect(in, out, frames);
    } catch (...) { // from now on it lets all through
        _hasFailed = true;
    }
    _processedFrames += frames;
    _isProcessing = false;
}

void ZKAudioVSTPlugIn::processWithEffect(float** in, float** out, int32_t frames) {
    followSong();
    sendEvents();
    const bool replaces = usesProcessReplacing();
    connectChannels(in, out, frames);
    const VstProcess process = replaces ? _effect->processReplacing : _effect->process;
    {
        const Rendering rendering;
        process(_effect, _buffers->inputs.data(), _buffers->outputs.data(), frames);
    }
    for (size_t channel = 0; channel < getUsedOutputCount(); ++channel)
        if (const float* output = _buffers->outputs[channel]; output != out[channel])
            std::copy_n(output, frames, out[channel]);
    ZKAudioSilenceInvalidSamples(out, static_cast<int32_t>(getUsedOutputCount()), frames);
    setRenderedRange(0, frames);
}

size_t ZKAudioVSTPlugIn::getUsedOutputCount() const {
    return std::min(static_cast<size_t>(getOutputChannelCount()), _buffers->outputs.size());
}

// Parameters change at once. Messages go to the effect together, as many as there is room for.
void ZKAudioVSTPlugIn::sendEvents() {
    size_t count = 0;
    while (ZKAudioProcessorEvent* event = getNextEvent()) {
        if (event->isParameterEvent())
            setParameterValue(event->getParameterValue(), event->getParameterIndex());
        if (!event->isMidiEvent() || !ZKMidiFindsPlace(*event->getMidiEvent(), int32_t(count), greatestMessageCount))
            continue;
        VstMidiEvent& message = _buffers->messages[count];
        message = {.type = kVstMidiType,
                   .byteSize = sizeof message - sizeof message.type - sizeof message.byteSize,
                   .deltaFrames = event->getSampleOffset()};
        ZKMidiEvent* midiEvent = event->getMidiEvent();
        std::copy_n(midiEvent->getBytes(), std::min(midiEvent->getLength(), 3), message.midiData);
        _buffers->events.events[count++] = &message;
    }
    if (count == 0)
        return;
    _buffers->events.numEvents = static_cast<int32_t>(count);
    send(effProcessEvents, 0, 0, &_buffers->events);
}

void ZKAudioVSTPlugIn::connectChannels(float** in, float** out, int32_t frames) {
    const size_t inputCount = static_cast<size_t>(getInputChannelCount());
    for (size_t channel = 0; channel < _buffers->inputs.size(); ++channel)
        _buffers->inputs[channel] = channel < inputCount ? in[channel] : _buffers->silence;
    std::ranges::fill(_buffers->outputs, _buffers->unheard);
    for (size_t channel = 0; channel < getUsedOutputCount(); ++channel) {
        float*& output = _buffers->outputs[channel];
        output = out[channel];
        if (channel >= inputCount || output != in[channel])
            continue;
        output = _buffers->inPlace[channel];
        std::fill_n(output, frames, 0.0f); // the effect may add to it
    }
}
