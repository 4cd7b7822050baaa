/*
 * Lets four threads log at once and checks that no line is torn or lost.
 */
#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>
#include <sstream>
#include <thread>

namespace {

TEST(ZKLog, LinesOfSeveralThreadsStayWhole) {
    constexpr int threadCount = 4;
    constexpr int lineCount = 200;
    testing::internal::CaptureStdout();
    std::vector<std::thread> threads;
    for (int i = 0; i < threadCount; ++i)
        threads.emplace_back([i] {
            // Each thread repeats a letter of its own, so a line mixed from two threads contains a
            // character that differs from its first.
            const std::string text(500, static_cast<char>('a' + i));
            for (int line = 0; line < lineCount; ++line)
                ZKLog("%s", text);
        });
    for (std::thread& thread : threads)
        thread.join();

    std::istringstream output(testing::internal::GetCapturedStdout());
    int lines = 0;
    for (std::string line; std::getline(output, line); ++lines)
        ASSERT_EQ(line, std::string(500, line.at(0)));
    // 4 threads with 200 lines each make 800.
    EXPECT_EQ(lines, threadCount * lineCount);
}

} // namespace
