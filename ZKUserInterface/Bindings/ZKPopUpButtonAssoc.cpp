/*
 * Keeps a pop-up button and a bound value in step. Changes in the model arrive in subjectChanged,
 * which brings the button up to date through showChosenItem and enables it by the answer. The
 * user's choice arrives in performAction, which turns the chosen item into a value and writes it
 * to the bound aspect. Where objects are bound, showObjects makes the items and _cachedObjects
 * together; both directions translate between item number and object by that list and the offset
 * of the empty item, so the two must not change apart.
 */
#include "ZKUserInterface/Bindings/ZKPopUpButtonAssoc.h"

#include "ZKFoundation/Runtime/ZKClassActions.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Views/ZKRootView.h"

ZK_DESCRIBE(ZKPopUpButtonAssoc);
ZK_ACTIONS(ZKPopUpButtonAssoc, "popUpButtonChanged");

ZKPopUpButton* ZKPopUpButtonAssoc::getPopUpButton() const { return ZKCast<ZKPopUpButton>(getObject()); }

ZKString* ZKPopUpButtonAssoc::getChangeActionName() { return "popUpButtonChanged"_zk; }

ZKString* ZKPopUpButtonAssoc::getEmptyItemTitle() { return " "_zk; }

ZKString* ZKPopUpButtonAssoc::getDisplayName() { return "PopUpButton"_zk; }

bool ZKPopUpButtonAssoc::canBindObject(ZKObject* object) { return ZKCast<ZKPopUpButton>(object); }

ZKList* ZKPopUpButtonAssoc::getAspects() { return ZKList::createWithObjects("value"_zk, "objects"_zk, "titles"_zk); }

ZKList* ZKPopUpButtonAssoc::getAspectKinds() { return ZKList::createWithObjects("A"_zk, "A"_zk, "A"_zk); }

void ZKPopUpButtonAssoc::establishConnection() {
    if (ZKPopUpButton* button = getPopUpButton()) {
        button->setResponder(this);
        button->setActionName(getChangeActionName());
    }
    Inherited::establishConnection();
}

void ZKPopUpButtonAssoc::breakConnection() {
    const ZKRef<ZKPopUpButtonAssoc> self = this; // the button may hold the last reference
    Inherited::breakConnection();
    if (ZKPopUpButton* button = getPopUpButton()) {
        button->setResponder(nullptr);
        button->setActionName(nullptr);
    }
}

// -- From the model to the button

void ZKPopUpButtonAssoc::subjectChanged() {
    const ZKRef<ZKPopUpButton> button = getPopUpButton();
    // Filling the button and reading the model can set off another change. The flag makes such a
    // nested call return at once, before it can rebuild the items that the outer call is working
    // on.
    if (!button || _isUpdating)
        return;
    _isUpdating = true;
    const ZKScopeExit end([this] { _isUpdating = false; });
    button->setIsEnabled(showChosenItem(button));
}

// Answers whether the user can choose another one.
bool ZKPopUpButtonAssoc::showChosenItem(ZKPopUpButton* button) {
    ZKString* aspect = isAspectBound("titles"_zk) ? "titles"_zk : "value"_zk;
    ZKDisplayGroup* group = getDisplayGroupForAspect(aspect);
    ZKList* selectedObjects = group ? group->getSelectedObjects() : nullptr;
    const bool hasSelection = selectedObjects && selectedObjects->getCount() > 0;
    ZKString* key = getKeyForAspect(aspect);
    // Without a group, a key or a class description there is nothing to read, so the items stay as
    // they are and only the enabling follows the selection.
    if (!group || !key || !group->getObjectClassDescription())
        return hasSelection;
    const bool isEditable = isAspectEditable(aspect);
    // The items are rebuilt at each change, since other objects may be on offer now or have other
    // titles.
    if (aspect->isEqual("value"_zk) && isAspectBound("objects"_zk)) {
        showObjects(button);
        return hasSelection && isEditable;
    }
    ZKObject* value = group->getValueForKeyPathOfObject(group->getSelectedObject(), key);
    if (!value)
        button->selectItemAtIndex(-1); // and not what the object before had
    else if (aspect->isEqual("titles"_zk))
        button->setStringValue(value->getObjectDescription());
    else
        button->setIntValue(ZKIntFromObject(value));
    // Without a selected object there is nothing that a choice could be written to, so the button
    // is disabled.
    return hasSelection && isEditable;
}

/// What a key path such as "album.pieces.title" offers: the pieces, and the key of their titles.
struct ZKPopUpButtonAssoc::Choice {
    ZKRef<ZKList> objects;
    ZKRef<ZKString> titleKey;
};

