/*
 * Turns changes of the transport into request objects, queues them under a lock, and carries them
 * out later in the order they came. The enqueue methods fill in a request and post a notification;
 * executeRequests takes the requests out one by one and hands them to execute. While an export
 * runs nothing is taken, so the requests wait in the queue for a later call. What is carried out
 * depends on the client mode, since a ReWire host has already started or stopped by then.
 */
#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Time/ZKAudioHostTransport.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKAudio/Time/ZKAudioTimeManagerDelegate.h"
#include "ZKAudio/Time/ZKAudioTimeManagerRequest.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

// Changes of the transport that come from other threads: from machines that lead it, and from hosts.

namespace {

using Request = ZKAudioTimeManagerRequest;

ZKRef<Request> makeRequest(Request::Kind kind) {
    ZKRef<Request> request = ZKNew<Request>();
    request->kind = kind;
    return request;
}

} // namespace

ZKString* ZKAudioTimeManager::getDidEnqueueRequestNotificationName() {
    return "ZKAudioTimeManagerDidEnqueueRequestNotification"_zk;
}

void ZKAudioTimeManager::enqueue(ZKAudioTimeManagerRequest* request) {
    {
        // The lock covers the push alone and is released before the notification is posted, so
        // whoever answers that can take requests at once.
        const std::lock_guard lock(_requestLock);
        _requests.push_back(request);
    }
    // Posts of the same name may be merged. Three requests in a row can arrive as one
    // notification, which is why executeRequests empties the queue and does not stop after one.
    ZKNotificationCenter::getDistributedCenter()->postNotification(
        getDidEnqueueRequestNotificationName(), this, nullptr, ZKPostWhenIdle, ZKNotificationCoalescingOnName);
}

void ZKAudioTimeManager::enqueuePlay(int32_t syncMode) {
    const ZKRef<Request> request = makeRequest(Request::Play);
    request->syncMode = syncMode;
    enqueue(request);
}

void ZKAudioTimeManager::enqueueStop() { enqueue(makeRequest(Request::Stop)); }

void ZKAudioTimeManager::enqueueSetCycle(const ZKAudioTimeStamp* start, const ZKAudioTimeStamp* end,
                                         int32_t cycleMode) {
    const ZKRef<Request> request = makeRequest(Request::SetCycle);
    // The copies belong to the request, so the caller may change its stamps afterwards. A song
    // time that is lacking is filled in when _setCycleRange runs, not here.
    request->start = ZKAudioTimeStamp::newCopy(start);
    request->end = ZKAudioTimeStamp::newCopy(end);
    request->cycleMode = cycleMode;
    enqueue(request);
}

void ZKAudioTimeManager::enqueueSetPlayRange(const ZKAudioTimeStamp* start, const ZKAudioTimeStamp* end) {
    const ZKRef<Request> request = makeRequest(Request::SetPlayRange);
    request->start = ZKAudioTimeStamp::newCopy(start);
    request->end = ZKAudioTimeStamp::newCopy(end);
    enqueue(request);
}

void ZKAudioTimeManager::enqueueSetTempo(double tempo) {
    const ZKRef<Request> request = makeRequest(Request::SetTempo);
    request->tempo = tempo;
    enqueue(request);
}

void ZKAudioTimeManager::enqueueSetTimeSignature(int32_t numerator, int32_t denominator) {
    const ZKRef<Request> request = makeRequest(Request::SetTimeSignature);
    request->numerator = numerator;
    request->denominator = denominator;
    enqueue(request);
}

void ZKAudioTimeManager::enqueueSetBridgeTrackMasks(int32_t activeMask, int32_t stereoMask, int32_t recordMask) {
    const ZKRef<Request> request = makeRequest(Request::SetBridgeTrackMasks);
    request->activeMask = activeMask;
    request->stereoMask = stereoMask;
    request->recordMask = recordMask;
    enqueue(request);
}

void ZKAudioTimeManager::enqueueSetExclusiveProcessor(ZKList* tempoMap) {
    const ZKRef<Request> request = makeRequest(Request::SetExclusiveProcessor);
    // The list is shared and not copied: a change made to it before the request is carried out
    // shows up there.
    request->tempoMap = tempoMap;
    enqueue(request);
}

