/*
 * Moves selected notes by seconds or by score quanta. The notes are queued and taken out as runs,
 * and a NoteMove shifts each run together with the notes beside it. The changes go through one
 * SXTimeEdit, and the loop ends as soon as that no longer succeeds; the edit's finish gives the
 * result. What lies in the direction of the move gives way before the run is moved, and what lies
 * behind follows afterwards.
 */
#include "Common/Model/Melody/Edits/SXNoteRun.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

// Moving notes in time, and what their neighbours do. In the same wave segment a silence gives way and a tonal note
// keeps its place; a neighbour of another wave segment is shortened by notes that run into it, and follows those that
// leave it.

namespace {

/// How far the notes go: some seconds, or along the score.
class NoteMove {
public:
    NoteMove(SXTimeEdit& edit, double seconds) : _edit(edit), _seconds(seconds) {}
    NoteMove(SXTimeEdit& edit, SXTimeTrack* timeTrack, int32_t quanta)
        : _edit(edit), _timeTrack(timeTrack), _quanta(quanta) {}

    void moveRun(SXNoteRun& run) {
        const bool isLater = _timeTrack ? _quanta > 0 : _seconds > 0;
        // The same way along the score takes different times: a quarter note lasts 0.5 s at 120
        // beats a minute and 1 s at 60. The seconds are therefore found anew for each run, from
        // the note that leads the move.
        if (_timeTrack)
            _seconds = getSecondsFor(isLater ? run.last : run.first);
        if (isLater)
            moveLater(run);
        else
            moveEarlier(run);
    }

private:
    void moveLater(SXNoteRun& run);
    void moveEarlier(SXNoteRun& run);
    void moveFirstNoteEarlier(SXNoteRun& run);
    void letNextNoteFollow(SXNoteRun& run);
    void moveWholeNotes(ZKList* notes);

    int32_t getNewQuanta(SXMelodyNote* note) const {
        // Added in 64 bits and limited to the range of 32 bits, so that a position near the end
        // cannot wrap around to a negative one.
        return ZKSaturate<int32_t>(int64_t{note->getCurrentScorePositionQuanta()} + _quanta);
    }
    /// What the way along the score is in time, from the note's position on.
    double getSecondsFor(SXMelodyNote* note) const {
        return _timeTrack->getTimeForQuanta(getNewQuanta(note)) -
               _timeTrack->getTimeForQuanta(note->getCurrentScorePositionQuanta());
    }

