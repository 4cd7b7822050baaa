/*
 * Records sound while the transport plays and puts the finished takes into the current
 * arrangement. Whether it records is kept as the mode of that arrangement's mixer; the flags here
 * carry what must be known from one step of a playback to the next. Before the song starts,
 * audioTimeManagerWillStartPlaying revives a take that lost its time code, pauses the cycle and
 * sets the punch range. When it stops, audioTimeManagerDidStopPlaying notes what was going on, and
 * finishPlaying later reports problems, settles the tempo map and inserts the files, in that
 * order.
 */
#include "Common/Application/Transport/SXSongRecorder.h"

#include "Common/Application/Application/SXCurrentWork.h"
#include "Common/Application/Assistants/SXEditAssistantPanel.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Preferences/SXRecordingDirectory.h"
#include "Common/Application/Windows/SXWindowInFront.h"
#include "Common/Application/Windows/SXZoroViewController.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Playing/SXPlaySettings.h"
#include "Common/Model/Preferences/SXPreferences.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/Files/ZKOwnFilePath.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKDeviceSteps.h"
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>
#include <cmath>

namespace {

ZKAudioTimeManager* getTimeManager() { return ZKAudioTimeManager::getDefaultTimeManager(); }

void runAlert(ZKString* message) {
    ZKApplication::getApplication()->runAlertPanel(ZKLocalizedString("Recording", "Application"), message);
}

} // namespace

SXSongRecorder* SXSongRecorder::get() { return dynamic_cast<SXSongRecorder*>(ZKApplication::getApplication()); }

// -- The folder

ZKFilePath* SXSongRecorder::getRecordingFolderForDocument(ZKFilePath* documentPath) {
    // A document without a file has no such folder; getRecordingFolder comes here only for one
    // that records beside its file.
    ZKAssert(documentPath);
    return ZKOwnFilePath::createWithPosixPath(SXSourceWavePool::getSoundFolderOfDocument(documentPath->getPosixPath()),
                                              documentPath);
}

// Beside the arrangement, or where the user wants what has no file yet.
ZKFilePath* SXSongRecorder::getRecordingFolder() {
    SXArrangementDocument* document = _work.getCurrentDocument();
    // Null makes setRecording leave the mode as it is, so a missing file keeps recording from
    // being switched on.
    if (document && document->tellIfFileIsMissing(ZKLocalizedString("Recording", "Application")))
        return nullptr;
    if (!getArrangement() || !document || !document->recordsBesideFile()) {
        ZKFilePath* folder = SXPreferences::getRecordingDirectory();
        if (folder)
            SXSourceWavePool::getSharedPool()->addRecordingFolder(folder);
        return folder;
    }
    ZKFilePath* folder = getRecordingFolderForDocument(document->getFilePath());
    // A plain file of that name would stand in the way of the folder, so the user is told and no
    // folder is given.
    if (folder->isFile()) {
        runAlert(ZKString::createWithFormatString(
            ZKLocalizedString("We already have a file called %@ next to the arrangement. Please save the arrangement "
                              "under a different name or into a different folder.",
                              "Application"),
            folder->getLastPathComponent()));
        return nullptr;
    }
    // The folder is made when it is first asked for, not when the document is saved.
    if (!folder->isDirectory())
        folder->createDirectory();
    return folder;
}

// The time manager gets the same answer as setRecording, so this may run an alert and may return
// null.
ZKFilePath* SXSongRecorder::audioTimeManagerGetRecordingDirectory(ZKAudioTimeManager* timeManager) {
    return getRecordingFolder();
}

// -- Recording

// An export in real time records, too.
bool SXSongRecorder::canRecord() {
    return getTimeManager()->getClientMode() == ZKAudioTimeManager::StandAlone && !isExporting();
}

