/*
 * Keeps an object alive by counted references, takes it apart when the last one goes, and gives
 * the plain answers about class, description, comparison and change recording that subclasses
 * override. The init variants all end in initObject, which may count the instance. The last
 * release leads to destroy and from there to destroyNow, which lets the object drop what it holds,
 * tells the notification centre, takes back the instance count and deletes. The life state carries
 * what initObject did over to destroyNow and the destructor. Questions about class and methods by
 * name go through the virtual getClassTable.
 */
#include "ZKFoundation/Runtime/ZKObject.h"

#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "ZKFoundation/Runtime/ZKClassDescription.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

// The strings, not the C++ names, are what performSelector looks up, so changing one cuts off
// callers that have only the name.
const ZKClassTable ZKObject::_classTable =
    ZKClassTable::describe<ZKObject>("ZKObject")
        .method<&ZKObject::isMemberOfClassWithName>("isMemberOfClassWithName")
        .method<&ZKObject::getObjectDescription>("getObjectDescription")
        .method<&ZKObject::initObject>("initObject")
        .method<&ZKObject::_setValueForKeyDirectly>("_setValueForKeyDirectly")
        .unannouncedMethod<&ZKObject::setValueForKey>("setValueForKey")
        .unannouncedMethod<&ZKObject::addObjectToRelationshipWithKey>("addObjectToRelationshipWithKey")
        .unannouncedMethod<&ZKObject::removeObjectFromRelationshipWithKey>("removeObjectFromRelationshipWithKey")
        .unannouncedMethod<&ZKObject::setValueForKeyPath>("setValueForKeyPath")
        .unannouncedMethod<&ZKObject::_addObjectToRelationshipWithKeyDirectly>(
            "_addObjectToRelationshipWithKeyDirectly")
        .unannouncedMethod<&ZKObject::_insertObjectIntoRelationshipWithKeyAtIndexDirectly>(
            "_insertObjectIntoRelationshipWithKeyAtIndexDirectly")
        .unannouncedMethod<&ZKObject::_removeObjectFromRelationshipWithKeyDirectly>(
            "_removeObjectFromRelationshipWithKeyDirectly")
        .unannouncedMethod<&ZKObject::getValueForKey>("getValueForKey")
        .unannouncedMethod<&ZKObject::getValueForKeyPath>("getValueForKeyPath")
        .unannouncedMethod<&ZKObject::_getValueForKeyDirectly>("_getValueForKeyDirectly")
        .unannouncedMethod<&ZKObject::getDirectlyOwnedObjects>("getDirectlyOwnedObjects")
        .unannouncedMethod<&ZKObject::getOwnedObjects>("getOwnedObjects")
        .unannouncedMethod<&ZKObject::addToDirectlyOwnedObjects>("addToDirectlyOwnedObjects")
        .unannouncedMethod<&ZKObject::removeFromDirectlyOwnedObjects>("removeFromDirectlyOwnedObjects")
        .unannouncedMethod<&ZKObject::getClassDescription>("getClassDescription")
        .unannouncedMethod<&ZKObject::getGlobalID>("getGlobalID");

namespace {

std::atomic<bool> allocationMonitorIsOn{false};

} // namespace

// -- Life

ZKObject::~ZKObject() {
    // destroyNow sets Released just before its delete, so an object that gets here by another way
    // still has one of the two live states.
    if (_lifeState == Released)
        return;
    ZKLog("Warning: Deallocing object was not initiated by ZKObject::release(). Maybe you have used s.th. like "
          "'ZKObject myObject;' or 'delete myObject;'.");
}

void ZKObject::initObject() {
    if (!isAllocationMonitorEnabled())
        return;
    getClassDescription()->addMonitoredInstance();
    // Remembers that this object was counted, so destroyNow takes back just what was added, even
    // when the monitor has been switched in between.
    _lifeState = LiveAndCounted;
}

// Subclasses create their members in initObject, so this and the two variants below all lead
// there; the context and the coder go unused here.
void ZKObject::initInstance() { initObject(); }

void ZKObject::initWithContext(ZKObject* context) { initObject(); }

void ZKObject::initForDecoding(ZKCoder* coder) { initObject(); }

ZKObject* ZKObject::retain() {
    // Relaxed order is enough: whoever retains already has a reference, so the count cannot run
    // out meanwhile.
    _retainCount.fetch_add(1, std::memory_order_relaxed);
    return this;
}

// Acquire and release order let the thread that destroys see what others wrote before they gave up
// their references. With a count of 2, fetch_sub answers 2 and the object stays; the next release
// reads 1 and goes straight to destroy.
void ZKObject::release() {
    // The last owner needs no locked operation: nobody else is left who could retain the object.
    const bool isLast =
        _retainCount.load(std::memory_order_acquire) == 1 || _retainCount.fetch_sub(1, std::memory_order_acq_rel) == 1;
    if (isLast)
        destroy();
}

