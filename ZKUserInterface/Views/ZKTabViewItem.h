#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// One page of a tab view: its title, its view, and where the keyboard goes in it.
class ZKTabViewItem : public ZKObject {
    ZK_OBJECT(ZKTabViewItem, ZKObject)
public:
    void setView(ZKView* view) { _view = view; }
    ZKView* getView() const { return _view; }
    /// For the owner's use.
    void setIdentifier(ZKObject* identifier) { _identifier = identifier; }
    ZKObject* getIdentifier() const { return _identifier; }
    void setTitle(ZKString* title) { _title = title; }
    ZKString* getTitle() const { return _title; }
    /// Stands in brackets behind the title.
    void setAdditionalTitle(ZKString* title) { _additionalTitle = title; }
    ZKString* getAdditionalTitle() const { return _additionalTitle; }
    /// Gets the keyboard when the page is selected.
    void setInitialFirstResponder(ZKView* view) { _initialFirstResponder = view; }
    ZKView* getInitialFirstResponder() const { return _initialFirstResponder; }
    /// The one that it stands in.
    void setTabView(ZKTabView* tabView) { _tabView = tabView; }
    ZKTabView* getTabView() const { return _tabView; }

    virtual ZKView* getFirstKeyboardNavigationTarget() { return _firstKeyboardNavigationTarget; }
    virtual void setFirstKeyboardNavigationTarget(ZKView* view) { _firstKeyboardNavigationTarget = view; }
    virtual ZKView* getLastKeyboardNavigationTarget() { return _lastKeyboardNavigationTarget; }
    virtual void setLastKeyboardNavigationTarget(ZKView* view) { _lastKeyboardNavigationTarget = view; }
    /// The first view that takes the keyboard, or null.
    virtual ZKView* getFirstValidKeyboardNavigationTarget();
    virtual ZKView* getLastValidKeyboardNavigationTarget();

private:
    ZKRef<ZKView> _view;
    ZKRef<ZKObject> _identifier;
    ZKTabView* _tabView = nullptr;
    ZKRef<ZKView> _initialFirstResponder;
    ZKRef<ZKString> _title;
    ZKRef<ZKString> _additionalTitle;
    ZKRef<ZKView> _firstKeyboardNavigationTarget;
    ZKRef<ZKView> _lastKeyboardNavigationTarget;
};
