#pragma once

#include "ZKFoundation/Text/ZKDecibelFormatter.h"

/// Shows positions of a fader in decibels: 1 is "0.00 db", and 0 is "OFF".
class OVDecibelFormatter : public ZKDecibelFormatter {
    ZK_OBJECT(OVDecibelFormatter, ZKDecibelFormatter)
public:
    ZKString* getStringForFloatValue(float position) override;
    float getFloatValueForString(ZKString* string) override;
};
