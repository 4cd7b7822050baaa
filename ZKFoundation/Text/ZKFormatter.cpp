/*
 * Gives the conversions their neutral answers, null or 0 for values and the unchanged text for
 * text, so that a derived class overrides just what it supports. A 0 from here looks the same as a
 * 0 that was read.
 */
#include "ZKFoundation/Text/ZKFormatter.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKFormatter);

ZKString* ZKFormatter::getStringForIntValue(int32_t value) { return nullptr; }

int32_t ZKFormatter::getIntValueForString(ZKString* string) { return 0; }

ZKString* ZKFormatter::getStringForFloatValue(float value) { return nullptr; }

float ZKFormatter::getFloatValueForString(ZKString* string) { return 0; }

ZKString* ZKFormatter::getNormalizedString(ZKString* string) { return string; }

ZKString* ZKFormatter::getStringForObjectValue(ZKObject* value) { return nullptr; }

ZKObject* ZKFormatter::getObjectValueForString(ZKString* string) { return nullptr; }

ZKString* ZKFormatter::getSteppedString(ZKString* string, int32_t steps) { return string; }

bool ZKFormatter::isValidString(ZKString* string, ZKDictionary** errorInfo) {
    return isPartialStringValid(string, errorInfo);
}

// Accepts everything and leaves errorInfo untouched, so a caller should set its pointer to null
// beforehand.
bool ZKFormatter::isPartialStringValid(ZKString* string, ZKDictionary** errorInfo) { return true; }
