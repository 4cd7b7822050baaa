#pragma once

#include "ZKFoundation/ZKForward.h"

#include <cstdint>

/// The window that stands for the application, as its window system knows it. The view system sets it.
void* ZKGetApplicationWindowHandle();
void ZKSetApplicationWindowHandle(void* windowHandle);

/// Whether the system's calls take Unicode text. They do.
bool ZKIsWindowsNT();

/// How ZKOpenFileHandle opens a file: one flag of each group, added up.
enum ZKOpenFlag : uint32_t {
    ZKOpenForReading = 0,
    ZKOpenForWriting = 1,
    ZKOpenForReadingAndWriting = 2,

    ZKOpenNotShared = 0x10,
    ZKOpenOthersMayRead = 0x20,
    ZKOpenOthersMayWrite = 0x30,
    ZKOpenOthersMayReadAndWrite = 0x40,

    ZKOpenNotInherited = 0x80,

    ZKOpenCreating = 0x1000, ///< an existing file is emptied
    ZKOpenCreatingIfMissing = 0x1000 | 0x2000,
};
/// The system's number for the opened file, which the caller closes, or -1.
int32_t ZKOpenFileHandle(ZKString* path, uint32_t flags);
