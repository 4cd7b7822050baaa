/*
 * Paints the surfaces, marks and moving parts of single controls with plain fills and thin
 * outlines. What a method draws follows from the palette, rectangle, state and flags held by the
 * object, and the methods change none of these. They do change the context: the colour set last
 * stays set, so a step that draws after a helper sets its own colour again. Shapes are painted
 * from back to front, and places are mostly rounded down to whole pixels to keep edges sharp.
 */
#include "ZKUserInterface/Appearances/ZKFlatControl.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKShapes.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr float corner = 2;

} // namespace

void ZKFlatControl::fill(ZKColor* color, ZKRect area, float radius) const {
    // The colour stays set on the context afterwards. Without a radius the area is filled as a
    // plain rectangle.
    context->setColor(color);
    if (radius > 0)
        ZKFillRoundedRect(context, area, radius);
    else
        context->fillRect(area);
}

void ZKFlatControl::outline(ZKColor* color, ZKRect area, float radius) const {
    context->setColor(color);
    ZKStrokeRoundedRect(context, area, radius);
}

// -- Buttons

void ZKFlatControl::drawButton(bool isDefault) const {
    const bool isOn = state == ZKAppearance::On;
    // Pressed wins over on. A disabled button that is off gets no surface at all, just the outline
    // below.
    if (isEnabled)
        fill(isPressed ? colors.pressed : isOn ? colors.accent : colors.raised, rect, corner);
    else if (isOn)
        fill(colors.deep, rect, corner);
    // At most one outline is drawn, and focus goes first. A button that is on needs no other, as
    // its fill already shows its edge.
    if (isFocused)
        outline(colors.accent, rect, corner);
    else if (!isEnabled && !isOn)
        outline(colors.line, rect, corner);
    else if (isDefault && !isOn)
        outline(colors.edge, rect, corner);
}

ZKColor* ZKFlatControl::getArrowColor() const {
    // Follows the fill of drawButton: the arrow takes the ground colour just where it lies on the
    // accent.
    const bool isFilled = state == ZKAppearance::On && !isPressed;
    return !isEnabled ? colors.ink3 : isFilled ? colors.ground : colors.ink2;
}

void ZKFlatControl::drawPopUpArrows() const {
    const ZKPoint middle{rect.x + rect.width - 7, getMiddle().y};
    context->setColor(getArrowColor());
    ZKFillChevron(context, {middle.x, middle.y - 1.5f}, false);
    ZKFillChevron(context, {middle.x, middle.y + 1.5f}, true);
}

void ZKFlatControl::drawPullDownArrow() const {
    constexpr float narrow = 20;                               // no room for a title beside the arrow
    // A button of 16 by 30 is higher than 24, so its arrow goes to 6 above the bottom. One of 16
    // by 20 keeps it near the middle.
    const bool hasRoomAbove = rect.height > 1.5f * rect.width; // what it says stands there
    context->setColor(getArrowColor());
    ZKFillChevron(context,
                  {rect.width < narrow ? getMiddle().x : rect.x + rect.width - 7,
                   hasRoomAbove ? rect.y + rect.height - 6 : getMiddle().y - 1},
                  true);
}

void ZKFlatControl::drawStepper(bool isUp) const {
    drawButton(false);
    context->setColor(getArrowColor());
    // The last argument is true for a chevron that points down, hence the negation.
    ZKFillChevron(context, {getMiddle().x, getMiddle().y + (isUp ? 1 : -1)}, !isUp);
}

void ZKFlatControl::drawField() const {
    // The field reaches one pixel beyond its rectangle; ZKFlatAppearance::getDrawingRect allows
    // for that.
    const ZKRect area = ZKGrowRect(rect, 1);
    fill(isEnabled ? colors.ground : colors.panel, area, corner);
    outline(isFocused ? colors.accent : isEnabled ? colors.edge : colors.line, area, corner);
}

void ZKFlatControl::drawComboBoxArrow() const {
    context->setColor(getArrowColor());
    ZKFillChevron(context, {rect.x + rect.width - 9.5f, getMiddle().y - 1}, true);
}

// -- Check boxes and their like

ZKRect ZKFlatControl::drawMarkBox(float radius) const {
    constexpr float size = 12;
    // Returned to the callers, which place their marks relative to it. In a height of 17 it starts
    // 2 from the top.
    const ZKRect box{rect.x, rect.y + std::floor((rect.height - size) / 2), size, size};
    // Mixed counts as filled, just like on. A pressed or disabled box is never filled with the
    // accent, and so gets an outline.
    const bool isFilled = isEnabled && !isPressed && state != ZKAppearance::Off;
    fill(isFilled     ? colors.accent
         : !isEnabled ? colors.panel
         : isPressed  ? colors.pressed
                      : colors.ground,
         box, radius);
    if (!isFilled)
        outline(!isEnabled ? colors.line : isPressed ? colors.ink2 : colors.edge, box, radius);
    // The ring lies 2 outside the box, and its radius grows by the same 2 to keep the distance
    // even at the corners.
    if (isFocused)
        outline(colors.accent, ZKGrowRect(box, 2), radius + 2);
    return box;
}

