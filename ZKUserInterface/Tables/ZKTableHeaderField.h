#pragma once

#include "ZKUserInterface/Controls/ZKControl.h"

/// The title of a column, as the table's header draws it. Its value is 1 for a selected column.
class ZKTableHeaderField : public ZKControl {
    ZK_OBJECT(ZKTableHeaderField, ZKControl)
public:
    ZKTableHeaderField() { setIsSmall(true); }

    void drawRect(ZKRect rect) override;
};
