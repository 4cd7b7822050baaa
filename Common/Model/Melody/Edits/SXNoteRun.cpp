/*
 * Makes the neighbours of a run give way or follow, with every move going through the given
 * SXTimeEdit. The neighbours are looked up once, at construction, while times are read from the
 * edit as they stand at the call, so it matters whether the run has moved yet.
 */
#include "Common/Model/Melody/Edits/SXNoteRun.h"

#include <algorithm>
#include <cmath>

SXNoteRun::SXNoteRun(const ZKRef<ZKList>& run)
    : notes(run), first(run->getFirstObject<SXMelodyNote>()), last(run->getLastObject<SXMelodyNote>()),
      previous(first->getPreviousNote()), next(last->getNextNote()) {}

bool SXNoteRun::moveFirstNoteEarlier(SXTimeEdit& edit, double seconds) const {
    constexpr double tolerance = 0.000001;
    // What the first note could not manage is passed on: asked for -0.5 s and stopped after -0.3
    // s, it leaves -0.2 s for the silence, and then goes that way itself. There must be a previous
    // note.
    const double rest = seconds - edit.moveAnchorAsFarAsPossible(first, seconds);
    if (std::abs(rest) < tolerance)
        return true;
    if (!previous->isNonTonal() || !edit.moveAnchor(previous, rest))
        return false;
    edit.moveAnchor(first, rest);
    return true;
}

void SXNoteRun::shortenPreviousNote(SXTimeEdit& edit, double seconds) const {
    // If the previous note ends at 3.0 s and the first will start at 2.7 s, the end moves by -0.3
    // s.
    const double overlap = edit.getEndTime(previous) - (edit.getStartTime(first) + seconds);
    if (overlap > 0)
        edit.mustMove(edit.moveEnd(previous, -overlap));
}

void SXNoteRun::letPreviousNoteFollow(SXTimeEdit& edit, double seconds) const {
    if (!previous)
        return;
    if (!isPreviousInSegment()) {
        // The first note has moved already, so this gap includes its shift.
        if (SXFollowsEdge(edit, previous, edit.getStartTime(first) - edit.getEndTime(previous)))
            edit.moveEnd(previous, seconds);
        return;
    }
    SXMelodyNote* beforePrevious = previous->isNonTonal() ? previous->getPreviousNote() : nullptr;
    if (beforePrevious && edit.isStretchedLess(beforePrevious, previous->getWaveSegment()))
        edit.moveAnchor(previous, seconds);
}

void SXNoteRun::moveEndOfNextSilence(SXTimeEdit& edit, double seconds) const {
    if (!next->isNonTonal() || next->getNextNoteInSegment())
        return;
    SXMelodyNote* after = next->getNextNote();
    // The silence moves no further than the next note allows, and not at all if they touch. At the
    // end of the melody it goes the full way.
    const double room = after ? edit.getStartTime(after) - edit.getEndTime(next) : seconds;
    edit.moveEnd(next, std::clamp(room, 0.0, seconds));
}

bool SXFollowsEdge(const SXTimeEdit& edit, SXMelodyNote* note, double gap) {
    constexpr double greatestGap = 0.1;
    return gap < greatestGap && edit.isStretchedLess(note, note->getWaveSegment());
}
