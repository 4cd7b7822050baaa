/*
 * Reads folders, sorts and filters what they hold, and answers what kind of item a path is. Two
 * caches keyed by folder, one of listings and one of whether a folder holds a sound, live as long
 * as the program and lose entries only through forgetDirectory and forgetVolume. A change on the
 * disk is therefore not seen by getContentsOfDirectory until the folder is forgotten, while
 * readFolder looks at the disk each time. Items in an archive are led back to the archive's own
 * file wherever the disk or the enclosing folder matters.
 */
#include "Common/Application/Depot/SXFolderContents.h"

#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/SoundLibrary/SXSoundbank.h"
#include "Common/Model/SourceWaves/SXMidiFileFromSxdReader.h"
#include "Platform/Files.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Files/ZKFileArchive.h"
#include "ZKFoundation/Files/ZKFileArchiveFilePath.h"
#include "ZKFoundation/Files/ZKLostDisk.h"
#include "ZKFoundation/Files/ZKWindowsFilePath.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <vector>

namespace {

ZKDictionary* makeCache() {
    ZKRef<ZKDictionary> cache = ZKNew<ZKDictionary>();
    cache->setUsesHashIndex(true);
    // Detached, so the reference passes to the static pointers below, which never give it up.
    return cache.detach();
}

/// By folder.
ZKDictionary* getListings() {
    static ZKDictionary* const listings = makeCache();
    return listings;
}

/// Whether a folder holds a sound.
ZKDictionary* getSoundAnswers() {
    static ZKDictionary* const answers = makeCache();
    return answers;
}

/// With its name at hand, since large folders take many comparisons.
struct NamedPath {
    ZKRef<ZKString> name;
    // Not retained: the list that the paths came from must outlive the entries, as it does in
    // readFolder.
    ZKFilePath* path;

    bool operator<(const NamedPath& other) const {
        return name->compareWithOptions(other.name, ZKString::IgnoresCase) < 0;
    }
};

} // namespace

ZKList* SXFolderContents::getContentsOfDirectory(ZKFilePath* folder) {
    if (auto* listing = getListings()->getObjectForKey<ZKList>(folder))
        return listing;
    const ZKRef<ZKList> content = readFolder(folder);
    // A failure is not remembered, so a folder whose disk comes back is read at the next call.
    if (!content)
        return nullptr;
    const ZKRef<ZKList> listing = ZKNew<ZKList>();
    const ZKPoolScope pool;
    for (ZKFilePath* path : ZKEach<ZKFilePath>(content))
        if (isShownInBrowser(path))
            listing->addObject(path);
    getListings()->setObjectForKey(listing, folder);
    // The cache owns the list now. The caller's pointer is good only until the folder is
    // forgotten, so keep a reference if that can happen.
    return listing;
}

ZKRef<ZKList> SXFolderContents::readFolder(ZKFilePath* folder) {
    const ZKPoolScope pool; // a large folder leaves much behind
    // Asked first, since reading a folder on a disk that doesn't answer could block.
    const ZKRef<ZKList> content = ZKCanLookInto(folder) ? folder->getDirectoryContent() : nullptr;
    if (!content)
        return nullptr;
    std::vector<NamedPath> files;
    for (ZKFilePath* path : ZKEach<ZKFilePath>(content))
        files.push_back({path->getLastPathComponent(), path});
    // Stable, because names that differ only in case compare as equal: "kick.wav" and "Kick.wav"
    // keep the order in which the folder gave them.
    std::ranges::stable_sort(files, std::less<>());
    ZKRef<ZKList> sorted = ZKNew<ZKList>();
    for (const NamedPath& file : files)
        sorted->addObject(file.path);
    return sorted;
}

void SXFolderContents::forgetDirectory(ZKFilePath* folder) {
    // Both caches must go together, or the answer about sounds would speak of a listing that is
    // gone.
    getListings()->removeObjectForKey(folder);
    getSoundAnswers()->removeObjectForKey(folder);
}

void SXFolderContents::forgetVolume(ZKFilePath* volume) {
    for (ZKDictionary* cache : {getListings(), getSoundAnswers()}) {
        // A copy of the keys, since entries are removed from the cache during the loop.
        const ZKRef<ZKList> folders = ZKList::createWithList(cache->getKeys());
        for (ZKFilePath* folder : ZKEach<ZKFilePath>(folders))
            if (liesIn(folder, volume))
                cache->removeObjectForKey(folder);
    }
}

