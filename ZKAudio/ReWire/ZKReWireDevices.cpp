/*
 * Opens the library and its devices on first demand, keeps them going and closes them again. The
 * first call of getProcessors makes the list, and openLibrary fills it with a processor for each
 * device that opens. From then on a timer calls idle, which forwards requests, drives devices
 * without an enabled channel and reports changed buses. A non-null functions pointer in the shared
 * record means that the library is open. For MIDI, a channel name leads to a queue, and
 * publishMidiRoutes tells the audio thread where the events of each queue go.
 */
#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKAudio/Midi/ZKMidiQueue.h"
#include "ZKAudio/ReWire/ZKReWireAudioProcessor.h"
#include "ZKFoundation/ZKFoundation.h"

// All devices of the library: main thread.

/// What all devices share.
struct ZKReWireAudioProcessor::Library {
    const ZKReWireLibrary* functions = nullptr; ///< null while it is not open
    ZKRef<ZKList> processors;                   ///< null before somebody has asked
    ZKRef<ZKList> midiChannelNames;
    // What the library was last told. tellAudioInfo compares with it, so that several processors
    // set to the same values cause one call.
    ZKReWireLibrary::AudioInfo audioInfo{};
    ZKRepeatingCall idleTimer;
};

namespace {

constexpr double idleInterval = 0.092;
constexpr char ownDevicePrefix[] = "Sonoptic";

/// The names in the library's records fill their space to the end, or end with a zero.
template <size_t size>
ZKString* stringOf(const char (&name)[size]) {
    return ZKString::createWithUTF8String(std::string_view(name, strnlen(name, size)));
}

} // namespace

ZKReWireAudioProcessor::Library& ZKReWireAudioProcessor::getLibrary() {
    static Library& library = *new Library; // devices may outlive every static object
    return library;
}

ZKList* ZKReWireAudioProcessor::getProcessors() {
    Library& library = getLibrary();
    // The list has to exist before openLibrary, which adds to it. If opening fails, the empty list
    // stays and keeps later calls from trying again until closeAllDevices has dropped it.
    if (!library.processors) {
        library.processors = ZKNew<ZKList>();
        openLibrary();
    }
    return library.processors;
}

ZKList* ZKReWireAudioProcessor::getOpenProcessors() { return getLibrary().processors; }

void ZKReWireAudioProcessor::openLibrary() {
    ZKAudioDevice* device = ZKAudioDevice::getDefaultDevice();
    if (!device)
        return;
    Library& library = getLibrary();
    library.audioInfo = {ZKTruncate(device->getSampleRate()), device->getBufferSize()};
    const ZKReWireLibrary* functions = ZKReWireLibrary::getInstalledLibrary();
    const int32_t result = functions ? functions->open(&library.audioInfo) : 0;
    if (result == ZKReWireLibrary::heldByAnotherMixer) {
        ZKLog("Another RiVaro Mixer application is already running");
        return;
    }
    if (result != ZKReWireLibrary::success) {
        ZKLog("unable to open ReWire subsystem, error %d", result);
        return;
    }
    // Set only after a successful opening, and before the devices are opened, as openDeviceAtIndex
    // calls through it.
    library.functions = functions;
    library.idleTimer.start(idleInterval, handleIdleTimer);
    ZKReWireSource::setFinder([](ZKString* name) -> ZKReWireSource* { return getProcessorWithName(name); });
    int32_t count = 0;
    // Without a count the library stays open with no devices; closeAllDevices still closes it.
    if (functions->getDeviceCount(&count) != ZKReWireLibrary::success)
        return;
    for (int32_t index = 0; index < count; ++index)
        openDeviceAtIndex(index);
}

void ZKReWireAudioProcessor::openDeviceAtIndex(int32_t index) {
    const Library& library = getLibrary();
    const auto info = std::make_unique<ZKReWireLibrary::DeviceInfo>();
    if (library.functions->getDeviceInfo(index, info.get()) != ZKReWireLibrary::success)
        return;
    ZKString* name = stringOf(info->name);
    // Checked before openDevice, so a device left out here never has to be closed.
    if (name->hasPrefix(ZKString::createWithCString(ownDevicePrefix)))
        return;
    ZKReWireLibrary::Device device = 0;
    const int32_t result = library.functions->openDevice(index, &device);
    // A device that refuses is left out, and the loop in openLibrary goes on with the next.
    if (result != ZKReWireLibrary::success) {
        ZKLog("unable to open ReWireDevice '%@', error %d", name, result);
        return;
    }
    const ZKRef<ZKReWireAudioProcessor> processor = ZKNew<ZKReWireAudioProcessor>();
    processor->_functions = library.functions;
    processor->_device = device;
    processor->takeDeviceInfo(*info);
    library.processors->addObject(processor);
}

