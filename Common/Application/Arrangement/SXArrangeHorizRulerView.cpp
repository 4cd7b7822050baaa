/*
 * Describes the class; its whole behaviour is inherited from SXZoroHorizRulerView.
 */
#include "Common/Application/Arrangement/SXArrangeHorizRulerView.h"

#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(SXArrangeHorizRulerView);
