// Files that come into the audio folder, and go from it.

#include "Common/Application/Application/SXCurrentWork.h"
#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/AudioFolder/SXAudioFolderPanel.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Documents/SXMakeAudioFolder.h"
#include "Common/Application/Documents/SXRunningRecording.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/SourceWaves/SXSoundChecksum.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Platform/OpenFiles.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/Files/ZKFileVersion.h"
#include "ZKFoundation/Files/ZKSameFile.h"
#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Monitors/ZKProgressPanel.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <vector>

namespace {

ZKString* textOf(const char* text) { return ZKLocalizedString(text, "AudioFolder"); }

/// Whether he has pressed the first of the two buttons.
bool confirm(ZKString* message, const char* firstButton, const char* secondButton = "Cancel") {
    // Button 0 is the first one. Whatever else the panel returns counts as a refusal, so callers
    // go on only after a clear yes.
    return ZKApplication::getApplication()->runAlertPanel(nullptr, message, textOf(firstButton),
                                                          textOf(secondButton)) == 0;
}

void tell(ZKString* message) { ZKApplication::getApplication()->runAlertPanel(nullptr, message); }

/// One, or two that are one stereo sound.
ZKRef<ZKList> getFilesOfSound(ZKFilePath* path) {
    ZKSoundFile* soundFile = ZKSoundFile::soundFileWithPath(path);
    // A path that cannot be opened as a sound file falls through to the list with that path alone.
    // For split stereo it makes no difference which channel's path came in: both files are in the
    // list.
    if (soundFile && soundFile->isSplitStereo())
        return ZKList::createWithObjects(soundFile->getFilePathOfChannel(0), soundFile->getFilePathOfChannel(1));
    return ZKList::createWithObjects(path);
}

/// By somebody who records it, or plays it in a song that he has not saved yet.
bool isUsedByOthers(ZKList* paths) {
    // Null entries are skipped here, and throwAwayIfThere counts them as gone, so a channel
    // without a path does not block the sound. One open file is enough to keep the whole list.
    return std::ranges::any_of(ZKEach<ZKFilePath>(paths), [](ZKFilePath* path) {
        return path && platform::isOpenElsewhere(path->getPosixPath()->getUTF8String());
    });
}

/// Another song may use the file, and only its user knows.
bool throwAwayIfThere(ZKFilePath* path) { return !path || !path->isFile() || path->moveToRecycler(); }

// Each file is tried even after one has failed, because the call stands left of the &&. A file
// that isn't there counts as gone, so a list of missing files gives true.
bool throwAwayFiles(ZKList* paths) {
    bool areGone = true;
    for (ZKFilePath* path : ZKEach<ZKFilePath>(paths))
        areGone = throwAwayIfThere(path) && areGone;
    return areGone;
}

} // namespace

// -- Deleting

namespace {

/// What could bring notes of the sounds back would bring them back without their files.
void forgetFormerNotes(SXArrangementDocument* document) {
    // Has to run before deleteSound, which finds a source wave unused only once pasteboard, kept
    // source waves and undo steps have let go of it. The pool scope covers all of it, so that
    // temporary references end here too.
    const ZKPoolScope pool;
    ZKPasteboard::getGeneralPasteboard()->clearContents();
    SXSourceWavePool::getSharedPool()->setKeptSourceWaves(nullptr);
    document->forgetSteps();
    ZKApplication::getApplication()->updateUndoMenuItems();
    // Notifications that are still queued go out now, before the first file is deleted, and not
    // somewhere in between.
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
}

/// The song in the file may still play what the changed one does not.
bool saveChanges(SXArrangementDocument* document) {
    // An unedited document passes without a question. After saving, the edited state is looked at
    // again, since a save that leaves changes behind would leave a file that may still play the
    // sounds.
    return !document->isDocumentEdited() ||
           (confirm(
                textOf("The saved arrangement may still use the files, as it has been changed since. Do you want to "
                       "save it before they are deleted?"),
                "Save") &&
            document->save() && !document->isDocumentEdited());
}

/// A song that was saved elsewhere may play what this one doesn't.
bool isSavedByOthers(SXArrangementDocument* document) {
    if (!document->hasFileChanged())
        return false;
    tell(textOf(
        "The arrangement has been saved by somebody else since it was opened, and may use the files. Please open "
        "it again before you delete any."));
    // True means stop. The message has been shown by then, so the caller just returns.
    return true;
}

/// False for a sound that somebody else still uses.
bool deleteSound(ZKFilePath* path) {
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    // Several source waves may belong to one file, so this goes on until none is found. With A and
    // B, A is removed, B is found and differs from A, and the next round removes B. When the same
    // one is found again after its removal was tried, it is in use and the file stays. The
    // reference held by the loop keeps the comparison valid.
    while (const ZKRef<SXSourceWave> sourceWave = pool->findSourceWaveOfFile(path)) {
        pool->removeSourceWaveIfUnused(sourceWave);
        if (pool->findSourceWaveOfFile(path) == sourceWave)
            return false;
    }
    const ZKRef<ZKList> files = getFilesOfSound(path);
    // The first part that fails ends it. Files open elsewhere leave everything untouched, and an
    // analysis that cannot go to the trash keeps the sound from going there.
    return !isUsedByOthers(files) && throwAwayIfThere(pool->getSXDFilePath(path)) && throwAwayFiles(files);
}

} // namespace

