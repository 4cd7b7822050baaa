/*
 * Links processors into chains, runs and stops them together and moves sound through them. Sound
 * is pulled: renderOutput asks the source for input, which asks its own source, and each then
 * processes on the way back. A chain whose output nobody takes is driven instead: drive walks to
 * its last processor, which pulls from there. Settings are fixed before run, because prepare sizes
 * the work buffers by them, while links are published and may change between buffers.
 */
#include "ZKAudio/Processing/ZKAudioProcessor.h"

#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKStorage.h"
#include "ZKFoundation/Runtime/ZKClassDescription.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>

ZK_DESCRIBE(ZKAudioProcessor).method<&ZKAudioProcessor::setSuperobject>("setSuperobject");

namespace {

std::atomic<ZKAudioProcessor*> sharedTransport{nullptr};

ZKDictionary* createChannelGroup(int32_t channelFormat, ZKString* name) {
    return ZKDictionary::createWithObjectsAndKeys(ZKNumber::createWithInt(channelFormat), "channelFormat"_zk, name,
                                                  "name"_zk);
}

// True when there is a buffer for each channel.
bool areComplete(float* const* buffers, int32_t channelCount) {
    // A null array is incomplete even for no channels, and a single null channel is enough to
    // fail.
    return buffers && std::all_of(buffers, buffers + channelCount, [](const float* buffer) { return buffer; });
}

} // namespace

void ZKAudioProcessor::releaseObjects() {
    if (_isRunning)
        ZKLog("ZKAudioProcessor::releaseObjects(): procesor is still running.");
    Inherited::releaseObjects();
}

void ZKAudioProcessor::setSuperobject(ZKModelObject* superobject) {
    if (superobject == _superobject)
        return;
    // Registered before the assignment, while the field still holds the object that undo must
    // bring back.
    registerUndo<&ZKAudioProcessor::setSuperobject>(_superobject);
    _superobject = superobject;
}

ZKString* ZKAudioProcessor::getName() { return getClassDescription()->getClassname(); }

ZKString* ZKAudioProcessor::getEditorControllerClassName() { return "ZKGenericAudioProcessorCtrl"_zk; }

// -- Settings

void ZKAudioProcessor::setSampleRate(double sampleRate) {
    ZKAssert(!_isRunning);
    _sampleRate = sampleRate;
}

void ZKAudioProcessor::setBufferSize(int32_t frames) {
    // The work buffers are made for this many frames in prepare, so a greater size on a running
    // processor would overrun them.
    ZKAssert(!_isRunning);
    _bufferSize = frames;
}

void ZKAudioProcessor::setInputChannelFormat(int32_t channelFormat) {
    ZKAssert(!_isRunning);
    _inputChannelFormat = channelFormat;
}

void ZKAudioProcessor::setOutputChannelFormat(int32_t channelFormat) {
    ZKAssert(!_isRunning);
    _outputChannelFormat = channelFormat;
}

bool ZKAudioProcessor::supportsChannelFormats(int32_t input, int32_t output) {
    const int32_t inputCount = ZKAudioGetChannelCount(input);
    const int32_t outputCount = ZKAudioGetChannelCount(output);
    // No input is fine, as for a processor that makes its own sound, but there must be one or two
    // output channels.
    return inputCount >= 0 && inputCount <= 2 && outputCount >= 1 && outputCount <= 2;
}

ZKList* ZKAudioProcessor::getInputChannelGroups() { return channelGroupsForFormat(_inputChannelFormat); }

ZKList* ZKAudioProcessor::getOutputChannelGroups() { return channelGroupsForFormat(_outputChannelFormat); }

