/*
 * Holds MIDI events as a list or as a byte stream, and makes one form from the other on demand.
 * The setters store one form and drop the other; getEvents and getData then fill the gap by decode
 * or encode and keep the result. Decoding starts from the running status that was set on the
 * packet, so a stream may begin with data bytes. The packets that switch off all notes get both
 * forms as they are made.
 */
#include "ZKAudio/Midi/ZKMidiEventPacket.h"

#include "ZKAudio/Midi/ZKMidiComponent.h"
#include "ZKAudio/Midi/ZKMidiSystemExclusiveEvent.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Values/ZKData.h"

#include <span>

ZK_DESCRIBE(ZKMidiEventPacket);

namespace {

bool isStatusByte(uint8_t byte) { return byte & 0x80; }

void addEvent(ZKList* events, uint8_t status, uint8_t data1, uint8_t data2) {
    const ZKRef<ZKMidiEvent> event = ZKNew<ZKMidiEvent>();
    event->setBytes(status, data1, data2);
    events->addObject(event);
}

// The bytes must not be empty, since the last one is looked at; decode has seen a first byte
// before it comes here. Data that does not end with 0xF7 is only logged and still becomes one
// event as a whole.
void addSystemExclusiveEvent(ZKList* events, std::span<const uint8_t> bytes) {
    if (bytes.back() != ZKMidiEvent::EndOfSystemExclusive)
        ZKLog("ZKMidiEventPacket inconsistency. If a packet contains system exclusive data, it should only one single "
              "event which is wrapping the whole data at once.");
    const ZKRef<ZKMidiSystemExclusiveEvent> event = ZKNew<ZKMidiSystemExclusiveEvent>();
    event->setData(bytes.data(), static_cast<int32_t>(bytes.size()));
    events->addObject(event);
}

// What belongs to no message is passed over.
void addEvents(ZKList* events, std::span<const uint8_t> bytes, uint8_t status) {
    for (size_t next = 0; next < bytes.size();) {
        const uint8_t byte = bytes[next++];
        if (isStatusByte(byte)) {
            // The status stays in force for all data bytes up to the next status byte: 90 3C 40 3E
            // 40 gives two note ons. After a status with count -1, such as 0xF0 in the middle of a
            // stream, the data bytes are passed over.
            status = byte;
            // Such a message has no data byte that could complete it, so it is added at once.
            if (ZKMidiGetDataByteCount(status) == 0)
                addEvent(events, status, 0, 0);
        } else if (ZKMidiGetDataByteCount(status) == 1) {
            addEvent(events, status, byte, 0);
        } else if (ZKMidiGetDataByteCount(status) == 2 && next < bytes.size() && !isStatusByte(bytes[next])) {
            // The second byte is taken only if it is there and is data. Otherwise the first one is
            // dropped, and a status byte in its place is left for the next round.
            addEvent(events, status, byte, bytes[next++]);
        }
    }
}

// Empty data gives an empty list, not null, so getEvents does not decode it again at each call.
ZKRef<ZKList> decode(ZKData* data, int32_t runningStatus) {
    const ZKRef<ZKList> events = ZKNew<ZKList>();
    const ZKLockedBytes locked(data);
    const std::span<const uint8_t> bytes(locked.data(), locked.size());
    // Only the first byte is asked: a packet that begins with 0xF0 is taken as one single event up
    // to its end.
    if (!bytes.empty() && bytes.front() == ZKMidiEvent::SystemExclusive)
        addSystemExclusiveEvent(events, bytes);
    else
        addEvents(events, bytes, static_cast<uint8_t>(runningStatus));
    return events;
}

// Running status is not used for writing: two note ons on one channel take six bytes, each with
// its own status byte.
ZKRef<ZKData> encode(ZKList* events) {
    const ZKRef<ZKData> data = ZKNew<ZKData>();
    for (ZKMidiEvent* event : ZKEach<ZKMidiEvent>(events))
        data->appendBytes(event->getBytes(), event->getLength());
    return data;
}

} // namespace

ZKMidiEventPacket* ZKMidiEventPacket::createWithEvents(ZKList* events, double timeStamp) {
    ZKRef<ZKMidiEventPacket> packet = ZKNew<ZKMidiEventPacket>();
    packet->setEvents(events, timeStamp);
    return packet.autorelease();
}

