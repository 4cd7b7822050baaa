#pragma once

#include "ZKFoundation/Text/ZKFormatter.h"

/// The number of beats in a bar, from 1 to 99. A text that is no number stands for 4.
class SXSignatureNumFormatter : public ZKFormatter {
    ZK_OBJECT(SXSignatureNumFormatter, ZKFormatter)
public:
    ZKString* getStringForIntValue(int32_t value) override;
    int32_t getIntValueForString(ZKString* string) override;
    ZKString* getSteppedString(ZKString* string, int32_t steps) override;

    /// While the pointer drags the arrows, ten steps are one.
    static int32_t getStepsOfEvent(int32_t steps);

private:
    static constexpr int32_t smallest = 1;
    static constexpr int32_t greatest = 99;
};
