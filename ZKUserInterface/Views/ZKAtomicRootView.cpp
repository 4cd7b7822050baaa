#include "ZKUserInterface/Views/ZKAtomicRootView.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Actions/ZKShortCutHandler.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Text/ZKTextView.h"

ZK_DESCRIBE(ZKAtomicRootView);

namespace {

platform::Window* getHostedWindow(ZKTextView* view) {
    auto* rootView = ZKCast<ZKAtomicRootView>(view->getRootView());
    return rootView ? rootView->getPlatformWindow() : nullptr;
}

void takeKeyboard(ZKTextView* view) {
    if (platform::Window* window = getHostedWindow(view))
        window->takeKeyboard();
}

void letKeyboardGo(ZKTextView* view) {
    if (platform::Window* window = getHostedWindow(view))
        window->letKeyboardGo();
}

} // namespace

ZKList* ZKAtomicRootView::getEmbeddedRootViews() {
    static ZKList* const rootViews = ZKNew<ZKList>().detach();
    return rootViews;
}

bool ZKAtomicRootView::embedInWindow(uintptr_t hostWindow, ZKRect rect) {
    platform::WindowOptions options;
    options.kind = platform::WindowKind::Embedded;
    options.frame = {ZKTruncate(rect.x), ZKTruncate(rect.y), ZKTruncate(rect.width), ZKTruncate(rect.height)};
    options.parent = hostWindow;
    if (!openPlatformWindow(options))
        return false;
    setFrame({0, 0, rect.width, rect.height});
    getEmbeddedRootViews()->addObject(this);
    ZKTextView::setBeginEditingHook(takeKeyboard);
    ZKTextView::setEndEditingHook(letKeyboardGo);
    return true;
}

void ZKAtomicRootView::detachWindow() {
    Inherited::detachWindow();
    getEmbeddedRootViews()->removeObjectIfPresent(this);
}

bool ZKAtomicRootView::dispatchEvent(ZKEvent* event) {
    const ZKEvent::Type type = event ? event->getType() : ZKEvent::NoType;
    if (type == ZKEvent::MouseDown || type == ZKEvent::KeyDown)
        getEmbeddedRootViews()->moveObjectToEnd(this);
    return Inherited::dispatchEvent(event);
}

// The application has no key window here: what a key means is up to the view that has the keys.
void ZKAtomicRootView::offerKeyToApplication(ZKEvent* event) {
    ZKApplication::getApplication()->keyEventDidArrive();
    ZKShortCutHandler::getSharedShortCutHandler()->handleEventForResponder(event, getFirstResponder());
}
