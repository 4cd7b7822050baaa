/*
 * Opens the line to the X server, finds the screen and its scale, and wraps the requests that the
 * other code needs. Questions such as `atom`, `nameOf` and `property` wait for the server's
 * answer, while `setProperty` and `sendMessage` only put a request in the queue, which goes out
 * with a later flush or question. Nothing but `hasExtension` looks first whether the connection is
 * open, so callers have to.
 */
#include "Platform/UserInterface/linux/XConnection.h"

#include <algorithm>
#include <cstring>

namespace platform {

XConnection::XConnection() : _connection(xcb_connect(nullptr, &_screenNumber)) {
    // The screen stays null here, by which `isOpen` knows the failure. XCB gives an object even
    // then, and the destructor has to release it like a good one.
    if (xcb_connection_has_error(_connection))
        return;
    xcb_screen_iterator_t screens = xcb_setup_roots_iterator(xcb_get_setup(_connection));
    // Stops at the last screen, so that `data` points to a real one even if the number is too
    // high.
    for (int number = 0; number < _screenNumber && screens.rem > 1; ++number)
        xcb_screen_next(&screens);
    _screen = screens.data;
    _scale = findScale();
}

XConnection::~XConnection() { xcb_disconnect(_connection); }

// Desktops tell by the size of texts that everything is to be larger; 96 dots an inch are the usual one. Half as much
// again stays as it is: with whole dots there is nothing between once and twice. On a screen where songs would not find
// room any more, it is better to have all small.
ScreenScale XConnection::findScale() const {
    constexpr std::string_view name = "Xft.dpi:";
    constexpr double usualDensity = 96;
    constexpr double smallestWidth = 1024;
    constexpr double smallestHeight = 700;
    constexpr double mostDotsPerPixel = 4;
    // The resources hang on the first screen's root, whichever screen this connection uses.
    const xcb_window_t firstRoot = xcb_setup_roots_iterator(xcb_get_setup(_connection)).data->root;
    const Property resources = property(firstRoot, XCB_ATOM_RESOURCE_MANAGER);
    // With a line feed in front, the first line is found like the others, and the name matches
    // only where a line begins.
    const std::string text =
        '\n' + std::string(reinterpret_cast<const char*>(resources.bytes.data()), resources.bytes.size());
    const size_t place = text.find('\n' + std::string(name));
    if (place == std::string::npos)
        return {};
    const double density = std::atof(text.c_str() + place + 1 + name.size());
    const double dotsWithRoom = std::min(
        {mostDotsPerPixel, _screen->width_in_pixels / smallestWidth, _screen->height_in_pixels / smallestHeight});
    // The quarter moves the step to 1.75 times the usual density: 144 dots give 1.75 and so 1, 168
    // give 2. With 192 dots, a screen of 3840 by 2160 has room for 3.08 and gets 2, but one of
    // 1920 by 1080 has room for 1.54 and stays at 1. A number that can't be read counts as 0 and
    // gives 1.
    return {static_cast<int>(std::max(1.0, std::min(density / usualDensity + 0.25, dotsWithRoom)))};
}

bool XConnection::hasExtension(xcb_extension_t& extension) const {
    const xcb_query_extension_reply_t* reply = isOpen() ? xcb_get_extension_data(_connection, &extension) : nullptr;
    return reply && reply->present;
}

const xcb_visualtype_t* XConnection::colors() const {
    for (auto depth = xcb_screen_allowed_depths_iterator(_screen); depth.rem; xcb_depth_next(&depth))
        for (auto visual = xcb_depth_visuals_iterator(depth.data); visual.rem; xcb_visualtype_next(&visual))
            if (visual.data->visual_id == _screen->root_visual)
                return visual.data->_class == XCB_VISUAL_CLASS_TRUE_COLOR ? visual.data : nullptr;
    return nullptr;
}

xcb_atom_t XConnection::atom(std::string_view name) {
    const auto [place, isNew] = _atoms.try_emplace(std::string(name), noAtom);
    // Only the first question for a name goes to the server, which makes the atom if it doesn't
    // exist yet.
    if (isNew) {
        const auto cookie = xcb_intern_atom(_connection, false, static_cast<uint16_t>(name.size()), name.data());
        const XReply<xcb_intern_atom_reply_t> reply(xcb_intern_atom_reply(_connection, cookie, nullptr));
        if (reply)
            place->second = reply->atom;
    }
    return place->second;
}

std::string XConnection::nameOf(xcb_atom_t atom) {
    const XReply<xcb_get_atom_name_reply_t> reply(
        xcb_get_atom_name_reply(_connection, xcb_get_atom_name(_connection, atom), nullptr));
    if (!reply)
        return {};
    return {xcb_get_atom_name_name(reply.get()), static_cast<size_t>(xcb_get_atom_name_name_length(reply.get()))};
}

XConnection::Property XConnection::property(xcb_window_t window, xcb_atom_t name, bool isTakenAway) const {
    constexpr uint32_t wordsAtOnce = 1 << 16;
    Property property;
    // The offset counts words of four bytes, so a piece has up to 262144 bytes. A property of
    // 600000 bytes comes in three, from the offsets 0, 65536 and 131072. Taking away may be asked
    // for with each piece, as the server deletes the property only when nothing is left after it.
    for (uint32_t offset = 0;;) {
        const auto cookie = xcb_get_property(_connection, isTakenAway, window, name, XCB_ATOM_ANY, offset, wordsAtOnce);
        const XReply<xcb_get_property_reply_t> reply(xcb_get_property_reply(_connection, cookie, nullptr));
        if (!reply || reply->type == noAtom)
            return property;
        property.type = reply->type;
        const auto* bytes = static_cast<const std::byte*>(xcb_get_property_value(reply.get()));
        property.bytes.insert(property.bytes.end(), bytes, bytes + xcb_get_property_value_length(reply.get()));
        if (reply->bytes_after == 0)
            return property;
        offset += wordsAtOnce;
    }
}

void XConnection::setProperty(xcb_window_t window, xcb_atom_t name, xcb_atom_t type,
                              std::span<const uint32_t> values) const {
    // The length counts values of 32 bits, not bytes.
    xcb_change_property(_connection, XCB_PROP_MODE_REPLACE, window, name, type, 32,
                        static_cast<uint32_t>(values.size()), values.data());
}

void XConnection::setProperty(xcb_window_t window, xcb_atom_t name, xcb_atom_t type, std::string_view text) const {
    xcb_change_property(_connection, XCB_PROP_MODE_REPLACE, window, name, type, 8, static_cast<uint32_t>(text.size()),
                        text.data());
}

void XConnection::sendMessage(xcb_window_t destination, xcb_window_t about, xcb_atom_t type,
                              const uint32_t (&values)[5], uint32_t eventMask) const {
    xcb_client_message_event_t message{};
    message.response_type = XCB_CLIENT_MESSAGE;
    message.format = 32;
    message.window = about;
    message.type = type;
    std::memcpy(message.data.data32, values, sizeof(values));
    xcb_send_event(_connection, false, destination, eventMask, reinterpret_cast<const char*>(&message));
}

} // namespace platform
