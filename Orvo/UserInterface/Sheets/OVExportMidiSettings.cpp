#include "Orvo/UserInterface/Sheets/OVExportMidiSettings.h"

#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>

ZK_DESCRIBE(OVExportMidiSettings)
    .field<&OVExportMidiSettings::_quantized>("_quantized")
    .field<&OVExportMidiSettings::_usePitchBend>("_usePitchBend")
    .field<&OVExportMidiSettings::_pitchBendRange>("_pitchBendRange")
    .method<&OVExportMidiSettings::setPitchBendRange>("setPitchBendRange");

namespace {

ZKString* getQuantizedKey() { return "midiExportQuantized"_zk; }
ZKString* getPitchBendKey() { return "midiExportPitchBend"_zk; }
ZKString* getPitchBendRangeKey() { return "midiExportPitchBendRange"_zk; }

} // namespace

void OVExportMidiSettings::setPitchBendRange(int32_t range) { _pitchBendRange = std::clamp(range, 1, 24); }

void OVExportMidiSettings::readFromPreferences() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    if (!preferences)
        return;
    if (preferences->getObjectForKey(getQuantizedKey()))
        _quantized = preferences->getBoolForKey(getQuantizedKey());
    if (preferences->getObjectForKey(getPitchBendKey()))
        _usePitchBend = preferences->getBoolForKey(getPitchBendKey());
    if (preferences->getObjectForKey(getPitchBendRangeKey()))
        setPitchBendRange(preferences->getIntForKey(getPitchBendRangeKey()));
}

void OVExportMidiSettings::writeToPreferences() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    if (!preferences)
        return;
    preferences->setObjectForKey(ZKNumber::createWithBool(_quantized), getQuantizedKey());
    preferences->setObjectForKey(ZKNumber::createWithBool(_usePitchBend), getPitchBendKey());
    preferences->setObjectForKey(ZKNumber::createWithInt(_pitchBendRange), getPitchBendRangeKey());
    preferences->save();
}
