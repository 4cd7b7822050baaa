// The phrase browser shows soundbanks, their folders and phrases.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Orvo/Engine/OVPhraseFiles.h"
#include "Orvo/Engine/OVSoundbank.h"
#include "Orvo/Engine/OVSoundbankRegistry.h"
#include "Orvo/UserInterface/Browser/OVBrowser.h"
#include "Orvo/UserInterface/Panel/OVPhraseFolder.h"
#include "Orvo/UserInterface/Panel/OVProcessorController.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"

// Supplies the phrase browser with its tree and puts dragged items on the pasteboard. A null item
// stands for the root, whose children are the soundbanks; below them, folders and phrases are file
// paths, and the methods tell the two kinds apart by casting. A dragged folder travels as a path
// with a count, a dragged phrase as a loaded arrangement.
ZKList* OVProcessorController::browserChildrenOfItem(ZKBrowser*, ZKObject* item) {
    if (!item)
        return _soundbanks;
    if (auto* soundbank = ZKCast<OVSoundbank>(item)) {
        OVSoundbankRegistry::getSharedRegistry()->lookForSoundbanks();
        ZKFileArchive* archive = soundbank->openFileArchive();
        // An archive that does not open gives null, not an empty list.
        return archive ? OVGetFoldersAndPhrases(archive->getRootFilePath()) : nullptr;
    }
    auto* path = ZKCast<ZKFilePath>(item);
    return path && path->isDirectory() ? OVGetFoldersAndPhrases(path) : nullptr;
}

ZKString* OVProcessorController::browserTitleOfItem(ZKBrowser* browser, ZKObject* item) {
    if (auto* soundbank = ZKCast<OVSoundbank>(item))
        return soundbank->getTitle();
    auto* path = ZKCast<ZKFilePath>(item);
    if (!path)
        return nullptr;
    const bool isNumbered = _browser && _browser->getDisplayMode() != OVBrowser::Titles;
    // Rows count from 0, so the phrase in row 0 is titled "01" and the one in row 11 "12". Folders
    // keep their names in every mode.
    if (isNumbered && !path->isDirectory() && ZKSoundFile::isReadableFile(path))
        return ZKString::createWithFormat("%02i", browser->getRowOfItem(path) + 1);
    return path->getLastPathComponentWithoutExtension();
}

bool OVProcessorController::browserIsItemExpandable(ZKBrowser*, ZKObject* item) {
    auto* path = ZKCast<ZKFilePath>(item);
    // A soundbank counts as expandable without its archive being opened, which waits until the
    // children are asked for.
    return path ? path->isDirectory() : ZKCast<OVSoundbank>(item) != nullptr;
}

// -- Dragging

namespace {

// Folders of phrases alone: the keys take one phrase each.
bool writeFolder(ZKFilePath* folder, ZKPasteboard* pasteboard) {
    ZKList* content = OVGetFoldersAndPhrases(folder);
    // Equal counts mean that nothing but phrases is inside: 3 phrases and a subfolder give 3
    // against 4 and are refused.
    if (content->getCount() == 0 || OVGetPhraseFiles(folder)->getCount() != content->getCount())
        return false;
    // Cleared only once the folder is accepted, so a refused drag leaves the pasteboard untouched.
    pasteboard->clearContents();
    pasteboard->setObjectForType(folder->getPosixPath(), "ZKPosixPathPboardType"_zk, true);
    pasteboard->setObjectForType(ZKNumber::createWithInt(content->getCount()), "count"_zk, true);
    if (ZKString* identifier = SXSourceWavePool::getSharedPool()->getFileArchiveIdentifierForPath(folder))
        pasteboard->setObjectForType(identifier, "archiveIdentifier"_zk, true);
    return true;
}

} // namespace

bool OVProcessorController::browserWriteItemsToPasteboard(ZKBrowser*, ZKList* items, ZKPasteboard* pasteboard) {
    if (!items || items->getCount() != 1)
        ZKNotImplemented();
    auto* path = ZKCast<ZKFilePath>(items->getFirstObject());
    if (!path)
        return false;
    if (path->isDirectory())
        return writeFolder(path, pasteboard);
    SXArrangement* phrase = _browser ? _browser->loadPhrase(path) : nullptr;
    if (!phrase) {
        tellThatFileWasNotRead(path);
        return false;
    }
    pasteboard->clearContents();
    // Passes a reference to the loaded phrase, so the receiver need not read the file again.
    pasteboard->setObjectReferenceForType(phrase, "OVArrangementPboardType"_zk);
    return true;
}
