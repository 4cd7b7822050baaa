#include "ZKUserInterface/Views/ZKModuleView.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Bindings/ZKAssociation.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/UIDocuments/ZKUIDLoader.h"
#include "ZKUserInterface/UIDocuments/ZKUIDPlaceholder.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKViewController.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>

ZK_DESCRIBE(ZKModuleView)
    .field<&ZKModuleView::_uiName>("_uiName")
    .field<&ZKModuleView::_trimsLoadedView>("_trimsLoadedView")
    .field<&ZKModuleView::_requiresObjectsForLoadingUI>("_requiresObjectsForLoadingUI")
    .field<&ZKModuleView::_trimMargins>("_trimMargins")
    .method<&ZKModuleView::getUIName>("getUIName")
    .method<&ZKModuleView::setUIName>("setUIName")
    .method<&ZKModuleView::_editUiName>("_editUiName")
    .method<&ZKModuleView::_editTrimsLoadedView>("_editTrimsLoadedView")
    .method<&ZKModuleView::_editTrimMargins>("_editTrimMargins");

namespace {

/// An application may have objects of this class in its documents.
ZKString* getOpenerClassname() { return "ZKOpener"_zk; }

} // namespace

ZKModuleView::ZKModuleView() {
    setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    setAutoresizesSubviews(true);
}

void ZKModuleView::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    loadUserInterfaceIfPossible();
}

void ZKModuleView::breakResponderChain() {
    Inherited::breakResponderChain();
    _filesOwner = nullptr;
    if (_loadedObjects)
        _loadedObjects->removeAllObjects();
    _objects.removeAll();
}

// -- What is shown

void ZKModuleView::setUIName(ZKString* name) {
    _uiName = name;
    if (isUserInterfaceLoaded())
        reloadUserInterface();
}

void ZKModuleView::setObjects(ZKList* objects) {
    _objects->setList(objects);
    if (isUserInterfaceLoaded())
        passObjectsToDisplayGroup();
    else
        loadUserInterfaceIfPossible();
}

void ZKModuleView::passObjectsToDisplayGroup() {
    if (ZKDisplayGroup* displayGroup = isUserInterfaceLoaded() ? getModuleDisplayGroup() : nullptr)
        displayGroup->setObjects(_objects);
}

void ZKModuleView::_editUiName(ZKString* name) {
    registerUndo<&ZKModuleView::_editUiName>(_uiName);
    setUIName(name);
}

void ZKModuleView::_editTrimsLoadedView(bool trims) {
    recordValueEdit(ZKNumber::createWithBool(trims), "trimsLoadedView"_zk);
    _trimsLoadedView = trims;
}

void ZKModuleView::_editTrimMargins(ZKSize margins) {
    recordValueEdit(ZKValue::createWithSize(margins), "trimMargins"_zk);
    _trimMargins = margins;
}

// -- Loading

bool ZKModuleView::isBeingDesigned() {
    ZKApplication* application = ZKApplication::getApplication();
    return application && application->isEditingUserInterface() && getEditingContext();
}

void ZKModuleView::loadUserInterfaceIfPossible() {
    if (isBeingDesigned() || isUserInterfaceLoaded() || !getRootView())
        return;
    if (_requiresObjectsForLoadingUI && _objects.isEmpty())
        return;
    loadUserInterface();
    passObjectsToDisplayGroup();
}

void ZKModuleView::loadUserInterfaceWithEditingContext(ZKEditingContext* context) {
    if (!_uiName || isUserInterfaceLoaded())
        return;
    const ZKRef<ZKModuleView> self = this;
    const ZKRef<ZKDictionary> nameTable = ZKNew<ZKDictionary>();
    if (context)
        nameTable->setObjectForKey(context, "EditingContext"_zk);
    {
        // The module's window is never shown.
        const bool realizesWindows = ZKWindow::realizesWindows();
        ZKWindow::setRealizesWindows(false);
        const ZKScopeExit end([=] { ZKWindow::setRealizesWindows(realizesWindows); });
        if (!ZKUIDLoader::loadUserInterface(_uiName, nameTable))
            ZKRaiseException("ZKResourceException", "%s not found.", _uiName.get());
    }
    _loadedObjects = nameTable;
    if (context)
        setEditingContextOfDisplayGroups(context);
    _filesOwner = getLoadedObjectNamed("Files Owner"_zk);
    if (!_filesOwner)
        return ZKLog("No files owner in module %s", _uiName.get());
    if (const ZKRef<ZKView> contentView = createContentView(); contentView && makeRoomForContentView(contentView))
        installContentView(contentView);
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKUserInterfaceActivatedNotification"_zk, this, nullptr,
                                                               ZKPostWhenIdle, ZKNotificationCoalescingOnName);
}

