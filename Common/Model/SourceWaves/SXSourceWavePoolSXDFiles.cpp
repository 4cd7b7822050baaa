/*
 * Writes and reads the analysis that lies beside a sound file, and settles which one counts when
 * several users or documents have their own. Edits come in through writeSXDFileAfterStep, are
 * gathered until the step or undo ends, and go by way of writeEditedSXDFile to writeSXDFile, which
 * puts all entries into one archive. Reading goes through readAnalysis, which takes a wave out of
 * the pool again if its decoding fails. Conflicts are decided by two values on the wave: the file
 * version that it last knew, and a save count that writeSXDFile raises. Waves whose analysis
 * couldn't be written wait in _unwrittenSourceWaves.
 */
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Midi/SXMidiFile.h"
#include "Common/Model/SXModelServices.h"
#include "Common/Model/SourceWaves/SXFormerSound.h"
#include "Common/Model/SourceWaves/SXFrameTables.h"
#include "Common/Model/SourceWaves/SXSoundChecksum.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/SourceWaves/SXUnreadableSound.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Archives/ZKArchiver.h"
#include "ZKFoundation/Archives/ZKUnarchiver.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFileArchive.h"
#include "ZKFoundation/Files/ZKFileArchiveFilePath.h"
#include "ZKFoundation/Files/ZKFileType.h"
#include "ZKFoundation/Files/ZKFileVersion.h"
#include "ZKFoundation/Files/ZKLostDisk.h"
#include "ZKFoundation/Files/ZKOwnFilePath.h"
#include "ZKFoundation/Files/ZKWritingFailure.h"
#include "ZKFoundation/Model/ZKUndoManager.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKMemory.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/System/ZKPreferences.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>
#include <cstring>
#include <vector>

// The analysis file of a sound. Beside the archived wave it has small entries that others read by themselves: a
// version, two flags, the notes as a MIDI file and, on request, the periods.

namespace {

// Each digit is one byte, the first one highest, so comparing the integers orders versions as
// their digits do: "2700" would be 0x32373030 and count as newer.
constexpr int32_t sxdVersionNumber = 0x32363133; // "2613"

/// What an analysis may consist of. A file with anything else is damaged.
ZKList* getExpectedClassnames() {
    return ZKList::createWithObjects("ZKModelObject"_zk, "SXRawNoteSeparation"_zk, "ZTPosValue"_zk, "ZKStorage"_zk,
                                     "ZKFilePath"_zk);
}

ZKRef<ZKUnarchiver> createUnarchiver() {
    ZKRef<ZKUnarchiver> unarchiver = ZKNew<ZKUnarchiver>();
    unarchiver->setAllowedClassnames(getExpectedClassnames());
    return unarchiver;
}

// Without preferences, a key counts as not set.
bool isPreferred(ZKString* key) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    return preferences && preferences->getBoolForKey(key);
}

/// A tempo map and three tracks of notes, with nothing in them.
ZKList* createEmptySong() {
    // One empty list stands in all four places, so it must stay empty: a note added to one track
    // would be in the others, too.
    ZKList* track = ZKList::createWithObjects(nullptr);
    return ZKList::createWithObjects(track, track, track, track);
}

std::optional<platform::FileVersion> getVersion(ZKFilePath* path) {
    // A null path, a path inside a file archive and anything that isn't a file have no version, so
    // there is nothing that could be compared.
    return path && SXSourceWavePool::isOutsideFileArchive(path) && path->isFile() ? ZKGetFileVersion(path)
                                                                                  : std::nullopt;
}

/// One that this user may not read has none. So it is somebody else's when he may, and is not replaced unasked.
std::optional<platform::FileVersion> getVersionOfAnalysis(ZKFilePath* sxdFilePath) {
    return SXIsAnalysisThere(sxdFilePath) ? getVersion(sxdFilePath) : std::nullopt;
}

ZKData* createBigEndianData(double value) {
    // On a little-endian machine the swap brings the highest byte to the front: 1.0 is stored as
    // 3F F0 and six zero bytes.
    ZKSwapBytes64(&value);
    return ZKData::createWithBytes(&value, sizeof value);
}

// Takes the numbers by value, because they are swapped in place and callers pass lists that belong
// to a wave. Each number takes four bytes, so three of them give 12.
ZKData* createBigEndianData(std::vector<uint32_t> numbers) {
    for (uint32_t& number : numbers)
        ZKSwapBytes32(&number);
    return ZKData::createWithBytes(numbers.data(), static_cast<int32_t>(numbers.size() * sizeof(uint32_t)));
}

// Collects one field of each sound and keeps the order, so lists made from the same sounds
// correspond place by place.
std::vector<uint32_t> getNumbers(const std::vector<SXSoundIdentity>& sounds, uint32_t SXSoundIdentity::*number) {
    std::vector<uint32_t> numbers;
    std::ranges::transform(sounds, std::back_inserter(numbers), number);
    return numbers;
}

} // namespace