// Without objects where the key path doesn't lead to any.
ZKPopUpButtonAssoc::Choice ZKPopUpButtonAssoc::getChoice() {
    ZKDisplayGroup* group = getDisplayGroupForAspect("objects"_zk);
    ZKString* keyPath = getKeyForAspect("objects"_zk);
    if (!keyPath)
        return {};
    ZKClassDescription* objectClass = group->getObjectClassDescription();
    // For "album.pieces.title" this is "album.pieces", the part that leads to the list.
    ZKString* listPath = objectClass ? objectClass->getKeyPathToFirstRelationship(keyPath, true) : nullptr;
    // Where no list is on the way, the displayed objects are themselves the choices, and the whole
    // key path leads to their titles.
    if (!listPath)
        return {group->getDisplayedObjects(), keyPath};
    auto* objects = ZKCast<ZKList>(group->getValueForKeyPathOfSelectedObject(listPath));
    if (!objects)
        return {};
    // The list path is the beginning of the key path, so equal lengths mean that nothing is left
    // for a title.
    if (listPath->getLength() == keyPath->getLength()) {
        ZKLog("ZKPopUpButtonAssoc::objects: no title in key path");
        return {};
    }
    // "album.pieces" has 12 characters, so the rest starts at 13, behind the dot: "title".
    return {objects, keyPath->getSubstringFromIndex(listPath->getLength() + 1)};
}

void ZKPopUpButtonAssoc::showObjects(ZKPopUpButton* button) {
    // The old list goes first: if getChoice finds nothing below, getChosenObject must not look up
    // the new items in it.
    forgetObjects();
    button->removeAllItems();
    if (includesEmptyItem())
        button->addItemWithTitle(getEmptyItemTitle());
    const Choice choice = getChoice();
    if (!choice.objects)
        return;
    // A copy, so that a later change of the model's list doesn't shift the numbers by which
    // getChosenObject finds the objects.
    _cachedObjects = ZKList::createWithList(choice.objects);
    ZKDisplayGroup* group = getDisplayGroupForAspect("value"_zk);
    for (ZKObject* object : *_cachedObjects) {
        // An object without a title still gets an item, as each position has to match the one in
        // _cachedObjects.
        ZKObject* title = group->getValueForKeyPathOfObject(object, choice.titleKey);
        button->addItemWithTitle(title ? title->getObjectDescription() : ""_zk);
    }
    selectObject(button, group->getValueForKeyPathOfSelectedObject(getKeyForAspect("value"_zk)));
}

namespace {

// Called when a value isn't among the items. The lookup goes by identity, so an object from
// another editing context isn't found even if it stands for the same record; the messages help to
// tell that case from a list that lacks the object.
void logForeignObject(ZKObject* object, ZKList* objects) {
    ZKString* description = object->getObjectDescription();
    ZKLog("ZKPopUpButtonAssoc: Object %s not in list of available objects %s.", description ? description : ""_zk,
          objects->getObjectDescription());
    ZKEditingContext* context = ZKEditingContext::getEditingContextForObject(object);
    if (!context)
        ZKLog("Object %s not registered within an editing context", description ? description : ""_zk);
    else if (objects->getCount() > 0 &&
             ZKEditingContext::getEditingContextForObject(objects->getFirstObject()) != context)
        ZKLog("Objects belong to different editing contexts.");
}

} // namespace

// With the empty item, the object at index 2 gets item 3, and null gives -1 + 1 = 0, the empty
// item itself. Without it, null gives -1, which selects nothing. A foreign object also gives -1,
// so that it doesn't pass for null.
void ZKPopUpButtonAssoc::selectObject(ZKPopUpButton* button, ZKObject* object) {
    const int32_t firstIndex = includesEmptyItem() ? 1 : 0;
    const int32_t index = object ? _cachedObjects->getIndexOfObjectIdenticalTo(object) : -1;
    if (object && index == -1) {
        button->setIntValue(-1);
        return logForeignObject(object, _cachedObjects);
    }
    button->setIntValue(index + firstIndex);
}

// -- From the button to the model

void ZKPopUpButtonAssoc::performAction(ZKAction* action) {
    const ZKRef<ZKPopUpButton> button = getPopUpButton();
    if (!button || !action->getName() || !action->getName()->isEqual(getChangeActionName()))
        return Inherited::performAction(action);
    // Read before the focus changes, because that can update the button and lose the new choice.
    // The reference keeps the value until it is written.
    const ZKRef<ZKObject> value = getChosenValue(button);
    if (ZKRootView* rootView = button->getRootView())
        rootView->resignFirstResponderOnFocusLoss(); // which writes what is being typed, and shows the old choice again
    const bool isTitle = isAspectBound("titles"_zk) && !isAspectBound("objects"_zk);
    setValueForAspect(value, isTitle ? "titles"_zk : "value"_zk);
}

ZKObject* ZKPopUpButtonAssoc::getChosenValue(ZKPopUpButton* button) {
    if (isAspectBound("objects"_zk))
        return getChosenObject(button);
    if (isAspectBound("titles"_zk))
        return button->getStringValue();
    return ZKNumber::createWithInt(button->getIntValue());
}

// The reverse of selectObject: with the empty item, item 3 gives index 2, while item 0 gives -1
// and so null, which then clears the value.
ZKObject* ZKPopUpButtonAssoc::getChosenObject(ZKPopUpButton* button) {
    const int32_t index = button->getIntValue() - (includesEmptyItem() ? 1 : 0);
    const bool isObject = _cachedObjects && index >= 0 && index < _cachedObjects->getCount();
    return isObject ? _cachedObjects->getObjectAtIndex(index) : nullptr;
}
