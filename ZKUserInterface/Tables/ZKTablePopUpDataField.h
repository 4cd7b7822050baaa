#pragma once

#include "ZKUserInterface/Controls/ZKPopUpButton.h"

/// A cell whose value is chosen from a menu.
class ZKTablePopUpDataField : public ZKPopUpButton {
    ZK_OBJECT(ZKTablePopUpDataField, ZKPopUpButton)
public:
    void setShowsArrows(bool shows) { _showsArrows = shows; }
    virtual float getTextInset() { return 3; }

    ZKFont* getDrawingFont() override;
    void drawRect(ZKRect rect) override;

private:
    bool _showsArrows = true;
};
