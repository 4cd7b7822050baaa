#pragma once

#include "ZKUserInterface/Controls/ZKPopUpButton.h"

/// The button of a slot for an equalizer, with the menu of their types. A free one says what it is for.
class ZKAudioSlotPopUpButton : public ZKPopUpButton {
    ZK_OBJECT(ZKAudioSlotPopUpButton, ZKPopUpButton)
public:
    void drawRect(ZKRect rect) override;

private:
    ZKRef<ZKString> _purpose;
};
