/*
 * Draws the upright line between a note and the one before it. placeItem lays a narrow strip
 * around the start of the note, high enough for the pitches of both, and paintItem draws one line
 * through its middle. The virtual getColor picks the colour at each painting, from the view's
 * state and the selection.
 */
#include "Common/UserInterface/Representations/Editor/SXEditorNoteSeparatorRep.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

ZK_DESCRIBE(SXEditorNoteSeparatorRep);

namespace {

void drawMiddle(ZKGraphicsContext* context, ZKRect strip, float x, ZKColor* color) {
    context->setColor(color);
    context->setLineWidth(1);
    context->drawLine(strip.x + x, strip.y + 1, strip.x + x, strip.y + strip.height - 1);
}

} // namespace

void SXEditorNoteSeparatorRep::placeItem() {
    SXNote* note = getAnyNote();
    // Without a previous note its own pitch stands in for both, so the strip is just as high as
    // its margins.
    SXNote* previous = note->getPreviousNote();
    // A start at x 100 puts the strip at 97, and the line is drawn at 97 + 3, on the start itself.
    placeStrip(getXAtSourceTime(note->getStartInSourceWave()) - middleOfStrip, note->getDisplayPitch(),
               (previous ? previous : note)->getDisplayPitch());
}

ZKColor* SXEditorNoteSeparatorRep::getColor() {
    SXAppearance* appearance = SXAppearance::getSharedAppearance();
    // The definition marks come first: while they show, neither the tool nor the selection changes
    // the colour.
    if (getEditorView()->showsDefinitionMarks()) {
        ZKColor* color = appearance->getMarkColor(SXAppearance::SeparationMark);
        return color ? color : appearance->getPencilColor(0);
    }
    if (!isSeparationToolActive())
        return appearance->getSeparationColor(0.6F);
    return isSelected() ? appearance->getHighlightColor() : appearance->getPencilColor(0.3F);
}

void SXEditorNoteSeparatorRep::paintItem(ZKGraphicsContext* context) {
    drawMiddle(context, _bounds, middleOfStrip, getColor());
}

void SXEditorNoteSeparatorRep::drawSeparatorFeedback(ZKRect rect) {
    drawMiddle(ZKGraphicsContext::getCurrentContext(), rect, middleOfStrip,
               SXAppearance::getSharedAppearance()->getHighlightColor());
}
