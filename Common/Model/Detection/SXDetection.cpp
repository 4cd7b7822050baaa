/*
 * Turns a sound into curves of level, period and pitch, a list of times where notes may begin and
 * a few verdicts on its material. The stages hand their findings on through members, so their
 * order in run() matters: the levels give the reference that scales later thresholds, the pitch
 * search gives the points that filter the band curves, and the tonal regions decide where periods
 * are tracked. The curves share one frame index, which is a time in seconds multiplied by
 * frameRate.
 */
#include "Common/Model/Detection/SXDetection.h"

#include "Common/Model/Detection/SXFrameRegions.h"
#include "Common/Model/Detection/SXLevelEstimates.h"
#include "Common/Model/Detection/SXMaterial.h"
#include "Common/Model/Detection/SXPeakEnvelope.h"
#include "Common/Model/Detection/SXPeriodTracking.h"
#include "Common/Model/Detection/SXPitchChanges.h"
#include "Common/Model/Detection/SXRegionBounds.h"
#include "Common/Model/Detection/SXSeparations.h"
#include "Common/Model/Detection/SXTonalRegions.h"
#include "Common/Model/Detection/SXVoicing.h"
#include "Common/Model/Signal/SXFilters.h"

#include <algorithm>

using Measure = SXRawNoteSeparation::Measure;

namespace {

constexpr double frameRate = SXParameters::frameRate;
// energyReference is a divisor in rateSeparations, so this keeps it above zero even for a sound
// whose level has no peaks.
constexpr float smallestReference = 0.001f;
constexpr float smallestLevel = 0.0001f; // of each band

} // namespace

// _sound looks into _samples instead of owning a copy, so _samples has to be declared before it
// and must keep its buffer as long as the object lives. The duration is taken from the member
// because the parameter has been moved from.
SXDetection::SXDetection(std::vector<float> samples, double sampleRate, std::optional<SXPitchLimits> limits,
                         SXDetectionProgress progress)
    : _samples(std::move(samples)), _sound{_samples, sampleRate},
      _duration(static_cast<double>(_samples.size()) / sampleRate), _frameCount(getFrameCount(_duration)),
      _limits(limits), _progress(std::move(progress)) {}

// Works once per object: it filters _samples in place, empties _steps and _tracked on the way and
// moves the result out at the end.
SXDetectionResult SXDetection::run() {
    report(0.05f);
    // Input and low output are the same vector, so the stages below, which read the sound through
    // _sound, get the filtered samples.
    filterShelving(_samples, {.low = _samples}, -18, 25, 0.7, _sound.sampleRate);
    measureLevels();
    report(0.1f);
    findPitches();
    report(0.3f);
    findSeparations();
    report(0.45f);
    measureMaterial();
    findTonalRegions();
    report(0.5f);
    trackPeriods();
    report(0.92f);
    judgeMaterial();
    // Needs the silent, loud, tonal and noisy regions together. The noisy ones come last, from
    // trackPeriods, so the separations cannot be consolidated earlier.
    consolidateSeparations(_result.separations, _regions, _result.pitchWeights, _result.levels, getRegionStrength(),
                           _duration, frameRate);
    limitBoundaryTimes(_result.separations);
    limitBoundaryTimes(_result.onsets);
    // Separations at pitch changes join after the boundary times were limited, so that step does
    // not touch them.
    addPitchChangeSeparations(_result.separations, _regions.tonal, _result.pitches, _result.pitchWeights, frameRate);
    findMainPitch();
    freeSignalScratch();
    report(0.95f);
    return std::move(_result);
}

void SXDetection::report(float progress) {
    if (_progress)
        _progress(progress);
    _reportedProgress = progress;
}

