#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Preferences/SXPreferences.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/Model/SXModelServices.h"
#include "Common/Model/SXPasteboard.h"
#include "Common/Model/SourceWaves/SXSoundChecksum.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/SourceWaves/SXUnreadableSound.h"
#include "Platform/Errors.h"
#include "Platform/Files.h"
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileWAVEReader.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFileArchive.h"
#include "ZKFoundation/Files/ZKFileArchiveFilePath.h"
#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"
#include "ZKFoundation/Runtime/ZKLock.h"
#include "ZKFoundation/System/ZKPreferences.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>
#include <limits>
#include <mutex>
#include <vector>

// How a sound file becomes a source wave.

namespace {

/// Not open for what lies in an archive, either.
platform::File openOnDisk(ZKFilePath* path) {
    return path && SXSourceWavePool::isOutsideFileArchive(path)
               ? platform::File::open(path->getPosixPath()->getUTF8String())
               : platform::File();
}

/// Up to that length, or to its end. A disk that fails lets its files be opened all the same.
bool canRead(ZKFilePath* path, int64_t length = std::numeric_limits<int64_t>::max()) {
    if (!SXSourceWavePool::isOutsideFileArchive(path))
        return true;
    platform::File file = openOnDisk(path);
    std::vector<char> block(1 << 16);
    size_t count = block.size();
    for (int64_t position = 0; file && position < length && count == block.size(); position += std::ssize(block)) {
        const std::optional<size_t> read = file.readAt(position, block.data(), block.size());
        if (!read)
            return false;
        count = *read;
    }
    return bool(file);
}

/// With something to hear: a recording program that has crashed leaves files without any content. Closed again at once,
/// as a song may have hundreds.
bool isSound(ZKFilePath* path) {
    const ZKPoolScope pool;
    const ZKSoundFile* soundFile = ZKSoundFile::soundFileWithPath(path);
    return soundFile && soundFile->getSampleCount() > 0;
}

} // namespace

// Whoever reads a sound with its analysis has both open at once, which may be one file too many.
ZKString* SXSourceWavePool::getReadingProblem(ZKFilePath* soundFilePath) {
    const platform::File analysis = openOnDisk(getSXDFilePath(soundFilePath));
    constexpr int64_t startLength = 4096; // where a sound tells what it is
    if (isSound(soundFilePath))
        return nullptr;
    if (!canRead(soundFilePath, startLength))
        return ZKString::createWithUTF8String(platform::errorText(platform::lastError()));
    return ZKSoundFileWAVEReader::isExtensible(soundFilePath)
               ? ZKLocalizedString("most programs write 24 bits in a form of WAVE that is not read; "
                                   "\"sox in.wav -t wavpcm out.wav\" makes one that is",
                                   "SourceWave")
               : ZKLocalizedString("it holds no sound that can be read", "SourceWave");
}

bool SXSourceWavePool::canOpenSourceWave(ZKFilePath* soundFilePath) {
    if (!soundFilePath->isFile() || getReadingProblem(soundFilePath))
        return false;
    ZKFilePath* sxdFilePath = getSXDFilePath(soundFilePath);
    if (!SXIsAnalysisThere(sxdFilePath))
        return true; // it will be detected
    const ZKPoolScope pool;
    bool isOpened = false;
    const auto read = [&] {
        SXSourceWave* sourceWave = findOrMakeSourceWave(nullptr, nullptr, soundFilePath);
        isOpened = sourceWave;
        if (sourceWave)
            removeSourceWaveIfUnused(sourceWave);
    };
    try {
        lookIntoDocument(read);
    } catch (ZKException* exception) {
        exception->log(); // the user doesn't want to read it
    }
    return isOpened || SXIsAnalysisOfOtherSound(sxdFilePath, soundFilePath); // it can be detected anew
}

namespace {

/// A sound that somebody plays has the notes of its time, and the archive may have been made anew since.
void followArchiveOfPath(ZKFilePath* path) {
    const auto* archivePath = ZKCast<ZKFileArchiveFilePath>(path);
    ZKFileArchive* archive = archivePath ? archivePath->getFileArchive() : nullptr;
    if (!archive)
        return;
    const std::lock_guard guard(*archive->getLock());
    archive->followChanges();
}

} // namespace

