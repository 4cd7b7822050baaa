/*
 * Moves one end of each run of notes by some seconds and shifts what lies between in proportion,
 * or bends the timing around a single note. Stretching takes the notes run by run, and the end and
 * the sign of the seconds choose one of four moves, which also make neighbours give way or follow.
 * The moves share one SXTimeEdit: a failed required step stops the work on further runs, and
 * finish gives the answer.
 */
#include "Common/Model/Melody/Edits/SXNoteRun.h"

#include <algorithm>
#include <cmath>

// Moving one end of some notes while the other stays, and what lies between in proportion. Neighbours behave as when
// notes are moved.

namespace {

// Serves one run after another. stretchRun has to set the fixed and the moved time before a move
// asks getShift for anything.
class NoteStretch {
public:
    NoteStretch(SXTimeEdit& edit, bool fromStart, double seconds)
        : _edit(edit), _fromStart(fromStart), _seconds(seconds) {}

    void stretchRun(SXNoteRun& run) {
        const double start = run.first->getTimeAnchorPlayTime();
        // With a next note in the segment the run reaches to the anchor of that note, otherwise to
        // the end of its own last time segment.
        const double end =
            run.isNextInSegment() ? run.next->getTimeAnchorPlayTime() : run.last->getTimeSegmentEndPlayTime();
        // A run without length is skipped, which also keeps getShift from dividing by zero.
        if (!(end > start))
            return;
        _fixedTime = _fromStart ? end : start;
        _movedTime = _fromStart ? start : end;
        if (_fromStart)
            _seconds > 0 ? moveStartLater(run) : moveStartEarlier(run);
        else
            _seconds > 0 ? moveEndLater(run) : moveEndEarlier(run);
    }

private:
    void moveStartLater(SXNoteRun& run);
    void moveStartEarlier(SXNoteRun& run);
    void moveEndLater(SXNoteRun& run);
    void moveEndEarlier(SXNoteRun& run);
    void pushNextNote(SXNoteRun& run);
    void pullNextNote(SXNoteRun& run);

    // Zero at the fixed end and the full amount at the moved one. With the fixed end at 10, the
    // moved one at 14 and 2 seconds, a time of 11 shifts by 2 * 1 / 4 = 0.5.
    double getShift(double time) const { return _seconds * (time - _fixedTime) / (_movedTime - _fixedTime); }

    SXTimeEdit& _edit;
    bool _fromStart;
    double _seconds;
    double _fixedTime = 0;
    double _movedTime = 0;
};

// -- At the start

void NoteStretch::moveStartLater(SXNoteRun& run) {
    // When moving later the last note goes first, so that each moves into room that its follower
    // has already left. Moves to an earlier time go forwards for the same reason.
    _edit.warpNotes(SXGetNotesBackwards(run.notes), [this](double time) { return getShift(time); });
    if (_edit.succeeds())
        run.letPreviousNoteFollow(_edit, _seconds);
}

void NoteStretch::moveStartEarlier(SXNoteRun& run) {
    if (run.isPreviousInSegment()) {
        // Taken before the first note moves, since its end will not be where it was.
        const double endShift = getShift(run.first->getTimeSegmentEndPlayTime());
        _edit.mustMove(run.moveFirstNoteEarlier(_edit, _seconds));
        if (_edit.succeeds() && !run.first->getNextNoteInSegment())
            _edit.mustMove(_edit.moveEnd(run.first, endShift));
        // The first note has been moved already and would be shifted a second time by the warp.
        run.notes->removeObjectAtIndex(0);
    } else if (run.previous)
        run.shortenPreviousNote(_edit, _seconds);
    _edit.warpNotes(SXGetNotes(run.notes), [this](double time) { return getShift(time); });
}

// -- At the end

void NoteStretch::moveEndLater(SXNoteRun& run) {
    if (run.isNextInSegment())
        pushNextNote(run);
    else if (run.next) {
        // A gap before the next note is used up first: if the run ends at 5.0, moves by 0.5 and
        // the next note starts at 5.3, that note is pushed by 0.2 only.
        const double overlap = _edit.getEndTime(run.last) + _seconds - _edit.getStartTime(run.next);
        if (overlap > 0)
            _edit.mustMove(_edit.moveAnchor(run.next, overlap));
    }
    _edit.warpNotes(SXGetNotesBackwards(run.notes), [this](double time) { return getShift(time); });
}

void NoteStretch::pushNextNote(SXNoteRun& run) {
    run.moveEndOfNextSilence(_edit, _seconds);
    SXMelodyNote* after = run.next->isNonTonal() ? run.next->getNextNote() : nullptr;
    if (!after) {
        _edit.mustMove(_edit.moveAnchor(run.next, _seconds));
        return;
    }
    // A non-tonal next note goes as far as it can alone, and the note after it gives way for the
    // rest. If 0.3 of 0.5 s was possible, the one after moves by 0.2 and then the next note by the
    // same 0.2. That last step is not required for success.
    const double rest = _seconds - _edit.moveAnchorAsFarAsPossible(run.next, _seconds);
    if (rest > 0 && _edit.mustMove(_edit.moveAnchor(after, rest)))
        _edit.moveAnchor(run.next, rest);
}

void NoteStretch::moveEndEarlier(SXNoteRun& run) {
    // Shortens the notes first; the neighbour is pulled only if that worked.
    _edit.warpNotes(SXGetNotes(run.notes), [this](double time) { return getShift(time); });
    if (run.next && _edit.succeeds())
        pullNextNote(run);
}

void NoteStretch::pullNextNote(SXNoteRun& run) {
    if (!run.isNextInSegment()) {
        if (SXFollowsEdge(_edit, run.next, _edit.getStartTime(run.next) - _edit.getEndTime(run.last)))
            _edit.mustMove(_edit.moveAnchor(run.next, _seconds));
        return;
    }
    // A tonal next note ends the pull here. Behind a non-tonal one the note after may have to
    // follow as well.
    if (!_edit.mustMove(_edit.moveAnchor(run.next, _seconds)) || !run.next->isNonTonal())
        return;
    if (!run.next->getNextNoteInSegment())
        _edit.moveEnd(run.next, _seconds);
    SXMelodyNote* after = run.next->getNextNote();
    if (after && _edit.isStretchedLess(after, after->getWaveSegment()))
        _edit.mustMove(_edit.moveAnchor(after, _seconds));
}

} // namespace

