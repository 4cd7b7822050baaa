#include "ZKUserInterface/Documents/ZKWindowController.h"

#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKWindowController);
