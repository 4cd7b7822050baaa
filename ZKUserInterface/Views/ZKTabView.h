#pragma once

#include "ZKUserInterface/Views/ZKTabViewItem.h"
#include "ZKUserInterface/Views/ZKView.h"

/// Hears what happens to the pages of a tab view.
class ZKTabViewDelegate {
public:
    virtual void tabViewWillSelectItem(ZKTabView* tabView, ZKTabViewItem* item) {}
    virtual void tabViewDidSelectItem(ZKTabView* tabView, ZKTabViewItem* item) {}
    virtual void tabViewDidChangeNumberOfItems(ZKTabView* tabView) {}

protected:
    ~ZKTabViewDelegate() = default;
};

/// Shows one of several pages, and lets the user choose which.
class ZKTabView : public ZKView {
    ZK_OBJECT(ZKTabView, ZKView)
public:
    /// By what the user chooses.
    enum ControlMode : int32_t { NoControl = 0, Tabs = 1, PopUpMenu = 2, Buttons = 3 };

    ZKTabView();
    /// Of tab views that are made from now on.
    static void setDefaultTabHeight(float height);

    /// An object, which is not retained.
    virtual void setDelegate(ZKTabViewDelegate* delegate);
    virtual ZKTabViewDelegate* getDelegate();

    // -- Pages

    ZKList* getItems() const { return _items; }
    ZKTabViewItem* getSelectedItem() const { return _selectedItem; }
    /// -1 for none.
    int32_t getSelectedItemIndex() const;
    int32_t getIndexOfItem(ZKTabViewItem* item) const { return _items.indexOf(item); }
    /// Null for none.
    void selectItem(ZKTabViewItem* item);
    void selectItemAtIndex(int32_t index);
    void insertItemAtIndex(ZKTabViewItem* item, int32_t index);
    void addItem(ZKTabViewItem* item) { insertItemAtIndex(item, _items.getCount()); }
    void removeItem(ZKTabViewItem* item);
    void moveItemToIndex(ZKTabViewItem* item, int32_t index);

    // -- What surrounds them

    void setControlMode(int32_t mode);
    int32_t getControlMode() const { return _controlMode; }
    /// Where the page is.
    ZKRect getContentRect() const;
    virtual ZKRect getTabRect(int32_t index);
    /// Makes another pop-up button choose the pages too.
    virtual void attachPopUpButton(ZKPopUpButton* popUpButton);

    // -- For the designer: the same, but they can be undone

    void _editItemIndex(ZKTabViewItem* item, int32_t index);
    void _editByInsertingItemAtIndex(ZKTabViewItem* item, int32_t index);
    void _editByRemoveItem(ZKTabViewItem* item);
    void _editShowsTabs(bool showsTabs);
    void _editControlMode(int32_t mode);

    // -- As a view

    void awakeFromCoder(ZKCoder* coder) override;
    void performAction(ZKAction* action) override;
    void handleEvent(ZKEvent* event) override;
    void drawRect(ZKRect rect) override;
    void sizeToFit() override;
    ZKView* getNextKeyView() override;
    ZKView* getPreviousKeyView() override;
    ZKObject* getGeometryValue() override;
    void setGeometryValue(ZKObject* value) override;
    void breakResponderChain() override;
    void releaseObjects() override;
    bool ownsDestinationOfRelationship(ZKRelationship* relationship) override;

private:
    bool selectTabAtPoint(ZKPoint point);
    bool selectWithKey(ZKEvent* event);
    /// Does nothing for an index outside the list.
    void selectItemIfPresent(int32_t index);
    void createControl();
    void reloadControl();
    void showSelectionInControl();
    void drawTab(int32_t index, ZKRect rect);
    ZKView* askPage(ZKView* (ZKTabViewItem::*getTarget)());

    ZKListOf<ZKTabViewItem> _items;
    ZKTabViewItem* _selectedItem = nullptr;
    ZKObject* _delegate = nullptr;
    ZKRef<ZKControl> _control;
    int32_t _controlMode = Tabs;
    float _tabHeight;
    bool _isAskingPage = false; ///< whose last view leads back here
};
