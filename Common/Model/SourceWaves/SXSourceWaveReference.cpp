/*
 * A source wave writes its posix path and archive identifier into a document, and the pool finds
 * or opens the wave again when they are read. decodeSourceWaveReference picks the layout by the
 * version of the segment, then takes the path to an archive if there is an identifier, or to the
 * disk if there is none. The search ends in a wave, in a dropped reference, or in an empty one
 * with a failure reason on the coder. Answers of the user stay in collections of the pool, so that
 * further segments of the same sound go by them. What else the reader of the document must know is
 * gathered in the coder's user info.
 */
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/SXModelServices.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/SourceWaves/SXUnreadableSound.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFileArchive.h"
#include "ZKFoundation/Files/ZKFileArchiveFilePath.h"
#include "ZKFoundation/Files/ZKFindFile.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <bit>

// What a wave segment stores of its source wave, and how the wave is found again.

ZKString* SXSourceWave::getReferencePath() {
    ZKFilePath* path = _copyOfDocument ? _copyOfDocument : _soundFilePath;
    // The posix path is made on the first call and then kept, so whoever changes the path behind
    // it has to clear _soundFilePosixPath, as setCopyOfDocument does.
    if (!_soundFilePosixPath && path && path->getPosixPath())
        _soundFilePosixPath = path->getPosixPath()->getImmutableString(); // these are decoded first
    return _soundFilePosixPath;
}

// Clearing the kept posix path lets the next reference name the copy, or the sound file itself
// again when the copy is null.
void SXSourceWave::setCopyOfDocument(ZKFilePath* copy, bool hasAnalysis) {
    _copyOfDocument = copy;
    _hasCopyAnalysis = hasAnalysis;
    _soundFilePosixPath = nullptr;
}

// The call of getReferencePath also fills _soundFilePosixPath, which is encoded below. Path and
// identifier must stay in this order, as decodeSourceWaveReference reads them so. Without a path
// both are still written, and the failure is left to the reason on the coder.
void SXSourceWave::encodeReference(ZKCoder* coder) {
    if (!getReferencePath())
        coder->setFailureReason(ZKLocalizedString("Cannot create posix path. Maybe you should remove and '/' and ':' "
                                                  "from your folder and filenames.",
                                                  "SourceWave"));
    coder->encodeObject(_soundFilePosixPath);
    coder->encodeObject(_fileArchiveIdentifier);
}

