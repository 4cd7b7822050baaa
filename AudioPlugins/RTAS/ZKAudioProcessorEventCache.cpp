/*
 * Turns the MIDI packets of a host into event objects that were made beforehand. `put` fills the
 * next free slot, and `takeEvents` lists the filled slots and frees them for the next buffer. The
 * listed events are the slots themselves, so they have to be used before the next `put` overwrites
 * them.
 */
#include "AudioPlugins/RTAS/ZKAudioProcessorEventCache.h"

#include "ZKAudio/Midi/ZKMidiPlaces.h"
#include "ZKAudio/Processing/ZKAudioProcessorEvent.h"
#include "ZKFoundation/Collections/ZKList.h"

#include <algorithm>

ZKAudioProcessorEventCache::ZKAudioProcessorEventCache(int32_t capacity) : _list(ZKNew<ZKList>()) {
    _list->setCapacity(capacity);
    for (int32_t index = 0; index < capacity; ++index) {
        _events.push_back(ZKNew<ZKAudioProcessorEvent>());
        _events.back()->setMidiEvent(ZKNew<ZKMidiEvent>(), 0);
    }
}

ZKAudioProcessorEventCache::~ZKAudioProcessorEventCache() = default;

void ZKAudioProcessorEventCache::put(const PlugInMidiPacket& packet, int32_t frameOffset) noexcept {
    const int32_t length = std::min<int32_t>(packet.length, sizeof packet.bytes);
    const auto isData = [](uint8_t byte) { return byte < 0x80; };
    // Bytes 90 3C 64 pass. A message that lacks its status byte, or has a second one among its
    // data, is dropped.
    if (length < 1 || isData(packet.bytes[0]) || !std::all_of(packet.bytes + 1, packet.bytes + length, isData))
        return;
    const auto capacity = static_cast<int32_t>(_events.size());
    if (_count == capacity)
        return;
    ZKAudioProcessorEvent* event = _events[static_cast<size_t>(_count)];
    ZKMidiEvent* message = event->getMidiEvent();
    message->setBytes(packet.bytes[0], length > 1 ? packet.bytes[1] : 0, length > 2 ? packet.bytes[2] : 0);
    event->setMidiEvent(message, frameOffset);
    // The slot is already filled, but without a place it isn't counted, and the next message
    // overwrites it.
    if (ZKMidiFindsPlace(*message, _count, capacity))
        ++_count;
}

ZKList* ZKAudioProcessorEventCache::takeEvents() {
    _list->removeAllObjects();
    for (int32_t index = 0; index < _count; ++index)
        _list->addObject(_events[static_cast<size_t>(index)]);
    _count = 0;
    return _list;
}
