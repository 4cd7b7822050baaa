#pragma once

#include <cstdint>

// The inner loops of the mixer: they add sound to sound, and answer the greatest level that they have added or written.
// Only sources may be the same buffer.

struct ZKAudioStereoGain {
    float left;
    float right;
};

float ZKAudioAddMono(float* destination, const float* source, float gain, int32_t frames) noexcept;
float ZKAudioAddStereo(float* leftDestination, float* rightDestination, const float* left, const float* right,
                       ZKAudioStereoGain gain, int32_t frames) noexcept;
/// Both channels become one.
float ZKAudioAddStereoToMono(float* destination, const float* left, const float* right, ZKAudioStereoGain gain,
                             int32_t frames) noexcept;
/// In place.
float ZKAudioApplyGain(float* samples, float gain, int32_t frames) noexcept;
float ZKAudioGetPeakLevel(const float* samples, int32_t frames) noexcept;
