#pragma once

#include "ZKAudio/Midi/ZKMidiEventPacket.h"

#include <vector>

class ZKMidiSystemExclusiveEvent;

/// A packet that takes on the content of one packet after the other, for those who keep packets that their senders use
/// again. The first event is made beforehand: more at once come only from threads that may allocate, but for the
/// packets that are permanent.
class ZKMidiPacketCopy {
public:
    ZKMidiPacketCopy();

    void set(ZKMidiEventPacket* packet);
    ZKMidiEventPacket* getPacket() const { return _packet; }

private:
    struct Event {
        ZKMidiEvent* set(ZKMidiEvent* event);

        ZKRef<ZKMidiEvent> message;
        ZKRef<ZKMidiSystemExclusiveEvent> exclusive; ///< null until there is one
    };

    ZKList* copyEvents(ZKList* events);

    ZKRef<ZKMidiEventPacket> _packet;
    ZKRef<ZKList> _list;
    std::vector<Event> _events;
};
