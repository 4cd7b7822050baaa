// The buttons at the ends of a scroll view's scrollers which zoom the document.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Controls/ZKScroller.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"

namespace {

constexpr int32_t buttonBorder = 6;

/// Two peaks: high ones to zoom in, low ones to zoom out.
struct Glyph {
    // Tried first; the outline is drawn only when no image is found under this number.
    int32_t imageNumber;
    // The last point repeats the first, which closes the shape before it is filled.
    std::array<ZKPoint, 6> outline;
};

constexpr Glyph zoomInGlyph{1, {{{0, 9}, {3, 0}, {5, 5}, {7, 3}, {9, 9}, {0, 9}}}};
constexpr Glyph zoomOutGlyph{2, {{{2, 8}, {4, 3}, {5, 7}, {6, 5}, {7, 8}, {2, 8}}}};

ZKRef<ZKImage> drawGlyph(const Glyph& glyph) {
    ZKRef<ZKImage> image = ZKNew<ZKImage>();
    image->initClearedOffscreenImage(10, 10, -2, true);
    // The drawing has to stay between this and `unlockFocus`.
    image->lockFocus();
    ZKGraphicsContext* context = image->getGraphicsContext();
    context->setColor(ZKColor::blackColor());
    context->moveToPoint(glyph.outline.front());
    for (ZKPoint point : glyph.outline)
        context->lineToPoint(point);
    context->fillPath();
    image->unlockFocus();
    return image;
}

ZKRef<ZKImage> makeImage(const Glyph& glyph) {
    ZKImage* image = ZKImage::imageWithResourceId(glyph.imageNumber, ZKColor::colorWithRGB(0, 1, 0));
    // Both branches give the caller a counted reference, whether the image was found or drawn.
    return image ? ZKRef<ZKImage>(image) : drawGlyph(glyph);
}

/// One for all scroll views, until the process ends.
struct Images {
    ZKRef<ZKImage> zoomIn;
    ZKRef<ZKImage> zoomOut;
};

Images& getImages() {
    // Never deleted, so no static destructor touches the images; the exit handler lets go of them
    // instead.
    static Images& images = *new Images;
    // Both images are set together, so testing one is enough. A call after the handler has run
    // would make them again.
    if (!images.zoomIn) {
        images = {makeImage(zoomInGlyph), makeImage(zoomOutGlyph)};
        ZKTask::getCurrentTask()->addExitHandler([](void*) { images = {}; }, nullptr);
    }
    return images;
}

ZKRef<ZKButton> createZoomButton(const char* actionName, ZKImage* image, ZKRect frame, ZKResponder* responder) {
    ZKRef<ZKButton> button = ZKNew<ZKButton>();
    button->setBorderStyle(buttonBorder);
    button->setImage(image);
    button->setIsContinuous(true);
    button->setFrame(frame);
    button->setActionName(ZKString::createStaticWithConstCString(actionName));
    button->setResponder(responder);
    return button;
}

} // namespace

// Needs the scrollers to be there with their final thickness, because a missing one is passed over
// and the buttons are squares of that size. A scroller 15 high gets a pair 30 wide and 15 high,
// with the second button at 15. Having no other view at its ends, such a strip shows the pair only
// when longer than 75, as `placeStrip` keeps 45 for the scroller. The actions go to the clip view.
void ZKScrollView::addZoomButtons() {
    const Images& images = getImages();
    if (_horizontalScroller) {
        const float size = _horizontalScroller->getFrame().height;
        const ZKRef<ZKView> pair = ZKNew<ZKView>();
        pair->setFrame({0, 0, 2 * size, size});
        pair->addSubview(createZoomButton("ZKZoomInHorizontally", images.zoomIn, {0, 0, size, size}, _clipView));
        pair->addSubview(createZoomButton("ZKZoomOutHorizontally", images.zoomOut, {size, 0, size, size}, _clipView));
        setHorizontalRightAuxiliaryView(pair);
    }
    if (_verticalScroller) {
        const float size = _verticalScroller->getFrame().width;
        const ZKRef<ZKView> pair = ZKNew<ZKView>();
        pair->setFrame({0, 0, size, 2 * size});
        pair->addSubview(createZoomButton("ZKZoomInVertically", images.zoomIn, {0, 0, size, size}, _clipView));
        // Below the first button, where the horizontal pair has it to the right.
        pair->addSubview(createZoomButton("ZKZoomOutVertically", images.zoomOut, {0, size, size, size}, _clipView));
        setVerticalBottomAuxiliaryView(pair);
    }
}
