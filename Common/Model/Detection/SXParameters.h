#pragma once

#include "ZKFoundation/Runtime/ZKObject.h"

#include <cmath>
#include <span>

/// The scales on which all stages of the note detection work: 441 frames a second for levels and onsets, a step every
/// 20 ms for the search of pitches, and 60 pitch bins an octave.
class SXParameters : public ZKObject {
    ZK_OBJECT(SXParameters, ZKObject)
public:
    static constexpr double frameRate = 441;
    static constexpr double stepDuration = 0.02; ///< seconds
    static constexpr int32_t binCount = 480;
    static constexpr int32_t binsPerOctave = 60;
    static constexpr double frequencyOfLowestBin = 21.53320313;
    static constexpr double frequencyOfZeroCents = 8.1757989; ///< that of MIDI note 0
    static constexpr float leastPitchWeight = 1e-6f;          ///< where a pitch weighs less there is none

    static SXParameters* getSharedParameters();

    static int32_t getBinForFrequency(double hertz) {
        return static_cast<int32_t>(std::log2(hertz / frequencyOfLowestBin) * binsPerOctave + 0.5);
    }
    static double getFrequencyOfBin(double bin) { return frequencyOfLowestBin * std::exp2(bin / binsPerOctave); }
    static float getCentsForFrequency(double hertz) {
        return static_cast<float>(1200 * std::log2(hertz / frequencyOfZeroCents));
    }
    static float getFrequencyOfCents(double cents) {
        return static_cast<float>(frequencyOfZeroCents * std::exp2(cents / 1200));
    }
};

/// One channel of sound.
struct SXMonoSound {
    std::span<const float> samples;
    double sampleRate;

    int32_t getSampleCount() const { return static_cast<int32_t>(samples.size()); }
};
