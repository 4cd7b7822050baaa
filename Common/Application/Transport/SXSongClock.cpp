/*
 * Places each audio buffer in the song, and lets other threads convert between beats, song time
 * and system time. On the editing side follow publishes a Song with its own copy of the time
 * track, which the readers get through _song. For each buffer placeBuffer lets a hand, a machine
 * or the song's own speed decide the position. It then publishes the song time, the heard time and
 * a line from system time to song time. A buffer normally begins where the last one ended, so the
 * last time stamp and reference time carry the run onwards.
 */
#include "Common/Application/Transport/SXSongClock.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Playing/SXPlayParameters.h"
#include "Common/Model/Playing/SXPlaySettings.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Formatters/SXClockText.h"
#include "Platform/Threads.h"
#include "ZKAudio/Time/ZKIsLedByTimeCode.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <cmath>

// What the placing methods need to know of one buffer. It holds references into the Song that
// placeBuffer has read, so it must not outlive that call.
struct SXSongClock::Buffer {
    const SXTimeTrack& timeTrack;
    ZKAudioTimeManager& timeManager;
    ZKAudioTimeStamp& timeStamp;
    double duration; ///< in seconds of real time
    double deviceLatency;
    // Seconds of the song for each second of real time, negative while winding backward.
    double speed;
    std::optional<double> nextPosition; ///< where the last buffer has ended

    double getTempoAtTime(double time) const { return timeTrack.getBarPositionForTime(time)->getTempo(); }
    // The reference time is the stretch of the song that this buffer covers. The next placeBuffer
    // adds it to the song time to find where to go on.
    void place(double position, double songDuration) const {
        timeStamp.setSongTime(position);
        timeManager.setReferenceTime(songDuration);
    }
};

// The thread that makes the clock counts as the editing thread from then on.
SXSongClock::SXSongClock() : _editingThreadId(platform::currentThreadId()) {}

SXSongClock::~SXSongClock() = default;

// -- Editing side

bool SXSongClock::isEditingThread() const { return platform::currentThreadId() == _editingThreadId; }

// Publishes a new Song only if the parameters, the version of the map or the device have changed,
// so calling it again without a change costs no copy. A null arrangement publishes an empty Song,
// once.
void SXSongClock::follow(SXArrangement* arrangement) {
    const Song& song = _song.get();
    if (!arrangement) {
        if (song.timeTrack)
            _song.set({});
        return;
    }
    const SXTimeTrack* timeTrack = arrangement->getTimeTrack();
    ZKAudioDevice* device = arrangement->getAudioMixer()->getDevice();
    const bool isSameMap =
        song.parameters == arrangement->getPlayParameters() && song.mapVersion == timeTrack->getMapVersion();
    if (isSameMap && song.device == device)
        return;
    // Begins with the track already in use, so that a mere change of device copies no bar
    // positions.
    Song next{song.timeTrack, arrangement->getPlayParameters(), device, timeTrack->getMapVersion()};
    // The new track is filled and worked out before it is published, on this thread and not at the
    // first question from the audio thread.
    if (!isSameMap) {
        next.timeTrack = ZKNew<SXTimeTrack>();
        next.timeTrack->takeBarPositionsFrom(arrangement->getTimeTrack());
        next.timeTrack->getTimeForQuarterNotes(0); // finds the places of all bar positions
    }
    _song.set(std::move(next));
}

// Nothing is under way yet, so all three times agree. The line of the run before no longer holds,
// and getSongTimeForSystemTime answers nothing until placeBuffer has found a new one.
void SXSongClock::restartAt(double songTime) {
    _songTime = _heardTime = _nextSongTime = songTime;
    _hasLine = false;
}

// -- Any thread

std::optional<double> SXSongClock::getTimeForBeat(double beats) const {
    // Read once, so that the test and the conversion use the same track even if follow publishes
    // another in between.
    const auto song = _song.read();
    return song->timeTrack ? std::optional(song->timeTrack->getTimeForQuarterNotes(beats)) : std::nullopt;
}

