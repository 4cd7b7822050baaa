/*
 * Draws flat controls, titles, menus, boxes and badges in the colours that descriptionDidChange
 * looks up by name, and tells how much room they need. drawControl and drawPart pack their
 * arguments into a ZKFlatControl and pick one of its methods by kind; kinds without a case go to
 * the inherited appearance. drawControl also remembers the state of the control, which drawTitle
 * and getContentRect read afterwards, so a title has to be drawn right after its own control.
 * Insets in getContentRect and getMenuItemSize match the places where arrows, boxes and check
 * marks are drawn, and have to change together with them.
 */
#include "ZKUserInterface/Appearances/ZKFlatAppearance.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Controls/ZKControl.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKShapes.h"
#include "ZKUserInterface/Text/ZKTextCropping.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(ZKFlatAppearance);

namespace {

// Draws in the colour that the context already has, so callers set it first. Text may be up to a
// pixel too wide before it is cropped: in a rectangle 50 wide, 50.6 stays whole and 51 is cropped.
void drawLine(ZKGraphicsContext* context, ZKString* text, ZKFont* font, ZKRect rect, int32_t alignment) {
    if (!text || text->getLength() == 0)
        return;
    float width = font->getStringWidth(text).width;
    if (width >= rect.width + 1) {
        // The cropped text is measured again, because right and centred alignment need its new
        // width.
        text = ZKCropText(text, font, rect.width, ZKControl::CropsEnd);
        width = font->getStringWidth(text).width;
    }
    // The low four bits choose the horizontal side, and a side that is neither right nor centre
    // counts as left. The full value goes on to getTopInRect for the vertical place.
    const int32_t side = alignment & 0xF;
    const float x = side == ZKGraphicsContext::AlignRight    ? rect.x + rect.width - width
                    : side == ZKGraphicsContext::AlignCenter ? rect.x + std::floor((rect.width - width) / 2)
                                                             : rect.x;
    // The clip and the font last until the restore below. The clip also cuts the fraction of a
    // pixel by which uncropped text may stick out.
    context->saveGraphicsState();
    context->clipToRect(rect);
    context->setFont(font);
    // The string is placed by its baseline, which is the top of the line plus the ascender,
    // rounded to keep whole pixels.
    context->drawString(text, x, font->getTopInRect(rect, alignment) + std::round(font->getAscender()));
    context->restoreGraphicsState();
}

// Steppers have a sign for a title: no letter would stand as straight.
bool drawSign(ZKGraphicsContext* context, ZKString* title, ZKRect rect) {
    // A null title is no sign, so it returns false and the caller goes on as for ordinary text.
    const bool isPlus = title && title->isEqual("+"_zk);
    if (!isPlus && !(title && title->isEqual("-"_zk)))
        return false;
    constexpr float size = 5;
    // The added 1 rounds the place to the right when the sign can't be centred exactly: in a width
    // of 16 it starts at 6, with 6 pixels free on its left and 5 on its right. In a width of 15 it
    // starts at 5, with 5 on both sides.
    const float x = rect.x + std::floor((rect.width - size + 1) / 2);
    const float y = rect.y + std::floor(rect.height / 2);
    context->fillRect({x, y, size, 1});
    if (isPlus)
        context->fillRect({x + 2, y - 2, 1, size});
    return true;
}

} // namespace

// -- Fonts

ZKFont* ZKFlatAppearance::getOwnFontWithHeight(float height) {
    // A height of zero or less asks for the system font as it is. Other heights scale the system
    // font below the size of the user font, and the user font from that size on: with a user font
    // of 12, a height of 11 takes the system font and 12 the user font.
    if (height <= 0)
        return getSystemFont();
    return (height < getUserFont()->getSize() ? getSystemFont() : getUserFont())->fontWithHeight(height);
}

// -- Colours

