/*
 * Takes the transport through its start, its buffers and its stop. A start and a stop have two
 * steps each, will and did, which must alternate; each step tells the delegate, then the
 * notification center, then the MIDI senders. On the device's thread `beginBuffer` takes a
 * snapshot of the setup and of whether it plays, from which the getters answer until `endBuffer`.
 * The end of a buffer only raises `_isStopNeeded` and leaves the stop to others. The two threads
 * meet in `_bufferCount`, by which a stop waits for the last buffer.
 */
#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKAudio/Midi/ZKMidiSender.h"
#include "ZKAudio/Time/ZKAudioHostTransport.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKAudio/Time/ZKAudioTimeManagerDelegate.h"
#include "ZKAudio/Time/ZKIsLedByTimeCode.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/Runtime/ZKThread.h"

#include <ranges>

// How the transport starts and stops, and what it does for each buffer.

namespace {

// The manager whose buffer the thread processes.
constinit thread_local const ZKAudioTimeManager* managerOfBuffer = nullptr;

// How long a host may take to stop, in seconds.
constexpr double longestHostStop = 4;

// An export goes through the song as fast as it can, where no machine could follow. The instruments in it do.
template <class Tell>
void tellMidiSenders(const ZKAudioTimeManager* timeManager, Tell&& tell) {
    const bool isExporting = timeManager->getClientMode() == ZKAudioTimeManager::Exporting;
    const auto senders = ZKMidiSender::getActiveSenders();
    for (ZKMidiSender* sender : std::views::reverse(*senders))
        if (!isExporting || !sender->leadsMachines())
            tell(sender);
}

// Sets the flag of a step that all are told of. Whoever raises keeps the step from happening, but only this once.
template <class Tell>
void enterStep(std::atomic<bool>& flag, Tell&& tell) {
    // Raised first, so that those who are told already find the step under way. After success it
    // stays up until the matching did step lowers it. After an exception it must fall, or `play`
    // and `stopPlaying` would return at once from then on.
    flag = true;
    try {
        tell();
    } catch (...) {
        flag = false;
        throw;
    }
}

} // namespace

// -- Starting

void ZKAudioTimeManager::play(int32_t syncMode) {
    // A ReWire client that still waits for its host has `_isGoingToPlay` set, so a second call
    // does not ask the host again.
    if (_isPlaying || _isGoingToPlay)
        return;
    if (isReWire2Client() && syncMode == Synchronous) {
        ZKAssertNamed(getDevice(), "_device");
        _isStopNeeded = _isUnderrun = false;
        // Only the request goes out. `_syncMode`, `_isPlaying` and `_isGoingToPlay` stay as they
        // are, and no step of the start is taken here.
        getHostTransport().requestHostPlay();
        return;
    }
    if (ZKAudioHostTransport& host = getHostTransport(); host.playsLocally() && syncMode != Synchronous)
        host.startLocalPlayback();
    _willStartPlaying(syncMode);
    // Has to come after `_willStartPlaying`, which sets the `_syncMode` that is tested here. With
    // a host the transport stays between the two steps until `_didStartPlaying` is called.
    if (followsReWireHost())
        getHostTransport().requestHostPlay();
    else
        _didStartPlaying();
}

void ZKAudioTimeManager::updateSyncMode() {
    play(isReWire2Client() && _syncsHostTransport ? Synchronous : Asynchronous);
}

// A clock that runs would take the song from the time code. That starts it by itself, as soon as it has told its place.
void ZKAudioTimeManager::goOnPlaying() {
    if (_clientMode != StandAlone || _syncMode != Synchronous)
        return updateSyncMode();
    const ZKMidiClockReceiver* clock = getMidiClockReceiver();
    const bool isClockRunning = clock && clock->isRunning();
    // Plays in two of four cases: the clock has led and still runs, or time code has led and no
    // clock runs. If the clock has led and has stopped, both sides are false and the song stays
    // where it is.
    if (isClockRunning != _wasLedByTimeCode)
        play(Synchronous);
}

void ZKAudioTimeManager::_willStartPlaying(int32_t syncMode) {
    ZKAssertNamed(!_isGoingToStop, "_isGoingToStop == 0");
    ZKAssertNamed(!_isPlaying, "_isPlaying == 0");
    ZKAssertNamed(!_isGoingToPlay, "_isGoingToPlay == 0");
    _syncMode = syncMode;
    // A wish to stop that is left from the last playback would otherwise count for this one.
    _isStopNeeded = _isUnderrun = false;
    // The audio thread leaves these alone until the transport plays.
    _isFirstBuffer = true;
    _startReferenceTimeStamp->invalidate();
    _lastBufferTimeStamp->invalidate();

    enterStep(_isGoingToPlay, [this] {
        getDelegate().audioTimeManagerWillStartPlaying(this);
        post("ZKAudioTimeManagerWillStartPlayingNotification");
        // A missing start is only logged and does not keep the transport from starting.
        if (const ZKAudioTimeStamp* start = getPlayRangeStart(); !start || !start->isSongTimeValid())
            ZKLog("ZKAudioTimeManager::play() no play range start start time set.");
        tellMidiSenders(this, [this](ZKMidiSender* sender) { sender->timeManagerWillStartPlaying(this); });
    });
}

