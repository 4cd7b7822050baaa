// Sound files become melodies, each in a track of its own.

#include "Common/Application/Application/SXCurrentWork.h"
#include "Common/Application/Arrangement/SXArrangementView.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Documents/SXRunningRecording.h"
#include "Common/Application/Transport/SXSongTransport.h"
#include "Common/Application/Windows/SXArrangementController.h"
#include "Common/Application/Windows/SXEditorController.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/Model/SXModelServices.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/SourceWaves/SXUnreadableSound.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXMusicalTime.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKBusyCursor.h"
#include "ZKUserInterface/Documents/ZKActionQueue.h"
#include "ZKUserInterface/Monitors/ZKProgressPanel.h"

#include <algorithm>
#include <cmath>

namespace {

/// The sound device rests while sounds are read: once for all of them, as it takes its time.
void resumeSound() {
    // This runs at the end of a scope, perhaps while an exception is already on its way. A second
    // one raised there would end the program, so it is held back.
    ZKCallWithoutRaising([] { SXSongTransport::get()->resumeAudioDevice(); });
}

} // namespace

// -- Several at once

void SXArrangementDocument::importSoundFilesWithPanel() {
    ZKApplication* application = ZKApplication::getApplication();
    const ZKRef<ZKList> paths =
        ZKList::createWithList(application->runOpenPanel(nullptr, ZKSoundFile::getWritableFileTypes(), false, true));
    // An empty list means that the user has cancelled. A script waiting for the command is told
    // so, as it would otherwise get no result.
    if (paths->getCount() == 0)
        return ZKActionQueue::endScriptOfAction(formatText("No sound has been chosen."));
    importSoundFiles(paths);
    for (ZKFilePath* path : ZKEach<ZKFilePath>(paths))
        application->noteRecentDocument(path);
}

void SXArrangementDocument::importSoundFiles(ZKList* paths) {
    // The work itself answers true whatever became of the single files, so false can only mean
    // that it was not begun. Refused files are reported by takeSoundFiles.
    const bool isBegun = SXWorkBesideMachine([&] { // once for all of them
        takeSoundFiles(paths);
        return true;
    });
    if (!isBegun)
        ZKActionQueue::endScriptOfAction(formatText("No sound has been chosen."));
}

void SXArrangementDocument::takeSoundFiles(ZKList* paths) {
    const ZKBusyCursor cursor;
    // With several files the first must not decide the tempo for the rest. Once the state is no
    // longer undefined, detectMelody leaves the host tempo alone and gives the song's time track
    // to each file as its reference. A single file through importSoundFile doesn't pass here and
    // finds the state as it was.
    SXTimeTrack* timeTrack = _arrangement->getTimeTrack();
    if (timeTrack->getDetectionState() == SXTimeIsUndefined)
        timeTrack->_setDetectionState(SXTimeIsFromUser);

    // New tracks are appended in the order of this list, so sorting by name gives the order of the
    // tracks. Without regard to case, "alto" comes before "Bass"; by character codes it would come
    // after.
    const ZKRef<ZKList> sortedPaths = ZKSoundFile::takeEachSoundOnce(paths);
    sortedPaths->sortUsingFunction([](ZKObject* a, ZKObject* b, void*) {
        const auto getName = [](ZKObject* path) { return static_cast<ZKFilePath*>(path)->getLastPathComponent(); };
        return getName(a)->compareWithOptions(getName(b), ZKString::IgnoresCase);
    });
    const ZKScopeExit end(resumeSound);
    const ZKRef<ZKList> refusedNames = ZKNew<ZKList>();
    // A refused file does not stop the ones after it. Files that the user cancelled also answer
    // false and are named in the message.
    for (ZKFilePath* path : ZKEach<ZKFilePath>(sortedPaths))
        if (!takeSoundFile(path))
            refusedNames->addObject(path->getLastPathComponent());
    if (refusedNames->getCount() > 0)
        ZKActionQueue::endScriptOfAction(
            formatText("Not imported: %@.", ZKString::createByJoiningComponents(refusedNames, ", "_zk)));
}

// -- One file

namespace {

bool isReWireClient() {
    return ZKAudioTimeManager::getDefaultTimeManager()->getClientMode() == ZKAudioTimeManager::ReWire2Client;
}

/// Whoever works with regions also wants to hand them on: the menu for it comes by itself, but only once.
void offerRegionMenu() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    // The mark is set at the first file with regions and tested before the setting is touched.
    // Whoever turns the menu off later is therefore not overruled by the next file.
    if (preferences->getObjectForKey("SXShowsProToolsMenuWasAutoenabled"_zk))
        return;
    preferences->setObjectForKey(ZKNumber::createWithBool(true), "SXShowsProToolsMenuWasAutoenabled"_zk);
    SXSettings::showsProToolsMenu.set(true);
}

