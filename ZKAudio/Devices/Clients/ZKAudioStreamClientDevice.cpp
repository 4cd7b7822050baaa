/*
 * Exchanges messages with a host over two bridges, each with a thread of its own. The receiver
 * queues and acknowledges what comes in; the worker takes the queued messages one by one, renders
 * sound, follows the host's transport and gathers its tempo map. When no message waits, the worker
 * sends requests or, about once a second, a start-up message with the track titles. Queue and
 * titles cross between threads under separate locks. Opening resets the shared flag before it
 * starts the threads, and closing raises it before it joins them.
 */
#include "ZKAudio/Devices/Clients/ZKAudioStreamClientDevice.h"

#include "ZKAudio/Devices/Clients/ZKAudioClientDeviceSettings.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/Time/ZKTransport.h"
#include "ZKFoundation/ZKFoundation.h"

using namespace std::chrono_literals;

ZK_DESCRIBE(ZKAudioStreamClientDevice);

namespace {

// So long may the host take for an answer, and the receiver not look whether it should end.
constexpr int32_t patienceInMilliseconds = 200;

} // namespace

// The base class is built first with the preferred size, so getBufferSize already answers it when
// the chosen size is noted.
ZKAudioStreamClientDevice::ZKAudioStreamClientDevice(Bridges bridges, int32_t channelCount, int32_t clientMode)
    : ZKAudioClientDevice(channelCount, ZKAudioClientDeviceGetPreferredBufferSize()),
      _message(ZKProcessBridge::maximumLength), _bridges(bridges), _clientMode(clientMode),
      _chosenBufferSize(getBufferSize()), _knownSampleRates(ZKNew<ZKList>()), _answer(ZKProcessBridge::maximumLength) {}

void ZKAudioStreamClientDevice::releaseObjects() {
    close();
    Inherited::releaseObjects();
}

// -- Opening

void ZKAudioStreamClientDevice::open() {
    ZKAssertNamed(!_worker && !_receiver, "_worker == NULL && _receiver == NULL");
    // Comes before the threads, since the worker's start-up message tells the host these settings.
    ZKAudioClientDeviceLoadPreferences(this);
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, ZKPreferences::getDidChangeNotificationName());
    _timeStamp->invalidate();
    _timeStamp->setSampleIndex(0);
    _timeStamp->setSystemTime(ZKAudioTimeManager::getCurrentSystemTime());
    ZKGetTransport()->setCurrentTimeStamp(_timeStamp);
    // Kept so that a failed opening can give the transport its mode back.
    const int32_t formerMode = ZKGetTransport()->getClientMode();
    ZKGetTransport()->setClientMode(_clientMode);
    _titleTimer.start(1, [this] { updateTrackTitles(); });

    // Both loops run only while this is false, so it has to be reset before the threads start.
    _isEnding = false;
    _worker = platform::Thread::start([this] { work(); });
    _receiver = platform::Thread::start([this] { receiveMessages(); });
    const bool areRunning = _worker && _receiver;
    if (!areRunning) {
        // One of the two threads may have started. Closing joins it and takes the timer and the
        // observer away again.
        close();
        ZKGetTransport()->setClientMode(formerMode);
    }
    ZKAssertNamed(areRunning, "_worker != NULL && _receiver != NULL");
}

void ZKAudioStreamClientDevice::close() {
    _titleTimer.stop();
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this, ZKPreferences::getDidChangeNotificationName());
    // Has to come before the joins, which would otherwise wait for loops that never end.
    _isEnding = true;
    for (platform::Thread* thread : {&_worker, &_receiver}) {
        // A handle is empty when its thread never started or was joined before, so closing twice
        // does no harm. Emptying it also makes isOpen answer false.
        if (*thread)
            thread->join();
        *thread = {};
    }
    // No lock is needed, as both threads that use the queue have ended.
    _messages.clear();
}

void ZKAudioStreamClientDevice::handleNotification(ZKNotification* notification) {
    if (notification->getName()->isEqual(ZKPreferences::getDidChangeNotificationName()))
        ZKAudioClientDeviceLoadPreferences(this);
    Inherited::handleNotification(notification);
}

void ZKAudioStreamClientDevice::run() {
    Inherited::run();
    updateTrackTitles();
}

// -- Settings

ZKList* ZKAudioStreamClientDevice::getAvailableSampleRates() { return _knownSampleRates; }

void ZKAudioStreamClientDevice::setSampleRate(double sampleRate) {
    if (sampleRate == getSampleRate())
        return;
    // No rate gets into the list twice, and one that equals the present rate does not come this
    // far.
    if (ZKNumber* rate = ZKNumber::createWithDouble(sampleRate); !_knownSampleRates->containsObject(rate))
        _knownSampleRates->addObject(rate);
    Inherited::setSampleRate(sampleRate);
}

