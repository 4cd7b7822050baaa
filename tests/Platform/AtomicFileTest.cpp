#include "Platform/AtomicFile.h"

#include "Platform/Clock.h"
#include "tests/Platform/Child.h"
#include "tests/Platform/SystemCallFilter.h"
#include "tests/Platform/TestFolder.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

using namespace platform;

namespace {

bool save(const std::string& path, const std::string& content) {
    return writeFileAtomically(path, content.data(), content.size());
}

// As on memory sticks and on some servers.
bool refuseFilesWithoutName() {
    constexpr int flags = 2; // the argument of the call that holds them
    sock_filter rules[] = {
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_openat, 0, 3),
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, args[flags])),
        BPF_JUMP(BPF_JMP | BPF_JSET | BPF_K, O_TMPFILE & ~O_DIRECTORY, 0, 1),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | EOPNOTSUPP),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
    };
    return filterSystemCalls(rules);
}

// The system ends the process there.
bool dieBeforeStoring() {
    sock_filter rules[] = {
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_fsync, 0, 1),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_KILL_PROCESS),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
    };
    return filterSystemCalls(rules);
}

// As on some other servers.
bool refuseNewRights() {
    sock_filter rules[] = {
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_fchmod, 0, 1),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | EIO),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
    };
    return filterSystemCalls(rules);
}

TEST(AtomicFile, OnlyCommitChangesTheFile) {
    const TestFolder folder;
    const std::string path = folder.write("bank", "old");
    {
        AtomicFile file(path);
        ASSERT_TRUE(file.append("ne", 2) && file.append("w", 1));
        EXPECT_EQ(folder.read("bank"), "old");
    }
    EXPECT_EQ(folder.read("bank"), "old");
    EXPECT_TRUE(save(path, "new"));
    EXPECT_TRUE(save(folder / "second", "new"));
    EXPECT_EQ(folder.read("bank") + folder.read("second"), "newnew");
    EXPECT_EQ(folder.count(), 2u);
}

