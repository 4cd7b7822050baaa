// The fields that a class has described, read and written in the object itself: by key, by relationship and by coders.
//
// Every change is recorded once, before it is made: by the editing context that knows the object, or else through the
// object's own undo registration.

#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Model/ZKAttribute.h"
#include "ZKFoundation/Model/ZKEditingContext.h"
#include "ZKFoundation/Model/ZKRelationship.h"
#include "ZKFoundation/Runtime/ZKClassDescription.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <cstring>
#include <optional>

namespace {

[[noreturn]] void raiseCannotGet(ZKString* key) {
    ZKRaiseException("ZKKeyValueCodingException", "Cannot get stored value for key %s directly", key);
}

[[noreturn]] void raiseCannotSet(ZKObject* value, ZKString* key) {
    ZKRaiseException("ZKKeyValueCodingException", "Cannot set value %s for key %s directly.",
                     value ? value->getObjectDescription() : "NULL"_zk, key);
}

// What the object's class says of a key.
struct StoredField {
    const ZKInstanceVariable* variable;
    ZKAttribute* attribute;
    ZKRelationship* relationship;

    // At most one of attribute and relationship is set, and the attribute wins. Without an
    // instance variable both stay null, even if the class describes the key.
    StoredField(ZKObject* object, ZKString* key) {
        ZKClassDescription* description = object->getClassDescription();
        variable = description->getInstanceVariableForKey(key);
        attribute = variable ? description->getAttributeForKey(key) : nullptr;
        relationship = variable && !attribute ? description->getRelationshipForKey(key) : nullptr;
    }

    // Has to be asked before isObject() or isGeometry(): these read the variable, which is null
    // for a key without a field. A relationship that allows no destination counts as unknown.
    bool isKnown() const {
        return attribute || (relationship && relationship->getDestinationCardinality().maximum >= 1);
    }
    bool isObject() const { return variable->type == '@'; }
    bool isGeometry() const { return std::strchr("PSCR", variable->type) != nullptr; }
};

// -- Plain values

template <class T>
T read(const void* field) {
    T value;
    // Copying the bytes asks nothing of the alignment or declared type behind the address.
    std::memcpy(&value, field, sizeof value);
    return value;
}

// The object for a plain value in a field; null for a type that has none.
ZKObject* boxValue(char type, const void* field) {
    switch (type) {
    case 'b': return ZKNumber::createWithBool(read<uint8_t>(field) != 0);
    case 'c': return ZKNumber::createWithInt(read<int8_t>(field));
    case 's': return ZKNumber::createWithInt(read<int16_t>(field));
    case 'i': return ZKNumber::createWithInt(read<int32_t>(field));
    case 'l': return ZKNumber::createWithInt64(read<int64_t>(field));
    case 'f': return ZKNumber::createWithFloat(read<float>(field));
    case 'd': return ZKNumber::createWithDouble(read<double>(field));
    case 'P': return ZKValue::createWithPoint(read<ZKPoint>(field));
    case 'S': return ZKValue::createWithSize(read<ZKSize>(field));
    case 'C': return ZKValue::createWithRange(read<ZKRange>(field));
    case 'R': return ZKValue::createWithRect(read<ZKRect>(field));
    }
    return nullptr;
}

// A plain value as a field holds it.
struct FieldBytes {
    // The type of the value decides how many bytes are kept, and the setter later copies as many
    // as the field has. So the value must already have the field's own type when it gets here,
    // which is why the functions below cast to the narrow types.
    template <class T>
    FieldBytes(T value) {
        static_assert(sizeof(T) <= sizeof bytes);
        std::memcpy(bytes, &value, sizeof value);
    }
    unsigned char bytes[sizeof(ZKRect)] = {};
};

std::optional<FieldBytes> unboxNumber(char type, ZKNumber* number) {
    switch (type) {
    case 'b': return number->getBoolValue();
    // Numbers that do not fit are cut to the low bits, not refused: 300 becomes 44 in an 8-bit
    // field.
    case 'c': return static_cast<int8_t>(number->getIntValue());
    case 's': return static_cast<int16_t>(number->getIntValue());
    case 'i': return number->getIntValue();
    case 'l': return number->getInt64Value();
    case 'f': return number->getFloatValue();
    case 'd': return number->getDoubleValue();
    }
    return std::nullopt;
}

std::optional<FieldBytes> unboxText(char type, ZKString* text) {
    switch (type) {
    case 'b': return ZKBoolFromObject(text);
    case 'c': return static_cast<int8_t>(text->getIntValue());
    case 's': return static_cast<int16_t>(text->getIntValue());
    case 'i': return text->getIntValue();
    // The temporary reference from ZKNew lasts to the end of the whole expression, so the new
    // number is still there when its value is read.
    case 'l': return ZKNew<ZKNumber>()->initWithString(text)->getInt64Value();
    case 'f': return text->getFloatValue();
    case 'd': return static_cast<double>(text->getFloatValue());
    case 'P': return ZKPointFromString(text);
    case 'S': return ZKSizeFromString(text);
    case 'C': return ZKRangeFromString(text);
    case 'R': return ZKRectFromString(text);
    }
    return std::nullopt;
}

std::optional<FieldBytes> unboxGeometry(char type, ZKValue* value) {
    switch (type) {
    case 'P': return value->getPoint();
    case 'S': return value->getSize();
    case 'C': return value->getRange();
    case 'R': return value->getRect();
    }
    return std::nullopt;
}

// Nothing for an object that means no value of that type.
std::optional<FieldBytes> unboxValue(char type, ZKObject* object) {
    if (auto* number = ZKCast<ZKNumber>(object))
        return unboxNumber(type, number);
    if (auto* text = ZKCast<ZKString>(object))
        return unboxText(type, text);
    if (auto* value = ZKCast<ZKValue>(object))
        return unboxGeometry(type, value);
    // Null ends here as well, since no cast succeeds on it. A plain field can therefore not be
    // cleared with null; the setter raises instead.
    return std::nullopt;
}

// -- Recording changes

// Whether the editing context takes the change back, so that the object need not.
bool isRecordedByContext(ZKObject* object, ZKString* key) {
    if (!object->shouldRecordChangeForKey(key))
        return false;
    // A context without an undo manager is still told of the change, but it cannot take it back.
    // The answer is then false and the object registers the undo itself.
    ZKEditingContext* context = ZKEditingContext::getEditingContextForObject(object);
    return context && context->getUndoManager();
}

bool registersOwnUndo(ZKObject* object, ZKString* key) {
    return object->shouldRegisterUndoForKey(key) && !isRecordedByContext(object, key);
}

// -- The other end of a relationship

// The relationship by which the destination points back; false when there is none.
class Inverse {
public:
    // A list may also be a plain attribute, which leads nowhere.
    explicit Inverse(ZKRelationship* relationship)
        : _relationship(relationship ? relationship->getInverseRelationship() : nullptr) {}

