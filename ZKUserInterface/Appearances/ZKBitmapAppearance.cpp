/*
 * Answers for fonts, colours, images, measures and drawing from what the description has given,
 * with the inherited appearance filling the gaps. The drawing methods look a picture up by kind in
 * _description and leave its stretching and placing to the picture itself. getScrollerKind runs
 * before the lookup in drawPart, getDrawingRect and getKnobRect alike, so that measuring and
 * drawing speak of the same scroller. The state they share is _description and _files, replaced
 * when a description is read, and _images, filled as names are asked for.
 */
#include "ZKUserInterface/Appearances/ZKBitmapAppearance.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKDrawPath.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"

#include <algorithm>

ZK_DESCRIBE(ZKBitmapAppearance);

void ZKBitmapAppearance::initObject() {
    Inherited::initObject();
    _images = ZKNew<ZKDictionary>();
}

// -- Fonts

ZKFont* ZKBitmapAppearance::getFont(FontRole role) {
    // The description's font wins. Without one, the small system and user roles take the way of
    // SystemFont, so a description that names just a system font gives it to them too. The
    // recursion is one step deep at most, since SystemFont has a case of its own.
    if (ZKFont* font = _description.fonts[role])
        return font;
    switch (role) {
    case SystemFont: return Inherited::getSystemFont();
    case FixedWidthFont: return Inherited::getFixedWidthFont();
    default: return getFont(SystemFont);
    }
}

ZKFont* ZKBitmapAppearance::getSystemFont() { return getFont(SystemFont); }
ZKFont* ZKBitmapAppearance::getSmallSystemFont() { return getFont(SmallSystemFont); }
ZKFont* ZKBitmapAppearance::getUserFont() { return getFont(UserFont); }
ZKFont* ZKBitmapAppearance::getFixedWidthFont() { return getFont(FixedWidthFont); }

// -- Colours

ZKColor* ZKBitmapAppearance::getNamedColor(ZKString* name) {
    return name && _description.colors ? _description.colors->getObjectForKey<ZKColor>(name) : nullptr;
}

// The order is the reverse of getNamedColorOr: the description is searched here only when the
// inherited appearance has no colour for the key.
ZKColor* ZKBitmapAppearance::getColorForKey(ZKString* key) {
    ZKColor* color = Inherited::getColorForKey(key);
    return color ? color : getNamedColor(key);
}

ZKColor* ZKBitmapAppearance::getNamedColorOr(const char* name, ZKColor* other) {
    ZKColor* color = getNamedColor(ZKString::createStaticWithConstCString(name));
    return color ? color : other;
}

ZKColor* ZKBitmapAppearance::getBlackColor() { return getNamedColorOr("blackColor", Inherited::getBlackColor()); }
ZKColor* ZKBitmapAppearance::getWhiteColor() { return getNamedColorOr("whiteColor", Inherited::getWhiteColor()); }

ZKColor* ZKBitmapAppearance::getDarkGrayColor() {
    return getNamedColorOr("darkGrayColor", Inherited::getDarkGrayColor());
}

ZKColor* ZKBitmapAppearance::getLightGrayColor() {
    return getNamedColorOr("lightGrayColor", Inherited::getLightGrayColor());
}

ZKColor* ZKBitmapAppearance::getTextColor(int32_t kind, bool isEnabled, bool isHighlighted) {
    ZKColor* color = Inherited::getTextColor(kind, isEnabled, isHighlighted);
    return kind == DataField ? getNamedColorOr("dataFieldTextColor", color) : color;
}

// Tables stand on what lies behind them.
ZKColor* ZKBitmapAppearance::getControlBackgroundColor(int32_t kind, bool isEnabled, bool isHighlighted) {
    return kind == DataField ? nullptr : Inherited::getControlBackgroundColor(kind, isEnabled, isHighlighted);
}

ZKColor* ZKBitmapAppearance::getSelectedTextBackgroundColor(int32_t kind, bool isEnabled) {
    ZKColor* color = Inherited::getSelectedTextBackgroundColor(kind, isEnabled);
    return kind == DataField   ? getNamedColorOr("dataFieldSelectedTextBackgroundColor", color)
           : kind == TextField ? getNamedColorOr("textFieldSelectedTextBackgroundColor", color)
                               : color;
}

