/*
 * Plays a sample song on a device that moves on when a test renders a buffer, and checks where the
 * clock places it. While a buffer is rendered, the time manager calls the fixture as its delegate,
 * the fixture hands the call to placeBuffer, and the test then reads the clock. Song time is where
 * the newest buffer begins; heard time follows one buffer behind. The time manager is shared, so
 * whatever a test sets there has to be undone before the next one.
 */
#include "Common/Application/Transport/SXSongClock.h"

#include "Common/Model/Playing/SXPlaySettings.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "tests/Common/Application/Transport/SampleClockDevice.h"
#include "tests/Common/Model/Arrangements/SampleArrangement.h"
#include "tests/ZKAudio/SampleAllocations.h"

#include <gmock/gmock.h>

namespace {

using testing::DoubleNear;
using testing::Pointwise;

/// Eight seconds of notes at 120 quarter notes a minute, and a device with buffers of a hundredth of a second.
class SXSongClockTest : public testing::Test, private ZKAudioTimeManagerDelegate {
protected:
    SXSongClockTest() {
        device->open();
        device->run();
        timeManager->setDelegate(this);
        song.phrase->getAudioMixer()->setDevice(device);
        clock.follow(song.phrase);
    }
    ~SXSongClockTest() override {
        // Stops first, so that nothing plays while the rest is taken apart. The delegate is
        // removed before the clock that it feeds is destroyed, and the mixer lets go of the device
        // before that is closed.
        timeManager->stop();
        timeManager->_setCycleMode(0);
        timeManager->_setCycleRange(nullptr, nullptr);
        timeManager->setWindingForward(false);
        timeManager->setWindingBackward(false);
        timeManager->setDelegate(nullptr);
        song.phrase->getAudioMixer()->setDevice(nullptr);
        device->stop();
        device->close();
    }

    void play(double start, int32_t mode = ZKAudioTimeManager::Asynchronous) {
        timeManager->stop();
        // The null end leaves the range open, so the song plays on until something stops it.
        timeManager->setPlayRange(ZKAudioTimeStamp::createWithSongTime(start), nullptr);
        timeManager->play(mode);
    }
    void repeat(double start, double end) {
        timeManager->_setCycleRange(ZKAudioTimeStamp::createWithSongTime(start),
                                    ZKAudioTimeStamp::createWithSongTime(end));
        timeManager->_setCycleMode(1);
    }
    /// Where so many buffers begin in the song.
    std::vector<double> render(int32_t bufferCount) {
        std::vector<double> times;
        for (int32_t index = 0; index < bufferCount; ++index) {
            device->renderNextBuffer();
            times.push_back(clock.getSongTime());
        }
        return times;
    }
    static auto areTimes(const std::vector<double>& times) { return Pointwise(DoubleNear(1e-6), times); }

