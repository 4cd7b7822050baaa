/*
 * Adapts a combo box for use as a cell: fixed text inset, own font and drawing, and an arrow flag
 * that starts on.
 */
#pragma once

#include "ZKUserInterface/Controls/ZKComboBox.h"

/// A cell with a combo box.
class ZKComboBoxDataField : public ZKComboBox {
    ZK_OBJECT(ZKComboBoxDataField, ZKComboBox)
public:
    virtual float getTextInset() { return 3; }
    void setShowsArrow(bool showsArrow) { _showsArrow = showsArrow; }

    ZKFont* getDrawingFont() override;
    void drawRect(ZKRect rect) override;

private:
    bool _showsArrow = true;
};
