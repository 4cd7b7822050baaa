#pragma once

#include "ZKFoundation/Model/ZKObjectProvider.h"
#include "ZKFoundation/Model/ZKUndoManager.h"
#include "ZKFoundation/System/ZKRunLoopObserver.h"

#include <unordered_set>

/// Watches the objects of a document while they are edited by key.
///
/// Each change is recorded with its inverse in the context's undo manager. Once a run-loop pass the context asks the
/// changed objects whether they are valid and posts one ZKEditingContextObjectsChangedNotification that lists them.
class ZKEditingContext : public ZKObjectProvider, public ZKRunLoopObserverDelegate {
    ZK_OBJECT(ZKEditingContext, ZKObjectProvider)
public:
    /// The context that the object itself names, else the oldest one that has it registered, else null.
    static ZKEditingContext* getEditingContextForObject(ZKObject* object);
    /// Null: nothing in the system installs one.
    static ZKEditingContext* getDefaultEditingContext() { return nullptr; }

    ZKObject* getObjectForGlobalID(ZKObject* globalID) override;
    /// Of the registered ones.
    ZKList* fetchObjects(ZKString* classname, ZKQualifier* qualifier, ZKList* keys) override;
    /// What a context that reads its objects from somewhere reads with them, null for what it likes.
    void setRecommendedKeys(ZKList* keys) { _recommendedKeys = keys; }
    ZKList* getRecommendedKeys() const { return _recommendedKeys; }
    /// Keeps the fault for `getFaultObject`.
    void resolveFault(ZKObject* fault) override;
    void registerUndoInvocation(ZKMethodInvocation* invocation) override;
    void registerUndoInvocationOnce(ZKMethodInvocation* invocation) override;

    // -- Registered objects; an object comes and goes with what it owns

    virtual void insertObject(ZKObject* object);
    virtual void insertObjects(ZKList* objects);
    virtual void willInsertObject(ZKObject* object);
    virtual void willInsertObjects(ZKList* objects);
    virtual void insertObjectAndOwnedObjects(ZKObject* object);
    virtual void insertObjectsAndOwnedObjects(ZKList* objects);
    virtual void insertObjectIfNeeded(ZKObject* object);
    virtual void insertObjectsIfNeeded(ZKList* objects);
    virtual void deleteObject(ZKObject* object);
    virtual void deleteObjectIfRegistered(ZKObject* object);
    virtual bool isRegistered(ZKObject* object);
    virtual void registerObject(ZKObject* object);
    virtual void unregisterObject(ZKObject* object);
    virtual void insertOwnedObjectsOf(ZKObject* object);
    virtual void deleteOwnedObjectsOf(ZKObject* object);
    virtual ZKList* getOwnedObjectsOf(ZKObject* object);
    virtual ZKObject* getRegisteredObjectForGlobalID(ZKObject* globalID);

    virtual void setUndoManager(ZKUndoManager* undoManager) { _undoManager = undoManager; }
    virtual ZKUndoManager* getUndoManager() { return _undoManager; }

    virtual bool canSetValueForKey(ZKObject* object, ZKString* key) { return true; }
    virtual bool canPerformSelector(ZKObject* object, ZKString* methodName) { return true; }

    // -- Recording changes, before they are made

    using ZKObject::recordAddition;
    using ZKObject::recordChange;
    using ZKObject::recordInsertion;
    using ZKObject::recordRemoval;
    using ZKObject::recordScalarEdit;
    using ZKObject::recordValueEdit;
    virtual void recordScalarEdit(ZKObject* object, ZKString* key, const void* newValue, const char* typeName);
    virtual void recordValueEdit(ZKObject* object, ZKString* key, ZKObject* newValue);
    virtual void recordAddition(ZKObject* object, ZKString* key, ZKObject* element);
    virtual void recordInsertion(ZKObject* object, ZKString* key, ZKObject* element, int32_t index);
    virtual void recordRemoval(ZKObject* object, ZKString* key, ZKObject* element);
    virtual void recordChange(ZKObject* object);

    virtual bool isEdited();
    virtual void removeAllChanges();
    /// Validates and announces what has changed since the last call.
    virtual void processChanges();
    virtual ZKList* getChangedObjects() { return _changedObjects; }
    virtual void unregisterAllObjects();

    /// Objects that the context only keeps alive.
    virtual void addExtraObject(ZKObject* object);
    virtual void addExtraObjects(ZKList* objects);

    virtual bool isValidValue(ZKObject* key) { return true; }
    virtual void validateValue(ZKProperty* value);
    virtual ZKObject* getFaultObject() { return _faultObject; }

    /// A document calls this when it closes.
    void stopObserving();
    void runLoopObserverDidFire(ZKRunLoopObserver* observer, int32_t order) override;

    void initObject() override;
    void releaseObjects() override;
    void handleNotification(ZKNotification* notification) override;

private:
    class Trigger;

    void registerOldValue(ZKObject* object, ZKObject* value, ZKString* key);
    void recordListEdit(ZKObject* object, ZKString* key, ZKList* oldList, ZKList* newList);
    bool ownsDestination(ZKObject* object, ZKString* key);

    ZKRef<ZKList> _objects;
    /// The same objects, to be found quickly.
    std::unordered_set<const ZKObject*> _registeredObjects;
    ZKRef<ZKList> _changedObjects;
    ZKRef<ZKUndoManager> _undoManager;
    ZKRef<ZKList> _extraObjects;
    /// What is wrong with each object that is not valid.
    ZKRef<ZKDictionary> _validationResults;
    ZKRef<ZKRunLoopObserver> _observer;
    ZKRef<ZKObject> _faultObject;
    ZKRef<ZKList> _recommendedKeys;
};
