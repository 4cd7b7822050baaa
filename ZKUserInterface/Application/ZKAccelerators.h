#pragma once

#include "ZKUserInterface/ZKUserInterfaceForward.h"

// The keys of the main menu. They act before any view gets them, whichever window has the keyboard.

/// Only keys with Ctrl or Alt act in this way. Takes the place of what was built before.
void ZKBuildAcceleratorTable(ZKMenu* menu);
void ZKDestroyAcceleratorTable();
/// While they are suspended, as where the user chooses keys for commands, they arrive like all others.
void ZKSuspendAcceleratorTable();
void ZKRestoreAcceleratorTable();
/// Answers whether the event was one of them.
bool ZKPerformAccelerator(ZKEvent* event);

/// Takes over what the user is still typing, before the key of a command works on it. A command that is one for the
/// text, such as "Cut", leaves it alone. What is refused stays in its field, and the command works all the same: nobody
/// is to lose his song for a mistyped tempo.
void ZKTakeTypedText(ZKString* actionName);
