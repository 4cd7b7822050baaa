// Sounds that several open songs play. Each song has a copy beside its file, so that none needs the other one's disk.

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Documents/SXMakeAudioFolder.h"
#include "Common/Application/Preferences/SXRecordingDirectory.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Preferences/SXPreferences.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>

ZKRef<ZKFilePath> SXArrangementDocument::getSoundFolder(ZKFilePath* path) {
    return path ? SXSonopticApplication::getApplication()->getRecordingFolderForDocument(path) : nullptr;
}

bool SXArrangementDocument::isSoundFolder(ZKFilePath* folder) {
    ZKString* extension = folder->getFileExtension();
    return extension && extension->isCaseInsensitiveEqualTo(
                            SXSourceWavePool::getSoundFolderOfDocument(getArrangementFileType()->getExtension()));
}

ZKFilePath* SXArrangementDocument::findSoundCopy(SXSourceWave* sound) const {
    const ZKRef<ZKFilePath> folder = getSoundFolder(getFilePath());
    return folder ? _soundCopies.find(sound, folder) : nullptr;
}

ZKList* SXArrangementDocument::getSoundFilePaths() {
    ZKRef<ZKList> paths = ZKNew<ZKList>();
    for (SXSourceWave* sound : ZKEach<SXSourceWave>(_arrangement->getSourceWaves())) {
        ZKFilePath* copy = findSoundCopy(sound);
        paths->addObject(copy ? copy : sound->getSoundFilePath());
    }
    return paths.autorelease();
}

/// For the file that is written next. Null for no folder. The other one is looked at for what is not in the first.
void SXArrangementDocument::referToSoundCopies(ZKFilePath* folder, bool areUpToDate, ZKFilePath* otherFolder) {
    for (SXSourceWave* sound : ZKEach<SXSourceWave>(_arrangement->getSourceWaves())) {
        ZKFilePath* place = folder && _soundCopies.find(sound, folder) ? folder : otherFolder;
        ZKFilePath* copy = place ? _soundCopies.find(sound, place) : nullptr;
        sound->setCopyOfDocument(copy, areUpToDate || (copy && _soundCopies.hasPresentAnalysis(sound, place)));
    }
}

/// Answers whether there are new ones in that folder.
bool SXArrangementDocument::laySoundsWithoutFile(ZKFilePath* folder) {
    bool hasNewOnes = false;
    const ZKRef<ZKList> sounds = _arrangement->getSourceWaves();
    for (SXSourceWave* sound : ZKEach<SXSourceWave>(sounds))
        ZKCallWithoutRaising([&] {
            if (sound->isSoundGone() && !findSoundCopy(sound) && !_soundCopies.find(sound, folder) &&
                ZKFilePath::createDirectoryPathForString(folder->getPosixPath()) && _soundCopies.lay(sound, folder))
                hasNewOnes = true;
        });
    return hasNewOnes;
}

/// The file is gone or another one, and the song has no copy: the sound ends with the program. The files are looked at
/// once a second, as this is asked after each event.
bool SXArrangementDocument::playsSoundWithoutFile() {
    constexpr double interval = 1;
    if (!getFilePath())
        return false;
    const double now = ZKGetTime();
    if (now < _soundCheckTime + interval)
        return _playsSoundWithoutFile;
    _soundCheckTime = now;
    const auto isWithoutFile = [this](SXSourceWave* sound) { return sound->isSoundGone() && !findSoundCopy(sound); };
    _playsSoundWithoutFile = std::ranges::any_of(ZKEach<SXSourceWave>(_arrangement->getSourceWaves()), isWithoutFile);
    return _playsSoundWithoutFile;
}

/// The analysis beside the song's own copy follows when it is saved, and a take that is over when the song stops.
bool SXArrangementDocument::isDocumentEdited() {
    if (Inherited::isDocumentEdited() || _arrangement->hasRecordedFiles() || playsSoundWithoutFile())
        return true;
    const ZKRef<ZKFilePath> folder = _soundCopies.isEmpty() ? nullptr : getSoundFolder(getFilePath());
    const auto isPlayed = [this](SXSourceWave* sound) {
        return _arrangement->getSourceWaves()->containsObjectIdenticalTo(sound);
    };
    return folder && std::ranges::any_of(_soundCopies.findCorrectedSounds(folder), isPlayed);
}

// -- Who plays them

namespace {

ZKList* findOtherSongs(SXArrangementDocument* song) {
    ZKList* songs = SXSonopticApplication::getApplication()->getArrangementDocuments();
    songs->removeObjectIfPresent(song);
    return songs;
}

} // namespace

ZKList* SXArrangementDocument::findOtherSongsThatPlay(SXSourceWave* sound) {
    ZKRef<ZKList> songs = ZKNew<ZKList>();
    for (SXArrangementDocument* other : ZKEach<SXArrangementDocument>(findOtherSongs(this)))
        if (other->getArrangement()->getSourceWaves()->containsObjectIdenticalTo(sound))
            songs->addObject(other);
    return songs.autorelease();
}

