/*
 * Wraps both directions of ZKNumberFormatter, so that callers keep octaves while the text is in
 * cents.
 */
#pragma once

#include "ZKFoundation/Text/ZKNumberFormatter.h"

/// Shows octaves in cents: 0.5 as "+600 cent".
class OVCentFormatter : public ZKNumberFormatter {
    ZK_OBJECT(OVCentFormatter, ZKNumberFormatter)
public:
    void initObject() override;
    ZKString* getStringForFloatValue(float octaves) override;
    float getFloatValueForString(ZKString* string) override;
};
