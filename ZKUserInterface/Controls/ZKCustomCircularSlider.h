#pragma once

#include "ZKUserInterface/Controls/ZKSlider.h"

/// A knob that is turned by dragging: to the right and up for more, to the left and down for less.
class ZKCustomCircularSlider : public ZKSlider {
    ZK_OBJECT(ZKCustomCircularSlider, ZKSlider)
public:
    void drawRect(ZKRect rect) override;
    void handleEvent(ZKEvent* event) override;

private:
    void turn(ZKEvent* event);
    void turnBy(float distance, bool isFine);
};