    explicit operator bool() const { return _relationship != nullptr; }

    // Passes false for updateInverse, so the destination changes only its own end. With true, the
    // two ends would keep calling each other. The check before adding keeps a source that is
    // already in the destination's list from getting in twice.
    void link(ZKObject* destination, ZKObject* source) const {
        if (!_relationship->isToMany())
            destination->_setValueForKeyDirectly(source, getKey(), false);
        else if (!isLinked(destination, source))
            destination->_addObjectToRelationshipWithKeyDirectly(source, getKey(), false);
    }
    void unlink(ZKObject* destination, ZKObject* source) const {
        if (_relationship->isToMany())
            destination->_removeObjectFromRelationshipWithKeyDirectly(source, getKey(), false);
        else
            destination->_setValueForKeyDirectly(nullptr, getKey(), false);
    }

private:
    ZKString* getKey() const { return _relationship->getKey(); }
    // Compares by identity, as an equal but different source is still another object.
    bool isLinked(ZKObject* destination, ZKObject* source) const {
        auto* sources = ZKCast<ZKList>(destination->_getValueForKeyDirectly(getKey()));
        return sources && sources->containsObjectIdenticalTo(source);
    }

    ZKRelationship* _relationship;
};

// The list must already be in the field: adding to or removing from a relationship does not create
// one.
ZKList* getRelationshipList(ZKObject* object, ZKString* key) {
    auto* list = ZKCast<ZKList>(object->_getValueForKeyDirectly(key));
    ZKAssertNamed(list, "list->isKindOfClassWithName((ZKString::createStaticWithConstCString(\"ZKList\")))");
    return list;
}

// Moves the source from one destination to another in a fixed order: the old destination drops its
// link, the field changes, then the new destination gets its link. To move A from X to Y, X
// forgets A, A's field takes Y, and Y learns of A. Either destination may be null, and its step is
// then left out.
void setDestination(ZKObject* source, ZKObject* destination, const StoredField& field, bool updateInverse) {
    const Inverse inverse(field.relationship);
    updateInverse = updateInverse && inverse;
    // Holds the old destination through the whole move, since replacing the field's value may give
    // up the last other reference to it.
    ZKRef<ZKObject> oldDestination = field.variable->getObject(source);
    if (updateInverse && oldDestination)
        inverse.unlink(oldDestination, source);
    field.variable->setObject(source, destination);
    if (updateInverse && destination)
        inverse.link(destination, source);
}

void setDestinations(ZKObject* source, ZKObject* destinations, const StoredField& field, bool updateInverse) {
    field.variable->setObject(source, destinations);
    const Inverse inverse(field.relationship);
    if (!updateInverse || !inverse || !destinations)
        return;
    // Reads the list back from the field, so that the links follow what the source now really
    // holds.
    for (ZKObject* destination : ZKEach<ZKObject>(ZKCast<ZKList>(field.variable->getObject(source))))
        inverse.link(destination, source);
}

} // namespace

