#pragma once

#include "ZKAudio/Instruments/ZKPolyMidiInstrumentVoice.h"

class OVInstrument;

/// Plays the phrase of one key for as long as the key is held.
class OVVoice : public ZKPolyMidiInstrumentVoice {
    ZK_OBJECT(OVVoice, ZKPolyMidiInstrumentVoice)
public:
    // -- Audio thread

    /// Stays free when the key has no phrase.
    void startNote(int32_t key, int32_t velocity, int32_t offset) override;
    void kill() override;
    /// Adds the phrase to the outputs.
    void process(float** in, float** out, int32_t frames) override;
};
