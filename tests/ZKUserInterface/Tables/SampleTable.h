/*
 * Gives tests a table over a model in memory. SampleRows keeps each row as a map from column title
 * to value, answers the table out of it, and appends edits, moves, sorting, selection and clicks
 * to one log, which takeLog hands over and clears. TableFixture owns model and views together; a
 * derived test points at cells with at() and compares getSelection() or the log.
 */
#pragma once

#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <map>

/// Rows of texts and numbers, with a say in all that a table asks for, and a log of what it is told.
class SampleRows : public ZKResponder, public ZKTableViewDataSource, public ZKTableViewDelegate {
    ZK_OBJECT(SampleRows, ZKResponder)
public:
    int32_t getNumberOfRows(ZKTableView*) override { return static_cast<int32_t>(rows.size()); }
    // Counts each value asked for. A row out of range throws, while a title that the row lacks
    // adds an empty entry to its map.
    ZKObject* getObjectValue(ZKTableView* table, int32_t row, ZKTableColumn* column) override {
        ++questions;
        return rows.at(static_cast<size_t>(row))[getKey(column)];
    }
    // Logged before it is stored: "Canon" for the name in row 2 gives "set 2 Name Canon; ".
    void setObjectValue(ZKTableView*, ZKObject* value, int32_t row, ZKTableColumn* column) override {
        log += "set " + std::to_string(row) + " " + getKey(column) + " " + getText(value) + "; ";
        rows.at(static_cast<size_t>(row))[getKey(column)] = value;
    }
    void sortingDidChange(ZKTableView* table) override { log += "sort; "; }
    bool moveRows(ZKStorage* numbers, int32_t row) override;
    ZKObject* getObjectForRow(ZKTableView*, int32_t row) override { return rows.at(static_cast<size_t>(row))["Name"]; }

    void selectionDidChange(ZKTableView* table) override { log += "selected; "; }
    bool shouldEditCell(ZKTableView*, int32_t row, ZKTableColumn*) override { return row != lockedRow; }
    ZKColor* getTextColor(ZKTableView*, int32_t row, ZKTableColumn*) override {
        return row == markedRow ? ZKColor::colorWithRGB(0.9f, 0.3f, 0) : nullptr;
    }

    // The hook runs while the table's action is still under way, so rows that it changes do so
    // under a table in the middle of a click.
    void click(ZKAction*) {
        log += "click; ";
        if (onClick)
            onClick();
    }
    void doubleClick(ZKAction*) { log += "twice; "; }

    void add(const char* name, int32_t key, const char* output, bool isOn = false);
    // Leaves the log empty, so each call returns only what came since the last.
    std::string takeLog() { return std::exchange(log, {}); }

    // Columns with the same title share one value in a row; an edit in one changes the other.
    static std::string getKey(ZKTableColumn* column) { return column->getTitle()->getUTF8String(); }
    // Strings stand as they are, other objects by their description, and null as "nothing".
    static std::string getText(ZKObject* value) {
        auto* text = ZKCast<ZKString>(value);
        return text ? text->getUTF8String() : value ? value->getObjectDescription()->getUTF8String() : "nothing";
    }

    std::vector<std::map<std::string, ZKRef<ZKObject>>> rows;
    std::string log;
    std::function<void()> onClick;
    int questions = 0;
    // No row has the number -1, so at first none is locked, and none is marked by the field below.
    int32_t lockedRow = -1;
    int32_t markedRow = -1;
};

/// A table with headers in a window of 300 x 160 whose content begins at (300, 200). Its rows are 16 high with their
/// lines, and begin at 220.
class TableFixture : protected WindowFixture {
protected:
    TableFixture();
    ~TableFixture();

    ZKTableColumn* addColumn(const char* title, float width);
    ZKRef<ZKTableColumn> getColumn(int32_t index) { return table->getColumnAtIndex(index); }
    /// In the middle of a cell, on the screen.
    platform::PixelPoint at(int32_t row, int32_t column = 0) const;
    std::string getSelection() const;
    // Draws what is pending first; otherwise the picture could lack the latest changes.
    void keep(const std::string& name) {
        window->displayIfNeeded();
        keepPicture(window->getRootView()->getPlatformWindow()->picture(), name);
    }

    // Members are built in this order and released in the reverse, so the application is there
    // before the model and the views and goes after them.
    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    ZKRef<SampleRows> data = ZKNew<SampleRows>();
    ZKRef<ZKScrollView> scrollView = ZKNew<ZKScrollView>();
    ZKRef<ZKTableView> table = ZKNew<ZKTableView>();
};
