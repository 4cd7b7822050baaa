/*
 * Has a device of the library render into buffers owned by this object and hands the samples to
 * whoever reads its channels. On the audio thread, readChannels takes the driving lock if it is
 * free; followTransport then fills the input record and drives the device once for each new system
 * time, so further readers of the same buffer only copy. MIDI from the published routes goes in
 * with that call. Requests of the device go the other way: takeRequests puts them into a ring, and
 * forwardRequests empties it on the main thread and queues them on the transport.
 */
#include "ZKAudio/ReWire/ZKReWireAudioProcessor.h"

#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKAudio/Midi/ZKMidiPlaces.h"
#include "ZKAudio/Midi/ZKMidiQueue.h"
#include "ZKAudio/Time/ZKTransport.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKReWireAudioProcessor);

namespace {

constexpr int32_t kReWireAudioChannelCount = ZKReWireSource::maxChannelCount;

// A word holds 32 channels: channel 37 is bit 5 of word 1. driveAudio sets the requested channels
// in the same layout.
bool hasChannel(const ZKReWireLibrary::ChannelBits& bits, int32_t channel) {
    return bits[channel / 32] >> (channel % 32) & 1;
}

int32_t positionOf(double beats) { return std::max(ZKTruncate(beats * ZKReWireLibrary::quarterNote), 0); }

} // namespace

ZKReWireAudioProcessor::ZKReWireAudioProcessor()
    : _channelNames(ZKNew<ZKList>()), _midiChannelNames(ZKNew<ZKDictionary>()), _midiQueues(ZKNew<ZKDictionary>()),
      _inputEvents(inputEventCapacity) {
    // The record points into the vector, so _inputEvents must keep its size from here on.
    _input.events = _inputEvents.data();
    _input.eventCapacity = inputEventCapacity;
}

ZKReWireAudioProcessor::~ZKReWireAudioProcessor() = default;

// -- Channels

bool ZKReWireAudioProcessor::isChannelEnabled(int32_t index) const {
    ZKAssert(index >= 0 && index < kReWireAudioChannelCount);
    return _isChannelEnabled[index];
}

void ZKReWireAudioProcessor::setChannelEnabled(int32_t index, bool isEnabled) {
    ZKAssert(index >= 0 && index < kReWireAudioChannelCount);
    _isChannelEnabled[index] = isEnabled;
}

void ZKReWireAudioProcessor::setAllChannelsEnabled(bool areEnabled) {
    for (std::atomic<bool>& isEnabled : _isChannelEnabled)
        isEnabled = areEnabled;
}

bool ZKReWireAudioProcessor::hasEnabledChannels() const {
    return std::ranges::any_of(_isChannelEnabled, [](const std::atomic<bool>& isEnabled) { return isEnabled.load(); });
}

bool ZKReWireAudioProcessor::isChannelInStereoPair(int32_t index) {
    ZKAssert(index >= 0 && index < kReWireAudioChannelCount);
    return _isStereoPair[index / 2];
}

ZKString* ZKReWireAudioProcessor::getChannelNameAtIndex(int32_t index) {
    return index >= 0 && index < _channelNames->getCount() ? _channelNames->getObjectAtIndex<ZKString>(index) : nullptr;
}

// No caller may hold _driving, as the mutex is not recursive. While it is held here, the audio
// thread reads silence. With 512 frames, channel 3 begins at sample 1536. Since assign may move
// the samples, the pointers of the device's channels are set anew.
void ZKReWireAudioProcessor::makeChannelBuffers(int32_t frames) {
    const std::lock_guard driving(_driving);
    const int32_t channelCount = getOutputChannelCount();
    _samples.assign(static_cast<size_t>(channelCount) * frames, 0);
    _input.frames = frames;
    for (int32_t channel = 0; channel < channelCount; ++channel)
        _input.channels[channel] = _samples.data() + static_cast<size_t>(channel) * frames;
}

// -- One buffer

void ZKReWireAudioProcessor::process(float** in, float** out, int32_t frames) {
    readChannels(nullptr, 0, ZKAudioNoChannels, frames);
}

