/*
 * Finds out which key and which text a key code of X stands for. The layout and its state come
 * from the server, are read anew when the layout changes, and follow the server's reports of
 * modifiers. A press goes through keyOf() for the key and type() for the text, where accents wait
 * for their letter, and is remembered until its release. takesAccentBack() has to see a press
 * before translate() does, since translating it would already end the accent.
 */
#include "Platform/UserInterface/linux/XKeyboard.h"

#include <xkbcommon/xkbcommon-compose.h>
#include <xkbcommon/xkbcommon-x11.h>
#include <xkbcommon/xkbcommon.h>
#define explicit explicit_ // a member of that name in a C header
#include <xcb/xkb.h>
#undef explicit

#include <array>
#include <cstdlib>
#include <glib.h>
#include <string_view>

namespace platform {

namespace {

// The last member tells keys apart that mean the same, such as the two Enter keys.
struct NamedKey {
    xkb_keysym_t symbol;
    Key key;
    bool isKeypad = false;
};

// Letters, digits, function keys and the keypad's digits are missing here, as keyOfSymbol()
// calculates them. Several symbols may share one key: plus and equal both give Key::Plus.
constexpr NamedKey namedKeys[] = {
    {XKB_KEY_BackSpace, Key::Backspace},
    {XKB_KEY_Tab, Key::Tab},
    {XKB_KEY_ISO_Left_Tab, Key::Tab},
    {XKB_KEY_Clear, Key::Clear},
    {XKB_KEY_Return, Key::Enter},
    {XKB_KEY_KP_Enter, Key::Enter, true},
    {XKB_KEY_Shift_L, Key::Shift},
    {XKB_KEY_Shift_R, Key::Shift},
    {XKB_KEY_Control_L, Key::Control},
    {XKB_KEY_Control_R, Key::Control},
    {XKB_KEY_Alt_L, Key::Alt},
    {XKB_KEY_Alt_R, Key::Alt},
    {XKB_KEY_ISO_Level3_Shift, Key::Alt},
    {XKB_KEY_Pause, Key::Pause},
    {XKB_KEY_Caps_Lock, Key::CapsLock},
    {XKB_KEY_Escape, Key::Escape},
    {XKB_KEY_space, Key::Space},
    {XKB_KEY_Prior, Key::PageUp},
    {XKB_KEY_Next, Key::PageDown},
    {XKB_KEY_End, Key::End},
    {XKB_KEY_Home, Key::Home},
    {XKB_KEY_Left, Key::Left},
    {XKB_KEY_Up, Key::Up},
    {XKB_KEY_Right, Key::Right},
    {XKB_KEY_Down, Key::Down},
    {XKB_KEY_Insert, Key::Insert},
    {XKB_KEY_Delete, Key::Delete},
    {XKB_KEY_Help, Key::Help},
    {XKB_KEY_Menu, Key::Menu},
    {XKB_KEY_Num_Lock, Key::NumLock},
    {XKB_KEY_KP_Multiply, Key::KeypadMultiply, true},
    {XKB_KEY_KP_Add, Key::KeypadAdd, true},
    {XKB_KEY_KP_Separator, Key::KeypadSeparator, true},
    {XKB_KEY_KP_Subtract, Key::KeypadSubtract, true},
    {XKB_KEY_KP_Decimal, Key::KeypadDecimal, true},
    {XKB_KEY_KP_Divide, Key::KeypadDivide, true},
    {XKB_KEY_KP_Home, Key::Home, true},
    {XKB_KEY_KP_Up, Key::Up, true},
    {XKB_KEY_KP_Prior, Key::PageUp, true},
    {XKB_KEY_KP_Left, Key::Left, true},
    {XKB_KEY_KP_Begin, Key::Keypad5, true},
    {XKB_KEY_KP_Right, Key::Right, true},
    {XKB_KEY_KP_End, Key::End, true},
    {XKB_KEY_KP_Down, Key::Down, true},
    {XKB_KEY_KP_Next, Key::PageDown, true},
    {XKB_KEY_KP_Insert, Key::Insert, true},
    {XKB_KEY_KP_Delete, Key::Delete, true},
    {XKB_KEY_semicolon, Key::Semicolon},
    {XKB_KEY_plus, Key::Plus},
    {XKB_KEY_equal, Key::Plus},
    {XKB_KEY_comma, Key::Comma},
    {XKB_KEY_minus, Key::Minus},
    {XKB_KEY_period, Key::Period},
    {XKB_KEY_slash, Key::Slash},
    {XKB_KEY_grave, Key::Grave},
    {XKB_KEY_bracketleft, Key::LeftBracket},
    {XKB_KEY_backslash, Key::Backslash},
    {XKB_KEY_bracketright, Key::RightBracket},
    {XKB_KEY_apostrophe, Key::Quote},
    {XKB_KEY_less, Key::Extra},
};

// Needs keys that follow each other without a gap, in the order of their symbols: c is 2 after a,
// so it becomes Key::A + 2.
Key offset(Key first, uint32_t distance) { return static_cast<Key>(static_cast<uint16_t>(first) + distance); }

Key keyOfSymbol(xkb_keysym_t symbol, bool& isKeypad) {
    isKeypad = false;
    if (symbol >= XKB_KEY_a && symbol <= XKB_KEY_z)
        return offset(Key::A, symbol - XKB_KEY_a);
    if (symbol >= XKB_KEY_A && symbol <= XKB_KEY_Z)
        return offset(Key::A, symbol - XKB_KEY_A);
    if (symbol >= XKB_KEY_0 && symbol <= XKB_KEY_9)
        return offset(Key::Digit0, symbol - XKB_KEY_0);
    if (symbol >= XKB_KEY_F1 && symbol <= XKB_KEY_F24)
        return offset(Key::F1, symbol - XKB_KEY_F1);
    if (symbol >= XKB_KEY_KP_0 && symbol <= XKB_KEY_KP_9) {
        isKeypad = true;
        return offset(Key::Keypad0, symbol - XKB_KEY_KP_0);
    }
    for (const NamedKey& named : namedKeys)
        if (named.symbol == symbol) {
            isKeypad = named.isKeypad;
            return named.key;
        }
    return Key::None;
}

// Zero stands for a symbol without a character, and 0x7F is what Delete would type. Neither gives
// text, but other control characters, such as that of Backspace, do.
std::u16string textOf(uint32_t character) {
    if (character == 0 || character == 0x7F)
        return {};
    if (character < 0x10000)
        return {static_cast<char16_t>(character)};
    // Two units for what lies beyond 16 bits. 0x1F600 less 0x10000 is 0xF600; its upper part 0x3D
    // gives 0xD83D, its lower ten bits 0x200 give 0xDE00.
    return {static_cast<char16_t>(0xD800 + ((character - 0x10000) >> 10)),
            static_cast<char16_t>(0xDC00 + ((character - 0x10000) & 0x3FF))};
}

// It may be more than one character: a letter, and an accent of its own.
std::u16string textOf(xkb_compose_state* composed) {
    std::array<char, 64> utf8{};
    xkb_compose_state_get_utf8(composed, utf8.data(), utf8.size());
    // Counts units of UTF-16, without the zero at the end.
    glong length = 0;
    gunichar2* text = g_utf8_to_utf16(utf8.data(), -1, nullptr, &length, nullptr);
    std::u16string result(text, text + length);
    g_free(text);
    return result;
}

/// With Shift at level 1, without at level 0.
xkb_keysym_t findSymbol(xkb_keymap* layouts, xkb_keycode_t code, xkb_layout_index_t layout, xkb_level_index_t level) {
    const xkb_keysym_t* symbols = nullptr;
    const int count = xkb_keymap_key_get_syms_by_level(layouts, code, layout, level, &symbols);
    // A level may hold several symbols, of which the first counts. They belong to the layout and
    // are not freed here.
    return count > 0 ? symbols[0] : XKB_KEY_NoSymbol;
}

bool isDigit(xkb_keysym_t symbol) { return symbol >= XKB_KEY_0 && symbol <= XKB_KEY_9; }

/// Where an American keyboard has its letters and the signs beside them.
constexpr std::pair<xkb_keycode_t, std::string_view> latinRows[] = {
    {24, "qwertyuiop[]"}, {38, "asdfghjkl;'"}, {52, "zxcvbnm,./"}};

bool isLatinLetter(xkb_keysym_t symbol) { return symbol >= XKB_KEY_a && symbol <= XKB_KEY_z; }

// One letter from a to z in these rows is enough. Digits and signs prove nothing, as keyboards for
// other scripts have them too.
bool writesLatin(xkb_keymap* layouts, xkb_layout_index_t layout) {
    for (const auto& [first, signs] : latinRows)
        for (size_t place = 0; place < signs.size(); ++place)
            if (isLatinLetter(findSymbol(layouts, static_cast<xkb_keycode_t>(first + place), layout, 0)))
                return true;
    return false;
}

/// Short cuts are named after what Latin keyboards type, also where others are written. Without any such layout the
/// place of a key counts.
Key keyOfLatinSign(xkb_keymap* layouts, xkb_keycode_t code, xkb_layout_index_t layoutInUse) {
    if (layoutInUse == XKB_LAYOUT_INVALID) // the key types nothing in any
        return Key::None;
    // With another script in use, the first Latin layout decides, whatever the key types there.
    // With a Latin one in use only letters are accepted, and signs are left to the caller.
    const bool isOtherScript = !writesLatin(layouts, layoutInUse);
    bool isKeypad;
    for (xkb_layout_index_t layout = 0; layout < xkb_keymap_num_layouts(layouts); ++layout)
        if (const xkb_keysym_t symbol = findSymbol(layouts, code, layout, 0);
            writesLatin(layouts, layout) && (isOtherScript || isLatinLetter(symbol)))
            return keyOfSymbol(symbol, isKeypad);
    // Reached for another script only when no layout writes Latin. Code 40 is 2 after 38, so it
    // finds the d of the second row. The cast works because symbols of Latin signs equal their
    // character codes.
    for (const auto& [first, signs] : latinRows)
        if (isOtherScript && code >= first && code < first + signs.size())
            return keyOfSymbol(static_cast<xkb_keysym_t>(signs[code - first]), isKeypad);
    return Key::None;
}

/// That of the user, whatever a host makes of it for itself.
const char* findUserLocale() {
    // The C library looks in the same order, and takes an empty variable for one that is not set.
    for (const char* variable : {"LC_ALL", "LC_CTYPE", "LANG"})
        if (const char* locale = getenv(variable); locale && *locale)
            return locale;
    return "C";
}

xkb_compose_table* readComposeTable(xkb_context* context) {
    xkb_compose_table* table =
        xkb_compose_table_new_from_locale(context, findUserLocale(), XKB_COMPOSE_COMPILE_NO_FLAGS);
    // Locales without a table of their own still get the common one. If that fails too, the result
    // is null and keys type without accents.
    return table ? table : xkb_compose_table_new_from_locale(context, "C", XKB_COMPOSE_COMPILE_NO_FLAGS);
}

} // namespace

XKeyboard::XKeyboard(XConnection& connection)
    : _connection(connection), _context(xkb_context_new(XKB_CONTEXT_NO_FLAGS)) {
    // Has to come before the other calls about the keyboard, which need the extension.
    // handleEvent() takes a first event of 0 to mean that there is none.
    xkb_x11_setup_xkb_extension(connection, XKB_X11_MIN_MAJOR_XKB_VERSION, XKB_X11_MIN_MINOR_XKB_VERSION,
                                XKB_X11_SETUP_XKB_EXTENSION_NO_FLAGS, nullptr, nullptr, &_firstEvent, nullptr);
    _device = xkb_x11_get_core_keyboard_device_id(connection);
    readLayout();

    constexpr uint16_t events =
        XCB_XKB_EVENT_TYPE_NEW_KEYBOARD_NOTIFY | XCB_XKB_EVENT_TYPE_MAP_NOTIFY | XCB_XKB_EVENT_TYPE_STATE_NOTIFY;
    constexpr uint16_t parts = 0xFF;
    // All parts are asked for, since any change of the map leads to a full reading in
    // readLayout().
    xcb_xkb_select_events(connection, XCB_XKB_ID_USE_CORE_KBD, events, 0, events, parts, parts, nullptr);
    // A key that repeats goes down again and again, and up once.
    constexpr uint32_t repeats = XCB_XKB_PER_CLIENT_FLAG_DETECTABLE_AUTO_REPEAT;
    // translate() relies on this: a release between two repeats would take the key out of
    // _keysDown, and the next press would look like a new one. Nobody reads the reply, so it is
    // discarded.
    xcb_discard_reply(
        connection, xcb_xkb_per_client_flags(connection, XCB_XKB_ID_USE_CORE_KBD, repeats, repeats, 0, 0, 0).sequence);

    _composeTable = readComposeTable(_context);
    if (_composeTable)
        _compose = xkb_compose_state_new(_composeTable, XKB_COMPOSE_STATE_NO_FLAGS);
}

XKeyboard::~XKeyboard() {
    // These functions accept null, which is what members hold that were never filled.
    xkb_compose_state_unref(_compose);
    xkb_compose_table_unref(_composeTable);
    xkb_state_unref(_state);
    xkb_keymap_unref(_layout);
    xkb_context_unref(_context);
}

void XKeyboard::readLayout() {
    xkb_keymap* layout =
        _device < 0 ? nullptr
                    : xkb_x11_keymap_new_from_device(_context, _connection, _device, XKB_KEYMAP_COMPILE_NO_FLAGS);
    if (!layout) // a server without keyboards, as in tests
        layout = xkb_keymap_new_from_names(_context, nullptr, XKB_KEYMAP_COMPILE_NO_FLAGS);
    // The former layout and state stay in use when no new one can be had.
    if (!layout)
        return;
    // The new state is made before the old pair is given up, and always together with its layout:
    // a state is tied to the layout it was made for.
    xkb_state* state = _device < 0 ? nullptr : xkb_x11_state_new_from_device(layout, _connection, _device);
    xkb_state_unref(_state);
    xkb_keymap_unref(_layout);
    _layout = layout;
    // Without a device the state starts with no modifier pressed.
    _state = state ? state : xkb_state_new(layout);
}

bool XKeyboard::handleEvent(const xcb_generic_event_t& event) {
    // The highest bit only marks events that a program has sent, so it is left out of the
    // comparison.
    if (_firstEvent == 0 || (event.response_type & 0x7F) != _firstEvent)
        return false;
    // The extension has one event code for all its events and puts the kind in the second byte,
    // which is called pad0 here.
    if (event.pad0 != XCB_XKB_STATE_NOTIFY) {
        readLayout();
        return true;
    }
    const auto& change = reinterpret_cast<const xcb_xkb_state_notify_event_t&>(event);
    // The server's masks are the only source of this state. Keys must not be fed to it as well, or
    // modifiers would be counted twice.
    xkb_state_update_mask(_state, change.baseMods, change.latchedMods, change.lockedMods,
                          static_cast<xkb_layout_index_t>(change.baseGroup),
                          static_cast<xkb_layout_index_t>(change.latchedGroup), change.lockedGroup);
    return true;
}

// Works on the state in the event, that is, from just before the key. Bits of Caps Lock and of
// mouse buttons are dropped.
uint8_t XKeyboard::modifiersOf(uint16_t state) {
    return static_cast<uint8_t>(
        (state & XCB_MOD_MASK_CONTROL ? ControlModifier : 0) | (state & XCB_MOD_MASK_SHIFT ? ShiftModifier : 0) |
        (state & XCB_MOD_MASK_1 ? AltModifier : 0) | (state & XCB_MOD_MASK_2 ? NumLockModifier : 0));
}

// By what the key types without modifiers; on the keypad, NumLock decides. A digit that needs Shift, as on French
// keyboards, names its key as well, unless that has a sign by which commands are called.
Key XKeyboard::keyOf(xcb_keycode_t code, bool& isKeypad) const {
    const Key key = keyOfSymbol(xkb_state_key_get_one_sym(_state, code), isKeypad);
    // The state includes NumLock, so the same key is Keypad7 with it and Home without. The steps
    // below would lose that, as they look at fixed levels.
    if (isKeypad)
        return key;
    const xkb_layout_index_t group = xkb_state_key_get_layout(_state, code);
    // Greek and Hebrew keyboards have signs in the place of some letters.
    const Key latinKey = keyOfLatinSign(_layout, code, group);
    // In Greek, the key with alpha becomes Key::A. When the layout in use is Latin, another one
    // must not win: an American semicolon stays one even if a French layout, which has m there, is
    // also set.
    if (latinKey >= Key::A && latinKey <= Key::Z && !writesLatin(_layout, group))
        return latinKey;
    const Key plainKey = keyOfSymbol(findSymbol(_layout, code, group, 0), isKeypad);
    // On a French keyboard the ampersand's key types 1 with Shift and becomes Digit1, while the
    // key with minus and 6 remains Minus. An American 1 has no digit on its second level and is
    // found as the plain key.
    if (const xkb_keysym_t shifted = findSymbol(_layout, code, group, 1);
        isDigit(shifted) && plainKey != Key::Plus && plainKey != Key::Minus)
        return keyOfSymbol(shifted, isKeypad);
    if (plainKey != Key::None)
        return plainKey;
    // What the key means with the modifiers now pressed comes next to last, and its Latin sign
    // last.
    return key == Key::None ? latinKey : key;
}

// A key that is let go means what it meant when it went down, whatever else was pressed or let go meanwhile.
void XKeyboard::translate(const xcb_key_press_event_t& event, InputEvent& input) {
    if (!_state)
        return;
    if ((event.response_type & 0x7F) == XCB_KEY_RELEASE) {
        // Taking the entry out also makes the next press of this key a first one.
        if (const auto press = _keysDown.extract(event.detail)) {
            input.key = press.mapped().key;
            input.isKeypad = press.mapped().isKeypad;
            input.text = press.mapped().text;
        } else {
            // The press went elsewhere, so the key is worked out from the present state, and no
            // text is given.
            input.key = keyOf(event.detail, input.isKeypad);
        }
        return;
    }
    input.key = keyOf(event.detail, input.isKeypad);
    type(event, input);
    // An entry that exists is left as it is, so the release gets the meaning of the first press
    // even if a repeat came out differently. That nothing was inserted is what marks a repeat.
    input.isRepeat = !_keysDown.try_emplace(event.detail, Press{input.key, input.isKeypad, input.text}).second;
}

// The symbol's own text, unless it gets an accent: Control changes nothing in it.
void XKeyboard::type(const xcb_key_press_event_t& event, InputEvent& input) {
    const xkb_keysym_t symbol = xkb_state_key_get_one_sym(_state, event.detail);
    // Shift with Tab has a symbol of its own, and is to type a tab all the same.
    const std::u16string ownText = symbol == XKB_KEY_ISO_Left_Tab ? u"\t" : textOf(xkb_keysym_to_utf32(symbol));
    // Modifier keys are not accepted, so Shift may be pressed between an accent and its letter
    // without ending the sequence.
    if (_compose && xkb_compose_state_feed(_compose, symbol) == XKB_COMPOSE_FEED_ACCEPTED) {
        switch (xkb_compose_state_get_status(_compose)) {
        // The accent types nothing yet. Its symbol is kept because the library no longer gives it
        // away once the sequence is cancelled.
        case XKB_COMPOSE_COMPOSING: _accent = symbol; return;
        case XKB_COMPOSE_COMPOSED:
            input.text = textOf(_compose);
            xkb_compose_state_reset(_compose);
            return;
        case XKB_COMPOSE_CANCELLED: {
            // Called even when the sign is not used, because it also clears the cancelled
            // sequence.
            const std::u16string sign = takeSignOfAccent();
            const bool isCommand = modifiersOf(event.state) & (ControlModifier | AltModifier);
            // An acute accent followed by t types an apostrophe and t. Enter, whose character lies
            // below the space, and commands with Control or Alt get their own text without the
            // sign.
            input.text = !ownText.empty() && ownText[0] >= u' ' && !isCommand ? sign + ownText : ownText;
            return;
        }
        case XKB_COMPOSE_NOTHING: break;
        }
    }
    input.text = ownText;
}

// As in "don't" on a keyboard where the apostrophe is an accent.
std::u16string XKeyboard::takeSignOfAccent() {
    // Plays the accent again, followed by a space, which in the usual tables gives the sign alone.
    // The resets before and after keep this apart from what the user types.
    xkb_compose_state_reset(_compose);
    xkb_compose_state_feed(_compose, _accent);
    xkb_compose_state_feed(_compose, XKB_KEY_space);
    const bool isSign = xkb_compose_state_get_status(_compose) == XKB_COMPOSE_COMPOSED;
    const std::u16string sign = isSign ? textOf(_compose) : std::u16string();
    xkb_compose_state_reset(_compose);
    return sign;
}

bool XKeyboard::takesAccentBack(const xcb_key_press_event_t& event) {
    const bool isDown = (event.response_type & 0x7F) == XCB_KEY_PRESS;
    // Releases and other keys leave the sequence alone. Only while an accent is waiting does
    // Backspace belong to it.
    if (!isDown || !_state || xkb_state_key_get_one_sym(_state, event.detail) != XKB_KEY_BackSpace || !_compose ||
        xkb_compose_state_get_status(_compose) != XKB_COMPOSE_COMPOSING)
        return false;
    xkb_compose_state_reset(_compose);
    return true;
}

void XKeyboard::forgetReleasedKeys(const xcb_keymap_notify_event_t& event) {
    constexpr int firstCode = 8; // is in the first byte
    std::erase_if(_keysDown, [&](const auto& press) {
        const xcb_keycode_t code = press.first;
        // The event leaves out the byte for codes 0 to 7. Code 38 is therefore in byte 30 / 8 = 3,
        // at bit 38 % 8 = 6.
        return !(event.keys[(code - firstCode) / 8] & 1 << code % 8);
    });
}

bool XKeyboard::isKeyDown(Key key) const {
    // The server is asked, since _keysDown knows only of presses that reached us.
    const XReply<xcb_query_keymap_reply_t> reply(
        xcb_query_keymap_reply(_connection, xcb_query_keymap(_connection), nullptr));
    if (!reply || !_state)
        return false;
    // X has no codes below 8, but this map has a byte for them, unlike the one in the event: code
    // 38 is in byte 4. Several codes may mean one key, as both Shift keys do, and one that is down
    // suffices.
    for (int code = 8; code < 256; ++code) {
        bool isKeypad;
        if (reply->keys[code / 8] & 1 << code % 8 && keyOf(static_cast<xcb_keycode_t>(code), isKeypad) == key)
            return true;
    }
    return false;
}

} // namespace platform