ZKColor* ZKBitmapAppearance::getSelectedTextColor(int32_t kind, bool isEnabled) {
    ZKColor* color = Inherited::getSelectedTextColor(kind, isEnabled);
    return kind == DataField   ? getNamedColorOr("dataFieldSelectedTextColor", color)
           : kind == TextField ? getNamedColorOr("textFieldSelectedTextColor", color)
                               : color;
}

ZKColor* ZKBitmapAppearance::getDraggingDestinationIndicatorColor() {
    return getNamedColorOr("draggingDestinationIndicatorColor", getFocusRingColor());
}

// -- Images

ZKImage* ZKBitmapAppearance::imageNamed(ZKString* name) {
    if (!name)
        return nullptr;
    // Images are kept under the name they were asked by, so "Knob" and "Knob.png" make two
    // entries. A name that is not found is not remembered and is searched for again.
    if (ZKImage* image = _images->getObjectForKey<ZKImage>(name))
        return image;
    // The first match in _files wins. readInfo lists an appearance's own folder before that of its
    // base, so an own image hides the base's image of the same name. A file that yields no image
    // is passed over.
    for (ZKFilePath* file : ZKEach<ZKFilePath>(_files)) {
        if (!file->getLastPathComponentWithoutExtension()->isEqual(name) &&
            !file->getLastPathComponent()->isEqual(name))
            continue;
        if (ZKImage* image = ZKImage::createWithResourceFilePath(file)) {
            image->setResourceName(name);
            _images->setObjectForKey(image, name);
            return image;
        }
    }
    return nullptr;
}

const ZKControlPicture* ZKBitmapAppearance::findPicture(const Pictures& pictures, int32_t kind) {
    return kind >= 0 && kind < kindCount ? pictures[kind].get() : nullptr;
}

// Kinds other than Scroller, the two results included, pass unchanged, so drawPart can resolve a
// kind and getKnobRect may do it again.
int32_t ZKBitmapAppearance::getScrollerKind(int32_t kind, ZKRect rect) {
    return kind != Scroller ? kind : isStanding(rect) ? VerticalScroller : HorizontalScroller;
}

void ZKBitmapAppearance::drawControl(ZKGraphicsContext* context, int32_t kind, ZKRect rect, int32_t style,
                                     int32_t state, bool isEnabled, int32_t highlighted, bool) {
    if (kind == Scroller)
        return;
    const ZKControlPicture* picture = findPicture(_description.controls, kind);
    if (!picture && kind == CircularSlider) {
        const ZKPoint middle{rect.x + rect.height / 2, rect.y + rect.height / 2};
        // A height of 32 gives 32 / 2 - 2 = 14. The black disc of 15 leaves a rim of one unit, and
        // the grey disc, shifted by one, shows as a thin crescent beside the last disc.
        const auto radius = static_cast<float>(ZKTruncate(rect.height) / 2 - 2);
        context->setColor(getBlackColor());
        context->fillCircle(middle, radius + 1);
        context->setColor(getDarkGrayColor());
        context->fillCircle({middle.x, middle.y - 1}, radius);
        context->setColor(getControlWidgetColor(kind, isEnabled, highlighted != 0));
        return context->fillCircle(middle, radius);
    }
    if (!picture)
        return Inherited::drawControl(context, kind, rect, style, state, isEnabled, highlighted, false);
    // Each picture of the chain is drawn over those before it and picks its image for itself:
    // pressed, then alternate, then plain. A highlighted control in state On shows alternateImage
    // where a layer has no pressedImage.
    for (; picture; picture = picture->next.get())
        picture->draw(highlighted && picture->pressedImage     ? picture->pressedImage
                      : state == On && picture->alternateImage ? picture->alternateImage
                                                               : picture->image,
                      rect);
}

