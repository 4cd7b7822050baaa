/*
 * Fills a pop-up button with the titles of objects found at a key path and writes the chosen
 * object to "value". On a change, subjectChanged splits the key path into a list and a title key,
 * makes the items from getObjects and selects the one at the value's index. performAction calls
 * getObjects again and takes the object at the chosen number, so items and list must have the same
 * order, with no offset between them.
 */
#include "ZKUserInterface/Bindings/ZKPopUpButtonSelectionAssoc.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"

ZK_DESCRIBE(ZKPopUpButtonSelectionAssoc)
    .field<&ZKPopUpButtonSelectionAssoc::_shouldLoadItemsOnSubjectChanged>("_shouldLoadItemsOnSubjectChanged");

ZKString* ZKPopUpButtonSelectionAssoc::getDisplayName() { return "Selection"_zk; }

ZKList* ZKPopUpButtonSelectionAssoc::getAspects() { return ZKList::createWithObjects("value"_zk, "objects"_zk); }

ZKList* ZKPopUpButtonSelectionAssoc::getAspectKinds() { return ZKList::createWithObjects("A"_zk, "A"_zk); }

void ZKPopUpButtonSelectionAssoc::establishConnection() {
    Inherited::establishConnection();
    emptyButton();
}

void ZKPopUpButtonSelectionAssoc::emptyButton() {
    forgetObjects();
    if (ZKPopUpButton* button = getPopUpButton()) {
        button->removeAllItems();
        button->setTitle(""_zk);
    }
}

// -- The items

void ZKPopUpButtonSelectionAssoc::splitObjectsKeyPath() {
    ZKDisplayGroup* group = getDisplayGroupForAspect("objects"_zk);
    ZKString* keyPath = getKeyForAspect("objects"_zk);
    if (!group || !keyPath)
        return;
    ZKObject* object = group->getSelectedObject();
    const std::string_view path = keyPath->getCStringView();
    // Tries the beginnings of the path from the shortest on. For "album.pieces.title", "album"
    // gives no list but "album.pieces" does, which leaves "title" for the titles.
    for (size_t end = path.find('.'); end != std::string_view::npos; end = path.find('.', end + 1)) {
        ZKString* prefix = keyPath->getSubstringToIndex(static_cast<int32_t>(end));
        if (!ZKCast<ZKList>(group->getValueForKeyPathOfObject(object, prefix)))
            continue;
        setObjectsKeyPath(prefix);
        return setTitleKey(keyPath->getSubstringFromIndex(static_cast<int32_t>(end) + 1));
    }
    // No beginning gave a list, as with a path without a dot: the displayed objects are the
    // choices and the whole path is their title key.
    setObjectsKeyPath(nullptr);
    setTitleKey(keyPath);
}

ZKList* ZKPopUpButtonSelectionAssoc::getObjects() {
    ZKDisplayGroup* group = getDisplayGroupForAspect("objects"_zk);
    if (!group)
        return nullptr;
    if (!_objectsKeyPath)
        return group->getDisplayedObjects();
    return ZKCast<ZKList>(group->getValueForKeyPathOfObject(group->getSelectedObject(), _objectsKeyPath));
}

void ZKPopUpButtonSelectionAssoc::loadItems() {
    if (!_titleKey)
        splitObjectsKeyPath();
    ZKPopUpButton* button = getPopUpButton();
    if (!button || !getKeyForAspect("objects"_zk))
        return;
    button->removeAllItems();
    const ZKRef<ZKList> objects = getObjects();
    for (ZKObject* object : ZKEach<ZKObject>(objects)) {
        ZKObject* title = object->getValueForKeyPath(_titleKey);
        button->addItemWithTitle(title ? title->getObjectDescription() : ""_zk);
    }
    // An empty list counts as loaded, a missing one doesn't, so subjectChanged tries again later
    // even when it needn't reload at each change.
    _itemsLoaded = _itemsLoaded || objects;
}

void ZKPopUpButtonSelectionAssoc::subjectChanged() {
    // Another selected object may have its list at another place on the path, so while the flag is
    // set each change splits it anew. That also replaces what the setters were given.
    if (!_titleKey || _shouldLoadItemsOnSubjectChanged)
        splitObjectsKeyPath();
    if (!_itemsLoaded || _shouldLoadItemsOnSubjectChanged) {
        emptyButton();
        loadItems();
    }
    ZKPopUpButton* button = getPopUpButton();
    ZKList* objects = getObjects();
    if (!button || !objects)
        return;
    ZKObject* value = getValueForAspect("value"_zk);
    button->selectItemAtIndex(value ? objects->getIndexOfObject(value) : -1);
}

void ZKPopUpButtonSelectionAssoc::performAction(ZKAction* action) {
    const ZKRef<ZKPopUpButton> button = getPopUpButton();
    const ZKRef<ZKList> objects = isAspectBound("value"_zk) ? getObjects() : nullptr;
    if (!button || !objects || !action->getName() || !action->getName()->isEqual(getChangeActionName()))
        return Inherited::performAction(action);
    const int32_t index = button->getIntValue();
    // The list is read afresh and may have become shorter than the items; -1 means that no item is
    // chosen.
    if (index >= 0 && index < objects->getCount())
        setValueForAspect(objects->getObjectAtIndex(index), "value"_zk);
}
