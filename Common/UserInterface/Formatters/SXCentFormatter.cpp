/*
 * Keeps the value as a ratio and does its limits and steps in cents, converting on the way in and
 * out. Texts that the base class knows as defaults are tried first in both directions, before the
 * dashes and the numbers.
 */
#include "Common/UserInterface/Formatters/SXCentFormatter.h"

#include "ZKFoundation/ZKFoundation.h"

#include <cmath>

ZK_DESCRIBE(SXCentFormatter);

namespace {

constexpr float centsOfOctave = 1200;
constexpr const char* noInterval = "---";

// A ratio of 1.5 is about 702 cents, and 1200 cents are a ratio of 2 again.
float getCents(float ratio) { return centsOfOctave * std::log2(ratio); }

float getRatio(float cents) { return std::exp2(cents / centsOfOctave); }

} // namespace

void SXCentFormatter::initObject() {
    Inherited::initObject();
    setPrecision(1);
    setUnit("cent");
}

ZKString* SXCentFormatter::getStringForFloatValue(float ratio) {
    if (ZKString* string = getDefaultStringValue(ZKNumber::createWithFloat(ratio)))
        return string;
    // Written as a negation so that it catches NaN together with 0 and negative ratios, none of
    // which has a finite logarithm.
    if (!(ratio > 0))
        return ZKString::createWithCString(noInterval);
    return getStringForValueInRange(getCents(ratio), {getMinValue(), getMaxValue()});
}

float SXCentFormatter::getFloatValueForString(ZKString* string) {
    if (ZKNumber* value = getValueForDefaultString(string))
        return value->getFloatValue();
    // The dashes read as 0, which is shown as dashes again.
    if (string->getCStringView() == noInterval)
        return 0;
    return getRatio(clampToRange(getValueInRangeForString(string, {getMinValue(), getMaxValue()})));
}

ZKString* SXCentFormatter::getSteppedString(ZKString* string, int32_t steps) {
    // Steps are added in cents, so that each is the same interval at any pitch: one step up from 2
    // is 1210 cents, a ratio of about 2.012.
    const float cents = getCents(getFloatValueForString(string)) + _centStep * static_cast<float>(steps);
    return getStringForFloatValue(getRatio(clampToRange(cents)));
}
