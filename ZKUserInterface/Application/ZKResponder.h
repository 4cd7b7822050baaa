#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// A link of the responder chain: a view, a window, a controller, a document, and at the end the application.
///
/// Actions and events that one does not handle go to the next. Whoever hands them on keeps the receiver alive until it
/// is done, as an action may close the window that it came from. An action is handled by the method that has its name:
///
///     ZK_DESCRIBE(OVPanel).method<&OVPanel::importSounds>("importSounds");   // void importSounds(ZKAction* action)
class ZKResponder : public ZKObject {
    ZK_OBJECT(ZKResponder, ZKObject)
public:
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

    // -- The chain

    /// Those whose next responder this one is, or null.
    virtual ZKList* getPreviousResponders() { return nullptr; }
    virtual ZKResponder* getNextResponder() { return nullptr; }
    /// Lets go of what retains others in a circle. Owners call it before they let a tree of views and controllers go.
    virtual void breakResponderChain();

    // -- Actions and events

    virtual void performAction(ZKAction* action);
    virtual bool validateAction(ZKString* actionName);
    virtual void handleEvent(ZKEvent* event);
    /// True takes the event before anybody handles it.
    virtual bool interceptEvent(ZKEvent* event) { return false; }
    /// True when the keys meant something here. The flags are those of ZKEvent.
    virtual bool handleKeySequence(ZKString* keySequence, int32_t keyFlags) { return false; }

    // -- Things dragged over it

    /// Answer the operations that a drop would do (see ZKDraggingInfo), 0 for none.
    virtual int32_t dragEntered(ZKDraggingInfo* info);
    virtual int32_t dragUpdated(ZKDraggingInfo* info);
    virtual void dragExited(ZKDraggingInfo* info);
    /// The three steps of a drop; each is taken only when the one before answered true.
    virtual bool prepareDrop(ZKDraggingInfo* info);
    virtual bool performDrop(ZKDraggingInfo* info);
    virtual void concludeDrop(ZKDraggingInfo* info);

    // -- The first responder, which gets the keys

    virtual void becomeFirstResponder() {}
    /// False keeps the role.
    virtual bool resignFirstResponder() { return true; }
    /// Whether a click into another view takes the role away.
    virtual void setResignsFirstResponderASAP(bool resigns) { _resignsFirstResponderASAP = resigns; }
    virtual bool getResignsFirstResponderASAP() { return _resignsFirstResponderASAP; }
    /// Whether another window that gets the keys takes the role away.
    virtual bool resignsWhenWindowResignsKey() { return false; }
    virtual bool isEditing() { return false; }
    virtual bool canEndEditing() { return true; }

    // -- What is selected; a responder implements one of the first two

    virtual ZKObject* getSelectedObject();
    virtual ZKList* getSelectedObjects();

private:
    bool performOwnAction(ZKAction* action);

    bool _resignsFirstResponderASAP = false;
    bool _isAskingForSelection = false;
};
