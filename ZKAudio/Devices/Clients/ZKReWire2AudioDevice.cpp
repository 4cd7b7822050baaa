/*
 * Lets a host process drive the transport and fetch sound from the mixer block by block. On the
 * port's thread, messages from the host become queued transport requests or, for the two render
 * kinds, a reply with the samples of each channel. The other way, the requestHost methods send the
 * host what the user or the system wants changed. _isWaitingForHost ties the threads together:
 * while open() waits for the host's position, renders get no sound, and takePosition ends the
 * wait.
 */
#include "ZKAudio/Devices/Clients/ZKReWire2AudioDevice.h"

#include "ZKAudio/Time/ZKTransport.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKReWire2AudioDevice);

namespace {

constexpr uint32_t protocolVersion = 2;
constexpr size_t blockHeaderLength = 8; // of a channel in an answer

// Read when a device is constructed and when the host is looked up by name, so a change doesn't
// reach a device that exists already.
std::atomic<int32_t> channelCount{8};
std::atomic<float> extraLatency{0}; // in seconds

// The numbers are what the host sends at offset 0, counted from Stop as 0 to StartAndRender as 7.
// A new kind put in between would shift those after it.
enum HostMessageKind : uint32_t { Stop, Render, TimeSignature, Tempo, Cycle, Position, Nothing, StartAndRender };

enum RequestCode : uint32_t {
    TransportRequest = 1,
    TimeSignatureRequest = 2,
    TempoRequest = 4,
    CycleRequest = 8,
    LocateRequest = 16,
    StateRequest = 32,
};

ZKString* makeHostPortName(int32_t count) { return ZKString::createWithFormat("ZKReWire2AudioDeviceHost%d_0", count); }

/// The longest buffer for each channel.
size_t getLongestReply(int32_t count, int32_t frames) {
    // With 8 channels and 512 frames this is 8 * (8 + 4 * 512) = 16448 bytes. Both factors are
    // widened first, so the product isn't formed in 32 bits.
    return static_cast<size_t>(count) * (blockHeaderLength + sizeof(float) * static_cast<size_t>(frames));
}

// The caller adds what belongs to the request.
ZKHostMessageWriter makeRequest(RequestCode code) {
    constexpr size_t length = 56;
    ZKHostMessageWriter request(length);
    // Fields that the caller leaves alone are sent as 0. A stop relies on this: it is a
    // TransportRequest whose field at offset 8 stays 0, where play writes 1.
    request.begin(length);
    request.setUInt32(0, code);
    request.setUInt32(4, protocolVersion);
    return request;
}

} // namespace

ZKReWire2AudioDevice::ZKReWire2AudioDevice()
    : ZKAudioPortClientDevice(channelCount), _reply(getLongestReply(channelCount, longestBuffer)) {}

bool ZKReWire2AudioDevice::isHostRunning() {
    // Looked up once, on the first call, and with the channel count of that moment. A host that
    // starts or quits later doesn't change the answer.
    static const bool wasRunning = [] {
        const ZKPoolScope pool;
        return ZKMessagePort::connectToPort(makeHostPortName(channelCount)) != nullptr;
    }();
    return wasRunning;
}

void ZKReWire2AudioDevice::setChannelCount(int32_t count) { channelCount = count; }

void ZKReWire2AudioDevice::setExtraLatency(float milliseconds) { extraLatency = milliseconds / 1000; }

double ZKReWire2AudioDevice::getExtraLatency() { return extraLatency; }

ZKString* ZKReWire2AudioDevice::getHostPortName() const { return makeHostPortName(_outputChannelCount); }

// -- Opening

