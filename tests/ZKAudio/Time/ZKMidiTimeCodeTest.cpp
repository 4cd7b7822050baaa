/*
 * Tests how the transport follows MIDI time code, and how time code is sent for a song. A
 * simulated machine turns its position into quarter frames with slightly late times; the receiver
 * requests the transport to locate, start or stop, and between startFollowing and stopFollowing it
 * tells the song time. For the sender, a leader is driven by hand and a listener writes down times
 * and bytes. Song time and time code differ by two seconds throughout, and both sides take this
 * offset from the application.
 */
#include "SampleTransport.h"
#include "tests/ZKAudio/Midi/SampleMidiDevices.h"
#include "tests/ZKAudio/SampleAllocations.h"

#include <cmath>
#include <gtest/gtest.h>
#include <random>
#include <sstream>

namespace {

// Its song begins two seconds after the time code.
class OffsetApplication : public SampleApplication {
public:
    // Added to the time code it gives the song time: time code 10 is song time 8.
    double audioTimeManagerGetTimeCodeOffset() override { return -2; }
};

class ZKMidiTimeCodeTest : public testing::Test {
protected:
    ZKMidiTimeCodeTest() {
        transport->setDelegate(&application);
        transport->setDevice(device);
        transport->locate(ZKAudioTimeStamp::createWithSongTime(0), nullptr);
    }
    // The default transport is shared by all tests, so waiting requests are executed, and the
    // device and application detached, before these members go.
    ~ZKMidiTimeCodeTest() override {
        transport->executeRequests();
        transport->stop();
        transport->setDevice(nullptr);
        transport->setDelegate(nullptr);
    }

    ZKPoolScope pool;
    ZKAudioTimeManager* transport = ZKAudioTimeManager::getDefaultTimeManager();
    OffsetApplication application;
    const ZKRef<SampleClientDevice> device = ZKNew<SampleClientDevice>();
};

// -- Following

class ZKMTCReceiverTest : public ZKMidiTimeCodeTest {
protected:
    // The machine plays on from its position: what it sends comes up to a millisecond late.
    void play(double seconds, int32_t rateCode = ZKSmpte25) {
        const double duration = ZKAudioGetQuarterFrameDuration(rateCode);
        // The small amount taken off keeps a rounding error from adding a message: half a second
        // at 25 frames is 50 messages, even if the division gives a little more.
        const auto count = static_cast<int32_t>(std::ceil(seconds / duration - 1e-6)); // whatever the clock says
        for (int32_t index = 0; index < count; ++index, now += duration, position += duration) {
            // Eight quarter frames spell one time and take as long as two frames. The time is
            // therefore fixed at piece 0, and its digits must not change until piece 7.
            if (piece == 0)
                ZKAudioSecondsToSmpte(&frame, position, rateCode);
            uint8_t bytes[2];
            ZKMidiMakeQuarterFrame(bytes, piece, frame);
            piece = (piece + 1) % 8;
            // Messages sent before endOfDelay all bear that time, as if something had held them
            // back. By default it is 0 and changes nothing.
            const double time = std::max(now + delay(random), endOfDelay);
            for (int32_t way = 0; way < wayCount; ++way)
                receiver->receivePacket(ZKMidiEventPacket::createWithEvent(
                    ZKMidiEvent::createWithBytes(bytes[0], bytes[1], 0), time + way * 0.0004));
        }
    }
    // Moves the machine on just as play() does, but sends nothing. The time is still taken at
    // piece 0, so that the pieces after the gap belong to the right one.
    void lose(int32_t count, int32_t rateCode) {
        for (int32_t index = 0; index < count; ++index) {
            if (piece == 0)
                ZKAudioSecondsToSmpte(&frame, position, rateCode);
            piece = (piece + 1) % 8;
            now += ZKAudioGetQuarterFrameDuration(rateCode);
            position += ZKAudioGetQuarterFrameDuration(rateCode);
        }
    }
    // Tells a whole time in one message, without moving the simulated machine.
    void playFullFrame(double seconds) {
        ZKSmpteTime time;
        ZKAudioSecondsToSmpte(&time, seconds, ZKSmpte25);
        const ZKRef<ZKMidiSystemExclusiveEvent> event = ZKNew<ZKMidiSystemExclusiveEvent>();
        event->setFullFrameTime(time);
        receiver->receivePacket(ZKMidiEventPacket::createWithEvent(event, now));
    }

