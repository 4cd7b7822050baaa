/*
 * Places and draws the bracket at either end of a segment. The representation type alone decides
 * the side: placeItem sets the strip against the start or the end of the note, and getXOfColumn
 * mirrors the columns for the end. The drawing is therefore written once, in columns, for both
 * sides.
 */
#include "Common/UserInterface/Representations/Editor/SXEditorSegmentSepaRep.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

ZK_DESCRIBE(SXEditorSegmentSepaRep);

namespace {

constexpr float outerColumn = 1; // lies on the end of the segment
constexpr float innerColumn = 2;
constexpr float tipColumn = 6;

ZKColor* getGray(float level) { return SXAppearance::getSharedAppearance()->getPencilColor(level); }

} // namespace

void SXEditorSegmentSepaRep::placeItem() {
    SXNote* note = getAnyNote();
    const bool isEnd = getRepType() == SXEditorSegmEndSepaRepType;
    // The outer column has to meet the border exactly. With a strip 7 wide, an end at x 100 gives
    // 100 - (7 - 1) = 94, and the column is drawn at 94 + 7 - 1 = 100. A start at 100 gives 99,
    // and 99 + 1 = 100 again.
    const float x = isEnd ? getXAtSourceTime(note->getEndInSourceWave()) - (stripWidth - outerColumn)
                          : getXAtSourceTime(note->getStartInSourceWave()) - outerColumn;
    placeStrip(x, note->getDisplayPitch(), note->getDisplayPitch());
}

float SXEditorSegmentSepaRep::getXOfColumn(float column) const {
    return _bounds.x + (getRepType() == SXEditorSegmEndSepaRepType ? stripWidth - column : column);
}

void SXEditorSegmentSepaRep::drawColumn(ZKGraphicsContext* context, float column, ZKColor* color) const {
    context->setColor(color);
    const float x = getXOfColumn(column);
    context->drawLine(x, _bounds.y + 1, x, _bounds.y + _bounds.height - 2);
}

void SXEditorSegmentSepaRep::fillTip(ZKGraphicsContext* context, float y, float height) const {
    // The flat side of the triangle lies at y, and it narrows to a point along the inner column. A
    // negative height turns it upwards, as the lower tip needs.
    context->moveTo(getXOfColumn(innerColumn), y);
    context->lineTo(getXOfColumn(tipColumn), y);
    context->lineTo(getXOfColumn(innerColumn), y + height);
    context->fillPath();
}

void SXEditorSegmentSepaRep::paintItem(ZKGraphicsContext* context) {
    constexpr float tipHeight = 4;
    ZKColor* outer = SXAppearance::getSharedAppearance()->getSeparationColor(0.8F);
    ZKColor* inner = SXAppearance::getSharedAppearance()->getSeparationColor(0.5F);
    // The selection shows only while the tool can separate notes; otherwise both lines keep the
    // separation colour in two strengths.
    if (isSeparationToolActive()) {
        ZKColor* highlight = SXAppearance::getSharedAppearance()->getHighlightColor();
        outer = isSelected() ? ZKColor::colorByInterpolating(highlight, getGray(1), 0.5F) : getGray(0.5F);
        inner = isSelected() ? highlight : getGray(0.1F);
    }
    context->setLineWidth(1);
    drawColumn(context, outerColumn, outer);
    drawColumn(context, innerColumn, inner);
    fillTip(context, _bounds.y + 1, tipHeight);
    fillTip(context, _bounds.y + _bounds.height - 1, -tipHeight);
}
