#pragma once

#include "ZKUserInterface/Controls/ZKPullDownButton.h"

/// The button of a slot for an effect, with the menu of all. A free one says what it is for.
class ZKAudioSlotPullDownButton : public ZKPullDownButton {
    ZK_OBJECT(ZKAudioSlotPullDownButton, ZKPullDownButton)
public:
    void drawRect(ZKRect rect) override;

private:
    ZKRef<ZKString> _purpose;
};