// -- What a class stores

bool ZKObject::hasStoredValueForKey(ZKString* key) { return hasStoredFields(); }

// Looks through the class and then its superclasses; a single property anywhere on the way is
// enough. hasStoredValueForKey gives this same answer for every key, so true does not promise that
// a certain key can be read directly.
bool ZKObject::hasStoredFields() {
    for (const ZKClassTable* table = &getClassTable(); table; table = table->getSuperclass())
        if (!table->getProperties().empty())
            return true;
    return false;
}

bool ZKObject::hasInstanceVariables() { return hasStoredFields(); }

// -- Values

ZKObject* ZKObject::_getValueForKeyDirectly(ZKString* key) {
    const StoredField field(this, key);
    if (!field.isKnown())
        raiseCannotGet(key);
    return _getStoredValue(field.variable, field.attribute, field.relationship);
}

// Needs an attribute or a relationship, and the variable that belongs to it. The setters call this
// with what they have already looked up, to get the old value for undo. Objects are answered as
// they are, plain values in a new number or value object.
ZKObject* ZKObject::_getStoredValue(const ZKInstanceVariable* variable, ZKAttribute* attribute,
                                    ZKRelationship* relationship) {
    if (attribute)
        ZKAssert(attribute->getType());
    else if (relationship->getDestinationCardinality().maximum < 1)
        raiseCannotGet(relationship->getKey());
    if (variable->type == '@')
        return variable->getObject(this);
    // Only attributes can live in plain fields. A relationship whose variable holds no object ends
    // in the exception below.
    ZKObject* value = attribute ? boxValue(variable->type, variable->getAddress(this)) : nullptr;
    if (!value)
        raiseCannotGet(attribute ? attribute->getKey() : relationship->getKey());
    return value;
}

// Works in the order check, record, change. Everything that can refuse the value comes first, so a
// refused value leaves neither a record nor a half-made link behind. Pass false for updateInverse
// when the other end is already being taken care of, as Inverse does.
void ZKObject::_setValueForKeyDirectly(ZKObject* value, ZKString* key, bool updateInverse) {
    const StoredField field(this, key);
    if (!field.isKnown())
        raiseCannotSet(value, key);
    if (field.attribute)
        ZKAssert(field.attribute->getType());

    // A value that the field cannot take leaves no trace.
    std::optional<FieldBytes> plainValue;
    // The value is converted before anything is recorded, because the conversion itself shows
    // whether the field can take it. The bytes are kept for the copy at the end.
    if (!field.isObject())
        plainValue = unboxValue(field.variable->type, value);
    if (!(field.isObject() ? field.variable->canHoldObject(value) : plainValue.has_value()))
        raiseCannotSet(value, key);

    // Unlinking the old destination may drop the last reference to this object while the method is
    // still running.
    ZKRef<ZKObject> self = this;
    if (shouldRecordChangeForKey(key))
        recordValueEdit(value, key);
    if (field.relationship) {
        if (field.relationship->isToMany())
            setDestinations(this, value, field, updateInverse);
        else
            setDestination(this, value, field, updateInverse);
        return;
    }
    // The old value has to be read now, while the field still has it. Undo brings it back through
    // this same setter, so a plain value is boxed for the trip.
    if (!field.isGeometry() && registersOwnUndo(this, key))
        registerUndoOn<&ZKObject::_setValueForKeyDirectly>(
            this, _getStoredValue(field.variable, field.attribute, nullptr), key, updateInverse);
    if (field.isObject())
        field.variable->setObject(this, value);
    else
        std::memcpy(field.variable->getAddress(this), plainValue->bytes, field.variable->size);
}

