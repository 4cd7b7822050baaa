#pragma once

#include "SamplePhrase.h"

// Sounds that are known exactly, and what can be measured of others.

/// A voice-like tone: harmonics that are loudest around the formant.
SampleRecording makeTone(const std::function<double(double)>& getPitch, double formant = 1000, double duration = 3);
inline SampleRecording makeTone(double pitch) {
    return makeTone([=](double) { return pitch; });
}
/// Silence, and from that time on a string that is plucked every so many seconds.
SampleRecording makePlucks(double firstTime, double distance, double duration = 3);

using SampleRange = std::pair<int32_t, int32_t>; ///< first frame and end

/// In hertz, as the distance after which the sound is most like itself, near a guess.
double findPitch(const std::vector<float>& sound, SampleRange range, double guess);
double getCents(double pitch, double otherPitch);
double getLevel(const std::vector<float>& sound, SampleRange range); ///< in decibels
float findGreatestStep(const std::vector<float>& sound, SampleRange range);
/// Where the harmonics of a tone are loudest, in hertz.
double findFormant(const std::vector<float>& sound, SampleRange range, double pitch);
/// The first frame that is as loud as that.
int32_t findOnset(const std::vector<float>& sound, int32_t firstFrame, float level = 0.05f);
/// How loud the difference is beside the sound, in decibels.
double getDifference(const std::vector<float>& sound, const std::vector<float>& other, SampleRange range);