void ZKReWireAudioProcessor::takeDeviceInfo(const ZKReWireLibrary::DeviceInfo& info) {
    const ZKReWireLibrary::AudioInfo& audio = getLibrary().audioInfo;
    _name = stringOf(info.name);
    // The record's count is held to the channels that the arrays have room for; a negative one
    // gives none.
    const int32_t channelCount = std::clamp(info.channelCount, 0, ZKReWireLibrary::maxChannelCount);
    for (int32_t channel = 0; channel < channelCount; ++channel)
        _channelNames->addObject(stringOf(info.channelNames[channel]));
    for (size_t pair = 0; pair < _isStereoPair.size(); ++pair)
        _isStereoPair[pair] = info.isStereoPair[pair];
    setInputChannelFormat(ZKAudioNoChannels);
    setOutputChannelFormat(channelCount);
    // The setters of the base class do here: the values come from the shared record, so the
    // library knows them already, and the buffers are made below, once the channel count is set.
    ZKAudioProcessor::setBufferSize(audio.bufferSize);
    ZKAudioProcessor::setSampleRate(audio.sampleRate);

    // The device names the room it wants for its requests, within limits: 5000 becomes 1000, and a
    // negative number becomes 0.
    _outputEvents.resize(std::clamp(info.requestCapacity, 0, inputEventCapacity));
    _output.events = _outputEvents.data();
    _output.eventCapacity = static_cast<int32_t>(_outputEvents.size());
    // A tempo of 120 in thousandths, and four quarters, until followTransport finds valid values.
    _input.tempo = 120000;
    _input.numerator = 4;
    _input.denominator = 4;
    makeChannelBuffers(audio.bufferSize);
    // Taken only now, because makeChannelBuffers locks the same mutex. _isOpen comes last: before
    // it is set, readChannels gives silence and driveAudio returns at once.
    const std::lock_guard driving(_driving);
    _isOpen = true;
}

ZKReWireAudioProcessor* ZKReWireAudioProcessor::getProcessorWithName(ZKString* name) {
    for (ZKReWireAudioProcessor* processor : ZKEach<ZKReWireAudioProcessor>(getLibrary().processors))
        if (processor->_name->isEqual(name))
            return processor;
    return nullptr;
}

// Needs the open library, which is why closeAllDevices stops the timer before it clears the
// functions.
void ZKReWireAudioProcessor::handleIdleTimer() {
    const Library& library = getLibrary();
    library.functions->idle();
    for (ZKReWireAudioProcessor* processor : ZKEach<ZKReWireAudioProcessor>(library.processors))
        processor->idle();
}

void ZKReWireAudioProcessor::idle() {
    forwardRequests();
    // With no channel enabled, the device is driven from here as stopped and with 0 frames, so no
    // MIDI is taken. A bus change already noted stays noted until a channel is enabled again,
    // since this branch returns before the flag is read.
    if (!hasEnabledChannels()) {
        const std::lock_guard driving(_driving);
        driveAudio(ZKReWireLibrary::Input::Stopped, 0);
        return;
    }
    // The flag is cleared before the change is handled, so one that the audio thread notes
    // meanwhile is reported at the next idle.
    if (!_haveBusesChanged.exchange(false))
        return;
    // The names are not read here but when getMidiChannelNames is next called.
    _areNamesOutdated = true;
    ZKNotificationCenter::getDefaultCenter()->postNotification(
        "ZKReWireHasBusChangesNotification"_zk, this, nullptr, ZKPostWhenIdle,
        ZKNotificationCoalescingOnName | ZKNotificationCoalescingOnSender);
}

