/*
 * Declares an appearance that answers requests for drawing, colours and measures from one small
 * palette instead of from images of controls. descriptionDidChange fills the palette, and the
 * getters and drawing methods read it, so it has to run before them. Drawing a control leaves its
 * state behind for the title that follows, which makes the order of these calls part of the
 * contract.
 */
#pragma once

#include "ZKUserInterface/Appearances/ZKBitmapAppearance.h"
#include "ZKUserInterface/Appearances/ZKFlatControl.h"

/// The look of the instrument: surfaces of one colour, whole pixels, and one accent for what is selected, focused, held
/// or sounding. It draws from the colours of its description; images are there for what is no control.
class ZKFlatAppearance : public ZKBitmapAppearance {
    ZK_OBJECT(ZKFlatAppearance, ZKBitmapAppearance)
public:
    ZKColor* getTextColor(int32_t kind, bool isEnabled, bool isHighlighted) override;
    ZKColor* getInactiveSelectedTextBackgroundColor(int32_t kind, bool isEnabled) override;
    ZKColor* getFocusRingColor() override { return _colors.accent; }
    ZKColor* getTextFieldBackgroundColor() override { return _colors.panel; }
    ZKColor* getMenuSelectedTextBackgroundColor() override { return _colors.accent; }
    // The ground colour, because drawToolTipBackground fills the tip with ink.
    ZKColor* getToolTipTextColor() override { return _colors.ground; }

    void drawControl(ZKGraphicsContext* context, int32_t kind, ZKRect rect, int32_t style, int32_t state,
                     bool isEnabled, int32_t highlighted, bool isFocused) override;
    void drawPart(ZKGraphicsContext* context, int32_t kind, ZKRect rect, float value, float proportion, bool isEnabled,
                  int32_t highlighted, bool isFocused) override;
    void drawTitle(ZKGraphicsContext* context, int32_t kind, ZKRect rect, ZKString* title, ZKFont* font,
                   int32_t alignment, bool isEnabled, bool isPressed, int32_t position) override;
    void drawBorder(ZKGraphicsContext* context, int32_t style, ZKRect rect) override;
    void drawTitledBox(ZKGraphicsContext* context, int32_t style, ZKRect rect, ZKString* title) override;
    void drawTextFieldBackground(ZKGraphicsContext* context, ZKRect rect) override;
    void drawToolTipBackground(ZKGraphicsContext* context, ZKRect rect) override;
    void drawDraggingDestinationIndicator(ZKGraphicsContext* context, ZKRect rect) override;
    void drawCheckMark(ZKGraphicsContext* context, ZKRect rect, bool isEnabled, bool isOn, bool isHighlighted) override;
    // Makes a new picture in one colour from the image at each call, and centres what is visible
    // of it on the button. Tools with variants get a small corner as well.
    void drawToolImage(ZKGraphicsContext* context, ZKRect button, ZKImage* image, bool isEnabled, bool isSelected,
                       bool hasVariants) override;
    void drawMenuItem(ZKGraphicsContext* context, ZKRect rect, ZKString* title, ZKFont* font, int32_t alignment,
                      bool hasSubmenu, bool isEnabled, bool isHighlighted, bool isChecked, bool hasCheckMarkColumn,
                      int32_t submenuDirection) override;

    ZKRect getContentRect(int32_t kind, ZKRect rect) override;
    ZKRect getKnobRect(int32_t kind, ZKRect rect, float value, float proportion) override;
    // Larger than the control for text fields and combo boxes, whose outline lies outside their
    // rectangle.
    ZKRect getDrawingRect(int32_t kind, ZKRect rect) override;
    ZKSize getMenuItemSize(ZKString* title, ZKFont* font, bool hasCheckMarkColumn) override;
    int32_t getTitleAlignment(int32_t kind) override;
    ZKSize getControlContentInset(int32_t kind) override;
    ZKImage* getAlertBadgeImage() override;
    ZKFont* getOwnFontWithHeight(float height) override;
    bool isFlat() override { return true; }

protected:
    void descriptionDidChange() override;

private:
    // Reads the state of the control drawn last, so it is right just for the title of that
    // control.
    ZKColor* getTitleColorOfKind(int32_t kind, bool isEnabled, bool isPressed);

    // Replaced as a whole by descriptionDidChange; a name without a colour is black there.
    ZKFlatColors _colors;
    // Null until it is first asked for, and again after the colours change.
    ZKRef<ZKImage> _alertBadge;
    /// Titles are drawn right after their controls, and are not told whether these are on.
    int32_t _stateOfLastControl = Off;
};
