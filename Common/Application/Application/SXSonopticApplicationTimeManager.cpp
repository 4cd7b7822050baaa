// What the transport asks and tells: how the current arrangement is played, and what follows from a start and a stop.

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Playing/SXPlaySettings.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"

ZKFilePath* SXSonopticApplication::audioTimeManagerGetRecordingDirectory(ZKAudioTimeManager* timeManager) {
    return getRecordingFolder();
}

// -- Musical positions

// Edits count at once for the thread that makes them.
void SXSonopticApplication::updateSongClock() {
    // Any other thread leaves the clock as it is and converts with whatever it was last given. The
    // two conversions below may therefore be called from any thread, but a change of the tempo
    // shows up there only after the editing thread has come by here.
    if (_songClock.isEditingThread())
        _songClock.follow(_currentArrangement);
}

double SXSonopticApplication::audioTimeManagerGetTimeForBeat(ZKAudioTimeManager* timeManager, double beats) {
    updateSongClock();
    // The clock gives nothing when it cannot convert. The base class then answers, so the
    // transport gets a number in either case.
    const std::optional<double> time = _songClock.getTimeForBeat(beats);
    return time ? *time : ZKAudioTimeManagerDelegate::audioTimeManagerGetTimeForBeat(timeManager, beats);
}

double SXSonopticApplication::audioTimeManagerGetBeatForTime(ZKAudioTimeManager* timeManager, double seconds) {
    updateSongClock();
    const std::optional<double> beat = _songClock.getBeatForTime(seconds);
    return beat ? *beat : ZKAudioTimeManagerDelegate::audioTimeManagerGetBeatForTime(timeManager, seconds);
}

// The tempo of the first bar stands for the whole song, however it changes later. Without an
// arrangement the answer is 0, which a caller must not divide by.
double SXSonopticApplication::audioTimeManagerGetTempo() {
    return _currentArrangement ? _currentArrangement->getTimeTrack()->getFirstBarPosition()->getTempo() : 0;
}

// -- Buffers

void SXSonopticApplication::audioTimeManagerWillProcessBuffer(ZKAudioTimeManager* timeManager, int32_t frames) {
    // The clock has to be placed first, as the export below asks it for the song time of this very
    // buffer.
    _songClock.placeBuffer(*timeManager, frames);
    // An export renders faster than any timer follows, and on the main thread.
    if (isExporting() && _songClock.isEditingThread())
        syncPlaySegments(ZKAudioTimeStamp::createWithSongTime(_songClock.getSongTime()));
}

// -- Starting. All is ready before the first buffer comes.

void SXSonopticApplication::audioTimeManagerWillStartPlaying(ZKAudioTimeManager* timeManager) {
    if (!_currentArrangement)
        return;
    timeManager->setTimeEnvironment(ZKNew<ZKAudioTimeEnvironment>());
    // Brings the clock up to date with the arrangement before the steps below restart it or ask it
    // for the scrub target.
    updateSongClock();
    if (ZKAudioDevice* device = _currentArrangement->getAudioMixer()->getDevice())
        timeManager->setReferenceTime(device->getBufferSize() / device->getSampleRate());
    // Otherwise a host starts the transport from its own thread.
    const bool isStartedHere = timeManager->getThirdPreferenceFlag();
    if (isStartedHere) {
        // The cycle is settled before the play range is read further down, so that the start
        // already reflects a paused cycle.
        pauseCycleForRecording(timeManager);
        setPunchRange(timeManager);
        if (timeManager->getSyncMode() == ZKAudioTimeManager::Scrubbing)
            startAtScrubTarget(timeManager);
        startTempoRecording(timeManager);
    }
    // Read only now, because startAtScrubTarget may just have moved the range. Read earlier, the
    // clock would restart at the old place.
    const ZKRef<ZKAudioTimeStamp> start = timeManager->getPlayRangeStart();
    // Without a start that knows its song time, the clock is not restarted.
    if (start && start->isSongTimeValid())
        _songClock.restartAt(start->getSongTime());
    _currentArrangement->resetProcessors();
    if (isStartedHere)
        syncPlaySegments(start);
}

void SXSonopticApplication::audioTimeManagerDidStartPlaying(ZKAudioTimeManager* timeManager) {
    // audioTimeManagerDidStopPlaying stops the timer under the same two flags. The timer that
    // enterHostSyncedPlayback starts, with the preference flag off, therefore lives on through
    // starts and stops.
    if (_currentArrangement && timeManager->getThirdPreferenceFlag() && timeManager->getPreferenceFlag())
        startPositionTimer();
}

// A recording goes on beyond the end of the cycle.
void SXSonopticApplication::pauseCycleForRecording(ZKAudioTimeManager* timeManager) {
    // Mode 1 is the loop, as audioTimeManagerDidChangeCycleMode reads it. Other modes are left
    // alone, and so is the flag that asks for the cycle to come back.
    if (timeManager->getCycleMode() != 1 || !isRecording())
        return;
    giveCycleModeToTransport(false);
    _guards.isCyclePausedForRecording = true;
}