    SXTimeEdit& _edit;
    double _seconds = 0;
    SXTimeTrack* _timeTrack = nullptr;
    int32_t _quanta = 0;
};

// The list can be empty, when the only note of a run was already moved by itself.
void NoteMove::moveWholeNotes(ZKList* notes) {
    if (_timeTrack)
        _edit.mustMove(_edit.shiftNotes(notes, _quanta));
    else
        _edit.moveNotes(notes, _seconds);
}

void NoteMove::moveLater(SXNoteRun& run) {
    // Inside a segment the last note shares a border with the next one. A silence there moves out
    // of the way first, then the last note moves by its anchor and leaves the list, so that it
    // isn't moved twice.
    if (run.isNextInSegment()) {
        if (run.next->isNonTonal()) {
            run.moveEndOfNextSilence(_edit, _seconds);
            _edit.moveAnchorAsFarAsPossible(run.next, _seconds);
        }
        _edit.mustMove(_timeTrack ? _edit.moveToScorePosition(run.last, getNewQuanta(run.last))
                                  : _edit.moveAnchor(run.last, _seconds));
        run.notes->removeLastObject();
    }
    moveWholeNotes(run.notes);
    if (run.next && !run.isNextInSegment()) {
        // Measured after the move. If the last note now ends at 4.2 s and the next segment starts
        // at 4.0 s, the end goes back by 0.2 s.
        const double overlap = _edit.getEndTime(run.last) - _edit.getStartTime(run.next);
        if (overlap > 0)
            _edit.mustMove(_edit.moveEnd(run.last, -overlap));
    }
    run.letPreviousNoteFollow(_edit, _seconds);
}

void NoteMove::moveEarlier(SXNoteRun& run) {
    if (run.isPreviousInSegment())
        moveFirstNoteEarlier(run);
    else if (run.previous)
        run.shortenPreviousNote(_edit, _seconds);
    // If the note before could not give way, the rest of the run stays where it is.
    if (!_edit.succeeds())
        return;
    moveWholeNotes(run.notes);
    if (run.next)
        letNextNoteFollow(run);
}

void NoteMove::moveFirstNoteEarlier(SXNoteRun& run) {
    if (_timeTrack) {
        if (run.previous->isNonTonal())
            run.moveFirstNoteEarlier(_edit, _seconds);
        _edit.mustMove(_edit.moveToScorePosition(run.first, getNewQuanta(run.first)));
    } else if (_edit.mustMove(run.moveFirstNoteEarlier(_edit, _seconds)) && !run.first->getNextNoteInSegment())
        _edit.moveEnd(run.first, _seconds);
    run.notes->removeObjectAtIndex(0);
}

void NoteMove::letNextNoteFollow(SXNoteRun& run) {
    const bool endsSegment = !run.next->getNextNoteInSegment();
    // A silence that closes its segment goes along as a whole, with its anchor and its end.
    if (run.next->isNonTonal() && endsSegment) {
        _edit.moveAnchor(run.next, _timeTrack ? getSecondsFor(run.next) : _seconds);
        _edit.moveEnd(run.next, _seconds);
    }
    if (!run.isNextInSegment()) {
        // The seconds are negative here, so the end moves later again: after a move by -0.3 s, an
        // end that went from 4.0 to 3.7 s returns to 4.0 s and stays with the next segment.
        if (SXFollowsEdge(_edit, run.last, _edit.getStartTime(run.next) - _edit.getEndTime(run.last)))
            _edit.mustMove(_edit.moveEnd(run.last, -_seconds));
    } else if (run.next->isNonTonal() && !endsSegment && _edit.isStretchedMore(run.last, run.next->getWaveSegment()))
        _edit.mustMove(_edit.moveAnchor(run.next, _seconds));
}

/// Silences at the end are moved by the notes before them.
ZKRef<ZKList> getSelectedNotesToMove(SXMelody* melody) {
    // A copy, because the moves below take notes off the end of the list they are given.
    ZKRef<ZKList> notes = ZKList::createWithList(melody->getSelectedNotes(true));
    auto* last = notes->getLastObject<SXMelodyNote>();
    if (notes->getCount() > 1 && last->isNonTonal() && last->getNextNoteInSegment())
        notes->removeLastObject();
    return notes;
}

} // namespace

// -- By seconds

bool SXMelody::moveSelectedNotesTime(int32_t gridQuanta, double seconds) {
    return moveNotesTime(getSelectedNotesToMove(this), gridQuanta, seconds);
}

bool SXMelody::moveNotesTime(ZKList* notes, int32_t gridQuanta, double seconds) {
    if (!notes)
        return false;
    SXRemoveNonTonalNotesFromEnd(notes);
    if (notes->getCount() == 0)
        return false;
    SXTimeEdit edit(this);
    NoteMove move(edit, seconds);
    // The queue is filled after the silences were removed, so that none of them ends the last run.
    for (SXNoteQueue queue(notes); queue.getFirst() && edit.succeeds();) {
        SXNoteRun run(queue.takeRun());
        move.moveRun(run);
    }
    return edit.finish(gridQuanta);
}

// -- Along the score

bool SXMelody::moveSelectedNotesByQuanta(int32_t quanta, int32_t gridQuanta) {
    return moveNotesByQuanta(getSelectedNotesToMove(this), quanta, gridQuanta);
}

bool SXMelody::moveNotesByQuanta(ZKList* notes, int32_t quanta, int32_t gridQuanta) {
    if (!notes || !getTimeTrack())
        return false;
    SXRemoveNonTonalNotesFromEnd(notes);
    if (notes->getCount() == 0)
        return false;
    SXTimeEdit edit(this);
    NoteMove move(edit, getTimeTrack(), quanta);
    const ZKRef<ZKList> neighbours = ZKNew<ZKList>();
    for (SXNoteQueue queue(notes); queue.getFirst() && edit.succeeds();) {
        SXNoteRun run(queue.takeRun());
        move.moveRun(run);
        // A note after the run only gives way to a later move, while the one before it can be
        // affected in both directions.
        if (run.next && quanta > 0)
            neighbours->addObject(run.next);
        if (run.previous)
            neighbours->addObject(run.previous);
    }
    // What stands around the notes takes its place in the score from its time.
    for (SXMelodyNote* neighbour : ZKEach<SXMelodyNote>(edit.succeeds() ? neighbours.get() : nullptr))
        findScorePositions(ZKList::createWithObjects(neighbour), gridQuanta);
    return edit.finishInScore(gridQuanta);
}
