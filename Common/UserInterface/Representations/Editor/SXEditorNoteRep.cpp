/*
 * Lays a note out by its source time and its pitch, chooses a look from the tool and the
 * selection, and paints its blob. Placing sets _bounds and, after a change of shape, throws away
 * the outline and marks the pitch curve as stale. Each drawing then lets the outline follow the
 * note again, so the bounds and the energy scale have to be set before. Drawing during a drag uses
 * the same outline, at a place that the caller gives.
 */
#include "Common/UserInterface/Representations/Editor/SXEditorNoteRep.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "Common/UserInterface/Views/SXNoteTools.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKDrawPath.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKWholePixels.h"

#include <algorithm>

ZK_DESCRIBE(SXEditorNoteRep);

// -- Its place

void SXEditorNoteRep::placeItem() {
    SXNote* note = getAnyNote();
    const SXEditorView* view = getEditorView();
    const float x = getXAtSourceTime(note->getStartInSourceWave());
    // At least one pixel, which also keeps drawDragOutline from dividing by zero.
    const float width = std::max(getXAtSourceTime(note->getEndInSourceWave()) - x + 1, 1.0F);
    float height = _bounds.height;
    // A mere move keeps the old height. The outline and the curve count from the note's start, so
    // they stay valid then.
    if (_invalidFlags & Shape) {
        constexpr float partOfNoteHeight = 0.4F;
        constexpr float heightOfSilence = 22;
        _energyScale = partOfNoteHeight * std::max(view->getAmplitudeScale() * view->getPixelsPerCent(), 1.0F);
        // The energy reaches up and down from the middle, so it counts twice: 10 pixels of it make
        // the note about 2 * 10 + 22 = 42 high.
        height = 2 * ZKWholePixels(note->getScaledMaximumEnergy() * _energyScale + 0.5F) + heightOfSilence;
        _outline.clear();
        _pitchCurvePathIsValid = false;
    }
    _bounds = _hitRect = {x, getYAtPitch(getShownPitch()) - height / 2, width, std::max(height, 1.0F)};
    _extendedBounds = ZKGrowRect(_bounds, 1);
}

// While detected pitches are corrected, a tonal note lies where the detection puts it: a pitch of
// 6000 cents with a correction of -1200 shows at 4800. In other cases the display pitch counts.
float SXEditorNoteRep::getShownPitch() {
    SXMelodyNote* note = getNote();
    const bool showsDetection = getEditorView()->getTool() == SXCorrectDetectedPitchTool;
    return note && showsDetection && note->hasTonalMeaning() ? note->getPitch() + note->getPitchDetectCorrection()
                                                             : getAnyNote()->getDisplayPitch();
}

ZKRect SXEditorNoteRep::getExtendedBounds() {
    Inherited::getExtendedBounds();
    // The line may run far above or below the blob, so its area is joined to the note's.
    if (showsPitchCurve())
        _extendedBounds = ZKUnionRect(_extendedBounds, getPitchCurveArea());
    return _extendedBounds;
}

// -- Its body

SXEditorNoteRep::Body SXEditorNoteRep::getUsualBody() {
    if (isSelected())
        return {SXAppearance::SelectedNote};
    // Without a parent the note counts as one of another melody.
    const ZTDisplayRep* melody = getParentRep();
    return {melody && melody->isSelected() ? SXAppearance::PlainNote : SXAppearance::NoteOfOtherMelody};
}

// The order of the cases decides. The assignment tool has looks of its own; with the definition
// tool a selected note is merely plain, unless the skin is flat, in which case the tool falls
// through to the last line like the others.
SXEditorNoteRep::Body SXEditorNoteRep::getBody() {
    const SXNoteTool tool = getEditorView()->getTool();
    if (tool == SXEditPitchAssignmentTool)
        return getAssignmentBody();
    if (tool == SXCorrectDefinitionTool && !SXAppearance::getSharedAppearance()->isFlat())
        return {isSelected() ? SXAppearance::PlainNote : SXAppearance::NoteOfOtherMelody};
    return SXNoteTools::has(tool, SXNoteTools::ShowsPlainNotes) ? plainBody : getUsualBody();
}

