#pragma once

#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <cstdint>

/// Knows the rows of a table. Rows are numbered from 0; a column is asked for by its object, since columns move.
class ZKTableViewDataSource {
public:
    virtual ~ZKTableViewDataSource() = default;

    virtual int32_t getNumberOfRows(ZKTableView* tableView) { return 0; }
    /// Asked once for each cell that is seen, until the table reloads its data. Null shows an empty cell, and is asked
    /// for again.
    virtual ZKObject* getObjectValue(ZKTableView* tableView, int32_t row, ZKTableColumn* column) { return nullptr; }
    virtual void setObjectValue(ZKTableView* tableView, ZKObject* value, int32_t row, ZKTableColumn* column) {}
    /// See ZKTableView::getSortOrderings.
    virtual void sortingDidChange(ZKTableView* tableView) {}
    /// The user has dragged rows within the table. Answers whether they were moved to that row.
    virtual bool moveRows(ZKStorage* rowNumbers, int32_t row) { return false; }
    virtual ZKObject* getObjectForRow(ZKTableView* tableView, int32_t row) { return nullptr; }
};
