/*
 * Builds events for mouse, wheel, key and timer input, keeps the current event and the last
 * pointer location for the whole process, and turns keys into words and back. The factories fill a
 * new object and return it autoreleased, so whoever keeps one needs a reference of his own; the
 * timer event is a single shared object instead. Parsing reduces a text to flags and a character,
 * from which a key press is made, and writing starts from the same two values or the typed
 * sequence. Equality and hash compare key presses as shortcuts, with Control and Command taken as
 * one.
 */
#include "ZKUserInterface/Application/ZKEvent.h"

#include "Platform/UserInterface/Input.h"
#include "ZKFoundation/ZKFoundation.h"

#include <array>

// Each name is tied to a member pointer, so renaming or removing a member breaks the build here,
// while a new member has to be added by hand.
ZK_DESCRIBE(ZKEvent)
    .field<&ZKEvent::_type>("_type")
    .field<&ZKEvent::_keyFlags>("_keyFlags")
    .field<&ZKEvent::_keySequence>("_keySequence")
    .field<&ZKEvent::_mouseWheelAxis>("_mouseWheelAxis")
    .field<&ZKEvent::_mouseLocation>("_mouseLocation")
    .field<&ZKEvent::_mouseWheelDelta>("_mouseWheelDelta")
    .field<&ZKEvent::_mouseButton>("_mouseButton")
    .field<&ZKEvent::_clickCount>("_clickCount")
    .field<&ZKEvent::_keyTitleCharacter>("_keyTitleCharacter");

namespace {

// The reference lives on the heap and is never destroyed, so the event in it is not released among
// the destructors that run at exit.
ZKRef<ZKEvent>& currentEvent() {
    static ZKRef<ZKEvent>& event = *new ZKRef<ZKEvent>;
    return event;
}

// Changes only through setLastMouseLocation(). Flag changes come without a place of their own and
// borrow this one.
ZKPoint lastMouseLocation;

// Keys with a sign are numbered by their place. The sign is what stands in menus and shortcuts, whatever the key types
// on the user's keyboard. Shortcuts of earlier days have the number's character, as in "Control-½".
struct KeySign {
    platform::Key key;
    char16_t sign;
};

constexpr KeySign keySigns[] = {
    {platform::Key::Semicolon, u';'},    {platform::Key::Plus, u'+'},        {platform::Key::Comma, u','},
    {platform::Key::Minus, u'-'},        {platform::Key::Period, u'.'},      {platform::Key::Slash, u'/'},
    {platform::Key::Grave, u'`'},        {platform::Key::LeftBracket, u'['}, {platform::Key::Backslash, u'\\'},
    {platform::Key::RightBracket, u']'}, {platform::Key::Quote, u'\''},
};

// A character that is no key number in the table comes back unchanged, so letters and the numbers
// of function keys can be passed in as well.
char16_t getSignOnKey(char16_t keyTitleCharacter) {
    for (const KeySign& key : keySigns)
        if (static_cast<char16_t>(key.key) == keyTitleCharacter)
            return key.sign;
    return keyTitleCharacter;
}

// "Command-" and "Control-" are two names for one key.
int32_t getMeantFlags(int32_t flags) {
    // Control-Shift is 16 + 4 = 20 and becomes 2 + 4 = 6, the same as Command-Shift. This serves
    // comparing and hashing; the event itself keeps the flags it was given.
    return flags & ZKEvent::ControlKey ? (flags & ~ZKEvent::ControlKey) | ZKEvent::CommandKey : flags;
}

} // namespace

ZKEvent* ZKEvent::createMouseEvent(Type type, ZKPoint location, int32_t clickCount, int32_t button, int32_t flags) {
    ZKRef<ZKEvent> event = ZKNew<ZKEvent>();
    event->_type = type;
    event->_mouseLocation = location;
    event->_clickCount = clickCount;
    event->_mouseButton = button;
    event->_keyFlags = flags;
    return event.autorelease();
}

// The wheel values can still be set after createMouseEvent() because autorelease only postpones
// the release. Click count and button get the values a fresh event has anyway.
ZKEvent* ZKEvent::createScrollWheelEvent(ZKPoint location, int32_t delta, int32_t axis, int32_t flags) {
    ZKEvent* event = createMouseEvent(ScrollWheel, location, 1, LeftButton, flags);
    event->_mouseWheelDelta = delta;
    event->_mouseWheelAxis = axis;
    return event;
}

