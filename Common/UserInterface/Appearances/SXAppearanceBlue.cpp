/*
 * Describes the class to the runtime; its behaviour is inherited or inline.
 */
#include "Common/UserInterface/Appearances/SXAppearanceBlue.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"

ZK_DESCRIBE(SXAppearanceBlue);
