/*
 * Keeps track of the objects that belong to one edited document, records edits together with the
 * actions that undo them, and announces changes in batches. Objects enter and leave with what they
 * directly own. The record methods have to run before an edit, because they read the old value or
 * position from the object itself; they also note the object as changed. The run-loop observer
 * later reaches the context through a small relay, and that pass validates the noted objects and
 * sends one notification. A global list of living contexts allows the way back from an object to
 * its context.
 */
#include "ZKFoundation/Model/ZKEditingContext.h"

#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Model/ZKQualifier.h"
#include "ZKFoundation/Model/ZKRelationship.h"
#include "ZKFoundation/Runtime/ZKClassDescription.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

#include <vector>

ZK_DESCRIBE(ZKEditingContext);

namespace {

// Every living context, the oldest first.
std::vector<ZKEditingContext*>& editingContexts() {
    // Allocated once and never destroyed, so a context that is released while the program exits
    // can still take itself off the list.
    static auto* const contexts = new std::vector<ZKEditingContext*>;
    return *contexts;
}

} // namespace

// The run-loop observer retains its delegate. This one stands between, so that a context which nobody needs any more
// can go.
class ZKEditingContext::Trigger : public ZKObject, public ZKRunLoopObserverDelegate {
public:
    explicit Trigger(ZKEditingContext* context) : _context(context) {}

    void runLoopObserverDidFire(ZKRunLoopObserver* observer, int32_t order) override {
        _context->runLoopObserverDidFire(observer, order);
    }

private:
    // Not retained. stopObserving takes the relay off the observer before the context goes, which
    // keeps this pointer from being used afterwards.
    ZKEditingContext* _context;
};

ZKEditingContext* ZKEditingContext::getEditingContextForObject(ZKObject* object) {
    if (!object || editingContexts().empty())
        return nullptr;
    // An object with a context field settles the question at once: null in the field means no
    // context, and the list is not searched.
    if (ZKEditingContext** ownContext = object->getEditingContextField())
        return *ownContext;
    for (ZKEditingContext* context : editingContexts())
        if (context->isRegistered(object))
            return context;
    return nullptr;
}

// -- Life

void ZKEditingContext::initObject() {
    Inherited::initObject();
    _objects = ZKNew<ZKList>();
    _undoManager = ZKNew<ZKUndoManager>();
    _changedObjects = ZKNew<ZKList>();
    _extraObjects = ZKNew<ZKList>();
    _validationResults = ZKNew<ZKDictionary>();
    editingContexts().push_back(this);

    _observer = ZKNew<ZKRunLoopObserver>();
    _observer->setOrder(4);
    _observer->setDelegate(ZKNew<Trigger>(this));
    // Comes last, when the lists and the delegate that a firing needs are in place.
    _observer->registerObserver();
}

void ZKEditingContext::stopObserving() {
    // A document may already have stopped the observer when it closed; releaseObjects then comes
    // here again and finds nothing to do.
    if (!_observer)
        return;
    _observer->unregister();
    _observer->setDelegate(nullptr);
    _observer = nullptr;
}

void ZKEditingContext::releaseObjects() {
    // Objects with a context field would otherwise go on pointing to a context that no longer
    // exists.
    unregisterAllObjects();
    stopObserving();
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    std::erase(editingContexts(), this);
    Inherited::releaseObjects();
}

void ZKEditingContext::handleNotification(ZKNotification* notification) {}

void ZKEditingContext::resolveFault(ZKObject* fault) { _faultObject = fault; }

// -- Registered objects

void ZKEditingContext::insertObject(ZKObject* object) { insertObjectAndOwnedObjects(object); }

void ZKEditingContext::insertObjects(ZKList* objects) {
    ZKAssert(objects);
    for (ZKObject* object : *objects)
        insertObject(object);
}

// insertObject does not call this hook. An override hears only from those who call it directly or
// through willInsertObjects.
void ZKEditingContext::willInsertObject(ZKObject* object) {}

void ZKEditingContext::willInsertObjects(ZKList* objects) {
    ZKAssert(objects);
    for (ZKObject* object : *objects)
        willInsertObject(object);
}