// Takes the raw bytes of an attribute, without boxing them. The caller names the type, and only
// the exact one-letter type of the field is accepted: "i" fits a field of type i, while "ii" or a
// field that holds an object raises.
void ZKObject::_setScalarForKeyDirectly(const void* value, const char* typeName, ZKString* key) {
    const StoredField field(this, key);
    // The attribute is tested first because it is set only together with the variable that the
    // later tests read.
    const bool fits = field.attribute && !field.isObject() && typeName[0] == field.variable->type && typeName[1] == 0;
    if (!fits)
        ZKRaiseException("ZKKeyValueCodingException", "Cannot set scalar for key %s directly. Type mismatch.", key);
    // Undo goes through the setter for objects, with the old value boxed. Its last argument is
    // false because an attribute has no other end.
    if (shouldRegisterUndoForKey(key))
        registerUndoOn<&ZKObject::_setValueForKeyDirectly>(
            this, _getStoredValue(field.variable, field.attribute, nullptr), key, false);
    std::memcpy(field.variable->getAddress(this), value, field.variable->size);
}

// Answers the address of the field itself. What a caller writes through it is neither recorded nor
// undone, and the pointer is good only as long as the object lives.
void* ZKObject::_getScalarPointerForKeyDirectly(const char* typeName, ZKString* key) {
    const ZKInstanceVariable* variable = getClassDescription()->getInstanceVariableForKey(key);
    if (!variable)
        raiseCannotGet(key);
    return variable->getAddress(this);
}

// -- The objects of a relationship

void ZKObject::_addObjectToRelationshipWithKeyDirectly(ZKObject* object, ZKString* key, bool updateInverse) {
    ZKList* list = getRelationshipList(this, key);
    _insertObjectIntoRelationshipWithKeyAtIndexDirectly(object, key, list->getCount(), updateInverse);
}

// Appending comes here as well, with the count of the list as its index. A list that is still a
// fault is left as it is, and nothing is recorded.
void ZKObject::_insertObjectIntoRelationshipWithKeyAtIndexDirectly(ZKObject* object, ZKString* key, int32_t index,
                                                                   bool updateInverse) {
    ZKList* list = getRelationshipList(this, key);
    if (list->isFault())
        return;
    if (shouldRecordChangeForKey(key))
        recordInsertion(object, key, index);
    // Only the call that updates both ends registers an undo. The nested call for the other end
    // passes false and registers none, because undoing the first call takes back both ends.
    // Otherwise one step would be undone twice.
    if (updateInverse && registersOwnUndo(this, key))
        registerUndoOn<&ZKObject::_removeObjectFromRelationshipWithKeyDirectly>(this, object, key, updateInverse);
    list->insertObjectAtIndex(object, index);
    if (!updateInverse)
        return;
    if (const Inverse inverse(StoredField(this, key).relationship); inverse)
        inverse.link(object, this);
}

// Does nothing if the list is a fault or does not have the object, so that no removal is recorded
// that never took place.
void ZKObject::_removeObjectFromRelationshipWithKeyDirectly(ZKObject* object, ZKString* key, bool updateInverse) {
    ZKList* list = getRelationshipList(this, key);
    if (list->isFault())
        return;
    const int32_t index = list->getIndexOfObject(object);
    if (index < 0)
        return;
    // From here on the list's own element is used. The reference keeps it alive for the calls that
    // follow, even after the list has let go of it.
    ZKRef<ZKObject> element = list->getObjectAtIndex(index);

    // The other end goes first: once the removal is recorded, the editing context may no longer know the element.
    const Inverse inverse(StoredField(this, key).relationship);
    if (updateInverse && inverse)
        inverse.unlink(element, this);
    if (shouldRecordChangeForKey(key))
        recordRemoval(element, key);
    // The index is stored with the undo so that the element returns to its old place: one taken
    // from index 2 goes back to index 2, not to the end.
    if (updateInverse && registersOwnUndo(this, key))
        registerUndoOn<&ZKObject::_insertObjectIntoRelationshipWithKeyAtIndexDirectly>(this, element, key, index,
                                                                                       updateInverse);
    list->removeObjectIfPresent(element);
}

