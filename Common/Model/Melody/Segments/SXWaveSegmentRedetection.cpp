/*
 * Replaces the notes of a segment with copies of those detected in its sound, keeping its place in
 * the melody. One way takes the notes and shifts them as a whole, the other maps them through the
 * play times that the old notes had and can carry shared edits over. Whatever is needed from the
 * old notes is read first, because takeDetectedNotesInRange removes them. After that come the play
 * times, the tables and last the melody, which gets the finished notes.
 */
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/Melody/Segments/SXSharedNoteEdits.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXMusicalTime.h"
#include "Common/Model/Time/SXTakeTimes.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/Collections/ZKList.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

/// The index of the note for which the time is nearest; the first one of equals.
template <class GetTime>
int32_t findNearestNote(ZKList* notes, double time, GetTime getTime) {
    int32_t nearest = 0;
    // Index 0 is also the answer for an empty list, so callers have to make sure there are notes.
    double shortest = 100000;
    for (int32_t index = 0; index < notes->getCount(); ++index) {
        const double distance = std::abs(getTime(notes->getObjectAtIndex<SXMelodyNote>(index)) - time);
        if (distance < shortest) {
            shortest = distance;
            nearest = index;
        }
    }
    return nearest;
}

/// The first and the last one. A note of which only a little lies in the range is left to the one beside it.
std::pair<int32_t, int32_t> findNotesInRange(ZKList* notes, double start, double end, double shortestNote) {
    const auto getStart = [](SXMelodyNote* note) { return note->getStartInSourceWave(); };
    const auto getEnd = [](SXMelodyNote* note) { return note->getEndInSourceWave(); };
    int32_t first = findNearestNote(notes, start, getStart);
    int32_t last = findNearestNote(notes, end, getEnd);
    // For notes that start at 1 s and 2 s and a shortest note of 0.05 s, a range from 1.7 s is
    // nearest to 2 s, but misses 0.3 s, so the note at 1 s is taken. From 1.97 s the note at 2 s
    // stays the first.
    if (first > 0 && getStart(notes->getObjectAtIndex<SXMelodyNote>(first)) > start + shortestNote)
        --first;
    if (last < notes->getCount() - 1 && getEnd(notes->getObjectAtIndex<SXMelodyNote>(last)) < end - shortestNote)
        ++last;
    // In a very short range the last one can come out before the first; this way there is still
    // one note.
    return {first, std::max(first, last)};
}

double getFirstBarTime(SXTimeTrack* timeTrack) {
    SXBarTimeDefinition* firstBar = timeTrack ? timeTrack->getFirstBarPosition() : nullptr;
    return firstBar ? firstBar->getExternalTime() : 0;
}

} // namespace

bool SXWaveSegment::hasDetectedNotes() const {
    ZKList* detectedNotes = _sourceWave ? _sourceWave->getNotes() : nullptr;
    return detectedNotes && detectedNotes->getCount() > 0;
}

void SXWaveSegment::takeNotesFromDetectedSourceWave(bool usesTimeTracks, bool changesOnlyNoteList) {
    if (!_melody || !hasDetectedNotes())
        return;
    // Keeps the segment alive while its notes are removed and the melody takes the new ones.
    const ZKRef<SXWaveSegment> self(this);
    // Without notes there is no range to keep either: getSourceRangeUpToNextNote needs a first and
    // a last note.
    const bool takesAll = _melody->isDefinitionMelody() || _notes.isEmpty();
    // Where the beginning of the sound would lie in play time. Read again after the notes are
    // replaced, the difference brings the sound back: 8 s before and 0 s after give an offset of 8
    // s.
    const double oldPlayTimeOfSound = getPlayStartTime() - _timeOffsetToSourceWave;
    takeDetectedNotesInRange(takesAll ? SourceRange{0, _sourceWave->getDuration()} : getSourceRangeUpToNextNote());
    const double playTimeOfSound = getPlayStartTime() - _timeOffsetToSourceWave;
    // With time tracks the first bars are laid on each other: a bar at 4 s in the melody and at 1
    // s in the sound gives 3 s. A missing track or bar counts as 0.
    const double offset = usesTimeTracks
                              ? getFirstBarTime(_melody->getTimeTrack()) - getFirstBarTime(_sourceWave->getTimeTrack())
                              : oldPlayTimeOfSound - playTimeOfSound;
    shiftInPlayTime(SXQuantaPerWholeNote / 8, offset);
    updateTables();
    giveNotesToMelody(changesOnlyNoteList);
}

