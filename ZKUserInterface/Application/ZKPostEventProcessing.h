#pragma once

#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <cstdint>

// What follows every event and every timer: observers are called, notices delivered, windows drawn, and the user's
// action is closed for undo.

/// Lets ZKRunLoopObservers register. Called once, at the launch.
void ZKInstallRunLoopObservers();

/// Null when something happened without an event, as a host's idle call. Does nothing while it runs. While a view
/// follows the pointer, keys don't end the user's action.
void ZKRunPostEventProcessing(ZKEvent* event, bool isFollowingPointer = false);

/// Ends a command that came without an event, as a MIDI controller sends them, and has closed its step of undo: what
/// follows is another action. In the middle of a drag it belongs to the drag.
void ZKEndCommand();

/// From the press of a mouse button until the user's action ends.
bool ZKIsDragging();

/// May be called on any thread and allocates nothing. The application hears of it after the next event.
void ZKNoteLackOfMemory();
