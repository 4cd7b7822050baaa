/*
 * Draws a column's title on the background that the appearance has for header fields.
 * ZKTableHeaderView sets title, value and frame just before each call, so nothing is kept here
 * between columns.
 */
#include "ZKUserInterface/Tables/ZKTableHeaderField.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

ZK_DESCRIBE(ZKTableHeaderField);

void ZKTableHeaderField::drawRect(ZKRect) {
    const ZKRect bounds = getBounds();
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    getAppearance()->drawControl(context, ZKAppearance::HeaderField, bounds, 4, getIntValue(), getIsEnabled(),
                                 getIsPressed(), false);
    context->setFont(getFont() ? getFont() : getAppearance()->getSystemFont());
    context->setColor(getAppearance()->getBlackColor());
    // The baseline is fixed at 14 below the top, whatever the font or the height.
    context->drawString(getTitle(), bounds.x + 3, bounds.y + 14);
}
