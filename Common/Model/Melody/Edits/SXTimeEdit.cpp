/*
 * Carries out moves of notes as one edit that either holds as a whole or is taken back. Each move
 * first saves the notes it can affect, then marks the moved ones, whose time tables are refreshed
 * when a start or end time is next asked for. A failed step only clears the success flag; the
 * finish functions then roll back, or else settle overlaps, collect the notes that really changed
 * and assign score positions to them.
 */
#include "Common/Model/Melody/Edits/SXTimeEdit.h"

#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "ZKFoundation/Model/ZKUndoManager.h"

#include <cmath>

// Time range and undo count are the state to return to, so the edit must be created before the
// first change.
SXTimeEdit::SXTimeEdit(SXMelody* melody) : _melody(melody), _oldRange(melody->getNotesTimeRange()) {
    ZKUndoManager* undoManager = melody->getUndoManager();
    _oldUndoCount = undoManager ? undoManager->getCurrentFrameInvocationCount() : 0;
}

// -- What is put back when the edit fails

void SXTimeEdit::prepare(SXMelodyNote* note) {
    // Both neighbours are saved because moving a note can change where they start or end.
    save(note);
    for (SXMelodyNote* neighbour : {note->getPreviousNote(), note->getNextNote()})
        if (neighbour)
            save(neighbour);
}

void SXTimeEdit::prepare(const ZKList* notes) {
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        prepare(note);
}

void SXTimeEdit::save(SXMelodyNote* note) {
    // The first save holds. A note prepared again after a move would otherwise replace its
    // original times with the moved ones.
    if (_oldTimes.contains(note))
        return;
    note->saveMoveSnapshot();
    _oldTimes.emplace(note, Times{note->getStartTime(), note->getEndTime()});
    _preparedNotes->addObject(note);
    // Play rates are those before the edit. The stretch tests look them up with at(), so a note of
    // the wave segment must have been prepared by then.
    if (SXWaveSegment* waveSegment = note->getWaveSegment(); !_oldPlayRates.contains(waveSegment))
        _oldPlayRates.emplace(waveSegment, waveSegment->getPlayRate());
}

void SXTimeEdit::rollBack() {
    const ZKRef<ZKList> notes = _melody->getRemainingNotes(_preparedNotes);
    for (SXMelodyNote* note : SXGetNotesBackwards(notes))
        note->restoreMoveSnapshot();
    _melody->notesDidChange(notes, SXTimingChange);
    if (ZKUndoManager* undoManager = _melody->getUndoManager())
        undoManager->truncateCurrentFrame(_oldUndoCount); // there is nothing to undo
}

// -- Moves

bool SXTimeEdit::moveAnchor(SXMelodyNote* note, double seconds) {
    prepare(note);
    _notesMovedSinceUpdate->addObject(note);
    return note->shiftTimeAnchorPlayTime(seconds);
}

double SXTimeEdit::moveAnchorAsFarAsPossible(SXMelodyNote* note, double seconds) {
    prepare(note);
    _notesMovedSinceUpdate->addObject(note);
    return note->shiftTimeAnchorPlayTimeAsFarAsPossible(seconds);
}

bool SXTimeEdit::moveEnd(SXMelodyNote* note, double seconds) {
    prepare(note);
    // The follower itself is already saved; preparing it adds the note behind it.
    if (SXMelodyNote* next = note->getNextNoteInSegment())
        prepare(next); // it begins there
    _notesMovedSinceUpdate->addObject(note);
    return note->shiftTimeSegmentEndPlayTime(seconds);
}

bool SXTimeEdit::moveToScorePosition(SXMelodyNote* note, int32_t quanta) {
    prepare(note);
    _notesMovedSinceUpdate->addObject(note);
    return note->moveToScorePosition(quanta, 1);
}

void SXTimeEdit::moveNotes(ZKList* notes, double seconds) {
    prepare(notes);
    _notesMovedSinceUpdate->addObjectsFromList(notes);
    _melody->moveNotesInTime(notes, seconds);
}

bool SXTimeEdit::shiftNotes(ZKList* notes, int32_t quanta) {
    prepare(notes);
    _notesMovedSinceUpdate->addObjectsFromList(notes);
    _melody->shiftNotesByQuanta(notes, quanta);
    return checkPreparedNotes();
}

bool SXTimeEdit::checkPreparedNotes() {
    // A separate list is walked, since preparing the neighbours adds to _preparedNotes meanwhile.
    const ZKRef<ZKList> notes = ZKList::createWithList(_preparedNotes);
    prepare(notes); // where a curve does not rise, its arms become shorter, and those beside them
    return SXMelody::checkMoves(notes);
}

