/*
 * Keeps the notes' tempo compensation in step with the play tempo and the play parameters. For
 * each wave segment a tempo factor is worked out, and its notes get the reciprocal; the product of
 * the two therefore shows how far the compensation has fallen behind. A tempo change reacts only
 * to a clear deviation, updates what is heard and leaves a flag for the rest, while new play
 * parameters lead to a full update. The tempo methods do nothing for a melody without notes or
 * arrangement.
 */
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyTrack.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"

#include <algorithm>
#include <cmath>

// How a melody sounds at another tempo than that of its recording, and with other play parameters.

namespace {

// Keeps a tempo of zero out of the power, and a vanishing factor out of the division.
constexpr double smallestTempoFactor = 0.0001;
constexpr double toleratedDeviation = 0.0001;
// Five percent; smaller deviations are left as they are while the tempo is being changed.
constexpr double deviationHeardWhilePlaying = 0.05;

/// Plain and percussive sound keeps its own time within the notes.
bool followsTempo(SXWaveSegment* waveSegment) {
    const SXPlayAlgorithmParams* params = waveSegment->getPlayAlgorithm();
    return params->_playbackMode != 1 && params->_timeMode != 1;
}

} // namespace

/// By how much the notes of the wave segment are played faster.
double SXMelody::getTempoFactor(SXWaveSegment* waveSegment) {
    if (!followsTempo(waveSegment))
        return 1;
    // The adaption is an exponent: 0 ignores the tempo, 1 follows it fully, and 0.5 turns a tempo
    // of 2 into about 1.41. The track is used without a test, so callers first ask
    // hasNotesInArrangement.
    return std::pow(std::max(_track->getPlayTempo(), smallestTempoFactor), _playTempoAdaption);
}

bool SXMelody::hasNotesInArrangement() {
    return _track && _track->getArrangementObject() && _melodyNotes.getCount() > 0;
}

void SXMelody::applyTempoCompensation() {
    if (!hasNotesInArrangement())
        return;
    for (SXWaveSegment* waveSegment : _allWaveSegments) {
        // A factor of 2 gives 0.5. The factor needs a lower limit of its own, as the power can go
        // below that of the tempo: 0.0001 with an adaption of 2 would give 0.00000001, but the
        // compensation stops at 10000.
        const double compensation = 1 / std::max(getTempoFactor(waveSegment), smallestTempoFactor);
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(waveSegment->getNotes())) {
            // The wanted value has to be in place before the note is told to update.
            note->_setWantedTempoCompensation(compensation);
            note->updateTempoCompensation();
        }
    }
}

// Returns the largest deviation among the wave segments, as a share above 1. If the compensation
// fits, factor and compensation multiply to 1; a product of 0.8 is inverted to 1.25 and gives
// 0.25, the same as 1.25 itself. The first note speaks for its segment, since all notes of a
// segment receive the same compensation.
double SXMelody::getTempoCompensationDeviation() {
    if (!hasNotesInArrangement())
        return 0;
    double deviation = 0;
    for (SXWaveSegment* waveSegment : _allWaveSegments) {
        if (!waveSegment->getFirstNote())
            continue;
        const double change = getTempoFactor(waveSegment) * waveSegment->getFirstNote()->getWantedTempoCompensation();
        deviation = std::max(deviation, (change < 1 ? 1 / change : change) - 1);
    }
    return deviation;
}

void SXMelody::updateTempoCompensation() {
    applyTempoCompensation();
    notesDidChange(ZKList::createWithList(_melodyNotes), SXTimingChange);
}

void SXMelody::playTempoDidChange() {
    // The comparison is with the compensation last applied, so small steps add up: starting from a
    // factor of 1, 1.03 is passed over, and 1.06 then gets through.
    if (getTempoCompensationDeviation() <= deviationHeardWhilePlaying)
        return;
    applyTempoCompensation();
    updateTimingWhilePlaying(ZKList::createWithList(_melodyNotes));
    _needsTempoAdaption = true;
}

/// While the user turns something, only what is heard follows at once. The end of the edit does the rest.
void SXMelody::updateTimingWhilePlaying(ZKList* notes) {
    // Tables are renewed only if something is playing. The time handles are invalidated in either
    // case.
    if (ZKAudioTimeManager::getDefaultTimeManager()->isPlaying())
        notesDidChange(notes, SXTimingChange, SXUpdateTables);
    for (SXMelodyNote* note : SXGetNotesBackwards(notes))
        note->invalidateTimeHandleRepresentations();
}

// -- Play parameters

void SXMelody::applyPlayAlgorithmParams(SXPlayAlgorithmParams* parameters, ZKList* notes) {
    const bool hasNotes = notes && notes->getCount() > 0;
    bool followsTempoOtherwise = false;
    // The loop walks a copy of the list. Null or empty notes mean all wave segments.
    const ZKRef<ZKList> waveSegments =
        ZKList::createWithList(hasNotes ? getWaveSegmentsOfNotes(notes) : _allWaveSegments.get());
    for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(waveSegments)) {
        // Has to be read before the new parameters replace the old ones, or there would be nothing
        // to compare with.
        const bool didFollowTempo = followsTempo(waveSegment);
        // Each wave segment gets a copy of its own, so that a later change in one does not reach
        // the others.
        waveSegment->applyPlayAlgorithm(parameters->copy());
        followsTempoOtherwise |= followsTempo(waveSegment) != didFollowTempo;
    }
    if (followsTempoOtherwise && !_suppressesDisplayUpdates) {
        for (SXMelodyNote* note : SXGetNotesBackwards(_melodyNotes))
            note->invalidateRepresentations(ZTItemRepresentation::Geometry);
        updateRepresentations();
    }
    invalidateLeafRepresentations();
    // Comes after the new parameters are set, because the tempo factor depends on them. A segment
    // that no longer follows the tempo has the factor 1; with an old compensation of 0.8 the
    // deviation is 0.25, and the notes are updated.
    if (getTempoCompensationDeviation() > toleratedDeviation)
        updateTempoCompensation();
}

SXPlayAlgorithmParams* SXMelody::getCommonPlayAlgorithmParams(ZKList* notes, bool* areAllDetected) {
    *areAllDetected = true;
    // Stays null if there are no wave segments, while `areAllDetected` remains true. The first
    // segment's parameters are copied, since taking out the differences would otherwise alter the
    // segment itself. A segment without a source wave counts as not detected.
    SXPlayAlgorithmParams* common = nullptr;
    ZKList* waveSegments = notes && notes->getCount() > 0 ? getWaveSegmentsOfNotes(notes) : _allWaveSegments.get();
    for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(waveSegments)) {
        *areAllDetected &= waveSegment->getSourceWave() && waveSegment->getSourceWave()->isDetected();
        if (common)
            common->leaveOutWhatDiffersFrom(waveSegment->getPlayAlgorithm());
        else
            common = waveSegment->getPlayAlgorithm()->copy();
    }
    return common;
}