std::optional<double> SXSongClock::getBeatForTime(double seconds) const {
    const auto song = _song.read();
    return song->timeTrack ? std::optional(song->timeTrack->getQuarterNotesForTime(seconds)) : std::nullopt;
}

double SXSongClock::getClockOrigin() const { return SXClockText::getOrigin(_song.read()->timeTrack); }

// Without a song, or when the original is played, the speed is 1 and neither winding nor varispeed
// counts. Otherwise the factors multiply: a play tempo of 1.5, wound backward at a varispeed of 1,
// gives -4.5.
double SXSongClock::getPlaybackSpeed(const Song& song, const ZKAudioTimeManager& timeManager, double varispeed) {
    constexpr double windingSpeed = 3;
    if (!song.parameters || SXPlaySettings::get().playsOriginal)
        return 1;
    const double winding = timeManager.isWindingForward()    ? windingSpeed
                           : timeManager.isWindingBackward() ? -windingSpeed
                                                             : 1;
    return song.parameters->playTempo * winding * varispeed;
}

double SXSongClock::getPlaybackSpeed(const ZKAudioTimeManager& timeManager) const {
    return getPlaybackSpeed(*_song.read(), timeManager, _varispeed);
}

std::optional<double> SXSongClock::getSongTimeForSystemTime(double systemTime) const {
    return _hasLine ? std::optional(_lineStart + _lineSlope * systemTime) : std::nullopt;
}

// -- Audio thread

void SXSongClock::placeBuffer(ZKAudioTimeManager& timeManager, int32_t frames) noexcept {
    const auto song = _song.read();
    ZKAudioTimeStamp* timeStamp = timeManager.getTimeStamp();
    // The buffer then stays as it came, and the published times keep their last values.
    if (!song->timeTrack || !song->device || !timeStamp)
        return;
    const ZKAudioTimeStamp* last = timeManager.getLastBufferTimeStamp();
    Buffer buffer{.timeTrack = *song->timeTrack,
                  .timeManager = timeManager,
                  .timeStamp = *timeStamp,
                  .duration = frames / song->device->getSampleRate(),
                  .deviceLatency = song->device->getOutputLatency(),
                  .speed = getPlaybackSpeed(*song, timeManager, _varispeed)};
    // Left empty at the start of a run, which the placing methods take as the sign to begin
    // afresh.
    if (last->isSongTimeValid())
        buffer.nextPosition = last->getSongTime() + timeManager.getReferenceTime();

    const int32_t syncMode = timeManager.getSyncMode();
    // A hand comes before the sync mode: with drivesPosition set, even a synchronous song follows
    // it.
    const bool followsHand = syncMode == ZKAudioTimeManager::Scrubbing || SXPlaySettings::get().drivesPosition;
    const double latency = followsHand                                   ? followHand(buffer)
                           : syncMode == ZKAudioTimeManager::Synchronous ? followMachine(buffer)
                                                                         : playOn(buffer);
    // Written after the call, because followHand needs the value from the buffer before to tell
    // whether the hand has only just taken hold.
    _hand.isMoving = followsHand;
    if (!timeStamp->isSongTimeValid())
        return; // a host that says nothing

    const double songTime = timeStamp->getSongTime();
    // A beat that a host has written is kept.
    if (!timeStamp->isBeatValid())
        timeStamp->setBeat(buffer.timeTrack.getQuarterNotesForTime(songTime));
    if (ZKAudioTimeEnvironment* environment = timeManager.getTimeEnvironment()) {
        const SXBarTimeDefinition* barPosition = buffer.timeTrack.getBarPositionForTime(songTime);
        environment->setTempo(barPosition->getTempo());
        environment->setTimeSignature(barPosition->getSignatureNum(), barPosition->getSignatureDenom());
    }
    _songTime = songTime;
    _heardTime = songTime - latency;
    _nextSongTime = songTime + timeManager.getReferenceTime();
    if (!timeStamp->isSystemTimeValid())
        return;
    // Song time is start plus slope times system time. A buffer of 0.01 s that covers 0.015 s of
    // the song has the slope 1.5; if it begins at song time 20 and system time 100, the start is
    // -130, and system time 102 gives 23.
    _lineSlope = timeManager.getReferenceTime() / buffer.duration;
    _lineStart = songTime - _lineSlope * timeStamp->getSystemTime();
    _hasLine = true;
}

