// Starting and stopping, winding, and going from bar to bar.

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "Common/Model/Playing/SXPlaySettings.h"
#include "Common/Model/Preferences/SXPreferences.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKTimer.h"

namespace {

ZKAudioTimeManager* getTimeManager() { return ZKAudioTimeManager::getDefaultTimeManager(); }

// The member is emptied before the timer is told, and the local reference keeps the timer alive
// for that call. Afterwards the member is null, which startPositionTimer takes as leave to make a
// new one. An empty member is fine.
void invalidate(ZKRef<ZKTimer>& timer) {
    if (const ZKRef<ZKTimer> running = std::exchange(timer, nullptr))
        running->invalidate();
}

} // namespace

// -- Starting and stopping

void SXSonopticApplication::startPlaying() { startTransport(); }

void SXSonopticApplication::startTransport() {
    // Idle does not mean silent: other methods here test for playing and idle together, and stop
    // the transport only then.
    if (!getTimeManager()->isIdle())
        return;
    // The device has to run before the transport is set going, as prepareForOpening may have
    // stopped it.
    resumeAudioDevice();
    getTimeManager()->updateSyncMode();
}

// Goes past the idle test and the waking of the device in startTransport. Winding uses it where a
// host leads.
void SXSonopticApplication::startPlayingWithMode(int32_t mode) { getTimeManager()->play(mode); }

void SXSonopticApplication::setPlaying(bool plays) {
    // Without an arrangement, even a request to stop is ignored.
    if (!_currentArrangement)
        return;
    if (plays)
        startPlaying();
    else if (getTimeManager()->isPlaying() && getTimeManager()->isIdle())
        getTimeManager()->stop();
}

// The first call stops, and further ones walk back. With the range starting at 8 s, the first note
// at 2 s and the cursor at 12 s, the next call goes to 8 s and the one after it to 2 s.
void SXSonopticApplication::stopPlaying() {
    // A step that is still waiting would otherwise go off after the user has stopped.
    invalidate(_playModes.stepTimer);
    if (getTimeManager()->isPlaying()) {
        if (getTimeManager()->isIdle())
            getTimeManager()->stop();
    } else if (_currentArrangement) {
        const double playRangeStart = _currentArrangement->getArrPlayRangeStartPos();
        const bool isThere = _currentArrangement->getArrCurrentPos() <= playRangeStart;
        setCurrentPositionAndScroll(isThere ? _currentArrangement->getFirstNoteStartTime() : playRangeStart, true);
    }
}

void SXSonopticApplication::playSingleNoteStep() {
    constexpr double stepsPerNote = 4; // so slowly that each note can be heard by itself
    constexpr double shortestNote = 0.0001;
    invalidate(_playModes.stepTimer);
    SXZoroView* view = getCurrentZoroView();
    // Selecting the next note also tells how long it is. At the last note, or without a view,
    // nothing worth waiting for comes back and the stepping ends.
    const double duration = view ? view->selectAdjacentNote(false, true, false) : 0;
    // A note of 0.5 s brings the step action after 2 s. The timer fires once, and each step has to
    // set the next one.
    if (duration > shortestNote)
        _playModes.stepTimer = ZKTimer::scheduledTimerWithActionName("SXPlaySingleNoteStepAction"_zk, this,
                                                                     duration * stepsPerNote, false);
}

// -- Winding

void SXSonopticApplication::setFastForward(bool winds) {
    // Repeated calls with the same value are dropped here. Otherwise a second one would remember
    // the playback that winding itself had started. The direction points against the winding, for
    // the small step in stopAfterWinding.
    if (getCurrentDocument() && getTimeManager()->isWindingForward() != winds)
        wind(winds, &ZKAudioTimeManager::setWindingForward, -1);
}

void SXSonopticApplication::setFastRewind(bool winds) {
    if (getCurrentDocument() && getTimeManager()->isWindingBackward() != winds)
        wind(winds, &ZKAudioTimeManager::setWindingBackward, 1);
}

