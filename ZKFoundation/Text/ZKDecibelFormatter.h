#pragma once

#include "ZKFoundation/Text/ZKNumberFormatter.h"

/// Shows linear gains in decibels, and silence as "OFF".
class ZKDecibelFormatter : public ZKNumberFormatter {
    ZK_OBJECT(ZKDecibelFormatter, ZKNumberFormatter)
public:
    ZKString* getStringForFloatValue(float value) override;
    float getFloatValueForString(ZKString* string) override;
    ZKString* getSteppedString(ZKString* string, int32_t steps) override;

    /// The decibels of one step.
    void setDecibelStep(float decibels) { _decibelStep = decibels; }
    /// Stands before every text, as "Volume: " does in a tool tip.
    void setPrefix(ZKString* prefix);

    void initObject() override;

private:
    Range getRangeInDecibels();

    float _decibelStep = 1;
    ZKRef<ZKString> _prefix;
};
