/*
 * Paints a ground with one diagonal across the bounds, and zooms by multiplying the size of the
 * view's own frame, with no zoom level stored anywhere.
 */
#include "Common/Application/ToolWindows/SXBezierView.h"

#include "Common/UserInterface/Appearances/SXSkinColor.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKRulerView.h"

#include <numbers>

ZK_DESCRIBE(SXBezierView);

namespace {

// Two steps in one direction double or halve each side: 700 becomes about 990 and then 1400.
constexpr float zoomFactor = std::numbers::sqrt2_v<float>;

} // namespace

void SXBezierView::drawRect(ZKRect rect) {
    const ZKRect bounds = getBounds();
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(SXGetSkinColor("ground"_zk, ZKColor::colorWithRGB(1, 1, 1)));
    context->fillRect(bounds);
    context->setColor(SXGetSkinColor("track"_zk, ZKColor::colorWithRGB(0.5F, 0.5F, 0.5F)));
    context->drawLine(0, bounds.height, bounds.width, 0);
}

void SXBezierView::scale(float factor) {
    const ZKRect frame = getFrame();
    setFrameSize({frame.width * factor, frame.height * factor});
    setNeedsDisplay();
    // The rulers hang on the clip view, so they have to be marked for redrawing apart from this
    // view. Without a clip view around it there are none to reach, and either of the two may be
    // null.
    auto* clipView = ZKCast<ZKClipView>(getSuperview());
    if (!clipView)
        return;
    for (ZKRulerView* ruler : {clipView->getHorizontalRulerView(), clipView->getVerticalRulerView()})
        if (ruler)
            ruler->setNeedsDisplay();
}

void SXBezierView::zoomInVertically() { scale(zoomFactor); }

void SXBezierView::zoomOutVertically() { scale(1 / zoomFactor); }

void SXBezierView::zoomInHorizontally() { scale(zoomFactor); }

void SXBezierView::zoomOutHorizontally() { scale(1 / zoomFactor); }
