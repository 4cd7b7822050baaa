/*
 * Opens files through ZKOpenFileHandle and checks what access, creation, sharing and inheritance
 * flags do to the result, the content and the folder. The fixture wraps the handles in
 * platform::File, whose truth value tells success, and gives each test its own TestFolder.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "tests/Platform/TestFolder.h"

#include <fcntl.h>
#include <gtest/gtest.h>

namespace {

class ZKOpenFileHandleTest : public testing::Test {
protected:
    platform::File open(const std::string& name, uint32_t flags) {
        return platform::File(ZKOpenFileHandle(ZKString::createWithUTF8String(folder / name), flags));
    }

    ZKPoolScope pool;
    TestFolder folder;
};

TEST_F(ZKOpenFileHandleTest, OpensAsItsFlagsSay) {
    folder.write("file", "content");
    EXPECT_FALSE(open("missing", ZKOpenForReading));
    EXPECT_TRUE(open("file", ZKOpenForReading));
    EXPECT_TRUE(open("file", ZKOpenForWriting | ZKOpenCreatingIfMissing));
    EXPECT_EQ(folder.read("file"), "content");
    EXPECT_TRUE(open("file", ZKOpenForWriting | ZKOpenCreating));
    EXPECT_EQ(folder.read("file"), "");
    EXPECT_TRUE(open("new", ZKOpenForReadingAndWriting | ZKOpenCreatingIfMissing));
    // The temporary File lives until the full expression ends, so the descriptor is still open
    // while fcntl asks about it.
    EXPECT_EQ(fcntl(open("file", ZKOpenNotInherited).handle(), F_GETFD) & FD_CLOEXEC, FD_CLOEXEC);
    EXPECT_EQ(fcntl(open("file", 0).handle(), F_GETFD) & FD_CLOEXEC, 0);
}

TEST_F(ZKOpenFileHandleTest, RefusesFlagsWithoutMeaning) {
    for (const uint32_t flags : {0x3U, 0x50U, 0x70U}) {
        EXPECT_FALSE(open("new", flags | ZKOpenCreating)) << flags;
        // Counting files shows that refusal comes before creation, even with ZKOpenCreating set.
        EXPECT_EQ(folder.count(), 0U);
    }
}

TEST_F(ZKOpenFileHandleTest, SharesAsAgreed) {
    const struct {
        uint32_t sharing;
        bool othersMayRead;
        bool othersMayWrite;
    } cases[] = {{0, false, false}, {0x10, false, false}, {0x20, true, false}, {0x30, false, true}, {0x40, true, true}};
    folder.write("file", "content");
    for (const auto& each : cases) {
        const platform::File first = open("file", ZKOpenForReadingAndWriting | each.sharing);
        // Both later opens use 0x40, which permits others everything, so a refusal can come only
        // from what the still open first handle shares.
        EXPECT_EQ(bool(open("file", ZKOpenForReading | 0x40)), each.othersMayRead) << each.sharing;
        EXPECT_EQ(bool(open("file", ZKOpenForWriting | 0x40)), each.othersMayWrite) << each.sharing;
    }
}

} // namespace
