/*
 * Starts, stops, winds and steps the current arrangement by driving the shared default time
 * manager, which holds the playing state; only timers and a few flags are kept here. The ordinary
 * starts end in startTransport, which wakes the audio device and then runs the way of starting it
 * was given, while startPlayingWithMode goes to the time manager directly. Being idle does not
 * mean being silent: isPlaying and isIdle are tested together, and a playing song that is not idle
 * is left alone by stopPlaying. A repeating timer hands the song position to the arrangement, so
 * that its play segments keep up.
 */
#include "Common/Application/Transport/SXSongTransport.h"

#include "Common/Application/Application/SXCurrentWork.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Documents/SXRunningRecording.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "Common/Model/Playing/SXPlaySettings.h"
#include "Common/Model/Preferences/SXPreferences.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"
#include "ZKUserInterface/Application/ZKTimer.h"

namespace {

ZKAudioTimeManager* getTimeManager() { return ZKAudioTimeManager::getDefaultTimeManager(); }

// The member is emptied before the timer is invalidated, so whatever that call sets off already
// finds it null. The local reference keeps the timer until the call is over. With a null timer
// nothing happens, so calling twice does no harm.
void invalidate(ZKRef<ZKTimer>& timer) {
    if (const ZKRef<ZKTimer> running = std::exchange(timer, nullptr))
        running->invalidate();
}

} // namespace

SXSongTransport* SXSongTransport::get() { return dynamic_cast<SXSongTransport*>(ZKApplication::getApplication()); }

SXArrangement* SXSongTransport::getArrangement() const { return _work.getCurrentArrangement(); }

// The list holds addresses, so that invalidate empties the members themselves and not copies. The
// segment timer calls back with a bare pointer to this object and therefore has to end before the
// object does.
void SXSongTransport::stopTimers() {
    for (ZKRef<ZKTimer>* timer : {&_scrubbing.jogTimer, &_playModes.stepTimer, &_playModes.segmentTimer})
        invalidate(*timer);
}

// -- Starting and stopping

void SXSongTransport::startPlaying() { startTransport(); }

// A question would leave whoever stands at a device without his song.
void SXSongTransport::startPlayingFor(ZKAction* command) {
    // Only the presence of the key counts, not the value stored under it.
    const bool isFromDevice = command->getUserInfo()->containsKey("ZKAudioSystemTimeKey"_zk);
    isFromDevice ? startPlaying() : startPlayingOnScreen();
}

void SXSongTransport::startPlayingOnScreen() {
    const ZKRef<SXArrangementDocument> document = _work.getCurrentDocument();
    // followSilencedSounds comes before the start, and only while the time manager is idle, since
    // startTransport would refuse to start otherwise. During a drag it is left out, but the start
    // is still tried.
    if (document && getTimeManager()->isIdle() && !ZKIsDragging())
        document->followSilencedSounds();
    startPlaying();
}

void SXSongTransport::goOnPlaying() { startTransport(&ZKAudioTimeManager::goOnPlaying); }

void SXSongTransport::goOnAlongMachine() {
    startTransport([](ZKAudioTimeManager* timeManager) { timeManager->play(ZKAudioTimeManager::Synchronous); });
}

void SXSongTransport::startTransport() { startTransport(&ZKAudioTimeManager::updateSyncMode); }

// What differs between the ways of starting is passed in as a function, so that the idle test and
// the waking of the device are written once. Nothing is started, and nobody is told, while the
// time manager is not idle.
void SXSongTransport::startTransport(const std::function<void(ZKAudioTimeManager*)>& start) {
    if (!getTimeManager()->isIdle())
        return;
    resumeAudioDevice();
    ZKAudioDevice* device = ZKAudioDevice::getDefaultDevice();
    // resumeAudioDevice returns no result, so whether opening and running succeeded has to be
    // asked of the device.
    if (device->isRunning())
        return start(getTimeManager());
    forgetPlayModes(); // or it would be heard, and exported, in that way later
    device->tellFailure();
}

// The modes live in three places: the shared play settings, the flag in this object, and each
// melody of the arrangement. All of them are reset, or the next start would still find a part of
// the old mode. Without an arrangement only the first two are left to reset.
void SXSongTransport::forgetPlayModes() {
    SXPlaySettings& settings = SXPlaySettings::get();
    settings.drivesPosition = settings.playsOriginal = settings.playsDetectedPitch = false;
    _playModes.playsSelection = false;
    if (const SXArrangement* arrangement = getArrangement())
        for (SXMelody* melody : ZKEach<SXMelody>(arrangement->getMelodies()))
            melody->setStepFrequencyForScaleNote(-1);
}

