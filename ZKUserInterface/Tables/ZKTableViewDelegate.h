#pragma once

#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <cstdint>

/// Has a say in what a table looks like and lets the user do.
class ZKTableViewDelegate {
public:
    virtual ~ZKTableViewDelegate() = default;

    /// Puts the selected rows on the pasteboard, for a drag that is about to begin. False stops it.
    virtual bool writeRowsToPasteboard(ZKTableView* tableView, ZKPasteboard* pasteboard) { return false; }
    virtual void willDisplayCell(ZKTableView* tableView, int32_t row, ZKTableColumn* column, ZKControl* cell) {}
    /// Answers the operation that a drop before that row would do (see ZKDraggingInfo), 0 for none.
    virtual int32_t validateDrop(ZKTableView* tableView, ZKPasteboard* pasteboard, int32_t row) { return 0; }
    virtual bool acceptDrop(ZKTableView* tableView, ZKPasteboard* pasteboard, int32_t row) { return false; }
    virtual bool shouldEditCell(ZKTableView* tableView, int32_t row, ZKTableColumn* column) { return true; }
    /// Whether a click or a key goes to the control in a cell.
    virtual bool shouldTrackCell(ZKTableView* tableView, int32_t row, ZKTableColumn* column) { return true; }
    virtual void selectionDidChange(ZKTableView* tableView) {}
    virtual ZKColor* getBackgroundColor(ZKTableView* tableView, int32_t row, ZKTableColumn* column) { return nullptr; }
    virtual ZKColor* getTextColor(ZKTableView* tableView, int32_t row, ZKTableColumn* column) { return nullptr; }
    /// The row is -1 where there is none.
    virtual ZKMenu* getMenuForRow(ZKTableView* tableView, int32_t row) { return nullptr; }
};
