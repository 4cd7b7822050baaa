/*
 * Turns an object into a plain value for callers that take either a box or a text. Numbers are
 * looked for in a ZKNumber and geometry in a ZKValue, then both in a ZKString; a character comes
 * from a ZKValue alone. A box of the right class can still raise, when its getter finds another
 * type in it.
 */
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"
#include "ZKFoundation/Values/ZKValue.h"

#include <functional>

namespace {

// What the object says when it is a Boxed, or what the string says when it is one.
template <class Boxed, class FromBoxed, class FromString>
auto unbox(ZKObject* object, FromBoxed fromBoxed, FromString fromString) {
    // std::invoke takes methods and plain functions alike. Both calls must return the same type,
    // because the return type is deduced from them.
    if (Boxed* boxed = ZKCast<Boxed>(object))
        return std::invoke(fromBoxed, boxed);
    if (ZKString* string = ZKCast<ZKString>(object))
        return std::invoke(fromString, string);
    ZKRaiseExceptionWithName("ZKInvalidTypeException");
}

bool meansYes(ZKString* string) {
    // Other words mean no and raise nothing: "TRUE" and "1" give false.
    for (const char* word : {"YES", "Yes", "yes", "true"})
        if (string->isEqualToCString(word))
            return true;
    return false;
}

} // namespace

bool ZKBoolFromObject(ZKObject* object) { return unbox<ZKNumber>(object, &ZKNumber::getBoolValue, meansYes); }

int32_t ZKIntFromObject(ZKObject* object) {
    return unbox<ZKNumber>(object, &ZKNumber::getIntValue, &ZKString::getIntValue);
}

float ZKFloatFromObject(ZKObject* object) {
    return unbox<ZKNumber>(object, &ZKNumber::getFloatValue, &ZKString::getFloatValue);
}

double ZKDoubleFromObject(ZKObject* object) {
    // Widens the result, as unbox needs a double from both calls. Text therefore has the precision
    // of a float.
    return unbox<ZKNumber>(object, &ZKNumber::getDoubleValue,
                           [](ZKString* string) -> double { return string->getFloatValue(); });
}

char ZKCharFromObject(ZKObject* object) {
    ZKValue* value = ZKCast<ZKValue>(object);
    if (!value)
        ZKRaiseExceptionWithName("ZKInvalidTypeException");
    return value->getChar();
}

ZKPoint ZKPointFromObject(ZKObject* object) { return unbox<ZKValue>(object, &ZKValue::getPoint, ZKPointFromString); }

ZKSize ZKSizeFromObject(ZKObject* object) { return unbox<ZKValue>(object, &ZKValue::getSize, ZKSizeFromString); }

ZKRect ZKRectFromObject(ZKObject* object) { return unbox<ZKValue>(object, &ZKValue::getRect, ZKRectFromString); }

ZKRange ZKRangeFromObject(ZKObject* object) { return unbox<ZKValue>(object, &ZKValue::getRange, ZKRangeFromString); }
