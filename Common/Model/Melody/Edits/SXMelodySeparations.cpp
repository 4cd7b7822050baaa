/*
 * Joins neighbouring notes of one wave segment into a single note, and splits one note into two.
 * Combining keeps one of the given notes, hands it the time segments and bounds of the others and
 * removes those; splitting leaves the cutting to SXNoteCutter and then passes the grouping on to
 * the pieces. After a change the pitch summary is marked invalid, and where listeners are told,
 * that happens before score positions are assigned from the source.
 */
#include "Common/Model/Melody/Edits/SXNoteCutter.h"
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"

// Correcting the detection: notes that belong together are combined, and a note that is really two is split.

// -- Combining

namespace {

// Compares the two ends only, so the list must not be empty; combineNotes calls it after
// SXFollowEachOther has accepted the notes.
bool areInOneWaveSegment(ZKList* notes) {
    return notes->getFirstObject<SXMelodyNote>()->getWaveSegment() ==
           notes->getLastObject<SXMelodyNote>()->getWaveSegment();
}

/// What is clear and long says most about the pitch of the whole.
SXMelodyNote* findClearestNote(ZKList* notes) {
    SXMelodyNote* clearestNote = nullptr;
    double greatestWeight = 0;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        const double weight = note->getPitchQuality() * note->getDurationInSourceWave();
        // The first note is taken whatever its weight, so a list with notes never gives null, and
        // a tie stays with the earlier note. A quality of 0.5 over 0.5 s weighs 0.25 and beats 0.9
        // over 0.2 s, which weighs 0.18.
        if (clearestNote && !(weight > greatestWeight))
            continue;
        clearestNote = note;
        greatestWeight = weight;
    }
    return clearestNote;
}

} // namespace

SXMelodyNote* SXMelody::combineNotes(ZKList* notes, int32_t gridQuanta) {
    if (!SXFollowEachOther(notes) || !areInOneWaveSegment(notes))
        return nullptr;
    // A separate list keeps the loops below steady while notes leave the melody.
    const ZKRef<ZKList> combinedNotes = ZKList::createWithList(notes);
    auto* first = notes->getFirstObject<SXMelodyNote>();
    // State and bounds are read now, because the first and last note may be among those removed.
    const int32_t rhythmSeparationState = first->getRhythmSeparationState();
    const double start = first->getStartInSourceWave();
    const double end = notes->getLastObject<SXMelodyNote>()->getEndInSourceWave();
    bool areAllGrouped = true;
    bool hasMainNote = false;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(combinedNotes)) {
        // The result is grouped with its next note only if each of the notes was, including the
        // last one, whose link leads out of the combined range.
        areAllGrouped &= note->isGroupedWithNextNote();
        hasMainNote |= note->isNoteGroupMainNote();
    }

    SXMelodyNote* survivor = findClearestNote(combinedNotes);
    // Merges while the other notes are still in the melody and the wave segment; they are removed
    // only afterwards.
    survivor->mergeTimeSegments(combinedNotes);
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(combinedNotes))
        if (note != survivor) {
            note->removeFromMelody();
            note->removeFromWaveSegment();
        }
    survivor->setStartInSourceWave(start);
    // The end is set here only for the last note of the segment.
    if (!survivor->getNextNoteInSegment())
        survivor->_setEndInSourceWave(end);
    survivor->updateAnalysis();
    survivor->updateNoteType();
    survivor->_setRhythmSeparationState(rhythmSeparationState);
    survivor->_setIsGroupedWithNextNote(areAllGrouped);
    survivor->_setIsNoteGroupMainNote(areAllGrouped && hasMainNote);

    _isPitchSummaryValid = false;
    const ZKRef<ZKList> changedNotes = ZKList::createWithObjects(survivor);
    notesDidChange(changedNotes, SXNoteListChange);
    assignScorePositionsFromSource(changedNotes, gridQuanta);
    return survivor;
}

SXMelodyNote* SXMelody::combineWithPreviousNote(int32_t gridQuanta) {
    auto* note = _getSelectedMelodyNotes()->getFirstObject<SXMelodyNote>();
    // Null when nothing is selected or the note is the first of its segment, and then nothing is
    // combined.
    SXMelodyNote* previous = note ? note->getPreviousNoteInSegment() : nullptr;
    return previous ? combineNotes(ZKList::createWithObjects(previous, note), gridQuanta) : nullptr;
}

SXMelodyNote* SXMelody::combineSelectedNotes(int32_t gridQuanta) {
    const ZKRef<ZKList> notes = ZKList::createWithList(_getSelectedMelodyNotes());
    if (!SXFollowEachOther(notes))
        return nullptr;
    SXWaveSegment* waveSegment = notes->getFirstObject<SXMelodyNote>()->getWaveSegment();
    // A selection that runs into another segment is cut back to the first one: A1 A2 B1 leaves A1
    // A2. The loop ends at the first note at the latest, and a single remaining note gives null.
    while (notes->getLastObject<SXMelodyNote>()->getWaveSegment() != waveSegment)
        notes->removeLastObject();
    return notes->getCount() >= 2 ? combineNotes(notes, gridQuanta) : nullptr;
}

// -- Splitting

ZKList* SXMelody::splitNote(SXMelodyNote* note, double playTime, double halfWidth, int32_t gridQuanta, bool updates) {
    constexpr double shortestPiece = 0.015;
    if (!note)
        return nullptr;
    SXNoteCutter cutter(note);
    cutter.straighten();
    const double cut = note->findSplitTime(playTime, halfWidth);
    // Both pieces need at least 15 ms: a note from 1.0 to 1.1 s can be cut from 1.015 to 1.085 s.
    // The negation also sends a NaN cut here, and the cutter, already started, has to give up
    // before the return.
    if (!(cut - note->getStartInSourceWave() >= shortestPiece && note->getEndInSourceWave() - cut >= shortestPiece)) {
        cutter.giveUp();
        return nullptr;
    }

    SXMelodyNote* previous = note->getPreviousNote();
    const bool isGroupedWithNext = note->isGroupedWithNextNote();
    // A note is in a group if it is linked forwards or the one before is linked to it. The first
    // piece is then linked to the second, and the second takes over the old forward link, so
    // splitting the last note of a group makes the second piece the new last one.
    const bool isInGroup = isGroupedWithNext || (previous && previous->isGroupedWithNextNote());
    SXMelodyNote* rest = cutter.cutAt(cut);
    rest->_setRhythmSeparationState(0);
    cutter.finish();
    note->_setIsGroupedWithNextNote(isInGroup);
    rest->_setIsGroupedWithNextNote(isGroupedWithNext);

    _isPitchSummaryValid = false;
    ZKList* pieces = ZKList::createWithList(cutter.getPieces());
    if (updates) {
        notesDidChange(ZKList::createWithList(pieces), SXNoteListChange);
        // Only the second piece is given a score position here; the first is not passed on for
        // one.
        assignScorePositionsFromSource(ZKList::createWithObjects(rest), gridQuanta);
    }
    return pieces;
}

ZKList* SXMelody::splitNoteAndUpdate(SXMelodyNote* note, double playTime, double halfWidth, int32_t gridQuanta) {
    return splitNote(note, playTime, halfWidth, gridQuanta, true);
}

ZKList* SXMelody::splitSelectedNote(int32_t gridQuanta, double playTime, double halfWidth) {
    return splitNoteAndUpdate(_getSelectedMelodyNotes()->getFirstObject<SXMelodyNote>(), playTime, halfWidth,
                              gridQuanta);
}
