/*
 * Keeps the open sounds and file archives of the program, so that whoever asks for a path gets the
 * wave that is already there. Paths outside archives share one dictionary, while each archive has
 * its own, valid for one version of its table. A wave enters through addSourceWave, and
 * removeSourceWaveIfUnused lets it go once no segment uses it and it is not kept. One with an
 * unwritten analysis can still be taken back later. The list, the path dictionaries and the
 * archive entries have to change together, which is why removal goes through removeSourceWave.
 */
#include "Common/Model/SourceWaves/SXSourceWavePool.h"

#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Platform/Files.h"
#include "Platform/OwnFiles.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFileArchive.h"
#include "ZKFoundation/Files/ZKFileArchiveFilePath.h"
#include "ZKFoundation/Files/ZKFindFile.h"
#include "ZKFoundation/Files/ZKSameFile.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKLock.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/System/ZKNotification.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

#include <mutex>

ZK_DESCRIBE(SXSourceWavePool);

SXSourceWavePool* SXSourceWavePool::getSharedPool() {
    // Made at the first call. The static is a plain pointer, so nothing destroys the pool when the
    // program ends and late callers still find it.
    static SXSourceWavePool* const pool = ZKNew<SXSourceWavePool>().detach();
    return pool;
}

void SXSourceWavePool::initObject() {
    Inherited::initObject();
    _sourceWaves = ZKNew<ZKList>();
    _keptSourceWaves = ZKNew<ZKList>();
    _recordingFolders = ZKNew<ZKList>();
    _keptReferences = ZKNew<ZKDictionary>();
    _plainSourceWaves = ZKNew<ZKDictionary>();
    _unwrittenSourceWaves = ZKNew<ZKDictionary>();
    _sourceWavesOfStep = ZKNew<ZKList>();
    _fileArchives = ZKNew<ZKDictionary>();
    _archiveSourceWaves = ZKNew<ZKDictionary>();
    _droppedSoundFilePaths = ZKNew<ZKList>();
    _droppedFileArchiveIdentifiers = ZKNew<ZKList>();
    _locatedFiles = ZKNew<ZKDictionary>();
    _chosenSoundFilePaths = ZKNew<ZKList>();
    _refusedSoundFiles = ZKNew<ZKList>();
    _newSoundFiles = ZKNew<ZKList>();
    _firstDetectedFiles = ZKNew<ZKList>();
    // Comes last, when the collections exist. No sender is named; handleNotification takes the
    // wave concerned from the notification.
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, getWriteFailureNotificationName(), nullptr);
}

void SXSourceWavePool::handleNotification(ZKNotification* notification) {
    if (notification->getName()->isEqual(getWriteFailureNotificationName()))
        tellOfWriteFailure(ZKCast<SXSourceWave>(notification->getSender()));
    else if (notification->getName()->isEqual(getEndOfUndoNotificationName()))
        writeSXDFilesOfStep();
    else
        Inherited::handleNotification(notification);
}

void SXSourceWavePool::lookIntoDocument(const std::function<void()>& read) {
    // The former value is captured before the flag is set and comes back however read ends. In
    // nested calls the flag therefore stays set until the outermost one is done.
    const ZKScopeExit end([this, wasLooking = _isLookingIntoDocument] { _isLookingIntoDocument = wasLooking; });
    _isLookingIntoDocument = true;
    read();
}

// -- Source waves

namespace {

/// By path, for one state of an archive.
class SourceWavesOfArchive : public ZKDictionary {
    ZK_OBJECT(SourceWavesOfArchive, ZKDictionary)
public:
    // Compared with the archive's version at each look-up; once they differ, the paths in here may
    // stand for other sounds.
    uint64_t tableVersion = 0;
};

ZK_DESCRIBE(SourceWavesOfArchive);

uint64_t getTableVersion(ZKFileArchive* archive) {
    // Locked only for reading the number, so the table may change again right afterwards. The next
    // look-up notices that.
    const std::lock_guard guard(*archive->getLock());
    return archive->getTableVersion();
}

} // namespace

