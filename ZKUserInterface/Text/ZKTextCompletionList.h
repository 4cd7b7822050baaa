#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKUserInterface/Tables/ZKTableViewDataSource.h"

/// What an auto-completer offers, in a small window below the text. The keyboard stays with the text.
class ZKTextCompletionList : public ZKObject, public ZKTableViewDataSource {
    ZK_OBJECT(ZKTextCompletionList, ZKObject)
public:
    void initObject() override;
    void releaseObjects() override;

    void setAllowsMultipleSelection(bool allowsMultipleSelection);
    /// The first item is selected. The responder is sent "chooseCompletion" when the user clicks one.
    void showBelowView(ZKView* view, ZKList* items, ZKResponder* responder);
    void hide();
    bool isVisible() const;

    /// Null when none is selected.
    ZKTextAutoCompleterItem* getSelectedItem() const;
    void selectItem(ZKTextAutoCompleterItem* item);
    /// Not beyond the ends.
    void moveSelection(int32_t distance);

    int32_t getNumberOfRows(ZKTableView* tableView) override { return _items.getCount(); }
    ZKObject* getObjectValue(ZKTableView* tableView, int32_t row, ZKTableColumn* column) override;

private:
    ZKListOf<ZKTextAutoCompleterItem> _items;
    ZKRef<ZKWindow> _window;
    ZKRef<ZKScrollView> _scrollView;
    ZKRef<ZKTableView> _tableView;
};
