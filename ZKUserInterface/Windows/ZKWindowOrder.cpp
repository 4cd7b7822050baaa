// Which windows are open, in which order, and which has the keyboard.

#include "Platform/UserInterface/WindowSystem.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Views/ZKAtomicRootView.h"
#include "ZKUserInterface/Windows/ZKViewController.h"
#include "ZKUserInterface/Windows/ZKWindow.h"
#include "ZKUserInterface/Windows/ZKWindowPlace.h"

#include <algorithm>

namespace {

platform::Window* getPlatformWindow(ZKRootView* rootView) { return rootView ? rootView->getPlatformWindow() : nullptr; }

// The menu that lists the windows. It must not change while it is shown, in a window of its own.
void updateWindowMenu(const ZKWindow* changedWindow) {
    ZKApplication* application = ZKApplication::getApplication();
    if (application && !(changedWindow->getStyleMask() & ZKWindow::Menu))
        application->updateWindowMenu();
}

/// The window that gets the keyboard next, until the desktop has given it to one. Only compared.
const ZKWindow* heir = nullptr;

/// One that still gets it, though another one was opened meanwhile, with which the user goes on.
const ZKWindow* lateHeir = nullptr;

/// When the screen becomes smaller, some desktops leave no more than an edge of a window on it.
bool isInSight(const ZKWindow* window) {
    const ZKRect frame = window->getFrame();
    return ZKPointInRect({frame.x + frame.width / 2, frame.y + frame.height / 2}, window->getMonitorWorkArea());
}

} // namespace

ZKList* ZKWindow::getOpenWindows() {
    static ZKList* const windows = ZKNew<ZKList>().detach();
    return windows;
}

void ZKWindow::enterOpenWindows() {
    getOpenWindows()->addObjectIfAbsent(this);
    _controllerWhileOpen = _windowController;
}

void ZKWindow::setWindowController(ZKViewController* controller) {
    _windowController = controller;
    if (_controllerWhileOpen)
        _controllerWhileOpen = controller;
}

void ZKWindow::postNotification(const char* name) {
    ZKNotificationCenter::getDefaultCenter()->postNotification(ZKString::createStaticWithConstCString(name), this);
}

void ZKWindow::makeKeyAndOrderFront() {
    const ZKRef<ZKWindow> self = this;
    platform::Window* window = getPlatformWindow(_rootView);
    const bool wasVisible = isVisible();
    enterOpenWindows();
    if (heir && heir != this)
        lateHeir = std::exchange(heir, nullptr);
    if (!(_styleMask & Menu) && ZKApplication::getApplication())
        ZKApplication::getApplication()->setKeyWindow(this);
    if (window && !wasVisible)
        platformWindowDidResize(); // one that was closed while it was maximised has its own size again
    if (!wasVisible || !isInSight(this))
        fitIntoArea(ZKGetAreaForWindow(this));
    setNeedsDisplay();
    if (window) {
        window->show();
        window->setMinimized(false);
        window->bringToFront();
    }
    updateWindowMenu(this);
}

void ZKWindow::orderFront() {
    if (platform::Window* window = getPlatformWindow(_rootView))
        window->bringToFront();
}

void ZKWindow::callUser() {
    if (platform::Window* window = getPlatformWindow(_rootView))
        window->callUser();
}

void ZKWindow::takeKeyboard() {
    orderFront();
    if (platform::Window* window = getPlatformWindow(_rootView))
        window->takeKeyboard();
}

void ZKWindow::orderBack() {
    enterOpenWindows();
    ZKRootView::hideAnyToolTip();
    getOpenWindows()->moveObjectToEnd(this);
    if (platform::Window* window = getPlatformWindow(_rootView))
        window->sendToBack();
    updateWindowMenu(this);
}

namespace {

enum Rank { NoRank, PanelRank, WindowRank, DocumentRank };

Rank getRank(const ZKWindow* window) {
    if (window->isPanel())
        return PanelRank;
    return window->showsDocument() ? DocumentRank : WindowRank;
}

} // namespace