/// Also by notes that only undo or the pasteboard may bring into another song.
bool SXArrangementDocument::isSharedSound(SXSourceWave* sound) {
    if (SXSourceWavePool::getSharedPool()->isKeptSourceWave(sound) && sound->isRecordingOfNewDocument() &&
        !SXSourceWavePool::isSoundFileMissing(sound))
        return true;
    const ZKRef<ZKList> ownSegments = _arrangement->getWaveSegmentsOfMelodiesWithNotes();
    const auto isOwn = [&](SXWaveSegment* segment) {
        const SXMelody* melody = segment->getMelody(); // who corrects the sound does so for this song
        return ownSegments->containsObjectIdenticalTo(segment) || (melody && melody->isDefinitionMelody());
    };
    return findOtherSongs(this)->getCount() > 0 &&
           !std::ranges::all_of(ZKEach<SXWaveSegment>(sound->getWaveSegments()), isOwn);
}

// -- From where they are played

ZKFilePath* SXArrangementDocument::copySoundToFolder(SXSourceWave* sound, ZKFilePath* folder) {
    if (isSharedSound(sound))
        return _soundCopies.lay(sound, folder);
    if (!sound->copySoundFileToDirectory(folder, true))
        return nullptr;
    _soundCopies.forget(sound);
    return sound->getSoundFilePath();
}

/// The files of other songs may refer to where it was.
void SXArrangementDocument::soundDidMove(SXSourceWave* sound) {
    for (SXArrangementDocument* other : ZKEach<SXArrangementDocument>(findOtherSongsThatPlay(sound)))
        if (other->getFilePath() && !other->findSoundCopy(sound))
            other->setDiffersFromFile(true);
}

void SXArrangementDocument::playSoundCopy(SXSourceWave* sound, ZKFilePath* copy) {
    if (!sound->goOnWithCopy(copy))
        return;
    _soundCopies.forget(sound);
    soundDidMove(sound);
    for (SXArrangementDocument* other : ZKEach<SXArrangementDocument>(findOtherSongsThatPlay(sound)))
        if (!other->_soundCopies.contains(sound))
            other->_soundCopies.askFor(sound);
}

bool SXArrangementDocument::keepFormerSound(SXSourceWave* sound) {
    const bool liesBesideFile = recordsBesideFile();
    if (!liesBesideFile && !SXHasRecordingDirectory() && !SXChooseRecordingDirectory())
        return false;
    const ZKRef<ZKFilePath> folder =
        liesBesideFile ? getSoundFolder(getFilePath()) : ZKRef<ZKFilePath>(SXPreferences::getRecordingDirectory());
    if (!SXMakeAudioFolder(folder, ZKLocalizedString("Open", "Arrangement"), "Arrangement"))
        return false;
    const ZKRef<ZKFilePath> copy = _soundCopies.lay(sound, folder);
    if (!copy) {
        tellOfMissingCopy("Open", sound, folder);
        return false;
    }
    playSoundCopy(sound, copy);
    setDiffersFromFile(true);
    return true;
}

/// The song, or the folder in which it lay, may have been renamed while it was open. What lies at the old place later
/// is something else.
void SXArrangementDocument::followMovedSounds(ZKList* sounds, ZKFilePath* target) {
    const ZKRef<ZKFilePath> formerTarget = getFilePath();
    if (!formerTarget || formerTarget->isEqual(target))
        return;
    for (SXSourceWave* sound : ZKEach<SXSourceWave>(sounds))
        if (!sound->isRecordingOfNewDocument() && !_soundCopies.contains(sound) && sound->canLookAtSoundFile() &&
            SXSourceWavePool::getSharedPool()->followMovedDocument(sound, formerTarget, target))
            soundDidMove(sound);
}

/// Once the file refers to them. A sound that another song plays stays where it is, unless it is gone from there.
void SXArrangementDocument::playSoundCopies(ZKFilePath* folder) {
    _soundCheckTime = -1; // those that were gone have a file now
    const ZKRef<ZKList> sounds = _arrangement->getSourceWaves();
    for (SXSourceWave* sound : ZKEach<SXSourceWave>(sounds)) {
        const ZKRef<ZKFilePath> copy = _soundCopies.find(sound, folder);
        const bool isGone = SXSourceWavePool::isSoundFileMissing(sound) || sound->isSoundGone();
        if (copy && ((isGone && !sound->isRecordingOfNewDocument()) || !isSharedSound(sound)))
            playSoundCopy(sound, copy);
    }
}

/// When this one is closed, its disk may be taken out.
void SXArrangementDocument::leaveSoundsToOtherSongs() {
    const ZKRef<ZKFilePath> folder = getSoundFolder(getFilePath());
    const ZKRef<ZKList> sounds = _arrangement->getSourceWaves();
    for (SXSourceWave* sound : ZKEach<SXSourceWave>(folder ? sounds.get() : nullptr)) {
        const ZKRef<ZKList> others = findOtherSongsThatPlay(sound);
        const auto hasCopy = [&](SXArrangementDocument* other) { return other->findSoundCopy(sound) != nullptr; };
        if (others->getCount() == 0 || !sound->getSoundFilePath()->getDirectory()->isEqual(folder) ||
            !std::ranges::all_of(ZKEach<SXArrangementDocument>(others), hasCopy))
            continue;
        auto* heir = others->getFirstObject<SXArrangementDocument>();
        if (ZKFilePath* copy = heir->_soundCopies.lay(sound, getSoundFolder(heir->getFilePath())))
            heir->playSoundCopy(sound, copy);
    }
}
