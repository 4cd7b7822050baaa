#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// A shape of the pointer, chosen by the number of its image.
class ZKCursor : public ZKObject {
    ZK_OBJECT(ZKCursor, ZKObject)
public:
    static ZKCursor* cursorWithImage(ZKImage* image, ZKPoint hotSpot);

    void setImage(ZKImage* image) { _image = image; }
    ZKImage* getImage() const { return _image; }
    ZKPoint getHotSpot() const { return _hotSpot; }

private:
    ZKRef<ZKImage> _image;
    ZKPoint _hotSpot;
};
