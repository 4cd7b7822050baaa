#include "Platform/EndRequests.h"

#include "tests/Platform/Child.h"

#include <gtest/gtest.h>

namespace platform {
namespace {

TEST(EndRequestsTest, WaitUntilSomebodyTakesThem) {
    static std::atomic<int> toldCount;
    Child child([] {
        EndRequests requests([]() noexcept { ++toldCount; });
        bool areAllTaken = !requests.take();
        for (const int signal : {SIGTERM, SIGHUP, SIGINT}) {
            raise(signal);
            areAllTaken = areAllTaken && requests.take() && !requests.take();
        }
        return areAllTaken && toldCount == 3;
    });
    EXPECT_TRUE(child.succeeds());
}

TEST(EndRequestsTest, EndTheProcessWhenNobodyWaitsForThem) {
    Child child([] {
        { const EndRequests requests(nullptr); }
        raise(SIGTERM);
        return true;
    });
    EXPECT_EQ(child.wait(), -SIGTERM);
}

TEST(EndRequestsTest, CrashTheThreadThatHangs) {
    const auto hang = [](bool takesFirst) {
        EndRequests requests(nullptr, Milliseconds(50));
        raise(SIGTERM);
        if (takesFirst && !requests.take())
            return false;
        sleepFor(Milliseconds(200));
        return true;
    };
    EXPECT_EQ(Child([&] { return hang(true); }).wait(), 0);
    EXPECT_EQ(Child([&] { return hang(false); }).wait(), -SIGABRT);
}

TEST(EndRequestsTest, LeaveAloneWhatIsMeantToOutliveItsTerminal) {
    Child child([] {
        signal(SIGHUP, SIG_IGN);
        EndRequests requests(nullptr);
        raise(SIGHUP);
        return !requests.take();
    });
    EXPECT_TRUE(child.succeeds());
}

} // namespace
} // namespace platform
