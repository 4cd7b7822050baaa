// How associations read, write and check the values of a display group's objects, and call their methods.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"

#include <string>

namespace {

// The object that a key path ends at, and its key there.
struct Target {
    ZKObject* object;
    ZKString* key;

    // For "address.city.name" the object is the value at "address.city" and the key is "name".
    // Without a point the object is the start itself, and likewise for ".name", where the point is
    // at 0. The object is null when the path before the last point leads to null, so callers test
    // it.
    Target(ZKObject* start, ZKString* keyPath) {
        const size_t lastPoint = keyPath->getCStringView().rfind('.');
        if (lastPoint == std::string_view::npos) {
            object = start;
            key = keyPath;
            return;
        }
        const auto length = static_cast<int32_t>(lastPoint);
        object = length == 0 ? start : start->getValueForKeyPath(keyPath->getSubstringToIndex(length));
        key = keyPath->getSubstringFromIndex(length + 1);
    }
};

} // namespace

// -- Reading

ZKObject* ZKDisplayGroup::getValueForKeyPathOfObject(ZKObject* object, ZKString* keyPath) {
    // Lets getValueForKeyPathAtIndex pass on the null that it gets for an index that is not
    // displayed.
    if (!object)
        return nullptr;
    ZKAssertNamed(keyPath, "string");
    ZKDisplayGroupDelegate* delegate = getDelegate();
    // Null from the delegate means that the object's own value counts, so it cannot answer that a
    // value is null.
    ZKObject* value = delegate ? delegate->displayGroupValueForKeyPathOfObject(this, object, keyPath) : nullptr;
    return value ? value : object->getValueForKeyPath(keyPath);
}

ZKObject* ZKDisplayGroup::getValueForKeyPathAtIndex(ZKString* keyPath, int32_t index) {
    return getValueForKeyPathOfObject(getDisplayedObjectAtIndex(index), keyPath);
}

ZKObject* ZKDisplayGroup::getValueForKeyPathOfSelectedObject(ZKString* keyPath) {
    // When none or several objects are selected the index is -1, and the value is null.
    return getValueForKeyPathAtIndex(keyPath, getSelectionIndex());
}

// Goes through the selected objects while commonValue holds what all so far have shared. For 5, 5,
// 7 it is 5, 5 and then null. Once null it stays null, also when the first object has no value.
ZKObject* ZKDisplayGroup::getValueForKeyPathOfSelection(ZKString* keyPath) {
    const ZKRef<ZKList> values = ZKNew<ZKList>();
    ZKRef<ZKObject> commonValue;
    bool isFirst = true;
    for (int32_t index : getSelectionIndices()) {
        ZKObject* value = getValueForKeyPathAtIndex(keyPath, index);
        // Values that are null are left out, so the list can be shorter than the selection and its
        // places need not match those of the objects.
        if (value)
            values->addObject(value);
        if (isFirst)
            commonValue = value;
        else if (!value || (commonValue && !commonValue->isEqual(value)))
            commonValue = nullptr;
        isFirst = false;
    }
    ZKDisplayGroupDelegate* delegate = getDelegate();
    if (!delegate)
        return commonValue.autorelease();
    // The delegate gets the common value as well, and its answer is final, null included.
    return delegate->displayGroupValueForKeyPathOfSelection(this, _selectedObjects, keyPath, values,
                                                            commonValue.autorelease());
}

// -- Writing

bool ZKDisplayGroup::areEqualValues(ZKObject* value, ZKObject* otherValue) {
    // Two nulls are equal, and null equals nothing else.
    if (!value || !otherValue)
        return value == otherValue;
    // Asked in both directions, as objects of different classes may not agree about whether they
    // are equal.
    return value->isEqual(otherValue) && otherValue->isEqual(value);
}

