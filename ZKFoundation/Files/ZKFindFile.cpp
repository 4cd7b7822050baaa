#include "ZKFoundation/Files/ZKFindFile.h"

#include "Platform/ComposedText.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

namespace {

bool isThere(ZKFilePath* path) { return path->isFile() || path->isDirectory(); }

bool hasOnlyPlainLetters(ZKString* name) {
    return std::ranges::all_of(name->getUniCharsView(), [](char16_t character) { return character < 0x80; });
}

/// Null when there is none.
ZKFilePath* findFolderOfFile(ZKFilePath* path) {
    ZKFilePath* folder = path->getDirectory();
    ZKFilePath* above = folder ? folder->getDirectory() : nullptr;
    // The folder of a path takes itself for one that is there.
    return above ? ZKFindFile(above->getPathToFileWithName(folder->getLastPathComponent())) : folder;
}

} // namespace

bool ZKIsSameName(ZKString* name, ZKString* other) {
    if (name->isEqual(other))
        return true;
    return !hasOnlyPlainLetters(name) && !hasOnlyPlainLetters(other) &&
           platform::composedText(name->getUTF8String()) == platform::composedText(other->getUTF8String());
}

ZKFilePath* ZKFindFile(ZKFilePath* path) {
    if (isThere(path))
        return path;
    ZKFilePath* folder = findFolderOfFile(path);
    if (!folder)
        return nullptr;
    ZKString* name = path->getLastPathComponent();
    if (ZKFilePath* file = folder->getPathToFileWithName(name); isThere(file))
        return file;
    if (hasOnlyPlainLetters(name))
        return nullptr;
    // No folder is listed for that: it may have ten thousand files, and lie on a slow disk.
    const std::string text = name->getUTF8String();
    for (const std::string& form : {platform::composedText(text), platform::decomposedText(text)})
        if (ZKFilePath* file = folder->getPathToFileWithName(ZKString::createWithUTF8String(form)); isThere(file))
            return file;
    return nullptr;
}
