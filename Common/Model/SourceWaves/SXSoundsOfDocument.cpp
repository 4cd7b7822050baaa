#include "Common/Model/SXModelServices.h"
#include "Common/Model/SourceWaves/SXFormerSound.h"
#include "Common/Model/SourceWaves/SXOtherAnalysis.h"
#include "Common/Model/SourceWaves/SXSoundChecksum.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Platform/AtomicFile.h"
#include "Platform/Errors.h"
#include "Platform/OwnFiles.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Archives/ZKArchiver.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Files/ZKFileVersion.h"
#include "ZKFoundation/Files/ZKLostDisk.h"
#include "ZKFoundation/Files/ZKSameFile.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>
#include <system_error>
#include <vector>

// What a document stores of its sounds beside their references: how long they are, what tells them from others of the
// same length, and the analyses that no file has.

namespace {

ZKString* getSampleCountsKey() { return "SXSampleCounts"_zk; }     // by the keys of the sounds
ZKString* getChecksumsKey() { return "SXSoundChecksums"_zk; }      // likewise, of the sounds that were analysed
ZKString* getPitchChecksumsKey() { return "SXPitchChecksums"_zk; } // likewise, of their analyses
ZKString* getAnalysesKey() { return "SXAnalyses"_zk; }             // a list, with an entry for each

void store(ZKDictionary* documentInfo, ZKString* key, ZKObject* value, bool isEmpty) {
    if (isEmpty)
        documentInfo->removeObjectForKey(key);
    else
        documentInfo->setObjectForKey(value, key);
}

/// Null where the document doesn't know it.
ZKNumber* getNumber(ZKDictionary* documentInfo, ZKString* key, ZKString* path) {
    auto* numbers = documentInfo->getObjectForKey<ZKDictionary>(key);
    return numbers ? numbers->getObjectForKey<ZKNumber>(path) : nullptr;
}

/// 0 in documents of earlier versions.
uint32_t getChecksum(ZKDictionary* documentInfo, ZKString* path, ZKString* key = getChecksumsKey()) {
    const ZKNumber* checksum = getNumber(documentInfo, key, path);
    return checksum ? static_cast<uint32_t>(checksum->getIntValue()) : 0;
}

/// Among the checksums, which earlier versions write anew as a whole. No sound has such a path.
ZKString* getKeyOfContent(ZKString* path) { return ZKString::createWithFormat("%@/all samples", path); }

/// What an earlier version has not kept is 0.
SXSoundOfNotes getSound(ZKDictionary* documentInfo, ZKString* path) {
    const ZKNumber* count = getNumber(documentInfo, getSampleCountsKey(), path);
    return {{getChecksum(documentInfo, path), getChecksum(documentInfo, getKeyOfContent(path))},
            count ? count->getIntValue() : 0};
}

/// As far as the document knows.
bool hasOtherLength(const SXSourceWave* sourceWave, ZKString* path, ZKDictionary* documentInfo) {
    const ZKNumber* count = getNumber(documentInfo, getSampleCountsKey(), path);
    return count && sourceWave && !sourceWave->hadSampleCount(count->getIntValue());
}

ZKNumber* createNumber(uint32_t checksum) { return ZKNumber::createWithInt(static_cast<int32_t>(checksum)); }

bool areEqual(ZKString* text, ZKString* other) { return text == other || (text && other && text->isEqual(other)); }

/// For want of a right, and not of room.
bool isOnlyRead(ZKFilePath* path) {
    if (!path || platform::AtomicFile(path->getPosixPath()->getUTF8String()))
        return false;
    const auto reason = static_cast<std::errc>(platform::lastError());
    return reason == std::errc::permission_denied || reason == std::errc::operation_not_permitted ||
           reason == std::errc::read_only_file_system;
}

} // namespace

// -- Writing

