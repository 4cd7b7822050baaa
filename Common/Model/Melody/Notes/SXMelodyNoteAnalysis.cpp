/*
 * Condenses the analysis frames of the recording that lie within a note into the note's own
 * values: average energy, quality and tonality, the loudest moment, and the pitch centre. The
 * pitch is found in two stages. A weighted mean over the whole note gives a first centre, and a
 * repeated search around it then settles on the final one. The search reads its starting point and
 * its averages from the note's fields, so findNoteAverages has to run before
 * findFinalPitchPosition. Without frames, the methods that set values leave the note as it is.
 */
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Notes/SXNoteFrames.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/Runtime/ZKLog.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

namespace {

using Frames = SXNoteFrames;

/// Below it a sum is no measure any more, and nothing may be divided by it.
constexpr float smallestSum = 1e-6f;
// Every frame gets at least this weight, so a sum over one or more frames never becomes zero.
constexpr float smallestWeight = 1e-5f;

/// The frames that lie within a note.
struct FrameSpan {
    // Half open: the end frame is not part of the note. As a note ends where the next one in its
    // segment starts, neighbours there share no frame. A very short note may have no frames at
    // all, so callers check the count before dividing by it.
    FrameSpan(const Frames& frames, SXMelodyNote* note)
        : first(frames.getFrame(note->getStartInSourceWave())), end(frames.getFrame(note->getEndInSourceWave())) {}
    int32_t getCount() const { return end - first; }

    int32_t first;
    int32_t end;
};

/// False for infinite numbers, for those that are none, and for those that are far too great.
bool isPitch(float cents) {
    // At 6000 the difference is 100. Infinity minus infinity is not a number, and that compares as
    // false. At 1e10 neighbouring floats lie 1024 apart, so adding 100 changes nothing and the
    // difference is 0.
    const float next = cents + 100;
    return std::abs(next - cents) > 1;
}

struct Loudest {
    float energy = 0;
    int32_t frame;
};

// The first of equally loud frames wins. In an empty or fully silent span the result is the first
// frame with energy 0.
Loudest findLoudestFrame(const Frames& frames, FrameSpan span) {
    Loudest loudest{.frame = span.first};
    for (int32_t frame = span.first; frame < span.end; ++frame)
        if (frames.getEnergy(frame) > loudest.energy)
            loudest = {frames.getEnergy(frame), frame};
    return loudest;
}

/// Energies compared by their fourth root, as the ear does it.
float weighEnergy(float energy) { return std::pow(energy, 0.25f); }

/// Frames count the more, the clearer and louder they are.
class PitchMean {
public:
    // The clarity weight enters with its third power, so a frame half as clear counts an eighth,
    // while sixteen times the energy only doubles the weight. Unvoiced frames fall to the smallest
    // weight and matter only when there is hardly anything else. The span must not be empty, or
    // getPitch divides zero by zero.
    PitchMean(const Frames& frames, FrameSpan span) {
        for (int32_t frame = span.first; frame < span.end; ++frame) {
            const float weight = std::max(frames.getPitchWeight(frame), Frames::smallestPitchWeight);
            const float pitchWeight =
                frames.isVoiced(frame) ? weight * weight * weight * weighEnergy(frames.getEnergy(frame)) : 0;
            _pitches += frames.getPitch(frame) * std::max(pitchWeight, smallestWeight);
            _weights += std::max(pitchWeight, smallestWeight);
        }
    }
    float getPitch() const { return _pitches / _weights; }
    float getWeights() const { return _weights; }

private:
    float _pitches = 0;
    float _weights = 0;
};

} // namespace

// The order matters: the averages are the divisors, and the mean pitch the starting point, of the
// search in findFinalPitchPosition.
void SXMelodyNote::updateAnalysis() {
    findNoteAverages();
    findFinalPitchPosition();
    findTimeAnchor();
    updateWantsPitchTransition(true);
}

