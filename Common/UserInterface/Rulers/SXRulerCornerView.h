#pragma once

#include "ZKUserInterface/Views/ZKView.h"

/// Where the time ruler and the pitch ruler meet: the time ruler goes on to the edge of the window.
class SXRulerCornerView : public ZKView {
    ZK_OBJECT(SXRulerCornerView, ZKView)
public:
    void drawRect(ZKRect rect) override;
};
