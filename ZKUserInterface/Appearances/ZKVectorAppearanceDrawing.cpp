/*
 * Draws buttons, scrollers, sliders, dials, fields and boxes from paths and from the colours and
 * lengths held by the appearance. drawControl paints the part of a control that stands still,
 * chosen by kind and then by style, and drawPart paints what moves with a value; what neither
 * handles goes to the inherited class. Sunken and raised shapes are built up in layers: a line one
 * pixel lower, a fill clipped to the shape, an inner shadow if there is one, and the border last.
 * The helpers undo their clips and shifts, but leave colour and line width changed.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKVectorAppearance.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKShapes.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr float pi = std::numbers::pi_v<float>;

/// Kinds that only some callers draw.
enum SpecialKind : int32_t { HalfButton = 46, LightBandButton = 1000 };
/// Numbers that buttons hand on as their style.
enum BezelStyle : int32_t { SquareBezel = 4, RoundedBezel = 5, PlainBezel = 6, PanelBezel = 7, FieldBezel = 8 };

// Along the middle of the rectangle's outermost pixels, as strokes are.
ZKRef<ZKDrawPath> makeOutline(ZKRect rect, float radius) {
    // The last pixel of a rectangle starts one before its end: 20 pixels from x 10 on are the
    // pixels 10 to 29, so the outline runs from 10 to 29. Fills take the whole rectangle instead.
    return ZKMakeRoundedRectPath({rect.x, rect.y, rect.width - 1, rect.height - 1}, radius);
}

// Fills need a path to clip to; circles that are only stroked go through strokeCircle.
ZKRef<ZKDrawPath> makeCircle(ZKPoint center, float radius) {
    ZKRef<ZKDrawPath> path = ZKNew<ZKDrawPath>();
    path->appendArc(center.x, center.y, radius, 0, 0, false);
    path->close();
    return path;
}

// The path gives the shape and the rectangle the extent of the colour. With a gradient the two may
// differ on purpose: a rectangle larger than the path lets only a part of the gradient show.
void fillInside(ZKGraphicsContext* context, ZKDrawPath* path, ZKRect rect, ZKColor* color) {
    // Without the saved state the clip would stay and cut off whatever is drawn next.
    context->saveGraphicsState();
    context->clipToPath(path);
    context->setColor(color);
    context->fillRect(rect);
    context->restoreGraphicsState();
}

// Leaves a line width of 1 behind, so a caller that wants another one has to set it after this
// call.
void stroke(ZKGraphicsContext* context, ZKDrawPath* path, ZKColor* color) {
    context->setLineWidth(1);
    context->setColor(color);
    context->strokeDrawPath(path);
}

} // namespace

// -- Light and shadow

void ZKVectorAppearance::engrave(ZKGraphicsContext* context, ZKDrawPath* path) const {
    // Has to come before the fill and the border. They cover most of this line, and what remains
    // is a rim under the lower edges.
    context->translate(0, 1);
    stroke(context, path, _controlGraveColor);
    context->translate(0, -1);
}

void ZKVectorAppearance::drawInnerShadow(ZKGraphicsContext* context, ZKDrawPath* path, bool comesFromLeft) const {
    // Takes only red, green and blue from the shadow colour; its own alpha has no effect.
    const auto shade = [&](float alpha) {
        return ZKColor::colorWithRGBA(_shadowColor->getRed(), _shadowColor->getGreen(), _shadowColor->getBlue(), alpha);
    };
    context->saveGraphicsState();
    // Set before the first shift, so the clip stays on the shape while the strokes move through
    // it.
    context->clipToPath(path);
    // The shifts add up, and each stroke is fainter than the one before. A depth of 4 gives
    // strokes 1, 2 and 3 pixels further in with alphas of 0.75, 0.5 and 0.25; a depth of 1 or less
    // gives none.
    for (float step = 1; step < _innerShadowDepth; ++step) {
        context->translate(comesFromLeft ? 1 : 0, comesFromLeft ? 0 : 1);
        stroke(context, path, shade(1 - step / _innerShadowDepth));
    }
    context->restoreGraphicsState();
}

// -- Controls

void ZKVectorAppearance::drawControl(ZKGraphicsContext* context, int32_t kind, ZKRect rect, int32_t style,
                                     int32_t state, bool isEnabled, int32_t highlighted, bool isFocused) {
    // Kinds with a drawing of their own return from this switch. The others go on to the second
    // one, where the style decides.
    switch (kind) {
    // Takes its direction from its shape, and a square counts as vertical. drawPart and
    // getContentRect decide the same way, which keeps the knob on its track.
    case Scroller: return drawScroller(context, rect, rect.width <= rect.height, isEnabled, highlighted);
    case HorizontalScroller:
    case VerticalScroller: return drawScroller(context, rect, kind == VerticalScroller, isEnabled, highlighted);
    case CircularSlider: {
        const float radius = std::floor(rect.height / 2);
        const ZKPoint center{std::floor(rect.x + rect.height / 2), std::floor(rect.y + rect.height / 2)};
        // Lies two pixels lower than the ball that is drawn over it, so only a rim below stays
        // visible.
        context->setColor(_controlGraveColor);
        context->fillCircle({center.x, center.y + 2}, radius);
        return drawBall(context, center, radius, isEnabled, isEnabled ? _ballFillColor : _disabledBallFillColor);
    }
    case Tab: // a button whose lower edge is hidden
        context->saveGraphicsState();
        // The clip must come before the shift, or it would move along with the button. In a
        // rectangle 20 high, the button's last two rows land on 20 and 21 and are cut off.
        context->clipToRect(rect);
        context->translate(0, 2);
        drawControl(context, PushButton, rect, RoundedBezel, state, isEnabled, highlighted, isFocused);
        return context->restoreGraphicsState();
    case SwitchButton: return drawCheckBox(context, rect, state, isEnabled, highlighted, isFocused);
    case RadioButton: return drawRadioButton(context, rect, state, isEnabled);
    // The line bends around the knob and so depends on the value; drawPart draws both together.
    case Slider: return;
    default: break;
    }
    // Scrollers compare this number with the part that is pressed. For a bezel, any number but 0
    // means pressed.
    const bool isHighlighted = highlighted != 0;
    switch (style) {
    case SquareBezel: return drawBezel(context, kind, rect, _squareButtonBorderRadius, state, isEnabled, isHighlighted);
    case RoundedBezel:
        return drawBezel(context, kind, rect, _roundedButtonBorderRadius, state, isEnabled, isHighlighted);
    case PlainBezel: return drawBezel(context, kind, rect, 0, state, isEnabled, isHighlighted);
    case PanelBezel: return drawBezel(context, kind, rect, _panelButtonBorderRadius, state, isEnabled, isHighlighted);
    case FieldBezel: return drawField(context, rect, isEnabled);
    default: Inherited::drawControl(context, kind, rect, style, state, isEnabled, highlighted, isFocused);
    }
}

// The longer buttons and the cap at the start show around the ends of the track, which lies over them.
void ZKVectorAppearance::drawScroller(ZKGraphicsContext* context, ZKRect rect, bool isVertical, bool isEnabled,
                                      int32_t highlighted) {
    const float margin = _scrollerMargin;
    const int32_t first = isVertical ? ScrollerUpButton : ScrollerLeftButton;
    const int32_t last = isVertical ? ScrollerDownButton : ScrollerRightButton;
    ZKRect firstButton = getKnobRect(first, rect, 0, 0);
    const ZKRect lastButton = getKnobRect(last, rect, 0, 0);
    ZKRect cap = rect;
    ZKRect track = rect;
    if (isVertical) {
        // Only the start moves, so that the button reaches under the round end of the track. With
        // a margin of 2, a button at y 100 that is 15 high becomes one at 94 that is 21 high, and
        // its lower edge stays at 115.
        firstButton = {firstButton.x, firstButton.y - 3 * margin, firstButton.width, firstButton.height + 3 * margin};
        cap.height = 5 * margin;
        // Both buttons lie behind the track's end. A scroller 200 high with buttons of 15 and a
        // margin of 2 has a track from 2 to 170.
        track = {rect.x, rect.y + margin, rect.width, rect.height - 2 * lastButton.height - margin};
    } else {
        firstButton = {firstButton.x - 3 * margin, firstButton.y, firstButton.width + 3 * margin, firstButton.height};
        cap.width = 3 * margin;
        track = {rect.x + margin, rect.y, rect.width - 2 * lastButton.width - margin, rect.height};
    }
    // The buttons and the cap go first, because the track's fill has to cover their inner ends.
    drawControl(context, first, firstButton, SquareBezel, Off, isEnabled, highlighted == FirstButtonPressed, false);
    drawControl(context, last, lastButton, SquareBezel, Off, isEnabled, highlighted == LastButtonPressed, false);
    drawControl(context, isVertical ? first : last, cap, SquareBezel, Off, isEnabled, false, false);
    // Half of the track's thickness makes its ends half circles.
    const float radius = std::floor((isVertical ? track.width : track.height) / 2);
    fillInside(context, ZKMakeRoundedRectPath(track, radius), track, _scrollerBackgroundColor);
    const ZKRef<ZKDrawPath> outline = makeOutline(track, radius);
    // The shadow falls along the long side: from the left in a vertical track, from above in a
    // horizontal one.
    drawInnerShadow(context, outline, isVertical);
    stroke(context, outline, getBorderColor(isEnabled));
}

void ZKVectorAppearance::drawCheckBox(ZKGraphicsContext* context, ZKRect rect, int32_t state, bool isEnabled,
                                      int32_t highlighted, bool isFocused) {
    constexpr float size = 12;
    // The box keeps its size in a rectangle of any height and stands as far from the left as from
    // the top. A height of 18 gives an inset of 3.
    const float inset = (rect.height - size) / 2;
    const ZKRect box{std::floor(rect.x + inset), std::floor(rect.y + inset), size, size};
    // Drawn as Off even when the box is checked, so that it keeps the plain button colour and only
    // the mark tells the state.
    drawControl(context, PushButton, box, SquareBezel, Off, isEnabled, highlighted, isFocused);
    if (state != On)
        return;
    context->setColor(getWidgetColor(isEnabled));
    context->setLineWidth(2);
    // Down from (3, 4) to (6, 7) and up again to (13, 0), counted from the box's corner. The long
    // arm thus ends beyond the right side of the box, which is 12 wide.
    context->drawLine(box.x + 3, box.y + 4, box.x + 6, box.y + 7);
    context->drawLine(box.x + 6, box.y + 7, box.x + 13, box.y);
}

void ZKVectorAppearance::drawRadioButton(ZKGraphicsContext* context, ZKRect rect, int32_t state, bool isEnabled) {
    constexpr float radius = 6;
    constexpr float dot = 4;
    const ZKPoint center{std::floor(rect.x + rect.height / 2), std::floor(rect.y + rect.height / 2)};
    context->setColor(_controlGraveColor);
    context->fillCircle({center.x + 0.5f, center.y + 2}, radius);
    const ZKPoint middle{center.x + 0.5f, center.y + 0.5f}; // of the pixel, where strokes run
    // The colour reaches from 24 above the centre to 13 below it. Its middle is therefore 5.5
    // above the centre, which puts the light on the upper half.
    fillInside(context, makeCircle(middle, radius),
               {center.x - radius, center.y - 4 * radius, 2 * radius + 1, 6 * radius + 1}, _radioButtonBackgroundColor);
    context->setColor(getBorderColor(isEnabled));
    context->setLineWidth(1);
    // The stroke gets the whole-pixel centre and the fill the one half a pixel further, so that
    // border and fill meet on the same circle.
    context->strokeCircle(center, radius);
    if (state == On)
        fillInside(context, makeCircle(middle, dot), {center.x - dot, center.y - 3 * dot, 2 * dot + 1, 4 * dot + 1},
                   isEnabled ? _ballWidgetFillColor : _disabledBallWidgetFillColor);
}

void ZKVectorAppearance::drawBezel(ZKGraphicsContext* context, int32_t kind, ZKRect rect, float radius, int32_t state,
                                   bool isEnabled, bool isHighlighted) {
    // Pressed is asked first, so a button that is already On still shows the press.
    const ZKRef<ZKColorGradient> color = isHighlighted ? _pressedButtonBackgroundColor
                                         : state == On ? _selectedButtonBackgroundColor
                                                       : _buttonBackgroundColor;
    const ZKRef<ZKDrawPath> outline = makeOutline(rect, radius);
    engrave(context, outline);

    // Parts of vertical scrollers and tall, narrow buttons have the gradient turned by a quarter.
    // A button 15 wide stands when it is 40 high, but not at 30, which is just twice its width.
    const bool isStanding = kind == ScrollerUpButton || kind == ScrollerDownButton || kind == VerticalScroller ||
                            rect.height > 2 * rect.width;
    const float turn = isStanding ? -pi / 2 : 0;
    // Without a gradient the inside stays unpainted and only the lines and arrows appear.
    if (color) {
        // The gradient belongs to the appearance and serves all its buttons. Its angle is put back
        // when this block ends, or the turn would carry over to the next button.
        const float angle = color->getAngle();
        color->rotate(turn);
        const ZKScopeExit end([&] { color->setAngle(angle); });
        // For a HalfButton the colour is twice as high as the clip, so only the upper half of the
        // gradient shows.
        fillInside(context, ZKMakeRoundedRectPath(rect, radius),
                   {rect.x, rect.y, rect.width, kind == HalfButton ? 2 * rect.height : rect.height}, color);
    }
    // The band leaves 10 pixels free above and below: a button 50 high has it from 10 to 40. It
    // lies over the gradient and under the border.
    if (kind == LightBandButton)
        fillInside(context, ZKMakeRoundedRectPath(rect, radius), {rect.x, rect.y + 10, rect.width, rect.height - 20},
                   getLightGrayColor());
    // The fills cover the outermost pixels too, so the border has to follow them.
    stroke(context, outline, getBorderColor(isEnabled));
    drawArrows(context, kind, rect, isEnabled);
}

// Measures from the right and lower edges. A scroller button that was lengthened to the left or
// upwards therefore keeps its arrow at the end that stays visible. Kinds without an arrow draw
// nothing, but the widget colour is set for them as well.
void ZKVectorAppearance::drawArrows(ZKGraphicsContext* context, int32_t kind, ZKRect rect, bool isEnabled) {
    const float right = rect.x + rect.width - 1;
    const float bottom = rect.y + rect.height - 1;
    const float halfHeight = rect.height / 2;
    constexpr float size = 3;
    if (kind == PopUpButton) {
        const ZKPoint middle{right - halfHeight, rect.y + halfHeight};
        // The light pair goes first and one pixel lower; the second pair then covers all of it but
        // a lower rim.
        for (const bool isLight : {true, false}) {
            const float down = isLight ? 1 : 0;
            context->setColor(isLight ? _controlGraveColor.get() : getWidgetColor(isEnabled));
            drawDirectionTriangle(context, Up, middle.x, middle.y - 1 + down, size);
            drawDirectionTriangle(context, Down, middle.x, middle.y + 1 + down, size);
        }
        return;
    }
    context->setColor(getWidgetColor(isEnabled));
    switch (kind) {
    case PullDownButton: return drawDirectionTriangle(context, Down, right - 7, bottom - 7, size);
    case ScrollerLeftButton: return drawDirectionTriangle(context, Left, right - halfHeight, bottom - halfHeight, size);
    case ScrollerRightButton:
        return drawDirectionTriangle(context, Right, right - halfHeight, bottom - halfHeight, size);
    // This button arrives higher than it is wide, so the distance from the lower edge is half the
    // width. Half the height would push the arrow towards the track.
    case ScrollerUpButton:
        return drawDirectionTriangle(context, Up, right - rect.width / 2, bottom - rect.width / 2, size);
    case ScrollerDownButton: return drawDirectionTriangle(context, Down, right - halfHeight, bottom - halfHeight, size);
    default: break;
    }
}

void ZKVectorAppearance::drawField(ZKGraphicsContext* context, ZKRect rect, bool isEnabled) {
    const float radius = _textFieldBorderRadius;
    const ZKRef<ZKDrawPath> outline = makeOutline(rect, radius);
    engrave(context, outline);
    fillInside(context, ZKMakeRoundedRectPath(rect, radius), rect, _textFieldBackgroundColor);
    // Follows the fill, which would hide it, and comes before the border, which stays unshaded.
    drawInnerShadow(context, outline, false);
    stroke(context, outline, getBorderColor(isEnabled));
    context->setColor(_graveTopBorderColor);
    // Only the straight stretch between the corners changes colour. A field 100 wide with a radius
    // of 4 gets 92 pixels, starting at x + 4.
    context->fillRect({rect.x + radius, rect.y, rect.width - 2 * radius, 1});
}

// -- Parts that move

void ZKVectorAppearance::drawPart(ZKGraphicsContext* context, int32_t kind, ZKRect rect, float value, float proportion,
                                  bool isEnabled, int32_t highlighted, bool) {
    switch (kind) {
    case Scroller: return drawScrollerKnob(context, rect, rect.width <= rect.height, value, proportion, isEnabled);
    case HorizontalScroller:
    case VerticalScroller:
        return drawScrollerKnob(context, rect, kind == VerticalScroller, value, proportion, isEnabled);
    case CircularSlider: return drawDialValue(context, rect, value, proportion, isEnabled);
    case Slider: return drawSlider(context, rect, value, isEnabled);
    // The focus flag has no name here and is dropped: the inherited method gets false whatever the
    // caller passed.
    default: Inherited::drawPart(context, kind, rect, value, proportion, isEnabled, highlighted, false);
    }
}

void ZKVectorAppearance::drawScrollerKnob(ZKGraphicsContext* context, ZKRect rect, bool isVertical, float value,
                                          float proportion, bool isEnabled) {
    const ZKRect track = getContentRect(isVertical ? VerticalScroller : HorizontalScroller, rect);
    ZKRect knob = track;
    if (isVertical) {
        // Never shorter than the track is wide, so the round ends have room. A track 160 high and
        // 15 wide with a proportion of 0.25 has a knob of 40; at a value of 0.5 it starts 60 down,
        // half of the 120 left to move in.
        knob.height = std::max(track.height * proportion, track.width);
        knob.y += (track.height - knob.height) * value;
    } else {
        knob.width = std::max(track.width * proportion, track.height);
        knob.x += (track.width - knob.width) * value;
    }
    // Shrinks after the placing, which leaves the same margin at both ends of the way.
    knob = ZKGrowRect(knob, -_scrollerKnobMargin);
    const float radius = std::floor((isVertical ? knob.width : knob.height) / 2);
    if (const ZKRef<ZKColorGradient> color = _scrollerKnobBackgroundColor) {
        // Borrowed and put back as in drawBezel, since this gradient is a shared member too.
        const float angle = color->getAngle();
        color->rotate(isVertical ? -pi / 2 : 0);
        const ZKScopeExit end([&] { color->setAngle(angle); });
        fillInside(context, ZKMakeRoundedRectPath(knob, radius), knob, color);
    }
    stroke(context, makeOutline(knob, radius), getBorderColor(isEnabled));
}

// Lit from above: the gradient's middle lies over the ball's.
void ZKVectorAppearance::drawBall(ZKGraphicsContext* context, ZKPoint center, float radius, bool isEnabled,
                                  ZKColor* color) {
    // With a radius of 10 the colour spans from 42 above the centre to 18 below. Its middle is 12
    // above the centre, and the clip shows just the slice that the ball covers.
    fillInside(context, makeCircle({center.x + 0.5f, center.y + 0.5f}, radius),
               {center.x - radius, center.y - 4.2f * radius, 2 * radius + 1, 6 * radius}, color);
    context->setLineWidth(1);
    context->setColor(getBorderColor(isEnabled));
    context->strokeCircle(center, radius);
}

// The knob grows with the value, and the line makes room for it.
void ZKVectorAppearance::drawSlider(ZKGraphicsContext* context, ZKRect rect, float value, bool isEnabled) {
    // The radius goes from 4 to 7, and both ends of the way are worked out from it, so the knob
    // stays within the rectangle. In one 100 wide at x 0 the knob's centre goes from 5 at value 0
    // to 91 at value 1.
    const float radius = 4 + 3 * value;
    const float start = rect.x + radius + 1;
    const float end = rect.x + rect.width - radius - 2;
    const ZKPoint knob{start + value * (end - start), rect.y + rect.height / 2};

    const float middle = std::floor(knob.y);
    const float top = middle - _sliderLineThickness;
    const float bottom = middle + _sliderLineThickness;
    const float left = rect.x - _sliderLineThickness;
    const float right = rect.x + rect.width - 1 + _sliderLineThickness;
    // The bend is a fifth wider than the knob, but must not pass the line's right end. At value 1
    // in a width of 100 with a line thickness of 0, the end is at 99 and the knob at 91, so 8 is
    // taken instead of 8.4.
    const float notch = std::min(1.2f * radius, right - knob.x);
    const ZKRef<ZKDrawPath> track = ZKNew<ZKDrawPath>();
    // Runs along the top to the right, over the knob, and back along the bottom, under the knob.
    // The two arcs have opposite angles so that the outline goes round without crossing itself.
    track->moveTo(left, top);
    track->appendArc(knob.x, top, notch, pi, 0, false);
    track->lineTo(right, top);
    track->lineTo(right, bottom);
    track->appendArc(knob.x, bottom, notch, 0, pi, false);
    track->lineTo(left, bottom);
    track->close();
    engrave(context, track);
    context->setColor(getLightGrayColor());
    context->fillDrawPath(track);
    stroke(context, track, getBorderColor(isEnabled));
    drawBall(context, knob, radius, isEnabled, isEnabled ? _ballWidgetFillColor : _disabledBallWidgetFillColor);
}

void ZKVectorAppearance::drawDialValue(ZKGraphicsContext* context, ZKRect rect, float value, float proportion,
                                       bool isEnabled) {
    const auto half = static_cast<float>(ZKTruncate(rect.height) / 2);
    const float radius = half - 2;
    const ZKPoint center{rect.x + rect.height / 2, rect.y + rect.height / 2};
    const DialSector angles = getDialSector(value, proportion);
    const ZKRef<ZKDrawPath> sector = ZKNew<ZKDrawPath>();
    sector->moveToPoint(center);
    sector->appendArc(center.x, center.y, half - 0.5f, angles.start, angles.end, false);
    sector->close();

    context->saveGraphicsState();
    // Two pixels smaller than the dial, so the sector's shifted copy stays off the rim. As in the
    // tab, the clip precedes the shift.
    context->clipToPath(makeCircle(center, radius));
    context->translate(0, 2);
    context->setColor(_controlGraveColor);
    context->fillDrawPath(sector);
    context->restoreGraphicsState();
    // The same proportions as in drawBall, so the sector is lit from above like the ball it lies
    // on.
    fillInside(context, sector, {center.x - radius, center.y - 4.2f * radius, 2 * radius, 6 * radius},
               isEnabled ? _ballWidgetFillColor : _disabledBallWidgetFillColor);
}

// -- Titles, borders, boxes

void ZKVectorAppearance::drawTitle(ZKGraphicsContext* context, int32_t kind, ZKRect rect, ZKString* title, ZKFont* font,
                                   int32_t alignment, bool isEnabled, bool isPressed, int32_t position) {
    // The inherited method gets PushButton in its place, and the test below then engraves this
    // title too.
    if (kind == LightBandButton)
        kind = PushButton;
    const auto draw = [&](float dx, float dy) {
        context->translate(dx, dy);
        Inherited::drawTitle(context, kind, rect, title, font, alignment, isEnabled, isPressed, position);
        context->translate(-dx, -dy);
    };
    // Relies on the order of the kinds: those numbered from PushButton up to PullDownButton have
    // to be the ones with a button's title.
    const bool isEngraved = (kind >= PushButton && kind <= PullDownButton) || kind == Label || kind == DefaultButton;
    if (isEngraved) {
        // The reference holds on to the old colour while another takes its place. It comes back at
        // the end of this block, before the title itself is drawn.
        const ZKRef<ZKColor> titleColor = getTitleColor();
        setTitleColor(_controlGraveColor);
        const ZKScopeExit end([&] { setTitleColor(titleColor); });
        // Copies half a pixel to either side make the light edge a little broader than the
        // letters.
        for (const float dx : {0.0f, -0.5f, 0.5f})
            draw(dx, 1);
    }
    draw(0, 0);
}

void ZKVectorAppearance::drawBorder(ZKGraphicsContext* context, int32_t style, ZKRect rect) {
    const float bottom = rect.y + rect.height - 1;
    switch (style) {
    case SunkenBorder:
        context->setLineWidth(1);
        context->setColor(_graveBorderColor);
        context->strokeRect(rect);
        context->setColor(_controlGraveColor);
        // One pixel below the rectangle, so this style paints outside the frame it is given.
        return context->drawLine(rect.x, bottom + 1, rect.x + rect.width - 1, bottom + 1);
    case GrayBorder: {
        const float radius = _separatorBorderRadius;
        const ZKRef<ZKDrawPath> outline = makeOutline(rect, radius);
        fillInside(context, ZKMakeRoundedRectPath(rect, radius), rect, _separatorBorderFillColor);
        drawInnerShadow(context, outline, false);
        context->saveGraphicsState();
        context->translate(0, 1);
        // Set after the shift, so it moves down with the line. For a height of 50 and a radius of
        // 5 it begins at 45 and is 7 high, which takes in the lower corners and the row below
        // them.
        context->clipToRect({rect.x, rect.y + rect.height - radius, rect.width, radius + 2});
        stroke(context, outline, _controlGraveColor); // only the lower end catches light
        context->restoreGraphicsState();
        return stroke(context, outline, _controlBorderColor);
    }
    case RaisedBorder: return stroke(context, makeOutline(rect, _squareButtonBorderRadius), _controlBorderColor);
    case 5: return stroke(context, makeOutline(rect, _roundedButtonBorderRadius), _controlBorderColor);
    default: Inherited::drawBorder(context, style, rect);
    }
}

void ZKVectorAppearance::drawTitledBox(ZKGraphicsContext* context, int32_t style, ZKRect rect, ZKString* title) {
    drawBorder(context, style, rect);
    if (!title || title->getLength() == 0)
        return;
    ZKFont* font = getSystemFont()->fontWithStyle(ZKFont::Bold);
    const float width = font->getStringWidth(title).width;
    context->setFont(font);
    context->setLineWidth(1);
    // Paints over the border behind the title and so takes for granted that the box stands on the
    // window's background. In a box 200 wide, a title of 60 clears the stretch from 70 to 130.
    context->setColor(getWindowBackgroundColor());
    context->drawLine(rect.x + (rect.width - width) / 2, rect.y, rect.x + (rect.width + width) / 2, rect.y);
    context->setColor(getBlackColor());
    // Twelve high and starting 6 above the box, so that the border runs through its middle.
    context->drawStringInRect(title, {rect.x, rect.y - 6, rect.width, 12},
                              ZKGraphicsContext::AlignCenter | ZKGraphicsContext::AlignTop);
}

void ZKVectorAppearance::drawTextFieldBackground(ZKGraphicsContext* context, ZKRect rect) {
    context->setColor(_menuBackgroundColor);
    context->fillRect(rect);
    context->setLineWidth(1);
    context->setColor(_controlBorderColor);
    context->strokeRect(rect);
}

// -- Places

void ZKVectorAppearance::addControlOutlineToPath(ZKGraphicsContext* context, int32_t kind, ZKRect rect) {
    if (kind != ScrollerDownButton && kind != Slider)
        return Inherited::addControlOutlineToPath(context, kind, rect);
    const float radius = rect.height / 2;
    // The centre of the right end. In a rectangle 100 by 20 at x 0 it lies at 89 and the left one
    // at 10. The path goes down around the right end, back along the bottom and up around the
    // left.
    const float right = rect.x + rect.width - 1 - radius;
    context->moveTo(right, rect.y);
    context->appendArc(right, rect.y + radius, radius, -pi / 2, pi / 2, false);
    context->appendArc(rect.x + radius, rect.y + radius, radius, pi / 2, 1.5f * pi, false);
    context->lineTo(right, rect.y);
}

ZKRect ZKVectorAppearance::getContentRect(int32_t kind, ZKRect rect) {
    // Both buttons are taken off at the end, each as long as the scroller is thick. A vertical one
    // of 15 by 200 with a margin of 2 leaves 168, or 198 without buttons.
    const float buttons = hasScrollerButtons() ? 2 : 0;
    switch (kind) {
    case PopUpButton:
    case PullDownButton: {
        const float inset = getBezelInset();
        // The bezel's inset counts at the sides only; the 2 pixels after it count all round. An
        // inset of 4 turns 100 by 20 into 88 by 16.
        return ZKGrowRect({rect.x + inset, rect.y, rect.width - 2 * inset, rect.height}, -2);
    }
    case Scroller: return getContentRect(rect.width > rect.height ? HorizontalScroller : VerticalScroller, rect);
    case HorizontalScroller:
        return {rect.x + _scrollerMargin, rect.y, rect.width - buttons * rect.height - _scrollerMargin, rect.height};
    case VerticalScroller:
        return {rect.x, rect.y + _scrollerMargin, rect.width, rect.height - buttons * rect.width - _scrollerMargin};
    default: return Inherited::getContentRect(kind, rect);
    }
}

ZKRect ZKVectorAppearance::getDrawingRect(int32_t kind, ZKRect rect) {
    switch (kind) {
    case PushButton:
    case TextField:
    // The additional row holds the line that engrave draws below the shape.
    case HalfButton: return {rect.x, rect.y, rect.width, rect.height + 1};
    // The knob's size depends on the value and not on the height, so a low slider still asks for
    // 21 rows.
    case Slider: return {rect.x, rect.y, rect.width + 1, std::max(rect.height, 20.0f) + 1};
    default: return Inherited::getDrawingRect(kind, rect);
    }
}

ZKRect ZKVectorAppearance::getTitledBoxFrame(int32_t, ZKRect rect, ZKString* title) {
    // The upper edge moves and the lower one stays: y 20 and height 100 become 15 and 105.
    return title ? ZKRect{rect.x, rect.y - 5, rect.width, rect.height + 5} : rect;
}
