/*
 * Tests ZKTask both as the current process, with its exit handlers, and as a launcher of real
 * programs built by makeTask. Handlers report through the shared list calledAtExit, which a test
 * must clear before use. Ending a process is tried inside a Child, so that the test run itself
 * goes on. Started programs are judged by their pipe, their termination status or the logged line.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "tests/Platform/Child.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

std::vector<int> calledAtExit;

// The pointer is read when the handlers run, not when they are added, so the number must live
// until then.
void note(void* number) { calledAtExit.push_back(*static_cast<int*>(number)); }

ZKRef<ZKTask> makeTask(const char* program, std::initializer_list<const char*> arguments) {
    auto task = ZKNew<ZKTask>();
    task->setExecutablePath(ZKFilePath::createWithPosixPath(ZKString::createWithCString(program)));
    const auto list = ZKNew<ZKList>();
    for (const char* argument : arguments)
        list->addObject(ZKString::createWithCString(argument));
    task->setArguments(list);
    return task;
}

std::string readAll(ZKPipe* pipe) {
    std::string text;
    // A null result marks the end of the output and stops the loop; until then a piece has at most
    // 256 bytes.
    while (ZKData* data = pipe->readData()) {
        const ZKLockedBytes bytes(data);
        EXPECT_LE(bytes.size(), 256U);
        text.append(bytes.begin(), bytes.end());
    }
    return text;
}

int32_t waitFor(ZKTask* task) {
    while (task->isRunning())
        ZKThread::sleepForSeconds(0.001);
    return task->getTerminationStatus();
}

// -- The end of this process

TEST(ZKTask, RunsExitHandlersOnceAndBackwards) {
    static int numbers[] = {1, 2, 3, 4};
    ZKTask* task = ZKTask::getCurrentTask();
    calledAtExit.clear();
    for (int& number : numbers)
        task->addExitHandler(note, &number);
    task->removeExitHandler(note, &numbers[1]);
    // What is added by a handler runs too.
    task->addExitHandler([](void* number) { ZKTask::getCurrentTask()->addExitHandler(note, number); }, &numbers[1]);
    task->runExitHandlers();
    task->runExitHandlers();
    // The lambda was added last and runs first; it adds 2, now the newest, so 2 precedes 4, 3 and
    // 1. The second run finds nothing left.
    EXPECT_THAT(calledAtExit, ElementsAre(2, 4, 3, 1));
}

TEST(ZKTask, ReleasesAtExitWhatItWasGiven) {
    const auto object = ZKNew<ZKObject>();
    // This extra reference is the one handed over: the count stays 2 until the handlers run, then
    // drops to 1.
    object->retain();
    EXPECT_EQ(ZKTask::getCurrentTask()->releaseAtExit(object.get()), object);
    EXPECT_EQ(ZKTask::getCurrentTask()->releaseAtExit<ZKObject>(nullptr), nullptr);
    EXPECT_EQ(object->getRetainCount(), 2);
    ZKTask::getCurrentTask()->runExitHandlers();
    EXPECT_EQ(object->getRetainCount(), 1);
}

class Witness : public ZKObject {
    ZK_OBJECT(Witness, ZKObject)
public:
    void handleNotification(ZKNotification*) override { ZKTask::getCurrentTask()->setTerminationStatus(42); }
};
ZK_DESCRIBE(Witness);

TEST(ZKTask, TellsBeforeItEndsThisProcess) {
    Child child([] {
        ZKPoolScope pool;
        const auto witness = ZKNew<Witness>();
        ZKNotificationCenter::getDefaultCenter()->addObserver(witness, "ZKTaskWillTerminateNotification"_zk);
        // The observer sets 42 and this handler adds 1, so 43 proves that the notification
        // precedes the handlers and that the status is read after both.
        ZKTask::getCurrentTask()->addExitHandler(
            [](void*) {
                ZKTask* task = ZKTask::getCurrentTask();
                task->setTerminationStatus(task->getTerminationStatus() + 1);
            },
            nullptr);
        ZKTask::getCurrentTask()->terminate();
        // Reached only if terminate() returns.
        return false;
    });
    EXPECT_EQ(child.wait(), 43);
    ZKPoolScope pool;
    EXPECT_THROW(ZKNew<ZKTask>()->exit(), ZKException*);
}

// -- Children

TEST(ZKTask, PassesArgumentsAsDoubleQuotesGroupThem) {
    ZKPoolScope pool;
    // What a shell would expand or run arrives as it stands.
    const auto task = makeTask("/usr/bin/printf", {"[%s]", "one  \"a  b\" $HOME;`id`", "\"\" x\"y z\" '*  \\'"});
    const auto output = ZKNew<ZKPipe>();
    task->setStandardOutput(output);
    task->run();
    // printf repeats its format for each argument, so brackets show where the list entries were
    // split. Empty quotes make an empty argument, x"y z" joins into one, while single quotes and
    // backslashes stay ordinary characters.
    EXPECT_EQ(readAll(output), "[one][a  b][$HOME;`id`][][xy z]['*][\\']");
    EXPECT_EQ(waitFor(task), 0);
}

TEST(ZKTask, KnowsHowAChildHasEnded) {
    ZKPoolScope pool;
    const auto failing = makeTask("/bin/sh", {"-c \"exit 3\""});
    failing->run();
    EXPECT_EQ(waitFor(failing), 3);
    failing->terminate();
    EXPECT_EQ(failing->getTerminationStatus(), 3);

    const auto endless = makeTask("/bin/sleep", {"1000"});
    endless->run();
    EXPECT_TRUE(endless->isRunning());
    // A running child also reports 0, so the status means something only once isRunning() is
    // false.
    EXPECT_EQ(endless->getTerminationStatus(), 0);
    endless->terminate();
    EXPECT_FALSE(endless->isRunning());
    // A child ended by a signal reports the negated signal number, here SIGTERM, 15.
    EXPECT_EQ(endless->getTerminationStatus(), -15);
}

TEST(ZKTask, LogsWhatItCannotStart) {
    ZKPoolScope pool;
    const auto task = makeTask("/no such/program", {"-a", "b"});
    EXPECT_THROW(task->isRunning(), ZKException*);
    internal::CaptureStdout();
    task->run();
    // A failed start is logged, not raised; error 2 is ENOENT, and the path is quoted because it
    // contains a blank.
    EXPECT_EQ(internal::GetCapturedStdout(), "ZKTask::run failed for (LastError 2) '\"/no such/program\" -a b'\n");
    EXPECT_THROW(ZKNew<ZKTask>()->run(), ZKException*);
}

} // namespace