// Neither tests for idleness nor wakes the device, unlike startTransport. wind comes here only
// after it has found the time manager idle.
void SXSongTransport::startPlayingWithMode(int32_t mode) { getTimeManager()->play(mode); }

// Asking a standing song to stop changes nothing here, whereas stopPlaying would then move the
// position.
void SXSongTransport::setPlaying(bool plays) {
    if (!getArrangement())
        return;
    if (plays)
        startPlayingOnScreen();
    else if (getTimeManager()->isPlaying() && getTimeManager()->isIdle())
        getTimeManager()->stop();
}

void SXSongTransport::stopPlaying() {
    // A pending note step is dropped in every case, even if there is nothing to stop.
    invalidate(_playModes.stepTimer);
    if (getTimeManager()->isPlaying()) {
        if (getTimeManager()->isIdle())
            getTimeManager()->stop();
    } else if (const SXArrangement* arrangement = getArrangement()) {
        const double playRangeStart = arrangement->getArrPlayRangeStartPos();
        // With a play range that starts at 10 and the position at 25, the first call goes to 10.
        // The next finds 10 <= 10 and goes to the first note. A position before the range, such as
        // 4, goes to the first note at once.
        const bool isThere = arrangement->getArrCurrentPos() <= playRangeStart;
        setCurrentPositionAndScroll(isThere ? arrangement->getFirstNoteStartTime() : playRangeStart, true);
    }
}

// stopPlaying is reached only while the song plays, so toggling stops it but does not send the
// position back.
void SXSongTransport::togglePlaying() {
    if (isPlaying())
        stopPlaying();
    else
        startPlaying();
}

bool SXSongTransport::isPlaying() { return getTimeManager()->isPlaying(); }

void SXSongTransport::playSingleNoteStep() {
    constexpr double stepsPerNote = 4; // so slowly that each note can be heard by itself
    constexpr double shortestNote = 0.0001;
    invalidate(_playModes.stepTimer);
    SXZoroView* view = _work.getCurrentZoroView();
    // Selecting the note also yields its duration, from which the wait is derived: 0.5 seconds
    // become a timer of 2 seconds. Without a view the duration is 0, and no further step is
    // scheduled.
    const double duration = view ? view->selectAdjacentNote(false, true, false) : 0;
    if (duration > shortestNote)
        _playModes.stepTimer = ZKTimer::scheduledTimerWithActionName(
            "SXPlaySingleNoteStepAction"_zk, ZKApplication::getApplication(), duration * stepsPerNote, false);
}

// -- Winding

void SXSongTransport::setFastForward(bool winds) {
    // A repeated press or release finds the state unchanged and is dropped here, so wind hears
    // only of changes.
    if (_work.getCurrentDocument() && getTimeManager()->isWindingForward() != winds)
        wind(winds, &ZKAudioTimeManager::setWindingForward, -1);
}

void SXSongTransport::setFastRewind(bool winds) {
    // The last argument points against the winding, 1 here and -1 for forward; stopAfterWinding
    // takes its small step that way.
    if (_work.getCurrentDocument() && getTimeManager()->isWindingBackward() != winds)
        wind(winds, &ZKAudioTimeManager::setWindingBackward, 1);
}

// Who winds while nothing plays hears the song only for that time. What is being recorded would lie
// elsewhere than it was played.
void SXSongTransport::wind(bool winds, void (ZKAudioTimeManager::*setWinding)(bool), double direction) {
    ZKAudioTimeManager* timeManager = getTimeManager();
    const auto isWinding = [=] { return timeManager->isWindingForward() || timeManager->isWindingBackward(); };
    // The document is used without a test, since both callers have made sure of one.
    _work.getCurrentDocument()->syncPlaySegments();
    if (!winds) {
        (timeManager->*setWinding)(false);
        // If both keys were held over a standing song, releasing the first leaves the other
        // winding and the song sounding. Only the second release stops it. A song that played
        // before goes on playing.
        if (!isWinding() && !_playModes.wasPlayingBeforeWinding && timeManager->isIdle())
            stopAfterWinding(direction);
        return;
    }
    const bool isPlaying = timeManager->isPlaying();
    // These refusals come after the release has been dealt with, so winding that is under way can
    // still be ended when they apply.
    if (isRecording() || isExporting() || !timeManager->applicationCanControlTransport() ||
        !(isPlaying || timeManager->isIdle()))
        return;
    // With the second key the song may be playing only because of the first. Storing isPlaying
    // again would then take that for the user's own playing, and the song would not stop at the
    // end.
    if (!isWinding()) // both keys may be held
        _playModes.wasPlayingBeforeWinding = isPlaying;
    (timeManager->*setWinding)(true);
    if (isPlaying)
        return;
    // Under a host the mode is given outright as Asynchronous, which is also what stopAfterWinding
    // looks for before it tells the host.
    if (timeManager->getClientMode() == ZKAudioTimeManager::StandAlone)
        startTransport();
    else
        startPlayingWithMode(ZKAudioTimeManager::Asynchronous);
}

