#pragma once

#include "ZKUserInterface/Application/ZKResponder.h"
#include "ZKUserInterface/Tables/ZKTableViewDataSource.h"
#include "ZKUserInterface/Tables/ZKTableViewDelegate.h"

/// A column of a browser: the children of an item, in a table of their own.
class ZKBrowserColumn : public ZKResponder, public ZKTableViewDataSource, public ZKTableViewDelegate {
    ZK_OBJECT(ZKBrowserColumn, ZKResponder)
public:
    /// Null for the root's children.
    void setItem(ZKObject* item) { _item = item; }
    ZKObject* getItem() const { return _item; }
    /// Makes its views. Once for each column.
    void setUpWithBrowser(ZKBrowser* browser);
    /// Lets go of the browser.
    void close();
    /// Asks for the height of the rows, and for the width where columns can be resized.
    void updateMetrics();
    void updateRowHeight();

    ZKBrowser* getBrowser() const { return _browser; }
    ZKTableView* getTableView() const { return _tableView; }
    ZKScrollView* getScrollView() const { return _scrollView; }
    float getWidth() const { return _width; }
    void setWidth(float width) { _width = width; }

    ZKList* getChildren();
    /// Null when no row is selected, or none that is there.
    ZKObject* getSelectedItem();
    /// In the order of the rows.
    ZKList* getSelectedItems();
    void reloadData();
    void setNeedsDisplay();
    void setNeedsDisplayForItem(ZKObject* item);

    void performAction(ZKAction* action) override;
    int32_t getNumberOfRows(ZKTableView* tableView) override;
    ZKObject* getObjectValue(ZKTableView* tableView, int32_t row, ZKTableColumn* column) override;
    void willDisplayCell(ZKTableView* tableView, int32_t row, ZKTableColumn* column, ZKControl* cell) override;
    bool writeRowsToPasteboard(ZKTableView* tableView, ZKPasteboard* pasteboard) override;

private:
    /// Null outside the rows.
    ZKObject* getChildAtRow(int32_t row);

    ZKRef<ZKObject> _item;
    ZKRef<ZKTableView> _tableView;
    ZKRef<ZKScrollView> _scrollView;
    ZKBrowser* _browser = nullptr;
    float _width = 120;
};