ZKList* ZKAudioProcessor::channelGroupsForFormat(int32_t channelFormat) {
    // The usual ones are made once and stay until the process ends.
    switch (channelFormat) {
    case ZKAudioNoChannels: return nullptr;
    case ZKAudioMono: {
        static ZKList* const mono = ZKList::newWithObjects(createChannelGroup(ZKAudioMono, "Mono"_zk));
        return mono;
    }
    case ZKAudioStereo: {
        static ZKList* const stereo = ZKList::newWithObjects(createChannelGroup(ZKAudioStereo, "Stereo"_zk));
        return stereo;
    }
    case ZKAudioQuad: {
        static ZKList* const quad = ZKList::newWithObjects(createChannelGroup(ZKAudioStereo, "Stereo Front"_zk),
                                                           createChannelGroup(ZKAudioStereo, "Stereo Rear"_zk));
        return quad;
    }
    case ZKAudio51: {
        static ZKList* const surround = ZKList::newWithObjects(createChannelGroup(ZKAudio51, "Dolby51"_zk));
        return surround;
    }
    }
    ZKList* groups = ZKNew<ZKList>().autorelease();
    // Any other format falls apart into single channels counted from 1, so three channels give
    // "Mono 1" to "Mono 3".
    for (int32_t channel = 1; channel <= ZKAudioGetChannelCount(channelFormat); ++channel)
        groups->addObject(createChannelGroup(ZKAudioMono, ZKString::createWithFormat("Mono %d", channel)));
    return groups;
}

// -- Running

void ZKAudioProcessor::run() {
    if (isRunning())
        return;
    prepare();
    // Set only after prepare, which may therefore still call the setters that assert a processor
    // at rest; stop clears it before unprepare for the same reason.
    _isRunning = true;
}

void ZKAudioProcessor::stop() {
    if (!isRunning())
        return;
    _isRunning = false;
    unprepare();
}

void ZKAudioProcessor::prepare() {
    setRenderedRange(0, _bufferSize);
    // With room for the output, too: a processor that is driven leaves it there.
    if (needsWorkBuffers())
        _workBuffers =
            ZKAudioMakeChannels(_bufferSize, ZKAudioBus | std::max(getInputChannelCount(), getOutputChannelCount()));
}

void ZKAudioProcessor::unprepare() {
    _workBuffers.reset();
    // Nobody renders now: what the last buffers have left behind can go.
    setCurrentEventList(nullptr);
    _eventQueue.collect();
    _sourceProcessor.collect();
    _destinationProcessor.collect();
    _parameterObservers.collect();
}

bool ZKAudioProcessor::needsWorkBuffers() {
    // The input may share the output's buffers only if process allows it.
    if (!canProcessInPlace())
        return true;
    // At the end of a driven chain nobody passes output buffers in, so drive has only the work
    // buffers to render into.
    if (!*readDestinationProcessor() && needsDriving())
        return true;
    // Stereo input doesn't fit into the buffers of a mono output.
    return getInputChannelCount() > getOutputChannelCount();
}

// -- Links

void ZKAudioProcessor::setLink(Link& link, ZKAudioProcessor* processor) {
    if (processor != link.get())
        link.set(processor);
}

// Calls the function with the destination and then with the source, but not with the caller.
template <class Function>
void ZKAudioProcessor::forEachNeighbour(ZKAudioProcessor* caller, Function&& function) {
    // The reference holds the neighbour during the call, even if the function changes the link.
    // Only the caller is skipped, which keeps the walk from turning back, so the links must not
    // form a ring.
    for (const Link* link : {&_destinationProcessor, &_sourceProcessor})
        if (const ZKRef<ZKAudioProcessor> neighbour = link->get(); neighbour && neighbour != caller)
            function(neighbour.get());
}

void ZKAudioProcessor::runConnectedProcessors(ZKAudioProcessor* model, ZKAudioProcessor* caller) {
    // Runs itself before its neighbours, while stopConnectedProcessors goes the other way round:
    // in a chain A, B, C started from C, the order is C, B, A for running and A, B, C for
    // stopping.
    runWithSettingsOf(model);
    forEachNeighbour(caller, [&](ZKAudioProcessor* neighbour) { neighbour->runConnectedProcessors(model, this); });
}

void ZKAudioProcessor::runWithSettingsOf(ZKAudioProcessor* model) {
    // One that runs already keeps its settings, as the setters assert that it stands still; the
    // walk still goes on to its neighbours.
    if (isRunning())
        return;
    if (getBufferSize() != model->getBufferSize())
        setBufferSize(model->getBufferSize());
    if (getSampleRate() != model->getSampleRate())
        setSampleRate(model->getSampleRate());
    run();
}