void ZKDisplayGroup::setValueForKeyPathOfObject(ZKObject* value, ZKObject* object, ZKString* keyPath) {
    ZKAssert(object);
    ZKAssertNamed(keyPath, "string");
    // The group and the object are held until the end, since writing the value or calling the
    // delegate may release the last other reference to them.
    const ZKRef<ZKObject> self = this;
    const ZKRef<ZKObject> keptObject = object;
    ZKDisplayGroupDelegate* delegate = getDelegate();
    // On true the delegate has written the value itself, and neither the comparison nor the
    // object's setter runs.
    if (!delegate || !delegate->displayGroupSetValueForKeyPathOfObject(this, object, keyPath, value)) {
        const Target target(object, keyPath);
        if (target.object) {
            // An equal value ends the method: nothing is written or redisplayed, and the delegate
            // is not told.
            if (areEqualValues(target.object->getValueForKey(target.key), value))
                return;
            target.object->setValueForKey(value, target.key);
        }
    }
    if (!_editingContext) // which tells of all its changes
        redisplayForKeyPath(keyPath);
    // Asked for again, because the setter and the redisplay may have changed the delegate.
    if ((delegate = getDelegate()))
        delegate->displayGroupDidSetValueForKeyPathOfObject(this, object, keyPath, value);
}

void ZKDisplayGroup::setValueForKeyPathAtIndex(ZKObject* value, ZKString* keyPath, int32_t index) {
    // An index that is not displayed, such as -1 without a single selection, is passed over here,
    // before the assertion in setValueForKeyPathOfObject.
    if (ZKObject* object = getDisplayedObjectAtIndex(index))
        setValueForKeyPathOfObject(value, object, keyPath);
}

void ZKDisplayGroup::setValueForKeyPathOfSelectedObject(ZKObject* value, ZKString* keyPath) {
    setValueForKeyPathAtIndex(value, keyPath, getSelectionIndex());
}

// The objects are found first: a change may filter or sort them anew.
void ZKDisplayGroup::setValueForKeyPathOfSelection(ZKObject* value, ZKString* keyPath) {
    // The references also keep each object alive while those before it are written, which may
    // remove it from the group.
    std::vector<ZKRef<ZKObject>> objects;
    for (int32_t index : getSelectionIndices())
        objects.emplace_back(getDisplayedObjectAtIndex(index));
    for (const ZKRef<ZKObject>& object : objects)
        if (object)
            setValueForKeyPathOfObject(value, object, keyPath);
}

// -- Checking

bool ZKDisplayGroup::validateValueForKeyOfObject(ZKObject* value, ZKObject* object, ZKString* key,
                                                 ZKDictionary** errorInfo) {
    ZKAssert(object);
    ZKDisplayGroupDelegate* delegate = getDelegate();
    // Both have to accept the value. If the delegate refuses, the object is not asked, and
    // errorInfo is left as the delegate filled it.
    if (delegate && !delegate->displayGroupValidateValue(this, object, key, value, errorInfo))
        return false;
    return object->validateValueForKey(value, key, errorInfo);
}

bool ZKDisplayGroup::validateValueForKeyOfSelectedObject(ZKObject* value, ZKString* key, ZKDictionary** errorInfo) {
    ZKObject* object = getDisplayedObjectAtIndex(getSelectionIndex());
    // Without exactly one selected object there is nothing that could refuse the value, so it
    // passes.
    return !object || validateValueForKeyOfObject(value, object, key, errorInfo);
}

bool ZKDisplayGroup::isKeyPathEditableForObject(ZKObject* object, ZKString* keyPath) {
    ZKDisplayGroupDelegate* delegate = getDelegate();
    // The delegate can only forbid. Its true still leaves the decision to the editing context.
    if (delegate && !delegate->displayGroupShouldEditKeyPathOfObject(this, object, keyPath))
        return false;
    // The group's own context is asked about the object at the end of the path and its last key.
    // If the path leads to null, there is nothing to write to and the answer is false.
    if (_editingContext) {
        const Target target(object, keyPath);
        return target.object && _editingContext->canSetValueForKey(target.object, target.key);
    }
    // Otherwise the object's own context is asked, with the whole key path. An object without a
    // context can be edited.
    ZKEditingContext* context = object->getEditingContext();
    return !context || context->canSetValueForKey(object, keyPath);
}

bool ZKDisplayGroup::isKeyPathEditableAtIndex(ZKString* keyPath, int32_t index) {
    ZKObject* object = getDisplayedObjectAtIndex(index);
    // True for an index that is not displayed, and so also when none or several objects are
    // selected.
    return !object || isKeyPathEditableForObject(object, keyPath);
}

bool ZKDisplayGroup::isKeyPathEditableForSelectedObject(ZKString* keyPath) {
    return isKeyPathEditableAtIndex(keyPath, getSelectionIndex());
}

// -- Colours of cells

