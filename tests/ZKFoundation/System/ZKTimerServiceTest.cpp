/*
 * Drives repeating calls with a manually advanced clock to check their order without waiting.
 */
#include "ZKFoundation/System/ZKTimerService.h"

#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"

#include <gtest/gtest.h>
#include <string>

namespace {

TEST(ZKTimerService, CallsWhatIsDueInItsOrder) {
    ZKManualTimerService service;
    ZKTimerService::installService(&service);
    std::string calls;
    {
        ZKRepeatingCall fast;
        ZKRepeatingCall slow;
        ZKRepeatingCall once;
        slow.start(0.45, [&] { calls += 's'; });
        fast.start(0.2, [&] { calls += 'f'; });
        once.start(0.3, [&] {
            calls += 'o';
            once.stop();
        });
        service.advance(0.19);
        EXPECT_EQ(calls, "");
        service.advance(0.91);
        // At 1.1 seconds, f was due at 0.2, 0.4, 0.6, 0.8 and 1.0, s at 0.45 and 0.9, o at 0.3.
        EXPECT_EQ(calls, "fofsffsf");
        EXPECT_FALSE(once.isRunning());
        EXPECT_EQ(service.getTimerCount(), 2);
    }
    EXPECT_EQ(service.getTimerCount(), 0);
    // The service is a local, so it is uninstalled before it goes.
    ZKTimerService::installService(nullptr);
}

} // namespace
