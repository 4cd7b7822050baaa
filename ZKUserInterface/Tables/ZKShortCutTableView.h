#pragma once

#include "ZKUserInterface/Tables/ZKOutlineView.h"

/// The table in which the user gives actions their keys. While it has the keyboard no menu reacts to any: they go to
/// the next responder, which records them.
class ZKShortCutTableView : public ZKOutlineView {
    ZK_OBJECT(ZKShortCutTableView, ZKOutlineView)
public:
    void handleEvent(ZKEvent* event) override;
    void becomeFirstResponder() override;
    bool resignFirstResponder() override;
};
