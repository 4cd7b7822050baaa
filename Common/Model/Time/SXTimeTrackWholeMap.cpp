/*
 * Copies, shifts, trims and reshapes the bar positions of a map. Some edits work on the bar
 * positions themselves and then rebuild the click table; deeper ones read the map as sixteenth
 * notes, change times or signatures there, and hand the row to
 * makeNewBarPositionsFromSubBeatEntries. A bar position held from before such a rebuild may no
 * longer belong to the map, so rebuildFromBarPosition finds its result again by time.
 */
#include "Common/Model/Signal/SXSmoothing.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTakeTimes.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <cmath>

// Edits of the whole map, or of all that follows a bar position. Some of them take the map apart into sixteenth notes,
// change these, and make bar positions of them again.

namespace {

/// In quarter notes per minute, for bars that share a bar position and for the sixteenths of one bar.
constexpr double tempoTolerance = 1;

/// A start may have moved a little when the map was made anew.
constexpr double startTolerance = 0.01;

/// Tempo changes are spread over so many seconds to both sides.
constexpr double smoothingTime = 1.5;

} // namespace

ZKList* SXTimeTrack::getBarPositionsFrom(SXBarTimeDefinition* barPosition) const {
    ZKList* barPositions = ZKList::createWithObjects();
    for (int32_t i = getIndexOfBarPosition(barPosition); i >= 0 && i < _barPositions.getCount(); ++i)
        barPositions->addObject(_barPositions[i]);
    return barPositions;
}

// Fills new objects with the other track's values, so the two tracks do not share bar positions.
// The click table is rebuilt last, once positions and state are in place.
SXTimeTrack* SXTimeTrack::takeBarPositionsFrom(SXTimeTrack* timeTrack) {
    const ZKRef<ZKList> copies = ZKNew<ZKList>();
    for (SXBarTimeDefinition* barPosition : timeTrack->_barPositions) {
        const ZKRef<SXBarTimeDefinition> copy = ZKNew<SXBarTimeDefinition>();
        copy->takeValuesFrom(barPosition);
        copies->addObject(copy);
    }
    _setBarPositions(copies);
    getFirstBarPosition()->_setIsNewDefinitionSequenceStart(true);
    _setDetectionState(timeTrack->_detectionState);
    rebuildClickTable();
    return this;
}

SXTimeTrack* SXTimeTrack::takeBarPositionsForSound(SXTimeTrack* timeTrack, double speed) {
    takeBarPositionsFrom(timeTrack);
    if (speed != 1)
        scaleTempo(speed, 0, 0);
    _setDetectionState(timeTrack->_detectionState); // nobody has chosen another tempo
    return this;
}

SXTimeTrack* SXTimeTrack::takeBarPositionsForSound(SXTimeTrack* timeTrack, const SXTakeTimes& times, double duration) {
    // At one speed the bar positions can stay as they are, scaled and shifted as a whole.
    // Otherwise a single bar may contain several speeds, so the time of each sixteenth is mapped
    // by itself and the bar positions are made anew from the result.
    if (times.isAtOneSpeed()) {
        takeBarPositionsForSound(timeTrack, times.getLongestStretch().speed);
        shiftBarPositions(times.getSourceTime(0));
        return this;
    }
    const double end = timeTrack->getQuarterNotesForTime(times.getPlayTime(duration));
    SubBeatEntries entries = timeTrack->getSubBeatEntries(end);
    std::erase_if(entries, [end](const SubBeatEntry& entry) { return entry.beat > end; });
    for (SubBeatEntry& entry : entries)
        entry.time = times.getSourceTime(entry.time);
    makeNewBarPositionsFromSubBeatEntries(std::move(entries), tempoTolerance, tempoTolerance);
    _setDetectionState(timeTrack->_detectionState);
    return this;
}

void SXTimeTrack::saveCopy() {
    _savedCopy = ZKNew<SXTimeTrack>();
    _savedCopy->takeBarPositionsFrom(this);
}

