/*
 * Checks the rights and the place of files and folders that ZKOwnFilePath creates beside a file of
 * the user. A path is made with that file as its model, something is created through it, and the
 * mode on disk is compared with one worked out from the model, its folder and the umask. The umask
 * belongs to the whole process, so tests that depend on it set it first. Two tests need groups
 * that only an administrator can hand out and are skipped otherwise.
 */
#include "ZKFoundation/Files/ZKOwnFilePath.h"

#include "tests/Platform/TestFolder.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <cstdlib>
#include <grp.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

using Open = ZKFile* (ZKFilePath::*)();

// Pointers to members, so that one loop can put the three ways of opening through the same checks.
constexpr Open ways[] = {&ZKFilePath::openFileForWriting, &ZKFilePath::openFileForAppending,
                         &ZKFilePath::openFileForReplacing};

// Without a user's file there are no rights to go by.
ZKFilePath* ownPathOf(const std::string& path, ZKFilePath* usersFile = nullptr) {
    return ZKOwnFilePath::createWithPosixPath(ZKString::createWithUTF8String(path), usersFile);
}

// A file that can't be opened is null and counts as a failure, like a failed write or close.
bool write(ZKFilePath* path, Open open) {
    ZKFile* file = (path->*open)();
    return file && file->writeBytes("new", 3) && file->close();
}

TEST(ZKOwnFilePath, TakesThePlaceOfALink) {
    const ZKPoolScope pool;
    for (const Open open : ways)
        for (const char* target : {"precious", "missing"}) {
            const TestFolder folder;
            folder.write("precious", "old");
            std::filesystem::create_symlink(target, folder / "log");
            EXPECT_TRUE(write(ownPathOf(folder / "log"), open));
            EXPECT_EQ(folder.read("log"), "new");
            EXPECT_EQ(folder.read("precious"), "old");
            // Just "precious" and "log". In the round with the missing target, a followed link
            // would have created "missing" instead.
            EXPECT_EQ(folder.count(), 2u);
        }
}

TEST(ZKOwnFilePath, HidesANewFileFromWhoCantReadTheUsersFile) {
    const ZKPoolScope pool;
    umask(022);
    // The mode is 0644, as the umask leaves it, less the reading right of those who can't read the
    // model: 0640 stays 0640 and 0604 stays 0604. The owner gets 0600 even beside 0400, and the
    // writing rights of 0666 are not taken over.
    for (const Open open : ways)
        for (const auto& [rights, expected] :
             {std::pair(0600, 0600), {0400, 0600}, {0640, 0640}, {0604, 0604}, {0444, 0644}, {0666, 0644}}) {
            const TestFolder folder;
            ZKFilePath* sound = pathOf(folder.write("a", ""));
            ASSERT_EQ(chmod((folder / "a").c_str(), static_cast<mode_t>(rights)), 0);
            EXPECT_TRUE(write(ownPathOf(folder / "a.sxd", sound), open));
            EXPECT_EQ(std::filesystem::status(folder / "a.sxd").permissions(), std::filesystem::perms(expected))
                << "beside " << std::oct << rights;
        }
}

TEST(ZKOwnFilePath, HidesWhatLiesInAFolderOfAPrivateFile) {
    const ZKPoolScope pool;
    umask(022);
    // Whoever may read the file may also list and enter the folder, so 0640 turns into 0750. The
    // others get nothing.
    for (const auto& [rights, expected] : {std::pair(0600, 0700), {0640, 0750}, {0644, 0755}}) {
        const TestFolder folder;
        ZKFilePath* song = pathOf(folder.write("a", ""));
        ASSERT_EQ(chmod((folder / "a").c_str(), static_cast<mode_t>(rights)), 0);
        EXPECT_TRUE(ownPathOf(folder / "a Audio", song)->createDirectory());
        EXPECT_EQ(std::filesystem::status(folder / "a Audio").permissions(), std::filesystem::perms(expected));
    }
}

