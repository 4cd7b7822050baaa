/*
 * Ties a view, a window and a document together in the responder chain. A controller works in one
 * of two ways: its view is put into a superview and it stands between the two, or it opens a
 * window and stands behind that. The flag _isControllingWindow, set on opening, tells them apart;
 * it decides who comes next in the chain, which actions are answered here and whether drops go on.
 * The view is made on first demand, and questions and news about the window are passed to the
 * document if there is one.
 */
#include "ZKUserInterface/Windows/ZKViewController.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Actions/ZKShortCutHandler.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Documents/ZKDocument.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Views/ZKToolbar.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(ZKViewController)
    .toOne<&ZKViewController::_view>("_view", "ZKView")
    .toOne<&ZKViewController::_window>("_window", "ZKWindow")
    .toOne<&ZKViewController::_toolbar>("_toolbar", "ZKView")
    .toOne<&ZKViewController::_firstKeyboardNavigationTarget>("_firstKeyboardNavigationTarget", "ZKView")
    .toOne<&ZKViewController::_lastKeyboardNavigationTarget>("_lastKeyboardNavigationTarget", "ZKView")
    .field<&ZKViewController::_isControllingWindow>("_isControllingWindow");

namespace {

/// Whether neither its controller nor the user has put it anywhere: it stands where the desktop opens windows.
bool hasNoPlace(ZKWindow* window) {
    constexpr float widestFrame = 48; // that the desktop may have drawn around it
    const ZKRect monitor = window->getMonitorWorkArea();
    ZKString* key = window->getGeometryKey();
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    // Both have to hold: an origin in the 48 by 48 corner of the work area, and no saved geometry.
    // A window 20 to the right of the corner and 30 below it counts if nothing is saved under its
    // key; without a key or preferences nothing can be saved.
    return ZKPointInRect(window->getFrameOrigin(), {monitor.x, monitor.y, widestFrame, widestFrame}) &&
           !(key && preferences && preferences->getObjectForKey(key));
}

} // namespace

// A closed window that somebody keeps may be shown again.
void ZKViewController::releaseObjects() {
    // Another controller may have taken the window over, and its link must stay.
    if (_window && _window->getWindowController() == this)
        _window->setWindowController(nullptr);
    Inherited::releaseObjects();
}

// -- Its view

ZKView* ZKViewController::getView() {
    if (!_view)
        loadView();
    return _view;
}

void ZKViewController::loadView() {
    _view = ZKNew<ZKView>();
    _view->setFrame({0, 0, 64, 64});
}

void ZKViewController::installViewInView(ZKView* superview, ZKRect rect) {
    // Called for its effect: it loads the view if there is none yet. The view must not have a
    // superview at this point.
    getView();
    ZKAssert(_view);
    ZKAssert(!_view->getSuperview());
    if (rect != ZKRect{})
        _view->setFrame(rect);
    superview->addSubview(_view);
    didInstallView();
}

// Puts the controller between view and superview in both directions. The hook runs after the links
// are made, and only if the superview already belongs to a root view.
void ZKViewController::didInstallView() {
    _view->setNextResponder(this);
    _view->getSuperview()->addAdditionalPreviousResponder(this);
    if (_view->getRootView())
        viewWasInstalled();
}

void ZKViewController::removeViewFromSuperview() {
    ZKAssert(_view);
    willRemoveView();
    _view->detachFromSuperview();
}

// Has to run before the view is detached, since it finds the superview and the root view through
// it. The hook comes before the view loses its next responder.
void ZKViewController::willRemoveView() {
    if (ZKView* superview = _view->getSuperview())
        superview->removeAdditionalPreviousResponder(this);
    if (_view->getRootView())
        viewWillBeRemoved();
    _view->setNextResponder(nullptr);
}

bool ZKViewController::isViewInstalled() const { return _view && _view->getSuperview(); }

void ZKViewController::scrollViewToOrigin() { getView()->scrollRectToVisible({0, 0, 1, 1}); }

// -- A window of its own

void ZKViewController::nameWindowGeometry() {
    if (!_window->getGeometryKey())
        _window->setGeometryName(getClassDescription()->getClassname());
}

void ZKViewController::openWindow() { openWindowWithStyleMask(ZKWindow::DocumentStyle); }

