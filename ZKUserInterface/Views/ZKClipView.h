#pragma once

#include "ZKUserInterface/Views/ZKView.h"

/// Shows a part of a larger view, its document, and scrolls it.
///
/// By itself it also lays out what stands around it in the same superview: scrollers, zoom buttons, rulers and a box,
/// all within its enclosing frame. A ZKScrollView does that for its clip view, and switches it off.
///
/// A clip view may follow another one, its master, as a ruler does in one direction.
class ZKClipView : public ZKView {
    ZK_OBJECT(ZKClipView, ZKView)
public:
    void releaseObjects() override;
    void decodeAttributesWithCoder(ZKCoder* coder) override;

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
    void updateScrollers();
    void scrollerAction(ZKScroller* scroller);
    /// Brings the document back into sight after it has changed its size.
    void reflectDocumentViewFrame();
    void documentViewFrameDidChange() { reflectDocumentViewFrame(); }
    void setAutoscrollingEnabled(bool isEnabled) { _autoscrollingEnabled = isEnabled; }
    bool isAutoscrollingEnabled() const { return _autoscrollingEnabled; }
    /// By as much as the point lies outside.
    void autoscrollToPoint(ZKPoint point);
    /// While something is dragged over the document near an edge: the nearer, the faster.
    void autoscrollForDrag(ZKDraggingInfo* info);

    // -- What stands around it

    /// Lays it out. Does nothing for a clip view that has a master.
    virtual void tile();
    void setEnclosingFrame(ZKRect frame);
    ZKRect getEnclosingFrame() const { return _enclosingFrame; }
    void setHasHorizontalScroller(bool hasScroller);
    void setHasVerticalScroller(bool hasScroller);
    void setHorizontalScroller(ZKScroller* scroller);
    void setVerticalScroller(ZKScroller* scroller);
    bool hasHorizontalScroller() const { return _hScroller; }
    bool hasVerticalScroller() const { return _vScroller; }
    ZKScroller* getVerticalScroller() const { return _vScroller; }
    void setHorizontalRulerView(ZKRulerView* ruler);
    void setVerticalRulerView(ZKRulerView* ruler);
    ZKRulerView* getHorizontalRulerView() const { return _hRulerView; }
    ZKRulerView* getVerticalRulerView() const { return _vRulerView; }
    /// Rulers stand in clip views of their own.
    ZKClipView* getHorizontalRulerClipView() const;
    ZKClipView* getVerticalRulerClipView() const;
    /// Stands above this one and follows it sideways.
    void setHorizontalClient(ZKClipView* client);
    ZKClipView* getHorizontalClient() const { return _horizontalClient; }
    void setMaster(ZKClipView* master) { _master = master; }
    ZKClipView* getMaster() const { return _master; }
    void setHasBox(bool hasBox);

    void setMaintainsVerticalScrollerGeometry(bool maintains) { _maintainsVerticalScrollerGeometry = maintains; }
    void setMaintainsHorizontalScrollerGeometry(bool maintains) { _maintainsHorizontalScrollerGeometry = maintains; }
    void setMaintainsVerticalRulerGeometry(bool maintains) { _maintainsVerticalRulerGeometry = maintains; }
    void setMaintainsHorizontalRulerGeometry(bool maintains) { _maintainsHorizontalRulerGeometry = maintains; }
    /// All four at once.
    void setMaintainsGeometry(bool maintains);

    // -- As a view

    void performAction(ZKAction* action) override;
    void handleEvent(ZKEvent* event) override;
    int32_t dragEntered(ZKDraggingInfo* info) override;
    int32_t dragUpdated(ZKDraggingInfo* info) override;
    void dragExited(ZKDraggingInfo* info) override;
    bool prepareDrop(ZKDraggingInfo* info) override;
    bool performDrop(ZKDraggingInfo* info) override;
    void concludeDrop(ZKDraggingInfo* info) override;
    void setSuperview(ZKView* view) override;
    void moveFrameBy(float dx, float dy) override;
    void resizeWithOldSuperviewSize(ZKSize oldSize, ZKSize newSize) override;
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
    void moveFollowers(ZKPoint position);
    void moveMaster(ZKPoint position);
    ZKColor* getDrawnColor();

    ZKRect getLayoutArea() const;
    ZKRect getHorizontalScrollerRect() const;
    ZKRect getVerticalScrollerRect() const;
    void placeZoomButtons();
    /// These take their places from the area, and leave the rest.
    void placeScrollers(ZKRect& area);
    void placeRulers(ZKRect& area);
    void placeHorizontalClient(ZKRect& area);
    void replaceScroller(ZKRef<ZKScroller>& place, ZKScroller* scroller, bool isMaintained);
    void setHasScroller(ZKRef<ZKScroller>& place, bool hasScroller);
    void connectScroller(ZKScroller* scroller);
    void makeRulerClipView(ZKRulerView* ruler);
    void removeRulerClipView(ZKClipView* clipView);
    void enterSuperview(ZKView* superview);
    void leaveSuperview();
    std::vector<ZKButton*> getZoomButtons() const;

    ZKRef<ZKView> _docView;
    ZKRef<ZKScroller> _hScroller;
    ZKRef<ZKScroller> _vScroller;
    ZKRef<ZKButton> _vZoomInButton;
    ZKRef<ZKButton> _vZoomOutButton;
    ZKRef<ZKButton> _hZoomInButton;
    ZKRef<ZKButton> _hZoomOutButton;
    ZKRef<ZKRulerView> _hRulerView;
    ZKRef<ZKRulerView> _vRulerView;
    ZKClipView* _master = nullptr;
    ZKRect _enclosingFrame;
    bool _autoscrollingEnabled = true;
    ZKRef<ZKColor> _backgroundColor;
    ZKRef<ZKView> _cornerView; ///< where the two rulers meet
    ZKRef<ZKClipView> _verticalClient;
    ZKRef<ZKClipView> _horizontalClient;
    ZKRef<ZKBoxView> _boxView;
    bool _isWindowAligned = true;
    bool _isForwardingDraggingInfoToDocumentView = false;
    bool _isForwardingMouseEventsToDocumentView = false;
    bool _maintainsVerticalScrollerGeometry = true;
    bool _maintainsHorizontalScrollerGeometry = true;
    bool _maintainsVerticalRulerGeometry = true;
    bool _maintainsHorizontalRulerGeometry = true;
    bool _drawsBackground = true;
};