/// An archive may have been made anew, with other sounds. Whoever plays the former ones keeps them, and corrections
/// that lie in no file are still found.
ZKDictionary* SXSourceWavePool::getSourceWaveDictionaryForPath(ZKFilePath* path) {
    const auto* archivePath = ZKCast<ZKFileArchiveFilePath>(path);
    ZKFileArchive* archive = archivePath ? archivePath->getFileArchive() : nullptr;
    if (!archive)
        return _plainSourceWaves;
    const uint64_t tableVersion = getTableVersion(archive);
    const ZKRef<SourceWavesOfArchive> former = _archiveSourceWaves->getObjectForKey<SourceWavesOfArchive>(archive);
    // While the version is the same, the same dictionary is handed out, so entries added by
    // setSourceWaveForPath last.
    if (former && former->tableVersion == tableVersion)
        return former;
    const ZKRef<SourceWavesOfArchive> sourceWaves = ZKNew<SourceWavesOfArchive>();
    sourceWaves->tableVersion = tableVersion;
    // When the version goes from 3 to 4, only waves with something still to be written move over,
    // each under its present path. The others stay in _sourceWaves for those who use them but are
    // no longer found by path.
    for (SXSourceWave* sourceWave : ZKEach<SXSourceWave>(former ? former->getObjects() : nullptr))
        if (sourceWave->needsSXDWrite())
            sourceWaves->setObjectForKey(sourceWave, sourceWave->getSoundFilePath());
    // Storing it also keeps it alive: the caller gets a plain pointer, which holds only until a
    // later version replaces the dictionary. It is best asked for anew at each look-up.
    _archiveSourceWaves->setObjectForKey(sourceWaves, archive);
    return sourceWaves;
}

namespace {

/// A folder of sounds may be a link to another disk. A link to a sound has an analysis of its own.
ZKFilePath* getPathInRealFolder(ZKFilePath* path) {
    // Only the folder is resolved and the last name stays. If Takes is a link to Disk/Takes, then
    // Takes/a.wav becomes Disk/Takes/a.wav, even where a.wav is itself a link. Paths in an archive
    // come back unchanged.
    ZKFilePath* folder = SXSourceWavePool::isOutsideFileArchive(path) ? path->getDirectory() : nullptr;
    if (!folder)
        return path;
    const std::string real = platform::pathWithoutLinks(folder->getPosixPath()->getUTF8String());
    return ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(real))
        ->getPathToFileWithName(path->getLastPathComponent());
}

} // namespace

void SXSourceWavePool::setSourceWaveForPath(ZKDictionary* sourceWaves, SXSourceWave* sourceWave, ZKFilePath* path) {
    // Stored under both paths, so that a second link to the same folder leads to the same wave
    // through the real one.
    sourceWaves->setObjectForKey(sourceWave, path);
    sourceWaves->setObjectForKey(sourceWave, getPathInRealFolder(path));
}

SXSourceWave* SXSourceWavePool::getSourceWaveForPath(ZKDictionary* sourceWaves, ZKFilePath* path) {
    auto* sourceWave = sourceWaves->getObjectForKey<SXSourceWave>(path);
    // The path as given is tried first; links are resolved on disk only when that finds nothing.
    return sourceWave ? sourceWave : sourceWaves->getObjectForKey<SXSourceWave>(getPathInRealFolder(path));
}

SXSourceWave* SXSourceWavePool::findOpenSourceWave(ZKFilePath* soundFilePath) {
    return getSourceWaveForPath(getSourceWaveDictionaryForPath(soundFilePath), soundFilePath);
}

/// Null when the sound is not open, and its analysis lies in a file or nowhere.
SXSourceWave* SXSourceWavePool::findSourceWave(ZKFilePath* soundFilePath) {
    SXSourceWave* held = findOpenSourceWave(soundFilePath);
    return held ? held : takeBackUnwrittenSourceWave(soundFilePath);
}

/// Another sound may have taken the place of the one that was analysed.
SXSourceWave* SXSourceWavePool::takeBackUnwrittenSourceWave(ZKFilePath* soundFilePath) {
    // The reference keeps the wave alive when it is taken out of the dictionaries below.
    const ZKRef<SXSourceWave> sourceWave = getSourceWaveForPath(_unwrittenSourceWaves, soundFilePath);
    // If the sound can't be opened, the wave stays among the unwritten ones and can be asked for
    // again later.
    if (!sourceWave || !takeBackSourceWave(sourceWave))
        return nullptr;
    // The same sound at another sample rate is adapted first, so that the sample count below is
    // judged for the adapted wave.
    if (sourceWave->isAsLongAtOtherRate(sourceWave->getSoundFile()))
        sourceWave->followSampleRate();
    if (sourceWave->isSampleCountAccepted())
        return sourceWave;
    // The sound is another one, so the analysis fits nothing any more and is dropped from both
    // places. An accepted wave keeps its entry among the unwritten ones.
    removeSourceWave(sourceWave);
    _unwrittenSourceWaves->removeObject(sourceWave);
    return nullptr;
}

