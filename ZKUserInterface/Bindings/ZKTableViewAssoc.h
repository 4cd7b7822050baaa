#pragma once

#include "ZKUserInterface/Bindings/ZKAssociation.h"
#include "ZKUserInterface/Tables/ZKTableViewDataSource.h"
#include "ZKUserInterface/Tables/ZKTableViewDelegate.h"

/// Shows the objects of a display group as the rows of a table, with the same selection. Each column has an association
/// of its own, a ZKTableColumnAssoc.
class ZKTableViewAssoc : public ZKAssociation, public ZKTableViewDelegate, public ZKTableViewDataSource {
    ZK_OBJECT(ZKTableViewAssoc, ZKAssociation)
public:
    virtual void tableViewSelectionDidChange();
    virtual ZKTableView* getTableView();
    virtual void updateSortOrderings();
    virtual ZKList* getSortOrderings();

    ZKString* getDisplayName() override;
    bool canBindObject(ZKObject* object) override;
    ZKList* getAspects() override;
    ZKList* getAspectKinds() override;
    void establishConnection() override;
    void breakConnection() override;
    /// Columns have values; the table has objects and their colors.
    bool isAffectedByKeyPath(ZKString* keyPath) override { return hasBindingForKeyPath(keyPath); }
    void subjectChanged() override;

    ZKResponder* getNextResponder() override;
    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;

    // -- For the table

    int32_t getNumberOfRows(ZKTableView* tableView) override;
    ZKObject* getObjectValue(ZKTableView* tableView, int32_t row, ZKTableColumn* column) override;
    void setObjectValue(ZKTableView* tableView, ZKObject* value, int32_t row, ZKTableColumn* column) override;
    void sortingDidChange(ZKTableView* tableView) override;
    bool moveRows(ZKStorage* rowNumbers, int32_t row) override;
    ZKObject* getObjectForRow(ZKTableView* tableView, int32_t row) override;
    bool writeRowsToPasteboard(ZKTableView* tableView, ZKPasteboard* pasteboard) override;
    int32_t validateDrop(ZKTableView* tableView, ZKPasteboard* pasteboard, int32_t row) override;
    bool acceptDrop(ZKTableView* tableView, ZKPasteboard* pasteboard, int32_t row) override;
    ZKColor* getBackgroundColor(ZKTableView* tableView, int32_t row, ZKTableColumn* column) override;
    ZKColor* getTextColor(ZKTableView* tableView, int32_t row, ZKTableColumn* column) override;

private:
    ZKDisplayGroup* getDisplayGroup() const;
    ZKList* getDisplayedObjects() const;
    bool isListOrdered();
    ZKEditingContext* getContextForDrops(ZKTableView* tableView);
    int32_t moveObject(ZKObject* object, int32_t row);
    void addObject(ZKObject* object);

    bool _isObjectListOrdered = false;
    bool _isUpdatingSelection = false; ///< the display group takes it over from the table
};
