/*
 * Checks the byte container: Base64, changes of length, locking, archives, and loading and saving
 * files. Expected contents are compared as std::string, which can hold zero bytes. Tests that
 * change how the process treats errors or file sizes do so inside a Child, whose lambda answers
 * whether the checks held. The file tests work in a TestFolder.
 */
#include "ZKFoundation/Values/ZKData.h"

#include "ZKFoundation/Archives/ZKArchiver.h"
#include "ZKFoundation/Archives/ZKUnarchiver.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKURL.h"
#include "tests/Platform/Child.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gtest/gtest.h>

namespace {

TEST(ZKData, WritesAndReadsBase64) {
    ZKPoolScope pool;
    // The lengths one to four cover both kinds of padding and a second group. The last case yields
    // + and / as well: 00 FF FE gives "AP/+", and FB EF gives "++8=".
    const struct {
        std::string bytes;
        std::string text;
    } cases[] = {{"", ""},        {"a", "YQ=="},        {"ab", "YWI="},
                 {"abc", "YWJj"}, {"abcd", "YWJjZA=="}, {fromHex("00 FF FE FB EF"), "AP/+++8="}};
    for (const auto& each : cases) {
        EXPECT_EQ(textOf(dataOf(each.bytes)->getBase64String()), each.text);
        EXPECT_EQ(bytesOf(ZKData::createWithBase64String(ZKString::createWithUTF8String(each.text))), each.bytes);
    }
    // Reading ends at the line break, so only the first group counts. In the next case the single
    // Z at the end carries just six bits, too few for a byte, and is dropped.
    EXPECT_EQ(bytesOf(ZKData::createWithBase64String("YWJj\nYWJj"_zk)), "abc");
    EXPECT_EQ(bytesOf(ZKData::createWithBase64String("YWJjZ"_zk)), "abc");
}

TEST(ZKData, KeepsItsBytesWhileItChangesItsLength) {
    ZKPoolScope pool;
    ZKData* data = ZKData::createWithLength(3);
    EXPECT_EQ(bytesOf(data), std::string(3, '\0'));
    data->setBytes("abcdef", 6);
    // Setting no bytes from a null pointer leaves both the contents and the length as they were.
    data->setBytes(nullptr, 0);
    EXPECT_EQ(bytesOf(data), "abcdef");
    data->setLength(4);
    data->appendBytes("xy", 2);
    // Source and target are the same object here, so the six bytes "abcdxy" must still be readable
    // while the data grows to twelve.
    data->appendData(data);
    EXPECT_EQ(bytesOf(data), "abcdxyabcdxy");
    data->setLength(0);
    data->appendData(dataOf(""));
    EXPECT_EQ(bytesOf(data), "");
    EXPECT_THROW(ZKData::createWithLength(-1), ZKException*);
    EXPECT_THROW(data->appendData(nullptr), ZKException*);
}

TEST(ZKData, CannotChangeItsLengthWhileItIsLocked) {
    Child child([] {
        ZKPoolScope pool;
        // The refused changes below must let the lambda go on, since it still has to compare the
        // contents.
        ZKContinueAfterFatalErrors();
        ZKData* data = dataOf("abc");
        data->lockBytes();
        // Neither the append nor the cut takes effect between lockBytes and unlockBytes. The same
        // append works once the lock is gone, which shows that the lock alone held it back.
        data->appendBytes("def", 3);
        data->setLength(1);
        data->unlockBytes();
        const bool isUnchanged = bytesOf(data) == "abc";
        data->appendBytes("def", 3);
        return isUnchanged && bytesOf(data) == "abcdef";
    });
    EXPECT_TRUE(child.succeeds());
}

TEST(ZKData, IsArchivedWithBigEndianNumbers) {
    ZKPoolScope pool;
    const float numbers[] = {1, -2};
    ZKData* data = ZKData::createWithBytes(numbers, sizeof numbers);
    // The user value is set before archiving, and the archive must then hold each float with its
    // high byte first: 1 as 3F 80 00 00 and -2 as C0 00 00 00.
    data->setUserValue(2);
    ZKData* archive = ZKNew<ZKArchiver>()->getDataForRootObject(data);
    EXPECT_NE(bytesOf(archive).find(fromHex("3F 80 00 00 C0 00 00 00")), std::string::npos);
    // Archiving must not leave the bytes of the original swapped, so its second float still reads
    // as -2.
    EXPECT_EQ(static_cast<float*>(data->bytes())[1], -2);

    ZKRef<ZKUnarchiver> unarchiver = ZKNew<ZKUnarchiver>();
    EXPECT_EQ(bytesOf(ZKCast<ZKData>(unarchiver->getRootObjectForData(archive))), bytesOf(data));
    // The same unarchiver reads a second archive, this time of data that never got any bytes.
    EXPECT_EQ(bytesOf(ZKCast<ZKData>(
                  unarchiver->getRootObjectForData(ZKNew<ZKArchiver>()->getDataForRootObject(ZKNew<ZKData>())))),
              "");
}

TEST(ZKData, AFailedSaveAnswersFalseAndLeavesTheOldFile) {
    ZKPoolScope pool;
    const TestFolder folder;
    EXPECT_TRUE(dataOf("old")->writeToFile(pathOf(folder / "song")));
    EXPECT_EQ(bytesOf(ZKData::createWithContentsOfFile(pathOf(folder / "song"))), "old");
    Child child([&] {
        // The limit of 1000 bytes lies below the 5000 to be written, so both ways of saving fail
        // partway. It is set in the child so that the saves further down are not bound by it.
        limitFileSize(1000);
        ZKPoolScope childPool;
        return !ZKData::createWithLength(5000)->writeToFile(pathOf(folder / "song")) &&
               !ZKData::createWithLength(5000)->writeToFileAtomically(pathOf(folder / "song"), true);
    });
    EXPECT_TRUE(child.succeeds());
    EXPECT_EQ(folder.read("song"), "old");
    EXPECT_TRUE(dataOf("")->writeToFileAtomically(pathOf(folder / "song"), true));
    EXPECT_EQ(bytesOf(ZKData::createWithContentsOfFile(pathOf(folder / "song"))), "");
    EXPECT_FALSE(dataOf("new")->writeToFile(pathOf(folder / "missing/song")));
    // Only "song" is left: the failed atomic save leaves no extra file behind, and saving below
    // "missing" does not create that folder.
    EXPECT_EQ(folder.count(), 1u);
}

TEST(ZKData, AnswersNothingForWhatCannotBeRead) {
    ZKPoolScope pool;
    const TestFolder folder;
    EXPECT_EQ(ZKData::createWithContentsOfFile(nullptr), nullptr);
    EXPECT_EQ(ZKData::createWithContentsOfFile(pathOf(folder / "missing")), nullptr);
    // A folder exists but has no contents to read as a file, so it gives null like a missing path.
    EXPECT_EQ(ZKData::createWithContentsOfFile(pathOf(folder.path())), nullptr);

    folder.write("page", "hello");
    // The slash binds tighter than the plus, so the path of the page is built first and the prefix
    // is put before it.
    const std::string url = "file://localhost" + folder / "page";
    EXPECT_EQ(
        bytesOf(ZKData::createWithContentsOfURL(ZKURL::createWithString(ZKString::createWithUTF8String(url)), nullptr)),
        "hello");
    EXPECT_EQ(ZKData::createWithContentsOfURL(nullptr, nullptr), nullptr);
    EXPECT_EQ(ZKData::createWithContentsOfURL(ZKURL::createWithString("file://localhost/nothing/here"_zk), "me"_zk),
              nullptr);
}

} // namespace
