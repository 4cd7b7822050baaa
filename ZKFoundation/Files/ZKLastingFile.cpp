/*
 * Reads through a handle that is opened anew when a read comes back shorter than the file allows.
 * createForReading notes the length and version at opening; a failed read is measured against that
 * length, and hasChanged compares the handle's present version with the one noted. Opening again
 * leaves both as they were, so a file of the same size that was written to meanwhile still counts
 * as changed.
 */
#include "ZKFoundation/Files/ZKLastingFile.h"

#include "ZKFoundation/Files/ZKFileArchiveFile.h"
#include "ZKFoundation/Files/ZKWindowsFilePath.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"

#include <algorithm>
#include <atomic>

ZK_DESCRIBE(ZKLastingFile);

namespace {

// Atomic, so that several threads can count and ask without a lock.
std::atomic<int32_t> returnCount = 0;

} // namespace

int32_t ZKLastingFile::getReturnCount() noexcept { return returnCount; }
void ZKLastingFile::countReturn() noexcept { ++returnCount; }

ZKLastingFile* ZKLastingFile::createForReading(ZKFilePath* filePath) {
    ZKRef<ZKLastingFile> file = ZKNew<ZKLastingFile>();
    try {
        file->initForReading(filePath);
    } catch (ZKException*) {
        return nullptr;
    }
    file->_length = file->getLength();
    file->_version = platform::fileVersion(file->getFileHandle());
    return file.autorelease();
}

bool ZKLastingFile::readBytesAtPosition(int64_t position, void* bytes, int32_t* length) {
    const int32_t wanted = *length;
    if (Inherited::readBytesAtPosition(position, bytes, length))
        return true;
    // With 100 bytes in the file, a read of 20 at position 90 is whole once 10 have come, so
    // running into the end doesn't open the file again.
    const auto isWhole = [&] { return *length >= std::min<int64_t>(wanted, _length - position); };
    if (isWhole() || !openAgain())
        return false;
    *length = wanted;
    const bool isRead = Inherited::readBytesAtPosition(position, bytes, length);
    if (isRead || isWhole()) // a damaged disk would come back again and again
        countReturn();
    return isRead;
}

/// Not what has taken its place meanwhile.
bool ZKLastingFile::openAgain() {
    const ZKRef<ZKWindowsFilePath> path = ZKCast<ZKWindowsFilePath>(getFilePath());
    const auto info = path ? platform::fileInfo(path->getPlatformPath()) : std::nullopt;
    if (!info || info->size != _length)
        return false;
    // Taken before the file is opened anew, so that whoever reads in sequence goes on where he
    // was.
    const int64_t position = getPosition();
    try {
        initForReading(path);
        seekToPosition(position);
        return true;
    } catch (ZKException*) {
        return false;
    }
}

bool ZKLastingFile::hasChanged() {
    const auto version = platform::fileVersion(getFileHandle());
    return version && version != _version;
}

bool ZKHasFileChanged(ZKFile* file) {
    if (auto* lastingFile = ZKCast<ZKLastingFile>(file))
        return lastingFile->hasChanged();
    auto* archiveFile = ZKCast<ZKFileArchiveFile>(file);
    return archiveFile && archiveFile->hasChanged();
}
