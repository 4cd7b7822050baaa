#pragma once

#include "ZKUserInterface/Views/ZKRulerView.h"

/// The beginning of a score's staff, with clef and key signature. It stands to the left of an SXScoreNoteView.
class SXScoreVertiRulerView : public ZKRulerView {
    ZK_OBJECT(SXScoreVertiRulerView, ZKRulerView)
public:
    float getRuleThickness() override { return 40; }
    void drawRect(ZKRect rect) override;
};
