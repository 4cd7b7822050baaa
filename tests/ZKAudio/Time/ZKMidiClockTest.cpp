/*
 * Tests how the transport follows MIDI clocks from another machine, and how such clocks are sent
 * to one. In the first half, packets with made-up times go straight into a receiver; its requests
 * take effect in the transport's executeRequests, while getBeatForSystemTime tells the position
 * between clocks. In the second half, a leader driven by hand feeds buffers to a sender, and a
 * listener keeps what is sent as lines of time and bytes. Both halves share the default transport
 * of the process, so the fixture sets it up before a test and clears it afterwards.
 */
#include "SampleTransport.h"
#include "tests/ZKAudio/Midi/SampleMidiDevices.h"
#include "tests/ZKAudio/SampleAllocations.h"

#include <cmath>
#include <gtest/gtest.h>
#include <random>

namespace {

using Events = std::vector<uint8_t>;

constexpr uint8_t clockByte = ZKMidiEvent::Clock;

// All events of a packet bear the same time. The list is autoreleased, so a pool must be open; in
// these tests it is the fixture's.
ZKMidiEventPacket* makePacket(double time, const Events& statusBytes) {
    ZKList* events = ZKNew<ZKList>().autorelease();
    for (const uint8_t status : statusBytes)
        events->addObject(ZKMidiEvent::createWithStatusByte(status));
    return ZKMidiEventPacket::createWithEvents(events, time);
}

class ZKMidiClockTest : public testing::Test {
protected:
    ZKMidiClockTest() {
        transport->setDelegate(&application);
        transport->setDevice(device);
        transport->locate(sampleBeat(0), nullptr);
    }
    // The transport outlives the test, so whatever was set must be undone here. Requests still
    // waiting are executed first, or the next test would meet them, and the device and the
    // application are detached before these members are destroyed.
    ~ZKMidiClockTest() override {
        transport->executeRequests();
        transport->stop();
        transport->_setCycleMode(0);
        transport->_setCycleRange(nullptr, nullptr);
        transport->setDevice(nullptr);
        transport->setDelegate(nullptr);
    }

    // Declared first and so destroyed last: autoreleased objects stay until the other members are
    // gone.
    ZKPoolScope pool;
    ZKAudioTimeManager* transport = ZKAudioTimeManager::getDefaultTimeManager();
    SampleApplication application;
    const ZKRef<SampleClientDevice> device = ZKNew<SampleClientDevice>();
};

// -- Following

class ZKMidiClockReceiverTest : public ZKMidiClockTest {
protected:
    void receive(double time, const Events& statusBytes) { receiver->receivePacket(makePacket(time, statusBytes)); }
    // A sixteenth is a quarter of a beat, so 16 means beat 4. The second data byte stays 0 and a
    // data byte has seven bits, so the position must be below 128.
    void receivePosition(int32_t sixteenths) {
        ZKMidiEvent* event =
            ZKMidiEvent::createWithBytes(ZKMidiEvent::SongPosition, static_cast<uint8_t>(sixteenths), 0);
        receiver->receivePacket(ZKMidiEventPacket::createWithEvent(event, 0));
    }
    // What the transport does with what has come, as in "playing from 4".
    std::string follow() {
        transport->executeRequests();
        // The place is told in clocks, 24 to a beat, and rounded, so beat 4 gives "96/24" and tiny
        // errors do not show.
        return (transport->isPlaying() ? "playing from " : "stopped at ") +
               std::to_string(std::lround(transport->getPlayRangeStart()->getBeat() * 24)) + "/24";
    }

