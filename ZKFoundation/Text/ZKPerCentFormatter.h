/*
 * Replaces the float writing, reading and stepping of the number formatter, so that callers deal
 * in fractions while the texts hold hundredfold values.
 */
#pragma once

#include "ZKFoundation/Text/ZKNumberFormatter.h"

/// Shows fractions as per cent: 0.5 as "50 %".
class ZKPerCentFormatter : public ZKNumberFormatter {
    ZK_OBJECT(ZKPerCentFormatter, ZKNumberFormatter)
public:
    ZKString* getStringForFloatValue(float value) override;
    float getFloatValueForString(ZKString* string) override;
    ZKString* getSteppedString(ZKString* string, int32_t steps) override;

    void initObject() override;

private:
    Range getRangeInPerCent();
};
