#pragma once

#include "Platform/UserInterface/ScreenScale.h"

#include <xcb/xcb.h>

#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

namespace platform {

inline constexpr xcb_window_t noWindow = 0;
inline constexpr xcb_atom_t noAtom = 0;
inline constexpr xcb_cursor_t noCursor = 0;
/// In what is told of the pointer. The others are the wheel, or go through pages.
inline constexpr uint16_t heldButtons =
    XCB_KEY_BUT_MASK_BUTTON_1 | XCB_KEY_BUT_MASK_BUTTON_2 | XCB_KEY_BUT_MASK_BUTTON_3;

struct Freed {
    void operator()(void* memory) const { std::free(memory); }
};

/// What the X server sends is freed by whoever receives it.
template <class T>
using XReply = std::unique_ptr<T, Freed>;

/// The line to the X server, and the names that both sides have numbers for.
class XConnection {
public:
    XConnection();
    ~XConnection();
    XConnection(const XConnection&) = delete;
    XConnection& operator=(const XConnection&) = delete;

    bool isOpen() const { return _screen != nullptr && xcb_connection_has_error(_connection) == 0; }
    operator xcb_connection_t*() const { return _connection; }
    /// Remote desktops lack some. Asking for what isn't there ends the connection.
    bool hasExtension(xcb_extension_t& extension) const;
    const xcb_screen_t& screen() const { return *_screen; }
    /// How the root window's pixels hold their colours; null where they are numbers of a palette.
    const xcb_visualtype_t* colors() const;
    xcb_window_t root() const { return _screen->root; }
    /// As the user had set it for all programs when this one began.
    const ScreenScale& scale() const { return _scale; }

    xcb_atom_t atom(std::string_view name);
    std::string nameOf(xcb_atom_t atom);

    struct Property {
        xcb_atom_t type = noAtom;
        std::vector<std::byte> bytes;

        std::span<const uint32_t> numbers() const {
            return {reinterpret_cast<const uint32_t*>(bytes.data()), bytes.size() / sizeof(uint32_t)};
        }
    };
    /// Empty when the window has none.
    Property property(xcb_window_t window, xcb_atom_t name, bool isTakenAway = false) const;
    void setProperty(xcb_window_t window, xcb_atom_t name, xcb_atom_t type, std::span<const uint32_t> values) const;
    void setProperty(xcb_window_t window, xcb_atom_t name, xcb_atom_t type, std::string_view text) const;

    void sendMessage(xcb_window_t destination, xcb_window_t about, xcb_atom_t type, const uint32_t (&values)[5],
                     uint32_t eventMask = 0) const;
    /// An event that it takes as if the server had sent it.
    template <class Event>
    void sendToWindowManager(const Event& event) const {
        char message[32] = {};
        static_assert(sizeof event <= sizeof message);
        std::memcpy(message, &event, sizeof event);
        xcb_send_event(_connection, false, root(),
                       XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY, message);
    }

private:
    ScreenScale findScale() const;

    int _screenNumber = 0; // set by the connection, and therefore before it
    xcb_connection_t* _connection;
    const xcb_screen_t* _screen = nullptr;
    ScreenScale _scale;
    std::unordered_map<std::string, xcb_atom_t> _atoms;
};

} // namespace platform
