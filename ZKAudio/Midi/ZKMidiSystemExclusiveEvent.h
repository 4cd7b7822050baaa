#pragma once

#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKAudio/Processing/ZKSmpteTime.h"

#include <vector>

/// A system-exclusive message of any length, with its first byte F0 and its last byte F7.
class ZKMidiSystemExclusiveEvent : public ZKMidiEvent {
    ZK_OBJECT(ZKMidiSystemExclusiveEvent, ZKMidiEvent)
public:
    bool isSystemExclusive() override { return true; }
    int32_t getLength() override { return static_cast<int32_t>(_data.size()); }
    const uint8_t* getBytes() override { return _data.data(); }

    void setData(const void* bytes, int32_t length);

    /// Makes this the message with which MIDI time code jumps to a position.
    void setFullFrameTime(ZKSmpteTime time);
    bool isFullFrameMessage() const;
    /// All zero for any other message.
    ZKSmpteTime getFullFrameTime() const;

private:
    std::vector<uint8_t> _data;
};

/// Writes the two bytes of one of the eight messages (0 to 7) by which MIDI time code tells a position piece by piece.
void ZKMidiMakeQuarterFrame(uint8_t* buffer, int32_t piece, ZKSmpteTime time);