TEST(ZKOwnFilePath, LetsThoseWriteWhoMayWriteBesideIt) {
    const ZKPoolScope pool;
    umask(022);
    struct Case {
        mode_t around, song, expected;
    };
    // Writing rights come from the folder around, and whoever can't read the song loses all of
    // them: 0777 around 0640 gives 0770. The sticky bit in 01777 keeps people from replacing each
    // other's files, so such a folder passes on no right to write and the result is 0755.
    for (const auto& [around, song, expected] : {Case{0755, 0644, 0755},
                                                 {0775, 0644, 0775},
                                                 {0777, 0644, 0777},
                                                 {0777, 0640, 0770},
                                                 {0777, 0600, 0700},
                                                 {01777, 0644, 0755}}) {
        const TestFolder folder;
        ZKFilePath* path = pathOf(folder.write("a", ""));
        ASSERT_EQ(chmod((folder / "a").c_str(), song), 0);
        ASSERT_EQ(chmod(folder.path().c_str(), around), 0);
        EXPECT_TRUE(ownPathOf(folder / "a Audio", path)->createDirectory());
        EXPECT_EQ(std::filesystem::status(folder / "a Audio").permissions(), std::filesystem::perms(expected))
            << std::oct << around << " around " << song;
        EXPECT_TRUE(write(ownPathOf(folder / "a.sxd", path), &ZKFilePath::openFileForReplacing));
        // A file gets the same rights without the execute bits, for example 0775 & 0666 = 0664.
        EXPECT_EQ(std::filesystem::status(folder / "a.sxd").permissions(), std::filesystem::perms(expected & 0666))
            << std::oct << around << " around " << song;
    }
}

// The folder belongs to one group, and the song may be read by another.
TEST(ZKOwnFilePath, LetsNobodyWriteWhoMayOnlyReadTheUsersFile) {
    constexpr gid_t writers = 4321;
    constexpr gid_t readers = 4322;
    // Tells chown to leave the owner as it is.
    constexpr auto sameOwner = static_cast<uid_t>(-1);
    const ZKPoolScope pool;
    for (const Open open : ways)
        for (const mode_t mask : {002, 022}) {
            umask(mask);
            const TestFolder folder;
            const std::string song = folder.write("a", "");
            if (chown(folder.path().c_str(), sameOwner, writers) != 0 || chown(song.c_str(), sameOwner, readers) != 0)
                GTEST_SKIP() << "only the administrator has files of such groups";
            ASSERT_EQ(chmod(folder.path().c_str(), 0775), 0);
            ASSERT_EQ(chmod(song.c_str(), 0640), 0);
            ZKFilePath* path = pathOf(song);
            EXPECT_TRUE(write(ownPathOf(folder / "a.sxd", path), open));
            EXPECT_EQ(std::filesystem::status(folder / "a.sxd").permissions(), std::filesystem::perms(0640));
        }
}

// Whoever saves there is no member of the folder's group, and can't give it his files.
TEST(ZKOwnFilePath, LetsEverybodyWriteInAFolderOfAForeignGroup) {
    constexpr uid_t somebody = 65534;
    constexpr gid_t foreignGroup = 4321;
    const ZKPoolScope pool;
    const TestFolder folder;
    if (chown(folder.path().c_str(), static_cast<uid_t>(-1), foreignGroup) != 0)
        GTEST_SKIP() << "only the administrator has a folder of such a group";
    ASSERT_EQ(chmod(folder.path().c_str(), 0777), 0);
    const auto writeAsSomebody = [&] {
        umask(022);
        // The user has to change last, because without the administrator's rights the groups can't
        // be changed any more.
        if (setgroups(0, nullptr) != 0 || setgid(somebody) != 0 || setuid(somebody) != 0)
            return false;
        ZKFilePath* song = pathOf(folder.write("a", ""));
        return write(ownPathOf(folder / "a.sxd", song), &ZKFilePath::openFileForReplacing);
    };
    // Runs in a child process, as the rights given up can't be had back. The file it writes stays
    // in the folder for the check below.
    EXPECT_EXIT(std::_Exit(writeAsSomebody() ? 0 : 1), testing::ExitedWithCode(0), "");
    // The umask alone would give 0644. Everybody may write in the folder, so everybody may write
    // the file.
    EXPECT_EQ(std::filesystem::status(folder / "a.sxd").permissions(), std::filesystem::perms(0666));
}

} // namespace
