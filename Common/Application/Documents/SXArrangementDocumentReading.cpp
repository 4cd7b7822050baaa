// A file is read whole before anything of the present phrase is let go.

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Documents/SXPanelServices.h"
#include "Common/Application/Windows/SXZoroViewController.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerAux.h"
#include "ZKAudio/Mixer/ZKAudioMixerInsert.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/PlugIns/ZKAudioMissingPlugIn.h"
#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/Files/ZKNewFileType.h"
#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Monitors/ZKProgressPanel.h"

#include <algorithm>

ZKFileType* SXArrangementDocument::getArrangementFileType() {
    // Made at the first call and kept for the life of the program, so all documents compare files
    // with the same type.
    static ZKFileType* const type = ZKNewFileType(ZKLocalizedString("Sonoptic Arrangement", "Application"),
                                                  "com.tarvinox.sonoptic.arrangement"_zk, {"sar"_zk}, {"SEAR"_zk});
    return type;
}

// Names only the arrangement type, though readFromFile also takes sound files, which it imports
// instead of reading.
ZKList* SXArrangementDocument::getFileTypes() { return ZKList::createWithObjects(getArrangementFileType()); }

void SXArrangementDocument::recordToFile(ZKFilePath* path) {
    ZKLog("SXArrangementDocument::recordToFile() is obsolete.");
}

// -- Reading

struct SXArrangementDocument::ReadFile {
    // Decides between success and failure in readFromFile; the other fields only tell what to say
    // about it.
    ZKRef<SXArrangement> arrangement; ///< null when the file could not be read
    ZKRef<ZKString> failureReason;
    ZKRef<ZKList> missingAnalyses; ///< paths of sound files, or null
    // Keeps a reading that the user has stopped apart from one that failed: the first ends without
    // a message.
    bool isCancelled = false;
};

bool SXArrangementDocument::readFromFile(ZKFilePath* path) {
    // Anything that is not an arrangement is imported as a sound into the arrangement that is
    // there. The song then begins at its first bar or pick-up, as no stored position was read.
    if (!path->getFileType()->isEqual(getArrangementFileType())) {
        if (!importSoundFile(path))
            return false;
        goToFirstBar();
        return true;
    }
    if (!SXSonopticApplication::getApplication()->prepareForOpening())
        return false;
    // Questions to the user follow, and the document must outlive them even if it is closed
    // meanwhile.
    const ZKRef<ZKDocument> self = this;
    if (!confirmVersion(path))
        return false;
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    pool->forgetMissingSounds();
    ReadFile file;
    pool->getReadingQuestions().read([&] { file = decodeFile(path); });
    // Up to here the present arrangement is untouched, so a file that can't be read leaves the
    // document as it was.
    if (file.arrangement) {
        adoptArrangement(file.arrangement, path);
        const bool hasNewNotes = takeNotesOfNewSounds();
        // New notes or sound files that the user has chosen in place of others are not in the
        // file, so the document has to be saved to keep them. The mark is set after
        // adoptArrangement, which makes this path the document's file.
        if (hasNewNotes || pool->hasChosenSoundFiles())
            setDiffersFromFile(true);
        // The reports wait until the windows show the new arrangement, so that the user sees what
        // they are about.
        reportMissingAnalyses(file.missingAnalyses);
        reportMissingPlugIns();
        logChangedAnalyses();
        if (ZKAudioTimeManager::getDefaultTimeManager()->getClientMode() == ZKAudioTimeManager::ReWire2Client)
            askToStretchToHostTempo();
        return true;
    }
    // The failed reading may have brought source waves into the shared pool that no song uses.
    pool->removeUnusedSourceWaves();
    if (!file.isCancelled)
        ask("Open Failed", file.failureReason ? file.failureReason.get() : formatText("Cannot open arrangement."));
    return false;
}

