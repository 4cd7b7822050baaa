/*
 * Sets up the transport and holds what the audio thread reads of it. The device, the time
 * environment and the links to other machines lie in one published setup: the setters replace
 * single members through `_setup.change`, and readers hold the whole of it through `readSetup`.
 * Other threads ask for changes by a notification, on which the manager executes its queued
 * requests. It observes that notification from `initObject` until `releaseObjects`.
 */
#include "ZKAudio/Time/ZKAudioTimeManager.h"

#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKAudio/Time/ZKAudioTimeManagerDelegate.h"
#include "ZKAudio/Time/ZKAudioTimeManagerRequest.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKMemory.h"
#include "ZKFoundation/System/ZKNotification.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKAudioTimeManager);

namespace {

// Exporting has no case and takes the default, as an unknown number does. The answer is never
// null.
const char* getClientModeText(int32_t clientMode) {
    switch (clientMode) {
    case ZKAudioTimeManager::StandAlone: return "Stand alone application";
    case ZKAudioTimeManager::ReWireClient: return "ReWire client";
    case ZKAudioTimeManager::BridgeClient: return "Bridge client";
    case ZKAudioTimeManager::ReWire2Client: return "ReWire2 client";
    default: return "";
    }
}

const char* getSyncModeText(int32_t syncMode) {
    switch (syncMode) {
    case ZKAudioTimeManager::Asynchronous: return "asynchronously";
    case ZKAudioTimeManager::Scrubbing: return "scrubbing";
    case ZKAudioTimeManager::Synchronous: return "synchronously";
    default: return "";
    }
}

} // namespace

ZKAudioTimeManager* ZKAudioTimeManager::getDefaultTimeManager() {
    // The initializer runs once, at the first call. `detach` gives up the reference, so nothing
    // here releases the manager, and `setTransport` has it before the first caller does.
    static ZKAudioTimeManager* const timeManager = [] {
        ZKAudioTimeManager* shared = ZKNew<ZKAudioTimeManager>().detach();
        setTransport(shared);
        return shared;
    }();
    return timeManager;
}

double ZKAudioTimeManager::getCurrentSystemTime() { return ZKGetTime(); }

void ZKAudioTimeManager::initObject() {
    Inherited::initObject();
    // Both must exist before the first start, since `_willStartPlaying` and the buffer methods use
    // them without a check for null.
    _startReferenceTimeStamp = ZKNew<ZKAudioTimeStamp>();
    _lastBufferTimeStamp = ZKNew<ZKAudioTimeStamp>();
    // One notification may tell of the requests of several managers.
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, getDidEnqueueRequestNotificationName());
}

void ZKAudioTimeManager::releaseObjects() {
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    Inherited::releaseObjects();
}

void ZKAudioTimeManager::handleNotification(ZKNotification* notification) {
    // Only the name counts, not the sender, so a manager with nothing in its queue gets here as
    // well.
    if (notification->getName()->isEqual(getDidEnqueueRequestNotificationName()))
        executeRequests();
    else
        Inherited::handleNotification(notification);
}

ZKString* ZKAudioTimeManager::getStateDescription() {
    const char* client = getClientModeText(_clientMode);
    if (!_isGoingToPlay && !_isGoingToStop && !_isPlaying)
        return ZKString::createWithFormat("%@ is %@ %@.", client, "", "doing nothing");
    // The order matters: between `_willStopPlaying` and `_didStopPlaying` both `_isGoingToStop`
    // and `_isPlaying` are set, and "going to stop" has to win.
    const char* state = _isGoingToPlay ? "going to play" : _isGoingToStop ? "going to stop" : "playing";
    return ZKString::createWithFormat("%@ is %@ %@.", client, getSyncModeText(_syncMode), state);
}

bool ZKAudioTimeManager::isOffline() {
    // The reader lives as long as the `if`, which keeps the device in place while it is asked,
    // even if `setDevice` replaces it meanwhile.
    if (const auto setup = readSetup(); setup->device)
        return setup->device->isOffline();
    const auto device = ZKAudioDevice::readDefaultDevice();
    // Where there is no default device either, the answer is false.
    return *device && (*device)->isOffline();
}

void ZKAudioTimeManager::post(const char* notificationName) {
    ZKNotificationCenter::getDefaultCenter()->postNotification(ZKString::createStaticWithConstCString(notificationName),
                                                               this, nullptr, ZKPostNow);
}

ZKAudioTimeManagerDelegate& ZKAudioTimeManager::getDelegate() const {
    static ZKAudioTimeManagerDelegate nobody;
    // Read once, so that a `setDelegate` on another thread can't put null between the test and the
    // use.
    ZKAudioTimeManagerDelegate* delegate = _delegate;
    return delegate ? *delegate : nobody;
}

// -- What the audio thread reads

void ZKAudioTimeManager::setDevice(ZKAudioDevice* device) {
    // A buffer in progress keeps the setup it began with, so its getters still answer the old
    // device. The same goes for the setters below.
    _setup.change([&](Setup& next) { next.device = device; });
}

void ZKAudioTimeManager::setTimeEnvironment(ZKAudioTimeEnvironment* timeEnvironment) {
    _setup.change([&](Setup& next) { next.timeEnvironment = timeEnvironment; });
}

void ZKAudioTimeManager::setMidiClockSender(ZKMidiClockSender* sender) {
    _setup.change([&](Setup& next) { next.midiClockSender = sender; });
}

void ZKAudioTimeManager::setMidiClockReceiver(ZKMidiClockReceiver* receiver) {
    _setup.change([&](Setup& next) { next.midiClockReceiver = receiver; });
}

void ZKAudioTimeManager::setMTCSender(ZKMTCSender* sender) {
    _setup.change([&](Setup& next) { next.mtcSender = sender; });
}

void ZKAudioTimeManager::setMTCReceiver(ZKMTCReceiver* receiver) {
    _setup.change([&](Setup& next) { next.mtcReceiver = receiver; });
}

void ZKAudioTimeManager::setExclusiveProcessing(bool isExclusive) {
    _isExclusiveProcessing = isExclusive;
    // Switching on leaves a list that is already there.
    if (!isExclusive)
        _tempoMap = nullptr;
}
