/*
 * Checks which blocks of a file a cache keeps in memory, and in which buffers, as requests change.
 * A test sets the block range of a request, runs a pass with refill or refillNow, and then looks
 * through a Reader. Since each block is filled with its own letter, getBlocks shows the content of
 * memory as a short text, while getBuffers shows whether the memory itself was used again.
 */
#include "ZKAudio/SoundFiles/ZKFileCache.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "tests/Platform/Child.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gtest/gtest.h>
#include <set>

namespace {

// Must be the block size that the cache has without a call of setup, or letters and blocks no
// longer match.
constexpr int32_t blockSize = 16384;

// Over a file whose block 0 is full of "a", the next one of "b" and so on. The last one is short.
class ZKFileCacheTest : public testing::Test {
protected:
    ZKFileCacheTest() {
        std::string content;
        for (char letter = 'a'; letter <= 'z'; ++letter)
            content.append(letter == 'z' ? 1 : blockSize, letter);
        const ZKRef<ZKFile> file = ZKNew<ZKFile>();
        file->setDataForReading(dataOf(content));
        cache->initWithFile(file);
    }
    // The letters of the blocks that are in memory.
    std::string getBlocks() const {
        // The reader lives only for this call, so it does not hold on to buffers during the next
        // pass.
        const ZKFileCache::Reader reader(*cache);
        std::string letters;
        for (int32_t block = 0; block < 30; ++block)
            if (const std::byte* buffer = reader.find(block))
                letters += static_cast<char>(buffer[0]);
        return letters;
    }
    std::set<const std::byte*> getBuffers() const {
        const ZKFileCache::Reader reader(*cache);
        std::set<const std::byte*> buffers;
        for (int32_t block = 0; block < 30; ++block)
            if (const std::byte* buffer = reader.find(block))
                buffers.insert(buffer);
        return buffers;
    }

    // Stands before the cache, so it is made first and destroyed last.
    const ZKPoolScope pool;
    const ZKRef<ZKFileCache> cache = ZKNew<ZKFileCache>();
};

TEST_F(ZKFileCacheTest, LoadsWhatIsRequestedIntoThePlaceOfTheRest) {
    ZKFileCacheRequest* request = cache->addRequest();
    ZKFileCacheRequest* other = cache->addRequest();
    cache->refill();
    EXPECT_EQ(getBlocks(), "");

    // Both ends of a range belong to it: 3 to 5 is "def". Block 5 is wanted twice but appears
    // once.
    request->blocks = {3, 5};
    other->blocks = {5, 5};
    cache->refill();
    EXPECT_EQ(getBlocks(), "def");
    const std::set<const std::byte*> buffers = getBuffers();

    cache->removeRequest(other);
    request->blocks = {6, 8};
    EXPECT_EQ(getBlocks(), "def") << "until the next pass";
    cache->refillNow();
    EXPECT_EQ(getBlocks(), "ghi");
    EXPECT_EQ(getBuffers(), buffers);
    EXPECT_EQ(cache->addRequest(), other);

    // The range goes far beyond the file, whose last block is 25 and has a single byte.
    request->blocks = {25, 1000};
    cache->refill();
    const ZKFileCache::Reader reader(*cache);
    ASSERT_TRUE(reader.find(25));
    EXPECT_EQ(reader.find(25)[0], std::byte('z'));
    EXPECT_EQ(reader.find(25)[1], std::byte(0)) << "beyond the end";
}

TEST_F(ZKFileCacheTest, NeverChangesWhatIsBeingRead) {
    ZKFileCacheRequest* request = cache->addRequest();
    std::set<const std::byte*> buffers;
    for (int32_t turn = 0; turn < 100; ++turn) {
        // Stays below 20, so that the furthest block used, 19 + 5 = 24, is still a full one.
        const int32_t block = turn % 20;
        request->blocks = {block, block + 1};
        cache->refill();
        buffers.merge(getBuffers());

        const ZKFileCache::Reader reader(*cache);
        const std::byte* buffer = reader.find(block);
        ASSERT_TRUE(buffer);
        // Two more passes ask for other blocks while the reader is alive; the buffer it found must
        // keep its letter up to the last byte.
        for (int32_t next : {block + 2, block + 4}) {
            request->blocks = {next, next + 1};
            cache->refill();
            buffers.merge(getBuffers());
        }
        EXPECT_EQ(buffer[blockSize - 1], std::byte('a' + block));
    }
    EXPECT_LE(buffers.size(), 8u) << "what has been read is used again";
}

TEST_F(ZKFileCacheTest, RefusesTooManyReaders) {
    // The third request is a fatal error, which the child survives and sees as null. The order of
    // the && matters, as the first two must use up the limit of 2.
    Child child([&] {
        ZKContinueAfterFatalErrors();
        cache->setup(blockSize, 2);
        return cache->addRequest() && cache->addRequest() && !cache->addRequest();
    });
    EXPECT_TRUE(child.succeeds());
}

} // namespace