// An object takes those with it that it alone holds. A chain of a hundred thousand notes must not need as many calls
// within each other: from a certain depth on, objects wait until the outermost one has gone.
void ZKObject::destroy() {
    constexpr int32_t greatestDepth = 200;
    static thread_local int32_t depth = 0;
    static thread_local std::vector<ZKObject*>* waiting = nullptr; // a pointer, since threads release to their very end

    // So far from 1 that a retain and release during destruction cannot start it a second time. It
    // is set before the depth is checked, so that isBeingDestroyed is also true for an object that
    // has to wait.
    _retainCount.store(countWhileDestroyed, std::memory_order_relaxed);
    // Of a chain of 1000 objects, 1 to 200 nest and 201 finds the depth at 200, so it waits. Back
    // at depth 1, the loop below destroys 201, which takes 202 to 400 with it, and 401 waits in
    // turn.
    if (depth == greatestDepth) {
        if (!waiting)
            waiting = new std::vector<ZKObject*>;
        waiting->push_back(this);
        return;
    }
    ++depth;
    // Takes effect when the function ends, after the loop, so the depth is still 1 while waiting
    // objects are destroyed and what they hold nests from 2.
    const ZKScopeExit end([] { --depth; });
    destroyNow();
    while (depth == 1 && waiting) {
        // The list is taken away first: destroying its objects may make others wait, and those go
        // into a new list for the next round instead of growing the one being walked.
        const std::unique_ptr<std::vector<ZKObject*>> objects(std::exchange(waiting, nullptr));
        for (ZKObject* object : *objects)
            object->destroyNow();
    }
}

void ZKObject::destroyNow() {
    // Runs while the object is whole and its overrides still apply. An exception ends here, so the
    // steps below follow in any case.
    ZKCallWithoutRaising([this] { releaseObjects(); });
    // Centres know the object by its bare address and must forget it before the memory goes; the
    // flag spares other objects the call.
    if (_isKnownToCenters.load(std::memory_order_relaxed))
        ZKNotificationCenter::forgetObject(this);
    // Must come before delete: within ~ZKObject the virtual call would answer for the base class,
    // not for the one that was counted.
    if (_lifeState == LiveAndCounted)
        getClassDescription()->removeMonitoredInstance();
    _lifeState = Released;
    delete this;
}

ZKObject* ZKObject::autorelease() {
    // The pool takes over the caller's reference. Without a pool nobody does, and the object lives
    // on with it.
    if (ZKAutoreleasePool* pool = ZKAutoreleasePool::getCurrentPool())
        pool->addObject(this);
    else
        ZKLog("No autorelease pool in place. Cannot autorelease");
    return this;
}

void ZKObject::releaseObjects() {}

ZKObject* ZKObject::createNewInstance() {
    // The class is that of the object itself, found by a virtual call. When the description
    // answers null, nothing is set up and the caller gets null.
    ZKObject* object = getClassDescription()->createNewObject();
    if (object)
        object->initInstance();
    return object;
}

ZKObject* ZKObject::createNewInstance(ZKObject* context) {
    ZKObject* object = getClassDescription()->createNewObject();
    if (object)
        object->initWithContext(context);
    return object;
}

bool ZKIsValidObject(const ZKObject* object) {
    if (!object || object->_lifeState != ZKObject::Released)
        return true;
    ZKLog("On address %x: Released object detected.", static_cast<const void*>(object));
    return false;
}

bool ZKObject::isAllocationMonitorEnabled() { return allocationMonitorIsOn.load(std::memory_order_relaxed); }

void ZKObject::setAllocationMonitorEnabled(bool enabled) { allocationMonitorIsOn = enabled; }

// -- Class

const ZKClassTable& ZKObject::getClassTable() const { return _classTable; }

// Static, so this is the description of ZKObject itself, while getClassDescription follows the
// class of the object.
ZKClassDescription* ZKObject::classDescription() { return _classTable.getDescription(); }

ZKClassDescription* ZKObject::getClassDescription() { return getClassTable().getDescription(); }

bool ZKObject::isMemberOfClassWithName(ZKString* classname) {
    ZKAssert(classname);
    ZKClassDescription* description = ZKClassDescription::getClassDescriptionForClassname(classname);
    // True for the exact class only; a name without a description answers false.
    // isKindOfClassWithName also accepts the names of superclasses.
    return description && getClassDescription()->isEqual(description);
}

bool ZKObject::isKindOfClassWithName(ZKString* classname) {
    ZKAssert(classname);
    std::string_view name = classname->getCString();
    for (const ZKClassTable* table = &getClassTable(); table; table = table->getSuperclass())
        if (name == table->getName())
            return true;
    return false;
}

bool ZKObject::isKindOfClassOfObject(ZKObject* object) {
    return object && getClassTable().isSubclassOf(object->getClassTable());
}

