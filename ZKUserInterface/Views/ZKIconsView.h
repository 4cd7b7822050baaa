#pragma once

#include "ZKUserInterface/Views/ZKIconsViewDelegate.h"
#include "ZKUserInterface/Views/ZKIconsViewItem.h"
#include "ZKUserInterface/Views/ZKView.h"

/// Pictures with titles in a grid, or a single one that fills the view. Nothing is selected in it: a double click sends
/// an action, and items may be dragged out of it.
class ZKIconsView : public ZKView {
    ZK_OBJECT(ZKIconsView, ZKView)
public:
    void initObject() override;
    void awakeFromCoder(ZKCoder* coder) override;

    /// ZKIconsViewItems, row by row. Whoever changes them says `setNeedsDisplay`.
    ZKList* getItems() const { return _items; }
    /// From now on the view shows no more than this one, or nothing for null.
    void showSingleItem(ZKIconsViewItem* item);
    void setShowsTitles(bool shows);
    /// An object that is no ZKIconsViewDelegate counts as null. Retained.
    void setDelegate(ZKObject* delegate);
    ZKIconsViewDelegate* getDelegate() const;
    void setDragEnabled(bool isEnabled) { _isDragEnabled = isEnabled; }
    void setDropEnabled(bool isEnabled) { _isDropEnabled = isEnabled; }
    /// Null draws none.
    void setBackgroundColor(ZKColor* color);
    /// A border of the appearance.
    void setBorderStyle(int32_t style);

    void setActionName(ZKString* name) { _actionName = name; }
    void setResponder(ZKResponder* responder) { _responder = responder; }
    void setDoubleClickActionName(ZKString* name) { _doubleClickActionName = name; }
    void setDoubleClickResponder(ZKResponder* responder) { _doubleClickResponder = responder; }
    /// Only double clicks send one. Without an action of its own, a double click sends the other.
    virtual void sendActionForClickCount(int32_t clickCount);

    /// Finds the number of columns and the size of the cells.
    void tileCells();
    ZKRect getRectOfItemAtIndex(int32_t index) const;
    void sizeToFit() override;
    void updateLayout() override;
    void drawRect(ZKRect rect) override;
    void handleEvent(ZKEvent* event) override;
    void breakResponderChain() override;
    int32_t dragEntered(ZKDraggingInfo* info) override;
    int32_t dragUpdated(ZKDraggingInfo* info) override;
    void dragExited(ZKDraggingInfo* info) override;
    bool prepareDrop(ZKDraggingInfo* info) override;
    bool performDrop(ZKDraggingInfo* info) override;
    void concludeDrop(ZKDraggingInfo* info) override;

private:
    void drawItemInRect(ZKIconsViewItem* item, ZKRect rect);
    int32_t getIndexAtPoint(ZKPoint point) const;
    bool dragItemAtIndex(int32_t index);
    void setShowsDropHighlight(bool shows);

    ZKRef<ZKColor> _backgroundColor;
    int32_t _borderStyle = 0;
    ZKRef<ZKObject> _dataSource; ///< documents have it, nothing asks it
    ZKRef<ZKObject> _delegate;
    bool _isDragEnabled = false;
    bool _isDropEnabled = false;
    ZKListOf<ZKIconsViewItem> _items;
    ZKSize _minCellSize{96, 60};
    ZKSize _cellSize;
    ZKSize _intercellSpacing{4, 4};
    int32_t _numberOfColumns = 1;
    bool _showsSingleItem = false;
    bool _showsTitles = false;
    bool _showsDropHighlight = false;
    ZKRef<ZKString> _actionName;
    ZKRef<ZKResponder> _responder;
    ZKRef<ZKString> _doubleClickActionName;
    ZKRef<ZKResponder> _doubleClickResponder;
};
