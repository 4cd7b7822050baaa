/*
 * Checks that a packet turns bytes into events and events into bytes, whichever of the two it was
 * given. Both sides are compared as text in hexadecimal, made by toHex() and describeEvents().
 * Much of it is about running status, by which data bytes without a status byte repeat the last
 * one, even across packets.
 */
#include "ZKAudio/Midi/ZKMidiEventPacket.h"

#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gtest/gtest.h>

namespace {

std::string toHex(std::string_view bytes) {
    std::string digits;
    for (char byte : bytes) {
        char two[4];
        // Without the cast a signed char such as 0x90 would be widened to FFFFFF90. The buffer
        // holds two digits, the space and the final zero.
        snprintf(two, sizeof two, "%02X ", static_cast<uint8_t>(byte));
        digits += two;
    }
    return digits;
}

// The bytes of each event.
std::vector<std::string> describeEvents(ZKMidiEventPacket* packet) {
    std::vector<std::string> events;
    for (ZKMidiEvent* event : ZKEach<ZKMidiEvent>(packet->getEvents()))
        events.push_back(
            toHex({reinterpret_cast<const char*>(event->getBytes()), static_cast<size_t>(event->getLength())}));
    return events;
}

TEST(ZKMidiEventPacket, MakesEventsOfBytes) {
    struct Case {
        int32_t statusBefore;
        std::string bytes;
        std::vector<std::string> events;
        int32_t statusAfter;
    };
    // Data bytes take the last status: "C5 07 08" is two program changes. A clock byte, F8,
    // replaces the status too, so the 3C 00 after it belongs to nothing and is dropped. Events
    // that are cut short are left out, but their status is kept.
    for (const Case& each : std::vector<Case>{
             {0, "90 3C 64 3C 00", {"90 3C 64 ", "90 3C 00 "}, 0x90},
             {0x90, "3C 00", {"90 3C 00 "}, 0x90},
             {0x90, "80 3C 00", {"80 3C 00 "}, 0x80},
             {0, "90 3C 64 F8 3C 00", {"90 3C 64 ", "F8 "}, 0xF8},
             {0, "C5 07 08", {"C5 07 ", "C5 08 "}, 0xC5},
             {0, "F2 01 02 F3 05 F1 06", {"F2 01 02 ", "F3 05 ", "F1 06 "}, 0xF1},
             {0, "F0 7E 7F 09 01 F7", {"F0 7E 7F 09 01 F7 "}, 0xF7},
             {0, "90 3C", {}, 0x90},
             {0, "90 3C 80 3D 00", {"80 3D 00 "}, 0x80}, // the first note has no velocity
             {0, "3C 64 F5 01 F7 02", {}, 0xF7},
             {0, "", {}, 0},
         }) {
        SCOPED_TRACE(each.bytes);
        ZKPoolScope pool;
        const ZKRef<ZKMidiEventPacket> packet = ZKNew<ZKMidiEventPacket>();
        // Stands for the end of the packet before; "3C 00" is a whole event after 0x90 and nothing
        // after 0.
        packet->setRunningStatus(each.statusBefore);
        packet->setData(dataOf(fromHex(each.bytes)), 2.5);
        EXPECT_EQ(describeEvents(packet), each.events);
        EXPECT_EQ(packet->getRunningStatus(), each.statusAfter);
        EXPECT_EQ(packet->getTimeStamp(), 2.5);
    }
}

TEST(ZKMidiEventPacket, MakesBytesOfEvents) {
    ZKPoolScope pool;
    const ZKRef<ZKMidiSystemExclusiveEvent> exclusive = ZKNew<ZKMidiSystemExclusiveEvent>();
    exclusive->setData("\xF0\x01\xF7", 3);
    ZKMidiEventPacket* packet = ZKMidiEventPacket::createWithEvents(
        ZKList::createWithObjects(ZKMidiEvent::createNoteOn(1, 60, 100), ZKMidiEvent::createNoteOff(1, 60, 0),
                                  ZKMidiEvent::createWithStatusByte(ZKMidiEvent::Clock), exclusive.get()),
        1);
    // Each event is written with its own status byte, without running status, and the system
    // exclusive bytes go in as they are.
    EXPECT_EQ(toHex(bytesOf(packet->getData())), "91 3C 64 81 3C 00 F8 F0 01 F7 ");
}

TEST(ZKMidiEventPacket, HoldsWhatItWasGivenLast) {
    ZKPoolScope pool;
    const ZKRef<ZKMidiEventPacket> packet = ZKNew<ZKMidiEventPacket>();
    EXPECT_FALSE(packet->getEvents());
    EXPECT_FALSE(packet->getData());

    packet->setEvent(ZKMidiEvent::createNoteOn(0, 60, 100));
    // Asking for the bytes here makes sure that the next setEvent() replaces bytes that were
    // already worked out.
    EXPECT_EQ(toHex(bytesOf(packet->getData())), "90 3C 64 ");
    packet->setEvent(ZKMidiEvent::createNoteOn(0, 61, 100));
    EXPECT_EQ(toHex(bytesOf(packet->getData())), "90 3D 64 ");
    packet->setBytes("\xC0\x01", 2);
    EXPECT_EQ(describeEvents(packet), std::vector<std::string>{"C0 01 "});
    // The single byte goes on with the status C0 and so makes a second event.
    packet->appendByte(2);
    EXPECT_EQ(describeEvents(packet), (std::vector<std::string>{"C0 01 ", "C0 02 "}));
}

TEST(ZKMidiEventPacket, SwitchesEveryNoteOff) {
    ZKPoolScope pool;
    ZKMidiEventPacket* packet = ZKMidiEventPacket::getAllNotesOffPacket(2);
    const std::string bytes = bytesOf(packet->getData());
    // 128 notes of three bytes each; the last one starts at 127 * 3 = 381.
    EXPECT_EQ(bytes.size(), 384u);
    EXPECT_EQ(toHex(bytes.substr(0, 6)), "82 00 00 82 01 00 ");
    EXPECT_EQ(toHex(bytes.substr(381)), "82 7F 00 ");
    // The packet is made once for a channel and then handed out again.
    EXPECT_EQ(packet, ZKMidiEventPacket::getAllNotesOffPacket(2));
}

} // namespace