SXSourceWave* SXSourceWavePool::openSourceWave(SXDetectSoundfileParameters* parameters, ZKString* fileArchiveIdentifier,
                                               ZKFilePath* soundFilePath) {
    followArchiveOfPath(soundFilePath);
    SXSourceWave* sourceWave = findOrMakeSourceWave(parameters, fileArchiveIdentifier, soundFilePath);
    if (sourceWave)
        askIfSoundHasChanged(sourceWave, parameters);
    return sourceWave;
}

/// Nobody is asked whether the notes still fit.
SXSourceWave* SXSourceWavePool::findOrMakeSourceWave(SXDetectSoundfileParameters* parameters,
                                                     ZKString* fileArchiveIdentifier, ZKFilePath* soundFilePath) {
    if (SXSourceWave* sourceWave = findSourceWave(soundFilePath))
        return sourceWave;

    ZKFilePath* sxdFilePath = getSXDFilePath(soundFilePath);
    const bool hasAnalysis = SXIsAnalysisThere(sxdFilePath);
    if (hasAnalysis) {
        const auto read = [&] { return readSXDFile(fileArchiveIdentifier, sxdFilePath, soundFilePath); };
        if (SXSourceWave* sourceWave = read())
            return sourceWave;
        if (getReadingProblem(soundFilePath) || !wantsNewDetection(soundFilePath))
            return nullptr;
        if (SXSourceWave* sourceWave = read()) // its disk may have failed for a moment
            return sourceWave;
    }
    if (!isSound(soundFilePath))
        return nullptr;
    const ZKRef<SXDetectSoundfileParameters> chosen = chooseParameters(parameters);
    const ZKRef<SXSourceWave> detected = ZKNew<SXSourceWave>();
    detected->_soundFilePath = soundFilePath;
    if (hasAnalysis) // it doesn't fit, but tells what the sound was before
        readSoundChecksums(detected, sxdFilePath);
    if (!hasAnalysis || canRead(sxdFilePath))
        takeSXDFileVersion(detected);
    else // nothing takes the place of what may be whole
        detected->_sxdFileVersion = platform::FileVersion();
    SXSourceWave* sourceWave = SXSourceWave::detect(soundFilePath, detected, fileArchiveIdentifier, chosen);
    // Somebody else may have detected it meanwhile, and have corrected what came out.
    if (sourceWave && isSXDFileSavedByOthers(sourceWave)) {
        removeSourceWave(sourceWave);
        if (SXSourceWave* others = readSXDFile(fileArchiveIdentifier, sxdFilePath, soundFilePath)) {
            _unwrittenSourceWaves->removeObject(detected);
            return others;
        }
        takeBackSourceWave(sourceWave);
    }
    return sourceWave;
}

bool SXSourceWavePool::wantsNewNotesOfChangedSound(SXSourceWave* sourceWave) {
    return askIfSoundHasChanged(sourceWave, nullptr, true);
}

bool SXSourceWavePool::wantsNewNotesOfOtherSong(SXSourceWave* sourceWave) {
    ZKString* message = ZKString::createWithFormatString(
        ZKLocalizedString("Sound File %@ has changed since the notes of this arrangement were detected.", "SourceWave"),
        sourceWave->getSoundFilePath()->getLastPathComponent());
    ZKList* buttons = ZKList::createWithObjects(ZKLocalizedString("Keep Notes", "SourceWave"),
                                                ZKLocalizedString("Take New Notes", "SourceWave"));
    return SXModelServices::get()->ask(ZKLocalizedString("Open Sound File", "SourceWave"),
                                       tellWhatNewNotesLose(message), buttons) == 1;
}

