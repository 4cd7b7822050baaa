#pragma once

#include "ZKUserInterface/Controls/ZKTextField.h"

/// A cell with text that is edited as in a text field.
class ZKTableTextDataField : public ZKTextField {
    ZK_OBJECT(ZKTableTextDataField, ZKTextField)
public:
    virtual float getTextInset() { return 3; }

    ZKFont* getDrawingFont() override;
    void drawRect(ZKRect rect) override;
};