/// Earlier versions know only the sounds outside of archives, by the paths of their references.
ZKString* SXSourceWavePool::getKeyOfSound(ZKString* path, ZKString* fileArchiveIdentifier) {
    return fileArchiveIdentifier ? ZKString::createWithFormat("%@:%@", fileArchiveIdentifier, path) : path;
}

void SXSourceWavePool::storeSoundsOfDocument(ZKDictionary* documentInfo, ZKList* sourceWaves) {
    const ZKRef<ZKDictionary> sampleCounts = ZKNew<ZKDictionary>();
    const ZKRef<ZKDictionary> checksums = ZKNew<ZKDictionary>();
    const ZKRef<ZKDictionary> pitchChecksums = ZKNew<ZKDictionary>();
    for (SXSourceWave* sourceWave : ZKEach<SXSourceWave>(sourceWaves)) {
        ZKString* identifier = sourceWave->getFileArchiveIdentifier();
        if (!sourceWave->getReferencePath() || (identifier && !_isInteractive))
            continue;
        ZKString* path = getKeyOfSound(sourceWave->getReferencePath(), identifier);
        const bool isFormer = sourceWave->_soundOfDocument.checksum != 0;
        const SXSoundOfNotes sound = isFormer ? sourceWave->_soundOfDocument : sourceWave->getKnownSound();
        sampleCounts->setObjectForKey(ZKNumber::createWithInt(sound.sampleCount), path);
        if (sound.checksum != 0)
            checksums->setObjectForKey(createNumber(sound.checksum), path);
        if (sound.contentChecksum != 0)
            checksums->setObjectForKey(createNumber(sound.contentChecksum), getKeyOfContent(path));
        if (!isFormer) // otherwise the user is asked for the new notes when he opens it
            pitchChecksums->setObjectForKey(createNumber(SXCalcPitchChecksum(sourceWave)), path);
    }
    store(documentInfo, getSampleCountsKey(), sampleCounts, sampleCounts->getCount() == 0);
    store(documentInfo, getChecksumsKey(), checksums, checksums->getCount() == 0);
    store(documentInfo, getPitchChecksumsKey(), pitchChecksums, pitchChecksums->getCount() == 0);

    // Only for the user's documents: nobody reads them where he may not be asked.
    const ZKRef<ZKList> analyses = ZKNew<ZKList>();
    const ZKRef<ZKList> formerAnalyses = documentInfo->getObjectForKey<ZKList>(getAnalysesKey());
    for (SXSourceWave* sourceWave : ZKEach<SXSourceWave>(_isInteractive ? sourceWaves : nullptr))
        if (const ZKRef<ZKDictionary> entry = createEntryOfAnalysis(sourceWave, formerAnalyses))
            analyses->addObject(entry);
    store(documentInfo, getAnalysesKey(), analyses, analyses->getCount() == 0);
}

/// A library's sound, or one on a disk that is only read.
bool SXSourceWavePool::isAnalysisOnlyInMemory(SXSourceWave* sourceWave) {
    if (sourceWave->_copyOfDocument)
        return !sourceWave->_hasCopyAnalysis;
    return sourceWave->needsSXDWrite() &&
           (!canWriteSXDFile(sourceWave) || hasUnwrittenAnalysis(sourceWave->getSoundFilePath()));
}