// Makes a trial search first and changes the note only if the result is off by more than the
// tolerance: from 6000 cents, 6008 leaves everything as it is, 6015 starts a new analysis of
// averages and pitch. That analysis also drops a manual scale note assignment. The time anchor is
// not searched again.
void SXMelodyNote::followAnalysedPitch() {
    constexpr float tolerance = 10; // cents
    const Frames frames(this);
    if (!frames || isNonTonal() || _origPitchCenterWasEditedManually)
        return;
    const FrameSpan span(frames, this);
    if (span.getCount() <= 0)
        return;
    // From its present centre on, the search would end at the nearest pitch, though the note may hold another one.
    const float formerCenter = std::exchange(_origPitchCenter, PitchMean(frames, span).getPitch());
    const float pitch = calcPitchCenter(frames, span.first, span.end);
    // calcPitchCenter starts from the member, which was lent to it only for the trial. It has to
    // be back before the comparison, and before the setters below, which must find the real former
    // value.
    _origPitchCenter = formerCenter;
    if (!isPitch(pitch) || std::abs(pitch - _origPitchCenter) <= tolerance)
        return;
    findNoteAverages();
    findFinalPitchPosition();
}

// -- Energy and quality

void SXMelodyNote::findNoteAverages() {
    const Frames frames(this);
    if (!frames)
        return;
    const FrameSpan span(frames, this);
    if (span.getCount() <= 0) {
        ZKLog("SXMelodyNote::findNoteAverages  Note Index %d : hier stimmt was nicht!!", getIndexInContext(true));
        return;
    }

    // Squares, because calcPitchCenter divides the squared weight of a frame by this average.
    float squaredWeights = 0;
    float energies = 0;
    for (int32_t frame = span.first; frame < span.end; ++frame) {
        const float weight = std::max(frames.getPitchWeight(frame), Frames::smallestPitchWeight);
        squaredWeights += weight * weight;
        energies += frames.getEnergy(frame);
    }
    const PitchMean mean(frames, span);
    const auto frameCount = static_cast<float>(span.getCount());
    const Loudest loudest = findLoudestFrame(frames, span);

    // The lower bounds keep the averages above zero, as calcPitchCenter divides by them.
    _setAverageQuality(std::max(squaredWeights, smallestSum) / frameCount);
    _setAverageEnergy(std::max(energies, smallestSum) / frameCount);
    _setMaximumEnergy(loudest.energy);
    _setAverageTonality(calcAverageTonality(frames, span.first, span.end));
    // Only a provisional centre, from which calcPitchCenter starts when findFinalPitchPosition
    // follows.
    _setOrigPitchCenter(mean.getPitch());
    _setOrigPitchCenterWasEditedManually(false);
    _setPitchQuality(mean.getWeights() / frameCount);
    updateCurrentPitchDiff(nullptr);
    _setMaximumEnergyTime(frames.getTime(loudest.frame));
}

/// Silent frames do not count.
float SXMelodyNote::calcAverageTonality(const SXNoteFrames& frames, int32_t firstFrame, int32_t endFrame) {
    const float silenceLevel = frames.getSilenceLevel();
    const std::vector<float> levels = frames.copyLevels(firstFrame, endFrame);
    float weights = 0;
    int32_t count = 0;
    for (size_t index = 0; index < levels.size(); ++index) {
        // Written as a negation so that a level that is not a number counts as silent too.
        if (!(levels[index] > silenceLevel))
            continue;
        weights += std::abs(frames.getPitchWeight(firstFrame + static_cast<int32_t>(index)));
        ++count;
    }
    // With silent frames only, the result is the tiny lower bound divided by 1, not zero.
    return std::max(weights, smallestSum) / static_cast<float>(std::max(count, 1));
}

void SXMelodyNote::findMaximumEnergyTime() {
    if (const Frames frames(this); frames)
        _setMaximumEnergyTime(frames.getTime(findLoudestFrame(frames, FrameSpan(frames, this)).frame));
}

double SXMelodyNote::getEnergyCentreTime() {
    const Frames frames(this);
    if (!frames)
        return _startInSourceWave;
    const FrameSpan span(frames, this);
    // Starts in the middle and moves the border towards the side with more energy until the
    // balance tips. Energies 1, 1, 1, 5 start at frame 2 with 2 against 6, go on to frame 3 with 3
    // against 5, and stop there because it is the last frame. The border stays within the span
    // even if rounding keeps the sums from meeting.
    int32_t centre = (span.first + span.end) / 2;
    float before = 0;
    float behind = 0;
    for (int32_t frame = span.first; frame < span.end; ++frame)
        (frame < centre ? before : behind) += frames.getEnergy(frame);
    if (before < behind)
        for (; before < behind && centre < span.end - 1; ++centre) {
            before += frames.getEnergy(centre);
            behind -= frames.getEnergy(centre);
        }
    else
        for (; behind < before && centre > span.first; --centre) {
            behind += frames.getEnergy(centre - 1);
            before -= frames.getEnergy(centre - 1);
        }
    return frames.getTime(centre);
}