// Controller link, geometry name and toolbar are set before the window is shown, so they already
// hold when it first appears.
void ZKViewController::openWindowWithStyleMask(int32_t styleMask) {
    _isControllingWindow = true;
    _window = ZKNew<ZKWindow>();
    _window->initWithStyleMask(styleMask);
    _window->setWindowController(this);
    if (_document)
        _window->setClosesWindowControllerWhenPerformingClose(true);
    nameWindowGeometry();
    installToolbar();
    _window->show();
}

ZKView* ZKViewController::getToolbar() {
    if (!_toolbar)
        loadToolbar();
    return _toolbar;
}

void ZKViewController::installToolbar() {
    // Reads the field and not getToolbar, so it never causes a toolbar to be loaded. One that
    // already has a superview, or is no ZKToolbar, is left alone.
    if (auto* toolbar = ZKCast<ZKToolbar>(_toolbar); toolbar && !toolbar->getSuperview())
        toolbar->installInRootView(_window->getRootView());
}

void ZKViewController::openWindowWithViewAndStyleMask(int32_t styleMask) {
    getView();
    openWindowWithStyleMask(styleMask);
    ZKAssert(_view);
    ZKAssert(_window);
    const ZKRect bounds = _view->getBounds();
    _window->setContentSize({bounds.width, bounds.height});
    _view->setFrame(bounds);
    _window->getRootView()->addSubview(_view);
    // From here the root view holds the view. A later getView makes a new one, and isViewInstalled
    // answers false.
    _view = nullptr;
}

// A new panel would cover the menu bar of the document behind it.
void ZKViewController::showWindow() {
    // Only a window opened by this very call is centered; one that exists already comes to the
    // front where the user left it.
    if (!_window) {
        openWindow();
        if (_window->getStyleMask() & (ZKWindow::Panel | ZKWindow::Floating) && hasNoPlace(_window))
            _window->center();
    }
    _window->makeKeyAndOrderFront();
}

void ZKViewController::orderWindowFront() {
    if (_window)
        _window->orderFront();
}

// Keeps the window, so showWindow can bring the same one back; closeAndDetach lets go of it.
void ZKViewController::closeWindow() {
    if (_window)
        _window->close();
}

void ZKViewController::closeAndDetach() {
    // Window and document may hold the last references to this controller, and both let go of it
    // below.
    const ZKRef<ZKViewController> self = this;
    breakResponderChain();
    // The member is emptied first, so calls made during closing find no window. The link from the
    // window is cut only after it has closed, so the controller can still be told of it.
    if (const ZKRef<ZKWindow> window = std::exchange(_window, nullptr)) {
        window->close();
        window->setWindowController(nullptr);
    }
    if (const ZKRef<ZKDocument> document = _document) {
        document->removeWindowController(this);
        document->windowControllerDidClose(this);
    }
}

bool ZKViewController::isWindowVisible() { return _window && _window->isVisible(); }

bool ZKViewController::windowShouldClose() { return !_document || _document->shouldCloseDocument(this); }

void ZKViewController::windowDidBecomeMain() {
    if (_document)
        _document->windowDidBecomeMain();
}

void ZKViewController::windowDidResignMain() {
    if (_document)
        _document->windowDidResignMain();
}

void ZKViewController::windowDidBecomeKey() {
    ZKRootView* rootView = _window ? _window->getRootView() : nullptr;
    // The root view being its own first responder means that nothing particular has the focus. A
    // focus that the user has chosen is left alone when the window becomes key again.
    if (rootView && rootView->getFirstResponder() == rootView && rootView->getDefaultFirstResponder())
        rootView->makeFirstResponder(rootView->getDefaultFirstResponder());
}

ZKView* ZKViewController::getInitialKeyboardNavigationTarget() {
    // A missing target is answered as null. One that can't take the focus passes it to the next
    // view that can.
    if (!_firstKeyboardNavigationTarget || _firstKeyboardNavigationTarget->canBecomeKeyView())
        return _firstKeyboardNavigationTarget;
    return _firstKeyboardNavigationTarget->getNextValidKeyView();
}

// -- The responder chain

