/*
 * Draws a ruler as a grey strip with a line near its far edge and ticks that run up to it. The
 * ruler stands in a small clip view whose master is the clip view of the document; through that
 * master it finds out which way it runs and what it measures.
 */
#include "ZKUserInterface/Views/ZKRulerView.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"

ZK_DESCRIBE(ZKRulerView);

void ZKRulerView::initObject() {
    Inherited::initObject();
    // Starts as a square, so the thickness is right in both directions.
    setFrame({0, 0, getRuleThickness(), getRuleThickness()});
}

ZKClipView* ZKRulerView::getClipView() {
    ZKClipView* own = getEnclosingClipView();
    return own ? own->getMaster() : nullptr;
}

bool ZKRulerView::isHorizontalRuler() {
    // drawRect asks this too, so a ruler must stand in a clip view with a master before it is
    // drawn.
    ZKAssert(getClipView());
    return getClipView()->getHorizontalRulerView() == this;
}

bool ZKRulerView::isVerticalRuler() {
    ZKAssert(getClipView());
    return getClipView()->getVerticalRulerView() == this;
}

ZKView* ZKRulerView::getClientView() {
    ZKClipView* clipView = getClipView();
    if (clipView && clipView->getDocumentView())
        return clipView->getDocumentView();
    return getEnclosingScrollView() ? getEnclosingScrollView()->getDocumentView() : nullptr;
}

void ZKRulerView::drawRect(ZKRect) {
    constexpr float tickStart = 8;
    constexpr float tickCount = 20;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const ZKRect bounds = getBounds();
    context->setColor(ZKColor::colorWithRGB(0.333f, 0.333f, 0.333f));
    context->fillRect(bounds);
    context->setLineWidth(1);
    context->setColor(ZKColor::blackColor());
    if (isHorizontalRuler()) {
        const float base = bounds.height - 2;
        context->drawLine(0, base, bounds.width - 1, base);
        // A width of 200 gives a tick every 10, starting at -1. At a width of 0 the step would be
        // 0 and the loop would not end; the lower limit of 1 prevents that.
        for (float x = -1; x < bounds.width; x += std::max(1.0f, bounds.width / tickCount))
            context->drawLine(x, tickStart, x, base);
    } else if (isVerticalRuler()) {
        const float base = bounds.width - 2;
        context->drawLine(base, 0, base, bounds.height - 1);
        for (float y = -1; y < bounds.height; y += std::max(1.0f, bounds.height / tickCount))
            context->drawLine(tickStart, y, base, y);
    }
}
