/*
 * Keeps the editor's own tone scale in step with the arrangement's and moves the selected notes
 * along. A change comes from the arrangement through toneScaleDidChange or from the ruler through
 * takeKeyFromRuler. Both copy the old scale before they touch _toneScale, because the move must
 * know which scale the notes come from. Both can lead to moveSelectedNotesToToneScale, which
 * leaves notes alone while pitch snapping is free, and then to finishMoveToToneScale, which names
 * the undo step. Changes of tuning or key steps move no notes here and refresh what is shown.
 */
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Edits/SXKeyChange.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "Common/UserInterface/Views/SXSecondaryView.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKFoundation/ZKFoundation.h"

// The editor's own tone scale, and how lanes and notes follow it.

ZTToneScale* SXEditorView::getToneScale() {
    // A melody without a track, or whose track has no scale, gets the default scale. Without a
    // melody the arrangement's scale is used, and the answer is null if there is no arrangement.
    if (SXMelody* melody = getCurrentMelody()) {
        ZTToneScale* toneScale = melody->getTrack() ? melody->getTrack()->getToneScale() : nullptr;
        return toneScale ? toneScale : ZTToneScale::getDefaultToneScale();
    }
    SXArrangement* arrangement = getArrangement();
    return arrangement ? arrangement->getToneScale() : nullptr;
}

ZTToneScale* SXEditorView::getSnapToneScale() {
    ZTToneScale* toneScale = getToneScale();
    // If the editor has 12 notes per octave and the track 24, notes snap to the track's scale.
    // With equal numbers, or without a scale to compare, they snap to the editor's own.
    const bool hasOtherNotes = toneScale && toneScale->getNotesPerOctave() != _toneScale->getNotesPerOctave();
    return hasOtherNotes ? toneScale : _toneScale.get();
}

ZTToneScale* SXEditorView::copyEditorToneScale() {
    const ZTToneScale::Silence silence;
    ZKRef<ZTToneScale> copy = ZKNew<ZTToneScale>();
    copy->setNotesPerOctave(_toneScale->getNotesPerOctave());
    copy->takeValuesFromToneScale(_toneScale);
    // Autoreleased: callers use it as a bare pointer and need not release it.
    return copy.autorelease();
}

// -- Another scale

namespace {

/// After another tuning the notes may still be in that of their recording.
ZTToneScale* findScaleOfNotes(const ZKList* notes, ZTToneScale* toneScale) {
    return notes->getCount() > 0 && SXGetRecordedKey(notes)->isTunedApartFrom(toneScale)
               ? SXFindKeyOfNotes(notes, toneScale)
               : toneScale;
}

/// Notes stay where they sound then, though they would be taken for others.
bool hasOnlyOtherTuning(const ZKList* notes, ZTToneScale* toneScale, ZTToneScale* previousScale) {
    // The same key and used notes are not enough. If the notes are not tuned apart from the new
    // scale, the answer is false and they may be snapped.
    return toneScale->hasSameKeyUsedNotes(previousScale) &&
           findScaleOfNotes(notes, previousScale)->isTunedApartFrom(toneScale);
}

} // namespace

void SXEditorView::toneScaleDidChange() {
    SXArrangement* arrangement = getArrangement();
    // Must be copied before the arrangement's values overwrite _toneScale.
    ZTToneScale* previousScale = copyEditorToneScale();
    if (arrangement) {
        _toneScale->takeValuesFromToneScale(arrangement->getToneScale());
        updateLanes();
    }
    redrawVerticalRuler();
    redrawSecondaryView();
    if (arrangement && arrangement->toneScaleChangesWillChangeAllNotes())
        resnapNotesIfNeeded();
    else if (isScaleSnapActive() && (!arrangement || arrangement->toneScaleMovesNotes()) &&
             !hasOnlyOtherTuning(getSelectedNotes(), _toneScale, previousScale))
        resnapNotesToToneScale(previousScale);
    discardDrawing();
    if (_pitchSnapMode != SXPitchModeFree)
        redrawAssignments();
}