ZKList* ZKViewController::getPreviousResponders() {
    ZKRef<ZKList> responders = ZKNew<ZKList>();
    // The mirror of getNextResponder: the window if the controller has one of its own, otherwise
    // the view. The list is empty if that one is missing.
    if (ZKResponder* responder = _isControllingWindow ? static_cast<ZKResponder*>(_window) : _view.get())
        responders->addObject(responder);
    return responders.autorelease();
}

ZKResponder* ZKViewController::getNextResponder() {
    if (_isControllingWindow)
        return getResponderBehindWindow();
    return _view ? _view->getSuperview() : nullptr;
}

// A panel works on the document window behind it.
ZKResponder* ZKViewController::getResponderBehindWindow() {
    ZKApplication* application = ZKApplication::getApplication();
    // For a modal window the chain ends here, so its actions reach neither document nor
    // application.
    if (!_window || !application || application->getModalWindow() == _window)
        return nullptr;
    if (!_window->isPanel())
        return _document ? static_cast<ZKResponder*>(_document) : application;
    ZKWindow* mainWindow = application->getMainWindow();
    const bool isOfDocument = mainWindow && !mainWindow->isPanel() && mainWindow->showsDocument(); // maybe a report
    // If a report is the main window while a document window is open, the panel works on the
    // document window. If none is found, the main window stays the choice.
    if (ZKWindow* behind = isOfDocument ? nullptr : application->findDocumentWindow())
        mainWindow = behind;
    // A panel that is itself the main window would lead back into its own window, and the chain
    // would run in a circle.
    if (!mainWindow || mainWindow == _window)
        return application;
    ZKResponder* firstResponder = mainWindow->getFirstResponder();
    return firstResponder ? firstResponder : mainWindow;
}

// Takes back the links that didInstallView made, but leaves the view in its superview.
void ZKViewController::breakResponderChain() {
    if (_view) {
        _view->setNextResponder(nullptr);
        if (ZKView* superview = _view->getSuperview())
            superview->removeAdditionalPreviousResponder(this);
    }
    Inherited::breakResponderChain();
}

void ZKViewController::performAction(ZKAction* action) {
    ZKAssert(action);
    ZKString* name = action->getName();
    if (_isControllingWindow && _window && name && name->isEqual("ZKCloseWindow"_zk))
        ZKRef<ZKWindow>(_window)->performClose();
    else
        Inherited::performAction(action);
}

bool ZKViewController::validateAction(ZKString* actionName) {
    ZKAssert(actionName);
    if (_isControllingWindow && _window) {
        if (actionName->isEqual("ZKCloseWindow"_zk))
            return true;
        // OK and Cancel make sense only while the window runs modally. Any other name goes on to
        // the inherited answer.
        if (actionName->isEqual("performOK"_zk) || actionName->isEqual("performCancel"_zk))
            return _window->isModalWindow();
    }
    return Inherited::validateAction(actionName);
}

// A modal window is cut off from the application, which would else look for a shortcut.
void ZKViewController::handleEvent(ZKEvent* event) {
    if (_isControllingWindow && _window && _window->isModalWindow() && event->getType() == ZKEvent::KeyDown)
        ZKShortCutHandler::getSharedShortCutHandler()->handleEvent(event);
    else
        Inherited::handleEvent(event);
}

// -- Drops

int32_t ZKViewController::dragEntered(ZKDraggingInfo* info) {
    // For a window the answer is 0 and the inherited method is not asked, so a drag does not
    // travel on to what stands behind the window. All six drag methods test the same flag and must
    // agree, or a refused drag could still be dropped.
    return _isControllingWindow ? 0 : Inherited::dragEntered(info);
}

int32_t ZKViewController::dragUpdated(ZKDraggingInfo* info) {
    return _isControllingWindow ? 0 : Inherited::dragUpdated(info);
}

void ZKViewController::dragExited(ZKDraggingInfo* info) {
    if (!_isControllingWindow)
        Inherited::dragExited(info);
}

bool ZKViewController::prepareDrop(ZKDraggingInfo* info) {
    return !_isControllingWindow && Inherited::prepareDrop(info);
}
bool ZKViewController::performDrop(ZKDraggingInfo* info) {
    return !_isControllingWindow && Inherited::performDrop(info);
}

void ZKViewController::concludeDrop(ZKDraggingInfo* info) {
    if (!_isControllingWindow)
        Inherited::concludeDrop(info);
}
