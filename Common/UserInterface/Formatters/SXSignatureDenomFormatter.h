#pragma once

#include "ZKFoundation/Text/ZKFormatter.h"

/// The note value of a beat: 1, 2, 4 and so on up to 64. A text that is no number stands for 4.
class SXSignatureDenomFormatter : public ZKFormatter {
    ZK_OBJECT(SXSignatureDenomFormatter, ZKFormatter)
public:
    ZKString* getStringForIntValue(int32_t value) override;
    int32_t getIntValueForString(ZKString* string) override;
    /// A step doubles or halves.
    ZKString* getSteppedString(ZKString* string, int32_t steps) override;

private:
    static constexpr int32_t smallest = 1;
    static constexpr int32_t greatest = 64;
};