ZKObject* ZKDisplayGroup::getAttributeForKeyOfObject(ZKObject* object, ZKString* key, bool isBackgroundColor) {
    if (!object)
        return nullptr;
    ZKDisplayGroupDelegate* delegate = getDelegate();
    // As with values, null from the delegate leaves the choice to the object.
    ZKObject* attribute =
        delegate ? delegate->displayGroupAttributeForKeyOfObject(this, object, key, isBackgroundColor) : nullptr;
    return attribute ? attribute : object->getDisplayColorForKey(key, isBackgroundColor);
}

ZKObject* ZKDisplayGroup::getAttributeForKeyAtIndex(ZKString* key, int32_t index, bool isBackgroundColor) {
    return getAttributeForKeyOfObject(getDisplayedObjectAtIndex(index), key, isBackgroundColor);
}

// -- Methods

ZKList* ZKDisplayGroup::getObjectsAtIndexForKey(ZKString* key, int32_t index) {
    // The list holds the object itself and, if the key names a relationship of its class, the
    // objects it leads to. A department with three employees gives four objects for "employees"; a
    // null key or one that is no relationship gives the department alone. It is empty for an index
    // that is not displayed.
    const ZKRef<ZKList> objects = ZKNew<ZKList>();
    ZKObject* object = getDisplayedObjectAtIndex(index);
    if (object)
        objects->addObject(object);
    if (object && key && _objectClassDescripton && _objectClassDescripton->getRelationshipForKey(key)) {
        ZKObject* destination = object->getValueForKey(key);
        if (auto* destinations = ZKCast<ZKList>(destination))
            objects->addObjectsFromList(destinations);
        else if (destination)
            objects->addObjectIfAbsent(destination);
    }
    return ZKRef<ZKList>(objects).autorelease();
}

bool ZKDisplayGroup::canPerformSelectorOnObject(ZKObject* object, ZKString* methodName) {
    ZKDisplayGroupDelegate* delegate = getDelegate();
    // The delegate is asked first and can forbid the call. After that only the group's own editing
    // context has a say, and without one the call is allowed.
    if (delegate && !delegate->displayGroupShouldPerformSelectorOnObject(this, object, methodName))
        return false;
    return !_editingContext || _editingContext->canPerformSelector(object, methodName);
}

bool ZKDisplayGroup::canPerformSelectorAtIndex(ZKString* methodName, ZKString* key, int32_t index) {
    // One object that refuses is enough for false. An empty list gives true, so the callers below
    // check for a missing selection themselves.
    for (ZKObject* object : *getObjectsAtIndexForKey(key, index))
        if (!canPerformSelectorOnObject(object, methodName))
            return false;
    return true;
}

bool ZKDisplayGroup::canPerformSelectorOnSelectedObject(ZKString* methodName, ZKString* key) {
    const int32_t index = getSelectionIndex();
    return index != -1 && canPerformSelectorAtIndex(methodName, key, index);
}

bool ZKDisplayGroup::canPerformSelectorOnSelection(ZKString* methodName, ZKString* key) {
    const std::vector<int32_t> indices = getSelectionIndices();
    for (int32_t index : indices)
        if (!canPerformSelectorAtIndex(methodName, key, index))
            return false;
    // False for an empty selection, where the loop has found nothing to refuse.
    return !indices.empty();
}

void ZKDisplayGroup::performSelectorAtIndex(ZKString* methodName, ZKString* key, int32_t index) {
    const std::string name = methodName->getCString(); // which an invocation does not copy
    // The list is built before the first call, so a method that changes the relationship does not
    // disturb the loop.
    for (ZKObject* object : *getObjectsAtIndexForKey(key, index)) {
        // Fetched anew for each object, since the method called before may have changed the
        // delegate.
        ZKDisplayGroupDelegate* delegate = getDelegate();
        if (!delegate || !delegate->displayGroupPerformSelectorOnObject(this, object, methodName))
            ZKMethodInvocation::newInvocation(object, name.c_str(), "v", {})->invoke();
    }
}

void ZKDisplayGroup::performSelectorOnSelectedObject(ZKString* methodName, ZKString* key) {
    // With none or several selected the index is -1, the list is empty and nothing is called.
    performSelectorAtIndex(methodName, key, getSelectionIndex());
}

void ZKDisplayGroup::performSelectorOnSelection(ZKString* methodName, ZKString* key) {
    for (int32_t index : getSelectionIndices())
        performSelectorAtIndex(methodName, key, index);
}