ZKEvent* ZKEvent::createKeyEvent(Type type, ZKString* keySequence, int32_t flags, char16_t keyTitleCharacter) {
    ZKRef<ZKEvent> event = ZKNew<ZKEvent>();
    event->_type = type;
    event->_keySequence = keySequence;
    event->_keyFlags = flags;
    // The field is signed and 16 bits wide: 0x8000 is stored as -32768, and getKeyTitleCharacter()
    // casts it back to 0x8000. Read it through the getter, or high characters turn negative.
    event->_keyTitleCharacter = static_cast<int16_t>(getSignOnKey(keyTitleCharacter));
    return event.autorelease();
}

ZKEvent* ZKEvent::createFlagsChangedEvent(int32_t flags) {
    return createMouseEvent(FlagsChanged, lastMouseLocation, 1, LeftButton, flags);
}

// Made at the first call and then handed to everyone. detach() leaves its reference with the
// static pointer, so it stays alive; a change to it would show in every later tick.
ZKEvent* ZKEvent::getTimerEvent() {
    static ZKEvent* const event = [] {
        ZKRef<ZKEvent> tick = ZKNew<ZKEvent>();
        tick->_type = TimerTick;
        return tick.detach();
    }();
    return event;
}

// FlagsChanged counts as a key event although createMouseEvent() makes it. Timer ticks and
// deferred updates are neither key nor mouse events.
bool ZKEvent::isKeyEvent() const {
    return _type == KeyDown || _type == FlagsChanged || _type == KeyRepeat || _type == KeyUp || _type == Character;
}

bool ZKEvent::isMouseEvent() const {
    return _type == MouseDown || _type == MouseMoved || _type == MouseUp || _type == ScrollWheel;
}

// isEqual() matches different objects only if both are KeyDown, so a repeat or release must be
// converted before a shortcut can be found for it. Flags, sequence and title are carried over.
ZKEvent* ZKEvent::getKeyDownEvent() {
    return _type == KeyDown ? this : createKeyEvent(KeyDown, _keySequence, _keyFlags, getKeyTitleCharacter());
}

// -- The event that is being handled

ZKEvent* ZKEvent::getCurrentEvent() { return currentEvent(); }
void ZKEvent::setCurrentEvent(ZKEvent* event) { currentEvent() = event; }
// With no event set the answer is 0, which is NoType.
int32_t ZKEvent::getCurrentEventType() { return currentEvent() ? currentEvent()->_type : 0; }
ZKPoint ZKEvent::getLastMouseLocation() { return lastMouseLocation; }
void ZKEvent::setLastMouseLocation(ZKPoint location) { lastMouseLocation = location; }

// -- Keys in words

namespace {

struct KeyName {
    int32_t flag;
    const char* name;
};

// Descriptions are written in this order. Reading accepts the modifiers in any order, since each
// name is searched for in the whole text.
constexpr KeyName modifierNames[] = {
    {ZKEvent::CommandKey, "Command-"},
    {ZKEvent::ControlKey, "Control-"},
    {ZKEvent::AltKey, "Alt-"},
    {ZKEvent::ShiftKey, "Shift-"},
};

// In the order in which they are looked for.
constexpr KeyName keyNames[] = {
    {ZKEvent::DeleteKey, "Delete"}, {ZKEvent::InsertKey, "Insert"},       {ZKEvent::HelpKey, "Help"},
    {ZKEvent::LeftKey, "Left"},     {ZKEvent::RightKey, "Right"},         {ZKEvent::DownKey, "Down"},
    {ZKEvent::UpKey, "Up"},         {ZKEvent::BackspaceKey, "Backspace"},
};

struct CharacterName {
    char16_t character;
    const char* name;
};

// These characters would be invisible if they were appended as they are, so they are written by
// name.
constexpr CharacterName characterNames[] = {
    {8, "Backspace"}, {9, "Tab"},     {10, "Line Feed"}, {12, "Form Feed"},
    {13, "Return"},   {27, "Escape"}, {32, "Space Bar"},
};

constexpr std::string_view keypadMark = " (Num)";

// Only a to z change, 'z' (122) becoming 'Z' (90). Other letters, such as those with accents, stay
// as they are.
char16_t getCapital(char16_t character) {
    return character >= u'a' && character <= u'z' ? character - (u'a' - u'A') : character;
}

// "Insert" and "Help" were never read back.
bool isReadable(const KeyName& name) { return name.flag != ZKEvent::InsertKey && name.flag != ZKEvent::HelpKey; }

// True when the text names a key that types nothing, or one of two that do.
bool readNamedKey(std::string_view key, ZKEvent::KeyDescription& result) {
    // Names must match exactly, including case. Flags are added to the modifiers that were already
    // found.
    for (const KeyName& name : keyNames)
        if (isReadable(name) && key == name.name) {
            result.flags |= name.flag;
            return true;
        }
    if (key == "Return" || key == "Esc") {
        result.character = key == "Esc" ? 27 : 13;
        return true;
    }
    // A lone "F" is the letter, and "F0" is no function key. The others give their number: "F12"
    // goes from 0 to 1 to 12, which needs result.character to be 0 at the start.
    if (key.size() > 1 && key[0] == 'F' && key[1] >= '1' && key[1] <= '9') {
        result.flags |= ZKEvent::FunctionKey;
        // A digit is added only while the number is below 1000, so it ends at 9999 at most and
        // fits 16 bits.
        for (size_t i = 1; i < key.size() && key[i] >= '0' && key[i] <= '9' && result.character < 1000; ++i)
            result.character = static_cast<char16_t>(result.character * 10 + (key[i] - '0'));
        return true;
    }
    return false;
}

} // namespace