ZKMidiEventPacket* ZKMidiEventPacket::createWithEvent(ZKMidiEvent* event, double timeStamp) {
    ZKRef<ZKMidiEventPacket> packet = ZKNew<ZKMidiEventPacket>();
    packet->setEvent(event, timeStamp);
    return packet.autorelease();
}

// The channel is joined to the status by or, so it must be 0 to 15: for channel 2 each of the 128
// events has status 0x82.
ZKRef<ZKMidiEventPacket> ZKMidiEventPacket::newAllNotesOffPacket(uint8_t channel) {
    const ZKRef<ZKList> events = ZKNew<ZKList>();
    for (uint8_t note = 0; note < 128; ++note)
        addEvent(events, ZKMidiEvent::NoteOff | channel, note, 0);
    const ZKRef<ZKMidiEventPacket> packet = ZKNew<ZKMidiEventPacket>();
    packet->setEvents(events);
    packet->getData(); // now, while no other thread has it
    packet->_isPermanent = true;
    return packet;
}

ZKMidiEventPacket* ZKMidiEventPacket::getAllNotesOffPacket(int32_t channel) {
    // All sixteen packets are made at the first call, and C++ lets other threads wait until that
    // is done. The channel is the index in the list.
    static ZKList* const packets = [] {
        ZKList* all = ZKNew<ZKList>().detach();
        for (uint8_t number = 0; number < 16; ++number)
            all->addObject(newAllNotesOffPacket(number));
        return all;
    }();
    return packets->getObjectAtIndex<ZKMidiEventPacket>(channel);
}

ZKRef<ZKMidiEventPacket> ZKMidiEventPacket::createAllNotesOffPacket(int32_t channel) {
    ZKRef<ZKMidiEventPacket> packet = ZKNew<ZKMidiEventPacket>();
    // The event list is the shared packet's own, so it must not be changed through this packet
    // either. Time stamp and bytes belong to the new packet alone.
    packet->setEvents(getAllNotesOffPacket(channel)->getEvents());
    packet->getData();
    packet->_isPermanent = true;
    return packet;
}

void ZKMidiEventPacket::setEvents(ZKList* events) {
    _events = events;
    // Bytes kept from former events would otherwise still be answered by getData. The time stamp
    // stays as it is.
    _data = nullptr;
}

void ZKMidiEventPacket::setEvents(ZKList* events, double timeStamp) {
    setEvents(events);
    _timeStamp = timeStamp;
}

void ZKMidiEventPacket::setEvent(ZKMidiEvent* event) {
    const ZKRef<ZKList> events = ZKNew<ZKList>();
    events->addObject(event);
    setEvents(events);
}

void ZKMidiEventPacket::setEvent(ZKMidiEvent* event, double timeStamp) {
    setEvent(event);
    _timeStamp = timeStamp;
}

void ZKMidiEventPacket::setData(ZKData* data, double timeStamp) {
    _data = data;
    _events = nullptr;
    _timeStamp = timeStamp;
}

void ZKMidiEventPacket::setBytes(const void* bytes, int32_t length) {
    setData(ZKData::createWithBytes(bytes, length), _timeStamp);
}

void ZKMidiEventPacket::appendByte(uint8_t byte) {
    // Events decoded before this byte came no longer match the stream; getEvents has to decode it
    // anew.
    _events = nullptr;
    if (!_data)
        _data = ZKNew<ZKData>();
    _data->appendBytes(&byte, 1);
}

// The running status counts only when the bytes are decoded, and the result is kept. It must
// therefore be set before the first call after setData.
ZKList* ZKMidiEventPacket::getEvents() {
    if (!_events && _data)
        _events = decode(_data, _runningStatus);
    return _events;
}

ZKData* ZKMidiEventPacket::getData() {
    if (!_data && _events)
        _data = encode(_events);
    return _data;
}

int32_t ZKMidiEventPacket::getRunningStatus() {
    if (!_data)
        return _runningStatus;
    const ZKLockedBytes bytes(_data);
    // Searches from the end, since the last status byte is the one in force: 90 3C 40 80 3C 40
    // answers 0x80. If there are only data bytes, the status that was set from outside goes on.
    for (const uint8_t* byte = bytes.end(); byte != bytes.begin();)
        if (isStatusByte(*--byte))
            return *byte;
    return _runningStatus;
}
