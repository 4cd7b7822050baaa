// How a clip view scrolls its document.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Controls/ZKScroller.h"
#include "ZKUserInterface/Transfer/ZKDraggingInfo.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Views/ZKRulerView.h"

#include <algorithm>
#include <cmath>

namespace {

ZKRect moveRect(ZKRect rect, float dx, float dy) { return {rect.x + dx, rect.y + dy, rect.width, rect.height}; }

// What other views paint over this one within an area, all in the root view's coordinates.
std::vector<ZKRect> findCovers(ZKView* view, ZKRect area) {
    std::vector<ZKRect> covers;
    // Climbs from the view to the root. At each level the subviews listed after the one it came
    // from count as lying in front, and their frames are moved from the superview's coordinates to
    // the root's.
    for (ZKView* superview = view->getSuperview(); superview; view = superview, superview = view->getSuperview()) {
        const ZKPoint origin = superview->convertPointToRootView({});
        bool isInFront = false;
        for (ZKView* sibling : ZKEach<ZKView>(superview->getSubviews())) {
            const ZKRect frame = moveRect(sibling->getDrawingFrame(), origin.x, origin.y);
            const ZKRect cover = isInFront ? ZKIntersectionRect(frame, area) : ZKRect{};
            if (cover.width > 0 && cover.height > 0)
                covers.push_back(cover);
            isInFront = isInFront || sibling == view;
        }
    }
    return covers;
}

} // namespace

// The position is not stored: it is the document's frame origin with the sign turned. A frame at
// {0, -120} means scrolled to {0, 120}.
ZKPoint ZKClipView::getScrollPosition() const {
    if (!_docView)
        return {};
    const ZKRect frame = _docView->getFrame();
    return {0 - frame.x, 0 - frame.y};
}

// Needs a document. Zero is applied last, so a document smaller than the view ends at 0. With a
// document 500 wide in a view of 200, 350 becomes 300 and -20 becomes 0.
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
    // The point may still lie outside the document here; reflectDocumentViewFrame limits it and
    // takes rulers, client and scrollers along.
    setScrollPosition({std::trunc(point.x), std::trunc(point.y)});
    reflectDocumentViewFrame();
    setNeedsDisplay();
}

void ZKClipView::scrollToPointCopyingContents(ZKPoint point) {
    ZKAssert(_docView);
    // Followers, the master and the editor hook run before this returns; the reference keeps the
    // view alive meanwhile.
    const ZKRef<ZKClipView> self = this;
    const ZKPoint former = getScrollPosition();
    const ZKPoint position = limitPosition(point);
    if (position == former)
        return;
    _docView->displayIfNeeded(); // what is copied must be there
    _docView->restoreBackgroundInRect(getBounds());
    ZKRootView* rootView = getRootView();
    const ZKRect visible = ZKIntersectionRect(getVisibleRect(), getBounds());
    // Pixels are moved only with a root view, a background and a visible part; otherwise the whole
    // view is marked for display.
    if (rootView && hasBackgroundToDraw() && visible.width > 0 && visible.height > 0) {
        const ZKPoint origin = convertPointToRootView({});
        const ZKRect area = moveRect(visible, origin.x, origin.y);
        const float dx = former.x - position.x;
        const float dy = former.y - position.y;
        std::vector<ZKRect> uncovered = rootView->movePixels(area, ZKTruncate(dx), ZKTruncate(dy));
        // What lies over the document was moved along with it.
        for (const ZKRect& cover : findCovers(_docView, area)) {
            // The cover's own place now holds shifted pixels, and a shifted copy of it lies
            // elsewhere. With dy -30, a cover from y 100 to 120 is drawn anew there and from 70 to
            // 90, as far as that is within the area.
            uncovered.push_back(cover);
            if (const ZKRect copy = ZKIntersectionRect(moveRect(cover, dx, dy), area);
                copy.width > 0 && copy.height > 0)
                uncovered.push_back(copy);
        }
        // The document must be in its new place before displayRects draws, or the uncovered parts
        // would show the former position.
        setScrollPosition(position);
        if (!uncovered.empty())
            rootView->displayRects(uncovered);
    } else {
        setScrollPosition(position);
        setNeedsDisplay();
    }
    // Comes after this view's own position is set, so that a call coming back from a follower or
    // the master finds nothing to do.
    moveFollowers(position);
    moveMaster(position);
    _docView->editorHookOne();
}

// Whoever is asked to go where it is already does nothing: so followers and masters come to an end.
void ZKClipView::moveFollowers(ZKPoint position) {
    const auto move = [](ZKClipView* follower, ZKPoint point) {
        if (follower && follower->_docView)
            follower->scrollToPointCopyingContents(point);
    };
    move(getHorizontalRulerClipView(), {position.x, 0});
    move(getVerticalRulerClipView(), {0, position.y});
    if (_horizontalClient)
        move(_horizontalClient, {position.x, _horizontalClient->getScrollPosition().y});
}

