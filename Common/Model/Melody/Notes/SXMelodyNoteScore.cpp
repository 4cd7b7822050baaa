/*
 * Keeps a note's score position twice, as detected in the source and as it stands in the phrase,
 * and moves the note in time to match. Each position comes with its anchor time, place in the bar,
 * signature and tempo. The note's distance from its position is stored in quarter notes, so it
 * stretches with the tempo at the new place. A move turns position, distance and quantize ratio
 * into a play time and shifts the time segment there. If the segment refuses, the two methods that
 * move by a delta put the note back.
 */
#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

double getSecondsPerQuarterNote(double tempo) { return 60 / tempo; }

double getSecondsPerQuarterNoteAt(SXTimeTrack* timeTrack, double time) {
    return timeTrack->getBarPositionForTime(time)->getSecondsPerQuarterNoteAtTime(time);
}

// Positions from damaged data may lie anywhere.
int32_t add(int32_t quanta, int32_t delta) { return ZKSaturate<int32_t>(int64_t{quanta} + delta); }
// Both work in 64 bits and then limit the result, because overflow of a signed 32-bit sum is
// undefined.
int32_t subtract(int32_t quanta, int32_t start) { return ZKSaturate<int32_t>(int64_t{quanta} - start); }

int32_t getQuantaPositionInBar(SXTimeTrack* timeTrack, int32_t quanta) {
    int32_t barQuanta = quanta;
    // The track overwrites barQuanta with the start of the bar, so it has to begin as a copy of
    // the position.
    timeTrack->getTimeOfBarAtOrBeforeQuanta(&barQuanta);
    return subtract(quanta, barQuanta);
}

} // namespace

// -- The two positions: as detected, and as it stands in the phrase

double SXMelodyNote::getOrigDistanceToScorePosition() {
    // In quarter notes: an anchor at 10.25 s for a position at 10 s, at tempo 120 and so 0.5 s per
    // quarter note, gives 0.5.
    return (getTimeAnchorInSourceWave() - _origScoreQuantaSourceWaveAnchor) / getSecondsPerQuarterNote(_origTempo);
}

void SXMelodyNote::setOrigScorePosition(SXTimeTrack* timeTrack, int32_t quanta, bool alsoCurrent) {
    timeTrack = timeTrack ? timeTrack : getTimeTrack();
    if (!timeTrack)
        return;
    const SXSignatureAndTempo signature = timeTrack->getSignatureAndTempoAtQuanta(quanta);
    _setOrigScorePositionQuanta(quanta);
    _setOrigScoreQuantaSourceWaveAnchor(timeTrack->getTimeForQuanta(quanta));
    _setOrigQuantaPositionInBar(getQuantaPositionInBar(timeTrack, quanta));
    _setOrigSignatureNum(signature.signatureNum);
    _setOrigSignatureDenom(signature.signatureDenom);
    _setOrigTempo(signature.tempo);
    if (alsoCurrent) {
        _setCurrentScorePositionQuanta(_origScorePositionQuanta);
        _setCurrentScoreQuantaSourceWaveAnchor(_origScoreQuantaSourceWaveAnchor);
        _setCurrentTempo(_origTempo);
        _setCurrentQuantaPositionInBar(_origQuantaPositionInBar);
        _setCurrentSignatureNum(_origSignatureNum);
        _setCurrentSignatureDenom(_origSignatureDenom);
        // Reads the detected anchor and tempo, so it has to come after they are set.
        _setUnquantizedDistToQuantizedPosInQuarters(getOrigDistanceToScorePosition());
    }
    // Each change clears the mark for manual edits; moveOrigScorePositionBy sets it again
    // afterwards.
    _setBeatAssignmentWasEditedManually(false);
}