// Registers the object before looking at what it owns, which ends circles: if A and B own each
// other, inserting A registers A, then B, and stops because A is already registered. The object
// itself must not be registered yet, or registerObject fails its assertion; insertObjectIfNeeded
// is for callers who cannot tell.
void ZKEditingContext::insertObjectAndOwnedObjects(ZKObject* object) {
    ZKAssert(object);
    registerObject(object);
    insertOwnedObjectsOf(object);
}

void ZKEditingContext::insertObjectsAndOwnedObjects(ZKList* objects) {
    ZKAssert(objects);
    for (ZKObject* object : *objects)
        insertObjectAndOwnedObjects(object);
}

void ZKEditingContext::insertObjectIfNeeded(ZKObject* object) {
    ZKAssert(object);
    if (!isRegistered(object))
        insertObjectAndOwnedObjects(object);
}

void ZKEditingContext::insertObjectsIfNeeded(ZKList* objects) {
    ZKAssert(objects);
    for (ZKObject* object : *objects)
        insertObjectIfNeeded(object);
}

void ZKEditingContext::deleteObject(ZKObject* object) {
    ZKAssert(object);
    // The context's list may hold the last reference, and the object is still needed after it has
    // been unregistered.
    ZKRef<ZKObject> keptObject = object;
    // Before what it owns: objects may own each other in a circle.
    unregisterObject(object);
    deleteOwnedObjectsOf(object);
}

void ZKEditingContext::deleteObjectIfRegistered(ZKObject* object) {
    ZKAssert(object);
    if (isRegistered(object))
        deleteObject(object);
}

bool ZKEditingContext::isRegistered(ZKObject* object) {
    ZKAssert(object);
    // The field wins over the set: an object that has one is registered with the context it points
    // to and with no other.
    ZKEditingContext** ownContext = object->getEditingContextField();
    return ownContext ? *ownContext == this : _registeredObjects.contains(object);
}

// Field, list and set have to change together: isRegistered relies on the field or the set, while
// searches and fetches walk the list.
void ZKEditingContext::registerObject(ZKObject* object) {
    ZKAssert(object);
    ZKAssertNamed(!_registeredObjects.contains(object), "!_objects->containsObjectIdenticalTo(object)");
    if (ZKEditingContext** ownContext = object->getEditingContextField())
        *ownContext = this;
    _objects->addObject(object);
    _registeredObjects.insert(object);
}

void ZKEditingContext::unregisterObject(ZKObject* object) {
    ZKAssert(object);
    // The set decides whether there is anything to do, so an object that is not registered here is
    // ignored.
    if (_registeredObjects.erase(object) == 0)
        return;
    if (ZKEditingContext** ownContext = object->getEditingContextField())
        *ownContext = nullptr;
    // Follows the clearing of the field, since this may release the object.
    _objects->removeObjectIdenticalTo(object);
}

void ZKEditingContext::unregisterAllObjects() {
    for (int32_t index = _objects->getCount() - 1; index >= 0; --index)
        if (ZKEditingContext** ownContext = _objects->getObjectAtIndex(index)->getEditingContextField())
            *ownContext = nullptr;
    _registeredObjects.clear();
    _objects->removeAllObjects();
}

void ZKEditingContext::insertOwnedObjectsOf(ZKObject* object) {
    ZKAssert(object);
    if (ZKList* ownedObjects = getOwnedObjectsOf(object))
        insertObjectsIfNeeded(ownedObjects);
}

void ZKEditingContext::deleteOwnedObjectsOf(ZKObject* object) {
    ZKAssert(object);
    for (ZKObject* ownedObject : ZKEach<ZKObject>(getOwnedObjectsOf(object)))
        deleteObjectIfRegistered(ownedObject);
}

ZKList* ZKEditingContext::getOwnedObjectsOf(ZKObject* object) {
    return object ? object->getDirectlyOwnedObjects() : nullptr;
}

