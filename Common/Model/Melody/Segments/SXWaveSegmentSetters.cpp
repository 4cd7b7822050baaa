/*
 * Changes a segment's notes, source wave, melody, play algorithm and time range in a way that can
 * be undone. A setter usually registers the opposite call with the values that still stand, writes
 * the new ones, marks what was calculated from the old ones as out of date and then announces the
 * change. Undo runs through the same setters, which thereby register the redo. Notes and source
 * waves know their segment, so both sides are changed within one call.
 */
#include "Common/Model/Melody/Notes/SXBezierTimeModifier.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Model/ZKUndoManager.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"
#include "ZKFoundation/Text/ZKString.h"

namespace {

// One kind for every setter: observers see from the segment what has changed.
ZKModelObjectChangeKind* getChangeKind() {
    static ZKModelObjectChangeKind* kind = ZKModelObjectChangeKind::createWithName("xxxxDidChangeKind"_zk);
    return kind;
}

} // namespace

// -- Notes. A note may be the last that holds the segment: who takes it out keeps the segment for the call.

void SXWaveSegment::_addNote(SXMelodyNote* note) { _insertNoteAtIndex(note, _notes.getCount()); }

// Its undo is _removeNote(), which registers this call again with the index that it finds, so the
// note comes back to the same place.
void SXWaveSegment::_insertNoteAtIndex(SXMelodyNote* note, int32_t index) {
    registerUndo<&SXWaveSegment::_removeNote>(note);
    _notes->insertObjectAtIndex(note, index);
    _timeModifierValid = false;
    note->setWaveSegment(this);
    didChangeWithKind(getChangeKind());
}

void SXWaveSegment::_removeNote(SXMelodyNote* note) {
    // The index is needed for the undo, so it is looked up before anything changes. A note that is
    // not in the list ends the call without an undo step or a notification.
    const int32_t index = _notes->getIndexOfObjectIdenticalTo(note);
    if (index < 0)
        return;
    const ZKRef<SXWaveSegment> self(this);
    registerUndo<&SXWaveSegment::_insertNoteAtIndex>(note, index);
    _notes->removeObjectAtIndex(index);
    _timeModifierValid = false;
    note->setWaveSegment(nullptr);
    didChangeWithKind(getChangeKind());
}

void SXWaveSegment::_setNotes(ZKList* notes) {
    ZKAssert(notes);
    const ZKRef<SXWaveSegment> self(this);
    const ZKRef<ZKList> oldNotes = ZKList::createWithList(_notes); // holds them, for the undo manager or for this call
    registerUndo<&SXWaveSegment::_setNotes>(oldNotes);
    _notes = makeNoteList(notes);
    _timeModifierValid = false;
    // The old notes are let go before the new ones are taken: a note that is in both lists would
    // otherwise end up without a segment.
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(oldNotes))
        note->setWaveSegment(nullptr);
    for (SXMelodyNote* note : _notes)
        note->setWaveSegment(this);
    didChangeWithKind(getChangeKind());
}

// Takes the note out of the list and does nothing else: the note itself is not written to, no undo
// is registered and no change is announced.
void SXWaveSegment::forgetNote(SXMelodyNote* note) {
    const int32_t index = _notes->getIndexOfObjectIdenticalTo(note);
    if (index >= 0)
        _notes->removeObjectAtIndex(index);
}

// -- What it plays from, and in what

void SXWaveSegment::_setSourceWave(SXSourceWave* sourceWave) {
    if (sourceWave == _sourceWave)
        return;
    // Keeps the old wave for the call to removeWaveSegment() below, when the member already points
    // to the new one.
    const ZKRef<SXSourceWave> oldSourceWave = _sourceWave;
    registerUndo<&SXWaveSegment::_setSourceWave>(oldSourceWave);
    _sourceWave = sourceWave;
    if (oldSourceWave)
        oldSourceWave->removeWaveSegment(this);
    if (sourceWave)
        sourceWave->addWaveSegment(this);
    didChangeWithKind(getChangeKind());
}

// News is taken once: the flag is cleared whatever the answer is. The source wave is asked last,
// only when there was news and the checksum is not 0, so it has to be set in that case.
bool SXWaveSegment::takeNewsOfSound() {
    return std::exchange(_soundOfNotes.isNews, false) && _soundOfNotes.checksum != 0 &&
           !_soundOfNotes.mayBe(_sourceWave->getSoundIdentity());
}

void SXWaveSegment::_setSoundOfNotes(uint32_t checksum, uint32_t contentChecksum, int32_t sampleCount) {
    const SXSoundIdentity sound = {.checksum = checksum, .contentChecksum = contentChecksum};
    // The comparison knows the two checksums but not the sample count: if only the count differs,
    // nothing is stored or registered.
    if (_soundOfNotes == sound)
        return;
    registerUndo<&SXWaveSegment::_setSoundOfNotes>(_soundOfNotes.checksum, _soundOfNotes.contentChecksum,
                                                   _soundOfNotes.sampleCount);
    _soundOfNotes = {sound, sampleCount};
}

// Without a melody the segment knows no undo manager, so the first one is asked for its own.
void SXWaveSegment::_setMelody(SXMelody* melody) {
    // This comes before the assignment, while the segment can still reach the undo manager through
    // its old melody.
    if (_melody)
        registerUndo<&SXWaveSegment::_setMelody>(_melody);
    else if (ZKUndoManager* undoManager = melody ? melody->getUndoManager() : nullptr)
        undoManager->registerUndoOn<&SXWaveSegment::_setMelody>(this, _melody);
    _melody = melody;
    if (melody)
        awaitTableUpdate();
    else
        syncPlaySegment();
    didChangeWithKind(getChangeKind());
}

void SXWaveSegment::_setPlayAlgorithm(SXPlayAlgorithmParams* params) {
    ZKAssert(params);
    registerUndo<&SXWaveSegment::_setPlayAlgorithm>(_playAlgorithm);
    _playAlgorithm = params;
    // Null stands for all notes of the segment.
    invalidateFormantTables(nullptr);
    invalidateNoteAnchorTable();
    didChangeWithKind(getChangeKind());
}

// What sounds goes on with the tables that it has until the next ones are there.
void SXWaveSegment::_setTimeOffsetToSourceWaveAndDuration(double offset, double duration, int32_t firstFrame,
                                                          int32_t frameCount, double startMargin, double endMargin) {
    registerUndo<&SXWaveSegment::_setTimeOffsetToSourceWaveAndDuration>(_timeOffsetToSourceWave, _duration, _firstFrame,
                                                                        _frameCount, _startMargin, _endMargin);
    _timeOffsetToSourceWave = offset;
    _duration = duration;
    _firstFrame = firstFrame;
    _frameCount = frameCount;
    _startMargin = startMargin;
    _endMargin = endMargin;
    // 400 frames in 2 seconds give 200. An empty segment gets 0, so that nothing is divided by its
    // duration.
    _framesPerSecond = duration > 0 ? frameCount / duration : 0;

    // The tables themselves stay in place, but makeTablesIfMissing() goes by this flag and
    // replaces them with tables of the new frame count.
    _tablesReady = false;
    _playRangeValid = false;
    resetTimeModifier();
    awaitTableUpdate();
    didChangeWithKind(getChangeKind());
}
