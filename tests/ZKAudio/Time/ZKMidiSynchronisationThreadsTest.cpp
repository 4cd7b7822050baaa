/*
 * Runs a clock receiver and a time code receiver on three threads at once: one delivers messages,
 * one asks for positions as a sound buffer would, and the main thread executes requests and turns
 * recording on and off. It expects no values, so it fails by crashing, hanging or through a tool
 * that watches threads. The flag isDone, set when the machine has played 100 turns, ends the other
 * two loops.
 */
#include "SampleTransport.h"

#include <gtest/gtest.h>
#include <thread>

namespace {

// Another machine starts and stops again and again: one thread hears it, one fills buffers, and the main thread follows
// and writes down its tempo.
TEST(ZKMidiSynchronisationThreads, FollowAMachineOnThreeThreads) {
    ZKPoolScope pool;
    ZKAudioTimeManager* transport = ZKAudioTimeManager::getDefaultTimeManager();
    const ZKRef<ZKMidiClockReceiver> clock = ZKNew<ZKMidiClockReceiver>();
    const ZKRef<ZKMTCReceiver> timeCode = ZKNew<ZKMTCReceiver>();
    std::atomic<bool> isDone{false};

    std::thread machine([&] {
        ZKEnter([&] {
            // One event and one packet serve for all messages and are changed in place between
            // them.
            const ZKRef<ZKMidiEvent> event = ZKNew<ZKMidiEvent>();
            const ZKRef<ZKMidiEventPacket> packet = ZKMidiEventPacket::createWithEvent(event, 0);
            const auto send = [&](uint8_t status, uint8_t data, double time) {
                event->setBytes(status, data, 0);
                packet->setTimeStamp(time);
                clock->receivePacket(packet);
                timeCode->receivePacket(packet);
            };
            for (int32_t turn = 0; turn < 100; ++turn) {
                send(ZKMidiEvent::Start, 0, turn);
                for (int32_t count = 0; count < 80; ++count) {
                    const double time = turn + count * 0.01;
                    send(ZKMidiEvent::Clock, 0, time);
                    // The piece number stands in the upper four bits and the digit is 0: count 10
                    // gives piece 2.
                    send(ZKMidiEvent::QuarterFrame, static_cast<uint8_t>((count & 7) << 4), time);
                }
                send(ZKMidiEvent::Stop, 0, turn + 0.9);
                std::this_thread::yield();
            }
        });
        isDone = true;
    });
    std::thread audio([&] {
        ZKEnter([&] {
            for (int32_t buffer = 0; !isDone; ++buffer) {
                clock->getBeatForSystemTime(buffer);
                timeCode->getSongTimeForSystemTime(buffer);
                if (buffer % 100 == 0)
                    timeCode->startFollowing();
            }
        });
    });
    for (int32_t turn = 0; !isDone; ++turn) {
        // A pool for each turn, so that autoreleased objects do not pile up.
        ZKPoolScope following;
        clock->setRecordsTimeStamps(turn % 8 < 6);
        transport->executeRequests();
        timeCode->stopFollowing();
        clock->getRecordedTimeStamps();
        std::this_thread::yield();
    }
    machine.join();
    audio.join();
    // Requests may remain from the last messages; the shared transport must not keep them or play
    // on.
    transport->executeRequests();
    transport->stop();
}

} // namespace