void ZKReWire2AudioDevice::open() {
    constexpr size_t usualPortSize = 65536;
    if (isOpen())
        return;
    // Remembered because a failed opening has to put the former mode back.
    const int32_t clientMode = ZKGetTransport()->getClientMode();
    placeBuffer(0, 0);
    ZKGetTransport()->setClientMode(ZKAudioTimeManager::ReWire2Client);
    // Set before the port exists, since messages may arrive as soon as it does and none may render
    // or start the transport yet.
    _isWaitingForHost = true;
    ZKString* name = ZKString::createWithFormat("ZKReWire2AudioDeviceClient%d", _outputChannelCount);
    // The port has to hold the longest reply, which outgrows the usual size when there are many
    // channels.
    const size_t portSize = std::max(usualPortSize, getLongestReply(_outputChannelCount, longestBuffer));
    if (!openClientPort(name, static_cast<int32_t>(portSize)) || !connectToHost(getHostPortName())) {
        close();
        return ZKGetTransport()->setClientMode(clientMode);
    }
    queryHostState();
    // The position that queryHostState obtained is only queued until here.
    ZKGetTransport()->executeRequests();
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKReWire2AudioDeviceLoadedNotification"_zk, this,
                                                               nullptr, ZKPostNow);
}

// Stops the host, asks for its state and blocks the calling thread until a Position message
// arrives or _longestQuery seconds have passed. The answer comes on the port's thread.
void ZKReWire2AudioDevice::queryHostState() {
    constexpr double timeToStop = 0.5;
    requestHostStop();
    ZKThread::sleepForSeconds(timeToStop);
    // Raised again after the pause, because a Position sent while the host was stopping has
    // cleared it and would pass for the answer.
    _isWaitingForHost = true;
    sendHostRequest(makeRequest(StateRequest));
    const double latestTime = ZKGetTime() + _longestQuery;
    while (_isWaitingForHost && ZKGetTime() < latestTime)
        ZKThread::sleepForSeconds(0.001);
    // Exchange tells whether the answer came and ends the wait in one step. If it did not come,
    // the flag is now down all the same, so later renders are served, and the song is set to its
    // beginning.
    if (!_isWaitingForHost.exchange(false))
        return;
    ZKLog("Cannot query host state");
    const ZKRef<ZKAudioTimeStamp> beginning = ZKAudioClientDeviceMakeTimeStamp(0);
    beginning->setSongTime(0);
    ZKGetTransport()->enqueueSetPlayRange(beginning, beginning);
}

// -- What the system wants of the host

void ZKReWire2AudioDevice::sendHostRequest(const ZKHostMessageWriter& request) {
    constexpr double patience = 2;
    const ZKPoolScope pool;
    askHost(getHostPortName(),
            ZKData::createWithBytes(request.getBytes().data(), static_cast<int32_t>(request.getLength())), patience);
}

void ZKReWire2AudioDevice::requestHostPlay() {
    ZKHostMessageWriter request = makeRequest(TransportRequest);
    request.setUInt32(8, 1);
    sendHostRequest(request);
}

// Without a connection the transport is stopped here, as no Stop message will come back to do it.
void ZKReWire2AudioDevice::requestHostStop() {
    sendHostRequest(makeRequest(TransportRequest));
    if (!connectToHost(getHostPortName())) // and nobody will answer
        ZKGetTransport()->enqueueStop();
}

void ZKReWire2AudioDevice::requestHostTempo(double tempo) {
    ZKHostMessageWriter request = makeRequest(TempoRequest);
    request.setDouble(40, tempo);
    sendHostRequest(request);
}

void ZKReWire2AudioDevice::requestHostTimeSignature(int32_t numerator, int32_t denominator) {
    ZKHostMessageWriter request = makeRequest(TimeSignatureRequest);
    request.setUInt32(12, static_cast<uint32_t>(numerator));
    request.setUInt32(16, static_cast<uint32_t>(denominator));
    sendHostRequest(request);
}

void ZKReWire2AudioDevice::requestHostCycle(double startBeat, double endBeat, bool isOn) {
    ZKHostMessageWriter request = makeRequest(CycleRequest);
    request.setUInt32(20, isOn);
    request.setDouble(24, std::max(startBeat, 0.0));
    request.setDouble(32, std::max(endBeat, 0.0));
    sendHostRequest(request);
}

// A host knows nothing before its first beat. It may stand there already, and then says nothing.
void ZKReWire2AudioDevice::requestHostLocate(double beat) {
    ZKHostMessageWriter request = makeRequest(LocateRequest);
    request.setDouble(48, std::max(beat, 0.0));
    sendHostRequest(request);
    // For beat -2 the host is asked for 0, and the transport's own start is moved to 0 as well,
    // with its end kept.
    if (beat < 0)
        ZKGetTransport()->enqueueSetPlayRange(ZKAudioClientDeviceMakeTimeStamp(0), ZKGetTransport()->getPlayRangeEnd());
}