bool SXSongRecorder::isRecording() {
    SXArrangement* arrangement = getArrangement();
    // The mode belongs to the mixer of the current arrangement, so the answer can change when
    // another arrangement becomes current.
    return arrangement && arrangement->getAudioMixer()->getRecordingMode() == ZKAudioMixer::PunchRecording;
}

namespace {

/// A group has no notes to record.
bool hasArmedTrack(SXArrangement* arrangement) {
    // The mixer track is asked for only where there is one; an arrangement without tracks counts
    // as not armed.
    return std::ranges::any_of(ZKEach<SXTrack>(arrangement->getTracks()), [](SXTrack* track) {
        return track->hasMixerTrack() && track->getMixerTrack()->isRecording();
    });
}

} // namespace

bool SXSongRecorder::awaitsArmedTrack() { return isRecording() && !hasArmedTrack(getArrangement()); }

namespace {

// Of the tracks that are armed or, while there are none, of any.
bool hasInput(ZKAudioMixer* mixer) {
    // Without a device the count is 0 and the answer is false. Otherwise one armed track that
    // begins beyond the inputs is enough to refuse: with 2 inputs, a first channel of 1 passes and
    // one of 2 does not.
    ZKAudioDevice* device = mixer->getDevice();
    const int32_t inputCount = device ? device->getDeviceInputChannelCount() : 0;
    for (ZKAudioMixerTrack* track : ZKEach<ZKAudioMixerTrack>(mixer->getTracks()))
        if (track->isRecording() && track->getInFirstChannel() >= inputCount)
            return false;
    // Reached with no armed track, or with armed tracks that all fit; then a single input will do.
    return inputCount > 0;
}

// The end itself lies behind the range: with punch out at 8 seconds, a song time of 8 is behind it
// and 7.9 is not. Without a punch-out stamp nothing is behind.
bool isBehindPunchRange(ZKAudioMixer* mixer, double songTime) {
    const ZKAudioTimeStamp* end = mixer->getPunchOutTimeStamp();
    return mixer->hasPunchRange() && end && songTime >= end->getSongTime();
}

} // namespace

// Nothing is recorded without a place for it.
void SXSongRecorder::setRecording(bool records) {
    const ZKRef<SXArrangement> arrangement = getArrangement(); // the user may be asked for a folder
    if (!arrangement)
        return;
    ZKAudioMixer* mixer = arrangement->getAudioMixer();
    // Whether the user switches on or off, an older take must not switch recording on by itself at
    // the next start, as goOnAfterLostTimeCode would.
    _interruptedTake.reset(); // the user has decided
    // Switching off needs no folder. A cycle that was paused stays so until the transport stops.
    if (!records)
        return mixer->setRecordingMode(ZKAudioMixer::NoRecording);
    SXArrangementDocument* document = _work.getCurrentDocument();
    const bool recordsBesideFile = document && document->recordsBesideFile();
    // The user is asked for a directory only where the document does not record beside its file
    // and none is set. Declining leaves the mode unchanged.
    if (!recordsBesideFile && !SXHasRecordingDirectory() && !SXChooseRecordingDirectory())
        return;
    ZKFilePath* folder = getRecordingFolder();
    if (!folder)
        return;
    setFastForward(false);
    setFastRewind(false);
    // The directory comes before the mode, so that the mixer has a place for its files once it is
    // told to record.
    mixer->setRecordingDirectory(folder);
    mixer->setRecordingMode(ZKAudioMixer::PunchRecording);
    // While the song stands, nothing more is needed: audioTimeManagerWillStartPlaying pauses the
    // cycle and works out the punch range at the next start.
    if (!getTimeManager()->isPlaying())
        return;
    // Has to follow the change of mode, as it does nothing unless isRecording() is true.
    pauseCycleForRecording(getTimeManager());
    // A cycle may have led back into the range, or the user.
    _hasBegunBehindPunchRange = _hasBegunBehindPunchRange && isBehindPunchRange(mixer, getPlayingSongTime());
}

