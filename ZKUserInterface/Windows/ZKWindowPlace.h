#pragma once

#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// Moves a window to the right of another one, as far as the screen allows, and a bar that is too wide for it below.
/// While it stands there it stores no place of its own, since the user hasn't chosen it.
void ZKMoveWindowBeside(ZKWindow* window, ZKWindow* other);

/// Whether the preferences have a place for it.
bool ZKIsWindowPlacedByUser(ZKWindow* window);

/// Whether that place lies over an area. The window itself may stand elsewhere, off others that have the same place.
bool ZKIsWindowPlacedByUserOver(ZKWindow* window, ZKRect area);

/// Where a window has to fit: on one monitor, unless the user has laid it across several.
ZKRect ZKGetAreaForWindow(ZKWindow* window);
