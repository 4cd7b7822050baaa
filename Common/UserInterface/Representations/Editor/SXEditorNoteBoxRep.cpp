/*
 * Gives the boxes a common geometry, a loudness outline and the shading of a tube. A subclass sets
 * the energy scale when its shape has changed and places its box; when it paints, it first lets
 * the outline follow the note and then draws it. That order matters, as the outline is made for
 * the width of _bounds and with _energyScale.
 */
#include "Common/UserInterface/Representations/Editor/SXEditorNoteBoxRep.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/UserInterface/Appearances/SXNoteShape.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <cmath>

ZK_DESCRIBE(SXEditorNoteBoxRep);

namespace {

ZKColor* getLineColor() {
    return SXAppearance::getSharedAppearance()->isGray() ? SXAppearance::getSharedAppearance()->getPencilColor(0.2F)
                                                         : ZKColor::colorWithRGB(0, 0, 1);
}

/// Dark at the edges and light in the middle; flat skins draw the edges alone.
void drawTube(ZKGraphicsContext* context, ZKSize size, int32_t bandCount) {
    context->setLineWidth(1);
    if (ZKColor* color = SXAppearance::getSharedAppearance()->getMarkColor(SXAppearance::BoxMark)) {
        context->setColor(color);
        return context->strokeRect({0, 1, size.width, size.height - 1});
    }
    const bool isGray = SXAppearance::getSharedAppearance()->isGray();
    // The bands lie over each other, each lower and lighter than the one before, around the same
    // middle. With four bands the parts are 1, 0.75, 0.5 and 0.25 of the height, and the levels
    // 0.7, 0.775, 0.85 and 0.925.
    for (int32_t band = 0; band < bandCount; ++band) {
        const float part = 1 - static_cast<float>(band) / static_cast<float>(bandCount);
        const float level = 1 - 0.3F * part;
        const float height = part * size.height;
        context->setColor(isGray ? SXAppearance::getSharedAppearance()->getPencilColor(level)
                                 : ZKColor::colorWithRGB(level, level, 1));
        context->fillRect({0, 1 + (size.height - height) / 2, size.width, height});
    }
    context->setColor(getLineColor());
    context->strokeRect({0, 1, size.width, size.height - 1});
}

} // namespace

void SXEditorNoteBoxRep::placeBox(ZKRect box) {
    _bounds = _hitRect = box;
    _extendedBounds = ZKGrowRect(box, 1);
}

void SXEditorNoteBoxRep::setEnergyScale(float pixelsPerEnergy) {
    _energyScale = pixelsPerEnergy;
    _outline.clear();
}

double SXEditorNoteBoxRep::getStretch(double boxWidth, double noteWidth) {
    return boxWidth > 0 && noteWidth > 0 ? boxWidth / noteWidth : 1;
}

void SXEditorNoteBoxRep::followNote(double startInSourceWave, double stretch, bool showsMuted) {
    SXNote* note = getAnyNote();
    // A wider box spends more columns on the same sound: at 100 pixels per second and a stretch of
    // 2, a column covers 1 / 200 = 0.005 seconds. A stretch of 0 would divide by zero; getStretch
    // returns 1 instead.
    _outline.follow({.note = note,
                     .startTime = note->getWaveSegment()->getPlayTimeForSourceFrame(startInSourceWave),
                     .secondsPerColumn = 1.0 / (getEditorView()->getPixelsPerSecond() * stretch),
                     .pixelsPerEnergy = _energyScale,
                     .showsMuted = showsMuted},
                    _bounds.width);
}

void SXEditorNoteBoxRep::drawOutline(ZKGraphicsContext* context, bool drawsBox) {
    if (getAnyNote()->isNonTonal())
        return;
    if (drawsBox) {
        // Finer shading for larger notes: a scale of 6 gives sqrt(9) + 2 = 5 bands, and a scale
        // near 0 still gives 2.
        const float scale = getEditorView()->getAmplitudeScale() * getEditorView()->getPixelsPerCent();
        drawTube(context, {_bounds.width - 1, _bounds.height - 1}, ZKTruncate(std::sqrt(1.5F * scale)) + 2);
    }
    context->setColor(getLineColor());
    SXNoteShape({_bounds.width, _bounds.height}, _outline).stroke(context);
}

void SXEditorNoteBoxRep::paintBox(ZKGraphicsContext* context) {
    context->saveGraphicsState();
    // The clip is in the view's coordinates, so it comes before the shift to the box's corner.
    context->clipToRect({_bounds.x, _bounds.y, _bounds.width - 1, _bounds.height});
    context->translate(_bounds.x, _bounds.y);
    drawOutline(context, true);
    context->translate(-_bounds.x, -_bounds.y);
    context->restoreGraphicsState();
}
