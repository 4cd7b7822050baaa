#pragma once

#include "ZKAudio/Midi/ZKMidiQueue.h"

#include <vector>

class ZKAudioProcessorEvent;
class ZKAudioTimeStamp;

/// Brings the notes of an instrument track from its MIDI queue to its instrument. All events are made beforehand.
class ZKAudioMixerMidiInput {
public:
    ZKAudioMixerMidiInput();

    ZKMidiQueue* getQueue() const { return _queue; }

    /// Audio thread: the events that have come, for the buffer that sounds at this time. A note whose frame is not in
    /// the buffer gets the nearest one. The time stamp may be null.
    ZKList* takeEvents(const ZKAudioTimeStamp* timeStamp, double sampleRate, int32_t frames) noexcept;
    /// Audio thread: after the buffer. The queue uses its events again.
    void releaseEvents() noexcept;
    /// Audio thread: forgets what has come since.
    void dropEvents() noexcept;

private:
    void addEvent(ZKMidiEvent* event, int32_t frame) noexcept;

    ZKRef<ZKMidiQueue> _queue;
    ZKRef<ZKList> _events;
    std::vector<ZKRef<ZKAudioProcessorEvent>> _allEvents;
};
