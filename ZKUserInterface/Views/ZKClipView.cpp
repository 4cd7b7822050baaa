/*
 * Stands between a document view and the views around it: fills the background, cuts drawing and
 * invalid areas to its bounds, and hands clicks, actions and drags to the document, while the
 * wheel moves the scroll position. The document is a subview and is also held by a reference, and
 * both ways of replacing it end by bringing the scroll position in line with the new frame. What
 * the document does not want may come back to its superview. Two flags therefore mark that
 * something is being forwarded, and what arrives meanwhile is handled as by an ordinary view.
 */
#include "ZKUserInterface/Views/ZKClipView.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Controls/ZKScroller.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Views/ZKBoxView.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Views/ZKRulerView.h"

#include <cmath>

ZK_DESCRIBE(ZKClipView)
    .toOne<&ZKClipView::_docView>("_docView", "ZKView")
    .toOne<&ZKClipView::_hScroller>("_hScroller", "ZKScroller")
    .notOwned()
    .toOne<&ZKClipView::_vScroller>("_vScroller", "ZKScroller")
    .notOwned()
    .toOne<&ZKClipView::_vZoomInButton>("_vZoomInButton", "ZKButton")
    .notOwned()
    .toOne<&ZKClipView::_vZoomOutButton>("_vZoomOutButton", "ZKButton")
    .notOwned()
    .toOne<&ZKClipView::_hZoomInButton>("_hZoomInButton", "ZKButton")
    .notOwned()
    .toOne<&ZKClipView::_hZoomOutButton>("_hZoomOutButton", "ZKButton")
    .notOwned()
    .toOne<&ZKClipView::_hRulerView>("_hRulerView", "ZKRulerView")
    .notOwned()
    .toOne<&ZKClipView::_vRulerView>("_vRulerView", "ZKRulerView")
    .notOwned()
    .toOne<&ZKClipView::_master>("_master", "ZKClipView")
    .field<&ZKClipView::_enclosingFrame>("_enclosingFrame")
    .field<&ZKClipView::_autoscrollingEnabled>("_autoscrollingEnabled")
    .toOne<&ZKClipView::_backgroundColor>("_backgroundColor", "ZKColor")
    .toOne<&ZKClipView::_cornerView>("_cornerView", "ZKView")
    .notOwned()
    .toOne<&ZKClipView::_verticalClient>("_verticalClient", "ZKClipView")
    .notOwned()
    .toOne<&ZKClipView::_horizontalClient>("_horizontalClient", "ZKClipView")
    .notOwned()
    .toOne<&ZKClipView::_boxView>("_boxView", "ZKBoxView")
    .field<&ZKClipView::_isWindowAligned>("_isWindowAligned")
    .field<&ZKClipView::_isForwardingDraggingInfoToDocumentView>("_isForwardingDraggingInfoToDocumentView")
    .field<&ZKClipView::_isForwardingMouseEventsToDocumentView>("_isForwardingMouseEventsToDocumentView")
    .field<&ZKClipView::_maintainsVerticalScrollerGeometry>("_maintainsVerticalScrollerGeometry")
    .field<&ZKClipView::_maintainsHorizontalScrollerGeometry>("_maintainsHorizontalScrollerGeometry")
    .field<&ZKClipView::_maintainsVerticalRulerGeometry>("_maintainsVerticalRulerGeometry")
    .field<&ZKClipView::_maintainsHorizontalRulerGeometry>("_maintainsHorizontalRulerGeometry")
    .field<&ZKClipView::_drawsBackground>("_drawsBackground")
    .method<&ZKClipView::_editDocumentView>("_editDocumentView");

// -- The document

void ZKClipView::setDocumentView(ZKView* view) {
    // The former document is held until the end, so setting the same view again is possible: it is
    // removed and then added anew. One that has since moved to another superview is left there.
    const ZKRef<ZKView> former = std::exchange(_docView, view);
    if (former && former->getSuperview() == this)
        former->removeFromSuperview();
    if (view)
        addSubview(view);
    reflectDocumentViewFrame();
}

void ZKClipView::_editDocumentView(ZKView* view) {
    // Recorded while _docView still holds the former view. The subviews are then changed through
    // the editing methods too, and the former document is taken out of whatever superview it has.
    recordValueEdit(view, "docView"_zk);
    const ZKRef<ZKView> former = std::exchange(_docView, view);
    if (former && former->getSuperview())
        former->getSuperview()->_editSubviewsByRemovingView(former);
    if (view)
        _editSubviewsByAddingView(view);
    reflectDocumentViewFrame();
}

// -- Drawing

ZKColor* ZKClipView::getDrawnColor() {
    // Null means that nothing is filled, and hasBackgroundToDraw relies on it. A missing colour of
    // its own is replaced by the appearance's.
    if (!_drawsBackground)
        return nullptr;
    return _backgroundColor ? _backgroundColor.get() : getAppearance()->getHeaderBackgroundColor();
}

void ZKClipView::setDrawsBackground(bool draws) {
    _drawsBackground = draws;
    setNeedsDisplay();
}

bool ZKClipView::hasBackgroundToDraw() { return getDrawnColor() != nullptr; }

void ZKClipView::drawRect(ZKRect) {
    // An opaque document that fills the bounds would cover the background at once. In bounds of
    // 300 by 200, a visible part of 300 by 200 ends the drawing here, but one of 300 by 150 leaves
    // a strip, and the whole bounds are filled.
    if (_docView && _docView->isOpaque()) {
        const ZKRect visible = _docView->getVisibleRect();
        if (visible.width == getBounds().width && visible.height == getBounds().height)
            return;
    }
    ZKColor* color = getDrawnColor();
    if (!color)
        return;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(color);
    context->fillRect(getBounds());
}