// An empty or null text is invalid. Modifiers alone, as in "Control-", are valid with character 0.
// A text that is too long is invalid, but its flags are filled in.
ZKEvent::KeyDescription ZKEvent::parseKeyDescription(ZKString* description) {
    KeyDescription result;
    if (!description || description->getLength() == 0)
        return result;
    const std::string text = description->getUTF8String();
    size_t keyStart = 0;
    for (const KeyName& modifier : modifierNames)
        if (const size_t place = text.find(modifier.name); place != std::string::npos) {
            result.flags |= modifier.flag;
            // The key begins after the last modifier: in "Command-Shift-Z" the ends are 8 and 14,
            // so "Z" remains. "Command--" leaves "-", the minus key.
            keyStart = std::max(keyStart, place + std::string_view(modifier.name).size());
        }
    std::string key = text.substr(keyStart);
    if (text.find(keypadMark) != std::string::npos) {
        result.flags |= KeypadKey;
        // "5 (Num)" has 7 bytes and loses 6, leaving "5". The minimum keeps the unsigned size from
        // wrapping when the mark stands before a modifier and the rest is shorter.
        key.resize(key.size() - std::min(key.size(), keypadMark.size()));
    }
    if (readNamedKey(key, result)) {
        result.isValid = true;
        return result;
    }
    // Length is checked after the conversion, because one letter may take several bytes in UTF-8.
    ZKString* character = ZKString::createWithUTF8String(key);
    if (character->getLength() > 1) {
        ZKLog("ZKEvent::createKeyEventWithKeyDescription(): key sequence '%s' is too long", character);
        return result;
    }
    result.isValid = true;
    if (character->getLength() == 1)
        result.character = getSignOnKey(getCapital(character->getCharacterAtIndex(0)));
    return result;
}

// Validity is not passed on: an unreadable text still gives a key press, with character 0. Whoever
// must tell the difference calls parseKeyDescription() himself.
ZKEvent* ZKEvent::createKeyEventWithKeyDescription(ZKString* description) {
    const KeyDescription key = parseKeyDescription(description);
    return createKeyEvent(KeyDown, nullptr, key.flags, key.character);
}