/// Null for an analysis that lies beside its sound. While another document plays a library's sound with the library's
/// own analysis, this one keeps the entry that it had.
ZKRef<ZKDictionary> SXSourceWavePool::createEntryOfAnalysis(SXSourceWave* sourceWave, ZKList* formerEntries) {
    ZKString* path = sourceWave->getReferencePath();
    ZKString* identifier = sourceWave->getFileArchiveIdentifier();
    if (!isAnalysisOnlyInMemory(sourceWave)) {
        for (ZKDictionary* entry : ZKEach<ZKDictionary>(canWriteSXDFile(sourceWave) ? nullptr : formerEntries))
            if (areEqual(entry->getObjectForKey<ZKString>("path"_zk), path) &&
                areEqual(entry->getObjectForKey<ZKString>("identifier"_zk), identifier))
                return entry;
        return nullptr;
    }
    ZKData* analysis = ZKNew<ZKArchiver>()->getDataForRootObject(sourceWave);
    if (!path || !analysis)
        return nullptr;
    ZKRef<ZKDictionary> entry = ZKNew<ZKDictionary>();
    entry->setObjectForKey(path, "path"_zk);
    if (identifier)
        entry->setObjectForKey(identifier->getImmutableString(), "identifier"_zk);
    entry->setObjectForKey(analysis, "analysis"_zk);
    const bool isAway = sourceWave->_sxdFileLeftToOthers && isSoundFileMissing(sourceWave);
    if (canWriteSXDFile(sourceWave) && (isSXDFileSavedByOthers(sourceWave) || isAway)) // and nothing is to be replaced
        entry->setObjectForKey(ZKNumber::createWithBool(true), "isChosen"_zk);
    ZKFilePath* soundFilePath = sourceWave->getSoundFilePath();
    // Who has locked his own disk corrects the sound later himself.
    if (canWriteSXDFile(sourceWave) && !isSoundFileMissing(sourceWave) && isOnlyRead(getSXDFilePath(soundFilePath)) &&
        !platform::isFileOfUser(soundFilePath->getPosixPath()->getUTF8String()))
        entry->setObjectForKey(ZKNumber::createWithBool(true), "isOfReader"_zk);
    return entry;
}

// -- Reading

namespace {

/// Another sound's says nothing: the user may have kept his notes for it.
bool isOtherAnalysisOfSound(SXSourceWave* sourceWave, ZKString* path, ZKDictionary* documentInfo) {
    const SXSoundIdentity sound = getSound(documentInfo, path);
    const uint32_t pitchChecksum = getChecksum(documentInfo, path, getPitchChecksumsKey());
    return sound.checksum != 0 && pitchChecksum != 0 && sound.mayBe(sourceWave->getSoundIdentity()) &&
           pitchChecksum != SXCalcPitchChecksum(sourceWave);
}

void rememberOtherAnalyses(ZKCoder* coder, ZKDictionary* soundFiles, ZKDictionary* documentInfo) {
    for (ZKString* path : ZKEach<ZKString>(soundFiles->getKeys())) {
        auto* file = soundFiles->getObjectForKey<ZKFilePath>(path);
        SXSourceWave* sourceWave = SXSourceWavePool::getSharedPool()->findOpenSourceWave(file);
        if (sourceWave && isOtherAnalysisOfSound(sourceWave, path, documentInfo))
            SXRememberOtherAnalysis(coder, sourceWave);
    }
}

} // namespace

void SXSourceWavePool::checkSoundsOfDocument(ZKCoder* coder, ZKDictionary* documentInfo) {
    if (!_readingQuestions.isReading())
        return;
    const ZKRef<ZKDictionary> soundFiles = coder->getUserInfo()->getObjectForKey<ZKDictionary>("SoundFiles"_zk);
    if (soundFiles)
        checkFoundSoundFiles(soundFiles, documentInfo);
    takeLaterAnalyses(coder->getUserInfo()->getObjectForKey<ZKList>("LaterAnalyses"_zk));
    if (isInteractive())
        takeAnalysesOfDocument(soundFiles, documentInfo->getObjectForKey<ZKList>(getAnalysesKey()));
    if (soundFiles)
        rememberOtherAnalyses(coder, soundFiles, documentInfo);
}

