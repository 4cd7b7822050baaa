/*
 * Draws a check box as a table cell and follows the pointer while the button is held. The integer
 * value says whether the box is checked, and the pressed look is kept apart from it, so dragging
 * out and back in changes only the look. A release turns the value over and sends the action only
 * if the box is still pressed.
 */
#include "ZKUserInterface/Tables/ZKTableBoolDataField.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Tables/ZKTableCellDrawing.h"

ZK_DESCRIBE(ZKTableBoolDataField);

// A row without a value is not checked, whatever the row before it was.
void ZKTableBoolDataField::setObjectValue(ZKObject* object) {
    auto* number = ZKCast<ZKNumber>(object);
    setIntValue(number ? number->getIntValue() : 0);
}

ZKObject* ZKTableBoolDataField::getObjectValue() { return ZKNumber::createWithInt(getIntValue()); }

ZKFont* ZKTableBoolDataField::getDrawingFont() { return ZKGetTableCellFont(this); }

void ZKTableBoolDataField::drawRect(ZKRect) {
    getAppearance()->drawControl(ZKGraphicsContext::getCurrentContext(), ZKAppearance::SwitchButton, getBounds(), 4,
                                 getIntValue(), getIsEnabled(), _isBoxPressed, false);
}

void ZKTableBoolDataField::press(bool isPressed) {
    // A drag calls this for each move of the pointer, so only a real change causes a redraw.
    if (std::exchange(_isBoxPressed, isPressed) != isPressed)
        setNeedsDisplay();
}

void ZKTableBoolDataField::mouseDown(ZKPoint, int32_t, int32_t) { press(true); }

void ZKTableBoolDataField::mouseDragged(ZKPoint point, ZKPoint, int32_t) { press(ZKPointInRect(point, getBounds())); }

void ZKTableBoolDataField::mouseUp(ZKPoint, int32_t) {
    const ZKRef<ZKControl> self = this; // the action may remove it
    if (_isBoxPressed) {
        // Zero becomes 1 and any other value becomes 0. This comes before the action, which can
        // then read the new value.
        setIntValue(getIntValue() == 0);
        sendAction();
    }
    press(false);
}
