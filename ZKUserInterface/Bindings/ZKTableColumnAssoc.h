#pragma once

#include "ZKUserInterface/Bindings/ZKAssociation.h"
#include "ZKUserInterface/Tables/ZKTableColumn.h"

/// Shows in a column of a table what each of the table's objects has at a key path. See ZKTableViewAssoc.
class ZKTableColumnAssoc : public ZKAssociation, public ZKTableColumnIdentifier {
    ZK_OBJECT(ZKTableColumnAssoc, ZKAssociation)
public:
    /// That of a column, or null.
    static ZKTableColumnAssoc* getAssociationOf(ZKTableColumn* column);

    virtual ZKObject* getValueAtRow(int32_t row);
    virtual void setValueAtRow(ZKObject* value, int32_t row);
    /// Null leaves each of these to the table.
    virtual ZKColor* getBackgroundColorAtRow(ZKTableView* tableView, int32_t row, ZKTableColumn* column);
    virtual ZKColor* getTextColorAtRow(ZKTableView* tableView, int32_t row, ZKTableColumn* column);
    ZKString* getColumnIdentifier() override;

    ZKString* getDisplayName() override;
    bool canBindObject(ZKObject* object) override;
    ZKList* getAspects() override;
    ZKList* getAspectKinds() override;
    void establishConnection() override;
    void breakConnection() override;
    bool isAffectedByKeyPath(ZKString* keyPath) override;
    void subjectChanged() override;
    bool isEditable() override;
    void beginEditing() override;
    void performAction(ZKAction* action) override;

protected:
    ZKTableColumn* getColumn() const { return ZKCast<ZKTableColumn>(getObject()); }

private:
    void takeCellValue(ZKControl* cell);
};

/// Shows in each row a switch that says whether the row's object belongs to a list, which another object has.
class ZKTableColumnSelectionAssoc : public ZKTableColumnAssoc {
    ZK_OBJECT(ZKTableColumnSelectionAssoc, ZKTableColumnAssoc)
public:
    ZKObject* getValueAtRow(int32_t row) override;
    void setValueAtRow(ZKObject* value, int32_t row) override;

    ZKString* getDisplayName() override;
    ZKList* getAspects() override;
    ZKList* getAspectKinds() override;
    bool isEditable() override { return false; }

private:
    ZKList* getChosenObjects();
    ZKObject* getObjectAtRow(int32_t row);
};