// With a pick-up, the first sound comes before.
void SXArrangementDocument::goToFirstBar() {
    // Silences at the front of the first melody with notes are passed over. With the first bar at
    // 2 s, a note at 1.5 s puts the position at 1.5, and one at 3 s leaves it at 2. Without a
    // sounding note the first bar is taken.
    auto* melody = _arrangement->getMelodiesWithNotes()->getFirstObject<SXMelody>();
    SXMelodyNote* note = melody ? melody->getFirstNote() : nullptr;
    while (note && note->isSilence())
        note = note->getNextNote();
    const double firstBar = _arrangement->getTimeTrack()->getFirstBarPosition()->getExternalTime();
    _arrangement->_setArrCurrentPos(note ? std::min(firstBar, note->getStartTime()) : firstBar);
}

namespace {

bool isOfNewerVersion(ZKFilePath* path) {
    const ZKRef<ZKUnarchiver> unarchiver = ZKNew<ZKUnarchiver>();
    // A file that is no archive, or has no such chunk, has no version to compare and passes as not
    // newer. An equal version passes too.
    ZKNumber* version = unarchiver->isArchiveFile(path) ? unarchiver->getNumberForChunk("VRSN"_zk, path) : nullptr;
    return version && version->getIntValue() >
                          SXSonopticApplication::getApplication()->getArrangementFormatVersion()->getIntValue();
}

/// Those of long sounds take seconds, and no window can show the phrase without them.
void makeTables(ZKProgressPanel* progress) {
    const ZKList* segments = SXWaveSegment::getSegmentsAwaitingTableUpdate();
    // The list is not copied but read anew from its end at each turn, so updateTables has to take
    // its segment off it; nothing else here makes the list shorter. An exception in one segment is
    // held back and does not keep the others from getting their tables.
    while (auto* segment = static_cast<SXWaveSegment*>(segments->getLastObject())) {
        ZKCallWithoutRaising([segment] { segment->updateTables(); });
        progress->processPendingMessages();
    }
}

/// The first files had no chunks.
ZKObject* decodeOldFile(ZKUnarchiver* unarchiver, ZKFilePath* path) {
    // The setting chooses between decoding from the file and loading all of it into memory first.
    // Data that cannot be loaded gives null, which decodeFile passes on as a file that was not
    // read.
    if (!ZKPreferences::getDefaultPreferences()->getBoolForKey("SXFastArchiveAccessEnabled"_zk))
        return unarchiver->decodeRootObjectFromFile(path);
    ZKData* data = ZKData::createWithContentsOfFile(path);
    return data ? unarchiver->getRootObjectForData(data) : nullptr;
}

} // namespace

bool SXArrangementDocument::confirmVersion(ZKFilePath* path) {
    // A file of the same or an older version passes without a question. For a newer one, 0 is the
    // first button, which tries to open it.
    return !isOfNewerVersion(path) ||
           ask("Open", formatText("This Arrangement was probably written with a newer version of Sonoptic."),
               "Try to Open", "Cancel") == 0;
}

SXArrangementDocument::ReadFile SXArrangementDocument::decodeFile(ZKFilePath* path) {
    const ZKRef<ZKUnarchiver> unarchiver = ZKNew<ZKUnarchiver>();
    // Archives store objects by class name, so this must be set before decoding: a reverb stored
    // under the former name is then created as the class that exists now.
    unarchiver->replaceClassname("ZKFreeverb"_zk, "ZKSimpleReverb"_zk);
    unarchiver->setNotifiesProgress(true);

    ZKProgressPanel* progress = ZKProgressPanel::getSharedProgressPanel();
    // Declared before the paths are set, so that they are cleared on each way out. Both are shared
    // by the whole program, and a leftover path would be taken for that of the next reading. Panel
    // and audio device are guarded one by one, so that trouble with the panel can't keep the
    // device from resuming.
    const ZKScopeExit endOfReading([progress] {
        ZKCallWithoutRaising([progress] { progress->closeAndDetach(); });
        SXArrangement::setCurrentArchivePath(nullptr);
        SXSourceWave::setCurrentReadPath(nullptr);
        ZKCallWithoutRaising([] { SXSonopticApplication::getApplication()->resumeAudioDevice(); });
    });
    // Static state that holds while the objects are decoded, as they get no path handed to them.
    // Readings can therefore not run side by side.
    SXArrangement::setCurrentArchivePath(path->getPosixPath());
    SXSourceWave::setCurrentReadPath(path);
    progress->setProgress(0);
    progress->setCancelable(false);
    progress->setTitle(formatText("Open"));
    progress->setMessage(formatText("Opening arrangement"));
    progress->begin();

    ReadFile file;
    try {
        // A root object of another class becomes null in the cast and counts as not read, just
        // like a chunk that could not be decoded.
        file.arrangement =
            ZKCast<SXArrangement>(unarchiver->isArchiveFile(path) ? unarchiver->decodeObjectForChunk("DATA"_zk, path)
                                                                  : decodeOldFile(unarchiver, path));
        if (file.arrangement)
            makeTables(progress);
    } catch (ZKException* exception) {
        // No exception leaves this method. A cancelled reading is only marked, any other is
        // logged, and readFromFile then sees that the arrangement is null.
        file.isCancelled = exception->hasName("SXUserCancelException");
        if (!file.isCancelled)
            ZKLog("Cannot open file: %s", exception->getReason());
    }
    ZKDictionary* userInfo = unarchiver->getUserInfo();
    // The user's cancelling can arrive in two ways, as an exception or as a key that was left with
    // the unarchiver. Either is enough.
    file.isCancelled = file.isCancelled || userInfo->containsKey("SXUserCanceledKey"_zk);
    file.missingAnalyses = userInfo->getObjectForKey<ZKList>("MissingSourceWaves"_zk);
    file.failureReason = unarchiver->getFailureReason();
    return file;
}

