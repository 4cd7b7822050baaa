/*
 * Links the system to a host through a pair of message ports: sound goes out in chunks, and wishes
 * about the host's transport go out one message at a time. The request methods only store a wish
 * under a lock; sendNextRequest later copies all wishes, writes the first one it finds into the
 * message and clears it once it has been sent. A newer wish of the same kind replaces one that
 * still waits, so the host gets the latest value and not each step on the way.
 */
#include "ZKAudio/Devices/Clients/ZKReWireAudioDevice.h"

#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/System/ZKProcessBridge.h"

ZK_DESCRIBE(ZKReWireAudioDevice);

namespace {

constexpr int32_t channelCount = 8;

} // namespace

ZKReWireAudioDevice::ZKReWireAudioDevice()
    : ZKAudioStreamClientDevice({.receiving = keyOf("rwrx"), .sending = keyOf("rwtx")}, channelCount,
                                ZKAudioTimeManager::ReWireClient) {}

bool ZKReWireAudioDevice::isHostRunning() { return ZKProcessBridge::isHostRunning(keyOf("rwtx")); }

// -- Sound

void ZKReWireAudioDevice::handleMessage(uint32_t kind, const ZKHostMessageReader& message) {
    // This kind ends here, and the base class does not see it.
    if (kind == 1)
        ZKAudioTimeManager::getDefaultTimeManager()->enqueueStop();
    else
        Inherited::handleMessage(kind, message);
}

void ZKReWireAudioDevice::sendOutput() {
    const int32_t frames = getBufferSize();
    int32_t channel = 0;
    // The channel index outlives each message, so the next message goes on where the last one was
    // full. If five chunks fit, channels 0 to 4 go first and 5 to 7 follow. A failed send drops
    // the rest of this buffer.
    do {
        beginAudioMessage();
        for (; channel < channelCount && hasRoomForChunk(frames); ++channel)
            addChunk(channel, 0, frames);
    } while (sendMessage() && channel < channelCount);
}

void ZKReWireAudioDevice::takeTimeMap(ZKList* timeMap) {
    ZKAudioTimeManager* transport = ZKAudioTimeManager::getDefaultTimeManager();
    if (transport->isExclusiveProcessing())
        transport->enqueueSetExclusiveProcessor(timeMap);
}

// -- What the system wants of the host

template <class Value>
void ZKReWireAudioDevice::request(std::optional<Value> Requests::*member, Value value) {
    // Held for the assignment alone, so a caller never waits for a message to be sent.
    const std::lock_guard guard(_requestLock);
    _requests.*member = value;
}

void ZKReWireAudioDevice::requestHostStart() { request(&Requests::start, true); }
void ZKReWireAudioDevice::requestHostStop() {
    request(&Requests::stop, true);
    if (!isHostRunning()) // and nobody will answer
        ZKAudioTimeManager::getDefaultTimeManager()->enqueueStop();
}
void ZKReWireAudioDevice::requestHostLocate(double beat) { request(&Requests::locate, beat); }

void ZKReWireAudioDevice::requestHostTempo(double tempo) {
    // A tempo of 0 is dropped, and an earlier wish stays as it was.
    if (tempo != 0)
        request(&Requests::tempo, tempo);
}

void ZKReWireAudioDevice::requestHostTimeSignature(int32_t numerator, int32_t denominator) {
    request(&Requests::timeSignature, {numerator, denominator});
}

void ZKReWireAudioDevice::requestHostCycle(double startBeat, double endBeat, bool isOn) {
    request(&Requests::cycle, {startBeat, endBeat, isOn});
}

ZKReWireAudioDevice::Requests ZKReWireAudioDevice::getRequests() {
    const std::lock_guard guard(_requestLock);
    return _requests;
}

template <class Value>
bool ZKReWireAudioDevice::deliver(std::optional<Value> Requests::*member, const Requests& wanted) {
    if (!sendMessage())
        return false;
    const std::lock_guard guard(_requestLock);
    // Another thread may have stored a new value during the send. If 120 went out and 125 came
    // meanwhile, the two differ, and 125 stays for a later call.
    if (_requests.*member == wanted.*member)
        _requests.*member = std::nullopt;
    return true;
}

bool ZKReWireAudioDevice::sendNextRequest() {
    using Request = ZKAudioClientDeviceRequest;
    // One wish goes out per call. False means that nothing waits or that the send has failed; in
    // the second case the wish stays.
    const Requests wanted = getRequests();
    if (wanted.start) {
        ZKAudioClientDeviceMakeRequest(_message, Request::Transport);
        _message.setUInt32(20, 1);
        return deliver(&Requests::start, wanted);
    }
    if (wanted.stop) {
        ZKAudioClientDeviceMakeRequest(_message, Request::Transport);
        // The same kind of request as a start, but only the start writes 1 at offset 20.
        return deliver(&Requests::stop, wanted);
    }
    if (wanted.locate) {
        ZKAudioClientDeviceMakeRequest(_message, Request::Locate);
        _message.setDouble(32, *wanted.locate);
        return deliver(&Requests::locate, wanted);
    }
    if (wanted.tempo) {
        ZKAudioClientDeviceMakeRequest(_message, Request::Tempo);
        _message.setDouble(40, *wanted.tempo);
        return deliver(&Requests::tempo, wanted);
    }
    if (wanted.timeSignature) {
        ZKAudioClientDeviceMakeRequest(_message, Request::TimeSignature);
        _message.setUInt32(64, static_cast<uint32_t>(wanted.timeSignature->numerator));
        _message.setUInt32(68, static_cast<uint32_t>(wanted.timeSignature->denominator));
        return deliver(&Requests::timeSignature, wanted);
    }
    if (wanted.cycle) {
        ZKAudioClientDeviceMakeRequest(_message, Request::Cycle);
        _message.setUInt32(24, wanted.cycle->isOn);
        _message.setDouble(48, wanted.cycle->start);
        _message.setDouble(56, wanted.cycle->end);
        return deliver(&Requests::cycle, wanted);
    }
    return false;
}