/// Another program may have written the sound anew since its notes were detected. Answers whether the user wants
/// others.
bool SXSourceWavePool::askIfSoundHasChanged(SXSourceWave* sourceWave, SXDetectSoundfileParameters* parameters,
                                            bool isInOpenSong) {
    enum { KeepNotes, Redetect };
    if (!isInteractive() || !isOutsideFileArchive(sourceWave->getSoundFilePath()) ||
        sourceWave->getEditedWaveSegment() || !sourceWave->hasOtherSoundFile())
        return false;
    ZKString* message = ZKString::createWithFormatString(
        ZKLocalizedString("Sound File %@ has changed since its notes were detected.", "SourceWave"),
        sourceWave->getSoundFilePath()->getLastPathComponent());
    if (isInOpenSong || _readingQuestions.isReading())
        message = tellWhatNewNotesLose(message);
    // Whoever plays the former sound has a copy of his own, and songs that were saved before don't know of it.
    const bool isOnlyForNewNotes =
        !isInOpenSong && !_readingQuestions.isReading() && hasOtherWaveOfSameSound(sourceWave);
    const auto ask = [this, message = ZKRef<ZKString>(message), wave = ZKRef<SXSourceWave>(sourceWave),
                      parameters = ZKRef<SXDetectSoundfileParameters>(parameters), isInOpenSong, isOnlyForNewNotes] {
        ZKList* buttons = ZKList::createWithObjects(ZKLocalizedString("Keep Notes", "SourceWave"),
                                                    ZKLocalizedString("Redetect Sound File", "SourceWave"));
        const int32_t answer =
            SXModelServices::get()->ask(ZKLocalizedString("Open Sound File", "SourceWave"), message, buttons);
        if (answer == Redetect) {
            // Who plays the sound already did nothing that he could take back.
            const ZKUndoPause pause(isInOpenSong ? nullptr : wave->getUndoManager());
            wave->detectAgain(chooseParameters(parameters));
            _newSoundFiles->addObject(wave->getSoundFilePath());
        } else {
            wave->takeOtherSoundFile();
            if (isOnlyForNewNotes)
                wave->_formerSoundsOfNotes.clear();
            writeSXDFile(wave); // which asks no more
        }
        return answer;
    };
    return _readingQuestions.ask(getKeyOfChange(sourceWave->getSoundFilePath()), ask) == Redetect;
}

/// By what their analyses tell.
bool SXSourceWavePool::hasOtherWaveOfSameSound(SXSourceWave* sourceWave) const {
    return sourceWave->_soundChecksum != 0 &&
           std::ranges::any_of(ZKEach<SXSourceWave>(_sourceWaves), [sourceWave](const SXSourceWave* other) {
               return other != sourceWave && other->_soundChecksum == sourceWave->_soundChecksum;
           });
}

/// What was changed in all notes of a phrase goes over to the new ones.
ZKString* SXSourceWavePool::tellWhatNewNotesLose(ZKString* message) {
    return ZKString::createWithFormat(
        "%@ %@", message,
        ZKLocalizedString("With new notes, changes that you made to single notes are lost.", "SourceWave"));
}

std::string SXSourceWavePool::getKeyOfChange(ZKFilePath* soundFilePath) {
    return ZKString::createWithFormat("%@ has changed", soundFilePath->getPosixPath())->getUTF8String();
}

std::string SXSourceWavePool::getKeyOfNewDetection(ZKFilePath* soundFilePath) {
    return ZKString::createWithFormat("analysis of %@", soundFilePath->getPosixPath())->getUTF8String();
}

/// In place of an analysis that cannot be read.
bool SXSourceWavePool::wantsNewDetection(ZKFilePath* soundFilePath) {
    if (!isInteractive())
        return false;
    const char* format = "The Detection File (.sxd) for Sound File %@ is not valid.";
    if (!canRead(getSXDFilePath(soundFilePath)))
        format = "The Detection File (.sxd) for Sound File %@ cannot be read.";
    else if (SXIsAnalysisOfOtherSound(getSXDFilePath(soundFilePath), soundFilePath)) // and as long as that
        format = "Sound File %@ has changed since its notes were detected.";
    ZKString* message = ZKString::createWithFormatString(ZKLocalizedString(format, "SourceWave"),
                                                         soundFilePath->getLastPathComponent());
    return _readingQuestions.ask(getKeyOfNewDetection(soundFilePath), [message = ZKRef<ZKString>(message)] {
        ZKList* buttons = ZKList::createWithObjects(ZKLocalizedString("Redetect Sound File", "SourceWave"),
                                                    ZKLocalizedString("Don't Open", "SourceWave"));
        return SXModelServices::get()->ask(ZKLocalizedString("Open Sound File", "SourceWave"), message, buttons);
    }) == 0;
}

