#include "Platform/AtomicFile.h"
#include "Platform/Files.h"
#include "Platform/OwnFiles.h"
#include "tests/Platform/Child.h"
#include "tests/Platform/TestFolder.h"

#include <cstring>
#include <grp.h>
#include <gtest/gtest.h>
#include <linux/posix_acl.h>
#include <linux/posix_acl_xattr.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <vector>

using namespace platform;

namespace {

constexpr unsigned guest = 4321;
constexpr auto unnamed = static_cast<unsigned>(ACL_UNDEFINED_ID);
constexpr const char* listOfFile = "system.posix_acl_access";
constexpr const char* listForNewFiles = "system.posix_acl_default";

struct Right {
    unsigned kind;
    unsigned holder;
    unsigned rights;
    bool operator==(const Right&) const = default;
};

using List = std::vector<Right>;

void PrintTo(const Right& right, std::ostream* stream) {
    *stream << right.kind << ":" << static_cast<int>(right.holder) << ":" << right.rights;
}

/// The guest may do what the owner may, and nobody else anything.
const List sharedWithGuest = {{ACL_USER_OBJ, unnamed, 6},
                              {ACL_USER, guest, 6},
                              {ACL_GROUP_OBJ, unnamed, 0},
                              {ACL_MASK, unnamed, 6},
                              {ACL_OTHER, unnamed, 0}};

bool setList(const std::string& path, const List& list, const char* attribute = listOfFile) {
    constexpr posix_acl_xattr_header header = {POSIX_ACL_XATTR_VERSION};
    std::string bytes(reinterpret_cast<const char*>(&header), sizeof(header));
    for (const auto& [kind, holder, rights] : list) {
        const posix_acl_xattr_entry entry = {static_cast<uint16_t>(kind), static_cast<uint16_t>(rights), holder};
        bytes.append(reinterpret_cast<const char*>(&entry), sizeof(entry));
    }
    return setxattr(path.c_str(), attribute, bytes.data(), bytes.size(), 0) == 0;
}

List getList(const std::string& path) {
    char bytes[1000];
    const ssize_t length = getxattr(path.c_str(), listOfFile, bytes, sizeof(bytes));
    List list;
    for (ssize_t place = sizeof(posix_acl_xattr_header); place < length; place += sizeof(posix_acl_xattr_entry)) {
        posix_acl_xattr_entry entry;
        std::memcpy(&entry, bytes + place, sizeof(entry));
        list.push_back({entry.e_tag, entry.e_id, entry.e_perm});
    }
    return list;
}

mode_t getMode(const std::string& path) {
    struct stat status;
    return stat(path.c_str(), &status) == 0 ? status.st_mode & 0777 : 0;
}

bool save(const std::string& path) { return writeFileAtomically(path, "new", 3); }

class AccessListTest : public testing::Test {
protected:
    void SetUp() override {
        umask(022);
        if (!setList(song, sharedWithGuest))
            GTEST_SKIP() << "this disk has no lists of rights";
    }

