#pragma once

#include "ZKUserInterface/Controls/ZKScroller.h"

/// The scroller of a browser's column, with a grip below it that makes the column wider or narrower.
class ZKBrowserColumnScroller : public ZKScroller {
    ZK_OBJECT(ZKBrowserColumnScroller, ZKScroller)
public:
    /// Not retained.
    void setColumn(ZKBrowserColumn* column) { _column = column; }
    ZKRect getGripRect() const;

    ZKRect getScrollingBounds() override;
    void drawRect(ZKRect rect) override;
    void handleEvent(ZKEvent* event) override;

private:
    void resizeColumn(ZKEvent* event);

    ZKBrowserColumn* _column = nullptr;
};
