#pragma once

#include "Platform/UserInterface/Input.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// What the desktop tells of the pointer and the keyboard, as events. Null for what makes none, such as a move to the
/// place where the pointer is already. A key that types something makes two: itself, and its character.
ZKEvent* ZKCreateEventFromInput(const platform::InputEvent& input);
/// The character that follows a key that went down, or null.
ZKEvent* ZKCreateCharacterEventFromInput(const platform::InputEvent& input);
/// Of a key that means something by itself, unlike Shift.
bool ZKIsKeyRelease(const platform::InputEvent& input);
