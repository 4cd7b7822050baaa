// A phrase is written last: before it, all that its file refers to.

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Documents/SXMakeAudioFolder.h"
#include "Common/Application/Documents/SXPanelServices.h"
#include "Common/Application/Documents/SXRunningRecording.h"
#include "Common/Application/Preferences/SXRecordingDirectory.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Files/ZKWritingFailure.h"
#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKBusyCursor.h"

#include <algorithm>

namespace {

/// Never null.
ZKString* getName(ZKFilePath* path) {
    ZKString* name = path ? path->getLastPathComponent() : nullptr;
    return name ? name : ""_zk;
}

} // namespace

// -- Writing

bool SXArrangementDocument::writeToFile(ZKFilePath* path) { return writeReferredFiles(path) && writeFileItself(path); }

bool SXArrangementDocument::writeReferredFiles(ZKFilePath* path) {
    const ZKBusyCursor cursor;
    const ZKRef<ZKList> sourceWaves = _arrangement->getSourceWaves();
    saveSourceWaveAnalyses(sourceWaves);
    return copySoundFilesForArrangement(sourceWaves, path);
}

bool SXArrangementDocument::writeFileItself(ZKFilePath* path) {
    nameToneScale(); // with what was still being typed into it
    const ZKRef<ZKFilePath> folder = getSoundFolder(path);
    referToSoundCopies(folder, !_lacksRecordings);
    const bool isWritten = [&] {
        const ZKBusyCursor cursor;
        return writePhrase(path);
    }();
    if (isWritten && !_lacksRecordings)
        playSoundCopies(folder);
    return isWritten;
}

void SXArrangementDocument::forgetSteps() {
    const bool isEdited = isDocumentEdited();
    clearUndoHistory();
    setDiffersFromFile(isEdited);
}

namespace {

/// Another song may have wanted the new notes of a sound that was written anew, while this one has some former ones.
void referToSoundsOfNotes(SXArrangement* arrangement) {
    for (const SXWaveSegment* segment : ZKEach<SXWaveSegment>(arrangement->getWaveSegmentsOfMelodiesWithNotes()))
        if (segment->getSourceWave() && segment->getSoundOfNotes().checksum != 0)
            segment->getSourceWave()->setSoundOfDocument(segment->getSoundOfNotes());
}

} // namespace

bool SXArrangementDocument::writePhrase(ZKFilePath* path) {
    const ZKScopeExit endOfWriting([this] {
        for (SXSourceWave* sound : ZKEach<SXSourceWave>(_arrangement->getSourceWaves()))
            sound->setSoundOfDocument({});
        SXArrangement::setCurrentArchivePath(nullptr);
        referToSoundCopies(nullptr, true);
    });
    referToSoundsOfNotes(_arrangement);
    const ZKRef<ZKArchiver> archiver = ZKNew<ZKArchiver>();
    archiver->setWritesSecurely(true);
    SXArrangement::setCurrentArchivePath(path->getPosixPath());
    ZKNumber* version = SXSonopticApplication::getApplication()->getArrangementFormatVersion();
    return archiver->writeObjectsToFile(
        ZKDictionary::createWithObjectsAndKeys(version, "VRSN"_zk, _arrangement.get(), "DATA"_zk), path);
}

// The sounds stay where they are, and whatever is played, recorded or exported goes on.
bool SXArrangementDocument::writeCopyToFile(ZKFilePath* path) {
    referToSoundCopies(getSoundFolder(getFilePath()), false, getSoundFolder(path));
    return writePhrase(path);
}

void SXArrangementDocument::completeCopy(ZKFilePath* path) {
    if (laySoundsWithoutFile(getSoundFolder(path)))
        writeCopyToFile(path); // if there is no room left, it finds them by their names
}

ZKList* SXArrangementDocument::getUsedFilePaths() {
    ZKRef<ZKList> paths = ZKNew<ZKList>();
    for (SXSourceWave* sourceWave : ZKEach<SXSourceWave>(_arrangement->getSourceWaves()))
        if (SXSourceWavePool::isOutsideFileArchive(sourceWave->getSoundFilePath()))
            paths->addObject(sourceWave->getSoundFilePath());
    return paths.autorelease();
}

// -- Analyses. The phrase itself keeps those that can't be written.

