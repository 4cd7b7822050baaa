#pragma once

// Steps of undo for what the user does on MIDI devices and in the windows of effects, where no mouse button tells us
// that he has finished. Such a step ends a second after the last thing that was done there, or when he begins anything
// else. In the middle of a drag on the screen all of it belongs to the drag, and while the user is asked something in
// the middle of a step, to that step.

#include <functional>

class ZKUndoManager;

/// Called before a key or button of a device changes something. Each time it is a step by itself.
void ZKBeginDeviceStep();

/// Called before a knob or fader of a device changes something. It goes on with its step while it moves, and begins one
/// when it has rested for a second. Any address that belongs to it alone stands for it.
void ZKContinueDeviceStep(const void* control);

/// Takes back what the user has done on the screen since he began, as if he had not. What a device has changed
/// meanwhile belongs to the same step: then all of it stays.
void ZKTakeOpenStepBack(ZKUndoManager* undoManager);

/// Whether a question that came up now would interrupt a step, on the screen or on a device.
bool ZKIsStepOpen();

/// Asks the user what a step needs that has not begun, such as files: `ask` returns with his answer. What he does on
/// devices meanwhile makes steps of its own, unless all of it happens in the middle of another one.
void ZKAskBeforeStep(const std::function<void()>& ask);

/// Called before the user does something else.
void ZKEndDeviceStep();
