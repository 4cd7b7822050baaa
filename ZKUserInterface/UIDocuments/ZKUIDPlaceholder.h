#pragma once

#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// What a designer sees in the place of a view that others fill: a grey box with a title.
void ZKUIDDrawPlaceholder(ZKAppearance* appearance, ZKRect bounds, ZKString* title);