void SXArrangementDocument::saveSourceWaveAnalyses(ZKList* sourceWaves) {
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    const bool updatesForm = SXSettings::updatesAnalysesOnSaving.get();
    for (SXSourceWave* sourceWave : ZKEach<SXSourceWave>(sourceWaves)) {
        const bool isOldForm = updatesForm && !sourceWave->isAnalysisCurrent();
        if (!pool->canWriteSXDFile(sourceWave) || (!sourceWave->needsSXDWrite() && !isOldForm) ||
            !sourceWave->canLookAtSoundFile())
            continue;
        if (pool->isSoundFileOfOthers(sourceWave)) // and so is the analysis there
            continue;
        ZKFilePath* path = pool->getSXDFilePath(sourceWave->getSoundFilePath());
        if ((path && !path->isFile()) || SXSourceWavePool::isSoundFileMissing(sourceWave)) {
            pool->writeSXDFile(sourceWave); // it replaces nothing; where it still can't be written, the pool keeps it
            continue;
        }
        const bool saves =
            pool->isSXDFileSavedByOthers(sourceWave)
                ? sourceWave->needsSXDWrite() && !pool->isSXDFileLeftToOthers(sourceWave)
                : ask("Save", formatText("Save melody definition of %s?", getName(sourceWave->getSoundFilePath())),
                      "Save", "Skip") == 0;
        if (!saves || !pool->askToReplaceSXDFile(sourceWave)) // somebody may have saved it while the user thought
            continue;
        if (!pool->writeSXDFile(sourceWave))
            ask("Save", ZKExplainWritingFailure(formatText("Saving melody definition failed."), path));
    }
}

// -- Recordings

namespace {

bool liesInFolder(SXSourceWave* sound, ZKFilePath* folder) {
    return sound->getSoundFilePath()->getDirectory()->isEqual(folder);
}

/// Somebody has deleted it, or its disk was missing when it was recorded, and is back now. Another one may have got its
/// name since. It can still be read.
bool isMissingFromFolder(SXSourceWave* sound, ZKFilePath* folder) {
    if (!liesInFolder(sound, folder))
        return false;
    // The sound's own path may remember that it was there.
    ZKFilePath* place = folder->getPathToFileWithName(sound->getSoundFilePath()->getLastPathComponent());
    return !place->isFile() || SXSourceWavePool::getSharedPool()->isSoundFileOfOthers(sound);
}

/// Once its song has another name, that folder only looks like rubbish.
bool liesBesideKeptCopy(SXSourceWave* sound) {
    ZKFilePath* folder = sound->getSoundFilePath()->getDirectory();
    ZKString* name = folder->getLastPathComponentWithoutExtension();
    return SXArrangementDocument::isSoundFolder(folder) && !ZKDocument::getNameBeforeCopy(name)->isEqual(name);
}

} // namespace

/// Who has saved it, or another song in its place, may know nothing of the sounds beside it, and tidy up.
bool SXArrangementDocument::isFileOfOthers() const { return hasFileChanged() && !isFileMissing(); }

/// What was recorded before the song had a file, what is gone from beside it or left to others, what lies beside a copy
/// of unsaved changes, what somebody has deleted elsewhere, and what it has only copies of.
bool SXArrangementDocument::goesAlong(SXSourceWave* sound, ZKFilePath* folder) const {
    if (!sound->canLookAtSoundFile())
        return false; // nobody can copy it
    const ZKRef<ZKFilePath> formerFolder = getSoundFolder(getFilePath());
    const auto leavesFormerFolder = [&] {
        return isMissingFromFolder(sound, formerFolder) ||
               (!formerFolder->isEqual(folder) && liesInFolder(sound, formerFolder) && isFileOfOthers());
    };
    const bool isLeftBehind = sound->isRecordingOfNewDocument() || liesBesideKeptCopy(sound);
    return (isLeftBehind && !liesInFolder(sound, folder)) || isMissingFromFolder(sound, folder) ||
           sound->isSoundGone() || (formerFolder && leavesFormerFolder()) || _soundCopies.contains(sound);
}

void SXArrangementDocument::takeAlong(SXSourceWave* recording, ZKFilePath* folder) {
    const bool isCopied = isMissingFromFolder(recording, folder) ? recording->copySoundFileToDirectory(folder, true)
                                                                 : _soundCopies.lay(recording, folder) != nullptr;
    if (isCopied)
        return;
    _lacksRecordings = true;
    tellOfMissingCopy("Save", recording, folder);
}

void SXArrangementDocument::tellOfMissingCopy(const char* title, SXSourceWave* sound, ZKFilePath* folder) {
    ask(title, formatText("The audio file '%@' could not be copied to the '%@' directoy.",
                          getName(sound->getSoundFilePath()), getName(folder)));
}

