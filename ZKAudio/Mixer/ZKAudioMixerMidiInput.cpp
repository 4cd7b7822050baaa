/*
 * Turns the MIDI packets of a queue into processor events with a frame in the current buffer.
 * takeEvents fills the list from a pool made in the constructor, and releaseEvents empties it
 * after the buffer, which has to happen before the next takeEvents or the old events would be
 * delivered again.
 */
#include "ZKAudio/Mixer/ZKAudioMixerMidiInput.h"

#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKAudio/Midi/ZKMidiEventPacket.h"
#include "ZKAudio/Processing/ZKAudioProcessorEvent.h"
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>

namespace {

// As many as the queue holds.
constexpr int32_t greatestEventCount = 1024;

} // namespace

ZKAudioMixerMidiInput::ZKAudioMixerMidiInput() : _queue(ZKNew<ZKMidiQueue>()), _events(ZKNew<ZKList>()) {
    // Room for the whole pool, so that adding events later needn't enlarge the list.
    _events->setCapacity(greatestEventCount);
    _allEvents.reserve(greatestEventCount);
    while (_allEvents.size() < greatestEventCount)
        _allEvents.push_back(ZKNew<ZKAudioProcessorEvent>());
}

ZKList* ZKAudioMixerMidiInput::takeEvents(const ZKAudioTimeStamp* timeStamp, double sampleRate,
                                          int32_t frames) noexcept {
    const bool isTimeKnown = timeStamp && timeStamp->isSystemTimeValid();
    while (ZKMidiEventPacket* packet = _queue->popPacket()) {
        const double seconds = isTimeKnown ? packet->getTimeStamp() - timeStamp->getSystemTime() : 0;
        // At 48000 Hz and 512 frames, a packet 0.005 seconds after the buffer's start gets frame
        // 240, one 0.02 seconds after it gets 511 instead of 960, and a late one gets 0. The inner
        // max keeps the upper bound from falling below 0 when there are no frames.
        const int32_t frame = std::clamp(ZKTruncate(seconds * sampleRate), 0, std::max(frames - 1, 0));
        for (ZKMidiEvent* event : ZKEach<ZKMidiEvent>(packet->getEvents()))
            addEvent(event, frame);
    }
    return _events;
}

void ZKAudioMixerMidiInput::addEvent(ZKMidiEvent* event, int32_t frame) noexcept {
    // Events beyond the pool are lost, as their packet has already left the queue.
    if (_events->getCount() == greatestEventCount)
        return;
    // The list's count is also the index of the next free pool event.
    ZKAudioProcessorEvent* processorEvent = _allEvents[static_cast<size_t>(_events->getCount())];
    processorEvent->setMidiEvent(event, frame);
    _events->addObject(processorEvent);
}

void ZKAudioMixerMidiInput::dropEvents() noexcept {
    while (_queue->popPacket()) {
    }
}

void ZKAudioMixerMidiInput::releaseEvents() noexcept {
    // Cleared before the list is emptied, because the list tells which pool events were used.
    for (ZKAudioProcessorEvent* event : ZKEach<ZKAudioProcessorEvent>(_events))
        event->clear();
    _events->removeAllObjects();
}