SXPanelServices::Region chooseRegion(ZKFilePath* path) {
    ZKSoundFile* soundFile = ZKSoundFile::soundFileWithPath(path);
    ZKDictionary* information = soundFile ? soundFile->getInfoDictionary() : nullptr;
    auto* chunks = information ? information->getObjectForKey<ZKDictionary>("chunks"_zk) : nullptr;
    // A file that cannot be opened or has no chunks gives an empty region, and the user is not
    // asked. An empty region is not cancelled, so the import goes on with the whole file.
    if (!chunks)
        return {};
    if (chunks->containsKey("regionList"_zk))
        offerRegionMenu();
    return SXPanelServices::get()->chooseRegion(soundFile);
}

} // namespace

ZKString* SXArrangementDocument::explainUnreadableFile(ZKFilePath* path) {
    ZKString* name = path->getLastPathComponent();
    // The pool may know no reason, and then the message does without one.
    ZKString* problem = SXSourceWavePool::getSharedPool()->getReadingProblem(path);
    return problem ? formatText("Sound file %@ cannot be opened: %@.", name, problem)
                   : formatText("Sound file %@ cannot be opened.", name);
}

bool SXArrangementDocument::isImportable(ZKFilePath* path) {
    // The same list of types as in the open panel, so that files which come in another way are
    // held to the same rule.
    return ZKSoundFile::getWritableFileTypes()->containsObject(path->getFileType());
}

bool SXArrangementDocument::importSoundFile(ZKFilePath* path) {
    // For one file the device is resumed here. takeSoundFiles calls takeSoundFile directly and has
    // its own exit for the whole list; resuming inside takeSoundFile would cost that time for each
    // file.
    const ZKScopeExit end(resumeSound);
    return takeSoundFile(path);
}

bool SXArrangementDocument::takeSoundFile(ZKFilePath* givenPath) {
    const ZKPoolScope pool; // closes what was opened only to look into it: hundreds may come at once
    // Shows the reason and gives the false that the caller returns, so each refusal is one
    // statement. Cancelling returns false directly, without a message.
    const auto refuse = [](ZKString* message) {
        ask("Open", message);
        return false;
    };
    if (!isImportable(givenPath))
        return refuse(formatText("File %@ cannot be opened.", givenPath->getLastPathComponent()));
    // Panels and the detection let events through, during which the document could be closed. This
    // reference keeps it until the method is done.
    const ZKRef<ZKDocument> self = this;
    // From here on the path that was found counts, which need not be the given one. The type was
    // tested on the given path.
    const ZKRef<ZKFilePath> path = ZKSoundFile::findSoundFilePath(givenPath);
    const bool isForSong = acceptsRegionChoice(); // and not for the editor of an analysis, which shows what songs play
    const SXPanelServices::Region region = isForSong ? chooseRegion(path) : SXPanelServices::Region{};
    // The region is chosen first, so a user who cancels there has not yet had anything prepared
    // for opening.
    if (region.isCancelled || !SXSongTransport::get()->prepareForOpening())
        return false;
    if (isForSong && !SXModelServices::get()->prepareForSoundFile(path))
        return false;

    ZKRef<SXMelody> melody;
    try {
        melody = detectMelody(path, region);
    } catch (ZKException* exception) {
        // Three ways out: a cancelled detection ends silently, lack of memory and unreadable
        // sounds are shown with their reason, and anything else is raised again for the caller, as
        // it is no matter of this file.
        if (exception->hasName("SXUserCancelException"))
            return false;
        if (!exception->hasName("ZKOutOfMemoryException") && !SXIsUnreadableSound(exception))
            throw;
        ask("Open", exception->getReason());
        return false;
    }
    // The detection can also fail without raising. Then the pool is asked for the reason.
    if (!melody)
        return refuse(explainUnreadableFile(path));
    if (_arrangement->getNumberOfTracksWithNotes() < SXModelServices::get()->getMaximumTrackCount())
        addMelody(melody);
    if (isReWireClient())
        askToStretchToHostTempo();
    return true;
}

