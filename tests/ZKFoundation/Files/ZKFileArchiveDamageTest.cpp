/*
 * Damages archives in many ways and checks that reading them gives an error or part of the
 * original, and that writing to them keeps its word. The fixture builds one archive per layout and
 * keeps its bytes and its tree; the parameterized tests alter the bytes and pass them to
 * useArchive or openArchive. Further tests build records by hand, kill a writing process again and
 * again, or limit the size a file may reach. These last ones write in a child process and look at
 * the archive from the parent.
 */
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "tests/Platform/Child.h"
#include "tests/ZKFoundation/Files/ArchiveBytes.h"

#include "Platform/Clock.h"

#include <gtest/gtest.h>

// What a damaged archive, or one that was interrupted, gives: an error, or less than there was, and never anything
// else.

namespace {

// The parameter is true for the compact layout and false for the incremental one.
class ZKFileArchiveDamage : public testing::TestWithParam<bool> {
protected:
    // The log is switched off beyond this object, so the destructor has to switch it on again,
    // also after a failed assertion.
    ZKFileArchiveDamage() { ZKLogOff(); }
    ~ZKFileArchiveDamage() override { ZKLogOn(); }

    // A small archive of each layout, with free records in the incremental one.
    void SetUp() override {
        ZKPoolScope pool;
        ZKFileArchive* archive = openArchiveForWriting(_folder / "bank");
        for (const char* path : {"/gone", "/a/one", "/a/sub/two", "/three", "/dir/gone"})
            ASSERT_TRUE(store(pathIn(archive, path), path));
        // Deleting /dir takes /dir/gone with it. Both layouts are then expected to show /a,
        // /a/one, /a/sub, /a/sub/two and /three.
        ASSERT_TRUE(pathIn(archive, "/gone")->deleteFile() && pathIn(archive, "/dir")->deleteDirectory());
        _tree = treeOf(archive);
        const bool isCompact = GetParam();
        if (isCompact) {
            ASSERT_TRUE(archive->writeCompactCopyToFilePath(pathOf(_folder / "copy")));
        }
        _bytes = _folder.read(isCompact ? "copy" : "bank");
    }

    // Opens the bytes, looks at everything in them, and answers what could be read; nothing for an archive that cannot
    // be opened. Then lets somebody write there.
    Tree useArchive(const std::string& bytes) {
        ZKPoolScope pool;
        Tree tree;
        try {
            // An error while walking the tree counts like one while opening: nothing was read.
            tree = treeOf(openArchive(bytes));
        } catch (ZKException*) {
            return {};
        }
        _folder.write("damaged", bytes);
        // Errors are allowed here as well and do not touch the tree read above.
        try {
            ZKFileArchive* archive = openArchiveForWriting(_folder / "damaged");
            archive->writeCompactCopyToFilePath(pathOf(_folder / "damaged copy"));
            for (const char* path : {"/a/one", "/a/new", "/three"}) {
                // A store may fail, but one that reports success must be readable with the new
                // content.
                if (!archive->isReadOnly() && store(pathIn(archive, path), "new content")) {
                    EXPECT_EQ(bytesOf(ZKData::createWithContentsOfFile(pathIn(archive, path))), "new content");
                }
            }
            pathIn(archive, "/a")->deleteDirectory();
        } catch (ZKException*) {
        }
        return tree;
    }

    // Missing paths are fine, because only what was read is looked up. A path that is there must
    // be an original one, with its full content or "(none)"; a shortened content fails.
    void expectPartOfTree(const Tree& tree, size_t place) const {
        for (const auto& [path, content] : tree) {
            const auto original = _tree.find(path);
            EXPECT_TRUE(original != _tree.end() && (content == original->second || content == "(none)"))
                << path << " at " << place;
        }
    }

