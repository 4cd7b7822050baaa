#pragma once

#include "ZKUserInterface/Controls/ZKComboBoxItem.h"
#include "ZKUserInterface/Controls/ZKTextField.h"

/// A text field with a menu of texts at its side.
class ZKComboBox : public ZKTextField {
    ZK_OBJECT(ZKComboBox, ZKTextField)
public:
    /// What its text may be.
    enum Mode : int32_t {
        FreeText = 0, ///< anything; the items are suggestions
        SingleChoice = 1,
        CompletedChoice = 2, ///< one item, and what is typed is completed
        MultipleChoice = 3,  ///< several, with the separator between them
    };

    ZKComboBox();
    void initObject() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

    int32_t getMode() const { return _mode; }
    void setMode(int32_t mode) { _mode = mode; }
    void setSeparator(ZKString* separator);
    void setAutoCompletionEnabled(bool isEnabled) { _autoCompletionEnabled = isEnabled; }
    virtual void _editAutoCompletionEnabled(bool isEnabled);

    // -- Items

    ZKList* getItems() const { return _items; }
    void addItem(ZKComboBoxItem* item);
    void removeAllItems() { _items.removeAll(); }
    void setItemTitles(ZKList* titles);
    ZKList* getItemTitles() const;
    ZKString* getTitleOfItemAtIndex(int32_t index) const { return _items[index]->getTitle(); }
    ZKComboBoxItem* getItemWithTitle(ZKString* title) const;
    ZKComboBoxItem* getItemWithIdentifier(ZKObject* identifier) const;
    /// Those that are named in a text, in its order.
    ZKList* getItemsForString(ZKString* string) const;
    /// The text for some of the items, in the order of the menu.
    ZKString* getTitleOfItems(ZKList* items) const;
    /// What the button shows.
    virtual ZKMenu* createMenu();

    // -- What is chosen

    ZKList* getSelectedItems() const { return _selectedItems; }
    /// Null unless it is exactly one.
    ZKComboBoxItem* getSelectedItem() const;
    int32_t getIndexOfSelectedItem() const;
    ZKObject* getSelectedItemIdentifier() const;
    /// Null when there are none.
    ZKList* getSelectedItemIdentifiers() const;
    /// Null chooses none.
    void selectItem(ZKComboBoxItem* item);
    void selectItemAtIndex(int32_t index) { selectItem(_items[index]); }
    void selectItemWithIdentifier(ZKObject* identifier) { selectItem(getItemWithIdentifier(identifier)); }
    void selectItems(ZKList* items);
    void selectItemsWithIdentifiers(ZKList* identifiers);

    // -- As a text field

    /// Where items are chosen, those that the text names.
    void setStringValue(ZKString* string) override;
    ZKTextAutoCompleter* getAutoCompleter() override;
    void performAction(ZKAction* action) override;
    void handleEvent(ZKEvent* event) override;

protected:
    void willTakeOverText(ZKString* text) override;

private:
    bool isMultipleChoice() const { return _mode == MultipleChoice; }
    void chooseFromMenu(ZKString* title);
    void popUpMenu();

    ZKListOf<ZKComboBoxItem> _items;
    ZKListOf<ZKComboBoxItem> _selectedItems;
    int32_t _mode = FreeText;
    ZKRef<ZKString> _separator;
    bool _autoCompletionEnabled = true; ///< stored, and read by nobody
};
