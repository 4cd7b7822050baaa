#pragma once

#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// Where the Tab key leads in a window whose fields nobody has chained: the next field in reading order, or the one
/// before for a direction of -1. Null at the end.
ZKTextField* ZKFindFieldInReadingOrder(ZKTextField* field, int direction);
/// Where it leads when nothing is being written. Null without fields.
ZKTextField* ZKFindFirstFieldInReadingOrder(ZKRootView* rootView);
