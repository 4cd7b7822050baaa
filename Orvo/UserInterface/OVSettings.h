#pragma once

#include "ZKFoundation/System/ZKSetting.h"

/// The user's settings for the instrument's panel.
namespace OVSettings {

inline constexpr ZKSetting<bool> selectsPlayedPhrase{"OVAutoselectArrangements", false};
inline constexpr ZKSetting<int32_t> auditionGain{"auditionGainPopupKey", 3}; ///< an item of its menu; this one is 0 dB
inline constexpr ZKSetting<int32_t> browserDisplayMode{"OVDefaultBrowserDisplayMode", 0};

inline constexpr ZKSetting<bool> exportsQuantizedNotes{"midiExportQuantized", false};
inline constexpr ZKSetting<bool> exportsPitchBend{"midiExportPitchBend", false};
inline constexpr ZKSetting<int32_t> exportedPitchBendRange{"midiExportPitchBendRange", 2}; ///< semitones

} // namespace OVSettings
