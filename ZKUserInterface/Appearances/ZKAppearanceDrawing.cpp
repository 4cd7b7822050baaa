/*
 * Paints the parts of controls, windows and menus into a graphics context, in coordinates whose y
 * grows downward. The larger drawings are put together from smaller ones: a menu item calls the
 * check mark and the triangle, and backgrounds and titled boxes call drawBorder. Places come from
 * methods such as getContentRect and getAlertBadgeRect, so drawing and measuring have to agree.
 * Colour, font and line width are set shortly before use and not set back, so what a helper sets
 * carries over into the code after it.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"

#include <algorithm>
#include <cmath>

namespace {

/// The lines along a rectangle's edges, on its own pixels.
struct Edges {
    // The last pixel lies one short of x + width: a rect at x 10 that is 20 wide has left 10 and
    // right 29.
    explicit Edges(ZKRect rect)
        : left(rect.x), top(rect.y), right(rect.x + rect.width - 1), bottom(rect.y + rect.height - 1) {}

    void drawTopLeft(ZKGraphicsContext* context, ZKColor* color) const {
        context->setColor(color);
        context->drawLine(left, top, right, top);
        context->drawLine(left, top, left, bottom);
    }
    // The top right and bottom left corners belong to both pairs of lines, so the pair drawn last
    // gives them their colour. The order of the calls in drawBorder decides this.
    void drawBottomRight(ZKGraphicsContext* context, ZKColor* color) const {
        context->setColor(color);
        context->drawLine(right, bottom, right, top);
        context->drawLine(right, bottom, left, bottom);
    }

    float left, top, right, bottom;
};

// The point is the left end of the short stroke. Leaving aside the thickness of the line, the tick
// reaches from x to x + 10 and from y - 4 to y + 3.
void drawTick(ZKGraphicsContext* context, float x, float y) {
    context->setLineWidth(2);
    context->drawLine(x, y, x + 3, y + 3);
    context->drawLine(x + 3, y + 3, x + 10, y - 4);
}

} // namespace

// -- Frames and shapes

void ZKAppearance::drawBorder(ZKGraphicsContext* context, int32_t style, ZKRect rect) {
    context->setLineWidth(1);
    switch (style) {
    case BlackBorder:
    case GrayBorder:
        context->setColor(style == BlackBorder ? getBlackColor() : getDarkGrayColor());
        context->strokeRect(rect);
        break;
    // The bare numbers 8 and 5 are drawn like the sunken and the raised style, and getBorderWidth
    // counts them as borders too. A style added here needs a width there, or content will cover
    // its lines.
    case SunkenBorder:
    case 8:
        Edges(rect).drawTopLeft(context, getBlackColor());
        Edges(rect).drawBottomRight(context, getDarkGrayColor());
        break;
    case RaisedBorder:
    case 5:
        Edges(rect).drawBottomRight(context, getBlackColor());
        Edges(rect).drawTopLeft(context, getDarkGrayColor());
        Edges(ZKGrowRect(rect, -1)).drawTopLeft(context, getWhiteColor());
        break;
    default: break;
    }
}

// The point is the middle of the base, not of the triangle, and is rounded to whole pixels first.
// A direction other than the four draws nothing.
void ZKAppearance::drawDirectionTriangle(ZKGraphicsContext* context, int32_t direction, float x, float y, float size) {
    x = std::floor(x + 0.5f);
    y = std::floor(y + 0.5f);
    const auto fill = [&](ZKPoint a, ZKPoint b, ZKPoint tip) {
        context->moveToPoint(a);
        context->lineToPoint(b);
        context->lineToPoint(tip);
        context->lineToPoint(a);
        context->fillPath();
    };
    // Up is one larger: for size 4 its base is 10 wide and its tip 5 away, against 8 and 4 for the
    // other directions.
    const float upSize = size + 1;
    switch (direction) {
    case Up: return fill({x - upSize, y}, {x + upSize, y}, {x, y - upSize});
    case Down: return fill({x - size, y}, {x + size, y}, {x, y + size});
    case Left: return fill({x, y - size}, {x, y + size}, {x - size, y});
    case Right: return fill({x, y - size}, {x, y + size}, {x + size, y});
    default: break;
    }
}

// Extends the current path and leaves stroking or filling to the caller. Kinds other than these
// two add nothing.
void ZKAppearance::addControlOutlineToPath(ZKGraphicsContext* context, int32_t kind, ZKRect rect) {
    if (kind != ScrollerDownButton && kind != Slider)
        return;
    const Edges edges(rect);
    context->moveTo(edges.left, edges.top);
    context->lineTo(edges.right, edges.top);
    context->lineTo(edges.right, edges.bottom);
    context->lineTo(edges.left, edges.bottom);
    context->lineTo(edges.left, edges.top);
}

// The title stands above rect, outside it, so the caller must leave the room that
// getTitledBoxFrame adds. With a font size of 12 the title gets a strip 16 high that starts 8 to
// the right of the box.
void ZKAppearance::drawTitledBox(ZKGraphicsContext* context, int32_t style, ZKRect rect, ZKString* title) {
    drawBorder(context, style, rect);
    if (!title || title->getLength() == 0)
        return;
    ZKFont* font = getSystemFont();
    const float titleHeight = std::floor(font->getSize() + 4);
    context->setColor(getBlackColor());
    context->setFont(font);
    context->drawStringInRect(title,
                              {rect.x + std::floor(titleHeight / 2), rect.y - titleHeight, rect.width, titleHeight},
                              ZKGraphicsContext::AlignTop);
}

void ZKAppearance::drawGradientFrame(ZKGraphicsContext* context, ZKRect rect, ZKColor* color) {
    static ZKColor* const outerColor = ZKColor::colorWithClampedRGB(0.6f, 0.65f, 0.7f);
    // Rounded up so that a broken row height still gets its last line. At a height of 0 the loop
    // does not run, and the division by it is never reached.
    const int32_t lineCount = ZKTruncate(std::ceil(getTableRowHeight()));
    rect.height += 10;
    context->setLineWidth(1);
    for (int32_t line = 0; line < lineCount; ++line) {
        const float position = std::sqrt(static_cast<float>(line) / getTableRowHeight());
        context->setColor(ZKColor::colorByInterpolating(outerColor, color, position));
        context->strokeRect(rect);
        rect = ZKGrowRect(rect, -1);
        if (line % 4 == 0)
            rect = {rect.x - 1, rect.y, rect.width + 2, rect.height};
    }
}

// -- Surfaces

void ZKAppearance::drawWindowBackground(ZKGraphicsContext* context, ZKRect rect, ZKRect) {
    context->setColor(getWindowBackgroundColor());
    context->fillRect(rect);
}

void ZKAppearance::drawTextFieldBackground(ZKGraphicsContext* context, ZKRect rect) {
    context->setColor(getTextFieldBackgroundColor());
    // The fill covers the whole rect, so it has to come before the border.
    context->fillRect(rect);
    drawBorder(context, RaisedBorder, rect);
}

void ZKAppearance::drawToolTipBackground(ZKGraphicsContext* context, ZKRect rect) {
    context->setColor(getTextFieldBackgroundColor());
    context->fillRect(rect);
    drawBorder(context, GrayBorder, rect);
}

void ZKAppearance::drawDraggingDestinationIndicator(ZKGraphicsContext* context, ZKRect rect) {
    context->setColor(getDraggingDestinationIndicatorColor());
    context->setLineWidth(3);
    context->strokeRect(rect);
}

// Drawn on the first call and shared from then on. The detach gives up the local reference without
// releasing it, so the image outlives the lambda.
ZKImage* ZKAppearance::getAlertBadgeImage() {
    static ZKImage* const badge = [] {
        ZKRef<ZKImage> image = ZKNew<ZKImage>();
        image->initWithSize(13, 13);
        image->lockFocus();
        ZKGraphicsContext* context = image->getGraphicsContext();
        context->setColor(ZKColor::colorWithRGB(1, 0, 0));
        context->fillCircle({7, 7}, 5);
        context->setColor(ZKColor::colorWithRGB(1, 1, 1));
        context->setLineWidth(2);
        context->drawLine(7, 4, 7, 7);
        context->drawLine(7, 8, 7, 10);
        image->unlockFocus();
        return image.detach();
    }();
    return badge;
}

void ZKAppearance::drawAlertBadge(ZKGraphicsContext*, int32_t kind, ZKRect rect) {
    const ZKRect place = getAlertBadgeRect(kind, rect);
    getAlertBadgeImage()->drawAtPoint({place.x, place.y});
}

// -- Titles

void ZKAppearance::drawTitle(ZKGraphicsContext* context, int32_t kind, ZKRect rect, ZKString* title, ZKFont* font,
                             int32_t alignment, bool isEnabled, bool isPressed, int32_t) {
    if (alignment == defaultAlignment)
        alignment = getTitleAlignment(kind);
    if (!font)
        font = getSystemFont();
    // The ranges rest on the order of the kinds in their enumeration: a kind inserted between two
    // ends gets a title as well. Kinds outside them, apart from Label, draw nothing.
    const bool hasTitle = (kind >= PushButton && kind <= PullDownButton) || kind == TextField ||
                          (kind >= HeaderField && kind <= ComboBox) || kind == Tab || kind == DefaultButton;
    if (kind == Label) {
        context->setColor(_titleColor ? _titleColor.get() : getBlackColor());
        context->setFont(font);
        context->drawStringInRect(title, rect, alignment & 0xF);
    } else if (hasTitle) {
        if (kind == PushButton && isPressed) {
            rect.x += getPressedTitleOffset().width;
            rect.y += getPressedTitleOffset().height;
        }
        const ZKRect content = getContentRect(kind, rect);
        // The full alignment settles the vertical place here. The string is then drawn from that
        // top, so just the low four bits of the alignment are passed on, together with AlignTop.
        const float top = font->getTopInRect(content, alignment);
        // A set _titleColor also wins over the grey of a disabled control.
        context->setColor(_titleColor ? _titleColor.get() : isEnabled ? getBlackColor() : getDarkGrayColor());
        context->setFont(font);
        context->drawStringInRect(title, {content.x, top, content.width, font->getLineHeight()},
                                  (alignment & 0xF) | ZKGraphicsContext::AlignTop);
    }
}

void ZKAppearance::drawCheckMark(ZKGraphicsContext* context, ZKRect rect, bool isEnabled, bool isOn, bool) {
    if (!isOn)
        return;
    context->setColor(isEnabled ? getBlackColor() : getDarkGrayColor());
    // The place is fixed and ignores the size of rect: from 0, 0 the tick spans x 1 to 11 and y 3
    // to 10, which fits the column 12 wide in drawMenuItem.
    drawTick(context, rect.x + 1, rect.y + 7);
}

void ZKAppearance::drawToolImage(ZKGraphicsContext*, ZKRect button, ZKImage* image, bool isEnabled, bool, bool) {
    const ZKRect place = ZKCenterSizeInRect(button, image->getSize());
    image->compositeToPoint({place.x, place.y}, isEnabled ? ZKImage::SourceOver : ZKImage::HalfTransparent);
}

void ZKAppearance::drawMenuItem(ZKGraphicsContext* context, ZKRect rect, ZKString* title, ZKFont* font,
                                int32_t alignment, bool hasSubmenu, bool isEnabled, bool isHighlighted, bool isChecked,
                                bool hasCheckMarkColumn, int32_t submenuDirection) {
    const ZKRect item = ZKGrowRect(rect, -1);
    ZKRef<ZKColor> textColor = getMenuTextColor();
    if (isHighlighted) {
        context->setColor(getMenuSelectedTextBackgroundColor());
        // One pixel taller than item, so that the highlight reaches the bottom of rect: for a rect
        // 20 high it runs from 1 to 20.
        context->fillRect({item.x, item.y, item.width, item.height + 1});
        textColor = getMenuBackgroundColor();
    } else if (!isEnabled) {
        textColor = ZKColor::colorByInterpolating(getMenuTextColor(), getTextFieldBackgroundColor(), 0.5f);
    }
    const float inset = getBezelInset();
    ZKRect text = ZKGrowRect(item, -1);
    text = {text.x + inset, text.y, text.width - 2 * inset, text.height};
    if (hasCheckMarkColumn) {
        drawCheckMark(context, {text.x, text.y, 12, text.height}, isEnabled, isChecked, isHighlighted);
        // Takes the column off the left and keeps the right edge: with an inset of 4, a text rect
        // at x 6 that is 88 wide becomes x 22 and 72 wide.
        text.x += inset + 12;
        text.width -= inset + 12;
    }
    context->setFont(font ? font : getSystemFont());
    // Must follow drawCheckMark, which sets a colour of its own; the title and the triangle are
    // both drawn in this one.
    context->setColor(textColor);
    // A title of "-" marks a separator, which gets no text here and a lower height from
    // getMenuItemSize.
    if (title && !title->isEqual("-"_zk))
        context->drawStringInRect(title, text, alignment == defaultAlignment ? getTitleAlignment(MenuItem) : alignment);
    if (hasSubmenu)
        drawDirectionTriangle(context, submenuDirection, text.x + text.width - 1 - text.height / 2,
                              text.y + text.height / 2, 4);
}

void ZKAppearance::drawMenuItemVariant(ZKGraphicsContext* context, ZKRect rect, ZKString* title, ZKFont* font,
                                       int32_t alignment, bool hasSubmenu, bool isEnabled, bool isHighlighted,
                                       bool isChecked, bool hasCheckMarkColumn) {
    drawMenuItem(context, rect, title, font, alignment, hasSubmenu, isEnabled, isHighlighted, isChecked,
                 hasCheckMarkColumn, Right);
}