    const ZKRef<ZKMidiClockReceiver> receiver = ZKNew<ZKMidiClockReceiver>();
};

TEST_F(ZKMidiClockReceiverTest, StartsStopsAndLocatesAsTheMachineDoes) {
    receivePosition(16);
    EXPECT_EQ(follow(), "stopped at 96/24");
    receive(10, {ZKMidiEvent::Continue});
    EXPECT_EQ(follow(), "playing from 96/24");
    EXPECT_EQ(transport->getSyncMode(), ZKAudioTimeManager::Synchronous);
    // A new position while the transport plays stops it there: 8 sixteenths are 2 beats or 48
    // clocks.
    receivePosition(8);
    EXPECT_EQ(follow(), "stopped at 48/24");
    // Unlike Continue, Start disregards the position told before and begins at 0.
    receive(11, {ZKMidiEvent::Start});
    EXPECT_EQ(follow(), "playing from 0/24");
    receive(12, {ZKMidiEvent::Stop});
    EXPECT_EQ(follow(), "stopped at 0/24");
}

TEST_F(ZKMidiClockReceiverTest, KnowsWhereTheMachineIs) {
    // The first clock after a start marks beat 0, so the third stands at 2/24. All three bear the
    // time 10, and no tempo can be had from clocks without any time between them.
    receive(10, {ZKMidiEvent::Start, clockByte, clockByte, clockByte});
    EXPECT_NEAR(receiver->getBeatForSystemTime(10), 2.0 / 24, 1e-9) << "the others came too early to tell of the tempo";
    receive(11, {ZKMidiEvent::Start});
    EXPECT_EQ(receiver->getBeatForSystemTime(11.6), 0) << "it may count in before the first clock";
    // This clock sets beat 0 at 11. At the assumed 100 beats a minute a beat takes 0.6 seconds,
    // hence beat 1 at 11.6.
    receive(11, {clockByte});
    EXPECT_NEAR(receiver->getBeatForSystemTime(11.6), 1, 1e-9) << "at 100 beats a minute until it is known better";

    // With a clock each 0.02 seconds a beat takes 0.48 seconds. The last clock comes at 11.46 with
    // beat 23/24, so beat 1 is due at 11.48 and beat 2 at 11.96.
    for (int32_t clock = 1; clock < 24; ++clock)
        receive(11 + clock * 0.02, {clockByte});
    EXPECT_NEAR(receiver->getBeatForSystemTime(11.48), 1, 1e-9);
    EXPECT_NEAR(receiver->getBeatForSystemTime(11.96), 2, 1e-9);
    receive(11.48, {ZKMidiEvent::Stop});
    receive(20, {ZKMidiEvent::Continue});
    // Clocks 0 to 23 came before the stop, so this one is number 24, which is beat 1. The pause of
    // more than eight seconds counts for nothing.
    receive(20.01, {clockByte});
    EXPECT_NEAR(receiver->getBeatForSystemTime(20.01), 1, 1e-9) << "it goes on where it stopped";
}

TEST_F(ZKMidiClockReceiverTest, StaysWhereItIsWhileTheMachineStandsStill) {
    const auto receiveClocks = [this](double time, int32_t count) {
        for (int32_t clock = 0; clock < count; ++clock)
            receive(time + clock * 0.02, {clockByte});
    };
    receiveClocks(0, 100); // some machines always send them
    receive(10, {ZKMidiEvent::Start});
    receiveClocks(10, 24);
    receive(10.48, {ZKMidiEvent::Stop});
    // These clocks come after the stop and must not move the position, nor may the second stop.
    // Just the 24 after the start count, so the first one after Continue is beat 1.
    receiveClocks(10.48, 500);
    receive(20.48, {ZKMidiEvent::Stop});
    receiveClocks(20.48, 100);
    receive(30, {ZKMidiEvent::Continue, clockByte});
    EXPECT_NEAR(receiver->getBeatForSystemTime(30), 1, 1e-9);
}

// Plays 120 beats a minute for one second per case and holds some clocks back. The cycle begins
// where the song does, so a position that slipped before beat 0 and came out near its end at beat
// 4 would be far above the limit checked here.
TEST_F(ZKMidiClockReceiverTest, KeepsItsPlaceInTheCycleWhenClocksAreHeldUp) {
    // Longer than the second that is played, so that the phase equals the time and the hold
    // happens once. With a period of 0.03 it comes back every 30 ms.
    constexpr double never = 100;
    const struct {
        const char* meaning;
        double start, end; ///< what comes between them comes at the end
        double period;
    } cases[] = {
        {"clock 0", 0, 0.018, never},         {"clock 1", 0.02, 0.039, never},    {"clock 2", 0.04, 0.067, never},
        {"clocks 2 to 6", 0.04, 0.14, never}, {"clock 5", 0.1, 0.13, never},      {"in the middle", 0.6, 0.7, never},
        {"a slow connection", 0, 0.03, 0.03}, {"a very slow one", 0, 0.05, 0.05},
    };
    transport->_setCycleRange(sampleBeat(0), sampleBeat(4));
    transport->setCycleMode(1);
    for (const auto& [meaning, start, end, period] : cases) {
        SCOPED_TRACE(meaning);
        // The same receiver serves all cases: the position stops what the last one left playing,
        // and Continue begins again at beat 0.
        receivePosition(0);
        receive(10, {ZKMidiEvent::Continue});
        double nextClock = 0;
        for (double time = 0; time < 1; time += 0.001) {
            const double phase = std::fmod(time, period);
            // Clocks that were held back together are read 0.05 ms apart, so their times still
            // rise.
            double readTime = 10 + time;
            // Clocks are due each 0.5 / 24 seconds, about 20.8 ms. In the case from 0.02 to 0.039,
            // clock 1 is due at 0.0208 but waits until about 0.038.
            for (; nextClock <= time && (phase <= start || phase >= end - 0.001); nextClock += 0.5 / 24)
                receive(readTime += 0.00005, {clockByte});
            // Two beats pass in a second. The receiver may lag here, but may not run ahead by more
            // than a tenth of a beat.
            ASSERT_LT(receiver->getBeatForSystemTime(10 + time), time * 2 + 0.1) << time;
        }
        EXPECT_NEAR(receiver->getBeatForSystemTime(11), 2, 0.2);
    }
}

// The clocks come up to 2 ms late, while the machine speeds up and slows down.
TEST_F(ZKMidiClockReceiverTest, FollowsChangingTempoThroughJitter) {
    // A fixed seed, so that the delays are the same in each run.
    std::mt19937 random(1);
    std::uniform_real_distribution<double> delay(0, 0.002);
    // Steady for 20 seconds, then swinging between 100 and 140 beats a minute, about once in 31
    // seconds.
    const auto getTempo = [](double time) { return time < 20 ? 120.0 : 120 + 20 * std::sin((time - 20) * 0.2); };
    double beat = 0;
    double nextClock = 0;
    double greatestSteadyError = 0;
    double greatestError = 0;
    receive(1000, {ZKMidiEvent::Start});
    // The machine is reckoned in steps of 0.1 ms: the beat grows with the present tempo, and a
    // clock goes out when the beat reaches the next 24th.
    for (double time = 0; time < 80; time += 0.0001) {
        if (beat >= nextClock) {
            receive(1000 + time + delay(random), {clockByte});
            nextClock += 1.0 / 24;
        }
        // The first two seconds are left out, as the receiver must first find the tempo. After
        // that it is asked about every 10 ms.
        if (time > 2 && std::fmod(time, 0.01) < 0.0001) {
            // In seconds; the delay's mean is no error.
            const double error = std::abs(receiver->getBeatForSystemTime(1000.001 + time) - beat) * 60 / getTempo(time);
            greatestError = std::max(greatestError, error);
            if (time < 20)
                greatestSteadyError = std::max(greatestSteadyError, error);
        }
        beat += getTempo(time) / 60 * 0.0001;
    }
    EXPECT_LT(greatestSteadyError, 0.002);
    EXPECT_LT(greatestError, 0.005);
}

TEST_F(ZKMidiClockReceiverTest, StaysInTheCycleThatTheTransportRepeats) {
    transport->_setCycleRange(sampleBeat(4), sampleBeat(8));
    transport->setCycleMode(1);
    receivePosition(16);
    // With a single clock to go by, the receiver assumes 100 beats a minute, so a beat lasts 0.6
    // seconds.
    const auto getBeatAfter = [this](double beats) { return receiver->getBeatForSystemTime(10 + beats * 0.6); };
    receive(10, {ZKMidiEvent::Continue, clockByte});
    EXPECT_NEAR(getBeatAfter(3.5), 7.5, 1e-9);
    // Beat 4 and 4.5 more make 8.5, which is past the end at 8 and goes back by the cycle's 4
    // beats to 4.5. After 12.5 beats it has gone back three times, from 16.5.
    EXPECT_NEAR(getBeatAfter(4.5), 4.5, 1e-9);
    EXPECT_NEAR(getBeatAfter(12.5), 4.5, 1e-9);
    EXPECT_NEAR(getBeatAfter(13), 5, 1e-9);
    transport->setCycleMode(0);
    // The last question, at 13 beats, gave 5. Four beats later without the cycle it is 9, and not
    // 21: the rounds already made are kept.
    EXPECT_NEAR(getBeatAfter(17), 9, 1e-9) << "it goes on from where it was";
    transport->setCycleMode(1);
    receivePosition(20);
    receive(10, {ZKMidiEvent::Continue, clockByte});
    EXPECT_NEAR(getBeatAfter(1), 6, 1e-9);

    transport->_setCycleRange(sampleBeat(4), sampleBeat(4 + 1.0 / 48));
    // The range is now half a clock long and is not repeated: from beat 5, five beats lead to 10.
    EXPECT_NEAR(getBeatAfter(5), 10, 1e-9);
}

TEST_F(ZKMidiClockReceiverTest, WritesDownTheTempo) {
    EXPECT_FALSE(receiver->getRecordedTimeStamps());
    transport->play(ZKAudioTimeManager::Synchronous);
    receivePosition(4);
    receive(0.99, {ZKMidiEvent::Continue});
    int32_t clock = 0;
    // The count goes on from call to call, so clock n always bears the time 1 + n * 0.02.
    const auto receiveClocks = [&](int32_t count) {
        for (const int32_t end = clock + count; clock < end; ++clock)
            receive(1 + clock * 0.02, {clockByte});
    };
    receiveClocks(30);
    receiver->setRecordsTimeStamps(true);      // somewhat late: the clocks before are found again
    for (int32_t part = 0; part < 3; ++part) { // longer than anybody could keep it without the main thread
        receiveClocks(2000);
        // The test itself is the main thread, so what is queued for it must be fired by hand
        // between the parts.
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    }
    receiveClocks(10);

    ZKList* timeStamps = receiver->getRecordedTimeStamps();
    // 30 from before the recording, three times 2000, and 10 after the last notifications.
    ASSERT_EQ(timeStamps->getCount(), 6040);
    for (int32_t index = 0; index < 6040; ++index) {
        const auto* timeStamp = timeStamps->getObjectAtIndex<ZKAudioTimeStamp>(index);
        ASSERT_NEAR(timeStamp->getSystemTime(), 1 + index * 0.02, 1e-6) << index;
        // Position 4 is beat 1, where the first clock stands. Number 24 comes at 1.48 seconds with
        // beat 2.
        ASSERT_NEAR(timeStamp->getBeat(), 1 + index / 24.0, 1e-9) << index;
    }
    receive(500, {ZKMidiEvent::Start, clockByte});
    EXPECT_EQ(receiver->getRecordedTimeStamps()->getCount(), 1) << "it begins anew with the song";
    receiver->setRecordsTimeStamps(false);
    receiveClocks(1);
    EXPECT_FALSE(receiver->getRecordedTimeStamps());
}

TEST_F(ZKMidiClockReceiverTest, TouchesNoMemoryForClocks) {
    ZKMidiEventPacket* packet = makePacket(0, {clockByte});
    receive(0, {ZKMidiEvent::Start});
    // Counting begins after the packet and the start are made, since making them takes memory. The
    // loop uses the one packet again with new times.
    const SampleAllocations allocations;
    for (int32_t clock = 0; clock < 1000; ++clock) {
        packet->setTimeStamp(clock * 0.02);
        receiver->receivePacket(packet);
        receiver->getBeatForSystemTime(clock * 0.02);
    }
    EXPECT_EQ(allocations.getCount(), 0);
}

// -- Leading

class ZKMidiClockSenderTest : public ZKMidiClockTest {
protected:
    // The leader and the transport share one time stamp, so that messages sent when the transport
    // starts or stops bear the same clock as those from the buffers. It begins at 1000 seconds.
    ZKMidiClockSenderTest() {
        ZKMidiConnection::connect(sender, listener);
        leader->setDevice(device);
        leader->setTimeEnvironment(environment);
        leader->setCurrentTimeStamp(timeStamp);
        transport->setCurrentTimeStamp(timeStamp);
        timeStamp->setSystemTime(1000);
    }
    // The transport lives on, so it must let go of the time stamp that belongs to this test. This
    // runs before the base class stops the transport, so the listener no longer hears that stop.
    ~ZKMidiClockSenderTest() override {
        transport->forgetTimeStamp(timeStamp);
        sender->disconnectAll();
    }

