/*
 * Draws the controls of the plain appearance out of filled rectangles, circles, lines and borders.
 * drawControl paints what stands still and drawPart what moves on it, so a slider needs the first
 * before the second, or its track would cover the knob. Both choose by kind and hand over to
 * private helpers, while colours and places come from virtual getters that a subclass can replace.
 * Scrollers and combo boxes call drawControl again for the buttons inside them. Most helpers leave
 * their colour and line width in the context; a StateScope guards the places that restore them.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <algorithm>
#include <cmath>

namespace {

/// Puts the context's state back.
class StateScope {
public:
    // Saving here and restoring in the destructor keeps the two in pairs, also where a function
    // returns from inside the scope.
    explicit StateScope(ZKGraphicsContext* context) : _context(context) { _context->saveGraphicsState(); }
    ~StateScope() { _context->restoreGraphicsState(); }
    // A copy would restore a second time for a single save.
    StateScope(const StateScope&) = delete;
    StateScope& operator=(const StateScope&) = delete;

private:
    ZKGraphicsContext* _context;
};

// Round controls stand in a square at the left.
ZKPoint getMiddle(ZKRect rect) { return {rect.x + rect.height / 2, rect.y + rect.height / 2}; }

void fillCircle(ZKGraphicsContext* context, ZKColor* color, ZKPoint center, float radius) {
    context->setColor(color);
    context->fillCircle(center, radius);
}

} // namespace

void ZKAppearance::drawControl(ZKGraphicsContext* context, int32_t kind, ZKRect rect, int32_t, int32_t state,
                               bool isEnabled, int32_t highlighted, bool isFocused) {
    // The ring lies outside the control's rectangle, so redrawing has to cover more than the
    // frame. The scope ends before the button is drawn, which keeps the ring's line width of 2 out
    // of it. DefaultButton gets no ring here.
    if (isFocused && kind == PushButton) {
        const StateScope scope(context);
        context->setColor(getFocusRingColor());
        context->setLineWidth(2);
        context->strokeRect(ZKGrowRect(rect, 2));
    }
    // For scrollers the number also says which button is pressed, so they and combo boxes are
    // given it whole; the other kinds only need to know whether it is zero.
    const bool isHighlighted = highlighted != 0;
    switch (kind) {
    case PushButton:
    case DefaultButton:
    case PopUpButton:
    case PullDownButton:
    case ScrollerLeftButton:
    case ScrollerRightButton:
    case ScrollerUpButton:
    case ScrollerDownButton:
    case TextFieldArrowUp:
    case TextFieldArrowDown:
    case HeaderField:
    case DataField:
    case ComboBoxButton: return drawBevelledButton(context, kind, rect, state, isEnabled, isHighlighted);
    case SwitchButton: return drawCheckBox(context, rect, state, isEnabled, isHighlighted);
    case RadioButton: return drawRadioButton(context, rect, state, isEnabled, isHighlighted);
    case ProgressBar:
    case Slider:
    case VolumeSlider:
    case LevelMeter: return drawTrack(context, kind, rect, state, isEnabled, isHighlighted);
    case Scroller:
    case HorizontalScroller:
    case VerticalScroller: return drawScroller(context, kind, rect, isEnabled, highlighted);
    case CircularSlider: return drawDial(context, rect, isEnabled, isHighlighted);
    case TextField:
        context->setColor(getControlBackgroundColor(kind, isEnabled, isHighlighted));
        context->fillRect(rect);
        // Border has no name for 8. As drawBorder is virtual, an appearance that overrides it
        // receives this number too.
        return drawBorder(context, 8, rect);
    case Triangle: {
        const StateScope scope(context);
        context->setColor(getControlWidgetColor(kind, isEnabled, isHighlighted));
        // The triangle sits in a square at the right end: in a rectangle of 100 by 20 at the
        // origin its place is 89, 9. Only On points down; Off and Mixed both point right.
        return drawDirectionTriangle(context, state == On ? Down : Right, rect.x + rect.width - 1 - rect.height / 2,
                                     rect.y + rect.height - 1 - rect.height / 2, 5);
    }
    case Separator:
        context->setColor(getWindowBackgroundColor());
        context->fillRect(rect);
        return drawBorder(context, GrayBorder, rect);
    case ComboBox: return drawComboBox(context, rect, state, isEnabled, highlighted);
    case SplitViewDivider: return drawDivider(context, rect, isHighlighted);
    // Kinds that aren't listed, such as Label or Tab, draw nothing.
    default: break;
    }
}

// -- Buttons

void ZKAppearance::drawBevelledButton(ZKGraphicsContext* context, int32_t kind, ZKRect rect, int32_t state,
                                      bool isEnabled, bool isHighlighted) {
    // On comes before the other flags: a button that is on has the same middle grey whether it is
    // enabled, disabled or pressed.
    context->setColor(state == On ? ZKColor::colorByInterpolating(getLightGrayColor(), getDarkGrayColor(), 0.5f)
                                  : getControlBackgroundColor(kind, isEnabled, isHighlighted));
    context->fillRect(rect);
    context->setLineWidth(1);
    const ZKRect inner = ZKGrowRect(rect, -1);
    // Draws two edges of the frame that meet in one corner. Both corners lead to the same two
    // ends, top right and bottom left. For a frame of 10 by 10 at the origin, the top left corner
    // gives lines from 0, 0 to 9, 0 and to 0, 9; the other starts at 9, 9.
    const auto drawCorner = [&](ZKRect frame, bool isTopLeft, ZKColor* color) {
        const float right = frame.x + frame.width - 1;
        const float bottom = frame.y + frame.height - 1;
        const ZKPoint corner = isTopLeft ? ZKPoint{frame.x, frame.y} : ZKPoint{right, bottom};
        context->setColor(color);
        context->drawLine(corner.x, corner.y, right, frame.y);
        context->drawLine(corner.x, corner.y, frame.x, bottom);
    };
    // Pressing swaps the corners. At rest black lies at the bottom right, with grey and an inner
    // white line at the top left, so the button stands out; pressed, it is the other way round and
    // looks sunken. Grey comes after black and wins where their lines end in the same points.
    drawCorner(rect, isHighlighted, getBlackColor());
    drawCorner(rect, !isHighlighted, getDarkGrayColor());
    drawCorner(inner, !isHighlighted, getWhiteColor());
    // drawDirectionTriangle is given no colour, so the arrow's has to be set in the context first.
    context->setColor(getBlackColor());
    drawButtonArrow(context, kind, inner);
    // Relies on the order of the four scroller buttons in Kind. The black frame comes last because
    // it goes over the outer bevel.
    if (kind >= ScrollerLeftButton && kind <= ScrollerDownButton)
        drawBorder(context, BlackBorder, rect);
}

// Places the arrow in a square at the right end, however wide the button is. An inner rectangle of
// 60 by 14 at the origin gives half = 7, x = 52 and y = 6. Kinds without an arrow, such as
// PushButton, fall through to the default.
void ZKAppearance::drawButtonArrow(ZKGraphicsContext* context, int32_t kind, ZKRect rect) {
    const float half = rect.height / 2;
    const float x = rect.x + rect.width - 1 - half;
    const float y = rect.y + rect.height - 1 - half;
    switch (kind) {
    case PullDownButton: return drawDirectionTriangle(context, Down, x, y, 5);
    case PopUpButton:
        // The two arrows start one pixel above and one below the middle line, pointing away from
        // each other.
        drawDirectionTriangle(context, Up, x, rect.y + half - 1, 3);
        return drawDirectionTriangle(context, Down, x, rect.y + half + 1, 3);
    case ScrollerLeftButton: return drawDirectionTriangle(context, Left, x + 1, y, 3);
    case ScrollerRightButton: return drawDirectionTriangle(context, Right, x - 1, y, 3);
    case ScrollerUpButton: return drawDirectionTriangle(context, Up, x, y + 1, 3);
    case ScrollerDownButton:
    case ComboBoxButton: return drawDirectionTriangle(context, Down, x, y - 1, 3);
    default: break;
    }
}

void ZKAppearance::drawCheckBox(ZKGraphicsContext* context, ZKRect rect, int32_t state, bool isEnabled,
                                bool isHighlighted) {
    constexpr float size = 12;
    // The box is centred in a square as high as the control, so the width plays no part and a
    // title can follow on the right. At a height of 18 it starts 3 pixels in from the left and the
    // top.
    const ZKRect box = ZKCenterSizeInRect({rect.x, rect.y, rect.height, rect.height}, {size, size});
    context->setColor(getControlWidgetColor(SwitchButton, isEnabled, isHighlighted));
    context->fillRect(box);
    drawBorder(context, RaisedBorder, box);
    context->setLineWidth(2);
    context->setColor(isEnabled ? getBlackColor() : getDarkGrayColor());
    if (state == On) {
        context->drawLine(box.x + 3, box.y + 4, box.x + 6, box.y + 7);
        // The long stroke ends at 13, one pixel beyond the box of 12, so the tick sticks out at
        // the upper right.
        context->drawLine(box.x + 6, box.y + 7, box.x + 13, box.y);
    } else if (state == Mixed) {
        constexpr float dash = 4;
        // Two pixels high and 8 wide, from 2 to 10 in the box of 12.
        context->fillRect({box.x + size / 2 - dash, box.y + size / 2 - 1, 2 * dash, 2});
    }
}

void ZKAppearance::drawRadioButton(ZKGraphicsContext* context, ZKRect rect, int32_t state, bool isEnabled,
                                   bool isHighlighted) {
    const ZKPoint middle = getMiddle(rect);
    // Grows with the height up to 5: a height of 10 gives 4, a height of 20 would give 9 and is
    // cut to 5.
    const float radius = std::min(std::floor(rect.height / 2) - 1, 5.0f);
    // Four circles, each shifted by a pixel both ways, form the rim. The last one, unshifted,
    // covers all but their edges, so the order matters. Black at the upper left and white at the
    // lower right make the button look sunken.
    fillCircle(context, getDarkGrayColor(), {middle.x - 1, middle.y + 1}, radius);
    fillCircle(context, getDarkGrayColor(), {middle.x + 1, middle.y - 1}, radius);
    fillCircle(context, getBlackColor(), {middle.x - 1, middle.y - 1}, radius);
    fillCircle(context, getWhiteColor(), {middle.x + 1, middle.y + 1}, radius);
    fillCircle(context, getControlWidgetColor(RadioButton, isEnabled, isHighlighted), middle, radius);
    context->setColor(isEnabled ? getBlackColor() : getDarkGrayColor());
    // Leaves a ring of two pixels around the dot. With a radius of 5 the dot has 3, and the bar
    // for Mixed is 6 wide and 3 high.
    const float dot = radius - 2;
    if (state == On)
        context->fillCircle(middle, dot);
    else if (state == Mixed)
        context->fillRect({middle.x - dot, middle.y - 1, 2 * dot, 3});
}

void ZKAppearance::drawComboBox(ZKGraphicsContext* context, ZKRect rect, int32_t state, bool isEnabled,
                                int32_t highlighted) {
    context->setColor(getControlBackgroundColor(ComboBox, isEnabled, highlighted != 0));
    context->fillRect(rect);
    drawBorder(context, 8, rect);
    // A square at the right end, shrunk by a pixel on each side and then moved right by one. For
    // 100 by 20 at the origin that is 79, 0 with a side of 20, then 80, 1 with 18, and at last 81,
    // 1, which ends one pixel before the right edge.
    ZKRect button = ZKGrowRect({rect.x + rect.width - 1 - rect.height, rect.y, rect.height, rect.height}, -1);
    button.x += 1;
    // Goes through the virtual drawControl, so a subclass draws its own button here. The style 4
    // is ignored by the version in this class.
    drawControl(context, ComboBoxButton, button, 4, state, isEnabled, highlighted, false);
}

// -- What has a track

void ZKAppearance::drawTrack(ZKGraphicsContext* context, int32_t kind, ZKRect rect, int32_t state, bool isEnabled,
                             bool isHighlighted) {
    static ZKColor* const red = ZKColor::colorWithClampedRGB(0.8f, 0.1f, 0.2f);
    context->setColor(getControlBackgroundColor(kind, isEnabled, isHighlighted));
    context->fillRect(rect);
    // Colours the last quarter: the right one of a lying track, the top one of a standing track.
    // At 200 by 10 it runs from 150 to 200. The border follows afterwards, so that the red doesn't
    // cover it.
    if (state == On) { // too loud from here on
        context->setColor(red);
        context->fillRect(rect.width >= rect.height
                              ? ZKRect{rect.x + 3 * rect.width / 4, rect.y, rect.width / 4, rect.height}
                              : ZKRect{rect.x, rect.y, rect.width, rect.height / 4});
    }
    drawBorder(context, SunkenBorder, rect);
}

void ZKAppearance::drawScroller(ZKGraphicsContext* context, int32_t kind, ZKRect rect, bool isEnabled,
                                int32_t highlighted) {
    // The shape decides, not the kind: even a HorizontalScroller is drawn standing when it is at
    // least as high as wide.
    const bool isVertical = isStanding(rect);
    const int32_t first = isVertical ? ScrollerUpButton : ScrollerLeftButton;
    const int32_t last = isVertical ? ScrollerDownButton : ScrollerRightButton;
    // The comparison makes a plain yes or no of the number, so only the button that is really
    // pressed looks pressed.
    drawControl(context, first, getKnobRect(first, rect, 0, 0), 4, Off, isEnabled, highlighted == FirstButtonPressed,
                false);
    drawControl(context, last, getKnobRect(last, rect, 0, 0), 4, Off, isEnabled, highlighted == LastButtonPressed,
                false);
    // Leaves out two squares at the bottom or right, one for each button. A scroller of 16 by 100
    // has a track 68 high.
    const ZKRect track = isVertical ? ZKRect{rect.x, rect.y, rect.width, rect.height - 2 * rect.width}
                                    : ZKRect{rect.x, rect.y, rect.width - 2 * rect.height, rect.height};
    context->setColor(getControlBackgroundColor(kind, isEnabled, highlighted != 0));
    context->fillRect(track);
    drawBorder(context, SunkenBorder, track);
}

void ZKAppearance::drawDial(ZKGraphicsContext* context, ZKRect rect, bool isEnabled, bool isHighlighted) {
    const ZKPoint middle = getMiddle(rect);
    const float radius = std::floor(rect.height / 2) - 2;
    // Built like the radio button's rim but with white at the upper left and black at the lower
    // right, so the dial looks raised.
    fillCircle(context, getDarkGrayColor(), {middle.x - 1, middle.y + 1}, radius);
    fillCircle(context, getDarkGrayColor(), {middle.x + 1, middle.y - 1}, radius);
    fillCircle(context, getWhiteColor(), {middle.x - 1, middle.y - 1}, radius);
    fillCircle(context, getBlackColor(), {middle.x + 1, middle.y + 1}, radius);
    fillCircle(context, getControlWidgetColor(CircularSlider, isEnabled, isHighlighted), middle, radius);
}

// Three grooves of twenty pixels, across the way in which the divider moves.
void ZKAppearance::drawDivider(ZKGraphicsContext* context, ZKRect rect, bool isHighlighted) {
    // Only adds a background; the grooves are drawn over it in either case.
    if (isHighlighted) {
        context->setColor(getDarkGrayColor());
        context->fillRect(rect);
        drawBorder(context, RaisedBorder, rect);
    }
    // Needed for the translation below, which would otherwise shift whatever is drawn next.
    const StateScope scope(context);
    context->translate(rect.x, rect.y);
    context->setLineWidth(1);
    const bool isLying = rect.width >= rect.height;
    // Centres the grooves both ways. A divider of 200 by 8 gets start = 90 and firstLine = 2, so
    // its grooves run from 90 to 110.
    const float start = std::floor((isLying ? rect.width : rect.height) / 2 - 10);
    const float firstLine = std::floor((isLying ? rect.height : rect.width) / 2) - 2;
    const auto drawGroove = [&](ZKColor* color, float line) {
        context->setColor(color);
        if (isLying)
            context->drawLine(start, line, start + 20, line);
        else
            context->drawLine(line, start, line, start + 20);
    };
    // Three passes, each a black line with a white one just before it. With firstLine = 2, black
    // lies at 2, 4 and 6 and white at 1, 3 and 5.
    for (float line = firstLine; line <= firstLine + 4; line += 2) {
        drawGroove(getBlackColor(), line);
        drawGroove(getWhiteColor(), line - 1);
    }
}

// -- What moves on it

void ZKAppearance::drawPart(ZKGraphicsContext* context, int32_t kind, ZKRect rect, float value, float proportion,
                            bool isEnabled, int32_t highlighted, bool) {
    // Pop-up and pull-down arrows return before any knob is asked for. No colour is set for them
    // here, so the caller's counts.
    const ZKPoint middle = getMiddle(rect);
    if (kind == PopUpButton) { // in tables, as the next
        drawDirectionTriangle(context, Down, middle.x, middle.y, 3);
        return drawDirectionTriangle(context, Up, middle.x, middle.y - 2, 3);
    }
    if (kind == PullDownButton)
        return drawDirectionTriangle(context, Down, middle.x, middle.y - 1, 4);
    const ZKRect knob = getKnobRect(kind, rect, value, proportion);
    const auto fillKnob = [&] {
        context->setColor(getControlWidgetColor(kind, isEnabled, highlighted != 0));
        context->fillRect(knob);
    };
    switch (kind) {
    case ProgressBar:
        // A bar narrower than two pixels is left out together with its border.
        if (knob.width >= 2) {
            fillKnob();
            drawBorder(context, RaisedBorder, knob);
        }
        break;
    case Scroller:
    case HorizontalScroller:
    case VerticalScroller:
        fillKnob();
        // Both borders lie a pixel outside the knob, so a scroller's knob covers more than
        // getKnobRect answers. Black goes over the raised border on the same frame.
        drawBorder(context, RaisedBorder, ZKGrowRect(knob, 1));
        drawBorder(context, BlackBorder, ZKGrowRect(knob, 1));
        break;
    case Slider:
    case VolumeSlider:
        fillKnob();
        drawBorder(context, RaisedBorder, knob);
        break;
    case CircularSlider: return drawDialMark(context, rect, value);
    // For a level meter the proportion is no length but the peak, which gets a mark of its own.
    case LevelMeter: return drawLevel(context, rect, value, proportion, isEnabled);
    default: break;
    }
}

void ZKAppearance::drawDialMark(ZKGraphicsContext* context, ZKRect rect, float value) {
    constexpr float halfCircle = 3.141f; // as long as there have been dials here
    // Spreads the values over three quarters of a circle, measured from the top: 0 gives about
    // -2.36, which is 135 degrees to the left, 0.5 gives 0, and 1 gives 135 degrees to the right.
    // The quarter at the bottom stays free.
    const float angle = (value - 0.5f) * halfCircle * 0.5f * 3;
    const float radius = std::floor(rect.height / 2) - 5;
    const ZKPoint middle = getMiddle(rect);
    // Sine goes with x and the cosine is subtracted, since the angle starts at the top and y
    // points down. With a height of 40 the radius is 15, and the value 1 lies about 10.6 right of
    // the middle and 10.6 below it.
    const ZKPoint mark{middle.x + radius * std::sin(angle), middle.y - radius * std::cos(angle)};
    fillCircle(context, getBlackColor(), mark, 2);
    // Shifted by a pixel over the black circle, which stays visible as a rim at the upper left, so
    // the mark looks like a hollow.
    fillCircle(context, getWhiteColor(), {mark.x + 1, mark.y + 1}, 2);
}

void ZKAppearance::drawLevel(ZKGraphicsContext* context, ZKRect rect, float value, float peak, bool isEnabled) {
    const ZKRect track = getContentRect(LevelMeter, rect);
    // The content rectangle only serves to tell the direction; a square one counts as standing.
    const bool isLying = track.width > track.height;
    const auto getLength = [&](ZKRect bar) { return isLying ? bar.width : bar.height; };
    const ZKRect level = getKnobRect(LevelMeter, rect, value, 0);
    if (getLength(level) >= 2) {
        context->setColor(getControlWidgetColor(LevelMeter, isEnabled, false));
        context->fillRect(level);
    }
    // The peak is measured as if it were a level, but only the end of that bar is drawn: two
    // pixels just past the right end when lying, or the top two when standing. It comes after the
    // level and so stays visible over it.
    const ZKRect highest = getKnobRect(LevelMeter, rect, peak, 0);
    if (getLength(highest) >= 2) {
        context->setColor(getControlWidgetColor(LevelMeter, isEnabled, true));
        context->fillRect(isLying ? ZKRect{highest.x + highest.width, highest.y, 2, highest.height}
                                  : ZKRect{highest.x, highest.y, highest.width, 2});
    }
}
