#pragma once

#include "ZKUserInterface/Controls/ZKPullDownButton.h"

/// A cell with a menu of commands.
class ZKTablePullDownDataField : public ZKPullDownButton {
    ZK_OBJECT(ZKTablePullDownDataField, ZKPullDownButton)
public:
    virtual float getTextInset() { return 3; }

    ZKFont* getDrawingFont() override;
    void drawRect(ZKRect rect) override;
};
