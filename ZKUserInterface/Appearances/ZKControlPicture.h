#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/Graphics/ZKImage.h"

#include <memory>

/// How an image grows with the rectangle that it fills: it keeps its corners and repeats the pixels in its middle.
struct ZKImageStretching {
    int32_t mask = 0; ///< of ZKAutoresizingMask, as if the image were a view
    float leftMargin = 0;
    float rightMargin = 0;

    /// Draws in the current context. The bounds are the part of the image that comes to lie on the rectangle; the rest
    /// lies around it.
    void draw(ZKImage* image, ZKRect bounds, ZKRect rect) const;
};

/// One image of a control, for each of its states, with the further ones that lie over it.
struct ZKControlPicture {
    ZKRef<ZKImage> image;
    ZKRef<ZKImage> alternateImage;
    ZKRef<ZKImage> pressedImage;
    ZKRef<ZKImage> disabledImage;
    ZKRect bounds;
    ZKImageStretching stretching;
    std::shared_ptr<const ZKControlPicture> next;

    /// What the image covers when its bounds lie on the rectangle.
    ZKRect getExtent(ZKRect rect) const;
    void draw(ZKImage* shownImage, ZKRect rect) const;
};
