/*
 * Takes equal paths as the same file at once, and asks the platform only when they differ and both
 * are paths on disk.
 */
#include "ZKFoundation/Files/ZKSameFile.h"

#include "ZKFoundation/Files/ZKWindowsFilePath.h"

bool ZKIsSameFile(ZKFilePath* path, ZKFilePath* other) {
    if (path->isEqual(other))
        return true;
    auto* pathOnDisk = ZKCast<ZKWindowsFilePath>(path);
    auto* otherOnDisk = ZKCast<ZKWindowsFilePath>(other);
    return pathOnDisk && otherOnDisk &&
           platform::isSameFile(pathOnDisk->getPlatformPath(), otherOnDisk->getPlatformPath());
}