// -- The port's thread

bool ZKReWire2AudioDevice::isHostMessage(const ZKHostMessageReader& message) {
    constexpr size_t length = 64;
    static std::atomic<bool> isConflictTold{false};
    if (message.getLength() != length)
        return false;
    const bool isKnown = message.getUInt32(4) == protocolVersion;
    if (!isKnown && !isConflictTold.exchange(true))
        ZKNotificationCenter::getDistributedCenter()->postNotification(
            "ZKReWire2AudioDeviceVersionConflictNotification"_zk, this);
    return isKnown;
}

ZKData* ZKReWire2AudioDevice::handleHostMessage(const ZKHostMessageReader& message) {
    // Each message carries the sample rate, so it is followed before the kind is looked at, even
    // for kinds that do nothing else.
    followSampleRate(message.getDouble(56));
    const double beat = message.getDouble(48);
    switch (message.getUInt32(0)) {
    case Stop: ZKGetTransport()->enqueueStop(); return nullptr;
    case Render: break;
    case TimeSignature:
        ZKGetTransport()->enqueueSetTimeSignature(message.getInt32(12), message.getInt32(16));
        return nullptr;
    case Tempo:
        // The reader turns NaN and infinity into 0, so this test keeps them out too.
        if (const double tempo = message.getDouble(40); tempo > 0)
            ZKGetTransport()->enqueueSetTempo(tempo);
        return nullptr;
    case Cycle:
        ZKAudioClientDeviceRequestCycle(ZKGetTransport(), message.getDouble(24), message.getDouble(32),
                                        message.getUInt32(20) != 0);
        return nullptr;
    case Position: takePosition(beat); return nullptr;
    case StartAndRender:
        // The host may repeat this kind while the transport runs already; then it is a plain
        // render.
        if (!_isWaitingForHost && !ZKGetTransport()->isPlaying())
            startTransport(beat);
        break;
    default: return nullptr;
    }
    // Reached only by the two render kinds.
    return _isWaitingForHost ? nullptr : measureLoad([&] { return processHostBuffer(message); });
}

void ZKReWire2AudioDevice::takePosition(double beat) {
    ZKGetTransport()->enqueueSetPlayRange(ZKAudioClientDeviceMakeTimeStamp(beat),
                                          ZKGetTransport()->readSetup()->playRangeEnd);
    // Cleared last, so that when queryHostState wakes, the new position is already in the queue
    // for open() to execute.
    _isWaitingForHost = false;
}

ZKData* ZKReWire2AudioDevice::processHostBuffer(const ZKHostMessageReader& message) {
    const int32_t frames = message.getInt32(8);
    // The count comes from another process and decides how far the output buffers are read below,
    // so it is checked before anything uses it.
    if (frames < 0 || frames > getBufferSize())
        return nullptr;
    noteLatency(frames, message.getDouble(56));
    // The beat is the host's, the sample index the device's own count. This has to precede the
    // rendering, which takes its place in the song from it.
    placeBuffer(getSampleIndex(), message.getDouble(48));
    _reply.begin(0);
    {
        // Held while the samples are copied out. Without the lock each channel still gets its
        // 8-byte header, with a length of 0, so the host finds all channels in the reply.
        const BufferLock buffer = renderFrames(frames);
        for (int32_t channel = 0; channel < _outputChannelCount; ++channel) {
            _reply.addUInt32(0);
            _reply.addUInt32(buffer ? static_cast<uint32_t>(frames) : 0);
            if (buffer)
                _reply.addSamples(_deviceOutputBuffers[channel], static_cast<size_t>(frames));
        }
    }
    // Here the device moves its time stamp on by itself: index 1000 and 256 frames give 1256 for
    // the next buffer. The index is read before invalidate() is called.
    if (ZKGetTransport()->getSyncMode() == ZKAudioTimeManager::Synchronous) {
        const int64_t nextIndex = getSampleIndex() + frames;
        _timeStamp->invalidate();
        _timeStamp->setSampleIndex(nextIndex);
    }
    return makeReply(_reply);
}
