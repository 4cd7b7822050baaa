#pragma once

#include "Common/Model/Detection/SXParameters.h"
#include "Common/Model/Signal/SXSmoothing.h"

#include <vector>

/// The level of the sound around each frame, as a root of the mean square. `smoothing` is in frames; 0 leaves it out.
std::vector<float> computeRmsEnvelope(const SXMonoSound& sound, int32_t frameCount, float smoothing, double frameRate);

/// The mean height of the peaks of an envelope, small ones left out. The peaks, with their frames, go to the list
/// unless it is null.
float averageEnvelopePeak(std::span<const float> envelope, std::vector<SXCurvePoint>* peaks = nullptr);

/// The frequency in Hz below which half of the spectrum lies, over the sound at the given frames.
float findMedianFrequency(const SXMonoSound& sound, std::span<const SXCurvePoint> peaks, double frameRate);
