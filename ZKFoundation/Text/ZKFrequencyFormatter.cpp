/*
 * Picks the unit by the size of the value, after the default texts of the number formatter have
 * had their chance. The steps lie at 10000 of a unit.
 */
#include "ZKFoundation/Text/ZKFrequencyFormatter.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

ZK_DESCRIBE(ZKFrequencyFormatter);

void ZKFrequencyFormatter::initObject() {
    Inherited::initObject();
    setPrecision(0);
}

ZKString* ZKFrequencyFormatter::getStringForFloatValue(float value) {
    if (ZKString* string = getDefaultStringValue(ZKNumber::createWithFloat(value)))
        return string;
    // Negative values take this branch too.
    if (value < 10)
        return ZKString::createWithFormat("%0.2f Hz", value);
    if (value < 10000)
        return ZKString::createWithFormat("%0.0f Hz", value);
    // 9999 gives "9999 Hz", while 12345 gives "12 kHz".
    if (value < 10000000)
        return ZKString::createWithFormat("%0.0f kHz", value / 1000);
    return ZKString::createWithFormat("%0.0f MHz", value / 1000000);
}

float ZKFrequencyFormatter::getFloatValueForString(ZKString* string) { return 0; }
