#pragma once

#include "ZKUserInterface/Bindings/ZKPopUpButtonAssoc.h"

/// Lets the user choose one of the objects that "objects" leads to. It looks at the objects themselves, not at their
/// classes, to find the list on the key path, and has no item for none.
class ZKPopUpButtonSelectionAssoc : public ZKPopUpButtonAssoc {
    ZK_OBJECT(ZKPopUpButtonSelectionAssoc, ZKPopUpButtonAssoc)
public:
    virtual void loadItems();
    virtual ZKList* getObjects();
    /// Null stands for the displayed objects.
    virtual void setObjectsKeyPath(ZKString* keyPath) { _objectsKeyPath = keyPath; }
    virtual void setTitleKey(ZKString* key) { _titleKey = key; }
    /// Finds both in what "objects" is bound to.
    virtual void splitObjectsKeyPath();
    /// Whether the items are made anew whenever something changes.
    virtual void setShouldLoadItemsOnSubjectChanged(bool loads) { _shouldLoadItemsOnSubjectChanged = loads; }

    ZKString* getDisplayName() override;
    ZKList* getAspects() override;
    ZKList* getAspectKinds() override;
    void establishConnection() override;
    void subjectChanged() override;
    void performAction(ZKAction* action) override;

private:
    void emptyButton();

    ZKRef<ZKString> _objectsKeyPath;
    ZKRef<ZKString> _titleKey;
    bool _shouldLoadItemsOnSubjectChanged = true;
    bool _itemsLoaded = false;
};
