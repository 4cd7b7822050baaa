/*
 * Collects what has to be redrawn, draws subviews during a pass, and converts between the
 * coordinates of views, root view, window and screen. A dirty rectangle climbs from view to
 * superview, shifted by each frame on the way, until the topmost view stores it in its list. A
 * pass runs the other way: the context is moved to each subview, which draws itself and then its
 * own subviews. Drawing outside a pass must be bracketed by lockFocus and unlockFocus. One saved
 * background is shared by all views, so a second save replaces the first.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

namespace {

bool isEmpty(ZKRect rect) { return rect.width == 0 || rect.height == 0; }

// What lies below a marker that is drawn outside a pass.
struct SavedBackground {
    ZKRef<ZKImage> image;
    ZKRect rect;
};

// The object is allocated once and not destroyed at exit, so the image it holds is not released
// while other statics are being torn down.
SavedBackground& getSavedBackground() {
    static SavedBackground& background = *new SavedBackground;
    return background;
}

} // namespace

// -- What needs to be drawn

void ZKView::setNeedsDisplay() { setNeedsDisplayInRect(getDrawingBounds()); }

void ZKView::setNeedsDisplayInRect(ZKRect rect) {
    // A view with a superview stores nothing itself. The topmost view comes back here through
    // invalidateRect and then fills its own list.
    if (_superview)
        _superview->childNeedsDisplayInRect(this, rect);
    else
        addInvalidRect(rect);
}

// A full list is covered by its first rectangle.
void ZKView::addInvalidRect(ZKRect rect) {
    const ZKRect visible = ZKIntersectionRect(rect, getDrawingBounds());
    if (isEmpty(visible))
        return;
    // The push that fills the list also makes the first rectangle the union of all of them. From
    // then on the list stops growing and just that first rectangle is enlarged, so the other
    // entries remain but are already covered.
    if (_invalidRects.size() < mostInvalidRects) {
        _invalidRects.push_back(visible);
        if (_invalidRects.size() == mostInvalidRects)
            for (const ZKRect& other : _invalidRects)
                _invalidRects.front() = ZKUnionRect(_invalidRects.front(), other);
    } else {
        _invalidRects.front() = ZKUnionRect(_invalidRects.front(), visible);
    }
}

void ZKView::invalidateRect(ZKRect rect, bool isCoveredByOpaque) { setNeedsDisplayInRect(rect); }

void ZKView::childNeedsDisplayInRect(ZKView* child, ZKRect rect) { passInvalidRectUp(child, rect, child->isOpaque()); }

// The rectangle arrives in the child's coordinates and leaves in this view's: {0, 0, 5, 5} in a
// child at 10, 20 becomes {10, 20, 5, 5}. The flag stays true once the child or a view passed on
// the way up is opaque; the topmost view's own opacity is not added.
void ZKView::passInvalidRectUp(ZKView* child, ZKRect rect, bool isCoveredByOpaque) {
    const ZKRect frame = child->_frame;
    const ZKRect moved{rect.x + frame.x, rect.y + frame.y, rect.width, rect.height};
    if (_superview)
        _superview->passInvalidRectUp(this, moved, isCoveredByOpaque || isOpaque());
    else
        invalidateRect(moved, isCoveredByOpaque);
}

bool ZKView::needsDisplay() { return !_invalidRects.empty(); }

void ZKView::displayRect(ZKRect rect) {
    if (!_superview)
        return;
    // An all-zero rectangle stands for everything the view draws.
    if (rect == ZKRect{})
        rect = getDrawingBounds();
    const ZKPoint origin = convertPointToView({rect.x, rect.y}, _superview);
    _superview->displayRect({origin.x, origin.y, rect.width, rect.height});
}

void ZKView::display() { displayRect(getDrawingBounds()); }

void ZKView::displayIfNeeded() {
    // The comparison with this keeps a root view from calling itself without end.
    if (ZKRootView* rootView = getRootView(); rootView && rootView != this)
        rootView->displayIfNeeded();
}

// -- A pass

void ZKView::drawSubviewsInRect(ZKRect rect) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    // The cheap first test relies on views drawing no farther than farthestFromFrame outside their
    // frames. A view that drew beyond that would be skipped before its drawing frame is looked at.
    const ZKRect surroundings = ZKGrowRect(rect, farthestFromFrame);
    const bool drawsAll = drawsAllSubviews();
    // Later subviews are drawn over earlier ones. The count is read again on each round because
    // drawing may change the list.
    for (int32_t index = 0; index < _subviews.getCount(); ++index) {
        // Most views are far away, and need not be asked what they draw.
        if (!drawsAll && !ZKRectsIntersect(_subviews[index]->_frame, surroundings))
            continue;
        if (!drawsAll && !ZKRectsIntersect(_subviews[index]->getDrawingFrame(), rect))
            continue;
        const ZKRef<ZKView> view = _subviews[index]; // drawing may remove it
        // The origin is copied so that the translation at the end undoes exactly the one made
        // here, even if the view moves while it draws.
        const ZKPoint origin{view->_frame.x, view->_frame.y};
        context->translate(origin.x, origin.y);
        // The dirty part goes into the subview's coordinates and is cut to what it draws. With
        // rect {50, 50, 100, 100} and a view at 80, 60 it becomes {-30, -10, 100, 100}, and
        // drawing bounds of {0, 0, 40, 40} leave just those bounds.
        const ZKRect part = ZKIntersectionRect(view->getDrawingBounds(),
                                               {rect.x - origin.x, rect.y - origin.y, rect.width, rect.height});
        if (part.width > 0 && part.height > 0) {
            view->drawRect(part);
            view->drawSubviewsInRect(part);
        }
        // The ring comes after the subviews, so they cannot paint over it.
        if (view->showsFocusRing())
            view->drawFocusRing(part);
        context->translate(-origin.x, -origin.y);
    }
}

void ZKView::drawWindowBackground(ZKRect rect) {
    if (ZKWindow* window = getAssignedWindow())
        window->drawBackgroundInRect(rect, this);
}

// The document directly inside a clip view gets no ring.
bool ZKView::showsFocusRing() { return wantsFocusIndication() && getEnclosingClipView() != _superview; }

// The ring follows the whole bounds, whatever part is being redrawn.
void ZKView::drawFocusRing(ZKRect rect) {
    getAppearance()->drawDraggingDestinationIndicator(ZKGraphicsContext::getCurrentContext(), getBounds());
}

ZKGraphicsContext* ZKView::getGraphicsContext() { return ZKGraphicsContext::getCurrentContext(); }

ZKAppearance* ZKView::getAppearance() { return ZKAppearance::getCurrentAppearance(); }

// A band across the whole width, from somewhere below the top down to the bottom.
ZKRect ZKView::getOpaqueCoverRect() {
    // The result is in the superview's coordinates, like the frame, and an all-zero rectangle
    // means that there is no such band.
    if (isOpaque())
        return _frame;
    for (ZKView* view : _subviews) {
        const ZKRect cover = view->getOpaqueCoverRect();
        // A subview's cover counts if it spans the full width, reaches the bottom and starts below
        // the top. In a frame {10, 10, 200, 100}, an accepted cover starting at y 30 gives {10,
        // 40, 200, 70}.
        if (cover != ZKRect{} && cover.x <= 0 && ZKGetEndX(cover) >= _frame.width &&
            ZKGetEndY(cover) >= _frame.height && cover.y > 0)
            return {_frame.x, _frame.y + cover.y, _frame.width, _frame.height - cover.y};
    }
    return {};
}

// -- Drawing outside a pass

void ZKView::lockFocus() {
    ZKRootView* rootView = getRootView();
    ZKAssert(rootView);
    ZKGraphicsContext* gc = rootView->getGraphicsContext();
    ZKAssert(gc);
    gc->lockFocus();
    // The state is saved before the transform is reset, so that unlockFocus can bring both
    // transform and clip back. The clip has to follow the translation because the visible
    // rectangle is in this view's coordinates.
    gc->saveGraphicsState();
    gc->resetTransform();
    const ZKPoint origin = convertPointToRootView({});
    gc->translate(origin.x, origin.y);
    gc->clipToRect(getVisibleRect());
}

// Undoes lockFocus in reverse order. It works on the current context, so the calls have to be
// paired and properly nested.
void ZKView::unlockFocus() {
    ZKGraphicsContext* gc = ZKGraphicsContext::getCurrentContext();
    ZKAssert(gc);
    gc->restoreGraphicsState();
    gc->unlockFocus();
}

void ZKView::saveBackgroundInRect(ZKRect rect) {
    // A line has no width or height; its pixels have.
    if (rect.width == 0)
        rect = {rect.x - 1, rect.y, 2, rect.height};
    if (rect.height == 0)
        rect = {rect.x, rect.y - 1, rect.width, 2};
    const ZKRect visible = ZKIntersectionRect(rect, getVisibleRect());
    // The old background is dropped first, so nothing outdated can be restored when the new
    // rectangle turns out to be invisible.
    getSavedBackground() = {};
    if (isEmpty(visible))
        return;
    ZKRef<ZKImage> image = ZKNew<ZKImage>();
    lockFocus();
    const ZKScopeExit end([this] { unlockFocus(); });
    image->initWithFocusedRect(visible);
    // The rectangle is in this view's coordinates, so the same view has to restore it.
    getSavedBackground() = {image, visible};
}

void ZKView::restoreSavedBackground() {
    if (!hasSavedBackground())
        return;
    // Taking the background out of its slot makes a second restore do nothing.
    const SavedBackground background = std::exchange(getSavedBackground(), {});
    lockFocus();
    const ZKScopeExit end([this] { unlockFocus(); });
    background.image->drawAtPoint({background.rect.x, background.rect.y});
}

bool ZKView::hasSavedBackground() { return getSavedBackground().image; }

void ZKView::restoreBackgroundInRect(ZKRect rect) { restoreSavedBackground(); }

// -- Points

ZKPoint ZKView::getOriginInRootView() {
    ZKPoint origin{};
    // The root view's own frame is left out. Without a root view the sum runs through the topmost
    // view, its frame included.
    for (ZKView* view = this; view && !view->isRootView(); view = view->_superview) {
        origin.x += view->_frame.x;
        origin.y += view->_frame.y;
    }
    return origin;
}

// A null view means root view coordinates. With this view at 30, 40 and the other at 10, 10, the
// point 5, 5 becomes 35, 45 in the root view and 25, 35 in the other. The nested call passes null,
// which ends the mutual recursion.
ZKPoint ZKView::convertPointToView(ZKPoint point, ZKView* view) {
    const ZKPoint origin = getOriginInRootView();
    const ZKPoint inRootView{point.x + origin.x, point.y + origin.y};
    return view ? view->convertPointFromView(inRootView, nullptr) : inRootView;
}

ZKPoint ZKView::convertPointFromView(ZKPoint point, ZKView* view) {
    const ZKPoint inRootView = view ? view->convertPointToView(point, nullptr) : point;
    const ZKPoint origin = getOriginInRootView();
    return {inRootView.x - origin.x, inRootView.y - origin.y};
}

ZKPoint ZKView::convertPointToWindow(ZKPoint point) {
    ZKRootView* rootView = getRootView();
    ZKAssert(rootView);
    const ZKPoint inRootView = convertPointToRootView(point);
    return {inRootView.x + rootView->_frame.x, inRootView.y + rootView->_frame.y};
}

ZKPoint ZKView::convertPointFromWindow(ZKPoint point) {
    ZKRootView* rootView = getRootView();
    ZKAssert(rootView);
    return convertPointFromRootView({point.x - rootView->_frame.x, point.y - rootView->_frame.y});
}

ZKPoint ZKView::convertPointToScreen(ZKPoint point) {
    ZKRootView* rootView = getRootView();
    ZKAssert(rootView);
    const ZKPoint inWindow = convertPointToWindow(point);
    const ZKPoint origin = rootView->getScreenOrigin();
    return {inWindow.x + origin.x, inWindow.y + origin.y};
}

ZKPoint ZKView::convertPointFromScreen(ZKPoint point) {
    ZKRootView* rootView = getRootView();
    ZKAssert(rootView);
    const ZKPoint origin = rootView->getScreenOrigin();
    return convertPointFromWindow({point.x - origin.x, point.y - origin.y});
}

// -- What is seen

ZKRect ZKView::getVisibleRect() {
    // Each level moves its superview's visible part into its own coordinates and cuts it to its
    // bounds. If the superview shows {0, 0, 100, 100}, a 50 by 50 view at x 80, y 0 sees {0, 0,
    // 20, 50} of itself.
    if (!_superview)
        return getBounds();
    ZKRect rect = _superview->getVisibleRect();
    rect.x -= _frame.x;
    rect.y -= _frame.y;
    return ZKIntersectionRect(rect, getBounds());
}

ZKSize ZKView::getVisibleSize() {
    const ZKRect rect = getVisibleRect();
    return {rect.width, rect.height};
}

bool ZKView::scrollRectToVisible(ZKRect rect) {
    ZKClipView* clipView = getEnclosingClipView();
    // Only a view directly inside its clip view scrolls; the result is true in either case.
    if (!clipView || clipView != _superview)
        return true;
    const ZKRect visible = getVisibleRect();
    ZKRect wanted = ZKIntersectionRect(getBounds(), rect);
    // A rectangle larger than the visible part is cut at its far end, so its beginning is what
    // gets shown.
    wanted.width = std::min(wanted.width, visible.width);
    wanted.height = std::min(wanted.height, visible.height);
    ZKPoint position = clipView->getScrollPosition();
    // The scroll is the smallest that suffices: with x 100 to 150 visible and 140 to 170 wanted,
    // the position moves by 20.
    if (wanted.x < visible.x)
        position.x -= visible.x - wanted.x;
    else if (ZKGetEndX(wanted) > ZKGetEndX(visible))
        position.x += ZKGetEndX(wanted) - ZKGetEndX(visible);
    if (wanted.y < visible.y)
        position.y -= visible.y - wanted.y;
    else if (ZKGetEndY(wanted) > ZKGetEndY(visible))
        position.y += ZKGetEndY(wanted) - ZKGetEndY(visible);
    clipView->scrollToPointAndUpdateScrollers(position);
    return true;
}

ZKView* ZKView::getSubviewAtPoint(ZKPoint point) {
    // Going backwards finds the view drawn on top first.
    for (int32_t index = _subviews.getCount(); index-- > 0;) {
        const ZKRect frame = _subviews[index]->getFrame();
        if (frame.width > 0 && frame.height > 0 && ZKPointInRect(point, frame))
            return _subviews[index];
    }
    return nullptr;
}

// Descends one level at a time, moving the point into each subview's coordinates. It does not
// check the point against this view's own bounds, so the view itself is the answer when no subview
// is hit.
ZKView* ZKView::hitTest(ZKPoint point) {
    ZKView* view = this;
    while (ZKView* subview = view->getSubviewAtPoint(point)) {
        point = {point.x - subview->_frame.x, point.y - subview->_frame.y};
        view = subview;
    }
    return view;
}
