#pragma once

#include "ZKFoundation/ZKForward.h"

/// What the copy of a sound file is called, so that any disk takes it.
ZKString* SXGetNameOfSoundCopy(ZKString* soundFileName);
