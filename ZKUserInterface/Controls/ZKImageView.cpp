/*
 * Draws one image inside an optional border and passes images in and out by drag and drop. The
 * setters for what is shown mark the view for redrawing; drawRect then paints background, border
 * and image in that order and leaves the image's size and place to drawImage. A drag puts the
 * image object itself on the drag pasteboard, and the drop methods consult canTakeDrop before they
 * answer. An observer added in initObject reloads a named image when the appearance changes, until
 * breakResponderChain removes it.
 */
#include "ZKUserInterface/Controls/ZKImageView.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Appearances/ZKControlPicture.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Transfer/ZKDraggingInfo.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(ZKImageView)
    .toOne<&ZKImageView::_image>("_image", "ZKImage")
    .field<&ZKImageView::_imageAlignment>("_imageAlignment")
    .field<&ZKImageView::_imageScaling>("_imageScaling")
    .field<&ZKImageView::_borderStyle>("_borderStyle")
    .toOne<&ZKImageView::_backgroundColor>("_backgroundColor", "ZKColor")
    .field<&ZKImageView::_dragEnabled>("_dragEnabled")
    .field<&ZKImageView::_dropEnabled>("_dropEnabled")
    .method<&ZKImageView::setImageName>("setImageName")
    .method<&ZKImageView::getImageName>("getImageName");

namespace {

// mouseDown writes under this type and the drop methods look it up, so one image view can take
// what another offers.
ZKString* getImageType() { return "ZKImageRefPBoardType"_zk; }
ZKString* getFileType() { return "ZKPosixPathPboardType"_zk; }

} // namespace

void ZKImageView::initObject() {
    Inherited::initObject();
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, "ZKAppearanceChangedNotification"_zk);
}

void ZKImageView::breakResponderChain() {
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    setImage(nullptr);
    Inherited::breakResponderChain();
}

void ZKImageView::handleNotification(ZKNotification* notification) {
    // The name is held in a ZKRef because setImage lets go of the old image, which may own it. An
    // image without a name stays as it is.
    if (notification->getName()->isEqual("ZKAppearanceChangedNotification"_zk))
        if (const ZKRef<ZKString> name = getImageName())
            setImage(ZKImage::imageNamed(name));
    Inherited::handleNotification(notification);
}

// -- What it shows

void ZKImageView::setImage(ZKImage* image) {
    // Compares identity, so an image that was altered in place needs a separate setNeedsDisplay.
    if (image == _image)
        return;
    _image = image;
    setNeedsDisplay();
}

void ZKImageView::setImageName(ZKString* name) {
    setImage(name && name->getLength() > 0 ? ZKImage::imageNamed(name) : nullptr);
}

ZKString* ZKImageView::getImageName() const { return _image ? _image->getResourceName() : nullptr; }

void ZKImageView::setImageScaling(int32_t scaling) {
    _imageScaling = scaling;
    setNeedsDisplay();
}

void ZKImageView::setBorderStyle(int32_t style) {
    _borderStyle = style;
    setNeedsDisplay();
}

void ZKImageView::setBackgroundColor(ZKColor* color) {
    _backgroundColor = color;
    setNeedsDisplay();
}

void ZKImageView::setObjectValue(ZKObject* object) { setImage(ZKCast<ZKImage>(object)); }
ZKObject* ZKImageView::getObjectValue() { return _image; }

// -- Drawing

ZKRect ZKImageView::getContentRect() {
    // Style 0 means no border, and the content then fills the bounds.
    return _borderStyle ? getAppearance()->getContentRectInsideBorder(_borderStyle, getBounds()) : getBounds();
}

