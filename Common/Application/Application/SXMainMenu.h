#pragma once

#include "Common/Application/Application/SXMainMenuItems.h"

/// Fills the menu bar with what is always there, and answers the items that change later.
SXMainMenuItems SXFillMainMenu(ZKMenu* mainMenu);
