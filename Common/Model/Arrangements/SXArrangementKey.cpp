/*
 * Keeps the notes in step with the tone scale of the arrangement. _keyOfNotes is a copy of the
 * scale in which the notes stand, and bringNotesIntoKey compares it with _toneScale to decide
 * whether they move. Taking over a detected scale turns the moving off, since the scale then
 * follows the notes. Undo for an editor's scale works by exchanging two recorded keys.
 */
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Edits/SXKeyChange.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/ZTToneScale.h"

#include <map>
#include <utility>

// Notes that follow the key of the phrase.

namespace {

ZKList* getNotesOfSourceWave(SXMelody* melody, SXSourceWave* sourceWave) {
    ZKList* notes = ZKList::createWithObjects();
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(melody->getMelodyNotes()))
        if (note->getSourceWave() == sourceWave)
            notes->addObject(note);
    return notes;
}

/// What was imported or pasted since the others were moved may still be in the key of its recording.
std::map<ZTToneScale*, ZKRef<ZKList>> splitByKey(SXMelody* melody, ZTToneScale* movedInto) {
    // The key is sought for each recording, so all notes of one recording in this melody move from
    // the same key.
    std::map<SXSourceWave*, ZTToneScale*> keys;
    for (SXSourceWave* sourceWave : ZKEach<SXSourceWave>(melody->getSourceWavesOfNotes(melody->getMelodyNotes())))
        keys[sourceWave] = SXFindKeyOfNotes(getNotesOfSourceWave(melody, sourceWave), movedInto);
    std::map<ZTToneScale*, ZKRef<ZKList>> notesByKey;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(melody->getMelodyNotes())) {
        // Lists are told apart by the scale object, so two recordings share one only if the search
        // returned the same object for both.
        ZKRef<ZKList>& notes = notesByKey[keys[note->getSourceWave()]];
        if (!notes)
            notes = ZKNew<ZKList>();
        notes->addObject(note);
    }
    return notesByKey;
}

} // namespace

void SXArrangement::adoptToneScale(ZTToneScale* detectedToneScale) {
    if (!detectedToneScale || detectedToneScale->getDefinitionState() == ZTToneScaleIsUndefined ||
        _toneScale->getDefinitionState() != ZTToneScaleIsUndefined)
        return;
    {
        // Ends with this block, before the notification is posted.
        const ZTToneScale::Silence silence;
        _toneScale->takeValuesFromToneScale(detectedToneScale);
        _toneScale->_setDefinitionState(detectedToneScale->getDefinitionState());
    }
    _toneScaleMovesNotes = false;
    post("ArrangementToneScaleDidChangeNotification");
}

void SXArrangement::setToneScaleChangesWillChangeAllNotes(bool changeAll) {
    _toneScaleChangesWillChangeAllNotes = changeAll;
    // From here on the notes count as standing in the present scale, and later changes are
    // measured from it.
    _keyOfNotes = _toneScale->copy();
}

void SXArrangement::registerKeyOfEditorUndo(ZTToneScale* toneScale, ZTToneScale* former, ZTToneScale* key) {
    registerUndo<&SXArrangement::_exchangeKeyOfEditor>(toneScale, former, key);
}

// The user may have chosen others since, without a step.
void SXArrangement::_exchangeKeyOfEditor(ZTToneScale* toneScale, ZTToneScale* key, ZTToneScale* other) {
    // Registers the opposite step first. After a change from C to G, undo arrives with key C and
    // other G, registers G to C for redo, and then takes C.
    registerKeyOfEditorUndo(toneScale, other, key);
    toneScale->takeValuesFromToneScale(key);
}

bool SXArrangement::bringNotesIntoKey(bool keepsChromaticNotes) {
    if (_toneScaleMovesNotes && _keyOfNotes && _keyOfNotes->hasSameKeyUsedNotes(_toneScale) &&
        _keyOfNotes->isTunedApartFrom(_toneScale))
        return false; // they stay on the steps of the former tuning
    // The copy is renewed even if no note moves below, so a change made while moving is off isn't
    // caught up on later.
    const ZKRef<ZTToneScale> formerKey = std::exchange(_keyOfNotes, ZKRef<ZTToneScale>(_toneScale->copy()));
    if (!_toneScaleMovesNotes || !formerKey || formerKey->hasSameKeyUsedNotes(_toneScale))
        return false;
    for (SXMelody* melody : ZKEach<SXMelody>(getMelodiesWithNotes()))
        for (const auto& [key, notes] : splitByKey(melody, formerKey))
            melody->applyToneScaleToNotes(_toneScale, notes, SXPitchModeRelativeScale, false, 0, keepsChromaticNotes,
                                          key, 0);
    // True says that the keys differed and the melodies were gone through, even if there were none
    // with notes.
    return true;
}
