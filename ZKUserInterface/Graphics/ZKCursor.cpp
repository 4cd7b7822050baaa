/*
 * Pairs an image with its hot spot in a cursor that is handed out autoreleased, so whoever keeps
 * it must retain it.
 */
#include "ZKUserInterface/Graphics/ZKCursor.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKImage.h"

ZK_DESCRIBE(ZKCursor);

ZKCursor* ZKCursor::cursorWithImage(ZKImage* image, ZKPoint hotSpot) {
    ZKRef<ZKCursor> cursor = ZKNew<ZKCursor>();
    cursor->_image = image;
    cursor->_hotSpot = hotSpot;
    return cursor.autorelease();
}
