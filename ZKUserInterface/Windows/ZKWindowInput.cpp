/*
 * Turns one platform input record into an application event. Pointer, button and wheel input is
 * handled directly, while keys pass through helpers that work out modifier flags, the kind of key,
 * its text and its title. A key press with text can give a second event through the character
 * function, which the caller asks for separately. Moves, presses and releases share the last mouse
 * location kept in ZKEvent, which filters out moves that go nowhere.
 */
#include "ZKUserInterface/Windows/ZKWindowInput.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"

using platform::InputEvent;
using platform::Key;

namespace {

struct KeyKind {
    Key key;
    int32_t flag;
};

constexpr KeyKind keyKinds[] = {
    {Key::Help, ZKEvent::HelpKey},     {Key::Left, ZKEvent::LeftKey},           {Key::Right, ZKEvent::RightKey},
    {Key::Up, ZKEvent::UpKey},         {Key::Down, ZKEvent::DownKey},           {Key::Delete, ZKEvent::DeleteKey},
    {Key::Insert, ZKEvent::InsertKey}, {Key::Backspace, ZKEvent::BackspaceKey},
};

bool isFunctionKey(Key key) { return key >= Key::F1 && key <= Key::F24; }

// Control is reported as CommandKey, so shortcuts written for the command key answer to Control.
int32_t getKeyFlags(const InputEvent& input) {
    int32_t flags = 0;
    if (input.modifiers & platform::ControlModifier)
        flags |= ZKEvent::CommandKey;
    if (input.modifiers & platform::ShiftModifier)
        flags |= ZKEvent::ShiftKey;
    if (input.modifiers & platform::AltModifier)
        flags |= ZKEvent::AltKey;
    return flags;
}

// The table is searched before isKeypad is looked at, so an arrow that comes from the keypad
// counts as an arrow and not as KeypadKey. Zero means an ordinary key.
int32_t getKeyKind(const InputEvent& input) {
    if (isFunctionKey(input.key))
        return ZKEvent::FunctionKey;
    for (const KeyKind& kind : keyKinds)
        if (kind.key == input.key)
            return kind.flag;
    return input.isKeypad ? static_cast<int32_t>(ZKEvent::KeypadKey) : 0;
}

// Function keys give their number and not a character: F3 becomes 3, while Keypad7 becomes the
// character '7'. Keys without a case keep their platform value.
char16_t getKeyTitle(const InputEvent& input) {
    const auto number = static_cast<char16_t>(input.key);
    if (isFunctionKey(input.key))
        return number - static_cast<char16_t>(Key::F1) + 1;
    if (input.key >= Key::Keypad0 && input.key <= Key::Keypad9)
        return number - static_cast<char16_t>(Key::Keypad0) + u'0';
    switch (input.key) {
    case Key::KeypadMultiply: return u'*';
    case Key::KeypadAdd: return u'+';
    case Key::KeypadSubtract: return u'-';
    case Key::KeypadDivide: return u'/';
    case Key::Extra: return u'<';
    default: return number;
    }
}

bool isModifier(Key key) { return key == Key::Shift || key == Key::Control || key == Key::Alt; }

// On many keyboards "+" stands above another sign. Shift belongs to it then, and not to a shortcut.
InputEvent withPlusByItself(InputEvent input) {
    // The keypad's plus stays as it is, or it would lose its own key value.
    if (input.text != u"+" || input.isKeypad)
        return input;
    input.key = Key::Plus;
    input.modifiers &= static_cast<uint8_t>(~platform::ShiftModifier);
    return input;
}

ZKEvent* createKeyEvent(const InputEvent& typedInput) {
    const InputEvent input = withPlusByItself(typedInput);
    const int32_t modifiers = getKeyFlags(input);
    // Comes before the test for empty text, which would drop a modifier key that has neither text
    // nor a kind. Pressing and releasing both end here.
    if (isModifier(input.key))
        return ZKEvent::createFlagsChangedEvent(modifiers);
    const int32_t kind = getKeyKind(input);
    // Help and Backspace are not in this mask, so they keep whatever text the platform sent.
    const bool typesNothing = kind & (ZKEvent::FunctionKey | ZKEvent::LeftKey | ZKEvent::RightKey | ZKEvent::UpKey |
                                      ZKEvent::DownKey | ZKEvent::DeleteKey | ZKEvent::InsertKey);
    if (input.text.empty() && kind == 0)
        return nullptr;
    ZKString* keys = typesNothing
                         ? ""_zk
                         : ZKString::createWithCharacters(input.text.data(), static_cast<int32_t>(input.text.size()));
    // A release wins over isRepeat, so it is a KeyUp in either case.
    const ZKEvent::Type type = input.kind == InputEvent::Kind::KeyUp ? ZKEvent::KeyUp
                               : input.isRepeat                      ? ZKEvent::KeyRepeat
                                                                     : ZKEvent::KeyDown;
    return ZKEvent::createKeyEvent(type, keys, modifiers | kind, getKeyTitle(input));
}

constexpr int32_t wheelDeltaPerStep = 5;
// Indexed by the value of input.button, so the order must follow the platform's enumeration, and a
// value above 3 would read past the end.
constexpr int32_t buttons[] = {0, ZKEvent::LeftButton, ZKEvent::RightButton, ZKEvent::MiddleButton};

} // namespace