    std::string follow() {
        transport->executeRequests();
        char text[64];
        std::snprintf(text, sizeof text, "%s %.2f", transport->isPlaying() ? "playing from" : "stopped at",
                      transport->getPlayRangeStart()->getSongTime());
        return text;
    }
    // As the application does at the first buffer, and when the transport has stopped.
    void playAndFollow() {
        play(0.5);
        transport->executeRequests();
        ASSERT_TRUE(transport->isPlaying());
        receiver->startFollowing();
    }
    // The order matters: the transport carries out the stop, then the receiver is told that
    // following has ended, and then follow() executes requests once more, so that a new place
    // asked for shows in the result.
    std::string stopAndFollow() {
        transport->executeRequests();
        EXPECT_FALSE(transport->isPlaying());
        receiver->stopFollowing();
        return follow();
    }

    const ZKRef<ZKMTCReceiver> receiver = ZKNew<ZKMTCReceiver>();
    std::mt19937 random{1};
    std::uniform_real_distribution<double> delay{0, 0.001};
    // Far ahead of the real clock, so that a test running faster than its own times does not look
    // like time code that has ceased.
    double now = ZKGetTime() + 1000;
    // An hour and ten seconds. Without the hour and the offset of two seconds the song stands at
    // 8.
    double position = 3610;
    ZKSmpteTime frame;
    int32_t piece = 0;
    int32_t wayCount = 1;  ///< by which each message comes
    double endOfDelay = 0; ///< what was sent before comes then, all at once
};

TEST_F(ZKMTCReceiverTest, LocksToEachFrameRate) {
    for (const int32_t rateCode : {ZKSmpte24, ZKSmpte25, ZKSmpte2997Drop, ZKSmpte30}) {
        SCOPED_TRACE(rateCode);
        const double eightPieces = 8 * ZKAudioGetQuarterFrameDuration(rateCode);
        position = ZKAudioRoundToSmpteFrame(3610, rateCode); // an hour is ignored
        piece = 4;                                           // a time has begun long before
        // Pieces 4 to 7 come first and belong to a time whose beginning was not heard. The first
        // whole time begins four pieces later.
        const double firstWholeTime = position + eightPieces / 2 - 3602;
        // 1.55 times eight pieces is 12.4, so 13 messages are sent: the four odd ones, eight for a
        // whole time, and one more. This is enough to locate, but not to play. Eight more make the
        // transport start.
        play(eightPieces * 1.55, rateCode);
        transport->executeRequests();
        EXPECT_FALSE(transport->isPlaying());
        EXPECT_NEAR(transport->getPlayRangeStart()->getSongTime(), firstWholeTime, 1e-6);
        play(eightPieces, rateCode);
        transport->executeRequests();
        EXPECT_TRUE(transport->isPlaying());
        receiver->startFollowing();
        for (int32_t turn = 0; turn < 100; ++turn) {
            play(0.1, rateCode);
            // Messages are late by half a millisecond on average, so the question is put that much
            // later.
            ASSERT_NEAR(receiver->getSongTimeForSystemTime(now + 0.0005), position - 3600 - 2, 0.0006);
        }
        EXPECT_EQ(follow().substr(0, 7), "playing");
        // A second without messages, then one or two more: the transport must have stopped by
        // then. The next gap parts this frame rate from the following one.
        now += 1;
        play(0.01, rateCode);
        stopAndFollow();
        now += 1;
    }
}

TEST_F(ZKMTCReceiverTest, UsesHoursIfItIsTold) {
    receiver->setIgnoresHours(false);
    play(0.2);
    EXPECT_EQ(follow(), "playing from 3608.00");
}

TEST_F(ZKMTCReceiverTest, PlaysFromTheLeaderOfAFilmIntoIt) {
    // Both begin five seconds before a full hour, the second one at the end of the day. With the
    // offset, the song begins about seven seconds before its start.
    for (const double start : {3595.0, 24 * 3600 - 5.0}) {
        SCOPED_TRACE(start);
        position = start;
        playAndFollow();
        EXPECT_LT(transport->getPlayRangeStart()->getSongTime(), -6);
        for (int32_t turn = 0; turn < 100; ++turn) {
            play(0.1);
            // Time code begins again at 0 after 24 hours, while the song time has to go on without
            // a break.
            position = std::fmod(position, 24 * 3600);
            // By the first check 0.6 seconds have been played: 3595.6 less 3602 is -6.4.
            ASSERT_NEAR(receiver->getSongTimeForSystemTime(now), turn / 10.0 - 6.4, 0.02) << "half a frame";
        }
        EXPECT_EQ(follow().substr(0, 7), "playing");
        now += 1;
        play(0.01);
        stopAndFollow();
        now += 1;
    }
}

TEST_F(ZKMTCReceiverTest, PlaysOnWhereASongIsLongerThanAnHour) {
    // In hour 0 there is no hour to take off. The position passes 3600 and ends at 3700.5, and the
    // song time must not fall back by an hour on the way.
    position = 3400;
    playAndFollow();
    for (int32_t turn = 0; turn < 300; ++turn) {
        play(1);
        ASSERT_NEAR(receiver->getSongTimeForSystemTime(now), position - 2, 0.002);
    }
    EXPECT_EQ(follow().substr(0, 7), "playing");
}

TEST_F(ZKMTCReceiverTest, StopsWhenTheTimeCodeStopsOrJumpsAndStartsAgain) {
    playAndFollow();
    // Three frames at 25 a second. The transport keeps its start at 8.00, which shows that it did
    // not start anew.
    position += 0.12;
    play(0.5);
    EXPECT_EQ(follow(), "playing from 8.00") << "a small correction is no jump";
    position += 20;
    play(0.2);
    stopAndFollow();
    now += 0.3; // the machine is not stopped
    playAndFollow();
    // The machine has come to 3631.32: 1.2 seconds played, and jumps of 0.12 and 20. Less 3602
    // this is 29.32. 120 messages were sent, so piece 0 is next and that very time is the first to
    // be whole.
    EXPECT_EQ(follow(), "playing from 29.32");

    now += 0.25;
    play(0.01);
    stopAndFollow();
    now += 1;
    play(0.5);
    EXPECT_EQ(follow().substr(0, 7), "playing");
}

TEST_F(ZKMTCReceiverTest, IsInTimeWhereTimeCodeComesByTwoWays) {
    wayCount = 2;
    // The second copy of each message comes 0.4 ms after the first and must be taken neither for
    // progress nor for a jump.
    playAndFollow();
    EXPECT_NEAR(receiver->getSongTimeForSystemTime(now), position - 3602, 0.002);
}

TEST_F(ZKMTCReceiverTest, PlaysOnWhereSomeQuarterFramesAreLost) {
    for (const int32_t rateCode : {ZKSmpte24, ZKSmpte25, ZKSmpte30}) {
        const double quarterFrame = ZKAudioGetQuarterFrameDuration(rateCode);
        for (int32_t first = -8; first < 8; ++first) {
            // Less than 0.09 seconds may be lost: up to 8 messages at 24 frames, and up to 10 at
            // 30.
            for (int32_t count = 1; count * quarterFrame < 0.09; ++count) {
                SCOPED_TRACE(testing::Message() << rateCode << ": " << count << " from " << first);
                position = 3610;
                piece = 0;
                // The gap begins at each of the 16 places from eight messages before the change to
                // 3611 until seven after it.
                play(1 + first * quarterFrame, rateCode); // all digits may change with the second
                if (!receiver->isFollowing()) {
                    transport->executeRequests();
                    receiver->startFollowing();
                }
                lose(count, rateCode);
                // 40 messages spell five whole times. The position is checked after each, so a
                // time put together from pieces on both sides of the gap would show.
                for (int32_t turn = 0; turn < 40; ++turn) {
                    play(quarterFrame, rateCode);
                    ASSERT_NEAR(receiver->getSongTimeForSystemTime(now), position - 3602, 0.003);
                }
                ASSERT_EQ(follow().substr(0, 7), "playing");
                now += 1;
                play(quarterFrame, rateCode);
                stopAndFollow();
                now += 1;
            }
        }
    }
}

TEST_F(ZKMTCReceiverTest, StartsInTimeWhereTheTimeCodeWasHeldUp) {
    // 21 messages are what LocksToEachFrameRate needs to start the transport, so here at least
    // that many come at one moment.
    for (int32_t pieceCount = 21; pieceCount < 60; ++pieceCount) {
        SCOPED_TRACE(pieceCount);
        endOfDelay = now + pieceCount * 0.01;
        while (!transport->isPlaying()) {
            play(0.01);
            // Requests are executed once the delay is over, as the transport could not know of the
            // messages earlier. It must then start within a second.
            if (now >= endOfDelay)
                transport->executeRequests();
            ASSERT_LT(now, endOfDelay + 1);
        }
        receiver->startFollowing();
        EXPECT_NEAR(receiver->getSongTimeForSystemTime(now), position - 3602, 0.01);
        now += 1;
        play(0.01);
        stopAndFollow();
        now += 1;
    }
}

TEST_F(ZKMTCReceiverTest, StartsAlsoWhereANetworkDeliversSeveralAtOnce) {
    constexpr double interval = 0.01;
    for (const int32_t count : {3, 6, 10}) {
        SCOPED_TRACE(count);
        const double begin = now;
        for (int32_t index = 0; !transport->isPlaying(); ++index) {
            ASSERT_LT(now, begin + 2);
            // Messages go in groups that arrive when the group is complete: with a count of 3,
            // numbers 0 to 2 come at 0.03 and 3 to 5 at 0.06 seconds.
            endOfDelay = begin + (index / count + 1) * count * interval;
            play(interval);
            if (index % count == count - 1)
                transport->executeRequests();
        }
        receiver->startFollowing();
        // In a group of 10 the first message is 0.1 seconds late, so no closer position can be
        // asked for.
        EXPECT_NEAR(receiver->getSongTimeForSystemTime(now), position - 3602, 0.1);
        now += 1;
        play(interval);
        stopAndFollow();
        now += 1;
    }
}

TEST_F(ZKMTCReceiverTest, NoticesInABufferThatTheTimeCodeHasStopped) {
    playAndFollow();
    transport->setCurrentTimeStamp(nullptr);
    receiver->getSongTimeForSystemTime(now + 0.5);
    EXPECT_FALSE(transport->isStopNeeded()) << "the buffer is only early";
    // Now the times lie behind the real clock. After half a second of messages, the buffer asks
    // for about the present moment, and by then half a second has truly passed in silence.
    now = ZKGetTime() - 1;
    receiver->startFollowing();
    play(0.5);
    receiver->getSongTimeForSystemTime(now + 0.5);
    EXPECT_TRUE(transport->isStopNeeded());
}

TEST_F(ZKMTCReceiverTest, GoesWhereAFullFrameTells) {
    playFullFrame(3630);
    EXPECT_EQ(follow(), "stopped at 28.00") << "an hour is ignored";
    playAndFollow();
    playFullFrame(50);
    // Time code 50 lies in hour 0, so just the offset is taken off. The full frame stops the
    // playing transport, which then goes to 48.
    EXPECT_EQ(stopAndFollow(), "stopped at 48.00");
}

// -- Leading

class ZKMTCSenderTest : public ZKMidiTimeCodeTest {
protected:
    // The leader needs the application too, since the offset comes from there.
    ZKMTCSenderTest() {
        ZKMidiConnection::connect(sender, listener);
        leader->setDelegate(&application);
        leader->setDevice(device);
        leader->setCurrentTimeStamp(timeStamp);
        leader->setReferenceTime(0.01);
        timeStamp->setSystemTime(1000);
    }
    ~ZKMTCSenderTest() override { sender->disconnectAll(); }

