/*
 * Four threads read one shared archive while they write into another, and no read or store may go
 * wrong. Failures are counted in an atomic and judged after every thread has joined, which must
 * happen before the locals that the threads refer to are gone.
 */
#include "Platform/Threads.h"
#include "tests/ZKFoundation/Files/ArchiveBytes.h"

#include <atomic>
#include <gtest/gtest.h>

namespace {

TEST(ZKFileArchive, ServesSeveralThreadsAtOnce) {
    ZKPoolScope pool;
    const TestFolder folder;
    ZKRef<ZKFileArchive> draft = openArchiveForWriting(folder / "draft");
    for (const char* name : {"/a", "/b", "/c", "/d"})
        ASSERT_TRUE(store(pathIn(draft, name), std::string(100'000, name[1])));
    ASSERT_TRUE(draft->writeCompactCopyToFilePath(pathOf(folder / "bank")));
    ZKRef<ZKFileArchive> bank = ZKFileArchive::createWithFilePath(pathOf(folder / "bank"));

    std::atomic<int> errors{0};
    std::vector<platform::Thread> threads;
    for (char letter = 'a'; letter <= 'd'; ++letter)
        threads.push_back(platform::Thread::start([&, letter] {
            const std::string path = std::string("/") + letter;
            for (int turn = 0; turn < 20; ++turn) {
                ZKPoolScope threadPool;
                ZKFile* file = pathIn(bank, path)->openFileForReading();
                // Ten pieces of 10,000 bytes are exactly one file.
                for (int piece = 0; piece < 10; ++piece)
                    errors += bytesOf(file->readDataOfLength(10'000)) != std::string(10'000, letter);
                errors += !store(pathIn(draft, "/new" + path), std::string(static_cast<size_t>(turn + 1), letter));
            }
        }));
    for (platform::Thread& thread : threads)
        thread.join();
    EXPECT_EQ(errors, 0);
    // Four files from the start, the folder /new and four files in it make 9.
    EXPECT_EQ(treeOf(draft).size(), 9u);
    EXPECT_EQ(treeOf(draft)["/new/c"], std::string(20, 'c'));
}

} // namespace