ZKFilePath* SXSourceWavePool::getSXDFilePath(ZKFilePath* soundFilePath) {
    if (!soundFilePath || !soundFilePath->getDirectory())
        return nullptr;
    // The extension of the sound stays in the name: "a.wav" gets "a.wav.sxd", and "a.aif" in the
    // same folder has an analysis of its own. findSoundFileForSXDFile relies on this when it goes
    // the other way.
    ZKString* posixPath = ZKString::createWithFormat("%@.sxd", soundFilePath->getPosixPath());
    ZKString* identifier = getFileArchiveIdentifierForPath(soundFilePath);
    if (!identifier)
        return ZKOwnFilePath::createWithPosixPath(posixPath, soundFilePath);
    // The analysis of an archived sound lies in the same archive. If that can't be found, there is
    // no path, and callers have to expect null.
    ZKFileArchive* archive = findRelocatedArchive(identifier);
    return archive ? archive->getFilePathForPosixPath(posixPath) : nullptr;
}

// Tells only whether there is a place for the file outside an archive. The writing itself may
// still fail, for instance on a full disk.
bool SXSourceWavePool::canWriteSXDFile(SXSourceWave* sourceWave) {
    ZKSoundFile* soundFile = sourceWave ? sourceWave->getSoundFile() : nullptr;
    ZKFilePath* path = soundFile ? getSXDFilePath(soundFile->getFilePath()) : nullptr;
    return path && isOutsideFileArchive(path);
}

// -- Writing

bool SXSourceWavePool::isSoundFileMissing(SXSourceWave* sourceWave) {
    ZKSoundFile* soundFile = sourceWave ? sourceWave->getSoundFile() : nullptr;
    ZKFilePath* path = soundFile ? soundFile->getFilePathOfChannel(0) : nullptr;
    // A sound without a version counts as missing only if its folder can be looked into. Otherwise
    // nothing is known about it, and the answer is false.
    return path && isOutsideFileArchive(path) && ZKCanLookInto(path->getDirectory()) && !getVersion(path);
}

bool SXSourceWavePool::isSoundFileOfOthers(SXSourceWave* sourceWave) {
    const platform::FileVersion none;
    const std::optional<platform::FileVersion>& former = sourceWave->_sxdFileVersion;
    // A deleted analysis compares as the empty version, so its removal is also a change, unless
    // there was none before. The checksum comes last and is looked for only if the versions
    // differ.
    return former && getVersionOfAnalysis(getSXDFilePath(sourceWave->getSoundFilePath())).value_or(none) != *former &&
           sourceWave->findOtherSoundChecksum() != 0;
}

bool SXSourceWavePool::playsFormerFile(SXSourceWave* sourceWave) {
    if (!isOutsideFileArchive(sourceWave->getSoundFilePath()) || sourceWave->findOtherSoundChecksum() == 0)
        return false;
    SXSoundContent content = sourceWave->_soundContent; // a copy, as it would take the time of the other file
    return !sourceWave->isWrittenOver() && content.isThatOf(sourceWave->getSoundFile());
}

bool SXSourceWavePool::writeSXDFile(SXSourceWave* sourceWave) {
    if (!canWriteSXDFile(sourceWave))
        return false;
    // Nothing is overwritten here without a question. Pending changes stay registered as unwritten
    // until askToReplaceSXDFile has settled the matter.
    if (isSXDFileSavedByOthers(sourceWave)) {
        if (sourceWave->_needsSXDWrite)
            setSourceWaveForPath(_unwrittenSourceWaves, sourceWave, sourceWave->getSoundFilePath());
        return false;
    }
    // Comes before the entries are made, so that they show the wave as it is after the check.
    if (sourceWave->needsClipCheck())
        sourceWave->checkForClipping();
    const int32_t formerCount = sourceWave->_saveCount;
    // Raised before writing, as the count is archived with the wave and the file has to contain
    // the new one. Adding in 64 bits and saturating keeps it at the highest int32_t instead of
    // overflowing.
    sourceWave->_saveCount = ZKSaturate<int32_t>(int64_t{formerCount} + 1);
    const ZKRef<ZKArchiver> archiver = ZKNew<ZKArchiver>();
    ZKFilePath* path = getSXDFilePath(sourceWave->getSoundFile()->getFilePath());
    // The order matters: nothing is written for a sound that has gone, and an analysis that
    // belongs to another sound has to be kept before the archive takes its path. If one part
    // fails, the later ones don't run.
    const bool isWritten = !isSoundFileMissing(sourceWave) && SXKeepAnalysisOfOtherSound(path, sourceWave) &&
                           archiver->writeObjectsToFile(createEntriesOfSXDFile(sourceWave), path);
    sourceWave->_needsSXDWrite = !isWritten;
    _unwrittenSourceWaves->removeObject(sourceWave);
    if (isWritten) {
        // Has to follow the writing. With the former version, the next call would take our own
        // file for one that somebody else has saved.
        takeSXDFileVersion(sourceWave);
        sourceWave->_isAnalysisCurrent = true;
        sourceWave->_isWriteFailureTold = false;
        return true;
    }
    // The file with the higher count doesn't exist, so the wave goes back to the former one and
    // waits under its present path.
    sourceWave->_saveCount = formerCount;
    setSourceWaveForPath(_unwrittenSourceWaves, sourceWave, sourceWave->getSoundFilePath());
    return false;
}

