/*
 * Moves the border between two notes or the outer edges of a wave segment, and splits or joins
 * segments. A border inside a segment is checked first and then moved directly, while outer edges
 * go through an SXTimeEdit that is prepared before the move and decides at the end whether it
 * holds. Tempo compensation is taken out before a start is moved and computed again afterwards.
 * Splitting and joining change the segments themselves, so the melody's representations are
 * updated before the change is announced.
 */
#include "Common/Model/Melody/Edits/SXTimeEdit.h"
#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"

#include <cmath>

// Moving the borders between notes, and those where wave segments begin and end.

namespace {

/// Notes around a border. The compensation for their tempo bends the curve on both sides of it, so the border moves
/// without.
class NotesAtBorder {
public:
    // Null entries are skipped, so callers can pass neighbours that may not exist. From here on
    // the notes are without compensation until compensateTempo is called; nothing does that on
    // destruction.
    explicit NotesAtBorder(std::initializer_list<SXMelodyNote*> notes) {
        for (SXMelodyNote* note : notes)
            if (note) {
                _notes.push_back(note);
                note->getTimeHandle()->setTempoCompensationAndAdapt(1);
            }
    }
    void compensateTempo() {
        for (SXMelodyNote* note : _notes)
            note->updateTempoCompensation();
    }

private:
    std::vector<SXMelodyNote*> _notes;
};

} // namespace

// -- Between two notes

bool SXMelody::canMoveNoteSeparation(SXMelodyNote* note, double playTimeDelta) {
    constexpr double shortestNote = 0.015;
    SXMelodyNote* previous = note ? note->getPreviousNoteInSegment() : nullptr;
    if (!previous)
        return false;
    const double start = note->getStartTime() + playTimeDelta;
    // Both notes must stay longer than 15 ms. If the previous note starts at 1.0 s and this one
    // lasts from 1.5 to 2.0 s, a delta of -0.49 is refused, since 1.01 is not beyond 1.015. A
    // delta that is not a number fails the comparisons as well.
    return previous->getStartTime() + shortestNote < start && start < note->getEndTime() - shortestNote;
}

ZKList* SXMelody::moveNoteSeparation(SXMelodyNote* note, double playTimeDelta, int32_t gridQuanta) {
    if (!canMoveNoteSeparation(note, playTimeDelta))
        return nullptr;
    SXMelodyNote* previous = note->getPreviousNoteInSegment();
    NotesAtBorder notesAtBorder({previous, note, note->getNextNoteInSegment()});
    note->moveStartByPlayTime(playTimeDelta);
    previous->updateNoteType();
    note->updateNoteType();
    previous->updateAnalysis();
    note->updateAnalysis();
    // Comes after the analysis of both notes, when the border has its final place.
    notesAtBorder.compensateTempo();

    ZKList* notes = ZKList::createWithObjects(previous, note);
    notesDidChange(ZKList::createWithList(notes), SXNoteSeparationChange);
    // Only the second note has a new start, so the previous one keeps its score position.
    assignScorePositionsFromSource(ZKList::createWithObjects(note), gridQuanta);
    return notes;
}

// -- Where a wave segment begins and ends

bool SXMelody::moveSegmentStart(SXMelodyNote* firstNote, double sourceTimeDelta, int32_t gridQuanta) {
    if (!firstNote || firstNote->getPreviousNoteInSegment() || !std::isfinite(sourceTimeDelta))
        return false;
    SXTimeEdit edit(this);
    edit.prepare(firstNote);
    NotesAtBorder notesAtBorder({firstNote, firstNote->getNextNoteInSegment()});
    // The segment follows its outer note only if that note could move.
    if (edit.mustMove(firstNote->moveStartInSourceWave(sourceTimeDelta)))
        firstNote->getWaveSegment()->followOuterNote(firstNote);
    // Needed after a failed move too, because the constructor has already taken the compensation
    // out.
    notesAtBorder.compensateTempo();
    if (!edit.finishKeepingScorePositions())
        return false;
    ZKList* notes = ZKList::createWithObjects(firstNote);
    assignScorePositionsFromSource(notes, gridQuanta);
    SXSourceWave::setSilentNoteQuanta(_melodyNotes, notes, getTimeTrack(), false, true); // which has none of its own
    return true;
}

