/*
 * Lets an audio thread, a browsing thread and the main thread use clients of the same sound file
 * at once, while voices come, jump, loop and go. The main thread prepares jumps, sends them
 * through a mailbox and advances the timers that refill the blocks; the audio thread takes the
 * jumps and plays without allocating. Silence is allowed where a refill may be late, but samples
 * from a wrong place are not, and a prepared place must be heard at once.
 */
#include "SampleStreams.h"
#include "ZKAudio/Processing/ZKHandOver.h"
#include "ZKAudio/SoundFiles/ZKSoundFileCache.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/System/ZKTimerService.h"
#include "tests/ZKAudio/SampleAllocations.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gtest/gtest.h>
#include <random>
#include <thread>

namespace {

constexpr int32_t frameCount = 24 * ZKSoundFileCache::framesPerBlock;
constexpr int32_t loopLength = 10 * ZKSoundFileCache::framesPerBlock;

// Plays a loop, and jumps when it is told. It goes when the audio thread has let go of it.
class Voice {
public:
    // All of this is done before the voice is published, so its first buffer finds the loop's
    // beginning in memory.
    Voice(ZKSoundFile* file, int32_t loopStart)
        : _file(file), _player(file->addClient(), 0.2, 0.5), _loopStart(loopStart) {
        _player.prepare(loopStart);
        _player.keepBeginning(loopStart);
        _player.jump(loopStart);
    }
    ~Voice() { _file->removeClient(_player.getClient()); }

    // One jump at a time.
    void jump(int64_t start) {
        // The audio thread has not yet played the last jump. Preparing another place now could
        // take away the blocks it is about to need.
        if (_isJumping)
            return;
        _player.prepare(start);
        // Set before sending: the audio thread may take the jump at once and clear the flag, and
        // setting it afterwards would block all further jumps.
        _isJumping = true;
        _jumps.send(start);
    }

    // Audio thread.
    void render() {
        // A voice that jumped beyond the end of its loop also returns to the beginning, in its
        // next buffer.
        const bool loops = _player.getPosition() > _loopStart + loopLength;
        if (loops)
            _player.jump(_loopStart);
        bool jumps = false;
        // Comes after the loop's jump, so that a jump that was sent wins when both fall into one
        // buffer.
        _jumps.receive([&](int64_t start) {
            _player.jump(start);
            jumps = true;
        });
        const auto heard = _player.play(512);
        EXPECT_NE(heard, _player.Nonsense);
        // The beginning of the loop is kept and the target of a jump is prepared, so silence is no
        // excuse there. Elsewhere the refill may lag behind.
        EXPECT_TRUE(heard == _player.Sound || !(loops || jumps)) << "to " << _player.getPosition();
        heardCount[heard].fetch_add(1, std::memory_order_relaxed);
        // Cleared after the buffer was played, since until then the prepared blocks are needed.
        if (jumps)
            _isJumping = false;
    }

    // Shared by all voices and indexed by what a player heard.
    static inline std::atomic<int32_t> heardCount[3];

private:
    const ZKRef<ZKSoundFile> _file;
    SampleStreamPlayer _player;
    const int32_t _loopStart;
    ZKMailbox<int64_t> _jumps;
    std::atomic<bool> _isJumping{false};
};

using Voices = std::vector<std::shared_ptr<Voice>>;

class ZKSoundFileClientThreads : public testing::Test {
protected:
    ZKSoundFileClientThreads() {
        ZKTimerService::installService(&timers);
        ZKLogOff(); // of every sound that came too late
        writeSampleStream(folder / "stream.wav", 2, frameCount);
    }
    ~ZKSoundFileClientThreads() override {
        // Holds once each voice and both extra players have given up their clients.
        EXPECT_EQ(timers.getTimerCount(), 0);
        ZKLogOn();
        ZKTimerService::installService(nullptr);
    }

    ZKRef<ZKSoundFile> open() const {
        // The returned reference is made before this pool drains, so the file survives it.
        const ZKPoolScope pool;
        return ZKSoundFile::soundFileWithPath(pathOf(folder / "stream.wav"));
    }

    const TestFolder folder;
    ZKManualTimerService timers;
};

TEST_F(ZKSoundFileClientThreads, PlayWhatBelongsThereWhileTheyJumpAndLoopAndFilesComeAndGo) {
    ZKPublished<Voices> voices;
    const ZKRef<ZKSoundFile> sharedFile = open();
    // Never prepares anything, so it may well hear silence, but not samples from elsewhere.
    SampleStreamPlayer scrubber(sharedFile->addClient(), 0, 0);
    SampleStreamPlayer browser(sharedFile->addClient(), 0.2, 0.5);

    std::atomic<bool> isDone{false};
    std::thread audioThread([&] {
        const SampleAllocations allocations;
        std::minstd_rand random;
        while (!isDone) {
            // Kept for the whole round, so a voice that is erased meanwhile lives until it has
            // been rendered.
            const auto playing = voices.read();
            for (const auto& voice : *playing)
                voice->render();
            // Takes what it finds, also while it is being given up.
            scrubber.jump(random() % frameCount);
            EXPECT_NE(scrubber.play(512), scrubber.Nonsense);
        }
        EXPECT_EQ(allocations.getCount(), 0);
    });
    // Somebody else prepares and plays the file meanwhile.
    std::thread browserThread([&] {
        for (int32_t start = 0; !isDone; start = (start + 100000) % frameCount) {
            const ZKPoolScope pool;
            browser.prepare(start);
            browser.jump(start);
            // It has prepared this very place, so it must hear sound whatever the others do.
            EXPECT_EQ(browser.play(512), browser.Sound);
        }
    });

    std::minstd_rand random;
    for (int32_t turn = 0; turn < 300; ++turn) {
        const auto start = static_cast<int32_t>(random() % frameCount);
        const size_t voiceCount = voices.get().size();
        // Avoids a division by zero while there are no voices; the first branch is taken then.
        const size_t chosen = voiceCount > 0 ? random() % voiceCount : 0;
        // Voices are added in pairs, one with a file opened for it and one with the shared file.
        // At most 7 + 2 = 9 exist at a time.
        if (voiceCount < 3 || (turn % 8 == 0 && voiceCount < 8)) {
            const auto voice = std::make_shared<Voice>(open(), start);
            const auto otherVoice = std::make_shared<Voice>(sharedFile, start);
            voices.change([&](Voices& next) { next.insert(next.end(), {voice, otherVoice}); });
        } else if (turn % 8 == 4) {
            voices.change([&](Voices& next) { next.erase(next.begin() + static_cast<ptrdiff_t>(chosen)); });
        } else {
            voices.get()[chosen]->jump(start);
        }
        // The refill runs here, on the main thread, while the other two are playing.
        timers.advance(0.2);
    }
    isDone = true;
    // Both threads must have ended before their clients are removed.
    audioThread.join();
    browserThread.join();
    for (const SampleStreamPlayer* player : {&scrubber, &browser})
        sharedFile->removeClient(player->getClient());
    // Without this the test could pass on silence alone.
    EXPECT_GT(Voice::heardCount[SampleStreamPlayer::Sound], 0);
}

} // namespace
