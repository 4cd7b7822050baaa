// Views and windows that come from UI documents.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Documents/ZKDocument.h"
#include "ZKUserInterface/UIDocuments/ZKUIDLoader.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKViewController.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

namespace {

ZKString* ownerName() { return "Files Owner"_zk; }

[[noreturn]] void raise(const char* format, ZKString* documentName) {
    ZKRaiseException("ZKResourceException", format, documentName ? documentName : ""_zk);
}

/// Windows of documents that are loaded for their views alone never come to the screen.
class WithoutWindows {
public:
    WithoutWindows() { ZKWindow::setRealizesWindows(false); }
    ~WithoutWindows() { ZKWindow::setRealizesWindows(_didRealize); }
    WithoutWindows(const WithoutWindows&) = delete;
    WithoutWindows& operator=(const WithoutWindows&) = delete;

private:
    // Read before the constructor's body switches the flag off, as members are initialised first.
    // Scopes can be nested: an inner one finds false and puts false back, and only the outermost
    // restores what was there before.
    const bool _didRealize = ZKWindow::realizesWindows();
};

// A table from the caller is used itself, not a copy, so the names added to it here are there for
// the caller afterwards.
ZKRef<ZKDictionary> orNewTable(ZKDictionary* nameTable) {
    return nameTable ? ZKRef<ZKDictionary>(nameTable) : ZKNew<ZKDictionary>();
}

// Needs a table that loading has filled, with the owner under the name from ownerName(). The
// returned reference holds the controller even when the table is gone.
ZKRef<ZKViewController> getOwner(ZKString* documentName, ZKDictionary* nameTable) {
    ZKObject* owner = nameTable->getObjectForKey(ownerName());
    if (!owner)
        raise("%s: No file owner found.", documentName);
    auto* controller = ZKCast<ZKViewController>(owner);
    if (!controller)
        raise("%s: Files owner is not a view controller.", documentName);
    return controller;
}

} // namespace

// -- Into this controller

void ZKViewController::takeWindow(ZKString* documentName, ZKDictionary* nameTable) {
    // A window that is already connected wins; the table is searched only without one. Callers use
    // _window and its root view unchecked after this, so a window without a root view counts as
    // not connected.
    if (!_window)
        _window = ZKUIDLoader::findWindow(this, nameTable);
    if (!_window || !_window->getRootView())
        raise("%s: window not connected.", documentName);
}

// All but itself, which would keep itself alive.
void ZKViewController::keepNamedObjects(ZKDictionary* nameTable) {
    _namedObjects = ZKNew<ZKList>();
    for (ZKObject* object : ZKEach<ZKObject>(nameTable->getObjects()))
        if (object != this)
            _namedObjects->addObject(object);
}

void ZKViewController::loadUserInterface(ZKString* name, ZKDictionary* nameTable) {
    const ZKRef<ZKDictionary> names = orNewTable(nameTable);
    // An owner that the caller has named stays. Otherwise this controller has to be in the table
    // before the loader gets it.
    if (!names->containsKey(ownerName()))
        names->setObjectForKey(this, ownerName());
    ZKAssert(name);
    if (_view)
        return;
    if (!ZKUIDLoader::loadUserInterface(name, names))
        raise("%s not found.", name);
    // didLoadUserInterface() comes last, so that an override finds the window and the named
    // objects in place. It isn't called when the check above finds a view.
    takeWindow(name, names);
    keepNamedObjects(names);
    didLoadUserInterface();
}

void ZKViewController::adoptWindowContentView() {
    ZKAssert(_window);
    ZKRootView* rootView = _window->getRootView();
    // A window sizable only in width gives a view that stretches only in width. One of fixed size
    // gives 0, which also turns off the resizing of the view's subviews.
    const int32_t mask =
        (_window->isHeightSizable() ? ZKViewHeightSizable : 0) | (_window->isWidthSizable() ? ZKViewWidthSizable : 0);
    const ZKRef<ZKView> view = ZKNew<ZKView>();
    view->setFrame(rootView->getBounds());
    view->setAutoresizingMask(mask);
    view->setAutoresizesSubviews(mask != 0);
    rootView->moveSubviewsToView(view);
    _view = view;
}

