/*
 * Draws the background of a ruler by repeating a prepared image, lined up with the note view's
 * origin so that both scroll together. drawRect has createTileImages make the image anew while
 * _tilesValid is false, then drawTileImagesInRect covers the area with it; subclasses can replace
 * both steps and share the image list, the tile's rect and the flag with them. Mouse moves end in
 * mouseMovedAt, keys go on to the note view. The ruler also observes the mixer of one arrangement
 * at a time, until another or null is set.
 */
#include "Common/UserInterface/Rulers/SXZoroRulerView.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"

#include <cmath>

ZK_DESCRIBE(SXZoroRulerView);

namespace {

/// The last start of a tile at or before the position; one of them starts at the anchor.
float getTileStart(float position, float anchor, float size) {
    // Rounds down, also left of the anchor: position 130, anchor 250 and size 100 give floor(-1.2)
    // = -2 and so 50. Cutting off the fraction would give 150, beyond the position, and leave a
    // gap.
    return anchor + std::floor((position - anchor) / size) * size;
}

} // namespace

void SXZoroRulerView::releaseObjects() {
    // Ends the observation of the mixer while this object is still whole.
    setArrangement(nullptr);
    _tileImages.removeAll();
    _tilesValid = false;
    Inherited::releaseObjects();
}

SXZoroView* SXZoroRulerView::getZoroView() { return ZKCast<SXZoroView>(getClientView()); }

void SXZoroRulerView::setArrangement(SXArrangement* arrangement) {
    const ZKRef<ZKAudioMixer> mixer = arrangement ? arrangement->getAudioMixer() : nullptr;
    // Compares mixers, not arrangements, so setting the same one again doesn't register the ruler
    // twice.
    if (mixer == _observedMixer)
        return;
    if (_observedMixer)
        _observedMixer->removeObserverForChangeNotifications(this);
    _observedMixer = mixer;
    if (mixer)
        mixer->addObserverForChangeNotifications(this);
}

void SXZoroRulerView::discardTiles() {
    // Only marks the images; they are made at the next drawing, so several calls in a row cost one
    // renewal.
    _tilesValid = false;
    setNeedsDisplay();
}

// -- Pointer and keys

void SXZoroRulerView::handleEvent(ZKEvent* event) {
    if (event->getType() == ZKEvent::MouseMoved)
        mouseMovedAt(convertPointFromScreen(event->getMouseLocation()), event->getKeyFlags());
    else
        Inherited::handleEvent(event);
}

bool SXZoroRulerView::handleKeySequence(ZKString* keySequence, int32_t keyFlags) {
    // Held by a reference while it handles the key, as a command may change the views.
    const ZKRef<SXZoroView> view = getZoroView();
    return view && view->handleKeySequence(keySequence, keyFlags);
}

// -- Drawing

void SXZoroRulerView::drawRect(ZKRect rect) {
    if (!_tilesValid) {
        // createTileImages appends and drawing uses the first image, so old ones have to go first.
        _tileImages.removeAll();
        createTileImages();
    }
    rect.y = std::trunc(rect.y);
    drawTileImagesInRect(rect);
}

void SXZoroRulerView::createTileImages() {
    _tileRect = {0, 0, 100, 100};
    const ZKRef<ZKImage> image = ZKNew<ZKImage>();
    image->initOpaqueWithSize(_tileRect.width, _tileRect.height);
    image->lockFocus();
    // Fetched after lockFocus, which directs drawing into the image until unlockFocus.
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(ZKColor::colorWithRGB(0.666F, 0.666F, 0.666F));
    context->fillRect(_tileRect);
    image->unlockFocus();
    _tileImages.add(image);
    _tilesValid = true;
}

void SXZoroRulerView::drawTileImagesInRect(ZKRect rect) {
    SXZoroView* view = getZoroView();
    // A size below 1 would leave the loops below with tiny steps, or with none at all.
    if (!view || _tileImages.isEmpty() || _tileRect.width < 1 || _tileRect.height < 1)
        return;
    const ZKPoint anchor =
        convertPointFromClientView({view->getOriginX(), view->getOriginY() + view->getBackgroundTileOffset()});
    for (float y = getTileStart(rect.y, std::trunc(anchor.y), _tileRect.height); y < rect.y + rect.height;
         y += _tileRect.height)
        for (float x = getTileStart(rect.x, std::trunc(anchor.x), _tileRect.width); x < rect.x + rect.width;
             x += _tileRect.width) {
            // Cuts the tiles at the edges. If one starts at x 50 and the rect at 130, drawing
            // starts at 130 with column 80 of the image.
            const ZKRect part = ZKIntersectionRect({x, y, _tileRect.width, _tileRect.height}, rect);
            if (part.width > 0 && part.height > 0)
                _tileImages.getFirst()->compositeRectToPoint({part.x - x, part.y - y, part.width, part.height},
                                                             {part.x, part.y});
        }
}