void ZKFlatAppearance::descriptionDidChange() {
    // A name that the description lacks gives black, so drawing code needn't test the colours for
    // null.
    const auto find = [&](const char* name) {
        ZKColor* color = getNamedColor(ZKString::createStaticWithConstCString(name));
        return color ? color : getBlackColor();
    };
    // Designated initialisers have to stand in the order in which ZKFlatColors declares its
    // fields, so a new colour goes in the same place in both.
    _colors = {
        .ground = find("ground"),
        .panel = find("panel"),
        .raised = find("raised"),
        .pressed = find("pressed"),
        .line = find("line"),
        .track = find("track"),
        .edge = find("edge"),
        .ink = find("ink"),
        .ink2 = find("ink2"),
        .ink3 = find("ink3"),
        .accent = find("accent"),
        .mute = find("mute"),
        .deep = find("deep"),
        .warn = find("warn"),
    };
    // The badge was painted in the former colours. Dropping it makes getAlertBadgeImage paint a
    // new one when it is next asked for.
    _alertBadge = nullptr;
}

ZKColor* ZKFlatAppearance::getTextColor(int32_t kind, bool isEnabled, bool isHighlighted) {
    // Disabled wins over highlighted. Labels, headers and tabs use the quieter ink until they are
    // highlighted.
    if (!isEnabled)
        return _colors.ink3;
    const bool isQuiet = kind == Label || kind == HeaderField || kind == Tab;
    return isQuiet && !isHighlighted ? _colors.ink2 : _colors.ink;
}

ZKColor* ZKFlatAppearance::getInactiveSelectedTextBackgroundColor(int32_t, bool) { return _colors.mute; }

// -- Controls

void ZKFlatAppearance::drawControl(ZKGraphicsContext* context, int32_t kind, ZKRect rect, int32_t style, int32_t state,
                                   bool isEnabled, int32_t highlighted, bool isFocused) {
    // Kept before the kind is looked at, so that it also holds for kinds that draw nothing here or
    // are passed on to the inherited appearance.
    _stateOfLastControl = state;
    const ZKFlatControl control{_colors, context, rect, state, isEnabled, highlighted != 0, isFocused};
    switch (kind) {
    case PushButton:
    case DefaultButton: return control.drawButton(kind == DefaultButton);
    // The arrows go over the button's surface, so the button is drawn first. The combo box below
    // keeps the same order.
    case PopUpButton: control.drawButton(false); return control.drawPopUpArrows();
    case PullDownButton: control.drawButton(false); return control.drawPullDownArrow();
    case SwitchButton: return control.drawCheckBox();
    case RadioButton: return control.drawRadioButton();
    case TextField: return control.drawField();
    case ComboBox: control.drawField(); return control.drawComboBoxArrow();
    case Triangle: return control.drawTriangle();
    case Tab: return control.drawTab();
    case HeaderField: return control.drawHeaderField();
    case Separator: return control.drawDivider();
    case Slider:
    case VolumeSlider: return control.drawSliderTrack();
    case CircularSlider: return control.drawDial();
    // A value of 0 draws just the empty track. drawPart draws the track again, with the bar over
    // it.
    case ProgressBar: return control.drawProgress(0);
    // This is the ground of the meter; the level and its peak come from drawPart.
    case LevelMeter: context->setColor(_colors.line); return context->fillRect(rect);
    case TextFieldArrowUp:
    case TextFieldArrowDown: return control.drawStepper(kind == TextFieldArrowUp);
    case SplitViewDivider: return control.drawGrip();
    // These kinds get no surface of their own. The knobs of scrollers are drawn by drawPart.
    case DataField:
    case Scroller:
    case HorizontalScroller:
    case VerticalScroller: return;
    default: return Inherited::drawControl(context, kind, rect, style, state, isEnabled, highlighted, isFocused);
    }
}