void SXSongRecorder::toggleRecording() {
    // Comes before the other checks, so that a recording can be ended even where a new one could
    // not begin.
    if (isRecording())
        return setRecording(false);
    if (!getArrangement() || !canRecord())
        return;
    // The inputs are checked here and not in setRecording, so callers that go there directly get
    // no such alert.
    if (!hasInput(getArrangement()->getAudioMixer())) {
        runAlert(ZKLocalizedString("There is nothing to record from: the sound card has no such input. Please choose "
                                   "another input in the mixer, or another device in the preferences.",
                                   "Application"));
        return;
    }
    setRecording(true);
}

void SXSongRecorder::toggleSixTracksRecording() {
    constexpr int32_t mostTracks = 6;
    SXArrangement* arrangement = getArrangement();
    SXTrack* first = arrangement ? arrangement->getTrackAtIndex(0) : nullptr;
    if (!first)
        return;
    // The first track decides for all of them, so mixed states become the same: if it is armed and
    // the second is not, both are disarmed.
    const bool records = !first->getMixerTrack()->isRecording();
    // A song of 4 tracks has 4 switched, one of 9 has its first 6.
    const int32_t count = std::min(arrangement->getTracks()->getCount(), mostTracks);
    for (int32_t index = 0; index < count; ++index)
        arrangement->getTrackAtIndex(index)->getMixerTrack()->setIsRecording(records);
    // The tracks are armed or disarmed in any case; only the mixer's mode depends on whether
    // recording is possible now.
    if (canRecord())
        setRecording(records);
    _work.nameUndoStep("Activate Recording");
}

// -- From where to where

void SXSongRecorder::setPunchIn(bool isPunchIn) { setPunchFlag(_isPunchIn, isPunchIn); }

void SXSongRecorder::setPunchOut(bool isPunchOut) { setPunchFlag(_isPunchOut, isPunchOut); }

// Listeners hear of real changes only. The mixer's range is not touched here: setPunchRange reads
// both flags when the song next starts.
void SXSongRecorder::setPunchFlag(bool& flag, bool value) {
    if (std::exchange(flag, value) != value)
        ZKNotificationCenter::getDefaultCenter()->postNotification("SXPunchInOutChangedNotification"_zk,
                                                                   ZKApplication::getApplication(), nullptr, ZKPostNow);
}

void SXSongRecorder::setPunchRange(ZKAudioTimeManager* timeManager) {
    // Under a host or while scrubbing, both stamps are cleared below, whatever the flags say.
    const bool canPunch = timeManager->getClientMode() == ZKAudioTimeManager::StandAlone &&
                          timeManager->getSyncMode() != ZKAudioTimeManager::Scrubbing;
    ZKAudioMixer* mixer = getArrangement()->getAudioMixer();
    // The ends of the cycle serve as punch points, each by its own flag. Passing null removes a
    // point left from an earlier playback.
    mixer->setPunchInTimeStamp(canPunch && _isPunchIn ? timeManager->getCycleStart() : nullptr);
    mixer->setPunchOutTimeStamp(canPunch && _isPunchOut ? timeManager->getCycleEnd() : nullptr);
    // The stamps must be set by now, since isBehindPunchRange reads them from the mixer. Without a
    // start the flag becomes false.
    const ZKAudioTimeStamp* start = timeManager->getPlayRangeStart();
    _hasBegunBehindPunchRange = start && isBehindPunchRange(mixer, start->getSongTime());
}

// A recording goes on beyond the end of the cycle, also of one that the user switches on meanwhile.
void SXSongRecorder::pauseCycleForRecording(ZKAudioTimeManager* timeManager) {
    if (!isRecording())
        return;
    // The flag below is set even if no cycle was running, because one may be switched on during
    // the recording.
    if (timeManager->getCycleMode() == 1)
        giveCycleModeToTimeManager(false);
    _isCyclePaused = true;
}

