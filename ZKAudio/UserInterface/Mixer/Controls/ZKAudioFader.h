#pragma once

#include "ZKUserInterface/Controls/ZKCustomSlider.h"

/// A fader of the mixer, in positions of a fader, with marks where it leaves the sound as loud as it is.
class ZKAudioFader : public ZKCustomSlider {
    ZK_OBJECT(ZKAudioFader, ZKCustomSlider)
public:
    void drawRect(ZKRect rect) override;
};
