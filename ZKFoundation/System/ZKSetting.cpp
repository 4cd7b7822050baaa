/*
 * Gives typed access to single entries of the default preferences. A read passes through
 * ZKFindNumberSetting, the `read` overload for the type and the range check in `find`. `get`,
 * `isSet` and `storeFirstValue` all rest on `find`, so they agree on what counts as set.
 */
#include "ZKFoundation/System/ZKSetting.h"

#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/System/ZKNotification.h"
#include "ZKFoundation/System/ZKPreferences.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

namespace {

void read(ZKObject* object, bool& value) { value = ZKBoolFromObject(object); }
void read(ZKObject* object, int32_t& value) { value = ZKIntFromObject(object); }
void read(ZKObject* object, float& value) { value = ZKFloatFromObject(object); }
void read(ZKObject* object, double& value) { value = ZKDoubleFromObject(object); }

ZKNumber* createNumber(bool value) { return ZKNumber::createWithBool(value); }
ZKNumber* createNumber(int32_t value) { return ZKNumber::createWithInt(value); }
ZKNumber* createNumber(float value) { return ZKNumber::createWithFloat(value); }
ZKNumber* createNumber(double value) { return ZKNumber::createWithDouble(value); }

} // namespace

ZKString* ZKGetSettingDidChangeName() { return ZKPreferences::getDidChangeNotificationName(); }

// False as well when the notification carries no dictionary, or its "key" entry is no string.
bool ZKIsChangeOfSetting(ZKNotification* notification, const char* key) {
    auto* info = ZKCast<ZKDictionary>(notification->getUserInfo());
    auto* changedKey = info ? ZKCast<ZKString>(info->getObjectForKey("key"_zk)) : nullptr;
    return changedKey && changedKey->isEqualToCString(key);
}

ZKObject* ZKFindNumberSetting(ZKString* key) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    ZKObject* value = preferences ? preferences->getObjectForKey(key) : nullptr;
    // The whole `||` is the condition of the `?:`, so the value itself is returned for a number or
    // a string, and null for anything else.
    return ZKCast<ZKNumber>(value) || ZKCast<ZKString>(value) ? value : nullptr;
}

template <class Value>
ZKString* ZKSetting<Value>::getKey() const {
    return ZKString::createStaticWithConstCString(key);
}

template <class Value>
std::optional<Value> ZKSetting<Value>::find() const {
    ZKObject* stored = ZKFindNumberSetting(getKey());
    if (!stored)
        return std::nullopt;
    Value value;
    read(stored, value);
    // A value out of range is dropped, not moved to the nearest limit: with `within(0, 10)` a
    // stored 12 makes `get` answer `missingValue`, not 10.
    const bool isWithinRange = value >= smallestValue && value <= largestValue; // what is no number is not
    return isWithinRange ? std::optional(value) : std::nullopt;
}

template <class Value>
bool ZKSetting<Value>::isSet() const {
    return find().has_value();
}

template <class Value>
Value ZKSetting<Value>::get() const {
    return find().value_or(missingValue);
}

template <class Value>
void ZKSetting<Value>::set(Value value) const {
    // The range is not checked here: a value outside it is stored, but reads as not set. Without
    // default preferences nothing happens.
    if (ZKPreferences* preferences = ZKPreferences::getDefaultPreferences())
        preferences->setObjectForKey(createNumber(value), getKey());
}

template <class Value>
void ZKSetting<Value>::storeFirstValue() const {
    // A stored value that `find` rejects is replaced too, while a usable one stays as the user
    // chose it.
    if (!isSet())
        set(firstValue);
}

// The member templates are defined only in this file, so other files can link only these four. A
// further type needs a line here and its own `read` and `createNumber`.
template struct ZKSetting<bool>;
template struct ZKSetting<int32_t>;
template struct ZKSetting<float>;
template struct ZKSetting<double>;
