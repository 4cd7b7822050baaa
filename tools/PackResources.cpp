// Packs what a folder holds into an archive that can only be read, and further files with it:
//     PackResources FOLDER ARCHIVE [FILE...]
// Drawings become images; each appearance gets them in its own colours. The texts in "interfaces" become UI documents:
// Interface.h tells how to write them.

#include "ZKFoundation/ZKFoundation.h"
#include "tools/Artwork.h"
#include "tools/Interface.h"

#include <cstdio>
#include <set>

namespace fs = std::filesystem;

namespace {

ZKFilePath* pathOf(const fs::path& path) {
    return ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(path.string()));
}

// -- Appearances

/// An appearance, from what it is based on to itself.
struct Appearance {
    std::vector<fs::path> folders;
    Artwork::Colors colors;
};

Appearance readAppearance(const fs::path& folder) {
    ZKDictionary* info = ZKDictionary::createWithContentsOfFile(pathOf(folder / "Info.plist"));
    if (!info)
        return {};
    Appearance appearance;
    if (auto* base = info->getObjectForKey<ZKString>("basedOn"_zk))
        appearance = readAppearance(folder.parent_path() / (base->getUTF8String() + ".appearance"));
    appearance.folders.push_back(folder);
    auto* colors = info->getObjectForKey<ZKDictionary>("colors"_zk);
    for (ZKString* name : ZKEach<ZKString>(colors ? colors->getKeys() : nullptr)) {
        auto* value = colors->getObjectForKey<ZKString>(name);
        if (value && value->getLength() == 6 && !colors->containsKey(value))
            appearance.colors[name->getUTF8String()] = value->getUTF8String();
    }
    return appearance;
}

// -- A copy of the folder, with images in the place of drawings

// Those in "images" belong to all appearances: they come to lie in the packet's root.
bool drawImages(const fs::path& source, const fs::path& draft) {
    const fs::path sharedFolder = source / "images";
    Artwork shared;
    if (fs::exists(sharedFolder))
        shared.addFolder(sharedFolder);
    bool isDrawn = shared.isEmpty() || shared.writeImages(draft, {});
    for (const fs::directory_entry& entry : fs::directory_iterator(source)) {
        if (entry.path().extension() != ".appearance")
            continue;
        const Appearance appearance = readAppearance(entry.path());
        Artwork artwork;
        for (auto folder = appearance.folders.rbegin(); folder != appearance.folders.rend(); ++folder)
            artwork.addFolder(*folder);
        artwork.addColoredDrawings(shared);
        if (!appearance.colors.empty() && !artwork.isEmpty())
            isDrawn = isDrawn && artwork.writeImages(draft / entry.path().filename(), appearance.colors);
    }
    return isDrawn;
}

void removeDrawings(const fs::path& draft) {
    fs::remove_all(draft / "images");
    std::vector<fs::path> drawings;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(draft))
        if (entry.path().extension() == ".svg")
            drawings.push_back(entry.path());
    for (const fs::path& drawing : drawings)
        fs::remove(drawing);
}

// -- UI documents, which come to lie in the packet's root

bool writeInterfaces(const fs::path& source, const fs::path& draft) {
    bool isWritten = true;
    for (const fs::directory_entry& text : fs::directory_iterator(source / "interfaces"))
        isWritten = writeInterface(text, draft / text.path().stem().concat(".zkui")) && isWritten;
    fs::remove_all(draft / "interfaces");
    return isWritten;
}

// -- The archive

bool pack(const fs::path& folder, ZKFilePath* packet) {
    ZKFilePath* draftPath = packet->getTemporarySiblingPath(0, true);
    ZKRef<ZKFileArchive> draft = ZKNew<ZKFileArchive>();
    draft->openForWriting(draftPath);
    std::set<fs::path> entries; // in the same order on every machine
    for (const fs::directory_entry& entry : fs::directory_iterator(folder))
        entries.insert(entry.path());
    bool isPacked = !entries.empty();
    for (const fs::path& entry : entries)
        isPacked = isPacked && pathOf(entry)->copyToPath(draft->getRootFilePath());
    isPacked = isPacked && draft->writeCompactCopyToFilePath(packet);
    draft->close();
    draftPath->deleteFile();
    return isPacked;
}

} // namespace

int main(int argc, char** argv) {
    if (argc < 3) {
        std::fprintf(stderr, "usage: %s FOLDER ARCHIVE [FILE...]\n", argv[0]);
        return 2;
    }
    const fs::path source = argv[1];
    const fs::path packet = argv[2];
    const fs::path draft = packet.parent_path() / (packet.stem().string() + ".folder");
    fs::remove_all(draft);
    fs::copy(source, draft, fs::copy_options::recursive);
    removeDrawings(draft);
    for (int i = 3; i < argc; ++i)
        fs::copy(argv[i], draft);
    const bool isPacked = ZKEnter(
        [&] { return writeInterfaces(source, draft) && drawImages(source, draft) && pack(draft, pathOf(packet)); });
    return isPacked ? 0 : 1;
}
