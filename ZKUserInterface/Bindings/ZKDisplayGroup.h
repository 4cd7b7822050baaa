#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKUserInterface/Application/ZKResponder.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroupDelegate.h"

#include <vector>

/// Stands between objects of the model and the controls that show them: it knows which objects there are, which of them
/// are shown and which are selected. Associations bind controls to it, and do all their reading and writing here.
///
///     displayGroup->setObjects(tracks);
///     displayGroup->selectObject(track);
///     displayGroup->setValueForKeyPathOfSelectedObject(ZKNumber::createWithFloat(0.5f), "gain"_zk);
class ZKDisplayGroup : public ZKResponder {
    ZK_OBJECT(ZKDisplayGroup, ZKResponder)
public:
    void initObject() override;
    void releaseObjects() override;
    void breakResponderChain() override;

    // -- Its objects. The displayed ones are those that the filter accepts, sorted.

    void setObjects(ZKList* objects);
    /// Null leaves none.
    void setObject(ZKObject* object);
    /// The only one, or null.
    ZKObject* getObject() const;
    /// All of them, or null before there were any.
    ZKList* getAllObjects() const { return _allObjects; }
    ZKList* getDisplayedObjects();
    /// What new objects are made of, and fetched.
    void setObjectClassDescription(ZKClassDescription* description) { _objectClassDescripton = description; }
    ZKClassDescription* getObjectClassDescription() const { return _objectClassDescripton; }
    void setFilterQualifier(ZKQualifier* qualifier) { _filterQualifier = qualifier; }
    /// Does not sort.
    void setSortOrderings(ZKList* orderings) { _sortOrderings = orderings; }
    void sortDisplayedObjects();

    // -- Selection

    ZKList* getSelectedObjects() override;
    /// The only one, or null.
    ZKObject* getSelectedObject() override;
    /// Among the displayed objects; -1 unless one is selected.
    int32_t getSelectionIndex();
    /// The same for each selected object, in the order in which they were selected.
    std::vector<int32_t> getSelectionIndices();
    bool hasMultipleSelection();
    void setSelectedObjects(ZKList* objects);
    void selectObject(ZKObject* object);
    void selectNext();
    void selectPrevious();
    void setAutoselectsObjects(bool autoselects) { _autoselectObjects = autoselects; }
    void setAutoselectsNewObjects(bool autoselects) { _autoselectNewObjects = autoselects; }

    // -- Adding, removing and moving objects

    void addObject(ZKObject* object);
    void insertObjectAtIndex(ZKObject* object, int32_t index);
    void insertNewObject();
    void removeObjects(ZKList* objects);
    void removeSelectedObjects();
    void moveObjectsToIndex(ZKList* objects, int32_t index);
    void setAddingObjectsEnabled(bool isEnabled) { _isAddingObjectsEnabled = isEnabled; }
    void setRemovingObjectsEnabled(bool isEnabled) { _isRemovingObjectsEnabled = isEnabled; }
    bool isRemovingObjectsEnabled() const { return _isRemovingObjectsEnabled; }
    /// Gets the keyboard when there is a new object.
    void setNewObjectFirstResponder(ZKView* view) { _newObjectFirstResponder = view; }

    // -- Where they come from

    /// Asks the object provider for the objects of the class.
    void fetch();
    void setFetchQualifier(ZKQualifier* qualifier);
    ZKQualifier* getFetchQualifier() const { return _fetchQualifier; }
    void setEditingContext(ZKEditingContext* context) { _editingContext = context; }
    ZKEditingContext* getEditingContext() override;
    void setObjectProvider(ZKObjectProvider* provider) { _objectProvider = provider; }
    /// Without one of its own that is the editing context.
    ZKObjectProvider* getObjectProvider();
    /// Carries additions and removals to the objects of another display group.
    void setMasterDetailAssociation(ZKMasterDetailAssoc* association);
    ZKMasterDetailAssoc* getMasterDetailAssociation() const { return _masterDetailAssociation; }
    void setRecommendedKeysForAttributeFaulting(ZKList* keys) { _recommendedKeysForAttributeFaulting = keys; }
    ZKList* getRecommendedKeysForAttributeFaulting() const { return _recommendedKeysForAttributeFaulting; }
    bool isAttributeFaultingEnabled() const { return _recommendedKeysForAttributeFaulting; }
    void _editAttributeFaultingEnabled(bool isEnabled);

    // -- A document that is read again

    virtual void willRevert(ZKObject* document);
    virtual void didRevert(ZKObject* document);
    /// Looks the same objects up again afterwards.
    void setRevertsObjectsByKeepingGlobalIDs(bool reverts) { _revertsObjectsByKeepingGlobalIDs = reverts; }
    bool revertsObjectsByKeepingGlobalIDs() const { return _revertsObjectsByKeepingGlobalIDs; }
    /// Into the log, for the root display group of that UI document.
    void warnUnlessItKeepsGlobalIDs(ZKString* uiName);
    void setRevertsObjectsByRefetching(bool reverts) { _revertsObjectsByRefetching = reverts; }

    // -- Those that show them

    void addAssociation(ZKAssociation* association);
    void removeAssociation(ZKAssociation* association);
    ZKList* getAssociations() const { return _associations; }
    ZKList* getAssociationsWithObject(ZKObject* object) const;
    void redisplay();
    /// Only those that show something at that key path.
    void redisplayForKeyPath(ZKString* keyPath);
    /// Retained, until the responder chain is broken.
    void setDelegate(ZKDisplayGroupDelegate* delegate);
    ZKDisplayGroupDelegate* getDelegate() const;

