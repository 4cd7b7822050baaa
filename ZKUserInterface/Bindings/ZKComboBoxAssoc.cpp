/*
 * Fills a combo box with items and keeps its choice in step with the model. subjectChanged() loads
 * the items from the first usable source, then shows the bound value in the way the combo box's
 * mode asks for. When the user chooses, the combo box sends the action set by
 * establishConnection(), and performAction() writes the choice back by the same mode. Items carry
 * the model's object as identifier, which is how a value finds its item and an item its value.
 */
#include "ZKUserInterface/Bindings/ZKComboBoxAssoc.h"

#include "ZKFoundation/Collections/ZKEquality.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Controls/ZKComboBox.h"

ZK_DESCRIBE(ZKComboBoxAssoc)
    .field<&ZKComboBoxAssoc::_shouldResetComboBoxOnSubjectChanged>("_shouldResetComboBoxOnSubjectChanged");

namespace {

// Used both to set the action and to recognize it in performAction(), so the two can't differ.
ZKString* actionName() { return "ZKComboBoxAssocAction"_zk; }

// Null, and an object without a description, give an empty text, so an item has a title in any
// case.
ZKString* getTextOf(ZKObject* value) {
    ZKString* text = value ? value->getObjectDescription() : nullptr;
    return text ? text : ""_zk;
}

} // namespace

ZKComboBox* ZKComboBoxAssoc::getComboBox() const { return ZKCast<ZKComboBox>(getObject()); }

ZKString* ZKComboBoxAssoc::getDisplayName() { return "ZKComboBox"_zk; }

bool ZKComboBoxAssoc::canBindObject(ZKObject* object) { return ZKCast<ZKComboBox>(object); }

ZKList* ZKComboBoxAssoc::getAspects() {
    return ZKList::createWithObjects("globalIDs"_zk, "unselectableTitle"_zk, "title"_zk, "titles"_zk, "objects"_zk,
                                     "value"_zk, "values"_zk, "enabled"_zk);
}

ZKList* ZKComboBoxAssoc::getAspectKinds() {
    // One kind for each aspect, in the order of getAspects(): the fourth, "1M", belongs to
    // "titles". A change to one list needs the same change in the other.
    return ZKList::createWithObjects("1M"_zk, "A"_zk, "A"_zk, "1M"_zk, "1M"_zk, "A"_zk, "1M"_zk, "A"_zk);
}

void ZKComboBoxAssoc::establishConnection() {
    ZKComboBox* comboBox = getComboBox();
    // The combo box is hooked only if a choice has somewhere to go. With nothing but "titles"
    // bound, say, its own responder and action stay.
    if (comboBox && (isAspectBound("value"_zk) || isAspectBound("values"_zk) || isAspectBound("globalIDs"_zk))) {
        comboBox->setResponder(this);
        comboBox->setActionName(actionName());
    }
    Inherited::establishConnection();
}

void ZKComboBoxAssoc::breakConnection() {
    const ZKRef<ZKComboBoxAssoc> self = this; // the combo box may hold the last reference
    Inherited::breakConnection();
    if (ZKComboBox* comboBox = getComboBox()) {
        comboBox->setResponder(nullptr);
        comboBox->setActionName(nullptr);
    }
}

// -- Items

void ZKComboBoxAssoc::loadItems() {
    // Set before the checks, so a combo box that keeps its own items is not asked again at each
    // change unless _shouldResetComboBoxOnSubjectChanged is set.
    _hasLoadedItems = true;
    ZKComboBox* comboBox = getComboBox();
    // In this mode the value is an index into the items that the combo box already has, so they
    // must not be removed.
    if (!comboBox || comboBox->getMode() == ZKComboBox::SingleChoice)
        return;
    comboBox->removeAllItems();
    // One source only, in this order: objects, titles, then what the class allows for the value.
    // Objects whose class is not known fall through to the next.
    if (getKeyForAspect("objects"_zk) && getDisplayGroupForAspect("objects"_zk)->getObjectClassDescription())
        addObjects();
    else if (isAspectBound("titles"_zk))
        addTitles();
    else if (getKeyForAspect("value"_zk))
        addPotentialValues();
}