void ZKReWireAudioProcessor::tellAudioInfo(ZKReWireLibrary::AudioInfo info) {
    Library& library = getLibrary();
    if (!library.functions || library.audioInfo == info)
        return;
    library.audioInfo = info;
    const int32_t result = library.functions->setAudioInfo(&info);
    if (result != ZKReWireLibrary::success)
        ZKLog("unable to set audioInfo(sampleRate %d, sampleFrames %d), error %d", info.sampleRate, info.bufferSize,
              result);
}

void ZKReWireAudioProcessor::setBufferSize(int32_t frames) {
    // Setting the same size again leaves the samples and their pointers alone.
    if (frames != getBufferSize())
        makeChannelBuffers(frames);
    ZKAudioProcessor::setBufferSize(frames);
    tellAudioInfo({getLibrary().audioInfo.sampleRate, frames});
}

void ZKReWireAudioProcessor::setSampleRate(double sampleRate) {
    ZKAudioProcessor::setSampleRate(sampleRate);
    tellAudioInfo({ZKTruncate(sampleRate), getLibrary().audioInfo.bufferSize});
}

// -- Panels

bool ZKReWireAudioProcessor::isPanelApplicationLaunched() {
    const ZKReWireLibrary* functions = getLibrary().functions;
    uint8_t isLaunched = 0;
    // Also false when the library is closed or the call fails.
    return functions && functions->isPanelAppLaunched(_device, &isLaunched) == ZKReWireLibrary::success && isLaunched;
}

void ZKReWireAudioProcessor::launchPanelApplication() {
    const ZKReWireLibrary* functions = getLibrary().functions;
    if (!functions || isPanelApplicationLaunched())
        return;
    const int32_t result = functions->launchPanelApp(_device);
    if (result != ZKReWireLibrary::success)
        ZKLog("unable to launch panel application, error %d", result);
}

// -- The end

bool ZKReWireAudioProcessor::closeAllDevices() {
    Library& library = getLibrary();
    if (!library.processors)
        return true;
    if (library.functions) {
        // Each device leaves the list as soon as it is closed. If the second of three refuses, the
        // third is gone, the first two stay open with the timer running, and a later call goes on
        // with the second.
        while (ZKReWireAudioProcessor* processor = library.processors->getLastObject<ZKReWireAudioProcessor>()) {
            if (!processor->closeDevice())
                return false;
            library.processors->removeLastObject();
        }
        // If the library refuses, the list is empty but not null and the functions stay set, so
        // the next call skips the loop and asks again.
        if (library.functions->isCloseOK() != ZKReWireLibrary::success ||
            library.functions->close() != ZKReWireLibrary::success)
            return false;
        library.idleTimer.stop();
        library.functions = nullptr;
        ZKReWireSource::setFinder(nullptr);
    }
    // Null rather than empty, so that the next getProcessors opens the library anew.
    library.processors = nullptr;
    library.midiChannelNames = nullptr;
    return true;
}

bool ZKReWireAudioProcessor::closeDevice() {
    const ZKReWireLibrary& functions = *getLibrary().functions;
    // The panel is asked to quit before the lock is taken, so the device can still play meanwhile.
    if (isPanelApplicationLaunched()) {
        const int32_t result = functions.quitPanelApp(_device);
        if (result != ZKReWireLibrary::success) {
            ZKLog("unable to quit panel application, error %d", result);
            return false;
        }
    }
    // The lock spans the closing and the change of _isOpen, so the audio thread cannot drive a
    // device that is just being closed. Whoever still holds the processor then reads silence.
    const std::lock_guard driving(_driving);
    if (functions.isCloseDeviceOK(_device) != ZKReWireLibrary::success ||
        functions.closeDevice(_device) != ZKReWireLibrary::success)
        return false;
    _isOpen = false;
    return true;
}

// -- Where melodies send MIDI

ZKList* ZKReWireAudioProcessor::getAllMidiChannelNames() {
    const Library& library = getLibrary();
    // The list stays as it was built. Renamed channels, or devices that have begun to play, appear
    // only after updateAllMidiChannelNames.
    return library.midiChannelNames ? library.midiChannelNames.get() : updateAllMidiChannelNames();
}

ZKList* ZKReWireAudioProcessor::updateAllMidiChannelNames() {
    const ZKRef<ZKList> names = ZKNew<ZKList>();
    for (ZKReWireAudioProcessor* processor : ZKEach<ZKReWireAudioProcessor>(getProcessors()))
        if (processor->hasEnabledChannels())
            names->addObjectsFromList(processor->getMidiChannelNames()->getKeys());
    names->sortUsingFunction([](ZKObject* first, ZKObject* second, void*) { return first->compare(second); });
    return getLibrary().midiChannelNames = names;
}