bool SXArrangementDocument::copySoundFilesForArrangement(ZKList* sourceWaves, ZKFilePath* target) {
    const ZKRef<ZKFilePath> folder = getSoundFolder(target);
    const ZKRef<ZKList> recordings = ZKNew<ZKList>();
    _lacksRecordings = false;
    followMovedSounds(sourceWaves, target);
    for (SXSourceWave* sound : ZKEach<SXSourceWave>(sourceWaves))
        if (goesAlong(sound, folder))
            recordings->addObject(sound);
    if (recordings->getCount() == 0)
        return true;
    if (!SXMakeAudioFolder(folder, ZKLocalizedString("Save", "Arrangement"), "Arrangement"))
        return false;
    for (SXSourceWave* recording : ZKEach<SXSourceWave>(recordings))
        if (goesAlong(recording, folder)) // it may have come with another one
            takeAlong(recording, folder);
    return true;
}

namespace {

/// In the folder for arrangements that are not saved yet. Another one there would be hidden when the disk is back.
ZKFilePath* findMissingRecording(ZKList* sourceWaves) {
    for (SXSourceWave* sourceWave : ZKEach<SXSourceWave>(sourceWaves))
        if (sourceWave->isSoundFileInDefaultRecordingDirectory() && SXSourceWavePool::isSoundFileMissing(sourceWave))
            return sourceWave->getSoundFilePath();
    return nullptr;
}

} // namespace

/// Its folder was renamed, say, and somebody has begun another one there. None of the sounds beside it is there then.
bool SXArrangementDocument::isOtherSongInItsPlace() const {
    if (!isFileOfOthers())
        return false;
    const ZKRef<ZKFilePath> folder = getSoundFolder(getFilePath());
    bool hasSounds = false;
    for (SXSourceWave* sound : ZKEach<SXSourceWave>(_arrangement->getSourceWaves())) {
        if (!liesInFolder(sound, folder))
            continue;
        if (!isMissingFromFolder(sound, folder))
            return false;
        hasSounds = true;
    }
    return hasSounds;
}

/// A song without takes doesn't show whether somebody else has saved it, or another one in its place. Nobody is asked
/// for a folder on that account.
bool SXArrangementDocument::recordsBesideFile() const {
    const ZKRef<ZKFilePath> folder = getSoundFolder(getFilePath());
    const auto liesThere = [&](SXSourceWave* sound) { return liesInFolder(sound, folder); };
    return folder && (!isFileOfOthers() || !SXHasRecordingDirectory() ||
                      std::ranges::any_of(ZKEach<SXSourceWave>(_arrangement->getSourceWaves()), liesThere));
}

bool SXArrangementDocument::tellIfFileIsMissing(ZKString* title) {
    if (getFilePath() && !isFileMissing() && !isOtherSongInItsPlace())
        return false;
    ZKFilePath* missing = getFilePath() ? getFilePath() : findMissingRecording(_arrangement->getSourceWaves());
    if (!missing)
        return false;
    ZKString* message = ZKLocalizedString("%@ is no longer where it was opened. Its disk may be missing. Please save "
                                          "the arrangement first.",
                                          "Application");
    ZKApplication::getApplication()->runAlertPanel(
        title, ZKString::createWithFormatString(message, missing->getLastPathComponent()));
    return true;
}

// -- What the user does

// A scale that he finds among the others keeps its name in the file. That is no step of his, and no reason to move
// notes into the scale.
void SXArrangementDocument::nameToneScale() {
    ZKWorkWithoutUndo(getUndoManager(), [this] {
        const ZTToneScale::Silence silence;
        ZTToneScale* toneScale = _arrangement->getToneScale();
        if (ZKString* name = SXPanelServices::get()->registerToneScale(toneScale))
            toneScale->_setScaleName(name->getImmutableString());
    });
}

bool SXArrangementDocument::save() {
    return SXWorkBesideMachine([this] {
        stopTransport();
        const bool hadFile = getFilePath();
        if (!hadFile)
            followChangedSounds(); // before its recordings go along
        const bool isSaved = Inherited::save();
        updateWindowTitles();
        if (!hadFile)
            SXSonopticApplication::getApplication()->updateDeviceDocument();
        return isSaved;
    });
}

bool SXArrangementDocument::saveAs() {
    return SXWorkBesideMachine([this] {
        stopTransport();
        if (!getFilePath())
            followChangedSounds();
        const bool isSaved = Inherited::saveAs();
        updateWindowTitles();
        SXSonopticApplication::getApplication()->updateDeviceDocument();
        return isSaved;
    });
}
