#include "ZKAudio/Time/ZKMidiClockSender.h"

#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKAudio/Midi/ZKMidiEventPacket.h"
#include "ZKAudio/Time/ZKTransport.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/System/ZKNotification.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(ZKMidiClockSender);

namespace {

constexpr double clocksPerBeat = 24;
constexpr double beatsPerSongPosition = 0.25; // other machines start at sixteenth notes only

double getSystemTime(const ZKAudioTimeStamp* timeStamp) {
    return timeStamp && timeStamp->isSystemTimeValid() ? timeStamp->getSystemTime()
                                                       : ZKAudioTimeManager::getCurrentSystemTime();
}

/// The first one that has not begun.
double getSongPositionAfter(double beat) {
    constexpr double tolerance = 0.0001; // of computed beats
    return std::max(0.0, std::ceil(beat / beatsPerSongPosition - tolerance) * beatsPerSongPosition);
}

} // namespace

ZKMidiClockSender::Message::Message(uint8_t status)
    : event(ZKMidiEvent::createWithStatusByte(status)), packet(ZKMidiEventPacket::createWithEvent(event, 0)) {}

void ZKMidiClockSender::initObject() {
    Inherited::initObject();
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, "ZKAudioTimePlayRangeChangedNotification"_zk);
}

void ZKMidiClockSender::releaseObjects() {
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    Inherited::releaseObjects();
}

void ZKMidiClockSender::handleNotification(ZKNotification* notification) {
    if (notification->getName()->isEqual("ZKAudioTimePlayRangeChangedNotification"_zk) && !_isRunning &&
        ZKGetTransport()->getClientMode() != ZKAudioTimeManager::Exporting)
        sendPlayRangePosition();
    Inherited::handleNotification(notification);
}

void ZKMidiClockSender::send(Message& message, double time) {
    message.packet->setTimeStamp(putInOrder(time));
    receivePacket(message.packet);
}

// Clocks wait until their part of the song is heard: a command that overtook them would be told the wrong place.
double ZKMidiClockSender::getTimeAfterClocks() const {
    return std::max(ZKAudioTimeManager::getCurrentSystemTime(), getLastTime());
}

// -- Where the song is

void ZKMidiClockSender::sendPosition(Commands& commands, double quarterNotes, double time) {
    _nextClock = commands.position.event->setSongPosition(quarterNotes, true);
    send(commands.position, time);
}

void ZKMidiClockSender::sendPlayRangePosition() {
    sendPosition(_commands, ZKFindBeat(ZKGetTransport()->getPlayRangeStart(), ZKGetTransport()).value_or(0),
                 getTimeAfterClocks());
}

void ZKMidiClockSender::timeManagerWillStartPlaying(ZKAudioTimeManager* timeManager) {
    sendPlayRangePosition();
    send(_commands.start, getTimeAfterClocks());
}

void ZKMidiClockSender::timeManagerDidStopPlaying(ZKAudioTimeManager* timeManager) {
    _isRunning = false;
    send(_commands.stop, getTimeAfterClocks());
}

// The clocks of the last buffer may still be on their way: the jump comes when this one sounds.
void ZKMidiClockSender::relocate(double quarterNotes) noexcept {
    const double time = getSystemTime(ZKGetTransport()->getTimeStamp());
    send(_bufferCommands.stop, time);
    sendPosition(_bufferCommands, quarterNotes, time);
    send(_bufferCommands.start, time);
}

// -- Clocks

void ZKMidiClockSender::timeManagerWillProcessBuffer(ZKAudioTimeManager* timeManager, int32_t frames) {
    _isRunning = true;
    ZKAudioDevice* device = timeManager->getDevice();
    const ZKAudioTimeEnvironment* environment = timeManager->getTimeEnvironment();
    const ZKAudioTimeStamp* timeStamp = timeManager->getTimeStamp();
    if (!device || !environment || !environment->isTempoValid() || !timeStamp || !timeStamp->isBeatValid())
        return;
    const double beatsPerBuffer = environment->getTempo() * timeManager->getReferenceTime() / 60;
    if (!(beatsPerBuffer > 0))
        return;
    const double secondsPerBeat = frames / device->getSampleRate() / beatsPerBuffer;
    const double beat = timeStamp->getBeat();
    // A song that has jumped, or was wound back, goes on from here, and the others go there. What lies before its first
    // beat they don't know.
    if (std::abs(_nextClock - std::max(beat, 0.0)) > beatsPerBuffer + beatsPerSongPosition)
        relocate(getSongPositionAfter(beat));
    double nextClock = _nextClock;
    for (; nextClock <= beat + beatsPerBuffer; nextClock += 1 / clocksPerBeat)
        send(_clock, (nextClock - beat) * secondsPerBeat + getSystemTime(timeStamp));
    _nextClock = nextClock;
}