bool SXMelody::moveSegmentEnd(SXMelodyNote* lastNote, double sourceTimeDelta) {
    if (!lastNote || lastNote->getNextNoteInSegment() || !std::isfinite(sourceTimeDelta))
        return false;
    SXTimeEdit edit(this);
    edit.prepare(lastNote);
    if (edit.mustMove(lastNote->moveEndInSourceWave(sourceTimeDelta))) {
        lastNote->getWaveSegment()->followOuterNote(lastNote);
        // Nothing was taken out before this move, so there is nothing to restore when it fails.
        lastNote->updateTempoCompensation();
    }
    return edit.finishKeepingScorePositions();
}

bool SXMelody::moveSelectedSegmentStart(int32_t gridQuanta, double sourceTimeDelta) {
    return moveSegmentStart(_getSelectedMelodyNotes()->getFirstObject<SXMelodyNote>(), sourceTimeDelta, gridQuanta);
}

bool SXMelody::moveSelectedSegmentEnd(double sourceTimeDelta) {
    return moveSegmentEnd(_getSelectedMelodyNotes()->getFirstObject<SXMelodyNote>(), sourceTimeDelta);
}

// -- Splitting and joining wave segments

bool SXMelody::splitSegmentAtSelectedNote() {
    auto* note = _getSelectedMelodyNotes()->getFirstObject<SXMelodyNote>();
    if (!note || !note->getPreviousNoteInSegment())
        return false;
    SXMelodyNote* previous = note->getPreviousNoteInSegment();
    // Goes back over silences before the selected note, so that the cut begins at the first of
    // them. For a tonal note, two silences and the selected note, the cut notes are the two
    // silences, and previous is the tonal note. It becomes null if the silences reach back to the
    // segment's start.
    for (; previous && previous->isNonTonal(); previous = previous->getPreviousNoteInSegment())
        note = previous;

    // Silences at the cut belong to neither side.
    const bool removesNotes = note->isNonTonal();
    const ZKRef<ZKList> cutNotes = ZKList::createWithObjects(note);
    while (removesNotes && (note = note->getNextNoteInSegment()) && note->isNonTonal())
        cutNotes->addObject(note);
    // Found before the split, while the silences still have their neighbours.
    SXMelodyNote* next = cutNotes->getLastObject<SXMelodyNote>();
    if (removesNotes)
        next = next->getNextNote();
    const ZKRef<SXWaveSegment> waveSegment = cutNotes->getFirstObject<SXMelodyNote>()->getWaveSegment();
    waveSegment->splitAtNotes(cutNotes, removesNotes);

    updateRepresentations();
    const ZKRef<ZKList> notesAtCut = ZKNew<ZKList>();
    for (SXMelodyNote* noteAtCut : {previous, next})
        if (noteAtCut)
            notesAtCut->addObject(noteAtCut);
    notesDidChange(notesAtCut, SXTimingChange);
    return true;
}

int32_t SXMelody::combineSelectedSegments() {
    const ZKRef<ZKList> notes = ZKList::createWithList(_getSelectedMelodyNotes());
    if (!SXFollowEachOther(notes))
        return NothingToCombine;
    const ZKRef<ZKList> waveSegments = ZKList::createWithList(getWaveSegmentsOfNotes(notes));
    const ZKRef<SXWaveSegment> first = waveSegments->getFirstObject<SXWaveSegment>();
    const int32_t count = waveSegments->getCount();
    int32_t combinedCount = 1;
    // Stops at the first segment that doesn't fit, since later ones could only join across a hole.
    // If the third of three fails, the count is 2 and the answer SomeCombined.
    while (combinedCount < count &&
           first->joinWithSegment(waveSegments->getObjectAtIndex<SXWaveSegment>(combinedCount)))
        ++combinedCount;
    if (count == 1)
        return NothingToCombine;
    if (combinedCount == 1)
        return NothingFits;
    updateRepresentations();
    notesDidChange(ZKList::createWithList(first->getNotes()), SXWholeMelodyChange);
    return combinedCount == count ? AllCombined : SomeCombined;
}