    const TestFolder folder;
    const std::string song = folder.write("song", "old");
};

TEST_F(AccessListTest, OutlastsSaving) {
    ASSERT_TRUE(save(song));
    EXPECT_EQ(folder.read("song"), "new");
    EXPECT_EQ(getList(song), sharedWithGuest);

    ASSERT_EQ(chmod(song.c_str(), 0640), 0); // the guest may only read for now
    const List limited = getList(song);
    ASSERT_TRUE(save(song));
    EXPECT_EQ(getList(song), limited);
}

TEST_F(AccessListTest, NamesTheFormerOwnerWhenAGuestSaves) {
    if (geteuid() != 0)
        GTEST_SKIP() << "only the administrator can be a guest";
    ASSERT_EQ(chmod(folder.path().c_str(), 0777), 0);
    Child child([&] { return setgroups(0, nullptr) == 0 && setgid(guest) == 0 && setuid(guest) == 0 && save(song); });
    ASSERT_TRUE(child.succeeds());
    const List expected = {{ACL_USER_OBJ, unnamed, 6},  {ACL_USER, 0, 6},  {ACL_USER, guest, 6},
                           {ACL_GROUP_OBJ, unnamed, 0}, {ACL_GROUP, 0, 0}, {ACL_MASK, unnamed, 6},
                           {ACL_OTHER, unnamed, 0}};
    EXPECT_EQ(getList(song), expected);
}

TEST_F(AccessListTest, KeepsOutTheGroupOfAGuestWhoSaves) {
    if (geteuid() != 0)
        GTEST_SKIP() << "only the administrator can be a guest";
    ASSERT_EQ(chmod(folder.path().c_str(), 0777), 0);
    ASSERT_TRUE(setList(song, {{ACL_USER_OBJ, unnamed, 6},
                               {ACL_USER, guest, 6},
                               {ACL_GROUP_OBJ, unnamed, 4},
                               {ACL_GROUP, guest, 0},
                               {ACL_MASK, unnamed, 6},
                               {ACL_OTHER, unnamed, 4}}));
    Child child([&] { return setgroups(0, nullptr) == 0 && setgid(guest) == 0 && setuid(guest) == 0 && save(song); });
    ASSERT_TRUE(child.succeeds());
    const List expected = {{ACL_USER_OBJ, unnamed, 6},  {ACL_USER, 0, 6},       {ACL_USER, guest, 6},
                           {ACL_GROUP_OBJ, unnamed, 0}, {ACL_GROUP, 0, 4},      {ACL_GROUP, guest, 0},
                           {ACL_MASK, unnamed, 6},      {ACL_OTHER, unnamed, 4}};
    EXPECT_EQ(getList(song), expected);
}

TEST_F(AccessListTest, OfAFolderIsNotForFilesThatHaveNone) {
    ASSERT_TRUE(setList(folder.path(), sharedWithGuest, listForNewFiles));
    ASSERT_EQ(removexattr(song.c_str(), listOfFile), 0);
    ASSERT_EQ(chmod(song.c_str(), 0660), 0);
    ASSERT_TRUE(save(song));
    EXPECT_EQ(getList(song), List());
    EXPECT_EQ(getMode(song), 0660u);

    ASSERT_TRUE(save(folder / "new song"));
    EXPECT_EQ(getList(folder / "new song"), sharedWithGuest);
}

TEST_F(AccessListTest, AlsoHoldsForWhatBelongsToTheFile) {
    const std::string analysis = folder.write("analysis", "");
    limitReaders(File::open(analysis, {.write = true}).handle(), song);
    EXPECT_EQ(getList(analysis), sharedWithGuest);

    std::filesystem::create_directory(folder / "sounds");
    limitReadersOfFolder(folder / "sounds", song);
    List expected = sharedWithGuest;
    for (Right& right : expected)
        right.rights |= right.rights == 6 ? 1 : 0;
    EXPECT_EQ(getList(folder / "sounds"), expected);
}

// The folder is shared with the guest, and a private song in it is not.
TEST_F(AccessListTest, OfAFolderOpensNothingThatBelongsToAPrivateFile) {
    ASSERT_TRUE(setList(folder.path(), sharedWithGuest, listForNewFiles));
    ASSERT_EQ(removexattr(song.c_str(), listOfFile), 0);
    ASSERT_EQ(chmod(song.c_str(), 0640), 0);
    const std::string analysis = folder.write("analysis", "");
    const File file = File::open(analysis, {.write = true});
    limitReaders(file.handle(), song);
    shareFile(file.handle(), analysis);
    EXPECT_EQ(getList(analysis), List());
    EXPECT_EQ(getMode(analysis), 0600u);
}

TEST_F(AccessListTest, LetsNobodyWriteWhoMayOnlyReadForNow) {
    ASSERT_EQ(chmod(folder.path().c_str(), 0775), 0);
    ASSERT_EQ(chmod(song.c_str(), 0640), 0);
    const std::string analysis = folder.write("analysis", "");
    const File file = File::open(analysis, {.write = true});
    limitReaders(file.handle(), song);
    shareFile(file.handle(), analysis);
    EXPECT_EQ(getList(analysis), getList(song));
}

// A copy has no list. The group's bits in the mode of the song are those of the guest.
TEST_F(AccessListTest, LetsNobodyElseReadACopy) {
    ASSERT_TRUE(copyFile(song, folder / "copy"));
    EXPECT_EQ(getMode(folder / "copy"), 0600u);

    ASSERT_TRUE(setList(song, {{ACL_USER_OBJ, unnamed, 6},
                               {ACL_USER, guest, 0},
                               {ACL_GROUP_OBJ, unnamed, 4},
                               {ACL_MASK, unnamed, 4},
                               {ACL_OTHER, unnamed, 4}}));
    ASSERT_TRUE(copyFile(song, folder / "copy for all but the guest"));
    EXPECT_EQ(getMode(folder / "copy for all but the guest"), 0600u);
}

// The group's bits in the mode of such a folder are those of the guest.
TEST_F(AccessListTest, OfAFolderLetsNoGroupWrite) {
    ASSERT_TRUE(setList(folder.path(), {{ACL_USER_OBJ, unnamed, 7},
                                        {ACL_USER, guest, 7},
                                        {ACL_GROUP_OBJ, unnamed, 5},
                                        {ACL_MASK, unnamed, 7},
                                        {ACL_OTHER, unnamed, 5}}));
    ASSERT_EQ(getMode(folder.path()), 0775u);
    ASSERT_TRUE(save(folder / "new song"));
    EXPECT_EQ(getMode(folder / "new song"), 0644u);
}

} // namespace
