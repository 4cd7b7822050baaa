#pragma once

#include "ZKUserInterface/Views/ZKRulerView.h"

/// The room for a scale beside an SXBezierView.
class SXBezierVertiRulerView : public ZKRulerView {
    ZK_OBJECT(SXBezierVertiRulerView, ZKRulerView)
public:
    float getRuleThickness() override { return 60; }
    void drawRect(ZKRect rect) override;
};
