#pragma once

#include "Platform/UserInterface/Input.h"
#include "Platform/UserInterface/linux/XConnection.h"

#include <map>

struct xkb_context;
struct xkb_keymap;
struct xkb_state;
struct xkb_compose_table;
struct xkb_compose_state;

namespace platform {

/// Tells what keys mean with the layout that is set, dead keys included.
class XKeyboard {
public:
    explicit XKeyboard(XConnection& connection);
    ~XKeyboard();
    XKeyboard(const XKeyboard&) = delete;
    XKeyboard& operator=(const XKeyboard&) = delete;

    /// Fills in the key, its text and whether it repeats.
    void translate(const xcb_key_press_event_t& event, InputEvent& input);
    /// Whether the key deletes an accent that has no letter yet. Then it means nothing else, also not to a host.
    bool takesAccentBack(const xcb_key_press_event_t& event);
    /// Another program may have had the keyboard as they were let go. They would only seem to repeat when they are
    /// pressed next.
    void forgetReleasedKeys(const xcb_keymap_notify_event_t& event);
    static uint8_t modifiersOf(uint16_t state);
    bool isKeyDown(Key key) const;

    /// True when the event was the keyboard's own, such as a change of layout.
    bool handleEvent(const xcb_generic_event_t& event);

private:
    /// What a key meant when it went down.
    struct Press {
        Key key = Key::None;
        bool isKeypad = false;
        std::u16string text;
    };

    void readLayout();
    Key keyOf(xcb_keycode_t code, bool& isKeypad) const;
    /// Fills in the text of a key that goes down.
    void type(const xcb_key_press_event_t& event, InputEvent& input);
    /// Of the last one, which got no letter.
    std::u16string takeSignOfAccent();

    XConnection& _connection;
    xkb_context* _context;
    xkb_keymap* _layout = nullptr;
    xkb_state* _state = nullptr;
    xkb_compose_table* _composeTable = nullptr;
    xkb_compose_state* _compose = nullptr;
    uint32_t _accent = 0; ///< the symbol of its key
    int32_t _device = -1;
    uint8_t _firstEvent = 0;
    std::map<xcb_keycode_t, Press> _keysDown;
};

} // namespace platform