namespace {

double getDuration(ZKFilePath* path) {
    const ZKSoundFile* soundFile = ZKSoundFile::soundFileWithPath(path);
    // A file that cannot be opened counts as 0 seconds long. The tolerances that are a share of
    // the length are then 0 too, so no voice of some length is taken for its companion.
    return soundFile ? soundFile->getDuration() : 0;
}

/// The voices of a recording are about as long as one another. The first one was opened at time 0, also where its first
/// bar comes later, and the others stay together with it. One that is just as long is no loop, though it may fill bars.
SXDetectSoundfileParameters::Start findStart(SXArrangement* arrangement, double duration) {
    // For a new file of 200 s, a voice of 180 s at time 0 differs by 20 s, which is within 50 s,
    // and gives AtTimeZeroUnlessLoop. One of 140 s differs by 60 s and changes nothing. One of
    // 200.0005 s is within a millisecond and gives AtTimeZero.
    constexpr double timeTolerance = 0.001;
    constexpr double lengthTolerance = 0.25; // of the length: not all sing to the end
    auto start = SXDetectSoundfileParameters::AtFirstBar;
    for (SXMelody* melody : ZKEach<SXMelody>(arrangement->getMelodiesWithNotes())) {
        SXWaveSegment* first = melody->getWaveSegmentOfFirstNote();
        // A melody that was moved from its recorded time says nothing about where its recording
        // began, so only those within a millisecond of offset 0 are compared.
        if (!first || std::abs(melody->getMedianTimeOffset()) > timeTolerance)
            continue;
        const double difference = std::abs(first->getSourceWave()->getDuration() - duration);
        // The strongest answer returns at once, while the weaker one below only notes itself, as a
        // later melody may still be just as long.
        if (difference <= timeTolerance)
            return SXDetectSoundfileParameters::AtTimeZero;
        if (difference <= duration * lengthTolerance)
            start = SXDetectSoundfileParameters::AtTimeZeroUnlessLoop;
    }
    return start;
}

/// Those that are just as long lie in the same bars, though some don't let them hear. Null where these are the song's.
SXTimeTrack* findBarsOfRecording(SXArrangement* arrangement, double duration) {
    // Narrower than in findStart, since here the bars themselves are taken over. For 200 s the
    // limit is 2 s: a voice of 198.5 s fits, one of 197 s does not. The first voice that fits and
    // is no loop decides.
    constexpr double lengthTolerance = 0.01; // of the length
    for (SXMelody* melody : ZKEach<SXMelody>(arrangement->getMelodiesWithNotes())) {
        SXWaveSegment* first = melody->getWaveSegmentOfFirstNote();
        SXSourceWave* voice = first ? first->getSourceWave() : nullptr;
        if (voice && std::abs(voice->getDuration() - duration) <= duration * lengthTolerance && !voice->isLoop() &&
            voice->keepsTempoBeside(arrangement->getTimeTrack()))
            return voice->getTimeTrack();
    }
    return nullptr;
}

} // namespace

ZKRef<SXMelody> SXArrangementDocument::detectMelody(ZKFilePath* path, const SXPanelServices::Region& region) {
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    ZKString* archiveIdentifier = pool->getFileArchiveIdentifierForPath(path);
    SXTimeTrack* timeTrack = _arrangement->getTimeTrack();
    bool isDetected = false;
    // Asked only to learn whether the sound already has an analysis. The host tempo is taken for a
    // sound that has none, and only while the song has no time of its own.
    pool->readSXDInfo(archiveIdentifier, path, &isDetected, nullptr);
    if (!isDetected && timeTrack->getDetectionState() == SXTimeIsUndefined)
        takeHostTempo(region);
    const ZKRef<SXDetectSoundfileParameters> parameters = SXDetectSoundfileParameters::createForSoundFile(path);
    // The state is read again here, as takeHostTempo may just have given the song its time. An
    // undefined track is no reference, and the detection is left to find the tempo itself.
    if (timeTrack->getDetectionState() != SXTimeIsUndefined)
        parameters->setReferenceTimeTrack(timeTrack);
    parameters->setLetsSoundsKeepTheirTempo(true);
    const double duration = getDuration(path);
    parameters->setRecordingTimeTrack(findBarsOfRecording(_arrangement, duration));
    parameters->setStart(findStart(_arrangement, duration));

    ZKProgressPanel* progress = ZKProgressPanel::getSharedProgressPanel();
    // The user may have gone to another song, which is current then, and heard.
    const ZKScopeExit endOfDetection([progress] { ZKCallWithoutRaising([progress] { progress->endAfterDelay(1); }); });
    // Held until the method returns. Being made after the scope exit for the progress panel, it is
    // undone before that runs, also when the detection raises.
    const auto hiding = SXCurrentWork::get()->hideCurrentArrangement();
    ZKString* name = path->getLastPathComponent();
    progress->setProgress(0);
    progress->setCancelable(false);
    progress->setTitle(formatText("Open"));
    progress->setMessage(formatText("Opening %s", name ? name : ""_zk));
    progress->begin();
    const ZKRef<SXMelody> melody = ZKNew<SXMelody>();
    return melody->takeNotesFromSoundFile(archiveIdentifier, path, parameters, region.userTime, region.start,
                                          region.end);
}

