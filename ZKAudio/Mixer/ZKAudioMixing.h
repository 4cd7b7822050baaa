#pragma once

#include <cstdint>

// The inner loops of the mixer: they add sound to sound, and answer the greatest level that they have added or written.
// Only sources may be the same buffer.

/// For the frames of one buffer: it goes evenly from the first value to the second, which is reached with the last
/// frame.
struct ZKAudioGain {
    float start;
    float end;

    ZKAudioGain(float gain) : start(gain), end(gain) {}
    ZKAudioGain(float startGain, float endGain) : start(startGain), end(endGain) {}
    bool isSteady() const { return start == end; }
    bool isSilent() const { return start == 0 && end == 0; }
    ZKAudioGain operator*(ZKAudioGain other) const { return {start * other.start, end * other.end}; }
    ZKAudioGain operator/(ZKAudioGain other) const { return {start / other.start, end / other.end}; }
    ZKAudioGain operator+(ZKAudioGain other) const { return {start + other.start, end + other.end}; }
};

struct ZKAudioStereoGain {
    ZKAudioGain left;
    ZKAudioGain right;
};

float ZKAudioAddMono(float* destination, const float* source, ZKAudioGain gain, int32_t frames) noexcept;
float ZKAudioAddStereo(float* leftDestination, float* rightDestination, const float* left, const float* right,
                       ZKAudioStereoGain gain, int32_t frames) noexcept;
/// Both channels become one.
float ZKAudioAddStereoToMono(float* destination, const float* left, const float* right, ZKAudioStereoGain gain,
                             int32_t frames) noexcept;
/// In place.
float ZKAudioApplyGain(float* samples, ZKAudioGain gain, int32_t frames) noexcept;
float ZKAudioGetPeakLevel(const float* samples, int32_t frames) noexcept;
