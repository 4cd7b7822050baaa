#pragma once

#include "ZKFoundation/ZKForward.h"

/// Remembers which version the user works with. When he has used a newer one before, he is asked whether he wants to go
/// on; if not, the process ends, unless a host's does.
void SXCheckLastUsedVersion(ZKString* title, ZKString* version);
