#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// What a responder learns of the things that are being dragged over it.
class ZKDraggingInfo : public ZKObject {
    ZK_OBJECT(ZKDraggingInfo, ZKObject)
public:
    /// What may become of dragged things, added up. Responders answer one of them.
    enum Operation : int32_t { None = 0, Copy = 1, Link = 2, Generic = 4, Move = 16, Every = 63 };

    void setDraggingInfo(int32_t operationMask, float x, float y, ZKPasteboard* pasteboard, ZKWindow* window);

    /// Those that the source allows.
    int32_t getOperationMask() const { return _operationMask; }
    /// In the root view's coordinates.
    ZKPoint getLocation() const { return _location; }
    ZKPasteboard* getPasteboard() const { return _pasteboard; }
    ZKWindow* getWindow() const { return _window; }

private:
    int32_t _operationMask = Every;
    ZKPoint _location{999998, 999998};
    ZKRef<ZKPasteboard> _pasteboard;
    ZKRef<ZKWindow> _window;
};