ZKMidiQueue* ZKReWireAudioProcessor::findMidiQueueForChannelName(ZKString* name) {
    ZKReWireAudioProcessor* found = nullptr;
    // Channel names end with the name of their device, so the suffix tells the device. The name
    // must be longer, as the device's name alone is no channel.
    for (ZKReWireAudioProcessor* processor : ZKEach<ZKReWireAudioProcessor>(getProcessors()))
        if (processor->hasEnabledChannels() && processor->_name->getLength() < name->getLength() &&
            name->hasSuffix(processor->_name))
            found = processor;
    return found ? found->getMidiQueueForChannelName(name) : nullptr;
}

ZKDictionary* ZKReWireAudioProcessor::getMidiChannelNames() {
    // The flag starts out true, so the first call reads the names from the device.
    if (std::exchange(_areNamesOutdated, false))
        updateMidiChannelNames();
    return _midiChannelNames;
}

void ZKReWireAudioProcessor::updateMidiChannelNames() {
    const ZKReWireLibrary* functions = getLibrary().functions;
    const auto isGiven = [](int32_t result) { return result == ZKReWireLibrary::success; };
    _midiChannelNames = ZKNew<ZKDictionary>();
    ZKReWireLibrary::EventInfo info{};
    if (functions && isGiven(functions->getEventInfo(_device, &info))) {
        for (int32_t bus = 0; bus < ZKReWireLibrary::busCount; ++bus) {
            ZKReWireLibrary::NameInfo busInfo{};
            if (!info.isBusUsed[bus] || !isGiven(functions->getEventBusInfo(_device, bus, &busInfo)))
                continue;
            for (int32_t channel = 0; channel < 16; ++channel) {
                ZKReWireLibrary::NameInfo channelInfo{};
                // Channels without a name are not offered.
                if (!isGiven(functions->getEventChannelInfo(_device, bus, channel, &channelInfo)) ||
                    !channelInfo.name[0])
                    continue;
                // Channel 2, "Bass", on bus 1, "Rack", of the device "Synth" becomes "Rack Bass
                // Channel 2 - Synth" with the number 18. The device has to come last, as
                // findMidiQueueForChannelName looks for it there.
                ZKString* name =
                    ZKString::createWithFormat("%@ Channel %d - %@", stringOf(channelInfo.name), channel, _name.get());
                if (busInfo.name[0])
                    name = ZKString::createWithFormat("%@ %@", stringOf(busInfo.name), name);
                _midiChannelNames->setObjectForKey(ZKNumber::createWithInt(bus * 16 + channel), name);
            }
        }
    }
    // Done even when the device gave no names: its queues then lose their targets and the events
    // are dropped.
    publishMidiRoutes();
}

ZKMidiQueue* ZKReWireAudioProcessor::getMidiQueueForChannelName(ZKString* name) {
    // Senders to the same name share one queue.
    if (auto* queue = _midiQueues->getObjectForKey<ZKMidiQueue>(name))
        return queue;
    // Brings the names up to date first, so that the new route finds its target. Any routes
    // published by this call lack the new queue, hence the second publishing below. A name unknown
    // to the device gets a queue too, with the target -1.
    getMidiChannelNames();
    const ZKRef<ZKMidiQueue> queue = ZKNew<ZKMidiQueue>();
    _midiQueues->setObjectForKey(queue, name);
    publishMidiRoutes();
    return queue;
}

// Senders keep their queues when the device names its channels anew.
void ZKReWireAudioProcessor::publishMidiRoutes() {
    std::vector<MidiRoute> routes;
    for (ZKString* name : ZKEach<ZKString>(_midiQueues->getKeys())) {
        const auto* target = _midiChannelNames->getObjectForKey<ZKNumber>(name);
        routes.push_back({_midiQueues->getObjectForKey<ZKMidiQueue>(name), target ? target->getIntValue() : -1});
    }
    // The audio thread gets the new routes as a whole, and each route holds a reference to its
    // queue.
    _midiRoutes.set(std::move(routes));
}