bool SXFolderContents::canReach(ZKFilePath* path) {
    auto* inArchive = ZKCast<ZKFileArchiveFilePath>(path);
    // What lies in an archive is reachable when the archive's file is.
    return ZKCanLookInto(inArchive ? inArchive->getFileArchive()->getFilePath() : path);
}

bool SXFolderContents::isShownInBrowser(ZKFilePath* path) {
    if (path->getPosixPath()->hasSuffix(".lproj"_zk) && path->isDirectory())
        return false;
    auto* diskPath = ZKCast<ZKWindowsFilePath>(path);
    if (!diskPath)
        return true; // in an archive nothing is hidden
    const std::optional<platform::FileInfo> info = platform::fileInfo(diskPath->getPlatformPath());
    // A file without any information, such as one deleted meanwhile, is left out like a hidden
    // one.
    return info && !info->isHidden;
}

// -- What is worth showing

bool SXFolderContents::isBranch(ZKFilePath* path) {
    return path && (path->isDirectory() || SXSoundbank::isSoundbankFile(path));
}

bool SXFolderContents::isArrangementFile(ZKFilePath* path) {
    return path && path->getFileType()->isEqual(SXArrangementDocument::getArrangementFileType());
}

bool SXFolderContents::isListedSoundFile(ZKFilePath* path) {
    // Each file of a pair leads to the one path that stands for both, so only that one equals its
    // own answer.
    return ZKSoundFile::isReadableFile(path) && path->isEqual(ZKSoundFile::findSoundFilePath(path));
}

ZKList* SXFolderContents::filterBrowserItems(ZKList* paths) {
    if (!paths)
        return nullptr;
    ZKRef<ZKList> items = ZKNew<ZKList>();
    {
        const ZKPoolScope pool;
        for (ZKFilePath* path : ZKEach<ZKFilePath>(paths))
            if (isBranch(path) || isArrangementFile(path) || isListedSoundFile(path))
                items->addObject(path);
    }
    return items.autorelease();
}

bool SXFolderContents::folderContainsSoundFiles(ZKFilePath* folder) {
    if (!folder)
        return false;
    // The test is whether there is an answer at all; a remembered "no" is an object too and also
    // saves the search.
    if (auto* answer = getSoundAnswers()->getObjectForKey<ZKNumber>(folder))
        return answer->getBoolValue();
    const auto isSound = [](ZKFilePath* path) { return path->isFile() && ZKSoundFile::isReadableFile(path); };
    ZKList* content = getContentsOfDirectory(folder);
    if (!content)
        return false; // its disk may only be away
    const bool hasSound = std::ranges::any_of(ZKEach<ZKFilePath>(content), isSound);
    getSoundAnswers()->setObjectForKey(ZKNumber::createWithBool(hasSound), folder);
    return hasSound;
}

ZKFilePath* SXFolderContents::getEnclosingItem(ZKFilePath* path) {
    ZKFilePath* folder = path->getDirectory();
    auto* inArchive = ZKCast<ZKFileArchiveFilePath>(path);
    if (!inArchive)
        return folder;
    ZKFileArchive* archive = inArchive->getFileArchive();
    // The archive's root is skipped. For Drums/Kick in D:\Kit the steps are Drums, then D:\Kit
    // itself, then D:\.
    return folder && !folder->isEqual(archive->getRootFilePath()) ? folder : archive->getFilePath();
}

bool SXFolderContents::liesIn(ZKFilePath* path, ZKFilePath* folder) {
    // Climbs until the folder is met or nothing encloses the path any more; path is null then,
    // which makes the answer false.
    while (path && !path->isEqual(folder))
        path = getEnclosingItem(path);
    return path;
}

bool SXFolderContents::hasNotes(ZKFilePath* path) {
    try {
        return SXMidiFileFromSxdReader::hasNotes(SXMidiFileFromSxdReader::getSharedReader()->getSxdInfo(path));
    } catch (ZKException* exception) {
        // A sound whose analysis can't be read counts as one without notes, so the caller needs no
        // handling of its own.
        ZKLog("Cannot read the notes of %@: %@", path->getPosixPath(), exception->getReason());
        return false;
    }
}
