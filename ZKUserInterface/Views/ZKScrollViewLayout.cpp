// How a scroll view lays out what it frames.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Controls/ZKScroller.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKRulerView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"

namespace {

// Gives the clip view one rectangle for both frames, so a ruler or client stands exactly where it
// is put. The document's clip view does not come through here: `tile` sets only its enclosing
// frame.
void placeClipView(ZKClipView* clipView, ZKRect frame) {
    clipView->setFrame(frame);
    clipView->setEnclosingFrame(frame);
}

} // namespace

struct ZKScrollView::Layout {
    ZKRect area; ///< what is left for the document
    ZKRect horizontalStrip;
    ZKRect verticalStrip;
    // Taken at the top edge but used for the left one too, so the border has to be equally wide on
    // both.
    float inset = 0;
    // Not the same as `shows(_verticalScroller)`: a table may leave a scroller unused that is
    // still a subview.
    bool hasVerticalStrip = false;
};

// The order matters, because each step takes its part from `layout.area` and the clip view gets
// the rest. `makeLayout` takes off the scrollers, `placeRulers` the rulers, and
// `placeHorizontalClient` the client. The last one also reads back the vertical ruler's frame, so
// the rulers have to be placed before it.
void ZKScrollView::tile() {
    if (!_clipView)
        return;
    // Keeps the view alive to the end, whatever the frame changes below set off.
    const ZKRef<ZKScrollView> self = this;
    Layout layout = makeLayout();
    placeRulers(layout);
    if (shows(_horizontalScroller)) {
        placeStrip(_horizontalScroller, _horizontalLeftAuxiliaryView, _horizontalRightAuxiliaryView,
                   layout.horizontalStrip, false);
    } else {
        // Without the scroller there is no strip for these two to stand in.
        for (ZKView* view : {_horizontalLeftAuxiliaryView.get(), _horizontalRightAuxiliaryView.get()})
            if (view)
                view->moveOutOfSight();
    }
    if (layout.hasVerticalStrip)
        placeStrip(_verticalScroller, _verticalTopAuxiliaryView, _verticalBottomAuxiliaryView, layout.verticalStrip,
                   true);
    else if (shows(_verticalScroller))
        _verticalScroller->moveOutOfSight();
    placeHorizontalClient(layout);
    _clipView->setEnclosingFrame(layout.area);
    _clipView->reflectDocumentViewFrame();
}

// The scrollers take the lower and the right edge. Where they would meet, the horizontal one stops short.
ZKScrollView::Layout ZKScrollView::makeLayout() {
    const ZKRef<ZKAppearance> appearance = getAppearance();
    const float height = appearance->getHorizontalScrollerHeight();
    const float width = appearance->getVerticalScrollerWidth();
    const bool showsHorizontal = shows(_horizontalScroller);
    const ZKRect bounds = getBounds();
    const ZKRect inner = _borderStyle ? appearance->getContentRectInsideBorder(_borderStyle, bounds) : bounds;
    auto* list = ZKCast<ZKTableView>(getDocumentView());
    const float rulerHeight = _horizontalRulerClipView ? _horizontalRulerClipView->getFrame().height : 0;
    // Does not depend on the vertical scroller's width, so it can be worked out before it is known
    // whether that scroller shows.
    const float visibleHeight = inner.height - rulerHeight - (showsHorizontal ? height : 0);
    const bool showsVertical = shows(_verticalScroller) && !(list && list->leavesScrollerUnused(visibleHeight));
    // Moves the strips outwards over the border. With an inner rectangle of {1, 1, 200, 100}, a
    // scroller height of 15 and an overlap of 1, the horizontal strip is {0, 87, 202, 15}.
    const float overlap = _borderStyle ? appearance->getScrollerBorderOverlap() : 0;
    Layout layout{
        .area = {inner.x, inner.y, inner.width - (showsVertical ? width : 0),
                 inner.height - (showsHorizontal ? height : 0)},
        .horizontalStrip = {inner.x - overlap, inner.y + inner.height - height + overlap, inner.width + 2 * overlap,
                            height},
        .verticalStrip = {inner.x + inner.width - width + overlap, inner.y - overlap, width,
                          inner.height + 2 * overlap},
        .inset = inner.y - bounds.y,
        .hasVerticalStrip = showsVertical,
    };
    // One corner is taken off once, even when both conditions hold. The vertical strip keeps its
    // full height unless the corner has to stay free.
    if ((showsHorizontal && showsVertical) || _keepsSpaceForWindowResizeButton)
        layout.horizontalStrip.width -= width;
    if (_keepsSpaceForWindowResizeButton)
        layout.verticalStrip.height -= height;
    return layout;
}

