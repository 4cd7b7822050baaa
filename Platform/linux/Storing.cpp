#include "Platform/Storing.h"

#include "Platform/Files.h"
#include "Platform/Threads.h"
#include "Platform/linux/System.h"

#include <algorithm>
#include <chrono>
#include <fcntl.h>
#include <map>
#include <memory>
#include <sys/stat.h>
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
using OpenQuestions = std::map<std::string, Question>;
OpenQuestions looks;
OpenQuestions trialsToWrite; ///< which a disk may refuse for longer

/// The system remembers folders of a lost server, but not how much room there is.
void lookAt(const std::string& path) {
    struct statvfs room;
    statvfs(path.c_str(), &room);
    struct stat status;
    stat(path.c_str(), &status);
}

void makeFile(const std::string& path) {
    lookAt(path);
    const File nameless(open(path.c_str(), O_TMPFILE | O_WRONLY | O_CLOEXEC, 0600));
}

// A thread that waits for an answer can't be ended. It leaves nothing on the disk, should that come back.
void ask(OpenQuestions& openQuestions, const std::string& folder) {
    const auto former = openQuestions.find(folder);
    if (former != openQuestions.end() && !former->second.answer->wait(Milliseconds(0)))
        return;
    const Question question{std::make_shared<Event>(), std::chrono::steady_clock::now()};
    const auto askDisk = &openQuestions == &looks ? lookAt : makeFile;
    const Thread asker = Thread::start([=, answer = question.answer, path = toSystemPath(folder)] {
        askDisk(path);
        answer->signal();
    });
    if (asker)
        openQuestions[folder] = question;
    else
        openQuestions.erase(folder);
}

/// Also where nobody could ask.
bool hasAnswered(OpenQuestions& openQuestions, const std::string& folder, Milliseconds longestWait) {
    const auto question = openQuestions.find(folder);
    if (question == openQuestions.end())
        return true;
    const auto end = question->second.begin + longestWait;
    const auto rest = std::chrono::duration_cast<Milliseconds>(end - std::chrono::steady_clock::now());
    if (!question->second.answer->wait(std::max(rest, Milliseconds(0))))
        return false;
    openQuestions.erase(question);
    return true;
}

} // namespace

bool doesDiskAnswer(const std::string& folder, Milliseconds longestWait) {
    return doDisksAnswer({folder}, longestWait).front();
}

std::vector<bool> doDisksAnswer(const std::vector<std::string>& folders, Milliseconds longestWait) {
    std::vector<bool> answers;
    for (const std::string& folder : folders)
        ask(trialsToWrite, folder);
    for (const std::string& folder : folders)
        answers.push_back(hasAnswered(trialsToWrite, folder, longestWait));
    return answers;
}

namespace {

/// The folder itself comes first.
std::vector<std::string> getWayUpFrom(const std::string& folder) {
    std::vector<std::string> way;
    for (size_t end = folder.size(); end != folder.npos && end > 0; end = folder.rfind('/', end - 1))
        way.push_back(folder.substr(0, end));
    return way;
}

} // namespace

bool canLookInto(const std::string& folder, Milliseconds longestWait) {
    constexpr Milliseconds usualWait(100);
    constexpr std::chrono::seconds trust(1);
    static std::map<std::string, std::chrono::steady_clock::time_point> answers;

    const std::vector<std::string> way = getWayUpFrom(folder);
    if (!std::ranges::all_of(way, [=](const std::string& path) { return hasAnswered(looks, path, longestWait); }))
        return false;
    const auto answer = answers.find(folder);
    if (answer != answers.end() && std::chrono::steady_clock::now() - answer->second < trust)
        return true;
    ask(looks, folder);
    if (!hasAnswered(looks, folder, usualWait)) {
        for (const std::string& path : way) // the next one to be asked may lie elsewhere on that disk
            ask(looks, path);
        if (!hasAnswered(looks, folder, longestWait))
            return false;
    }
    answers[folder] = std::chrono::steady_clock::now();
    return true;
}

} // namespace platform
