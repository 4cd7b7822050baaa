/*
 * Holds a picture in a platform surface, draws it into the current graphics context, and lets
 * offscreen pictures be drawn on through a context of their own. New surfaces come in through
 * useSurface(), which derives the size and the context from them. Drawing on an image goes between
 * lockFocus() and unlockFocus(); drawing the image itself ends in
 * compositeRectToPointWithOperation(), which takes its pixels from getVisibleSurface(). That keeps
 * a second surface without the transparent colour, which is dropped when focus is locked, the
 * image is cleared or the colour changes. Decoding restores a resource name first and loads the
 * pixels at the end.
 */
#include "ZKUserInterface/Graphics/ZKImage.h"

#include "Platform/UserInterface/WindowSystem.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKWholePixels.h"

#include <algorithm>

ZK_DESCRIBE(ZKImage);

// Takes ownership of the surface, which must not be null. The context is made from a bare pointer
// to it, so both have to be replaced together. The size is the surface's and therefore whole: an
// image asked for at 10.7 wide is 10 wide afterwards.
void ZKImage::useSurface(std::unique_ptr<platform::Surface> surface) {
    _surface = std::move(surface);
    _withoutTransparentColor = nullptr;
    _size = {static_cast<float>(_surface->width()), static_cast<float>(_surface->height())};
    _graphicsContext = ZKGraphicsContext::createWithImage(_surface.get());
}

// -- Offscreen images

ZKImage* ZKImage::createWithSize(float width, float height) {
    try {
        ZKRef<ZKImage> image = ZKNew<ZKImage>();
        image->initWithSize(width, height);
        return image.autorelease();
    } catch (ZKException*) {
        return nullptr;
    }
}

// The depth has no name because it is not used: it does not affect the surface.
void ZKImage::initOffscreenImage(float width, float height, int32_t, bool hasAlpha) {
    ZKAssertNamed(width > 0, "size.width > 0");
    ZKAssertNamed(height > 0, "size.height > 0");
    if (width > 10000 || height > 5000)
        ZKError("Cannot create offscreen image. Maybe your displayed objects are too large.");
    if (width < 1 || height < 1)
        ZKError("Cannot create image of size (%f,%f): Too small.", width, height);
    auto surface = platform::Surface::create(ZKTruncate(width), ZKTruncate(height), hasAlpha,
                                             platform::WindowSystem::currentScale().dotsPerPixel);
    if (!surface) // some are larger than what is seen of them
        surface = platform::Surface::create(ZKTruncate(width), ZKTruncate(height), hasAlpha);
    if (!surface)
        ZKRaiseException("ZKResourceException", "There is no room for an image of %0.0f x %0.0f", width, height);
    // Both flags come before the calls below: countMemory() and clearRect() do nothing useful
    // unless the image is offscreen, and clearRect() chooses its colour by _isOpaque. The size
    // that countMemory() needs is set by useSurface().
    _isOffscreen = true;
    _isOpaque = !hasAlpha;
    useSurface(std::move(surface));
    countMemory(1);
    clearRect(getBounds());
}

void ZKImage::initClearedOffscreenImage(float width, float height, int32_t bitsPerPixel, bool hasAlpha) {
    initOffscreenImage(width, height, bitsPerPixel, hasAlpha);
}

void ZKImage::initWithFocusedRect(ZKRect rect) {
    ZKAssertNamed(rect.width >= 1, "(int)rect.size.width > 0");
    ZKAssertNamed(rect.height >= 1, "(int)rect.size.height > 0");
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const platform::Surface* source = context ? context->getSurface() : nullptr;
    if (!source)
        ZKNotImplemented();
    initOpaqueWithSize(rect.width, rect.height);
    // The translation is added before truncating, so 10.4 moved by 5.3 copies from 15. The copied
    // size is that of the new surface, which is already whole.
    const ZKPoint translation = context->drawsOnWindow() ? context->getTranslation() : ZKPoint{};
    _surface->copy(
        *source,
        {ZKTruncate(rect.x + translation.x), ZKTruncate(rect.y + translation.y), _surface->width(), _surface->height()},
        {0, 0});
}