// The copy gets the count that a regular save would give it, while the wave keeps its own: with 7
// in memory, the copy says 8 and the wave stays at 7. The pending state and the known file version
// don't change, as the wave's own file isn't touched.
bool SXSourceWavePool::writeCopyOfSXDFile(SXSourceWave* sourceWave, ZKFilePath* path) {
    const int32_t formerCount = sourceWave->_saveCount;
    sourceWave->_saveCount = ZKSaturate<int32_t>(int64_t{formerCount} + 1);
    const ZKScopeExit end([&] { sourceWave->_saveCount = formerCount; });
    const ZKRef<ZKArchiver> archiver = ZKNew<ZKArchiver>();
    return archiver->writeObjectsToFile(createEntriesOfSXDFile(sourceWave), path);
}

bool SXSourceWavePool::writeSXDFileOfCopy(SXSourceWave* sourceWave, ZKFilePath* copy) {
    ZKFilePath* present = getSXDFilePath(sourceWave->getSoundFilePath());
    ZKFilePath* path = getSXDFilePath(copy);
    if (path->isDirectory() || !SXKeepAnalysisOfOtherSound(path, sourceWave))
        return false;
    // Corrections that the user may still refuse are in no file.
    if (!sourceWave->_needsSXDWrite && getVersion(present) && !isSXDFileSavedByOthers(sourceWave))
        return present->copyToPath(path);
    return ZKNew<ZKArchiver>()->writeObjectsToFile(createEntriesOfSXDFile(sourceWave), path);
}

bool SXSourceWavePool::isSXDFileSavedByOthers(SXSourceWave* sourceWave) {
    const std::optional<platform::FileVersion> version =
        getVersionOfAnalysis(getSXDFilePath(sourceWave->getSoundFilePath()));
    // The known version has three states. Unset means that none was taken, and then no file counts
    // as foreign. The empty version means that there was no file, or none that this analysis came
    // from, so whatever lies there now is foreign. A real version is compared with that of the
    // present file.
    return version && sourceWave->_sxdFileVersion && *version != *sourceWave->_sxdFileVersion;
}

// True only as long as the file is the one that the user chose to leave alone. If it is saved once
// more or removed, the versions differ and the decision no longer holds.
bool SXSourceWavePool::isSXDFileLeftToOthers(SXSourceWave* sourceWave) {
    return sourceWave->_sxdFileLeftToOthers &&
           sourceWave->_sxdFileLeftToOthers == getVersionOfAnalysis(getSXDFilePath(sourceWave->getSoundFilePath()));
}

void SXSourceWavePool::takeSXDFileVersion(SXSourceWave* sourceWave) {
    const platform::FileVersion none;
    // Where there is no file, the empty version is stored rather than none, so that a file that
    // turns up later is noticed by isSXDFileSavedByOthers.
    sourceWave->_sxdFileVersion = getVersionOfAnalysis(getSXDFilePath(sourceWave->getSoundFilePath())).value_or(none);
}

// Accepts the file on disk as that of the wave and drops the pending write. It reads nothing, so
// the analysis in memory has to fit the file already.
void SXSourceWavePool::takeSXDFile(SXSourceWave* sourceWave) {
    takeSXDFileVersion(sourceWave);
    sourceWave->_needsSXDWrite = false;
    _unwrittenSourceWaves->removeObject(sourceWave);
}

// Returns true if writing may go on, also when there was nothing to ask. It doesn't write the file
// itself, but only prepares the wave for it.
bool SXSourceWavePool::askToReplaceSXDFile(SXSourceWave* sourceWave) {
    if (!canWriteSXDFile(sourceWave) || !isSXDFileSavedByOthers(sourceWave))
        return true;
    enum { Cancel, Replace }; // what Return answers loses nothing
    const ZKRef<ZKFilePath> path = getSXDFilePath(sourceWave->getSoundFilePath());
    // Taken before the question is shown, so that a refusal applies to the file the user was asked
    // about and not to one saved while the question was open.
    const std::optional<platform::FileVersion> version = getVersionOfAnalysis(path);
    ZKString* format = ZKLocalizedString("%@ has been saved by somebody else since it was opened. Do you want to "
                                         "replace it? The other changes will be lost.",
                                         "Application");
    if (SXModelServices::get()->ask(ZKLocalizedString("Save", "SourceWave"),
                                    ZKString::createWithFormatString(format, path->getLastPathComponent()),
                                    ZKList::createWithObjects(ZKLocalizedString("Cancel", "SourceWave"),
                                                              ZKLocalizedString("Replace", "Application"))) !=
        Replace) {
        sourceWave->_sxdFileLeftToOthers = version;
        return false;
    }
    // The count has to pass that of the file while the file can still be read, as it is about to
    // be replaced.
    preferToAnalysis(sourceWave, [&path] {
        return ZKCast<SXSourceWave>(createUnarchiver()->decodeObjectForChunk("DATA"_zk, path));
    });
    // From here on the file counts as known, so writeSXDFile no longer stops at it.
    takeSXDFileVersion(sourceWave);
    SXModelServices::get()->analysisOfDocumentsDidChange(sourceWave, sourceWave->getUndoManager()); // which keep theirs
    return true;
}