void SXAudioFolderPanel::deleteUnusedFiles() {
    const ZKRef<SXArrangementDocument> document = SXCurrentWork::get()->getCurrentDocument();
    const ZKRef<ZKList> files = getDeletableFiles();
    // Tested from left to right, the cheap checks before the questions. The check for a file saved
    // by others comes first so that nobody is asked in vain, and again at the end because the
    // panels may stand for a long time.
    if (files->getCount() == 0 || !document || isSavedByOthers(document) ||
        !confirm(textOf("Do you really want to delete the unused soundfiles from the arangement's audio folder? They "
                        "go to the trash, and undo will not bring them back. Other arrangements that use them will "
                        "miss them."),
                 "OK") ||
        !saveChanges(document) || isSavedByOthers(document)) // while the user was asked
        return;
    // Clears the pasteboard and the undo steps, which cannot be brought back, so it waits until
    // every question has been answered.
    forgetFormerNotes(document);
    bool areDeleted = true;
    for (ZKFilePath* path : ZKEach<ZKFilePath>(files))
        areDeleted = deleteSound(path) && areDeleted;
    // The lists are refreshed before the message, so that they already show which files have
    // remained.
    updateLists();
    if (!areDeleted)
        tell(textOf("Some of the files could not be deleted."));
}

// -- Copying and moving

namespace {

// An empty result equals another empty one: a sound that had no version of an analysis when it was
// copied, and has none now, counts as unchanged.
std::optional<platform::FileVersion> getVersionOfAnalysis(ZKFilePath* soundPath) {
    return ZKGetFileVersion(SXSourceWavePool::getSharedPool()->getSXDFilePath(soundPath));
}

// What is known of a sound at the time of copying. copySound fills it in, and deleteMovedSounds
// compares it with what lies at the old place before it deletes anything there.
struct CopiedSound {
    ZKRef<ZKFilePath> formerPath;
    ZKRef<ZKSoundFile> copy;
    std::optional<platform::FileVersion> versionOfAnalysis;
    bool isAnalysisOfOthers = false;