// Maps a stage's own progress, 0 to 1, onto a part of the whole and drops steps of 0.01 or less.
// Between 0.1 and 0.3, with 0.1 reported last, a progress of 0.04 gives 0.108 and is dropped,
// while 0.5 gives 0.2 and is reported. The callback holds this, so it must not outlive the
// detection.
SXDetectionProgress SXDetection::reportBetween(float from, float to) {
    constexpr float smallestStep = 0.01f;
    return [this, from, to](float progress) {
        const float value = from + progress * (to - from);
        if (value > _reportedProgress + smallestStep)
            report(value);
    };
}

/// The strength of a separation with which a region may begin.
float SXDetection::getRegionStrength() const { return std::max(_result.separationStrength * 0.3f, 0.7f); }

// The levels found here are provisional: they serve the reference, the median frequency and the
// pitch matrix until rateSeparations overwrites them with the sum of the two bands.
void SXDetection::measureLevels() {
    _result.levels = computeRmsEnvelope(_sound, _frameCount, 10, frameRate);
    std::vector<float> smoothed = _result.levels;
    smoothExponentialWidth(smoothed, 60, SXEdgeMode::Zero);
    std::vector<SXCurvePoint> peaks;
    _result.energyReference = std::max(averageEnvelopePeak(smoothed, &peaks), smallestReference);
    _medianFrequency = findMedianFrequency(_sound, peaks, frameRate);
}

void SXDetection::findPitches() {
    const float reference = _result.energyReference;
    const auto stepCount = static_cast<int32_t>(_duration / SXParameters::stepDuration);
    _steps = buildPitchMatrix(_sound, _result.levels, reference * 0.02f, stepCount, _limits ? &*_limits : nullptr,
                              reportBetween(0.1f, 0.3f));
    _range = estimatePitchRange(_steps);
    // Both corrections change the steps in place and need the range, so they stand between its
    // estimate and the tracking.
    reweightLowVoicePeaks(_steps, _range);
    rescueMainRangePeaks(_steps, _range, _sound);
    _tracked = trackPitch(_steps, _range, reference * 0.04f, _sound, _frameCount, frameRate);
    // Only the qualities are moved out. The regions and steps of _tracked are still read by
    // findSeparations and measureMaterial.
    _result.pitchWeights = std::move(_tracked.qualities);
}

void SXDetection::findSeparations() {
    // The bands meet above the fundamental, in the middle of what the sound has.
    double corner = (_medianFrequency + 1500) / 2;
    // With a median of 2500 Hz the corner is 2000 Hz. A main pitch of 1200 Hz lifts it to 2400 Hz,
    // an octave above that pitch, but the lift stops at the median.
    if (corner < 2 * _range.mainPitch)
        corner = std::min(2 * _range.mainPitch, _medianFrequency);
    corner = std::clamp(corner, 1000.0, 5000.0);
    report(0.35f);
    auto [lowBand, highBand] = computeOnsetCurves(_sound, corner, _frameCount, frameRate, reportBetween(0.35f, 0.4f));
    report(0.4f);

    const std::vector<SXCurvePoint> points = regionPitchPoints(_tracked.regions);
    filterCurveByPoints(points, lowBand.strengths, frameRate);
    filterCurveByPoints(points, highBand.strengths, frameRate);
    _result.separations = bandSeparations(lowBand, highBand, _range.lowestPeak, frameRate);
    _result.separationStrength = getReferenceStrength(_result.separations);
    // The limit follows the reference strength within narrow bounds: 0.4 gives 0.06, raised to
    // 0.08; 0.8 gives 0.12; 2 gives 0.3, lowered to 0.15.
    const float weakest = std::clamp(_result.separationStrength * 0.15f, 0.08f, 0.15f);
    std::erase_if(_result.separations, [=](const auto& separation) { return separation->getStrength() < weakest; });
    sortByTime(_result.separations);

    // These features come from the band levels before they are filtered by the pitch points.
    // rateSeparations measures them again on the filtered levels, for the separations left after
    // merging.
    separationFeatures(_result.separations, lowBand.levels, highBand.levels, frameRate);
    mergeBandSeparations(_result.separations);
    filterCurveByPoints(points, lowBand.levels, frameRate, smallestLevel);
    filterCurveByPoints(points, highBand.levels, frameRate, smallestLevel);
    rateSeparations(lowBand, highBand);
}

