#pragma once

#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// What the look of the windows calls by that name ("ground", "wave"), or the other colour where it has no such name:
/// the classic ones have none.
ZKColor* SXGetSkinColor(ZKString* name, ZKColor* otherwise);
