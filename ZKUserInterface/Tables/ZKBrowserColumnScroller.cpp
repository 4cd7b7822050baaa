/*
 * Puts a square grip at the end of a column's vertical scroller and lets the user drag it to
 * change the column's width. The grip is as high as the scroller is wide, and that square is taken
 * off the scrolling bounds so that the two do not overlap. A left press in the grip starts an
 * event loop of its own; other events go to the inherited scroller.
 */
#include "ZKUserInterface/Tables/ZKBrowserColumnScroller.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Tables/ZKBrowser.h"
#include "ZKUserInterface/Tables/ZKBrowserColumn.h"

#include <algorithm>

ZK_DESCRIBE(ZKBrowserColumnScroller).toOne<&ZKBrowserColumnScroller::_column>("_column", "ZKBrowserColumn");

// With bounds 16 wide and 200 high the grip begins at y 184, just where the scrolling bounds end.
ZKRect ZKBrowserColumnScroller::getGripRect() const {
    const ZKRect bounds = getBounds();
    return {bounds.x, bounds.height - bounds.width, bounds.width, bounds.width};
}

ZKRect ZKBrowserColumnScroller::getScrollingBounds() {
    const ZKRect bounds = getBounds();
    // A scroller lower than it is wide would get a negative height: 10 - 16 is -6, which becomes
    // 0.
    return {bounds.x, bounds.y, bounds.width, std::max(0.0f, bounds.height - bounds.width)};
}

void ZKBrowserColumnScroller::drawRect(ZKRect rect) {
    Inherited::drawRect(rect);
    getAppearance()->drawControl(ZKGraphicsContext::getCurrentContext(), ZKAppearance::SplitViewDivider, getGripRect(),
                                 0, 0, true, getIsPressed(), false);
}

void ZKBrowserColumnScroller::handleEvent(ZKEvent* event) {
    const bool isClick = event->getType() == ZKEvent::MouseDown && event->getMouseButton() == ZKEvent::LeftButton;
    if (isClick && ZKPointInRect(convertPointFromScreen(event->getMouseLocation()), getGripRect()))
        resizeColumn(event);
    else
        Inherited::handleEvent(event);
}

void ZKBrowserColumnScroller::resizeColumn(ZKEvent* event) {
    constexpr float narrowest = 30;
    constexpr float widest = 1000;
    // Other code runs during the loop and may close the column or drop the views, so all three are
    // held until the end.
    const ZKRef<ZKBrowserColumnScroller> self = this;
    const ZKRef<ZKBrowserColumn> column = _column;
    const ZKRef<ZKBrowser> browser = column ? column->getBrowser() : nullptr;
    if (!browser)
        return;
    const float startWidth = column->getWidth();
    // Measured in the browser, as the scroller itself moves when the column's width changes.
    const float startX = browser->convertPointFromScreen(event->getMouseLocation()).x;
    while (const ZKRef<ZKEvent> next = waitForNextEvent()) {
        // Closing the column clears its browser, so the last test ends the drag for a column that
        // is gone.
        if (next->getType() == ZKEvent::MouseUp || !browser->getRootView() || column->getBrowser() != browser)
            break;
        if (next->getType() == ZKEvent::MouseMoved) {
            const float x = browser->convertPointFromScreen(next->getMouseLocation()).x;
            // Counted from the start of the drag, so rounding or clamping does not add up. From
            // width 200 and x 300, moving to x 350 gives 250, and moving to x 100 gives 0, held at
            // 30.
            column->setWidth(std::clamp(startWidth + x - startX, narrowest, widest));
            browser->tile();
            browser->setNeedsDisplay();
        }
        browser->columnWidthDidChange(column->getWidth(), column);
    }
}
