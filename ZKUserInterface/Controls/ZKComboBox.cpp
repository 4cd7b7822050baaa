/*
 * Lets the user fill a text field by typing or from a menu, and keeps the chosen items apart from
 * the text that shows them. Text set by the program comes in through setStringValue(), which also
 * rewrites the title; typed text comes in through willTakeOverText(), which changes the choice
 * alone. A click beside the text builds a menu, whose action returns to performAction() and goes
 * on to chooseFromMenu(). The mode decides in each of these whether text has to name items. Titles
 * link text, menu and items, so lookups compare strings.
 */
#include "ZKUserInterface/Controls/ZKComboBox.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Text/ZKTextAutoCompleter.h"

ZK_DESCRIBE(ZKComboBox)
    .toMany<&ZKComboBox::_items>("_items", "ZKComboBoxItem")
    .field<&ZKComboBox::_mode>("_mode")
    .field<&ZKComboBox::_separator>("_separator")
    .field<&ZKComboBox::_autoCompletionEnabled>("_autoCompletionEnabled")
    .method<&ZKComboBox::_editAutoCompletionEnabled>("_editAutoCompletionEnabled");

namespace {

ZKString* trim(ZKString* string) {
    return string->getTrimmedString(ZKString::getWhitespaceCharacters(),
                                    ZKString::TrimsLeading | ZKString::TrimsTrailing);
}

} // namespace

ZKComboBox::ZKComboBox() { setControlType(ZKAppearance::ComboBox); }

void ZKComboBox::initObject() {
    Inherited::initObject();
    // Splitting and joining both need a separator, so one is in place from the start, and
    // setSeparator() refuses null.
    _separator = ", "_zk;
}

void ZKComboBox::setSeparator(ZKString* separator) {
    ZKAssert(separator);
    _separator = separator;
}

void ZKComboBox::_editAutoCompletionEnabled(bool isEnabled) {
    // The edit is recorded while the old setting is still in place.
    recordValueEdit(ZKNumber::createWithBool(isEnabled), "autoCompletionEnabled"_zk);
    setAutoCompletionEnabled(isEnabled);
}

// -- Items

void ZKComboBox::addItem(ZKComboBoxItem* item) {
    ZKAssert(item);
    _items.add(item);
}

void ZKComboBox::setItemTitles(ZKList* titles) {
    removeAllItems();
    for (ZKString* title : ZKEach<ZKString>(titles))
        addItem(ZKComboBoxItem::itemWithTitle(title));
}

ZKList* ZKComboBox::getItemTitles() const {
    ZKRef<ZKList> titles = ZKNew<ZKList>();
    for (const ZKComboBoxItem* item : _items)
        titles->addObject(item->getTitle());
    return titles.autorelease();
}

ZKComboBoxItem* ZKComboBox::getItemWithTitle(ZKString* title) const {
    // With two items of the same title the first one wins. A null title finds nothing.
    for (ZKComboBoxItem* item : _items)
        if (title && title->isEqual(item->getTitle()))
            return item;
    return nullptr;
}

ZKComboBoxItem* ZKComboBox::getItemWithIdentifier(ZKObject* identifier) const {
    // Items without an identifier are passed over, so a null identifier never matches one of them.
    for (ZKComboBoxItem* item : _items)
        if (identifier && item->getIdentifier() && identifier->isEqual(item->getIdentifier()))
            return item;
    return nullptr;
}

ZKList* ZKComboBox::getItemsForString(ZKString* string) const {
    ZKRef<ZKList> items = ZKNew<ZKList>();
    // With the separator ", " the text " Red, Blue " is trimmed, split into "Red" and "Blue", and
    // looked up part by part. Parts that name no item are dropped without notice, and null gives
    // an empty list.
    if (string)
        for (ZKString* part : ZKEach<ZKString>(trim(string)->splitByString(_separator, true)))
            if (ZKComboBoxItem* item = getItemWithTitle(trim(part)))
                items->addObject(item);
    return items.autorelease();
}

