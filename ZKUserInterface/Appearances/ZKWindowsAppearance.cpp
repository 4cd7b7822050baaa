/*
 * Supplies fixed colours, fonts and measures and builds bevelled borders from lines one pixel
 * wide. A handful of base colours feeds the colour methods, so changing one alters text, menus and
 * bevels together. Borders and titled boxes both end in drawBorderWithGap, which picks the colours
 * by style and has drawEdges draw an outer and an inner frame.
 */
#include "ZKUserInterface/Appearances/ZKWindowsAppearance.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKDrawPath.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(ZKWindowsAppearance);

namespace {

// Each value of rgb makes a function of its own with its own static, so a colour is created at its
// first use and the same object is returned from then on.
template <uint32_t rgb>
ZKColor* keptColor() {
    // The shift binds more tightly than the mask. For 0xD4D0C8, a shift of 16 leaves 0xD4, which
    // is 212 and gives about 0.83 for red.
    constexpr auto channel = [](int shift) { return static_cast<float>(rgb >> shift & 0xFF) / 255; };
    static ZKColor* const color = ZKColor::colorWithClampedRGB(channel(16), channel(8), channel(0));
    return color;
}

ZKColor* getFace() { return keptColor<0xD4D0C8>(); }
ZKColor* getShadow() { return keptColor<0x808080>(); }
ZKColor* getText() { return keptColor<0x000000>(); }
ZKColor* getPaper() { return keptColor<0xFFFFFF>(); }
ZKColor* getSelection() { return keptColor<0x0A246A>(); }

} // namespace

ZKString* ZKWindowsAppearance::getTitle() { return "Windows"_zk; }
ZKString* ZKWindowsAppearance::getIdentifier() { return "WindowsAppearance"_zk; }

ZKFont* ZKWindowsAppearance::getSystemFont() { return ZKFont::getDefaultFont(); }
ZKFont* ZKWindowsAppearance::getFixedWidthFont() { return ZKFont::ansiVariableFontWithHeight(12); }

// -- Colours

ZKColor* ZKWindowsAppearance::getDarkGrayColor() { return keptColor<0x404040>(); }
ZKColor* ZKWindowsAppearance::getLightGrayColor() { return getShadow(); }
ZKColor* ZKWindowsAppearance::getWindowBackgroundColor() { return getFace(); }
ZKColor* ZKWindowsAppearance::getShadowColor() { return getText(); }
ZKColor* ZKWindowsAppearance::getControlBackgroundColor(int32_t, bool, bool) { return getPaper(); }

ZKColor* ZKWindowsAppearance::getControlWidgetColor(int32_t kind, bool isEnabled, bool) {
    // Only the triangle turns grey when disabled; the other kinds keep the face colour.
    return kind == Triangle ? getTextColor(kind, isEnabled, false) : getFace();
}

ZKColor* ZKWindowsAppearance::getTextColor(int32_t, bool isEnabled, bool) {
    return isEnabled ? getText() : getShadow();
}

ZKColor* ZKWindowsAppearance::getSelectedTextBackgroundColor(int32_t, bool) { return getSelection(); }
ZKColor* ZKWindowsAppearance::getSelectedTextColor(int32_t, bool) { return getPaper(); }
ZKColor* ZKWindowsAppearance::getAlternateBackgroundColor() { return getFace(); }
ZKColor* ZKWindowsAppearance::getFocusRingColor() { return getText(); }
ZKColor* ZKWindowsAppearance::getTextFieldBackgroundColor() { return getFace(); }
ZKColor* ZKWindowsAppearance::getMenuTextColor() { return getText(); }
ZKColor* ZKWindowsAppearance::getMenuBackgroundColor() { return getPaper(); }
ZKColor* ZKWindowsAppearance::getMenuSelectedTextBackgroundColor() { return getSelection(); }

ZKColor* ZKWindowsAppearance::getHeaderBackgroundColor() {
    // Asks the appearance in use, which need not be this object, so that headers match the data
    // fields shown with them.
    return getCurrentAppearance()->getControlBackgroundColor(DataField, true, false);
}

