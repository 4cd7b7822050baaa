/*
 * Checks that ZKSwapFile moves the bytes of registered ZKData to disk and brings them back
 * unchanged when they are needed. The default swap file exists once per process, so tests that
 * need it in a special folder run in child processes, which set TMPDIR before they first ask for
 * it. One test stays in the parent and follows the layout of the default file byte by byte; the
 * last one drives the passes by hand on a swap file of its own.
 */
#include "ZKFoundation/Files/ZKSwapFile.h"

#include "Platform/Clock.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "tests/Platform/Child.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

namespace {

// Stands first: a process has one swap file, and the children here open theirs.
TEST(ZKSwapFile, IsPrivateAndFollowsNoLinkAndServesOneProcess) {
    ZKPoolScope pool;
    const TestFolder folder;
    const auto swapOut = [&](const std::string& bytes) {
        ZKPoolScope innerPool;
        setenv("TMPDIR", folder.path().c_str(), 1);
        ZKRef<ZKData> data = dataOf(bytes);
        ZKSwapFile::getDefaultSwapFile()->registerData(data);
        ZKSwapFile::getDefaultSwapFile()->swapOutData(data);
        // Comparing the bytes brings them back from the file, so this checks the whole round trip.
        return bytesOf(data) == bytes;
    };
    folder.write("letter", "dear mother");
    // A link waits under the name of the swap file. Writing through it would destroy the letter.
    symlink((folder / "letter").c_str(), (folder / "Corvane VM.CRVM").c_str());
    Child first([&] {
        const bool isWhole = swapOut("first");
        // Tells the parent that this child has its swap file open. It then holds on to it until
        // "done" has content, so that the second child meets a file in use.
        folder.write("ready", "");
        while (folder.read("done").empty())
            platform::sleepFor(platform::Milliseconds(1));
        return isWhole;
    });
    while (!pathOf(folder / "ready")->isFile())
        platform::sleepFor(platform::Milliseconds(1));
    EXPECT_TRUE(Child([&] { return swapOut("second"); }).succeeds());
    folder.write("done", "yes");
    EXPECT_TRUE(first.succeeds());
    EXPECT_EQ(folder.read("letter"), "dear mother");
    // The first child got the name with "~", and the second had to move on to "~1".
    EXPECT_EQ(folder.read("Corvane VM.CRVM~") + folder.read("Corvane VM.CRVM~1"), "firstsecond");
    struct stat status;
    ASSERT_EQ(stat((folder / "Corvane VM.CRVM~").c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0600u);
}

TEST(ZKSwapFile, LeavesDataInMemoryWhereItCannotHaveAFile) {
    ZKPoolScope pool;
    const TestFolder folder;
    EXPECT_TRUE(Child([&] {
                    ZKPoolScope innerPool;
                    setenv("TMPDIR", (folder / "missing").c_str(), 1);
                    // Without this the failure to open the swap file could end the child before
                    // the data is checked.
                    ZKContinueAfterFatalErrors();
                    ZKRef<ZKData> data = dataOf("kept");
                    ZKSwapFile::getDefaultSwapFile()->registerData(data);
                    ZKSwapFile::getDefaultSwapFile()->swapOutData(data);
                    return bytesOf(data) == "kept";
                }).succeeds());
}

std::string contentOfSwapFile(ZKSwapFile* swapFile) {
    // Moves the position of the swap file, so swapping must not rely on where it was left.
    swapFile->seekToPosition(0);
    return bytesOf(swapFile->readDataToEnd());
}

TEST(ZKSwapFile, HoldsDataUntilSomebodyLooksAtIt) {
    ZKPoolScope pool;
    // The offsets below start at 0, which holds because the tests before this one swap in children
    // and leave this process's file alone.
    ZKSwapFile* swapFile = ZKSwapFile::getDefaultSwapFile();
    const std::string texts[] = {std::string(100, 'a'), std::string(50, 'b'), std::string(120, 'c'),
                                 std::string(80, 'd')};
    ZKData* data[4];
    for (int index = 0; index < 4; ++index)
        swapFile->registerData(data[index] = dataOf(texts[index]));

    swapFile->swapOutData(data[0]);
    swapFile->swapOutData(data[1]);
    EXPECT_EQ(contentOfSwapFile(swapFile), texts[0] + texts[1]);
    EXPECT_EQ(data[0]->getLength(), 100);
    // Brings the first data back and frees bytes 0 to 99.
    EXPECT_EQ(bytesOf(data[0]), texts[0]);

    // The first gap that is large enough is taken, else the end.
    swapFile->swapOutData(data[2]);
    // The 120 bytes of c did not fit into the 100 free ones and went to the end. These 80 do fit,
    // and 20 old bytes of a remain behind them.
    swapFile->swapOutData(data[3]);
    EXPECT_EQ(contentOfSwapFile(swapFile), texts[3] + std::string(20, 'a') + texts[1] + texts[2]);
    // Data that is swapped out has to come back before it can grow.
    data[3]->appendBytes("!", 1);
    EXPECT_EQ(bytesOf(data[3]), texts[3] + "!");
    for (int index = 0; index < 3; ++index)
        EXPECT_EQ(bytesOf(data[index]), texts[index]);
}

TEST(ZKSwapFile, TakesNextWhatNobodyHolds) {
    ZKPoolScope pool;
    ZKRef<ZKSwapFile> swapFile = ZKNew<ZKSwapFile>();
    const TestFolder folder;
    swapFile->initForAppending(pathOf(folder / "swap"));
    ZKData* held = dataOf("held");
    ZKData* idle = dataOf("idle");
    ZKData* empty = dataOf("");
    for (ZKData* data : {held, idle, empty})
        swapFile->registerData(data);
    // Locked bytes may be in use through a pointer, so the passes must leave them in memory.
    held->lockBytes();
    // Data need not go out in the first pass, so several are run. Afterwards the file holds "idle"
    // alone: the locked data stayed, and the empty one has nothing to write.
    for (int pass = 0; pass < 7; ++pass)
        swapFile->runSwapOutPass();
    EXPECT_EQ(folder.read("swap"), "idle");
    held->unlockBytes();
    // Fetches the bytes while the swap file still knows the data, before it is unregistered.
    swapFile->swapInData(idle);
    for (ZKData* data : {held, idle, empty})
        swapFile->unregisterData(data);
    // A pass with nothing registered must do no harm.
    swapFile->runSwapOutPass();
    EXPECT_EQ(bytesOf(held) + bytesOf(idle) + bytesOf(empty), "heldidle");
}

} // namespace