namespace {

/// And not a script, which knows what it says.
bool areSelectedByUser(SXDetectSoundfileParameters* parameters) {
    const SXDetectSoundfileParameters* selected = SXDetectSoundfileParameters::findSelectedSet();
    return selected && !"SXAutomaticSoundfileParameters"_zk->isEqual(parameters->getTitle()) &&
           selected->getTitle()->isEqual(parameters->getTitle());
}

} // namespace

/// Custom parameters are easily forgotten: the first time that a sound is detected with them the user is asked, and
/// where nobody can be asked they are given up.
ZKRef<SXDetectSoundfileParameters> SXSourceWavePool::chooseParameters(SXDetectSoundfileParameters* parameters) {
    if (!parameters || !SXSettings::asksForCustomDetection.get() || !areSelectedByUser(parameters))
        return parameters;

    SXSettings::asksForCustomDetection.set(false);
    if (isInteractive()) {
        ZKString* message = ZKString::createWithFormatString(
            ZKLocalizedString(
                "Detection Parameters \"%s\" are active. Do you still want to use these Custom Parameters "
                "or reset to Automatic Detection?",
                "SourceWave"),
            parameters->getTitle());
        ZKList* buttons = ZKList::createWithObjects(ZKLocalizedString("Use Custom Parameters", "SourceWave"),
                                                    ZKLocalizedString("Reset to Automatic Detection", "SourceWave"));
        if (SXModelServices::get()->ask(ZKLocalizedString("Detection", "SourceWave"), message, buttons) == 0)
            return parameters;
    }
    SXPreferences::getSharedPreferences()->selectDetectionParameterSet(nullptr);
    ZKRef<SXDetectSoundfileParameters> automatic = ZKNew<SXDetectSoundfileParameters>();
    automatic->setAutomaticPreset();
    automatic->takeSongFromParameters(parameters);
    return automatic;
}

void SXSourceWavePool::ensureDetected(SXDetectSoundfileParameters* parameters, ZKFilePath* soundFilePath) {
    bool isDetected = false;
    if (readSXDInfo(nullptr, soundFilePath, &isDetected, nullptr) != 0 || isDetected)
        return;
    if (SXSourceWave* sourceWave = findOrMakeSourceWave(parameters, nullptr, soundFilePath))
        removeSourceWaveIfUnused(sourceWave);
}

// -- Pasteboard

void SXSourceWavePool::writeSoundFileToPasteboard(SXPasteboard* pasteboard, ZKFilePath* soundFilePath) {
    ZKFilePath* path = ZKSoundFile::findSoundFilePath(soundFilePath);
    pasteboard->setObjectForType(path, "ZKPosixPathPboardType"_zk);
    if (ZKString* identifier = getFileArchiveIdentifierForPath(path))
        pasteboard->setObjectForType(identifier, "SXFileArchiveIdentifierPBoardType"_zk);
}

ZKFilePath* SXSourceWavePool::readSoundFileFromPasteboard(SXPasteboard* pasteboard) {
    auto* path = ZKCast<ZKFilePath>(pasteboard->getObjectForType("ZKPosixPathPboardType"_zk));
    if (!path)
        return nullptr;
    auto* identifier = ZKCast<ZKString>(pasteboard->getObjectForType("SXFileArchiveIdentifierPBoardType"_zk));
    ZKFileArchive* archive = identifier ? findRelocatedArchive(identifier) : nullptr;
    return ZKSoundFile::findSoundFilePath(archive ? archive->getFilePathForPosixPath(path->getPosixPath())
                                                  : ZKFilePath::createWithPosixPath(path->getPosixPath()));
}
