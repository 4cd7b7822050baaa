#pragma once

#include "ZKFoundation/ZKForward.h"

#include <cstdint>

// Numbers and switches that the user has set. A value of another kind, which somebody else may have left there, counts
// as not set.

/// Null where there is none. Some forms of the file hold numbers as texts.
ZKObject* ZKFindNumberPreference(ZKString* key);
int32_t ZKGetIntPreference(ZKString* key, int32_t otherwise);
bool ZKGetBoolPreference(ZKString* key, bool otherwise);
