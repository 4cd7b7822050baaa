/*
 * Answers a host's messages on the thread of a port: serve lets a message through when the
 * subclass knows its form and processing is enabled, and what handleHostMessage returns goes back
 * as the reply. A second port, under a lock of its own, carries requests the other way. Latency
 * and load are computed along with the answers and kept in atomics for other threads.
 */
#include "ZKAudio/Devices/Clients/ZKAudioPortClientDevice.h"

#include "ZKAudio/Time/ZKTransport.h"
#include "ZKFoundation/ZKFoundation.h"

#include <numeric>

ZK_DESCRIBE(ZKAudioPortClientDevice);

namespace {

// Of the buffer that the thread renders for a host, or 0.
constinit thread_local int32_t framesInProgress = 0;

/// Leads from a port to its device, which has the port.
class PortOwner : public ZKObject {
public:
    // A plain pointer, since a counted one would close a ring: the device holds the port, and the
    // port its context.
    ZKAudioPortClientDevice* device = nullptr;
};

} // namespace

void ZKAudioPortClientDevice::releaseObjects() {
    close();
    Inherited::releaseObjects();
}

ZKList* ZKAudioPortClientDevice::getAvailableSampleRates() {
    return createNumberList({22050.0, 44100.0, 48000.0, 88200.0, 96000.0, 176400.0, 192000.0});
}

double ZKAudioPortClientDevice::getOutputLatency() { return getExtraLatency() + _averageLatency; }

// -- Ports

// The pool lets go of the port, which ends with its last reference.
bool ZKAudioPortClientDevice::openClientPort(ZKString* name, int32_t longestMessage) {
    constexpr int32_t timeCritical = 63;
    const ZKPoolScope pool;
    const ZKRef<PortOwner> owner = ZKNew<PortOwner>();
    owner->device = this;
    // What the port's thread uses is set up before the port is made, since a message may come in
    // at once.
    _replyData = ZKNew<ZKData>();
    _isClosing = false;
    _lastProcessTime = 0;
    _clientPort = ZKMessagePort::createServerPort(name, serve, longestMessage, timeCritical, owner);
    return isOpen();
}

bool ZKAudioPortClientDevice::connect(ZKString* hostPortName) {
    const ZKPoolScope pool;
    // A connection that exists is kept, and the name is then not looked at.
    if (!_hostPort)
        _hostPort = ZKMessagePort::connectToPort(hostPortName);
    return static_cast<bool>(_hostPort);
}

bool ZKAudioPortClientDevice::connectToHost(ZKString* name) {
    const std::lock_guard guard(_hostLock);
    return connect(name);
}

// A host that was started anew has another port.
ZKRef<ZKData> ZKAudioPortClientDevice::askHost(ZKString* portName, ZKData* request, double timeoutInSeconds) {
    const std::lock_guard guard(_hostLock);
    // The first attempt may meet a connection whose port has gone. The exception for that clears
    // it, and the second attempt connects anew; any other exception ends the request with null.
    for (int32_t attempt = 0; attempt < 2 && connect(portName); ++attempt) {
        try {
            return _hostPort->sendMessage(request, timeoutInSeconds);
        } catch (ZKException* exception) {
            if (!exception->hasName("ZKMessagePortDisconnectException"))
                return nullptr;
            _hostPort = nullptr;
        }
    }
    return nullptr;
}

void ZKAudioPortClientDevice::close() {
    // Goes up first, because startTransport may be waiting on the port's thread, and the next line
    // waits for that thread in turn.
    _isClosing = true;
    _clientPort = nullptr; // waits for its thread
    _hostPort = nullptr;
    _replyData = nullptr;
}

bool ZKAudioPortClientDevice::suspendProcessing() {
    // With the flag down canRender refuses new buffers, so only one that has begun is left to wait
    // for.
    _isProcessingEnabled = false;
    waitForBufferEnd();
    return true;
}

// -- The port's thread

ZKData* ZKAudioPortClientDevice::serve(ZKMessagePort* port, ZKData* request) {
    ZKAudioPortClientDevice* device = static_cast<PortOwner*>(port->getContext())->device;
    if (!request)
        return nullptr;
    const ZKLockedBytes bytes(request);
    const ZKHostMessageReader message({bytes.data(), bytes.size()});
    return device->isHostMessage(message) && device->_isProcessingEnabled ? device->handleHostMessage(message)
                                                                          : nullptr;
}

ZKData* ZKAudioPortClientDevice::makeReply(const ZKHostMessageWriter& message) {
    // The same object serves for each reply, so its content holds only until the next one is made.
    _replyData->setLength(0);
    _replyData->appendBytes(message.getBytes().data(), static_cast<int32_t>(message.getLength()));
    return _replyData;
}

ZKAudioClientDevice::BufferLock ZKAudioPortClientDevice::renderFrames(int32_t frames) {
    if (frames == 0)
        return {};
    // The length counts on this thread alone and just for the call of renderBuffer. Other threads
    // go on seeing the usual size.
    framesInProgress = frames;
    const ZKScopeExit end([] { framesInProgress = 0; });
    return renderBuffer();
}

int32_t ZKAudioPortClientDevice::getBufferSize() {
    return framesInProgress > 0 ? framesInProgress : Inherited::getBufferSize();
}

void ZKAudioPortClientDevice::followSampleRate(double sampleRate) {
    // The change is only queued, so the old rate may still hold for the buffer that follows.
    if (ZKAudioClientDeviceIsSampleRate(sampleRate) && ZKGetTransport()->getDevice() &&
        ZKGetTransport()->getSampleRate() != sampleRate)
        ZKGetTransport()->enqueueSetSampleRate(sampleRate);
}

void ZKAudioPortClientDevice::noteLatency(int32_t frames, double sampleRate) {
    if (frames <= 0 || !ZKAudioClientDeviceIsSampleRate(sampleRate))
        return;
    _latencyIndex = (_latencyIndex + 1) % _latencyHistory.size();
    // 512 frames at 48000 give 2 * 512 / 48000, about 21 ms. The history starts with zeros, so the
    // average climbs to its value over the first sixteen buffers.
    _latencyHistory[_latencyIndex] = 2 * frames / sampleRate;
    _averageLatency = std::accumulate(_latencyHistory.begin(), _latencyHistory.end(), 0.0) / _latencyHistory.size();
}

ZKData* ZKAudioPortClientDevice::measureLoad(const std::function<ZKData*()>& answer) {
    const double startTime = ZKGetTime();
    ZKData* reply = answer();
    const double now = ZKGetTime();
    const double lastTime = std::exchange(_lastProcessTime, now);
    // An answer that took 2 ms and was ready 10 ms after the one before gives 0.2. The first
    // answer has nothing to be compared with and leaves the load alone.
    if (lastTime != 0 && now > lastTime)
        _processorLoad = static_cast<float>((now - startTime) / (now - lastTime));
    return reply;
}

void ZKAudioPortClientDevice::startTransport(double beat) {
    constexpr double longestWait = 10;
    ZKGetTransport()->enqueueSetPlayRange(ZKAudioClientDeviceMakeTimeStamp(beat), nullptr);
    ZKGetTransport()->enqueuePlay(ZKAudioTimeManager::Synchronous);
    _timeStamp->invalidate();
    _timeStamp->setSampleIndex(0);
    const double latestTime = ZKGetTime() + longestWait;
    // The transport takes up its queue elsewhere, so this thread sleeps in short steps until it
    // plays, the device closes or ten seconds have gone.
    while (!ZKGetTransport()->isPlaying() && !_isClosing && ZKGetTime() < latestTime)
        ZKThread::sleepForSeconds(0.001);
}