/// Another document plays these sounds, and its notes follow. With the earlier analysis those of this one would sound
/// wrong.
void SXSourceWavePool::takeLaterAnalyses(ZKList* sourceWaves) {
    if (!sourceWaves)
        return;
    _readingQuestions.ask("later analyses", [this, waves = ZKRef<ZKList>(sourceWaves)] {
        for (SXSourceWave* sourceWave : ZKEach<SXSourceWave>(waves))
            if (_sourceWaves->containsObjectIdenticalTo(sourceWave)) // otherwise its file is read anyway
                takeAnalysisOfFile(sourceWave);
        return 0;
    });
}

/// Their sounds are open by now with the analyses that lie beside them.
void SXSourceWavePool::takeAnalysesOfDocument(ZKDictionary* soundFiles, ZKList* entries) {
    std::vector<AnalysisOfDocument> analyses; // the lists themselves go with this reading
    for (ZKDictionary* entry : ZKEach<ZKDictionary>(entries)) {
        auto* path = entry->getObjectForKey<ZKString>("path"_zk);
        auto* data = entry->getObjectForKey<ZKData>("analysis"_zk);
        ZKString* key = path ? getKeyOfSound(path, entry->getObjectForKey<ZKString>("identifier"_zk)) : nullptr;
        auto* soundFilePath = key && soundFiles ? soundFiles->getObjectForKey<ZKFilePath>(key) : nullptr;
        if (soundFilePath && data)
            analyses.push_back(
                {soundFilePath, data, entry->containsKey("isChosen"_zk), entry->containsKey("isOfReader"_zk)});
    }
    if (analyses.empty())
        return;
    _readingQuestions.ask("analyses of the document", [this, analyses] {
        for (const AnalysisOfDocument& analysis : analyses)
            takeAnalysis(analysis);
        return 0;
    });
}

namespace {

/// Whether the document was saved with that sound, and with the pitches that the wave has.
bool isSavedWithPitches(SXSourceWave* sourceWave, uint32_t soundChecksum, ZKString* path, ZKDictionary* documentInfo) {
    return soundChecksum != 0 && soundChecksum == getChecksum(documentInfo, path) &&
           getChecksum(documentInfo, path, getPitchChecksumsKey()) == SXCalcPitchChecksum(sourceWave);
}

/// Of a later one, a single note may be new.
bool isWrittenBefore(ZKSoundFile* soundFile, ZKString* document) {
    const auto version = document ? ZKGetFileVersion(ZKFilePath::createWithPosixPath(document)) : std::nullopt;
    return version && SXGetTimeOfWriting(soundFile) <= version->modified;
}

} // namespace

/// Somebody else may have kept them for a sound of his, and his analysis was brought here. Where the document knows
/// them with the sound that lies here, nothing has changed.
void SXSourceWavePool::checkKeptNotes(SXSourceWave* sourceWave, ZKString* path, ZKDictionary* documentInfo) {
    const uint32_t checksum = isInteractive() && sourceWave ? sourceWave->findSoundOfKeptNotes() : 0;
    if (checksum == 0)
        return;
    if (isSavedWithPitches(sourceWave, checksum, path, documentInfo) &&
        isWrittenBefore(sourceWave->getSoundFile(), _currentDocumentPath))
        sourceWave->takeChecksumsOfSound();
    else
        askIfSoundHasChanged(sourceWave, nullptr);
}

/// The search goes by names, and many sounds are called "01.wav".
void SXSourceWavePool::checkFoundSoundFiles(ZKDictionary* soundFiles, ZKDictionary* documentInfo) {
    const auto isFoundBySearch = [this](ZKString* path) {
        return _locatedFiles->containsKey(path) && !_chosenSoundFilePaths->containsObject(path);
    };
    for (ZKString* path : ZKEach<ZKString>(soundFiles->getKeys()))
        checkKeptNotes(findSourceWave(soundFiles->getObjectForKey<ZKFilePath>(path)), path, documentInfo);
    const ZKRef<ZKList> usedFiles = ZKNew<ZKList>();
    for (const bool isSearched : {false, true}) {
        for (ZKString* path : ZKEach<ZKString>(soundFiles->getKeys())) {
            auto* file = soundFiles->getObjectForKey<ZKFilePath>(path);
            if (isFoundBySearch(path) != isSearched)
                continue;
            if (!isSearched) {
                if (isOutsideFileArchive(file)) {
                    refuseFileBesideDocument(file, path, documentInfo);
                    refuseFileOfNamesake(file, path, documentInfo);
                }
                askForNewNotes(findSourceWave(file), path, documentInfo);
            } else if (isInteractive() &&
                       (containsFile(usedFiles, file) || hasOtherLength(findSourceWave(file), path, documentInfo))) {
                refuseFoundFile(file, path);
            }
            usedFiles->addObject(file);
        }
    }
}

