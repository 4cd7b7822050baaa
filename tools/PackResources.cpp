// Packs what a folder holds into an archive that can only be read: PackResources FOLDER ARCHIVE

#include "ZKFoundation/ZKFoundation.h"

#include <cstdio>

namespace {

ZKFilePath* pathOf(const char* path) { return ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(path)); }

bool pack(ZKFilePath* folder, ZKFilePath* packet) {
    ZKFilePath* draftPath = packet->getTemporarySiblingPath(0, true);
    ZKRef<ZKFileArchive> draft = ZKNew<ZKFileArchive>();
    draft->openForWriting(draftPath);
    bool isPacked = folder->isDirectory();
    for (ZKFilePath* entry : ZKEach<ZKFilePath>(folder->getDirectoryContent()))
        isPacked = isPacked && entry->copyToPath(draft->getRootFilePath());
    isPacked = isPacked && draft->writeCompactCopyToFilePath(packet);
    draft->close();
    draftPath->deleteFile();
    return isPacked;
}

} // namespace

int main(int argc, char** argv) {
    if (argc != 3) {
        std::fprintf(stderr, "usage: %s FOLDER ARCHIVE\n", argv[0]);
        return 2;
    }
    return ZKEnter([&] { return pack(pathOf(argv[1]), pathOf(argv[2])); }) ? 0 : 1;
}