void ZKAudioStreamClientDevice::setBufferSize(int32_t frames) {
    // A wish for 10000 frames becomes 8192. The limited size is also the only one that
    // getAvailableBufferSizes offers.
    _chosenBufferSize = ZKAudioClientDeviceLimitBufferSize(frames);
    Inherited::setBufferSize(_chosenBufferSize);
}

// Two preloaded buffers of 512 frames at 48000 give 1024 / 48000, about 21 ms.
double ZKAudioStreamClientDevice::getOutputLatency() { return ZKAudioClientDeviceGetPreloadFrames() / getSampleRate(); }

// -- What the host shows

void ZKAudioStreamClientDevice::showDocument(ZKFilePath*) {
    _hasDocument = true;
    updateTrackTitles();
}

void ZKAudioStreamClientDevice::showNoDocument() {
    _hasDocument = false;
    updateTrackTitles();
}

// The first track is not the host's.
void ZKAudioStreamClientDevice::updateTrackTitles() {
    // Built up without the lock and moved in at the end, so the worker never waits while the mixer
    // is asked. Without a document or a running mixer the list stays empty, and that clears the
    // old titles.
    std::vector<std::u16string> titles;
    auto* mixer = ZKCast<ZKAudioMixer>(getSourceProcessor());
    if (mixer && mixer->isRunning() && _hasDocument)
        for (int32_t index = 1; index < mixer->getNumberOfTracks(); ++index) {
            ZKString* title = mixer->getTrackAtIndex(index)->getTitle();
            // A track without a title gets an empty entry, so that the titles after it keep their
            // places.
            titles.emplace_back(title ? title->getUniCharsView() : std::u16string_view());
        }
    const std::lock_guard guard(_titleLock);
    _trackTitles = std::move(titles);
}

// -- The receiver's thread

void ZKAudioStreamClientDevice::receiveMessages() {
    platform::setCurrentThreadPriority(platform::ThreadPriority::timeCritical);
    ZKProcessBridge bridge(true, _bridges.receiving);
    std::vector<uint8_t> buffer(ZKProcessBridge::maximumLength);
    ZKHostMessageWriter acknowledge(ZKProcessBridge::maximumLength);
    while (!_isEnding) {
        const int32_t length = bridge.receive(buffer.data(), patienceInMilliseconds);
        // Nothing came in. The short sleep keeps the loop from spinning should receive return at
        // once, and then the flag is looked at again.
        if (length == 0) {
            platform::sleepFor(5ms);
            continue;
        }
        ZKEnter([&] {
            // The acknowledgement follows the queueing and not the rendering, so the host does not
            // wait here for the worker. A message that enqueueMessage drops for its version is
            // acknowledged as well.
            enqueueMessage({buffer.data(), static_cast<size_t>(length)});
            ZKAudioClientDeviceMakeAcknowledge(acknowledge, true);
            bridge.send(acknowledge.getBytes().data(), static_cast<int32_t>(acknowledge.getLength()));
        });
    }
}

void ZKAudioStreamClientDevice::enqueueMessage(std::span<const uint8_t> bytes) {
    const ZKHostMessageReader message(bytes);
    if (message.getUInt32(12) != ZKAudioClientDeviceProtocolVersion)
        return;
    const std::lock_guard guard(_messageLock);
    // Runs with the lock held, so an override may change the queue but must not lock it again. It
    // sees the queue before the new message is in it.
    makeRoomForMessage(message.getUInt32(0), _messages);
    _messages.emplace_back(bytes.begin(), bytes.end());
    _messageArrived.signal();
}

bool ZKAudioStreamClientDevice::takeMessage(Message& message) {
    const std::lock_guard guard(_messageLock);
    if (_messages.empty())
        return false;
    // Moved out, so the message can be handled without the lock while the receiver adds others.
    message = std::move(_messages.front());
    _messages.pop_front();
    return true;
}

// -- The worker's thread

void ZKAudioStreamClientDevice::work() {
    platform::setCurrentThreadPriority(platform::ThreadPriority::timeCritical);
    // The worker makes this bridge and, after its loop, destroys it, so it lives on one thread
    // only.
    _host = std::make_unique<ZKProcessBridge>(false, _bridges.sending);
    _startupTime = ZKGetTime();
    _hostState = {};
    while (!_isEnding)
        ZKEnter([this] { workOnce(); });
    // A map whose last chunk never came is dropped here.
    _timeMap = nullptr;
    _host = nullptr;
}

// Does at most one thing in each call. Waiting messages go first, so a steady stream of them holds
// back requests and start-up messages. With nothing to do the worker sleeps until the receiver
// signals, but no longer than 5 ms, so that new requests are soon noticed.
void ZKAudioStreamClientDevice::workOnce() {
    constexpr double startupInterval = 1;
    if (Message bytes; takeMessage(bytes)) {
        const ZKHostMessageReader message(bytes);
        return handleMessage(message.getUInt32(0), message);
    }
    if (sendNextRequest())
        return;
    if (ZKGetTime() - _startupTime > startupInterval)
        return sendStartupMessage();
    _messageArrived.wait(5ms);
}

