#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/Graphics/ZKColor.h"

/// The colours of the flat look, by what they are for.
struct ZKFlatColors {
    ZKRef<ZKColor> ground;  ///< lists and fields, and text on the accent
    ZKRef<ZKColor> panel;   ///< what controls stand on
    ZKRef<ZKColor> raised;  ///< buttons
    ZKRef<ZKColor> pressed; ///< the same under the mouse button
    ZKRef<ZKColor> line;    ///< hairlines, and the outline of what is disabled
    ZKRef<ZKColor> track;   ///< what knobs move on
    ZKRef<ZKColor> edge;    ///< outline of fields, menus and sheets
    ZKRef<ZKColor> ink;     ///< text and knobs
    ZKRef<ZKColor> ink2;    ///< labels and arrows
    ZKRef<ZKColor> ink3;    ///< disabled text
    ZKRef<ZKColor> accent;  ///< selected, focused, held, sounding
    ZKRef<ZKColor> mute;    ///< selected in a table without focus
    ZKRef<ZKColor> deep;    ///< on, and can't be changed now
    ZKRef<ZKColor> warn;
};

/// One control in one state, as the flat appearance draws it.
struct ZKFlatControl {
    const ZKFlatColors& colors;
    ZKGraphicsContext* context;
    ZKRect rect;
    int32_t state = 0;
    bool isEnabled = true;
    bool isPressed = false;
    bool isFocused = false;

    void drawButton(bool isDefault) const;
    void drawPopUpArrows() const;
    void drawPullDownArrow() const;
    /// One of the two beside a field.
    void drawStepper(bool isUp) const;
    /// Its outline lies outside the rectangle.
    void drawField() const;
    void drawComboBoxArrow() const;
    void drawCheckBox() const;
    void drawRadioButton() const;
    void drawTriangle() const;
    void drawTab() const;
    void drawHeaderField() const;
    void drawDivider() const;
    /// What is dragged to make a column wider.
    void drawGrip() const;

    void drawSliderTrack() const;
    void drawSliderCap(ZKRect cap) const;
    void drawDial() const;
    void drawDialValue(float startAngle, float endAngle, float valueAngle) const;
    void drawScrollerKnob(ZKRect knob) const;
    void drawProgress(float value) const;
    void drawLevel(ZKRect level, ZKRect peak) const;

private:
    bool isLying() const { return rect.width > rect.height; }
    ZKPoint getMiddle() const { return {rect.x + rect.width / 2, rect.y + rect.height / 2}; }
    void fill(ZKColor* color, ZKRect area, float radius = 0) const;
    void outline(ZKColor* color, ZKRect area, float radius) const;
    ZKRect drawMarkBox(float radius) const;
    ZKColor* getMarkColor() const;
    ZKColor* getArrowColor() const;
};
