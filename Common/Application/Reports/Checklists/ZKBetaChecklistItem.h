#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKFoundation/Text/ZKString.h"

class ZKBetaChecklist;

/// A chapter or a line of a checklist. It knows what it stands in, and what stands in it.
class ZKBetaChecklistItem : public ZKObject {
    ZK_OBJECT(ZKBetaChecklistItem, ZKObject)
public:
    void releaseObjects() override;

    ZKString* getTitle() const { return _title; }
    void setTitle(ZKString* title) { _title = title; }
    /// What a problem report about it is called.
    virtual ZKString* getReportTitle() { return _title; }

    /// The item or the checklist that it stands in. Not retained.
    ZKObject* getOwner() const { return _owner; }
    void setOwner(ZKObject* owner) { _owner = owner; }
    /// Says to what stands directly in it that it does so.
    virtual void restoreOwners();
    /// Null when it stands in none.
    ZKBetaChecklist* getCheckList();

    // -- What stands in it; items that are there already, and null, are passed over

    ZKList* getSubitems() const { return _subitems; }
    /// Leaves their owners as they are.
    void setSubitems(ZKList* subitems) { _subitems->setList(subitems); }
    void addSubitem(ZKBetaChecklistItem* item);
    void addSubitems(ZKList* items);
    void removeSubitem(ZKBetaChecklistItem* item);
    void removeSubitems(ZKList* items);

private:
    ZKRef<ZKString> _title;
    ZKListOf<ZKBetaChecklistItem> _subitems;
    ZKObject* _owner = nullptr;
};
