#pragma once

#include "ZKUserInterface/Views/ZKView.h"

/// A strip of controls along the upper edge of a window, which makes room for it.
class ZKToolbar : public ZKView {
    ZK_OBJECT(ZKToolbar, ZKView)
public:
    enum Edge : int32_t { ZKTopEdge = 0 };

    void installInRootView(ZKRootView* rootView);
    /// The window is as high as before again.
    void removeFromRootView();
    /// Or gives it back, below 0.
    void reserveSpaceAtEdge(ZKRootView* rootView, float height, int32_t edge);

private:
    int32_t _edge = ZKTopEdge;
};