// -- Coding by key

void ZKObject::initWithCoder(ZKCoder* coder) {
    // For a sequential coder, or a class without described fields, the method returns normally and
    // the subclass goes on to read its own values.
    if (!coder->isKeyValueUnarchiver() || !hasInstanceVariables())
        return;
    decodeAttributesWithCoder(coder);
    // The fields were all there is to read: what the subclass has after this call is for sequential coders.
    ZKRaiseExceptionWithName("ZKCodingDoneSignal");
}

void ZKObject::encodeWithCoder(ZKCoder* coder) {
    if (!coder->isKeyValueArchiver() || !hasInstanceVariables())
        return;
    encodeAttributesWithCoder(coder);
    // Leaves the subclass's encodeWithCoder too, as in initWithCoder, so that its sequential part
    // does not run after the fields are written. Whoever starts the coding has to catch the
    // signal.
    ZKRaiseExceptionWithName("ZKCodingDoneSignal");
}

// A key that the archive lacks keeps the value that the object already has. A value that does not
// fit its field raises, as in any other use of the setter. The other ends of relationships are not
// touched.
void ZKObject::decodeAttributesWithCoder(ZKCoder* coder) {
    for (ZKString* key : ZKEach<ZKString>(getClassDescription()->getPersistentKeys()))
        if (coder->hasObjectForKey(key))
            _setValueForKeyDirectly(coder->decodeObjectForKey(key), key, false);
}

// Attributes and owned destinations are written in full, other destinations only as references. An
// object that points back to its owner thus does not write the owner out again as a part of
// itself.
void ZKObject::encodeAttributesWithCoder(ZKCoder* coder) {
    for (ZKString* key : ZKEach<ZKString>(getAttributeKeys())) {
        ZKRelationship* relationship = StoredField(this, key).relationship;
        ZKObject* value = _getValueForKeyDirectly(key);
        if (relationship && !relationship->sourceOwnsDestination())
            coder->encodeObjectReferenceForKey(value, key);
        else
            coder->encodeObjectForKey(value, key);
    }
}

ZKList* ZKObject::getAttributeKeys() { return getClassDescription()->getPersistentKeys(); }

// -- Telling the editing context. Setters call these before they change the object.

ZKEditingContext* ZKObject::getEditingContext() { return ZKEditingContext::getEditingContextForObject(this); }

// Without an editing context the invocation is dropped. The record methods below likewise do
// nothing then, so setters may call them without asking first.
void ZKObject::registerUndoInvocation(ZKMethodInvocation* invocation) {
    if (ZKEditingContext* context = ZKEditingContext::getEditingContextForObject(this))
        context->registerUndoInvocation(invocation);
}

void ZKObject::registerUndoInvocationOnce(ZKMethodInvocation* invocation) {
    if (ZKEditingContext* context = ZKEditingContext::getEditingContextForObject(this))
        context->registerUndoInvocationOnce(invocation);
}

void ZKObject::recordScalarEdit(const void* newValue, const char* typeName, ZKString* key) {
    if (ZKEditingContext* context = ZKEditingContext::getEditingContextForObject(this))
        context->recordScalarEdit(this, key, newValue, typeName);
}

// Only the new value is passed on. The old one is still in the field at this moment, which is why
// the call must come before the change.
void ZKObject::recordValueEdit(ZKObject* newValue, ZKString* key) {
    if (ZKEditingContext* context = ZKEditingContext::getEditingContextForObject(this))
        context->recordValueEdit(this, key, newValue);
}

void ZKObject::recordAddition(ZKObject* object, ZKString* key) {
    if (ZKEditingContext* context = ZKEditingContext::getEditingContextForObject(this))
        context->recordAddition(this, key, object);
}

void ZKObject::recordInsertion(ZKObject* object, ZKString* key, int32_t index) {
    if (ZKEditingContext* context = ZKEditingContext::getEditingContextForObject(this))
        context->recordInsertion(this, key, object, index);
}

// Gets no index, unlike recordInsertion. The remove method above calls this while the element is
// still in its list.
void ZKObject::recordRemoval(ZKObject* object, ZKString* key) {
    if (ZKEditingContext* context = ZKEditingContext::getEditingContextForObject(this))
        context->recordRemoval(this, key, object);
}

void ZKObject::recordChange() {
    if (ZKEditingContext* context = ZKEditingContext::getEditingContextForObject(this))
        context->recordChange(this);
}
