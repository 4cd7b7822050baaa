/*
 * Draws a border and title by way of the appearance, and clips the subviews to the bounds. Style
 * and title feed both the drawing and the larger frame that makes room for the title.
 */
#include "ZKUserInterface/Views/ZKBoxView.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"

ZK_DESCRIBE(ZKBoxView)
    .field<&ZKBoxView::_borderStyle>("_borderStyle")
    .toOne<&ZKBoxView::_backgroundTile>("_backgroundTile", "ZKImage")
    .field<&ZKBoxView::_title>("_title")
    .field<&ZKBoxView::_localizesTitle>("_localizesTitle");

void ZKBoxView::setBorderStyle(int32_t style) {
    setNeedsDisplay();
    _borderStyle = style;
}

void ZKBoxView::setTitle(ZKString* title) {
    // The first comparison also covers null for null. An equal text in another object changes
    // nothing and causes no drawing.
    if (title == _title || (title && _title && title->isEqual(_title)))
        return;
    _title = title;
    setNeedsDisplay();
}

ZKRect ZKBoxView::getContentRectForFrame(ZKRect frame) const {
    return ZKAppearance::getCurrentAppearance()->getContentRectInsideBorder(_borderStyle, frame);
}

ZKRect ZKBoxView::getDrawingFrame() { return getAppearance()->getTitledBoxFrame(_borderStyle, getFrame(), _title); }

void ZKBoxView::drawRect(ZKRect) {
    getAppearance()->drawTitledBox(ZKGraphicsContext::getCurrentContext(), _borderStyle, getBounds(), _title);
}

// Subviews never cover the title.
void ZKBoxView::drawSubviewsInRect(ZKRect rect) {
    // The reference keeps the context alive while subviews draw, so that the state is restored on
    // the same one it was saved on.
    const ZKRef<ZKGraphicsContext> context = ZKGraphicsContext::getCurrentContext();
    context->saveGraphicsState();
    context->clipToRect(getBounds());
    Inherited::drawSubviewsInRect(rect);
    context->restoreGraphicsState();
}

void ZKBoxView::applyToSubviews(ZKLocale* locale, ZKString* table) {
    // Without a locale, or when the lookup gives null, the title stays as it is.
    if (_title && _localizesTitle && locale)
        if (ZKString* title = locale->getLocalizedString(_title, table))
            setTitle(title);
    Inherited::applyToSubviews(locale, table);
}
