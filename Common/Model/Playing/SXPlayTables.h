#pragma once

#include <array>
#include <cstdint>

/// Curves that all play modes share. Whoever plays gets them when he is made, before the audio thread needs them.
class SXPlayTables {
public:
    static const SXPlayTables& get();

    /// The tone for clicks and detected pitches, at a phase from 0 to 1.
    float getTone(float phase) const noexcept;

    /// Leaves samples up to 0.9 alone, and bends louder ones so that they never pass 1.
    float tableSoftLimit(float sample) const noexcept;

private:
    static constexpr int32_t waveformLength = 1024;
    static constexpr int32_t limitCurveLength = 8192;

    SXPlayTables();

    std::array<float, waveformLength + 1> _waveform;
    std::array<float, limitCurveLength> _limitCurve;
};