// -- Borders

namespace {

/// The four lines of a border that is two pixels wide; null for none.
struct BorderColors {
    ZKColor* outerTopLeft = nullptr;
    ZKColor* outerBottomRight = nullptr;
    ZKColor* innerTopLeft = nullptr;
    ZKColor* innerBottomRight = nullptr;
};

// Draws one frame, and the second colour comes later, so it wins in the upper right and lower left
// corners. A null colour leaves out its two sides. The gap breaks the upper edge only.
void drawEdges(ZKGraphicsContext* context, ZKRect rect, ZKRect gap, ZKColor* topLeft, ZKColor* bottomRight) {
    const float right = rect.x + rect.width - 1;
    const float bottom = rect.y + rect.height - 1;
    if (topLeft) {
        context->setColor(topLeft);
        context->drawLine(rect.x, bottom, rect.x, rect.y);
        if (gap.width > 0) {
            // Two pieces, one on each side of the gap. For a frame 200 wide at x 0 and a gap of 60
            // at 8, they run from 0 to 8 and from 68 to 199.
            context->drawLine(rect.x, rect.y, gap.x, rect.y);
            context->drawLine(gap.x + gap.width, rect.y, right, rect.y);
        } else {
            context->drawLine(rect.x, rect.y, right, rect.y);
        }
    }
    if (bottomRight) {
        context->setColor(bottomRight);
        context->drawLine(right, rect.y, right, bottom);
        context->drawLine(right, bottom, rect.x, bottom);
    }
}

} // namespace

void ZKWindowsAppearance::drawBorder(ZKGraphicsContext* context, int32_t style, ZKRect rect) {
    // The empty gap has a width of 0, which keeps the upper edge whole.
    drawBorderWithGap(context, style, rect, {});
}

void ZKWindowsAppearance::drawBorderWithGap(ZKGraphicsContext* context, int32_t style, ZKRect rect, ZKRect gap) {
    if (rect.width < 1 || rect.height < 1)
        return;
    BorderColors colors;
    switch (style) {
    // Names only the outer pair. The inner two stay null, so this border is a single line wide.
    case BlackBorder: colors = {getShadow(), getShadow()}; break;
    case SunkenBorder:
    case 8: colors = {getShadow(), getWhiteColor(), getDarkGrayColor(), getFace()}; break;
    // The inner frame has the outer one's colours the other way round, which looks like a groove
    // cut into the surface.
    case GrayBorder: colors = {getShadow(), getWhiteColor(), getWhiteColor(), getShadow()}; break;
    // Grows by 3 at the sides and by 4 above and below, then takes the colours of a raised border.
    case LineAboveBorder: rect = {rect.x - 3, rect.y - 4, rect.width + 6, rect.height + 8}; [[fallthrough]];
    case RaisedBorder:
    case 5:
    case 6:
    case 7:
    case 9:
    case 12: colors = {getFace(), getDarkGrayColor(), getWhiteColor(), getShadow()}; break;
    default: return;
    }
    // The caller gets its line width back, but not its colour.
    const float lineWidth = context->getLineWidth();
    context->setLineWidth(1);
    drawEdges(context, rect, gap, colors.outerTopLeft, colors.outerBottomRight);
    drawEdges(context, ZKGrowRect(rect, -1), gap, colors.innerTopLeft, colors.innerBottomRight);
    context->setLineWidth(lineWidth);
}

// The upper border runs through the middle of the title.
void ZKWindowsAppearance::drawTitledBox(ZKGraphicsContext* context, int32_t style, ZKRect rect, ZKString* title) {
    // Only the grooved border shows a title. getTitledBoxFrame tests the same things, so both have
    // to change together.
    if (style != GrayBorder || !title || title->getLength() == 0)
        return drawBorder(context, style, rect);
    ZKFont* font = getSystemFont();
    const ZKSize size = font->getStringWidth(title);
    // The 8 added to the width leave 4 free on each side of the centred text. A title 40 wide and
    // 13 high gets a place 48 wide that starts 6 above the box.
    const ZKRect place{rect.x + 8, rect.y - std::trunc(size.height / 2), std::trunc(size.width + 8), size.height};
    context->setColor(getBlackColor());
    context->setFont(font);
    context->drawStringInRect(title, place, ZKGraphicsContext::AlignCenter | ZKGraphicsContext::AlignTop);
    drawBorderWithGap(context, style, rect, place);
}