void SXMelodyNote::setCurrentScorePosition(int32_t quanta, bool resetQuantize) {
    SXTimeTrack* const timeTrack = getTimeTrack();
    if (!timeTrack)
        return;
    const double time = timeTrack->getTimeForQuanta(quanta);
    _setCurrentScorePositionQuanta(quanta);
    _setCurrentScoreQuantaSourceWaveAnchor(_waveSegment->getSourceTimeForPlayTime(time));
    // Must come before the distance is worked out, which divides by the tempo set here.
    setCurrentPlaceInBar(timeTrack);
    _setUnquantizedDistToQuantizedPosInQuarters((getTimeAnchorPlayTime() - time) /
                                                getSecondsPerQuarterNote(_currentTempo));
    if (resetQuantize) {
        _setOffsetSetByQuantizeMaster(0);
        _setQuantizeRatio(0);
    }
}

/// What the time track says of the current score position.
void SXMelodyNote::setCurrentPlaceInBar(SXTimeTrack* timeTrack) {
    const SXSignatureAndTempo signature = timeTrack->getSignatureAndTempoAtQuanta(_currentScorePositionQuanta);
    _setCurrentQuantaPositionInBar(getQuantaPositionInBar(timeTrack, _currentScorePositionQuanta));
    _setCurrentSignatureNum(signature.signatureNum);
    _setCurrentSignatureDenom(signature.signatureDenom);
    _setCurrentTempo(signature.tempo);
}

// -- Moving from position to position

namespace {

/// Whether the position lies between those of the neighbours; a note without a pitch does not stand in the way.
bool isBetween(int32_t quanta, const SXMelodyNote* previous, const SXMelodyNote* next, bool inSource) {
    // The comparisons are strict, so two neighbours cannot share a position: between 480 and 960
    // the places 481 to 959 are open. A missing neighbour sets no limit.
    return (!previous || previous->getScorePositionQuanta(inSource) < quanta) &&
           (!next || next->getScorePositionQuanta(inSource) > quanta);
}

} // namespace

bool SXMelodyNote::moveOrigScorePositionBy(int32_t quantaDelta, SXTimeTrack* timeTrack) {
    // Kept for a move that fails, because setOrigScorePosition clears the mark.
    const bool wasEditedManually = _beatAssignmentWasEditedManually;
    const int32_t oldQuanta = _origScorePositionQuanta;
    const int32_t quanta = add(oldQuanta, quantaDelta);
    if (!isBetween(quanta, getPreviousTonalNoteInSegment(), getNextTonalNoteInSegment(), true))
        return false;
    setOrigScorePosition(timeTrack, quanta, true);
    if (moveToScorePosition(_currentScorePositionQuanta, 1)) {
        _setBeatAssignmentWasEditedManually(true);
        return true;
    }
    setOrigScorePosition(timeTrack, oldQuanta, true);
    moveToScorePosition(_currentScorePositionQuanta, 1);
    _setBeatAssignmentWasEditedManually(wasEditedManually);
    return false;
}

bool SXMelodyNote::moveCurrentScorePositionBy(int32_t quantaDelta) {
    const int32_t quanta = add(_currentScorePositionQuanta, quantaDelta);
    if (!isBetween(quanta, getPreviousTonalNote(), getNextTonalNote(), false))
        return false;
    ZKRef<ZKList> notes = ZKNew<ZKList>();
    // The anchor is also the end of the previous note's segment, so a move reshapes the neighbours
    // too, and they need snapshots as well.
    for (SXMelodyNote* note : {getPreviousNoteInSegment(), this, getNextNoteInSegment()})
        if (note)
            notes->addObject(note);
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        note->saveMoveSnapshot();

    {
        // The new position is taken from where the note stands without being quantized.
        const ZKScopedValue unquantized(_quantizeRatio, 0);
        // With the ratio at 0 this puts the anchor at its unquantized place, from which
        // setCurrentScorePosition measures the distance to the new position. The tables are
        // invalidated in between because that method asks the wave segment to convert a play time.
        moveToScorePosition(_currentScorePositionQuanta, 1);
        _waveSegment->invalidateTablesForChange(SXTimingChange, notes);
        setCurrentScorePosition(quanta, false);
    }
    // The old quantize ratio is back since the block ended, so this move draws the note towards
    // its new position again.
    const bool hasMoved = moveToScorePosition(_currentScorePositionQuanta, 1);
    _waveSegment->invalidateTablesForChange(SXTimingChange, notes);
    if (!hasMoved)
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
            note->restoreMoveSnapshot();
    return hasMoved;
}

