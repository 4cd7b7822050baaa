/*
 * Draws a table cell's title and, for an item that is no leaf, a triangle to the right of it.
 */
#include "ZKUserInterface/Tables/ZKBrowserDataField.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

ZK_DESCRIBE(ZKBrowserDataField).field<&ZKBrowserDataField::_isLeaf>("_isLeaf");

void ZKBrowserDataField::drawRect(ZKRect rect) {
    if (isLeaf())
        return Inherited::drawRect(rect);
    const ZKRect bounds = getBounds();
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->saveGraphicsState();
    // Keeps a square at the right end free of the title. In a row of 200 by 18 the title ends at
    // 182 and the triangle is placed at x 190, so the clip must be lifted before it is drawn.
    context->clipToRect({bounds.x, bounds.y, bounds.width - bounds.height, bounds.height});
    Inherited::drawRect(rect);
    context->restoreGraphicsState();
    getAppearance()->drawDirectionTriangle(context, ZKAppearance::Right,
                                           bounds.x + bounds.width - 1 - bounds.height / 2, bounds.height / 2, 5);
}
