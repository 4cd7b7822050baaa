/*
 * Keeps the items of a menu in order and hands on to them what concerns each. Whatever adds an
 * item here ends in insertItemAtIndex(), which gives the item a plain pointer back to its menu;
 * removal and the menu's end must clear that pointer again. Enabling and the search for an action
 * go on into submenus, while the search for a title and localizing stay with the menu's own items.
 */
#include "ZKUserInterface/Application/ZKMenu.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Application/ZKResponder.h"

ZK_DESCRIBE(ZKMenu)
    .toMany<&ZKMenu::_items>("_items", "ZKMenuItem")
    .field<&ZKMenu::_autoenablesItems>("_autoenablesItems")
    .field<&ZKMenu::_sendsActionsAsynchronously>("_sendsActionsAsynchronously")
    .field<&ZKMenu::_localizationHint>("_localizationHint")
    .field<&ZKMenu::_localizesTitle>("_localizesTitle");

// -- Items

void ZKMenu::addItem(ZKMenuItem* item) { insertItemAtIndex(item, _items.getCount()); }

void ZKMenu::insertItemAtIndex(ZKMenuItem* item, int32_t index) {
    ZKAssert(item != 0);
    _items.insert(item, index);
    item->setMenu(this);
}

ZKMenuItem* ZKMenu::addItemWithTitle(ZKString* title, ZKString* actionName) {
    return addItemWithResponder(title, actionName, nullptr, nullptr);
}

ZKMenuItem* ZKMenu::addItemWithKeyEquivalent(ZKString* title, ZKString* actionName, ZKString* keyEquivalent) {
    return addItemWithResponder(title, actionName, keyEquivalent, nullptr);
}

ZKMenuItem* ZKMenu::addItemWithResponder(ZKString* newTitle, ZKString* actionName, ZKString* keyEquivalent,
                                         ZKResponder* responder) {
    ZKAssert(newTitle != 0);
    const ZKRef<ZKMenuItem> item = ZKNew<ZKMenuItem>();
    item->setTitle(newTitle);
    item->setActionName(actionName);
    item->setKeyEquivalent(keyEquivalent);
    item->setResponder(responder);
    // From here on the list keeps the item, so the plain pointer that is answered outlives the
    // local reference.
    addItem(item);
    return item;
}

void ZKMenu::addSeparatorItem() {
    const ZKRef<ZKMenuItem> item = ZKNew<ZKMenuItem>();
    item->setIsSeparator(true);
    addItem(item);
}

void ZKMenu::removeItem(ZKMenuItem* item) {
    ZKAssert(item != 0);
    ZKAssert(_items->containsObject(item));
    // Before the removal, as the list may hold the last reference to the item.
    item->setMenu(nullptr);
    _items.remove(item);
}

void ZKMenu::removeAllItems() {
    while (!_items.isEmpty())
        removeItem(_items.getLast());
}

ZKMenuItem* ZKMenu::getItemAtIndex(int32_t index) const {
    ZKAssert(index >= 0);
    ZKAssert(index < _items->getCount());
    return _items[index];
}

// Compares the titles as they are now, localized or not. Of two with the same title the first is
// found.
ZKMenuItem* ZKMenu::getItemWithTitle(ZKString* title) const {
    for (ZKMenuItem* item : _items)
        if (item->getTitle() && item->getTitle()->isEqual(title))
            return item;
    return nullptr;
}

ZKMenuItem* ZKMenu::getItemWithActionName(ZKString* name) const {
    // From the last item to the first, each before its own submenu. If the first item and one in
    // the last item's submenu send the same action, the one in the submenu is found.
    for (int32_t index = _items.getCount(); index-- > 0;) {
        ZKMenuItem* item = _items[index];
        if (item->getActionName() && item->getActionName()->isEqual(name))
            return item;
        if (ZKMenuItem* found = item->hasSubmenu() ? item->getSubmenu()->getItemWithActionName(name) : nullptr)
            return found;
    }
    return nullptr;
}

bool ZKMenu::hasSubmenus() const {
    for (ZKMenuItem* item : _items)
        if (item->hasSubmenu())
            return true;
    return false;
}

void ZKMenu::update() {
    // Without automatic enabling the count is 0 and nothing is touched. A submenu goes by its own
    // setting, as its item only calls the submenu's update().
    for (int32_t index = _autoenablesItems ? _items.getCount() : 0; index-- > 0;)
        _items[index]->update();
}

void ZKMenu::localize(ZKLocale* locale, ZKString* table) {
    // The menu's hint goes before the table that was passed; an item's own hint goes before both.
    for (ZKMenuItem* item : _items)
        item->localize(locale, _localizationHint ? _localizationHint.get() : table);
}

// -- Every object's

void ZKMenu::releaseObjects() {
    // Items can outlive the menu, and their pointer to it would then lead nowhere. One that was
    // put into another menu since then points there and is left alone.
    for (ZKMenuItem* item : _items)
        if (item->getMenu() == this)
            item->setMenu(nullptr);
    Inherited::releaseObjects();
}

void ZKMenu::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->encodeObject(_items);
    coder->encodeBool(_autoenablesItems);
    coder->encodeBool(_isMenuBar);
}

// Reads in the order in which encodeWithCoder() writes. The list is taken over whole, without
// setMenu(): the items read their menu themselves.
void ZKMenu::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    _items = coder->decodeObjectOfKind<ZKList>();
    _autoenablesItems = coder->decodeBool();
    _isMenuBar = coder->decodeBool();
}