namespace {

enum NotesOfOtherSound : int32_t { KeepNotes, TakeNewNotes, UseFormerSound };

/// `former` may be null.
NotesOfOtherSound askForNotesOfOtherSound(ZKString* message, ZKFilePath* present, ZKFilePath* former) {
    ZKList* buttons = ZKList::createWithObjects(ZKLocalizedString("Keep Notes", "SourceWave"),
                                                ZKLocalizedString("Take New Notes", "SourceWave"));
    if (former) {
        buttons->addObject(ZKLocalizedString("Use Former Sound", "SourceWave"));
        ZKFilePath* folder = former->getDirectory();
        ZKString* name = former->getLastPathComponent();
        if (!folder->isEqual(present->getDirectory()))
            name = folder->getLastPathComponent()->getStringByAppendingPathComponent(name);
        message = ZKString::createWithFormat(
            "%@ %@", message,
            ZKString::createWithFormatString(ZKLocalizedString("The former sound is called \"%@\" now.", "SourceWave"),
                                             name));
    }
    return static_cast<NotesOfOtherSound>(
        SXModelServices::get()->ask(ZKLocalizedString("Open Arrangement", "SourceWave"), message, buttons));
}

} // namespace

/// A sound that is where it was may have been replaced by a longer or a shorter one, and detected, while another
/// document was open, or was brought here with its analysis. For a missing one, the user may choose its next version.
/// All may be as long as before.
void SXSourceWavePool::askForNewNotes(SXSourceWave* sourceWave, ZKString* path, ZKDictionary* documentInfo) {
    if (!isInteractive() || !sourceWave || isDetectedAnew(sourceWave))
        return;
    const bool isChosen = _locatedFiles->containsKey(path) && _chosenSoundFilePaths->containsObject(path);
    const SXSoundOfNotes saved = getSound(documentInfo, path);
    ZKFilePath* soundFilePath = sourceWave->getSoundFilePath(); // by which another song may have opened it
    const bool hasNewAnalysis =
        !isOutsideFileArchive(soundFilePath) || _readingQuestions.isAnswered(getKeyOfNewDetection(soundFilePath));
    const bool isOther =
        saved.checksum != 0 && !(isChosen || hasNewAnalysis ? saved.mayBe(sourceWave->getSoundIdentity())
                                                            : sourceWave->mayHaveNotesOfSound(saved));
    if (!isOther && !hasOtherLength(sourceWave, path, documentInfo))
        return;
    const bool wasSavedWithItsSound = getNumber(documentInfo, getPitchChecksumsKey(), path); // and not after it changed
    const char* format = isChosen ? "Sound File %@ differs from the one that this arrangement was saved with."
                         : wasSavedWithItsSound
                             ? "Sound File %@ has changed since this arrangement was saved."
                             : "Sound File %@ has changed since the notes of this arrangement were detected.";
    const ZKRef<ZKString> message = tellWhatNewNotesLose(ZKString::createWithFormatString(
        ZKLocalizedString(format, "SourceWave"), soundFilePath->getLastPathComponent()));
    const auto ask = [this, file = ZKRef<ZKFilePath>(soundFilePath), stored = ZKRef<ZKString>(path), message,
                      formerSound = isChosen || !isOutsideFileArchive(soundFilePath) ? SXSoundOfNotes() : saved] {
        const ZKRef<ZKFilePath> former = formerSound.checksum != 0 ? SXFindFormerSound(file, formerSound) : nullptr;
        const NotesOfOtherSound answer = askForNotesOfOtherSound(message, file, former);
        if (answer == TakeNewNotes) {
            _newSoundFiles->addObject(file);
        } else if (answer == UseFormerSound) {
            SXBringAnalysisOfFormerSound(getSXDFilePath(former), formerSound);
            useOtherFile(former, file->getPosixPath());
        } else {
            _chosenSoundFilePaths->addObjectIfAbsent(stored); // which saving remembers
        }
        return answer;
    };
    // The message has only its name, which others have in other folders.
    ZKString* key = ZKString::createWithFormat("notes of %@", soundFilePath->getPosixPath());
    if (_readingQuestions.ask(key->getUTF8String(), ask) == UseFormerSound)
        readWithoutFile(soundFilePath, soundFilePath->getPosixPath(), [] {});
}

