#pragma once

#include "ZKFoundation/Text/ZKDecibelFormatter.h"

/// Shows the position of a fader in decibels.
class ZKAudioFaderFormatter : public ZKDecibelFormatter {
    ZK_OBJECT(ZKAudioFaderFormatter, ZKDecibelFormatter)
public:
    ZKString* getStringForFloatValue(float position) override;
};
