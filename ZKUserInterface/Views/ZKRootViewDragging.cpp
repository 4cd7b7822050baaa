// How things are dragged away from a window.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Transfer/ZKDropTarget.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"
#include "ZKUserInterface/Views/ZKRootView.h"

void ZKRootView::dragImage(ZKImage* image, ZKPoint position, ZKPasteboard* pasteboard, int32_t operations) {
    platform::WindowSystem* desktop = platform::WindowSystem::current();
    if (!_platformWindow || !desktop || !pasteboard || !pasteboard->getWrittenData())
        return;
    // Other work runs during the drag and may let go of this view or detach its window, hence the
    // reference here and the second look at _platformWindow below.
    const ZKRef<ZKRootView> self = this;
    const ZKPoint corner = convertPointToScreen(position);
    const platform::PixelPoint pointer = desktop->pointerPosition();
    // Where the pointer is within the image: with the pointer at 510, 320 and the corner at 500,
    // 300 it is 10, 20.
    const platform::PixelPoint hotSpot{pointer.x - ZKTruncate(corner.x), pointer.y - ZKTruncate(corner.y)};
    desktop->drag(*_platformWindow, pasteboard->getSourceData(), ZKDragOperationsFromMask(operations),
                  image ? image->getSurface() : nullptr, hotSpot, [] { ZKEventLoop::getMainLoop().letOthersRun(); });
    // Whoever follows the pointer never heard of the button that ended it.
    if (!_platformWindow)
        return;
    platform::InputEvent release{.kind = platform::InputEvent::Kind::ButtonUp,
                                 .screenPosition = desktop->pointerPosition(),
                                 .button = platform::PointerButton::Left};
    const platform::PixelPoint origin = _platformWindow->screenOrigin();
    release.position = {release.screenPosition.x - origin.x, release.screenPosition.y - origin.y};
    // Queued like input from the desktop: takeTrackedEvent hands it to a view that is following
    // the pointer, and otherwise followOrDispatchInput dispatches it once the present input is
    // done.
    _trackedInput.push_back(release);
}