// True takes both a message that was sent and an answer within the patience. What the answer says
// is not looked at.
bool ZKAudioStreamClientDevice::sendMessage() {
    return _host->send(_message.getBytes().data(), static_cast<int32_t>(_message.getLength())) > 0 &&
           _host->receive(_answer.data(), patienceInMilliseconds) > 0;
}

void ZKAudioStreamClientDevice::sendStartupMessage() {
    ZKAudioClientDevicePresentation presentation;
    {
        // The titles are copied under the lock and sent without it, since sending may wait for the
        // host.
        const std::lock_guard guard(_titleLock);
        presentation.trackTitles = _trackTitles;
    }
    addTexts(presentation);
    ZKAudioClientDeviceMakeStartupMessage(_message, getDeviceOutputChannelCount(), presentation);
    sendMessage();
    // Noted whether or not the host answered, so a silent one is tried again only after another
    // interval.
    _startupTime = ZKGetTime();
}

void ZKAudioStreamClientDevice::handleMessage(uint32_t kind, const ZKHostMessageReader& message) {
    switch (kind) {
    case 0: return resynchronise(message);
    case 2: return render(message);
    case 5: return takeTimeMapChunk(message);
    default: return;
    }
}

// -- The host's transport

void ZKAudioStreamClientDevice::resynchronise(const ZKHostMessageReader& message) {
    // Checks the last field that is read here, which covers those before it.
    if (!message.has(56, 4))
        return;
    const Cycle cycle = {message.getDouble(40), message.getDouble(48), message.getUInt32(56) != 0};
    // The playing flag is left false, so if the host plays, its next buffer looks like a start to
    // followHost, which then starts the transport.
    _hostState = {.cycle = cycle, .tempo = message.getDouble(24)};
    // A transport that is not in step with the host keeps its own cycle, position and tempo. The
    // state above is noted all the same.
    if (ZKGetTransport()->getSyncMode() != ZKAudioTimeManager::Synchronous)
        return;
    ZKAudioClientDeviceRequestCycle(ZKGetTransport(), cycle.start, cycle.end, cycle.isOn);
    ZKGetTransport()->enqueueSetPlayRange(ZKAudioClientDeviceMakeTimeStamp(message.getDouble(16)), nullptr);
    if (_hostState.tempo > 0)
        ZKGetTransport()->enqueueSetTempo(_hostState.tempo);
}

void ZKAudioStreamClientDevice::followHost(const HostState& state) {
    // The old state is taken out as the new one goes in, and only differences lead to a request. A
    // host that goes from 120 to 125 thus causes one change of tempo, not one for each buffer.
    const HostState last = std::exchange(_hostState, state);
    if (state.cycle != last.cycle)
        ZKAudioClientDeviceRequestCycle(ZKGetTransport(), state.cycle.start, state.cycle.end, state.cycle.isOn);
    if (state.tempo != last.tempo && state.tempo > 0)
        ZKGetTransport()->enqueueSetTempo(state.tempo);
    if (state.isPlaying && !last.isPlaying) {
        // The beat is that of the buffer which render placed just before, so playing starts where
        // the host is.
        ZKGetTransport()->enqueueSetPlayRange(ZKAudioClientDeviceMakeTimeStamp(_timeStamp->getBeat()), nullptr);
        ZKGetTransport()->enqueuePlay(ZKAudioTimeManager::Synchronous);
    } else if (last.isPlaying && !state.isPlaying) {
        ZKGetTransport()->enqueueStop();
    }
}

// -- Sound

void ZKAudioStreamClientDevice::render(const ZKHostMessageReader& message) {
    if (!message.has(68, 4))
        return;
    // Kept for beginAudioMessage, which puts both values into each message that answers this
    // request.
    _echo[0] = message.getUInt32(64);
    _echo[1] = message.getUInt32(68);
    // The sample index advances by one buffer for each request, while the beat comes from the
    // host.
    placeBuffer(getSampleIndex() + getBufferSize(), message.getDouble(16));
    // The lock is held while sendOutput reads the output buffers, and goes when this branch ends.
    if (const BufferLock buffer = renderBuffer()) {
        ZKAudioClientDeviceSyncSampleRate(ZKGetTransport(), this, message.getDouble(48));
        sendOutput();
    } else {
        // Without a buffer the host still gets its answer, a message with no chunks.
        beginAudioMessage();
        sendMessage();
    }
    // The sound has been sent by now, so a start, stop or new tempo shows in a later buffer at the
    // earliest.
    followHost({.cycle = {message.getDouble(32), message.getDouble(40), message.getUInt32(56) != 0},
                .tempo = message.getDouble(24),
                .isPlaying = message.getUInt32(60) != 0});
}

