#pragma once

#include "ZKUserInterface/Views/ZKView.h"

/// An object of a module that wants to know where the module is shown. Its class is called "ZKOpener".
class ZKModuleViewPart {
public:
    virtual ~ZKModuleViewPart() = default;
    virtual void didAttachToModuleView(ZKModuleView* moduleView) = 0;
    virtual void willDetachFromModuleView(ZKModuleView* moduleView) = 0;
};

/// Shows a piece of user interface that was designed by itself, a module: the views in the window of another UI
/// document, together with the objects that make them work.
///
/// The document names its owner "Files Owner". As long as the view holds that one, the module is loaded.
class ZKModuleView : public ZKView {
    ZK_OBJECT(ZKModuleView, ZKView)
public:
    ZKModuleView();
    void awakeFromCoder(ZKCoder* coder) override;

    /// The name of the document. A loaded module is replaced at once, another one when the view comes into a window.
    void setUIName(ZKString* name);
    ZKString* getUIName() const { return _uiName; }
    /// Makes the view as small as what is in it, with these margins.
    void setTrimsLoadedView(bool trims) { _trimsLoadedView = trims; }
    void setTrimMargins(ZKSize margins) { _trimMargins = margins; }
    void setRequiresObjectsForLoadingUI(bool isRequired) { _requiresObjectsForLoadingUI = isRequired; }
    /// What the module's display group shows.
    virtual void setObjects(ZKList* objects);

    // -- Loading. A document that does not exist raises ZKResourceException.

    virtual void loadUserInterfaceIfPossible();
    virtual void loadUserInterfaceWithEditingContext(ZKEditingContext* context);
    virtual void loadUserInterface() { loadUserInterfaceWithEditingContext(nullptr); }
    virtual void reloadUserInterface();
    virtual bool isUserInterfaceLoaded() { return _filesOwner; }
    ZKObject* getFilesOwner() const { return _filesOwner; }

    // -- What was loaded

    /// Null when there is none of that name.
    ZKObject* getLoadedObjectNamed(ZKString* name);
    virtual ZKList* getLoadedObjectsOfClass(ZKString* classname);
    virtual void setEditingContextOfDisplayGroups(ZKEditingContext* context);
    virtual void passObjectsToDisplayGroup();
    virtual void notifyObjectsOfClassesDidAttach(ZKList* classnames);
    virtual void notifyObjectsOfClassesWillDetach(ZKList* classnames);

    // -- From view to view with the Tab key. Null when the owner is no view controller.

    virtual ZKView* getInitialKeyboardNavigationTarget();
    virtual ZKView* getFirstKeyboardNavigationTarget();
    virtual ZKView* getLastKeyboardNavigationTarget();
    virtual void linkKeyboardNavigationTargets();
    virtual void selectFirstKeyboardNavigationTarget();

    // -- For the designer

    void _editUiName(ZKString* name);
    void _editTrimsLoadedView(bool trims);
    void _editTrimMargins(ZKSize margins);

    // -- As a view

    void drawRect(ZKRect rect) override;
    ZKList* getPreviousResponders() override;
    void breakResponderChain() override;
    void viewDidMoveToRootView() override;
    void viewWillLeaveRootView() override;
    bool canBecomeKeyView() override;
    void makeKeyView() override;

private:
    bool isBeingDesigned();
    ZKRef<ZKView> createContentView();
    bool makeRoomForContentView(ZKView* contentView);
    void installContentView(ZKView* contentView);
    void moveWindowBindings();
    ZKWindow* getModuleWindow();
    ZKDisplayGroup* getModuleDisplayGroup();

    ZKRef<ZKString> _uiName;
    bool _trimsLoadedView = false;
    ZKSize _trimMargins;
    bool _requiresObjectsForLoadingUI = false;
    ZKRef<ZKObject> _filesOwner;
    ZKRef<ZKDictionary> _loadedObjects;
    ZKSize _moduleMinContentSize;
    ZKListOf<ZKObject> _objects;
};
