// How a root view draws what has changed.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Views/ZKScreenUpdate.h"

namespace {

float getArea(ZKRect rect) { return rect.width * rect.height; }

// Two rectangles that have much in common are drawn as one.
std::vector<ZKRect> mergeRects(std::vector<ZKRect> rects) {
    // {0, 0, 10, 10} and {4, 0, 10, 10} share 60 of 100, more than half, and become {0, 0, 14,
    // 10}. Going down from the end, j can be erased without skipping one. A grown rectangle is not
    // compared again with those already passed, so the results may still overlap.
    for (size_t i = 0; i < rects.size(); ++i)
        for (size_t j = rects.size(); j-- > i + 1;) {
            const float common = getArea(ZKIntersectionRect(rects[i], rects[j]));
            if (common > 0.5f * getArea(rects[i]) || common > 0.5f * getArea(rects[j])) {
                rects[i] = ZKUnionRect(rects[i], rects[j]);
                rects.erase(rects.begin() + static_cast<ptrdiff_t>(j));
            }
        }
    return rects;
}

} // namespace

// Shared by all root views: while it is set, none of them draws or dispatches events.
bool ZKRootView::_isDrawingSuspended = false;

void ZKRootView::invalidateRect(ZKRect rect, bool isCoveredByOpaque) {
    // One rectangle that is not covered is enough to have the background drawn in the whole next
    // pass.
    _needsFullDisplay = _needsFullDisplay || !isCoveredByOpaque;
    addInvalidRect(rect);
}

void ZKRootView::displayIfNeeded() {
    if (_invalidRects.empty() || _isDrawing || _isDrawingSuspended)
        return;
    // Taken out before drawing, so that what becomes invalid during the pass gathers in a fresh
    // list.
    std::vector<ZKRect> rects = std::exchange(_invalidRects, {});
    if (rects.size() == mostInvalidRects)
        rects.resize(1); // which covers all of them
    displayRects(mergeRects(std::move(rects)));
    _needsFullDisplay = !_invalidRects.empty(); // what has changed during the pass comes next
}

void ZKRootView::displayRect(ZKRect rect) {
    _needsFullDisplay = true;
    displayRects({rect});
}

void ZKRootView::displayRects(std::vector<ZKRect> rects) {
    if (_isDrawingSuspended || _isDrawing || !_graphicsContext)
        return;
    _isDrawing = true;
    const ZKScopeExit end([this] { _isDrawing = false; });
    // Kept here because detachWindow may drop the member while views are drawing.
    const ZKRef<ZKGraphicsContext> context = _graphicsContext;
    context->lockFocus();
    const ZKScopeExit unlock([&] { context->unlockFocus(); });
    for (const ZKRect& rect : rects) {
        drawInvalidRect(rect);
        context->flush();
    }
}

// A view that fails to draw keeps nothing else from being drawn.
void ZKRootView::drawInvalidRect(ZKRect rect) {
    // The current context is the one that displayRects has locked. The counts are taken before
    // anything is saved, so the end restores the right state even if a view leaves some of its own
    // behind.
    const ZKRef<ZKGraphicsContext> context = ZKGraphicsContext::getCurrentContext();
    const int32_t stateCount = context->getGraphicsStateCount();
    const int32_t focusDepth = ZKGraphicsContext::getFocusStackDepth();
    context->saveGraphicsState();
    context->resetTransform();
    context->clipToRect(rect);
    try {
        drawRect(rect);
        drawSubviewsInRect(rect);
    } catch (ZKException* exception) {
        _isDrawingSuspended = true;
        const ZKScopeExit resume([] { _isDrawingSuspended = false; });
        // A view may have failed with the focus on another context. This one has to be current
        // again before the error is reported and the next rectangle drawn.
        ZKGraphicsContext::unwindFocusStack(focusDepth);
        ZKLog("%s: %s", exception->getName(), exception->getReason());
        if (ZKApplication* application = ZKApplication::getApplication())
            application->reportRunLoopError(exception);
    }
    context->restoreGraphicsStateToCount(stateCount);
}