ZKColor* ZKFlatControl::getMarkColor() const {
    // Goes with the fill of drawMarkBox: ground on the accent, ink on the pressed surface.
    return !isEnabled ? colors.ink3 : isPressed ? colors.ink : colors.ground;
}

void ZKFlatControl::drawCheckBox() const {
    const ZKRect box = drawMarkBox(corner);
    // drawMarkBox leaves its own colours on the context, so the colour of the mark has to be set
    // after it.
    context->setColor(getMarkColor());
    if (state == ZKAppearance::On)
        ZKFillCheckMark(context, {box.x, box.y});
    else if (state == ZKAppearance::Mixed)
        context->fillRect({box.x + 3, box.y + 5, 6, 2});
}

void ZKFlatControl::drawRadioButton() const {
    // A radius of 6 makes a circle of the box, which is 12 wide.
    const ZKRect box = drawMarkBox(6);
    context->setColor(getMarkColor());
    if (state == ZKAppearance::On)
        context->fillCircle({box.x + 6, box.y + 6}, 2.5f);
    else if (state == ZKAppearance::Mixed)
        context->fillRect({box.x + 3, box.y + 5, 6, 2});
}

// Points right while what lies below it is hidden, and down when it is shown.
void ZKFlatControl::drawTriangle() const {
    const ZKPoint middle{std::floor(getMiddle().x), std::floor(getMiddle().y)};
    context->setColor(!isEnabled ? colors.ink3 : isPressed ? colors.ink : colors.ink2);
    const bool isOpen = state == ZKAppearance::On;
    // Open, the triangle is 8 wide and 5 high; closed, 5 wide and 8 high. Both are laid out around
    // the same whole pixel.
    context->moveTo(isOpen ? middle.x - 4 : middle.x - 3, isOpen ? middle.y - 3 : middle.y - 4);
    context->lineTo(isOpen ? middle.x + 4 : middle.x + 2, isOpen ? middle.y - 3 : middle.y);
    context->lineTo(isOpen ? middle.x : middle.x - 3, isOpen ? middle.y + 2 : middle.y + 4);
    context->fillPath();
}

// -- Tabs, headers, lines

void ZKFlatControl::drawTab() const {
    // ZKFlatAppearance::getContentRect takes these 2 pixels off the room for the title.
    if (state == ZKAppearance::On)
        fill(colors.accent, {rect.x, rect.y + rect.height - 2, rect.width, 2});
    if (isFocused)
        outline(colors.accent, rect, corner);
}

void ZKFlatControl::drawHeaderField() const {
    fill(isPressed || state == ZKAppearance::On ? colors.pressed : colors.ground, rect);
    fill(colors.line, {rect.x, rect.y + rect.height - 1, rect.width, 1});
    // The line at the right stops 4 short of the top and the bottom.
    fill(colors.line, {rect.x + rect.width - 1, rect.y + 4, 1, rect.height - 8});
}

void ZKFlatControl::drawDivider() const {
    const ZKPoint middle{std::floor(getMiddle().x), std::floor(getMiddle().y)};
    fill(isPressed ? colors.edge : colors.line,
         isLying() ? ZKRect{rect.x, middle.y, rect.width, 1} : ZKRect{middle.x, rect.y, 1, rect.height});
}

// Between views the distance is enough.
void ZKFlatControl::drawGrip() const {
    // Just a square rectangle gets a grip.
    if (rect.width != rect.height)
        return;
    const ZKPoint middle{std::floor(getMiddle().x), std::floor(getMiddle().y)};
    // Two lines of one pixel, with two free columns between them.
    for (const float x : {middle.x - 2, middle.x + 1})
        fill(isPressed ? colors.ink2 : colors.edge, {x, middle.y - 4, 1, 8});
}

// -- Sliders

void ZKFlatControl::drawSliderTrack() const {
    // The track is 2 thick, so it starts one before the middle.
    const ZKPoint middle{std::floor(getMiddle().x) - 1, std::floor(getMiddle().y) - 1};
    fill(isEnabled ? colors.track : colors.line,
         isLying() ? ZKRect{rect.x, middle.y, rect.width, 2} : ZKRect{middle.x, rect.y, 2, rect.height}, 1);
}

void ZKFlatControl::drawSliderCap(ZKRect cap) const {
    fill(!isEnabled ? colors.ink3 : isPressed ? colors.accent : colors.ink, cap, corner);
    // Filling the inside again leaves a disabled cap as an outline one pixel wide. The groove has
    // to come after this, or it would be covered.
    if (!isEnabled)
        fill(colors.panel, ZKGrowRect(cap, -1), 1);
    // The cap is 7 thick, so an inset of 3 puts the groove on its middle pixel.
    const ZKRect groove =
        isLying() ? ZKRect{cap.x + 3, cap.y + 3, 1, cap.height - 6} : ZKRect{cap.x + 3, cap.y + 3, cap.width - 6, 1};
    fill(isEnabled ? colors.ground : colors.ink3, groove);
    if (isFocused)
        outline(colors.accent, ZKGrowRect(cap, 2), 3);
}