/// In place of the one that lies there. Saving remembers it.
void SXSourceWavePool::useOtherFile(ZKFilePath* soundFilePath, ZKString* place) {
    _locatedFiles->setObjectForKey(soundFilePath, place);
    _chosenSoundFilePaths->addObjectIfAbsent(place);
}

bool SXSourceWavePool::containsFile(ZKList* files, ZKFilePath* file) {
    return std::ranges::any_of(*files,
                               [file](ZKObject* other) { return ZKIsSameFile(file, static_cast<ZKFilePath*>(other)); });
}

namespace {

/// Nobody knows while its disk doesn't answer.
bool isGone(ZKFilePath* path) { return ZKCanLookInto(path->getDirectory()) && !path->isFile(); }

/// The checksum of the sound that lies where it was, if the document means that one, and not the one that lies beside
/// it now. 0 otherwise.
uint32_t findChecksumLeftBehind(ZKString* path, SXSourceWave* beside, ZKDictionary* documentInfo,
                                ZKString* formerDocument) {
    const ZKNumber* count = getNumber(documentInfo, getSampleCountsKey(), path);
    if (!count)
        return 0;
    const uint32_t checksum = getChecksum(documentInfo, path);
    // Without one, what still lies where no document is any more has been left behind.
    const bool mayBeOther = checksum != 0 ? checksum != beside->getSoundChecksum()
                                          : isGone(ZKFilePath::createWithPosixPath(formerDocument));
    if (!mayBeOther && !hasOtherLength(beside, path, documentInfo))
        return 0;
    const ZKRef<ZKSoundFile> former = SXSourceWave::openSoundFileAtPath(ZKFilePath::createWithPosixPath(path));
    const uint32_t formerChecksum = former ? SXCalcSoundChecksum(former) : 0;
    const bool isMeant = formerChecksum != 0 && formerChecksum != beside->getSoundChecksum() &&
                         former->getSampleCount() == count->getIntValue() &&
                         (checksum == 0 || checksum == formerChecksum);
    return isMeant ? formerChecksum : 0;
}

} // namespace

/// A document may have been copied or renamed without its sounds. The folder that has its name now may hold others with
/// their names, as all first takes of a track are called alike.
void SXSourceWavePool::refuseFileBesideDocument(ZKFilePath* soundFilePath, ZKString* path, ZKDictionary* documentInfo) {
    SXSourceWave* beside = findSourceWave(soundFilePath);
    ZKFilePath* former = ZKFilePath::createWithPosixPath(path);
    if (!_storedDocumentPath || !_currentDocumentPath || !beside || !ZKCanLookInto(former->getDirectory()) ||
        !former->isFile() || ZKIsSameFile(former, soundFilePath) ||
        !soundFilePath->getDirectory()->getPosixPath()->isEqual(getSoundFolderOfDocument(_currentDocumentPath)))
        return;
    const uint32_t checksum = findChecksumLeftBehind(path, beside, documentInfo, _storedDocumentPath);
    if (checksum == 0)
        return;
    if (beside->comesFromSound(checksum))
        _chosenSoundFilePaths->addObjectIfAbsent(path); // the user has worked it over for this document
    else
        readWithoutFile(soundFilePath, path, [] {});
}

