/*
 * Derives the notes' score positions from their times, and moves the notes in time when the score
 * side has changed. In the first direction the melody's notes, a time track and a grid go to
 * SXSourceWave, which does the search. In the other direction each note is moved to the position
 * it already holds, last note first, with the curves' increasing check switched off before the
 * first move and the notes checked after the last one. The closing helpers measure the melody's
 * time range, so that a caller who took the range before an edit can have a changed one announced
 * afterwards.
 */
#include "Common/Model/Melody/Edits/SXTimeEdit.h"
#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyTrack.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <cmath>

// How the notes' places in the score follow their times, and their times the score.

// -- Score positions from times

void SXMelody::findScorePositions(ZKList* notes, int32_t gridQuanta) {
    SXTimeTrack* timeTrack = getTimeTrack();
    // Null stands for all notes, while an empty list is taken literally and nothing happens. The
    // search gets the whole melody besides the wanted notes.
    ZKList* wantedNotes = notes ? notes : ZKList::createWithList(_melodyNotes);
    if (timeTrack && wantedNotes->getCount() > 0 && _melodyNotes.getCount() > 0)
        SXSourceWave::findScoreNotePositionsWithGrid(_melodyNotes, wantedNotes, timeTrack, gridQuanta, false, true);
}

/// The melody's own time track, or that of the sound that it starts with.
SXTimeTrack* SXMelody::getTimeTrackOrDetectedOne() {
    if (SXTimeTrack* timeTrack = getTimeTrack())
        return timeTrack;
    // Any link of this chain may be missing, so callers have to expect null even from a melody
    // that has notes.
    SXWaveSegment* waveSegment = getWaveSegmentOfFirstNote();
    return waveSegment && waveSegment->getSourceWave() ? waveSegment->getSourceWave()->getTimeTrack() : nullptr;
}

// Unlike findScorePositions, this also works without a time track of the melody's own, by falling
// back on that of the first note's sound.
void SXMelody::reassignScorePositions(ZKList* notes, int32_t gridQuanta) {
    SXTimeTrack* timeTrack = getTimeTrackOrDetectedOne();
    // Here an empty list means all notes, just like null.
    ZKList* wantedNotes = notes && notes->getCount() > 0 ? notes : ZKList::createWithList(_melodyNotes);
    if (!timeTrack || wantedNotes->getCount() == 0)
        return;
    // A definition plays its sound from the start on, so that one position holds for both.
    const bool isInSourceTime = _isDefinitionMelody || !getTimeTrack();
    SXSourceWave::findScoreNotePositionsWithGrid(_melodyNotes, wantedNotes, timeTrack, gridQuanta, true,
                                                 isInSourceTime);
    // With a time track of its own, a melody that is no definition needs this second search. It
    // repeats the one above with the last two arguments changed, and has to use the same grid.
    if (!isInSourceTime)
        SXSourceWave::findScoreNotePositionsWithGrid(_melodyNotes, wantedNotes, timeTrack, gridQuanta, false, true);
}

// The source wave of the first note supplies the time track for the whole list, so the notes
// passed together are expected to come from one sound. Null and empty lists do nothing here; they
// do not stand for all notes.
void SXMelody::assignScorePositionsFromSource(ZKList* notes, int32_t gridQuanta) {
    if (!notes || notes->getCount() == 0)
        return;
    if (_isDefinitionMelody)
        return reassignScorePositions(notes, gridQuanta);
    if (SXSourceWave* sourceWave = notes->getFirstObject<SXMelodyNote>()->getSourceWave())
        SXSourceWave::findScoreNotePositionsWithGrid(_melodyNotes, notes, sourceWave->getTimeTrack(), gridQuanta, true,
                                                     false);
    // This follows even if the first note has no source wave, so the positions by the melody's own
    // time track are found in either case.
    findScorePositions(notes, gridQuanta);
}

// Halves the grid until it is no coarser than half a quarter note. A grid of four quarter notes
// goes through two and one to a half; a grid that is already fine enough, or zero, comes back
// unchanged.
int32_t SXMelody::limitScoreGrid(int32_t gridQuanta) {
    while (gridQuanta > SXQuantaPerQuarterNote / 2)
        gridQuanta /= 2;
    return gridQuanta;
}

void SXMelody::repairScorePositionOrder(int32_t gridQuanta) {
    repairScorePositionOrderInRange(0, _melodyNotes.getCount() - 1, gridQuanta);
}

