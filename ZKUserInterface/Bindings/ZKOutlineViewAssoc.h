#pragma once

#include "ZKUserInterface/Bindings/ZKAssociation.h"
#include "ZKUserInterface/Tables/ZKOutlineViewDataSource.h"
#include "ZKUserInterface/Tables/ZKOutlineViewDelegate.h"
#include "ZKUserInterface/Tables/ZKTableViewDelegate.h"

/// Shows objects and what belongs to them as an outline. The key of the aspect "objects" leads from an object to its
/// children; the display group of the aspect "displayGroup" gets what the rows show, with the outline's selection.
class ZKOutlineViewAssoc : public ZKAssociation,
                           public ZKOutlineViewDelegate,
                           public ZKOutlineViewDataSource,
                           public ZKTableViewDelegate {
    ZK_OBJECT(ZKOutlineViewAssoc, ZKAssociation)
public:
    /// Either the outline's selection goes to the display group, or the other way round.
    virtual void synchroniseDisplayGroup(bool takesSelectionFromOutline);

    ZKString* getDisplayName() override;
    bool canBindObject(ZKObject* object) override;
    ZKList* getAspects() override;
    ZKList* getAspectKinds() override;
    void establishConnection() override;
    void breakConnection() override;
    void subjectChanged() override;

    ZKResponder* getNextResponder() override;
    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;

    // -- For the outline

    ZKList* getChildrenOfItem(ZKOutlineView* outlineView, ZKObject* item) override;
    ZKObject* getObjectValueOfItem(ZKOutlineView* outlineView, ZKObject* item, ZKTableColumn* column) override;
    void setObjectValueOfItem(ZKOutlineView* outlineView, ZKObject* value, ZKObject* item,
                              ZKTableColumn* column) override;
    void outlineViewDidExpandItem(ZKOutlineView* outlineView, ZKObject* item) override;
    void outlineViewDidCollapseItem(ZKOutlineView* outlineView, ZKObject* item) override;
    ZKColor* getBackgroundColorOfItem(ZKOutlineView* outlineView, ZKObject* item, ZKTableColumn* column) override;
    ZKColor* getTextColorOfItem(ZKOutlineView* outlineView, ZKObject* item, ZKTableColumn* column) override;
    ZKImage* getIconOfItem(ZKOutlineView* outlineView, ZKObject* item) override;

    bool writeRowsToPasteboard(ZKTableView* tableView, ZKPasteboard* pasteboard) override;
    int32_t validateDrop(ZKTableView* tableView, ZKPasteboard* pasteboard, int32_t row) override;
    bool acceptDrop(ZKTableView* tableView, ZKPasteboard* pasteboard, int32_t row) override;

private:
    struct Place {
        ZKRef<ZKObject> parent; ///< null for the top level
        int32_t index = 0;
    };

    ZKOutlineView* getOutlineView() const;
    ZKDisplayGroup* getRowsGroup() const;
    ZKDisplayGroup* getObjectsGroup() const;
    ZKString* getChildrenKey() const;
    ZKObject* readValue(ZKObject* item, ZKString* keyPath) const;
    void rowsDidChange();
    void removeSelectedItems();
    ZKList* getSiblings(ZKObject* parent);
    void removeItem(ZKObject* item, ZKObject* parent);
    void moveItem(ZKObject* item, Place& place);
    ZKColor* getColor(ZKObject* item, ZKTableColumn* column, bool isBackground);

    bool _isReloading = false;
    bool _isSynchronising = false;
};
