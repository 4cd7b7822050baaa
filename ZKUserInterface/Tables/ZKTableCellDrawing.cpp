/*
 * Places and draws what cells with text share, so that different controls look alike. The
 * functions keep no state: they take font, bounds and appearance from the cell and draw into the
 * current graphics context.
 */
#include "ZKUserInterface/Tables/ZKTableCellDrawing.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Controls/ZKControl.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Text/ZKTextCropping.h"

#include <algorithm>
#include <cmath>

ZKFont* ZKGetTableCellFont(ZKControl* cell) { return cell->getFont() ? cell->getFont() : ZKFont::getUserFont(); }

float ZKGetTableCellTextTop(ZKFont* font, float height, float inset) {
    // With an inset of 3 and a line height of 14, a row of 24 gives min(3, 5) = 3, and a row of 17
    // gives min(3, 1) = 1.
    return std::min(inset, std::floor((height - font->getLineHeight()) / 2));
}

void ZKDrawTableCellTitle(ZKControl* cell, ZKString* title, float inset) {
    if (!title || title->getLength() == 0)
        return;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    ZKFont* font = cell->getDrawingFont();
    const ZKRect bounds = cell->getBounds();
    const float top = ZKGetTableCellTextTop(font, bounds.height, inset);
    const float width = bounds.width - 2 * inset;
    const bool isTooLong = font->getStringWidth(title).width > width;
    if (isTooLong)
        title = ZKCropText(title, font, width, ZKControl::CropsEnd);
    context->setFont(font);
    if (isTooLong) {
        // The clip cuts off what may still reach past the insets after cropping, and the saved
        // state keeps it from applying to later drawing.
        context->saveGraphicsState();
        context->clipToRect({bounds.x + inset, bounds.y, width, bounds.height});
    }
    context->drawString(title, bounds.x + inset, bounds.y + top + font->getAscender());
    if (isTooLong)
        context->restoreGraphicsState();
}

void ZKFitRowsToText(ZKTableView* table) {
    table->setRowHeight(std::max(table->getRowHeight(), std::ceil(ZKFont::getUserFont()->getLineHeight())));
}

void ZKDrawTableCellMenuArrow(ZKControl* cell, int32_t kind) {
    constexpr float size = 8;
    const ZKRect bounds = cell->getBounds();
    // The arrow sits in the middle of a square as wide as the cell is high, 3 from the right edge:
    // in a cell of 100 by 20 at the origin that is 87, 10.
    const ZKPoint middle{bounds.x + bounds.width - 3 - bounds.height / 2, bounds.y + bounds.height / 2};
    cell->getAppearance()->drawPart(ZKGraphicsContext::getCurrentContext(), kind,
                                    {middle.x - size / 2, middle.y - size / 2, size, size}, 0, 0, true, 0, false);
}