/// Documents that know the other analysis see by the count that theirs may no longer fit.
void SXSourceWavePool::preferToAnalysis(SXSourceWave* sourceWave, const std::function<SXSourceWave*()>& decode) {
    readAnalysisBeside(sourceWave, decode, [sourceWave](const SXSourceWave* other) {
        // With 4 here and 6 in the other one, the count becomes 7, and the next save writes 8.
        // With 9 here it stays at 9. If the other analysis can't be read, this isn't called and
        // the count doesn't change.
        const auto next = ZKSaturate<int32_t>(int64_t{other->_saveCount} + 1);
        sourceWave->_saveCount = std::max(sourceWave->_saveCount, next);
    });
}

bool SXSourceWavePool::writeEditedSXDFile(SXSourceWave* sourceWave, bool tellsAgain) {
    sourceWave->_needsSXDWrite = true; // also in an archive, where nobody tries
    // A new edit makes an earlier decision to leave the file to others void.
    sourceWave->_sxdFileLeftToOthers.reset();
    if (writeSXDFile(sourceWave))
        return true;
    // In an archive writeSXDFile returns before it touches the count, so it is raised here. After
    // a failed write outside one, the count stays as it was.
    if (!canWriteSXDFile(sourceWave)) // documents see by the count that their notes may no longer fit
        sourceWave->_saveCount = ZKSaturate<int32_t>(int64_t{sourceWave->_saveCount} + 1);
    SXModelServices::get()->analysisOfDocumentsDidChange(sourceWave, sourceWave->getUndoManager());
    if (isSXDFileSavedByOthers(sourceWave))
        return false; // whoever saves the song is asked
    // The flag is set at the first failure and cleared by the next successful write, so a series
    // of edits on a full disk is reported once, unless the caller wants to tell it again.
    const bool isTold = std::exchange(sourceWave->_isWriteFailureTold, true);
    if (canWriteSXDFile(sourceWave) && (tellsAgain || !isTold))
        ZKNotificationCenter::getDefaultCenter()->postNotification(
            getWriteFailureNotificationName(), sourceWave, nullptr, ZKPostWhenIdle,
            ZKNotificationCoalescingOnName | ZKNotificationCoalescingOnSender);
    return false;
}

SXSourceWavePool::Step::Step() { ++getSharedPool()->_stepDepth; }

SXSourceWavePool::Step::~Step() {
    // Steps may be nested. With two of them open the depth goes from 2 to 1 to 0, and only the
    // outermost end writes. Nothing may be raised from here, as an exception that leaves a
    // destructor ends the program.
    if (--getSharedPool()->_stepDepth == 0)
        ZKCallWithoutRaising([] { getSharedPool()->writeSXDFilesOfStep(); });
}

// Outside of steps and undo, the file is written at once. Otherwise the wave is only noted, and
// once even if it is edited many times, so that a step with a hundred changes writes its file one
// time.
void SXSourceWavePool::writeSXDFileAfterStep(SXSourceWave* sourceWave) {
    ZKUndoManager* undoManager = sourceWave->findPerformingUndoManager();
    if (!undoManager && _stepDepth == 0) {
        writeEditedSXDFile(sourceWave, false);
        return;
    }
    // Set at once, so that the wave counts as unsaved while it waits for the end of the step.
    sourceWave->_needsSXDWrite = true;
    _sourceWavesOfStep->addObjectIfAbsent(sourceWave);
    // An undo may run without a Step around it, so the notification of its manager marks the end.
    if (undoManager)
        ZKNotificationCenter::getDefaultCenter()->addObserver(this, getEndOfUndoNotificationName(), undoManager);
}

void SXSourceWavePool::writeSXDFilesOfStep() {
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this, getEndOfUndoNotificationName());
    // The list is replaced before the loop, so a wave that is noted during the writing joins the
    // new list and doesn't disturb the one being walked through.
    const ZKRef<ZKList> sourceWaves = std::exchange(_sourceWavesOfStep, ZKNew<ZKList>());
    for (SXSourceWave* sourceWave : ZKEach<SXSourceWave>(sourceWaves))
        writeEditedSXDFile(sourceWave, false);
}

ZKString* SXSourceWavePool::getEndOfUndoNotificationName() { return "ZKUndoManagerDidPerformNotification"_zk; }

