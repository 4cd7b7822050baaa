#include "Platform/FileVersion.h"

#include "Platform/Files.h"
#include "tests/Platform/TestFolder.h"

#include <gtest/gtest.h>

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
    ASSERT_TRUE(replaceFile(folder.write("New", "two"), path));
    EXPECT_NE(fileVersion(path), first);
    const auto second = fileVersion(path);
    folder.write("Song", "three");
    EXPECT_NE(fileVersion(path), second);
}

} // namespace
} // namespace platform
