/*
 * Reads, prints and steps a count of beats. Reading and printing both clamp, so stepping needs no
 * check of its own.
 */
#include "Common/UserInterface/Formatters/SXSignatureNumFormatter.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"

#include <algorithm>

ZK_DESCRIBE(SXSignatureNumFormatter);

ZKString* SXSignatureNumFormatter::getStringForIntValue(int32_t value) {
    return ZKString::createWithFormat("%d", std::clamp(value, smallest, greatest));
}

int32_t SXSignatureNumFormatter::getIntValueForString(ZKString* string) {
    int32_t value = 4;
    ZKScanner::createWithString(string)->scanInt(&value);
    return std::clamp(value, smallest, greatest);
}

ZKString* SXSignatureNumFormatter::getSteppedString(ZKString* string, int32_t steps) {
    // Added in 64 bits, so that a huge step cannot overflow; 95 and ten steps are printed as 99.
    return getStringForIntValue(ZKSaturate<int32_t>(int64_t{getIntValueForString(string)} + getStepsOfEvent(steps)));
}

int32_t SXSignatureNumFormatter::getStepsOfEvent(int32_t steps) {
    // Division drops the rest towards zero: 19 gives 1, and -9 gives 0.
    return ZKEvent::getCurrentEventType() == ZKEvent::MouseMoved ? steps / 10 : steps;
}