ZKString* SXSourceWavePool::getWriteFailureNotificationName() { return "SXSourceWaveWriteFailureNotification"_zk; }

ZKString* SXSourceWavePool::explainWriteFailure(ZKString* message, SXSourceWave* sourceWave) {
    ZKFilePath* path = sourceWave->getSoundFilePath();
    // Only a missing sound gets a reason of its own. Other failures are explained by the path of
    // the analysis.
    if (!isSoundFileMissing(sourceWave))
        return ZKExplainWritingFailure(message, getSharedPool()->getSXDFilePath(path));
    ZKString* reason = ZKString::createWithFormatString(
        ZKLocalizedString("%@ is no longer where it was opened. Its disk may be missing.", "Application"),
        path->getLastPathComponent());
    return ZKString::createWithFormat("%@\n\n%@", message, reason);
}

void SXSourceWavePool::tellOfWriteFailure(SXSourceWave* sourceWave) {
    ZKString* message =
        ZKString::createWithFormatString(ZKLocalizedString("Saving melody definition of %s failed.", "SourceWave"),
                                         sourceWave->getSoundFilePath()->getLastPathComponent());
    SXModelServices::get()->ask(ZKLocalizedString("Save", "SourceWave"), explainWriteFailure(message, sourceWave),
                                ZKList::createWithObjects(ZKLocalizedString("OK", "SourceWave")));
}

ZKRef<ZKDictionary> SXSourceWavePool::createEntriesOfSXDFile(SXSourceWave* sourceWave) {
    ZKRef<ZKDictionary> entries = ZKNew<ZKDictionary>();
    // Two bytes, first whether it is detected, then whether it needs checking. readSXDInfo reads
    // them by these places, so their order must stay.
    const uint8_t info[] = {sourceWave->isDetected(), sourceWave->getDetectSoundfileParameters()->needsChecking()};
    entries->setObjectForKey(ZKNumber::createWithInt(sxdVersionNumber), "VRSN"_zk);
    entries->setObjectForKey(ZKData::createWithBytes(info, sizeof info), "INFO"_zk);
    if (isPreferred("SXWritePeriodsToSXD"_zk)) {
        entries->setObjectForKey(sourceWave->createPeriodMarksData(), "PERI"_zk);
        entries->setObjectForKey(SXCreateDataOfTable(sourceWave->getPeriodTable()), "PCCV"_zk);
        entries->setObjectForKey(sourceWave->createNotePitchData(), "NPCH"_zk);
    }
    entries->setObjectForKey(createBigEndianData(std::vector{sourceWave->getSoundChecksum()}), "CSUM"_zk);
    entries->setObjectForKey(createBigEndianData(sourceWave->_formerSoundChecksums), "FSUM"_zk);
    // Both lists are written only when they say more: NSUM if it differs from FSUM, NWSM if at
    // least one number isn't zero. Then NWSM has its zeros, too, as in {0, 5}, so that each number
    // stays in the place of its sound.
    const std::vector<uint32_t> checksums = getNumbers(sourceWave->_formerSoundsOfNotes, &SXSoundIdentity::checksum);
    if (checksums != sourceWave->_formerSoundChecksums)
        entries->setObjectForKey(createBigEndianData(checksums), "NSUM"_zk);
    const std::vector<uint32_t> contentChecksums =
        getNumbers(sourceWave->_formerSoundsOfNotes, &SXSoundIdentity::contentChecksum);
    if (std::ranges::any_of(contentChecksums, std::identity()))
        entries->setObjectForKey(createBigEndianData(contentChecksums), "NWSM"_zk);
    // Zero means that the content hasn't been read yet. The result stays on the wave, so later
    // saves needn't go through the sound again.
    if (sourceWave->_soundContent.checksum == 0 && sourceWave->_soundFile)
        sourceWave->_soundContent = SXSoundContent::read(sourceWave->_soundFile);
    entries->setObjectForKey(createBigEndianData(sourceWave->_soundContent.getNumbersForAnalysis()), "WSUM"_zk);
    if (!sourceWave->_formerSampleCounts.empty())
        entries->setObjectForKey(createBigEndianData(sourceWave->_formerSampleCounts), "FLEN"_zk);
    if (sourceWave->isDetecting()) // nobody has corrected it yet
        entries->setObjectForKey(ZKNumber::createWithInt(1), "AUTO"_zk);
    if (sourceWave->_isRendered) // nor this one, which was made of the notes of a song
        entries->setObjectForKey(ZKNumber::createWithInt(1), "EXPT"_zk);
    double timeOffset = 0;
    ZKList* song = sourceWave->createMidiTracks(&timeOffset);
    // A wave that isn't detected and has no notes gets no MIDI entry at all, which tells it from
    // one that was detected and found empty.
    if (!song && sourceWave->isDetected()) // whoever reads the notes sees that there are none
        song = createEmptySong();
    if (song) {
        entries->setObjectForKey(SXMidiFile::createDataWithTracks(song), "MIDI"_zk);
        entries->setObjectForKey(createBigEndianData(timeOffset), "MITO"_zk);
    }
    // The wave itself is the entry, and it is archived when the file is written. That is why
    // callers set the save count before and put it back only afterwards.
    entries->setObjectForKey(sourceWave, "DATA"_zk);
    return entries;
}

