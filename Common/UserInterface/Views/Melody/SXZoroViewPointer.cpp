// How the pointer and the keys reach a note view. Subclasses say what they do, in `mouseDown` and its kin.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Controls/ZKToolBox.h"
#include "ZKUserInterface/Views/ZKRootView.h"

void SXZoroView::handleEvent(ZKEvent* event) {
    const ZKRef<ZKRootView> rootView = getRootView();
    if (!rootView)
        return;
    const int32_t keyFlags = event->getKeyFlags();
    switch (event->getType()) {
    case ZKEvent::MouseDown:
        if (event->getMouseButton() != ZKEvent::RightButton)
            return trackMouse(event);
        if (const ZKRef<ZKToolBox> toolBox = getToolBox())
            toolBox->popUp(nullptr, event);
        return;
    case ZKEvent::MouseMoved: return updateCursorAtPoint(convertPointFromScreen(event->getMouseLocation()), keyFlags);
    case ZKEvent::FlagsChanged:
        handleOtherEvent(event);
        if (isInActiveWindow())
            updateCursorAtPoint(convertPointFromScreen(event->getMouseLocation()), keyFlags);
        break;
    case ZKEvent::KeyDown:
    case ZKEvent::KeyRepeat: Inherited::handleEvent(event); break;
    case ZKEvent::ScrollWheel:
        if (isCommandKeyDown(keyFlags) && isAltKeyDown(keyFlags))
            return zoomWithWheel(convertPointFromScreen(event->getMouseLocation()), event->getWheelDelta());
        [[fallthrough]];
    default: return Inherited::handleEvent(event);
    }
    rootView->setCurrentCursor(getCursorAtPoint({}));
}

// The pointer may be lost, or somebody may end its work: then the button counts as released where it was last seen. No
// event closes the user's step then, and what he does next would become a part of it.
void SXZoroView::trackMouse(ZKEvent* event) {
    const ZKRef<SXArrangement> arrangement = getArrangement(); // the window may go, and know it no longer
    const auto closeStep = [&] {
        if (ZKUndoManager* undoManager = arrangement ? arrangement->getUndoManager() : nullptr)
            undoManager->closeCurrentFrame();
    };
    requestFirstResponder();
    closeStep(); // what was being typed, here or in another window: a drag that changes nothing takes its own step back
    _abortsMouseTracking = false;
    ZKPoint point = convertPointFromScreen(event->getMouseLocation());
    ZKPoint origin{_originX, _originY};
    int32_t keyFlags = event->getKeyFlags();
    mouseDown(point, keyFlags, event->getClickCount());
    while (!_abortsMouseTracking) {
        const ZKRef<ZKEvent> next = waitForNextEvent();
        ZKRootView* rootView = getRootView();
        if (!next || !rootView)
            break;
        keyFlags = next->getKeyFlags();
        if (next->getType() == ZKEvent::FlagsChanged) {
            handleOtherEvent(next);
        } else if (next->getType() == ZKEvent::MouseMoved) {
            // What is dragged far out gives the song more room since the last event, and moves all that is seen.
            const ZKPoint previousPoint{point.x + _originX - origin.x, point.y + _originY - origin.y};
            point = convertPointFromScreen(next->getMouseLocation());
            mouseDragged(point, previousPoint, keyFlags);
            if (getRootView())
                point = convertPointFromScreen(next->getMouseLocation()); // the drag may have scrolled the view
            origin = {_originX, _originY};
        } else if (next->getType() == ZKEvent::MouseUp) {
            return mouseUp(convertPointFromScreen(next->getMouseLocation()), keyFlags);
        }
        rootView->setCurrentCursor(getCursorAtPoint(point));
    }
    mouseUp(point, keyFlags);
    closeStep();
}

bool SXZoroView::isCommandKeyDown(int32_t keyFlags) { return keyFlags & ZKEvent::CommandKey; }

bool SXZoroView::isAltKeyDown(int32_t keyFlags) { return keyFlags & ZKEvent::AltKey; }

bool SXZoroView::extendsSelection(int32_t keyFlags) {
    return (keyFlags & ZKEvent::ShiftKey) && !(keyFlags & ZKEvent::AltKey);
}

ZTDisplayRep* SXZoroView::findSelectableRepAtPoint(ZKPoint point) {
    for (int32_t index = _representations.getCount(); index-- > 0;)
        if (ZTDisplayRep* hit = _representations[index]->hitTestForTypes(_selectableRepresentationTypes, point))
            return hit;
    return nullptr;
}
