// How a clip view scrolls its document.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <algorithm>
#include <cmath>

ZKPoint ZKClipView::getScrollPosition() const {
    if (!_docView)
        return {};
    const ZKRect frame = _docView->getFrame();
    return {0 - frame.x, 0 - frame.y};
}

ZKPoint ZKClipView::limitPosition(ZKPoint point) const {
    const ZKRect document = _docView->getFrame();
    const ZKRect bounds = getBounds();
    const auto limit = [](float position, float documentSize, float size) {
        return std::max(0.0f, std::trunc(std::min(position, documentSize - size)));
    };
    return {limit(point.x, document.width, bounds.width), limit(point.y, document.height, bounds.height)};
}

// The document has moved, but has not changed: it is told nothing.
void ZKClipView::setScrollPosition(ZKPoint point) { placeSubview(_docView, {0 - point.x, 0 - point.y}); }

void ZKClipView::scrollToPoint(ZKPoint point) {
    if (!_docView || point == getScrollPosition())
        return;
    setScrollPosition({std::trunc(point.x), std::trunc(point.y)});
    reflectDocumentViewFrame();
    setNeedsDisplay();
}

void ZKClipView::scrollToPointCopyingContents(ZKPoint point) {
    ZKAssert(_docView);
    const ZKRef<ZKClipView> self = this;
    const ZKPoint former = getScrollPosition();
    const ZKPoint position = limitPosition(point);
    if (position == former)
        return;
    _docView->displayIfNeeded(); // what is copied must be there
    _docView->restoreBackgroundInRect(getBounds());
    ZKRootView* rootView = getRootView();
    const ZKRect visible = ZKIntersectionRect(getVisibleRect(), getBounds());
    if (rootView && hasBackgroundToDraw() && visible.width > 0 && visible.height > 0) {
        const ZKPoint origin = convertPointToRootView({visible.x, visible.y});
        const std::vector<ZKRect> uncovered =
            rootView->movePixels({origin.x, origin.y, visible.width, visible.height}, ZKTruncate(former.x - position.x),
                                 ZKTruncate(former.y - position.y));
        setScrollPosition(position);
        if (!uncovered.empty())
            rootView->displayRects(uncovered);
    } else {
        setScrollPosition(position);
        setNeedsDisplay();
    }
    _docView->editorHookOne();
}

void ZKClipView::scrollToPointAndUpdateScrollers(ZKPoint point) {
    scrollToPointCopyingContents(point);
    updateScrollers();
}

void ZKClipView::reflectDocumentViewFrame() {
    if (!_docView)
        return;
    const ZKRect document = _docView->getFrame();
    const ZKRect bounds = getBounds();
    if (_docView->getAutoresizingMask() & ZKViewHeightSizable && document.height != bounds.height)
        _docView->setFrameSize({document.width, bounds.height});
    if (const ZKPoint position = limitPosition(getScrollPosition()); position != getScrollPosition()) {
        setScrollPosition(position);
        setNeedsDisplay();
    }
    updateScrollers();
}

void ZKClipView::autoscrollToPoint(ZKPoint point) {
    ZKAssert(_docView);
    const ZKRect bounds = getBounds();
    if (ZKPointInRect(point, bounds))
        return;
    const auto getDistance = [](float place, float size) {
        return place > size ? place - size : std::min(place, 0.0f);
    };
    const ZKPoint position = getScrollPosition();
    scrollToPointAndUpdateScrollers(
        {position.x + getDistance(point.x, bounds.width), position.y + getDistance(point.y, bounds.height)});
}
