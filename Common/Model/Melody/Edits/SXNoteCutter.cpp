/*
 * Splits a note by repeatedly copying its last piece and letting the copy start at the cut.
 * straighten saves the curves around the note and the undo count before it reshapes anything;
 * giveUp relies on these and belongs before the first cut, since it does not remove pieces. Cuts
 * run forwards in source time, because each one divides what the previous one left over. finish
 * comes last, when the pieces have their final bounds.
 */
#include "Common/Model/Melody/Edits/SXNoteCutter.h"

#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"
#include "ZKFoundation/Model/ZKUndoManager.h"

#include <algorithm>

// Follower and end are read now, as after a cut the note is followed by its own rest.
SXNoteCutter::SXNoteCutter(SXMelodyNote* note)
    : _nextNote(note->getNextNoteInSegment()), _end(note->getEndInSourceWave()) {
    _pieces->addObject(note);
}

void SXNoteCutter::straighten() {
    SXMelodyNote* note = getLastPiece();
    save(note);
    note->getTimeHandle()->moveStartAlongChordBy(note->getStartInSourceWave() - note->getTimeAnchorInSourceWave());
    note->limitHandleArms(true);
}

void SXNoteCutter::save(SXMelodyNote* note) {
    // Two notes on either side are saved, within the bounds of the wave segment: for index 1 of
    // four notes, 0 to 3.
    constexpr int32_t reach = 2;
    _savedTimeSegments.clear();
    ZKList* notes = note->getWaveSegment()->getNotes();
    const int32_t index = note->getIndexInContext(true);
    for (int32_t i = std::max(index - reach, 0); i <= std::min(index + reach, notes->getCount() - 1); ++i) {
        _savedTimeSegments.push_back(notes->getObjectAtIndex<SXMelodyNote>(i)->getTimeHandle()->getBezierSegment());
        _savedTimeSegments.back()->saveGeometry();
    }
    ZKUndoManager* undoManager = note->getUndoManager();
    _savedUndoCount = undoManager ? undoManager->getCurrentFrameInvocationCount() : 0;
}

void SXNoteCutter::giveUp() {
    SXMelodyNote* note = getLastPiece();
    for (ZTBezierSegment* timeSegment : _savedTimeSegments)
        timeSegment->restoreGeometry();
    // The time tables derive from the curves, so they are dropped once the old geometry is back.
    note->getWaveSegment()->invalidateTimeTables(nullptr);
    if (ZKUndoManager* undoManager = note->getUndoManager())
        undoManager->truncateCurrentFrame(_savedUndoCount);
}

SXMelodyNote* SXNoteCutter::cutAt(double sourceTime) {
    // Done once, before the first copy, so that the pieces inherit the neutral value.
    if (_pieces->getCount() == 1)
        resetTempoCompensation();
    SXMelodyNote* piece = getLastPiece();
    const ZKRef<SXMelodyNote> rest = piece->copy();
    rest->setStartInSourceWave(sourceTime);
    if (SXMelody* melody = piece->getMelody())
        melody->_insertMelodyNoteAtIndex(rest, piece->getIndexInContext(false) + 1);
    rest->insertIntoWaveSegment(piece->getWaveSegment(), piece);
    // Without a follower in the wave segment nothing else gives the rest its end, so it receives
    // the one kept from the whole note.
    if (!rest->getNextNoteInSegment())
        rest->_setEndInSourceWave(_end);
    _pieces->addObject(rest);
    return rest;
}

/// A compensation holds for a whole note.
void SXNoteCutter::resetTempoCompensation() {
    getLastPiece()->getTimeHandle()->setTempoCompensationAndAdapt(1);
    if (_nextNote)
        _nextNote->getTimeHandle()->setTempoCompensationAndAdapt(1);
}

void SXNoteCutter::updateTempoCompensation() {
    for (SXMelodyNote* piece : SXGetNotesBackwards(_pieces))
        piece->updateTempoCompensation();
    if (_nextNote)
        _nextNote->updateTempoCompensation();
}

void SXNoteCutter::finish() {
    // Every piece has its type before the first one is analysed, and tempo compensation follows
    // the analysis.
    for (SXMelodyNote* piece : SXGetNotesBackwards(_pieces))
        piece->updateNoteType();
    for (SXMelodyNote* piece : SXGetNotesBackwards(_pieces))
        piece->updateAnalysis();
    updateTempoCompensation();
}