namespace {

/// The times of a new version of a whole sound. One that lasts as long as the phrase has played the old one was made at
/// the phrase's tempo, and is played as it is.
SXTakeTimes findTimesOfNewVersion(const SXTakeTimes& times, double oldDuration, double duration) {
    constexpr double tolerance = 0.02; // seconds
    const double start = times.getPlayTime(0);
    const double difference = std::abs(times.getPlayTime(oldDuration) - start - duration);
    // An old sound of 8 s, played in 10 s, and a new one of 10.005 s differ by 0.005 s, so the new
    // one runs at speed 1 from the same start. The second limit is 0 if both sounds last equally
    // long, which keeps the old times.
    const bool isAtTempoOfPhrase = difference < std::min(tolerance, std::abs(oldDuration - duration));
    return isAtTempoOfPhrase ? SXTakeTimes({0, start}, 1) : times;
}

SXSharedNoteEdits findSharedEdits(const SXWaveSegment* segment) {
    const ZKRef<ZKList> notesOfSound = ZKNew<ZKList>();
    // The notes of this segment are among them, so this has to run while it still has the old
    // ones.
    for (const SXWaveSegment* other : ZKEach<SXWaveSegment>(segment->getSourceWave()->getWaveSegments()))
        if (other->getMelody() == segment->getMelody())
            notesOfSound->addObjectsFromList(other->getNotes());
    return SXSharedNoteEdits(segment->getNotes(), notesOfSound);
}

} // namespace

void SXWaveSegment::takeNotesOfNewDetection(bool changesOnlyNoteList, bool keepsSharedEdits) {
    if (!_melody || !hasDetectedNotes())
        return;
    if (_melody->isDefinitionMelody() || _notes.isEmpty())
        return takeNotesFromDetectedSourceWave(false, changesOnlyNoteList);
    const ZKRef<SXWaveSegment> self(this);
    if (getFirstNote()->getStartInSourceWave() >= _sourceWave->getDuration())
        return removeFromMelody(); // of a new sound that has ended before
    const SXSharedNoteEdits edits = keepsSharedEdits ? findSharedEdits(this) : SXSharedNoteEdits();
    // A phrase that went up to the end of the old sound goes up to the end of the new one, be it
    // longer or shorter. Others keep the end of their last note.
    const bool reachedEndOfSound = _endMargin <= 0;
    const double end = reachedEndOfSound ? _sourceWave->getDuration() : getLastNote()->getEndInSourceWave();
    SXTakeTimes times = findTimesOfSound(end);
    if (reachedEndOfSound && getFirstNote()->getStartInSourceWave() <= 0)
        times = findTimesOfNewVersion(times, getLastNote()->getEndInSourceWave(), end);
    takeDetectedNotesInRange({getFirstNote()->getStartInSourceWave(), std::min(end, findEndOfRoom(times))});
    takePlayTimes(times);
    updateTables();
    giveNotesToMelody(changesOnlyNoteList);
    // Giving the notes to the melody can leave the segment without one, and then there is nothing
    // to apply the edits to.
    if (_melody)
        edits.applyTo(_notes, _melody);
}

void SXWaveSegment::giveNotesToMelody(bool changesOnlyNoteList) {
    if (changesOnlyNoteList)
        _melody->insertNotesOfWaveSegment(this);
    else
        _melody->takeDetectedNotesOfWaveSegment(this);
}

