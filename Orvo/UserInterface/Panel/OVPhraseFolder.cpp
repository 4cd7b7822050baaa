/*
 * Lists the folders and sound files of a folder, and puts the sound files in the order that a
 * "sort.plist" asks for. Each list starts with filterFolder; for the sorted one findSortList looks
 * for an order and findRank turns it into a number for each file.
 */
#include "Orvo/UserInterface/Panel/OVPhraseFolder.h"

#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <vector>

namespace {

// A folder that is null or no directory gives an empty list, not null.
template <class Condition>
ZKList* filterFolder(ZKFilePath* folder, Condition&& condition) {
    ZKRef<ZKList> found = ZKNew<ZKList>();
    for (ZKFilePath* entry :
         ZKEach<ZKFilePath>(folder && folder->isDirectory() ? folder->getDirectoryContent() : nullptr))
        if (condition(entry))
            found->addObject(entry);
    return found.autorelease();
}

// Null when there is none up to the root.
ZKList* findSortList(ZKFilePath* folder) {
    for (; folder; folder = folder->getDirectory()) {
        ZKFilePath* path = folder->getPathToFileWithName("sort.plist"_zk);
        // A file that yields no dictionary is passed over and the search goes on upwards, but a
        // dictionary without "sort" ends it with null.
        ZKDictionary* order = path && path->isFile() ? ZKDictionary::createWithContentsOfFile(path) : nullptr;
        if (order)
            return order->getObjectForKey<ZKList>("sort"_zk);
    }
    return nullptr;
}

// The index of the first beginning that fits, or the length of the list if none does: with "Verse"
// and "Chorus" in the list, "Chorus 2" has rank 1 and "Outro" rank 2, behind the listed ones.
int32_t findRank(ZKFilePath* file, ZKList* order) {
    int32_t rank = 0;
    for (ZKObject* beginning : *order) {
        if (auto* text = ZKCast<ZKString>(beginning); text && file->getLastPathComponent()->hasPrefix(text))
            break;
        ++rank;
    }
    return rank;
}

} // namespace

ZKList* OVGetFoldersAndPhrases(ZKFilePath* folder) {
    return filterFolder(folder,
                        [](ZKFilePath* entry) { return entry->isDirectory() || ZKSoundFile::isReadableFile(entry); });
}

ZKList* OVGetPhraseFiles(ZKFilePath* folder) {
    return filterFolder(folder,
                        [](ZKFilePath* entry) { return !entry->isDirectory() && ZKSoundFile::isReadableFile(entry); });
}

ZKList* OVGetSortedPhraseFiles(ZKFilePath* folder) {
    ZKList* files = OVGetPhraseFiles(folder);
    ZKList* order = findSortList(folder);
    if (!order)
        return files;
    std::vector<std::pair<int32_t, ZKFilePath*>> ranked;
    for (ZKFilePath* file : ZKEach<ZKFilePath>(files))
        ranked.emplace_back(findRank(file, order), file);
    // Stable, so files of equal rank keep the order of the folder.
    std::ranges::stable_sort(ranked, {}, &std::pair<int32_t, ZKFilePath*>::first);
    ZKRef<ZKList> sorted = ZKNew<ZKList>();
    for (const auto& [rank, file] : ranked)
        sorted->addObject(file);
    return sorted.autorelease();
}