// A host takes a position only when it differs from the last one.
void SXSongTransport::stopAfterWinding(double direction) {
    constexpr double smallStep = 0.001;
    ZKAudioTimeManager* timeManager = getTimeManager();
    const bool tellsHost = timeManager->getClientMode() != ZKAudioTimeManager::StandAlone &&
                           timeManager->getSyncMode() == ZKAudioTimeManager::Asynchronous && getPlayingTimeStamp();
    // Read before the stop, as the position to be left standing. After winding forward to 12, the
    // host gets 11.999 before the stop and 12 after it, so the final position differs from the one
    // before.
    const double time = getPlayingSongTime();
    if (tellsHost)
        setCurrentPosition(time + direction * smallStep);
    timeManager->stop();
    if (tellsHost)
        setCurrentPosition(time);
}

// -- Bars

void SXSongTransport::goToNextBar() { moveByBars(1); }

void SXSongTransport::goToPreviousBar() { moveByBars(-1); }

void SXSongTransport::moveByBars(int32_t count) {
    ZKAudioTimeManager* timeManager = getTimeManager();
    // Has to be read before the stop below, or the song would not go on afterwards.
    const bool wasPlaying = timeManager->isPlaying();
    const SXArrangement* arrangement = getArrangement();
    if (!_work.getCurrentDocument() || !arrangement || isRecordingSound() || (wasPlaying && !timeManager->isIdle()))
        return;
    timeManager->stop();
    const SXTimeTrack* timeTrack = arrangement->getTimeTrack();
    // Bars are counted from 1 for the user, and the one before the first is -1.
    const int32_t shownBar = timeTrack->getBarBeatSubBeatTickForTime(arrangement->getArrCurrentPos()).bar;
    // Shown bars have no 0, so they are turned into a count without a gap: shown 1 is 0, shown -1
    // stays -1. One bar back from 1 gives -1, shown as -1; one bar on from there gives 0, shown as
    // 1.
    const int32_t bar = (shownBar < 0 ? shownBar : shownBar - 1) + count;
    const double time = timeTrack->getTimeForBarBeatSubBeatTick({.bar = bar < 0 ? bar : bar + 1});
    setCurrentPositionAndScroll(time, true);
    if (wasPlaying)
        goOnPlaying();
}

// -- What is heard

void SXSongTransport::setPlaysOriginal(bool playsOriginal) {
    // Playing ends before the setting changes, so no sound switches halfway. It is not started
    // again.
    if (getTimeManager()->isPlaying())
        getTimeManager()->stop();
    SXPlaySettings::get().playsOriginal = playsOriginal;
}

bool SXSongTransport::playsOriginal() const { return SXPlaySettings::get().playsOriginal; }

void SXSongTransport::setPlaysDetectedPitch(bool playsDetectedPitch) {
    // Stops first, as setPlaysOriginal does. The two settings do not clear each other.
    if (getTimeManager()->isPlaying())
        getTimeManager()->stop();
    SXPlaySettings::get().playsDetectedPitch = playsDetectedPitch;
}

bool SXSongTransport::playsDetectedPitch() const { return SXPlaySettings::get().playsDetectedPitch; }

void SXSongTransport::playSelection() {
    // Set before the start, so that it already holds when playing begins. If the device does not
    // run, forgetPlayModes takes it back.
    _playModes.playsSelection = true;
    startPlaying();
}

double SXSongTransport::getPlaybackSpeed() { return _songClock.getPlaybackSpeed(*getTimeManager()); }

