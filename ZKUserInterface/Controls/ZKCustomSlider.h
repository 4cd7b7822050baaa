#pragma once

#include "ZKUserInterface/Controls/ZKSlider.h"

/// A slider that looks like a fader.
class ZKCustomSlider : public ZKSlider {
    ZK_OBJECT(ZKCustomSlider, ZKSlider)
public:
    void drawRect(ZKRect rect) override;
};
