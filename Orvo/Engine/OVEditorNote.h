#pragma once

#include "ZKAudio/Midi/ZKMidiEvent.h"

/// A key that the user presses in an editor of the instrument, or lets go there. Unlike what the host sends, it belongs
/// to no song.
class OVEditorNote : public ZKMidiEvent {
    ZK_OBJECT(OVEditorNote, ZKMidiEvent)
public:
    /// A velocity of 0 lets the key go.
    static ZKRef<OVEditorNote> create(int32_t key, int32_t velocity);
};
