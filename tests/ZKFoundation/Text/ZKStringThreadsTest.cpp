/*
 * Checks that strings can be made and read by four threads at once. Each test hands its work to
 * runOnThreads, which starts the threads together, gives each its own pool and joins them all, so
 * what the work captures by reference outlives them.
 */
#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "ZKFoundation/Text/ZKString.h"

#include <gtest/gtest.h>

#include <array>
#include <barrier>
#include <thread>
#include <vector>

namespace {

constexpr int threadCount = 4;

template <class Work>
void runOnThreads(const Work& work) {
    std::barrier start(threadCount);
    std::vector<std::thread> threads;
    for (int i = 0; i < threadCount; ++i)
        threads.emplace_back([&, i] {
            ZKPoolScope pool;
            // Without this wait the first thread could be done before the last one starts, and
            // nothing would overlap.
            start.arrive_and_wait();
            work(i);
        });
    for (std::thread& thread : threads)
        thread.join();
}

TEST(ZKStringThreads, ALiteralIsTheSameObjectOnEveryThread) {
    // Each character's address begins another C string, 30000 in all. Each thread fills only its
    // own vector, so no lock is needed.
    static const std::string text(30000, 'x');
    std::array<std::vector<ZKString*>, threadCount> strings;
    runOnThreads([&](int thread) {
        for (const char& character : text)
            strings[static_cast<size_t>(thread)].push_back(ZKString::createStaticWithConstCString(&character));
    });
    for (const auto& stringsOfThread : strings)
        EXPECT_EQ(stringsOfThread, strings[0]);
}

TEST(ZKStringThreads, AnImmutableStringIsReadByManyAtOnce) {
    ZKPoolScope pool;
    // New strings in each round let the threads compete again for the first conversion to the
    // other form.
    for (int round = 0; round < 200; ++round) {
        ZKString* chars = ZKString::createWithCString("a text in its 8-bit form, long enough for memory of its own");
        ZKString* uniChars = ZKString::createWithUTF8String("a text in its UTF-16 form, with an Ω");
        const uint32_t hash = ZKString::hashOfCString(chars->getCStringView());
        runOnThreads([&](int) {
            EXPECT_EQ(chars->getUniCharsView().substr(0, 6), u"a text");
            EXPECT_EQ(chars->getHash(), hash);
            EXPECT_EQ(uniChars->getCStringView().back(), ZKReplacementByte);
            EXPECT_EQ(uniChars->getLength(), 36);
        });
    }
}

} // namespace
