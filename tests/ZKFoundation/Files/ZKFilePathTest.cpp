/*
 * Covers paths on the disk: how their text is taken apart and joined, how they find, create, move,
 * copy and delete, and how they pass through archives. Tables of cases check what depends on text
 * alone, and tests that write to the disk do so in a TestFolder of their own. One path object is
 * often asked before and after a change, and it has to answer for the disk as it is now.
 */
#include "ZKFoundation/Files/ZKFilePath.h"

#include "ZKFoundation/Archives/ZKArchiver.h"
#include "ZKFoundation/Archives/ZKKeyValueArchiver.h"
#include "ZKFoundation/Archives/ZKKeyValueUnarchiver.h"
#include "ZKFoundation/Archives/ZKUnarchiver.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Files/ZKFileType.h"
#include "ZKFoundation/Files/ZKWindowsFilePath.h"
#include "ZKFoundation/Runtime/ZKClassDescription.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Values/ZKDate.h"
#include "ZKFoundation/Values/ZKNumber.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <algorithm>
#include <filesystem>
#include <gtest/gtest.h>

namespace {

std::vector<std::string> namesOf(ZKList* paths) {
    std::vector<std::string> names;
    for (ZKFilePath* path : ZKEach<ZKFilePath>(paths))
        names.push_back(textOf(path->getLastPathComponent()));
    // A search promises no order, so names are sorted before they are compared.
    std::ranges::sort(names);
    return names;
}

using Names = std::vector<std::string>;

// Text may come in with either separator. The one form gives back slashes throughout, the other
// backslashes.
TEST(ZKFilePath, TakesBothSeparatorsAndKeepsOne) {
    ZKPoolScope pool;
    ZKRef<ZKWindowsFilePath> path = ZKNew<ZKWindowsFilePath>();
    path->initWithWindowsPath("C:\\Sounds/Bänk.vaspen"_zk);
    EXPECT_EQ(path->getPosixPath()->getCStringView(), "C:/Sounds/Bänk.vaspen");
    EXPECT_EQ(path->getWindowsPath()->getCStringView(), "C:\\Sounds\\Bänk.vaspen");
    EXPECT_TRUE(path->isEqual(ZKFilePath::createWithPosixPath(path->getPosixPath())));
    EXPECT_FALSE(path->isEqual(pathOf("c:/Sounds/Bank.vaspen")));
    EXPECT_EQ(ZKFilePath::createWithPosixPath(nullptr), nullptr);
    EXPECT_FALSE(pathOf("")->isFile() || pathOf("")->isDirectory());
}

// Here "(none)" means that no folder is above. The root is the topmost part of the path: the
// slash, the drive C:, or for the lone name a that name itself.
TEST(ZKFilePath, KnowsTheFoldersAboveIt) {
    ZKPoolScope pool;
    const struct {
        const char* path;
        const char* directory;
        const char* root;
    } cases[] = {{"/a/b", "/a", "/"},  {"/a", "/", "/"},     {"/", "(none)", "/"},
                 {"a", "(none)", "a"}, {"C:/A", "C:", "C:"}, {"", "(none)", ""}};
    for (const auto& each : cases) {
        EXPECT_EQ(textOf(pathOf(each.path)->getDirectory()), each.directory) << each.path;
        EXPECT_EQ(textOf(pathOf(each.path)->getRootDirectory()), each.root) << each.path;
    }
    // A drive counts as a folder, though the test creates nothing for it.
    EXPECT_TRUE(pathOf("C:/A")->getDirectory()->isDirectory());
}

// Names are taken one by one: from /a/b/c, the two steps up in ../../x remove c and b, which
// leaves /a/x. A leading slash starts from the root instead of the path. If no name is left at the
// end, as with .. from /a, there is no result.
TEST(ZKFilePath, FollowsRelativePaths) {
    ZKPoolScope pool;
    const struct {
        const char* path;
        const char* relative;
        const char* result;
    } cases[] = {{"/a", "../x", "/x"},          {"/r", "./a/./b", "/r/a/b"}, {"/a/b/c", "../../x", "/a/x"},
                 {"/a", "/x/../y", "/y"},       {"/a", "../..", "(none)"},   {"/a", "..", "(none)"},
                 {"/a//b/", "c//d", "/a/b/c/d"}};
    for (const auto& each : cases)
        EXPECT_EQ(textOf(pathOf(each.path)->getFilePathForRelativePath(ZKString::createWithUTF8String(each.relative))),
                  each.result);
    EXPECT_EQ(ZKNew<ZKWindowsFilePath>()->getFilePathForRelativePath("x"_zk), nullptr) << "from nowhere";
}

// The ending is compared without regard to case and without asking for a dot, so Take1.WAV and
// foowav stay as they are. The name v is shorter than the extension and gets it.
TEST(ZKFilePath, AddsAnExtensionOnlyWhereItIsMissing) {
    ZKPoolScope pool;
    const struct {
        const char* name;
        const char* extension;
        const char* result;
    } cases[] = {{"Take1", "wav", "/a/Take1.wav"},
                 {"Take1.WAV", "wav", "/a/Take1.WAV"},
                 {"foowav", "wav", "/a/foowav"},
                 {"Take1", "", "/a/Take1"},
                 {"v", "wav", "/a/v.wav"}};
    for (const auto& each : cases)
        EXPECT_EQ(textOf(pathOf("/a")->getPathToFileWithNameAndType(ZKString::createWithUTF8String(each.name),
                                                                    ZKString::createWithUTF8String(each.extension))),
                  each.result);
    // With two extensions, an ending that is among them is kept, and a name without one gets wav,
    // which was added last. The ending aif is not among them, so it counts as part of the name.
    ZKRef<ZKFileType> type = ZKNew<ZKFileType>();
    type->addExtension("wave"_zk);
    type->addExtension("wav"_zk);
    EXPECT_EQ(textOf(pathOf("/a")->getPathToFileWithNameAndFileType("Take"_zk, type)), "/a/Take.wav");
    EXPECT_EQ(textOf(pathOf("/a")->getPathToFileWithNameAndFileType("Take.wave"_zk, type)), "/a/Take.wave");
    EXPECT_EQ(textOf(pathOf("/a")->getPathToFileWithNameAndFileType("Take.aif"_zk, type)), "/a/Take.aif.wav");
    EXPECT_EQ(textOf(pathOf("/a")->getPathToFileWithNameAndFileType("Take"_zk, nullptr)), "/a/Take");
}

// Separators and signs that Windows forbids in names are dropped, and line breaks become spaces.
// One or two dots would lead to a folder and become underscores. Dropping comes first: "./." loses
// its slash, is then ".." and ends as "__".
TEST(ZKFilePath, MakesFileNamesThatLeadNowhereElse) {
    ZKPoolScope pool;
    const struct {
        std::string text;
        const char* name;
    } cases[] = {{"a/b:c\\d", "abcd"},     {"Who? \"<Me>\" |*", "Who Me "}, {"..", "__"}, {".", "_"}, {"./.", "__"},
                 {"a\nb\u2028c", "a b c"}, {std::string("a\0b", 3), "ab"}};
    for (const auto& each : cases)
        EXPECT_EQ(textOf(ZKFilePath::createFileNameFromString(ZKString::createWithUTF8String(each.text))), each.name);
    // Three dots are an ordinary name and stay.
    EXPECT_EQ(ZKFilePath::createFileNameFromString("..."_zk), "..."_zk);
}

// A name may have 220 bytes. Letters before the ending are given up so that the ending stays: with
// .wav 216 letters remain, with -L.wav 214.
TEST(ZKFilePath, MakesFileNamesThatDisksTake) {
    ZKPoolScope pool;
    const auto shorten = [](const std::string& text) {
        return textOf(ZKFilePath::createFileNameFromString(ZKString::createWithUTF8String(text)));
    };
    const std::string longest(220, 'a');
    EXPECT_EQ(shorten(longest), longest);
    EXPECT_EQ(shorten(longest + "b"), longest);
    EXPECT_EQ(shorten(longest + ".wav"), longest.substr(4) + ".wav");
    EXPECT_EQ(shorten(longest + "-L.wav"), longest.substr(6) + "-L.wav");
    // 219 letters and a sign of 3 bytes in UTF-8 make 222. There is room for just 1 of the 3, so
    // the sign goes as a whole.
    EXPECT_EQ(shorten(longest.substr(1) + "\u266f"), longest.substr(1)) << "no half character";
}

// The candidates are the name with ~, then ~1, ~2 and so on. With true, a name that a file or a
// folder has already is passed over; with false, the first candidate is returned even if it is
// taken.
TEST(ZKFilePath, FindsAFreeNameBesideAFile) {
    ZKPoolScope pool;
    const TestFolder folder;
    ZKFilePath* path = pathOf(folder / "x.dat");
    EXPECT_EQ(textOf(path->getTemporarySiblingPath(0, true)), folder / "x.dat~");
    folder.write("x.dat~", "");
    std::filesystem::create_directory(folder / "x.dat~1");
    EXPECT_EQ(textOf(path->getTemporarySiblingPath(0, true)), folder / "x.dat~2");
    EXPECT_EQ(textOf(path->getTemporarySiblingPath(0, false)), folder / "x.dat~");
}

// The same object meets nothing, then a folder, then a file, so an earlier answer must not stick.
// An empty folder gives a list of 0 entries, no folder gives null.
TEST(ZKFilePath, AsksAgainForWhatWasMissing) {
    ZKPoolScope pool;
    const TestFolder folder;
    ZKFilePath* path = pathOf(folder / "new");
    EXPECT_FALSE(path->isFile() || path->isDirectory());
    EXPECT_EQ(path->getDirectoryContent(), nullptr);
    EXPECT_TRUE(path->createDirectory());
    EXPECT_TRUE(path->isDirectory() && !path->isFile());
    EXPECT_EQ(path->getDirectoryContent()->getCount(), 0);
    EXPECT_FALSE(path->createDirectory());
    EXPECT_TRUE(path->deleteDirectory());
    folder.write("new", "12345");
    EXPECT_TRUE(path->isFile() && !path->isDirectory());
    EXPECT_EQ(path->getFileSize(), 5);
    EXPECT_TRUE(path->deleteFile());
    // On the disk, deleting a file that is already gone fails.
    EXPECT_FALSE(path->isFile() || path->deleteFile());
}

// Folders that exist already are no obstacle, but a file in the way is, at the end of the path or
// halfway. The form that takes a string also accepts backslashes and a slash at the end.
TEST(ZKFilePath, CreatesEveryMissingFolder) {
    ZKPoolScope pool;
    const TestFolder folder;
    EXPECT_TRUE(pathOf(folder / "a/b/c")->createDirectoryPath());
    EXPECT_TRUE(ZKFilePath::createDirectoryPathForString(ZKString::createWithUTF8String(folder / "a/b/d\\e/")));
    EXPECT_TRUE(std::filesystem::is_directory(folder / "a/b/c") && std::filesystem::is_directory(folder / "a/b/d/e"));
    folder.write("a/file", "");
    EXPECT_FALSE(pathOf(folder / "a/file")->createDirectoryPath());
    EXPECT_FALSE(pathOf(folder / "a/file/x/y")->createDirectoryPath());
    EXPECT_FALSE(pathOf("")->createDirectoryPath());
}

// A move does not take the place of another file, but a copy does. If the target is an existing
// folder, both go into it under the source's own name.
TEST(ZKFilePath, MovesWithoutReplacingAndCopiesWithReplacing) {
    ZKPoolScope pool;
    const TestFolder folder;
    folder.write("one", "1");
    folder.write("two", "2");
    std::filesystem::create_directory(folder / "sub");
    ZKFilePath* one = pathOf(folder / "one");
    EXPECT_FALSE(one->moveToPath(pathOf(folder / "two")));
    EXPECT_TRUE(one->moveToPath(one) && one->moveToPath(pathOf(folder / "one")));
    EXPECT_EQ(folder.read("one") + folder.read("two"), "12");
    // From here on, one itself stands for sub/one, and the copies below start there.
    EXPECT_TRUE(one->moveToPath(pathOf(folder / "sub")));
    EXPECT_EQ(textOf(one), folder / "sub/one");
    EXPECT_EQ(folder.read("sub/one"), "1");

    EXPECT_TRUE(one->copyToPath(pathOf(folder / "two")));
    EXPECT_TRUE(one->copyToPath(pathOf(folder.path())));
    EXPECT_EQ(folder.read("one") + folder.read("two"), "11");
    // The target other does not exist, and a folder is copied into a folder, not to a new name.
    EXPECT_FALSE(pathOf(folder / "sub")->copyToPath(pathOf(folder / "other")));
    EXPECT_FALSE(pathOf(folder / "sub")->moveToPath(pathOf(folder / "sub")));
    EXPECT_FALSE(pathOf(folder / "missing")->copyToPath(pathOf(folder / "other")));
    for (const char* name : {"one", "sub"})
        EXPECT_FALSE(pathOf(folder / name)->copyToPath(nullptr) || pathOf(folder / name)->moveToPath(nullptr)) << name;
}

// One link leads out of the tree to music, and two lead back up to tree. Searching and adding up
// follow links but take each file once: 2 bytes of song.wav and 3 of take.wav make 5. Deleting
// removes the link and leaves music alone.
TEST(ZKFilePath, RecursionFollowsNoLinkForDeletingAndEndsInACircle) {
    ZKPoolScope pool;
    const TestFolder folder;
    std::filesystem::create_directories(folder / "tree/sub");
    std::filesystem::create_directory(folder / "music");
    folder.write("music/take.wav", "123");
    folder.write("tree/sub/song.wav", "12");
    std::filesystem::create_directory_symlink(folder / "music", folder / "tree/link");
    std::filesystem::create_directory_symlink(folder / "tree", folder / "tree/sub/up");
    // A relative link is resolved from the folder that holds it, so .. in tree/sub is tree again.
    std::filesystem::create_directory_symlink("..", folder / "tree/sub/up2");

    ZKRef<ZKFileType> type = ZKNew<ZKFileType>();
    type->addExtension("wav"_zk);
    ZKFilePath* tree = pathOf(folder / "tree");
    EXPECT_EQ(namesOf(tree->findFilesWithType(type)), (Names{"song.wav", "take.wav"}));
    EXPECT_EQ(tree->getDirectorySize(), 5);
    EXPECT_TRUE(tree->deleteDirectoryContent());
    EXPECT_EQ(tree->getDirectoryContent()->getCount(), 0);
    EXPECT_EQ(folder.read("music/take.wav"), "123");
    EXPECT_FALSE(pathOf(folder / "music/take.wav")->deleteDirectoryContent());
}

// The names are bytes that are not UTF-8, one with a backslash, and characters of two, three and
// four bytes. A backslash otherwise separates folders, so a listed path must carry it in a way
// that getDirectory does not split and that still reaches the file.
TEST(ZKFilePath, ShowsOddNamesSoThatTheyLeadToTheirFiles) {
    ZKPoolScope pool;
    const TestFolder folder;
    for (const char* name : {"\xFF\xFE", "back\\slash", "caf\xC3\xA9", "\xE6\x97\xA5\xE6\x9C\xAC", "\xF0\x9F\x8E\xB5"})
        folder.write(name, name);
    ZKList* content = pathOf(folder.path())->getDirectoryContent();
    EXPECT_EQ(content->getCount(), 5);
    for (ZKFilePath* path : ZKEach<ZKFilePath>(content)) {
        EXPECT_TRUE(path->getDirectory()->isEqual(pathOf(folder.path())));
        EXPECT_TRUE(path->isFile());
        EXPECT_GT(ZKData::createWithContentsOfFile(path)->getLength(), 0);
        EXPECT_TRUE(path->deleteFile());
    }
    EXPECT_EQ(folder.count(), 0u);
}

// Of the stored path, which names another disk, only the last name is used. The result has the
// spelling on the disk, Take 1.wav. The file song.sar need not exist, since just its folder
// counts.
TEST(ZKFilePath, FindsAFileNextToAnotherWhateverItsCase) {
    ZKPoolScope pool;
    const TestFolder folder;
    folder.write("Take 1.wav", "");
    ZKFilePath* stored = pathOf("D:/Old/take 1.WAV");
    EXPECT_EQ(textOf(stored->findFileNextTo(pathOf(folder / "song.sar"))), folder / "Take 1.wav");
    EXPECT_EQ(pathOf("D:/Old/take 2.wav")->findFileNextTo(pathOf(folder / "song.sar")), nullptr);
    EXPECT_EQ(stored->findFileNextTo(nullptr), nullptr);
}

TEST(ZKFilePath, SetsDates) {
    ZKPoolScope pool;
    const TestFolder folder;
    ZKFilePath* path = pathOf(folder / "new");
    EXPECT_EQ(path->getModificationDate(), nullptr);
    ZKDate* date = ZKDate::createWithYearMonthDayHourMinuteSecond(2006, 7, 1, 12, 30, 5);
    // Setting the date creates the file, which was not there before.
    EXPECT_TRUE(path->setModificationDate(date));
    EXPECT_TRUE(path->isFile() && path->getModificationDate()->isEqual(date));
    EXPECT_TRUE(path->getCreationDate());
}

TEST(ZKFilePath, TellsAndSetsRights) {
    ZKPoolScope pool;
    const TestFolder folder;
    folder.write(".hidden", "");
    ZKFilePath* path = pathOf(folder / ".hidden");
    // Owner and hidden are checked on each call too, so changing the rights must leave both alone.
    const auto rights = [&] {
        ZKDictionary* info = path->getFileSecurityInfo();
        EXPECT_EQ(textOf(info->getObjectForKey<ZKString>("ZKWindowsFileOwnerKey"_zk)), "Everyone");
        EXPECT_TRUE(info->getObjectForKey<ZKNumber>("ZKWindowsFileHidden"_zk)->getBoolValue());
        return info->getObjectForKey<ZKDictionary>("ZKWindowsFileRightsKey"_zk)
            ->getObjectForKey<ZKNumber>("Everyone"_zk)
            ->getIntValue();
    };
    const auto set = [&](ZKObject* value, ZKString* key) {
        return path->setFileSecurityInfo(ZKDictionary::createWithObjectsAndKeys(value, key));
    };
    const auto everyone = [](int32_t number) {
        return ZKDictionary::createWithObjectsAndKeys(ZKNumber::createWithInt(number), "Everyone"_zk);
    };
    EXPECT_EQ(rights(), 14);
    // Setting 8 reads back as 10, and 12 as 14. The bit 2 is there without being set, and only the
    // bit 4 goes and comes.
    EXPECT_TRUE(set(everyone(8), "ZKWindowsFileRightsKey"_zk));
    EXPECT_EQ(rights(), 10);
    EXPECT_TRUE(set(everyone(12), "ZKWindowsFileRightsKey"_zk));
    EXPECT_EQ(rights(), 14);
    // The file is hidden already, so asking for that succeeds, while asking for the opposite is
    // refused.
    EXPECT_TRUE(set(ZKNumber::createWithBool(true), "ZKWindowsFileHidden"_zk));
    EXPECT_FALSE(set(ZKNumber::createWithBool(false), "ZKWindowsFileHidden"_zk));
}

// The archive names the general class and not the one at work, so what is stored does not tell
// which kind of path wrote it.
TEST(ZKFilePath, ComesBackFromEveryArchiveAsAPathOnTheDisk) {
    ZKPoolScope pool;
    ZKFilePath* path = pathOf("/sounds/caf\xC3\xA9.wav");
    ZKData* archive = ZKNew<ZKArchiver>()->getDataForRootObject(path);
    EXPECT_NE(bytesOf(archive).find("ZKFilePath"), std::string::npos);
    EXPECT_EQ(bytesOf(archive).find("ZKWindowsFilePath"), std::string::npos);
    ZKRef<ZKUnarchiver> unarchiver = ZKNew<ZKUnarchiver>();
    EXPECT_TRUE(path->isEqual(unarchiver->getRootObjectForData(archive)));

    archive = ZKNew<ZKKeyValueArchiver>()->getDataForRootObject(path);
    EXPECT_NE(bytesOf(archive).find("posixPath"), std::string::npos);
    EXPECT_TRUE(path->isEqual(ZKNew<ZKKeyValueUnarchiver>()->getRootObjectForData(archive)));
    // A path that was never given a text cannot be archived.
    EXPECT_THROW(ZKNew<ZKKeyValueArchiver>()->getDataForRootObject(ZKNew<ZKWindowsFilePath>()), ZKException*);
}

TEST(ZKFilePath, AnswersByName) {
    ZKPoolScope pool;
    ZKFilePath* path = pathOf("/a/b.wav");
    // The key path is followed step by step: first to the folder above, /a, and then to its text.
    EXPECT_EQ(textOf(ZKCast<ZKString>(path->getValueForKeyPath("directory.posixPath"_zk))), "/a");
    EXPECT_TRUE(path->respondsToSelector("getPosixPath"));
    EXPECT_FALSE(path->respondsToSelector("getFileExtension"));
    // Setting this key changes the path in place. The description then uses its last name, y.
    path->setValueForKey(ZKDictionary::createWithObjectsAndKeys("/x/y"_zk, "posixPath"_zk), "filePathDictionary"_zk);
    EXPECT_EQ(textOf(path), "/x/y");
    EXPECT_EQ(textOf(path->getObjectDescription()), "Path to y");
    // The description of ZKFilePath makes a ZKWindowsFilePath. The new object belongs to the
    // caller, hence the release at the end.
    ZKObject* made = ZKClassDescription::getClassDescriptionForClassname("ZKFilePath"_zk)->createNewObject();
    EXPECT_TRUE(ZKCast<ZKWindowsFilePath>(made));
    made->release();
}

TEST(ZKFilePath, KnowsTheVolumesAndTheUsersFolders) {
    ZKPoolScope pool;
    EXPECT_GE(ZKFilePath::getVolumes(0)->getCount(), 1);
    for (ZKFilePath* path :
         {ZKFilePath::getTemporaryDirectory(), ZKFilePath::getHomeDirectory(), ZKFilePath::getWindowsDirectory()})
        EXPECT_TRUE(path->isDirectory()) << textOf(path);
    // The root is shown as a slash and any other path here by its last name, so the two texts join
    // to /stick.
    EXPECT_EQ(textOf(pathOf("/")->getDisplayName()) + textOf(pathOf("/media/stick")->getDisplayName()), "/stick");
}

} // namespace
