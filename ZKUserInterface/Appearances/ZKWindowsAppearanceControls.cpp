/*
 * Paints the buttons, fields, tabs, scrollers, sliders and meters of this look from thin lines,
 * filled rectangles and circles. The work is split in two: drawControl picks the routine for the
 * resting body by kind, such as a scroller's track or a slider's groove, and drawPart adds what
 * moves with the value, such as the knob, so the body has to be painted first. Both leave the
 * kinds they do not list to the inherited class. Depth comes from pairs of light and dark edges,
 * and since later strokes cover earlier ones, the order of calls within a routine is part of the
 * picture.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKWindowsAppearance.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int32_t flatButton = 6; // the style of buttons that stand close together
constexpr float arrowButtonSize = 16;

struct Segment {
    ZKPoint from;
    ZKPoint to;
};

void drawSegments(ZKGraphicsContext* context, ZKColor* color, ZKPoint origin, std::initializer_list<Segment> segments) {
    context->setColor(color);
    for (const Segment& segment : segments)
        context->drawLine(origin.x + segment.from.x, origin.y + segment.from.y, origin.x + segment.to.x,
                          origin.y + segment.to.y);
}

// Two strokes that meet in one corner, in absolute coordinates because the origin is zero. A bevel
// needs two of them: one over the top left corner, one over the bottom right.
void drawCorner(ZKGraphicsContext* context, ZKColor* color, ZKPoint start, ZKPoint corner, ZKPoint end) {
    drawSegments(context, color, {}, {{start, corner}, {corner, end}});
}

// Every other pixel.
ZKImage* makeCheckers(ZKColor* color) {
    // An even size lets the pattern run on unbroken from tile to tile: in row 0 column 62 is set,
    // 63 is not, and the next tile begins with a set pixel again.
    constexpr int size = 64;
    const ZKRef<ZKImage> image = ZKNew<ZKImage>();
    image->initWithSize(size, size);
    for (int y = 0; y < size; ++y)
        for (int x = y % 2; x < size; x += 2)
            image->getSurface()->setPixel(x, y, 0xFFFFFFFF);
    // The caller gets the reference; fillCheckered keeps it in a static for as long as the program
    // runs.
    return ZKRef<ZKImage>(image).detach();
}

} // namespace

// -- Shapes that several controls have

void ZKWindowsAppearance::fillCheckered(ZKGraphicsContext* context, ZKRect rect) {
    static ZKImage* const checkers = makeCheckers(getWhiteColor());
    // The tile sets only every other pixel, so the background has to lie under it first.
    context->setColor(getWindowBackgroundColor());
    context->fillRect(rect);
    const ZKSize tile = checkers->getSize();
    // Tiles at the right and lower edges are cut to what is left. A rect of 100 by 20 takes one
    // piece of 64 by 20 and one of 36 by 20; an empty rect takes none.
    for (float y = 0; y < rect.height; y += tile.height)
        for (float x = 0; x < rect.width; x += tile.width)
            checkers->compositeRectToPoint(
                {0, 0, std::min(tile.width, rect.width - x), std::min(tile.height, rect.height - y)},
                {rect.x + x, rect.y + y});
}

void ZKWindowsAppearance::drawBevel(ZKGraphicsContext* context, int32_t style, ZKRect rect, int32_t state,
                                    bool isPressed) {
    const float x = rect.x;
    const float y = rect.y;
    // The last column and row inside the rect: with x 10 and width 16, right is 25. Without the 1
    // taken off, the edges would fall outside what was filled.
    const float right = x + rect.width - 1;
    const float bottom = y + rect.height - 1;
    ZKColor* shadow = getLightGrayColor();
    // A button that is on shows the checkers until it is pressed. Flat buttons do not show their
    // state, neither here nor in isSunken below.
    if (state != Off && !isPressed && style != flatButton) {
        fillCheckered(context, rect);
    } else {
        context->setColor(getWindowBackgroundColor());
        context->fillRect(rect);
    }
    context->setLineWidth(1);
    // A pressed flat button gets only an outline and is done, so from here on a flat one is always
    // raised.
    if (style == flatButton && isPressed) {
        context->setColor(shadow);
        return context->strokeRect(rect);
    }
    const bool isSunken = isPressed || (state != Off && style != flatButton);
    // On a flat button the outermost top and left lines vanish into the background, and its white
    // line is drawn one pixel further in.
    ZKColor* topLeft = style == flatButton ? getWindowBackgroundColor() : getWhiteColor();
    drawCorner(context, isSunken ? getDarkGrayColor() : topLeft, {x, bottom}, {x, y}, {right, y});
    drawCorner(context, isSunken ? getWhiteColor() : getDarkGrayColor(), {right, y}, {right, bottom}, {x, bottom});
    // A sunken surface has its inner shadow at the top left, a raised one at the bottom right, so
    // the two must not both be drawn.
    if (isSunken)
        return drawCorner(context, shadow, {x + 1, bottom - 2}, {x + 1, y + 1}, {right - 2, y + 1});
    if (style == flatButton)
        drawCorner(context, getWhiteColor(), {x + 1, bottom - 1}, {x + 1, y + 1}, {right - 1, y + 1});
    drawCorner(context, shadow, {right - 1, y + 1}, {right - 1, bottom - 1}, {x + 1, bottom - 1});
}

// A disabled one is pressed into the surface: light falls on its lower edge.
void ZKWindowsAppearance::drawArrow(ZKGraphicsContext* context, int32_t direction, ZKPoint point, bool isEnabled) {
    context->setLineWidth(1);
    // The light goes first, so that the arrow covers it wherever they meet. Coordinates in the
    // segments are relative to the given point.
    const auto draw = [&](Segment light, std::initializer_list<Segment> rows) {
        if (!isEnabled)
            drawSegments(context, getWhiteColor(), point, {light});
        drawSegments(context, getTextColor(Generic, isEnabled, false), point, rows);
    };
    // The rows narrow towards the tip, which is a short line running back into the row before it,
    // so no segment has zero length. The point is not the exact middle: up and down arrows reach
    // from 3 left to 3 right of it, and from 1 above to 2 below. An unknown direction draws
    // nothing.
    switch (direction) {
    case Up:
        return draw({{-2, 3}, {4, 3}}, {{{-3, 2}, {3, 2}}, {{-2, 1}, {2, 1}}, {{-1, 0}, {1, 0}}, {{0, -1}, {0, 0}}});
    case Down:
        return draw({{3, 0}, {1, 2}}, {{{-3, -1}, {3, -1}}, {{-2, 0}, {2, 0}}, {{-1, 1}, {1, 1}}, {{0, 2}, {0, 1}}});
    case Left:
        return draw({{2, -2}, {2, 4}}, {{{1, -3}, {1, 3}}, {{0, -2}, {0, 2}}, {{-1, -1}, {-1, 1}}, {{-2, 0}, {-1, 0}}});
    case Right:
        return draw({{2, 1}, {0, 3}}, {{{-1, -3}, {-1, 3}}, {{0, -2}, {0, 2}}, {{1, -1}, {1, 1}}, {{2, 0}, {1, 0}}});
    default: break;
    }
}

// -- Controls

void ZKWindowsAppearance::drawControl(ZKGraphicsContext* context, int32_t kind, ZKRect rect, int32_t style,
                                      int32_t state, bool isEnabled, int32_t highlighted, bool isFocused) {
    // Most kinds only need to know whether they are pressed. The scroller gets the number itself,
    // since it tells which of its two end buttons is meant.
    const bool isPressed = highlighted != 0;
    switch (kind) {
    case PushButton:
    case HeaderField:
    case DefaultButton: return drawBevel(context, style, rect, state, isPressed);
    case PullDownButton:
        drawBevel(context, style, rect, state, isPressed);
        return drawArrow(context, Down, {rect.x + rect.width - 8, rect.y + rect.height - 8}, isEnabled);
    case SwitchButton: return drawCheckBox(context, rect, state, isEnabled, isPressed);
    case RadioButton: return drawRadioButton(context, rect, state, isEnabled, isPressed);
    case PopUpButton:
    case ComboBox: return drawFieldWithButton(context, kind, rect, isEnabled);
    case TextField: return drawTextFieldBody(context, rect, isEnabled);
    // Only the empty trough, with a sunken edge one pixel deep. The bar in it comes from drawPart.
    case ProgressBar: {
        const float right = rect.x + rect.width - 1;
        const float bottom = rect.y + rect.height - 1;
        context->setColor(getWindowBackgroundColor());
        context->fillRect(rect);
        context->setLineWidth(1);
        drawCorner(context, getLightGrayColor(), {rect.x, bottom}, {rect.x, rect.y}, {right, rect.y});
        return drawCorner(context, getWhiteColor(), {right, rect.y}, {right, bottom}, {rect.x, bottom});
    }
    case Scroller: return drawScroller(context, rect, isEnabled, highlighted);
    case ScrollerLeftButton:
    case ScrollerRightButton:
    case ScrollerUpButton:
    case ScrollerDownButton: return drawScrollerButton(context, kind, rect, isEnabled, isPressed);
    // The arrows of a text field borrow the scroller's kinds, because drawScrollerButton takes
    // every kind it does not know for the down button.
    case TextFieldArrowUp: return drawScrollerButton(context, ScrollerUpButton, rect, isEnabled, isPressed);
    case TextFieldArrowDown: return drawScrollerButton(context, ScrollerDownButton, rect, isEnabled, isPressed);
    case Slider:
    case VolumeSlider: return drawSliderGroove(context, rect);
    case CircularSlider: return drawCircularSlider(context, rect);
    case LevelMeter: return drawLevelMeter(context, rect, state);
    case SplitViewDivider: return drawSplitViewDivider(context, rect);
    case Tab: return drawTab(context, rect, state != Off);
    default: Inherited::drawControl(context, kind, rect, style, state, isEnabled, highlighted, isFocused);
    }
}

void ZKWindowsAppearance::drawCheckBox(ZKGraphicsContext* context, ZKRect rect, int32_t state, bool isEnabled,
                                       bool isPressed) {
    constexpr float size = 12;
    // Centred in the height and cut to a whole number, which keeps the thin lines sharp: a rect at
    // y 0 with height 17 gives 2, not 2.5.
    const ZKPoint box{rect.x + 1, std::trunc(rect.y + (rect.height - size) / 2)};
    context->setColor(isEnabled && !isPressed ? getControlBackgroundColor(SwitchButton, true, false)
                                              : getWindowBackgroundColor());
    context->fillRect({box.x, box.y, size, size});
    context->setLineWidth(1);
    // Two nested frames make the box look sunken: light gray and white outside, dark gray and
    // background inside. The lines run from 0 to 12 and cover the rim of the fill, so they have to
    // come after it.
    drawSegments(context, getLightGrayColor(), box, {{{0, 12}, {0, 0}}, {{0, 0}, {12, 0}}});
    drawSegments(context, getWhiteColor(), box, {{{12, 0}, {12, 12}}, {{12, 12}, {0, 12}}});
    drawSegments(context, getDarkGrayColor(), box, {{{1, 11}, {1, 1}}, {{1, 1}, {11, 1}}});
    drawSegments(context, getWindowBackgroundColor(), box, {{{11, 1}, {11, 11}}, {{11, 11}, {1, 11}}});
    // The tick is two strokes, each drawn three times one pixel apart to give it weight. Every
    // state other than Off gets the same tick.
    if (state != Off)
        drawSegments(context, getTextColor(Generic, isEnabled, false), box,
                     {{{5, 9}, {9, 5}},
                      {{5, 8}, {9, 4}},
                      {{5, 7}, {9, 3}},
                      {{3, 5}, {5, 7}},
                      {{3, 6}, {5, 8}},
                      {{3, 7}, {5, 9}}});
}

void ZKWindowsAppearance::drawRadioButton(ZKGraphicsContext* context, ZKRect rect, int32_t state, bool isEnabled,
                                          bool isPressed) {
    const ZKPoint box{rect.x, std::trunc(rect.y + (rect.height - 12) / 2)};
    context->setColor(isEnabled && !isPressed ? getControlBackgroundColor(RadioButton, true, false)
                                              : getWindowBackgroundColor());
    // A square is enough for the inside, as the ring of short slanted lines drawn next hides its
    // outline.
    context->fillRect({box.x + 3, box.y + 2, 8, 8});
    context->setLineWidth(1);
    // Eight short lines per ring stand in for a circle: an outer ring of light gray and white, and
    // an inner one of dark gray and background. Both are darker at the top left, so the button
    // looks sunken.
    drawSegments(context, getLightGrayColor(), box,
                 {{{2, 9}, {1, 5}}, {{2, 2}, {1, 4}}, {{3, 1}, {6, 0}}, {{7, 0}, {10, 1}}});
    drawSegments(context, getWhiteColor(), box,
                 {{{11, 2}, {12, 4}}, {{12, 5}, {11, 9}}, {{10, 10}, {7, 11}}, {{6, 11}, {3, 10}}});
    drawSegments(context, getWindowBackgroundColor(), box, {{{10, 2}, {11, 4}}, {{11, 5}, {10, 9}}});
    drawSegments(context, getDarkGrayColor(), box,
                 {{{3, 9}, {2, 5}}, {{3, 2}, {2, 4}}, {{3, 2}, {6, 1}}, {{7, 1}, {10, 2}}});
    drawSegments(context, getWindowBackgroundColor(), box, {{{10, 9}, {7, 10}}, {{6, 10}, {3, 9}}});
    if (state == Off)
        return;
    // Only On gives a black dot. Any further state gets a light gray one, so unlike the check box
    // this control tells them apart.
    context->setColor(state == On ? getBlackColor() : getLightGrayColor());
    // The outer ring spans 1 to 12 across and 0 to 11 down, which puts its middle at 6.5 and 5.5.
    context->fillCircle({box.x + 6.5f, box.y + 5.5f}, 2);
}

void ZKWindowsAppearance::drawTextFieldBody(ZKGraphicsContext* context, ZKRect rect, bool isEnabled) {
    context->setColor(isEnabled ? getControlBackgroundColor(TextField, true, false) : getWindowBackgroundColor());
    context->fillRect(rect);
    drawBorder(context, 8, rect);
}

void ZKWindowsAppearance::drawFieldWithButton(ZKGraphicsContext* context, int32_t kind, ZKRect rect, bool isEnabled) {
    drawTextFieldBody(context, rect, isEnabled);
    // The button stays 2 pixels inside the field to leave the border visible. In a field of 100 by
    // 22 at the origin it starts at 82, 2 and measures 16 by 18.
    drawBevel(context, 4, {rect.x + rect.width - arrowButtonSize - 2, rect.y + 2, arrowButtonSize, rect.height - 4},
              Off, false);
    const float x = rect.x + rect.width - 2 - arrowButtonSize / 2;
    const float middle = rect.y + rect.height / 2;
    // A combo box has one arrow, a pop-up button a pair. With the middle at 11, the pair is placed
    // at 12 and 7, so the upper arrow ends at 9 and the lower one begins at 11, with one row free
    // between them.
    if (kind == ComboBox)
        return drawArrow(context, Down, {x, middle - 1}, isEnabled);
    drawArrow(context, Down, {x, middle + 1}, isEnabled);
    drawArrow(context, Up, {x, middle - 4}, isEnabled);
}

// The lower edge gets no line, so the tab stays open towards what lies below it.
void ZKWindowsAppearance::drawTab(ZKGraphicsContext* context, ZKRect rect, bool isSelected) {
    // The selected one is larger, and lies over its neighbours.
    if (isSelected)
        rect = {rect.x - 2, rect.y - 1, rect.width + 4, rect.height + 2};
    const float right = rect.x + rect.width;
    const float bottom = rect.y + rect.height - 4;
    context->setColor(getWindowBackgroundColor());
    // The selected tab's fill reaches 2 pixels below its side lines, while that of the others ends
    // level with them. For a tab at y 10 with height 20, the fill ends at 26 unselected and, after
    // the enlargement, at 29 selected.
    context->fillRect({rect.x + 1, rect.y + 1, rect.width - 2, rect.height - (isSelected ? 3.0f : 5.0f)});
    context->setLineWidth(1);
    drawCorner(context, getWhiteColor(), {rect.x + 1, bottom - 1}, {rect.x + 1, rect.y + 2}, {right - 1, rect.y + 2});
    drawSegments(context, getDarkGrayColor(), {}, {{{right, rect.y + 4}, {right, bottom}}});
    drawSegments(context, getLightGrayColor(), {}, {{{right - 1, rect.y + 2}, {right - 1, bottom}}});
}

void ZKWindowsAppearance::drawSplitViewDivider(ZKGraphicsContext* context, ZKRect rect) {
    // The caller gets its colour and line width back at the end, so both paths through the loop
    // have to reach the restore.
    context->saveGraphicsState();
    context->setColor(getWindowBackgroundColor());
    context->fillRect(rect);
    context->setLineWidth(1);
    const bool isLying = rect.width > rect.height;
    // The grip is at most 30 long and leaves 4 pixels free at each end: a divider of 200 gets 30,
    // one of 20 gets 12, and one of 8 or less gets none.
    const float length = std::min((isLying ? rect.width : rect.height) - 8, 30.0f);
    const ZKPoint middle{rect.x + rect.width / 2, rect.y + rect.height / 2};
    // Offset 0 is left out, which gives two ridges with a gap between them.
    const std::pair<float, ZKColor*> grooves[] = {
        {-2, getWhiteColor()}, {-1, getLightGrayColor()}, {1, getDarkGrayColor()}, {2, getLightGrayColor()}};
    for (const auto& [offset, color] : grooves) {
        context->setColor(color);
        if (length > 0 && isLying)
            context->drawLine(middle.x - length / 2, middle.y + offset, middle.x + length / 2, middle.y + offset);
        else if (length > 0)
            context->drawLine(middle.x + offset, middle.y - length / 2, middle.x + offset, middle.y + length / 2);
    }
    context->restoreGraphicsState();
}

// -- What has a track

void ZKWindowsAppearance::drawScroller(ZKGraphicsContext* context, ZKRect rect, bool isEnabled, int32_t highlighted) {
    fillCheckered(context, rect);
    const bool isLying = rect.width > rect.height;
    const int32_t first = isLying ? ScrollerLeftButton : ScrollerUpButton;
    const int32_t last = isLying ? ScrollerRightButton : ScrollerDownButton;
    // The comparison turns the scroller's highlight into a plain pressed or not for this one
    // button, so pressing one end leaves the other raised.
    drawControl(context, first, getKnobRect(first, rect, 0, 0), 4, Off, isEnabled, highlighted == FirstButtonPressed,
                false);
    drawControl(context, last, getKnobRect(last, rect, 0, 0), 4, Off, isEnabled, highlighted == LastButtonPressed,
                false);
}

void ZKWindowsAppearance::drawScrollerButton(ZKGraphicsContext* context, int32_t kind, ZKRect rect, bool isEnabled,
                                             bool isPressed) {
    drawBevel(context, flatButton, rect, Off, isPressed);
    // A pressed arrow moves one pixel right and down along with the surface: in a button of 16 by
    // 16 at the origin it goes from 8, 8 to 9, 9.
    const float moved = isPressed ? 1 : 0;
    const int32_t direction = kind == ScrollerLeftButton    ? Left
                              : kind == ScrollerRightButton ? Right
                              : kind == ScrollerUpButton    ? Up
                                                            : Down;
    drawArrow(context, direction, {rect.x + rect.width / 2 + moved, rect.y + rect.height / 2 + moved}, isEnabled);
}

void ZKWindowsAppearance::drawSliderGroove(ZKGraphicsContext* context, ZKRect rect) {
    context->setLineWidth(1);
    // The groove keeps 3 pixels away from both ends: with x 0 and width 100 it runs from 3 to 96.
    // The white line beside the gray one makes it look cut in.
    const float right = rect.x + rect.width - 4;
    const float bottom = rect.y + rect.height - 4;
    const ZKPoint middle{std::trunc(rect.x + rect.width / 2), std::trunc(rect.y + rect.height / 2)};
    if (rect.width > rect.height) {
        drawSegments(context, getLightGrayColor(), {}, {{{rect.x + 3, middle.y}, {right, middle.y}}});
        drawSegments(context, getWhiteColor(), {}, {{{rect.x + 3, middle.y + 1}, {right, middle.y + 1}}});
    } else {
        drawSegments(context, getLightGrayColor(), {}, {{{middle.x, rect.y + 3}, {middle.x, bottom}}});
        drawSegments(context, getWhiteColor(), {}, {{{middle.x + 1, rect.y + 3}, {middle.x + 1, bottom}}});
    }
}

void ZKWindowsAppearance::drawCircularSlider(ZKGraphicsContext* context, ZKRect rect) {
    const ZKPoint middle{rect.x + rect.width / 2, rect.y + rect.height / 2};
    const float radius = rect.width / 2 - 1.5f;
    const auto fill = [&](ZKColor* color, float offset, float size) {
        context->setColor(color);
        context->fillCircle({middle.x + offset, middle.y + offset}, size);
    };
    // Each disc covers most of the one before and leaves a thin crescent of it: white at the top
    // left, dark gray at the bottom right. The face comes last, and in another order it would hide
    // the rim or be hidden.
    fill(getWhiteColor(), -1, radius);
    fill(getDarkGrayColor(), 1.75f, radius);
    fill(getLightGrayColor(), 0.5f, radius);
    fill(getWindowBackgroundColor(), 0, radius - 0.5f);
}

void ZKWindowsAppearance::drawLevelMeter(ZKGraphicsContext* context, ZKRect rect, int32_t state) {
    context->setColor(getControlBackgroundColor(LevelMeter, true, false));
    context->fillRect(rect);
    drawBorder(context, 8, rect);
    // The state does not carry a level here. On adds a red block over the top quarter inside the
    // border, 10 high where the inside is 40.
    if (state != On)
        return;
    const ZKRect inner = ZKGrowRect(rect, -2);
    context->setColor(ZKColor::colorWithRGB(0.8f, 0.1f, 0.2f));
    context->fillRect({inner.x, inner.y, inner.width, inner.height * 0.25f});
}

// -- What moves on it

void ZKWindowsAppearance::drawPart(ZKGraphicsContext* context, int32_t kind, ZKRect rect, float value, float proportion,
                                   bool isEnabled, int32_t highlighted, bool isFocused) {
    switch (kind) {
    case ProgressBar: return drawProgress(context, rect, value);
    case Scroller: return drawBevel(context, flatButton, getKnobRect(kind, rect, value, proportion), Off, false);
    case Slider:
    case VolumeSlider: return drawSliderKnob(context, kind, rect, value, isEnabled && !highlighted);
    case CircularSlider: {
        // Three quarters of a full turn, in radians. Value 0 points 135 degrees to the left of
        // straight up, 0.5 straight up and 1 as far to the right, hence the sine across and the
        // negated cosine down.
        constexpr float turn = 1.5f * 3.141f;
        const float angle = turn * (value - 0.5f);
        const auto distance = static_cast<float>(ZKTruncate(rect.width) / 2 - 5);
        context->setColor(isEnabled ? getBlackColor() : getLightGrayColor());
        return context->fillCircle({rect.x + rect.width / 2 + std::sin(angle) * distance,
                                    rect.y + rect.width / 2 - std::cos(angle) * distance},
                                   2);
    }
    default: Inherited::drawPart(context, kind, rect, value, proportion, isEnabled, highlighted, isFocused);
    }
}

void ZKWindowsAppearance::drawProgress(ZKGraphicsContext* context, ZKRect rect, float value) {
    ZKRect bar = getContentRect(ProgressBar, rect);
    const bool isLying = bar.width > bar.height;
    // A lying bar grows from the left, an upright one from the bottom. At value 0.3 an upright bar
    // of 100 moves down by 70 and keeps 30; the move needs the full height, so it comes before the
    // height is scaled. The value is not clamped here.
    if (isLying) {
        bar.width *= value;
    } else {
        bar.y += bar.height * (1 - value);
        bar.height *= value;
    }
    if ((isLying ? bar.width : bar.height) < 2)
        return;
    context->setColor(getMenuSelectedTextBackgroundColor());
    context->fillRect(bar);
}

void ZKWindowsAppearance::drawSliderKnob(ZKGraphicsContext* context, int32_t kind, ZKRect rect, float value,
                                         bool isPlain) {
    const ZKRect track = getContentRect(kind, rect);
    const bool isLying = track.width > track.height;
    // The knob is half as long as the track is thick, and its length is taken off the way it can
    // travel, so it never leaves the track for values from 0 to 1. On a track of 100 by 20 it is
    // 10 long and starts at 0, 45 or 90 for values 0, 0.5 and 1.
    const float length = (isLying ? track.height : track.width) / 2;
    const ZKRect knob = isLying ? ZKRect{track.x + (track.width - length) * value, track.y, length, track.height}
                                : ZKRect{track.x, track.y + (track.height - length) * value, track.width, length};
    if (isPlain) {
        context->setColor(getWindowBackgroundColor());
        context->fillRect(knob);
    } else {
        fillCheckered(context, knob);
    }
    drawBorder(context, RaisedBorder, knob);
}
