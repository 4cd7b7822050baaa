#include "ZKUserInterface/Controllers/ZKWindowController.h"

#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKWindowController);
