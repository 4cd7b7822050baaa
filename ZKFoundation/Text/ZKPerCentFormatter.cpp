/*
 * Keeps values as fractions and scales them by 100 only around the number formatter's text
 * methods, whose range is scaled in the same way.
 */
#include "ZKFoundation/Text/ZKPerCentFormatter.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

ZK_DESCRIBE(ZKPerCentFormatter);

void ZKPerCentFormatter::initObject() {
    Inherited::initObject();
    setPrecision(0);
    setUnit("%");
    setMinValue(0);
    setMaxValue(1);
}

ZKString* ZKPerCentFormatter::getStringForFloatValue(float value) {
    // Texts of chosen values are filed under the fraction, so the search comes before the scaling.
    if (ZKString* string = getDefaultStringValue(ZKNumber::createWithFloat(value)))
        return string;
    return getStringForValueInRange(value * 100, getRangeInPerCent());
}

float ZKPerCentFormatter::getFloatValueForString(ZKString* string) {
    if (ZKNumber* value = getValueForDefaultString(string))
        return value->getFloatValue();
    // "150" is held at 100 and gives 1. The second clamp is for "infinite", which passes the first
    // range untouched.
    return clampToRange(getValueInRangeForString(string, getRangeInPerCent()) / 100);
}

ZKString* ZKPerCentFormatter::getSteppedString(ZKString* string, int32_t steps) {
    return getStringForFloatValue(clampToRange(getFloatValueForString(string) + static_cast<float>(steps) * 0.01f));
}

ZKNumberFormatter::Range ZKPerCentFormatter::getRangeInPerCent() { return {getMinValue() * 100, getMaxValue() * 100}; }
