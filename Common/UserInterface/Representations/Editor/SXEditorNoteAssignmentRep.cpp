/*
 * Places a box at the note's assigned pitch and draws the note's outline with it. placeItem sets
 * the scale and the rectangle, and the outline is brought up to date right before either way of
 * drawing.
 */
#include "Common/UserInterface/Representations/Editor/SXEditorNoteAssignmentRep.h"

#include "Common/Model/Melody/Notes/SXNote.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKWholePixels.h"

#include <algorithm>

ZK_DESCRIBE(SXEditorNoteAssignmentRep);

void SXEditorNoteAssignmentRep::placeItem() {
    SXEditorView* view = getEditorView();
    SXNote* note = getAnyNote();
    const float pixelsPerCent = view->getPixelsPerCent();
    // The scale depends on the zoom and on the view's amplitude scale, so a change of either shows
    // only once the shape is marked invalid.
    if (_invalidFlags & Shape)
        setEnergyScale(0.4F * view->getAmplitudeScale() * pixelsPerCent);

    constexpr float centsPerStep = 100;
    const int32_t snapMode = view->getPitchSnapMode();
    const float pitch = note->getAssignedPitch(snapMode, snapMode == SXPitchModeFree ? nullptr : view->getToneScale());
    const float height = std::max(ZKWholePixels(centsPerStep * pixelsPerCent + 0.5F), 1.0F);
    // Half the height is taken off to centre the box on the pitch: at 0.2 pixels per cent it is 20
    // high and begins 10 above.
    const float y = ZKWholePixels(view->getOriginY() - pitch * pixelsPerCent - height / 2 + 0.5F);
    const float x = getXAtSourceTime(note->getStartInSourceWave());
    placeBox({x, y, std::max(getXAtSourceTime(note->getEndInSourceWave()) - x, 1.0F), height});
}

void SXEditorNoteAssignmentRep::updateOutline() { followNote(getAnyNote()->getStartInSourceWave(), 1, false); }

void SXEditorNoteAssignmentRep::paintItem(ZKGraphicsContext* context) {
    updateOutline();
    paintBox(context);
}

void SXEditorNoteAssignmentRep::drawEnvelopeCurveAt(ZKPoint point) {
    updateOutline();
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    // The outline is moved by shifting the context, which must be shifted back for whatever is
    // drawn next.
    context->translate(point.x, point.y);
    drawOutline(context, false);
    context->translate(-point.x, -point.y);
}