void ZKBitmapAppearance::drawPart(ZKGraphicsContext* context, int32_t kind, ZKRect rect, float value, float proportion,
                                  bool isEnabled, int32_t highlighted, bool) {
    kind = getScrollerKind(kind, rect);
    if (const ZKControlPicture* knob = findPicture(_description.knobs, kind)) {
        ZKRect place = getKnobRect(kind, rect, value, proportion);
        // Outside scrollers the knob is a square on the short side that travels along the long
        // one. In a rect 100 by 20 at x 0, a value of 0.5 puts it at (100 - 20) * 0.5 = 40, and 1
        // puts it at 80, flush with the end.
        if (kind != HorizontalScroller && kind != VerticalScroller)
            place = rect.width > rect.height
                        ? ZKRect{rect.x + (rect.width - rect.height) * value, rect.y, rect.height, rect.height}
                        : ZKRect{rect.x, rect.y + (rect.height - rect.width) * value, rect.width, rect.width};
        return knob->draw(!isEnabled && knob->disabledImage ? knob->disabledImage : knob->image, place);
    }
    if (kind != CircularSlider)
        return Inherited::drawPart(context, kind, rect, value, proportion, isEnabled, highlighted, false);
    // The slice runs from the middle to the arc and back. For a height of 32 its radius is 32 / 2
    // - 1 = 15, that of the black disc in drawControl, so it covers the rim as well.
    const ZKPoint middle{rect.x + rect.height / 2, rect.y + rect.height / 2};
    const DialSector sector = getDialSector(value, proportion);
    const ZKRef<ZKDrawPath> path = ZKNew<ZKDrawPath>();
    path->moveToPoint(middle);
    path->appendArc(middle.x, middle.y, static_cast<float>(ZKTruncate(rect.height) / 2 - 1), sector.start, sector.end,
                    false);
    path->lineToPoint(middle);
    context->setColor(ZKColor::colorWithRGB(0.3f, 0.3f, 0.3f));
    context->fillDrawPath(path);
}

void ZKBitmapAppearance::drawBorder(ZKGraphicsContext* context, int32_t style, ZKRect rect) {
    if (style != LineAboveBorder)
        return Inherited::drawBorder(context, style, rect);
    // Both lines lie outside rect, just above its top edge. right is the last unit inside: x 10
    // and width 100 give 109.
    const float right = rect.x + rect.width - 1;
    context->setLineWidth(1);
    context->setColor(getWhiteColor());
    context->drawLine(rect.x, rect.y - 2, right, rect.y - 2);
    context->setColor(ZKColor::colorWithRGB(0.333f, 0.333f, 0.333f));
    context->drawLine(rect.x, rect.y - 1, right, rect.y - 1);
}

void ZKBitmapAppearance::drawWindowBackground(ZKGraphicsContext* context, ZKRect rect, ZKRect updateRect) {
    if (!_description.windowImage)
        return Inherited::drawWindowBackground(context, rect, updateRect);
    // One image serves windows of any size, so its drawing size is set anew each time. It is drawn
    // from the origin, whatever the corner of rect.
    _description.windowImage->setDrawingSize({rect.width, rect.height});
    _description.windowImage->drawAtPoint({});
}

// -- Places

ZKRect ZKBitmapAppearance::getDrawingRect(int32_t kind, ZKRect rect) {
    kind = getScrollerKind(kind, rect);
    if (const ZKControlPicture* picture = findPicture(_description.controls, kind))
        rect = picture->getExtent(rect);
    // The knob's extent is taken from the rect the control's picture has already widened, so the
    // overhangs add up.
    if (const ZKControlPicture* knob = findPicture(_description.knobs, kind))
        rect = knob->getExtent(rect);
    return rect;
}

ZKRect ZKBitmapAppearance::getKnobRect(int32_t kind, ZKRect rect, float value, float proportion) {
    kind = getScrollerKind(kind, rect);
    const ZKControlPicture* knob = findPicture(_description.knobs, kind);
    if (!knob || !knob->image || (kind != HorizontalScroller && kind != VerticalScroller))
        return Inherited::getKnobRect(kind, rect, value, proportion);
    // The knob keeps the length of its image, so proportion plays no part here. On a track 200
    // long, an image of 40 and a value of 0.25 give a start of (200 - 40) * 0.25 = 40. Across the
    // track the knob fills it.
    const ZKRect track = getContentRect(kind, rect);
    const ZKSize size = knob->image->getSize();
    return kind == HorizontalScroller
               ? ZKRect{track.x + (track.width - size.width) * value, track.y, size.width, track.height}
               : ZKRect{track.x, track.y + (track.height - size.height) * value, track.width, size.height};
}

ZKSize ZKBitmapAppearance::getMenuItemSize(ZKString* title, ZKFont* font, bool hasCheckMarkColumn) {
    const ZKSize size = Inherited::getMenuItemSize(title, font, hasCheckMarkColumn);
    return {size.width, std::max(size.height, 16.0f)};
}