// Who winds while nothing plays hears the song only for that time.
void SXSonopticApplication::wind(bool winds, void (ZKAudioTimeManager::*setWinding)(bool), double direction) {
    ZKAudioTimeManager* timeManager = getTimeManager();
    // The document is not tested again, so callers have to make sure that there is one, as the two
    // above do.
    getCurrentDocument()->syncPlaySegments();
    if (winds) {
        if (!timeManager->applicationCanControlTransport() || !(timeManager->isPlaying() || timeManager->isIdle()))
            return;
        // Has to be remembered before the winding starts the transport, because afterwards it
        // plays in any case.
        _playModes.wasPlayingBeforeWinding = timeManager->isPlaying();
        (timeManager->*setWinding)(true);
        if (_playModes.wasPlayingBeforeWinding)
            return;
        if (timeManager->getClientMode() == ZKAudioTimeManager::StandAlone)
            startTransport();
        else
            startPlayingWithMode(ZKAudioTimeManager::Asynchronous);
        return;
    }
    (timeManager->*setWinding)(false);
    // Only playback that the winding began is ended here. A song that was playing before goes on
    // from the new place.
    if (!_playModes.wasPlayingBeforeWinding && timeManager->isIdle())
        stopAfterWinding(direction);
}

// A host takes a position only when it differs from the last one.
void SXSonopticApplication::stopAfterWinding(double direction) {
    constexpr double smallStep = 0.001;
    ZKAudioTimeManager* timeManager = getTimeManager();
    // The time stamp serves as a test here: it is null when nothing plays.
    const bool tellsHost = timeManager->getClientMode() != ZKAudioTimeManager::StandAlone &&
                           timeManager->getSyncMode() == ZKAudioTimeManager::Asynchronous && getPlayingTimeStamp();
    // Taken before the stop, because endPlayRange may set the clock to the end of the range.
    const double time = getPlayingSongTime();
    // After winding forward to 12 s, the position goes to 11.999 s, the transport stops, and the
    // position returns to 12 s. After rewinding, the detour leads over 12.001 s.
    if (tellsHost)
        setCurrentPosition(time + direction * smallStep);
    timeManager->stop();
    if (tellsHost)
        setCurrentPosition(time);
}

// -- Bars

void SXSonopticApplication::goToNextBar() { moveByBars(1); }

void SXSonopticApplication::goToPreviousBar() { moveByBars(-1); }

void SXSonopticApplication::moveByBars(int32_t count) {
    ZKAudioTimeManager* timeManager = getTimeManager();
    const bool wasPlaying = timeManager->isPlaying();
    // A transport that plays without being idle is not touched at all, and the cursor stays too.
    if (!getCurrentDocument() || !_currentArrangement || (wasPlaying && !timeManager->isIdle()))
        return;
    timeManager->stop();
    // With bars of 2 s, a cursor at 1.99995 s stands on the second bar line for the user. Without
    // the allowance it would belong to the first bar, and the next bar would be the line it is
    // already on.
    constexpr double rounding = 0.0001; // of positions on a bar line
    const SXTimeTrack* timeTrack = _currentArrangement->getTimeTrack();
    // The index starts at 0. Going on from the first bar gives 1, which is bar 2 for the user.
    // Going back from it gives -1, which is passed on as it is, so bar 0 is never asked for.
    const int32_t bar = timeTrack->getBarIndexForTime(_currentArrangement->getArrCurrentPos() + rounding) + count;
    // Bars are counted from 1 for the user, and the one before the first is -1.
    const double time = timeTrack->getTimeForBarBeatSubBeatTick({.bar = bar < 0 ? bar : bar + 1});
    setCurrentPositionAndScroll(time, true);
    // Started again only after the cursor has moved, so that playback begins at the new bar.
    if (wasPlaying)
        startTransport();
}

// -- What is heard

void SXSonopticApplication::setPlaysOriginal(bool playsOriginal) {
    // The stop comes first because audioTimeManagerDidStopPlaying clears this setting. Set before
    // it, the new value would be lost. The same goes for setPlaysDetectedPitch.
    if (getTimeManager()->isPlaying())
        getTimeManager()->stop();
    SXPlaySettings::get().playsOriginal = playsOriginal;
}

bool SXSonopticApplication::playsOriginal() const { return SXPlaySettings::get().playsOriginal; }

void SXSonopticApplication::setPlaysDetectedPitch(bool playsDetectedPitch) {
    if (getTimeManager()->isPlaying())
        getTimeManager()->stop();
    SXPlaySettings::get().playsDetectedPitch = playsDetectedPitch;
}

bool SXSonopticApplication::playsDetectedPitch() const { return SXPlaySettings::get().playsDetectedPitch; }

void SXSonopticApplication::playSelection() {
    // Set before the start, so that it holds from the first buffer. audioTimeManagerDidStopPlaying
    // takes it back.
    _playModes.playsSelection = true;
    startPlaying();
}

double SXSonopticApplication::getPlaybackSpeed() { return _songClock.getPlaybackSpeed(*getTimeManager()); }

