#pragma once

#include "ZKUserInterface/Views/ZKRulerView.h"

/// The room for a scale above an SXBezierView.
class SXBezierHorizRulerView : public ZKRulerView {
    ZK_OBJECT(SXBezierHorizRulerView, ZKRulerView)
public:
    float getRuleThickness() override { return 60; }
    void drawRect(ZKRect rect) override;
};