namespace {

std::optional<double> getSongTimeOf(const ZKAudioTimeStamp* timeStamp) {
    return timeStamp && timeStamp->isSongTimeValid() ? std::optional(timeStamp->getSongTime()) : std::nullopt;
}

} // namespace

double SXSongClock::playOn(const Buffer& buffer) noexcept {
    constexpr double shortestCycle = 0.01;
    const auto setup = buffer.timeManager.readSetup();
    const double songDuration = buffer.duration * buffer.speed;
    // Until the first buffer is heard there is silence, and the song still where it was.
    _playedDuration = buffer.nextPosition ? _playedDuration + buffer.duration : 0;
    // Counts only what has been played so far, turned into song time: after 0.01 s, with a device
    // latency of 0.03 s and a speed of 1.5, it is 0.015 and not yet 0.045.
    const double latency = std::min(buffer.deviceLatency, _playedDuration) * buffer.speed;
    double position = buffer.nextPosition ? *buffer.nextPosition : getSongTimeOf(setup->playRangeStart).value_or(0);
    _isInLaterRound = _isInLaterRound && buffer.nextPosition;
    const std::optional<double> start = getSongTimeOf(setup->cycleStart);
    const std::optional<double> end = getSongTimeOf(setup->cycleEnd);
    // The buffer in which the cycle ends is the first one of the next round.
    if (setup->cycleMode == 1 && !setup->playRangeEnd && start && end && *end - *start > shortestCycle &&
        position > *end - songDuration && position < *end + songDuration * 0.5) {
        // Steps back by the length of the cycle and not to its start, so the phase is kept: in a
        // cycle from 4 to 8, a buffer of 0.01 s at 7.995 moves to 3.995. A position further past
        // the end than half a buffer is not drawn back.
        position -= *end - *start;
        _isInLaterRound = true;
        // Whatever follows the MIDI clock sent out has to jump along with the song.
        if (ZKMidiClockSender* sender = setup->midiClockSender)
            sender->relocate(buffer.timeTrack.getQuarterNotesForTime(*start));
    }
    buffer.place(position, songDuration);
    // The end of the round before is still to be heard.
    const bool isStillInRoundBefore = _isInLaterRound && setup->cycleMode == 1 && start && end &&
                                      position >= *start - songDuration && position - latency < *start;
    // Makes the latency negative, so that the heard time falls into the round before: in a cycle
    // from 4 to 8, position 4.01 with a latency of 0.03 gives -3.97, and 7.98 is heard.
    return isStillInRoundBefore ? latency - (*end - *start) : latency;
}

// The song is pulled along as if by a spring, so that a hand that moves in steps is heard as one movement.
double SXSongClock::followHand(const Buffer& buffer) noexcept {
    const double target = _scrubTarget;
    const double position = buffer.nextPosition.value_or(target);
    // When the hand takes hold, the smoothing begins at the target itself, so that an earlier
    // movement does not pull at this one.
    if (!_hand.isMoving || !buffer.nextPosition)
        _hand = {.isMoving = true, .position = target};
    // Smoothed twice, once for each buffer. With song and hand at rest at 10 and a target of 11,
    // the hand moves to 10.2, the speed becomes 0.01 and the song would go on to 10.01.
    _hand.position = 0.8 * _hand.position + 0.2 * target;
    _hand.speed = 0.95 * _hand.speed + 0.05 * (_hand.position - position);
    const double next = position + _hand.speed;
    // A step that would pass the target stops the song for this buffer, so that the speed gathered
    // does not carry it beyond.
    if ((_hand.speed > 0 && next > target) || (_hand.speed < 0 && next < target)) {
        _hand.speed = 0;
        _hand.position = target;
    }
    buffer.place(position, _hand.speed);

    const double rate = _hand.speed / buffer.duration;
    // A rate that is nearly the same in two buffers is taken at once; a changing one enters by a
    // hundredth for each buffer, which keeps the tempo from jumping.
    if (std::abs(rate - _hand.lastRate) < 0.001)
        _hand.rate = rate;
    _hand.lastRate = rate;
    _hand.rate = 0.99 * _hand.rate + 0.01 * rate;
    buffer.timeManager._setTempo(std::floor(buffer.getTempoAtTime(position) * _hand.rate + 0.5));
    return 0;
}