ZKString* ZKEvent::getKeyDescription(char16_t keyTitleCharacter, ZKString* keySequence, int32_t flags,
                                     bool isLocalized) {
    if (keyTitleCharacter == 0 && keySequence && keySequence->getLength() == 1) {
        keyTitleCharacter = keySequence->getCharacterAtIndex(0);
        ZKLog("ZKEvent::getKeyDescription(): keyTitleCharacter == 0, using keySequence");
    }
    ZKRef<ZKString> text = ZKNew<ZKString>();
    const auto append = [&](const char* part) {
        text->appendString(isLocalized ? ZKLocalizedString(part, "Keyboard") : ZKString::createWithUTF8String(part));
    };
    const auto appendKey = [&] {
        // Must come before the character names, since here the character is a number: F9 would
        // otherwise be written as "Tab" and F13 as "Return".
        if (flags & FunctionKey)
            return text->appendString(ZKString::createWithFormat("F%i", static_cast<int32_t>(keyTitleCharacter)));
        for (const KeyName& name : keyNames)
            if (flags & name.flag)
                return append(name.name);
        for (const CharacterName& name : characterNames)
            if (keyTitleCharacter == name.character)
                return append(name.name);
        if (keyTitleCharacter)
            text->appendCharacters(std::array{getCapital(keyTitleCharacter)}.data(), 1);
        else if (keySequence)
            text->appendString(keySequence);
    };
    // Flags 6 with 'z' are stored as "Command-Shift-Z", while the localized form looks up
    // "Control-" and "Shift-" before the Z.
    for (const KeyName& modifier : modifierNames)
        if (flags & modifier.flag)
            append(isLocalized && modifier.flag == CommandKey ? "Control-" : modifier.name);
    appendKey();
    // Has to stay the same text as keypadMark, which the parser looks for and cuts off.
    if (flags & KeypadKey)
        append(" (Num)");
    return text.autorelease();
}

ZKString* ZKEvent::getDisplayKeyDescription() {
    return getKeyDescription(getKeyTitleCharacter(), _keySequence, _keyFlags, true);
}

ZKString* ZKEvent::getStoredKeyDescription() {
    return getKeyDescription(getKeyTitleCharacter(), _keySequence, _keyFlags, false);
}

// -- Every object's

bool ZKEvent::isEqual(ZKObject* object) {
    if (object == this)
        return true;
    auto* other = ZKCast<ZKEvent>(object);
    if (!other || !isMemberOfClassOfObject(other) || _type != KeyDown || other->_type != KeyDown ||
        getMeantFlags(_keyFlags) != getMeantFlags(other->_keyFlags))
        return false;
    // Arrows, Delete and the like are told apart by their flags, already found equal. KeyKinds
    // leaves out FunctionKey (128), so F5 and F6 go on to the comparison of their numbers.
    if (_keyFlags & KeyKinds)
        return true;
    const auto isTyped = [](ZKString* sequence) { return sequence && sequence->getLength() > 0; };
    if (isTyped(_keySequence) && isTyped(other->_keySequence))
        return _keySequence->isEqual(other->_keySequence);
    // Reached when at least one side has no typed text, as with an event made from a description.
    // Capitals on both sides let 'z' match 'Z'.
    if (_keyTitleCharacter && other->_keyTitleCharacter)
        return getCapital(getKeyTitleCharacter()) == getCapital(other->getKeyTitleCharacter());
    // Two presses that carry nothing but flags are equal; if only one of them has text or a title,
    // they differ.
    return !isTyped(_keySequence) && !isTyped(other->_keySequence) && !_keyTitleCharacter && !other->_keyTitleCharacter;
}

// A typed key and the same one described have only the flags in common.
uint32_t ZKEvent::getHash() { return static_cast<uint32_t>(getMeantFlags(_keyFlags)); }

ZKString* ZKEvent::getObjectDescription() {
    return ZKString::createWithFormat("%s eventType:%d clickCount:%d", Inherited::getObjectDescription(), _type,
                                      _clickCount);
}

// For anything but a key press only the type is stored, so places, buttons and wheel values are
// not archived. initWithCoder() must read in exactly this order.
void ZKEvent::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->setVersionForClassname("ZKEvent"_zk, 1);
    coder->encodeInt(_type);
    if (_type != KeyDown)
        return;
    coder->encodeInt(_keyFlags);
    coder->encodeObject(_keySequence);
    coder->encodeInt(getKeyTitleCharacter());
}

void ZKEvent::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    _type = coder->decodeInt();
    if (_type != KeyDown)
        return;
    _keyFlags = coder->decodeInt();
    _keySequence = coder->decodeObjectOfKind<ZKString>();
    // Version 0 has no title character to read, so it stays 0 and such a key is compared by its
    // sequence. Later ones pass through getSignOnKey(), which turns a stored key number into its
    // sign.
    if (coder->getVersionForClassname("ZKEvent"_zk) != 0)
        _keyTitleCharacter = static_cast<int16_t>(getSignOnKey(static_cast<char16_t>(coder->decodeInt())));
}