namespace {

// Tells notes that are to be left out from a failure: no failure reason is set with it, and
// reading can go on.
constexpr SXSourceWaveReference droppedReference{.isDropped = true};

ZKString* formatMessage(const char* format, const auto&... arguments) {
    return ZKString::createWithFormatString(ZKLocalizedString(format, "SourceWave"), arguments...);
}

SXSourceWaveReference fail(ZKCoder* coder, ZKString* reason) {
    coder->setFailureReason(reason);
    return {};
}

/// The path as versions 5 to 9 of a wave segment have it: a number of bytes, and the bytes.
ZKString* decodePathBytes(ZKCoder* coder, bool isUnicode) {
    constexpr int32_t longestPath = 4096;
    const int32_t length = coder->decodeInt();
    // The length is checked before it decides how much memory is taken, as a damaged file may hold
    // anything here. An odd number of bytes can't be UTF-16. The bytes themselves are then left
    // unread.
    if (length <= 0 || length > longestPath || (isUnicode && length % 2 != 0))
        return nullptr;
    // The bytes go into the characters as they are, without swapping, so the machine must have the
    // byte order of the file.
    static_assert(std::endian::native == std::endian::little);
    // The length counts bytes, but the buffer gets that many 16-bit units, which is room enough
    // for both kinds. 10 bytes get a buffer of 20 and become 5 characters of UTF-16, or 10 of a C
    // string.
    std::u16string characters(static_cast<size_t>(length), 0);
    coder->decodeBytes(characters.data(), length);
    return isUnicode ? ZKString::createWithCharacters(characters.data(), length / 2)
                     : ZKString::createWithCStringAndLength(reinterpret_cast<char*>(characters.data()), length);
}

// From version 10 on the path is a string object, in 7 to 9 it is UTF-16 bytes, and in 5 and 6
// plain bytes. An empty path counts as no path, so callers need to test for null alone.
ZKString* decodePath(ZKCoder* coder, int32_t version) {
    ZKString* path = version >= 10 ? coder->decodeObjectOfKind<ZKString>() : decodePathBytes(coder, version >= 7);
    return path && path->getLength() > 0 ? path : nullptr;
}

/// For the reader of the document.
void addToUserInfo(ZKCoder* coder, ZKString* key, ZKObject* object) {
    ZKDictionary* userInfo = coder->getUserInfo();
    // The list is made with its first object. A wave that many segments refer to gets into it
    // once.
    if (!userInfo->getObjectForKey<ZKList>(key))
        userInfo->setObjectForKey(ZKNew<ZKList>(), key);
    userInfo->getObjectForKey<ZKList>(key)->addObjectIfAbsent(object);
}

/// By the path of its reference. Whether it is the first one of that path.
bool addSoundFileToUserInfo(ZKCoder* coder, ZKString* path, ZKFilePath* soundFilePath) {
    ZKDictionary* userInfo = coder->getUserInfo();
    if (!userInfo->getObjectForKey<ZKDictionary>("SoundFiles"_zk))
        userInfo->setObjectForKey(ZKNew<ZKDictionary>(), "SoundFiles"_zk);
    auto* soundFiles = userInfo->getObjectForKey<ZKDictionary>("SoundFiles"_zk);
    // Must be asked before the path is set, or no path would be the first. A later file for the
    // same path takes the place of the earlier one.
    const bool isFirst = !soundFiles->containsKey(path);
    soundFiles->setObjectForKey(soundFilePath, path);
    return isFirst;
}

/// He knows why, and need not be told once more.
SXSourceWaveReference failForUser(ZKCoder* coder, ZKString* reason) {
    // The key in the user info marks the failure as the user's own decision; the reason is set on
    // the coder all the same.
    coder->getUserInfo()->setObjectForKey(ZKNumber::createWithBool(true), "SXUserCanceledKey"_zk);
    return fail(coder, reason);
}

/// The path, and the analysis itself unless the path is enough.
SXSourceWaveReference decodeOldReference(ZKCoder* coder) {
    auto* path = coder->decodeObjectOfKind<ZKFilePath>();
    const bool isPathEnough = coder->decodeBool();
    // The wave follows in the stream just where the flag is false. Decoding it regardless would
    // take the object that comes next.
    auto* sourceWave = isPathEnough ? nullptr : coder->decodeObjectOfKind<SXSourceWave>();
    if (!path || (!sourceWave && !isPathEnough))
        return fail(coder, ZKLocalizedString("Damaged file: Cannot read path of soundfile.", "SourceWave"));
    return {.sourceWave = sourceWave, .oldPath = path};
}

} // namespace

SXSourceWaveReference SXSourceWavePool::decodeSourceWaveReference(ZKCoder* coder) {
    const int32_t version = coder->getVersionForClassname("SXWaveSegment"_zk);
    if (version < 5)
        return decodeOldReference(coder);
    ZKString* path = decodePath(coder, version);
    // The identifier came with version 11; before that a reference leads to the disk.
    ZKString* identifier = version >= 11 ? coder->decodeObjectOfKind<ZKString>() : nullptr;
    if (!path)
        return fail(coder, ZKLocalizedString("Damaged file: Cannot read path of soundfile.", "SourceWave"));
    SXSourceWaveReference reference =
        identifier ? findSourceWaveInArchive(coder, identifier, path) : findSourceWaveOnDisk(coder, path);
    // Set on found, dropped and failed references alike. It is the path as the document has it,
    // not the relocated one.
    reference.storedPath = path;
    reference.fileArchiveIdentifier = identifier;
    return reference;
}

