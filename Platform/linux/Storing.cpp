#include "Platform/Storing.h"

#include "Platform/Files.h"
#include "Platform/Threads.h"
#include "Platform/linux/System.h"

#include <fcntl.h>
#include <memory>

namespace platform {

void beginStoring(int fileHandle) noexcept {
    constexpr off64_t start = 0;
    constexpr off64_t wholeFile = 0; // as the length
    sync_file_range(fileHandle, start, wholeFile, SYNC_FILE_RANGE_WRITE);
}

// Such a thread can't be ended. It leaves nothing on the disk, should that come back.
bool doesDiskAnswer(const std::string& folder, Milliseconds longestWait) {
    const auto answer = std::make_shared<Event>();
    const Thread asker = Thread::start([answer, path = toSystemPath(folder)] {
        const File nameless(open(path.c_str(), O_TMPFILE | O_WRONLY | O_CLOEXEC, 0600));
        answer->signal();
    });
    return !asker || answer->wait(longestWait);
}

} // namespace platform
