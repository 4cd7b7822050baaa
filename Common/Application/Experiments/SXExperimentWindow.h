#pragma once

#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// Makes room for controls in a window that has just been opened, below its menu bar.
ZKView* SXAddContentView(ZKWindow* window, ZKSize size);