void ZKViewController::loadViewFromUserInterface(ZKString* name, ZKDictionary* nameTable) {
    // Checked here as well: loadUserInterface() would return without loading, and
    // adoptWindowContentView() would then replace the view in use or stop at its assertion for
    // want of a window.
    if (_view)
        return;
    {
        const WithoutWindows scope;
        loadUserInterface(name, nameTable);
    }
    adoptWindowContentView();
    _window = nullptr;
    didActivateUserInterface();
}

void ZKViewController::didActivateUserInterface() {
    // Asks for delivery when idle and for merging by name, so observers can't count on one
    // notification for each controller.
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKUserInterfaceActivatedNotification"_zk, this, nullptr,
                                                               ZKPostWhenIdle, ZKNotificationCoalescingOnName);
}

// -- Into a window

void ZKViewController::showLoadedWindow() {
    nameWindowGeometry();
    getToolbar();
    installToolbar();
    _window->show();
    didActivateUserInterface();
}

void ZKViewController::openWindowFromUserInterface(ZKString* name, ZKDictionary* nameTable) {
    _isControllingWindow = true;
    loadUserInterface(name, nameTable);
    _window->setWindowController(this);
    if (_document)
        _window->setClosesWindowControllerWhenPerformingClose(true);
    showLoadedWindow();
}

// -- With the controller out of the document

ZKViewController* ZKViewController::openDocumentWindowFromUserInterface(ZKString* name, ZKDictionary* nameTable,
                                                                        ZKDocument* document) {
    const ZKRef<ZKDictionary> names = orNewTable(nameTable);
    ZKEditingContext* context = document ? document->getEditingContext() : nullptr;
    if (context)
        names->setObjectForKey(context, "EditingContext"_zk);
    ZKAssert(name);
    ZKFilePath* path = ZKUIDLoader::findUserInterfacePath(name);
    const ZKRef<ZKUIDLoader> loader = ZKNew<ZKUIDLoader>();
    loader->setControlsWindow(true);
    if (!path || !loader->loadUserInterfaceFromPath(path, names))
        raise("%s not found.", name);

    ZKRef<ZKViewController> owner = getOwner(name, names);
    owner->takeWindow(name, names);
    owner->keepNamedObjects(names);
    // A controller that is already connected to the window by now is left in place.
    if (!owner->_window->getWindowController())
        owner->_window->setWindowController(owner);
    if (document)
        owner->_window->setClosesWindowControllerWhenPerformingClose(true);
    owner->_isControllingWindow = true;
    owner->setDocument(document);
    // Done before the window is shown, so that the display groups have their context by then.
    if (context)
        ZKUIDLoader::setEditingContextOfDisplayGroups(context, names);
    owner->showLoadedWindow();
    return owner.autorelease();
}

ZKViewController* ZKViewController::loadViewControllerFromUserInterface(ZKString* name, ZKDictionary* nameTable) {
    const ZKRef<ZKDictionary> names = orNewTable(nameTable);
    ZKAssert(name);
    {
        const WithoutWindows scope;
        if (!ZKUIDLoader::loadUserInterface(name, names))
            raise("%s not found.", name);
    }
    ZKRef<ZKViewController> owner = getOwner(name, names);
    owner->takeWindow(name, names);
    owner->keepNamedObjects(names);
    owner->adoptWindowContentView();
    owner->_window = nullptr;
    // Here the view is already adopted and _window is null, whereas loadViewFromUserInterface()
    // gets to didLoadUserInterface() before it adopts the view.
    owner->didLoadUserInterface();
    owner->didActivateUserInterface();
    return owner.autorelease();
}
