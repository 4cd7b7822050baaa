#pragma once

#include "ZKFoundation/Text/ZKFormatter.h"

/// Shows places in a song, which are seconds. Controls read them in single precision: that tells frames and ticks
/// apart, but not the samples at which they begin.
class SXSongTimeFormatter : public ZKFormatter {
    ZK_OBJECT(SXSongTimeFormatter, ZKFormatter)
public:
    virtual double getTimeForString(ZKString* string) = 0;
    float getFloatValueForString(ZKString* string) final;
};