void ZKAudioTimeManager::enqueueSetSampleRate(double sampleRate) {
    const ZKRef<Request> request = makeRequest(Request::SetSampleRate);
    request->sampleRate = sampleRate;
    enqueue(request);
}

// -- Carrying them out

// In real time the device plays, and other machines go on.
bool ZKAudioTimeManager::isExporting() const {
    return _clientMode == Exporting || (_clientMode == StandAlone && _isBusy);
}

ZKRef<ZKAudioTimeManagerRequest> ZKAudioTimeManager::takeRequest() {
    const std::lock_guard lock(_requestLock);
    if (_requests.empty())
        return nullptr;
    ZKRef<Request> request = std::move(_requests.front());
    _requests.pop_front();
    return request;
}

void ZKAudioTimeManager::executeRequests() {
    // Asked again before each request, since the one just carried out may have changed the state.
    // takeRequest has let go of the lock by the time execute runs, so a request added meanwhile is
    // taken in the same loop.
    while (!isExporting()) {
        const ZKRef<Request> request = takeRequest();
        if (!request)
            return;
        execute(*request);
    }
}

// What a host has done is only stored, and not asked of it again.
void ZKAudioTimeManager::execute(const ZKAudioTimeManagerRequest& request) {
    const bool isReWire = _clientMode == ReWireClient || _clientMode == ReWire2Client;
    switch (request.kind) {
    case Request::Play:
        if (request.syncMode == Synchronous)
            endScrubbing();
        return isReWire ? followHostStart(request.syncMode) : play(request.syncMode);
    case Request::Stop: return isReWire ? stopPlaying() : stop();
    case Request::SetCycle:
        // The range goes first, so that a cycle which the mode switches on already has its new
        // bounds. A mode that is the same as before causes no second notification.
        _setCycleRange(request.start, request.end);
        _setCycleMode(request.cycleMode);
        return;
    case Request::SetPlayRange: return setPlayRange(request.start, request.end);
    case Request::SetTempo: return _setTempo(request.tempo);
    case Request::SetTimeSignature:
        // In other client modes the request is used up without effect.
        if (_clientMode == StandAlone)
            setTimeSignature(request.numerator, request.denominator);
        return;
    case Request::SetBridgeTrackMasks:
        if (_clientMode == BridgeClient)
            applyTrackMasks(request);
        return;
    case Request::SetExclusiveProcessor: return setExclusiveProcessor(request.tempoMap);
    case Request::SetSampleRate: return applySampleRate(request.sampleRate);
    }
}

// Who hears of the stop may go to where that was, and the machine has said already where it starts.
void ZKAudioTimeManager::endScrubbing() {
    if (!isScrubbing())
        return;
    // Held across the stop, because those who hear of it may set another range. The end is then
    // cleared.
    const ZKRef<ZKAudioTimeStamp> start = getPlayRangeStart();
    stop();
    setPlayRange(start, nullptr);
}

void ZKAudioTimeManager::followHostStart(int32_t syncMode) {
    if (_isPlaying || _isGoingToStop)
        return;
    // If the start was expected, _willStartPlaying is not called again. An expected start of a
    // ReWire 2 client needs nothing here, one of a ReWire client only _didStartPlaying. An
    // unexpected start goes through both steps, for ReWire 2 as Synchronous whatever mode was
    // given.
    const bool isExpected = _isGoingToPlay; // the host was asked
    if (isExpected && isReWire2Client())
        return;
    if (!isExpected)
        _willStartPlaying(isReWire2Client() ? Synchronous : syncMode);
    _didStartPlaying();
}

void ZKAudioTimeManager::applyTrackMasks(const ZKAudioTimeManagerRequest& request) {
    getHostTransport().applyTrackConfiguration(request.activeMask, request.stereoMask, request.recordMask);
    ZKAudioDevice* device = getDevice();
    ZKAudioMixer* mixer = device ? ZKCast<ZKAudioMixer>(device->getSourceProcessor()) : nullptr;
    // The masks have been applied by now. Only a mixer in punch recording gets its directory set
    // again, with the one the delegate names at this moment.
    if (mixer && mixer->getRecordingMode() == ZKAudioMixer::PunchRecording)
        mixer->setRecordingDirectory(getDelegate().audioTimeManagerGetRecordingDirectory(this));
}
