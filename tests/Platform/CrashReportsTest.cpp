#include "Platform/CrashReports.h"
#include "Platform/CrashedThreads.h"
#include "Platform/EndRequests.h"
#include "Platform/Threads.h"

#include "tests/Platform/Child.h"
#include "tests/Platform/TestFolder.h"

#include <csignal>
#include <cstdlib>
#include <gmock/gmock.h>
#include <sched.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/syscall.h>

using namespace platform;
using namespace testing;

namespace {

std::string reportPath;

void report(const Crash& crash) {
    printWhileCrashing(writeCrashReport(reportPath.c_str(), &crash) ? "" : "no report\n");
}

// Runs the crash where another handler has been before ours, and answers how the process ended.
int crash(const std::function<void()>& work) {
    Child child([&] {
        for (const int each : {SIGSEGV, SIGABRT})
            signal(each, [](int number) { _exit(100 + number); });
        installCrashHandler(report);
        work();
        return true;
    });
    return child.wait();
}

int useStack(int depth) {
    volatile char block[4096] = {};
    return depth == 0 ? block[0] : useStack(depth - 1) + block[depth % 4096];
}

TEST(CrashReports, ACrashIsReportedAndThenHandledAsBefore) {
    const TestFolder folder;
    reportPath = folder / "report";
    void* page = mmap(nullptr, 4096, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);

    EXPECT_EQ(crash([&] { *static_cast<volatile char*>(page) = 1; }), 100 + SIGSEGV);
    char address[40];
    snprintf(address, sizeof address, "address %p\n", page);
    EXPECT_THAT(folder.read("report"),
                AllOf(HasSubstr("signal  11\n"), HasSubstr(address), HasSubstr("PlatformTests")));

    EXPECT_EQ(crash([] { abort(); }), 100 + SIGABRT);
    EXPECT_THAT(folder.read("report"), HasSubstr("signal  6\n"));
}

TEST(CrashReports, AnEndlessRecursionIsReportedToo) {
    const TestFolder folder;
    reportPath = folder / "report";
    crash([] { useStack(1'000'000); });
    EXPECT_THAT(folder.read("report"), HasSubstr("signal  11\n"));
}

TEST(CrashReports, ACrashingHandlerEndsTheProcess) {
    Child child([] {
        signal(SIGSEGV, SIG_DFL);
        installCrashHandler([](const Crash&) { raise(SIGSEGV); });
        abort();
        return true;
    });
    EXPECT_EQ(child.wait(), -SIGSEGV);
}

TEST(CrashReports, ACrashedThreadWaitsForTheMainThread) {
    const TestFolder folder;
    const auto crashBesideMainThread = [&](Milliseconds patience) {
        signal(SIGABRT, SIG_DFL);
        installCrashHandler([](const Crash&) {});
        holdCrashedThreads(patience);
        Thread thread = Thread::start([] { abort(); });
        while (!beginToSaveAfterCrash())
            sleepFor(Milliseconds(1));
        sleepFor(Milliseconds(100));
        folder.write("work", "saved");
        letCrashGoOn();
        thread.join();
        return true;
    };
    EXPECT_EQ(Child([&] { return crashBesideMainThread(Milliseconds(60'000)); }).wait(), -SIGABRT);
    EXPECT_EQ(folder.read("work"), "saved");
    folder.write("work", "");
    EXPECT_EQ(Child([&] { return crashBesideMainThread(Milliseconds(10)); }).wait(), -SIGABRT);
    EXPECT_EQ(folder.read("work"), "") << "it has waited for too long";
}

TEST(CrashReports, AMainThreadThatWaitsForTheCrashedOneIsReplaced) {
    const TestFolder folder;
    const auto crashWithLock = [&](bool doesMainThreadSave) {
        signal(SIGABRT, SIG_DFL);
        installCrashHandler([](const Crash&) {});
        holdCrashedThreads(Milliseconds(1000));
        Thread::start([&] {
            if (waitForCrashOfMainThread())
                folder.write("work", "saved by the watcher");
            letCrashGoOn();
        });
        Mutex lock;
        Thread::start([&] {
            static_cast<void>(lock.lock());
            abort();
        });
        while (!hasThreadCrashed())
            sleepFor(Milliseconds(1));
        if (doesMainThreadSave && beginToSaveAfterCrash()) {
            sleepFor(Milliseconds(700)); // a large song
            folder.write("work", beginToSaveAfterCrash() ? "saved twice" : "saved");
            letCrashGoOn();
        }
        return lock.lock();
    };
    EXPECT_EQ(Child([&] { return crashWithLock(false); }).wait(), -SIGABRT);
    EXPECT_EQ(folder.read("work"), "saved by the watcher");
    EXPECT_EQ(Child([&] { return crashWithLock(true); }).wait(), -SIGABRT);
    EXPECT_EQ(folder.read("work"), "saved");
}

TEST(CrashReports, AMainThreadThatIsStoppedWithALockGoesOnUntilItGivesItBack) {
    const TestFolder folder;
    Child child([&] {
        signal(SIGABRT, SIG_DFL);
        installCrashHandler([](const Crash&) {});
        holdCrashedThreads(Milliseconds(600));
        Mutex lock;
        static_cast<void>(lock.lock());
        Thread::start([&] {
            if (waitForCrashOfMainThread() && lock.lock())
                folder.write("work", "saved");
            letCrashGoOn();
        });
        EndRequests requests(nullptr, Milliseconds(100));
        raise(SIGTERM);
        const double end = monotonicSeconds() + 0.2; // it is stopped meanwhile
        while (monotonicSeconds() < end) {
        }
        lock.unlock();
        sleepFor(Milliseconds(10'000));
        return true;
    });
    EXPECT_EQ(child.wait(), -SIGABRT);
    EXPECT_EQ(folder.read("work"), "saved");
}

/// Sleeps where no signal reaches it until that file is there, as while a disk doesn't answer.
void sleepInSystemUntil(const std::string& path) {
    if (syscall(SYS_clone, CLONE_VFORK | SIGCHLD, nullptr, nullptr, nullptr, nullptr) != 0)
        return;
    kill(getppid(), SIGTERM);
    for (int count = 0; count < 10'000 && access(path.c_str(), F_OK) != 0; ++count)
        usleep(1000);
    _exit(0);
}

TEST(CrashReports, AMainThreadThatSleepsInTheSystemIsReplacedWhenItIsToldToEnd) {
    const TestFolder folder;
    Child child([&] {
        signal(SIGABRT, SIG_DFL);
        installCrashHandler([](const Crash&) {});
        holdCrashedThreads(Milliseconds(60'000));
        Thread::start([&] {
            if (waitForCrashOfMainThread())
                folder.write("work", "saved");
            letCrashGoOn();
        });
        EndRequests requests(nullptr, Milliseconds(100));
        sleepInSystemUntil(folder / "work");
        return true;
    });
    EXPECT_EQ(child.wait(), -SIGABRT);
    EXPECT_EQ(folder.read("work"), "saved");
}

TEST(CrashReports, ACrashedMainThreadWaitsForTheThreadThatWatchesIt) {
    const TestFolder folder;
    const auto crashMainThread = [&](bool isWatcherSound) {
        signal(SIGABRT, SIG_DFL);
        installCrashHandler([](const Crash&) {});
        holdCrashedThreads(Milliseconds(60'000));
        Thread::start([&] {
            if (waitForCrashOfMainThread() && isWatcherSound) {
                folder.write("work", "saved");
                letCrashGoOn();
            }
            abort();
        });
        sleepFor(Milliseconds(100));
        abort();
        return true;
    };
    EXPECT_EQ(Child([&] { return crashMainThread(true); }).wait(), -SIGABRT);
    EXPECT_EQ(folder.read("work"), "saved");
    EXPECT_EQ(Child([&] { return crashMainThread(false); }).wait(), -SIGABRT) << "at once";
}

TEST(CrashReports, NoReportGoesThroughALink) {
    const TestFolder folder;
    folder.write("victim", "precious");
    std::filesystem::create_symlink(folder / "victim", folder / "link");
    EXPECT_FALSE(writeCrashReport((folder / "link").c_str(), nullptr));
    EXPECT_EQ(folder.read("victim"), "precious");
    EXPECT_TRUE(writeCrashReport((folder / "report").c_str(), nullptr));
    EXPECT_THAT(folder.read("report"), HasSubstr("thread"));
}

TEST(CrashReports, NoReportIsWrittenWhereThereIsNoRoom) {
    const TestFolder folder;
    Child child([&] {
        const rlimit room = {100, 100};
        signal(SIGXFSZ, SIG_IGN);
        return setrlimit(RLIMIT_FSIZE, &room) == 0 && !writeCrashReport((folder / "report").c_str(), nullptr);
    });
    EXPECT_EQ(child.wait(), 0);
}

} // namespace