void ZKAudioStreamClientDevice::beginAudioMessage() {
    constexpr size_t headerLength = 96;
    _chunkCount = 0;
    ZKAudioClientDeviceBeginMessage(_message, ZKAudioClientDeviceMessageKind::Audio, headerLength);
    _message.setUInt32(20, _echo[0]);
    _message.setUInt32(24, _echo[1]);
    _message.setUInt32(28, ZKGetTransport()->isExclusiveProcessing());
}

namespace {

constexpr size_t chunkHeaderLength = 16;

// A chunk of 512 frames takes 16 + 4 * 512 = 2064 bytes.
size_t getChunkLength(int32_t frames) { return chunkHeaderLength + sizeof(float) * static_cast<size_t>(frames); }

} // namespace

bool ZKAudioStreamClientDevice::hasRoomForChunk(int32_t frames) const {
    constexpr size_t usualLength = 96 + 32768;
    // The first test looks at the length before the chunk is added, so the last chunk may pass the
    // mark. With 512 frames fifteen chunks make 31056 bytes, and a sixteenth still goes in if the
    // capacity allows; at 33120 bytes the message is full.
    return _message.getLength() < usualLength && _message.hasRoomFor(getChunkLength(frames));
}

// The caller has to ask hasRoomForChunk first, as nothing is checked here.
void ZKAudioStreamClientDevice::addChunk(int32_t channel, int32_t location, int32_t length) {
    _message.addUInt32(static_cast<uint32_t>(getChunkLength(length)));
    _message.addUInt32(static_cast<uint32_t>(channel));
    _message.addUInt32(static_cast<uint32_t>(location));
    _message.addUInt32(static_cast<uint32_t>(length));
    _message.addSamples(_deviceOutputBuffers[channel] + location, static_cast<size_t>(length));
    // Count and length are brought up to date with each chunk, so the message can be sent after
    // any of them.
    _message.setUInt32(16, ++_chunkCount);
    ZKAudioClientDeviceSetMessageLength(_message);
}

// -- The map of the host's tempo, which comes in chunks

void ZKAudioStreamClientDevice::takeTimeMapChunk(const ZKHostMessageReader& message) {
    constexpr size_t headerLength = 24;
    constexpr size_t entryLength = 40;
    constexpr int32_t longestMap = 100000;
    if (!message.has(0, headerLength))
        return;
    // The number of entries has to fit the message: 100 of them need 24 + 100 * 40 = 4024 bytes.
    // If it does not, or the list already holds 100000 objects, two for each entry, the map counts
    // as incomplete and its remaining entries are passed over.
    const size_t count = message.getUInt32(20);
    if (!_timeMap)
        _timeMap = ZKNew<ZKList>();
    // A map with a hole would place the song wrong: none at all is better.
    _isTimeMapComplete = _isTimeMapComplete && count <= (message.getLength() - headerLength) / entryLength &&
                         _timeMap->getCount() < longestMap;
    for (size_t index = 0; _isTimeMapComplete && index < count; ++index) {
        // The second entry starts at 24 + 40 = 64. Inside an entry the position is at 16, the
        // tempo at 24, and the time signature at 32 and 36.
        const size_t offset = headerLength + index * entryLength;
        const ZKRef<ZKAudioTimeEnvironment> environment = ZKNew<ZKAudioTimeEnvironment>();
        // A tempo or time signature that is not positive is not set, and the new environment keeps
        // what it began with.
        if (const double tempo = message.getDouble(offset + 24); tempo > 0)
            environment->setTempo(tempo);
        const int32_t numerator = message.getInt32(offset + 32);
        const int32_t denominator = message.getInt32(offset + 36);
        if (numerator > 0 && denominator > 0)
            environment->setTimeSignature(numerator, denominator);
        _timeMap->addObject(makeTimeMapStamp(message, offset));
        _timeMap->addObject(environment);
    }
    // A negative number marks the last chunk. Until it comes the list goes on growing from one
    // message to the next.
    const bool isLast = message.getInt32(16) < 0;
    if (!isLast)
        return;
    // List and flag are both set back here even when the map is thrown away, so a broken map does
    // not spoil the next one.
    const ZKRef<ZKList> timeMap = std::exchange(_timeMap, nullptr);
    if (std::exchange(_isTimeMapComplete, true))
        takeTimeMap(timeMap);
}

ZKRef<ZKAudioTimeStamp> ZKAudioStreamClientDevice::makeTimeMapStamp(const ZKHostMessageReader& message, size_t offset) {
    return ZKAudioClientDeviceMakeTimeStamp(message.getDouble(offset + 16));
}
