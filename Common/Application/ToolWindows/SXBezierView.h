#pragma once

#include "ZKUserInterface/Views/ZKView.h"

/// Time in the sound from the left to the right, time in the phrase upwards: the diagonal is a sound that plays as it
/// was recorded. Both have the same scale, so that every zoom is one of both.
class SXBezierView : public ZKView {
    ZK_OBJECT(SXBezierView, ZKView)
public:
    void drawRect(ZKRect rect) override;
    void zoomInVertically() override;
    void zoomOutVertically() override;
    void zoomInHorizontally() override;
    void zoomOutHorizontally() override;

private:
    void scale(float factor);
};
