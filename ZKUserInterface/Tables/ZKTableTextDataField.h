#pragma once

#include "ZKUserInterface/Controls/ZKTextField.h"

/// A cell with text. Its table lets the user edit it.
class ZKTableTextDataField : public ZKTextField {
    ZK_OBJECT(ZKTableTextDataField, ZKTextField)
public:
    virtual float getTextInset() { return 3; }

    ZKFont* getDrawingFont() override;
    void drawRect(ZKRect rect) override;

protected:
    /// One click selects the row, where keys go on to work.
    void editAfterClick() override {}
};