void ZKComboBoxAssoc::addItem(ZKObject* title, ZKObject* object) {
    const ZKRef<ZKComboBoxItem> item = ZKComboBoxItem::itemWithTitle(getTextOf(title));
    // The identifier is what showValue() searches for and writeValue() hands to the model; the
    // title is only shown.
    item->setIdentifier(object);
    getComboBox()->addItem(item);
}

// "pieces.title" offers the pieces of the selected object by their titles, "title" the displayed objects.
void ZKComboBoxAssoc::addObjects() {
    ZKDisplayGroup* group = getDisplayGroupForAspect("objects"_zk);
    ZKString* keyPath = getKeyForAspect("objects"_zk);
    ZKClassDescription* objectClass = group->getObjectClassDescription();
    // The path has to end in an attribute, as its last part supplies the title. A path that ends
    // in a relationship adds no items.
    if (!ZKCast<ZKAttribute>(objectClass->getLastPropertyForKeyPath(keyPath)))
        return;
    ZKList* objects = group->getDisplayedObjects();
    ZKString* titlePath = keyPath;
    if (ZKString* listPath = objectClass->getKeyPathToFirstRelationship(keyPath, true)) {
        // For "pieces.title" the list path is "pieces", 6 characters, so the rest from index 7 is
        // "title"; the one added skips the dot.
        titlePath = keyPath->getSubstringFromIndex(listPath->getLength() + 1);
        ZKClassDescription* listClass = objectClass->getDestinationClassDescriptionForKeyPath(listPath);
        // A second list within the path would give an item several titles, so it is refused.
        if (listClass && listClass->keyPathContainsToManyRelationship(titlePath))
            ZKRaiseException("ZKInternalInconsistencyException",
                             "multiple toMany relationships in keypath:%s for 'objects' aspect of ZKComboBoxAssoc",
                             keyPath);
        objects = ZKCast<ZKList>(group->getValueForKeyPathOfSelectedObject(listPath));
    }
    for (ZKObject* object : ZKEach<ZKObject>(objects))
        addItem(group->getValueForKeyPathOfObject(object, titlePath), object);
}

void ZKComboBoxAssoc::addTitles() {
    ZKDisplayGroup* group = getDisplayGroupForAspect("titles"_zk);
    ZKString* key = getKeyForAspect("titles"_zk);
    // Without a key the displayed objects are themselves both titles and identifiers.
    if (!key) {
        for (ZKObject* object : ZKEach<ZKObject>(group->getDisplayedObjects()))
            addItem(object, object);
        return;
    }
    ZKString* excludedKey = getKeyForAspect("unselectableTitle"_zk);
    ZKDisplayGroup* excludedGroup = excludedKey ? getDisplayGroupForAspect("unselectableTitle"_zk) : nullptr;
    const ZKRef<ZKObject> excludedTitle =
        excludedGroup ? excludedGroup->getValueForKeyPathOfObject(excludedGroup->getObject(), excludedKey) : nullptr;
    for (ZKObject* title : ZKEach<ZKObject>(ZKCast<ZKList>(group->getValueForKeyPathOfSelectedObject(key))))
        if (!excludedTitle || !title->isEqual(excludedTitle))
            addItem(title, title);
}

