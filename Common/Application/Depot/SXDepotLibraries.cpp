/*
 * Finds the open archive behind a sound library file so that it can be listed like a folder. Each
 * answer is remembered by path, successes in a dictionary and failures in a list, and forget()
 * clears both.
 */
#include "Common/Application/Depot/SXDepotLibraries.h"

#include "Common/Application/Depot/SXFolderContents.h"
#include "Common/Application/SoundLibrary/SXSoundbank.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKFoundation/Files/ZKFileArchive.h"
#include "ZKFoundation/Files/ZKSameFile.h"
#include "ZKFoundation/ZKFoundation.h"

namespace {

/// Null for a copy that lies elsewhere: it may be of another time, and no song plays from there.
ZKFileArchive* findOpenArchive(ZKFilePath* path) {
    SXSoundbank* soundbank = SXSoundbank::getSoundbankForFilePath(path);
    ZKFileArchive* archive =
        soundbank ? SXSourceWavePool::getSharedPool()->findRelocatedArchive(soundbank->getIdentifier()) : nullptr;
    // The path may be that of the archive in use or the one the soundbank names, as the two can
    // differ.
    const bool isInUse = archive && (ZKIsSameFile(path, archive->getFilePath()) ||
                                     ZKIsSameFile(path, soundbank->getFilePath())); // which the next start opens
    return isInUse ? archive : nullptr;
}

} // namespace

ZKFileArchive* SXDepotLibraries::getArchiveForSoundbankFile(ZKFilePath* path) {
    // Failed files are sorted out first, before the disk is asked about them.
    if (!path || _failedSoundbankFiles->containsObject(path) || !path->isFile() || !SXSoundbank::isSoundbankFile(path))
        return nullptr;
    if (auto* known = _soundbankArchives->getObjectForKey<ZKFileArchive>(path))
        return known;
    // Returns without noting a failure, so the next call tries again.
    if (!SXFolderContents::canReach(path))
        return nullptr; // it may come back
    ZKFileArchive* archive = findOpenArchive(path);
    if (archive)
        _soundbankArchives->setObjectForKey(archive, path);
    else
        _failedSoundbankFiles->addObject(path);
    return archive;
}

ZKFilePath* SXDepotLibraries::getListedFolder(ZKFilePath* item) {
    // Folders are answered at once and never reach the archive lookup.
    if (item->isDirectory())
        return item;
    ZKFileArchive* archive = getArchiveForSoundbankFile(item);
    return archive ? archive->getRootFilePath() : nullptr;
}

void SXDepotLibraries::forget(ZKFilePath* path) {
    // Cached folder contents go first, then both answers, so the next request looks the library up
    // afresh.
    SXFolderContents::forgetVolume(path); // with the folders in it
    _soundbankArchives->removeObjectForKey(path);
    _failedSoundbankFiles->removeObjectIfPresent(path);
}