// Measures the separations anew, makes the sum of both bands the level curve, and drops
// separations that lie in silence or show no rise. What remains gets its peak heights in units of
// energyReference. The caller must not read highBand.levels afterwards, as they are moved into
// _highLevels.
void SXDetection::rateSeparations(SXBandOnsets& lowBand, SXBandOnsets& highBand) {
    separationFeatures(_result.separations, lowBand.levels, highBand.levels, frameRate);
    for (size_t i = 0; i < _result.levels.size(); ++i)
        _result.levels[i] = lowBand.levels[i] + highBand.levels[i];
    _highLevels = std::move(highBand.levels);

    const float reference = _result.energyReference;
    SXBandBalance balance = logRatioCurve(_highLevels, _result.levels, reference * 0.2f, frameRate);
    _bandBalance = std::move(balance.curve);
    _highBandWeight = balance.usualRatio;

    // Also fills _frameFlags, so it has to run before the separations are checked against silence.
    _regions.silent = findSilentRegions(_result.levels, _frameFlags, reference * 0.02f, frameRate);

    std::erase_if(_result.separations, [this](const auto& separation) {
        // A separation at the very end may lie past the last frame, so the index is held to the
        // last flag.
        const auto frame = static_cast<size_t>(separation->getTime() * frameRate);
        const SXRawNoteSeparation::Measures& measures = separation->getMeasures();
        const bool hasRise = measures[Measure::LevelRise] > 0 || measures[Measure::HighBandRise] > 0;
        return !hasRise || !_frameFlags[std::min(frame, _frameFlags.size() - 1)];
    });
    for (const ZKRef<SXRawNoteSeparation>& separation : _result.separations) {
        separation->getMeasures()[Measure::PeakLevel] /= reference;
        separation->getMeasures()[Measure::PeakHighBand] *= _highBandWeight / reference;
    }
}

void SXDetection::measureMaterial() {
    // The onsets are copies, not shared references, so that later changes to the separations leave
    // them as they were before the regions had a say.
    for (const ZKRef<SXRawNoteSeparation>& separation : _result.separations)
        _result.onsets.emplace_back(separation->copy());
    const SXSeparations selected = selectNoteSeparations(_result.onsets, {}, {}, _duration);
    const float decay = measureSeparationDecay(selected, _result.levels, _highLevels, _highBandWeight, frameRate);
    const float rhythm = measureRhythmRegularity(selected, frameRate);
    _regions.loud = findLoudRegions(_result.levels, _result.energyReference * 0.15f, frameRate);
    const SXLoudRegionStatistics loud = computeLoudRegionStatistics(_regions.loud, _tracked.steps, _result.separations,
                                                                    getRegionStrength() / 2, _duration);
    // The values must stand in the order of MaterialMeasure, since judgeMaterial picks the quality
    // by that index.
    _result.materialMeasures = {
        decay,          rhythm, loud.quality, loud.pitchRate, loud.pitchSpread, loud.dutyRatio, loud.onsetStrength,
        loud.onsetShare};

    const float mean = (decay + rhythm) / 2;
    // Decay and rhythm must also outweigh the pitch quality. A decay of 0.8 and a rhythm of 0.4
    // have a mean of 0.6: with a quality of 0.5 the ratio is 1.2 and the sound is percussive, with
    // 0.6 it is 1 and it is not.
    _result.isPercussive = (decay > 0.7f || mean > 0.6f) && mean / loud.quality > 1.1f;
}

