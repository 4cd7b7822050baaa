/*
 * Lets the user pick one item from a menu and shows the pick as the button's title or as an image.
 * The state is the menu plus _selectedIndex, and the title is derived from both, so methods that
 * change the items finish with updateTitle. popUpMenu gives the items a private action name; a
 * choice comes back through performAction, which selects the item and then sends the button's own
 * action. Setting the value in code goes through selectItemAtIndex or setStringValue and sends
 * nothing.
 */
#include "ZKUserInterface/Controls/ZKPopUpButton.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"

#include <algorithm>

ZK_DESCRIBE(ZKPopUpButton)
    .toOne<&ZKPopUpButton::_menu>("_menu", "ZKMenu")
    .field<&ZKPopUpButton::_selectedIndex>("_selectedIndex")
    .method<&ZKPopUpButton::setItemTitles>("setItemTitles");

namespace {

/// What the items of the menu send. The button takes it, and sends its own.
ZKString* getItemActionName() { return "ZKPopUpButtonAction"_zk; }

ZKRef<ZKMenu> createMenu() {
    ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    // Leaves the enabled state of the items to setItemEnabledAtIndex.
    menu->setAutoenablesItems(false);
    return menu;
}

} // namespace

ZKPopUpButton::ZKPopUpButton() {
    setControlType(ZKAppearance::PopUpButton);
    setTextAlignment(ZKGraphicsContext::AlignLeft);
}

void ZKPopUpButton::initObject() {
    Inherited::initObject();
    // There is no menu before this point or after breakResponderChain, which is why many methods
    // test for null.
    _menu = createMenu();
}

// -- Items

void ZKPopUpButton::setMenu(ZKMenu* menu) {
    ZKAssert(menu);
    // The selected index is kept when the menu changes. The title is refreshed even for the same
    // menu, whose items may have changed meanwhile.
    if (menu != _menu) {
        _menu = menu;
        for (ZKMenuItem* item : ZKEach<ZKMenuItem>(menu->getItems()))
            item->setResponder(nullptr);
    }
    updateTitle();
}

int32_t ZKPopUpButton::getNumberOfItems() const { return _menu ? _menu->getNumberOfItems() : 0; }

ZKMenuItem* ZKPopUpButton::getItemAtIndex(int32_t index) const {
    return _menu ? _menu->getItemAtIndex(index) : nullptr;
}

ZKString* ZKPopUpButton::getItemTitleAtIndex(int32_t index) const {
    // The index must be that of an item; selectItemAtIndex and updateTitle check the range before
    // they call this.
    return _menu ? _menu->getItemAtIndex(index)->getTitle() : nullptr;
}

void ZKPopUpButton::setItemEnabledAtIndex(int32_t index, bool isEnabled) {
    ZKAssert(index >= 0);
    ZKAssertNamed(index < getNumberOfItems(), "index < getItemCount()");
    _menu->getItemAtIndex(index)->setEnabled(isEnabled);
}

void ZKPopUpButton::insertItemWithTitle(ZKString* title, int32_t) {
    _menu->addItemWithTitle(title ? title : ""_zk, getItemActionName());
    updateTitle();
}

void ZKPopUpButton::removeItemAtIndex(int32_t index) {
    ZKAssert(index >= 0);
    ZKAssertNamed(index < getNumberOfItems(), "index < getItemCount()");
    // Later items move up while the selected index stays: with 2 selected, removing item 0 of four
    // makes the button show what was item 3.
    _menu->removeItem(_menu->getItemAtIndex(index));
    updateTitle();
}

// The menu that the user is looking at stays as it is.
void ZKPopUpButton::removeAllItems() {
    // An open menu is left to popUpMenu, which holds its own reference, and the button goes on
    // with a new one.
    if (!_menu || _menu->isOpen())
        _menu = createMenu();
    else
        _menu->removeAllItems();
    updateTitle();
}

void ZKPopUpButton::setItemTitles(ZKList* stringList) {
    ZKAssertNamed(stringList, "stringList != 0");
    // Held in case clearing the menu releases whatever owns the list.
    const ZKRef<ZKList> titles = stringList;
    removeAllItems();
    // The selection survives a refill. With index 2 and three new titles, updateTitle leaves the
    // title alone after the first two and takes the new one after the third.
    for (ZKString* title : ZKEach<ZKString>(titles))
        addItemWithTitle(title);
}

void ZKPopUpButton::setItemImages(ZKList* images) {
    _itemImages = images;
    setNeedsDisplay();
}

// -- The selected one