    std::string play(int32_t bufferCount) {
        for (int32_t buffer = 0; buffer < bufferCount; ++buffer) {
            timeStamp->setSongTime(songTime);
            sender->timeManagerWillProcessBuffer(leader, 441);
            // The song moves by the reference time but the system time always by 0.01, so with a
            // reference time of 0 the song stands still.
            songTime += leader->getReferenceTime();
            timeStamp->setSystemTime(timeStamp->getSystemTime() + 0.01);
        }
        return listener->takeHeard();
    }

    const ZKRef<ZKMTCSender> sender = ZKNew<ZKMTCSender>();
    const ZKRef<SampleListener> listener = ZKNew<SampleListener>();
    const ZKRef<ZKAudioTimeManager> leader = ZKNew<ZKAudioTimeManager>(); ///< driven by hand
    const ZKRef<ZKAudioTimeStamp> timeStamp = ZKNew<ZKAudioTimeStamp>();
    double songTime = 0;
    double lastTime = 0;
};

TEST_F(ZKMTCSenderTest, TellsWhereTheSongStands) {
    sender->setSmpteType(ZKSmpte25);
    sender->setSmpteType(ZKSmpte30); // which it does not know
    listener->takeHeard();
    transport->locate(ZKAudioTimeStamp::createWithSongTime(3661.5), nullptr);
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    // 3661.5 and the offset make 3663.5 seconds: 1 hour, 1 minute, 3 seconds and 12 whole frames,
    // 0c. In the byte 21 the upper digit is the code for 25 frames and the lower one the hour, so
    // the unknown rate has changed nothing.
    EXPECT_NE(listener->takeHeard().find(": f0 7f 00 01 01 21 01 03 0c f7"), std::string::npos);
    transport->locate(ZKAudioTimeStamp::createWithSongTime(-10), nullptr);
    transport->play(ZKAudioTimeManager::Asynchronous);
    // -10 and the offset make -8, and as time code has no negative times, 0 is told.
    EXPECT_NE(listener->takeHeard().find(": f0 7f 00 01 01 20 00 00 00 f7"), std::string::npos);
}

TEST_F(ZKMTCSenderTest, SendsQuarterFramesInTime) {
    songTime = 8; // time code 10
    const std::string heard = play(10);
    // At 24 frames a quarter frame takes 1/96 of a second. The upper digit is the piece: 2a holds
    // the 10 seconds, and the next time begins with 02, as two frames have passed.
    EXPECT_EQ(heard.substr(0, heard.find("1000.08")), "1000: f1 00\n1000.01042: f1 10\n1000.02083: f1 2a\n"
                                                      "1000.03125: f1 30\n1000.04167: f1 40\n1000.05208: f1 50\n"
                                                      "1000.0625: f1 60\n1000.07292: f1 70\n");
    EXPECT_NE(heard.find("1000.08333: f1 02\n"), std::string::npos);
    songTime += 0.1; // small jumps are caught up with
    // One second is 96 messages, and the 0.1 seconds skipped are about 10 more.
    EXPECT_EQ(std::ranges::count(play(100), '\n'), 96 + 10);
    songTime += 10; // great ones are not
    const std::string afterJump = play(1);
    // The first message after the jump must be piece 0. Fewer than six messages show that the 960
    // of the skipped ten seconds are not sent.
    EXPECT_EQ(afterJump.find(": f1 0"), afterJump.find(':')) << "a whole time is told";
    EXPECT_LE(std::ranges::count(afterJump, '\n'), 5);
    leader->setReferenceTime(0);
    EXPECT_EQ(play(5), "");
}

TEST_F(ZKMTCSenderTest, KeepsItsOrderWhereTheSoundCardWasHeldUp) {
    play(10);
    for (int32_t buffer = 0; buffer < 20; ++buffer) { // they come all at once
        const double time = timeStamp->getSystemTime();
        std::istringstream heard(play(1));
        for (std::string line; std::getline(heard, line); lastTime = std::stod(line)) {
            EXPECT_GE(std::stod(line), lastTime);
            // Messages may be put off to keep their order, but not more than about two buffers
            // beyond the beginning of this one.
            EXPECT_LE(std::stod(line), time + 0.0201);
        }
        // Replaces the 0.01 that play() added, so the song runs ten times as fast as the system
        // time.
        timeStamp->setSystemTime(time + 0.001);
    }
}

TEST_F(ZKMTCSenderTest, IsFollowedByAReceiver) {
    const ZKRef<ZKMTCReceiver> receiver = ZKNew<ZKMTCReceiver>();
    ZKMidiConnection::connect(sender, receiver);
    // The song goes on while the frame rate changes, so the receiver must find each new rate
    // within the ten seconds that are played.
    for (const int32_t type : {ZKSmpte24, ZKSmpte25, ZKSmpte2997Drop}) {
        sender->setSmpteType(type);
        play(1000);
        EXPECT_NEAR(receiver->getSongTimeForSystemTime(timeStamp->getSystemTime()), songTime, 0.0001);
    }
}

TEST_F(ZKMTCSenderTest, TouchesNoMemoryInABuffer) {
    // The listener is cut off and ten buffers are played first, so that the count holds just what
    // the sender itself does in a buffer.
    sender->disconnectAll();
    play(10);
    const SampleAllocations allocations;
    for (int32_t buffer = 0; buffer < 1000; ++buffer) {
        timeStamp->setSongTime(buffer * 0.01);
        sender->timeManagerWillProcessBuffer(leader, 441);
    }
    EXPECT_EQ(allocations.getCount(), 0);
}

} // namespace
