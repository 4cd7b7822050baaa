/*
 * Stores the play range and the cycle, and decides for these and for the tempo whether a change is
 * made here or asked of a host. Time stamps are completed before they go into the setup, and the
 * delegate hears of a new range afterwards. Outside an export, setCycleRange and setCycleMode turn
 * to the host where one leads, while _setCycleRange and _setCycleMode store the change without
 * asking. Conversions between beats and seconds go through the delegate.
 */
#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKAudio/Time/ZKAudioHostTransport.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKAudio/Time/ZKAudioTimeManagerDelegate.h"
#include "ZKAudio/Time/ZKTransport.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"

// What part of the song is played and repeated, and how fast. Where a host decides, it is asked for the change, which
// then comes back as a request.

ZKAudioHostTransport& ZKAudioTimeManager::getHostTransport() const {
    static ZKAudioHostTransport nobody;
    // Both the device and its host may be null. The static object then takes the calls, so callers
    // use the result unchecked.
    ZKAudioDevice* device = getDevice();
    ZKAudioHostTransport* host = device ? device->getHostTransport() : nullptr;
    return host ? *host : nobody;
}

ZKRef<ZKAudioTimeStamp> ZKAudioTimeManager::makeComplete(const ZKAudioTimeStamp* timeStamp) {
    ZKRef<ZKAudioTimeStamp> complete = ZKAudioTimeStamp::newCopy(timeStamp);
    // Only the copy is filled in, and the caller's stamp stays as it is. A beat without a song
    // time gets one through the delegate; without a delegate it is left alone.
    if (_delegate && complete && complete->isBeatValid() && !complete->isSongTimeValid())
        complete->setSongTime(getTimeForBeat(complete->getBeat()));
    return complete;
}

std::optional<double> ZKAudioTimeManager::findBeat(const ZKAudioTimeStamp* timeStamp) {
    // The condition is the whole OR: without a delegate, only a stamp that has a beat itself is
    // looked at.
    return _delegate || (timeStamp && timeStamp->isBeatValid()) ? ZKFindBeat(timeStamp, this) : std::nullopt;
}

// -- Play range

void ZKAudioTimeManager::setPlayRange(const ZKAudioTimeStamp* start, const ZKAudioTimeStamp* end) {
    // The count stays up until post has returned, so a locate called from within still sees 1
    // after its own setPlayRange and leaves the host alone. The outer locate then sees 0 and sends
    // the beat of the corrected start.
    ++_playRangeNestingCount;
    const ZKScopeExit leave([this] { --_playRangeNestingCount; });
    changePlayRange(makeComplete(start), makeComplete(end));
    post("ZKAudioTimePlayRangeChangedNotification");
}

void ZKAudioTimeManager::changePlayRange(const ZKRef<ZKAudioTimeStamp>& start, const ZKRef<ZKAudioTimeStamp>& end) {
    _setup.change([&](Setup& next) {
        next.playRangeStart = start;
        next.playRangeEnd = end;
    });
    getDelegate().audioTimeManagerDidChangePlayRange(this);
}

void ZKAudioTimeManager::locate(const ZKAudioTimeStamp* start, const ZKAudioTimeStamp* end) {
    if (isReWire2Client() && _syncsHostTransport) {
        const ZKRef<ZKAudioTimeStamp> newStart = makeComplete(start); // the old end perhaps, which goes
        // The end changes here at once, while the start is only asked of the host and stays as it
        // was until the host's change comes back.
        setPlayRangeEnd(end);
        setPlayRangeStart(newStart);
        return;
    }
    setPlayRange(start, end);
    // An observer that corrects a new range does not send the host about.
    if (_playRangeNestingCount == 0 && followsReWireHost())
        if (const std::optional<double> beat = findBeat(getPlayRangeStart()))
            getHostTransport().requestHostLocate(*beat);
}

void ZKAudioTimeManager::setPlayRangeStart(const ZKAudioTimeStamp* start) {
    if (isReWire2Client() && _syncsHostTransport) {
        const std::optional<double> beat = findBeat(start);
        // An own start without a beat counts as -1, so a beat of 4 is requested. If the own start
        // is at 4 already, nothing is.
        if (beat && getPlayRangeStart() && *beat != findBeat(getPlayRangeStart()).value_or(-1))
            getHostTransport().requestHostLocate(*beat);
        return;
    }
    const ZKRef<ZKAudioTimeStamp> complete = makeComplete(start);
    changePlayRange(complete, ZKRef<ZKAudioTimeStamp>(_setup.get().playRangeEnd));
    if (followsReWireHost() && complete && complete->isBeatValid())
        getHostTransport().requestHostLocate(complete->getBeat());
    post("ZKAudioTimePlayRangeChangedNotification");
}