TEST(AtomicFile, AFullDiskLeavesTheOldFile) {
    for (const bool hasFilesWithoutName : {true, false}) {
        const TestFolder folder;
        const std::string path = folder.write("bank", "old");
        Child child([&] {
            if (!hasFilesWithoutName && !refuseFilesWithoutName())
                return false;
            limitFileSize(100'000);
            AtomicFile file(path);
            const std::string part(60'000, 'x');
            const bool isFirstWritten = file.append(part.data(), part.size());
            const bool isSecondWritten = file.append(part.data(), part.size());
            return isFirstWritten && !isSecondWritten && !file.commit();
        });
        EXPECT_TRUE(child.succeeds());
        EXPECT_EQ(folder.read("bank"), "old");
        EXPECT_EQ(folder.count(), 1u);
    }
}

TEST(AtomicFile, ADiskWithoutNamelessFilesIsSavedToAsWell) {
    const TestFolder folder;
    const std::string path = folder.write("bank", "old");
    Child child([&] { return refuseFilesWithoutName() && save(path, "new"); });
    EXPECT_TRUE(child.succeeds());
    EXPECT_EQ(folder.read("bank"), "new");
    EXPECT_EQ(folder.count(), 1u);
}

TEST(AtomicFile, WhatAKilledProgramHasLeftGoesWithTheNextSave) {
    const TestFolder folder;
    const auto writeBefore = [&](const std::string& name, int days) {
        folder.write(name, "a");
        setModificationTime(folder / name, fileInfo(folder / name)->modified - days * 24 * 60 * 60);
    };
    const auto writeLongAgo = [&](const std::string& name) { writeBefore(name, 8); };
    const std::string left = ".save-0123456789abcdef", recent = ".save-fedcba9876543210";
    const std::string others[] = {recent, ".save-game", ".save-0123456789abcdef.wav", ".save-0123456789ABCDEF"};
    for (const std::string& name : others)
        writeLongAgo(name);
    writeBefore(recent, 3); // by another computer, perhaps, which sleeps
    Child child([&] {
        if (!refuseFilesWithoutName())
            return false;
        AtomicFile paused(folder / "mix");
        const std::vector<std::string> names = listFolder(folder.path()).value();
        for (const std::string& name : names)
            if (std::ranges::find(others, name) == std::end(others))
                writeLongAgo(name);
        writeLongAgo(left);
        return save(folder / "song", "new") && paused.append("whole", 5) && paused.commit();
    });
    EXPECT_TRUE(child.succeeds());
    EXPECT_FALSE(fileInfo(folder / left));
    EXPECT_EQ(folder.read("song") + folder.read("mix"), "newawhole");
    EXPECT_EQ(folder.count(), std::size(others) + 2);
}

// Another computer may not see who writes a copy.
TEST(AtomicFile, ACopyOfAnOldFileIsNotTakenForALeftover) {
    const TestFolder folder;
    folder.write("song", "old");
    ASSERT_TRUE(setModificationTime(folder / "song", 1'000'000'000));
    Child copying(
        [&] { return refuseFilesWithoutName() && dieBeforeStoring() && copyFile(folder / "song", folder / "copy"); });
    EXPECT_EQ(copying.wait(), -SIGSYS);
    Child saving([&] { return refuseFilesWithoutName() && save(folder / "mix", "new"); });
    EXPECT_TRUE(saving.succeeds());
    EXPECT_EQ(folder.count(), 3u);
    ASSERT_TRUE(copyFile(folder / "song", folder / "copy"));
    EXPECT_EQ(fileInfo(folder / "copy")->modified, 1'000'000'000);
}

TEST(AtomicFile, AProcessKilledWhileSavingLeavesOneWholeFile) {
    const TestFolder folder;
    const std::string path = folder / "bank";
    const double start = monotonicSeconds();
    ASSERT_TRUE(save(path, std::string(300'000, 'a')));
    const double duration = monotonicSeconds() - start;

    ChildSteps steps;
    for (int run = 0; run < 30; run++) {
        Child child([&] {
            for (char letter = 'a';; letter = letter == 'z' ? 'a' : static_cast<char>(letter + 1)) {
                if (!save(path, std::string(300'000, letter)))
                    return false;
                steps.add();
            }
        });
        steps.waitForOne();
        sleepFor(Milliseconds(static_cast<int>(duration * 1000 * (run % 10) / 3)));
        child.kill();

        const std::string content = folder.read("bank");
        ASSERT_EQ(content, std::string(300'000, content.front()));
    }
}

TEST(AtomicFile, TheFileStaysWhatItWasButForItsContent) {
    const TestFolder folder;
    makeFolder(folder / "elsewhere");
    folder.write("elsewhere/bank", "old");
    std::filesystem::create_symlink("elsewhere/bank", folder / "link");
    ASSERT_EQ(chmod((folder / "elsewhere/bank").c_str(), 0640), 0);
    ASSERT_TRUE(setCreationTime(folder / "elsewhere/bank", 1'000'000'000));

    EXPECT_TRUE(save(folder / "link", "new"));
    EXPECT_EQ(folder.read("elsewhere/bank"), "new");
    EXPECT_TRUE(std::filesystem::is_symlink(folder / "link"));
    EXPECT_EQ(std::filesystem::status(folder / "link").permissions(), std::filesystem::perms(0640));
    EXPECT_EQ(fileInfo(folder / "link")->created, 1'000'000'000);
}

TEST(AtomicFile, NobodyElseReadsAPrivateFileWhereRightsCannotBeSet) {
    umask(022);
    for (const bool hasFilesWithoutName : {true, false}) {
        const TestFolder folder;
        const std::string path = folder.write("song", "old");
        ASSERT_EQ(chmod(path.c_str(), 0600), 0);
        Child child([&] {
            return (hasFilesWithoutName || refuseFilesWithoutName()) && refuseNewRights() && save(path, "new");
        });
        EXPECT_TRUE(child.succeeds());
        EXPECT_EQ(folder.read("song"), "new");
        EXPECT_EQ(std::filesystem::status(path).permissions(), std::filesystem::perms(0600));
    }
}

TEST(AtomicFile, ANewFileCanBeWrittenByThoseWhoMayWriteBesideIt) {
    umask(022);
    const TestFolder folder;
    std::filesystem::permissions(folder.path(), std::filesystem::perms(0775));
    ASSERT_TRUE(writeFileAtomically(folder / "file", "new", 3));
    EXPECT_EQ(std::filesystem::status(folder / "file").permissions(), std::filesystem::perms(0664));
}

TEST(AtomicFile, WhatMustNotBeReplacedIsNot) {
    const TestFolder folder;
    folder.write("read-only", "old");
    setReadOnly(folder / "read-only", true);
    EXPECT_FALSE(save(folder / "read-only", "new"));

    folder.write("recording", "old");
    const File recorder = File::open(folder / "recording", {.write = true, .othersMayWrite = false});
    EXPECT_FALSE(save(folder / "recording", "new"));

    ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
    EXPECT_FALSE(save(folder / "pipe", "new"));
    EXPECT_FALSE(save(folder.path(), "new"));
    EXPECT_FALSE(save(folder / "missing/file", "new"));

    EXPECT_EQ(folder.read("read-only") + folder.read("recording"), "oldold");
    EXPECT_EQ(folder.count(), 3u);
}

} // namespace
