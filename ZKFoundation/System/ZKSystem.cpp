/*
 * Opens files for callers who work with the bare number of a file, and keeps the window handle of
 * the application. The flags are checked and taken apart here, and platform::File does the
 * opening. The window handle is atomic, so threads can set and read it without a lock.
 */
#include "ZKFoundation/System/ZKSystem.h"

#include "Platform/Files.h"
#include "ZKFoundation/Text/ZKString.h"

#include <atomic>

namespace {

std::atomic<void*> applicationWindowHandle{nullptr};

constexpr uint32_t accessFlags = 0x3;
constexpr uint32_t sharingFlags = 0x70;

platform::Creation creationFor(uint32_t flags) {
    if (!(flags & ZKOpenCreating))
        return platform::Creation::never;
    // ZKOpenCreatingIfMissing contains the bit of ZKOpenCreating, so both bits are compared:
    // 0x1000 gives always, 0x3000 gives ifMissing.
    const bool keepsExisting = (flags & ZKOpenCreatingIfMissing) == ZKOpenCreatingIfMissing;
    return keepsExisting ? platform::Creation::ifMissing : platform::Creation::always;
}

} // namespace

void* ZKGetApplicationWindowHandle() { return applicationWindowHandle; }

void ZKSetApplicationWindowHandle(void* windowHandle) { applicationWindowHandle = windowHandle; }

bool ZKIsWindowsNT() { return true; }

int32_t ZKOpenFileHandle(ZKString* path, uint32_t flags) {
    const uint32_t access = flags & accessFlags;
    const uint32_t sharing = flags & sharingFlags;
    // Each group holds a number, not single bits: access 3 and sharing 0x50 to 0x70 have no
    // meaning and are refused. Sharing 0 passes and shares nothing, like ZKOpenNotShared.
    if (access > ZKOpenForReadingAndWriting || sharing > ZKOpenOthersMayReadAndWrite)
        return -1;
    return platform::File::open(
               path->getUTF8String(),
               {.read = access != ZKOpenForWriting,
                .write = access != ZKOpenForReading,
                .creation = creationFor(flags),
                .othersMayRead = sharing == ZKOpenOthersMayRead || sharing == ZKOpenOthersMayReadAndWrite,
                .othersMayWrite = sharing == ZKOpenOthersMayWrite || sharing == ZKOpenOthersMayReadAndWrite,
                .inheritedByChildren = !(flags & ZKOpenNotInherited)})
        .release();
}
