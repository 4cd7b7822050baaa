/*
 * Turns drag events over one window into calls on the view under the pointer, and the view's
 * answer into a platform operation. A move finds the view by hit test and sends it dragEntered or
 * dragUpdated, while the view left behind gets dragExited. The move also stores the view, the
 * dragging info and the operation, and a drop works from these alone, so it needs a move before
 * it. Leaving and dropping take the view and the info away, and the next move then begins a new
 * drag.
 */
#include "ZKUserInterface/Transfer/ZKDropTarget.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"
#include "ZKUserInterface/Transfer/ZKDraggingInfo.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

using namespace platform;

namespace {

// Several together are "generic": whatever suits both sides.
int32_t getMask(uint8_t operations) {
    // The operations are bits, and a case matches only when exactly one is set: Copy | Move falls
    // through to Generic.
    switch (operations) {
    case NoDragOperation: return ZKDraggingInfo::None;
    case CopyDragOperation: return ZKDraggingInfo::Copy;
    case LinkDragOperation: return ZKDraggingInfo::Link;
    case MoveDragOperation: return ZKDraggingInfo::Move;
    default: return ZKDraggingInfo::Generic;
    }
}

// Another program would delete its files after a move that nobody has asked for.
uint8_t getOperation(int32_t answer, bool isOwnDrag) {
    switch (answer) {
    case ZKDraggingInfo::Copy: return CopyDragOperation;
    case ZKDraggingInfo::Link: return LinkDragOperation;
    // An own drag may really move its objects here; Copy is the choice for data from elsewhere.
    case ZKDraggingInfo::Generic: return isOwnDrag ? MoveDragOperation : CopyDragOperation;
    case ZKDraggingInfo::Move: return MoveDragOperation;
    default: return NoDragOperation;
    }
}

} // namespace

uint8_t ZKDragOperationsFromMask(int32_t operationMask) {
    // The Generic bit outweighs the others: Generic | Copy offers three operations, not one.
    if (operationMask & ZKDraggingInfo::Generic)
        return CopyDragOperation | MoveDragOperation | LinkDragOperation;
    uint8_t operations = NoDragOperation;
    if (operationMask & ZKDraggingInfo::Copy)
        operations |= CopyDragOperation;
    if (operationMask & ZKDraggingInfo::Link)
        operations |= LinkDragOperation;
    if (operationMask & ZKDraggingInfo::Move)
        operations |= MoveDragOperation;
    return operations;
}

// The new target is stored before the former view is told, and the local reference keeps that view
// alive during the call. So dragExited comes before the other view's dragEntered, and gets the
// info of the present move. A null view only ends the former one's part and answers None.
int32_t ZKDropTarget::askView(ZKView* view) {
    if (view && view == _targetView)
        return view->dragUpdated(_draggingInfo);
    if (const ZKRef<ZKView> former = std::exchange(_targetView, view))
        former->dragExited(_draggingInfo);
    return view ? view->dragEntered(_draggingInfo) : ZKDraggingInfo::None;
}

// A question, a panel or an export is about what is there now.
bool ZKDropTarget::isRefusing() const {
    // Without an application nothing is refused.
    const ZKApplication* application = ZKApplication::getApplication();
    return application && !application->hearsUser(_rootView.getWindow());
}

uint8_t ZKDropTarget::dragDidMove(const Drag& drag) {
    if (isRefusing()) {
        // A refusal can begin in the middle of a drag, so a view already entered still gets its
        // dragExited. Further refused moves find no view and tell nobody.
        dragDidLeave();
        return _lastOperation = NoDragOperation;
    }
    ZKPasteboard* pasteboard = ZKPasteboard::getDragPasteboard();
    // Compares the objects, not their contents: a drag is our own when the very data that this
    // pasteboard wrote comes back.
    const bool isOwnDrag = drag.data.get() == pasteboard->getWrittenData();
    // No info means the first move of a drag. Setting the source again for each move would clear
    // the pasteboard every time when the data is foreign.
    if (!_draggingInfo)
        pasteboard->setSourceData(drag.data);
    const ZKPoint point{static_cast<float>(drag.position.x), static_cast<float>(drag.position.y)};
    _draggingInfo = ZKNew<ZKDraggingInfo>();
    _draggingInfo->setDraggingInfo(getMask(drag.allowedOperations), point.x, point.y, pasteboard,
                                   _rootView.getWindow());
    // A point outside the window's bounds hits no view, so the former target is left and the
    // answer is NoDragOperation.
    const ZKRef<ZKView> view = ZKPointInRect(point, _rootView.getBounds()) ? _rootView.hitTest(point) : nullptr;
    _lastOperation = getOperation(askView(view), isOwnDrag);
    ZKRunPostEventProcessing(nullptr);
    return _lastOperation;
}

void ZKDropTarget::dragDidLeave() {
    // Both members are emptied before the view is called, so a nested call finds nothing left to
    // end.
    const ZKRef<ZKDraggingInfo> info = std::exchange(_draggingInfo, nullptr);
    if (const ZKRef<ZKView> view = std::exchange(_targetView, nullptr); view && info)
        view->dragExited(info);
    ZKRunPostEventProcessing(nullptr);
}

// The next command is for the document that has got something, though the keyboard stays where the drag has begun.
void ZKDropTarget::goOnWithDocument() {
    ZKApplication* application = ZKApplication::getApplication();
    const ZKRef<ZKWindow> window = _rootView.getWindow();
    if (application && window && window->showsDocument() && !window->isPanel())
        application->setKeyWindow(window);
}

// The place of the last move counts.
uint8_t ZKDropTarget::drop(const Drag&) {
    if (isRefusing()) {
        dragDidLeave();
        return NoDragOperation;
    }
    const ZKRef<ZKDraggingInfo> info = std::exchange(_draggingInfo, nullptr);
    const ZKRef<ZKView> view = std::exchange(_targetView, nullptr);
    // Copied first, since the view's code below could lead to another move that overwrites the
    // member.
    const uint8_t operation = _lastOperation;
    // Each step needs the one before: a view that declines in prepareDrop is not asked to perform,
    // and concludeDrop follows only a performed drop.
    const bool isDone = view && info && view->prepareDrop(info) && view->performDrop(info);
    if (isDone) {
        view->concludeDrop(info);
        goOnWithDocument();
    }
    ZKRunPostEventProcessing(nullptr);
    return isDone ? operation : uint8_t(NoDragOperation);
}
