/*
 * Describes the base qualifier to the runtime, without listing members.
 */
#include "ZKFoundation/Model/ZKQualifier.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"

ZK_DESCRIBE(ZKQualifier);
