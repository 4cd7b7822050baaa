#pragma once

#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// Writes what somebody is typing in the window, such as a track's name in the mixer, to where it belongs. Answers
/// whether there is any. The window may be null.
bool ZKTakeTypedText(ZKWindow* window);