ZKString* ZKComboBox::getTitleOfItems(ZKList* items) const {
    const ZKRef<ZKList> titles = ZKNew<ZKList>();
    // Going through the items, not through the list, gives the order of the menu: for the items
    // Red, Green, Blue, a list of Blue and Red becomes "Red, Blue". Items are compared by
    // identity, so one that is not in this combo box adds nothing.
    for (ZKComboBoxItem* item : _items)
        if (items && items->containsObjectIdenticalTo(item))
            titles->addObject(item->getTitle());
    return ZKString::createByJoiningComponents(titles, _separator);
}

// -- What is chosen

ZKComboBoxItem* ZKComboBox::getSelectedItem() const {
    // Null can mean no choice or several; getSelectedItems() tells them apart.
    return _selectedItems.getCount() == 1 ? _selectedItems.getFirst() : nullptr;
}

int32_t ZKComboBox::getIndexOfSelectedItem() const {
    ZKComboBoxItem* item = getSelectedItem();
    return item ? _items.indexOf(item) : -1;
}

ZKObject* ZKComboBox::getSelectedItemIdentifier() const {
    const ZKComboBoxItem* item = getSelectedItem();
    return item ? item->getIdentifier() : nullptr;
}

ZKList* ZKComboBox::getSelectedItemIdentifiers() const {
    ZKRef<ZKList> identifiers = ZKNew<ZKList>();
    // Chosen items without an identifier are left out, so the result can be null although
    // something is chosen.
    for (const ZKComboBoxItem* item : _selectedItems)
        if (item->getIdentifier())
            identifiers->addObject(item->getIdentifier());
    return identifiers->getCount() > 0 ? identifiers.autorelease() : nullptr;
}

void ZKComboBox::selectItem(ZKComboBoxItem* item) {
    ZKAssert(!item || _items.contains(item));
    // Holds the item while the selected list lets go of its own reference to it.
    const ZKRef<ZKComboBoxItem> kept = item;
    _selectedItems.removeAll();
    if (item)
        _selectedItems.add(item);
    setTitle(item ? item->getTitle() : ""_zk);
}

void ZKComboBox::selectItems(ZKList* items) {
    // The copy allows a caller to pass the list from getSelectedItems(), which is the very list
    // that is refilled below. Null becomes an empty list and so clears the choice.
    const ZKRef<ZKList> selected = items ? ZKList::createWithList(items) : ZKNew<ZKList>().autorelease();
    _selectedItems->setList(selected);
    // The selected list keeps the order it was given, while the title follows the menu.
    setTitle(getTitleOfItems(_selectedItems));
}

void ZKComboBox::selectItemsWithIdentifiers(ZKList* identifiers) {
    // Null leaves the choice as it is; an empty list clears it.
    if (!identifiers)
        return;
    const ZKRef<ZKList> items = ZKNew<ZKList>();
    for (ZKObject* identifier : *identifiers)
        if (ZKComboBoxItem* item = getItemWithIdentifier(identifier))
            items->addObject(item);
    selectItems(items);
}

// -- Text

void ZKComboBox::setStringValue(ZKString* string) {
    // Free text is shown as it comes and leaves the selected items alone. With several choices the
    // title is built anew from the items found, so "Red, Foo" ends as "Red" if there is no Foo.
    // With a single choice, empty text clears it, and text that names no item or more than one
    // changes nothing.
    ZKList* items = getItemsForString(string);
    if (_mode == FreeText)
        setTitle(string);
    else if (isMultipleChoice())
        selectItems(items);
    else if (!string || string->getLength() == 0)
        selectItem(nullptr);
    else if (items->getCount() == 1)
        selectItem(items->getFirstObject<ZKComboBoxItem>());
}

// It chooses the items that it names, and stays as it was typed.
void ZKComboBox::willTakeOverText(ZKString* text) {
    if (_mode == FreeText)
        return;
    ZKList* items = getItemsForString(text);
    const bool isEmpty = !text || text->getLength() == 0;
    // Only the list is replaced, because selectItems() would also rewrite the title. Text that
    // names no single item leaves an earlier single choice standing.
    if (isMultipleChoice() || isEmpty || items->getCount() == 1)
        _selectedItems->setList(items);
}