void ZKAudioProcessor::stopConnectedProcessors(ZKAudioProcessor* model, ZKAudioProcessor* caller) {
    forEachNeighbour(caller, [&](ZKAudioProcessor* neighbour) { neighbour->stopConnectedProcessors(model, this); });
    stopWith(model);
}

void ZKAudioProcessor::stopWith(ZKAudioProcessor* model) { stop(); }

void ZKAudioProcessor::propagateAudioDeviceWillChange(ZKAudioProcessor* device, ZKAudioProcessor* caller,
                                                      ZKModelObjectChangeKind* kind) {
    audioDeviceWillChange(device, kind);
    forEachNeighbour(
        caller, [&](ZKAudioProcessor* neighbour) { neighbour->propagateAudioDeviceWillChange(device, this, kind); });
}

void ZKAudioProcessor::propagateAudioDeviceDidChange(ZKAudioProcessor* device, ZKAudioProcessor* caller,
                                                     ZKModelObjectChangeKind* kind) {
    audioDeviceDidChange(device, kind);
    forEachNeighbour(
        caller, [&](ZKAudioProcessor* neighbour) { neighbour->propagateAudioDeviceDidChange(device, this, kind); });
}

// -- Processing

void ZKAudioProcessor::process(float** in, float** out, int32_t frames) {
    // In place, the input is the output already. The arrays of channels are compared, not the
    // single buffers.
    if (in != out)
        ZKAudioCopyChannels(in, _inputChannelFormat, out, _outputChannelFormat, frames);
}

void ZKAudioProcessor::renderOutput(float** out, int32_t frames) {
    // Returns before the source is asked, so nothing further up the chain renders for this buffer
    // either.
    if (!areComplete(out, getOutputChannelCount()))
        return;
    ZKAudioClearChannels(out, ZKAudioFloat32, frames, _outputChannelFormat);
    // Without work buffers the source writes straight into the output, which is then processed in
    // place; needsWorkBuffers decides in prepare whether that will do.
    float** in = _workBuffers ? getWorkBuffers() : out;
    // The reader lives to the end of the if statement, so the source stays there while it renders,
    // even if it is unlinked meanwhile.
    if (const Link::Reader source = readSourceProcessor(); *source)
        (*source)->renderOutput(in, frames);
    else
        ZKAudioClearChannels(in, ZKAudioFloat32, frames, _inputChannelFormat);
    process(in, out, frames);
}

void ZKAudioProcessor::drive(int32_t frames, double sampleRate, int32_t channelFormat, ZKAudioProcessor* device) {
    if (const Link::Reader destination = readDestinationProcessor(); *destination) {
        // A destination that needs no driving is rendered by somebody else and pulls from here
        // itself; driving it as well would render the chain twice.
        if ((*destination)->needsDriving())
            (*destination)->drive(frames, sampleRate, channelFormat, device);
        return;
    }
    const Link::Reader source = readSourceProcessor();
    // Without a source there is nothing to pull, and without work buffers no place to put it.
    if (!*source || !_workBuffers)
        return;
    (*source)->renderOutput(getWorkBuffers(), frames);
    process(getWorkBuffers(), getWorkBuffers(), frames);
}

bool ZKAudioProcessor::needsDriving() {
    const Link::Reader destination = readDestinationProcessor();
    // The answer comes from the end of the chain: each processor asks its destination, and the
    // last one, having none, says yes. An override there that says no speaks for all before it.
    return !*destination || (*destination)->needsDriving();
}

// -- Offline

void ZKAudioProcessor::setTransport(ZKAudioProcessor* transport) { sharedTransport = transport; }

bool ZKAudioProcessor::isOffline() {
    if (!_usesSharedOfflineState.load(std::memory_order_relaxed))
        return _isOffline.load(std::memory_order_relaxed);
    ZKAudioProcessor* transport = sharedTransport;
    // Without a transport nothing is offline. The transport must not ask itself, or a transport
    // that uses the shared state would call this without end.
    return transport && transport != this && transport->isOffline();
}
