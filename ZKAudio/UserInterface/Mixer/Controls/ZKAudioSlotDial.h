#pragma once

#include "ZKUserInterface/Controls/ZKCustomCircularSlider.h"

/// A dial of an equalizer in the mixer. Its tool tip has its name and its value; without an equalizer it is an empty
/// ring.
class ZKAudioSlotDial : public ZKCustomCircularSlider {
    ZK_OBJECT(ZKAudioSlotDial, ZKCustomCircularSlider)
public:
    ZKString* getToolTip() override;
    void drawRect(ZKRect rect) override;
};