// -- Dials

namespace {

/// Larger dials are thicker.
struct Ring {
    explicit Ring(ZKRect rect) {
        // The smaller side decides, measured from the top left corner. A dial of 20 gets a ring 2
        // wide with radius 8.5, one of 40 a ring 3 wide with radius 18.5.
        const float size = std::min(rect.width, rect.height);
        middle = {rect.x + size / 2, rect.y + size / 2};
        width = size < 24 ? 2 : 3;
        radius = size / 2 - 1.5f;
    }
    ZKPoint middle;
    float width;
    float radius;
};

} // namespace

void ZKFlatControl::drawDial() const {
    const Ring ring(rect);
    constexpr float pi = std::numbers::pi_v<float>;
    context->setColor(isEnabled ? colors.edge : colors.line);
    // Three quarters of a circle, from the lower left over the top to the lower right, since y
    // grows downwards. The gap is at the bottom.
    ZKFillRingPart(context, ring.middle, ring.radius, ring.width, -1.25f * pi, 0.25f * pi);
    if (isFocused) {
        context->setColor(colors.accent);
        context->setLineWidth(1);
        context->strokeCircle({ring.middle.x - 0.5f, ring.middle.y - 0.5f}, ring.radius + 3);
    }
}

void ZKFlatControl::drawDialValue(float startAngle, float endAngle, float valueAngle) const {
    const Ring ring(rect);
    const auto pointAt = [&](float distance) {
        return ZKPoint{ring.middle.x + distance * std::cos(valueAngle),
                       ring.middle.y + distance * std::sin(valueAngle)};
    };
    context->setColor(!isEnabled ? colors.ink3 : isPressed ? colors.accent : colors.ink);
    ZKFillRingPart(context, ring.middle, ring.radius, ring.width, startAngle, endAngle);
    // The pointer starts a little off the middle and stops short of the ring: for a dial of 40 it
    // runs from 3.7 to 14.9 from the middle, and is 2.5 wide.
    ZKFillRoundedLine(context, pointAt(ring.radius * 0.2f), pointAt(ring.radius - 1.2f * ring.width),
                      ring.width - 0.5f);
}

// -- Bars

void ZKFlatControl::drawScrollerKnob(ZKRect knob) const {
    constexpr float thickness = 4;
    // The knob gives just the place and length along the scroller. Across it, the bar is centred
    // in the whole rectangle with its own thickness.
    const ZKRect bar = isLying()
                           ? ZKRect{knob.x, rect.y + std::floor((rect.height - thickness) / 2), knob.width, thickness}
                           : ZKRect{rect.x + std::floor((rect.width - thickness) / 2), knob.y, thickness, knob.height};
    fill(!isEnabled ? colors.line : isPressed ? colors.ink2 : colors.track, bar, corner);
}

void ZKFlatControl::drawProgress(float value) const {
    constexpr float thickness = 4;
    const ZKRect bar{rect.x, rect.y + std::floor((rect.height - thickness) / 2), rect.width, thickness};
    fill(colors.line, bar, corner);
    // The value is clamped, so the bar never leaves its track. In a width of 60, a value of 0.25
    // gives 15; what rounds to 0 draws the track alone.
    const float length = std::round(rect.width * std::clamp(value, 0.0f, 1.0f));
    if (length >= 1)
        fill(isEnabled ? colors.ink2 : colors.ink3, {bar.x, bar.y, length, thickness}, corner);
}

// What is too loud stands in the last quarter.
void ZKFlatControl::drawLevel(ZKRect level, ZKRect peak) const {
    fill(colors.accent, level);
    // The warning colour is used just when the meter is highlighted. Lying from x 0 with a width
    // of 100, the limit is 75, and a level of 90 gets its last 15 painted over.
    if (isPressed && isLying()) {
        const float limit = rect.x + 0.75f * rect.width;
        if (const float excess = level.x + level.width - limit; excess > 0)
            fill(colors.warn, {limit, level.y, excess, level.height});
    } else if (isPressed) {
        // A standing meter grows upwards, so its last quarter is the one at the top.
        const float limit = rect.y + 0.25f * rect.height;
        if (level.y < limit)
            fill(colors.warn, {level.x, level.y, level.width, limit - level.y});
    }
    // The peak is a mark of 2 pixels at the far end of its rectangle, left out when the peak is
    // too short to hold it.
    if (isLying() && peak.width >= 2)
        fill(colors.ink, {peak.x + peak.width - 2, peak.y, 2, peak.height});
    else if (!isLying() && peak.height >= 2)
        fill(colors.ink, {peak.x, peak.y, peak.width, 2});
}
