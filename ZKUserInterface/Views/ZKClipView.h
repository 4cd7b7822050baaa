#pragma once

#include "ZKUserInterface/Views/ZKView.h"

/// Shows a part of a larger view, its document, and scrolls it.
///
/// A clip view may follow another one, its master, as a ruler does in one direction.
class ZKClipView : public ZKView {
    ZK_OBJECT(ZKClipView, ZKView)
public:
    // -- The document

    ZKView* getDocumentView() const { return _docView; }
    void setDocumentView(ZKView* view);
    void _editDocumentView(ZKView* view);
    /// Null is the appearance's.
    void setBackgroundColor(ZKColor* color) { _backgroundColor = color; }
    void setDrawsBackground(bool draws);
    bool hasBackgroundToDraw();

    // -- Scrolling. Positions are the document's point in the upper left corner, on whole pixels.

    ZKPoint getScrollPosition() const;
    /// Draws everything anew.
    void scrollToPoint(ZKPoint point);
    /// Keeps what stays visible, and draws the rest at once.
    void scrollToPointCopyingContents(ZKPoint point);
    void scrollToPointAndUpdateScrollers(ZKPoint point);
    void updateScrollers() {}
    /// Brings the document back into sight after it has changed its size.
    void reflectDocumentViewFrame();
    void documentViewFrameDidChange() { reflectDocumentViewFrame(); }
    void setAutoscrollingEnabled(bool isEnabled) { _autoscrollingEnabled = isEnabled; }
    bool isAutoscrollingEnabled() const { return _autoscrollingEnabled; }
    /// By as much as the point lies outside.
    void autoscrollToPoint(ZKPoint point);

    // -- As a view

    void performAction(ZKAction* action) override;
    void handleEvent(ZKEvent* event) override;
    int32_t dragEntered(ZKDraggingInfo* info) override;
    int32_t dragUpdated(ZKDraggingInfo* info) override;
    void dragExited(ZKDraggingInfo* info) override;
    bool prepareDrop(ZKDraggingInfo* info) override;
    bool performDrop(ZKDraggingInfo* info) override;
    void concludeDrop(ZKDraggingInfo* info) override;
    void frameDidChange() override;
    bool canResizeSubview(ZKView* subview, float dw, float dh, ZKView* originView) override { return true; }
    void resizeToFitSubview(ZKView* subview, float dw, float dh, ZKView* originView) override {}
    void drawRect(ZKRect rect) override;
    void drawSubviewsInRect(ZKRect rect) override;
    bool showsFocusRing() override { return false; }
    void passInvalidRectUp(ZKView* child, ZKRect rect, bool isCoveredByOpaque) override;

private:
    /// Calls it on the document, unless the document itself has passed the drag on.
    template <class Result>
    Result forwardDrag(Result (ZKResponder::*operation)(ZKDraggingInfo*), ZKDraggingInfo* info);
    ZKPoint limitPosition(ZKPoint point) const;
    void setScrollPosition(ZKPoint point);
    ZKColor* getDrawnColor();

    ZKRef<ZKView> _docView;
    bool _autoscrollingEnabled = true;
    ZKRef<ZKColor> _backgroundColor;
    bool _drawsBackground = true;
    bool _isForwardingDraggingInfoToDocumentView = false;
    bool _isForwardingMouseEventsToDocumentView = false;
};