bool ZKWindow::showsDocument() const { return _windowController && _windowController->getDocument(); }

// The one that was used last on the same workspace. A document leaves it to another one, if there is any, and a panel
// to any window.
ZKWindow* ZKWindow::findHeir() const {
    ZKWindow* found = nullptr;
    Rank foundRank = NoRank;
    for (ZKWindow* window : ZKEach<ZKWindow>(getOpenWindows())) {
        const bool hasNoFrame = window->getStyleMask() & (ZKWindow::Menu | ZKWindow::PopUp);
        if (window == this || hasNoFrame || !window->isSeenWith(this))
            continue;
        const Rank rank = std::min(getRank(window), getRank(this));
        if (rank > foundRank) {
            found = window;
            foundRank = rank;
        }
    }
    return found;
}

namespace {

/// The panel that goes on waiting for its answer, or null.
ZKWindow* findAskingWindow(const ZKWindow* closing) {
    const ZKApplication* application = ZKApplication::getApplication();
    ZKWindow* window = application ? application->getActivityWindow() : nullptr;
    return window && window != closing && window->isVisible() ? window : nullptr;
}

// Else the desktop may give it to the program that was used before, where the user's next key means something else. In
// a host it is the host's, unless a panel of ours still asks.
void passKeyboardOn(const ZKWindow* closing) {
    if (!(closing->isActive() || heir == closing))
        return;
    const bool isHosted = ZKAtomicRootView::getEmbeddedRootViews()->getCount() > 0;
    const ZKRef<ZKWindow> next = isHosted ? findAskingWindow(closing) : closing->findHeir();
    heir = next;
    if (!next)
        return;
    next->orderFront();
    getPlatformWindow(next->getRootView())->takeKeyboard();
}

} // namespace

void ZKWindow::close() {
    const ZKRef<ZKWindow> self = this;
    const ZKRef<ZKViewController> controller = std::exchange(_controllerWhileOpen, nullptr);
    saveGeometry();
    if (_rootView->getFirstResponder())
        _rootView->makeFirstResponder(_rootView->getDefaultFirstResponder());
    ZKRootView::hideAnyToolTip();
    if (_windowController)
        _windowController->windowWillClose();
    getOpenWindows()->removeObjectIfPresent(this);
    if (ZKApplication* application = ZKApplication::getApplication())
        application->windowDidClose(this);
    _isClosing = true;
    passKeyboardOn(this);
    if (platform::Window* window = getPlatformWindow(_rootView))
        window->hide();
    _isClosing = false;
    ZKMenu::cancelTracking(_rootView);
    if (_windowController)
        _windowController->windowDidClose();
    updateWindowMenu(this);
    postNotification("ZKWindowDidCloseNotification");
}

namespace {

/// Windows that are closed right after one another, as by "Close All" in a task bar. What the user is asked meanwhile
/// may take him any time.
struct ClosingRow {
    int32_t number = 1;
    double end = 0;

    static double getTime() { return ZKEventLoop::getMainLoop().getTime(); }
    bool isOver() const {
        constexpr double longestPause = 1; // seconds
        return getTime() - end > longestPause;
    }
};

ClosingRow closingRow;

} // namespace

bool ZKWindow::isLeftOpen() const {
    return isVisible() ||
           (getOpenWindows()->getCount() == 0 && _closingRow == closingRow.number && !closingRow.isOver());
}

void ZKWindow::performClose() {
    const ZKRef<ZKWindow> self = this;
    if (closingRow.isOver())
        ++closingRow.number;
    _closingRow = closingRow.number;
    const ZKScopeExit end([] { closingRow.end = ClosingRow::getTime(); });
    if (_propagatesChangesOnClose && isEditing())
        makeFirstResponder(getDefaultFirstResponder()); // what was typed is taken over
    if (!_closesWindowControllerWhenPerformingClose || !_windowController)
        return close();
    const ZKRef<ZKViewController> controller = _windowController;
    if (!controller->windowShouldClose())
        return;
    ZKRootView::hideAnyToolTip();
    if (isModalWindow())
        ZKApplication::getApplication()->abortModal();
    controller->closeAndDetach();
}