// -- The background

ZKImage* ZKRootView::getBackgroundImage() {
    const ZKRect bounds = getBounds();
    if (_backgroundImage && _backgroundImage->getBounds() == bounds)
        return _backgroundImage;
    _backgroundImage = ZKNew<ZKImage>();
    _backgroundImage->initOpaqueWithSize(bounds.width, bounds.height);
    _backgroundImage->lockFocus();
    getAppearance()->drawWindowBackground(_backgroundImage->getGraphicsContext(), bounds, bounds);
    _backgroundImage->unlockFocus();
    return _backgroundImage;
}

void ZKRootView::drawRect(ZKRect rect) {
    // Everything invalid lies behind opaque views then, and no background would show.
    if (!_needsFullDisplay)
        return;
    ZKAppearance* appearance = getAppearance();
    if (!appearance->drawsWindowBackground())
        return appearance->drawWindowBackground(ZKGraphicsContext::getCurrentContext(), rect, rect);
    if (_backgroundRect == ZKRect{} || ZKRectsIntersect(_backgroundRect, rect))
        getBackgroundImage()->compositeRectToPoint(rect, {rect.x, rect.y});
}

// Views that cover the whole width from one end of the window hide what lies behind them.
void ZKRootView::updateBackgroundRect() {
    // With bounds of 400 by 300 and a cover of {0, 0, 400, 100}, the background shows in {0, 100,
    // 400, 200}. A cover that touches neither end leaves the zero rectangle, which drawRect takes
    // as "anywhere". Full cover gives {0, 300, 400, 0}, which is not that.
    const ZKRect bounds = getBounds();
    const ZKRect cover = getOpaqueCoverRect();
    _backgroundRect = {};
    if (cover == ZKRect{} || cover.x != bounds.x || cover.width != bounds.width)
        return;
    if (cover.y == bounds.y)
        _backgroundRect = {bounds.x, bounds.y + cover.height, bounds.width, bounds.height - cover.height};
    else if (cover.y + cover.height == bounds.height)
        _backgroundRect = {bounds.x, bounds.y, bounds.width, bounds.height - cover.height};
}

// -- Scrolling by copying

std::vector<ZKRect> ZKRootView::movePixels(ZKRect rect, int32_t dx, int32_t dy) {
    if (!_platformWindow)
        return {rect};
    platform::Surface& picture = _platformWindow->picture();
    const platform::PixelRect area =
        platform::PixelRect{ZKTruncate(rect.x), ZKTruncate(rect.y), ZKTruncate(rect.width), ZKTruncate(rect.height)}
            .intersectedWith(picture.bounds());
    // The part of the area that still has a picture after the move. For {0, 0, 100, 100} and a dy
    // of -20 it is {0, 0, 100, 80}, copied from {0, 20, 100, 80}. A move farther than the area
    // keeps nothing, and all is drawn.
    const platform::PixelRect kept = area.intersectedWith(area.movedBy(dx, dy));
    if (kept.isEmpty())
        return {rect};
    picture.copy(picture, kept.movedBy(-dx, -dy), {kept.x, kept.y});
    ZKScreenUpdate::present(_platformWindow.get(), {&kept, 1});

    std::vector<ZKRect> uncovered;
    const auto add = [&](int x, int y, int width, int height) {
        if (width > 0 && height > 0)
            uncovered.push_back(
                {static_cast<float>(x), static_cast<float>(y), static_cast<float>(width), static_cast<float>(height)});
    };
    const int keptBottom = kept.y + kept.height;
    const int keptRight = kept.x + kept.width;
    // The strips above and below take the full width, those at the sides just the kept height, so
    // no corner is drawn twice. In the example only {0, 80, 100, 20} is left.
    add(area.x, area.y, area.width, kept.y - area.y);
    add(area.x, keptBottom, area.width, area.y + area.height - keptBottom);
    add(area.x, kept.y, kept.x - area.x, kept.height);
    add(keptRight, kept.y, area.x + area.width - keptRight, kept.height);
    return uncovered;
}
