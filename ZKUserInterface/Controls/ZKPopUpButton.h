#pragma once

#include "ZKUserInterface/Controls/ZKButton.h"

/// Shows the chosen item of its menu, and the menu itself when it is clicked. Its value is the item's index, -1 for
/// none.
///
///     popUpButton->setItemTitles(titles);
///     popUpButton->setIntValue(0);
class ZKPopUpButton : public ZKButton {
    ZK_OBJECT(ZKPopUpButton, ZKButton)
public:
    ZKPopUpButton();
    void initObject() override;

    // -- Items

    /// Its items answer through the button from now on.
    void setMenu(ZKMenu* menu);
    ZKMenu* getMenu() const { return _menu; }
    int32_t getNumberOfItems() const;
    ZKMenuItem* getItemAtIndex(int32_t index) const;
    ZKString* getItemTitleAtIndex(int32_t index) const;
    void setItemEnabledAtIndex(int32_t index, bool isEnabled);
    /// At the end, whatever the index.
    void insertItemWithTitle(ZKString* title, int32_t index);
    void addItemWithTitle(ZKString* title) { insertItemWithTitle(title, getNumberOfItems()); }
    /// The selected index stays as it is.
    void removeItemAtIndex(int32_t index);
    void removeAllItems();
    void setItemTitles(ZKList* strings);
    /// One an item, shown in place of the title.
    void setItemImages(ZKList* images);
    ZKList* getItemImages() const { return _itemImages; }

    /// Beyond the items it shows nothing.
    void selectItemAtIndex(int32_t index);
    /// Returns when the user has chosen something or nothing.
    virtual void popUpMenu();

    // -- As a control

    void setIntValue(int32_t index) override;
    int32_t getIntValue() override;
    void setStringValue(ZKString* string) override;
    void setObjectValue(ZKObject* object) override;
    ZKObject* getObjectValue() override;
    bool validateAction(ZKString* actionName) override;
    void performAction(ZKAction* action) override;
    void handleEvent(ZKEvent* event) override;
    void drawRect(ZKRect rect) override;
    ZKSize getFittingSize() override;
    ZKSize getContentSize() override;
    void applyToSubviews(ZKLocale* locale, ZKString* table) override;
    void breakResponderChain() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    void updateTitle();
    void drawPlainTitle();
    void drawItemImage();

    ZKRef<ZKMenu> _menu;
    int32_t _selectedIndex = -1;
    ZKRef<ZKList> _itemImages;
};
