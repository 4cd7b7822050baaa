#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// What the user did: the pointer moved, a button or a key went down, the wheel turned. Its place is that on the
/// screen.
class ZKEvent : public ZKObject {
    ZK_OBJECT(ZKEvent, ZKObject)
public:
    enum Type : int32_t {
        NoType = 0,
        MouseDown = 1,
        KeyDown = 2,
        TimerTick = 3,
        FlagsChanged = 4,
        MouseMoved = 5,
        MouseUp = 6,
        ScrollWheel = 7,
        KeyRepeat = 8,
        KeyUp = 9,
        DeferredUpdate = 13,
        Character = 14,
    };

    /// Modifiers, and what kind of key it was. "Command" is the key that shortcuts begin with, Ctrl here.
    enum KeyFlag : int32_t {
        CommandKey = 2,
        ShiftKey = 4,
        AltKey = 8,
        ControlKey = 16,
        KeypadKey = 32,
        HelpKey = 64,
        FunctionKey = 128,
        LeftKey = 256,
        RightKey = 512,
        UpKey = 1024,
        DownKey = 2048,
        DeleteKey = 4096,
        InsertKey = 8192,
        BackspaceKey = 16384,
        KeyKinds = 0x7F40,
        RightButtonDown = 0x40000000,
    };

    enum Button : int32_t { LeftButton = 1, RightButton = 2, MiddleButton = 3 };

    static ZKEvent* createMouseEvent(Type type, ZKPoint location, int32_t clickCount, int32_t button, int32_t flags);
    static ZKEvent* createScrollWheelEvent(ZKPoint location, int32_t delta, int32_t axis, int32_t flags);
    static ZKEvent* createKeyEvent(Type type, ZKString* keySequence, int32_t flags, char16_t keyTitleCharacter);
    /// At the last place of the pointer.
    static ZKEvent* createFlagsChangedEvent(int32_t flags);
    /// The one event of all timers.
    static ZKEvent* getTimerEvent();

    Type getType() const { return static_cast<Type>(_type); }
    bool isKeyEvent() const;
    bool isMouseEvent() const;
    /// The press of the same key, by which shortcuts are looked up.
    ZKEvent* getKeyDownEvent();
    ZKPoint getMouseLocation() const { return _mouseLocation; }
    int32_t getKeyFlags() const { return _keyFlags; }
    /// What was typed; null for keys that type nothing.
    ZKString* getKeySequence() const { return _keySequence; }
    /// What stands on the key: a capital letter, or the number of a function key.
    char16_t getKeyTitleCharacter() const { return static_cast<char16_t>(_keyTitleCharacter); }
    int32_t getMouseButton() const { return _mouseButton; }
    int32_t getClickCount() const { return _clickCount; }
    int32_t getWheelDelta() const { return _mouseWheelDelta; }
    int32_t getWheelAxis() const { return _mouseWheelAxis; }

    // -- The event that is being handled

    static ZKEvent* getCurrentEvent();
    static void setCurrentEvent(ZKEvent* event);
    static int32_t getCurrentEventType();
    static ZKPoint getLastMouseLocation();
    static void setLastMouseLocation(ZKPoint location);

    // -- Keys in words, such as "Command-Shift-Z"

    struct KeyDescription {
        bool isValid = false;
        char16_t character = 0;
        int32_t flags = 0;
    };
    static KeyDescription parseKeyDescription(ZKString* description);
    static ZKEvent* createKeyEventWithKeyDescription(ZKString* description);
    static ZKString* getKeyDescription(char16_t keyTitleCharacter, ZKString* keySequence, int32_t flags,
                                       bool isLocalized);
    /// For showing.
    ZKString* getDisplayKeyDescription();
    /// For preferences.
    ZKString* getStoredKeyDescription();

    /// Two keys that go down are equal when they mean the same shortcut; others never are.
    bool isEqual(ZKObject* object) override;
    uint32_t getHash() override;
    ZKString* getObjectDescription() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    int32_t _type = 0;
    int32_t _keyFlags = 0;
    ZKRef<ZKString> _keySequence;
    int32_t _mouseWheelAxis = 0;
    ZKPoint _mouseLocation{-1, -1};
    int32_t _mouseWheelDelta = 0;
    int32_t _mouseButton = LeftButton;
    int32_t _clickCount = 1;
    int16_t _keyTitleCharacter = 0;
};