ZKEvent* ZKCreateEventFromInput(const InputEvent& input) {
    const ZKPoint location{static_cast<float>(input.screenPosition.x), static_cast<float>(input.screenPosition.y)};
    // Looked up for key and wheel input too, so button must hold a valid value in every record.
    const int32_t button = buttons[static_cast<int>(input.button)];
    int32_t flags = getKeyFlags(input);
    switch (input.kind) {
    case InputEvent::Kind::PointerMoved:
        // Presses and releases store their location as well, so a move reported at the place of a
        // click just made gives no event.
        if (location == ZKEvent::getLastMouseLocation())
            return nullptr;
        ZKEvent::setLastMouseLocation(location);
        return ZKEvent::createMouseEvent(ZKEvent::MouseMoved, location, 0, 0, flags);
    case InputEvent::Kind::ButtonDown:
        if (button == ZKEvent::RightButton)
            flags |= ZKEvent::RightButtonDown;
        ZKEvent::setLastMouseLocation(location);
        return ZKEvent::createMouseEvent(ZKEvent::MouseDown, location, input.clickCount, button, flags);
    case InputEvent::Kind::ButtonUp:
        ZKEvent::setLastMouseLocation(location);
        return ZKEvent::createMouseEvent(ZKEvent::MouseUp, location, 0, button, flags);
    case InputEvent::Kind::Wheel:
        // Two steps give a delta of 10. The last mouse location is left alone here.
        return ZKEvent::createScrollWheelEvent(location, input.wheelSteps * wheelDeltaPerStep, input.isSideways, flags);
    case InputEvent::Kind::KeyDown:
    case InputEvent::Kind::KeyUp: return createKeyEvent(input);
    }
    return nullptr;
}

ZKEvent* ZKCreateCharacterEventFromInput(const InputEvent& input) {
    if (input.kind != InputEvent::Kind::KeyDown || input.text.empty())
        return nullptr;
    ZKString* text = ZKString::createWithCharacters(input.text.data(), static_cast<int32_t>(input.text.size()));
    // Uses the input as it came, so a "+" typed with Shift still carries ShiftKey here, though its
    // key event does not.
    return ZKEvent::createKeyEvent(ZKEvent::Character, text, getKeyFlags(input), 0);
}

// Letting go of a modifier gives a flags-changed event and no KeyUp, so it does not count.
bool ZKIsKeyRelease(const InputEvent& input) { return input.kind == InputEvent::Kind::KeyUp && !isModifier(input.key); }