void ZKAudioTimeManager::setPlayRangeEnd(const ZKAudioTimeStamp* end) {
    changePlayRange(_setup.get().playRangeStart, makeComplete(end));
}

// -- Cycle

void ZKAudioTimeManager::setCycleRange(const ZKAudioTimeStamp* start, const ZKAudioTimeStamp* end) {
    if (followsReWireHost() || isReWire2Client())
        requestHostCycle(start, end, getCycleMode());
    else
        _setCycleRange(start, end);
}

void ZKAudioTimeManager::_setCycleRange(const ZKAudioTimeStamp* start, const ZKAudioTimeStamp* end) {
    const ZKRef<ZKAudioTimeStamp> completeStart = makeComplete(start);
    const ZKRef<ZKAudioTimeStamp> completeEnd = makeComplete(end);
    _setup.change([&](Setup& next) {
        next.cycleStart = completeStart;
        next.cycleEnd = completeEnd;
    });
    getDelegate().audioTimeManagerDidChangeCycleRange(this);
    post("ZKAudioTimeCycleChangedNotification");
}

void ZKAudioTimeManager::setCycleMode(int32_t cycleMode) {
    // During an export the mode is only stored: no host is asked, and neither the delegate nor
    // observers are told.
    if (_clientMode == Exporting)
        storeCycleMode(cycleMode);
    else if (followsReWireHost() || isReWire2Client())
        requestHostCycle(getCycleStart(), getCycleEnd(), cycleMode);
    else
        _setCycleMode(cycleMode);
}

void ZKAudioTimeManager::_setCycleMode(int32_t cycleMode) {
    if (cycleMode == getCycleMode())
        return;
    storeCycleMode(cycleMode);
    getDelegate().audioTimeManagerDidChangeCycleMode(this);
    post("ZKAudioTimeCycleChangedNotification");
}

void ZKAudioTimeManager::storeCycleMode(int32_t cycleMode) {
    _setup.change([&](Setup& next) { next.cycleMode = cycleMode; });
}

int32_t ZKAudioTimeManager::getCycleMode() const {
    // Within a buffer the mode comes from the setup which that buffer holds.
    return isInBuffer() ? _buffer->setup->cycleMode : readSetup()->cycleMode;
}

void ZKAudioTimeManager::requestHostCycle(const ZKAudioTimeStamp* start, const ZKAudioTimeStamp* end,
                                          int32_t cycleMode) {
    // A bound without a beat is sent as 0, and only mode 1 asks the host to cycle.
    getHostTransport().requestHostCycle(findBeat(start).value_or(0), findBeat(end).value_or(0), cycleMode == 1);
}

// -- Tempo

void ZKAudioTimeManager::setTempo(double tempo) {
    // Here the host is asked even for the tempo that is set already. Under followsReWireHost(),
    // 120 over a _tempo of 120 goes to _setTempo instead.
    if (isReWire2Client())
        getHostTransport().requestHostTempo(tempo);
    else if (tempo != _tempo && followsReWireHost())
        getHostTransport().requestHostTempo(tempo);
    else
        _setTempo(tempo);
}

void ZKAudioTimeManager::setTimeSignature(int32_t numerator, int32_t denominator) {
    _numerator = numerator;
    _denominator = denominator;
}

void ZKAudioTimeManager::applySampleRate(double sampleRate) {
    setSampleRate(sampleRate);
    if (ZKAudioDevice* device = getDevice())
        device->setSampleRate(sampleRate);
}

double ZKAudioTimeManager::getTimeForBeat(double beats) {
    return getDelegate().audioTimeManagerGetTimeForBeat(this, beats);
}

double ZKAudioTimeManager::getBeatForTime(double seconds) {
    return getDelegate().audioTimeManagerGetBeatForTime(this, seconds);
}

double ZKAudioTimeManager::getTimeCodeOffset() { return getDelegate().audioTimeManagerGetTimeCodeOffset(); }
