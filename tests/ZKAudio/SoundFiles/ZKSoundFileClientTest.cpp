/*
 * Plays sample streams through clients of a sound file and checks that each buffer holds the right
 * sound, or silence where nothing better can be had. A player prepares a place, jumps there and
 * plays, while a manual timer service stands in for time: blocks are refilled when a test advances
 * it. Dropouts, allocations and running timers are counted along the way. The last test asks the
 * cache directly which blocks a range of frames needs.
 */
#include "SampleSounds.h"
#include "SampleStreams.h"
#include "ZKAudio/SoundFiles/ZKSoundFileCache.h"
#include "ZKFoundation/System/ZKTimerService.h"
#include "tests/Platform/LostFile.h"
#include "tests/ZKAudio/SampleAllocations.h"

#include <gtest/gtest.h>
#include <random>

namespace {

constexpr int32_t framesPerBlock = ZKSoundFileCache::framesPerBlock;
// 20 * 441 = 8820 frames last 0.2 seconds at 44100 Hz, the step by which the tests advance the
// timers.
constexpr int32_t bufferSize = 441; // 20 of them between two turns of the refill timer

class ZKSoundFileClientTest : public testing::Test {
protected:
    // Must happen before a test adds clients, so that their refill timer comes from this service.
    ZKSoundFileClientTest() { ZKTimerService::installService(&timers); }
    // Removes the clients that still have a file, and expects the timer to stop with the last of
    // them. The service is taken out before the member it points to is destroyed.
    ~ZKSoundFileClientTest() override {
        for (const ZKRef<ZKSoundFileClient>& client : clients)
            if (ZKSoundFile* file = client->getSoundFile())
                file->removeClient(client);
        EXPECT_EQ(timers.getTimerCount(), 0);
        ZKTimerService::installService(nullptr);
    }

    ZKSoundFile* openStream(int32_t channelCount, int32_t frameCount, int32_t sampleRate = 44100) {
        writeSampleStream(folder / "stream.wav", channelCount, frameCount, sampleRate);
        return ZKSoundFile::soundFileWithPath(pathOf(folder / "stream.wav"));
    }
    // The list holds a reference, so the plain pointer stays valid until the test is over.
    ZKSoundFileClient* addClient(ZKSoundFile* file) { return clients.emplace_back(file->addClient()); }

