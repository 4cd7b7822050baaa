#include "ZKAudio/Time/ZKMTCReceiver.h"

#include "ZKAudio/Midi/ZKMidiEventPacket.h"
#include "ZKAudio/Midi/ZKMidiSystemExclusiveEvent.h"
#include "ZKAudio/Time/ZKTransport.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(ZKMTCReceiver);

namespace {

// In seconds.
constexpr double longestGap = 0.2;          // between quarter frames
constexpr double longestBurst = 0.15;       // of those that a network delivers at once, again and again
constexpr double longestSilence = 0.1;      // before the machine counts as stopped
constexpr double shortestStop = 0.1;        // what still comes after a stop does not start the transport again
constexpr double greatestDeviation = 0.2;   // of a time from the one before
constexpr double longestFullFrameAge = 0.2; // when it was the cause of a stop
constexpr double hour = 3600;
constexpr double longestLeader = 120; // of a film, which itself begins with an hour
constexpr int32_t piecesPerTime = 8;

// A machine that runs backwards tells them backwards.
bool areNeighbours(int32_t piece, int32_t other) {
    const int32_t step = (piece - other) & (piecesPerTime - 1);
    return step == 1 || step == piecesPerTime - 1;
}

} // namespace

// -- The MIDI thread

void ZKMTCReceiver::receivePacket(ZKMidiEventPacket* packet) {
    for (ZKMidiEvent* event : ZKEach<ZKMidiEvent>(packet->getEvents())) {
        if (event->getStatus() == ZKMidiEvent::QuarterFrame)
            receiveQuarterFrame(event, packet->getTimeStamp());
        else if (auto* exclusive = ZKCast<ZKMidiSystemExclusiveEvent>(event);
                 exclusive && exclusive->isFullFrameMessage())
            receiveFullFrame(exclusive->getFullFrameTime());
    }
}

void ZKMTCReceiver::receiveQuarterFrame(const ZKMidiEvent* event, double time) {
    const int32_t piece = event->getQuarterFramePiece();
    if (piece == _lastPiece && time - _lastQuarterFrameTime < 2 * ZKAudioGetQuarterFrameDuration(_time.rateCode))
        return; // it comes by two ways
    if (time - _lastQuarterFrameTime > longestGap) {
        if (_isFollowing) {
            ZKGetTransport()->setStopNeeded(); // as a buffer does that notices it first
            requestStop();
        } else {
            _hasRequestedPlay = _hasRequestedStop = _isSyncing = false;
        }
    }
    if (!_isFollowing && !_isSyncing && time - _lastStopTime > shortestStop)
        beginLockUp(time);
    const bool isNext = areNeighbours(piece, _lastPiece);
    _isCatchingUp = wasHeldUp(time);
    if (_isCatchingUp || !isNext)
        beginMeanTime(time);
    if (_isCatchingUp || !isNext || areManyLost(time))
        _pieceCount = 0;
    ++_pieceCount;
    updateMeanTime(time);
    _lastPiece = piece;
    _lastQuarterFrameTime = time;
    receivePiece(piece, event->getQuarterFrameValue());
}

// Where eight are lost, only the time shows it.
bool ZKMTCReceiver::areManyLost(double time) const {
    return time - _lastQuarterFrameTime > (piecesPerTime - 2) * ZKAudioGetQuarterFrameDuration(_time.rateCode);
}

// Then they come all at once, and only the last is in time. Some networks hold up all of them for a moment.
bool ZKMTCReceiver::wasHeldUp(double time) {
    constexpr double longestPause = 0.5; // between such bursts
    const double interval = time - _lastQuarterFrameTime;
    const bool isGap = areManyLost(time);
    const bool isBurst = isGap && time - _lastGapTime < longestPause && interval <= longestBurst;
    if (isGap)
        _lastGapTime = time;
    return (isGap && !isBurst) || (_isCatchingUp && interval < ZKAudioGetQuarterFrameDuration(_time.rateCode) / 4);
}

void ZKMTCReceiver::beginLockUp(double time) {
    _isSyncing = true;
    _hasFirstPiece = _hasLocated = false;
    beginMeanTime(time);
}

// As if quarter frames had come all the time.
void ZKMTCReceiver::beginMeanTime(double time) {
    _quarterFrameCount = 0;
    _timeSum = 0;
    for (size_t index = 0; index < _times.size(); ++index) {
        _times[index] =
            time - static_cast<double>(_times.size() - index) * ZKAudioGetQuarterFrameDuration(_time.rateCode);
        _timeSum += _times[index];
    }
}

void ZKMTCReceiver::updateMeanTime(double time) {
    _timeSum += time - std::exchange(_times[_quarterFrameCount % _times.size()], time);
    ++_quarterFrameCount;
}