// -- The phrase that was read takes the place of the present one

void SXArrangementDocument::adoptArrangement(SXArrangement* arrangement, ZKFilePath* path) {
    SXSonopticApplication* application = SXSonopticApplication::getApplication();
    // Only the current document is the one that is heard, so reading into another one leaves the
    // transport running.
    const bool isCurrent = application->getCurrentDocument() == this;
    if (isCurrent)
        stopTransport();
    // The former arrangement is held until the end of the method, because windows and play chains
    // still refer to it until they have been switched over below.
    const ZKRef<SXArrangement> previous = std::exchange(_arrangement, arrangement);
    _hasExported = false; // the settings were proposed for the former one
    const int32_t highestCount = application->getMaximumTrackCount();
    // Surplus tracks go from the end. If the maximum were 8, a file with 10 tracks would lose
    // those at index 9 and 8. This happens before createUndoManager, so it is not a step that the
    // user could undo.
    while (_arrangement->getTracks()->getCount() > highestCount)
        _arrangement->removeTrack(_arrangement->getTracks()->getLastObject<SXTrack>());
    _arrangement->removeWaveSegmentsWithoutSource();
    _arrangement->createUndoManager();
    // The document stops observing before it observes the new arrangement. The other way round,
    // this call would take away the new observation as well.
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    _arrangement->addObserverForChangeNotifications(this);
    rebuildPlayChains();
    for (SXZoroViewController* window : ZKEach<SXZoroViewController>(getWindowControllers()))
        window->showPhraseOfDocument();
    if (isCurrent)
        application->getCurrentController()->windowDidBecomeMain(); // the application plays and mixes the new one
    // Its resources can go only now that the windows show the new arrangement and the application
    // plays it.
    if (previous) {
        previous->releaseResources();
        previous->removeObserverForChangeNotifications(this);
    }
    // The steps on the stack were made for the former arrangement and would have no meaning in
    // this one.
    clearUndoHistory();
    _soundCopies.forgetAll(); // it plays those to which its file refers

    // A file inside an archive is not kept as the document's file, so the document counts as one
    // without a file.
    setFilePath(ZKCast<ZKFileArchiveFilePath>(path) ? nullptr : path);
    updateWindowTitles();
    // Registering the tone scale belongs to opening the file: it must not become the first step
    // that the user can undo.
    ZKWorkWithoutUndo(getUndoManager(), [this] {
        const ZTToneScale::Silence silence; // the notes are in it
        SXPanelServices::get()->registerToneScale(_arrangement->getToneScale());
    });
}

