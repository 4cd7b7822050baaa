#pragma once

#include "ZKAudio/Midi/ZKMidiEvent.h"

/// Whether the message still comes along where so many of the places for a buffer's messages are taken. The last
/// quarter is for those that end notes: without them notes would hang.
inline bool ZKMidiFindsPlace(const ZKMidiEvent& event, int32_t takenPlaces, int32_t placeCount) {
    constexpr int32_t allNotesOff = 123;
    const bool endsNotes = event.isNoteOff() || (event.getStatus() == ZKMidiEvent::ControlChange &&
                                                 event.getControllerNumber() == allNotesOff);
    return takenPlaces < (endsNotes ? placeCount : placeCount - placeCount / 4);
}