// Called with 1 when an offscreen image is made and with -1 when it is released, so the size has
// to stay the same in between. An image of 100 x 50 counts as 120000.
void ZKImage::countMemory(int32_t sign) {
    if (_isOffscreen && isAllocationMonitorEnabled())
        getClassDescription()->addExtraBytes(sign * ZKTruncate(_size.width * _size.height * 24.0));
}

void ZKImage::releaseObjects() {
    // Has to run while the size and the offscreen flag still describe the surface that was
    // counted.
    countMemory(-1);
    Inherited::releaseObjects();
}

// -- Drawing on it

void ZKImage::lockFocus() {
    if (!_isOffscreen)
        return ZKLog("Cannot lock focus on resource images");
    // The pixels are about to change, so the copy made from the old ones must go. The state is
    // saved after locking and restored before unlocking, which is why each call needs its
    // unlockFocus().
    _withoutTransparentColor = nullptr;
    _graphicsContext->lockFocus();
    _graphicsContext->saveGraphicsState();
}

void ZKImage::unlockFocus() {
    if (!_isOffscreen)
        return ZKLog("Cannot unlock focus on resource images ");
    _graphicsContext->restoreGraphicsState();
    _graphicsContext->unlockFocus();
}

void ZKImage::clearRect(ZKRect rect) {
    ZKAssertNamed(rect.width >= 0, "rect.size.width >= 0");
    ZKAssertNamed(rect.height >= 0, "rect.size.height >= 0");
    if (!_isOffscreen)
        return ZKLog("Cannot draw into resource images ");
    _withoutTransparentColor = nullptr;
    // With alpha the pixels become fully transparent. An opaque image takes the transparent
    // colour, which getVisibleSurface() then leaves out. A new image has no such colour yet and
    // begins white, so clear it again after setTransparentColor() to get that effect.
    if (!_isOpaque)
        _surface->clear(0x00FFFFFF);
    else
        _surface->clear(_transparentColor ? _transparentColor->getPixelColor() : 0xFFFFFFFF);
}

// -- Drawing it

void ZKImage::setTransparentColor(ZKColor* color) {
    _transparentColor = color;
    _withoutTransparentColor = nullptr;
}

// The reference stays good only until the surface or the copy is replaced, so use it at once. When
// no copy can be made, the plain surface is drawn and the next call tries again.
const platform::Surface& ZKImage::getVisibleSurface() {
    if (!_transparentColor)
        return *_surface;
    if (!_withoutTransparentColor)
        _withoutTransparentColor = _surface->withoutColor(_transparentColor->getPixelColor());
    return _withoutTransparentColor ? *_withoutTransparentColor : *_surface;
}

void ZKImage::compositeRectToPointWithOperation(ZKRect rect, ZKPoint point, int32_t operation) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    if (!context || !_surface)
        return;
    // A rectangle with a negative size is turned round first: x 10 with width -4 becomes x 6 with
    // width 4. What lies outside the surface is then cut off, and nothing is drawn if nothing
    // remains.
    const platform::PixelRect wanted{ZKTruncate(std::min(rect.x, rect.x + rect.width)),
                                     ZKTruncate(std::min(rect.y, rect.y + rect.height)),
                                     ZKTruncate(std::abs(rect.width)), ZKTruncate(std::abs(rect.height))};
    const platform::PixelRect part = wanted.intersectedWith(_surface->bounds());
    if (part.isEmpty())
        return;
    // A drawing size applies to the part that is left, however small, and stretches it; a zero in
    // either direction keeps the part's own extent there.
    const ZKRect destination{ZKWholePixels(point.x), ZKWholePixels(point.y),
                             _drawingSize.width != 0 ? _drawingSize.width : static_cast<float>(part.width),
                             _drawingSize.height != 0 ? _drawingSize.height : static_cast<float>(part.height)};
    context->drawSurface(getVisibleSurface(), part, destination,
                         operation == Copy ? platform::ImageMode::Copy : platform::ImageMode::Over,
                         operation >= HalfTransparent ? 0.5 : 1);
}