/// Where the user corrects the sound, or has a correction that couldn't be written, his analysis stays.
bool SXSourceWavePool::hasLaterAnalysis(SXSourceWave* sourceWave, int32_t saveCount) {
    // With a save count of 5 in the notes and 3 in the held wave, someone has saved since; with 3
    // and 3 the answer is no at once. The question about the file itself comes last, after the
    // cheaper tests.
    return saveCount > sourceWave->getSaveCount() && !sourceWave->needsSXDWrite() &&
           !sourceWave->getEditedWaveSegment() && isSXDFileSavedByOthers(sourceWave);
}

void SXSourceWavePool::checkSaveCountOfReference(ZKCoder* coder, SXSourceWave* sourceWave, int32_t saveCount) {
    // The wave is merely noted here for the reader of the document; its analysis is left as it is.
    if (hasLaterAnalysis(sourceWave, saveCount))
        addToUserInfo(coder, "LaterAnalyses"_zk, sourceWave);
}

bool SXSourceWavePool::takeLaterAnalysesOfNotes(ZKList* notes) {
    const ZKRef<ZKList> sourceWaves = ZKNew<ZKList>();
    SXForEachRun(notes, [&](SXWaveSegment* segment, ZKList*) {
        SXSourceWave* sourceWave = segment ? segment->getSourceWave() : nullptr;
        // Waves are gathered first and taken together after the run, each of them once, however
        // many segments share it. The result tells whether there were any.
        if (sourceWave && hasLaterAnalysis(sourceWave, segment->getSourceWaveSaveCount()))
            sourceWaves->addObjectIfAbsent(sourceWave);
    });
    takeLaterAnalyses(sourceWaves);
    return sourceWaves->getCount() > 0;
}

SXSourceWave* SXSourceWavePool::findSourceWaveOfOldReference(ZKCoder* coder, ZKFilePath* path,
                                                             SXSourceWave* archivedWave) {
    SXSourceWave* held = findSourceWave(path);
    // The wave that the pool holds wins over the one from the archive. The coder is told of the
    // exchange, so that one sound doesn't end up with two waves.
    if (held && archivedWave && held != archivedWave) {
        coder->setReplacementObjectForDecodedObject(archivedWave, held);
        ZKLog("Loaded source wave replaced by exsisting one.");
    }
    if (held || archivedWave)
        return held ? held : archivedWave;
    // Neither held nor archived, so the path is all there is to go by.
    SXSourceWave* opened = openSourceWave(nullptr, nullptr, path);
    if (!opened)
        coder->setFailureReason(ZKLocalizedString("Missing SXD.", "SourceWave"));
    return opened;
}

// -- In archives