    /// Somebody may have put another sound or analysis there, of which there is no copy.
    bool isStillAtFormerPath() const {
        // Opened afresh, as the file may have been replaced since the copy was made. The
        // comparisons go from cheap to costly: checksums are calculated only when flag, analysis
        // version and sample count agree.
        const ZKRef<ZKSoundFile> present = SXSourceWave::openSoundFileAtPath(formerPath);
        return !isAnalysisOfOthers && versionOfAnalysis == getVersionOfAnalysis(formerPath) && present &&
               present->getSampleCount() == copy->getSampleCount() &&
               SXCalcSoundChecksum(present) == SXCalcSoundChecksum(copy);
    }
};

/// Null, or why the sound stays where it is.
const char* copySound(CopiedSound& sound, SXArrangementDocument* document, ZKFilePath* folder) {
    // The reasons are format strings and keys for translation in one. copyFiles looks them up and
    // puts the file name in the place of %@.
    if (!SXSourceWavePool::isOutsideFileArchive(sound.formerPath))
        return "%@ is part of a sound library and cannot be moved or copied.";
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    SXSourceWave* sourceWave = pool->openSourceWave(nullptr, nullptr, sound.formerPath);
    sound.isAnalysisOfOthers = sourceWave && pool->isSXDFileSavedByOthers(sourceWave);
    // Read before the copy is made, so that a change to the analysis during or after copying shows
    // up as a different version and keeps the original in its place.
    sound.versionOfAnalysis = getVersionOfAnalysis(sound.formerPath);
    ZKFilePath* copy = sourceWave ? document->copySoundToFolder(sourceWave, folder) : nullptr;
    // The copy has to open as a sound as well. A file that was written but cannot be read gives
    // the refusal, and its original is not deleted.
    sound.copy = copy ? SXSourceWave::openSoundFileAtPath(copy) : nullptr;
    return sound.copy ? nullptr : "%@ cannot be copied to the audio folder.";
}

bool confirmCopying(bool moves) {
    return confirm(textOf(moves
                              ? "Do you really want to move the used referred files to the arangement's audio folder? "
                                "Other arrangements that use them may miss them. This cannot be undone and will "
                                "request to save the arrangement."
                              : "Do you really want to copy the used referred files to the arangement's audio folder? "
                                "This cannot be undone and will request to save the arrangement."),
                   "OK");
}

// True only after a yes and a successful save. copyExternalFiles makes the deletion of originals
// depend on it.
bool saveNewPlaces(SXArrangementDocument* document) {
    return confirm(textOf("As the location of used files changed, it's recommeded to save the "
                          "arrangement now to refresh the file references."),
                   "Save") &&
           document->save();
}

/// Whose file may refer to the sound there. An open one may have a link to the folder.
bool isBesideSong(ZKFilePath* soundPath) {
    // Two tests: the folder is recognized as a sound folder by itself, or it is the same one on
    // disk as that of an open song, even under another path. Songs without a sound folder are
    // passed over.
    const ZKRef<ZKFilePath> folder = soundPath->getDirectory();
    ZKList* openSongs = SXSonopticApplication::getApplication()->getArrangementDocuments();
    return SXArrangementDocument::isSoundFolder(folder) ||
           std::ranges::any_of(ZKEach<SXArrangementDocument>(openSongs), [&](SXArrangementDocument* song) {
               const ZKRef<ZKFilePath> folderOfSong = SXArrangementDocument::getSoundFolder(song->getFilePath());
               return folderOfSong && ZKIsSameFile(folder, folderOfSong);
           });
}

} // namespace

// A cancelled result can still hold sounds, namely those copied before the refusal that ended the
// work.
struct SXAudioFolderPanel::CopiedFiles {
    bool isCancelled = false;
    std::vector<CopiedSound> sounds;
};

bool SXAudioFolderPanel::deleteMovedSounds(const CopiedFiles& copied) {
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    bool areDeleted = true;
    for (const CopiedSound& sound : copied.sounds | std::views::reverse) {
        const ZKRef<ZKList> files = getFilesOfSound(sound.formerPath);
        // A source wave that is still in the pool under the old path counts as use, even if the
        // current arrangement already plays the copy.
        const bool isUsedHere = isBesideSong(sound.formerPath) || pool->findSourceWaveOfFile(sound.formerPath);
        // areDeleted stands last, so that an earlier failure doesn't keep later sounds from being
        // tried. The sound files go before their analysis here, so that a sound that has to stay
        // keeps it.
        areDeleted = !isUsedHere && sound.isStillAtFormerPath() && !isUsedByOthers(files) && throwAwayFiles(files) &&
                     throwAwayIfThere(pool->getSXDFilePath(sound.formerPath)) && areDeleted;
    }
    return areDeleted;
}