// A ruler's thickness is read from its present frame and kept; only its place and its length are
// set here. A missing ruler counts as 0. Rulers 20 high and 30 wide turn an area of {1, 1, 200,
// 100} into {31, 21, 170, 80}.
void ZKScrollView::placeRulers(Layout& layout) {
    const float height = _horizontalRulerClipView ? _horizontalRulerClipView->getFrame().height : 0;
    const float width = _verticalRulerClipView ? _verticalRulerClipView->getFrame().width : 0;
    ZKRect& area = layout.area;
    area = {area.x + width, area.y + height, area.width - width, area.height - height};
    if (_horizontalRulerClipView)
        placeClipView(_horizontalRulerClipView, {area.x, layout.inset, area.width, height});
    if (_verticalRulerClipView)
        placeClipView(_verticalRulerClipView, {layout.inset, area.y, width, area.height});
    // With only one ruler the corner would have no width or no height.
    if (_rulerAuxiliaryView && _horizontalRulerClipView && _verticalRulerClipView)
        _rulerAuxiliaryView->setFrame({layout.inset, layout.inset, width, height});
    else if (_rulerAuxiliaryView)
        _rulerAuxiliaryView->moveOutOfSight();
}

// A scroller between two small views, which go when it would become too short.
void ZKScrollView::placeStrip(ZKScroller* scroller, ZKView* first, ZKView* last, ZKRect strip, bool isVertical) {
    constexpr float shortestScroller = 45;
    float ZKRect::*const place = isVertical ? &ZKRect::y : &ZKRect::x;
    float ZKRect::*const length = isVertical ? &ZKRect::height : &ZKRect::width;
    ZKRect room = strip;
    // The first view is served first, so it is the last one that goes when only one fits. In a
    // strip of 100 with two views of 30, the first fits because 100 is more than 75. That leaves
    // 70, too little for the second, and the scroller gets those 70.
    for (ZKView* view : {first, last}) {
        if (!view)
            continue;
        const float size = view->getFrame().*length;
        if (room.*length <= size + shortestScroller) {
            view->moveOutOfSight();
            continue;
        }
        ZKRect frame = strip;
        frame.*length = size;
        if (view == first)
            room.*place += size;
        else
            frame.*place = strip.*place + strip.*length - size;
        room.*length -= size;
        view->setFrame(frame);
    }
    scroller->setFrame(room);
}

void ZKScrollView::placeHorizontalClient(Layout& layout) {
    if (!_horizontalClient)
        return;
    ZKRect& area = layout.area;
    const float height = _horizontalClient->getFrame().height;
    placeClipView(_horizontalClient, {area.x, area.y, area.width, height});
    area.y += height;
    area.height -= height;
    // The client and the document share the ruler column. If it starts at 20 and is 80 high, a
    // client 25 high gets the part from 20 to 45 and the document's ruler the remaining 55.
    // Repeated layouts do not shrink it further, as `placeRulers` sets the full height again each
    // time.
    ZKClipView* clientRuler = _horizontalClient->getVerticalRulerClipView();
    if (clientRuler && _verticalRulerClipView) {
        const ZKRect column = _verticalRulerClipView->getFrame();
        placeClipView(clientRuler, {column.x, column.y, column.width, height});
        placeClipView(_verticalRulerClipView, {column.x, column.y + height, column.width, column.height - height});
    } else if (clientRuler) {
        clientRuler->moveOutOfSight();
    }
    _horizontalClient->reflectDocumentViewFrame(); // the ruler is as high as what it stands beside
}