bool ZKObject::isMemberOfClassOfObject(ZKObject* object) {
    // A class has a single table, so comparing addresses is enough.
    return object && &getClassTable() == &object->getClassTable();
}

ZKString* ZKObject::getObjectDescription() {
    return ZKString::createWithFormat("%s (0X%X)", getClassTable().getName(), static_cast<const void*>(this));
}

// The qualified call passes over overrides: this stays class name and address even where a
// subclass describes its contents.
ZKString* ZKObject::getShortDescription() { return ZKObject::getObjectDescription(); }

ZKString* ZKObject::getDebuggerDescription() { return getPointerDescription(); }

ZKString* ZKObject::getPointerDescription() {
    return ZKString::createWithFormat("(%s*)0X%X", getClassTable().getName(), static_cast<const void*>(this));
}

ZKClassDescription* ZKObject::getClassDescriptionForArchiving() { return getClassDescription(); }

void ZKObject::finishDecodingWithCoder(ZKCoder* coder) {}

void ZKObject::awakeFromCoder(ZKCoder* coder) {}

// -- Comparison

bool ZKObject::isMutable() { return true; }

bool ZKObject::isEqual(ZKObject* object) { return object == this; }

// Fits isEqual, which goes by identity. A class that overrides isEqual must override this too, so
// that equal objects have equal hashes.
uint32_t ZKObject::getHash() { return static_cast<uint32_t>(reinterpret_cast<uintptr_t>(this)); }

int32_t ZKObject::compare(ZKObject* anObject) {
    ZKAssert(anObject);
    // Only equality can be decided here; a class whose objects have an order must override
    // compare.
    if (anObject == this || isEqual(anObject))
        return 0;
    ZKNotImplemented();
}

// Tests for exactly -1, as isGreater does for 1. An override of compare that answered -2 would
// make isLess false but isLessOrEqual true.
bool ZKObject::isLess(ZKObject* object) { return compare(object) == -1; }

bool ZKObject::isLessOrEqual(ZKObject* object) { return compare(object) <= 0; }

bool ZKObject::isGreaterOrEqual(ZKObject* object) { return compare(object) >= 0; }

bool ZKObject::isGreater(ZKObject* object) { return compare(object) == 1; }

// Null is neither equal nor unequal: isEqual and isNotEqual both answer false for it.
bool ZKObject::isNotEqual(ZKObject* object) { return object && !isEqual(object); }

bool ZKObject::containsObject(ZKObject* object) {
    ZKRaiseException("ZKInternalInconsistencyException", "its only allowed for containers");
}

bool ZKObject::isLike(ZKObject* pattern) {
    ZKRaiseException("ZKInternalInconsistencyException", "its only allowed for strings");
}

bool ZKObject::isCaseInsensitiveLike(ZKObject* pattern) {
    ZKRaiseException("ZKInternalInconsistencyException", "its only allowed for strings");
}

bool ZKObject::isCaseInsensitiveEqualTo(ZKObject* object) {
    ZKRaiseException("ZKInternalInconsistencyException", "its only allowed for strings");
}

void ZKObject::handleNotification(ZKNotification* notification) {}

// -- Methods by name

ZKObject* ZKObject::performSelector(const char* methodName, ZKMethodArguments& arguments) {
    const ZKMethod* method = getClassTable().findMethod(methodName);
    if (!method)
        ZKRaiseException("ZKKeyValueCodingException", "%s does not respond to selector %s", getClassTable().getName(),
                         methodName);
    return method->invoke(this, arguments);
}

bool ZKObject::respondsToSelector(const char* selector) {
    ZKAssert(selector);
    const ZKMethod* method = getClassTable().findMethod(selector);
    // A method that is found but not announced answers false here, though performSelector still
    // calls it.
    return method && method->isAnnounced;
}

// -- What subclasses decide

ZKObject* ZKObject::getDisplayColorForKey(ZKString* key, bool isBackgroundColor) { return nullptr; }

ZKObject* ZKObject::getGlobalID() { return nullptr; }

bool ZKObject::validateObject(ZKDictionary** errorInfo) { return true; }

bool ZKObject::validateValueForKey(ZKObject* value, ZKString* key, ZKDictionary** errorInfo) { return true; }

// Asks the general question unless overridden, so a class can decide for all keys at once or key
// by key; the undo pair below works alike.
bool ZKObject::shouldRecordChangeForKey(ZKString* key) { return shouldRecordChanges(); }

bool ZKObject::shouldRecordChanges() { return true; }

bool ZKObject::shouldRegisterUndoForKey(ZKString* key) { return shouldRegisterUndo(); }

bool ZKObject::shouldRegisterUndo() { return false; }

ZKEditingContext** ZKObject::getEditingContextField() { return nullptr; }

bool ZKObject::isFault() { return false; }

void ZKObject::resolveFault(ZKObject* fault) {}