void SXDetection::findTonalRegions() {
    const SXTonalRegionSettings settings = {.rise = {.timeConstant = 0.02,
                                                     .ratioThreshold = 0.8f,
                                                     .minimumPeakRatio = 1,
                                                     .levelThreshold = _result.energyReference * 0.05f},
                                            .scoreSmoothing = 5,
                                            .slowSmoothing = 60,
                                            .segmentSmoothing = 30};
    _regions.tonal = ::findTonalRegions(_result.levels, _bandBalance, _result.pitchWeights, settings, frameRate);
    SXLinkedPitchSteps steps = getPitchPeaksBelow(_steps);
    splitTonalRegions(_regions.tonal, steps, _result.separations);
    pruneTonalRegions(_regions.tonal, steps, _range);
    boundTonalRegions(_regions.tonal, steps, _result.levels, _result.separations, getRegionStrength(), _duration,
                      frameRate);
    // The later stages read neither the pitch matrix nor the tracked pitch, so both are emptied
    // before the periods are tracked. _range stays, as trackPeriods and findMainPitch need it.
    _steps = {};
    _tracked = {};
}

void SXDetection::trackPeriods() {
    // Frames outside the tonal regions start with a period of 0.
    _result.periods.resize(_result.levels.size());
    _result.pitches.resize(_result.levels.size());
    trackRegionPeriods(_sound, {_result.periods, _result.pitchWeights}, _regions.tonal, _range.mainPitch, frameRate,
                       reportBetween(0.5f, 0.9f));
    computePitches(_result.periods, _result.pitches, _sound.sampleRate);
    report(0.9f);

    const std::vector<float> voicing =
        decideVoicing(_result.pitchWeights, _result.pitches, _frameFlags, 0, _frameCount, frameRate);
    // getRegionStrength() can be as low as 0.7, so only separations of at least about 1 are asked
    // for as borders of the smoothing and the peak envelope.
    const SXSeparations strong =
        selectStrongSeparations(_result.separations, std::max(getRegionStrength(), 1.0f), 0, _duration, _duration);
    smoothPeriodsBetweenSeparations(_result.periods, 0, _frameCount, strong, frameRate);
    // The smoothing changed the periods, so the pitches are derived again to match them. The
    // voicing above was decided on the unsmoothed ones.
    computePitches(_result.periods, _result.pitches, _sound.sampleRate);
    _result.peakEnvelope = computePeakEnvelope(_sound, _result.periods, strong, frameRate);
    _regions.noisy = findRiseRegions(_bandBalance, _result.pitchWeights, voicing, _frameFlags, frameRate);
}

void SXDetection::judgeMaterial() {
    _result.phaseMeasure =
        measurePhaseCoherence(_sound, _regions.tonal, _result.periods, _result.pitchWeights, frameRate);
    const float quality = _result.materialMeasures[SXDetectionResult::Quality];
    // One voice is assumed if the phase is coherent by itself or together with a good pitch
    // quality. A phase measure of 0.7 with a quality of 0.8 gives 0.56 and is not polyphonic; with
    // 0.7 it gives 0.49 and is.
    _result.isPolyphonic = !(_result.phaseMeasure > 0.75f || quality * _result.phaseMeasure > 0.55f);
}

// Averages in cents, weighted by how periodic each frame is, so equal weights at 220 and 440 Hz
// give about 311 Hz, not 330. Without a frame of enough weight the estimate from the pitch range
// stands in.
void SXDetection::findMainPitch() {
    double pitchSum = 0;
    double weightSum = 0;
    for (size_t i = 0; i < _result.pitches.size(); ++i) {
        if (_result.pitchWeights[i] > SXParameters::leastPitchWeight) {
            pitchSum += static_cast<double>(_result.pitches[i]) * _result.pitchWeights[i];
            weightSum += _result.pitchWeights[i];
        }
    }
    _result.mainPitch = weightSum > 0 ? SXParameters::getFrequencyOfCents(pitchSum / weightSum) : _range.mainPitch;
}