bool SXMelody::stretchNotesTime(ZKList* notes, bool fromStart, int32_t gridQuanta, double seconds) {
    if (!notes)
        return false;
    // Changes the list of the caller, and may leave it empty.
    SXRemoveNonTonalNotesFromEnd(notes);
    if (notes->getCount() == 0)
        return false;
    SXTimeEdit edit(this);
    NoteStretch stretch(edit, fromStart, seconds);
    for (SXNoteQueue queue(notes); queue.getFirst() && edit.succeeds();) {
        SXNoteRun run(queue.takeRun());
        stretch.stretchRun(run);
    }
    return edit.finish(gridQuanta);
}

// -- One note among others

bool SXMelody::warpNotesAroundNote(ZKList* notes, SXMelodyNote* handleNote, float exponent, int32_t gridQuanta,
                                   double seconds) {
    if (!notes || !handleNote || handleNote->getMelody() != this)
        return false;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        if (note->getMelody() != this)
            return false;
    const ZKRef<ZKList> span = getAllNotesEnclosedByNotes(notes);
    const int32_t handleIndex = span->getIndexOfObjectIdenticalTo(handleNote);
    // Turns down a handle outside the span and also the first note, which has no stretch before it
    // to bend.
    if (handleIndex < 1)
        return false;

    auto* last = span->getLastObject<SXMelodyNote>();
    const double start = span->getFirstObject<SXMelodyNote>()->getTimeAnchorPlayTime();
    const double handle = handleNote->getTimeAnchorPlayTime();
    const double end = last->getTimeSegmentEndPlayTime();
    const double bend = std::exp2(exponent);
    auto getShift = [=](double time) {
        const double length = time < handle ? handle - start : end - handle;
        const double distance = time < handle ? time - start : end - time; // from the end that stays
        // Times at or beyond the ends stay in place, and a side without length is never divided
        // by.
        if (!(length > 0 && distance > 0))
            return 0.0;
        const double place = std::min(distance / length, 1.0);
        // An exponent of 0 makes bend 1 and the shift linear. With an exponent of 1, bend is 2:
        // place 0.25 gives about 0.14 of the seconds, 0.5 stays 0.5 and 0.75 gives about 0.82, so
        // notes near the handle go with it and those near the ends hold back.
        return seconds * std::pow(place, std::pow(bend, 1 - 2 * place));
    };

    SXTimeEdit edit(this);
    edit.warpNotes(seconds > 0 ? SXGetNotesBackwards(span) : SXGetNotes(span), getShift);
    return edit.finish(gridQuanta);
}
