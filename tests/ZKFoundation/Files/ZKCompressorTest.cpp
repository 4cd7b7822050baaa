/*
 * Checks that the bzip2 compressor gives back what it was given, and what it does with streams
 * that are damaged or expand enormously. Input comes from fixed noise, repetitive text and zeros,
 * so block borders and sizes are the same in each run. The last test looks compressors up by class
 * name.
 */
#include "ZKFoundation/Files/ZKBzip2Compressor.h"

#include "ZKFoundation/Runtime/ZKException.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <bzlib.h>
#include <gtest/gtest.h>
#include <random>

namespace {

std::string makeNoise(size_t length) {
    // The fixed seed gives the same bytes each time, and noise hardly shrinks, so places in the
    // compressed stream stay roughly in proportion to the plain text.
    std::mt19937 random(1);
    std::string noise(length, '\0');
    for (char& byte : noise)
        byte = static_cast<char>(random());
    return noise;
}

TEST(ZKBzip2Compressor, GivesBackWhatItGot) {
    ZKPoolScope pool;
    ZKCompressor* compressor = ZKBzip2Compressor::getSharedInstance();
    std::string song;
    while (song.size() < 1'200'000)
        song += "one two three " + std::to_string(song.size());
    // "BZ" begins like a compressed stream but is plain text and must be treated as such.
    for (const std::string& plain :
         {std::string(), std::string("a"), std::string("BZ"), makeNoise(100'000), song, std::string(3'000'000, '\0')}) {
        ZKData* compressed = compressor->compressData(dataOf(plain));
        // The digit after "BZh" gives the block size in units of 100,000 bytes, here 500,000.
        EXPECT_TRUE(bytesOf(compressed).starts_with("BZh5"));
        EXPECT_TRUE(bytesOf(compressor->decompressData(compressed)) == plain) << plain.size();
        // What is compressed already is not compressed again, and what is plain passes through
        // decompression unchanged.
        EXPECT_EQ(bytesOf(compressor->compressData(compressed)), bytesOf(compressed));
        EXPECT_EQ(bytesOf(compressor->decompressData(dataOf(plain))), plain);
    }
    EXPECT_THROW(compressor->compressData(nullptr), ZKException*);
    EXPECT_THROW(ZKNew<ZKCompressor>()->decompressData(dataOf("a")), ZKException*);
}

TEST(ZKBzip2Compressor, GivesTheBeginningOfADamagedStream) {
    ZKPoolScope pool;
    ZKCompressor* compressor = ZKBzip2Compressor::getSharedInstance();
    const std::string plain = makeNoise(1'100'000); // three blocks
    const std::string compressed = bytesOf(compressor->compressData(dataOf(plain)));
    for (size_t length : {size_t{3}, size_t{4}, size_t{50}, compressed.size() / 2, compressed.size() - 1}) {
        const std::string beginning = bytesOf(compressor->decompressData(dataOf(compressed.substr(0, length))));
        EXPECT_TRUE(plain.starts_with(beginning)) << length;
        // Blocks decode whole or not at all. Half of the stream contains the first of the three
        // blocks, but 50 bytes do not. The bound is 499,000 because a block holds slightly less
        // than its nominal 500,000.
        EXPECT_EQ(beginning.size() >= 499'000, length > compressed.size() / 2 - 1) << length;
    }
    std::string flipped = compressed;
    // The middle lies in the second block, so the first must survive and the text must end early.
    flipped[compressed.size() / 2] ^= 1;
    const std::string beginning = bytesOf(compressor->decompressData(dataOf(flipped)));
    EXPECT_TRUE(beginning.starts_with(plain.substr(0, 499'000)) && beginning.size() < plain.size());
}

// Of a file of some hundred bytes that stands for 2 GB.
TEST(ZKBzip2Compressor, GivesNoMoreThanAReportMayHave) {
    ZKPoolScope pool;
    bz_stream stream = {};
    std::string zeros(1 << 20, '\0'), compressed(10'000, '\0');
    ASSERT_EQ(BZ2_bzCompressInit(&stream, 9, 0, 0), BZ_OK);
    stream.next_out = compressed.data();
    stream.avail_out = static_cast<unsigned>(compressed.size());
    // Eighty rounds of 1 << 20 zeros exceed the limit of 64 << 20 checked below, while the
    // compressed form fits easily into its 10,000 bytes.
    for (int32_t megabyte = 0; megabyte < 80; ++megabyte) {
        stream.next_in = zeros.data();
        stream.avail_in = static_cast<unsigned>(zeros.size());
        while (stream.avail_in > 0)
            ASSERT_EQ(BZ2_bzCompress(&stream, BZ_RUN), BZ_RUN_OK);
    }
    // BZ_FINISH_OK means that more output is waiting. Without room left the loop would not end,
    // hence the check inside it.
    while (BZ2_bzCompress(&stream, BZ_FINISH) == BZ_FINISH_OK)
        ASSERT_GT(stream.avail_out, 0U);
    compressed.resize(compressed.size() - stream.avail_out);
    BZ2_bzCompressEnd(&stream);
    ZKData* plain = ZKBzip2Compressor::getSharedInstance()->decompressData(dataOf(compressed));
    EXPECT_LE(plain->getLength(), 64 << 20);
}

TEST(ZKCompressor, IsFoundByItsClass) {
    ZKPoolScope pool;
    ZKCompressor* compressor = ZKCompressor::getCompressorForName("ZKBzip2Compressor"_zk);
    EXPECT_TRUE(compressor);
    EXPECT_EQ(ZKBzip2Compressor::getSharedInstance(), compressor);
    // Names that lead to no compressor give null and raise nothing.
    for (ZKString* name : {"ZKObject"_zk, "ZKNothing"_zk, ""_zk})
        EXPECT_EQ(ZKCompressor::getCompressorForName(name), nullptr);
    EXPECT_EQ(ZKCompressor::getCompressorForName(nullptr), nullptr);
}

} // namespace
