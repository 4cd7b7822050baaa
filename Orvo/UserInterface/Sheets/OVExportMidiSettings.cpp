/*
 * Holds the choices for a MIDI export and copies them between its fields and the preferences.
 */
#include "Orvo/UserInterface/Sheets/OVExportMidiSettings.h"

#include "Orvo/UserInterface/OVSettings.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>

ZK_DESCRIBE(OVExportMidiSettings)
    .field<&OVExportMidiSettings::_quantized>("_quantized")
    .field<&OVExportMidiSettings::_usePitchBend>("_usePitchBend")
    .field<&OVExportMidiSettings::_pitchBendRange>("_pitchBendRange")
    .method<&OVExportMidiSettings::setPitchBendRange>("setPitchBendRange");

// Values outside the range go to its nearest end: 0 becomes 1 and 30 becomes 24.
void OVExportMidiSettings::setPitchBendRange(int32_t range) { _pitchBendRange = std::clamp(range, 1, 24); }

void OVExportMidiSettings::readFromPreferences() {
    _quantized = OVSettings::exportsQuantizedNotes.get();
    _usePitchBend = OVSettings::exportsPitchBend.get();
    // The setter is used here so that a stored number outside the range is clamped as well.
    setPitchBendRange(OVSettings::exportedPitchBendRange.get());
}

void OVExportMidiSettings::writeToPreferences() {
    OVSettings::exportsQuantizedNotes.set(_quantized);
    OVSettings::exportsPitchBend.set(_usePitchBend);
    OVSettings::exportedPitchBendRange.set(_pitchBendRange);
    // Saved once, after the three values are set.
    if (ZKPreferences* preferences = ZKPreferences::getDefaultPreferences())
        preferences->save();
}