ZKTextAutoCompleter* ZKComboBox::getAutoCompleter() {
    // A completer is made at the first request, from the titles of that moment, unless one has
    // been set already. The inherited getter is asked by name, since a plain call would come back
    // here without end.
    if (!Inherited::getAutoCompleter() && _mode == CompletedChoice)
        setAutoCompleter(ZKTextSingleWordAutoCompleter::autoCompleterWithCompletions(getItemTitles()));
    else if (!Inherited::getAutoCompleter() && isMultipleChoice())
        setAutoCompleter(ZKTextMultiWordAutoCompleter::autoCompleterWithCompletions(getItemTitles()));
    return Inherited::getAutoCompleter();
}

// -- The menu

ZKMenu* ZKComboBox::createMenu() {
    ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    // Each entry takes its enabled state from its item below, so the menu must not work it out for
    // itself.
    menu->setAutoenablesItems(false);
    for (ZKComboBoxItem* item : _items) {
        // The combo box is the responder, and performAction() recognises the choice by this name;
        // the two strings have to stay the same.
        ZKMenuItem* menuItem = menu->addItemWithResponder(item->getTitle(), "ZKComboBoxMenuAction"_zk, nullptr, this);
        // Free text does not update the selected items, so a check mark could contradict what the
        // field shows.
        menuItem->setChecked(_mode != FreeText && _selectedItems.contains(item));
        menuItem->setEnabled(item->isEnabled());
    }
    return menu.autorelease();
}

void ZKComboBox::popUpMenu() {
    if (!requestFirstResponder())
        return;
    const ZKRect bounds = getBounds();
    if (const ZKRef<ZKMenu> menu = createMenu())
        menu->popUp(
            convertPointToScreen({0, bounds.height}),
            {.minimumSize = {bounds.width, bounds.height}, .textAlignment = getTextAlignment(), .control = this});
}

void ZKComboBox::handleEvent(ZKEvent* event) {
    // The content rectangle of the appearance is where the text stands; a left press outside it
    // counts as one on the button. All other events, and presses while disabled or not editable,
    // are left to the text field.
    const bool isPress = event->getType() == ZKEvent::MouseDown && event->getMouseButton() == ZKEvent::LeftButton;
    const ZKRect text = getAppearance()->getContentRect(getControlType(), getBounds());
    if (isPress && getIsEnabled() && isEditable() &&
        !ZKPointInRect(convertPointFromScreen(event->getMouseLocation()), text))
        popUpMenu();
    else
        Inherited::handleEvent(event);
}

void ZKComboBox::performAction(ZKAction* action) {
    ZKMenuItem* menuItem = action->getMenuItem();
    if (!menuItem || !action->getName() || !action->getName()->isEqual("ZKComboBoxMenuAction"_zk))
        return Inherited::performAction(action);
    // Editing ends before the choice is made, so that the choice has the last word on the text.
    // The action goes out after both, when its receiver can already read the new value.
    finishEditing();
    chooseFromMenu(menuItem->getTitle());
    sendAction();
    makeKeyView();
}

void ZKComboBox::chooseFromMenu(ZKString* title) {
    ZKComboBoxItem* item = getItemWithTitle(title);
    if (_mode == FreeText)
        return setStringValue(title);
    if (!isMultipleChoice())
        return selectItem(item);
    // Here a choice is a switch: remove() tells whether the item was in the list, and only if it
    // was not is it added. With Red and Blue chosen, Blue leaves "Red"; picking Green after that
    // gives "Red, Green" if Red comes first in the menu.
    if (item && !_selectedItems.remove(item))
        _selectedItems.add(item);
    setTitle(getTitleOfItems(_selectedItems));
}

// -- Archives

void ZKComboBox::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    // The values carry no keys, so initWithCoder() has to read them in exactly this order.
    coder->encodeObject(_items);
    coder->encodeObject(_selectedItems);
    coder->encodeInt(_mode);
    coder->encodeObject(_separator);
    coder->encodeBool(_autoCompletionEnabled);
}

void ZKComboBox::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    _items = coder->decodeObjectOfKind<ZKList>();
    _selectedItems = coder->decodeObjectOfKind<ZKList>();
    _mode = coder->decodeInt();
    _separator = coder->decodeObjectOfKind<ZKString>();
    _autoCompletionEnabled = coder->decodeBool();
}