namespace {

bool isSoundFolder(ZKFilePath* folder) {
    return folder->getPosixPath()->hasSuffix(SXSourceWavePool::getSoundFolderOfDocument(""_zk));
}

/// In the folders that documents have beside this one. Null when it isn't there.
ZKFilePath* findSoundInFoldersBeside(ZKFilePath* folder, ZKString* name, SXSoundOfNotes sound) {
    for (ZKFilePath* other : ZKEach<ZKFilePath>(folder->getDirectory()->getDirectoryContent())) {
        ZKFilePath* file = isSoundFolder(other) ? other->getPathToFileWithName(name) : nullptr;
        if (file && SXIsSound(file, sound))
            return file;
    }
    return nullptr;
}

} // namespace

/// It belongs to another document, which shared it with this one.
bool SXSourceWavePool::isTakenByNamesake(SXSourceWave* sourceWave, ZKString* path, ZKDictionary* documentInfo) const {
    const uint32_t checksum = getChecksum(documentInfo, path);
    const ZKRef<ZKFilePath> folder = sourceWave->getSoundFilePath()->getDirectory();
    return checksum != 0 && !sourceWave->mayComeFromSound(checksum) && _currentDocumentPath && isSoundFolder(folder) &&
           !folder->getPosixPath()->isEqual(getSoundFolderOfDocument(_currentDocumentPath));
}

/// The document may play takes of another one. That was renamed with its sounds, and a new one has its name now, with
/// takes that are called like the former ones.
void SXSourceWavePool::refuseFileOfNamesake(ZKFilePath* soundFilePath, ZKString* path, ZKDictionary* documentInfo) {
    SXSourceWave* there = findSourceWave(soundFilePath);
    if (!there || !isTakenByNamesake(there, path, documentInfo))
        return;
    ZKFilePath* moved = findSoundInFoldersBeside(soundFilePath->getDirectory(), soundFilePath->getLastPathComponent(),
                                                 getSound(documentInfo, path));
    const ZKRef<ZKString> place = soundFilePath->getPosixPath(); // other than the stored one where all has moved
    if (moved)
        readWithoutFile(soundFilePath, place,
                        [this, file = ZKRef<ZKFilePath>(moved), place] { useOtherFile(file, place); });
}

void SXSourceWavePool::refuseFoundFile(ZKFilePath* soundFilePath, ZKString* path) {
    readWithoutFile(soundFilePath, path,
                    [this, file = ZKRef<ZKFilePath>(soundFilePath), missing = ZKRef<ZKString>(path)] {
                        _refusedSoundFiles->addObject(file);
                        _locatedFiles->removeObjectForKey(missing);
                    });
}

/// The reading begins anew once that is noted.
void SXSourceWavePool::readWithoutFile(ZKFilePath* soundFilePath, ZKString* path, const std::function<void()>& note) {
    const auto refuse = [this, file = ZKRef<ZKFilePath>(soundFilePath), note] {
        if (SXSourceWave* sourceWave = findSourceWave(file))
            removeSourceWaveIfUnused(sourceWave);
        note();
        return 0;
    };
    _readingQuestions.ask(getKeyOfRefusal(soundFilePath, path), refuse);
}

std::string SXSourceWavePool::getKeyOfRefusal(ZKFilePath* soundFilePath, ZKString* path) {
    return ZKString::createWithFormat("%@ is not %@", soundFilePath->getPosixPath(), path)->getUTF8String();
}