void ZKFlatAppearance::drawPart(ZKGraphicsContext* context, int32_t kind, ZKRect rect, float value, float proportion,
                                bool isEnabled, int32_t highlighted, bool isFocused) {
    // Parts come without a state. Off stands in for it, as the methods called below don't read it,
    // and the state remembered for titles stays as it was.
    const ZKFlatControl control{_colors, context, rect, Off, isEnabled, highlighted != 0, isFocused};
    switch (kind) {
    case Slider:
    case VolumeSlider: return control.drawSliderCap(getKnobRect(kind, rect, value, proportion));
    // The arc follows both value and proportion. The pointer takes the end of the sector for a
    // proportion of 1, so that its angle depends on the value alone.
    case CircularSlider: {
        const DialSector sector = getDialSector(value, proportion);
        return control.drawDialValue(sector.start, sector.end, getDialSector(value, 1).end);
    }
    // No colour is set for these chevrons or the one below, so they take the one that the context
    // has.
    case PopUpButton: // in tables
        ZKFillChevron(context, {rect.x + rect.width / 2, rect.y + rect.height / 2 - 1.5f}, false);
        return ZKFillChevron(context, {rect.x + rect.width / 2, rect.y + rect.height / 2 + 1.5f}, true);
    case PullDownButton: return ZKFillChevron(context, {rect.x + rect.width / 2, rect.y + rect.height / 2 - 1}, true);
    case ProgressBar: return control.drawProgress(value);
    case LevelMeter:
        // For a meter, value is the level and proportion is the peak. Both are turned into
        // rectangles in the same way.
        return control.drawLevel(getKnobRect(kind, rect, value, 0), getKnobRect(kind, rect, proportion, 0));
    case Scroller:
    case HorizontalScroller:
    case VerticalScroller: return control.drawScrollerKnob(getKnobRect(kind, rect, value, proportion));
    default: return Inherited::drawPart(context, kind, rect, value, proportion, isEnabled, highlighted, isFocused);
    }
}

// -- Titles

ZKColor* ZKFlatAppearance::getTitleColorOfKind(int32_t kind, bool isEnabled, bool isPressed) {
    // A title colour of the appearance goes before everything else, even for disabled controls.
    if (getTitleColor())
        return getTitleColor();
    const bool isButton = kind == PushButton || kind == DefaultButton || kind == PopUpButton || kind == PullDownButton;
    const bool isOn = _stateOfLastControl == On;
    // Matches the surfaces of drawButton: a button that is on is filled with the accent, or with
    // the deep colour when disabled, and needs a title that stands out from it. While pressed it
    // has the ordinary pressed surface, so the ordinary ink will do.
    if (isButton && isOn && !isPressed)
        return isEnabled ? _colors.ground : _colors.ink2;
    return getTextColor(kind, isEnabled, isOn);
}

void ZKFlatAppearance::drawTitle(ZKGraphicsContext* context, int32_t kind, ZKRect rect, ZKString* title, ZKFont* font,
                                 int32_t alignment, bool isEnabled, bool isPressed, int32_t) {
    if (alignment == defaultAlignment)
        alignment = getTitleAlignment(kind);
    // Without this, a label drawn after a control that is on would take that state for its own and
    // get the stronger ink. It has to come before the colour is chosen.
    if (kind == Label)
        _stateOfLastControl = Off;
    context->setColor(getTitleColorOfKind(kind, isEnabled, isPressed));
    // The sign is filled in the colour set above, so the order of these two steps matters.
    if (kind == PushButton && drawSign(context, title, rect))
        return;
    ZKFont* titleFont = font ? font : getSystemFont();
    ZKRect content = getContentRect(kind, rect);
    const ZKRect whole = ZKGrowRect(rect, -1);
    // A number that needs them takes the margins of its field, too.
    const float width = kind == TextField ? titleFont->getStringWidth(title).width : 0;
    // A field 30 wide has a content of 24 and a whole of 28. A number 26 wide gets the 28 and is
    // shown in full, while one 40 wide stays in the 24 and is cropped there.
    if (width > content.width && width <= whole.width)
        content = whole;
    drawLine(context, title, titleFont, content, alignment);
}

int32_t ZKFlatAppearance::getTitleAlignment(int32_t kind) {
    const bool isCentered = kind == PushButton || kind == DefaultButton || kind == Tab;
    return isCentered ? ZKGraphicsContext::AlignCenter : ZKGraphicsContext::AlignLeft;
}

// Above the first item of a menu, and below the last.
ZKSize ZKFlatAppearance::getControlContentInset(int32_t kind) { return {0, kind == MenuItem ? 4.0f : 0}; }

// -- Borders and surfaces

void ZKFlatAppearance::drawBorder(ZKGraphicsContext* context, int32_t style, ZKRect rect) {
    if (style == NoBorder)
        return;
    context->setColor(style == BlackBorder ? _colors.edge : _colors.line);
    context->setLineWidth(1);
    // This line lies just outside the rectangle, in the row above it. Other styles are stroked
    // around the rectangle if they have any width at the top.
    if (style == LineAboveBorder)
        context->fillRect({rect.x, rect.y - 1, rect.width, 1});
    else if (getBorderWidth(style, TopSide) > 0)
        context->strokeRect(rect);
}

