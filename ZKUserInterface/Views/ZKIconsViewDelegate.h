#pragma once

#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <cstdint>

/// Decides what is dragged out of an icons view and what may be dropped on it. The index of a drop is always 0.
class ZKIconsViewDelegate {
public:
    virtual ~ZKIconsViewDelegate() = default;

    /// The pasteboard is empty. True begins the drag.
    virtual bool writeItemToPasteboard(ZKIconsView* iconsView, ZKPasteboard* pasteboard, int32_t index) {
        return false;
    }
    /// Answers the operation that a drop would do (see ZKDraggingInfo), 0 for none.
    virtual int32_t validateDrop(ZKIconsView* iconsView, ZKPasteboard* pasteboard, int32_t index) { return 0; }
    virtual bool acceptDrop(ZKIconsView* iconsView, ZKPasteboard* pasteboard, int32_t index) { return false; }
};
