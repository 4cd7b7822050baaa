#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// How the notes of a key are written into a MIDI file. The preferences remember it.
class OVExportMidiSettings : public ZKObject {
    ZK_OBJECT(OVExportMidiSettings, ZKObject)
public:
    bool isQuantized() const { return _quantized; }
    void setQuantized(bool isQuantized) { _quantized = isQuantized; }
    bool usesPitchBend() const { return _usePitchBend; }
    /// In semitones, from 1 to 24.
    int32_t getPitchBendRange() const { return _pitchBendRange; }
    void setPitchBendRange(int32_t range);

    void readFromPreferences();
    void writeToPreferences();

private:
    bool _quantized = false;
    bool _usePitchBend = false;
    int32_t _pitchBendRange = 2;
};