    // Declared first and so destroyed last, after the members that may still use it.
    ZKPoolScope pool;
    SampleArrangement song{16};
    SXSongClock clock;
    const ZKRef<SampleClockDevice> device = ZKNew<SampleClockDevice>();
    ZKAudioTimeManager* const timeManager = ZKAudioTimeManager::getDefaultTimeManager();

private:
    void audioTimeManagerWillProcessBuffer(ZKAudioTimeManager*, int32_t frames) override {
        clock.placeBuffer(*timeManager, frames);
    }
};

TEST_F(SXSongClockTest, GoesOnFromBufferToBuffer) {
    play(1);
    EXPECT_THAT(render(3), areTimes({1, 1.01, 1.02}));
    EXPECT_NEAR(clock.getHeardTime(), 1.01, 1e-6); // a buffer later
    // The present system time stands for 1.03, where the third buffer ends, so a second later the
    // song is at 2.03.
    EXPECT_NEAR(*clock.getSongTimeForSystemTime(device->now + 1), 2.03, 1e-6);
    // At two beats a second the start of the third buffer, 1.02 seconds, is beat 2.04.
    EXPECT_NEAR(timeManager->getTimeStamp()->getBeat(), 2.04, 1e-6);
}

// A device asks with its first buffer where time code begins.
TEST_F(SXSongClockTest, KnowsTheThreadsOfDevicesWithoutMemory) {
    platform::Thread::start([this] {
        // Counts from here on, in the thread itself: an audio thread must not wait for memory.
        const SampleAllocations allocations;
        EXPECT_FALSE(clock.isEditingThread());
        EXPECT_EQ(clock.getClockOrigin(), 0);
        EXPECT_EQ(allocations.getCount(), 0);
    }).join();
}

TEST_F(SXSongClockTest, StandsAtTheEndOnceThatWasPlayed) {
    play(1);
    render(3);
    // Only 1.03 seconds have been rendered, so 1.5 was never played and the heard time stays. The
    // 1.015 below lies within what was rendered and is taken exactly.
    clock.stopAt(1.5);
    EXPECT_NEAR(clock.getHeardTime(), 1.01, 1e-6) << "the user has stopped it";
    clock.stopAt(1.015);
    EXPECT_EQ(clock.getHeardTime(), 1.015);
}

TEST_F(SXSongClockTest, BeginsTheNextRoundInTheBufferInWhichTheCycleEnds) {
    repeat(2, 6);
    play(5.979);
    // The third buffer would run from 5.999 to 6.009 and so contains the end at 6. It is placed at
    // 1.999, four seconds earlier, which puts the start of the cycle at the very sample where the
    // end would be.
    EXPECT_THAT(render(4), areTimes({5.979, 5.989, 1.999, 2.009}));
    play(6.5); // beyond it
    EXPECT_THAT(render(2), areTimes({6.5, 6.51}));
}

TEST_F(SXSongClockTest, BeginsEachRoundWithItsFirstBeatWhenAnotherMachineLeads) {
    const ZKRef<ZKMidiClockReceiver> receiver = ZKNew<ZKMidiClockReceiver>();
    const auto send = [&](uint8_t status, double time) {
        receiver->receivePacket(ZKMidiEventPacket::createWithEvent(ZKMidiEvent::createWithStatusByte(status), time));
    };
    timeManager->setMidiClockReceiver(receiver);
    repeat(2, 4);
    send(ZKMidiEvent::Start, device->now);
    timeManager->executeRequests();
    std::vector<double> starts; // of the later rounds
    double nextClock = device->now;
    double last = 0;
    for (int32_t buffer = 0; buffer < 850; ++buffer) {
        // MIDI clock has 24 ticks to a quarter note, so this is 120 beats a minute, the song's own
        // tempo. The ticks that are due go out before the buffer is rendered.
        for (; nextClock <= device->now; nextClock += 0.5 / 24)
            send(ZKMidiEvent::Clock, nextClock);
        const double time = render(1).front();
        EXPECT_GE(timeManager->getReferenceTime(), 0) << "it plays backwards at " << time;
        // A round lasts two seconds, so a step back of more than one second can only be the jump
        // to its start.
        if (time < last - 1)
            starts.push_back(time);
        last = time;
    }
    timeManager->stop();
    timeManager->setMidiClockReceiver(nullptr);
    // The 850 buffers are 8.5 seconds, and the cycle ends at 4, 6 and 8.
    EXPECT_THAT(starts, testing::SizeIs(3));
    EXPECT_THAT(starts, testing::Each(testing::AllOf(testing::Gt(1.98), testing::Le(2 + 1e-6))));
}

TEST_F(SXSongClockTest, StandsUntilTheFirstClockOfAMachineThatCountsIn) {
    const ZKRef<ZKMidiClockReceiver> receiver = ZKNew<ZKMidiClockReceiver>();
    const auto send = [&](uint8_t status) {
        receiver->receivePacket(
            ZKMidiEventPacket::createWithEvent(ZKMidiEvent::createWithStatusByte(status), device->now));
    };
    timeManager->setMidiClockReceiver(receiver);
    send(ZKMidiEvent::Start);
    timeManager->executeRequests();
    EXPECT_THAT(render(50), testing::Each(0));
    EXPECT_EQ(clock.getHeardTime(), 0);
    send(ZKMidiEvent::Clock);
    // The song itself has 120 beats a minute, so each buffer covers 0.01 * 100 / 120 = 0.0083333
    // seconds of it.
    EXPECT_THAT(render(3), areTimes({0, 0.0083333, 0.0166667})); // 100 beats a minute are assumed
    timeManager->stop();
    timeManager->setMidiClockReceiver(nullptr);
}

// A start waits for the end of an export, and the machine that has asked for it may have stopped by then.
TEST_F(SXSongClockTest, FollowsNoneOfTwoMachinesThatStandStill) {
    const ZKRef<ZKMidiClockReceiver> midiClock = ZKNew<ZKMidiClockReceiver>();
    const ZKRef<ZKMTCReceiver> timeCode = ZKNew<ZKMTCReceiver>();
    timeManager->setMidiClockReceiver(midiClock);
    timeManager->setMTCReceiver(timeCode);
    play(0, ZKAudioTimeManager::Synchronous);
    render(2);
    // Neither receiver has had a message, so there is no time to follow and the manager asks to be
    // stopped.
    EXPECT_TRUE(timeManager->isStopNeeded());
    timeManager->stop();
    timeManager->setMidiClockReceiver(nullptr);
    timeManager->setMTCReceiver(nullptr);
}

TEST_F(SXSongClockTest, IsHeardWithinTheCycle) {
    const auto hear = [this](int32_t bufferCount) {
        std::vector<double> times;
        for (int32_t index = 0; index < bufferCount; ++index) {
            device->renderNextBuffer();
            times.push_back(clock.getHeardTime());
        }
        return times;
    };
    repeat(2, 6);
    play(5.979);
    // The first buffer has none before it, so the start comes twice. The buffer placed at 1.999 is
    // heard as 5.999, because at that moment the old round still sounds. A song that enters the
    // cycle from 1.99, as below, is not moved in this way.
    EXPECT_THAT(hear(5), areTimes({5.979, 5.979, 5.989, 5.999, 2.009}));
    play(2);
    EXPECT_THAT(hear(3), areTimes({2, 2, 2.01}));
    play(1.99); // and on into it
    EXPECT_THAT(hear(3), areTimes({1.99, 1.99, 2}));
}

// Who winds with short clicks gets nowhere else than he wants.
TEST_F(SXSongClockTest, StaysWhereItWasUntilItIsHeard) {
    timeManager->setWindingForward(true);
    play(3);
    render(1);
    EXPECT_NEAR(clock.getHeardTime(), 3, 1e-6);
    render(2);
    // Winding is three times as fast: the buffers begin at 3, 3.03 and 3.06, and the one before
    // the last is heard.
    EXPECT_NEAR(clock.getHeardTime(), 3.03, 1e-6);
    timeManager->setWindingForward(false);
    timeManager->setWindingBackward(true);
    play(3);
    render(1);
    EXPECT_NEAR(clock.getHeardTime(), 3, 1e-6);
}

TEST_F(SXSongClockTest, PlaysOnThroughCyclesThatAreTooShortToHear) {
    // The cycle is just one buffer long, and the song passes it as if there were none.
    repeat(2, 2.01);
    play(1.99);
    EXPECT_THAT(render(4), areTimes({1.99, 2, 2.01, 2.02}));
}

TEST_F(SXSongClockTest, RunsAsFastAsTheUserWants) {
    song.phrase->setPlayTempo(0.5);
    clock.follow(song.phrase);
    play(1);
    // Half the tempo makes a buffer cover 0.005 seconds. A new speed shows one buffer late in the
    // lists below, as they hold beginnings: 1.01 still follows from the old speed, 1.02 from 0.5 *
    // 2.
    EXPECT_THAT(render(2), areTimes({1, 1.005}));
    clock.setVarispeed(2);
    EXPECT_THAT(render(2), areTimes({1.01, 1.02}));
    timeManager->setWindingForward(true);
    EXPECT_THAT(render(2), areTimes({1.03, 1.06}));
    timeManager->setWindingForward(false);
    timeManager->setWindingBackward(true);
    EXPECT_THAT(render(2), areTimes({1.09, 1.06}));
    SXPlaySettings::get().playsOriginal = true; // as it was recorded
    // Read into a variable so that the shared setting is back before the check. Neither the tempo,
    // the varispeed nor the winding counts here.
    const double speed = clock.getPlaybackSpeed(*timeManager);
    SXPlaySettings::get().playsOriginal = false;
    EXPECT_EQ(speed, 1);
}

TEST_F(SXSongClockTest, FollowsTheHandAndStopsWhereItRests) {
    clock.setScrubTarget(3);
    play(3, ZKAudioTimeManager::Scrubbing);
    EXPECT_THAT(render(2), areTimes({3, 3}));
    clock.setScrubTarget(3.5);
    const std::vector<double> times = render(300);
    EXPECT_TRUE(std::ranges::is_sorted(times));
    EXPECT_LT(times[5], 3.3); // without a jump
    EXPECT_NEAR(times.back(), 3.5, 0.05);
    // The last two buffers begin at the same place, so the song rests and does not creep on
    // towards the target.
    EXPECT_EQ(times.back(), times[298]);
}

TEST_F(SXSongClockTest, HearsOfANewTempoMapWhenItIsToldTo) {
    EXPECT_EQ(clock.getTimeForBeat(4), 2);
    song.phrase->getTimeTrack()->getFirstBarPosition()->setTempoKeepingAnchor(60);
    // The clock keeps the old map until this call. Four beats take 2 seconds at 120 and 4 seconds
    // at 60.
    clock.follow(song.phrase);
    EXPECT_EQ(clock.getTimeForBeat(4), 4);
    EXPECT_EQ(clock.getBeatForTime(4), 4);
    clock.follow(nullptr);
    EXPECT_EQ(clock.getTimeForBeat(4), std::nullopt);
}

} // namespace
