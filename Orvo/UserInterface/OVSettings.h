#pragma once

#include "ZKFoundation/System/ZKSetting.h"

/// The user's settings for the instrument's panel.
namespace OVSettings {

inline constexpr ZKSetting<bool> selectsPlayedPhrase{"OVAutoselectArrangements", false};
/// An item of its menu; the first value is 0 dB.
inline constexpr auto auditionGain = ZKSetting<int32_t>{"auditionGainPopupKey", 3}.within(0, 5);
inline constexpr auto browserDisplayMode = ZKSetting<int32_t>{"OVDefaultBrowserDisplayMode", 0}.within(0, 2);

inline constexpr ZKSetting<bool> exportsQuantizedNotes{"midiExportQuantized", false};
inline constexpr ZKSetting<bool> exportsPitchBend{"midiExportPitchBend", false};
inline constexpr ZKSetting<int32_t> exportedPitchBendRange{"midiExportPitchBendRange", 2}; ///< semitones

} // namespace OVSettings