void SXSongRecorder::resumeCycleAfterRecording(ZKAudioTimeManager* timeManager) {
    // The flag is cleared first, so a second call does nothing. What comes back is the loop mode
    // the user wants now, not the one from before the recording. A cycle that runs already is left
    // alone.
    if (std::exchange(_isCyclePaused, false) && timeManager->getCycleMode() == 0)
        giveCycleModeToTimeManager(getLoopMode());
}

// -- Before the song plays, and when it has stopped

namespace {

constexpr double longestGap = 10; // of time code in which a take goes on

SXArrangement* getSongInFront() {
    ZKWindow* window = SXFindWindowInFront();
    auto* controller = window ? ZKCast<SXZoroViewController>(window->getWindowController()) : nullptr;
    return controller ? controller->getArrangement() : nullptr;
}

} // namespace

// Three things must still hold: the same song is current, the window in front showed the given one
// when the take ended, and less than 10 seconds have passed on the system's clock.
bool SXSongRecorder::awaitsTimeCodeBeside(const SXArrangement* seenSong) const {
    return _interruptedTake && _interruptedTake->song == getArrangement() &&
           _interruptedTake->songInFront == seenSong &&
           ZKAudioTimeManager::getCurrentSystemTime() - _interruptedTake->end->getSystemTime() < longestGap;
}

// Only then does the song itself ask for its end.
void SXSongRecorder::rememberLostTimeCode(ZKAudioTimeManager* timeManager) {
    ZKMTCReceiver* receiver = timeManager->getMTCReceiver();
    // The time code counts as lost when the song was following it and asked to stop by itself, and
    // not because the audio fell short.
    const bool isLost =
        receiver && receiver->isFollowing() && timeManager->isStopNeeded() && !timeManager->isUnderrun();
    // Each stop forgets the take before it, also a stop that loses no time code.
    _interruptedTake.reset();
    if (!isLost || !isRecording() || !hasArmedTrack(getArrangement()))
        return;
    // A copy, so that correcting the song time below changes the take's stamp and not the time
    // manager's.
    const ZKRef<ZKAudioTimeStamp> end = ZKAudioTimeStamp::newCopy(timeManager->getLastBufferTimeStamp());
    if (end->isSystemTimeValid()) // a program that was held up is still behind the film
        end->setSongTime(receiver->getSongTimeForSystemTime(end->getSystemTime()));
    _interruptedTake = {end, getArrangement(), getSongInFront()};
}

// A film that has run on all the time was not stopped: a cable was loose, say, and the musician plays on. Whatever else
// starts the song records nothing.
void SXSongRecorder::goOnAfterLostTimeCode(ZKAudioTimeManager* timeManager) {
    constexpr double greatestDeviation = 0.2;
    // Taken out whatever happens next, so a take has one chance to go on: the first start after it
    // was lost.
    const std::optional<InterruptedTake> take = std::exchange(_interruptedTake, std::nullopt);
    if (!take || take->song != getArrangement()) // the user may be at another one by now
        return;
    const ZKAudioTimeStamp* end = take->end;
    const ZKAudioTimeStamp* start = timeManager->getPlayRangeStart();
    ZKMTCReceiver* receiver = timeManager->getMTCReceiver();
    // Both clocks of the old end are needed for the comparison below, and the start must have been
    // requested by the time code itself.
    if (!end->isSongTimeValid() || !end->isSystemTimeValid() || !start || !receiver || !receiver->hasRequestedPlay() ||
        timeManager->getSyncMode() != ZKAudioTimeManager::Synchronous)
        return;
    // Asks the new time code where the film was when the take ended. If the take ended at 30
    // seconds of the song and the code now says 30.05 for that moment, the film has run on. Had it
    // been wound back by 5 seconds, the code would say 25, and the deviation of -5 ends the
    // matter.
    const double deviation = receiver->getSongTimeForSystemTime(end->getSystemTime()) - end->getSongTime();
    ZKAudioMixer* mixer = getArrangement()->getAudioMixer();
    // What was missed, in seconds of the song. With an end at 30, a start at 33 gives 3 and is
    // accepted; 29.9 is within the tolerance, while 29.7 and 41 are refused.
    const double gap = start->getSongTime() - end->getSongTime();
    if (std::abs(deviation) > greatestDeviation || gap < -greatestDeviation || gap > longestGap ||
        isBehindPunchRange(mixer, end->getSongTime()))
        return;
    // Set at the mixer directly: setRecording could ask the user for a folder while the film is
    // running.
    mixer->setRecordingMode(ZKAudioMixer::PunchRecording);
    const ZKAudioTimeStamp* punchIn = mixer->hasPunchRange() ? mixer->getPunchInTimeStamp() : nullptr;
    // Something is missing only if the song starts behind the punch-in point. With punch-in at 40
    // and a start at 33, recording had not been due yet, so there is no gap to report.
    _hasGap = !punchIn || start->getSongTime() > punchIn->getSongTime();
}

