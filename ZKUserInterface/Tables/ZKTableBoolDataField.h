/*
 * Declares a check box cell that tracks the mouse itself and keeps its pressed look apart from its
 * value.
 */
#pragma once

#include "ZKUserInterface/Controls/ZKControl.h"

/// A cell with a check box.
class ZKTableBoolDataField : public ZKControl {
    ZK_OBJECT(ZKTableBoolDataField, ZKControl)
public:
    void setObjectValue(ZKObject* object) override;
    ZKObject* getObjectValue() override;
    ZKFont* getDrawingFont() override;
    ZKSize getMinimumSize() override { return {12, 12}; }
    void drawRect(ZKRect rect) override;

    bool tracksMouse() override { return true; }
    void mouseDown(ZKPoint point, int32_t flags, int32_t clickCount) override;
    void mouseDragged(ZKPoint point, ZKPoint previousPoint, int32_t flags) override;
    void mouseUp(ZKPoint point, int32_t flags) override;

private:
    void press(bool isPressed);

    // True from the press to the release, except while the pointer is dragged outside; mouseUp
    // reads it to tell whether the click counts.
    bool _isBoxPressed = false;
};
