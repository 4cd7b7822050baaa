#pragma once

#include "ZKUserInterface/Tables/ZKOutlineViewDataSource.h"
#include "ZKUserInterface/Tables/ZKOutlineViewDelegate.h"
#include "ZKUserInterface/Tables/ZKTableView.h"

/// A table that shows a tree: each row is an item, and a triangle opens its children below it.
class ZKOutlineView : public ZKTableView {
    ZK_OBJECT(ZKOutlineView, ZKTableView)
public:
    void releaseObjects() override;

    /// An object that is none counts as null. Both are retained until the responder chain is broken.
    void setOutlineViewDataSource(ZKObject* dataSource);
    ZKOutlineViewDataSource* getOutlineViewDataSource() const;
    void setOutlineViewDelegate(ZKObject* delegate);
    ZKOutlineViewDelegate* getOutlineViewDelegate() const;
    /// What was open, selected and seen stays so.
    void reloadData() override;

    // -- Items

    /// That of each row.
    ZKList* getItems() const { return _items; }
    /// Null outside the rows.
    ZKObject* getItemAtRow(int32_t row) const;
    /// -1 for an item that is not shown.
    int32_t getRowForItem(ZKObject* item) const { return _items->getIndexOfObjectIdenticalTo(item); }
    int32_t getLevelOfRow(int32_t row) const;
    int32_t getMaximumLevel() const;
    /// From the top level down to the item itself. Null for an item that is not shown.
    ZKList* getPathToItem(ZKObject* item) const;
    ZKObject* getParentOfItem(ZKObject* item) const;
    ZKRect getTriangleRectOfRow(int32_t row) const;
    /// Whether an item with an empty list of children has a triangle too.
    virtual void setShowsSubitemIndicatorForEmptyEntries(bool shows) { _showsSubitemIndicatorForEmptyEntries = shows; }
    virtual bool showsSubitemIndicatorForEmptyEntries() { return _showsSubitemIndicatorForEmptyEntries; }

    // -- Opening and closing them

    void expandItem(ZKObject* item);
    void collapseItem(ZKObject* item);
    bool isItemExpanded(ZKObject* item) const;
    ZKList* getExpandedItems() const;
    void restoreExpandedItems(ZKList* items);
    virtual void expandSelectedRow();
    /// The selected item, or else the one above it that is open.
    virtual void collapseSelectedRow();
    /// Those of the top level.
    virtual void expandAllRows();
    virtual void collapseAllRows();

    // -- Selection

    ZKObject* getSelectedItem() const;
    /// Null when there are none.
    ZKList* getSelectedItems() const;
    void selectItems(ZKList* items);

    /// Where a drop before that row puts things: the parent, null for the top level, and the place among its children.
    void getDropParentAndIndex(int32_t row, ZKObject** parent, int32_t* index) const;

    // -- As a table

    ZKObject* getValue(int32_t row, int32_t columnIndex) override;
    void setValue(ZKObject* value, int32_t row, int32_t columnIndex) override;
    ZKRect getRectOfCell(int32_t row, int32_t columnIndex) override;
    float getMinWidthOfColumn(int32_t columnIndex) override;
    float getMaxWidthOfColumn(int32_t columnIndex) override;
    ZKColor* getBackgroundColorOfCell(int32_t row, int32_t columnIndex) override;
    ZKColor* getTextColorOfCell(int32_t row, int32_t columnIndex) override;
    ZKFont* getFontOfCell(int32_t row, int32_t columnIndex) override;
    void drawCell(ZKControl* cell, ZKRect rect, int32_t columnIndex, int32_t row) override;
    void handleEvent(ZKEvent* event) override;
    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;
    ZKList* getSelectedObjects() override;
    void breakResponderChain() override;

    void writeSelectedRowsToPasteboard(ZKPasteboard* pasteboard) override;
    int32_t validateRowMove(ZKDraggingInfo* info, ZKDictionary* record) override;
    bool performRowMove(ZKDraggingInfo* info, ZKDictionary* record) override;
    void drawDropFeedback(ZKRect rect) override;

protected:
    ZKObject* getObjectOfRow(int32_t row) override { return getItemAtRow(row); }
    void rowsWereDragged() override { _draggedItems = nullptr; }

private:
    static const ZKActionTable<ZKOutlineView>& getActions();

    struct Row {
        int32_t level = 0;
        bool isExpandable = false;
        bool isExpanded = false;
    };
    struct NewRows {
        ZKRef<ZKList> items = ZKNew<ZKList>();
        std::vector<Row> rows;
    };

    bool isRow(int32_t row) const { return row >= 0 && row < static_cast<int32_t>(_rows.size()); }
    const Row& rowAt(int32_t row) const { return _rows[static_cast<size_t>(row)]; }
    Row& rowAt(int32_t row) { return _rows[static_cast<size_t>(row)]; }
    ZKList* getChildren(ZKObject* item);
    Row makeRow(ZKObject* item, int32_t level);
    void reloadRows();
    void addRows(NewRows& rows, ZKList* items, int32_t level, std::unordered_set<ZKObject*>& expandedItems);
    void replaceRows(int32_t first, int32_t last, const NewRows& rows);
    bool canExpandRow(int32_t row) const { return rowAt(row).isExpandable && !rowAt(row).isExpanded; }
    void expandShownItems(const std::vector<ZKRef<ZKObject>>& items);
    std::vector<ZKRef<ZKObject>> openRows(std::unordered_set<ZKObject*> items);
    int32_t getEndOfRowsBelow(int32_t row) const;
    void removeRowsBelow(int32_t row);
    void rowsDidChange(int32_t formerMaximumLevel);
    void toggleRow(int32_t row);
    bool clickTriangle(ZKEvent* event);

    float getIndentation(int32_t level) const { return static_cast<float>(level + 1) * getRowHeight(); }
    ZKRect indent(ZKRect rect, int32_t level) const;
    void drawTriangle(int32_t row, ZKRect square);

    ZKList* getDraggedItems(ZKDraggingInfo* info) const;
    bool canDropItems(ZKList* items, int32_t row) const;
    ZKRect getAutoexpandRingRect() const;
    void setAutoexpandRow(int32_t row);
    void autoexpand();
    void stopAutoexpanding();

    ZKRef<ZKObject> _outlineViewDataSource;
    ZKRef<ZKObject> _outlineViewDelegate;
    ZKListOf<ZKObject> _topLevelItems;
    ZKListOf<ZKObject> _items;
    std::vector<Row> _rows; ///< one for each item
    bool _showsSubitemIndicatorForEmptyEntries = true;
    ZKRef<ZKList> _draggedItems;
    int32_t _autoexpandRow = -1; ///< the pointer rests on its triangle with something to drop
    ZKRef<ZKTimer> _autoexpandTimer;
};
