/*
 * Reads single numbers and switches from the default preferences, and gives the caller's own value
 * wherever none of a usable kind is found.
 */
#include "ZKFoundation/System/ZKNumberPreference.h"

#include "ZKFoundation/System/ZKPreferences.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

ZKObject* ZKFindNumberPreference(ZKString* key) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    // Without a file or registry path there are no default preferences, which counts as not set.
    ZKObject* value = preferences ? preferences->getObjectForKey(key) : nullptr;
    return ZKCast<ZKNumber>(value) || ZKCast<ZKString>(value) ? value : nullptr;
}

int32_t ZKGetIntPreference(ZKString* key, int32_t otherwise) {
    ZKObject* value = ZKFindNumberPreference(key);
    return value ? ZKIntFromObject(value) : otherwise;
}

bool ZKGetBoolPreference(ZKString* key, bool otherwise) {
    ZKObject* value = ZKFindNumberPreference(key);
    return value ? ZKBoolFromObject(value) : otherwise;
}