    const TestFolder folder;
    const ZKPoolScope pool;
    ZKManualTimerService timers;
    std::vector<ZKRef<ZKSoundFileClient>> clients;
};

TEST_F(ZKSoundFileClientTest, PlaysAWholeFileWithoutWaitingForIt) {
    ZKSoundFile* file = openStream(2, 30 * framesPerBlock + 100);
    SampleStreamPlayer player(addClient(file));
    SampleStreamPlayer otherPlayer(addClient(file));
    player.prepare(0);
    // Two clients of one file play 20 blocks apart, so neither can live on the blocks of the
    // other.
    otherPlayer.prepare(20 * framesPerBlock);
    otherPlayer.jump(20 * framesPerBlock);
    // Goes one buffer past the end of the file, which must not count as a dropout.
    while (player.getPosition() < file->getSampleCount() + bufferSize) {
        // Counts afresh in each turn and is checked before the timers advance, so that it covers
        // the playing and not the refill.
        const SampleAllocations allocations;
        ASSERT_EQ(player.play(20, bufferSize), 0) << player.getPosition();
        ASSERT_EQ(otherPlayer.play(20, bufferSize), 0) << otherPlayer.getPosition();
        EXPECT_EQ(allocations.getCount(), 0);
        timers.advance(0.2);
    }
    EXPECT_EQ(player.getClient()->getDropoutCount(), 0);
}

TEST_F(ZKSoundFileClientTest, GivesSilenceForWhatComesTooLate) {
    SampleStreamPlayer player(addClient(openStream(2, 40 * framesPerBlock)));
    player.prepare(0);
    EXPECT_EQ(player.play(bufferSize), player.Sound);
    // Nobody prepared this place. Ten frames before the border, the first buffer needs two blocks,
    // yet it counts as one dropout for each channel: 3 buffers * 2 channels = 6.
    player.jump(30 * framesPerBlock - 10);
    EXPECT_EQ(player.play(3, bufferSize), 3);
    EXPECT_EQ(player.getClient()->getDropoutCount(), 6) << "of two channels";
    timers.advance(0.2);
    // The player went on through the silence, and after one refill it is heard where it stands by
    // then.
    EXPECT_EQ(player.play(3, bufferSize), 0);
}

TEST_F(ZKSoundFileClientTest, GivesSilenceForWhatCannotBeRead) {
    ZKSoundFile* file = openStream(1, 40 * framesPerBlock);
    ZKSoundFileClient* client = addClient(file);
    SampleStreamPlayer player(client);
    player.prepare(0);
    // From here on nothing new can be read, but the blocks around the start were loaded by
    // prepare.
    file->close();
    EXPECT_EQ(player.play(3, bufferSize), 0) << "what is in memory";
    // The blocks now lie where others lay before.
    player.prepare(20 * framesPerBlock);
    ZKAudioSampleRing ring(1024);
    // Filling succeeds although the samples are missing: the ring gets zeros, and the dropout
    // count tells of it.
    EXPECT_TRUE(client->fillSampleRing(&ring, 0, 20 * framesPerBlock, 1024, 0, 0));
    EXPECT_EQ(ring.storage, std::vector<float>(1024));
    EXPECT_GT(client->getDropoutCount(), 0);

    // A file that was never opened must take requests too.
    ZKSoundFileClient* clientOfNothing = addClient(ZKNew<ZKSoundFile>());
    clientOfNothing->requestRange(0, 1024, 1, 4);
    EXPECT_TRUE(clientOfNothing->fillSampleRing(&ring, 0, 0, 1024, 1, 4));
}

// A loop asks for the same blocks all the time.
TEST_F(ZKSoundFileClientTest, PlaysOnWhenTheDiskHasComeBack) {
    ZKSoundFileClient* client = addClient(openStream(2, 40 * framesPerBlock));
    // Each call makes a new player for the same client and asks for nothing beforehand, so it
    // hears what the client's last request has brought.
    const auto isHeard = [client] {
        SampleStreamPlayer player(client);
        player.jump(20 * framesPerBlock);
        return player.play(bufferSize) == SampleStreamPlayer::Sound;
    };
    LostFile lost(folder / "stream.wav");
    SampleStreamPlayer(client).prepare(20 * framesPerBlock);
    EXPECT_FALSE(isHeard());
    lost.comeBack();
    // Nothing is prepared again: the request made while the file was lost must be fulfilled by the
    // timer alone.
    for (int32_t turn = 0; turn < 20; ++turn)
        timers.advance(0.2);
    EXPECT_TRUE(isHeard());
}

TEST_F(ZKSoundFileClientTest, PlaysACutFileUpToTheCut) {
    constexpr int32_t framesBeforeCut = 100; // two blocks
    const std::string bytes = makeAdpcmWave(2, 1);
    ZKSoundFile* file =
        ZKSoundFile::soundFileWithPath(pathOf(folder.write("cut.wav", bytes.substr(0, bytes.size() - 5))));
    ASSERT_TRUE(file);
    ZKSoundFileClient* client = addClient(file);
    // The ring is longer than the 100 frames that are left, so its last 28 must be zeros, at the
    // price of one dropout.
    ZKAudioSampleRing ring(128);
    client->requestRange(0, ring.capacity, 0, 0);
    ASSERT_TRUE(client->fillSampleRing(&ring, 0, 0, ring.capacity, 0, 0));
    std::vector<float> expected = readFloats(file, 0, 0, framesBeforeCut);
    expected.resize(ring.storage.size());
    EXPECT_EQ(ring.storage, expected);
    EXPECT_EQ(client->getDropoutCount(), 1);
}

TEST_F(ZKSoundFileClientTest, HasWhereItJumpsInMemoryWhateverItPlaysUntilThen) {
    SampleStreamPlayer player(addClient(openStream(1, 60 * framesPerBlock)), 0.2, 0.5);
    player.prepare(0);
    EXPECT_EQ(player.play(bufferSize), player.Sound);
    player.prepare(50 * framesPerBlock + 7);
    // 40 turns of 8820 frames are 352800, about 22 blocks, so playing never comes near block 50
    // and cannot load it by itself.
    for (int32_t turn = 0; turn < 40; ++turn) {
        ASSERT_EQ(player.play(20, bufferSize), 0);
        timers.advance(0.2);
    }
    player.jump(50 * framesPerBlock + 7);
    EXPECT_EQ(player.play(bufferSize), player.Sound);
}

TEST_F(ZKSoundFileClientTest, LoopsWithoutAGap) {
    // At a low rate the ring is longer than what the durations ask for.
    for (int32_t sampleRate : {8000, 44100}) {
        SampleStreamPlayer player(addClient(openStream(1, 40 * framesPerBlock, sampleRate)), 0.1, 1);
        // Lies in the middle of a block.
        constexpr int32_t loopStart = 5 * framesPerBlock + 9000;
        player.prepare(loopStart);
        // Called once for all three rounds: the beginning must stay in memory while 25 blocks are
        // played, or the jump back would be silent.
        player.keepBeginning(loopStart);
        for (int32_t turn = 0; turn < 3; ++turn) {
            player.jump(loopStart);
            while (player.getPosition() < 30 * framesPerBlock) {
                ASSERT_EQ(player.play(10, bufferSize), 0) << player.getPosition() << " at " << sampleRate;
                timers.advance(0.2);
            }
        }
    }
}

TEST_F(ZKSoundFileClientTest, WaitsForTheFileWhenRenderingOffline) {
    SampleStreamPlayer player(addClient(openStream(2, 60 * framesPerBlock)), 0, 0);
    // Applies to all sound files, hence the reset at the end. Nothing is prepared and no timer
    // advances here, so each buffer has to fetch its own blocks.
    ZKSoundFile::setSynchronousCacheRefill(true);
    std::minstd_rand random;
    for (int32_t turn = 0; turn < 50; ++turn) {
        // One block more than the file has, so some jumps may land behind its end.
        player.jump(random() % (61 * framesPerBlock));
        EXPECT_EQ(player.play(10, bufferSize), 0) << player.getPosition();
    }
    ZKSoundFile::setSynchronousCacheRefill(false);
}

TEST_F(ZKSoundFileClientTest, LeavesNothingBehind) {
    ZKRef<ZKSoundFileClient> client;
    {
        // This pool is gone before the player starts, so the file must live on through its client.
        const ZKPoolScope opening;
        client = openStream(1, framesPerBlock)->addClient();
    }
    SampleStreamPlayer player(client);
    player.prepare(0);
    EXPECT_EQ(player.play(bufferSize), player.Sound);
    EXPECT_EQ(timers.getTimerCount(), 1);
    client->getSoundFile()->removeClient(client); // nobody else holds the file
    EXPECT_EQ(timers.getTimerCount(), 0);
    // A client without a file stays usable: it plays silence, and further requests have no effect.
    EXPECT_FALSE(client->getSoundFile());
    player.jump(0);
    EXPECT_EQ(player.play(bufferSize), player.Silence);
    player.prepare(0);
    player.keepBeginning(0);
    client->clearRequests();
}

TEST_F(ZKSoundFileClientTest, GetsReadyToJumpWhileItPlaysOn) {
    constexpr int32_t framesPerBlock = ZKSoundFileCache::framesPerBlock;
    SampleStreamPlayer player(openStream(1, 80 * framesPerBlock)->addClient(), 0.2, 0.5);
    player.prepare(0);
    for (int turn = 0; turn < 100; ++turn) {
        EXPECT_EQ(player.play(20, 441), 0) << turn;
        timers.advance(0.2);
        // Every fifth turn asks for block 64 or 69 in alternation. Playing covers 100 * 8820
        // frames, about 54 blocks, and never gets there.
        if (turn % 5 == 4)
            player.prepare((60 + turn % 10) * framesPerBlock);
    }
    // This client is not in the list of the fixture, so the test has to remove it to stop the
    // timer.
    player.getClient()->getSoundFile()->removeClient(player.getClient());
}

TEST_F(ZKSoundFileClientTest, AsksForTheBlocksOfARange) {
    const ZKRef<ZKSoundFileCache> cache = ZKNew<ZKSoundFileCache>();
    cache->initWithSoundFile(openStream(1, 40000));
    ZKFileCacheRequest* request = cache->addRequest();
    // The last block is the one that holds start + count: 16384 + 16384 = 32768 lies in block 2,
    // while 0 + 16383 is still in block 0. Ranges are clipped to the file, whose 40000 frames fill
    // blocks 0 to 2. The two ranges outside it are refused, and the request then shows the same
    // blocks as in the case before them.
    constexpr struct {
        int64_t start;
        int64_t count;
        bool isWithin;
        int32_t first;
        int32_t last;
    } cases[] = {
        {30000, 10000, true, 1, 2}, {16384, 16384, true, 1, 2},        {0, 16383, true, 0, 0},
        {-5000, 6000, true, 0, 0},  {0, int64_t{1} << 40, true, 0, 2}, {40000, 1, false, 0, 2},
        {-5000, 4000, false, 0, 2},
    };
    for (const auto& [start, count, isWithin, first, last] : cases) {
        EXPECT_EQ(cache->setRequestRange(request, start, count), isWithin) << start;
        EXPECT_EQ(request->blocks.load().first, first) << start;
        EXPECT_EQ(request->blocks.load().last, last) << start;
    }
    cache->clearRequestRange(request);
    EXPECT_EQ(request->blocks.load().first, -1);
}

} // namespace