// The buffer ends where the machine will be by then. It lasts no time of the song while that waits for the first clock.
double SXSongClock::followMachine(const Buffer& buffer) noexcept {
    const auto setup = buffer.timeManager.readSetup();
    ZKMidiClockReceiver* clock = setup->midiClockReceiver;
    ZKMTCReceiver* timeCode = setup->mtcReceiver;
    // Synchronous with neither receiver means that a host leads.
    if (!clock && !timeCode)
        return followHost(buffer);
    const double now = buffer.timeStamp.isSystemTimeValid() ? buffer.timeStamp.getSystemTime()
                                                            : ZKAudioTimeManager::getCurrentSystemTime();
    const bool followsTimeCode = ZKIsLedByTimeCode(timeCode, clock, !buffer.nextPosition);
    // Both are asked by system time, but the MIDI clock answers in beats, which the time track
    // turns into seconds.
    const auto findPosition = [&](double systemTime) {
        return followsTimeCode ? timeCode->getSongTimeForSystemTime(systemTime)
                               : buffer.timeTrack.getTimeForQuarterNotes(clock->getBeatForSystemTime(systemTime));
    };
    // The reference time is still that of the last buffer. If it was 0 the song has stood still,
    // so the machine is asked again for the position.
    const bool goesOn = buffer.nextPosition && buffer.timeManager.getReferenceTime() != 0;
    double position = goesOn ? *buffer.nextPosition : findPosition(now);
    // Drift is made up within the buffer: from 10 to a predicted 10.012 in 0.01 s is a speed of
    // 1.2, and a tempo of 120 is reported as 144.
    const double end = findPosition(now + buffer.duration);
    // The buffer in which the cycle ends is the first one of the next round, as in a song that plays by itself.
    const std::optional<double> cycleStart = getSongTimeOf(setup->cycleStart);
    const std::optional<double> cycleEnd = getSongTimeOf(setup->cycleEnd);
    // An end more than half a cycle behind the position means that the machine has begun the next
    // round. In a cycle from 4 to 8, position 7.99 and end 4.002 lie 3.988 apart, so the position
    // becomes 3.99 and the buffer covers 0.012.
    if (!followsTimeCode && setup->cycleMode == 1 && cycleStart && cycleEnd &&
        position - end > (*cycleEnd - *cycleStart) / 2)
        position -= *cycleEnd - *cycleStart;
    if (!buffer.nextPosition && followsTimeCode)
        timeCode->startFollowing();
    buffer.place(position, end - position);
    const bool isWaiting = end == position; // the machine's tempo is not known yet
    // While waiting, 1 keeps the reported tempo at that of the song, where the quotient would make
    // it 0.
    const double speed = isWaiting ? 1 : (end - position) / buffer.duration;
    buffer.timeManager._setTempo(buffer.getTempoAtTime(position) * speed);
    return isWaiting ? 0 : buffer.deviceLatency;
}

// A host has written the beat into the time stamp.
double SXSongClock::followHost(const Buffer& buffer) noexcept {
    // Only a beat without a song time has to be converted. If neither is valid, placeBuffer ends
    // right after this.
    if (!buffer.timeStamp.isBeatValid() || buffer.timeStamp.isSongTimeValid())
        return buffer.deviceLatency;
    const double position = buffer.timeTrack.getTimeForQuarterNotes(buffer.timeStamp.getBeat());
    const std::optional<double> last = getSongTimeOf(buffer.timeManager.getLastBufferTimeStamp());
    // The distance from the start of the last buffer serves as the length of this one: 10 and then
    // 10.012 give 0.012. At the first buffer, or if the host has not moved forward, the real
    // duration is used.
    buffer.place(position, last && *last < position ? position - *last : buffer.duration);
    return buffer.deviceLatency;
}