void ZKFlatAppearance::drawTitledBox(ZKGraphicsContext* context, int32_t style, ZKRect rect, ZKString* title) {
    drawBorder(context, style, rect);
    // The rectangle is the box itself, without its title. The frame with the title begins higher,
    // and the strip between the two tops is where the title goes.
    const ZKRect whole = getTitledBoxFrame(style, rect, title);
    context->setColor(_colors.ink2);
    drawLine(context, title, getSystemFont(), {rect.x, whole.y, rect.width, rect.y - whole.y}, 0);
}

void ZKFlatAppearance::drawTextFieldBackground(ZKGraphicsContext* context, ZKRect rect) {
    context->setColor(_colors.panel);
    context->fillRect(rect);
    drawBorder(context, BlackBorder, rect);
}

void ZKFlatAppearance::drawToolTipBackground(ZKGraphicsContext* context, ZKRect rect) {
    // Tool tips are reversed: the ground is ink, and getToolTipTextColor gives the ground colour
    // for the text.
    context->setColor(_colors.ink);
    context->fillRect(rect);
}

void ZKFlatAppearance::drawDraggingDestinationIndicator(ZKGraphicsContext* context, ZKRect rect) {
    context->setColor(getDraggingDestinationIndicatorColor());
    context->setLineWidth(2);
    // The left and top edges move in by one while the right and bottom stay: x 10 with width 20
    // becomes x 11 with width 19, and both end at 30.
    context->strokeRect({rect.x + 1, rect.y + 1, rect.width - 1, rect.height - 1});
}

ZKImage* ZKFlatAppearance::getAlertBadgeImage() {
    // Painted at the first request and then kept until the colours change. The appearance holds
    // the reference.
    if (!_alertBadge) {
        _alertBadge = ZKNew<ZKImage>();
        _alertBadge->initWithSize(13, 13);
        _alertBadge->lockFocus();
        ZKGraphicsContext* context = _alertBadge->getGraphicsContext();
        context->setColor(_colors.warn);
        // A radius of 6 around 6.5 reaches from 0.5 to 12.5, which fits the 13 pixels. The
        // exclamation mark stands in column 6, the middle one, with its stem in rows 3 to 7 and
        // its dot in row 9.
        context->fillCircle({6.5f, 6.5f}, 6);
        context->setColor(_colors.ground);
        context->fillRect({6, 3, 1, 5});
        context->fillRect({6, 9, 1, 1});
        _alertBadge->unlockFocus();
    }
    return _alertBadge;
}

// -- Menus

void ZKFlatAppearance::drawCheckMark(ZKGraphicsContext* context, ZKRect rect, bool isEnabled, bool isOn,
                                     bool isHighlighted) {
    if (!isOn)
        return;
    // Highlighted wins over disabled here, because the mark then lies on the accent.
    context->setColor(isHighlighted ? _colors.ground : isEnabled ? _colors.ink : _colors.ink3);
    ZKFillCheckMark(context, {rect.x, rect.y + std::floor((rect.height - 12) / 2)});
}

void ZKFlatAppearance::drawMenuItem(ZKGraphicsContext* context, ZKRect rect, ZKString* title, ZKFont* font,
                                    int32_t alignment, bool hasSubmenu, bool isEnabled, bool isHighlighted,
                                    bool isChecked, bool hasCheckMarkColumn, int32_t submenuDirection) {
    // A title of a single hyphen makes a separator, whatever the other arguments say. At the
    // height of 7 from getMenuItemSize, the line lies in row 3, with three rows above and three
    // below.
    if (title && title->isEqual("-"_zk)) {
        context->setColor(_colors.line);
        return context->fillRect({rect.x + 1, rect.y + std::floor(rect.height / 2), rect.width - 2, 1});
    }
    if (isHighlighted) {
        context->setColor(_colors.accent);
        context->fillRect({rect.x + 1, rect.y, rect.width - 2, rect.height});
    }
    constexpr float inset = 10;
    ZKRect text{rect.x + inset, rect.y, rect.width - 2 * inset, rect.height};
    // The column for the mark moves the text by 12, from 10 to 22, whether or not this item is
    // checked, so that the titles of a menu line up.
    if (hasCheckMarkColumn) {
        drawCheckMark(context, {rect.x + 5, rect.y, 12, rect.height}, isEnabled, isChecked, isHighlighted);
        text.x += 12;
        text.width -= 12;
    }
    ZKColor* color = isHighlighted ? _colors.ground : isEnabled ? _colors.ink : _colors.ink3;
    context->setColor(color);
    drawLine(context, title, font ? font : getSystemFont(), text,
             alignment == defaultAlignment ? getTitleAlignment(MenuItem) : alignment);
    context->setColor(color);
    if (hasSubmenu)
        drawDirectionTriangle(context, submenuDirection, rect.x + rect.width - 9, rect.y + rect.height / 2, 3);
}