// Score positions have to rise strictly from note to note, so two notes at the same position count
// as out of order too. The loop starts at 1 because the first note has no predecessor to compare
// with, and the upper limit keeps it from running at all in an empty melody.
void SXMelody::repairScorePositionOrderInRange(int32_t firstIndex, int32_t lastIndex, int32_t gridQuanta) {
    for (int32_t index = std::max(firstIndex, 1); index <= std::min(lastIndex, _melodyNotes.getCount() - 1); ++index) {
        auto* note = _melodyNotes[index];
        SXMelodyNote* previous = note->getPreviousNote();
        if (note->getCurrentScorePositionQuanta() > previous->getCurrentScorePositionQuanta())
            continue;
        // The note is searched again together with up to two notes before it, since the wrong
        // position may be the predecessor's. Later rounds compare with the positions found here.
        ZKRef<ZKList> notes = ZKNew<ZKList>();
        if (SXMelodyNote* beforePrevious = previous->getPreviousNote())
            notes->addObject(beforePrevious);
        notes->addObject(previous);
        notes->addObject(note);
        findScorePositions(notes, gridQuanta);
    }
}

// -- Times from score positions

bool SXMelody::updateNoteTimesFromTimeTrack(ZKList* barDefinitions) {
    const ZKRef<ZKList> notes = getNotesAffectedByBarDefinitions(barDefinitions);
    SXTimeEdit edit(this);
    edit.prepare(notes);
    // The spans must be read before any note moves. They are stored in the same backward order in
    // which the loop below walks, so that `place` finds the span of the right note.
    std::vector<double> oldSpans;
    for (SXMelodyNote* note : SXGetNotesBackwards(notes))
        oldSpans.push_back(note->getTimeSegmentPlaySpan());
    setIncreasingCheckEnabled(notes, false);
    size_t place = 0;
    for (SXMelodyNote* note : SXGetNotesBackwards(notes)) {
        note->moveToScorePosition(note->getCurrentScorePositionQuanta(), 1);
        const double oldSpan = oldSpans[place++];
        // The arms of the curve are stretched like the note itself: a span that goes from 0.5 to
        // 0.6 seconds gives 1.2. A span of zero cannot be divided by and counts as unchanged, and
        // deviations within 0.0001 of 1 are left alone.
        const double factor = oldSpan > 0 ? note->getTimeSegmentPlaySpan() / oldSpan : 1;
        if (factor > 1.0001 || factor < 0.9999)
            note->getTimeHandle()->adaptArmsToTimeScale(factor);
    }
    edit.checkCurves();
    // The positions were the input of this edit, so it is finished in the way that keeps them.
    return edit.finishKeepingScorePositions();
}

void SXMelody::resetNoteTimesToSourceTimes() {
    ZKList* notes = ZKList::createWithList(_melodyNotes);
    setIncreasingCheckEnabled(notes, false);
    for (SXMelodyNote* note : SXGetNotesBackwards(notes))
        note->resetTimeToSource();
    // The check comes after all notes are back, because halfway through the loop moved and unmoved
    // notes still stand side by side. Its result is not needed here.
    checkMoves(notes);
    notesDidChange(notes, SXTimingChange);
}

/// While notes pass through places where their curve does not rise, the check is off; `checkMoves` switches it on
/// again.
void SXMelody::setIncreasingCheckEnabled(ZKList* notes, bool isEnabled) {
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        note->getTimeHandle()->getBezierSegment()->setIncreasingCheckEnabled(isEnabled);
}

// The operator `&=` does not stop at the first failure, so each note is checked even when an
// earlier one has already failed. With `&&` in its place the remaining notes could be skipped.
bool SXMelody::checkMoves(ZKList* notes) {
    bool haveAllMoved = true;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        haveAllMoved &= note->checkMove(true);
    return haveAllMoved;
}

// -- The time range

double SXMelody::getFirstNoteStartTime() { return getFirstNote() ? getFirstNote()->getStartTime() : 0; }

// The last note in melody order decides, without a search for the latest end. An empty melody ends
// at 0, where it also starts.
double SXMelody::getLastNoteEndTime() {
    auto* last = _melodyNotes.getLast();
    return last ? last->getEndTime() : 0;
}

SXTimeRange SXMelody::getNotesTimeRange() { return {getFirstNoteStartTime(), getLastNoteEndTime()}; }

// Either end alone is enough. A start that goes from 2 to 2.00005 is taken for rounding, one that
// goes to 2.0002 is a change.
bool SXMelody::hasTimeRangeChanged(SXTimeRange oldRange) {
    constexpr double tolerance = 0.0001;
    const SXTimeRange range = getNotesTimeRange();
    return std::abs(range.start - oldRange.start) > tolerance || std::abs(range.end - oldRange.end) > tolerance;
}

void SXMelody::postTimeRangeIfChanged(SXTimeRange oldRange) {
    if (hasTimeRangeChanged(oldRange))
        postTimeRangeDidChange();
}

// The track checks its sound range before the notification goes out, so observers find that done.
// A melody outside an arrangement skips the check but still posts.
void SXMelody::postTimeRangeDidChange() {
    if (_track && _track->getArrangementObject())
        _track->checkSoundRange();
    ZKNotificationCenter::getDefaultCenter()->postNotification("SXMelodyTimeRangeDidChangeNotification"_zk, this);
}