SXEditorNoteRep::Body SXEditorNoteRep::getAssignmentBody() {
    if (isSelected())
        return {SXAppearance::SelectedNote};
    SXMelodyNote* note = getNote();
    ZTToneScale* toneScale = note ? note->getToneScale() : nullptr;
    // The plain look stands for a note in the key here, and not for one of the current melody.
    // Without a note or a scale it counts as out of key.
    const bool isInKey = toneScale && toneScale->isNoteInKey(note->getAssignedNoteNumber(SXPitchModeFree, toneScale));
    return {isInKey ? SXAppearance::PlainNote : SXAppearance::NoteOfOtherMelody};
}

void SXEditorNoteRep::updateOutline() {
    SXNote* note = getAnyNote();
    // One column for each pixel, in play time: at 200 pixels per second a column covers 0.005
    // seconds.
    _outline.follow({.note = note,
                     .startTime = note->getWaveSegment()->getPlayTimeForSourceFrame(note->getStartInSourceWave()),
                     .secondsPerColumn = 1.0 / getEditorView()->getPixelsPerSecond(),
                     .pixelsPerEnergy = _energyScale},
                    _bounds.width);
}

void SXEditorNoteRep::drawBody(float x, float y, Body body) {
    updateOutline();
    const SXEditorView* view = getEditorView();
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->translate(x, y);
    SXAppearance::getSharedAppearance()->drawNoteBlob({_bounds.width, _bounds.height}, _outline, body.state,
                                                      getAnyNote()->isMuted(), body.isActive, view->getAmplitudeScale(),
                                                      view->getPixelsPerCent());
    // Taken back by hand, as drawDragOutline does too, so that the caller can go on in its own
    // coordinates.
    context->translate(-x, -y);
}

void SXEditorNoteRep::paintItem(ZKGraphicsContext* context) {
    context->saveGraphicsState();
    context->clipToRect({_bounds.x, _bounds.y, _bounds.width - 1, _bounds.height});
    Body body = getBody();
    // Only the plain look gives way to the curve. A selected note keeps its own, and the curve is
    // told of it below.
    if (body.state == SXAppearance::PlainNote && showsPitchCurve())
        body.state = SXAppearance::NoteUnderCurve;
    drawBody(_bounds.x, _bounds.y, body);
    context->restoreGraphicsState();
    // Drawn after the note's clip is lifted, since the curve may leave the blob.
    if (showsPitchCurve())
        drawPitchCurve(context, body.state == SXAppearance::SelectedNote && body.isActive);
    // With the pitch centre tool the curve can be hit as well. Placing sets the hit area to the
    // blob alone, so painting chooses it anew for the tool.
    _hitRect = getEditorView()->getTool() == SXCorrectPitchCenterTool ? getExtendedBounds() : _bounds;
    if (getEditorView()->showsDefinitionMarks())
        markNoteType(context);
}

void SXEditorNoteRep::markNoteType(ZKGraphicsContext* context) {
    SXMelodyNote* note = getNote();
    if (!note || !note->isNonTonal())
        return;
    const SXAppearance::Mark mark = note->isSilence() ? SXAppearance::SilenceMark : SXAppearance::NoiseMark;
    ZKColor* color = SXAppearance::getSharedAppearance()->getMarkColor(mark);
    ZKColor* classicColor = note->isSilence() ? ZKColor::colorWithRGB(1, 0, 0) : ZKColor::colorWithRGB(0, 0, 1);
    // A skin without a mark colour gets red for silence and blue for other notes without a pitch.
    context->setColor(color ? color : classicColor);
    context->setLineWidth(1);
    context->strokeRect(_bounds);
}

// -- While it is dragged

void SXEditorNoteRep::drawDragOutline(float x, float y) {
    updateOutline();
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->translate(x, y);
    // The outline still has the columns of the placed note, so the last value tells how far it is
    // stretched: 150 pixels for a note of 100 make 1.5.
    SXAppearance::getSharedAppearance()->strokeNoteOutline({_dragRect.width, _dragRect.height}, _outline,
                                                           _dragRect.width / _bounds.width);
    context->translate(-x, -y);
}

void SXEditorNoteRep::drawPlainSelectedBody(float x, float y) { drawBody(x, y, plainBody); }
