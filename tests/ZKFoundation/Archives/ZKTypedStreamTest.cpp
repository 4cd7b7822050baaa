/*
 * Checks a stream of typed items, each a tag byte followed by its content, with numbers stored
 * high byte first. Two helpers run each check on both kinds of storage: one writes the same items
 * to a data object and a file and compares the bytes, the other offers given bytes to a reader
 * from both. The tests cover the exact bytes, a round trip, reads of the wrong type and lengths
 * that don't fit the content.
 */
#include "ZKFoundation/Archives/ZKTypedStream.h"

#include "ZKFoundation/Runtime/ZKMemory.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <functional>
#include <gtest/gtest.h>

namespace {

// What a writer leaves in a data object, which must be the same in a file.
std::string write(const std::function<bool(ZKTypedStream*)>& writer) {
    // The writer runs twice, once for each stream, so it must write the same items on both runs.
    // The data object starts with old content, which has to be gone afterwards, or the comparison
    // with the file fails.
    const TestFolder folder;
    ZKData* data = dataOf("what was there before");
    ZKFile* file = ZKFile::createForWriting(pathOf(folder / "stream"));
    ZKRef<ZKTypedStream> streams[] = {ZKNew<ZKTypedStream>(), ZKNew<ZKTypedStream>()};
    streams[0]->initForWritingWithData(data);
    streams[1]->initForWritingWithFile(file);
    for (const auto& stream : streams) {
        EXPECT_TRUE(writer(stream));
        stream->finishWriting();
    }
    // The file is closed before it is read back, so that nothing written is still held in a
    // buffer.
    file->close();
    EXPECT_EQ(folder.read("stream"), bytesOf(data));
    return bytesOf(data);
}

// Lets a reader look at the bytes in a data object and in a file.
void read(const std::string& bytes, const std::function<void(ZKTypedStream*)>& reader) {
    const TestFolder folder;
    // The stream begins behind four foreign bytes, which shows that reading starts at the current
    // position of the file and not at its beginning.
    folder.write("stream", "head" + bytes);
    ZKFile* file = ZKFile::createForReading(pathOf(folder / "stream"));
    file->seekToPosition(4);
    reader(ZKNew<ZKTypedStream>()->initForReadingWithData(dataOf(bytes)));
    reader(ZKNew<ZKTypedStream>()->initForReadingWithFile(file));
}

TEST(ZKTypedStream, WritesItemsAsTheyAreStored) {
    ZKPoolScope pool;
    const struct {
        std::function<bool(ZKTypedStream*)> writer;
        const char* bytes;
    } cases[] = {
        {[](ZKTypedStream* stream) { return stream->writeInt(1); }, "69 00 00 00 01"},
        {[](ZKTypedStream* stream) { return stream->writeFloat(1); }, "66 3F 80 00 00"},
        {[](ZKTypedStream* stream) { return stream->writeDouble(1); }, "64 3F F0 00 00 00 00 00 00"},
        {[](ZKTypedStream* stream) { return stream->writeChar('Y'); }, "63 59"},
        {[](ZKTypedStream* stream) { return stream->writeString("abc"_zk); }, "2A 69 00 00 00 03 61 62 63"},
        {[](ZKTypedStream* stream) { return stream->writeString(""_zk); }, "2A 69 00 00 00 00"},
        {[](ZKTypedStream* stream) { return stream->writeBytes(nullptr, 0); }, "62 69 00 00 00 00"},
        {[](ZKTypedStream* stream) { return stream->writeBytes("\1\2", 2); }, "62 69 00 00 00 02 01 02"},
        {[](ZKTypedStream*) { return true; }, ""},
    };
    // A string or byte block carries its length as a complete int item, with its own tag: abc
    // becomes 2A, then 69 00 00 00 03, then 61 62 63.
    for (const auto& each : cases)
        EXPECT_EQ(write(each.writer), fromHex(each.bytes));
}

TEST(ZKTypedStream, ReadsWhatItWrote) {
    ZKPoolScope pool;
    const std::string large(100'000, 'x');
    const std::string bytes = write([&](ZKTypedStream* stream) {
        bool isWritten = true;
        for (int32_t number = 0; number < 1000; ++number)
            isWritten = isWritten && stream->writeInt(number) && stream->writeDouble(-number);
        return isWritten && stream->writeBytes(large.data(), 100'000) && stream->writeString("end"_zk);
    });
    read(bytes, [&](ZKTypedStream* stream) {
        int32_t integer = 0;
        double real = 0;
        for (int32_t number = 0; number < 1000; ++number) {
            ASSERT_TRUE(stream->readInt(&integer) && stream->readDouble(&real));
            // The double was written as the negative of the int, so the difference is twice the
            // number: 7 - (-7) = 14. A skipped or repeated item would break this.
            ASSERT_EQ(integer - real, 2 * number);
        }
        int32_t length = 0;
        void* content = stream->readBytesWithReturnedLength(&length);
        EXPECT_TRUE(content && std::string_view(static_cast<char*>(content), static_cast<size_t>(length)) == large);
        // The returned block belongs to the caller, who has to free it.
        ZKFree(content);
        ZKRef<ZKString> string = ZKNew<ZKString>();
        EXPECT_TRUE(stream->readString(string));
        EXPECT_EQ(textOf(string), "end");
        EXPECT_FALSE(stream->readInt(&integer));
    });
}

TEST(ZKTypedStream, LeavesWhatItDidNotExpect) {
    ZKPoolScope pool;
    read(fromHex("69 00 00 00 07 62 69 00 00 00 02 01 02 66 00 00 00 00"), [](ZKTypedStream* stream) {
        int32_t integer = 0;
        // Starts at 5 so that the 0 read at the end can only come from the stream.
        float real = 5;
        double longReal = 0;
        char character = 0;
        char bytes[16] = "untouched";
        ZKRef<ZKString> string = ZKNew<ZKString>();
        // None of these types matches the int that comes next. Each failed read must leave the
        // stream where it is, or the 7 could not be read afterwards.
        EXPECT_FALSE(stream->readFloat(&real) || stream->readDouble(&longReal) || stream->readChar(&character) ||
                     stream->readString(string) || stream->readBytes(bytes, 2));
        EXPECT_TRUE(stream->readInt(&integer));
        EXPECT_EQ(integer, 7);
        // The next item is a block of two bytes. Asking for 16 or for 1 fails, as the length must
        // match exactly, and the buffer is left alone.
        EXPECT_FALSE(stream->readInt(&integer) || stream->readBytes(bytes, 16) || stream->readBytes(bytes, 1));
        EXPECT_STREQ(bytes, "untouched");
        EXPECT_TRUE(stream->readBytes(bytes, 2) && stream->readFloat(&real));
        EXPECT_EQ(real, 0);
    });
}

TEST(ZKTypedStream, TrustsNoLength) {
    ZKPoolScope pool;
    // Only two bytes follow each length. The lengths are 3, one more than there is, then the
    // largest 32-bit number, -1 and the smallest one.
    for (const char* length : {"00 00 00 03", "7F FF FF FF", "FF FF FF FF", "80 00 00 00"})
        for (const char* type : {"2A ", "62 "})
            read(fromHex(std::string(type) + "69 " + length + " 61 62"), [](ZKTypedStream* stream) {
                int32_t count = 0;
                // Whichever tag the item has, one of the two reads expects it and gets as far as
                // the bad length, while the other already stops at the tag. A failed read sets the
                // count to -1.
                EXPECT_EQ(stream->readBytesWithReturnedLength(&count), nullptr);
                EXPECT_EQ(count, -1);
                EXPECT_FALSE(stream->readString(ZKNew<ZKString>()));
            });
}

} // namespace
