#pragma once

#include "ZKUserInterface/Controls/ZKControl.h"

/// A cell with text. Like every cell it draws neither background nor selection: that is up to the table.
class ZKTableDataField : public ZKControl {
    ZK_OBJECT(ZKTableDataField, ZKControl)
public:
    ZKTableDataField() { setIsSmall(true); }

    /// From the edges to the text.
    virtual float getTextInset() { return 3; }
    ZKFormatter* getFormatter() const { return _formatter; }
    void setFormatter(ZKFormatter* formatter) { _formatter = formatter; }

    void setObjectValue(ZKObject* object) override;
    ZKObject* getObjectValue() override;
    ZKString* getStringValue() override;
    ZKFont* getDrawingFont() override;
    ZKSize getMinimumSize() override;
    void drawRect(ZKRect rect) override;

private:
    ZKRef<ZKFormatter> _formatter;
    ZKRef<ZKNumber> _number; ///< shown in place of a title
};