void SXArrangementDocument::takeHostTempo(const SXPanelServices::Region& region) {
    const double tempo = ZKAudioTimeManager::getDefaultTimeManager()->getTempo();
    // Written as a negated comparison, so that a tempo that is not a number is refused along with
    // 0 and negative ones.
    if (!isReWireClient() || !(tempo > 0) || !SXSettings::takesTempoFromHost.get())
        return;
    SXTimeTrack* timeTrack = _arrangement->getTimeTrack();
    timeTrack->setTempoOfBarPosition(timeTrack->getFirstBarPosition(), tempo, true);
    const auto hasSongTime = [](ZKAudioTimeStamp* timeStamp) { return timeStamp && timeStamp->isSongTimeValid(); };
    // All three times must be valid, though the end is not used in the sum. With a region that
    // starts at 12 s and a user time that is 10 s into its hour, the song starts at 2 s.
    if (hasSongTime(region.userTime) && hasSongTime(region.start) && hasSongTime(region.end))
        timeTrack->setStartTime(region.start->getSongTime() - SXGetTimeWithinHour(region.userTime->getSongTime()));
}

// -- Into a track

// The new track takes the place of an empty one, unless that is the only one.
void SXArrangementDocument::addMelody(SXMelody* melody) {
    // Asked before the tracks change, as the song is no longer empty further down, where the play
    // range and the editors depend on it.
    const bool wasEmpty = _arrangement->isEmpty();
    const ZKRef<SXTrack> emptyTrack = _arrangement->getFirstEmptyTrack();
    // The limit matters only without an empty track, as a replaced one leaves the number of tracks
    // as it was.
    if (!emptyTrack && _arrangement->getNumberOfTracksWithNotes() >= SXModelServices::get()->getMaximumTrackCount())
        return;
    // The index has to be read before the empty track is removed. With four tracks and the empty
    // one at index 2, the melody goes to 2; with none empty it goes to 4, the end.
    const int32_t index = emptyTrack ? emptyTrack->getIndex() : _arrangement->getTracks()->getCount();
    if (emptyTrack)
        _arrangement->removeTrack(emptyTrack);
    const ZKRef<SXTrack> track = ZKNew<SXTrack>();
    // Arrangement and mixer each keep their own list. The mixer is not told the index, so its
    // order is brought in line afterwards; without that, a track put in the middle could stand
    // elsewhere in the mixer.
    _arrangement->_insertTrackAtIndex(track, index);
    _arrangement->getAudioMixer()->_addTrack(track->getMixerTrack());
    _arrangement->updateMixerTrackOrder();
    track->setMelody(melody);
    // Only the first melody sets the range, so later ones leave alone what the user has chosen.
    // The notes must be in the track by now, as the range is computed from them.
    if (wasEmpty)
        setPlayRangeToBarsOfNotes();
    if (SXArrangementController* song = getArrangementController())
        song->getArrangementView()->syncTrackRepresentations(); // before an editor shows the new one
    // The reference above keeps the removed track, and so its melody can still be compared.
    // Editors that showed it go on with the new one; others keep their melody unless the song was
    // empty.
    const SXMelody* emptyMelody = emptyTrack ? emptyTrack->getMelody() : nullptr;
    for (SXEditorController* editor : ZKEach<SXEditorController>(getWindowControllers()))
        if (wasEmpty || (emptyMelody && editor->getZoroView()->getCurrentMelody() == emptyMelody))
            editor->goOnWithMelody(melody);
}

// A note that hangs a little over a bar line does not make the range a bar longer.
void SXArrangementDocument::setPlayRangeToBarsOfNotes() {
    // With bars of 2 s and lines at even seconds the overhang is 0.4 s. Notes from 3.8 s to 8.3 s
    // give a range from 4 to 8. A first note at 3.5 s moves the start back to 2, and an end at 8.6
    // s moves the end on to 10.
    constexpr double overhang = 0.2; // of a bar
    const SXTimeTrack* timeTrack = _arrangement->getTimeTrack();
    const double bar = timeTrack->getFirstBarPosition()->getSecondsPerBar();
    const double first = _arrangement->getFirstNoteStartTime();
    const double last = _arrangement->getLastNoteEndTime();
    double start = first;
    double end = last;
    // Shorter phrases keep their own times. Notes from 3.9 s to 4.3 s would otherwise get the line
    // at 4 s for both ends, and the range would be empty. Above half a bar this can't happen, as
    // the two overhangs together allow only 0.4 of a bar.
    if (last - first > bar * 0.5) {
        start = timeTrack->getNearestBarTime(first);
        if (start - overhang * bar > first)
            start -= bar;
        end = timeTrack->getNearestBarTime(last);
        if (last - end > overhang * bar)
            end += bar;
    }
    _arrangement->setPlayRange(SXQuantaPerQuarterNote, start, end, false);
    _arrangement->setPlayRangeIsAroundSound();
}