SXSourceWaveReference SXSourceWavePool::findSourceWaveInArchive(ZKCoder* coder, ZKString* identifier, ZKString* path) {
    ZKFileArchive* archive = findRelocatedArchive(identifier);
    // Takes the archive by reference, so the second call below sees the archive that was found
    // after looking again.
    const auto findSound = [&] { return archive ? ZKFindFile(archive->getFilePathForPosixPath(path)) : nullptr; };
    ZKFilePath* soundFilePath = findSound();
    // Archives are looked for once more when the sound isn't there or can't be read, but not for
    // an archive that the user has already dropped, or each of its segments would start the search
    // again.
    if (!(soundFilePath && isSoundFileThere(soundFilePath)) &&
        !_droppedFileArchiveIdentifiers->containsObject(identifier)) {
        SXModelServices::get()->lookForFileArchives();
        archive = findRelocatedArchive(identifier);
        soundFilePath = findSound();
    }
    if (!archive)
        return askToDropArchive(coder, identifier, formatMessage("File archive %@ not registered.", identifier));
    if (!soundFilePath || !soundFilePath->isFile())
        return askToDropArchive(coder, identifier,
                                formatMessage("File archive %@ does not provide %@.", identifier, path));

    // The key is made of path and identifier, as the path alone means something only within its
    // archive.
    if (_readingQuestions.isReading())
        addSoundFileToUserInfo(coder, getKeyOfSound(path, identifier), soundFilePath);
    // Comes before the reading of the analysis, so that a sound that is already open keeps its one
    // wave.
    if (SXSourceWave* held = findSourceWave(soundFilePath))
        return {held};
    ZKFilePath* sxdFilePath = getSXDFilePath(soundFilePath);
    if (SXSourceWave* sourceWave = sxdFilePath ? readSXDFile(identifier, sxdFilePath, soundFilePath) : nullptr)
        return {sourceWave};
    // Unlike on the disk, no analysis is made here for a sound that lacks one. Without a user to
    // ask, it is dropped or fails.
    if (!isInteractive())
        return dropUnreadableSound(coder, soundFilePath);
    ZKString* name = soundFilePath->getLastPathComponent();
    ZKString* problem = getReadingProblem(soundFilePath);
    // No problem with reading the sound means that the fault lies with its analysis, hence the two
    // messages.
    return askToDropArchive(coder, identifier,
                            problem ? formatMessage("Sound file %@ cannot be read: %@.", name, problem)
                                    : formatMessage("The Detection File (.sxd) for Sound File %@ is not valid.", name));
}

// An archive that was dropped before is passed over silently, and _dropsMissingSounds decides
// without a question. Otherwise the user is asked under the identifier, so the answer holds for
// the whole archive and not for one sound.
SXSourceWaveReference SXSourceWavePool::askToDropArchive(ZKCoder* coder, ZKString* identifier, ZKString* message) {
    if (_droppedFileArchiveIdentifiers->containsObject(identifier))
        return droppedReference;
    if (_dropsMissingSounds) {
        ZKLog("%@", message);
        return droppedReference;
    }
    const auto ask = [title = getTitleOfQuestions(), message = ZKRef<ZKString>(message)] {
        ZKList* buttons = ZKList::createWithObjects(ZKLocalizedString("Cancel", "SourceWave"),
                                                    ZKLocalizedString("Drop notes", "SourceWave"));
        return SXModelServices::get()->ask(title, message, buttons);
    };
    // Button 0 is Cancel and 1 is Drop notes; whatever isn't 1 counts as cancelled.
    if (_readingQuestions.ask(identifier->getUTF8String(), ask) != 1)
        return failForUser(coder, message);
    _droppedFileArchiveIdentifiers->addObject(identifier);
    return droppedReference;
}

/// It is there, but it or its analysis can't be read.
SXSourceWaveReference SXSourceWavePool::dropUnreadableSound(ZKCoder* coder, ZKFilePath* soundFilePath) {
    ZKString* problem = getReadingProblem(soundFilePath);
    // The sound can be read and the user has declined a new detection, so this counts as his own
    // decision, even where missing sounds are dropped.
    if (!problem && _readingQuestions.isAnswered(getKeyOfNewDetection(soundFilePath)) &&
        !wantsNewDetection(soundFilePath))
        return failForUser(coder, ZKLocalizedString("Missing SXD.", "SourceWave"));
    if (!_dropsMissingSounds)
        return fail(coder, problem ? formatMessage("Sound file %@ cannot be read: %@.",
                                                   soundFilePath->getLastPathComponent(), problem)
                                   : ZKLocalizedString("Missing SXD.", "SourceWave"));
    ZKLog("Missing SXD of %@", soundFilePath->getPosixPath());
    return droppedReference;
}

// -- On the disk