// Opens the sound only for as long as the writing takes. If that fails, writeSXDFile leaves the
// wave among the unwritten ones.
void SXSourceWavePool::rewriteSXDFile(ZKFilePath* soundFilePath) {
    SXSourceWave* sourceWave = findOrMakeSourceWave(nullptr, nullptr, soundFilePath);
    if (!sourceWave)
        return;
    writeSXDFile(sourceWave);
    removeSourceWaveIfUnused(sourceWave);
}

bool SXSourceWavePool::hasUnwrittenAnalysis(ZKFilePath* soundFilePath) {
    return getSourceWaveForPath(_unwrittenSourceWaves, soundFilePath) != nullptr;
}

void SXSourceWavePool::forgetUnwrittenAnalysis(SXSourceWave* sourceWave) {
    // As long as changes are pending the entry stays, as it is what leads from the path to them.
    if (!sourceWave->_needsSXDWrite)
        _unwrittenSourceWaves->removeObject(sourceWave);
}

// -- Reading

SXSourceWave* SXSourceWavePool::readSXDFile(ZKString* fileArchiveIdentifier, ZKFilePath* sxdFilePath,
                                            ZKFilePath* soundFilePath) {
    SXModelServices::get()->showProgress(ZKString::createWithFormatString(ZKLocalizedString("Reading %@", "SourceWave"),
                                                                          sxdFilePath->getLastPathComponent()));
    const std::optional<platform::FileVersion> version = getVersion(sxdFilePath); // somebody may save it meanwhile
    SXSourceWave* sourceWave = readAnalysis(soundFilePath, [&] {
        SXSourceWave* decoded = decodeSXDFile(sxdFilePath);
        if (decoded)
            readSoundChecksums(decoded, sxdFilePath);
        return decoded;
    });
    // The version taken before the reading is used. If the file was saved in between, the next
    // comparison finds a difference instead of taking the newer file for the one in memory.
    if (sourceWave && !sourceWave->_sxdFileVersion)
        sourceWave->_sxdFileVersion = version;
    if (sourceWave && sourceWave->_soundFile)
        sourceWave->_soundContent = SXSoundContent::readFromAnalysis(sxdFilePath, sourceWave->_soundFile);
    return sourceWave;
}

SXSourceWave* SXSourceWavePool::readAnalysis(ZKFilePath* soundFilePath, const std::function<SXSourceWave*()>& decode) {
    // The path is shared by all waves and calls can be nested, as when takeAnalysisOfFile reads
    // through readSXDFile. So the former path is put back on every way out, also after an
    // exception.
    const ZKRef<ZKFilePath> formerPath = SXSourceWave::getCurrentReadPath();
    SXSourceWave::setCurrentReadPath(soundFilePath);
    const ZKScopeExit endOfReading([&] { SXSourceWave::setCurrentReadPath(formerPath); });

    SXSourceWave* sourceWave = nullptr;
    try {
        sourceWave = decode();
    } catch (ZKException* exception) {
        // Only the user's refusal is passed on to the caller. Other exceptions are logged and end
        // as a null result. The refusal comes before the wave is decoded, so there is nothing to
        // take out of the pool.
        if (exception->hasName("SXUserCancelException"))
            throw;
        exception->log();
    }
    if (sourceWave)
        sourceWave->setFileArchiveIdentifier(getFileArchiveIdentifierForPath(soundFilePath));
    else
        forgetSourceWaveOfPath(soundFilePath);
    return sourceWave;
}

/// Of a sound that is open, and stays so with the analysis that it has.
void SXSourceWavePool::readAnalysisBeside(SXSourceWave* present, const std::function<SXSourceWave*()>& decode,
                                          const std::function<void(SXSourceWave*)>& use) {
    // Runs on every way out, so the open wave returns to the pool also if the reading fails or the
    // user refuses it.
    const ZKScopeExit end([&] { addSourceWave(present); });
    // It must be out of the pool for another reason as well: after a failed reading, readAnalysis
    // removes whatever wave is registered for the path, and that would be the open one.
    forgetPathsOfSourceWave(present); // the other one joins the pool under its path
    const ZKRef<SXSourceWave> other = readAnalysis(present->getSoundFilePath(), decode);
    if (!other)
        return;
    use(other);
    // Has to leave before the open wave is added again at the end, as both have the same path.
    removeSourceWave(other);
}

