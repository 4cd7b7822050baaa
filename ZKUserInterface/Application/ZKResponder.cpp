/*
 * Gives a link of the responder chain its default behaviour: what it doesn't handle goes to
 * getNextResponder, and at the end of the chain the answer is false, 0 or null. An action is first
 * looked up by name among the methods of the receiver's class, and is logged if nobody takes it.
 * The two selection queries are each built on the other and share a flag that stops them from
 * calling each other forever. breakResponderChain runs the opposite way, through
 * getPreviousResponders.
 */
#include "ZKUserInterface/Application/ZKResponder.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"

ZK_DESCRIBE(ZKResponder).field<&ZKResponder::_resignsFirstResponderASAP>("_resignsFirstResponderASAP");

void ZKResponder::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    // Read in the order in which encodeWithCoder writes: what is inherited first, then this flag.
    _resignsFirstResponderASAP = coder->decodeBool();
}

void ZKResponder::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->encodeBool(_resignsFirstResponderASAP);
}

// Goes down the whole tree but lets go of nothing itself; that is for the overrides. The list is
// retained, as an override further down may drop what owns it.
void ZKResponder::breakResponderChain() {
    const ZKRef<ZKList> responders = getPreviousResponders();
    for (int32_t index = responders ? responders->getCount() : 0; index-- > 0;)
        if (auto* responder = ZKCast<ZKResponder>(responders->getObjectAtIndex(index)))
            responder->breakResponderChain();
}

// -- Actions and events

// What a class lacks is remembered, so that the same action passes it at once the next time. A method that raises is
// treated in the same way: the action goes on, and never comes back to that class.
bool ZKResponder::performOwnAction(ZKAction* action) {
    ZKString* name = action->getName();
    ZKClassDescription* description = getClassDescription();
    if (!name || description->isUnhandledActionName(name))
        return false;
    const ZKRef<ZKResponder> self = this; // an action may close the window that it came from
    const std::string methodName = name->getCString();
    try {
        // The signature stands for a method that returns nothing and takes one object, the action.
        ZKMethodInvocation::newInvocation(this, methodName.c_str(), "v@", {ZKArgument(static_cast<ZKObject*>(action))})
            ->invoke();
        return true;
    } catch (ZKException* exception) {
        // This exception is passed over in silence, since most links of a chain lack a given
        // action. Others are logged, because from now on the name is skipped for the class.
        if (!exception->getName()->isEqual("ZKKeyValueCodingException"_zk))
            ZKLog("%s: %s", exception->getName(), exception->getReason());
        description->addUnhandledActionName(name);
        return false;
    }
}

// Each link tries its own method and then calls the next, so the references held here keep the
// links passed so far alive until the action is done.
void ZKResponder::performAction(ZKAction* action) {
    if (performOwnAction(action))
        return;
    if (const ZKRef<ZKResponder> next = getNextResponder())
        next->performAction(action);
    else
        ZKLog("Action %s not handled", action->getName() ? action->getName() : ""_zk);
}

// Doesn't look for a method of that name. A class that handles an action has to override this to
// have it validated.
bool ZKResponder::validateAction(ZKString* actionName) {
    ZKResponder* next = getNextResponder();
    return next && next->validateAction(actionName);
}

void ZKResponder::handleEvent(ZKEvent* event) {
    if (const ZKRef<ZKResponder> next = getNextResponder())
        next->handleEvent(event);
}

// -- Dragging

int32_t ZKResponder::dragEntered(ZKDraggingInfo* info) {
    ZKResponder* next = getNextResponder();
    return next ? next->dragEntered(info) : 0;
}

int32_t ZKResponder::dragUpdated(ZKDraggingInfo* info) {
    ZKResponder* next = getNextResponder();
    return next ? next->dragUpdated(info) : 0;
}

void ZKResponder::dragExited(ZKDraggingInfo* info) {
    if (ZKResponder* next = getNextResponder())
        next->dragExited(info);
}

bool ZKResponder::prepareDrop(ZKDraggingInfo* info) {
    ZKResponder* next = getNextResponder();
    return next && next->prepareDrop(info);
}

bool ZKResponder::performDrop(ZKDraggingInfo* info) {
    const ZKRef<ZKResponder> next = getNextResponder();
    return next && next->performDrop(info);
}

void ZKResponder::concludeDrop(ZKDraggingInfo* info) {
    if (ZKResponder* next = getNextResponder())
        next->concludeDrop(info);
}

// -- Selection

namespace {

// Says that one of the two queries has asked the other, which must not ask back.
class AskingScope {
public:
    // The end sets the flag to false and not to its former value, so a scope may only be opened
    // while the flag is false. Both queries check that first.
    explicit AskingScope(bool& isAsking) : _isAsking(isAsking) { _isAsking = true; }
    ~AskingScope() { _isAsking = false; }
    AskingScope(const AskingScope&) = delete;
    AskingScope& operator=(const AskingScope&) = delete;

private:
    bool& _isAsking;
};

} // namespace

// If a class overrides getSelectedObjects, a list of one gives its object; null, an empty list or
// several objects pass the question on. If it overrides neither, the flag is already set when the
// inherited getSelectedObjects runs, and that goes straight to the next responder.
ZKObject* ZKResponder::getSelectedObject() {
    if (!_isAskingForSelection) {
        const AskingScope scope(_isAskingForSelection);
        if (ZKList* objects = getSelectedObjects(); objects && objects->getCount() == 1)
            return objects->getObjectAtIndex(0);
    }
    ZKResponder* next = getNextResponder();
    return next ? next->getSelectedObject() : nullptr;
}

// The reverse case: an object from an overridden getSelectedObject is wrapped in a new list of
// one.
ZKList* ZKResponder::getSelectedObjects() {
    if (!_isAskingForSelection) {
        const AskingScope scope(_isAskingForSelection);
        if (ZKObject* object = getSelectedObject()) {
            ZKRef<ZKList> objects = ZKNew<ZKList>();
            objects->addObject(object);
            return objects.autorelease();
        }
    }
    ZKResponder* next = getNextResponder();
    return next ? next->getSelectedObjects() : nullptr;
}