// What the class says that the key may have.
void ZKComboBoxAssoc::addPotentialValues() {
    ZKDisplayGroup* group = getDisplayGroupForAspect("value"_zk);
    ZKClassDescription* objectClass = group->getObjectClassDescription();
    ZKString* key = getKeyForAspect("value"_zk);
    if (!objectClass)
        return;
    // Null when the class names no list of values for the key, which lets a relationship fetch its
    // objects below.
    auto* values = ZKCast<ZKList>(objectClass->getPotentialValuesForKey(key));
    ZKString* titleKey = getKeyForAspect("title"_zk);
    if (!titleKey) {
        for (ZKObject* value : ZKEach<ZKObject>(values))
            addItem(value, value);
        return;
    }
    ZKClassDescription* valueClass = objectClass->getDestinationClassDescriptionForKey(key);
    // Only a relationship with a known destination class can be fetched, and only if the group has
    // a provider. Values named by the class have precedence.
    if (!values && valueClass && objectClass->getRelationshipForKey(key) && group->getObjectProvider())
        values = group->getObjectProvider()->fetchObjects(valueClass->getClassname(), nullptr, nullptr);
    // The title key may be written from the group's object or from the value. With the value bound
    // to "piece", both "piece.title" and "title" end up as "title", since the prefix "piece." is
    // cut off.
    ZKString* prefix = ZKString::createWithFormat("%@.", key);
    if (titleKey->hasPrefix(prefix))
        titleKey = titleKey->getSubstringFromIndex(prefix->getLength());
    for (ZKObject* value : ZKEach<ZKObject>(values))
        addItem(value->getValueForKey(titleKey), value);
}

// -- From the model to the combo box

void ZKComboBoxAssoc::subjectChanged() {
    const ZKRef<ZKComboBox> comboBox = getComboBox();
    if (!comboBox)
        return;
    // Items are normally loaded once, at the first change, and again at every change only if the
    // flag asks for it.
    if (!_hasLoadedItems || _shouldResetComboBoxOnSubjectChanged)
        loadItems();
    const bool isEditable = isSelectionEditable();
    // showValue() stands first because it also updates the choice; behind a false isEditable it
    // would be skipped and the old choice would remain.
    comboBox->setEditable(showValue(comboBox) && isEditable);
    comboBox->setNeedsDisplay();
}

bool ZKComboBoxAssoc::isSelectionEditable() {
    // Once bound, "enabled" decides alone, and a null value means no.
    if (isAspectBound("enabled"_zk))
        return getValueForAspect("enabled"_zk) && isAspectTrue("enabled"_zk);
    // Otherwise something has to be selected in the group of "value", or else of "values". With
    // neither bound there is nothing to wait for, and the answer is yes.
    ZKDisplayGroup* group = getDisplayGroupForAspect("value"_zk);
    if (!group)
        group = getDisplayGroupForAspect("values"_zk);
    ZKList* selectedObjects = group ? group->getSelectedObjects() : nullptr;
    return !group || (selectedObjects && selectedObjects->getCount() > 0);
}

// Answers whether the user can choose another one.
bool ZKComboBoxAssoc::showValue(ZKComboBox* comboBox) {
    switch (comboBox->getMode()) {
    case ZKComboBox::FreeText: showText(comboBox); return true;
    case ZKComboBox::SingleChoice: {
        ZKObject* value = getValueForAspect("value"_zk);
        // Null becomes -1, which is outside the range. With 3 items, 0 to 2 choose one, and any
        // other number clears the choice.
        const int32_t index = value ? ZKIntFromObject(value) : -1;
        if (index >= 0 && index < comboBox->getItems()->getCount())
            comboBox->selectItemAtIndex(index);
        else
            comboBox->selectItem(nullptr);
        return isAspectEditable("value"_zk);
    }
    case ZKComboBox::CompletedChoice:
        if (ZKObject* value = getValueForAspect("value"_zk))
            comboBox->selectItemWithIdentifier(value);
        else
            comboBox->selectItem(nullptr);
        return isAspectEditable("value"_zk);
    default: break;
    }
    // The remaining modes can have several items chosen, by the objects themselves or by their
    // global IDs; "values" has precedence.
    if (isAspectBound("values"_zk)) {
        comboBox->selectItemsWithIdentifiers(ZKCast<ZKList>(getValueForAspect("values"_zk)));
        return isAspectEditable("values"_zk);
    }
    // Without a binding the list is null, which clears the choice and leaves the combo box
    // editable.
    selectGlobalIDs(comboBox, ZKCast<ZKList>(getValueForAspect("globalIDs"_zk)));
    return !isAspectBound("globalIDs"_zk) || isAspectEditable("globalIDs"_zk);
}

