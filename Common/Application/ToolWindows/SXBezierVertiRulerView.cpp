/*
 * Hands the drawing to SXDrawBezierRuler with a frame one unit narrower: a width of 60 leaves 59.
 */
#include "Common/Application/ToolWindows/SXBezierVertiRulerView.h"

#include "Common/Application/ToolWindows/SXBezierRuler.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(SXBezierVertiRulerView);

void SXBezierVertiRulerView::drawRect(ZKRect) {
    const ZKRect bounds = getBounds();
    SXDrawBezierRuler(bounds, {bounds.x, bounds.y, bounds.width - 1, bounds.height});
}
