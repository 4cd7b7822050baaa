#pragma once

#include "ZKUserInterface/Tables/ZKBrowserColumn.h"
#include "ZKUserInterface/Tables/ZKBrowserDataSource.h"
#include "ZKUserInterface/Views/ZKView.h"

/// A tree as a row of columns: an item that has children opens another column with them when it is selected.
///
/// What the data source says of an item's children holds until `reloadData`. Where there were none, it is asked again
/// when the item's column is opened.
class ZKBrowser : public ZKView {
    ZK_OBJECT(ZKBrowser, ZKView)
public:
    void initObject() override;
    void releaseObjects() override;
    void awakeFromCoder(ZKCoder* coder) override;

    // -- Items

    /// An object that is no ZKBrowserDataSource counts as null. Retained until the responder chain is broken.
    void setDataSource(ZKObject* dataSource);
    ZKBrowserDataSource* getDataSource() const;
    /// Begins anew with the root's children.
    void reloadData();
    ZKList* getChildrenOfItem(ZKObject* item);
    ZKString* getTitleOfItem(ZKObject* item);
    bool isItemExpandable(ZKObject* item);

    // -- Selection

    /// The selected item of each column.
    ZKList* getPath();
    /// Selects one item after the other as long as each is a child of the one before.
    void setPath(ZKList* items);
    /// Those of the last column, or else of the one before it.
    ZKList* getSelectedItems();
    /// Null when there are several.
    ZKObject* getSelectedItem();
    void selectItemInLastColumn(ZKObject* item);
    /// In the first column that has it, or -1.
    int32_t getRowOfItem(ZKObject* item);
    void setNeedsDisplayForItem(ZKObject* item);
    /// Gives the keyboard to the column with the last selected item.
    void focusSelectedColumn();

    /// Sent when the selection has changed, by whatever way. Without a responder it is the browser itself.
    void setActionName(ZKString* name) { _actionName = name; }
    void setResponder(ZKResponder* responder) { _responder = responder; }
    void setDoubleClickActionName(ZKString* name) { _doubleClickActionName = name; }
    void setDoubleClickResponder(ZKResponder* responder) { _doubleClickResponder = responder; }

    // -- Columns

    ZKList* getColumns() const { return _columns; }
    ZKBrowserColumn* getLastColumn() const { return _columns.getLast(); }
    virtual void addColumnForItem(ZKObject* item);
    virtual void removeLastColumn();
    /// Closes what is open to the right of it, and opens the children of what is selected there.
    virtual void updateColumnsAfterColumn(ZKBrowserColumn* column);
    /// Called when columns have come or gone.
    virtual void columnsDidChange() {}
    virtual void columnSelectionDidChange(ZKBrowserColumn* column);
    virtual void columnWasDoubleClicked(ZKBrowserColumn* column);
    virtual float getWidthOfColumn(ZKBrowserColumn* column);
    virtual void columnWidthDidChange(float width, ZKBrowserColumn* column);
    /// Lays them out.
    virtual void tile();
    virtual void scrollLastColumnToVisible();
    ZKSize getDefaultColumnSize() const;
    ZKSize getSizeOfColumnAtIndex(int32_t index) const;
    ZKRect getRectOfColumnAtIndex(int32_t index) const;

    // -- Looks

    /// Draws the rows of all columns.
    virtual ZKControl* getDataFieldPrototype();
    /// Whether rows are controls that the user clicks.
    virtual bool prototypeTracksMouseDown() { return false; }
    virtual void willDisplayCellForItem(ZKObject* item, ZKControl* cell, ZKBrowserColumn* column) {}
    virtual ZKColor* getBackgroundColor();
    void setRowHeight(float height);
    float getRowHeight() const { return _rowHeight; }
    void setBordered(bool isBordered);
    /// For columns that are opened from now on.
    void setColumnsResizable(bool areResizable);
    bool areColumnsResizable() const { return _areColumnsResizable; }
    void setDragEnabled(bool isEnabled);
    bool isDragEnabled() const { return _isDragEnabled; }

    // -- As a view

    void setFrame(ZKRect frame) override;
    void setFrameSize(ZKSize size) override;
    void handleEvent(ZKEvent* event) override;
    void breakResponderChain() override;

protected:
    /// The data source is asked for them again. Only before the item's column is opened: what is seen stays.
    void forgetChildrenOfItem(ZKObject* item);

private:
    void clearCache();
    void forgetIfEmpty(ZKObject* item);
    void closeColumnsAfter(int32_t count);
    void columnsChanged();
    void sendAction(ZKString* name, ZKResponder* responder);
    void goLeft();
    void goRight();
    void takeKeyboardFromColumns();

    ZKRef<ZKObject> _dataSource;
    ZKRef<ZKScrollView> _scrollView;
    ZKRef<ZKView> _docView;
    ZKListOf<ZKBrowserColumn> _columns;
    ZKRef<ZKDictionary> _cache; ///< the children of each item
    ZKRef<ZKResponder> _responder;
    ZKRef<ZKString> _actionName;
    ZKRef<ZKString> _doubleClickActionName;
    ZKRef<ZKResponder> _doubleClickResponder;
    float _rowHeight = 18;
    bool _isDragEnabled = false;
    bool _areColumnsResizable = false;
    bool _tilesAutomatically = true; ///< not while several columns come and go
};
