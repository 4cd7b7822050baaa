#pragma once

#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/Application/ZKResponder.h"

/// Makes one view, puts it into another view or into a window of its own, and stands beside it in the responder chain.
///
/// A controller of a window hears when the window becomes key or main, is resized and is closed, and speaks of it to
/// the document that it belongs to.
class ZKViewController : public ZKResponder {
    ZK_OBJECT(ZKViewController, ZKResponder)
public:
    // -- Its view

    /// Made by `loadView` when it is first asked for.
    ZKView* getView();
    void setView(ZKView* view) { _view = view; }
    /// Subclasses make their view here and keep it with `setView`.
    virtual void loadView();
    /// At the rectangle, or where the view's own frame says when it is empty.
    virtual void installViewInView(ZKView* superview, ZKRect rect);
    virtual void removeViewFromSuperview();
    bool isViewInstalled() const;
    virtual void didInstallView();
    virtual void willRemoveView();
    /// The view has come into a window, or is about to leave it.
    virtual void viewWasInstalled() {}
    virtual void viewWillBeRemoved() {}
    void scrollViewToOrigin();

    // -- A window of its own

    ZKWindow* getWindow() const { return _window; }
    void setWindow(ZKWindow* window) { _window = window; }
    virtual void openWindow();
    /// The styles are those of ZKWindow.
    virtual void openWindowWithStyleMask(int32_t styleMask);
    /// The window takes the view over.
    virtual void openWindowWithViewAndStyleMask(int32_t styleMask);
    virtual void showWindow();
    virtual void orderWindowFront();
    virtual void closeWindow();
    /// Closes the window for good and leaves the document.
    virtual void closeAndDetach();
    virtual bool isWindowVisible();
    bool isControllingWindow() const { return _isControllingWindow; }

    // What happens to the window.
    virtual bool windowShouldClose();
    /// Answers the size that it will have.
    virtual ZKSize windowWillResize(ZKSize size) { return size; }
    /// The content has another size.
    virtual void updateLayout() {}
    virtual void windowDidBecomeMain();
    virtual void windowDidResignMain();
    virtual void windowDidBecomeKey();
    virtual void windowDidResignKey() {}
    virtual void windowWillClose() {}
    virtual void windowDidClose() {}

    /// A strip at the top of the window. Subclasses make it in `loadToolbar` and keep it with `setToolbar`.
    virtual void loadToolbar() {}
    virtual void setToolbar(ZKView* toolbar) { _toolbar = toolbar; }
    virtual ZKView* getToolbar();

    // -- From UI documents. What can't be loaded raises ZKResourceException.
    //
    // The name table says which of the document's names stand for objects that are there already; it may be null. The
    // controller is the document's owner unless the table says who is.

    virtual void openWindowFromUserInterface(ZKString* name, ZKDictionary* nameTable = nullptr);
    /// Takes the content of the document's window as its view.
    virtual void loadViewFromUserInterface(ZKString* name, ZKDictionary* nameTable = nullptr);
    virtual void loadUserInterface(ZKString* name, ZKDictionary* nameTable);
    virtual void didLoadUserInterface() {}
    virtual void adoptWindowContentView();
    /// The same for documents that make their owner themselves. They answer it.
    static ZKViewController* openDocumentWindowFromUserInterface(ZKString* name, ZKDictionary* nameTable,
                                                                 ZKDocument* document = nullptr);
    static ZKViewController* loadViewControllerFromUserInterface(ZKString* name, ZKDictionary* nameTable);

    // -- Its document

    ZKDocument* getDocument() const { return _document; }
    void setDocument(ZKDocument* document) { _document = document; }

    // -- From view to view with the Tab key

    virtual ZKView* getFirstKeyboardNavigationTarget() { return _firstKeyboardNavigationTarget; }
    virtual void setFirstKeyboardNavigationTarget(ZKView* view) { _firstKeyboardNavigationTarget = view; }
    virtual ZKView* getLastKeyboardNavigationTarget() { return _lastKeyboardNavigationTarget; }
    virtual void setLastKeyboardNavigationTarget(ZKView* view) { _lastKeyboardNavigationTarget = view; }
    virtual ZKView* getInitialKeyboardNavigationTarget();

    void releaseObjects() override;

    // -- The responder chain

    ZKList* getPreviousResponders() override;
    ZKResponder* getNextResponder() override;
    void breakResponderChain() override;
    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;
    void handleEvent(ZKEvent* event) override;

    // A window takes no drops; a view's go on along the chain.
    int32_t dragEntered(ZKDraggingInfo* info) override;
    int32_t dragUpdated(ZKDraggingInfo* info) override;
    void dragExited(ZKDraggingInfo* info) override;
    bool prepareDrop(ZKDraggingInfo* info) override;
    bool performDrop(ZKDraggingInfo* info) override;
    void concludeDrop(ZKDraggingInfo* info) override;

private:
    ZKResponder* getResponderBehindWindow();
    /// Its size and place are remembered under the name of the class, unless it has one.
    void nameWindowGeometry();
    void installToolbar();
    void takeWindow(ZKString* documentName, ZKDictionary* nameTable);
    void keepNamedObjects(ZKDictionary* nameTable);
    void showLoadedWindow();
    void didActivateUserInterface();

    ZKRef<ZKView> _view;
    ZKRef<ZKWindow> _window;
    ZKDocument* _document = nullptr;
    ZKRef<ZKView> _toolbar;
    ZKRef<ZKView> _firstKeyboardNavigationTarget;
    ZKRef<ZKView> _lastKeyboardNavigationTarget;
    bool _isControllingWindow = false;
    ZKRef<ZKList> _namedObjects; ///< of the UI document that it was loaded from
};