void ZKReWireAudioProcessor::readChannels(float** out, int32_t channel, int32_t channelFormat, int32_t frames) {
    // Waiting here could hold up the sound, so a buffer that comes while the main thread has the
    // lock is silent.
    const std::unique_lock driving(_driving, std::try_to_lock);
    const bool plays = driving && _isOpen && frames <= getBufferSize();
    if (plays)
        followTransport(*ZKAudioTimeManager::getDefaultTimeManager(), frames);
    // A reader may ask beyond the device's channels: of a device with 4, channel 3 with a format
    // of 2 yields channel 3 and then silence.
    for (int32_t index = 0; index < channelFormat; ++index, ++channel) {
        if (plays && channel >= 0 && channel < getOutputChannelCount())
            std::copy_n(_input.channels[channel], frames, out[index]);
        else
            std::fill_n(out[index], frames, 0.f);
        ZKAudioSilenceInvalidSamples(out[index], frames);
    }
}

void ZKReWireAudioProcessor::followTransport(ZKAudioTimeManager& transport, int32_t frames) noexcept {
    ZKAudioTimeStamp* timeStamp = transport.getTimeStamp();
    // Readers of the same buffer share its system time. Driving the device again for it would move
    // the device on by another buffer.
    if (!timeStamp || !timeStamp->isSystemTimeValid() || timeStamp->getSystemTime() == _lastDriveTime)
        return;
    std::optional<double> beat = ZKFindBeat(timeStamp, &transport);
    if (beat)
        timeStamp->setBeat(*beat);
    else
        beat = ZKFindBeat(transport.getPlayRangeStart(), &transport);
    _input.position = positionOf(beat.value_or(0));

    if (const ZKAudioTimeEnvironment* environment = transport.getTimeEnvironment()) {
        // The device counts the tempo in thousandths: 120.5 becomes 120500. While the transport
        // has no valid tempo or time signature, the last values stand.
        if (environment->isTempoValid())
            _input.tempo = ZKTruncate(environment->getTempo() * 1000);
        if (environment->isTimeSignatureValid())
            environment->getTimeSignature(&_input.numerator, &_input.denominator);
    }
    if (const double start = ZKFindBeat(transport.getCycleStart(), &transport).value_or(0); start != 0)
        _input.loopStart = positionOf(start);
    if (const double end = ZKFindBeat(transport.getCycleEnd(), &transport).value_or(0); end != 0)
        _input.loopEnd = positionOf(end);
    _input.isLoopOn = transport.getCycleMode() == 1;

    using Input = ZKReWireLibrary::Input;
    // A position behind the last one is a jump that the device must hear of: after 5000, 6000 goes
    // on playing, but 4000 is sent as StartsAtPosition. A jump forwards does not show in the
    // positions; if the device asked for it, takeRequests has cleared _isStarted.
    if (transport.isPlaying())
        driveAudio(_isStarted && _input.position >= _lastPosition ? Input::Playing : Input::StartsAtPosition, frames);
    else
        driveAudio(Input::Stopped, frames);
    _lastDriveTime = timeStamp->getSystemTime();
    _lastPosition = _input.position;
}

// The caller holds _driving. _isStarted has to be set before the device is called, since
// takeRequests may clear it again afterwards.
void ZKReWireAudioProcessor::driveAudio(ZKReWireLibrary::Input::PlayMode playMode, int32_t frames) noexcept {
    if (!_isOpen)
        return;
    _input.playMode = playMode;
    _isStarted = playMode != ZKReWireLibrary::Input::Stopped;
    _input.frames = frames;
    std::ranges::fill(_input.requestedChannels, 0);
    for (int32_t channel = 0; channel < getOutputChannelCount(); ++channel)
        if (_isChannelEnabled[channel])
            _input.requestedChannels[channel / 32] |= 1U << (channel % 32);
    takeMidiEvents(frames);
    // Emptied before the call, so that a device that writes nothing counts as silent and its old
    // requests are not taken twice.
    std::ranges::fill(_output.renderedChannels, 0);
    _output.eventCount = 0;
    bool hasSucceeded = false;
    // An exception that got out of this noexcept method would end the program.
    try {
        hasSucceeded = _functions->driveAudio(_device, &_input, &_output) == ZKReWireLibrary::success;
    } catch (...) { // the device is silent for this buffer
    }
    silenceChannelsNotRendered(hasSucceeded);
    if (hasSucceeded && hasEnabledChannels())
        takeRequests();
}