void SXEditorView::resnapNotesToToneScale(ZTToneScale* previousScale) {
    if (moveSelectedNotesToToneScale(previousScale))
        finishMoveToToneScale();
}

bool SXEditorView::moveSelectedNotesToToneScale(ZTToneScale* previousScale) {
    SXMelody* melody = getCurrentMelody();
    // Free snapping, no melody or no selected notes all end in false. True means that the scale
    // was applied, not that a note has moved.
    ZKList* notes = melody && _pitchSnapMode != SXPitchModeFree ? getSelectedNotes() : nullptr;
    if (!notes || notes->getCount() == 0)
        return false;
    const Edit edit(this);
    melody->applyToneScaleToNotes(getSnapToneScale(), notes, _pitchSnapMode, false, 0, keepsChromaticNotes(),
                                  findScaleOfNotes(notes, previousScale), 0);
    return true;
}

void SXEditorView::finishMoveToToneScale() {
    setUndoActionName(ZKLocalizedString("Changing Note Pitch", "EditorWindow"), true);
    selectionDidChange(false);
}

void SXEditorView::takeKeyFromRuler(int32_t keyBaseNote, bool relativeKey) {
    ZTToneScale* previousScale = copyEditorToneScale();
    if (relativeKey)
        _toneScale->toggleMajorMinor();
    _toneScale->setKeyFromScale(keyBaseNote);
    // If the editor holds the arrangement's own scale object, the lines above have changed the
    // arrangement's key as well. Then it is marked as the user's choice and the transport controls
    // are refreshed.
    if (SXArrangement* arrangement = getArrangement(); arrangement && arrangement->getToneScale() == _toneScale) {
        _toneScale->_setDefinitionState(ZTToneScaleIsFromUser);
        SXTransportServices::get()->refreshToneScaleControls();
    }
    if (_isDefinitionView || !moveSelectedNotesToToneScale(previousScale))
        return;
    ZKUndoManager* undoManager = getCurrentMelody()->getUndoManager();
    // The new key is passed as a copy, because _toneScale itself may change again before the user
    // undoes the step.
    if (undoManager && undoManager->getCurrentFrameInvocationCount() > 0) // where notes were moved
        getArrangement()->registerKeyOfEditorUndo(_toneScale, previousScale, copyEditorToneScale());
    finishMoveToToneScale();
}

// -- Another tuning or other notes of the key

void SXEditorView::toneScaleTuningDidChange() {
    redrawVerticalRuler();
    discardDrawing();
    selectionDidChange(true);
    if (_pitchSnapMode != SXPitchModeFree || _tool == SXEditPitchAssignmentTool || _tool == SXCorrectPitchCenterTool)
        redrawAssignments();
}

void SXEditorView::toneScaleKeyStepsDidChange() {
    if (_tool == SXEditPitchAssignmentTool)
        discardDrawing();
    redrawVerticalRuler();
    setNeedsDisplay();
    selectionDidChange(true);
    if (_pitchSnapMode != SXPitchModeFree)
        redrawAssignments();
    if (SXMelody* melody = getCurrentMelody())
        melody->markNoteRepresentationsOfTypes24And25(melody->getMelodyNotes());
    if (_secondaryView)
        _secondaryView->setNeedsDisplay();
}

void SXEditorView::redrawAssignments() {
    if (_currentRepresentation)
        _currentRepresentation->invalidateRepresentationsOfType(ZTDisplayRep::Geometry, SXEditorNoteAssignmentRepType);
}

// -- Snapping

void SXEditorView::setPitchSnapMode(int32_t mode) {
    // The saved mode differs from the present one only until the second assignment. toolDidChange
    // compares the two, and so redraws for a new mode even when the tool stays the same.
    _savedPitchSnapMode = _pitchSnapMode;
    _pitchSnapMode = mode;
    refreshToolState();
    _savedPitchSnapMode = _pitchSnapMode;
    redrawVerticalRuler();
}
