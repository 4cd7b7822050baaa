#pragma once

#include "ZKFoundation/Text/ZKNumberFormatter.h"

/// Shows a factor of frequency as an interval: 2 as "1200.0 cent". Its limits are in cents, too.
class SXCentFormatter : public ZKNumberFormatter {
    ZK_OBJECT(SXCentFormatter, ZKNumberFormatter)
public:
    void initObject() override;
    ZKString* getStringForFloatValue(float ratio) override;
    float getFloatValueForString(ZKString* string) override;
    ZKString* getSteppedString(ZKString* string, int32_t steps) override;

private:
    float _centStep = 10;
};