SXAudioFolderPanel::CopiedFiles SXAudioFolderPanel::copyFiles(ZKList* paths, SXArrangementDocument* document,
                                                              ZKFilePath* folder) {
    CopiedFiles copied;
    ZKProgressPanel* progress = ZKProgressPanel::getSharedProgressPanel();
    getNotifications().ignore(this); // each file would let the whole folder be read
    // Runs on each way out, exceptions included. Closing the panel must not raise, or the
    // notifications that are ignored above would not be observed again.
    const ZKScopeExit end([this, progress] {
        ZKCallWithoutRaising([progress] { progress->closeAndDetach(); });
        getNotifications().observe(this);
    });
    progress->setTitle(textOf("Audio Files"));
    progress->setCancelable(true);
    progress->begin();
    // Who cancels the progress goes on with the sounds that the arrangement plays from the folder by then.
    for (int32_t index = 0; index < paths->getCount() && !copied.isCancelled; ++index) {
        const ZKPoolScope pool;
        CopiedSound sound{.formerPath = paths->getObjectAtIndex<ZKFilePath>(index)};
        ZKString* name = sound.formerPath->getLastPathComponent();
        progress->setMessage(name);
        // Shows the share that is done before this file: with four files 0, 0.25, 0.5 and 0.75.
        progress->setProgress(static_cast<float>(index) / static_cast<float>(paths->getCount()));
        if (progress->isCancelled())
            break;
        if (const char* refusal = copySound(sound, document, folder)) {
            // The panel is closed while the question stands, and begins again only if the user
            // continues. Otherwise isCancelled ends the loop.
            progress->closeAndDetach();
            copied.isCancelled = !confirm(ZKString::createWithFormatString(textOf(refusal), name), "Continue");
            if (!copied.isCancelled)
                progress->begin();
        } else {
            // A sound that was refused does not get into the list, so a move leaves its original
            // alone even when the user continues.
            copied.sounds.push_back(sound);
        }
    }
    return copied;
}

void SXAudioFolderPanel::copyExternalFiles(bool moves) {
    const SXCurrentWork* work = SXCurrentWork::get();
    const ZKRef<SXArrangementDocument> document = work->getCurrentDocument();
    ZKList* selected = _externalFilesDisplayGroup ? _externalFilesDisplayGroup->getSelectedObjects() : nullptr;
    if (!work->getCurrentArrangement() || !document || !document->getFilePath() || !selected ||
        selected->getCount() == 0)
        return;
    // A list of its own, so that the work keeps to the files chosen at the start, whatever becomes
    // of the selection while panels are open and lists are updated.
    const ZKRef<ZKList> files = ZKList::createWithList(selected);
    SXWorkBesideMachine([&] {
        copyExternalFiles(files, document, moves);
        return true;
    });
}

// The saved arrangement refers to the old places until it is saved again, so that nothing is deleted there before.
void SXAudioFolderPanel::copyExternalFiles(ZKList* files, SXArrangementDocument* document, bool moves) {
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    if (timeManager->isPlaying())
        timeManager->stopPlaying();
    if (!confirmCopying(moves) || document->tellIfFileIsMissing(nullptr))
        return;
    // Former steps could bring back references to the old places. The copying below runs without
    // undo as well, so it adds no steps.
    document->forgetSteps();
    const ZKRef<ZKFilePath> folder = SXArrangementDocument::getSoundFolder(document->getFilePath());
    // Remembered before the folder is made. Further down, the folder is deleted again only if this
    // call has made it and no sound was copied into it.
    const bool wasThere = folder->isDirectory();
    if (!SXMakeAudioFolder(folder, nullptr, "AudioFolder"))
        return;
    CopiedFiles copied;
    ZKWorkWithoutUndo(document->getUndoManager(), [&] { copied = copyFiles(files, document, folder); });
    if (!wasThere && copied.sounds.empty())
        folder->deleteDirectory();
    updateLists();
    // The copying has recorded no steps that would show the arrangement as changed, so this is set
    // by hand.
    if (!copied.sounds.empty())
        document->setDiffersFromFile(true); // that refers to the old places
    // Who stops at a refused sound keeps the copies made so far. The arrangement stays marked as
    // changed, no save is offered, and no original is deleted.
    if (copied.isCancelled)
        return;
    if (!copied.sounds.empty()) {
        const bool isSaved = saveNewPlaces(document);
        // Originals are deleted only after a successful save. If the user declines it,
        // deleteMovedSounds isn't called at all, and the message says that the files were copied
        // instead.
        if (moves && !(isSaved && deleteMovedSounds(copied)))
            tell(textOf("Some of the files to be moved could not be removed from thier orignal folder. So they were "
                        "copied instead."));
    }
    updateLists();
}
