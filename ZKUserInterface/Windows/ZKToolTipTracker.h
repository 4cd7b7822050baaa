#pragma once

#include "Platform/UserInterface/Input.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// Follows what the user does in a window, and shows the tool tip of a view once the pointer has rested on it.
void ZKTrackToolTip(ZKRootView* rootView, const platform::InputEvent& input);
/// Before the window goes.
void ZKForgetToolTip(ZKRootView* rootView);