void ZKWindow::miniaturize() {
    if (platform::Window* window = getPlatformWindow(_rootView))
        window->setMinimized(true);
}

bool ZKWindow::isMiniaturized() const {
    platform::Window* window = getPlatformWindow(_rootView);
    return window && window->isMinimized();
}

bool ZKWindow::isVisible() const {
    platform::Window* window = getPlatformWindow(_rootView);
    return window && window->isVisible();
}

bool ZKWindow::isActive() const {
    platform::Window* window = getPlatformWindow(_rootView);
    return window && window->hasKeyboard();
}

bool ZKWindow::sharesWorkspaceWith(const ZKWindow* other) const {
    const platform::Window* window = getPlatformWindow(_rootView);
    const platform::Window* otherWindow = getPlatformWindow(other->_rootView);
    return !window || !otherWindow || window->sharesWorkspaceWith(*otherWindow);
}

bool ZKWindow::isSeenWith(const ZKWindow* other) const {
    return isVisible() && !isMiniaturized() && sharesWorkspaceWith(other);
}

// -- Key, main and modal

bool ZKWindow::isKeyWindow() {
    ZKApplication* application = ZKApplication::getApplication();
    return application && application->getKeyWindow() == this;
}

bool ZKWindow::isMainWindow() {
    ZKApplication* application = ZKApplication::getApplication();
    return application && application->getMainWindow() == this;
}

bool ZKWindow::isModalWindow() {
    ZKApplication* application = ZKApplication::getApplication();
    return application && application->getModalWindow() == this;
}

void ZKWindow::becomeKeyWindow() {
    if (_windowController)
        _windowController->windowDidBecomeKey();
    postNotification("ZKWindowDidBecomeKeyNotification");
}

void ZKWindow::resignKeyWindow() {
    ZKResponder* firstResponder = getFirstResponder();
    if (firstResponder && firstResponder->resignsWhenWindowResignsKey())
        _rootView->makeFirstResponder(_rootView->getDefaultFirstResponder());
    if (_windowController)
        _windowController->windowDidResignKey();
    postNotification("ZKWindowDidResignKeyNotification");
}

void ZKWindow::becomeMainWindow() {
    if (_windowController)
        _windowController->windowDidBecomeMain();
    postNotification("ZKWindowDidBecomeMainNotification");
}

void ZKWindow::resignMainWindow() {
    if (_windowController)
        _windowController->windowDidResignMain();
    postNotification("ZKWindowDidResignMainNotification");
}

// Whoever brings another window to the front gets the question that waits for its answer, or the work that goes on.
// What the program itself has opened meanwhile, such as the next question, is the key window already. A panel that has
// just been closed may still count as the window at work. One on another workspace would take the user back there.
void ZKWindow::keyboardDidChange(bool hasKeyboard) {
    if (!hasKeyboard) {
        _rootView->resignFirstResponderOnFocusLoss();
        _rootView->setNeedsDisplay();
        return;
    }
    ZKApplication* application = ZKApplication::getApplication();
    const ZKRef<ZKWindow> activityWindow = application ? application->getActivityWindow() : nullptr;
    const bool isAtWork = activityWindow && activityWindow->isVisible() && !activityWindow->_isClosing;
    const bool isLate = std::exchange(lateHeir, nullptr) == this && !isKeyWindow();
    heir = nullptr;
    if (isAtWork && !application->hearsUser(this) && !isKeyWindow()) {
        if (activityWindow->sharesWorkspaceWith(this))
            activityWindow->takeKeyboard();
    } else if (!isLate && !_isClosing && application) {
        application->userDidGoTo(this);
        _rootView->restoreFirstResponder();
        postNotification("ZKWindowDidGetKeyboardNotification"); // also a panel that was the key window all the time
    }
    _rootView->setNeedsDisplay(); // selections are drawn in another way
}
