/*
 * Carries word of a change from a model object to its superobject, its representations and its
 * observers, and passes undo requests up to the top of the tree. For each of the three audiences a
 * notify method checks a counter and a post method delivers, so calling a post method directly
 * bypasses the switch. Superobjects are called directly and observers get a notification, but for
 * model objects both ways end in observedObjectDidChange. Undo requests look up the manager anew
 * each time, so they follow the object when it moves to another tree.
 */
#include "ZKFoundation/Model/ZKModelObject.h"

#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Model/ZKUndoManager.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/System/ZKNotification.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKModelObject);

ZKString* ZKModelObject::getDidChangeNotificationName() { return "ZKModelObjectDidChangeNotification"_zk; }

ZKString* ZKModelObject::getChangeKindKey() { return "kind"_zk; }

void ZKModelObject::initObject() {
    Inherited::initObject();
    // The representation methods assert that this list exists, so a subclass that overrides
    // initObject has to call the inherited one before using them.
    _modelObjectReps = ZKNew<ZKList>();
}

// Climbs until an object has no superobject, for at most 1000 rounds. With 999 superobjects above
// it the top is still found in the last round; with 1000, or with a circle such as A in B in A,
// the loop runs out and the object itself is returned.
ZKModelObject* ZKModelObject::getTopmostSuperobject() {
    constexpr int32_t greatestDepth = 1000;
    ZKModelObject* top = this;
    for (int32_t depth = 0; depth < greatestDepth; ++depth) {
        ZKModelObject* superobject = top->hasSuperobject() ? top->getSuperobject() : nullptr;
        if (!superobject)
            return top;
        top = superobject;
    }
    return this; // damaged data has put the object into itself
}

// -- Telling of changes

void ZKModelObject::didChangeWithKinds(ZKList* kinds) {
    for (ZKModelObjectChangeKind* kind : ZKEach<ZKModelObjectChangeKind>(kinds))
        didChangeWithKind(kind);
}

// Nothing here retains the object, so the caller must keep it alive until all three audiences have
// been told.
void ZKModelObject::didChangeWithKind(ZKModelObjectChangeKind* kind) {
    notifySuperobjectsAboutChange(kind);
    notifyRepresentationsAboutChange(kind);
    notifyObserversAboutChange(kind);
}

void ZKModelObject::disableNotifyingAboutChanges() {
    disableNotifyingSuperobjectsAboutChanges();
    disableNotifyingRepresentationsAboutChanges();
    disableNotifyingObserversAboutChanges();
}

// Needs all three counters above zero. If only the observers were switched off, this fails the
// assertion for superobjects; use the single enable method then.
void ZKModelObject::enableNotifyingAboutChanges() {
    enableNotifyingSuperobjectsAboutChanges();
    enableNotifyingRepresentationsAboutChanges();
    enableNotifyingObserversAboutChanges();
}

void ZKModelObject::observedObjectDidChange(ZKModelObject* sender, ZKModelObjectChangeKind* kind) {}

// -- ... the superobject

void ZKModelObject::disableNotifyingSuperobjectsAboutChanges() { ++_notifyingSuperobjectsAboutChangesDisabled; }

void ZKModelObject::enableNotifyingSuperobjectsAboutChanges() {
    // Without a matching disable the counter would fall to -1, and since only 0 counts as enabled,
    // the call would switch notifying off.
    ZKAssert(_notifyingSuperobjectsAboutChangesDisabled > 0);
    --_notifyingSuperobjectsAboutChangesDisabled;
}

bool ZKModelObject::isNotifyingSuperobjectsAboutChanges() { return _notifyingSuperobjectsAboutChangesDisabled == 0; }

void ZKModelObject::notifySuperobjectsAboutChange(ZKModelObjectChangeKind* kind) {
    if (isNotifyingSuperobjectsAboutChanges())
        postChangeToSuperobject(kind);
}

void ZKModelObject::postChangeToSuperobject(ZKModelObjectChangeKind* kind) {
    if (!hasSuperobject())
        return;
    // The change climbs one level only. The base observedObjectDidChange does nothing, so a
    // container that wants its own superobject to hear of it must override that method and pass
    // the change on.
    if (ZKModelObject* superobject = getSuperobject())
        superobject->observedObjectDidChange(this, kind);
}

// -- ... the representations

int32_t ZKModelObject::getRepresentationCount() {
    ZKAssert(_modelObjectReps);
    return _modelObjectReps->getCount();
}

ZKObject* ZKModelObject::getRepresentationAtIndex(int32_t index) {
    ZKAssert(_modelObjectReps);
    ZKAssert(index >= 0);
    ZKAssert(index < _modelObjectReps->getCount());
    return _modelObjectReps->getObjectAtIndex(index);
}

void ZKModelObject::addRepresentation(ZKObject* representation) {
    ZKAssert(_modelObjectReps);
    ZKAssert(representation);
    // Duplicates are not filtered out: a representation added twice is told twice.
    _modelObjectReps->addObject(representation);
}

void ZKModelObject::removeRepresentation(ZKObject* representation) {
    ZKAssert(_modelObjectReps);
    ZKAssert(representation);
    // Stricter than the removal of an observer: taking out something that was never added fails
    // here instead of being ignored.
    ZKAssert(_modelObjectReps->containsObject(representation));
    _modelObjectReps->removeObject(representation);
}

void ZKModelObject::disableNotifyingRepresentationsAboutChanges() { ++_notifyingRepresentationsAboutChangesDisabled; }

void ZKModelObject::enableNotifyingRepresentationsAboutChanges() {
    ZKAssert(_notifyingRepresentationsAboutChangesDisabled > 0);
    --_notifyingRepresentationsAboutChangesDisabled;
}

