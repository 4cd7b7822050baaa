#include "Common/Model/Melody/Edits/SXNoteCutter.h"

#include "Common/Model/Melody/SXBezierTimeHandle.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXNoteLists.h"

SXNoteCutter::SXNoteCutter(SXMelodyNote* note) : _nextNote(note->getNextNote()), _end(note->getEndInSourceWave()) {
    _pieces->addObject(note);
}

void SXNoteCutter::straighten() {
    SXMelodyNote* note = getLastPiece();
    note->getTimeHandle()->moveStartAlongChordBy(note->getStartInSourceWave() - note->getTimeAnchorInSourceWave());
    note->limitHandleArms(true);
}

SXMelodyNote* SXNoteCutter::cutAt(double sourceTime) {
    if (_pieces->getCount() == 1)
        resetTempoCompensation();
    SXMelodyNote* piece = getLastPiece();
    const ZKRef<SXMelodyNote> rest = piece->copy();
    rest->setAnalysisData(nullptr);
    rest->setStartInSourceWave(sourceTime);
    if (SXMelody* melody = piece->getMelody())
        melody->_insertMelodyNoteAtIndex(rest, piece->getIndexInContext(false) + 1);
    rest->insertIntoWaveSegment(piece->getWaveSegment(), piece);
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
    for (SXMelodyNote* piece : SXGetNotesBackwards(_pieces))
        piece->updateNoteType();
    for (SXMelodyNote* piece : SXGetNotesBackwards(_pieces))
        piece->updateAnalysis();
    updateTempoCompensation();
}