SXSourceWaveReference SXSourceWavePool::findSourceWaveOnDisk(ZKCoder* coder, ZKString* storedPath) {
    // Kept references are looked up by the stored path, before it is relocated.
    if (_isReadingKeptReferences)
        if (auto* kept = _keptReferences->getObjectForKey<SXSourceWave>(ZKFilePath::createWithPosixPath(storedPath)))
            return {kept};
    // From here on the relocated path is the key for located, dropped and chosen sounds. The user
    // info goes by the stored path.
    ZKString* path = relocatePathForMovedDocument(storedPath);
    ZKFilePath* soundFilePath = ZKFilePath::createWithPosixPath(path);
    bool isSearched = false;
    // A file at the path itself is passed over if it may not be looked for, if the question of its
    // refusal is answered, or if it can't be read. Then the place found earlier counts.
    if (!canLookFor(path) || _readingQuestions.isAnswered(getKeyOfRefusal(soundFilePath, path)) ||
        !isSoundFileThere(soundFilePath))
        soundFilePath = getLocatedFile(path);
    if (!soundFilePath) {
        isSearched = true;
        soundFilePath = searchMissingSoundFile(path);
        if (soundFilePath)
            addToUserInfo(coder, "FoundSoundFiles"_zk, soundFilePath);
    }
    if (!soundFilePath) {
        // The user is asked last, when neither the path, nor an earlier find, nor the search has
        // led to a file. After a choice the located file is there, as decideOnMissingSoundFile has
        // tested it, so the path is not null below.
        switch (decideOnMissingSoundFile(path)) {
        case MissingSoundIsDropped: return droppedReference;
        case MissingSoundIsCancelled: return failForUser(coder, formatMessage("Missing soundfile %s", path));
        case MissingSoundIsChosen: soundFilePath = getLocatedFile(path);
        }
    }

    // The next segment with this path gets the file from getLocatedFile, without a search or a
    // question.
    if (isSearched)
        _locatedFiles->setObjectForKey(soundFilePath, path);
    const bool isFirst = addSoundFileToUserInfo(coder, storedPath, soundFilePath);
    // A question may have begun the reading anew since. About a sound that the user has chosen he was asked himself.
    if (_firstDetectedFiles->containsObject(soundFilePath) && !_chosenSoundFilePaths->containsObject(path))
        addToUserInfo(coder, "MissingSourceWaves"_zk, soundFilePath);
    // Of the references to a held wave, the first of its path may ask about a changed sound while
    // a document is read; the others would repeat the question.
    if (SXSourceWave* held = findSourceWave(soundFilePath)) {
        if (isFirst && _readingQuestions.isReading())
            askIfSoundHasChanged(held, nullptr);
        return {held};
    }
    // Must be asked before the next step, which may make an analysis where there was none.
    const bool hasAnalysis = SXIsAnalysisThere(getSXDFilePath(soundFilePath));
    SXSourceWave* sourceWave = findOrMakeSourceWave(nullptr, nullptr, soundFilePath);
    if (!sourceWave)
        return dropUnreadableSound(coder, soundFilePath);
    if (!_readingQuestions.isReading() || sourceWave->findSoundOfKeptNotes() == 0) // or the document may tell
        askIfSoundHasChanged(sourceWave, nullptr);
    // The file is remembered as well as reported: when a later reference meets it, the wave is
    // already held, and the test further up reports it again.
    if (!hasAnalysis) { // otherwise the user has wanted a new one
        addToUserInfo(coder, "MissingSourceWaves"_zk, soundFilePath);
        _firstDetectedFiles->addObjectIfAbsent(soundFilePath);
    }
    return {sourceWave};
}

/// One that this user may not read is as good as missing.
bool SXSourceWavePool::isSoundFileThere(ZKFilePath* soundFilePath) {
    // A held wave saves the attempt to read the file.
    return soundFilePath->isFile() && (findSourceWave(soundFilePath) || !getReadingProblem(soundFilePath));
}

