/*
 * Rounds what is typed down to a power of two and clamps it to the limits. Stepping starts from
 * that value, so doubling and halving stay on powers of two.
 */
#include "Common/UserInterface/Formatters/SXSignatureDenomFormatter.h"

#include "Common/UserInterface/Formatters/SXSignatureNumFormatter.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <bit>

ZK_DESCRIBE(SXSignatureDenomFormatter);

namespace {

/// The power of two that is not above the value.
int32_t getNoteValue(int32_t value) {
    // Zero and negative values count as 1, since the cast would make a negative one huge; 7
    // becomes 4.
    return static_cast<int32_t>(std::bit_floor(static_cast<uint32_t>(std::max(value, 1))));
}

} // namespace

ZKString* SXSignatureDenomFormatter::getStringForIntValue(int32_t value) {
    return ZKString::createWithFormat("%d", getNoteValue(value));
}

int32_t SXSignatureDenomFormatter::getIntValueForString(ZKString* string) {
    double value = 4;
    ZKScanner::createWithString(string)->scanDouble(&value);
    return std::clamp(getNoteValue(ZKTruncate(value)), smallest, greatest);
}

ZKString* SXSignatureDenomFormatter::getSteppedString(ZKString* string, int32_t steps) {
    int32_t value = getIntValueForString(string);
    int32_t remaining = SXSignatureNumFormatter::getStepsOfEvent(steps);
    // The limit ends the loop early: 16 with three steps goes to 32 and 64, and the third is
    // dropped.
    for (; remaining > 0 && value < greatest; --remaining)
        value *= 2;
    for (; remaining < 0 && value > smallest; ++remaining)
        value /= 2;
    return getStringForIntValue(value);
}
