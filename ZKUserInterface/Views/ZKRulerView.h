#pragma once

#include "ZKUserInterface/Views/ZKView.h"

/// A scale along one side of a clip view, which scrolls with it in that direction.
class ZKRulerView : public ZKView {
    ZK_OBJECT(ZKRulerView, ZKView)
public:
    void initObject() override;

    virtual float getRuleThickness() { return 15; }
    /// The one whose document it measures, or null.
    ZKClipView* getClipView();
    bool isHorizontalRuler();
    bool isVerticalRuler();
    /// What it measures, or null.
    ZKView* getClientView();

    void drawRect(ZKRect rect) override;
};
