#pragma once

#include "ZKUserInterface/Controls/ZKButton.h"

/// Switches an effect or an equalizer of the mixer on and off. Nothing is seen of it while the slot is free.
class ZKAudioSlotSwitch : public ZKSwitchButton {
    ZK_OBJECT(ZKAudioSlotSwitch, ZKSwitchButton)
public:
    ZKString* getToolTip() override { return getIsEnabled() ? Inherited::getToolTip() : nullptr; }
    void drawRect(ZKRect rect) override;
};
