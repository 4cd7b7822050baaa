#pragma once

#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// Puts a window that was just opened into the middle of the screen, unless the user has left it in a place of his own.
void SXCenterNewWindow(ZKWindow* window);
