#pragma once

#include "ZKUserInterface/Views/ZKView.h"

/// Frames a clip view, and lays out what belongs to it: scrollers, rulers, a client above the document, small views at
/// the ends of the scrollers, and a border.
///
///     scrollView->setHasVerticalScroller(true);
///     scrollView->setDocumentView(table);
class ZKScrollView : public ZKView {
    ZK_OBJECT(ZKScrollView, ZKView)
public:
    void initObject() override;
    void releaseObjects() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

    ZKClipView* getClipView() const { return _clipView; }
    void setDocumentView(ZKView* view);
    ZKView* getDocumentView() const;

    // -- Scrollers

    void setHorizontalScroller(ZKScroller* scroller);
    void setVerticalScroller(ZKScroller* scroller);
    ZKScroller* getHorizontalScroller() const { return _horizontalScroller; }
    ZKScroller* getVerticalScroller() const { return _verticalScroller; }
    bool hasHorizontalScroller() const { return _horizontalScroller; }
    bool hasVerticalScroller() const { return _verticalScroller; }
    void setHasHorizontalScroller(bool hasScroller);
    void setHasVerticalScroller(bool hasScroller);
    /// At the end of each scroller.
    void addZoomButtons();

    // -- Rulers and clients

    void setHorizontalRulerView(ZKRulerView* ruler);
    void setVerticalRulerView(ZKRulerView* ruler);
    ZKView* getHorizontalRulerView() const;
    ZKView* getVerticalRulerView() const;
    /// Stands where the two rulers meet.
    void setRulerAuxiliaryView(ZKView* view);
    /// Stands above the document and follows it sideways.
    void setHorizontalClient(ZKClipView* client);

    // -- At the ends of the scrollers, as long as there is room

    void setVerticalBottomAuxiliaryView(ZKView* view);
    void setVerticalTopAuxiliaryView(ZKView* view);
    void setHorizontalRightAuxiliaryView(ZKView* view);
    void setHorizontalLeftAuxiliaryView(ZKView* view);

    // -- Border

    /// One of the appearance's borders.
    void setBorderStyle(int32_t style);
    int32_t getBorderStyle() const { return _borderStyle; }
    void setHasBorder(bool hasBorder);
    /// Leaves the lower right corner free.
    void setKeepsSpaceForWindowResizeButton(bool keepsSpace);
    /// Marks a document whose value is wrong.
    void setMarksInvalidValue(bool marks);

    /// Lays everything out.
    virtual void tile();

    // -- For the designer: the same, but they can be undone

    void _editBorderStyle(int32_t style);
    void _editKeepsSpaceForWindowResizeButton(bool keepsSpace);
    void _editHasHorizontalScroller(bool hasScroller);
    void _editHasVerticalScroller(bool hasScroller);

    // -- As a view

    void frameDidChange() override;
    void drawRect(ZKRect rect) override;
    void drawSubviewsInRect(ZKRect rect) override;
    bool showsFocusRing() override { return false; }
    bool canBecomeKeyView() override;
    void makeKeyView() override;

private:
    struct Layout;

    bool shows(ZKView* view) const { return view && view->getSuperview() == this; }
    void setHasScroller(ZKScroller* scroller, bool hasScroller, void (ZKScrollView::*setScroller)(ZKScroller*));
    void replaceAuxiliaryView(ZKRef<ZKView>& place, ZKView* view, int32_t autoresizingMask);
    void removeRulerClipView(ZKRef<ZKClipView>& place);
    ZKRef<ZKClipView> createRulerClipView(ZKRulerView* ruler, int32_t autoresizingMask);
    Layout makeLayout();
    void placeRulers(Layout& layout);
    void placeStrip(ZKScroller* scroller, ZKView* first, ZKView* last, ZKRect strip, bool isVertical);
    void placeHorizontalClient(Layout& layout);

    ZKRef<ZKClipView> _clipView;
    ZKRef<ZKScroller> _horizontalScroller;
    ZKRef<ZKScroller> _verticalScroller;
    ZKRef<ZKClipView> _horizontalRulerClipView;
    ZKRef<ZKClipView> _verticalRulerClipView;
    ZKRef<ZKClipView> _verticalClient; ///< documents have it, nothing lays it out
    ZKRef<ZKClipView> _horizontalClient;
    ZKRef<ZKView> _rulerAuxiliaryView;
    ZKRef<ZKView> _verticalBottomAuxiliaryView;
    ZKRef<ZKView> _verticalTopAuxiliaryView;
    ZKRef<ZKView> _horizontalRightAuxiliaryView;
    ZKRef<ZKView> _horizontalLeftAuxiliaryView;
    int32_t _borderStyle = 0;
    bool _keepsSpaceForWindowResizeButton = false;
    bool _spareFlag = false; ///< archives have it
    bool _marksInvalidValue = false;
};
