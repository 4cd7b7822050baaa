#pragma once

#include "ZKFoundation/Text/ZKNumberFormatter.h"

/// Shows frequencies in Hz, kHz or MHz. It does not read them.
class ZKFrequencyFormatter : public ZKNumberFormatter {
    ZK_OBJECT(ZKFrequencyFormatter, ZKNumberFormatter)
public:
    ZKString* getStringForFloatValue(float value) override;
    float getFloatValueForString(ZKString* string) override;

    void initObject() override;
};
