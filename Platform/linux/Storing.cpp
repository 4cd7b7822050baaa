#include "Platform/Storing.h"

#include "Platform/Files.h"
#include "Platform/Threads.h"
#include "Platform/linux/System.h"

#include <algorithm>
#include <chrono>
#include <fcntl.h>
#include <map>
#include <memory>
#include <sys/statvfs.h>

namespace platform {

void beginStoring(int fileHandle) noexcept {
    constexpr off64_t start = 0;
    constexpr off64_t wholeFile = 0; // as the length
    sync_file_range(fileHandle, start, wholeFile, SYNC_FILE_RANGE_WRITE);
}

namespace {

/// By folder. Only the main thread asks, or the one that keeps copies in its place.
struct Question {
    std::shared_ptr<Event> answer;
    std::chrono::steady_clock::time_point begin;
};
std::map<std::string, Question> openQuestions;

bool isAnswerMissing(const std::string& folder, Milliseconds longestWait) {
    const auto former = openQuestions.find(folder);
    if (former == openQuestions.end())
        return false;
    const auto end = former->second.begin + longestWait;
    const auto rest = std::chrono::duration_cast<Milliseconds>(end - std::chrono::steady_clock::now());
    if (!former->second.answer->wait(std::max(rest, Milliseconds(0))))
        return true;
    openQuestions.erase(former);
    return false;
}

/// The system remembers folders of a lost server, but not how much room there is.
void askDisk(const std::string& path) {
    struct statvfs status;
    statvfs(path.c_str(), &status);
    const File nameless(open(path.c_str(), O_TMPFILE | O_WRONLY | O_CLOEXEC, 0600));
}

} // namespace

// A thread that waits for an answer can't be ended. It leaves nothing on the disk, should that come back.
bool doesDiskAnswer(const std::string& folder, Milliseconds longestWait) {
    if (isAnswerMissing(folder, longestWait))
        return false;
    const auto answer = std::make_shared<Event>();
    const auto begin = std::chrono::steady_clock::now();
    const Thread asker = Thread::start([answer, path = toSystemPath(folder)] {
        askDisk(path);
        answer->signal();
    });
    if (!asker || answer->wait(longestWait))
        return true;
    openQuestions[folder] = {answer, begin};
    return false;
}

} // namespace platform
