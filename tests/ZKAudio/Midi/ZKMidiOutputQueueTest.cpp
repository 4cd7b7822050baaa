/*
 * Puts timed MIDI messages into an output queue and checks which come out, when and in what order.
 * One event and one packet carry them all, so the queue has to keep its own copy of what it is
 * given. What is due up to a time is collected through a callback, and the time that the queue
 * returns is that of the next message waiting. Overload, lateness and closing are where messages
 * may be left out or added.
 */
#include "ZKAudio/Midi/ZKMidiOutputQueue.h"

#include "SampleMidiDevices.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

class ZKMidiOutputQueueTest : public testing::Test {
protected:
    using Message = std::vector<uint8_t>;

    void put(double time, uint8_t status, uint8_t data1, uint8_t data2) {
        event->setBytes(status, data1, data2);
        packet->setTimeStamp(time);
        queue.put(packet);
    }
    // Splits the index into two data bytes, the low seven bits first, so that the bends differ:
    // index 1499 gives 91 and 11.
    void putPitchBends(double time, int32_t count) {
        for (int32_t index = 0; index < count; ++index)
            put(time, 0xE0, static_cast<uint8_t>(index & 0x7F), static_cast<uint8_t>(index >> 7));
    }
    std::vector<Message> takeUntil(double time) {
        std::vector<Message> messages;
        nextTime = queue.sendUntil(
            time, [&](std::span<const uint8_t> bytes) { messages.emplace_back(bytes.begin(), bytes.end()); });
        return messages;
    }

    ZKPoolScope pool;
    const ZKRef<ZKMidiEvent> event = ZKNew<ZKMidiEvent>();
    const ZKRef<ZKMidiEventPacket> packet = ZKMidiEventPacket::createWithEvent(event, 0);
    ZKMidiOutputQueue queue;
    double nextTime = 0;
};

TEST_F(ZKMidiOutputQueueTest, KeepsWhateverIsTakenOverInTime) {
    constexpr int32_t noteCount = 5000;
    for (int32_t note = 0; note < noteCount; ++note) {
        put(5, 0x90, static_cast<uint8_t>(note & 0x7F), 100);
        put(6, 0x80, static_cast<uint8_t>(note & 0x7F), 0);
        // Nothing is due at 0, so this sends nothing but lets the queue take over what has come
        // in, at most 2000 messages at a time.
        if (note % 1000 == 0)
            takeUntil(0);
    }
    EXPECT_EQ(takeUntil(5).size(), noteCount);
    EXPECT_EQ(nextTime, 6);
    EXPECT_EQ(takeUntil(6).size(), noteCount);
}

TEST_F(ZKMidiOutputQueueTest, EndsNotesWhoseEndWasLost) {
    put(5, 0x93, 60, 100);
    EXPECT_THAT(takeUntil(1), ElementsAre());
    // A note-on with velocity 0 ends the note. It gets lost in the flood of bends, so the queue
    // adds an end of its own, 0x83, right after the beginning.
    put(5.5, 0x93, 60, 0);
    putPitchBends(9, ZKMidiOutputQueue::capacity + 10);
    EXPECT_THAT(takeUntil(5), ElementsAre(Message{0x93, 60, 100}, Message{0x83, 60, 64})) << "not before it begins";
}

TEST_F(ZKMidiOutputQueueTest, EndsWhatItHasBegunWhenTheDeviceIsLeft) {
    put(5, 0x90, 60, 100);
    takeUntil(5);
    // The note-on and the clock are left out when the queue finishes, as they would start
    // something new or come too late to be of use.
    for (const uint8_t status : {0x90, 0x80, 0xE0, 0xF8, 0xFC})
        put(6, status, 60, 64);
    std::vector<uint8_t> sent;
    queue.finish([&](std::span<const uint8_t> bytes) { sent.push_back(bytes.front()); });
    EXPECT_THAT(sent, ElementsAre(0x80, 0xE0, 0xFC));
    EXPECT_THAT(takeUntil(9), ElementsAre());
}

TEST_F(ZKMidiOutputQueueTest, SkipsPositionsOfControllersWhenItIsLate) {
    put(1, 0x90, 60, 100);
    put(1, 0xB0, 1, 5);
    put(1, 0xB0, 6, 10); // which enters a value for what was chosen before
    putPitchBends(1, 1500);
    put(1, 0xB0, 6, 11);
    put(1, 0xB0, 1, 6);
    // Not due at 1, so it must not displace the 6 before it, whereas that 6 does displace the 5.
    put(2, 0xB0, 1, 7);
    put(1, 0x80, 60, 0);
    EXPECT_THAT(takeUntil(1),
                ElementsAre(Message{0x90, 60, 100}, Message{0xB0, 6, 10}, Message{0xE0, 1499 & 0x7F, 1499 >> 7},
                            Message{0xB0, 6, 11}, Message{0xB0, 1, 6}, Message{0x80, 60, 0}));
    EXPECT_THAT(takeUntil(2), ElementsAre(Message{0xB0, 1, 7}));
}

} // namespace