// Needs at least one detected note, which both callers check. The first and last notes are fitted
// to the range in both directions: stretched to its edge if they fall short of it, cut if they
// reach beyond.
void SXWaveSegment::takeDetectedNotesInRange(SourceRange range) {
    ZKList* detectedNotes = _sourceWave->getNotes();
    const auto [firstIndex, lastIndex] = findNotesInRange(detectedNotes, range.start, range.end, shortestCutNote);
    while (getLastNote())
        _removeNote(getLastNote());
    for (int32_t index = firstIndex; index <= lastIndex; ++index)
        takeCopyOfDetectedNote(detectedNotes->getObjectAtIndex<SXMelodyNote>(index));
    // Fills the little piece that findNotesInRange took from the note before. The very first
    // detected note keeps its start, as there is nothing before it to replace.
    if (firstIndex > 0 && getFirstNote()->getStartInSourceWave() > range.start)
        getFirstNote()->_setStartInSourceWave(range.start);
    if (lastIndex < detectedNotes->getCount() - 1 && getLastNote()->getEndInSourceWave() < range.end)
        getLastNote()->_setEndInSourceWave(range.end);
    cutNotesToRange(range);
    _setSoundOfNotes(0, 0, 0);
    setNoteTimeHandles();
    updateTimeRange(_notes, defaultMargin, defaultMargin);
    applyPlayAlgorithm(_sourceWave->getPlayAlgorithmParams());
    letDetectedNotesFollowPitch();
}

void SXWaveSegment::letDetectedNotesFollowPitch() {
    if (!_sourceWave->hasUnsavedPitches() || (_melody && _melody->isDefinitionMelody()))
        return;
    for (SXMelodyNote* note : _notes)
        note->followAnalysedPitch();
}

// From the first note on, and no more of the sound than there is room for in the melody.
SXWaveSegment::SourceRange SXWaveSegment::getSourceRangeUpToNextNote() {
    const double start = getFirstNote()->getStartInSourceWave();
    const double end = getLastNote()->getEndInSourceWave();
    SXMelodyNote* nextNote = getLastNote()->getNextNote();
    // Counts play time as time in the sound: for 2 s to 8 s of the sound, played from 10 s with
    // the next note at 14 s, the range ends at 2 + 4 = 6 s.
    return {start, nextNote ? std::min(end, start + nextNote->getStartTime() - getFirstNote()->getStartTime()) : end};
}

/// The moment of the sound at which the next one begins, which has new notes too if it is the same.
double SXWaveSegment::findEndOfRoom(const SXTakeTimes& times) {
    SXMelodyNote* nextNote = getLastNote()->getNextNote();
    if (!nextNote)
        return _sourceWave->getDuration();
    const SXWaveSegment* next = nextNote->getWaveSegment();
    const double start = nextNote->getStartInSourceWave();
    const bool isDetectedAnew = next->_sourceWave == _sourceWave;
    // The play time is turned back into a time of this sound: if the phrase starts the sound at 10
    // s and plays at half speed, a neighbour at 14 s leaves room for 2 s.
    return times.getSourceTime(isDetectedAnew ? next->findTimesOfSound(start).getPlayTime(start)
                                              : nextNote->getStartTime());
}

void SXWaveSegment::takeCopyOfDetectedNote(SXMelodyNote* detectedNote) {
    SXMelodyNote* note = detectedNote->copy();
    _addNote(note);
    // Set after the note is added and from the detected one, so the end holds whatever copying and
    // adding did to it.
    note->_setEndInSourceWave(detectedNote->getEndInSourceWave());
}

void SXWaveSegment::cutNotesToRange(SourceRange range) {
    SXMelodyNote* first = getFirstNote();
    // Cuts where the edge lies strictly inside the note. A note wholly outside is left alone, as a
    // cut would turn its start and end around.
    if (first->getStartInSourceWave() < range.start && first->getEndInSourceWave() > range.start)
        first->resetStartInSourceWave(range.start);
    SXMelodyNote* last = getLastNote();
    if (last->getStartInSourceWave() < range.end && last->getEndInSourceWave() > range.end)
        last->_setEndInSourceWave(range.end);
}