// Runs at each start made here. A side that is not wanted gets nullptr, so a punch point from an
// earlier start does not linger. With only punch-in chosen, the mixer gets the cycle's start and
// no end.
void SXSonopticApplication::setPunchRange(ZKAudioTimeManager* timeManager) {
    const bool canPunch = timeManager->getClientMode() == ZKAudioTimeManager::StandAlone &&
                          timeManager->getSyncMode() != ZKAudioTimeManager::Scrubbing;
    ZKAudioMixer* mixer = _currentArrangement->getAudioMixer();
    mixer->setPunchInTimeStamp(canPunch && _isPunchIn ? timeManager->getCycleStart() : nullptr);
    mixer->setPunchOutTimeStamp(canPunch && _isPunchOut ? timeManager->getCycleEnd() : nullptr);
}

void SXSonopticApplication::startAtScrubTarget(ZKAudioTimeManager* timeManager) {
    ZKAssertNamed(timeManager->applicationCanSetPlayRange(), "timeManager->applicationCanSetPlayRange()");
    // Locating moves the play range, and audioTimeManagerDidChangePlayRange must not take that for
    // somebody else's change. The former value is put back instead of false, so that an outer
    // holder of the guard keeps it.
    const ZKScopeExit end(
        [this, was = std::exchange(_guards.isSettingPlayRange, true)] { _guards.isSettingPlayRange = was; });
    timeManager->locate(ZKAudioTimeStamp::createWithSongTime(_songClock.getScrubTarget()), nullptr);
}

// -- Stopping

void SXSonopticApplication::audioTimeManagerDidStopPlaying(ZKAudioTimeManager* timeManager) {
    // The cycle returns only if the mode is still 0. A mode that was chosen during the recording
    // is not overwritten.
    if (timeManager->getCycleMode() == 0 && _guards.isCyclePausedForRecording && isRecording()) {
        _guards.isCyclePausedForRecording = false;
        giveCycleModeToTransport(true);
    }
    // What follows undoes things that belong to a start made here. A transport led by a host
    // leaves before it.
    if (!timeManager->getThirdPreferenceFlag())
        return;
    if (timeManager->getPreferenceFlag())
        stopPositionTimer();
    finishTempoRecording(timeManager);
    endPlayRange(timeManager);
    timeManager->setWindingForward(false);
    timeManager->setWindingBackward(false);
    SXPlaySettings& settings = SXPlaySettings::get();
    // These choices last for one run only. Who wants to set one of them while the song plays has
    // to stop first, as setPlaysOriginal does.
    settings.drivesPosition = settings.playsOriginal = settings.playsDetectedPitch = false;
    _playModes.playsSelection = false;
    syncPlaySegments(nullptr);
}

// The last buffer may have gone beyond the end.
void SXSonopticApplication::endPlayRange(ZKAudioTimeManager* timeManager) {
    const ZKScopeExit end(
        [this, was = std::exchange(_guards.isSettingPlayRange, true)] { _guards.isSettingPlayRange = was; });
    const ZKRef<ZKAudioTimeStamp> rangeEnd = timeManager->getPlayRangeEnd();
    if (!rangeEnd)
        return;
    // If the range ends at 10 s and the last buffer ran to 10.008 s, the clock is put back to 10
    // s.
    if (rangeEnd->isSongTimeValid())
        _songClock.stopAt(rangeEnd->getSongTime());
    // The start stays and only the end is dropped, so the next run is not cut off at the old end.
    if (timeManager->applicationCanSetPlayRange())
        timeManager->setPlayRange(timeManager->getPlayRangeStart(), nullptr);
    else
        ZKLog("SXSonopticApplication::audioTimeManagerDidStopPlaying(): Cannot set play range stop time. %@",
              timeManager->getStateDescription());
}

// -- Changes of the ranges that others have made

void SXSonopticApplication::audioTimeManagerDidChangeCycleRange(ZKAudioTimeManager* timeManager) {
    if (_guards.isChangingCycle)
        return;
    const ZKAudioTimeStamp* start = timeManager->getCycleStart();
    const ZKAudioTimeStamp* end = timeManager->getCycleEnd();
    // Both ends go into the play range as song times, so a range that knows only one of them is of
    // no use.
    if (!start || !end || !start->isSongTimeValid() || !end->isSongTimeValid()) {
        ZKLog("SXSonopticApplication::audioTimeManagerDidChangeCycleRange() got cycle range with insufficient time "
              "information (ignoring).");
        return;
    }
    // While the lock holds, changing the play range leaves the cycle alone. Otherwise the range
    // would be written back to the cycle it has just come from.
    const ZKScopeExit unlock([this, was = std::exchange(_guards.isCycleLocked, true)] { _guards.isCycleLocked = was; });
    setPlayRange(start->getSongTime(), end->getSongTime(), false);
    resyncPlaybackIfPlaying();
}

void SXSonopticApplication::audioTimeManagerDidChangeCycleMode(ZKAudioTimeManager* timeManager) {
    if (_guards.isChangingCycle)
        return;
    const ZKScopeExit unlock([this, was = std::exchange(_guards.isCycleLocked, true)] { _guards.isCycleLocked = was; });
    // Any mode other than 1 counts as no loop.
    setLoopMode(timeManager->getCycleMode() == 1);
}

void SXSonopticApplication::audioTimeManagerDidChangePlayRange(ZKAudioTimeManager* timeManager) {
    const ZKAudioTimeStamp* start = timeManager->getPlayRangeStart();
    // The cursor follows a range that others have moved only while the song stands still. During
    // playback, and for changes made under the guard, it stays where it is.
    if (timeManager->getThirdPreferenceFlag() && !_guards.isSettingPlayRange && start && start->isSongTimeValid() &&
        _currentArrangement && !timeManager->isPlaying())
        setCurrentPosition(start->getSongTime());
}