void ZKClipView::moveMaster(ZKPoint position) {
    if (!_master || !_master->_docView)
        return;
    // Starts from the master's own position, so only the axis shared with this view changes: a
    // horizontal ruler at x 40 takes a master at {10, 200} to {40, 200}.
    ZKPoint target = _master->getScrollPosition();
    if (_master->getHorizontalRulerClipView() == this || _master->_horizontalClient == this)
        target.x = position.x;
    if (_master->getVerticalRulerClipView() == this)
        target.y = position.y;
    _master->scrollToPointAndUpdateScrollers(target);
}

void ZKClipView::scrollerAction(ZKScroller* scroller) {
    ZKAssert(_docView);
    ZKAssert(scroller);
    _docView->editorHookTwo(scroller);
    const ZKRect document = _docView->getBounds();
    const ZKRect bounds = getBounds();
    // The value is a share of the hidden length: 0.25 with a document of 1000 in a view of 200
    // gives 200. A document that fits gives 0.
    const auto getPosition = [=](float range) { return range > 0 ? std::trunc(scroller->getFloatValue() * range) : 0; };
    ZKPoint position = getScrollPosition();
    if (scroller == _hScroller)
        position.x = getPosition(document.width - bounds.width);
    else if (scroller == _vScroller)
        position.y = getPosition(document.height - bounds.height);
    scrollToPointCopyingContents(position);
}

void ZKClipView::updateScrollers() {
    if (!_docView)
        return;
    const ZKRect document = _docView->getBounds();
    const ZKRect bounds = getBounds();
    const ZKPoint position = getScrollPosition();
    const auto update = [](ZKScroller* scroller, float documentSize, float size, float place) {
        if (!scroller)
            return;
        // The inverse of scrollerAction: 1000 in a view of 200 at position 400 gives a knob of 0.2
        // and a value of 400 / 800 = 0.5. An empty document counts as fitting, which avoids
        // dividing by zero.
        const float proportion = documentSize == 0 ? 1 : std::min(1.0f, size / documentSize);
        scroller->setKnobProportion(proportion);
        if (proportion < 1 && documentSize != size)
            scroller->setFloatValue(place / (documentSize - size));
    };
    update(_hScroller, document.width, bounds.width, position.x);
    update(_vScroller, document.height, bounds.height, position.y);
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
    if (!_vScroller && _docView->getAutoresizingMask() & ZKViewHeightSizable && document.height != bounds.height)
        _docView->setFrameSize({document.width, bounds.height});
    // A document that has shrunk may leave the position past its end: at 500, one now 300 long in
    // a view of 200 goes back to 100.
    if (const ZKPoint position = limitPosition(getScrollPosition()); position != getScrollPosition()) {
        setScrollPosition(position);
        setNeedsDisplay();
    }
    const ZKSize size{_docView->getBounds().width, _docView->getBounds().height};
    const ZKPoint position = getScrollPosition();
    if (ZKClipView* ruler = getHorizontalRulerClipView()) {
        // The ruler gets the document's length before it is scrolled, because its clip view limits
        // the position by the length of what it shows.
        _hRulerView->setFrameSize({size.width, _hRulerView->getBounds().height});
        ruler->scrollToPoint({position.x, 0});
    }
    if (ZKClipView* ruler = getVerticalRulerClipView()) {
        _vRulerView->setFrameSize({_vRulerView->getBounds().width, size.height});
        ruler->scrollToPoint({0, position.y});
    }
    if (ZKView* client = _horizontalClient ? _horizontalClient->_docView.get() : nullptr) {
        client->setFrameSize({size.width, client->getBounds().height});
        _horizontalClient->scrollToPoint({position.x, _horizontalClient->getScrollPosition().y});
    }
    updateScrollers();
}

void ZKClipView::autoscrollToPoint(ZKPoint point) {
    ZKAssert(_docView);
    const ZKRect bounds = getBounds();
    if (ZKPointInRect(point, bounds))
        return;
    // How far the point lies outside: in a view of 200, 230 gives 30, -15 gives -15 and 120 gives
    // 0.
    const auto getDistance = [](float place, float size) {
        return place > size ? place - size : std::min(place, 0.0f);
    };
    const ZKPoint position = getScrollPosition();
    scrollToPointAndUpdateScrollers(
        {position.x + getDistance(point.x, bounds.width), position.y + getDistance(point.y, bounds.height)});
}

void ZKClipView::autoscrollForDrag(ZKDraggingInfo* info) {
    if (!getRootView() || !_docView)
        return;
    const ZKPoint point = convertPointFromRootView(info->getLocation());
    const ZKRect bounds = getBounds();
    if (!ZKPointInRect(point, bounds))
        return;
    const auto getStep = [](float place, float size) {
        constexpr float usualMargin = 10;
        // Below 30 the margin is a third of the size, so the two margins cannot overlap: 24 gives
        // 8.
        const float margin = size < 3 * usualMargin ? std::floor(size / 3) : usualMargin;
        // The step is twice the depth within the margin, so it grows towards the edge: in a view
        // of 200, 4 gives -12, 195 gives 10 and the middle 0.
        return 2 * (std::min(place - margin, 0.0f) + std::max(place - (size - margin), 0.0f));
    };
    const ZKPoint position = getScrollPosition();
    scrollToPointAndUpdateScrollers(
        {position.x + getStep(point.x, bounds.width), position.y + getStep(point.y, bounds.height)});
}