ZKSize ZKFlatAppearance::getMenuItemSize(ZKString* title, ZKFont* font, bool hasCheckMarkColumn) {
    if (title && title->isEqual("-"_zk))
        return {20, 7};
    const ZKSize size = (font ? font : getSystemFont())->getStringWidth(title);
    // The 22 holds the two insets of 10 from drawMenuItem and 2 to spare; the 34 adds the 12 of
    // the check mark column. A title 50.3 wide and 14 high gives 73 by 16, or 85 by 16 with the
    // column.
    return {std::ceil(size.width) + (hasCheckMarkColumn ? 34.0f : 22.0f), std::max(16.0f, std::ceil(size.height) + 1)};
}

// -- Places

ZKRect ZKFlatAppearance::getContentRect(int32_t kind, ZKRect rect) {
    constexpr float inset = 5;
    constexpr float narrowField = 80; // for a number, which takes nearly all of it
    switch (kind) {
    case TextField: {
        // A field 60 wide keeps 54 for its text, one of 80 keeps 70.
        const float margin = rect.width < narrowField ? 3 : inset;
        return {rect.x + margin, rect.y, rect.width - 2 * margin, rect.height};
    }
    case HeaderField:
    case DataField: return {rect.x + inset, rect.y, rect.width - 2 * inset, rect.height};
    case PopUpButton:
    // The 13 on the right are kept free for the arrow, whose middle lies 7 from the edge. The
    // combo box keeps 17, for an arrow 9.5 from the edge.
    case PullDownButton: return {rect.x + inset, rect.y, rect.width - inset - 13, rect.height};
    case ComboBox: return {rect.x + inset, rect.y, rect.width - inset - 17, rect.height};
    case SwitchButton:
    // The box takes 12, and 6 are left between it and the title.
    case RadioButton: return {rect.x + 18, rect.y, rect.width - 18, rect.height};
    // A tab that is on has a bar of 2 along its bottom, so its title is centred in what remains.
    // This goes by the control drawn last.
    case Tab: return {rect.x, rect.y, rect.width, rect.height - (_stateOfLastControl == On ? 2 : 0)};
    case Scroller:
    case HorizontalScroller:
    case VerticalScroller: return ZKGrowRect(rect, -1);
    default: return rect;
    }
}

ZKRect ZKFlatAppearance::getKnobRect(int32_t kind, ZKRect rect, float value, float proportion) {
    if (kind != Slider && kind != VolumeSlider)
        return Inherited::getKnobRect(kind, rect, value, proportion);
    constexpr float thickness = 7;
    constexpr float longest = 14;
    // Across its track the cap is centred, along it the value moves it over what its thickness
    // leaves free. In 107 by 20, a value of 0.25 gives x 25, y 3 and a cap of 7 by 14. A square
    // counts as standing, and the value isn't clamped here.
    if (rect.width > rect.height) {
        const float height = std::min(longest, rect.height);
        return {rect.x + std::round((rect.width - thickness) * value), rect.y + std::floor((rect.height - height) / 2),
                thickness, height};
    }
    const float width = std::min(longest, rect.width);
    return {rect.x + std::floor((rect.width - width) / 2), rect.y + std::round((rect.height - thickness) * value),
            width, thickness};
}

ZKRect ZKFlatAppearance::getDrawingRect(int32_t kind, ZKRect rect) {
    // drawField paints one pixel beyond the rectangle on each side, and what has to be redrawn
    // must include it.
    return kind == TextField || kind == ComboBox ? ZKGrowRect(rect, 1) : rect;
}
