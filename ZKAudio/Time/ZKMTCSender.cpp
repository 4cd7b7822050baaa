/*
 * Sends MIDI time code: one full frame for the play range start while the transport stands, and a
 * run of quarter frames while it plays. _position is the time code of the next quarter frame and
 * _piece its place among the eight; both threads use them, so they are atomic. The full frame sent
 * before a start also sets _position, and the first buffer goes on from there.
 */
#include "ZKAudio/Time/ZKMTCSender.h"

#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKAudio/Midi/ZKMidiEventPacket.h"
#include "ZKAudio/Midi/ZKMidiSystemExclusiveEvent.h"
#include "ZKAudio/Time/ZKTransport.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/System/ZKNotification.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(ZKMTCSender);

namespace {

constexpr double greatestDeviation = 0.5; // in seconds, of the song from what is told

double getSongTime(const ZKAudioTimeStamp* timeStamp) {
    // The song time is preferred to the beat. A null stamp, or one with neither, counts as 0.
    if (timeStamp && timeStamp->isSongTimeValid())
        return timeStamp->getSongTime();
    return timeStamp && timeStamp->isBeatValid() ? ZKGetTransport()->getTimeForBeat(timeStamp->getBeat()) : 0;
}

} // namespace

void ZKMTCSender::initObject() {
    Inherited::initObject();
    // Made once and filled anew for each quarter frame, so the buffer thread creates no objects
    // for them.
    _event = ZKMidiEvent::createWithStatusByte(ZKMidiEvent::QuarterFrame);
    _packet = ZKMidiEventPacket::createWithEvent(_event, 0);
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, "ZKAudioTimePlayRangeChangedNotification"_zk);
}

void ZKMTCSender::releaseObjects() {
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    Inherited::releaseObjects();
}

void ZKMTCSender::handleNotification(ZKNotification* notification) {
    // A range changed while playing is not told here; if the song jumps, the next buffer notices
    // it by the deviation.
    if (notification->getName()->isEqual("ZKAudioTimePlayRangeChangedNotification"_zk) && !_isRunning &&
        ZKGetTransport()->getClientMode() != ZKAudioTimeManager::Exporting)
        sendPlayRangeTimeCode();
    Inherited::handleNotification(notification);
}

void ZKMTCSender::setSmpteType(int32_t type) {
    if (type < ZKSmpte24 || type > ZKSmpte2997Drop)
        return;
    _smpteType = type;
    // Puts the position on the frame grid of the new rate and begins a new time with piece 0.
    goTo(_position);
}

// The next time is that of the frame in which the moment lies.
void ZKMTCSender::goTo(double timeCode) {
    _position = ZKAudioRoundToSmpteFrame(timeCode, _smpteType);
    _piece = 0;
}

// -- The main thread

void ZKMTCSender::sendPlayRangeTimeCode() {
    // The offset is taken off to get time code: a start at 12 s with an offset of 2 s is told as
    // 10 s.
    goTo(getSongTime(ZKGetTransport()->getPlayRangeStart()) - ZKGetTransport()->getTimeCodeOffset());
    ZKSmpteTime fullFrame;
    ZKAudioSecondsToSmpte(&fullFrame, _position, _smpteType);
    const ZKRef<ZKMidiSystemExclusiveEvent> event = ZKNew<ZKMidiSystemExclusiveEvent>();
    event->setFullFrameTime(fullFrame);
    receivePacket(ZKMidiEventPacket::createWithEvent(
        event, putInOrder(std::max(ZKAudioTimeManager::getCurrentSystemTime(), getLastTime()))));
}

void ZKMTCSender::timeManagerWillStartPlaying(ZKAudioTimeManager* timeManager) { sendPlayRangeTimeCode(); }

void ZKMTCSender::timeManagerDidStopPlaying(ZKAudioTimeManager* timeManager) { _isRunning = false; }

// -- The thread that fills the buffers

void ZKMTCSender::timeManagerWillProcessBuffer(ZKAudioTimeManager* timeManager, int32_t frames) {
    _isRunning = true;
    ZKAudioDevice* device = timeManager->getDevice();
    const ZKAudioTimeStamp* timeStamp = timeManager->getTimeStamp();
    const double duration = timeManager->getReferenceTime();
    if (!device || !timeStamp || !timeStamp->isSongTimeValid() || !(duration > 0))
        return;
    const double start = timeStamp->getSongTime() - timeManager->getTimeCodeOffset();
    // Smaller deviations are left to the loop below, so the sequence of pieces is not broken off
    // for them.
    if (std::abs(start - _position) > greatestDeviation)
        goTo(start);
    const double systemTime =
        timeStamp->isSystemTimeValid() ? timeStamp->getSystemTime() : ZKAudioTimeManager::getCurrentSystemTime();
    // Real seconds for each second of song. 480 frames at 48000 Hz last 0.01 s; if they cover 0.02
    // s of song, the factor is 0.5.
    const double secondsPerSecond = frames / device->getSampleRate() / duration;
    while (_position <= start + duration)
        sendQuarterFrame((_position - start) * secondsPerSecond + systemTime);
}

void ZKMTCSender::sendQuarterFrame(double time) {
    const int32_t piece = _piece;
    // The time is taken only at piece 0, so the eight pieces belong together although _position
    // moves on between them.
    if (piece == 0)
        ZKAudioSecondsToSmpte(&_time, _position, _smpteType);
    uint8_t bytes[2];
    ZKMidiMakeQuarterFrame(bytes, piece, _time);
    _event->setBytes(bytes[0], bytes[1], 0);
    _packet->setTimeStamp(putInOrder(time));
    receivePacket(_packet);
    // The rate is that of the time being told, even if _smpteType has changed since. At 25 frames
    // a second a step is 0.01 s, and eight steps make two frames.
    _position = _position + ZKAudioGetQuarterFrameDuration(_time.rateCode);
    _piece = (piece + 1) % pieceCount;
}