bool SXSongTransport::awaitsTake() {
    return isRecordingSound() || (isPlaying() && getArrangement() && getArrangement()->hasRecordedFiles());
}

bool SXSongTransport::isExporting() { return SXPlaySettings::get().isExporting; }

// A note preview has no state of its own: it runs as scrubbing, and setNotePreviewTime moves the
// same target.
void SXSongTransport::startNotePreview() { startScrubbing(); }

void SXSongTransport::setNotePreviewTime(double seconds) { setScrubTarget(seconds); }

// -- What sounds soon is kept in memory

void SXSongTransport::syncPlaySegments(ZKAudioTimeStamp* timeStamp) {
    if (SXArrangement* arrangement = getArrangement())
        arrangement->syncPlaySegments(timeStamp);
}

void SXSongTransport::startPositionTimer() {
    constexpr double interval = 0.25;
    // A running timer is kept, so repeated calls do not add a second one. The callback is a plain
    // function, which is why this object travels along as a void pointer.
    if (!_playModes.segmentTimer)
        _playModes.segmentTimer = ZKTimer::scheduledTimerWithFunction(
            [](void* transport) { static_cast<SXSongTransport*>(transport)->followSongPosition(); }, this, interval,
            true);
}

void SXSongTransport::stopPositionTimer() { invalidate(_playModes.segmentTimer); }

void SXSongTransport::followSongPosition() {
    ZKAudioTimeManager* timeManager = getTimeManager();
    // While playing, the segments follow the buffer position. While standing, they are synced only
    // with the preference flag off, as enterHostSyncedPlayback leaves it, and then around the
    // start of the play range, or 0 if there is none.
    if (timeManager->isPlaying()) {
        syncPlaySegments(getPlayingTimeStamp());
    } else if (!timeManager->getPreferenceFlag()) {
        ZKAudioTimeStamp* start = timeManager->getPlayRangeStart();
        syncPlaySegments(start ? start : ZKAudioTimeStamp::createWithSongTime(0));
    }
}

// -- Around the opening of files

bool SXSongTransport::prepareForOpening() {
    ZKAudioTimeManager* timeManager = getTimeManager();
    if (timeManager->isPlaying() && !timeManager->isIdle()) {
        ZKApplication::getApplication()->runAlertPanel(
            ZKLocalizedString("Open", "Application"),
            ZKLocalizedString("This operation cannot be performed while playing back. Please stop playing "
                              "and try again.",
                              "Application"));
        return false;
    }
    // Comes before anything is stopped, so that a false answer leaves playing and the device as
    // they are.
    if (!SXEndRecordingAlongMachine())
        return false;
    if (timeManager->isPlaying())
        timeManager->stop();
    // The song stops before the device beneath it. The device is stopped but not closed here, and
    // the next start wakes it through resumeAudioDevice.
    if (ZKAudioDevice* device = ZKAudioDevice::getDefaultDevice(); device->isRunning())
        device->stop();
    return true;
}

// It may have been unplugged, and be back.
void SXSongTransport::resumeAudioDevice() {
    ZKAudioDevice* device = ZKAudioDevice::getDefaultDevice();
    if (!device->isOpen())
        device->open();
    if (!device->isRunning())
        device->run();
}

// A host that starts and stops at any moment finds every sound in memory.
void SXSongTransport::enterHostSyncedPlayback() {
    constexpr double wholeFiles = 3600; // seconds
    ZKAudioTimeManager* timeManager = getTimeManager();
    // followSongPosition ignores a standing song while this flag is on, so it has to be off for
    // the timer to be of use before the host starts.
    timeManager->setPreferenceFlag(false);
    startPositionTimer();
    // The margin and cache durations are set before syncPlaySegments, so that the first sync
    // already works with the full hour.
    SXPlaySegStruct::setPreStartMargin(wholeFiles);
    ZKSoundFile::setCachePrefetchDuration(wholeFiles);
    ZKSoundFile::setCacheBufferDuration(wholeFiles);
    syncPlaySegments(timeManager->getPlayRangeStart());
}

void SXSongTransport::leaveHostSyncedPlayback() {
    getTimeManager()->setPreferenceFlag(true);
    stopPositionTimer();
    // Entering saves no former durations, so there are none to put back; the preferences apply
    // theirs.
    SXPreferences::getSharedPreferences()->applyAudioCacheDuration();
}