void SXTimeEdit::warpNote(SXMelodyNote* note, double anchorShift, double endShift) {
    // After a failure the remaining warps are skipped, as the edit will be rolled back anyway.
    if (!_succeeds)
        return;
    // What moves on first makes room for the rest.
    const bool endsSegment = !note->getNextNoteInSegment();
    // The end goes first when it moves later, and after the anchor when it moves earlier, so the
    // anchor does not run into it. For a note with a follower in its wave segment endShift has no
    // effect.
    if (endsSegment && endShift > 0)
        mustMove(moveEnd(note, endShift));
    mustMove(moveAnchor(note, anchorShift));
    if (endsSegment && endShift <= 0)
        mustMove(moveEnd(note, endShift));
}

// -- Times

double SXTimeEdit::getStartTime(SXMelodyNote* note) {
    updateTables();
    return note->getStartTime();
}

double SXTimeEdit::getEndTime(SXMelodyNote* note) {
    updateTables();
    return note->getEndTime();
}

namespace {

/// Tables know play rates no better.
constexpr double stretchTolerance = 0.0001;

} // namespace

bool SXTimeEdit::isStretchedMore(SXMelodyNote* note, SXWaveSegment* waveSegment) const {
    // A stretch of 1.2 at an old play rate of 0.9 gives 1.08 and counts as more. Products from
    // 0.9999 to 1.0001 count as neither more nor less.
    return note->getTimeHandle()->getStretch() * _oldPlayRates.at(waveSegment) > 1 + stretchTolerance;
}

bool SXTimeEdit::isStretchedLess(SXMelodyNote* note, SXWaveSegment* waveSegment) const {
    return note->getTimeHandle()->getStretch() * _oldPlayRates.at(waveSegment) < 1 - stretchTolerance;
}

/// Wave segments map times by tables, which do not know of the moves yet.
void SXTimeEdit::updateTables() {
    const ZKRef<ZKList> notes = _melody->getRemainingNotes(_notesMovedSinceUpdate);
    // Cleared so that the next question about a time does not invalidate the same tables again.
    _notesMovedSinceUpdate->removeAllObjects();
    SXForEachWaveSegment(notes,
                         [](SXWaveSegment* waveSegment, ZKList* run) { waveSegment->invalidateTimeTables(run); });
}

// -- The end

template <class AssignScorePositions>
bool SXTimeEdit::finishWith(AssignScorePositions assignScorePositions) {
    if (!_succeeds) {
        rollBack();
        return false;
    }
    const ZKRef<ZKList> movedNotes = updateMovedNotes();
    // The function never receives an empty list, so finishInScore can use the first and last note
    // without a test.
    if (movedNotes->getCount() > 0)
        assignScorePositions(movedNotes.get());
    _melody->postTimeRangeIfChanged(_oldRange);
    return true;
}

bool SXTimeEdit::finish(int32_t gridQuanta) {
    return finishWith([=, this](ZKList* movedNotes) { _melody->findScorePositions(movedNotes, gridQuanta); });
}

bool SXTimeEdit::finishInScore(int32_t gridQuanta) {
    return finishWith([=, this](ZKList* movedNotes) {
        SXSourceWave::setSilentNoteQuanta(_melody->getMelodyNotes(), movedNotes, _melody->getTimeTrack(), false, true);
        const int32_t first = movedNotes->getFirstObject<SXMelodyNote>()->getIndexInContext(false);
        const int32_t last = movedNotes->getLastObject<SXMelodyNote>()->getIndexInContext(false);
        // The range excludes its end: with moved notes at indices 3 and 5 it is 3 to 6.
        _melody->repairScorePositionOrderInRange(first, last + 1, gridQuanta);
    });
}

bool SXTimeEdit::finishKeepingScorePositions() {
    return finishWith([](ZKList* movedNotes) {});
}

/// Answers the notes that start elsewhere or last longer or shorter than before.
ZKRef<ZKList> SXTimeEdit::updateMovedNotes() {
    constexpr double tolerance = 0.00001;
    // The tables must know the moves before overlaps are looked for, and the notes shortened by
    // that need an update of their own.
    _melody->notesDidChange(_melody->getRemainingNotes(_preparedNotes), SXTimingChange, SXUpdateTables);
    ZKList* shortenedNotes = _melody->resolveOverlapsAroundNotes(_preparedNotes);
    _melody->notesDidChange(shortenedNotes, SXTimingChange, SXUpdateTables);

    const ZKRef<ZKList> movedNotes = ZKList::createWithList(shortenedNotes);
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(_melody->getRemainingNotes(_preparedNotes))) {
        const Times& old = _oldTimes.at(note);
        const double start = note->getStartTime();
        // Compares lengths, not ends. A note that went from 1.0–2.0 s to 1.5–2.5 s has a change of
        // 0 and loses just its geometry; one that now lasts until 2.2 s from the same start loses
        // all its representations.
        const double durationChange = note->getEndTime() - start - (old.end - old.start);
        if (std::abs(durationChange) > tolerance)
            note->invalidateRepresentations();
        else if (std::abs(start - old.start) > tolerance)
            note->invalidateRepresentations(ZTItemRepresentation::Geometry);
        else
            continue;
        movedNotes->addObject(note);
    }
    return _melody->getRemainingNotes(movedNotes);
}
