/*
 * Records the details of a drag in one call, replacing all those from the call before.
 */
#include "ZKUserInterface/Transfer/ZKDraggingInfo.h"

#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKDraggingInfo);

void ZKDraggingInfo::setDraggingInfo(int32_t operationMask, float x, float y, ZKPasteboard* pasteboard,
                                     ZKWindow* window) {
    _operationMask = operationMask;
    _location = {x, y};
    _pasteboard = pasteboard;
    _window = window;
}