    const TestFolder _folder{"/dev/shm"}; // many archives, none of which need reach a disk
    Tree _tree;
    std::string _bytes;
};

TEST_P(ZKFileArchiveDamage, ACutArchiveGivesLess) {
    // The undamaged bytes must give everything, or the loop below would pass with an archive that
    // never opens.
    EXPECT_EQ(useArchive(_bytes), _tree);
    for (size_t length = 0; length < _bytes.size(); ++length)
        expectPartOfTree(useArchive(_bytes.substr(0, length)), length);
}

TEST_P(ZKFileArchiveDamage, AFlippedBitDoesNoHarm) {
    for (size_t place = 0; place < _bytes.size(); ++place) {
        // Zero bytes are tried at one place in seven, which keeps the number of archives bearable.
        if (_bytes[place] == 0 && place % 7 != 0) // most of a record is empty
            continue;
        std::string flipped = _bytes;
        // The bit moves with the place: at place 10 it is bit 2, so the byte is changed by 4.
        flipped[place] = static_cast<char>(flipped[place] ^ 1 << place % 8);
        // The tree is ignored, since a flip inside a file's content rightly changes what is read.
        useArchive(flipped);
    }
}

TEST_P(ZKFileArchiveDamage, AnExtremeNumberDoesNoHarm) {
    const uint64_t extremes[] = {0,          1,          555,        0x7FFFFFFF,  0x80000000,
                                 0xFFFFFFFF, 1ull << 62, 1ull << 63, ~0ull - 600, ~0ull};
    // Pairs of place and size. The first four are the numbers of the header after its four
    // letters.
    std::vector<std::pair<size_t, size_t>> numbers = {{4, 4}, {8, 4}, {12, 4}, {16, 4}};
    // The search starts at the record named "a", whose name lies 36 bytes into it. Later records
    // are found by their first number, 556, which is 02 2C in hexadecimal.
    for (size_t name = _bytes.find(std::string("\0a\0\0", 4)); name != _bytes.npos;
         name = _bytes.find(std::string("\0\0\2\x2C", 4), name)) {
        const size_t record = name == _bytes.find(std::string("\0a\0\0", 4)) ? name - 36 : name;
        // These are the places of the number fields in ArchiveRecord, leaving out the one at 4.
        for (const auto& [offset, size] : {std::pair{0, 4}, {8, 8}, {16, 8}, {24, 4}, {28, 4}, {32, 4}, {548, 8}})
            numbers.emplace_back(record + static_cast<size_t>(offset), size);
        name = record + 556;
    }
    // The header gives 4 places and a record 7, so more than 20 means that at least three records
    // were found.
    ASSERT_GT(numbers.size(), 20u);
    for (const auto& [place, size] : numbers)
        for (uint64_t extreme : extremes)
            useArchive(std::string(_bytes).replace(place, size, bigEndian(extreme).substr(8 - size)));
}

TEST_P(ZKFileArchiveDamage, ANameLeadsNowhereElse) {
    for (const char* name : {"..", ".", "../x", "/etc/x", "a\\..\\..\\x", ""}) {
        ZKPoolScope pool;
        const bool isCompact = GetParam();
        // In the compact layout dataWord is the place of the data, 20 for the header plus 556 for
        // the record. In the incremental one it is the room behind the record, here 1 byte.
        const ArchiveRecord record = {.size = 1, .dataWord = isCompact ? 576u : 1u, .name = name};
        ZKFileArchive* archive = openArchive(sampleHeader(isCompact, 1) + record.bytes() + "x");
        EXPECT_TRUE(treeOf(archive).empty()) << name;
    }
}

TEST(ZKFileArchive, NoFileReachesIntoTheNextRecord) {
    ZKPoolScope pool;
    // It claims 500 bytes with room for 1. The file is left out, but its room still leads to the
    // second record.
    const ArchiveRecord first = {.size = 500, .dataWord = 1, .name = "first"};
    const ArchiveRecord second = {.size = 1, .dataWord = 1, .name = "second"};
    EXPECT_EQ(treeOf(openArchive(sampleHeader(0, 2) + first.bytes() + "1" + second.bytes() + "2")),
              (Tree{{"/second", "2"}}));
}

TEST(ZKFileArchive, OneThatWasCutCanOnlyBeRead) {
    ZKPoolScope pool;
    const TestFolder folder;
    const ArchiveRecord record = {.size = 4, .dataWord = 4, .name = "song"};
    // The header promises two records, and the data of the second ends after two of its four
    // bytes.
    folder.write("bank", sampleHeader(0, 2) + record.bytes() + "song" + record.bytes() + "so");
    ZKFileArchive* archive = openArchiveForWriting(folder / "bank");
    EXPECT_EQ(treeOf(archive), (Tree{{"/song", "song"}}));
    EXPECT_FALSE(store(pathIn(archive, "/new"), "x"));
}

INSTANTIATE_TEST_SUITE_P(, ZKFileArchiveDamage, testing::Bool(),
                         [](const auto& layout) { return layout.param ? "Compact" : "Incremental"; });

TEST(ZKFileArchive, EndsWithTheOldOrTheNewContentWheneverTheProcessIsKilled) {
    const TestFolder folder;
    // Sizes that return to their place, move to a free one, or move to the end.
    const auto content = [](int turn) {
        // Sizes run from 50,000 to 249,999: turn 0 gives 50,000 times a, turn 6 gives 76,662 times
        // g. One letter throughout lets a mixture of two turns be recognized.
        return std::string(static_cast<size_t>(50'000 + turn * 37'777 % 200'000), static_cast<char>('a' + turn % 26));
    };
    ChildSteps steps;
    // Runs until the process is killed and returns only when a store fails.
    const auto keepWriting = [&](int firstTurn) {
        ZKPoolScope pool;
        ZKFileArchive* archive = openArchiveForWriting(folder / "bank");
        for (int turn = firstTurn;; ++turn) {
            ZKPoolScope turnPool;
            const std::string other = "/dir" + std::to_string(turn % 3) + "/other";
            if (!store(pathIn(archive, "/song"), content(turn)) || !store(pathIn(archive, other), content(turn)))
                return false;
            steps.add();
            // This is the folder that the next turn writes to, so that turn has to make it anew.
            pathIn(archive, "/dir" + std::to_string((turn + 1) % 3))->deleteDirectory();
        }
    };
    std::string last;
    int changes = 0;
    for (int run = 0; run < 100; ++run) {
        Child child([&] { return keepWriting(run * 5); });
        // Waiting for a step lets the child get to work first; the kill then falls at a varying
        // moment, 0 to 12 milliseconds later.
        steps.waitForOne();
        platform::sleepFor(platform::Milliseconds(run % 13));
        child.kill();

        ZKPoolScope pool;
        ZKFileArchive* archive = openArchiveForWriting(folder / "bank");
        Tree tree = treeOf(archive);
        for (const auto& [path, bytes] : tree)
            if (bytes != "(folder)") {
                // A content of old and new parts would hold more than one letter.
                EXPECT_EQ(bytes, std::string(bytes.size(), bytes.front())) << path << " in run " << run;
            }
        // Once a song was seen it may change but not vanish. This comes before the lines below,
        // because tree["/song"] adds an entry when there is none.
        EXPECT_TRUE(last.empty() || tree.contains("/song")) << run;
        changes += tree["/song"] != last;
        last = tree["/song"];
    }
    // With few changes the child would hardly have been writing when it was killed, and the runs
    // would prove little.
    EXPECT_GT(changes, 20);
}

TEST(ZKFileArchive, AFullDiskLeavesTheOldContent) {
    const TestFolder folder;
    // The limit holds for the process that sets it, so a child takes it and reports through its
    // result.
    Child child([&] {
        ZKPoolScope pool;
        ZKFileArchive* archive = openArchiveForWriting(folder / "bank");
        bool isRight = store(pathIn(archive, "/song"), std::string(5000, 'a'));
        limitFileSize(20'000);
        // 30,000 bytes exceed the limit alone. 15,000 do not, but they do together with the 5,000
        // of the old content, the header and a record.
        for (size_t length : {size_t{30'000}, size_t{15'000}}) {
            try {
                store(pathIn(archive, "/song"), std::string(length, 'b'));
                // Reached only when nothing was raised, which is wrong here even if store returned
                // false.
                isRight = false;
            } catch (ZKException* exception) {
                isRight = isRight && exception->hasName("ZKFileArchiveCannotWriteArchiveException");
            }
        }
        // After both failures the old song must be intact and a small file must still find room.
        return isRight && treeOf(archive) == Tree{{"/song", std::string(5000, 'a')}} &&
               store(pathIn(archive, "/small"), "s");
    });
    EXPECT_TRUE(child.succeeds());
    ZKPoolScope pool;
    EXPECT_EQ(treeOf(ZKFileArchive::createWithFilePath(pathOf(folder / "bank"))),
              (Tree{{"/small", "s"}, {"/song", std::string(5000, 'a')}}));
}

} // namespace
