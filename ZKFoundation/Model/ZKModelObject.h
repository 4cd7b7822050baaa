#pragma once

#include "ZKFoundation/Model/ZKModelObjectChangeKind.h"
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"

/// Draws a model object and hears of its changes.
class ZKModelObjectRepresentation {
public:
    virtual ~ZKModelObjectRepresentation() = default;
    virtual void representedObjectDidChange(ZKModelObject* object, ZKModelObjectChangeKind* kind) = 0;
};

/// The base of everything that a musician edits. A model object stands in a tree, tells of its changes, and registers
/// how each edit is taken back.
///
/// A change goes first to the superobject, then to the representations, then to the observers; each of the three can
/// be switched off, as often as it is later switched on again. The undo manager is that of the tree's top.
///
///     void SXTrack::setTitle(ZKString* title) {
///         registerUndo<&SXTrack::setTitle>(_title);
///         _title = title;
///         didChangeWithKind(titleChangeKind());
///     }
class ZKModelObject : public ZKObject {
    ZK_OBJECT(ZKModelObject, ZKObject)
public:
    /// The name of the notification that observers receive, and the key of the change kind in its user information.
    static ZKString* getDidChangeNotificationName();
    static ZKString* getChangeKindKey();

    void registerUndoInvocation(ZKMethodInvocation* invocation) override;
    void registerUndoInvocationOnce(ZKMethodInvocation* invocation) override;

    // -- The tree: who lives in a container overrides the superobject, a container its subobjects

    virtual bool hasSuperobject() { return false; }
    virtual bool hasSubobjects() { return false; }
    virtual ZKModelObject* getSuperobject() { return nullptr; }
    /// The object itself when it has no superobject.
    virtual ZKModelObject* getTopmostSuperobject();
    virtual ZKList* getSubobjects() { return nullptr; }

    virtual ZKList* getRepresentations() { return _modelObjectReps; }
    virtual int32_t getRepresentationCount();
    virtual ZKObject* getRepresentationAtIndex(int32_t index);
    virtual void addRepresentation(ZKObject* representation);
    virtual void removeRepresentation(ZKObject* representation);

    // -- Telling of changes

    virtual void didChangeWithKinds(ZKList* kinds);
    virtual void didChangeWithKind(ZKModelObjectChangeKind* kind);
    virtual void disableNotifyingAboutChanges();
    virtual void enableNotifyingAboutChanges();

    virtual void disableNotifyingSuperobjectsAboutChanges();
    virtual void enableNotifyingSuperobjectsAboutChanges();
    virtual bool isNotifyingSuperobjectsAboutChanges();
    virtual void notifySuperobjectsAboutChange(ZKModelObjectChangeKind* kind);
    virtual void postChangeToSuperobject(ZKModelObjectChangeKind* kind);

    virtual void disableNotifyingRepresentationsAboutChanges();
    virtual void enableNotifyingRepresentationsAboutChanges();
    virtual bool isNotifyingRepresentationsAboutChanges();
    virtual void notifyRepresentationsAboutChange(ZKModelObjectChangeKind* kind);
    virtual void postChangeToRepresentations(ZKModelObjectChangeKind* kind);

    /// Observers are not retained: they remove themselves before they go.
    virtual void addObserverForChangeNotifications(ZKObject* object);
    virtual void removeObserverForChangeNotifications(ZKObject* object);
    virtual ZKList* getObserversForChangeNotifications();
    virtual void disableNotifyingObserversAboutChanges();
    virtual void enableNotifyingObserversAboutChanges();
    virtual bool isNotifyingObserversAboutChanges();
    virtual void notifyObserversAboutChange(ZKModelObjectChangeKind* kind);
    virtual void postChangeToObservers(ZKModelObjectChangeKind* kind);

    /// A subobject, or an object that this one observes, has changed.
    virtual void observedObjectDidChange(ZKModelObject* sender, ZKModelObjectChangeKind* kind);

    // -- Undo

    /// The top of a tree that owns an undo manager overrides this.
    virtual ZKUndoManager* getUndoManager();
    virtual void discardUndoFrame();
    /// Lasts until the undo manager closes its current frame.
    virtual void disableUndoRegistration();

    void initObject() override;
    /// A notification of another model object's change goes to `observedObjectDidChange`.
    void handleNotification(ZKNotification* notification) override;

private:
    ZKRef<ZKList> _modelObjectReps;
    int32_t _notifyingSuperobjectsAboutChangesDisabled = 0;
    int32_t _notifyingRepresentationsAboutChangesDisabled = 0;
    int32_t _notifyingObserversAboutChangesDisabled = 0;
    ZKRef<ZKList> _observersForChangeNotifications;
};