void ZKModuleView::reloadUserInterface() {
    if (auto* controller = ZKCast<ZKViewController>(_filesOwner))
        controller->willRemoveView();
    while (getSubviews()->getCount() > 0) {
        const ZKRef<ZKView> view = getSubviews()->getLastObject<ZKView>();
        view->removeFromSuperview();
        view->breakResponderChain();
    }
    _filesOwner = nullptr;
    _loadedObjects = nullptr;
    _moduleMinContentSize = {};
    loadUserInterface();
    passObjectsToDisplayGroup();
}

// -- The content: what stood in the module's window

ZKWindow* ZKModuleView::getModuleWindow() {
    ZKWindow* window = ZKUIDLoader::findWindow(_filesOwner, _loadedObjects);
    _moduleMinContentSize = window ? window->getMinContentSize() : ZKSize{};
    return window;
}

ZKDisplayGroup* ZKModuleView::getModuleDisplayGroup() {
    return ZKUIDLoader::findDisplayGroup(_filesOwner, _loadedObjects);
}

ZKRef<ZKView> ZKModuleView::createContentView() {
    const ZKRef<ZKWindow> window = getModuleWindow();
    if (!window)
        return nullptr;
    const ZKRef<ZKView> contentView = ZKNew<ZKView>();
    contentView->setFrame(window->getRootView()->getFrame());
    window->getRootView()->moveSubviewsToView(contentView);
    if (_trimsLoadedView)
        contentView->sizeToFitSubviews(_trimMargins.width, _trimMargins.height);
    contentView->setAutoresizesSubviews(true);
    contentView->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    return contentView;
}

// A module that needs more makes the window larger, if it can.
bool ZKModuleView::makeRoomForContentView(ZKView* contentView) {
    const ZKRect bounds = getBounds();
    const float dw = std::max(0.0f, _moduleMinContentSize.width - bounds.width);
    const float dh = std::max(0.0f, _moduleMinContentSize.height - bounds.height);
    const ZKSize size{bounds.width + dw, bounds.height + dh};
    if (dw > 0 || dh > 0) {
        if (!canResizeBy(dw, dh)) {
            ZKLog("ZKModuleView: Not enough space to load module %s", _uiName.get());
            return false;
        }
        setAutoresizesSuperview(true);
        const ZKScopeExit end([this] { setAutoresizesSuperview(false); });
        setFrameSize(size);
    }
    contentView->setFrameSize(size);
    return true;
}

void ZKModuleView::installContentView(ZKView* contentView) {
    addSubview(contentView);
    moveWindowBindings();
    if (const ZKRef<ZKViewController> controller = ZKCast<ZKViewController>(_filesOwner)) {
        controller->setView(contentView);
        controller->didLoadUserInterface();
        controller->didInstallView();
    }
    notifyObjectsOfClassesDidAttach(ZKList::createWithObjects(getOpenerClassname()));
}

// What was bound to the module's window, such as its title, belongs to the one that shows it, as soon as one does.
void ZKModuleView::moveWindowBindings() {
    ZKDisplayGroup* displayGroup = getModuleDisplayGroup();
    ZKWindow* moduleWindow = displayGroup && getWindow() ? getModuleWindow() : nullptr;
    if (!moduleWindow)
        return;
    const ZKRef<ZKList> associations = displayGroup->getAssociationsWithObject(moduleWindow);
    for (ZKAssociation* association : ZKEach<ZKAssociation>(associations)) {
        association->breakConnection();
        association->setObject(getWindow());
        association->establishConnection();
    }
}

// -- What was loaded

ZKObject* ZKModuleView::getLoadedObjectNamed(ZKString* name) {
    return _loadedObjects ? _loadedObjects->getObjectForKey(name) : nullptr;
}

ZKList* ZKModuleView::getLoadedObjectsOfClass(ZKString* classname) {
    return _loadedObjects ? ZKUIDLoader::getLoadedObjectsOfClass(_loadedObjects, classname)
                          : ZKNew<ZKList>().autorelease();
}