double SXMelodyNote::getScorePositionPlayTime() {
    constexpr double smallestOffset = 0.0001;
    const bool followsMaster = std::abs(_offsetSetByQuantizeMaster) > smallestOffset;
    return getScorePositionPlayTimeWithOffset(followsMaster ? _offsetSetByQuantizeMaster : 0);
}

double SXMelodyNote::getScorePositionPlayTimeWithMaster(SXMelody* master) {
    return getScorePositionPlayTimeWithOffset(master ? master->getQuantizeMasterOffset(_currentScorePositionQuanta)
                                                     : 0);
}

double SXMelodyNote::getScorePositionPlayTimeWithOffset(double quarterNotes) {
    SXTimeTrack* const timeTrack = getTimeTrack();
    if (!timeTrack)
        return getTimeAnchorPlayTime();
    const double time = timeTrack->getTimeForQuanta(_currentScorePositionQuanta);
    // The offset is in quarter notes and is converted at the tempo found there: 0.25 at 0.5 s per
    // quarter note adds 0.125 s.
    return time + getSecondsPerQuarterNoteAt(timeTrack, time) * quarterNotes;
}

bool SXMelodyNote::moveToScorePosition(int32_t quanta, double strength) {
    SXTimeTrack* const timeTrack = getTimeTrack();
    if (!timeTrack)
        return false;
    // Set first, because getScorePositionPlayTime reads it below. It stays set even when the move
    // is refused, so callers that need the old position must restore it.
    _setCurrentScorePositionQuanta(quanta);
    const double time = timeTrack->getTimeForQuanta(quanta);
    const double unquantizedTime =
        time + getSecondsPerQuarterNoteAt(timeTrack, time) * _unquantizedDistToQuantizedPosInQuarters;
    // The ratio blends the two places. With the position at 10 s, 0.5 s per quarter note and a
    // distance of 0.2, the unquantized time is 10.1; without a master offset, a ratio of 0.5 gives
    // 10.05 and a ratio of 1 gives 10.
    const double newTime = unquantizedTime + _quantizeRatio * (getScorePositionPlayTime() - unquantizedTime);
    // Keeps the length in quarter notes: 1 s at tempo 120 becomes 2 s at 60. It has to be read
    // before the anchor moves and before setCurrentPlaceInBar replaces the tempo.
    const double span = getTimeSegmentPlaySpan() * _currentTempo / timeTrack->getTempoAtQuanta(quanta);

    bool hasMoved = moveTimeAnchorToPlayTime(newTime);
    // Only the last note in the segment has an end of its own to set. The strength scales this
    // length, not the place of the anchor.
    if (!getNextNoteInSegment() && !_timeHandle->setEndX(getTimeAnchorPlayTime() + span * strength))
        hasMoved = false;
    setCurrentPlaceInBar(timeTrack);
    return hasMoved;
}

bool SXMelodyNote::moveToScorePositionWithOriginalTiming(int32_t quanta) {
    // Going back to the detected tempo makes moveToScorePosition scale the span from that tempo to
    // the one at the target.
    _setCurrentTempo(_origTempo);
    _setCurrentScoreQuantaSourceWaveAnchor(_origScoreQuantaSourceWaveAnchor);
    _setUnquantizedDistToQuantizedPosInQuarters(getOrigDistanceToScorePosition());
    return moveToScorePosition(quanta, 1);
}

// -- Distances

int32_t SXMelodyNote::getQuantaToNextNote(bool tonalOnly) {
    SXMelodyNote* const next = tonalOnly ? getNextTonalNote() : getNextNote();
    return next ? subtract(next->_currentScorePositionQuanta, _currentScorePositionQuanta) : getQuantaOfPlaySpan();
}

