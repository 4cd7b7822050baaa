// What the time manager asks and tells: how the current arrangement is played, and what follows from a start and a
// stop.

#include "Common/Application/Transport/SXSongTransport.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Playing/SXPlaySettings.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"

// -- Musical positions

// Edits count at once for the thread that makes them.
void SXSongTransport::updateSongClock() {
    // On other threads nothing happens here, and the clock answers with what it followed before.
    if (_songClock.isEditingThread())
        _songClock.follow(getArrangement());
}

// While the song stands, the time manager is given the tempo and signature at the current
// position. This is left alone during playback and until the time manager is idle.
void SXSongTransport::updateStandingTempo() {
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    const SXArrangement* arrangement = getArrangement();
    if (!arrangement || timeManager->isPlaying() || !timeManager->isIdle())
        return;
    const SXBarTimeDefinition* barPosition =
        arrangement->getTimeTrack()->getShownBarPositionForTime(arrangement->getArrCurrentPos());
    const SXStandingTempo tempo = {barPosition->getTempo(), barPosition->getSignatureNum(),
                                   barPosition->getSignatureDenom()};
    // Moving within bars of equal tempo and signature costs no new environment. The remembered
    // value is emptied when playback starts, so the first call after a stop sets the environment
    // again.
    if (tempo == _standingTempo)
        return;
    _standingTempo = tempo;
    const ZKRef<ZKAudioTimeEnvironment> environment = ZKNew<ZKAudioTimeEnvironment>();
    environment->setTempo(tempo.tempo);
    environment->setTimeSignature(tempo.signatureNum, tempo.signatureDenom);
    timeManager->setTimeEnvironment(environment);
}

// The song clock answers first. Where it has no answer, the delegate's own conversion is used; the
// opposite direction below works in the same way.
double SXSongTransport::audioTimeManagerGetTimeForBeat(ZKAudioTimeManager* timeManager, double beats) {
    updateSongClock();
    const std::optional<double> time = _songClock.getTimeForBeat(beats);
    return time ? *time : ZKAudioTimeManagerDelegate::audioTimeManagerGetTimeForBeat(timeManager, beats);
}

double SXSongTransport::audioTimeManagerGetBeatForTime(ZKAudioTimeManager* timeManager, double seconds) {
    updateSongClock();
    const std::optional<double> beat = _songClock.getBeatForTime(seconds);
    return beat ? *beat : ZKAudioTimeManagerDelegate::audioTimeManagerGetBeatForTime(timeManager, seconds);
}

// Machines go to the place that the user reads.
double SXSongTransport::audioTimeManagerGetTimeCodeOffset() {
    updateSongClock();
    return _songClock.getClockOrigin();
}

// This is the tempo of the song's first bar, whatever the current position is; without an
// arrangement it is 0.
double SXSongTransport::audioTimeManagerGetTempo() {
    const SXArrangement* arrangement = getArrangement();
    return arrangement ? arrangement->getTimeTrack()->getFirstBarPosition()->getTempo() : 0;
}

// -- Buffers

void SXSongTransport::audioTimeManagerWillProcessBuffer(ZKAudioTimeManager* timeManager, int32_t frames) {
    // The clock is placed first, because the play segments below are synchronised to the song time
    // that it then gives.
    _songClock.placeBuffer(*timeManager, frames);
    // An export renders faster than any timer follows, and on the main thread.
    if (isExporting() && _songClock.isEditingThread())
        syncPlaySegments(ZKAudioTimeStamp::createWithSongTime(_songClock.getSongTime()));
}

// -- Starting. All is ready before the first buffer comes.

void SXSongTransport::audioTimeManagerWillStartPlaying(ZKAudioTimeManager* timeManager) {
    SXArrangement* arrangement = getArrangement();
    if (!arrangement)
        return;
    // Both lines undo what updateStandingTempo() did: the fixed tempo must not rule during
    // playback, and the emptied value makes it count as changed after the stop.
    _standingTempo = {};
    timeManager->setTimeEnvironment(ZKNew<ZKAudioTimeEnvironment>());
    updateSongClock();
    // The reference time is the length of one buffer in seconds: 512 frames at 48000 per second
    // make about 0.0107.
    if (ZKAudioDevice* device = arrangement->getAudioMixer()->getDevice())
        timeManager->setReferenceTime(device->getBufferSize() / device->getSampleRate());
    // This comes before the range start is read below, so that playback begins at the scrub target
    // and not where the range began before.
    if (timeManager->getSyncMode() == ZKAudioTimeManager::Scrubbing)
        startAtScrubTarget(timeManager);
    const ZKRef<ZKAudioTimeStamp> start = timeManager->getPlayRangeStart();
    // Without a valid song time the clock is not restarted. The segments are synchronised after it
    // in either case, and may be given a null start.
    if (start && start->isSongTimeValid())
        _songClock.restartAt(start->getSongTime());
    arrangement->resetProcessors();
    syncPlaySegments(start);
    arrangement->finishMidiRefresh();
}