void ZKComboBoxAssoc::showText(ZKComboBox* comboBox) {
    ZKObject* value = getValueForAspect("value"_zk);
    if (!value || ZKCast<ZKString>(value)) {
        // A value that fits ends the matter, so the same wrong value is reported again if it comes
        // back later.
        _refusedValue = nullptr;
        return comboBox->setStringValue(value ? static_cast<ZKString*>(value) : ""_zk);
    }
    if (ZKObjectsAreEqual(value, _refusedValue))
        return; // the user knows it already
    // Kept before the panel is shown, so a further change with an equal value returns above
    // instead of opening a second panel.
    _refusedValue = value;
    ZKString* objectsKey = getKeyForAspect("objects"_zk);
    ZKString* message =
        objectsKey
            ? ZKString::createWithFormat("typemismatch on setting value by comboboxassociation with objects key '%@'",
                                         objectsKey)
            : ZKString::createWithFormat("typemismatch on setting value by comboboxassociation with value key '%@'",
                                         getKeyForAspect("value"_zk));
    if (ZKApplication* application = ZKApplication::getApplication())
        application->runAlertPanel(nullptr, message, "OK"_zk);
}

void ZKComboBoxAssoc::selectGlobalIDs(ZKComboBox* comboBox, ZKList* globalIDs) {
    const ZKRef<ZKList> items = ZKNew<ZKList>();
    for (auto* item : ZKEach<ZKComboBoxItem>(comboBox->getItems())) {
        // Items without an identifier, or whose object has no global ID, can't be matched and stay
        // unchosen.
        ZKObject* globalID = item->getIdentifier() ? item->getIdentifier()->getGlobalID() : nullptr;
        if (globalID && globalIDs && globalIDs->containsObject(globalID))
            items->addObject(item);
    }
    comboBox->selectItems(items);
}

// -- From the combo box to the model

void ZKComboBoxAssoc::performAction(ZKAction* action) {
    const ZKRef<ZKComboBox> comboBox = getComboBox();
    // Only the action set by establishConnection() is handled here; others go on to the responder.
    if (!action->getName() || !action->getName()->isEqual(actionName()))
        return Inherited::performAction(action);
    if (comboBox)
        writeValue(comboBox);
}

void ZKComboBoxAssoc::writeValue(ZKComboBox* comboBox) {
    switch (comboBox->getMode()) {
    case ZKComboBox::FreeText: return setValueForAspect(comboBox->getStringValue(), "value"_zk);
    case ZKComboBox::SingleChoice:
        // With no item chosen nothing is written, so the model keeps its index.
        if (comboBox->getSelectedItem())
            setValueForAspect(ZKNumber::createWithInt(comboBox->getIndexOfSelectedItem()), "value"_zk);
        return;
    case ZKComboBox::CompletedChoice: return setValueForAspect(comboBox->getSelectedItemIdentifier(), "value"_zk);
    default: writeSelectedObjects(comboBox);
    }
}

void ZKComboBoxAssoc::writeSelectedObjects(ZKComboBox* comboBox) {
    ZKList* objects = comboBox->getSelectedItemIdentifiers();
    // The model gets a new list rather than the one that the combo box returned.
    if (isAspectBound("values"_zk))
        return setValueForAspect(ZKList::createWithList(objects), "values"_zk);
    if (!objects || !isAspectBound("globalIDs"_zk))
        return;
    const ZKRef<ZKList> globalIDs = ZKNew<ZKList>();
    for (ZKObject* object : *objects)
        if (ZKObject* globalID = object->getGlobalID())
            globalIDs->addObject(globalID);
    setValueForAspect(globalIDs, "globalIDs"_zk);
}
