/*
 * Copies one packet after another into the same packet object, so that the content stays readable
 * once the sender fills its own again. A permanent packet only lends its event list; the events of
 * others are copied into objects that are kept for each position in the list. Whatever was got
 * after an earlier set() therefore changes with the next one.
 */
#include "ZKAudio/Midi/ZKMidiPacketCopy.h"

#include "ZKAudio/Midi/ZKMidiComponent.h"
#include "ZKAudio/Midi/ZKMidiSystemExclusiveEvent.h"
#include "ZKFoundation/Collections/ZKList.h"

ZKMidiPacketCopy::ZKMidiPacketCopy() : _packet(ZKNew<ZKMidiEventPacket>()), _list(ZKNew<ZKList>()) {
    _list->setCapacity(1);
    _events.push_back({.message = ZKNew<ZKMidiEvent>()});
}

void ZKMidiPacketCopy::set(ZKMidiEventPacket* packet) {
    _packet->setEvents(packet->isPermanent() ? packet->getEvents() : copyEvents(packet->getEvents()),
                       packet->getTimeStamp());
    _packet->setSource(packet->getSource());
}

ZKList* ZKMidiPacketCopy::copyEvents(ZKList* events) {
    _list->removeAllObjects();
    for (ZKMidiEvent* event : ZKEach<ZKMidiEvent>(events)) {
        const size_t index = static_cast<size_t>(_list->getCount());
        // Only a packet with more events than any before it makes new objects.
        if (index == _events.size())
            _events.push_back({.message = ZKNew<ZKMidiEvent>()});
        _list->addObject(_events[index].set(event));
    }
    return _list;
}

ZKMidiEvent* ZKMidiPacketCopy::Event::set(ZKMidiEvent* event) {
    const uint8_t* bytes = event->getBytes();
    if (!event->isSystemExclusive()) {
        message->setBytes(bytes[0], bytes[1], bytes[2]);
        return message;
    }
    if (!exclusive)
        exclusive = ZKNew<ZKMidiSystemExclusiveEvent>();
    exclusive->setData(bytes, event->getLength());
    return exclusive;
}