    // -- Values. An index is one of the displayed objects, and means nothing beyond them.

    ZKObject* getValueForKeyPathOfObject(ZKObject* object, ZKString* keyPath);
    ZKObject* getValueForKeyPathAtIndex(ZKString* keyPath, int32_t index);
    ZKObject* getValueForKeyPathOfSelectedObject(ZKString* keyPath);
    /// What all selected objects share, or what the delegate makes of it.
    ZKObject* getValueForKeyPathOfSelection(ZKString* keyPath);
    void setValueForKeyPathOfObject(ZKObject* value, ZKObject* object, ZKString* keyPath);
    void setValueForKeyPathAtIndex(ZKObject* value, ZKString* keyPath, int32_t index);
    void setValueForKeyPathOfSelectedObject(ZKObject* value, ZKString* keyPath);
    void setValueForKeyPathOfSelection(ZKObject* value, ZKString* keyPath);

    /// Whether nothing is to be written or shown anew. Numbers of two types are equal only when each says so.
    static bool areEqualValues(ZKObject* value, ZKObject* otherValue);

    bool validateValueForKeyOfObject(ZKObject* value, ZKObject* object, ZKString* key, ZKDictionary** errorInfo);
    bool validateValueForKeyOfSelectedObject(ZKObject* value, ZKString* key, ZKDictionary** errorInfo);
    bool isKeyPathEditableForObject(ZKObject* object, ZKString* keyPath);
    bool isKeyPathEditableAtIndex(ZKString* keyPath, int32_t index);
    bool isKeyPathEditableForSelectedObject(ZKString* keyPath);

    /// The name of a colour for the cell that shows the key, or null.
    ZKObject* getAttributeForKeyOfObject(ZKObject* object, ZKString* key, bool isBackgroundColor);
    ZKObject* getAttributeForKeyAtIndex(ZKString* key, int32_t index, bool isBackgroundColor);

    // -- Methods of its objects: of one, and of those that its relationship of that key leads to

    ZKList* getObjectsAtIndexForKey(ZKString* key, int32_t index);
    bool canPerformSelectorOnObject(ZKObject* object, ZKString* methodName);
    bool canPerformSelectorAtIndex(ZKString* methodName, ZKString* key, int32_t index);
    bool canPerformSelectorOnSelectedObject(ZKString* methodName, ZKString* key);
    bool canPerformSelectorOnSelection(ZKString* methodName, ZKString* key);
    void performSelectorAtIndex(ZKString* methodName, ZKString* key, int32_t index);
    void performSelectorOnSelectedObject(ZKString* methodName, ZKString* key);
    void performSelectorOnSelection(ZKString* methodName, ZKString* key);

    // -- As a responder

    /// What buttons can ask of it.
    virtual ZKList* getActionNames();
    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;

    ZKString* getObjectDescription() override;
    void handleNotification(ZKNotification* notification) override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void awakeFromCoder(ZKCoder* coder) override;

private:
    void fetchIfNeeded();
    void setDisplayedObjects(ZKList* objects);
    void sortObjects(ZKList* objects);
    void adjustSelection();
    void announceSelection();
    void selectNeighbour(int32_t distance);
    bool isSelectedAlone(ZKObject* object);
    int32_t getIndexOfDisplayedObject(ZKObject* object);
    ZKObject* getDisplayedObjectAtIndex(int32_t index);
    ZKObject* registerObject(ZKObject* object);
    void didInsertObject(ZKObject* object);
    void forgetAssociations();
    std::vector<ZKRef<ZKAssociation>> getEstablishedAssociations() const;

    ZKRef<ZKList> _allObjects;
    ZKRef<ZKList> _displayedObjects;
    bool _isDisplayedListIndexed = false;
    ZKRef<ZKList> _selectedObjects;
    ZKListOf<ZKAssociation> _associations; ///< once for each aspect
    ZKRef<ZKClassDescription> _objectClassDescripton;
    bool _emtpySelectionAllowed = false; ///< kept for documents
    bool _autoselectNewObjects = false;
    bool _autoselectObjects = true;
    ZKRef<ZKObject> _delegate;
    ZKRef<ZKQualifier> _displayQualifier; ///< kept for documents
    ZKRef<ZKQualifier> _fetchQualifier;
    ZKRef<ZKQualifier> _filterQualifier;
    ZKRef<ZKEditingContext> _editingContext;
    ZKRef<ZKList> _sortOrderings;
    bool _autofetchEnabled = false;
    ZKRef<ZKObjectProvider> _objectProvider;
    bool _needsFetch = false;
    ZKMasterDetailAssoc* _masterDetailAssociation = nullptr;
    ZKRef<ZKView> _newObjectFirstResponder;
    bool _hasAnnouncedSelection = false;
    ZKRef<ZKList> _recommendedKeysForAttributeFaulting;
    bool _isAddingObjectsEnabled = true;
    bool _isRemovingObjectsEnabled = true;
    bool _revertsObjectsByKeepingGlobalIDs = false;
    bool _revertsObjectsByRefetching = false;
    ZKRef<ZKList> _savedGlobalIDs;
};