void ZKPopUpButton::selectItemAtIndex(int32_t index) {
    if (!_menu)
        return;
    if (index != _selectedIndex)
        setNeedsDisplay(); // two items may have one title, and different images
    // An index beyond the items is stored as it is, with an empty title. No action is sent, so
    // code may call this freely without notifying anyone.
    _selectedIndex = index;
    setTitle(index >= 0 && index < getNumberOfItems() ? getItemTitleAtIndex(index) : ""_zk);
}

void ZKPopUpButton::updateTitle() {
    // Every negative index becomes -1. One beyond the items leaves the title alone, since the
    // items may still be on their way.
    if (_selectedIndex < 0) {
        _selectedIndex = -1;
        setTitle(""_zk);
    } else if (_selectedIndex < getNumberOfItems() && getItemTitleAtIndex(_selectedIndex)) {
        setTitle(getItemTitleAtIndex(_selectedIndex));
    }
}

void ZKPopUpButton::setIntValue(int32_t index) {
    // One index can name an item only in a flat menu, hence no submenus.
    ZKAssertNamed(!_menu || !_menu->hasSubmenus(), "_menu->hasSubmenu() == 0");
    selectItemAtIndex(index);
}

int32_t ZKPopUpButton::getIntValue() {
    ZKAssert(_menu);
    ZKAssertNamed(!_menu->hasSubmenus(), "_menu->hasSubmenu() == 0");
    return _selectedIndex;
}

void ZKPopUpButton::setStringValue(ZKString* string) {
    Inherited::setStringValue(string);
    ZKMenuItem* item = _menu && string ? _menu->getItemWithTitle(string) : nullptr;
    // A string that matches no item still reaches Inherited, but the index becomes -1.
    _selectedIndex = item ? _menu->getIndexOfItem(item) : -1;
}

void ZKPopUpButton::setObjectValue(ZKObject* object) {
    // Null leaves the selection unchanged; it does not mean none. For that, pass the number -1.
    if (!object)
        return;
    if (object->isMemberOfClassWithName("ZKNumber"_zk))
        setIntValue(static_cast<ZKNumber*>(object)->getIntValue());
    else if (object->isMemberOfClassWithName("ZKString"_zk))
        setStringValue(static_cast<ZKString*>(object));
    else
        ZKError("Cannot set %s as an ZKPopUpButtons object value.",
                object->getObjectDescription() ? object->getObjectDescription() : ""_zk);
}

ZKObject* ZKPopUpButton::getObjectValue() { return ZKNumber::createWithInt(getIntValue()); }

// -- The menu

void ZKPopUpButton::popUpMenu() {
    if (!_menu)
        return;
    const ZKRef<ZKPopUpButton> self = this; // what is chosen may remove it
    // Held because removeAllItems, setMenu or breakResponderChain may replace _menu while this one
    // is open.
    const ZKRef<ZKMenu> menu = _menu;
    menu->setAutoenablesItems(false); // they are this button's, wherever the menu comes from
    // performAction and validateAction recognise the items by this name, so it replaces any name
    // that a menu from elsewhere brought along.
    for (ZKMenuItem* item : ZKEach<ZKMenuItem>(menu->getItems()))
        if (!item->isSeparatorItem())
            item->setActionName(getItemActionName());
    const ZKRect bounds = getBounds();
    // The menu starts at the button's origin. A button of 120 by 20 asks for a menu at least 100
    // by 20, taking the arrows to be as wide as the button is high.
    menu->popUp(convertPointToScreen({bounds.x, bounds.y}),
                {.selectedIndex = _selectedIndex,
                 .minimumSize = {bounds.width - bounds.height, bounds.height}, // without the arrows
                 .textAlignment = ZKGraphicsContext::AlignLeft,
                 .control = this});
}

bool ZKPopUpButton::validateAction(ZKString* actionName) {
    return (actionName && actionName->isEqual(getItemActionName())) || Inherited::validateAction(actionName);
}

void ZKPopUpButton::performAction(ZKAction* action) {
    if (!action->getName() || !action->getName()->isEqual(getItemActionName()))
        return ZKControl::performAction(action);
    ZKMenuItem* item = action->getMenuItem();
    // The index is looked up in the item's own menu, because _menu may have been replaced while
    // that one was open. Without an item or its menu the current index is used, and so nothing
    // happens.
    const int32_t index = item && item->getMenu() ? item->getMenu()->getIndexOfItem(item) : _selectedIndex;
    // Choosing the selected item again sends no action.
    if (index == _selectedIndex)
        return;
    // Select before sending, so that the receiver reads the new value.
    selectItemAtIndex(index);
    sendAction();
}

