#pragma once

#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// Gives the keyboard of a window that is about to close to another one, if that is still seen. Else the desktop may
/// give it to the program that was used before, where the user's next key means something else.
void ZKPassKeyboardOn(ZKWindow* closingWindow, ZKWindow* heir);
