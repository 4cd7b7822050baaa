/*
 * Hands each check to a Child whose lambda first makes a folder hang and then looks into it; the
 * test sees only whether that succeeds.
 */
#include "Platform/Storing.h"

#include "Child.h"
#include "HangingFolder.h"
#include "TestFolder.h"

#include <chrono>
#include <gtest/gtest.h>

using namespace platform;

namespace {

// As a song with many sounds does.
TEST(StoringTest, WaitsOnceForADiskWithManyFoldersThatDoesNotAnswer) {
    const TestFolder folder;
    Child child([&] {
        hangFolderWithItsFiles(folder / "Server");
        const auto start = std::chrono::steady_clock::now();
        // Waiting 1000 ms for each of the twenty folders would take 20 seconds, so an end within 5
        // shows that the wait is not repeated. The folder around them must be found all the while.
        for (int number = 0; number < 20; ++number)
            if (canLookInto(folder / ("Server/Takes/" + std::to_string(number)), Milliseconds(1000)) ||
                !canLookInto(folder.path()))
                return false;
        return std::chrono::steady_clock::now() - start < std::chrono::seconds(5);
    });
    EXPECT_TRUE(child.succeeds());
}

TEST(StoringTest, LooksAtADiskThatTakesNoFilesJustNow) {
    const TestFolder folder;
    Child child([&] {
        hangFolder(folder / "Stick");
        return !doesDiskAnswer(folder / "Stick", Milliseconds(100)) &&
               canLookInto(folder / "Stick", Milliseconds(5000));
    });
    EXPECT_TRUE(child.succeeds());
}

} // namespace
