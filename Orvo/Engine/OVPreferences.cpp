/*
 * Gives the runtime its description of the class, without listing fields or methods.
 */
#include "Orvo/Engine/OVPreferences.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"

ZK_DESCRIBE(OVPreferences);