void SXSourceWavePool::addSourceWave(SXSourceWave* sourceWave) {
    // A wave may be added again, as sourceWaveDidMove does. It then stays in the list once and
    // only its paths are set.
    if (!_sourceWaves->containsObjectIdenticalTo(sourceWave))
        _sourceWaves->addObject(sourceWave);
    ZKFilePath* path = sourceWave->getSoundFilePath();
    setSourceWaveForPath(getSourceWaveDictionaryForPath(path), sourceWave, path);
    postChange();
}

void SXSourceWavePool::sourceWaveDidMove(SXSourceWave* sourceWave) {
    if (!_sourceWaves->containsObjectIdenticalTo(sourceWave))
        return;
    // To be called when the wave already has its new path, since addSourceWave reads it from
    // there. Without forgetting the old ones, the former place would still lead to this wave.
    forgetPathsOfSourceWave(sourceWave);
    addSourceWave(sourceWave);
}

void SXSourceWavePool::removeSourceWave(SXSourceWave* sourceWave) {
    if (!_sourceWaves->containsObjectIdenticalTo(sourceWave))
        return;
    // The lists may hold the last reference, so the wave is held here until the end.
    const ZKRef<SXSourceWave> wave = sourceWave;
    if (wave->getSoundFile())
        wave->getSoundFile()->close();
    wave->_wasRemovedFromPool = true;
    // Has to come before forgetUnusedArchives, which lets go only of archives whose dictionary is
    // empty.
    forgetPathsOfSourceWave(wave);
    _sourceWaves->removeObjectIdenticalTo(wave);
    forgetUnusedArchives();
    postChange();
}

bool SXSourceWavePool::takeBackSourceWave(SXSourceWave* sourceWave) {
    // Opened before anything is changed, so a failure leaves the wave as it was. The file is a new
    // one because removeSourceWave closed the former.
    const ZKRef<ZKSoundFile> soundFile = SXSourceWave::openSoundFileAtPath(sourceWave->getSoundFilePath());
    if (!soundFile)
        return false;
    sourceWave->_soundFile = soundFile;
    sourceWave->_wasRemovedFromPool = false;
    addSourceWave(sourceWave);
    return true;
}

/// It may be there under several: where it was found, and where it was when it was stored.
void SXSourceWavePool::forgetPathsOfSourceWave(SXSourceWave* sourceWave) {
    // _unwrittenSourceWaves is left alone, so a removed wave can still be taken back from there.
    _plainSourceWaves->removeObject(sourceWave);
    for (ZKDictionary* sourceWaves : ZKEach<ZKDictionary>(_archiveSourceWaves->getObjects()))
        sourceWaves->removeObject(sourceWave);
}

void SXSourceWavePool::removeSourceWaveIfUnused(SXSourceWave* sourceWave) {
    if (sourceWave->getWaveSegments()->getCount() == 0 && !isKeptSourceWave(sourceWave))
        removeSourceWave(sourceWave);
}

void SXSourceWavePool::removeUnusedSourceWaves() {
    // Removing changes _sourceWaves, so the loop runs over a copy.
    const ZKRef<ZKList> sourceWaves = ZKList::createWithList(_sourceWaves);
    for (SXSourceWave* sourceWave : ZKEach<SXSourceWave>(sourceWaves))
        removeSourceWaveIfUnused(sourceWave);
}

void SXSourceWavePool::addRecordingFolder(ZKFilePath* folder) { _recordingFolders->addObjectIfAbsent(folder); }

bool SXSourceWavePool::wasRecordingFolder(ZKFilePath* folder) const {
    return _recordingFolders->containsObject(folder);
}

bool SXSourceWavePool::isKeptSourceWave(SXSourceWave* sourceWave) {
    return _keptSourceWaves->containsObjectIdenticalTo(sourceWave);
}

void SXSourceWavePool::setKeptSourceWaves(ZKList* waveSegments) {
    // The new list is filled before the former one is gone through. If A and B were kept and now B
    // and C are, B is found in the new list and stays, while A is removed unless a segment still
    // uses it.
    const ZKRef<ZKList> formerlyKept = std::exchange(_keptSourceWaves, ZKNew<ZKList>());
    _keptReferences->removeAllObjects();
    for (SXWaveSegment* segment : ZKEach<SXWaveSegment>(waveSegments)) {
        SXSourceWave* sourceWave = segment->getSourceWave();
        // Several segments may share one wave; it is kept once.
        if (!sourceWave || isKeptSourceWave(sourceWave))
            continue;
        _keptSourceWaves->addObject(sourceWave);
        if (isOutsideFileArchive(sourceWave->getSoundFilePath()))
            _keptReferences->setObjectForKey(sourceWave, sourceWave->getSoundFilePath());
    }
    for (SXSourceWave* sourceWave : ZKEach<SXSourceWave>(formerlyKept))
        removeSourceWaveIfUnused(sourceWave);
}