ZKRect ZKWindowsAppearance::getTitledBoxFrame(int32_t style, ZKRect rect, ZKString* title) {
    if (style != GrayBorder || !title || title->getLength() == 0)
        return rect;
    // Room for the half of the title that stands above the border: a font size of 12 adds 6 at the
    // top, and the lower edge stays.
    const float above = std::floor(getSystemFont()->getSize() * 0.5f);
    return {rect.x, rect.y - above, rect.width, rect.height + above};
}

// -- Surfaces and menus

void ZKWindowsAppearance::drawWindowBackground(ZKGraphicsContext* context, ZKRect rect, ZKRect updateRect) {
    const ZKRef<ZKColor> color = context->getColor();
    context->setColor(getWindowBackgroundColor());
    // Paints just the part that needs it. The colour set before is put back afterwards.
    context->fillRect(ZKIntersectionRect(rect, updateRect));
    context->setColor(color);
}

void ZKWindowsAppearance::drawTextFieldBackground(ZKGraphicsContext* context, ZKRect rect) {
    context->setColor(getTextFieldBackgroundColor());
    context->fillRect(rect);
    // Follows the fill, because the bevel lies within the same rectangle.
    drawBorder(context, 12, rect);
}

void ZKWindowsAppearance::drawCheckMark(ZKGraphicsContext* context, ZKRect rect, bool isEnabled, bool isOn,
                                        bool isHighlighted) {
    if (!isOn)
        return;
    const ZKPoint middle{rect.x + rect.width / 2, rect.y + rect.width / 2};
    // Offsets from the middle, in order around the mark: along its upper side from left to right,
    // then back along its lower side, 3 to 4 pixels further down.
    constexpr ZKPoint corners[] = {{-2, -1}, {0, 2}, {5, -4}, {5, 0}, {0, 5}, {-2, 2}};
    const ZKRef<ZKDrawPath> path = ZKNew<ZKDrawPath>();
    for (const ZKPoint& corner : corners)
        path->lineTo(middle.x + corner.x, middle.y + corner.y);
    // The highlight outweighs isEnabled: on a selected row the mark takes the colour of selected
    // text even when it is disabled.
    context->setColor(isHighlighted ? getSelectedTextColor(Generic, true) : getTextColor(Generic, isEnabled, false));
    context->fillDrawPath(path);
}

ZKSize ZKWindowsAppearance::getMenuItemSize(ZKString* title, ZKFont* font, bool hasCheckMarkColumn) {
    const ZKSize size = Inherited::getMenuItemSize(title, font, hasCheckMarkColumn);
    return {size.width, size.height + 2};
}

// -- Places

ZKRect ZKWindowsAppearance::getDrawingRect(int32_t, ZKRect rect) { return ZKGrowRect(rect, 3); }

ZKRect ZKWindowsAppearance::getContentRect(int32_t kind, ZKRect rect) {
    switch (kind) {
    case PullDownButton:
        // Keeps the button at the right end free, two thirds as wide as it is high, besides the
        // bevel. A control of 100 by 21 gives up 14 and 6 and has 80 by 17 left.
        return {rect.x + 3, rect.y + 2, rect.width - std::trunc(rect.height * 2 / 3) - 6, rect.height - 4};
    case ProgressBar:
    case LevelMeter: return ZKGrowRect(rect, -2);
    case Scroller:
        // Both buttons sit at the far end, each as long as the scroller is thick, so 200 by 16
        // leaves 168.
        return rect.width > rect.height ? ZKRect{rect.x, rect.y, rect.width - 2 * rect.height, rect.height}
                                        : ZKRect{rect.x, rect.y, rect.width, rect.height - 2 * rect.width};
    default: return Inherited::getContentRect(kind, rect);
    }
}
