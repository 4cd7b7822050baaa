#pragma once

#include <algorithm>

/// A number of a processor that a user or a host changes: a row of the table that the processor's class hands to
/// ZKAudioProcessor.
struct ZKAudioParameter {
    const char* name = "";
    const char* unit = "";
    float defaultValue = 0;
    float minValue = 0;
    float maxValue = 1;

    /// The nearest value of the range; the default for what is no number.
    float limit(float value) const { return value == value ? std::clamp(value, minValue, maxValue) : defaultValue; }
};