void SXSourceWavePool::readKeptReferences(const std::function<void()>& read) {
    // The flag is cleared however read ends.
    const ZKScopeExit end([this] { _isReadingKeptReferences = false; });
    _isReadingKeptReferences = true;
    read();
}

SXSourceWave* SXSourceWavePool::findSourceWaveOfFile(ZKFilePath* soundFilePath) {
    // Asks about the files themselves instead of looking up a path, so it goes through the open
    // waves until one matches.
    for (SXSourceWave* sourceWave : ZKEach<SXSourceWave>(_sourceWaves))
        if (ZKIsSameFile(sourceWave->getSoundFilePath(), soundFilePath))
            return sourceWave;
    return nullptr;
}

void SXSourceWavePool::postChange() {
    // Sent when the program is idle, with those of the same name and sender merged into one.
    // Listeners thus hear of many changes at once and should look at the pool's present state.
    ZKNotificationCenter::getDefaultCenter()->postNotification(
        "SXSourceWavePoolDidChangeNotification"_zk, this, nullptr, ZKPostWhenIdle,
        ZKNotificationCoalescingOnName | ZKNotificationCoalescingOnSender);
}

// -- File archives

void SXSourceWavePool::resetArchiveEntry(ZKFileArchive* archive, ZKString* identifier) {
    // An archive that had this identifier before loses it here. It is forgotten at once if none of
    // its waves are left.
    _fileArchives->setObjectForKey(archive, identifier);
    forgetUnusedArchives();
}

/// Waves of an archive that was unmounted go on playing from it. Their last one lets it go.
void SXSourceWavePool::forgetUnusedArchives() {
    // The keys are copied first, because entries are removed inside the loop.
    ZKList* archives = ZKList::createWithList(_archiveSourceWaves->getKeys());
    for (ZKObject* archive : *archives) {
        // Both conditions are needed: an archive without waves stays as long as an identifier
        // leads to it, and one without an identifier stays as long as it has waves.
        if (_archiveSourceWaves->getObjectForKey<ZKDictionary>(archive)->getCount() == 0 &&
            !_fileArchives->getObjects()->containsObjectIdenticalTo(archive))
            _archiveSourceWaves->removeObjectForKey(archive);
    }
}

ZKFileArchive* SXSourceWavePool::findRelocatedArchive(ZKString* identifier) {
    if (auto* archive = _fileArchives->getObjectForKey<ZKFileArchive>(identifier))
        return archive;
    ZKString* name = identifier->getLastPathComponent();
    // All archives are first searched for an equal name, then for one that merely counts as the
    // same, so an exact match late in the list wins over a loose one before it. Folders play no
    // part: Old/Songs.zip is found as New/Songs.zip.
    for (const bool isExact : {true, false})
        for (ZKFileArchive* archive : ZKEach<ZKFileArchive>(_fileArchives->getObjects())) {
            ZKString* otherIdentifier = getIdentifierOfFileArchive(archive);
            ZKString* otherName = otherIdentifier ? otherIdentifier->getLastPathComponent() : nullptr;
            // An archive without one clear identifier gives no name to compare and is passed over.
            if (!otherName || !(isExact ? name->isEqual(otherName) : ZKIsSameName(name, otherName)))
                continue;
            ZKLog("Relocated archive: Using %s instead of %s", otherIdentifier, identifier);
            return archive;
        }
    return nullptr;
}

ZKString* SXSourceWavePool::getIdentifierOfFileArchive(ZKFileArchive* archive) {
    ZKList* identifiers = archive ? _fileArchives->getKeysForObject(archive) : nullptr;
    // Null too when several identifiers lead to the archive, as none of them can then be
    // preferred.
    return identifiers && identifiers->getCount() == 1 ? identifiers->getFirstObject<ZKString>() : nullptr;
}

ZKString* SXSourceWavePool::getFileArchiveIdentifierForPath(ZKFilePath* path) {
    const auto* archivePath = ZKCast<ZKFileArchiveFilePath>(path);
    return archivePath ? getIdentifierOfFileArchive(archivePath->getFileArchive()) : nullptr;
}

// Decided by the type of the path alone, without looking at the disk.
bool SXSourceWavePool::isOutsideFileArchive(ZKFilePath* path) { return !ZKCast<ZKFileArchiveFilePath>(path); }
