#include "Platform/FileVersion.h"

#include "Platform/Files.h"
#include "tests/Platform/TestFolder.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <thread>

namespace platform {
namespace {

TEST(FileVersionTest, ChangesWithTheContent) {
    const TestFolder folder;
    const std::string path = folder / "Song";
    EXPECT_FALSE(fileVersion(path));
    folder.write("Song", "one");
    const auto first = fileVersion(path);
    ASSERT_TRUE(first);
    EXPECT_EQ(fileVersion(path), first);

    // Of the same length and within the same second.
    const auto waitForClock = [] { std::this_thread::sleep_for(std::chrono::milliseconds(20)); };
    waitForClock();
    std::filesystem::rename(folder.write("New", "two"), path);
    EXPECT_NE(fileVersion(path), first);
    const auto second = fileVersion(path);
    folder.write("Song", "three");
    EXPECT_NE(fileVersion(path), second);
}

TEST(FileVersionTest, StaysWhenAVolumeNumbersItsFilesAnew) {
    const TestFolder folder;
    const std::string path = folder.write("Song", "one");
    const auto version = fileVersion(path);
    std::filesystem::copy(path, folder / "Same"); // another file with all that this one has
    std::filesystem::last_write_time(folder / "Same", std::filesystem::last_write_time(path));
    std::filesystem::rename(folder / "Same", path);
    EXPECT_EQ(fileVersion(path), version);
}

} // namespace
} // namespace platform