void ZKModuleView::setEditingContextOfDisplayGroups(ZKEditingContext* context) {
    if (_loadedObjects)
        ZKUIDLoader::setEditingContextOfDisplayGroups(context, _loadedObjects);
}

void ZKModuleView::notifyObjectsOfClassesDidAttach(ZKList* classnames) {
    for (ZKString* classname : ZKEach<ZKString>(classnames))
        for (ZKObject* object : *getLoadedObjectsOfClass(classname))
            if (auto* part = dynamic_cast<ZKModuleViewPart*>(object))
                part->didAttachToModuleView(this);
}

void ZKModuleView::notifyObjectsOfClassesWillDetach(ZKList* classnames) {
    for (ZKString* classname : ZKEach<ZKString>(classnames))
        for (ZKObject* object : *getLoadedObjectsOfClass(classname))
            if (auto* part = dynamic_cast<ZKModuleViewPart*>(object))
                part->willDetachFromModuleView(this);
}

// -- From view to view with the Tab key

ZKView* ZKModuleView::getInitialKeyboardNavigationTarget() {
    auto* controller = ZKCast<ZKViewController>(_filesOwner);
    return controller ? controller->getInitialKeyboardNavigationTarget() : nullptr;
}

ZKView* ZKModuleView::getFirstKeyboardNavigationTarget() {
    auto* controller = ZKCast<ZKViewController>(_filesOwner);
    return controller ? controller->getFirstKeyboardNavigationTarget() : nullptr;
}

ZKView* ZKModuleView::getLastKeyboardNavigationTarget() {
    auto* controller = ZKCast<ZKViewController>(_filesOwner);
    return controller ? controller->getLastKeyboardNavigationTarget() : nullptr;
}

void ZKModuleView::linkKeyboardNavigationTargets() {
    ZKView* first = getFirstKeyboardNavigationTarget();
    ZKView* last = getLastKeyboardNavigationTarget();
    if (first && last) {
        first->setPreviousKeyboardNavigationTarget(last);
        last->setNextKeyboardNavigationTarget(first);
    }
    if (first && getRootView())
        getRootView()->setNextKeyboardNavigationTarget(first);
}

void ZKModuleView::selectFirstKeyboardNavigationTarget() {
    if (ZKView* first = getFirstKeyboardNavigationTarget())
        first->makeKeyView();
}

bool ZKModuleView::canBecomeKeyView() { return Inherited::canBecomeKeyView() && getInitialKeyboardNavigationTarget(); }

void ZKModuleView::makeKeyView() {
    if (ZKView* target = getInitialKeyboardNavigationTarget())
        target->makeKeyView();
}

// -- As a view

ZKList* ZKModuleView::getPreviousResponders() {
    ZKList* responders = Inherited::getPreviousResponders();
    for (ZKResponder* opener : ZKEach<ZKResponder>(getLoadedObjectsOfClass(getOpenerClassname())))
        responders->addObjectIfAbsent(opener);
    return responders;
}

void ZKModuleView::viewDidMoveToRootView() {
    Inherited::viewDidMoveToRootView();
    if (isUserInterfaceLoaded())
        moveWindowBindings();
    else
        loadUserInterfaceIfPossible();
    notifyObjectsOfClassesDidAttach(ZKList::createWithObjects(getOpenerClassname()));
}

void ZKModuleView::viewWillLeaveRootView() {
    Inherited::viewWillLeaveRootView();
    notifyObjectsOfClassesWillDetach(ZKList::createWithObjects(getOpenerClassname()));
}

// The designer sees the module's name in its place.
void ZKModuleView::drawRect(ZKRect) {
    if (!isBeingDesigned())
        return;
    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    const ZKRef<ZKGraphicsContext> context = ZKGraphicsContext::getCurrentContext();
    const ZKRect bounds = getBounds();
    context->saveGraphicsState();
    const ZKScopeExit end([&] { context->restoreGraphicsState(); });
    context->clipToRect(bounds);
    center->postNotification("ZKModuleViewWillDrawRect"_zk, this);
    ZKUIDDrawPlaceholder(getAppearance(), bounds, _uiName ? _uiName.get() : "Module View"_zk);
    center->postNotification("ZKModuleViewDidDrawRect"_zk, this);
}
