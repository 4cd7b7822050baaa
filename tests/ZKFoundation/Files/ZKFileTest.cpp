/*
 * Runs ZKFile against files in a test folder and against ZKData in memory, and compares the bytes,
 * lengths, positions and rights that result. Tests begin with a pool, since the create functions
 * hand out files that nobody here releases by hand. Much depends on closing: it cuts data in
 * memory to what was written, and it puts a replacement in the place of the old file. Failures
 * show up in three ways, as a null file, as a false result or as a thrown ZKException pointer,
 * depending on the call.
 */
#include "ZKFoundation/Files/ZKFile.h"

#include "ZKFoundation/Files/ZKWritingFailure.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "tests/Platform/Child.h"
#include "tests/Platform/LostFile.h"
#include "tests/ZKFoundation/Files/Bytes.h"
#include "tests/ZKFoundation/Runtime/Raised.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

namespace {

// Writes 1 + 2 + 4 + 4 + 8 + 8 = 27 bytes. The order must match that in expectNumbers, as nothing
// in the bytes tells where a number begins.
void writeNumbers(ZKFile* file) {
    EXPECT_TRUE(file->writeChar('Y'));
    EXPECT_TRUE(file->writeShort(0x0102));
    EXPECT_TRUE(file->writeInt(0x01020304));
    EXPECT_TRUE(file->writeFloat(1));
    // The bits must come back unchanged, which a trip through a floating-point register could
    // prevent.
    EXPECT_TRUE(file->writeInt64(0x7FF4000000000001)); // a signalling not-a-number, were it a double
    EXPECT_TRUE(file->writeDouble(-2));
}

// Needs a file at position 0 with the byte order it was written in. The last read must fail, which
// proves that nothing follows the 27 bytes.
void expectNumbers(ZKFile* file) {
    char c = 0;
    int16_t s = 0;
    int32_t i = 0;
    float f = 0;
    int64_t l = 0;
    double d = 0;
    // The first read that fails stops the chain and leaves the later variables at 0, so their
    // comparisons fail as well.
    EXPECT_TRUE(file->readChar(&c) && file->readShort(&s) && file->readInt(&i));
    EXPECT_TRUE(file->readFloat(&f) && file->readInt64(&l) && file->readDouble(&d));
    EXPECT_EQ(c, 'Y');
    EXPECT_EQ(s, 0x0102);
    EXPECT_EQ(i, 0x01020304);
    EXPECT_EQ(f, 1);
    EXPECT_EQ(l, 0x7FF4000000000001);
    EXPECT_EQ(d, -2);
    EXPECT_FALSE(file->readChar(&c));
}

TEST(ZKFile, CanBeWrittenByThoseWhoMayWriteBesideItWhenItIsNew) {
    const ZKPoolScope pool;
    umask(022);
    const TestFolder folder;
    folder.write("old", "");
    std::filesystem::permissions(folder.path(), std::filesystem::perms(0775));
    // With this umask a new file would ordinarily get 0666 & ~022 = 0644. The folder's 0775 lets
    // its group write, so the new file gets 0664, while the file that was there keeps its 0644.
    for (const auto& [name, rights] : {std::pair("new", 0664), {"old", 0644}}) {
        EXPECT_TRUE(pathOf(folder / name)->openFileForWriting()->close());
        EXPECT_EQ(std::filesystem::status(folder / name).permissions(), std::filesystem::perms(rights)) << name;
    }
}

TEST(ZKFile, StoresNumbersBigEndianUnlessToldOtherwise) {
    const std::string bigEndian =
        fromHex("59 01 02 01 02 03 04 3F 80 00 00 7F F4 00 00 00 00 00 01 C0 00 00 00 00 00 00 00");
    const std::string littleEndian =
        fromHex("59 02 01 04 03 02 01 00 00 80 3F 01 00 00 00 00 00 F4 7F 00 00 00 00 00 00 00 C0");
    ZKPoolScope pool;
    const TestFolder folder;
    // Swapping has to give big-endian bytes, so these expectations suit a little-endian machine.
    for (bool swaps : {true, false}) {
        const std::string& expected = swaps ? bigEndian : littleEndian;
        ZKFile* onDisk = ZKFile::createForWriting(pathOf(folder / "numbers"));
        onDisk->setSwapsBytes(swaps);
        writeNumbers(onDisk);
        EXPECT_TRUE(onDisk->close());
        EXPECT_EQ(folder.read("numbers"), expected);

        ZKRef<ZKFile> inMemory = ZKNew<ZKFile>();
        inMemory->setSwapsBytes(swaps);
        ZKData* data = dataOf("");
        inMemory->setData(data);
        writeNumbers(inMemory);
        // Must come before the comparison: until then the data is longer than the 27 bytes
        // written.
        inMemory->close();
        EXPECT_EQ(bytesOf(data), expected);

        onDisk = ZKFile::createForReading(pathOf(folder / "numbers"));
        onDisk->setSwapsBytes(swaps);
        expectNumbers(onDisk);
        inMemory->setDataForReading(data);
        expectNumbers(inMemory);
    }
}

TEST(ZKFile, InMemoryGrowsByBlocksUntilItIsClosed) {
    ZKPoolScope pool;
    const struct {
        int32_t written;
        // Length of the data before closing, in blocks of 16384. Writing nothing takes no block,
        // 16383 bytes fit into one, and 16384 bytes, which fill it exactly, already bring the
        // second.
        int32_t whileOpen;
    } cases[] = {{0, 0}, {3, 16384}, {16383, 16384}, {16384, 32768}};
    for (const auto& each : cases) {
        ZKRef<ZKFile> file = ZKNew<ZKFile>();
        ZKData* data = dataOf("");
        file->setData(data);
        EXPECT_TRUE(file->writeBytes(std::string(20000, 'x').data(), each.written));
        EXPECT_EQ(data->getLength(), each.whileOpen);
        file->close();
        EXPECT_EQ(data->getLength(), each.written);
    }
}

TEST(ZKFile, InMemoryHasNoOldBytesBetweenWhatWasWritten) {
    ZKPoolScope pool;
    ZKRef<ZKFile> file = ZKNew<ZKFile>();
    ZKData* data = dataOf("secret secret");
    file->setData(data);
    // Leaves a gap of six bytes where the old text stood. They must read as zeros, not as
    // "secret".
    file->seekToPosition(6);
    file->writeChar('x');
    // Cuts the data to the 7 bytes written while the file stays in use.
    file->synchronize();
    EXPECT_EQ(bytesOf(data), std::string(6, '\0') + "x");
    file->setDataForAppending(data);
    file->writeChar('y');
    file->close();
    EXPECT_EQ(bytesOf(data), std::string(6, '\0') + "xy");
}

TEST(ZKFile, ReadsWhatIsThere) {
    ZKPoolScope pool;
    const TestFolder folder;
    folder.write("song", "0123456789");
    ZKFile* onDisk = ZKFile::createForReading(pathOf(folder / "song"));
    ZKRef<ZKFile> inMemory = ZKNew<ZKFile>();
    inMemory->setDataForReading(dataOf("0123456789"));
    for (ZKFile* file : {onDisk, inMemory.get()}) {
        EXPECT_EQ(bytesOf(file->readDataOfLength(6)), "012345");
        EXPECT_EQ(bytesOf(file->readDataToEnd()), "6789");
        // At the end there is still a data object, an empty one.
        EXPECT_EQ(bytesOf(file->readDataToEnd()), "");
        EXPECT_EQ(file->getPosition(), 10);
        file->seekToPosition(6);
        // Only a file in memory is content with less.
        EXPECT_EQ(bytesOf(file->readDataOfLength(0x7FFFFFFF)), file == onDisk ? "(none)" : "6789");
        // The file on disk also stands at the end now, though it gave no data.
        EXPECT_EQ(file->getPosition(), 10);
        char bytes[4];
        // Goes in as the room in the buffer and comes out as the number of bytes read.
        int32_t length = sizeof bytes;
        EXPECT_FALSE(file->readBytes(bytes, &length));
        EXPECT_EQ(length, 0);
        EXPECT_THROW(file->seekToPosition(-1), ZKException*);
    }
}

TEST(ZKFile, AppendsAndLetsNobodyElseWrite) {
    ZKPoolScope pool;
    const TestFolder folder;
    ZKFile* file = ZKFile::createForAppending(pathOf(folder / "log"));
    EXPECT_TRUE(file->writeData(dataOf("one")));
    // As long as the first file is open, others who want to write get null, but a reader gets in
    // and sees what was written so far.
    EXPECT_EQ(ZKFile::createForWriting(pathOf(folder / "log")), nullptr);
    EXPECT_EQ(ZKFile::createForAppending(pathOf(folder / "log")), nullptr);
    EXPECT_EQ(bytesOf(ZKFile::createForReading(pathOf(folder / "log"))->readDataToEnd()), "one");
    file->close();
    file = ZKFile::createForAppending(pathOf(folder / "log"));
    EXPECT_EQ(file->getPosition(), 3);
    // Writing no bytes counts as success.
    EXPECT_TRUE(file->writeData(dataOf(" two")) && file->writeData(dataOf("")));
    file->seekToPosition(0);
    EXPECT_EQ(bytesOf(file->readDataToEnd()), "one two");
}

TEST(ZKFile, ReplacesTheOldFileWhenItIsClosed) {
    ZKPoolScope pool;
    const TestFolder folder;
    folder.write("song", "old");
    {
        // Releases the file at the end of the block without close() having been called, so the old
        // song must survive.
        ZKPoolScope innerPool;
        EXPECT_TRUE(ZKFile::createForReplacing(pathOf(folder / "song"))->writeData(dataOf("given up")));
    }
    EXPECT_EQ(folder.read("song"), "old");
    ZKFile* file = ZKFile::createForReplacing(pathOf(folder / "song"));
    // The 0 holds the place of a length that is known later. Going back to write 3 over it must
    // leave "new" behind it untouched.
    EXPECT_TRUE(file->writeInt(0) && file->writeData(dataOf("new")));
    file->seekToPosition(0);
    EXPECT_TRUE(file->writeInt(3));
    EXPECT_EQ(folder.read("song"), "old");
    EXPECT_TRUE(file->close());
    EXPECT_EQ(folder.read("song"), fromHex("00 00 00 03") + "new");
    // Neither the abandoned replacement nor the finished one may leave another file behind.
    EXPECT_EQ(folder.count(), 1u);
}

TEST(ZKFile, SaysWhyItCannotBeOpened) {
    ZKPoolScope pool;
    const TestFolder folder;
    testing::internal::CaptureStdout();
    EXPECT_EQ(ZKFile::createForReading(pathOf(folder / "missing.sar")), nullptr);
    const std::string log = testing::internal::GetCapturedStdout();
    // The path is checked in two pieces, because the folder between them varies.
    EXPECT_NE(log.find("Could not open file '"), std::string::npos) << log;
    EXPECT_NE(log.find("\\missing.sar' (Lasterror 2)"), std::string::npos) << log;
    // The init method throws where the create function returns null, and its message has just the
    // name of the file.
    EXPECT_EQ(raisedBy([&] { ZKNew<ZKFile>()->initForReading(pathOf(folder / "missing.sar")); }),
              "ZKFileException: Cannot open missing.sar.");
}

TEST(ZKFile, IsReadOnWhenItsDiskHasComeBack) {
    ZKPoolScope pool;
    const TestFolder folder;
    for (const std::string atItsPlace : {"0123456789", "another song"}) {
        folder.write("song", "0123456789");
        ZKFile* file = pathOf(folder / "song")->openFileForReading();
        const auto read = [file] {
            std::string bytes(4, '-');
            int32_t length = 4;
            return file->readBytes(bytes.data(), &length) ? bytes : "(none)";
        };
        // Moves the position to 4. The failed read that follows must not move it, so that reading
        // goes on with "4567" if the same content comes back.
        EXPECT_EQ(read(), "0123");
        LostFile lost(folder / "song");
        EXPECT_EQ(read(), "(none)");
        lost.comeBack();
        // The temporary stream is closed at the end of this statement, so the content is in the
        // file before the next read.
        std::ofstream(folder / "song") << atItsPlace;
        EXPECT_EQ(read(), atItsPlace == "0123456789" ? "4567" : "(none)");
    }
}

TEST(ZKFile, HasAReasonWhenItCannotBeWritten) {
    ZKPoolScope pool;
    const TestFolder folder;
    folder.write("file", "");
    std::filesystem::create_directory(folder / "folder");
    // Stops at the first step that fails, be it opening, writing or closing, and asks for the
    // reason straight away.
    const auto write = [&](const char* name) {
        ZKFile* file = ZKFile::createForReplacing(pathOf(folder / name));
        const bool isWritten = file && file->writeData(dataOf("song")) && file->close();
        return isWritten ? "" : textOf(ZKExplainWritingFailure("It failed."_zk, pathOf(folder / name)));
    };
    EXPECT_EQ(write("file"), "");
    EXPECT_EQ(write("folder"), "It failed.\n\nIs a directory");
    EXPECT_EQ(write("file/song"), "It failed.\n\nNot a directory");
    EXPECT_EQ(write("missing/song"), "It failed.\n\nNo such file or directory");
    // From here on the four bytes of "song" are too many for a file.
    const FullDisk disk(2);
    EXPECT_EQ(write("file"), "It failed.\n\nFile too large");
}

TEST(ZKFile, GoesBeyondTwoGigabytes) {
    ZKPoolScope pool;
    const TestFolder folder;
    ZKFile* file = ZKFile::createForWriting(pathOf(folder / "large"));
    file->seekToPosition(int64_t{5} << 30);
    EXPECT_TRUE(file->writeChar('x'));
    // 5368709121 bytes. The cast is needed, as 5 << 30 overflows a 32-bit int.
    constexpr int64_t length = (int64_t{5} << 30) + 1;
    EXPECT_EQ(file->getPosition(), length);
    file->seekToPosition(0);
    EXPECT_EQ(file->seekToEnd(), length);
    EXPECT_TRUE(file->close());
    ZKFilePath* path = pathOf(folder / "large");
    EXPECT_EQ(path->getFileSize(), length);
    EXPECT_EQ(path->getDirectory()->getDirectorySize(), length);
    // Cut to 32 bits the length would be 1073741825, which looks valid, so the size has to be
    // refused before that.
    EXPECT_EQ(ZKData::createWithContentsOfFile(path), nullptr);
}

} // namespace
