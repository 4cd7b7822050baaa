#pragma once

#include "Common/Model/Detection/SXOnsets.h"
#include "Common/Model/Detection/SXParameters.h"
#include "Common/Model/Detection/SXPitchMatrix.h"
#include "Common/Model/Detection/SXPitchTracking.h"
#include "Common/Model/Detection/SXSeparationConsolidation.h"

#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <array>
#include <optional>
#include <vector>

/// What the detection finds out about a sound. Curves have a value for each frame.
struct SXDetectionResult {
    std::vector<float> periods;      ///< in samples
    std::vector<float> pitches;      ///< cents above MIDI note 0
    std::vector<float> pitchWeights; ///< how periodic the sound is; negative where it has no pitch
    std::vector<float> peakEnvelope;
    std::vector<float> levels;

    SXSeparations separations; ///< where notes may begin, as the regions of the sound see it
    SXSeparations onsets;      ///< the same before any region had a say
    float separationStrength = 1;

    float mainPitch = 0;       ///< Hz
    float energyReference = 0; ///< the mean height of the peaks of the level
    float phaseMeasure = 0.1f;
    /// What kind of sound it is, see SXMaterial.h.
    enum MaterialMeasure : size_t {
        Decay,
        Rhythm,
        Quality, ///< this one and those below of its loud regions
        PitchRate,
        PitchSpread,
        DutyRatio,
        OnsetStrength,
        OnsetShare,
        MaterialMeasureCount
    };
    std::array<float, MaterialMeasureCount> materialMeasures{};
    bool isPercussive = false;
    bool isPolyphonic = false;
};

/// Listens to a sound: where its notes may begin, and which pitch it has in each frame.
class SXDetection {
public:
    /// The samples are finite numbers. Without limits pitches are searched everywhere.
    SXDetection(std::vector<float> samples, double sampleRate, std::optional<SXPitchLimits> limits = {},
                SXDetectionProgress progress = {});

    SXDetection(const SXDetection&) = delete;
    SXDetection& operator=(const SXDetection&) = delete;

    SXDetectionResult run();

    /// How many frames a sound has.
    static int32_t getFrameCount(double duration) { return ZKTruncate(duration * SXParameters::frameRate) + 1; }

private:
    void report(float progress);
    SXDetectionProgress reportBetween(float from, float to);

    void measureLevels();
    void findPitches();
    void findSeparations();
    void rateSeparations(SXBandOnsets& lowBand, SXBandOnsets& highBand);
    void measureMaterial();
    void findTonalRegions();
    void trackPeriods();
    void judgeMaterial();
    void findMainPitch();
    float getRegionStrength() const;

    std::vector<float> _samples;
    SXMonoSound _sound;
    double _duration;
    int32_t _frameCount;
    std::optional<SXPitchLimits> _limits;
    SXDetectionProgress _progress;
    float _reportedProgress = 0;

    float _medianFrequency = 0;
    SXPitchSteps _steps;
    SXPitchRange _range{};
    SXTrackedPitch _tracked;
    std::vector<float> _highLevels;
    std::vector<float> _bandBalance;
    float _highBandWeight = 1;
    std::vector<int32_t> _frameFlags; ///< 0 in silence
    SXFoundRegions _regions;
    SXDetectionResult _result;
};