void ZKMTCReceiver::receivePiece(int32_t piece, int32_t value) {
    const auto setLow = [value](int16_t& number) { number = static_cast<int16_t>((number & ~0x0F) | value); };
    const auto setHigh = [value](int16_t& number) { number = static_cast<int16_t>((number & 0x0F) | value << 4); };
    switch (piece) {
    case 0:
        setLow(_time.frames);
        _hasFirstPiece = true;
        // The mean of the last seventeen times is the time of the middle one.
        _firstPieceTime =
            _timeSum / static_cast<double>(_times.size()) + 8 * ZKAudioGetQuarterFrameDuration(_time.rateCode);
        return;
    case 1: return setHigh(_time.frames);
    case 2: return setLow(_time.seconds);
    case 3: return setHigh(_time.seconds);
    case 4: return setLow(_time.minutes);
    case 5: return setHigh(_time.minutes);
    case 6: return setLow(_time.hours);
    default:
        setHigh(_time.hours);
        _time.hours &= 0x1F;
        _time.rateCode = value >> 1 & 3;
        if (_pieceCount >= piecesPerTime) // or some are still those of an earlier time
            receiveTimeCode();
    }
}

double ZKMTCReceiver::getSeconds(ZKSmpteTime time) const {
    if (!_ignoresHours)
        return ZKAudioSmpteToSeconds(time);
    time.hours = 0;
    const double seconds = ZKAudioSmpteToSeconds(time);
    return seconds < hour - longestLeader ? seconds : seconds - hour;
}

// Since the last time that was told whole, beyond what lies between two such times anyway.
double ZKMTCReceiver::getLostTime() const {
    if (_pieceCount >= 2 * piecesPerTime)
        return 0;
    return _firstPieceTime - _timeCode.systemTime - piecesPerTime * ZKAudioGetQuarterFrameDuration(_time.rateCode);
}

void ZKMTCReceiver::receiveTimeCode() {
    double seconds = getSeconds(_time);
    if (_isFollowing) {
        if (_ignoresHours) // a long song goes on
            seconds += hour * std::round((_timeCode.seconds - seconds) / hour);
        if (std::abs(seconds - _timeCode.seconds - getLostTime()) > greatestDeviation)
            requestStop();
    }
    _timeCode = {seconds, _firstPieceTime};
    _timeCodes.put([this](TimeCode& place) { place = _timeCode; });

    if (_isSyncing && _hasLocated && !_hasRequestedPlay.exchange(true))
        ZKGetTransport()->enqueuePlay(ZKAudioTimeManager::Synchronous);
    if (_hasFirstPiece && !std::exchange(_hasLocated, true))
        locate(seconds);
}

void ZKMTCReceiver::receiveFullFrame(ZKSmpteTime fullFrame) {
    _fullFrame = getSeconds(fullFrame);
    _lastFullFrameTime = ZKAudioTimeManager::getCurrentSystemTime();
    if (_isFollowing)
        requestStop(); // and then there
    else
        locate(_fullFrame);
}

void ZKMTCReceiver::locate(double timeCode) {
    ZKGetTransport()->enqueueSetPlayRange(
        ZKAudioTimeStamp::createWithSongTime(timeCode + ZKGetTransport()->getTimeCodeOffset()), nullptr);
}

void ZKMTCReceiver::requestStop() {
    if (!_hasRequestedStop.exchange(true))
        ZKGetTransport()->enqueueStop();
}

// -- Following

double ZKMTCReceiver::getSongTimeForSystemTime(double systemTime) noexcept {
    while (const auto timeCode = _timeCodes.take())
        _lastTimeCode = *timeCode;
    // A buffer may sound later than now.
    const double time = std::min(systemTime, ZKAudioTimeManager::getCurrentSystemTime());
    const bool isLost = time - _lastQuarterFrameTime > longestSilence;
    if (isLost && _isFollowing && !_hasRequestedPlay && !_hasRequestedStop.exchange(true))
        ZKGetTransport()->setStopNeeded();
    return systemTime - _lastTimeCode.systemTime + _lastTimeCode.seconds + ZKGetTransport()->getTimeCodeOffset();
}

void ZKMTCReceiver::startFollowing() noexcept {
    _isFollowing = true;
    _hasRequestedPlay = _hasRequestedStop = _isSyncing = false;
}

void ZKMTCReceiver::stopFollowing() {
    _isFollowing = _hasRequestedPlay = _hasRequestedStop = _isSyncing = false;
    _lastStopTime = ZKAudioTimeManager::getCurrentSystemTime();
    if (_lastStopTime - _lastFullFrameTime < longestFullFrameAge)
        locate(_fullFrame);
}