bool ZKModelObject::isNotifyingRepresentationsAboutChanges() {
    return _notifyingRepresentationsAboutChangesDisabled == 0;
}

void ZKModelObject::notifyRepresentationsAboutChange(ZKModelObjectChangeKind* kind) {
    if (isNotifyingRepresentationsAboutChanges())
        postChangeToRepresentations(kind);
}

void ZKModelObject::postChangeToRepresentations(ZKModelObjectChangeKind* kind) {
    // Whoever is told may add and remove others, or itself.
    for (int32_t index = 0; index < getRepresentationCount(); ++index) {
        // Held during the call, because a representation that removes itself may give up its last
        // reference.
        ZKRef<ZKObject> object = getRepresentationAtIndex(index);
        // The list takes any object, and those that do not implement the interface are passed over
        // silently.
        if (auto* representation = dynamic_cast<ZKModelObjectRepresentation*>(object.get()))
            representation->representedObjectDidChange(this, kind);
    }
}

// -- ... the observers

ZKList* ZKModelObject::getObserversForChangeNotifications() {
    // Created on first use. Removing and posting read the field directly, so objects that nobody
    // observes never get a list from them.
    if (!_observersForChangeNotifications) {
        _observersForChangeNotifications = ZKNew<ZKList>();
        _observersForChangeNotifications->setDoesNotRetainObjects();
    }
    return _observersForChangeNotifications;
}

void ZKModelObject::addObserverForChangeNotifications(ZKObject* object) {
    ZKAssert(object);
    getObserversForChangeNotifications()->addObject(object);
}

void ZKModelObject::removeObserverForChangeNotifications(ZKObject* object) {
    ZKAssert(object);
    // An unknown object is ignored, so an observer can remove itself on its way out without
    // knowing whether it was ever added.
    if (_observersForChangeNotifications && _observersForChangeNotifications->containsObjectIdenticalTo(object))
        _observersForChangeNotifications->removeObjectIdenticalTo(object);
}

void ZKModelObject::disableNotifyingObserversAboutChanges() { ++_notifyingObserversAboutChangesDisabled; }

void ZKModelObject::enableNotifyingObserversAboutChanges() {
    ZKAssert(_notifyingObserversAboutChangesDisabled > 0);
    --_notifyingObserversAboutChangesDisabled;
}

bool ZKModelObject::isNotifyingObserversAboutChanges() { return _notifyingObserversAboutChangesDisabled == 0; }

void ZKModelObject::notifyObserversAboutChange(ZKModelObjectChangeKind* kind) {
    if (isNotifyingObserversAboutChanges())
        postChangeToObservers(kind);
}

void ZKModelObject::postChangeToObservers(ZKModelObjectChangeKind* kind) {
    if (!_observersForChangeNotifications)
        return;
    // One notification serves all observers of this change, so they share its user information.
    ZKRef<ZKNotification> notification = ZKNew<ZKNotification>();
    notification->setName(getDidChangeNotificationName());
    notification->setSender(this);
    notification->setUserInfo(ZKDictionary::createWithObjectsAndKeys(kind, getChangeKindKey()));
    for (int32_t index = 0; index < _observersForChangeNotifications->getCount(); ++index) {
        ZKRef<ZKObject> observer = _observersForChangeNotifications->getObjectAtIndex(index);
        // Called directly and not through the notification center, so the observers have reacted
        // by the time didChangeWithKind returns.
        observer->handleNotification(notification);
    }
}

void ZKModelObject::handleNotification(ZKNotification* notification) {
    if (notification->getName() != getDidChangeNotificationName())
        return Inherited::handleNotification(notification);
    ZKAssert(notification->getUserInfo());
    auto* userInfo = ZKCast<ZKDictionary>(notification->getUserInfo());
    // Without a dictionary as user information the kind is null, and it is passed on like that;
    // overrides of observedObjectDidChange have to allow for it.
    auto* kind = userInfo ? userInfo->getObjectForKey<ZKModelObjectChangeKind>(getChangeKindKey()) : nullptr;
    observedObjectDidChange(ZKCast<ZKModelObject>(notification->getSender()), kind);
}

// -- Undo

ZKUndoManager* ZKModelObject::getUndoManager() {
    ZKModelObject* top = getTopmostSuperobject();
    // Asks the top through its own override. The comparison with this stops the recursion when the
    // top has no override, and also when a circle made getTopmostSuperobject return the object
    // itself; both give null.
    return top && top != this ? top->getUndoManager() : nullptr;
}

void ZKModelObject::registerUndoInvocation(ZKMethodInvocation* invocation) {
    // In a tree without an undo manager the request is dropped. An object can thus be edited
    // before it is put into a tree, but those edits cannot be undone later.
    if (ZKUndoManager* undoManager = getUndoManager())
        undoManager->registerUndoInvocation(invocation);
}

void ZKModelObject::registerUndoInvocationOnce(ZKMethodInvocation* invocation) {
    if (ZKUndoManager* undoManager = getUndoManager())
        undoManager->registerUndoInvocationOnce(invocation);
}

void ZKModelObject::discardUndoFrame() {
    // The frame belongs to the manager that the whole tree shares, so actions that other objects
    // registered in it are discarded too.
    if (ZKUndoManager* undoManager = getUndoManager())
        undoManager->discardCurrentFrame();
}

// Affects the shared manager and therefore the edits of the whole tree, not just those of this
// object.
void ZKModelObject::disableUndoRegistration() {
    if (ZKUndoManager* undoManager = getUndoManager())
        undoManager->disableUndoRegistration();
}
