#pragma once

#include "ZKFoundation/Runtime/ZKObject.h"

/// As `isEqual` says, where either object may be missing: a missing one is equal to another missing one alone.
inline bool ZKObjectsAreEqual(ZKObject* a, ZKObject* b) { return a && b ? a->isEqual(b) : a == b; }