/// For one that only a document has. It takes the place of the one that lies beside the sound, unless that was saved
/// later, by the same user as far as we know: his corrections are in it. Where somebody plays the sound and has
/// corrected it, his analysis stays.
void SXSourceWavePool::takeAnalysis(const AnalysisOfDocument& analysis) {
    ZKFilePath* soundFilePath = analysis.soundFilePath;
    const ZKRef<SXSourceWave> present = findOpenSourceWave(soundFilePath);
    // A wave that is in the pool but neither has segments nor is kept doesn't count as used, so
    // even its pending changes give way to the analysis of the document.
    const bool isUsed = present && (present->getWaveSegments()->getCount() > 0 || isKeptSourceWave(present));
    const auto decode = [&] { return ZKCast<SXSourceWave>(createUnarchiver()->getRootObjectForData(analysis.data)); };
    if (isUsed && present->needsSXDWrite())
        return preferToAnalysis(present, decode);
    ZKRef<SXSourceWave> sourceWave;
    bool isFileOfOthers = analysis.isChosen;
    const auto takeIfLater = [&](SXSourceWave* stored) {
        // With 5 here and 4 in the document, the present analysis stays; with 5 in both, that of
        // the document is taken. The counts don't matter for a sound in _firstDetectedFiles or for
        // a wave with pending changes.
        const bool isEarlier = !_firstDetectedFiles->containsObject(soundFilePath) && !present->needsSXDWrite() &&
                               present->getSaveCount() > stored->getSaveCount();
        if (isEarlier && !analysis.isChosen && !analysis.isOfReader)
            return;
        isFileOfOthers = isFileOfOthers || isEarlier;
        // The contents move into the open wave instead of replacing the object, so whoever holds
        // it sees the new analysis.
        present->takeAnalysisOf(stored);
        sourceWave = present;
    };
    if (present)
        readAnalysisBeside(present, decode, takeIfLater);
    else
        sourceWave = readAnalysis(soundFilePath, decode);
    // Either the reading failed or the present analysis was the later one. Nothing has been
    // changed then.
    if (!sourceWave)
        return;
    if (_firstDetectedFiles->containsObject(soundFilePath))
        _firstDetectedFiles->removeObject(soundFilePath);
    sourceWave->_needsSXDWrite = true;
    // With the empty version, a file that lies there counts as saved by others, so it isn't
    // replaced before askToReplaceSXDFile has asked.
    if (isFileOfOthers)
        sourceWave->_sxdFileVersion = platform::FileVersion(); // not the one that this analysis was read from
    // The choice was made against the file as it is now, so that is noted as left to others until
    // somebody saves it again.
    if (analysis.isChosen)
        sourceWave->_sxdFileLeftToOthers = getVersionOfAnalysis(getSXDFilePath(soundFilePath));
    setSourceWaveForPath(_unwrittenSourceWaves, sourceWave, soundFilePath);
    SXModelServices::get()->analysisOfDocumentsDidChange(sourceWave, nullptr);
}

/// The sound may have been replaced, too: then that analysis is of no use for the one that is open.
void SXSourceWavePool::takeAnalysisOfFile(SXSourceWave* present) {
    ZKFilePath* soundFilePath = present->getSoundFilePath();
    const auto read = [&] { return readSXDFile(nullptr, getSXDFilePath(soundFilePath), soundFilePath); };
    const auto takeIfFitting = [present](SXSourceWave* stored) {
        // If the sounds don't fit, the known version stays as well, and the file goes on counting
        // as somebody else's.
        if (!stored->getSoundIdentity().mayBe(present->getSoundIdentity()))
            return;
        present->takeAnalysisOf(stored);
        present->_sxdFileVersion = stored->_sxdFileVersion;
        present->_needsSXDWrite = false;
    };
    try {
        readAnalysisBeside(present, read, takeIfFitting);
    } catch (ZKException* exception) {
        exception->log(); // the user doesn't want to read it
    }
}

SXSourceWave* SXSourceWavePool::decodeSXDFile(ZKFilePath* sxdFilePath) {
    const ZKRef<ZKUnarchiver> unarchiver = createUnarchiver();
    if (!unarchiver->isArchiveFile(sxdFilePath)) // the bare archive, as early versions wrote it
        return ZKCast<SXSourceWave>(unarchiver->decodeRootObjectFromFile(sxdFilePath));

    ZKNumber* version =
        unarchiver->hasChunk(sxdFilePath, "VRSN"_zk) ? unarchiver->getNumberForChunk("VRSN"_zk, sxdFilePath) : nullptr;
    const auto askToOpen = [path = ZKRef<ZKFilePath>(sxdFilePath)] {
        return SXModelServices::get()->askToOpenNewerSXDFile(path);
    };
    // Asked before DATA is decoded, so a refusal leaves no wave behind. A file without a version
    // entry is read without a question.
    if (version && version->getIntValue() > sxdVersionNumber &&
        _readingQuestions.ask(sxdFilePath->getPosixPath()->getUTF8String(), askToOpen) != 0)
        ZKRaiseExceptionWithName("SXUserCancelException");
    return ZKCast<SXSourceWave>(unarchiver->decodeObjectForChunk("DATA"_zk, sxdFilePath));
}

