/*
 * Draws the ruler without any marks through SXDrawBezierRuler, its outline one unit less high than
 * its bounds.
 */
#include "Common/Application/ToolWindows/SXBezierHorizRulerView.h"

#include "Common/Application/ToolWindows/SXBezierRuler.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(SXBezierHorizRulerView);

void SXBezierHorizRulerView::drawRect(ZKRect) {
    const ZKRect bounds = getBounds();
    SXDrawBezierRuler(bounds, {bounds.x, bounds.y, bounds.width, bounds.height - 1});
}