void SXSongRecorder::audioTimeManagerWillStartPlaying(ZKAudioTimeManager* timeManager) {
    if (getArrangement()) {
        // Must come first, as it may switch recording on, and pauseCycleForRecording looks at
        // that. It also reads the mixer's punch range before setPunchRange replaces it.
        goOnAfterLostTimeCode(timeManager);
        pauseCycleForRecording(timeManager);
        setPunchRange(timeManager);
        startTempoRecording(timeManager);
    }
    SXSongTransport::audioTimeManagerWillStartPlaying(timeManager);
}

void SXSongRecorder::audioTimeManagerDidStopPlaying(ZKAudioTimeManager* timeManager) {
    _wasRecording = isRecording();
    // Has to run before finishTempoRecording, which tells the same receiver to stop following; the
    // loss is recognised by its still following.
    rememberLostTimeCode(timeManager);
    resumeCycleAfterRecording(timeManager);
    finishTempoRecording(timeManager);
    // Asked before the base class deals with the stop, so that the state during playback counts.
    // finishPlaying switches the setting off again.
    const bool wasOriginal = playsOriginal();
    SXSongTransport::audioTimeManagerDidStopPlaying(timeManager);
    if (wasOriginal && _wasRecording)
        SXPlaySettings::get().playsOriginal = true; // until the takes are where they were played
}

// A track may be armed at any time until then.
void SXSongRecorder::tellWhyNothingWasRecorded() {
    SXArrangement* arrangement = getArrangement();
    // Clearing the flag here makes sure that a take is reported once at most.
    if (!std::exchange(_wasRecording, false) || !arrangement)
        return;
    ZKString* message = nullptr;
    if (!arrangement->hasRecordedFiles() && !hasArmedTrack(arrangement))
        message = ZKLocalizedString("Nothing was recorded, as no track was armed. Please press the record button below "
                                    "the name of a track first, or the one in the mixer.",
                                    "Application");
    else if (_hasBegunBehindPunchRange)
        message = ZKLocalizedString("Nothing was recorded, as the song began behind the right locator, and Punch Out "
                                    "is on.",
                                    "Application");
    if (message)
        ZKRecordingProblem{message}.post(arrangement);
}

void SXSongRecorder::tellOfGap() {
    if (!std::exchange(_hasGap, false))
        return;
    ZKString* message = ZKLocalizedString("The time code was missing for a moment. What you played meanwhile is not in "
                                          "the song: the recording has a gap there.",
                                          "Application");
    ZKRecordingProblem{message}.post(getArrangement());
}

