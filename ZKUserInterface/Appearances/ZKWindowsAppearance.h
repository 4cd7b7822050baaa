/*
 * Gives ZKAppearance a grey, bevelled look by overriding its fonts, colours, measures and drawing.
 * Callers come in through the public overrides, and the private helpers divide the drawing by
 * control or by element, such as a bevel or an arrow. The class declares no data members of its
 * own here, so what it answers does not depend on earlier drawing calls.
 */
#pragma once

#include "ZKUserInterface/Appearances/ZKAppearance.h"

#include <initializer_list>

/// The classic look of desktops: grey faces with bevelled edges. It is there before anybody has chosen another one.
class ZKWindowsAppearance : public ZKAppearance {
    // Goes together with ZK_DESCRIBE in the source file.
    ZK_OBJECT(ZKWindowsAppearance, ZKAppearance)
public:
    ZKString* getTitle() override;
    ZKString* getIdentifier() override;

    ZKFont* getSystemFont() override;
    // This one and the user font ask getSystemFont, which is virtual, so a subclass that overrides
    // that method changes all three.
    ZKFont* getSmallSystemFont() override { return getSystemFont(); }
    ZKFont* getUserFont() override { return getSystemFont(); }
    ZKFont* getFixedWidthFont() override;

    ZKColor* getDarkGrayColor() override;
    ZKColor* getLightGrayColor() override;
    ZKColor* getWindowBackgroundColor() override;
    ZKColor* getShadowColor() override;
    // Gives the same white for all arguments; neither the disabled nor the highlighted state shows
    // in it.
    ZKColor* getControlBackgroundColor(int32_t kind, bool isEnabled, bool isHighlighted) override;
    ZKColor* getControlWidgetColor(int32_t kind, bool isEnabled, bool isHighlighted) override;
    ZKColor* getTextColor(int32_t kind, bool isEnabled, bool isHighlighted) override;
    // Selection colours ignore isEnabled, so selected text looks the same in a disabled control.
    ZKColor* getSelectedTextBackgroundColor(int32_t kind, bool isEnabled) override;
    ZKColor* getSelectedTextColor(int32_t kind, bool isEnabled) override;
    ZKColor* getAlternateBackgroundColor() override;
    ZKColor* getFocusRingColor() override;
    ZKColor* getTextFieldBackgroundColor() override;
    ZKColor* getMenuTextColor() override;
    ZKColor* getMenuBackgroundColor() override;
    ZKColor* getMenuSelectedTextBackgroundColor() override;
    ZKColor* getHeaderBackgroundColor() override;

    void drawControl(ZKGraphicsContext* context, int32_t kind, ZKRect rect, int32_t style, int32_t state,
                     bool isEnabled, int32_t highlighted, bool isFocused) override;
    void drawPart(ZKGraphicsContext* context, int32_t kind, ZKRect rect, float value, float proportion, bool isEnabled,
                  int32_t highlighted, bool isFocused) override;
    // Styles it doesn't know draw nothing, and so do rectangles less than one pixel wide or high.
    void drawBorder(ZKGraphicsContext* context, int32_t style, ZKRect rect) override;
    void drawTitledBox(ZKGraphicsContext* context, int32_t style, ZKRect rect, ZKString* title) override;
    void drawWindowBackground(ZKGraphicsContext* context, ZKRect rect, ZKRect updateRect) override;
    void drawTextFieldBackground(ZKGraphicsContext* context, ZKRect rect) override;
    // Draws nothing unless isOn is true, so it can be called for rows without a mark.
    void drawCheckMark(ZKGraphicsContext* context, ZKRect rect, bool isEnabled, bool isOn, bool isHighlighted) override;

    ZKRect getContentRect(int32_t kind, ZKRect rect) override;
    // Adds 3 pixels on each side whatever the kind, because this look may paint outside a
    // control's frame.
    ZKRect getDrawingRect(int32_t kind, ZKRect rect) override;
    ZKRect getTitledBoxFrame(int32_t style, ZKRect rect, ZKString* title) override;
    // Two pixels higher than the inherited size, with the width unchanged.
    ZKSize getMenuItemSize(ZKString* title, ZKFont* font, bool hasCheckMarkColumn) override;
    // The content rectangle of a PullDownButton has its own numbers, so a change here does not
    // move it.
    float getBezelInset() override { return 4; }
    // Also settles the length of the buttons: getContentRect takes twice this width off a vertical
    // scroller's height, 32 pixels in all.
    float getVerticalScrollerWidth() override { return 16; }
    float getHorizontalScrollerHeight() override { return 16; }
    bool isStyledAppearance() override { return true; }

private:
    // Holds a plain pointer to its colour and so does not keep it alive; the colour has to outlast
    // the drawing.
    struct Line {
        ZKColor* color;
        ZKPoint from;
        ZKPoint to;
    };
    /// The border's upper edge leaves the gap out.
    void drawBorderWithGap(ZKGraphicsContext* context, int32_t style, ZKRect rect, ZKRect gap);
    void drawBevel(ZKGraphicsContext* context, int32_t style, ZKRect rect, int32_t state, bool isPressed);
    void fillCheckered(ZKGraphicsContext* context, ZKRect rect);
    void drawArrow(ZKGraphicsContext* context, int32_t direction, ZKPoint point, bool isEnabled);
    void drawCheckBox(ZKGraphicsContext* context, ZKRect rect, int32_t state, bool isEnabled, bool isPressed);
    void drawRadioButton(ZKGraphicsContext* context, ZKRect rect, int32_t state, bool isEnabled, bool isPressed);
    void drawTextFieldBody(ZKGraphicsContext* context, ZKRect rect, bool isEnabled);
    void drawFieldWithButton(ZKGraphicsContext* context, int32_t kind, ZKRect rect, bool isEnabled);
    void drawScroller(ZKGraphicsContext* context, ZKRect rect, bool isEnabled, int32_t highlighted);
    void drawScrollerButton(ZKGraphicsContext* context, int32_t kind, ZKRect rect, bool isEnabled, bool isPressed);
    void drawSliderGroove(ZKGraphicsContext* context, ZKRect rect);
    void drawCircularSlider(ZKGraphicsContext* context, ZKRect rect);
    void drawLevelMeter(ZKGraphicsContext* context, ZKRect rect, int32_t state);
    void drawSplitViewDivider(ZKGraphicsContext* context, ZKRect rect);
    void drawTab(ZKGraphicsContext* context, ZKRect rect, bool isSelected);
    void drawProgress(ZKGraphicsContext* context, ZKRect rect, float value);
    void drawSliderKnob(ZKGraphicsContext* context, int32_t kind, ZKRect rect, float value, bool isPlain);
};
