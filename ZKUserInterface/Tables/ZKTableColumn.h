#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// The identifier of a column may be an object that knows the name itself, such as the binding of the column.
class ZKTableColumnIdentifier {
public:
    virtual ~ZKTableColumnIdentifier() = default;
    /// Null leaves it to the column's title.
    virtual ZKString* getColumnIdentifier() = 0;
};

/// A column of a table: its title, its width, its sorting, and the control that draws its cells one after the other.
class ZKTableColumn : public ZKObject {
    ZK_OBJECT(ZKTableColumn, ZKObject)
public:
    void initObject() override;

    /// The table that shows or hides it, which owns the column.
    ZKTableView* getTableView() const { return _tableView; }
    void setTableView(ZKTableView* tableView) { _tableView = tableView; }

    ZKString* getTitle() const { return _title; }
    void setTitle(ZKString* title);
    /// Translates the title.
    virtual void localize(ZKLocale* locale, ZKString* table);
    /// Names it where its width and its place are kept. Null for a column without one.
    ZKString* getIdentifier();
    /// A string, or a ZKTableColumnIdentifier.
    void setIdentifier(ZKObject* identifier) { _identifier = identifier; }
    ZKObject* getIdentifierObject() const { return _identifier; }

    // -- Width. Only the table and its header keep to the limits.

    float getWidth() const { return _width; }
    void setWidth(float width);
    float getMinWidth() const { return _minWidth; }
    void setMinWidth(float width) { _minWidth = width; }
    float getMaxWidth() const { return _maxWidth; }
    void setMaxWidth(float width) { _maxWidth = width; }

    // -- Cells

    ZKControl* getHeaderPrototype() const { return _headerPrototype; }
    void setHeaderPrototype(ZKControl* prototype) { _headerPrototype = prototype; }
    /// Draws the cells.
    ZKControl* getDataPrototype() const { return _dataPrototype; }
    void setDataPrototype(ZKControl* prototype) { _dataPrototype = prototype; }
    /// That of the data prototype, or null.
    ZKFormatter* getFormatter();
    bool isEditable() const { return _isEditable; }
    void setEditable(bool isEditable) { _isEditable = isEditable; }
    /// Whether cells are controls that the user clicks, such as check boxes.
    bool getDataPrototypeTracksMouseDown() const { return _dataPrototypeTracksMouseDown; }
    void setDataPrototypeTracksMouseDown(bool tracks) { _dataPrototypeTracksMouseDown = tracks; }

    // -- Sorting, which is up to the table's data source

    bool isSortingAllowed() const { return _sortingAllowed; }
    void setSortingAllowed(bool isAllowed);
    bool isSorting() const { return _isSorting; }
    void setIsSorting(bool isSorting);
    /// A ZKSortDirection.
    int32_t getSortOrderDirection() const { return _sortOrderDirection; }
    void setSortOrderDirection(int32_t direction);
    /// Whether values are compared as they are shown.
    bool shouldUseFormatterToSort() const { return _shouldUseFormatterToSort; }
    void setShouldUseFormatterToSort(bool usesFormatter) { _shouldUseFormatterToSort = usesFormatter; }

    // -- What is kept of it in the preferences

    ZKDictionary* getState();
    void setState(ZKObject* state);

    /// Takes its controls out of the responder chain.
    virtual void disconnect();

private:
    void redrawHeader();
    void sortingDidChange();

    ZKRef<ZKControl> _headerPrototype;
    ZKRef<ZKControl> _dataPrototype;
    ZKTableView* _tableView = nullptr;
    ZKRef<ZKObject> _identifier;
    bool _dataPrototypeTracksMouseDown = false;
    bool _isEditable = false;
    ZKRef<ZKString> _title;
    float _width = 100;
    float _minWidth = 20;
    float _maxWidth = 2000;
    bool _sortingAllowed = false;
    bool _isSorting = false;
    bool _shouldUseFormatterToSort = false;
    int32_t _sortOrderDirection = 0;
    ZKRef<ZKString> _localizationHint;
};