bool SXSonopticApplication::isExporting() { return SXPlaySettings::get().isExporting; }

int32_t SXSonopticApplication::getTimeDisplayMode() {
    SXZoroView* view = getCurrentZoroView();
    return view ? view->getTimeDisplayMode() : SXZoroView::BarsAndBeats;
}

// -- Where the song is

ZKAudioTimeStamp* SXSonopticApplication::getPlayingTimeStamp() {
    return getTimeManager()->isPlaying() ? ZKAudioTimeStamp::createWithSongTime(getPlayingSongTime()) : nullptr;
}

double SXSonopticApplication::getPlayingSongTime() { return _songClock.getSongTime(); }

// -- What sounds soon is kept in memory

void SXSonopticApplication::syncPlaySegments(ZKAudioTimeStamp* timeStamp) {
    if (_currentArrangement)
        _currentArrangement->syncPlaySegments(timeStamp);
}

void SXSonopticApplication::startPositionTimer() {
    constexpr double interval = 0.25;
    // A second call keeps the running timer. It goes off four times a second and holds a plain
    // pointer to the application, so it has to be stopped before the application goes away.
    if (!_playModes.segmentTimer)
        _playModes.segmentTimer = ZKTimer::scheduledTimerWithFunction(
            [](void* application) { static_cast<SXSonopticApplication*>(application)->followSongPosition(); }, this,
            interval, true);
}

void SXSonopticApplication::stopPositionTimer() { invalidate(_playModes.segmentTimer); }

// While the song plays, the segments around its position are kept ready. While it stands still,
// that is done only with the preference flag off, as under a host: then the start of the play
// range counts, or 0 if there is none.
void SXSonopticApplication::followSongPosition() {
    ZKAudioTimeManager* timeManager = getTimeManager();
    if (timeManager->isPlaying()) {
        syncPlaySegments(getPlayingTimeStamp());
    } else if (!timeManager->getPreferenceFlag()) {
        ZKAudioTimeStamp* start = timeManager->getPlayRangeStart();
        syncPlaySegments(start ? start : ZKAudioTimeStamp::createWithSongTime(0));
    }
}

// -- Around the opening of files

bool SXSonopticApplication::prepareForOpening() {
    ZKAudioTimeManager* timeManager = getTimeManager();
    // Playback that is not idle is left for the user to stop, and the caller must not go on. Idle
    // playback is simply stopped below, the transport before the device.
    if (timeManager->isPlaying() && !timeManager->isIdle()) {
        runAlertPanel(ZKLocalizedString("Open", "Application"),
                      ZKLocalizedString("This operation cannot be performed while playing back. Please stop playing "
                                        "and try again.",
                                        "Application"));
        return false;
    }
    if (timeManager->isPlaying())
        timeManager->stop();
    if (ZKAudioDevice* device = ZKAudioDevice::getDefaultDevice(); device->isRunning())
        device->stop();
    return true;
}

// It may have been unplugged, and be back.
void SXSonopticApplication::resumeAudioDevice() {
    ZKAudioDevice* device = ZKAudioDevice::getDefaultDevice();
    // Two separate tests, because a device can be open and yet not run, as after
    // prepareForOpening.
    if (!device->isOpen())
        device->open();
    if (!device->isRunning())
        device->run();
}

// A host that starts and stops at any moment finds every sound in memory.
void SXSonopticApplication::enterHostSyncedPlayback() {
    constexpr double wholeFiles = 3600; // seconds
    ZKAudioTimeManager* timeManager = getTimeManager();
    // With this flag off, followSongPosition also works while the song stands still, and a stop of
    // the transport leaves the timer running.
    timeManager->setPreferenceFlag(false);
    timeManager->setSecondPreferenceFlag(false);
    startPositionTimer();
    // The margins are widened before the segments are synced at the end, so that this first pass
    // already works with a whole hour.
    SXPlaySegStruct::setPreStartMargin(wholeFiles);
    ZKSoundFile::setCachePrefetchDuration(wholeFiles);
    ZKSoundFile::setCacheBufferDuration(wholeFiles);
    syncPlaySegments(timeManager->getPlayRangeStart());
}

// Gives the timer back to the single starts and stops, and returns the cache to what the user has
// set in the preferences.
void SXSonopticApplication::leaveHostSyncedPlayback() {
    getTimeManager()->setPreferenceFlag(true);
    getTimeManager()->setSecondPreferenceFlag(true);
    stopPositionTimer();
    SXPreferences::getSharedPreferences()->applyAudioCacheDuration();
}