ZKObject* ZKEditingContext::getObjectForGlobalID(ZKObject* globalID) {
    for (ZKObject* object : *_objects) {
        ZKObject* ownID = object->getGlobalID();
        // Objects without a global ID are passed over, and the first match ends the search.
        if (ownID && ownID->isEqual(globalID))
            return object;
    }
    return nullptr;
}

ZKList* ZKEditingContext::fetchObjects(ZKString* classname, ZKQualifier* qualifier, ZKList* keys) {
    ZKRef<ZKList> objects = ZKNew<ZKList>();
    for (ZKObject* object : *_objects)
        if (object->isKindOfClassWithName(classname))
            objects->addObject(object);
    // The class test has come first, so the qualifier is applied only to objects of the wanted
    // class.
    return objects.autorelease()->getFilteredList(qualifier);
}

ZKObject* ZKEditingContext::getRegisteredObjectForGlobalID(ZKObject* globalID) {
    return getObjectForGlobalID(globalID);
}

void ZKEditingContext::addExtraObject(ZKObject* object) {
    if (object)
        _extraObjects->addObjectIfAbsent(object);
}

void ZKEditingContext::addExtraObjects(ZKList* objects) {
    for (ZKObject* object : ZKEach<ZKObject>(objects))
        addExtraObject(object);
}

// -- Recording changes

void ZKEditingContext::registerUndoInvocation(ZKMethodInvocation* invocation) {
    // The target counts as changed even without an undo manager, so it is still validated and
    // announced.
    recordChange(invocation->getTarget());
    if (_undoManager)
        _undoManager->registerUndoInvocation(invocation);
}

void ZKEditingContext::registerUndoInvocationOnce(ZKMethodInvocation* invocation) {
    recordChange(invocation->getTarget());
    if (_undoManager)
        _undoManager->registerUndoInvocationOnce(invocation);
}

void ZKEditingContext::registerOldValue(ZKObject* object, ZKObject* value, ZKString* key) {
    if (_undoManager)
        _undoManager->registerUndoOn<&ZKObject::_setValueForKeyDirectly>(object, value, key, false);
}

bool ZKEditingContext::ownsDestination(ZKObject* object, ZKString* key) {
    ZKRelationship* relationship = object->getClassDescription()->getRelationshipForKey(key);
    // A key that has no relationship, such as that of a plain attribute, owns nothing.
    return relationship && relationship->sourceOwnsDestination();
}

void ZKEditingContext::recordChange(ZKObject* object) {
    ZKAssert(object);
    _changedObjects->addObjectIfAbsent(object);
}

void ZKEditingContext::recordScalarEdit(ZKObject* object, ZKString* key, const void* newValue, const char* typeName) {
    recordChange(object);
    // Reads the value that is about to be replaced. The new value plays no part in the inverse.
    registerOldValue(object, object->_getValueForKeyDirectly(key), key);
}

void ZKEditingContext::recordValueEdit(ZKObject* object, ZKString* key, ZKObject* newValue) {
    recordChange(object);
    ZKObject* oldValue = object->getValueForKey(key);
    auto* oldList = ZKCast<ZKList>(oldValue);
    auto* newList = ZKCast<ZKList>(newValue);
    // Lists of different length are recorded element by element, a missing old list counting as
    // empty; otherwise the old value is recorded whole. Going from [A, B] to [A, B, C] records the
    // addition of C, while going from [A, B] to [B, A] registers a copy of [A, B].
    if (newList && newList->getCount() != (oldList ? oldList->getCount() : 0))
        return recordListEdit(object, key, oldList, newList);
    // A list is copied because the object may go on changing its own one in place, and the
    // recorded value would change with it.
    registerOldValue(object, oldList ? ZKList::createWithList(oldList) : oldValue, key);
}

// Going from [A, B, C, D] to [A, D, E] registers the return of C to index 2, the return of B to
// index 1, and the removal of E. Undo runs these in reverse: [A, D], then [A, B, D], then [A, B,
// C, D]. Walking the old list forwards would put C back first, at an index that counts on B being
// there.
void ZKEditingContext::recordListEdit(ZKObject* object, ZKString* key, ZKList* oldList, ZKList* newList) {
    // Undo goes backwards: it takes the additions out, then puts what was removed back from front to end, so that
    // every element finds its old place.
    for (int32_t index = oldList ? oldList->getCount() - 1 : -1; index >= 0; --index) {
        ZKObject* element = oldList->getObjectAtIndex(index);
        if (!newList->containsObjectIdenticalTo(element))
            recordRemoval(object, key, element);
    }
    for (ZKObject* element : *newList)
        if (!oldList || !oldList->containsObjectIdenticalTo(element))
            recordAddition(object, key, element);
}