void SXSongTransport::audioTimeManagerDidStartPlaying(ZKAudioTimeManager* timeManager) {
    // The timer is started under the same flag under which audioTimeManagerDidStopPlaying() stops
    // it.
    if (getArrangement() && timeManager->getPreferenceFlag())
        startPositionTimer();
}

void SXSongTransport::startAtScrubTarget(ZKAudioTimeManager* timeManager) {
    ZKAssertNamed(timeManager->applicationCanSetPlayRange(), "timeManager->applicationCanSetPlayRange()");
    // While this is true, audioTimeManagerDidChangePlayRange() doesn't take the change for one
    // made by others. The old value returns at the end of the function.
    const ZKScopedValue setting(_guards.isSettingPlayRange, true);
    timeManager->locate(ZKAudioTimeStamp::createWithSongTime(_songClock.getScrubTarget()), nullptr);
}

// -- Stopping

void SXSongTransport::audioTimeManagerDidStopPlaying(ZKAudioTimeManager* timeManager) {
    if (timeManager->getPreferenceFlag())
        stopPositionTimer();
    // The clock is halted at the end of the range before the play modes are forgotten and the
    // segments are let go with a null time.
    endPlayRange(timeManager);
    timeManager->setWindingForward(false);
    timeManager->setWindingBackward(false);
    forgetPlayModes();
    syncPlaySegments(nullptr);
}

// The last buffer may have gone beyond the end.
void SXSongTransport::endPlayRange(ZKAudioTimeManager* timeManager) {
    const ZKScopedValue setting(_guards.isSettingPlayRange, true);
    const ZKRef<ZKAudioTimeStamp> rangeEnd = timeManager->getPlayRangeEnd();
    if (!rangeEnd)
        return;
    // The clock goes back to the exact end even if the time manager then refuses a new range.
    if (rangeEnd->isSongTimeValid())
        _songClock.stopAt(rangeEnd->getSongTime());
    // The start is kept and the end taken away, so the old end doesn't limit the next playback.
    if (timeManager->applicationCanSetPlayRange())
        timeManager->setPlayRange(timeManager->getPlayRangeStart(), nullptr);
    else
        ZKLog("SXSonopticApplication::audioTimeManagerDidStopPlaying(): Cannot set play range stop time. %@",
              timeManager->getStateDescription());
}

// -- Changes of the ranges that others have made

void SXSongTransport::audioTimeManagerDidChangeCycleRange(ZKAudioTimeManager* timeManager) {
    // Changes that the transport itself is making come back here too, and are passed over.
    if (_guards.isChangingCycle)
        return;
    const ZKAudioTimeStamp* start = timeManager->getCycleStart();
    const ZKAudioTimeStamp* end = timeManager->getCycleEnd();
    // Both ends need a song time. A range with only one of them is logged and leaves the song's
    // range as it was.
    if (!start || !end || !start->isSongTimeValid() || !end->isSongTimeValid()) {
        ZKLog("SXSonopticApplication::audioTimeManagerDidChangeCycleRange() got cycle range with insufficient time "
              "information (ignoring).");
        return;
    }
    // The lock holds until the function ends, so it covers both the new range and the
    // resynchronisation of a playing song.
    const ZKScopedValue locking(_guards.isCycleLocked, true);
    setPlayRange(start->getSongTime(), end->getSongTime(), false);
    resyncPlaybackIfPlaying();
}

void SXSongTransport::audioTimeManagerDidChangeCycleMode(ZKAudioTimeManager* timeManager) {
    if (_guards.isChangingCycle)
        return;
    const ZKScopedValue locking(_guards.isCycleLocked, true);
    // Mode 1 alone counts as looping; any other mode switches the loop off.
    setLoopMode(timeManager->getCycleMode() == 1);
}

void SXSongTransport::audioTimeManagerDidChangePlayRange(ZKAudioTimeManager* timeManager) {
    const ZKAudioTimeStamp* start = timeManager->getPlayRangeStart();
    // The position follows the range only while the song stands and only if the change came from
    // elsewhere. During playback a new range start must not pull the position back.
    if (!_guards.isSettingPlayRange && start && start->isSongTimeValid() && getArrangement() &&
        !timeManager->isPlaying())
        setCurrentPosition(start->getSongTime());
}
