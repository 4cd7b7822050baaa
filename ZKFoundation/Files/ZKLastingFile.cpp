#include "ZKFoundation/Files/ZKLastingFile.h"

#include "ZKFoundation/Files/ZKWindowsFilePath.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"

#include <algorithm>

ZK_DESCRIBE(ZKLastingFile);

ZKLastingFile* ZKLastingFile::createForReading(ZKFilePath* filePath) {
    ZKRef<ZKLastingFile> file = ZKNew<ZKLastingFile>();
    try {
        file->initForReading(filePath);
    } catch (ZKException*) {
        return nullptr;
    }
    file->_length = file->getLength();
    return file.autorelease();
}

bool ZKLastingFile::readBytesAtPosition(int64_t position, void* bytes, int32_t* length) {
    const int32_t wanted = *length;
    if (Inherited::readBytesAtPosition(position, bytes, length))
        return true;
    const bool isAtEnd = *length >= std::min<int64_t>(wanted, _length - position);
    if (isAtEnd || !openAgain())
        return false;
    *length = wanted;
    return Inherited::readBytesAtPosition(position, bytes, length);
}

/// Not what has taken its place meanwhile.
bool ZKLastingFile::openAgain() {
    const ZKRef<ZKWindowsFilePath> path = ZKCast<ZKWindowsFilePath>(getFilePath());
    const auto info = path ? platform::fileInfo(path->getPlatformPath()) : std::nullopt;
    if (!info || info->size != _length)
        return false;
    const int64_t position = getPosition();
    try {
        initForReading(path);
        seekToPosition(position);
        return true;
    } catch (ZKException*) {
        return false;
    }
}