/// In whole quarter notes, and at least one.
int32_t SXMelodyNote::getQuantaOfPlaySpan() {
    SXTimeTrack* const timeTrack = getTimeTrack();
    if (!timeTrack)
        return SXQuantaPerQuarterNote;
    // A span of 1.3 s at tempo 120 is 2.6 quarter notes and is rounded to 3; one of 0.2 s is 0.4,
    // rounds to 0 and is raised to 1.
    const double quarterNotes = getTimeSegmentPlaySpan() * timeTrack->getTempoAtTime(getTimeAnchorPlayTime()) / 60;
    const int64_t quanta = ZKTruncate(quarterNotes * SXQuantaPerQuarterNote + 0.5);
    const int64_t wholeQuarterNotes = (quanta + SXQuantaPerQuarterNote / 2) / SXQuantaPerQuarterNote;
    return ZKSaturate<int32_t>(std::max<int64_t>(wholeQuarterNotes, 1) * SXQuantaPerQuarterNote);
}

int32_t SXMelodyNote::getGroupScorePosition(bool useGroups) {
    return (useGroups ? getFirstNoteOfGroup() : this)->_currentScorePositionQuanta;
}

int32_t SXMelodyNote::getQuantaToNextNoteForGroup(bool useGroups) {
    SXMelodyNote* last = this;
    // The distance runs from the first note of the group to the tonal note after its last. Without
    // groups the loop ends at once and the note is both.
    while (SXMelodyNote* const next = useGroups ? last->getNextNoteOfGroup() : nullptr)
        last = next;
    SXMelodyNote* const next = last->getNextTonalNote();
    return next ? subtract(next->_currentScorePositionQuanta, getGroupScorePosition(useGroups)) : getQuantaOfPlaySpan();
}

int32_t SXMelodyNote::getScorePositionGrid() {
    constexpr int32_t tripletQuanta = SXQuantaPerQuarterNote * 2 / 3;
    // Finds the coarsest grid that the detected position lies on, by halving a quarter note or,
    // for a position not divisible by 3, two thirds of one. If a quarter note had 480 quanta, 720
    // would give 240, and 160 would start at 320 and give 160. The loop ends at 1 at the latest,
    // which divides every position.
    int32_t grid = _origScorePositionQuanta % 3 == 0 ? SXQuantaPerQuarterNote : tripletQuanta;
    while (grid > 1 && _origScorePositionQuanta % grid != 0)
        grid /= 2;
    return grid;
}

// -- The same questions for the source wave or for the phrase

SXMelodyNote* SXMelodyNote::getPreviousNoteInContext(bool inSource) {
    return inSource ? getPreviousNoteInSegment() : getPreviousNote();
}

SXMelodyNote* SXMelodyNote::getNextTonalNoteInContext(bool inSource) {
    return inSource ? getNextTonalNoteInSegment() : getNextTonalNote();
}

SXMelodyNote* SXMelodyNote::getPreviousTonalNoteInContext(bool inSource) {
    return inSource ? getPreviousTonalNoteInSegment() : getPreviousTonalNote();
}

double SXMelodyNote::getTimeAnchorInContext(bool inSource) {
    return inSource ? getTimeAnchorInSourceWave() : getTimeAnchorPlayTime();
}

double SXMelodyNote::getTimeSegmentSpanInContext(bool inSource) {
    return inSource ? getTimeSegmentSourceSpan() : getTimeSegmentPlaySpan();
}

double SXMelodyNote::getDistanceToNextTonalNoteInContext(bool inSource) {
    return inSource ? getSourceDistanceToNextTonalNote() : getPlayDistanceToNextTonalNote();
}

int32_t SXMelodyNote::getScorePositionQuanta(bool inSource) const {
    return inSource ? _origScorePositionQuanta : _currentScorePositionQuanta;
}

void SXMelodyNote::setScorePositionQuanta(bool inSource, int32_t quanta, SXTimeTrack* timeTrack, bool alsoCurrent) {
    if (inSource)
        setOrigScorePosition(timeTrack, quanta, alsoCurrent);
    else
        setCurrentScorePosition(quanta, true);
    invalidateRepresentations(ZTItemRepresentation::Geometry);
    if (SXMelodyNote* previous = getPreviousTonalNote())
        previous->invalidateScoreRepresentations(); // it is written as long as it is to this one
}