void ZKImageView::drawRect(ZKRect rect) {
    const ZKRef<ZKGraphicsContext> context = ZKGraphicsContext::getCurrentContext();
    const ZKRect content = getContentRect();
    context->saveGraphicsState();
    context->clipToRect(rect);
    if (_backgroundColor) {
        context->setColor(_backgroundColor);
        context->fillRect(content);
    }
    if (_borderStyle)
        getAppearance()->drawBorder(context, _borderStyle, getBounds());
    // The border lies outside the content, so this clip has to wait until the border is drawn. It
    // keeps a natural-size image that is larger than the view from painting over the border.
    context->clipToRect(content);
    if (_image)
        drawImage(content);
    context->restoreGraphicsState();
}

// ShrinksToFit caps width and height separately and does not keep proportions: a 200 by 50 image
// in a 100 by 100 content becomes 100 by 50. Smaller images are not enlarged. A scaling that is
// neither ShrinksToFit nor Stretches, such as 2, draws at natural size.
void ZKImageView::drawImage(ZKRect content) {
    if (_imageScaling == Stretches)
        return ZKImageStretching{ZKViewWidthSizable | ZKViewHeightSizable}.draw(_image, _image->getBounds(),
                                                                                getBounds());
    ZKSize size = _image->getSize();
    if (_imageScaling == ShrinksToFit)
        size = {std::min(size.width, content.width), std::min(size.height, content.height)};
    const ZKRect place = ZKCenterSizeInRect(content, size);
    // Others show the same image at other sizes.
    const ZKSize sizeBefore = _image->getDrawingSize();
    _image->setDrawingSize(size);
    // Rounds down to whole units, so an offset of 33.5 becomes 33.
    _image->drawAtPoint({std::floor(place.x), std::floor(place.y)});
    _image->setDrawingSize(sizeBefore);
}

// -- Dragging images

bool ZKImageView::tracksMouse() { return _dragEnabled && _image; }

// Needs an image; tracksMouse is where the image and _dragEnabled are checked. The snapshot shows
// the view as drawn, while the pasteboard carries the image itself.
void ZKImageView::mouseDown(ZKPoint, int32_t, int32_t) {
    const ZKRef<ZKImage> snapshot = ZKNew<ZKImage>();
    lockFocus();
    snapshot->initWithFocusedRect(getBounds());
    unlockFocus();
    ZKPasteboard* pasteboard = ZKPasteboard::getDragPasteboard();
    pasteboard->clearContents();
    pasteboard->setObjectReferenceForType(_image, getImageType());
    getRootView()->dragImage(snapshot, convertPointToView({}, getRootView()), pasteboard, ZKDraggingInfo::Generic);
}

// Tests that something is there, not what kind it is, so performDrop may still find nothing
// usable.
bool ZKImageView::canTakeDrop(ZKDraggingInfo* info) const {
    ZKPasteboard* pasteboard = _dropEnabled ? info->getPasteboard() : nullptr;
    return pasteboard && (pasteboard->getObjectReferenceForType(getImageType()) ||
                          pasteboard->getAvailableTypeFromList(ZKList::createWithObjects(getFileType())));
}

int32_t ZKImageView::dragEntered(ZKDraggingInfo* info) {
    return canTakeDrop(info) ? ZKDraggingInfo::Generic : Inherited::dragEntered(info);
}

int32_t ZKImageView::dragUpdated(ZKDraggingInfo* info) {
    return canTakeDrop(info) ? ZKDraggingInfo::Generic : Inherited::dragUpdated(info);
}

bool ZKImageView::prepareDrop(ZKDraggingInfo* info) { return canTakeDrop(info) || Inherited::prepareDrop(info); }

bool ZKImageView::performDrop(ZKDraggingInfo* info) {
    if (!canTakeDrop(info))
        return Inherited::performDrop(info);
    auto* image = ZKCast<ZKImage>(info->getPasteboard()->getObjectReferenceForType(getImageType()));
    // A file path takes precedence when the pasteboard has both types. If no image comes of it,
    // Inherited decides about the drop.
    if (auto* path = ZKCast<ZKFilePath>(info->getPasteboard()->getObjectForType(getFileType())))
        image = ZKImage::createWithResourceFilePath(path);
    if (!image)
        return Inherited::performDrop(info);
    setImage(image);
    return true;
}
