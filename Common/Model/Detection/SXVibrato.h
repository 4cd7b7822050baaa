#pragma once

#include <span>
#include <vector>

/// How regularly the pitch swings around each frame, from 0 to about 1. Pitches are in cents; a weight below 1e-6 marks
/// a frame without one.
std::vector<float> computeVibratoCurve(std::span<const float> pitches, std::span<const float> pitchWeights,
                                       double frameRate);
