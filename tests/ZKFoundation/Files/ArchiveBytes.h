/*
 * Builds file archives byte by byte, opens them from memory or from disk, and flattens what is in
 * them into a map that tests can compare. A header followed by records and their data makes an
 * archive that openArchive can read without a file on disk. The objects returned are autoreleased,
 * so callers need a pool that outlives their use.
 */
#pragma once

#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFileArchive.h"
#include "ZKFoundation/Files/ZKFileArchiveFilePath.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <map>
#include <string>

// File archives as bytes, and what can be read from them.

template <class Number>
std::string bigEndian(Number number) {
    std::string bytes;
    // The highest byte goes first: 20u is shifted by 24, 16, 8 and 0 and gives 00 00 00 14.
    for (int shift = 8 * (sizeof(Number) - 1); shift >= 0; shift -= 8)
        bytes += static_cast<char>(number >> shift);
    return bytes;
}

// One record as it stands in an archive. Its fields take 4+4+8+8+4+4+4 bytes, then 512 for the
// name and 8 for the time, 556 together, so the name starts at 36 and the time at 548.
struct ArchiveRecord {
    uint64_t size = 0;
    uint64_t dataWord = 0;
    uint32_t parent = 0;
    std::string name; ///< ASCII
    uint64_t timeStamp = 0;
    uint32_t recordSize = 556;

    static constexpr uint64_t directory = uint64_t{1} << 63;

    std::string bytes() const {
        std::string units;
        // A character becomes two bytes, the high one zero. The resize then pads with zeros or
        // cuts at 256 characters.
        for (char character : name)
            units += std::string(1, '\0') + character;
        units.resize(512);
        return bigEndian(recordSize) + bigEndian(0u) + bigEndian(size) + bigEndian(dataWord) + bigEndian(0u) +
               bigEndian(0u) + bigEndian(parent) + units + bigEndian(timeStamp);
    }
};

// Takes 20 bytes, so the first record starts there. Layout 0 is the incremental one and 1 the
// compact one.
inline std::string sampleHeader(uint32_t layout, uint32_t count) {
    return "ZKFA" + bigEndian(20u) + bigEndian(0u) + bigEndian(layout) + bigEndian(count);
}

/// An archive over these bytes; raises when they are none.
inline ZKFileArchive* openArchive(const std::string& bytes) {
    ZKRef<ZKFile> file = ZKNew<ZKFile>();
    file->setDataForReading(dataOf(bytes));
    ZKRef<ZKFileArchive> archive = ZKNew<ZKFileArchive>();
    archive->openWithFile(file, static_cast<int32_t>(bytes.size()));
    return archive.autorelease();
}

inline ZKFileArchive* openArchiveForWriting(const std::string& path) {
    ZKRef<ZKFileArchive> archive = ZKNew<ZKFileArchive>();
    archive->openForWriting(pathOf(path));
    return archive.autorelease();
}

inline ZKFileArchiveFilePath* pathIn(ZKFileArchive* archive, const std::string& path) {
    return archive->getFilePathForPosixPath(ZKString::createWithUTF8String(path));
}

// True only when closing succeeded too; a path that cannot be opened gives false.
inline bool store(ZKFilePath* path, const std::string& content) {
    ZKFile* file = path->openFileForWriting();
    return file && file->writeData(dataOf(content)) && file->close();
}

using Tree = std::map<std::string, std::string>;

/// Every folder and file below the path with its content.
inline void addToTree(Tree& tree, ZKFilePath* path) {
    for (ZKFilePath* entry : ZKEach<ZKFilePath>(path->getDirectoryContent())) {
        const bool isFolder = entry->isDirectory();
        // Folders get an entry of their own so that empty ones show up. A file without readable
        // data appears as "(none)".
        tree[textOf(entry)] = isFolder ? "(folder)" : bytesOf(ZKData::createWithContentsOfFile(entry));
        if (isFolder)
            addToTree(tree, entry);
    }
}

inline Tree treeOf(ZKFileArchive* archive) {
    Tree tree;
    addToTree(tree, archive->getRootFilePath());
    return tree;
}
