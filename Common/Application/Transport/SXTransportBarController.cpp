/*
 * Keeps the one floating transport window: it is made at the first request, placed on the screen
 * and filled with the view of its view controller. After that it lives on notifications, which
 * pass through a static table to the methods that bring the time display and the window's menu bar
 * up to date. The menu stands in this window only while no document is open. Observing begins at
 * the end of openWindow() and ends first in releaseObjects(), so no notification meets a
 * half-built or half-released controller.
 */
#include "Common/Application/Transport/SXTransportBarController.h"

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Transport/SXTransportBarViewController.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Views/ZKMenuBar.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"
#include "ZKUserInterface/Windows/ZKWindowPlace.h"

ZK_DESCRIBE(SXTransportBarController);

SXTransportBarController* SXTransportBarController::getSharedController() {
    ZKAssert(SXSonopticApplication::getApplication() && SXSonopticApplication::getApplication()->hasTransportBar());
    static SXTransportBarController* controller = nullptr;
    if (!controller) {
        // The reference is given up by detach() and never released here, so the controller stays
        // for the life of the program. The pointer is set before openWindow(), so a call made
        // while the window opens finds this controller and makes no second one.
        controller = ZKNew<SXTransportBarController>().detach();
        controller->openWindow();
    }
    return controller;
}

void SXTransportBarController::openWindow() {
    constexpr int32_t floatingStyle = 13;
    _viewController = ZKNew<SXTransportBarViewController>();
    // The view must be there before the window is made, since its frame gives the size of the
    // content below.
    ZKAssert(_viewController->getView());
    openWindowWithStyleMask(floatingStyle);
    getWindow()->setHeightSizable(false);
    const ZKRect area = ZKGetAreaForWindow(getWindow());
    // The fixed place is only a first proposal; a window that the user has placed stays where it
    // is.
    if (!ZKIsWindowPlacedByUser(getWindow()))
        getWindow()->setFrameOrigin({area.x + 10, area.y + 686}); // below the documents
    const ZKRect frame = _viewController->getView()->getFrame();
    getWindow()->setContentSize({frame.width, frame.height});
    // Fitting comes after the content has its size, for only then is it known whether the whole
    // window lies within the area.
    getWindow()->fitIntoArea(area);
    ZKView* rootView = getWindow()->getRootView();
    _viewController->installViewInView(rootView, rootView->getBounds());
    getWindow()->setTitle(ZKLocalizedString("Transport Bar", "TransportBar"));
    // The bar begins to observe when its view stands in the window, and this controller follows
    // last.
    _viewController->startObserving();
    getNotifications().observe(this);
}

// Who has closed the last document still needs the menu and its keys, to open the next one.
void SXTransportBarController::updateMenuBar() {
    const SXSonopticApplication* application = SXSonopticApplication::getApplication();
    const ZKRef<ZKWindow> window = getWindow();
    if (!application || !window)
        return;
    if (application->getDocuments()->getCount() > 0)
        return ZKMenuBar::removeFromWindow(window);
    const ZKRect monitor = window->getMonitorWorkArea();
    // Both are asked before the menu is installed, because it changes the window's height and the
    // menu's width.
    const bool isOnOneMonitor = ZKRectContainsRect(monitor, window->getFrame());
    const bool hadMenu = ZKMenuBar::getMenuWidth(window) > 0;
    ZKMenuBar::installInWindow(window);
    // Only a menu that has just appeared changes the size. If there was one already, or none came,
    // the window is neither moved nor brought forward.
    if (hadMenu || ZKMenuBar::getMenuWidth(window) == 0)
        return;
    // A window that lay across monitors is fitted into the whole screen area, so that it isn't
    // pulled onto one of them.
    window->fitIntoArea(isOnOneMonitor ? monitor : window->getScreenArea()); // the menu has made it higher
    // The window takes the keys only if no other window has them and no modal dialog runs; a
    // hidden bar stays hidden.
    if (window->isVisible() && !application->getKeyWindow() && !application->isRunningModally())
        window->makeKeyAndOrderFront();
}

void SXTransportBarController::updateTimeDisplay() {
    SXSonopticApplication* application = SXSonopticApplication::getApplication();
    // After releaseObjects() there is no view controller any more.
    if (_viewController)
        _viewController->setTimeDisplay(application->getTimeDisplayMode(), application->getSmpteType());
}

const ZKNotificationTable<SXTransportBarController>& SXTransportBarController::getNotifications() {
    // Windows that become main or close are the moments at which the number of open documents may
    // have changed, so both lead to the menu.
    static const ZKNotificationTable<SXTransportBarController> notifications = {
        {"SXTimeDisplayModeChangedNotification"_zk, &SXTransportBarController::updateTimeDisplay},
        {"ZKWindowDidBecomeMainNotification"_zk, &SXTransportBarController::updateMenuBar},
        {"ZKWindowDidCloseNotification"_zk, &SXTransportBarController::updateMenuBar},
    };
    return notifications;
}

void SXTransportBarController::handleNotification(ZKNotification* notification) {
    getNotifications().answer(this, notification);
    Inherited::handleNotification(notification);
}

void SXTransportBarController::releaseObjects() {
    // The controller leaves the notification centre before it lets go of the view controller that
    // its answers use.
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    _viewController = nullptr;
    Inherited::releaseObjects();
}
