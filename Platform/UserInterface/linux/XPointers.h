#pragma once

#include "Platform/UserInterface/WindowSystem.h"
#include "Platform/UserInterface/linux/XConnection.h"

#include <map>

struct xcb_cursor_context_t;

namespace platform {

/// The pointer's shapes, from the desktop's theme.
class XPointers {
public:
    explicit XPointers(XConnection& connection);
    ~XPointers();
    XPointers(const XPointers&) = delete;
    XPointers& operator=(const XPointers&) = delete;

    xcb_cursor_t find(PointerShape shape);
    /// Good until the next call.
    xcb_cursor_t make(const Surface& image, PixelPoint hotSpot);
    /// Whether the pointer that is seen now is the one for texts, whoever has chosen it.
    bool isTextShown() const;

private:
    xcb_cursor_t load(PointerShape shape);

    XConnection& _connection;
    xcb_cursor_context_t* _theme = nullptr;
    std::map<PointerShape, xcb_cursor_t> _shapes;
    xcb_cursor_t _ownShape = noCursor;
};

} // namespace platform
