// Sound libraries, which the browser shows like folders.

#include "Common/Application/Depot/SXFileBrowserController.h"
#include "Common/Application/Depot/SXFolderContents.h"
#include "Common/Application/Depot/SXSoundFileBrowser.h"
#include "Common/Application/SoundLibrary/SXSoundbank.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Files/ZKFileArchive.h"
#include "ZKFoundation/Files/ZKFileArchiveFilePath.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"

// A file that can't be opened is not read again and again while the user looks at its folder.
ZKFileArchive* SXFileBrowserController::getArchiveForSoundbankFile(ZKFilePath* path) {
    // The list of failures is asked before the disk is, so a file that failed once costs no more
    // than a lookup.
    if (!path || _failedSoundbankFiles->containsObject(path) || !path->isFile() || !SXSoundbank::isSoundbankFile(path))
        return nullptr;
    if (auto* known = _soundbankArchives->getObjectForKey<ZKFileArchive>(path))
        return known;
    SXSoundbank* soundbank = SXSoundbank::getSoundbankForFilePath(path);
    // The way leads from the file to its soundbank, and from the soundbank's identifier to the
    // archive in the shared pool. If either is missing, the result is null and counts as a
    // failure.
    ZKFileArchive* archive =
        soundbank ? SXSourceWavePool::getSharedPool()->findRelocatedArchive(soundbank->getIdentifier()) : nullptr;
    // Both outcomes are remembered, and the file lands in one of the two collections. It stays
    // there until soundbankWasRegistered() takes it out.
    if (archive)
        _soundbankArchives->setObjectForKey(archive, path);
    else
        _failedSoundbankFiles->addObject(path);
    return archive;
}

// One that the user has just added could not be opened before.
void SXFileBrowserController::soundbankWasRegistered(ZKObject* sender) {
    auto* soundbank = ZKCast<SXSoundbank>(sender);
    const ZKRef<ZKFilePath> path = soundbank ? soundbank->getFilePath() : nullptr;
    if (!path)
        return;
    // Listing and archive are dropped even if the file had opened before, since the newly
    // registered soundbank may have another content.
    SXFolderContents::forgetDirectory(path);
    _soundbankArchives->removeObjectForKey(path);
    // The removal has to stand first in the condition: it must happen for any registered file,
    // while reselecting is for a selected one that had failed. Swapped, an unselected file would
    // stay among the failures.
    if (_failedSoundbankFiles->removeObjectIfPresent(path) && path->isEqual(getSingleSelectedPath()))
        reselect(path);
}

bool SXFileBrowserController::columnShowsOverviews(ZKObject* item) {
    auto* path = item ? ZKCast<ZKFilePath>(item) : _rootPath.get();
    if (!_showsOverview || !path)
        return false;
    // Folders answer for themselves. Anything else can show overviews only as a library, by the
    // root folder of its archive.
    if (path->isDirectory())
        return SXFolderContents::folderContainsSoundFiles(path);
    ZKFileArchive* archive = getArchiveForSoundbankFile(path);
    return archive && SXFolderContents::folderContainsSoundFiles(archive->getRootFilePath());
}

// -- Items of the browser

ZKList* SXFileBrowserController::browserChildrenOfItem(ZKBrowser*, ZKObject* item) {
    auto* path = item ? ZKCast<ZKFilePath>(item) : _rootPath.get();
    if (!path)
        return nullptr;
    ZKApplication* application = ZKApplication::getApplication();
    application->beginBusyCursor(); // thousands of files take their time
    // Ends the busy cursor on each of the returns below, so that begin and end stay paired.
    const ZKScopeExit end([application] { application->endBusyCursor(); });
    if (path->isDirectory())
        return SXFolderContents::filterBrowserItems(SXFolderContents::getContentsOfDirectory(path));
    // An item that is neither a folder nor a library that opens gets null, and so no children.
    ZKFileArchive* archive = getArchiveForSoundbankFile(path);
    return archive ? SXFolderContents::filterBrowserItems(
                         SXFolderContents::getContentsOfDirectory(archive->getRootFilePath()))
                   : nullptr;
}

ZKString* SXFileBrowserController::browserTitleOfItem(ZKBrowser*, ZKObject* item) {
    auto* path = static_cast<ZKFilePath*>(item);
    ZKString* name = path->getLastPathComponent();
    if (path->isDirectory() || !ZKSoundFile::isReadableFile(path))
        return name;
    ZKFilePath* partner = ZKSoundFile::getPartnerFilePath(path, nullptr, false);
    // The partner path may name a file that isn't there, so its name is added only if the file
    // exists.
    return partner && partner->isFile() ? ZKString::createWithFormat("%@ + %@", name, partner->getLastPathComponent())
                                        : name;
}

bool SXFileBrowserController::browserIsItemExpandable(ZKBrowser*, ZKObject* item) {
    return SXFolderContents::isBranch(ZKCast<ZKFilePath>(item));
}