/// It may have moved once more since the user has found it.
ZKFilePath* SXSourceWavePool::getLocatedFile(ZKString* path) {
    auto* located = _locatedFiles->getObjectForKey<ZKFilePath>(path);
    // The path is built anew and tested on each call. An entry whose file has gone gives null, and
    // the search begins again.
    ZKFilePath* file = located ? ZKFilePath::createWithPosixPath(located->getPosixPath()) : nullptr;
    return file && file->isFile() ? file : nullptr;
}

SXSourceWavePool::MissingSoundAnswer SXSourceWavePool::decideOnMissingSoundFile(ZKString* path) {
    // Without a user the setting decides: missing sounds are dropped with a line in the log, or
    // the reading is cancelled.
    if (!isInteractive()) {
        if (_dropsMissingSounds)
            ZKLog("%@", formatMessage("Missing soundfile %s", path));
        return _dropsMissingSounds ? MissingSoundIsDropped : MissingSoundIsCancelled;
    }
    if (_droppedSoundFilePaths->containsObject(path))
        return MissingSoundIsDropped;
    ZKFilePath* soundFilePath = ZKFilePath::createWithPosixPath(path);
    // The file may well be there and yet have been passed over as unreadable. Then the message
    // gives the problem instead of saying that it can't be located.
    const bool isThere = canLookFor(path) && soundFilePath->isFile();
    ZKString* problem = isThere ? getReadingProblem(soundFilePath) : nullptr;
    ZKString* name = path->getLastPathComponent();
    const ZKRef<ZKString> message = problem ? formatMessage("Sound file %@ cannot be read: %@.", name, problem)
                                            : formatMessage("Cannot locate sound file %@.", name);
    const auto ask = [this, title = getTitleOfQuestions(), message, missing = ZKRef<ZKString>(path)] {
        return askForMissingSoundFile(missing, title, message);
    };
    const int32_t answer = _readingQuestions.ask(path->getUTF8String(), ask);
    // A choice without a usable file, as when it has gone in the meantime, counts as cancelled.
    // findSourceWaveOnDisk relies on this.
    return answer == MissingSoundIsChosen && !getLocatedFile(path) ? MissingSoundIsCancelled
                                                                   : static_cast<MissingSoundAnswer>(answer);
}

/// Notes may also come from the clipboard, or be dropped.
ZKRef<ZKString> SXSourceWavePool::getTitleOfQuestions() const {
    return _readingQuestions.isReading() ? ZKLocalizedString("Open Arrangement", "SourceWave")
                                         : ZKLocalizedString("Insert Notes", "SourceWave");
}

SXSourceWavePool::MissingSoundAnswer SXSourceWavePool::askForMissingSoundFile(ZKString* path, ZKString* title,
                                                                              ZKString* message) {
    SXModelServices* services = SXModelServices::get();
    ZKList* buttons = ZKList::createWithObjects(ZKLocalizedString("Choose Sound File", "SourceWave"),
                                                ZKLocalizedString("Cancel", "SourceWave"),
                                                ZKLocalizedString("Drop notes", "SourceWave"));
    const int32_t button = services->ask(title, message, buttons);
    // The buttons count from 0 in the order of the list: 0 chooses, 1 cancels, 2 drops. Choosing
    // no file in the panel is a cancel too.
    if (button == 2) {
        _droppedSoundFilePaths->addObject(path);
        return MissingSoundIsDropped;
    }
    ZKList* chosen = button == 0 ? services->chooseFiles(ZKSoundFile::getWritableFileTypes()) : nullptr;
    auto* soundFilePath = chosen ? chosen->getLastObject<ZKFilePath>() : nullptr;
    if (!soundFilePath)
        return MissingSoundIsCancelled;
    // The choice is kept under the missing path, and the path is marked as chosen, so that the
    // sound isn't reported to the user as first detected. For the prefixes the new path comes
    // first, then the old one.
    _locatedFiles->setObjectForKey(soundFilePath, path);
    _chosenSoundFilePaths->addObject(path);
    learnRelocationPrefixes(soundFilePath->getPosixPath(), path);
    return MissingSoundIsChosen;
}
