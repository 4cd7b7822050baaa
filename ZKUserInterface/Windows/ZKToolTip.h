#pragma once

#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// The little window with a text that explains what the pointer is over. There is one for all windows.
class ZKToolTip {
public:
    /// The owner and the rectangle say whose tip it is: asked for the same again, only the text changes.
    static void show(ZKString* text, ZKRootView* owner, ZKRect rect, ZKPoint placeOnScreen);
    static void hide();
    static bool isShown();
};
