#include "Common/Application/Depot/SXDepotLibraries.h"

#include "Common/Application/Depot/SXFolderContents.h"
#include "Common/Application/SoundLibrary/SXSoundbank.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKFoundation/Files/ZKFileArchive.h"
#include "ZKFoundation/ZKFoundation.h"

ZKFileArchive* SXDepotLibraries::getArchiveForSoundbankFile(ZKFilePath* path) {
    if (!path || _failedSoundbankFiles->containsObject(path) || !path->isFile() || !SXSoundbank::isSoundbankFile(path))
        return nullptr;
    if (auto* known = _soundbankArchives->getObjectForKey<ZKFileArchive>(path))
        return known;
    SXSoundbank* soundbank = SXSoundbank::getSoundbankForFilePath(path);
    ZKFileArchive* archive =
        soundbank ? SXSourceWavePool::getSharedPool()->findRelocatedArchive(soundbank->getIdentifier()) : nullptr;
    if (archive)
        _soundbankArchives->setObjectForKey(archive, path);
    else
        _failedSoundbankFiles->addObject(path);
    return archive;
}

ZKFilePath* SXDepotLibraries::getListedFolder(ZKFilePath* item) {
    if (item->isDirectory())
        return item;
    ZKFileArchive* archive = getArchiveForSoundbankFile(item);
    return archive ? archive->getRootFilePath() : nullptr;
}

void SXDepotLibraries::forget(ZKFilePath* path) {
    SXFolderContents::forgetVolume(path); // with the folders in it
    _soundbankArchives->removeObjectForKey(path);
    _failedSoundbankFiles->removeObjectIfPresent(path);
}
