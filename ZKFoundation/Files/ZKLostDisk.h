#pragma once

#include "Platform/Storing.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Text/ZKString.h"

/// False while the disk of that folder doesn't answer, as that of a lost server. Whoever looked for a file there would
/// wait for good, and nobody knows whether it's gone. True where there is no folder.
inline bool ZKCanLookInto(ZKFilePath* folder, platform::Milliseconds longestWait = platform::longestAwakening) {
    return !folder || platform::canLookInto(folder->getPosixPath()->getUTF8String(), longestWait);
}