// Of all channels together, the events come in the order of their frames.
void ZKReWireAudioProcessor::takeMidiEvents(int32_t frames) noexcept {
    _input.eventCount = 0;
    const ZKAudioTimeStamp* timeStamp = ZKAudioTimeManager::getDefaultTimeManager()->getTimeStamp();
    if (!timeStamp || !timeStamp->isSystemTimeValid() || frames == 0)
        return;
    const auto routes = _midiRoutes.read();
    for (const MidiRoute& route : *routes) {
        double time = 0;
        while (ZKMidiEvent* message = route.queue->getNextEvent(&time)) {
            // Messages passed over here have already left the queue, so a queue without a target
            // does not pile them up.
            if (route.target < 0 || message->isSystemExclusive() ||
                !ZKMidiFindsPlace(*message, _input.eventCount, inputEventCapacity))
                continue;
            // At 44100 frames a second, an event 0.001 seconds after the start of the buffer falls
            // on frame 44. A late event plays at frame 0, one beyond the buffer at its last frame.
            const int32_t frame =
                std::clamp(ZKTruncate((time - timeStamp->getSystemTime()) * getSampleRate()), 0, frames - 1);
            Event* place = _inputEvents.data() + _input.eventCount++;
            // Later events move back one place to open a gap. Those of an equal frame stay, so
            // they keep the order in which they were taken.
            for (; place > _inputEvents.data() && place[-1].values[0] > frame; --place)
                *place = place[-1];
            *place = {.type = Event::Midi,
                      .bus = static_cast<uint16_t>(route.target / 16),
                      .channel = static_cast<uint16_t>(route.target % 16),
                      .bytes = {static_cast<uint8_t>(message->getStatus()), static_cast<uint8_t>(message->getData1()),
                                static_cast<uint8_t>(message->getData2())},
                      .values = {frame}};
        }
    }
}

// Without this, a channel that the device left alone would repeat what its buffer last held. After
// a failed call the marks of the device do not count, and its channels are all silenced.
void ZKReWireAudioProcessor::silenceChannelsNotRendered(bool hasSucceeded) noexcept {
    for (int32_t channel = 0; channel < getOutputChannelCount(); ++channel)
        if (!hasSucceeded || !hasChannel(_output.renderedChannels, channel))
            std::fill_n(_input.channels[channel], getBufferSize(), 0.f);
}

// -- What the panel asks for

void ZKReWireAudioProcessor::takeRequests() noexcept {
    // The count comes from the device and is held to the space it was given: with a capacity of
    // 16, a count of 20 reads 16 events.
    const int32_t count = std::clamp(_output.eventCount, 0, _output.eventCapacity);
    for (int32_t index = 0; index < count; ++index) {
        const Event& request = _outputEvents[index];
        // A flag is enough here, as several changes lead to a single new reading of the names;
        // idle looks at it.
        if (request.type == Event::BusesDidChange) {
            _haveBusesChanged = true;
            continue;
        }
        if (request.type == Event::Locate)
            _isStarted = false;
        _requests.put([&](Event& place) { place = request; });
    }
}

void ZKReWireAudioProcessor::forwardRequests() {
    while (const auto request = _requests.take())
        forward(*request, ZKAudioTimeManager::getDefaultTimeManager());
}

void ZKReWireAudioProcessor::forward(const Event& request, ZKAudioTimeManager* transport) {
    const auto stampOf = [](int32_t position) {
        auto timeStamp = ZKNew<ZKAudioTimeStamp>();
        // The reverse of positionOf. The division is done in double, so a position between two
        // beats keeps its fraction.
        timeStamp->setBeat(static_cast<double>(position) / ZKReWireLibrary::quarterNote);
        return timeStamp;
    };
    switch (request.type) {
    case Event::Locate: {
        const bool wasPlaying = transport->isPlaying();
        if (wasPlaying)
            transport->enqueueStop();
        transport->enqueueSetPlayRange(stampOf(request.values[0]), nullptr);
        if (wasPlaying)
            transport->enqueuePlay(ZKAudioTimeManager::Asynchronous);
        break;
    }
    case Event::TimeSignature: transport->enqueueSetTimeSignature(request.bytes[0], request.bytes[1]); break;
    case Event::Tempo: transport->enqueueSetTempo(static_cast<uint32_t>(request.values[0]) / 1000.0); break;
    case Event::Loop:
        transport->enqueueSetCycle(stampOf(request.values[0]), stampOf(request.values[1]), request.values[2] != 0);
        break;
    case Event::Play: transport->enqueuePlay(ZKAudioTimeManager::Asynchronous); break;
    case Event::Stop: transport->enqueueStop(); break;
    default: break;
    }
}