void ZKPopUpButton::handleEvent(ZKEvent* event) {
    if (event->getType() == ZKEvent::MouseDown && event->getMouseButton() == ZKEvent::LeftButton) {
        if (!getIsEnabled())
            return;
        if (canBecomeKeyView())
            makeKeyView();
        popUpMenu();
    } else if (event->getType() == ZKEvent::KeyDown) {
        // The bitwise test binds tighter than the logical one, so this reads as an arrow key on an
        // enabled button. Of the other keys, tab alone goes on to Inherited; the rest end here.
        if (event->getKeyFlags() & (ZKEvent::UpKey | ZKEvent::DownKey) && getIsEnabled())
            popUpMenu();
        else if (event->getKeySequence() && event->getKeySequence()->isEqual("\t"_zk))
            Inherited::handleEvent(event);
    }
}

// -- Drawing

void ZKPopUpButton::drawRect(ZKRect) {
    // Without a border the title is drawn even if there are item images.
    if (!getIsBordered())
        return drawPlainTitle();
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const ZKRef<ZKAppearance> appearance = getAppearance();
    appearance->drawControl(context, ZKAppearance::PopUpButton, getBounds(), getBorderStyle(), 0, getIsEnabled(),
                            getIsPressed(), isFocused());
    // Having a list of images is enough to suppress the title, even when it has none for the
    // selected index.
    if (_itemImages)
        drawItemImage();
    else
        appearance->drawTitle(context, ZKAppearance::PopUpButton, getBounds(),
                              getCroppedTitle(ZKAppearance::PopUpButton), getFont(), getTextAlignment(), getIsEnabled(),
                              getIsPressed(), isFocused());
}

void ZKPopUpButton::drawItemImage() {
    if (_selectedIndex < 0 || _selectedIndex >= _itemImages->getCount())
        return;
    auto* image = ZKCast<ZKImage>(_itemImages->getObjectAtIndex(_selectedIndex));
    const ZKRect content = getAppearance()->getContentRect(ZKAppearance::PopUpButton, getBounds());
    // Centred vertically and then one unit further: content at y 2 and 18 high with an image 12
    // high gives 2 + 3 + 1 = 6.
    if (image)
        image->drawAtPoint({content.x, content.y + (content.height - image->getSize().height) / 2 + 1});
}

void ZKPopUpButton::drawPlainTitle() {
    constexpr float gap = 5;
    constexpr float arrowSize = 3;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const ZKRef<ZKAppearance> appearance = getAppearance();
    ZKFont* font = appearance->getSystemFont();
    const ZKRect bounds = getBounds();
    context->setColor(appearance->getBlackColor());
    context->setFont(font);
    context->drawStringInRect(getTitle(), bounds, ZKGraphicsContext::AlignLeft);
    // The arrows follow the text, not the right edge: bounds at x 0 and a title 40 wide put them
    // at 45.
    const float x = bounds.x + font->getStringWidth(getTitle()).width + gap;
    const float middle = bounds.y + bounds.height / 2;
    appearance->drawDirectionTriangle(context, ZKAppearance::Up, x, middle - 1, arrowSize);
    appearance->drawDirectionTriangle(context, ZKAppearance::Down, x, middle + 1, arrowSize);
}

ZKSize ZKPopUpButton::getFittingSize() {
    ZKSize size;
    // Width and height are maximised separately, so the button has room for whichever item is
    // selected. Items of 60 by 14 and 80 by 12 give 90 by 17.
    for (ZKMenuItem* item : ZKEach<ZKMenuItem>(_menu ? _menu->getItems() : nullptr)) {
        const ZKSize itemSize = getAppearance()->getMenuItemSize(item->getShownTitle(), getDrawingFont(), false);
        size.width = std::max(size.width, itemSize.width + 10);
        size.height = std::max(size.height, itemSize.height + 3);
    }
    return size;
}

ZKSize ZKPopUpButton::getContentSize() {
    if (getIsBordered())
        return getFittingSize();
    // Without a border the size follows the current title and so changes with the selection.
    const ZKSize title = getDrawingFont()->getStringWidth(getTitle());
    return {title.width + 10, title.height};
}

// -- Every object's

void ZKPopUpButton::applyToSubviews(ZKLocale* locale, ZKString* table) {
    if (_menu)
        _menu->localize(locale, getLocalizationTable(table));
    Inherited::applyToSubviews(locale, table);
}

void ZKPopUpButton::breakResponderChain() {
    _menu = nullptr;
    Inherited::breakResponderChain();
}

void ZKPopUpButton::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->encodeObject(_menu);
}

void ZKPopUpButton::initWithCoder(ZKCoder* coder) {
    // Reads in the order in which encodeWithCoder writes: the inherited part, then the menu.
    Inherited::initWithCoder(coder);
    _menu = coder->decodeObjectOfKind<ZKMenu>();
}
