#pragma once

#include "Platform/UserInterface/Transfer.h"
#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// Tells the views of a window what is being dragged over them, and lets them answer.
class ZKDropTarget {
public:
    explicit ZKDropTarget(ZKRootView& rootView) : _rootView(rootView) {}

    /// Both answer platform::DragOperations.
    uint8_t dragDidMove(const platform::Drag& drag);
    uint8_t drop(const platform::Drag& drag);
    void dragDidLeave();

private:
    bool isRefusing() const;
    int32_t askView(ZKView* view);
    void goOnWithDocument();

    ZKRootView& _rootView;
    ZKRef<ZKDraggingInfo> _draggingInfo;
    ZKRef<ZKView> _targetView;
    uint8_t _lastOperation = platform::NoDragOperation;
};

/// What a drag of ours allows, from the operations of ZKDraggingInfo.
uint8_t ZKDragOperationsFromMask(int32_t operationMask);
