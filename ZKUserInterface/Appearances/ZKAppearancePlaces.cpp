/*
 * Works out where the parts of controls, boxes, badges and menu items lie, without drawing
 * anything. getContentRect takes bezels, arrows and scroller buttons off a control's rectangle,
 * and getKnobRect places the moving part inside what is left. Results depend on the arguments and
 * on measures such as getBezelInset and the system font, so a change to those moves drawing and
 * layout together.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Graphics/ZKWholePixels.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

ZKRect moveInSides(ZKRect rect, float inset) { return {rect.x + inset, rect.y, rect.width - 2 * inset, rect.height}; }

} // namespace

// drawTitle and drawMenuItem come here when they are given defaultAlignment.
int32_t ZKAppearance::getTitleAlignment(int32_t kind) {
    constexpr int32_t left = 0;
    constexpr int32_t center = 2;
    return kind == TextField || kind == DataField || kind == ComboBox || kind == MenuItem ? left : center;
}

// -- Borders

float ZKAppearance::getBorderWidth(int32_t style, int32_t) {
    // The side is ignored, so a border is equally wide all round. The test includes the bare
    // styles 5 and 8 that drawBorder knows.
    return (style >= BlackBorder && style <= 5) || style == 8 ? 1 : 0;
}

ZKRect ZKAppearance::getContentRectInsideBorder(int32_t style, ZKRect rect) {
    const float left = getBorderWidth(style, LeftSide);
    const float top = getBorderWidth(style, TopSide);
    return {rect.x + left, rect.y + top, rect.width - left - getBorderWidth(style, RightSide),
            rect.height - top - getBorderWidth(style, BottomSide)};
}

ZKRect ZKAppearance::getRedrawRect(int32_t kind, ZKRect rect) { return ZKGrowRect(getDrawingRect(kind, rect), 3); }

ZKRect ZKAppearance::getTitledBoxFrame(int32_t, ZKRect rect, ZKString* title) {
    if (!title || title->getLength() == 0)
        return rect;
    const float titleHeight = ZKWholePixels(getSystemFont()->getSize() + 4);
    // Grows upward and keeps the bottom edge: with a title height of 16, a box at y 40 that is 60
    // high becomes y 24 and 76 high, still ending at 100.
    return {rect.x, rect.y - titleHeight, rect.width, rect.height + titleHeight};
}

// -- Inside controls

ZKRect ZKAppearance::getContentRect(int32_t kind, ZKRect rect) {
    const float inset = getBezelInset();
    switch (kind) {
    case PopUpButton:
    case PullDownButton:
        // The arrow takes a square at the right. With an inset of 4, a button of 100 by 20 at 0, 0
        // ends up with content at 6, 2 of 68 by 16.
        rect.width -= rect.height; // room for the arrow
        [[fallthrough]];
    case PushButton:
    case TextField:
    case HeaderField:
    case DataField: return ZKGrowRect(moveInSides(rect, inset), -2);
    case SwitchButton:
    case RadioButton: return {rect.x + rect.height, rect.y, rect.width - rect.height, rect.height};
    case ProgressBar:
    case Slider:
    case VolumeSlider:
    case LevelMeter: return ZKGrowRect(rect, -1);
    case Scroller:
    case HorizontalScroller:
    case VerticalScroller:
        // The shape decides the direction, not the kind. Two square buttons come off the far end:
        // an upright scroller of 16 by 200 keeps 168, and 14 by 166 after the margin.
        if (hasScrollerButtons() && isStanding(rect))
            rect.height -= 2 * rect.width;
        else if (hasScrollerButtons())
            rect.width -= 2 * rect.height;
        return ZKGrowRect(rect, -1);
    case ComboBox: return {rect.x + 2 + inset, rect.y + 2, rect.width - 4 - rect.height - 2 * inset, rect.height - 4};
    default: return rect;
    }
}

// Expects value and proportion between 0 and 1 and does not clamp them; a value beyond that puts
// the part outside the track.
ZKRect ZKAppearance::getKnobRect(int32_t kind, ZKRect rect, float value, float proportion) {
    const ZKRect track = getContentRect(kind, rect);
    switch (kind) {
    case ProgressBar: return {track.x, track.y, track.width * value, track.height};
    case Scroller:
    case HorizontalScroller:
    case VerticalScroller: {
        if (track.width > track.height) {
            const float length = std::max(track.width * proportion, track.height);
            return {track.x + (track.width - length) * value, track.y, length, track.height};
        }
        // The knob is at least as long as the track is wide, and value spreads over the rest. In a
        // track of 14 by 166, proportion 0.25 gives a length of 41.5, and value 0.5 puts it 62.25
        // down.
        const float length = std::max(track.height * proportion, track.width);
        return {track.x, track.y + (track.height - length) * value, track.width, length};
    }
    // Both buttons stand at the far end.
    case ScrollerLeftButton: return {rect.x + rect.width - 2 * rect.height, rect.y, rect.height, rect.height};
    // The buttons are measured from rect, because track has already lost their room.
    case ScrollerRightButton: return {rect.x + rect.width - rect.height, rect.y, rect.height, rect.height};
    case ScrollerUpButton: return {rect.x, rect.y + rect.height - 2 * rect.width, rect.width, rect.width};
    case ScrollerDownButton: return {rect.x, rect.y + rect.height - rect.width, rect.width, rect.width};
    case Slider:
    case VolumeSlider:
        if (isStanding(track))
            return {track.x, track.y + (track.height - track.width) * value, track.width, track.width};
        return {track.x + (track.width - track.height) * value, track.y, track.height, track.height};
    case LevelMeter: {
        if (track.width > track.height)
            return {track.x, track.y, ZKWholePixels(track.width * value), track.height};
        const float length = ZKWholePixels(track.height * value);
        // An upright meter fills from the bottom, so its top moves up as the value grows.
        return {track.x, track.y + track.height - length, track.width, length};
    }
    default: return rect;
    }
}

ZKAppearance::DialSector ZKAppearance::getDialSector(float value, float proportion) {
    constexpr float pi = std::numbers::pi_v<float>;
    constexpr float wholeTurn = 1.5f * pi;
    constexpr float least = 0.01f;
    // A proportion of exactly 1 fills from the first end; otherwise the sector grows from the top
    // to either side. Value 0.75 then gives -0.5 pi to -0.125 pi, and 0.25 gives -0.875 pi to -0.5
    // pi. The least amount keeps a sliver visible at the starting point.
    if (proportion == 1) {
        constexpr float firstEnd = -1.25f * pi;
        return {firstEnd, firstEnd + std::max(value, least) * wholeTurn};
    }
    constexpr float top = -0.5f * pi;
    const float offset = std::abs(value - 0.5f) < least ? least : value - 0.5f;
    return {std::min(top, top + offset * wholeTurn), std::max(top, top + offset * wholeTurn)};
}

// -- Badges and menus

ZKRect ZKAppearance::getAlertBadgeRect(int32_t, ZKRect rect) {
    const ZKSize size = getAlertBadgeImage()->getSize();
    // Hangs over the top right corner: on a rect 100 wide at 0, 0, a badge of 13 by 13 lies at x
    // 90 and y -5, so it sticks out by 3 on the right.
    return {rect.x + rect.width - 1 - size.width + 4, rect.y - 5, size.width, size.height};
}

ZKSize ZKAppearance::getMenuItemSize(ZKString* title, ZKFont* font, bool hasCheckMarkColumn) {
    if (!font)
        font = getSystemFont();
    const bool isSeparator = title && title->isEqual("-"_zk);
    const float lineHeight = font->getSize() + 4;
    const float height = isSeparator ? ZKWholePixels(lineHeight / 3) : lineHeight;
    // Must match the column that drawMenuItem takes off the text.
    const float checkMarkWidth = hasCheckMarkColumn ? getBezelInset() + 12 : 0;
    // Half the height is kept for a submenu triangle whether or not there is one. A title 50 wide
    // at height 16, with a column of 16, needs 50 + 18 + 16 + 8 = 92.
    return {font->getStringWidth(title).width + 18 + checkMarkWidth + ZKWholePixels(height / 2), height};
}