// These entries take precedence over what came with the decoded wave. Only the sample counts are
// merged: those that the wave knows already are skipped, so that they don't pile up.
void SXSourceWavePool::readSoundChecksums(SXSourceWave* sourceWave, ZKFilePath* sxdFilePath) {
    sourceWave->_soundChecksum = SXReadSoundChecksum(sxdFilePath);
    sourceWave->_formerSoundChecksums = SXReadFormerSoundChecksums(sxdFilePath);
    sourceWave->_formerSoundsOfNotes = SXReadFormerSoundsOfNotes(sxdFilePath);
    for (const uint32_t sampleCount : SXReadFormerSampleCounts(sxdFilePath))
        if (!sourceWave->hadSampleCount(static_cast<int32_t>(sampleCount)))
            sourceWave->_formerSampleCounts.push_back(sampleCount);
}

/// A wave may have joined the pool before the rest of its file turned out to be damaged.
void SXSourceWavePool::forgetSourceWaveOfPath(ZKFilePath* soundFilePath) {
    ZKDictionary* sourceWaves = getSourceWaveDictionaryForPath(soundFilePath);
    if (auto* sourceWave = sourceWaves->getObjectForKey<SXSourceWave>(soundFilePath))
        removeSourceWave(sourceWave);
}

// Returns 0 if the flags can be relied on and 1 if there is no sound file or its wave can't be
// made. Until something better is known, the sound counts as not detected and in need of checking.
// needsChecking may be null, isDetected may not.
int32_t SXSourceWavePool::readSXDInfo(ZKString* fileArchiveIdentifier, ZKFilePath* soundFilePath, bool* isDetected,
                                      bool* needsChecking) {
    bool ignored;
    needsChecking = needsChecking ? needsChecking : &ignored;
    *isDetected = false;
    *needsChecking = true;
    if (!soundFilePath || !soundFilePath->isFile())
        return 1;
    // Comes before the file, as the flags in memory are newer than those on disk.
    if (const SXSourceWave* unwritten = getSourceWaveForPath(_unwrittenSourceWaves, soundFilePath)) {
        *isDetected = unwritten->isDetected();
        *needsChecking = unwritten->getDetectSoundfileParameters()->needsChecking();
        return 0;
    }
    ZKFilePath* sxdFilePath = getSXDFilePath(soundFilePath);
    // A sound without an analysis is no error: the defaults describe it.
    if (!SXIsAnalysisThere(sxdFilePath))
        return 0;

    const ZKRef<ZKUnarchiver> unarchiver = ZKNew<ZKUnarchiver>();
    ZKData* info =
        unarchiver->hasChunk(sxdFilePath, "INFO"_zk) ? unarchiver->getDataForChunk("INFO"_zk, sxdFilePath) : nullptr;
    if (info && info->getLength() >= 2) {
        const ZKLockedBytes flags(info);
        *isDetected = flags.data()[0] != 0;
        *needsChecking = flags.data()[1] != 0;
        return 0;
    }
    // Without a usable INFO entry the whole analysis has to be loaded, which takes longer than
    // reading two bytes.
    SXSourceWave* sourceWave = findOrMakeSourceWave(nullptr, fileArchiveIdentifier, soundFilePath);
    if (!sourceWave)
        return 1;
    *isDetected = sourceWave->isDetected();
    *needsChecking = sourceWave->getDetectSoundfileParameters()->needsChecking();
    removeSourceWaveIfUnused(sourceWave);
    return 0;
}

ZKData* SXSourceWavePool::createMIDIFileData(ZKString* fileArchiveIdentifier, ZKFilePath* soundFilePath,
                                             double* timeOffset) {
    SXSourceWave* sourceWave = findOrMakeSourceWave(nullptr, fileArchiveIdentifier, soundFilePath);
    if (!sourceWave)
        return nullptr;
    // The data has to be made before the wave is given back, as the pool may drop it then.
    ZKData* data = SXMidiFile::createDataWithTracks(sourceWave->createMidiTracks(timeOffset));
    removeSourceWaveIfUnused(sourceWave);
    return data;
}

ZKFilePath* SXSourceWavePool::findSoundFileForSXDFile(ZKFilePath* sxdFilePath) {
    ZKString* name = sxdFilePath->getLastPathComponentWithoutExtension();
    ZKAssertNamed(name, "sourceWaveFilePath->getPosixPath()->getLastPathComponent()");
    ZKList* soundFileTypes = ZKSoundFile::getWritableFileTypes();
    ZKFilePath* directory = sxdFilePath->getDirectory();
    for (ZKFilePath* path : ZKEach<ZKFilePath>(directory ? directory->getDirectoryContent() : nullptr)) {
        // For "a.wav.sxd" the name is "a.wav", which is compared with the whole file name
        // including its extension. The type has to be a writable one as well, and the first match
        // is returned.
        if (name->isEqual(path->getLastPathComponent()) && soundFileTypes->containsObject(path->getFileType()))
            return path;
    }
    return nullptr;
}
