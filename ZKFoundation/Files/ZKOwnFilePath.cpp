/*
 * Puts steps around the inherited ways to create a folder or open a file for writing, so that new
 * ones get their rights from the user's file. The three open methods pass their inherited
 * counterpart to openWith, which does the rest in a fixed order. Without a user's file no rights
 * are set.
 */
#include "ZKFoundation/Files/ZKOwnFilePath.h"

#include "Platform/OwnFiles.h"
#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Text/ZKString.h"

ZKFilePath* ZKOwnFilePath::createWithPosixPath(ZKString* posixPath, ZKFilePath* usersFile) {
    const ZKRef<ZKOwnFilePath> path = ZKNew<ZKOwnFilePath>();
    path->initWithPosixPath(posixPath);
    if (usersFile)
        path->_usersFile = usersFile->getPosixPath()->getUTF8String();
    return ZKRef(path).autorelease();
}

bool ZKOwnFilePath::createDirectory() {
    const bool isCreated = ZKWindowsFilePath::createDirectory();
    if (isCreated && !_usersFile.empty()) {
        platform::limitReadersOfFolder(getPlatformPath(), _usersFile);
        platform::shareFolder(getPlatformPath());
    }
    return isCreated;
}

template <class Open>
ZKFile* ZKOwnFilePath::openWith(Open open) {
    // Has to come before opening, which would otherwise follow the link and write to the file it
    // leads to.
    if (!platform::removeLink(getPlatformPath()))
        return nullptr;
    // Asked before opening, since afterwards the file is there in any case. One that was there
    // keeps its rights.
    const bool isNew = !platform::fileInfo(getPlatformPath());
    ZKFile* file = open();
    if (file && isNew && !_usersFile.empty()) {
        platform::limitReaders(file->getFileHandle(), _usersFile);
        platform::shareFile(file->getFileHandle(), getPlatformPath());
    }
    return file;
}

ZKFile* ZKOwnFilePath::openFileForWriting() {
    return openWith([this] { return ZKWindowsFilePath::openFileForWriting(); });
}

ZKFile* ZKOwnFilePath::openFileForAppending() {
    return openWith([this] { return ZKWindowsFilePath::openFileForAppending(); });
}

ZKFile* ZKOwnFilePath::openFileForReplacing() {
    return openWith([this] { return ZKWindowsFilePath::openFileForReplacing(); });
}