/// Those that the file knows belong to sounds that are gone.
bool SXArrangementDocument::takeNotesOfNewSounds() {
    const ZKRef<ZKList> melodies = ZKNew<ZKList>();
    // A copy, as taking over new notes may change the segments of a melody while the loop runs.
    const ZKRef<ZKList> segments = ZKList::createWithList(_arrangement->getWaveSegmentsOfMelodiesWithNotes());
    for (SXWaveSegment* segment : ZKEach<SXWaveSegment>(segments))
        if (SXSourceWavePool::getSharedPool()->isDetectedAnew(segment->getSourceWave())) {
            // A melody with several new segments is noted once, and is finished only in the second
            // loop, when all of its segments have their notes.
            melodies->addObjectIfAbsent(segment->getMelody());
            segment->takeNotesOfNewDetection(true, true);
        }
    if (melodies->getCount() == 0)
        return false;
    for (SXMelody* melody : ZKEach<SXMelody>(melodies))
        melody->finishTakingDetectedNotes();
    // Earlier steps would lead back to notes of an analysis that no longer exists. The true below
    // makes readFromFile mark the document as changed.
    clearUndoHistory();
    return true;
}

void SXArrangementDocument::reportMissingAnalyses(ZKList* soundFilePaths) {
    // A missing list and an empty one are treated alike. One file is named in the message, several
    // get a common text without names.
    const int32_t count = soundFilePaths ? soundFilePaths->getCount() : 0;
    if (count == 0)
        return;
    ZKString* name = soundFilePaths->getObjectAtIndex<ZKFilePath>(0)->getLastPathComponent();
    ask("Missing SXD Files",
        count == 1 ? formatText("The SXD file of %s was not found. The sound file was redetected automatically. Please "
                                "check if everything still sounds as expected!",
                                name ? name : ""_zk)
                   : formatText("The SXD files of some sound files were not found. The sound files were redetected "
                                "automatically. Please check if everything still sounds as expected!"));
}

namespace {

/// A line for each that would be heard.
ZKRef<ZKList> describeMissingPlugIns(ZKAudioMixer* mixer) {
    ZKRef<ZKList> lines = ZKNew<ZKList>();
    // Takes any processor but adds a line only for the placeholder of a missing plug-in. The same
    // title is listed once, however many tracks use it.
    const auto take = [&](ZKAudioProcessor* processor) {
        if (ZKCast<ZKAudioMissingPlugIn>(processor))
            lines->addObjectIfAbsent(ZKString::createWithFormatString(ZKLocalizedString("%@ is missing.", "AudioMixer"),
                                                                      processor->getPlugInDescription()->getTitle()));
    };
    for (const ZKAudioMixerTrack* track : ZKEach<ZKAudioMixerTrack>(mixer->getTracks())) {
        take(track->getOutProcessor());
        // Bypassed inserts are left out, since they don't sound even where the plug-in is there.
        // Output and aux processors are listed without such a test.
        for (int32_t index = 0; index < track->getNumberOfInserts(); ++index)
            if (ZKAudioMixerInsert* insert = track->getInsertAtIndex(index); !insert->isBypassing())
                take(insert->getProcessor());
    }
    for (int32_t index = 0; index < mixer->getNumberOfAuxs(); ++index)
        take(mixer->getAuxAtIndex(index)->getProcessor());
    return lines;
}

} // namespace

/// Otherwise only the mixer shows it, and the song is exported as it never sounded.
void SXArrangementDocument::reportMissingPlugIns() {
    // All lines go into one message, so the user answers once however many effects are missing.
    const ZKRef<ZKList> lines = describeMissingPlugIns(_arrangement->getAudioMixer());
    if (lines->getCount() > 0)
        ask("Missing Effects", ZKString::createByJoiningComponents(lines, "\n"_zk));
}

void SXArrangementDocument::logChangedAnalyses() {
    for (const SXWaveSegment* segment : ZKEach<SXWaveSegment>(_arrangement->getWaveSegmentsOfMelodiesWithNotes())) {
        const SXSourceWave* sourceWave = segment->getSourceWave();
        // The segment remembers how often the analysis had been saved when the arrangement was
        // written. A different count now, higher or lower, means that the notes may no longer
        // match. A stored -1 is not compared. This goes only to the log and changes nothing.
        const int32_t storedCount = segment->getSourceWaveSaveCount();
        if (sourceWave && storedCount != -1 && storedCount != sourceWave->getSaveCount())
            ZKLog("Sonoptic Arrangement: The referred SXD File may have changed!");
    }
}