void ZKAudioTimeManager::_didStartPlaying() {
    ZKAssertNamed(!_isGoingToStop, "_isGoingToStop == 0");
    ZKAssertNamed(!_isPlaying, "_isPlaying == 0");
    ZKAssertNamed(_isGoingToPlay, "_isGoingToPlay == 1");
    // Raised before the other flag falls, so that there is no moment at which both are down and
    // the transport seems to stand still. From here on the device's thread may process a played
    // buffer, even before the delegate hears of the start.
    _isPlaying = true;
    _isGoingToPlay = false;

    getDelegate().audioTimeManagerDidStartPlaying(this);
    post("ZKAudioTimeManagerDidStartPlayingNotification");
    tellMidiSenders(this, [this](ZKMidiSender* sender) { sender->timeManagerDidStartPlaying(this); });
}

// -- Stopping

void ZKAudioTimeManager::stop() {
    if (isReWire2Client() && _syncMode == Synchronous) {
        // Without an end `isAtEndOfPlayRange` answers false, so buffers that begin while the host
        // takes its time don't ask for a stop.
        setPlayRangeEnd(nullptr);
        getHostTransport().requestHostStop();
        waitForHostStop();
        return;
    }
    if (followsReWireHost())
        getHostTransport().requestHostStop();
    else
        stopPlaying();
    if (ZKAudioHostTransport& host = getHostTransport(); host.playsLocally() && host.isPlayingLocally())
        host.stopLocalPlayback();
}

bool ZKAudioTimeManager::stopForChange() {
    if (!isPlaying())
        return false;
    // Asked before `stop`, since stopping may end the recording and with it change the answer.
    const bool isRecording = getDelegate().audioTimeManagerIsRecording(this);
    stop();
    return !isRecording;
}

// The host's stop comes as a request. One that hangs does not keep the user from stopping.
void ZKAudioTimeManager::waitForHostStop() {
    // Called at 10 s, it gives up at 14 s.
    const double latestTime = getCurrentSystemTime() + longestHostStop;
    while (_isPlaying && getCurrentSystemTime() < latestTime) {
        ZKThread::yield();
        // This thread is busy here, so it has to execute the host's stop itself; otherwise
        // `_isPlaying` would stay set until the time is up.
        executeRequests();
    }
    // Returns at once if the host's stop has been executed, and stops without the host if it has
    // not come.
    stopPlaying();
}

void ZKAudioTimeManager::stopPlaying() {
    // Who calls this again while being told of the stop gets out here, before the assertions of
    // `_willStopPlaying`.
    if (!_isPlaying || _isGoingToStop)
        return;
    _willStopPlaying();
    _didStopPlaying();
}

void ZKAudioTimeManager::_willStopPlaying() {
    ZKAssertNamed(!_isGoingToStop, "_isGoingToStop == 0");
    ZKAssertNamed(_isPlaying, "_isPlaying == 1");
    ZKAssertNamed(!_isGoingToPlay, "_isGoingToPlay == 0");
    // `_isPlaying` is still set while all are told, so played buffers go on until
    // `_didStopPlaying`.
    enterStep(_isGoingToStop, [this] {
        getDelegate().audioTimeManagerWillStopPlaying(this);
        post("ZKAudioTimeManagerWillStopPlayingNotification");
        tellMidiSenders(this, [this](ZKMidiSender* sender) { sender->timeManagerWillStopPlaying(this); });
    });
}

void ZKAudioTimeManager::_didStopPlaying() {
    ZKAssertNamed(_isGoingToStop, "_isGoingToStop == 1");
    ZKAssertNamed(_isPlaying, "_isPlaying == 1");
    ZKAssertNamed(!_isGoingToPlay, "_isGoingToPlay == 0");
    // Must fall before the wait: buffers that begin later see it and do nothing, so there is only
    // the one in progress to wait for. The other way round, a played buffer could begin after the
    // wait.
    _isPlaying = false;
    // Nobody may hear that the transport has stopped while a last buffer still sends notes.
    waitForBufferEnd();
    _isGoingToStop = false;
    // Read after the wait, because a first buffer in progress changes `_isFirstBuffer`. If it is
    // still true, this playback has had no buffer.
    _wasLedByTimeCode = ZKIsLedByTimeCode(getMTCReceiver(), getMidiClockReceiver(), _isFirstBuffer);

    getDelegate().audioTimeManagerDidStopPlaying(this);
    post("ZKAudioTimeManagerDidStopPlayingNotification");
    tellMidiSenders(this, [this](ZKMidiSender* sender) { sender->timeManagerDidStopPlaying(this); });
}

