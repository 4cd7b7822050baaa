#pragma once

#include "Platform/UserInterface/Geometry.h"

#include <cstdint>
#include <string>

namespace platform {

/// A key by its place, whatever it types. Letters and digits have the number of their capital; the numbers are stored
/// in shortcuts.
enum class Key : uint16_t {
    None = 0,
    Backspace = 8,
    Tab = 9,
    Clear = 12,
    Enter = 13,
    Shift = 16,
    Control = 17,
    Alt = 18,
    Pause = 19,
    CapsLock = 20,
    Escape = 27,
    Space = 32,
    PageUp = 33,
    PageDown = 34,
    End = 35,
    Home = 36,
    Left = 37,
    Up = 38,
    Right = 39,
    Down = 40,
    Insert = 45,
    Delete = 46,
    Help = 47,
    Digit0 = 48,
    A = 65,
    Z = 90,
    Menu = 93,
    Keypad0 = 96,
    Keypad5 = 101,
    Keypad9 = 105,
    KeypadMultiply = 106,
    KeypadAdd = 107,
    KeypadSeparator = 108,
    KeypadSubtract = 109,
    KeypadDecimal = 110,
    KeypadDivide = 111,
    F1 = 112,
    F24 = 135,
    NumLock = 144,
    Semicolon = 186,
    Plus = 187,
    Comma = 188,
    Minus = 189,
    Period = 190,
    Slash = 191,
    Grave = 192,
    LeftBracket = 219,
    Backslash = 220,
    RightBracket = 221,
    Quote = 222,
    Extra = 226, ///< beside the left shift key of European keyboards
};

/// Keys that are held beside another, added up.
enum Modifier : uint8_t {
    ControlModifier = 1,
    ShiftModifier = 2,
    AltModifier = 4,
    NumLockModifier = 8,
};

enum class PointerButton : uint8_t { None, Left, Right, Middle };

/// What somebody did with the pointer or the keyboard.
struct InputEvent {
    enum class Kind : uint8_t { PointerMoved, ButtonDown, ButtonUp, Wheel, KeyDown, KeyUp };

    Kind kind = Kind::PointerMoved;
    PixelPoint position{};       ///< in the window
    PixelPoint screenPosition{}; ///< on the screen
    uint8_t modifiers = 0;

    PointerButton button = PointerButton::None;
    int clickCount = 0;      ///< 2 for the second press of a double click
    int wheelSteps = 0;      ///< above 0 away from the hand, or to the left
    bool isSideways = false; ///< of the wheel

    Key key = Key::None;
    bool isKeypad = false;
    bool isRepeat = false;
    /// What the key types with the present layout, control left out: empty for keys that type nothing.
    std::u16string text{};
};

} // namespace platform