// -- Moving the map

void SXTimeTrack::moveFirstBarPositionTowards(double time) {
    SXBarTimeDefinition* first = getFirstBarPosition();
    const double bars = (time - first->getExternalTime()) / first->getSecondsPerBar();
    // Rounds to whole bars, with an exact half going to the smaller number. At 2 seconds a bar, a
    // time 3 seconds away is 1.5 bars and gives one step, while 3.2 seconds are 1.6 bars and give
    // two.
    const double steps = std::max(std::ceil(std::abs(bars) - 0.5), 0.0);
    if (steps > 0)
        first->moveStartBy(false, std::copysign(steps, bars) * first->getSecondsPerBar());
}

void SXTimeTrack::setStartTime(double time) { shiftBarPositions(time - getFirstBarPosition()->getExternalTime()); }

void SXTimeTrack::shiftBarPositions(double seconds) {
    for (SXBarTimeDefinition* barPosition : _barPositions)
        barPosition->moveStartBy(true, seconds);
    rebuildClickTable();
}

ZKList* SXTimeTrack::nudgeBarPositions(int32_t step) {
    const SXBarTimeDefinition* first = getFirstBarPosition();
    // A step of 1 or -1 stands for a whole bar and has its sign turned: 1 moves the map one bar
    // earlier. Other values are taken as quanta, with their sign kept.
    const int32_t quanta = std::abs(step) == 1 ? -step * first->getQuantaPerBar() : step;
    _setDetectionState(SXTimeIsFromUser);
    shiftBarPositions(quanta * first->getSecondsPerQuantum());
    return ZKList::createWithList(_barPositions);
}

// -- Trimming

int32_t SXTimeTrack::removeBarPositionsBeforeQuanta(int32_t quanta) {
    // The call gets the address of quanta and can move it back to the bar line, so the cut and the
    // returned value follow the adjusted number, not the one passed in.
    getTimeOfBarAtOrBeforeQuanta(&quanta);
    const double quarterNotes = SXGetQuarterNotesOfQuanta(quanta);
    SXBarTimeDefinition* barPosition = getBarPositionForQuarterNotes(quarterNotes);
    // Read before beats or bar positions are removed, so that the part that remains can be set
    // back to the time it had.
    const double start = barPosition->getTimeForQuarterNotes(quarterNotes);
    if (quarterNotes != barPosition->getStartQuarterNotes())
        barPosition->removeIndividualBeats(); // they are those of its first bar
    while (getFirstBarPosition() != barPosition)
        _removeBarPosition(getFirstBarPosition());
    barPosition->_setIsNewDefinitionSequenceStart(true);
    barPosition->setStartTime(start);
    rebuildClickTable();
    return quanta;
}

void SXTimeTrack::removeBarPositionsAfterTime(double time) {
    removeBarPositionsAfter(getBarPositionForTime(time));
    rebuildClickTable();
}

// Works from the end of the map backwards until barPosition is the last one, so it must belong to
// the map. The click table is left to the caller.
void SXTimeTrack::removeBarPositionsAfter(SXBarTimeDefinition* barPosition) {
    while (getLastBarPosition() != barPosition)
        _removeBarPosition(getLastBarPosition());
}

// -- Bars that follow the example of one

ZKList* SXTimeTrack::setFollowingBarsToSameTempo(SXBarTimeDefinition* barPosition) {
    // Takes the times of the map in which this bar position goes on, and puts the old signatures
    // on them.
    return rebuildFromBarPosition(barPosition, [](SubBeatEntries& old, SubBeatEntries& continued) {
        copySubBeatSignatures(old, continued);
        return continued;
    });
}

