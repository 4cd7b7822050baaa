/*
 * Writes, reads and rewrites small archives and compares them with bytes built by hand or with a
 * map from path to content. Two layouts occur: an archive being written keeps the data of each
 * record right behind it, while a compact copy has all records first and all data after them. In
 * both, a header of 20 bytes precedes records of 556 bytes, and a record names its folder by
 * record number, counted from 1, with 0 for the root. Each test opens a ZKPoolScope before it
 * opens an archive.
 */
#include "ZKFoundation/Files/ZKFileArchive.h"

#include "ZKFoundation/Files/ZKFileType.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLock.h"
#include "ZKFoundation/Values/ZKDate.h"
#include "tests/ZKFoundation/Files/ArchiveBytes.h"

#include <filesystem>
#include <gtest/gtest.h>

namespace {

// The last eight of a record's 556 bytes, from offset 548, hold the time of writing, which differs
// from run to run. Zeroing them lets whole files be compared. Positions are the starts of records;
// if a time stamp would begin behind the end of the bytes, replace throws std::out_of_range.
std::string withoutTimeStamps(std::string bytes, std::initializer_list<size_t> recordPositions) {
    for (size_t position : recordPositions)
        bytes.replace(position + 548, 8, 8, '\0');
    return bytes;
}

// The folder /Phrases gets a record of its own although only a file in it was stored. It stands
// before that file, whose record names it as parent.
TEST(ZKFileArchive, HasTheRoomForDataBehindEachRecord) {
    ZKPoolScope pool;
    const TestFolder folder;
    ZKFileArchive* archive = openArchiveForWriting(folder / "bank");
    // The first argument is 0 for data behind each record and 1 for the compact layout, the second
    // is the number of records. A new archive is thus a complete file without entries.
    EXPECT_EQ(folder.read("bank"), sampleHeader(0, 0));
    EXPECT_TRUE(store(pathIn(archive, "/Phrases/one"), "1234567"));
    EXPECT_TRUE(store(pathIn(archive, "/Info.plist"), "info"));
    // Two bytes go into the room of the former four. The record then has size 2 and room 4, and
    // the file still ends in "info", because "in" covers just the first half of the old data.
    EXPECT_TRUE(store(pathIn(archive, "/Info.plist"), "in"));
    archive->close();
    const ArchiveRecord phrases = {.size = ArchiveRecord::directory, .name = "Phrases"};
    // In this layout dataWord is the room behind the record, not a position.
    const ArchiveRecord one = {.size = 7, .dataWord = 7, .parent = 1, .name = "one"};
    const ArchiveRecord info = {.size = 2, .dataWord = 4, .name = "Info.plist"};
    // Data lies between the records, so their distances differ: 20 for the header, 20 + 556 = 576
    // as a folder has no data, then 576 + 556 + 7 = 1139.
    EXPECT_EQ(withoutTimeStamps(folder.read("bank"), {20, 576, 1139}),
              sampleHeader(0, 3) + phrases.bytes() + one.bytes() + "1234567" + info.bytes() + "info");
}

// A compact copy leaves out what was deleted and orders the records by folder, not by the time of
// storing. The archive that it comes from keeps its entries and stays usable.
TEST(ZKFileArchive, IsCompactInACopy) {
    ZKPoolScope pool;
    const TestFolder folder;
    ZKFileArchive* archive = openArchiveForWriting(folder / "bank");
    // Each path is stored as its own content, so the end of the copy shows the order of the data.
    for (const char* path : {"/gone", "/b/2", "/a", "/b/sub/3"})
        EXPECT_TRUE(store(pathIn(archive, path), path));
    EXPECT_TRUE(pathIn(archive, "/gone")->deleteFile());
    EXPECT_TRUE(archive->writeCompactCopyToFilePath(pathOf(folder / "copy")));

    // A folder stands directly before what it holds.
    const uint64_t data = 20 + 5 * 556;
    // In the compact layout the low part of a folder's size counts its direct entries, here 2 and
    // sub.
    const ArchiveRecord b = {.size = ArchiveRecord::directory | 2, .name = "b"};
    // Here dataWord is a position in the file. The data begins at 20 + 5 * 556 = 2800, so the
    // files of 4, 8 and 2 bytes lie at 2800, 2804 and 2812.
    const ArchiveRecord two = {.size = 4, .dataWord = data, .parent = 1, .name = "2"};
    const ArchiveRecord sub = {.size = ArchiveRecord::directory | 1, .parent = 1, .name = "sub"};
    const ArchiveRecord three = {.size = 8, .dataWord = data + 4, .parent = 3, .name = "3"};
    const ArchiveRecord a = {.size = 2, .dataWord = data + 12, .name = "a"};
    EXPECT_EQ(withoutTimeStamps(folder.read("copy"), {20, 576, 1132, 1688, 2244}),
              sampleHeader(1, 5) + b.bytes() + two.bytes() + sub.bytes() + three.bytes() + a.bytes() +
                  "/b/2/b/sub/3/a");
    const Tree tree = treeOf(archive);
    EXPECT_EQ(tree.size(), 5u);
    EXPECT_EQ(treeOf(ZKFileArchive::createWithFilePath(pathOf(folder / "copy"))), tree);

    // Over its own file too, as long as nobody writes there.
    ZKFileArchive* copy = ZKFileArchive::createWithFilePath(pathOf(folder / "copy"));
    EXPECT_TRUE(copy->writeCompactCopyToFilePath(pathOf(folder / "copy")));
    EXPECT_EQ(treeOf(copy), tree);
    EXPECT_EQ(treeOf(ZKFileArchive::createWithFilePath(pathOf(folder / "copy"))), tree);
    // The archive still has bank open for writing. The copy is refused, and the refusal must leave
    // the entries as they were.
    EXPECT_FALSE(archive->writeCompactCopyToFilePath(pathOf(folder / "bank")));
    EXPECT_EQ(treeOf(archive), tree);
}

// Data that fits in the room of its record stays there. Data that does not gets another place, and
// the path has to lead to it from then on.
TEST(ZKFileArchive, ReusesRoomWhenFilesAreRewritten) {
    ZKPoolScope pool;
    const TestFolder folder;
    ZKFileArchive* archive = openArchiveForWriting(folder / "bank");
    for (const char* name : {"/a", "/b", "/c"})
        EXPECT_TRUE(store(pathIn(archive, name), std::string(100, *(name + 1))));
    const size_t size = folder.read("bank").size();
    // This object is asked before the entry moves and read again afterwards, so it must not cling
    // to the first record.
    ZKFilePath* a = pathIn(archive, "/a");
    EXPECT_TRUE(a->isFile());

    // The 60 bytes leave the record its room of 100, so the 100 bytes that follow fit again and
    // the file does not grow.
    EXPECT_TRUE(store(pathIn(archive, "/a"), std::string(60, 'A')));
    EXPECT_TRUE(store(pathIn(archive, "/a"), std::string(100, 'x')));
    EXPECT_EQ(folder.read("bank").size(), size);
    // 150 bytes exceed the room of 100. A new record and its data add 556 + 150 bytes, while the
    // former record stays in the file.
    EXPECT_TRUE(store(pathIn(archive, "/a"), std::string(150, 'y')));
    EXPECT_EQ(folder.read("bank").size(), size + 556 + 150);
    EXPECT_EQ(bytesOf(ZKData::createWithContentsOfFile(a)), std::string(150, 'y'));
    EXPECT_TRUE(pathIn(archive, "/b")->deleteFile());
    // Neither the former record of /a nor that of /b has room for 120 bytes by itself, and 151 is
    // one byte more than /a has now. Both files must find another place.
    EXPECT_TRUE(store(pathIn(archive, "/c"), std::string(120, 'z')));
    EXPECT_TRUE(store(pathIn(archive, "/a"), std::string(151, 'w')));
    archive->close();

    // Opening for writing keeps what the file holds. Reading it anew also shows that the records
    // still follow each other without a gap, since each one begins where the room of the one
    // before ends.
    archive = openArchiveForWriting(folder / "bank");
    EXPECT_EQ(treeOf(archive), (Tree{{"/a", std::string(151, 'w')}, {"/c", std::string(120, 'z')}}));
    EXPECT_TRUE(store(pathIn(archive, "/d"), "d"));
    archive->close();
    EXPECT_EQ(treeOf(ZKFileArchive::createWithFilePath(pathOf(folder / "bank"))).size(), 3u);
}

// An archive notices when another file takes over its path. It changes to that file only if the
// file is whole and its own has lost its name; until then it answers from the one it has open.
TEST(ZKFileArchive, GoesOnWithAWholeFileThatTakesItsPlace) {
    ZKPoolScope pool;
    const TestFolder folder;
    // The file's name is also the content of its one entry, so a tree tells which file was read.
    const auto write = [&](const char* name, const char* path) {
        ZKFileArchive* archive = openArchiveForWriting(folder / name);
        EXPECT_TRUE(store(pathIn(archive, path), name));
        archive->close();
    };
    write("bank", "/a");
    write("next", "/b");
    write("other", "/c");
    folder.write("damaged", "no archive");
    folder.write("half written", folder.read("next").substr(0, folder.read("next").size() - 1));
    ZKFileArchive* archive = ZKFileArchive::createWithFilePath(pathOf(folder / "bank"));
    const auto replaceBy = [&](const char* name) {
        // The rename takes the name from the old file, which stays readable for whoever has it
        // open. Only next holds /b, so the answer tells whether its entries are in force.
        std::filesystem::rename(folder / name, folder / "bank");
        return pathIn(archive, "/b")->isFile();
    };
    for (const char* name : {"damaged", "half written"}) {
        EXPECT_FALSE(replaceBy(name));
        EXPECT_EQ(treeOf(archive), (Tree{{"/a", "bank"}})) << name;
    }
    EXPECT_TRUE(replaceBy("next"));
    EXPECT_EQ(treeOf(archive), (Tree{{"/b", "next"}}));

    // The open file first gets another name, so it still exists when other arrives. The archive
    // stays with it and finds /b, although the file at its path now holds /c.
    std::filesystem::rename(folder / "bank", folder / "moved");
    EXPECT_TRUE(replaceBy("other"));
    EXPECT_EQ(treeOf(archive), (Tree{{"/b", "next"}})) << "it only has another name now";
}

// Storing no bytes succeeds but leaves no entry: a new file does not appear, and an existing one
// disappears.
TEST(ZKFileArchive, KeepsNoEmptyFile) {
    ZKPoolScope pool;
    const TestFolder folder;
    ZKFileArchive* archive = openArchiveForWriting(folder / "bank");
    EXPECT_TRUE(store(pathIn(archive, "/empty"), ""));
    EXPECT_TRUE(store(pathIn(archive, "/full"), "x"));
    EXPECT_TRUE(store(pathIn(archive, "/full"), ""));
    EXPECT_FALSE(pathIn(archive, "/empty")->isFile() || pathIn(archive, "/full")->isFile());
    // The last four bytes of the header count records, not files, and still say 2 when no file is
    // left.
    EXPECT_EQ(folder.read("bank").substr(16, 4), bigEndian(2u));
    EXPECT_EQ(pathIn(archive, "/empty")->openFileForReading(), nullptr);
}

TEST(ZKFileArchive, AppendsAndDeletes) {
    ZKPoolScope pool;
    const TestFolder folder;
    ZKFileArchive* archive = openArchiveForWriting(folder / "bank");
    EXPECT_TRUE(store(pathIn(archive, "/a/log"), "one"));
    ZKFile* file = pathIn(archive, "/a/log")->openFileForAppending();
    // Appending starts behind the data that is there, at 3 after "one".
    EXPECT_EQ(file->getPosition(), 3);
    EXPECT_TRUE(file->writeData(dataOf(" two")) && file->close());
    EXPECT_EQ(treeOf(archive)["/a/log"], "one two");

    ZKFilePath* log = pathIn(archive, "/a/log");
    EXPECT_FALSE(log->deleteDirectory() || pathIn(archive, "/a")->deleteFile());
    // Deleting a file that is not there counts as done, unlike deleting a folder that is not
    // there. A path on the disk answers false in both cases' place for files too.
    EXPECT_TRUE(pathIn(archive, "/missing")->deleteFile());
    EXPECT_FALSE(pathIn(archive, "/missing")->deleteDirectory());
    // This also creates /a/b on the way. Deleting /a then frees the records of /a, log, b and c,
    // more than the two that /x/y needs below.
    EXPECT_TRUE(pathIn(archive, "/a/b/c")->createDirectory());
    EXPECT_TRUE(pathIn(archive, "/a")->deleteDirectory());
    EXPECT_FALSE(log->isFile());
    EXPECT_TRUE(treeOf(archive).empty());
    // The records of folders are used again, and the old path does not lead to them.
    const size_t size = folder.read("bank").size();
    EXPECT_TRUE(pathIn(archive, "/x/y")->createDirectory());
    EXPECT_EQ(folder.read("bank").size(), size);
    EXPECT_FALSE(log->isFile() || log->isDirectory());
    EXPECT_TRUE(store(log, "again"));
    EXPECT_EQ(treeOf(archive),
              (Tree{{"/a", "(folder)"}, {"/a/log", "again"}, {"/x", "(folder)"}, {"/x/y", "(folder)"}}));
}

TEST(ZKFileArchive, RefusesPathsThatItCannotHold) {
    ZKPoolScope pool;
    const TestFolder folder;
    ZKFileArchive* archive = openArchiveForWriting(folder / "bank");
    EXPECT_TRUE(store(pathIn(archive, "/file"), "x"));
    // Each name is a single letter, so it is the path as a whole, with 600 levels and 1200
    // characters, that goes too far.
    std::string deep;
    for (int depth = 0; depth < 600; ++depth)
        deep += "/d";
    const std::string paths[] = {"/file/below", "/", "/a/../../b", "/./c", "/" + std::string(256, 'n'), deep};
    for (const std::string& path : paths)
        EXPECT_FALSE(store(pathIn(archive, path), "x")) << path;
    EXPECT_FALSE(pathIn(archive, "/file")->createDirectory());
    // 255 bytes are the longest name, one less than in the list above, and it must survive closing
    // and opening.
    EXPECT_TRUE(store(pathIn(archive, "/" + std::string(255, 'n')), "x"));
    archive->close();
    archive = openArchiveForWriting(folder / "bank");
    EXPECT_TRUE(pathIn(archive, "/" + std::string(255, 'n'))->isFile());
}

TEST(ZKFileArchive, KnowsItsPathsLikeAFileSystem) {
    ZKPoolScope pool;
    const TestFolder folder;
    ZKFileArchive* archive = openArchiveForWriting(folder / "bank");
    EXPECT_TRUE(store(pathIn(archive, "/Images/Kn\xC3\xB6pfe/\xE6\x97\xA5.png"), "png"));
    EXPECT_TRUE(store(pathIn(archive, "/Images/a.png"), "a"));
    // Doubled and trailing slashes drop out of the text.
    ZKFilePath* images = pathIn(archive, "//Images/");
    EXPECT_TRUE(images->isDirectory());
    EXPECT_EQ(textOf(images), "/Images");
    EXPECT_EQ(textOf(images->getPathToFileWithNameAndType("a"_zk, "png"_zk)), "/Images/a.png");
    // Case does not matter for the extension, and the name keeps its own spelling.
    EXPECT_EQ(textOf(images->getPathToFileWithNameAndType("b.PNG"_zk, "png"_zk)), "/Images/b.PNG");
    EXPECT_TRUE(images->isEqual(pathIn(archive, "/Images/a.png")->getDirectory()));
    EXPECT_FALSE(images->isEqual(pathIn(archive, "/Images/b.png")));
    EXPECT_TRUE(images->getRootDirectory()->isEqual(pathIn(archive, "//")));
    EXPECT_EQ(archive->getRootFilePath()->getDirectory(), nullptr);
    EXPECT_EQ(textOf(pathIn(archive, "/not/there")->getDirectory()), "/not");
    // Only the last name of the first path and the folder of the second count: a.png is looked for
    // in /Images. Neither /x nor /Images/c exists.
    EXPECT_EQ(textOf(pathIn(archive, "/x/a.png")->findFileNextTo(pathIn(archive, "/Images/c"))), "/Images/a.png");
    EXPECT_EQ(textOf(images->findFileWithNameAndType("a.png"_zk, "png"_zk)), "/Images/a.png");
    EXPECT_EQ(images->findFileWithNameAndType("a.png"_zk, nullptr), nullptr);
    ZKRef<ZKFileType> type = ZKNew<ZKFileType>();
    EXPECT_EQ(images->findFilesWithType(type)->getCount(), 0);
    type->addExtension("png"_zk);
    // The subfolder holds a png too, so an archive path matches just the folder's own entries,
    // whereas a path on the disk goes down. The size does include the subfolder: 3 + 1 = 4.
    EXPECT_EQ(images->findFilesWithType(type)->getCount(), 1);
    EXPECT_EQ(images->getDirectorySize(), 4);
}

// A folder as target means into it, under the source's own name. This holds for copying and
// moving, and in both directions between archive and disk.
TEST(ZKFileArchive, ExchangesFilesWithTheDisk) {
    ZKPoolScope pool;
    const TestFolder folder;
    std::filesystem::create_directories(folder / "in/sub");
    std::filesystem::create_directory(folder / "out");
    folder.write("in/one", "1");
    folder.write("in/sub/two", "22");
    ZKFileArchive* archive = openArchiveForWriting(folder / "bank");
    EXPECT_TRUE(pathOf(folder / "in")->copyToPath(archive->getRootFilePath()));
    EXPECT_EQ(treeOf(archive),
              (Tree{{"/in", "(folder)"}, {"/in/one", "1"}, {"/in/sub", "(folder)"}, {"/in/sub/two", "22"}}));
    EXPECT_TRUE(pathIn(archive, "/in")->copyToPath(pathOf(folder / "out")));
    EXPECT_EQ(folder.read("out/in/sub/two"), "22");

    ZKFilePath* one = pathIn(archive, "/in/one");
    // A move changes the path object itself, so one then leads to the entry at its new place.
    EXPECT_TRUE(one->moveToPath(pathIn(archive, "/in/sub")));
    EXPECT_EQ(textOf(one), "/in/sub/one");
    EXPECT_TRUE(one->isFile() && one->moveToPath(one) && one->moveToPath(pathIn(archive, "/in/sub/one")));
    EXPECT_EQ(bytesOf(ZKData::createWithContentsOfFile(one)), "1");
    // The target lies inside the source, so the copy would have to contain itself.
    EXPECT_FALSE(pathIn(archive, "/in")->copyToPath(pathIn(archive, "/in/sub")));
    // The disk still has its folder in, so the moved one lands inside it as in/in.
    EXPECT_TRUE(pathIn(archive, "/in")->moveToPath(pathOf(folder / "in")));
    EXPECT_TRUE(treeOf(archive).empty());
    EXPECT_EQ(folder.read("in/in/sub/one"), "1");
}

TEST(ZKFileArchive, StreamsFromAnArchiveThatIsOnlyRead) {
    ZKPoolScope pool;
    const std::string one = "0123456789abcdef";
    // Two records end at 20 + 2 * 556 = 1132, where the data of one begins. Its 16 bytes put two
    // at 1148.
    const std::string bytes = sampleHeader(1, 2) + ArchiveRecord{.size = 16, .dataWord = 1132, .name = "one"}.bytes() +
                              ArchiveRecord{.size = 4, .dataWord = 1148, .name = "two"}.bytes() + one + "WXYZ";
    ZKFileArchive* archive = openArchive(bytes);
    ZKFile* first = pathIn(archive, "/one")->openFileForReading();
    ZKFile* second = pathIn(archive, "/two")->openFileForReading();
    char character = 0;
    std::string read;
    // Both files share the archive, but each keeps its own position. Four turns use up the four
    // bytes of second, so its next readChar fails.
    for (int turn = 0; turn < 4; ++turn)
        for (ZKFile* file : {first, second})
            if (file->readChar(&character))
                read += character;
    EXPECT_EQ(read, "0W1X2Y3Z");
    EXPECT_FALSE(second->readChar(&character));

    first->seekToPosition(6);
    char buffer[100];
    // The length goes in as the number of bytes wanted and comes out as the number delivered. From
    // 6 to 16 there are 10, so the call returns false although the buffer holds usable bytes.
    int32_t length = sizeof buffer;
    EXPECT_FALSE(first->readBytes(buffer, &length));
    EXPECT_EQ(std::string(buffer, static_cast<size_t>(length)), "6789abcdef");
    EXPECT_EQ(first->getPosition(), 16);
    EXPECT_EQ(first->seekToEnd(), 16);
    first->seekToPosition(2);
    EXPECT_EQ(bytesOf(first->readDataOfLength(3)), "234");
    // From position 5 only 11 bytes are left. Unlike readBytes, this call gives nothing when it
    // cannot give all.
    EXPECT_EQ(first->readDataOfLength(100), nullptr);
    EXPECT_TRUE(first->close());

    for (ZKFilePath* path : {pathIn(archive, "/one"), pathIn(archive, "/new")}) {
        EXPECT_EQ(path->openFileForWriting(), nullptr);
        EXPECT_FALSE(path->deleteFile() || path->deleteDirectory() || path->createDirectory());
    }
    // After this a file throws when it is used, while a path just answers false or null.
    archive->close();
    EXPECT_THROW(first->readChar(&character), ZKException*);
    EXPECT_THROW(first->seekToPosition(0), ZKException*);
    EXPECT_FALSE(pathIn(archive, "/one")->isFile());
    EXPECT_EQ(archive->getRootFilePath()->getDirectoryContent(), nullptr);
    EXPECT_EQ(pathIn(archive, "/one")->getPosixPath(), nullptr);
}

TEST(ZKFileArchive, ListsWhatHasComeToAFolderWhileSomebodyCopiesTheArchive) {
    const ZKPoolScope pool;
    const TestFolder folder;
    const std::string whole = sampleHeader(1, 2) +
                              ArchiveRecord{.size = ArchiveRecord::directory | 1, .name = "Keys"}.bytes() +
                              ArchiveRecord{.size = 4, .dataWord = 1132, .parent = 1, .name = "C.txt"}.bytes() + "WXYZ";
    // A compact file can be opened before its data is complete. C.txt needs the bytes 1132 to
    // 1135, the last of which is not there yet, so the folder does not list it.
    ZKFileArchive* archive =
        ZKFileArchive::createWithFilePath(pathOf(folder.write("bank", whole.substr(0, whole.size() - 1))));
    ZKFilePath* keys = pathIn(archive, "/Keys");
    EXPECT_EQ(keys->getDirectoryContent()->getCount(), 0);
    folder.write("bank", whole);
    EXPECT_EQ(keys->getDirectoryContent()->getCount(), 1);
}

TEST(ZKFileArchive, FindsTheFirstOfTwoWithOneName) {
    ZKPoolScope pool;
    const TestFolder folder;
    const ArchiveRecord record = {.size = 1, .dataWord = 1, .name = "x"};
    const std::string bytes = sampleHeader(0, 2) + record.bytes() + "1" + record.bytes() + "2";
    folder.write("bank", bytes);
    ZKFileArchive* archive = openArchiveForWriting(folder / "bank");
    ZKFilePath* path = pathIn(archive, "/x");
    EXPECT_EQ(bytesOf(ZKData::createWithContentsOfFile(path)), "1");
    EXPECT_TRUE(path->deleteFile());
    EXPECT_EQ(bytesOf(ZKData::createWithContentsOfFile(path)), "2");
    archive->close();

    // What is written now hides neither behind the first nor behind the second.
    folder.write("bank", bytes);
    // A closed archive can be opened again, and path works with it as before. Both records have
    // room for 1 byte, so the 18 new bytes need another place.
    archive->openForWriting(pathOf(folder / "bank"));
    EXPECT_TRUE(store(path, "longer than before"));
    EXPECT_EQ(treeOf(archive), (Tree{{"/x", "longer than before"}}));
}

TEST(ZKFileArchive, TellsWhenAnEntryWasWritten) {
    ZKPoolScope pool;
    const TestFolder folder;
    ZKRef<ZKDate> before = ZKNew<ZKDate>();
    ZKFileArchive* archive = openArchiveForWriting(folder / "bank");
    EXPECT_TRUE(store(pathIn(archive, "/a"), "x"));
    EXPECT_LT(pathIn(archive, "/a")->getModificationDate()->getTimeIntervalSinceDate(before), 10);
    EXPECT_GE(pathIn(archive, "/a")->getCreationDate()->getTimeIntervalSinceDate(before), 0);
    // The root has no record and therefore no date.
    EXPECT_EQ(archive->getRootFilePath()->getModificationDate(), nullptr);

    // The stamp is an unsigned number of seconds from 1970: 2,500,000,000 are about 79 years and
    // lead to 2049. That exceeds signed 32 bits, and the next value exceeds 32 bits altogether.
    // The largest value gives no date, shown as 0.
    const struct {
        uint64_t timeStamp;
        int32_t year;
    } cases[] = {{0, 1970}, {2'500'000'000, 2049}, {5'000'000'000, 2128}, {~uint64_t{0}, 0}};
    for (const auto& each : cases) {
        const ArchiveRecord record = {.size = 1, .dataWord = 1, .name = "x", .timeStamp = each.timeStamp};
        ZKDate* date = pathIn(openArchive(sampleHeader(0, 1) + record.bytes() + "x"), "/x")->getModificationDate();
        EXPECT_EQ(date ? date->getYear() : 0, each.year);
    }
}

// The delegate sees data on its way into the file and out of it. The archive keeps the two numbers
// set while writing and hands them back while reading.
TEST(ZKFileArchive, LetsADelegateChangeTheData) {
    struct Reverser final : ZKFileArchiveDelegate {
        static ZKData* reverse(ZKData* data) {
            const std::string bytes = bytesOf(data);
            return dataOf(std::string(bytes.rbegin(), bytes.rend()));
        }
        ZKData* fileArchiveWillWriteData(ZKData* data, ZKString* name, uint32_t* encoding,
                                         uint32_t* encodingParameter) override {
            *encoding = 7;
            *encodingParameter = static_cast<uint32_t>(name->getLength());
            return reverse(data);
        }
        ZKData* fileArchiveDidReadData(ZKData* data, ZKString* name, uint32_t encoding,
                                       uint32_t encodingParameter) override {
            EXPECT_EQ(encoding, 7u);
            EXPECT_EQ(encodingParameter, static_cast<uint32_t>(name->getLength()));
            return reverse(data);
        }
    } reverser;
    // The pool comes after reverser and so ends before it. The archive gets a plain pointer to
    // reverser, which has to outlive its use.
    ZKPoolScope pool;
    const TestFolder folder;
    ZKFileArchive* archive = openArchiveForWriting(folder / "bank");
    archive->setDelegate(&reverser);
    EXPECT_TRUE(store(pathIn(archive, "/song"), "abc") && store(pathIn(archive, "/song"), "defg"));
    EXPECT_TRUE(folder.read("bank").ends_with("gfed"));
    EXPECT_EQ(bytesOf(ZKData::createWithContentsOfFile(pathIn(archive, "/song"))), "defg");
}

TEST(ZKFileArchive, SaysWhatIsWrongWithAFile) {
    ZKPoolScope pool;
    const ArchiveRecord file = {.size = 2, .dataWord = 2, .name = "x"};
    // Records that are cut off or contradict each other make a file corrupted: one byte too few, a
    // record size of 0, parent 2 where there is 1 record, or x and y as each other's parent. A
    // record with only 1 of its 2 data bytes gives the other exception.
    const struct {
        std::string bytes;
        const char* exception;
    } cases[] = {
        {"", "ZKFileArchiveFormatNotSupportedException"},
        {"ZKFA", "ZKFileArchiveFormatNotSupportedException"},
        {"RIFF" + sampleHeader(0, 0).substr(4), "ZKFileArchiveFormatNotSupportedException"},
        {"ZKFA" + bigEndian(19u) + sampleHeader(0, 0).substr(8), "ZKFileArchiveFormatNotSupportedException"},
        {"ZKFA" + bigEndian(21u) + sampleHeader(0, 0).substr(8), "ZKFileArchiveFormatNotSupportedException"},
        {sampleHeader(0, 1), "ZKFileArchiveIsCorruptedException"},
        {sampleHeader(0, 1) + file.bytes().substr(1) + "", "ZKFileArchiveIsCorruptedException"},
        {sampleHeader(0, 2) + file.bytes() + "12", "ZKFileArchiveIsCorruptedException"},
        {sampleHeader(0, 2) + file.bytes() + "1", "ZKFileArchiveFormatNotSupportedException"},
        {sampleHeader(1, 2) + ArchiveRecord{.name = "x", .recordSize = 0}.bytes(), "ZKFileArchiveIsCorruptedException"},
        {sampleHeader(1, 1) + ArchiveRecord{.size = 1, .parent = 2, .name = "x"}.bytes(),
         "ZKFileArchiveIsCorruptedException"},
        {sampleHeader(1, 2) + ArchiveRecord{.size = ArchiveRecord::directory, .parent = 2, .name = "x"}.bytes() +
             ArchiveRecord{.size = ArchiveRecord::directory, .parent = 1, .name = "y"}.bytes(),
         "ZKFileArchiveIsCorruptedException"},
    };
    for (const auto& each : cases) {
        try {
            openArchive(each.bytes);
            ADD_FAILURE() << &each - cases;
        } catch (ZKException* exception) {
            EXPECT_EQ(textOf(exception->getName()), each.exception) << &each - cases;
        }
    }
    // Where there is no file, creating gives null, but opening an existing object throws.
    EXPECT_EQ(ZKFileArchive::createWithFilePath(pathOf("/not/there")), nullptr);
    EXPECT_THROW(ZKNew<ZKFileArchive>()->openForReading(pathOf("/not/there")), ZKException*);
    EXPECT_THROW(ZKNew<ZKFileArchive>()->close(), ZKException*);
}

} // namespace