void ZKEditingContext::recordAddition(ZKObject* object, ZKString* key, ZKObject* element) {
    recordChange(object);
    if (_undoManager)
        _undoManager->registerUndoOn<&ZKObject::_removeObjectFromRelationshipWithKeyDirectly>(object, element, key,
                                                                                              false);
    // Only an owned element joins the context; one that is merely referred to is left as it is.
    if (ownsDestination(object, key))
        insertObjectIfNeeded(element);
}

// The index is not needed, because the inverse takes out the element itself, wherever it stands.
void ZKEditingContext::recordInsertion(ZKObject* object, ZKString* key, ZKObject* element, int32_t index) {
    recordAddition(object, key, element);
}

void ZKEditingContext::recordRemoval(ZKObject* object, ZKString* key, ZKObject* element) {
    recordChange(object);
    auto* list = ZKCast<ZKList>(object->getValueForKey(key));
    // Looked up in the current list, so the element must still be in it. Removing B from [A, B, C]
    // registers an insertion at 1. When the value is not a list or lacks the element, the index is
    // -1 and undo adds the element without a position.
    const int32_t index = list ? list->getIndexOfObjectIdenticalTo(element) : -1;
    if (_undoManager && index >= 0)
        _undoManager->registerUndoOn<&ZKObject::_insertObjectIntoRelationshipWithKeyAtIndexDirectly>(object, element,
                                                                                                     key, index, false);
    else if (_undoManager)
        _undoManager->registerUndoOn<&ZKObject::_addObjectToRelationshipWithKeyDirectly>(object, element, key, false);
    if (ownsDestination(object, key))
        deleteObjectIfRegistered(element);
}

// Judged by the undo manager alone: without one the answer is false, whatever the list of changed
// objects holds.
bool ZKEditingContext::isEdited() { return _undoManager && _undoManager->isEdited(); }

void ZKEditingContext::removeAllChanges() {
    _changedObjects->removeAllObjects();
    if (_undoManager)
        _undoManager->removeAllActions();
}

// -- Telling of changes

void ZKEditingContext::processChanges() {
    // Exchanging the list first means that a change recorded during validation lands in the new
    // list and waits for the next pass, instead of altering the list being walked.
    ZKRef<ZKList> objects = std::exchange(_changedObjects, ZKNew<ZKList>());
    for (ZKObject* object : *objects) {
        ZKDictionary* errorInfo = nullptr;
        if (object->validateObject(&errorInfo)) {
            _validationResults->removeObjectForKey(object);
            continue;
        }
        // An invalid object that gives no explanation gets an empty dictionary, so that it still
        // has an entry.
        ZKRef<ZKDictionary> result = errorInfo ? errorInfo : ZKNew<ZKDictionary>().autorelease();
        _validationResults->setObjectForKey(result, object);
    }
    // Only queued at this point; runLoopObserverDidFire fires the queue right afterwards, but
    // another caller of processChanges has to expect later delivery.
    ZKNotificationCenter::getDefaultCenter()->postNotification(
        "ZKEditingContextObjectsChangedNotification"_zk, this,
        ZKDictionary::createWithObjectsAndKeys(objects.get(), "objects"_zk), ZKPostWhenIdle);
}

void ZKEditingContext::runLoopObserverDidFire(ZKRunLoopObserver* observer, int32_t order) {
    // Keeps idle passes silent, as processChanges would announce even an empty list.
    if (_changedObjects->getCount() == 0)
        return;
    processChanges();
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
}

void ZKEditingContext::validateValue(ZKProperty* value) {
    ZKAssert(value);
    isValidValue(value->getKey());
}
