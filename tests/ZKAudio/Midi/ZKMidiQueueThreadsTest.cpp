/*
 * Puts a MIDI queue under load from real threads. In the first test three senders push numbered
 * packets through one component, while a fourth thread pops them, counts them per channel and
 * checks their order; the atomic counts also hold back a sender that runs too far ahead. In the
 * second, one thread keeps sending to the active senders while the other connects and disconnects
 * queues.
 */
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKAudio/SampleAllocations.h"

#include <array>
#include <gtest/gtest.h>
#include <thread>

namespace {

constexpr int32_t senderCount = 3;
constexpr int32_t packetCount = 20000;

// Sends notes on its own channel, with their numbers as times, in one packet that it uses again and again.
void sendNotes(ZKMidiComponent* component, int32_t channel, std::atomic<int32_t>& takenCount) {
    ZKPoolScope pool;
    const ZKRef<ZKMidiEventPacket> packet = ZKNew<ZKMidiEventPacket>();
    packet->setEvent(ZKMidiEvent::createNoteOn(channel, 60, 100));
    component->sendPacket(packet);
    // The first packet goes out before the counting starts, so what a first sending may set up
    // does not count as an allocation.
    const SampleAllocations allocations;
    for (int32_t number = 1; number < packetCount; ++number) {
        // With nothing taken yet, number 100 still goes out and 101 waits, which bounds the
        // packets in flight.
        while (number - takenCount > 100)
            std::this_thread::yield();
        // The reader expects each number in turn, so a packet that is already queued must keep its
        // time when this one is changed.
        packet->setTimeStamp(number);
        component->sendPacket(packet);
    }
    EXPECT_EQ(allocations.getCount(), 0);
}

TEST(ZKMidiQueueThreads, TakesPacketsOfSeveralThreadsWithoutAllocating) {
    ZKPoolScope pool;
    const ZKRef<ZKMidiQueue> queue = ZKNew<ZKMidiQueue>();
    const ZKRef<ZKMidiComponent> component = ZKNew<ZKMidiComponent>();
    ZKMidiConnection::connect(component, queue);

    std::array<std::atomic<int32_t>, senderCount> takenCounts{};
    std::vector<std::thread> threads;
    for (int32_t channel = 0; channel < senderCount; ++channel)
        threads.emplace_back([&, channel] {
            ZKEnter([&] { sendNotes(component, channel, takenCounts[static_cast<size_t>(channel)]); });
        });
    threads.emplace_back([&] {
        const SampleAllocations allocations;
        // Runs until all 3 * 20000 = 60000 packets have come.
        for (int32_t remaining = senderCount * packetCount; remaining > 0;) {
            while (ZKMidiEventPacket* packet = queue->popPacket()) {
                ZKMidiEvent* event = packet->getEvents()->getFirstObject<ZKMidiEvent>();
                std::atomic<int32_t>& takenCount = takenCounts[static_cast<size_t>(event->getChannel())];
                EXPECT_EQ(packet->getTimeStamp(), takenCount); // none is lost or overtaken
                ++takenCount;
                --remaining;
            }
        }
        EXPECT_EQ(allocations.getCount(), 0);
    });
    for (std::thread& thread : threads)
        thread.join();
    component->disconnectAll();
}

TEST(ZKMidiQueueThreads, IsConnectedAnewWhilePacketsFlow) {
    ZKPoolScope pool;
    const ZKRef<ZKMidiSender> sender = ZKNew<ZKMidiSender>();
    std::atomic<bool> isDone{false};
    std::atomic<int32_t> bufferCount{0};
    std::thread audio([&] {
        ZKEnter([&] {
            const ZKRef<ZKMidiEventPacket> packet = ZKNew<ZKMidiEventPacket>();
            packet->setEvent(ZKMidiEvent::createNoteOn(0, 60, 100));
            for (; !isDone; ++bufferCount) {
                // Asked for anew in each round, so that a connection made meanwhile is noticed.
                const auto senders = ZKMidiSender::getActiveSenders();
                for (ZKMidiSender* active : *senders)
                    active->sendPacket(packet);
            }
        });
    });
    for (int32_t turn = 0; turn < 100; ++turn) {
        ZKPoolScope editing;
        const ZKRef<ZKMidiQueue> queue = ZKNew<ZKMidiQueue>();
        ZKMidiConnection::connect(sender, queue);
        // A packet proves that the sending thread has seen the new connection before it is cut
        // again.
        while (!queue->popPacket())
            std::this_thread::yield();
        sender->disconnectAll();
    }
    isDone = true;
    audio.join();
}

} // namespace