// -- State

bool ZKAudioTimeManager::isPlaying() const { return isInBuffer() ? _buffer->isPlaying : _isPlaying.load(); }

bool ZKAudioTimeManager::isIdle() const { return applicationCanSetPlayRange() && !_isBusy; }

bool ZKAudioTimeManager::applicationCanSetPlayRange() const {
    return _clientMode != BridgeClient || applicationCanControlTransport();
}

bool ZKAudioTimeManager::applicationCanControlTransport() const {
    // A synchronous transport is out of the application's hands only while it plays or is about
    // to.
    return _syncMode != Synchronous || !(_isPlaying || _isGoingToPlay);
}

// -- Buffers

bool ZKAudioTimeManager::isInBuffer() const { return managerOfBuffer == this; }

void ZKAudioTimeManager::beginBuffer(int32_t frames) {
    uint32_t count = _bufferCount;
    // If two devices both read 6, one makes it 7 and goes on; the other's exchange fails. As
    // `managerOfBuffer` isn't set on the loser's thread, its `endBuffer` does nothing either.
    if ((count & 1) || !_bufferCount.compare_exchange_strong(count, count + 1))
        return; // the transport moves with one device at a time
    managerOfBuffer = this;
    // Whoever stops the transport now either finds this buffer or is found by it.
    _buffer.emplace(_setup, _isPlaying);
    // Asks the snapshot, as `endBuffer` does, so that a buffer whose beginning was told also has
    // its end told, even if the transport stops in between.
    if (_buffer->isPlaying)
        beginPlayedBuffer(frames);
}

void ZKAudioTimeManager::beginPlayedBuffer(int32_t frames) {
    // Only the first buffer takes the time over. If the source is missing or not valid then, later
    // buffers don't make up for it.
    if (_isFirstBuffer && _startReferenceSource && _startReferenceSource->isSystemTimeValid())
        _startReferenceTimeStamp->setSystemTime(_startReferenceSource->getSystemTime());
    _isFirstBuffer = false;
    // The delegate goes first, since it gives the buffer its position, which the senders may then
    // read.
    getDelegate().audioTimeManagerWillProcessBuffer(this, frames);
    tellMidiSenders(this, [&](ZKMidiSender* sender) { sender->timeManagerWillProcessBuffer(this, frames); });
}

void ZKAudioTimeManager::endBuffer() {
    if (!isInBuffer())
        return;
    // Runs even if the delegate or a sender throws; otherwise the count would stay odd, no buffer
    // could begin and a stop would wait forever. The count goes up last, since from then on
    // another device may fill `_buffer`.
    const ZKScopeExit end([this] {
        _buffer.reset();
        managerOfBuffer = nullptr;
        ++_bufferCount;
    });
    if (_buffer->isPlaying)
        endPlayedBuffer();
}

void ZKAudioTimeManager::endPlayedBuffer() {
    getDelegate().audioTimeManagerDidProcessBuffer(this);
    if (const ZKAudioTimeStamp* timeStamp = getTimeStamp()) {
        if (timeStamp->isSystemTimeValid())
            _lastBufferTimeStamp->setSystemTime(timeStamp->getSystemTime());
        if (timeStamp->isSongTimeValid())
            _lastBufferTimeStamp->setSongTime(timeStamp->getSongTime());
        if (isAtEndOfPlayRange(timeStamp))
            _isStopNeeded = true;
    }
    // The device is asked only if no stop is needed yet, so reaching the end of the range is not
    // reported as an underrun.
    if (ZKAudioDevice* device = getDevice(); device && !_isStopNeeded && device->requestsTransportStop())
        _isStopNeeded = _isUnderrun = true;
    tellMidiSenders(this, [this](ZKMidiSender* sender) { sender->timeManagerDidProcessBuffer(this); });
}

bool ZKAudioTimeManager::isAtEndOfPlayRange(const ZKAudioTimeStamp* timeStamp) const {
    const ZKAudioTimeStamp* end = getPlayRangeEnd();
    // With an end at 10 s, a time stamp of 9.9 s plays on and one of 10 s asks for the stop.
    // Without an end, or if either song time is invalid, the answer is false.
    return end && end->isSongTimeValid() && timeStamp->isSongTimeValid() &&
           timeStamp->getSongTime() >= end->getSongTime();
}

void ZKAudioTimeManager::waitForBufferEnd() const {
    const uint32_t count = _bufferCount;
    // On the buffer's own thread the count can't move before this returns, so waiting would never
    // end.
    if (!(count & 1) || isInBuffer())
        return;
    // Compares with the count found above instead of testing for odd: if 7 has become 9, a later
    // buffer is in progress, but the awaited one has ended.
    while (_bufferCount == count)
        ZKThread::yield();
}