    // Plays buffers of 441 frames, which take 0.01 seconds, and goes on from beat to beat.
    std::string play(double tempo, int32_t bufferCount) {
        environment->setTempo(tempo);
        leader->setReferenceTime(0.01);
        for (int32_t buffer = 0; buffer < bufferCount; ++buffer) {
            timeStamp->setBeat(beat);
            sender->timeManagerWillProcessBuffer(leader, 441);
            // At 120 beats a minute a buffer moves the song by 0.02 beats. A test makes the song
            // jump by setting the beat between two calls; at tempo 0 it stands still while the
            // system time goes on.
            beat += tempo * 0.01 / 60;
            timeStamp->setSystemTime(timeStamp->getSystemTime() + 0.01);
        }
        return listener->takeHeard();
    }

    const ZKRef<ZKMidiClockSender> sender = ZKNew<ZKMidiClockSender>();
    const ZKRef<SampleListener> listener = ZKNew<SampleListener>();
    const ZKRef<ZKAudioTimeManager> leader = ZKNew<ZKAudioTimeManager>(); ///< driven by hand
    const ZKRef<ZKAudioTimeEnvironment> environment = ZKNew<ZKAudioTimeEnvironment>();
    const ZKRef<ZKAudioTimeStamp> timeStamp = ZKNew<ZKAudioTimeStamp>();
    double beat = 0;
};

// Each line begins with its time, and std::stod reads as far as the colon. The message is compared
// with the end of the line, so it must hold all the bytes.
std::vector<double> getTimes(const std::string& heard, const char* message) {
    std::vector<double> times;
    std::istringstream lines(heard);
    for (std::string line; std::getline(lines, line);)
        if (line.ends_with(message))
            times.push_back(std::stod(line));
    return times;
}

TEST_F(ZKMidiClockSenderTest, TellsWhereTheSongStartsAndStops) {
    listener->takeHeard();
    // Beat 1.03 is 4.12 sixteenths. The position told is 4, which is beat 1.
    transport->locate(sampleBeat(1.03), nullptr);
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_EQ(getTimes(listener->takeHeard(), ": f2 04 00").size(), 1u);
    transport->play(ZKAudioTimeManager::Asynchronous);
    const std::string start = listener->takeHeard();
    // The position must come before Continue, which plays from the position known by then.
    EXPECT_LT(start.find(": f2 04 00"), start.find(": fb"));
    beat = 1;
    EXPECT_EQ(getTimes(play(120, 1), ": f8"), std::vector{1000.0})
        << "the first clock stands at the position that it told";
    transport->locate(sampleBeat(8), nullptr); // nobody goes elsewhere while it plays
    transport->stop();
    EXPECT_EQ(getTimes(listener->takeHeard(), ": fc").size(), 1u);
}

TEST_F(ZKMidiClockSenderTest, LeavesMachinesAloneWhileASongIsExported) {
    const ZKRef<ZKMTCSender> timeCode = ZKNew<ZKMTCSender>();
    // Both senders share the listener, so the one check for silence holds for clocks and time
    // code.
    ZKMidiConnection::connect(timeCode, listener);
    transport->setClientMode(ZKAudioTimeManager::Exporting);
    transport->locate(sampleBeat(1.03), nullptr);
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    transport->play(ZKAudioTimeManager::Asynchronous);
    transport->beginBuffer(441);
    transport->endBuffer();
    transport->stop();
    // Set back because later tests use the same transport. It comes before the check, so that
    // anything sent by the change would be heard as well.
    transport->setClientMode(ZKAudioTimeManager::StandAlone);
    EXPECT_EQ(listener->takeHeard(), "");
    timeCode->disconnectAll();
}

TEST_F(ZKMidiClockSenderTest, SendsEachClockOnceAtItsTime) {
    std::string heard;
    // A buffer takes 0.01 seconds, so four beats need 200 buffers at tempo 120, 240 at 100 and 100
    // at 240.
    for (const double tempo : {120.0, 100.0, 240.0})
        heard += play(tempo, static_cast<int32_t>(24000 / tempo)); // four beats
    const std::vector<double> times = getTimes(heard, ": f8");
    ASSERT_NEAR(static_cast<double>(times.size()), 3 * 96, 1);
    for (size_t clock = 0; clock < times.size(); ++clock) {
        const double beats = static_cast<double>(clock) / 24;
        // The tempo changes after 2 and after 4.4 seconds. Clock 120 is beat 5, one beat into the
        // second part, and so due at 2.6 seconds.
        const double seconds = beats < 4 ? beats * 0.5 : beats < 8 ? 2 + (beats - 4) * 0.6 : 4.4 + (beats - 8) * 0.25;
        ASSERT_NEAR(times[clock], 1000 + seconds, 1e-5) << clock;
    }
}

TEST_F(ZKMidiClockSenderTest, KeepsItsOrderWhereTheSoundCardWasHeldUp) {
    std::string heard = play(300, 10);
    for (int32_t buffer = 0; buffer < 20; ++buffer) { // they come all at once
        heard += play(300, 1);
        // play() has added 0.01, so the system time moves by 1 ms while the song moves by 10.
        // Clocks reckoned from each buffer alone would overlap with those before.
        timeStamp->setSystemTime(timeStamp->getSystemTime() - 0.009);
    }
    heard += play(300, 10);
    EXPECT_TRUE(std::ranges::is_sorted(getTimes(heard, ": f8"))) << heard;
    EXPECT_NEAR(getTimes(heard, ": f8").back(), timeStamp->getSystemTime(), 0.01) << "and is soon in time";
}

TEST_F(ZKMidiClockSenderTest, GoesAlongWhenTheSongJumps) {
    play(120, 100);
    beat = 100;
    // 100 buffers at 120 are two beats or 48 clocks. The 98 beats skipped from 2 to 100 must not
    // be sent.
    EXPECT_NEAR(static_cast<double>(getTimes(play(120, 100), ": f8").size()), 48, 1) << "it does not catch up";
    beat = 4;
    sender->relocate(4);
    const std::string heard = listener->takeHeard();
    // 200 buffers have passed, hence the time 1002. Beat 4 is 16 sixteenths, or 10 in hexadecimal.
    EXPECT_EQ(heard, "1002: fc\n1002: f2 10 00\n1002: fb\n");
    EXPECT_NEAR(static_cast<double>(getTimes(play(120, 100), ": f8").size()), 48, 1);
    // What the first ten buffers at tempo 0 send is not examined. After them nothing may come, as
    // the beat does not move.
    play(0, 10);
    EXPECT_EQ(play(0, 10), "");
}

TEST_F(ZKMidiClockSenderTest, TakesTheOthersAlongWhenTheSongWasWound) {
    for (const double target : {1.1, 50.1}) {
        play(120, 150);
        beat = target;
        const double time = timeStamp->getSystemTime();
        const std::string heard = play(120, 50);
        // The next sixteenth is told, where the others can join in: 1.1 leads to 5, which is beat
        // 1.25, and 50.1 to 201, sent as 49 and 01 because the lower seven bits come first.
        const char* const position = target < 2 ? ": f2 05 00" : ": f2 49 01";
        EXPECT_LT(heard.find(": fc"), heard.find(position));
        EXPECT_LT(heard.find(position), heard.find(": fb"));
        EXPECT_NEAR(getTimes(heard, position).at(0), time, 1e-5) << heard;
        // The song reaches that sixteenth 0.15 beats after the jump, and at 120 a beat takes half
        // a second.
        EXPECT_NEAR(getTimes(heard, ": f8").at(0), time + 0.15 / 2, 1e-5) << "when the song is there";
    }
    beat = -2; // before the first bar
    // 90 buffers lead from beat -2 to -0.2, so the first clock, at beat 0, is not yet due.
    const std::string heard = play(120, 90);
    EXPECT_EQ(getTimes(heard, ": f2 00 00").size(), 1U);
    EXPECT_EQ(getTimes(heard, ": f8").size(), 0U);
}

TEST_F(ZKMidiClockSenderTest, IsFollowedByAReceiver) {
    const ZKRef<ZKMidiClockReceiver> receiver = ZKNew<ZKMidiClockReceiver>();
    ZKMidiConnection::connect(sender, receiver);
    transport->play(ZKAudioTimeManager::Asynchronous); // tells it to start
    // Each turn lasts 2.4 seconds and is 2 beats a minute faster, from 100 up to 130.
    for (int32_t bar = 0; bar < 16; ++bar)
        play(100 + bar * 2, 240);
    EXPECT_NEAR(receiver->getBeatForSystemTime(timeStamp->getSystemTime()), beat, 0.01);
}

TEST_F(ZKMidiClockSenderTest, TouchesNoMemoryInABuffer) {
    // Without the listener, what it does with a message is not counted. The ten buffers before the
    // count take up whatever is needed once.
    sender->disconnectAll();
    play(120, 10);
    const SampleAllocations allocations;
    for (int32_t buffer = 0; buffer < 1000; ++buffer) {
        timeStamp->setBeat(buffer * 0.02);
        sender->timeManagerWillProcessBuffer(leader, 441);
    }
    sender->relocate(4);
    EXPECT_EQ(allocations.getCount(), 0);
}

} // namespace