void ZKClipView::drawSubviewsInRect(ZKRect rect) {
    const ZKRef<ZKGraphicsContext> context = ZKGraphicsContext::getCurrentContext();
    context->saveGraphicsState();
    context->clipToRect(getBounds());
    Inherited::drawSubviewsInRect(rect);
    context->restoreGraphicsState();
}

// What lies outside is not seen, and need not be drawn.
void ZKClipView::passInvalidRectUp(ZKView* child, ZKRect rect, bool isCoveredByOpaque) {
    const ZKRect frame = child->getFrame();
    // The rectangle is in the child's coordinates, so the bounds are shifted by the child's
    // origin. With bounds 200 high and a child at y -100, the child's rows 100 to 300 are seen; an
    // invalid part from 50 to 130 goes up as 100 to 130.
    const ZKRect visible = ZKIntersectionRect(rect, {-frame.x, -frame.y, getBounds().width, getBounds().height});
    if (visible.width > 0 && visible.height > 0)
        Inherited::passInvalidRectUp(child, visible, isCoveredByOpaque);
}

// -- Events and actions

void ZKClipView::handleEvent(ZKEvent* event) {
    const bool isClick = event->getType() == ZKEvent::MouseDown || event->getType() == ZKEvent::MouseUp;
    if (event->getType() == ZKEvent::ScrollWheel) {
        if (!_docView)
            return;
        constexpr float pixelsPerStep = 10;
        ZKPoint position = getScrollPosition();
        // Axis 1 is the horizontal one, anything else counts as vertical. A positive delta goes
        // towards the start: from y 50, a delta of 2 leads to 30.
        float& moved = event->getWheelAxis() == 1 ? position.x : position.y;
        moved -= pixelsPerStep * static_cast<float>(event->getWheelDelta());
        scrollToPointAndUpdateScrollers(position);
    } else if (isClick && _docView && _docView->forwardsClipViewMouseEvents() &&
               !_isForwardingMouseEventsToDocumentView) {
        // A click that the document passes back arrives here with the flag set and takes the
        // inherited way. Without the flag the two views would call each other endlessly.
        _isForwardingMouseEventsToDocumentView = true;
        const ZKScopeExit end([this] { _isForwardingMouseEventsToDocumentView = false; });
        ZKRef<ZKView>(_docView)->handleEvent(event);
    } else {
        Inherited::handleEvent(event);
    }
}

void ZKClipView::performAction(ZKAction* action) {
    ZKString* name = action->getName();
    auto* scroller = ZKCast<ZKScroller>(action->getControl());
    // Comes first, and needs both the name and a scroller as the sender. Zoom and scroll actions
    // go to the document if validateAction accepts them; the others, and all of them when there is
    // no document, take the inherited way.
    if (_docView && scroller && name && name->isEqual("ZKClipViewScrollerAction"_zk))
        return scrollerAction(scroller);
    if (_docView && name && (name->hasPrefix("ZKZoom"_zk) || name->hasPrefix("ZKScroll"_zk)) && validateAction(name))
        ZKRef<ZKView>(_docView)->performAction(action);
    else
        Inherited::performAction(action);
}

template <class Result>
Result ZKClipView::forwardDrag(Result (ZKResponder::*operation)(ZKDraggingInfo*), ZKDraggingInfo* info) {
    _isForwardingDraggingInfoToDocumentView = true;
    // Locals are destroyed in reverse order, so the flag is cleared before this reference is let
    // go. The clip view thus outlives the call even if the document's answer to the drag removes
    // it.
    const ZKRef<ZKClipView> self = this;
    const ZKScopeExit end([this] { _isForwardingDraggingInfoToDocumentView = false; });
    return (ZKRef<ZKView>(_docView).get()->*operation)(info);
}

int32_t ZKClipView::dragEntered(ZKDraggingInfo* info) {
    // The flag covers a single call, not the whole drag, so the next update is offered to the
    // document again.
    const bool forwards = _docView && !_isForwardingDraggingInfoToDocumentView;
    return forwards ? forwardDrag(&ZKResponder::dragEntered, info) : Inherited::dragEntered(info);
}

int32_t ZKClipView::dragUpdated(ZKDraggingInfo* info) {
    const bool forwards = _docView && !_isForwardingDraggingInfoToDocumentView;
    return forwards ? forwardDrag(&ZKResponder::dragUpdated, info) : Inherited::dragUpdated(info);
}

void ZKClipView::dragExited(ZKDraggingInfo* info) {
    const bool forwards = _docView && !_isForwardingDraggingInfoToDocumentView;
    return forwards ? forwardDrag(&ZKResponder::dragExited, info) : Inherited::dragExited(info);
}

bool ZKClipView::prepareDrop(ZKDraggingInfo* info) {
    const bool forwards = _docView && !_isForwardingDraggingInfoToDocumentView;
    return forwards ? forwardDrag(&ZKResponder::prepareDrop, info) : Inherited::prepareDrop(info);
}

bool ZKClipView::performDrop(ZKDraggingInfo* info) {
    const bool forwards = _docView && !_isForwardingDraggingInfoToDocumentView;
    return forwards ? forwardDrag(&ZKResponder::performDrop, info) : Inherited::performDrop(info);
}

void ZKClipView::concludeDrop(ZKDraggingInfo* info) {
    const bool forwards = _docView && !_isForwardingDraggingInfoToDocumentView;
    return forwards ? forwardDrag(&ZKResponder::concludeDrop, info) : Inherited::concludeDrop(info);
}