ZKSize ZKImage::getDrawingSize() const {
    return {_drawingSize.width != 0 ? _drawingSize.width : _size.width,
            _drawingSize.height != 0 ? _drawingSize.height : _size.height};
}

// The natural size is stored as zero, so that a part of the image is drawn at its own size: 10 x
// 10 out of 100 x 100 stays 10 x 10 and is not stretched to 100 x 100.
void ZKImage::setDrawingSize(ZKSize size) { _drawingSize = size == _size ? ZKSize() : size; }

void ZKImage::scaleToFitSize(float maxWidth, float maxHeight) {
    // The smallest factor wins and is never above 1: 200 x 100 into 50 x 50 gives 0.25 and so 50 x
    // 25. Sizes below 1 count as 1, which avoids dividing by zero.
    const float factor =
        std::min({1.0f, maxWidth / std::max(1.0f, _size.width), maxHeight / std::max(1.0f, _size.height)});
    setDrawingSize({ZKWholePixels(_size.width * factor), ZKWholePixels(_size.height * factor)});
}

void ZKImage::drawTiles(ZKSize area, ZKRect rect) {
    // Needs an image with a size, since the steps would otherwise be zero. No tile begins in the
    // last pixel of the area: 100 wide takes three tiles of 33, at 0, 33 and 66, but four of 32.
    for (float y = 0; y < area.height - 1; y += _size.height)
        for (float x = 0; x < area.width - 1; x += _size.width)
            if (ZKRectsIntersect({x, y, _size.width, _size.height}, rect))
                drawAtPoint({x, y});
}

ZKImage* ZKImage::imageWithBitsPerPixel(int32_t bits) {
    // These depths, and a failure to make the new image, give back this very object, so a caller
    // must not take the result for a copy of its own.
    if (bits == -2 || bits == -1 || bits == 32)
        return this;
    ZKRef<ZKImage> image = ZKNew<ZKImage>();
    try {
        image->initOffscreenImage(_size.width, _size.height, bits, !_isOpaque);
    } catch (ZKException*) {
        return this;
    }
    image->lockFocus();
    drawAtPoint({});
    image->unlockFocus();
    return image.autorelease();
}

// -- Every object's

ZKString* ZKImage::getObjectDescription() {
    return ZKString::createWithFormat("ZKImage (%0.0f x %0.0f)", _size.width, _size.height);
}

void ZKImage::encodeWithCoder(ZKCoder* coder) {
    if (!_resourceName)
        ZKNotImplemented();
    Inherited::encodeWithCoder(coder);
    // The flag says that a name follows. initWithCoder() reads both in the same order, and neither
    // touches pixels.
    coder->encodeBool(true);
    coder->encodeObject(_resourceName);
}

void ZKImage::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    if (!coder->decodeBool())
        ZKNotImplemented();
    _resourceName = coder->decodeObjectOfKind<ZKString>();
}

void ZKImage::encodeAttributesWithCoder(ZKCoder* coder) {
    if (_resourceName)
        coder->encodeObjectForKey(_resourceName, "resourceName"_zk);
    else
        Inherited::encodeAttributesWithCoder(coder);
}

void ZKImage::decodeAttributesWithCoder(ZKCoder* coder) {
    _resourceName = coder->decodeObjectOfKindForKey<ZKString>("resourceName"_zk);
    if (!_resourceName)
        Inherited::decodeAttributesWithCoder(coder);
}

// The name may be decoded after the image that has it.
void ZKImage::finishDecodingWithCoder(ZKCoder* coder) {
    Inherited::finishDecodingWithCoder(coder);
    // An image that already has its surface is not loaded again. The extra reference keeps the
    // name alive while initWithResourceNamed() assigns it to the field it came from.
    if (_resourceName && !_surface)
        initWithResourceNamed(ZKRef<ZKString>(_resourceName));
}