// -- Pitch

void SXMelodyNote::findFinalPitchPosition() {
    const Frames frames(this);
    if (!frames)
        return;
    const FrameSpan span(frames, this);
    if (span.getCount() <= 0)
        ZKLog("SXMelodyNote::findFinalPitchPosition  Note Index %d : hier stimmt was nicht!!", getIndexInContext(true));

    ZTToneScale* const toneScale = getToneScale();
    // An empty span has no voiced frame either, so the search answers infinity and the
    // surroundings supply the pitch.
    float pitch = calcPitchCenter(frames, span.first, span.end);
    if (!isPitch(pitch))
        pitch = getPitchCenterFromSurroundings();
    _setOrigPitchCenter(pitch);
    _setOrigPitchCenterWasEditedManually(false);
    // The new centre makes the former assignment void, so both the flag and its correction go back
    // to their defaults.
    _setNoteAssignedManually(false);
    _setAssignCorrection(0);
    updateCurrentPitchDiff(toneScale);
}

/// Takes the mean around the present centre again and again, until it stays. Frames count the more, the clearer and
/// louder they are and the nearer they lie. Infinite when no frame has a pitch.
float SXMelodyNote::calcPitchCenter(const SXNoteFrames& frames, int32_t firstFrame, int32_t endFrame) {
    constexpr int32_t maximumPasses = 22;
    constexpr float reach = 200;
    constexpr float standsStill = 1;
    constexpr float none = std::numeric_limits<float>::infinity();
    float centre = _origPitchCenter;
    // Checks the starting centre as well as every later mean; one that is no pitch ends the search
    // without a result.
    for (int32_t pass = 0; isPitch(centre); ++pass) {
        float pitches = 0;
        float weights = 0;
        bool isVoiced = false;
        for (int32_t frame = firstFrame; frame < endFrame; ++frame) {
            float weight = 0;
            if (frames.isVoiced(frame)) {
                const float pitchWeight = frames.getPitchWeight(frame);
                // Quality, tonality and energy count relative to the note's averages. Nearness
                // falls off linearly: a frame 50 cents from the centre keeps 0.75 of its weight,
                // one 200 cents or more away keeps nothing but the smallest weight.
                weight = pitchWeight * pitchWeight / _averageQuality * (pitchWeight / _averageTonality) *
                         weighEnergy(frames.getEnergy(frame) / _averageEnergy) *
                         std::max(1 - std::abs(centre - frames.getPitch(frame)) / reach, 0.0f);
                isVoiced = true;
            }
            weight = std::max(weight, smallestWeight);
            pitches += frames.getPitch(frame) * weight;
            weights += weight;
        }
        if (!isVoiced)
            return none;
        const float mean = pitches / weights;
        // The last pass answers the midpoint, as the centre may still be swinging between two
        // values.
        if (pass == maximumPasses - 1)
            return (centre + mean) / 2;
        if (std::abs(centre - mean) <= standsStill)
            return mean;
        centre = mean;
    }
    return none;
}

/// For a note without any pitch of its own.
float SXMelodyNote::getPitchCenterFromSurroundings() {
    // The previous note's centre is taken as detected, without its offset or correction.
    if (SXMelodyNote* const previous = getPreviousNoteInSegment())
        return previous->_origPitchCenter;
    return static_cast<float>(ZTToneScale::hertzToCents(getSourceWave()->getMainPitch()));
}

float SXMelodyNote::getScaleFitQuality(ZTToneScale* toneScale) {
    if (isNonTonal())
        return 0;
    if (_noteAssignedManually)
        return 1;
    constexpr float halfStep = 50;
    toneScale = orOwn(toneScale);
    // The correction only chooses the scale note; the distance is measured from the detected
    // pitch. With the note at 6000 cents, a pitch of 6020 gives 1 - 20 / 50 = 0.6, and from 50
    // cents on the answer is 0.
    const int32_t note = toneScale->getNearestKeyNote(_origPitchCenter + _assignCorrection);
    const float distance = std::abs(toneScale->getCentsForNote(note) - _origPitchCenter);
    return distance <= halfStep ? 1 - distance / halfStep : 0;
}
