#include "Platform/Files.h"

#include "Platform/Errors.h"
#include "Platform/OpenFiles.h"
#include "Platform/Shell.h"
#include "Platform/linux/Volumes.h"
#include "tests/Platform/Child.h"
#include "tests/Platform/TestFolder.h"

#include <gmock/gmock.h>
#include <set>
#include <sys/resource.h>
#include <sys/stat.h>

using namespace platform;
using namespace std::literals;
using namespace testing;

namespace {

TEST(Files, ManyMayOpenAFileUnlessOneForbidsIt) {
    const TestFolder folder;
    const std::string path = folder.write("file", "x");
    const OpenMode reader;
    const OpenMode writer = {.write = true};
    const OpenMode onlyWriter = {.write = true, .othersMayWrite = false};
    const OpenMode quietReader = {.othersMayWrite = false};
    const OpenMode alone = {.othersMayRead = false, .othersMayWrite = false};
    const OpenMode blindWriter = {.read = false, .write = true};
    const OpenMode noReaders = {.read = false, .write = true, .othersMayRead = false};

    const struct {
        OpenMode first;
        OpenMode second;
        bool isAllowed;
    } cases[] = {
        {reader, reader, true},           {writer, writer, true},         {onlyWriter, reader, true},
        {onlyWriter, onlyWriter, false},  {onlyWriter, writer, false},    {reader, onlyWriter, true},
        {quietReader, quietReader, true}, {quietReader, writer, false},   {onlyWriter, quietReader, false},
        {alone, reader, false},           {reader, alone, false},         {alone, alone, false},
        {noReaders, reader, false},       {noReaders, blindWriter, true}, {noReaders, noReaders, true},
    };
    for (const auto& each : cases) {
        const File first = File::open(path, each.first);
        ASSERT_TRUE(first);
        EXPECT_EQ(bool(File::open(path, each.second)), each.isAllowed) << "case " << &each - cases;
    }
    EXPECT_TRUE(File::open(path, alone)) << "a closed file binds nobody";
}

TEST(Files, OnlyAnotherProgramHasAFileOpenElsewhere) {
    const TestFolder folder;
    const std::string path = folder.write("file", "x");
    for (const OpenMode& mode : {OpenMode{}, OpenMode{.write = true, .othersMayWrite = false}}) {
        const File own = File::open(path, mode);
        EXPECT_FALSE(isOpenElsewhere(path));
        EXPECT_TRUE(Child([&] { return isOpenElsewhere(path); }).succeeds());
    }
    EXPECT_TRUE(Child([&] { return !isOpenElsewhere(path); }).succeeds()) << "it is closed";
    EXPECT_FALSE(isOpenElsewhere(folder / "missing"));
}

TEST(Files, AreNamelessOnceAnotherOneHasTakenTheirPlace) {
    const TestFolder folder;
    const File file = File::open(folder.write("file", "x"));
    std::filesystem::rename(folder / "file", folder / "moved");
    EXPECT_FALSE(isNameless(file.handle()));
    std::filesystem::rename(folder.write("new", "y"), folder / "moved");
    EXPECT_TRUE(isNameless(file.handle()));
}

TEST(Files, CreationDecidesAboutWhatExists) {
    const struct {
        Creation creation;
        bool opensMissing;
        bool opensExisting;
        std::string contentAfter;
    } cases[] = {
        {Creation::never, false, true, "old"},
        {Creation::ifMissing, true, true, "old"},
        {Creation::always, true, true, ""},
        {Creation::onlyNew, true, false, "old"},
    };
    for (const auto& each : cases) {
        const TestFolder folder;
        folder.write("existing", "old");
        EXPECT_EQ(bool(File::open(folder / "missing", {.write = true, .creation = each.creation})), each.opensMissing);
        EXPECT_EQ(bool(File::open(folder / "existing", {.write = true, .creation = each.creation})),
                  each.opensExisting);
        EXPECT_EQ(folder.read("existing"), each.contentAfter);
    }
}

TEST(Files, AFileInUseIsNotEmptied) {
    const TestFolder folder;
    const std::string path = folder.write("take", "recorded");
    const File recorder = File::open(path, {.write = true, .othersMayWrite = false});
    EXPECT_FALSE(File::open(path, {.write = true, .creation = Creation::always}));
    EXPECT_EQ(folder.read("take"), "recorded");
}

TEST(Files, AShortReadIsNoErrorButALostWriteIs) {
    const TestFolder folder;
    File file = File::open(folder.write("file", "12345"));
    char bytes[8];
    EXPECT_EQ(file.readAt(3, bytes, sizeof bytes), 2u);
    EXPECT_EQ(file.readAt(9, bytes, sizeof bytes), 0u);
    EXPECT_EQ(file.readAt(-1, bytes, sizeof bytes), std::nullopt);
    EXPECT_FALSE(file.writeAt(0, "x", 1)) << "opened for reading";

    File fullDisk = File::open("/dev/full", {.write = true});
    EXPECT_FALSE(fullDisk.writeAt(0, "x", 1));
    EXPECT_EQ(lastError(), ENOSPC);
}

TEST(Files, WhatIsNoFileIsRefusedAtOnce) {
    const TestFolder folder;
    ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
    EXPECT_TRUE(File::open(folder / "pipe")) << "nobody writes to it, and nobody waits for that";
    EXPECT_FALSE(File::open(folder.path()));
    EXPECT_EQ(lastError(), EISDIR);
}

TEST(Files, APrivateFileIsNobodyElses) {
    const TestFolder folder;
    const OpenMode mode = {.write = true, .creation = Creation::always, .isPrivate = true};
    folder.write("victim", "precious");
    std::filesystem::create_symlink(folder / "victim", folder / "link");
    std::filesystem::create_hard_link(folder / "victim", folder / "second name");
    EXPECT_FALSE(File::open(folder / "link", mode));
    EXPECT_FALSE(File::open(folder / "second name", mode));
    EXPECT_EQ(folder.read("victim"), "precious");

    folder.write("swap", "left by an earlier run");
    EXPECT_TRUE(File::open(folder / "swap", mode));
    EXPECT_EQ(std::filesystem::status(folder / "swap").permissions(), std::filesystem::perms(0600));
    EXPECT_EQ(folder.read("swap"), "");
}

TEST(Files, EveryNameOnTheDiskIsShownApartAndReached) {
    const std::string names[] = {
        "plain",
        "M\xC3\xA4rz", // "ä" in UTF-8
        "M\xE4rz",     // and in an old encoding
        "\x80",
        "\xC0\xAE\xC0\xAE", // ".." written too long
        "\xC0\xAF",         // "/" written too long
        "\xED\xA0\x80",     // half a surrogate pair
        "\xF4\x90\x80\x80", // behind the last character
        "\xE2\x82",         // cut off
        "\\",
        "..\\..",
        "\xEE\xBE\x80", // what the byte 80 is shown as
        "\xEE\xBD\x9C", // what "\" is shown as
        "\xF0\x9F\x8E\xB9",
    };
    const TestFolder folder;
    for (const std::string& name : names)
        folder.write(name, name);

    const auto shown = listFolder(folder.path());
    ASSERT_TRUE(shown);
    EXPECT_THAT(*shown, SizeIs(std::size(names)));
    EXPECT_THAT(std::set(shown->begin(), shown->end()), SizeIs(std::size(names)));
    EXPECT_THAT(*shown, IsSupersetOf({"plain", "M\xC3\xA4rz", "\xF0\x9F\x8E\xB9"}));
    EXPECT_THAT(*shown, Each(Not(AnyOf(HasSubstr("\\"), HasSubstr("/"), HasSubstr("\xC0"), HasSubstr("\xE4")))));
    for (const std::string& name : names)
        EXPECT_THAT(*shown, Contains(pathFromArgument((folder / name).c_str()).substr(folder.path().size() + 1)));
    for (const std::string& name : *shown)
        EXPECT_TRUE(removeFile(folder / name)) << name;
    EXPECT_EQ(folder.count(), 0u);
}

TEST(Files, FoldersAreListedByNameWhateverTheCase) {
    const TestFolder folder;
    const std::vector<std::string> names = {"2 Bass.wav",  "a.wav",       "B.wav",      "c.wav",
                                            "Übung 1.wav", "übung 2.wav", "Übung 3.wav"};
    for (const size_t index : {3, 0, 6, 2, 5, 1, 4})
        folder.write(names[index], "");
    EXPECT_EQ(listFolder(folder.path()), names);
}

TEST(Files, FoldersAreListedWithTheLastFileThatMayBeOpened) {
    const TestFolder folder;
    folder.write("b", "");
    folder.write("a", "");
    rlimit usual;
    getrlimit(RLIMIT_NOFILE, &usual);
    const rlimit few = {100, usual.rlim_max};
    setrlimit(RLIMIT_NOFILE, &few);
    std::vector<File> others;
    while (File file = File::open("/dev/null"))
        others.push_back(std::move(file));
    EXPECT_FALSE(listFolder(folder.path()));
    others.pop_back();
    EXPECT_THAT(listFolder(folder.path()), Optional(ElementsAre("a", "b")));
    setrlimit(RLIMIT_NOFILE, &usual);
}

TEST(Files, APathWithANulNamesNothing) {
    const TestFolder folder;
    folder.write("keep", "");
    EXPECT_FALSE(removeFile(folder / "keep\0.bak"s));
    EXPECT_FALSE(removeTree(folder / "\0"s));
    EXPECT_EQ(folder.count(), 1u);
}

TEST(Files, RemovingATreeFollowsNoLink) {
    const TestFolder outside;
    outside.write("precious", "x");
    const TestFolder folder;
    std::filesystem::create_directories(folder / "tree/a/b");
    folder.write("tree/a/b/file", "x");
    for (const char* link : {"tree/link", "tree/a/link", "link"})
        std::filesystem::create_directory_symlink(outside.path(), folder / link);
    std::filesystem::create_symlink("nowhere", folder / "tree/broken link");

    EXPECT_FALSE(emptyFolder(folder / "link"));
    EXPECT_TRUE(emptyFolder(folder / "tree"));
    EXPECT_TRUE(std::filesystem::is_empty(folder / "tree"));
    EXPECT_TRUE(removeTree(folder / "link/"));
    EXPECT_TRUE(removeTree(folder / "tree"));
    EXPECT_FALSE(removeTree(folder / "tree"));
    EXPECT_EQ(folder.count(), 0u);
    EXPECT_EQ(outside.read("precious"), "x");
}

TEST(Files, OnlyEmptyFoldersAndLinksToFoldersGoAtOnce) {
    const TestFolder folder;
    makeFolder(folder / "full");
    folder.write("full/file", "x");
    std::filesystem::create_directory_symlink(folder / "full", folder / "link");
    EXPECT_FALSE(removeFolder(folder / "full"));
    EXPECT_TRUE(removeFolder(folder / "link"));
    EXPECT_EQ(folder.read("full/file"), "x");
    EXPECT_TRUE(removeFile(folder / "full/file") && removeFolder(folder / "full"));
}

TEST(Files, MovingNeverReplaces) {
    const TestFolder folder;
    const TestFolder otherVolume("/dev/shm");
    for (const TestFolder* target : {&folder, &otherVolume}) {
        folder.write("from", "new");
        ASSERT_TRUE(setModificationTime(folder / "from", 5'000'000'000)); // the year 2128
        target->write("to", "old");
        EXPECT_FALSE(moveFile(folder / "from", *target / "to"));
        EXPECT_EQ(lastError(), EEXIST);
        EXPECT_EQ(target->read("to"), "old");
        EXPECT_EQ(folder.read("from"), "new");

        EXPECT_TRUE(removeFile(*target / "to") && moveFile(folder / "from", *target / "to"));
        EXPECT_EQ(target->read("to"), "new");
        EXPECT_EQ(fileInfo(*target / "to")->modified, 5'000'000'000);
        EXPECT_FALSE(fileInfo(folder / "from"));
    }
    EXPECT_EQ(otherVolume.count(), 1u) << "nothing is left beside the file";
}

TEST(Files, CopyingReplacesAFileButNothingElse) {
    const TestFolder folder;
    folder.write("from", std::string(3'000'000, 'x'));
    folder.write("to", "old");
    ASSERT_TRUE(setReadOnly(folder / "from", true));
    EXPECT_TRUE(copyFile(folder / "from", folder / "to") && copyFile(folder / "from", folder / "copy"));
    EXPECT_EQ(folder.read("to"), folder.read("from"));
    EXPECT_TRUE(isReadOnly(folder / "copy") && !isReadOnly(folder / "to"));

    EXPECT_FALSE(copyFile(folder / "to", folder / "to"));
    EXPECT_EQ(folder.read("to").size(), 3'000'000u);

    ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
    EXPECT_FALSE(copyFile(folder / "from", folder / "pipe"));
    EXPECT_TRUE(std::filesystem::is_fifo(folder / "pipe"));
    EXPECT_FALSE(copyFile(folder.path(), folder / "folder"));
}

TEST(Files, ACopyCanBeWrittenByThoseWhoMayWriteBesideIt) {
    struct Case {
        mode_t around, original, copy;
    };
    for (const auto& [around, original, copy] :
         {Case{0775, 0644, 0664}, {0755, 0666, 0644}, {0777, 0600, 0600}, {0777, 0444, 0444}}) {
        const TestFolder folder;
        ASSERT_EQ(chmod(folder.write("from", "x").c_str(), original), 0);
        ASSERT_EQ(chmod(folder.path().c_str(), around), 0);
        ASSERT_TRUE(copyFile(folder / "from", folder / "to"));
        EXPECT_EQ(std::filesystem::status(folder / "to").permissions(), std::filesystem::perms(copy))
            << std::oct << around << " around " << original;
    }
}

TEST(Files, InfoHoldsWhatOldDatesAndLargeFilesNeed) {
    const TestFolder folder;
    File file = File::open(folder / "large", {.write = true, .creation = Creation::always});
    ASSERT_TRUE(file.setSize(5'000'000'000));
    ASSERT_TRUE(setCreationTime(folder / "large", -1'000'000'000)); // the year 1938
    ASSERT_TRUE(setModificationTime(folder / "large", -1));
    const auto info = fileInfo(folder / "large");
    ASSERT_TRUE(info);
    EXPECT_EQ(info->size, 5'000'000'000);
    EXPECT_EQ(info->created, -1'000'000'000);
    EXPECT_EQ(info->modified, -1);
    EXPECT_FALSE(info->isFolder || info->isLink || info->isHidden);
}

TEST(Files, ALinkIsWhatItLeadsToAndItselfWhenThatIsNothing) {
    const TestFolder folder;
    std::filesystem::create_directory_symlink(folder.path(), folder / "link");
    std::filesystem::create_symlink("nowhere", folder / ".broken");
    const auto link = fileInfo(folder / "link");
    const auto broken = fileInfo(folder / ".broken");
    ASSERT_TRUE(link && broken);
    EXPECT_TRUE(link->isLink && link->isFolder);
    EXPECT_TRUE(broken->isLink && !broken->isFolder && broken->isHidden);
    EXPECT_TRUE(isSameFile(folder / "link", folder.path()));
}

TEST(Files, VolumesAreThoseOfTheUser) {
    const TestFolder folder;
    const std::string table = folder.write("mounts", "proc /proc proc rw 0 0\n"
                                                     "/dev/none1 / ext4 rw 0 0\n"
                                                     "tmpfs /run tmpfs rw 0 0\n"
                                                     "/dev/none1 /boot/efi vfat rw 0 0\n"
                                                     "/dev/none2 /home ext4 rw 0 0\n"
                                                     "/dev/sr0 /run/media/user/Strings\\040CD iso9660 ro 0 0\n"
                                                     "server:/music /mnt/music nfs4 rw 0 0\n"
                                                     "tmpfs /tmp tmpfs rw 0 0\n"
                                                     "portal /home/user/portal fuse.portal rw 0 0\n");
    const std::vector<std::pair<std::string, VolumeKind>> expected = {
        {"/", VolumeKind::fixed},
        {"/home", VolumeKind::fixed},
        {"/run/media/user/Strings CD", VolumeKind::optical},
        {"/mnt/music", VolumeKind::remote},
        {"/tmp", VolumeKind::memory},
    };
    std::vector<std::pair<std::string, VolumeKind>> found;
    for (const Volume& volume : volumesIn(table.c_str()))
        found.emplace_back(volume.path, volume.kind);
    EXPECT_EQ(found, expected);
    EXPECT_EQ(volumes().front().path, "/");
}

} // namespace