ZKList* SXTimeTrack::setFollowingBarsToSameSignature(SXBarTimeDefinition* barPosition) {
    const auto hasSignature = [=](SXBarTimeDefinition* other) {
        return other->getSignatureNum() == barPosition->getSignatureNum() &&
               other->getSignatureDenom() == barPosition->getSignatureDenom();
    };
    // When the bar position and all after it already share the signature, the map is not rebuilt,
    // and the empty list tells that nothing changed.
    if (std::ranges::all_of(ZKEach<SXBarTimeDefinition>(getBarPositionsFrom(barPosition)), hasSignature))
        return ZKList::createWithObjects();
    return rebuildFromBarPosition(barPosition, [](SubBeatEntries& old, SubBeatEntries& continued) {
        copySubBeatSignatures(continued, old);
        return old;
    });
}

// The function chooses what to take of the old map, and of one in which the bar position goes on for ever.
template <class Choose>
ZKList* SXTimeTrack::rebuildFromBarPosition(SXBarTimeDefinition* barPosition, Choose&& choose) {
    if (getIndexOfBarPosition(barPosition) < 0)
        return ZKList::createWithObjects();
    // The start and the old sixteenths must be read before the cut. The continued row is read
    // after it, when barPosition is the last one and has lost its individual beats.
    const double start = barPosition->getExternalTime();
    SubBeatEntries old = getSubBeatEntries(0);
    removeBarPositionsAfter(barPosition);
    barPosition->removeIndividualBeats();
    SubBeatEntries continued = getSubBeatEntries(0);
    makeNewBarPositionsFromSubBeatEntries(choose(old, continued), tempoTolerance, tempoTolerance);
    return getBarPositionsFrom(getBarPositionForTime(start + startTolerance));
}

ZKList* SXTimeTrack::setEqualBeatsInBar(SXBarTimeDefinition* barPosition) {
    if (getIndexOfBarPosition(barPosition) < 0)
        return ZKList::createWithObjects();
    barPosition->removeIndividualBeats();
    rebuildClickTable();
    return ZKList::createWithObjects(barPosition);
}

ZKList* SXTimeTrack::setEqualBeatsFromBar(SXBarTimeDefinition* barPosition) {
    ZKList* changed = getBarPositionsFrom(barPosition);
    for (SXBarTimeDefinition* following : ZKEach<SXBarTimeDefinition>(changed))
        following->removeIndividualBeats();
    rebuildClickTable();
    return changed;
}

void SXTimeTrack::smoothTempoChanges() {
    if (_barPositions.getCount() == 1)
        return;
    const SXBarTimeDefinition* first = getFirstBarPosition();
    const SXBarTimeDefinition* last = getLastBarPosition();
    const double quarterNotes = std::trunc(last->getStartQuarterNotes());
    const double seconds = last->getExternalTime() - first->getExternalTime();
    // Maps too short for an average count as 0.5 seconds a quarter note. The width is then 4 * 1.5
    // / 0.5 = 12 sixteenths to each side.
    const double secondsPerQuarterNote = seconds >= 0.1 && quarterNotes >= 1 ? seconds / quarterNotes : 0.5;
    const auto width = ZKTruncate<uint32_t>(4 * smoothingTime / secondsPerQuarterNote + 0.5);

    // The extra eight quarter notes give the smoothing some of the last tempo to work with after
    // the last change.
    SubBeatEntries entries = getSubBeatEntries(quarterNotes + 8);
    // Before the map its first tempo goes on, so that the start does not move.
    std::vector<double> times(width + entries.size());
    for (size_t i = 0; i < entries.size(); ++i)
        times[width + i] = entries[i].time;
    // Runs backwards from the first real entry, because each added time is computed from the one
    // after it.
    for (size_t i = width; i > 0; --i)
        times[i - 1] = times[i] - first->getSecondsPerQuarterNote() * 0.25;
    smoothCosineDouble(times, width);
    // Leaves out the added times in front, so that the row has its old length and its beats and
    // signatures still match.
    for (size_t i = 0; i < entries.size(); ++i)
        entries[i].time = times[width + i];
    makeNewBarPositionsFromSubBeatEntries(std::move(entries), tempoTolerance, tempoTolerance);
}
