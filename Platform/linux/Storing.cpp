#include "Platform/Storing.h"

#include <fcntl.h>

namespace platform {

void beginStoring(int fileHandle) noexcept {
    constexpr off64_t start = 0;
    constexpr off64_t wholeFile = 0; // as the length
    sync_file_range(fileHandle, start, wholeFile, SYNC_FILE_RANGE_WRITE);
}

} // namespace platform
