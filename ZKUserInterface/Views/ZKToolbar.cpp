/*
 * Fits a toolbar into a window by making the content higher, and gives that height back on
 * removal. Both ways go through `reserveSpaceAtEdge`, with the height or its negative, which also
 * shifts the other subviews. The top edge is the only one that passes the assertions.
 */
#include "ZKUserInterface/Views/ZKToolbar.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>

ZK_DESCRIBE(ZKToolbar).field<&ZKToolbar::_edge>("_edge");

void ZKToolbar::installInRootView(ZKRootView* rootView) {
    ZKAssertNamed(!getSuperview(), "!_superview");
    ZKAssert(_edge == ZKTopEdge);
    sizeToFit();
    const float height = getFrame().height;
    setAutoresizesSuperview(false);
    setFrameSize({rootView->getFrame().width, height});
    reserveSpaceAtEdge(rootView, height, _edge);
    setAutoresizesSubviews(false);
    setAutoresizingMask(ZKViewWidthSizable);
    rootView->addSubview(this);
    setNeedsDisplay();
}

void ZKToolbar::removeFromRootView() {
    // Keeps the toolbar alive past `removeFromSuperview`, as its height and edge are still needed.
    // The root view is looked up first because a detached view has none.
    const ZKRef<ZKToolbar> self = this;
    ZKRootView* rootView = getRootView();
    ZKAssert(rootView);
    removeFromSuperview();
    reserveSpaceAtEdge(rootView, -getFrame().height, _edge);
}

void ZKToolbar::reserveSpaceAtEdge(ZKRootView* rootView, float height, int32_t edge) {
    ZKAssert(edge == ZKTopEdge);
    ZKWindow* window = rootView->getWindow();
    const ZKSize smallest = window->getMinContentSize();
    const ZKSize largest = window->getMaxContentSize();
    const ZKRect frame = rootView->getFrame();
    // Otherwise the new height would stretch the subviews, which are to be moved instead.
    rootView->setAutoresizesSubviews(false);
    // Until the window has the new height, its limits allow both.
    window->setMinContentSize({smallest.width, smallest.height + std::min(height, 0.0f)});
    // With limits 300 to 800 and a height of 40, they go to 300 to 840, then 340 to 840. Removal
    // by -40 passes through 300 to 840 and ends at 300 to 800.
    window->setMaxContentSize({largest.width, largest.height + std::max(height, 0.0f)});
    window->setContentSize({frame.width, frame.height + height});
    window->setMinContentSize({smallest.width, smallest.height + height});
    window->setMaxContentSize({largest.width, largest.height + height});
    for (ZKView* view : ZKEach<ZKView>(rootView->getSubviews()))
        if (view != this)
            view->moveFrameBy(0, height);
    rootView->setAutoresizesSubviews(true);
}