void SXSongRecorder::finishPlaying() {
    // Copies the flag now, because tellWhyNothingWasRecorded clears it. It runs last, after the
    // takes are inserted, and leaves the setting alone if the song is already playing again.
    const ZKScopeExit end([wasRecording = _wasRecording] {
        if (wasRecording && !getTimeManager()->isPlaying())
            SXPlaySettings::get().playsOriginal = false;
    });
    tellWhyNothingWasRecorded();
    tellOfGap();
    // The tempo map is settled before the takes are inserted, so that their notes are placed in
    // the new bars.
    finishRecordingFromClock();
    finishTempoTapping();
    uncheckTempoRecordingItems();
    takeRecordedFiles();
}

namespace {

/// Whoever holds a fader with the mouse, or is asked something, while a take ends can undo each without the other.
void endInterruptedStep(ZKUndoManager* undoManager) {
    if (undoManager && (ZKIsDragging() || ZKApplication::getApplication()->isRunningModally()))
        undoManager->closeCurrentFrame();
}

} // namespace

void SXSongRecorder::takeRecordedFiles() {
    SXArrangement* arrangement = getArrangement();
    // Without a view to take the grid from, the files stay with the arrangement.
    // insertRecordedFiles relies on this check and on the view being there.
    if (!_work.getCurrentZoroView() || !arrangement || !arrangement->hasRecordedFiles())
        return;
    ZKBeginDeviceStep(); // whoever takes back a tempo that he has tapped keeps his take
    SXEditAssistantPanel::workWithoutPreview([this] { insertRecordedFiles(); });
}

void SXSongRecorder::insertRecordedFiles() {
    constexpr int32_t coarsestGrid = 1536;
    const ZKRef<SXArrangement> arrangement = getArrangement(); // its new sounds are analysed, which takes a while
    // Halved until it is no coarser than the limit: 6144 becomes 3072 and then 1536, while 1920
    // becomes 960.
    int32_t grid = _work.getCurrentZoroView()->getEffectiveQuantizeQuanta();
    while (grid > coarsestGrid)
        grid /= 2;
    const ZKRef<ZKUndoManager> undoManager = arrangement->getUndoManager();
    // Called before and after the insertion, so that the take stands apart from both the step that
    // was interrupted and whatever follows.
    endInterruptedStep(undoManager);
    // Asked before the insertion, after which the song would have notes.
    const bool isFirstRecording = arrangement->getNumberOfTracksWithNotes() == 0;
    const double hostTempo = getTimeManager()->getTempo();
    // An empty song under a host takes over the host's tempo at its first bar, before the notes
    // are placed. A tempo of 0 is no tempo and is passed over.
    if (isFirstRecording && getTimeManager()->getClientMode() == ZKAudioTimeManager::BridgeClient && hostTempo != 0) {
        SXTimeTrack* timeTrack = arrangement->getTimeTrack();
        timeTrack->setTempoOfBarPosition(timeTrack->getFirstBarPosition(), hostTempo, true);
        if (SXArrangementDocument* document = _work.getCurrentDocument())
            document->postTimeScaleChange();
    }
    arrangement->insertRecordedFiles(grid, isFirstRecording && canRecordingDetermineTempo());
    if (undoManager)
        undoManager->setActionName(ZKLocalizedString("Recording", "Application"));
    endInterruptedStep(undoManager);
}

// Not where the musician has played to the click, to other machines, or at another tempo than the song's.
bool SXSongRecorder::canRecordingDetermineTempo() {
    const ZKAudioTimeManager* timeManager = getTimeManager();
    // The switch alone does not count: without a receiver or sender no other machine is connected,
    // and the musician was free to choose the tempo.
    const bool follows = isSyncSlave() && (timeManager->getMidiClockReceiver() || timeManager->getMTCReceiver());
    const bool leads = isSyncMaster() && (timeManager->getMidiClockSender() || timeManager->getMTCSender());
    return SXSettings::takesTempoOfFirstRecording.get() && !isClickActive() && !getArrangement()->isTempoChanged() &&
           timeManager->getClientMode() == ZKAudioTimeManager::StandAlone && !follows && !leads;
}
