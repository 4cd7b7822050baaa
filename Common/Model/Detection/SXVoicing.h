#pragma once

#include <cstdint>
#include <span>
#include <vector>

/// Decides where the sound has a pitch: its quality is positive there and negative elsewhere. Only frames from `first`
/// up to `end` change. Answers how much speaks for a voice in each of them.
std::vector<float> decideVoicing(std::span<float> qualities, std::span<const float> pitches,
                                 std::span<const int32_t> frameFlags, int32_t first, int32_t end, double frameRate);
