/*
 * Lets shells write into a ZKPipe that is read in the background. The reader announces new data
 * through the default center, and DataCollector fetches it with readData() when the test fires the
 * queue. The second test checks that a pipe can be given up while its child still holds it open.
 */
#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>

namespace {

class DataCollector : public ZKObject {
    ZK_OBJECT(DataCollector, ZKObject)
public:
    void handleNotification(ZKNotification* notification) override {
        // Null means that nothing is waiting to be read, as the end of the first test shows.
        if (ZKData* data = ZKCast<ZKPipe>(notification->getSender())->readData()) {
            const ZKLockedBytes bytes(data);
            text.append(bytes.begin(), bytes.end());
        }
    }
    std::string text;
};
ZK_DESCRIBE(DataCollector);

ZKRef<ZKTask> startShell(const char* script, ZKPipe* output) {
    auto task = ZKNew<ZKTask>();
    task->setExecutablePath(ZKFilePath::createWithPosixPath("/bin/sh"_zk));
    task->setArguments(ZKList::createWithObjects("-c"_zk, ZKString::createWithFormat("\"%s\"", script)));
    task->setStandardOutput(output);
    task->run();
    return task;
}

TEST(ZKPipe, AnnouncesWhatItReadsInTheBackground) {
    ZKPoolScope pool;
    const auto pipe = ZKNew<ZKPipe>();
    const auto collector = ZKNew<DataCollector>();
    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    // Registered before the reading starts, so no announcement can be missed.
    center->addObserver(collector, "ZKPipeReceivedDataNotification"_zk, pipe);
    const auto task = startShell("seq 1000", pipe);
    pipe->startReadingInBackground(true);
    EXPECT_THROW(pipe->startReadingInBackground(true), ZKException*);

    std::string expected;
    for (int i = 1; i <= 1000; ++i)
        expected += std::to_string(i) + "\n";
    // The output may come in several pieces, so the loop goes on until all 3893 characters are
    // there. The time limit keeps a lost notification from hanging the test.
    const double start = ZKGetTime();
    while (collector->text.size() < expected.size() && ZKGetTime() < start + 60) {
        center->fireQueuedNotifications();
        ZKThread::yield();
    }
    EXPECT_EQ(collector->text, expected);
    EXPECT_EQ(pipe->readData(), nullptr);
}

TEST(ZKPipe, EndsItsReaderWhileTheChildRunsOn) {
    ZKPoolScope pool;
    auto pipe = ZKNew<ZKPipe>();
    // With exec the shell becomes the sleep itself, so terminate() ends the sleeping process and
    // not just its parent.
    const auto task = startShell("exec sleep 1000", pipe);
    pipe->startReadingInBackground(true);
    // Task and test both let go of the pipe while the child is silent and still running. A reader
    // that waited for the end of the output would hold up the test for 1000 seconds.
    task->setStandardOutput(nullptr);
    pipe = nullptr;
    EXPECT_TRUE(task->isRunning());
    task->terminate();
}

} // namespace
