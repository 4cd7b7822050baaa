#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

class ZKMidiComponent;
class ZKMidiEvent;

/// What travels from one MIDI component to the next: events of one moment, as objects or as the bytes of a MIDI stream.
/// Each form is made from the other when somebody first asks for it.
///
/// A packet is its sender's, who may use it again when it has been sent. Whoever keeps it longer, or hands it to
/// another thread, keeps a copy (see ZKMidiPacketCopy).
class ZKMidiEventPacket : public ZKObject {
    ZK_OBJECT(ZKMidiEventPacket, ZKObject)
public:
    static ZKMidiEventPacket* createWithEvents(ZKList* events, double timeStamp);
    static ZKMidiEventPacket* createWithEvent(ZKMidiEvent* event, double timeStamp);
    /// Switches off every note of the channel (0 to 15). Shared by all: nobody changes it.
    static ZKMidiEventPacket* getAllNotesOffPacket(int32_t channel);
    /// The same for one sender alone, who gives it a time.
    static ZKRef<ZKMidiEventPacket> createAllNotesOffPacket(int32_t channel);

    void setEvents(ZKList* events);
    void setEvents(ZKList* events, double timeStamp);
    void setEvent(ZKMidiEvent* event);
    void setEvent(ZKMidiEvent* event, double timeStamp);
    void setData(ZKData* data, double timeStamp);
    void setBytes(const void* bytes, int32_t length);
    void appendByte(uint8_t byte);

    /// Both answer null for a packet without content.
    ZKList* getEvents();
    ZKData* getData();

    /// In seconds; those who send and receive agree since when.
    void setTimeStamp(double timeStamp) { _timeStamp = timeStamp; }
    double getTimeStamp() const { return _timeStamp; }

    /// The status byte for which data bytes at the start are meant: that of the source's last packet.
    void setRunningStatus(int32_t status) { _runningStatus = status; }
    /// The status byte in force at the end, from which the source's next packet goes on; 0 for none.
    int32_t getRunningStatus();

    /// The component that the packet comes from, or null.
    void setSource(ZKMidiComponent* source) { _source = source; }
    ZKMidiComponent* getSource() const { return _source; }

    /// True for packets that switch off all notes, whose events nobody ever changes or frees.
    bool isPermanent() const { return _isPermanent; }

private:
    static ZKRef<ZKMidiEventPacket> newAllNotesOffPacket(uint8_t channel);

    ZKRef<ZKList> _events;
    ZKRef<ZKData> _data;
    double _timeStamp = 0;
    int32_t _runningStatus = 0;
    ZKRef<ZKMidiComponent> _source;
    bool _isPermanent = false;
};
