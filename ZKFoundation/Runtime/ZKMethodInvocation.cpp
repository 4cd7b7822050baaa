/*
 * Keeps a call as a target, a name, a signature and argument slots, makes it later, and carries it
 * through an archive. Slot 0 is the result and the arguments follow from slot 1, in the order of
 * the characters of the signature. The signature has to be set before any value, since it lays out
 * the slots. Invoking goes through a ZKUndoMethod when one is known or found, and otherwise by
 * name through the target. Decoding takes two steps: the pieces are first parked in _archived,
 * then checked and put into the slots.
 */
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"

#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Collections/ZKStorage.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKMemory.h"
#include "ZKFoundation/Text/ZKString.h"

#include <cstring>

ZK_DESCRIBE(ZKMethodInvocation);

ZKRef<ZKMethodInvocation> ZKMethodInvocation::newInvocation(ZKObject* target, const char* selector,
                                                            const char* signature,
                                                            std::initializer_list<ZKArgument> values) {
    ZKAssert(target);
    ZKAssert(selector);
    ZKAssert(signature);
    ZKRef<ZKMethodInvocation> invocation = ZKNew<ZKMethodInvocation>();
    // The name is set ahead of the values, because setValues shows it when their number doesn't
    // fit.
    invocation->_methodName = selector;
    invocation->_target = target;
    invocation->setMethodSignature(signature);
    invocation->setValues(values);
    return invocation;
}

ZKRef<ZKMethodInvocation> ZKMethodInvocation::newInvocation(ZKObject* target, const ZKUndoMethod& method,
                                                            std::span<const ZKArgument> values) {
    ZKAssert(target);
    ZKRef<ZKMethodInvocation> invocation = ZKNew<ZKMethodInvocation>();
    // Holds the address of the method, which therefore has to outlive the invocation. With it set,
    // invoke needs no lookup by name.
    invocation->_method = &method;
    invocation->_methodName = method.name;
    invocation->_target = target;
    invocation->setMethodSignature(method.signature);
    invocation->setValues(values);
    return invocation;
}

// With the signature "i@f", three values fill slots 0 to 2 and two values fill slots 1 and 2. With
// "v@f" there is no result to give, so three values start at slot 1, make 1 + 3 = 4 against 3
// slots, and raise the exception.
void ZKMethodInvocation::setValues(std::span<const ZKArgument> values) {
    const int32_t slotCount = _arguments.getCount();
    const int32_t valueCount = static_cast<int32_t>(values.size());
    // A value for the result may stand first.
    int32_t slot = _signature[0] != 'v' && valueCount == slotCount ? 0 : 1;
    if (slot + valueCount != slotCount)
        ZKRaiseException("ZKInvalidArgumentException", "%i arguments do not fit the signature %s of %s.", valueCount,
                         _signature, _methodName);
    for (const ZKArgument& value : values) {
        // Callers also write 0 or NULL for no object.
        const bool isNull = _arguments[slot].getKind() == '@' && value.isZero();
        _arguments.set(slot++, isNull ? ZKArgument(nullptr) : value);
    }
}

void ZKMethodInvocation::setMethodName(const char* methodName) {
    _methodName = methodName;
    // The method belonged to the former name; without this, invoke would still call it. The next
    // call looks the new name up.
    _method = nullptr;
}

void ZKMethodInvocation::setTarget(ZKObject* target) {
    _target = target;
    // A method found for the former target need not suit the class of the new one, so it is looked
    // up again.
    _method = nullptr;
}

void ZKMethodInvocation::setMethodSignature(const char* signature) {
    // Setting it again would lay out the slots anew under arguments that are already there.
    ZKAssert(_signature == 0);
    _signature = signature;
    _arguments.setSignature(signature);
}

void ZKMethodInvocation::setArgumentAtIndex(const ZKArgument& value, int32_t index) {
    ZKAssert(_signature);
    ZKAssert(index >= -1);
    // The index is one less than the slot. With three slots, index 1 is the last that passes, as 3
    // > 2, and index 2 fails.
    ZKAssertNamed(_arguments.getCount() > index + 1, "_arguments->getCount() > index");
    _arguments.set(index + 1, value);
}

const ZKArgument& ZKMethodInvocation::getArgumentAtIndex(int32_t index) const {
    ZKAssert(index >= -1);
    ZKAssertNamed(_arguments.getCount() > index + 1, "_arguments->getCount() > index");
    return _arguments[index + 1];
}

const ZKUndoMethod* ZKMethodInvocation::findUndoMethod() const {
    // Needs a target; invoke has checked for one before it comes here.
    const bool isInClassTable = !_method && _target->getClassTable().findMethod(_methodName);
    // A method given at creation wins. When the class table knows the name, _method is null at
    // this point, and that null sends invoke to performSelector. ZKUndoMethod is searched only for
    // names the class table lacks.
    return _method || isInClassTable ? _method : ZKUndoMethod::find(_methodName, _target);
}

ZKObject* ZKMethodInvocation::invoke() {
    // An invocation without a target or a name does nothing, which includes one whose decoding
    // failed.
    if (!_target || !_methodName)
        return nullptr;
    ZKAssert(_signature);
    // The target may let go of this invocation while it works.
    ZKRef<ZKMethodInvocation> self = this;
    // A second reference, because the call may give this invocation another target while the first
    // is still working.
    ZKRef<ZKObject> target = _target;
    const ZKUndoMethod* method = findUndoMethod();
    ZKObject* result = method ? method->invoke(target, _arguments) : target->performSelector(_methodName, _arguments);
    // For a signature without a result, whatever the call returned is dropped.
    return _signature[0] == 'v' ? nullptr : result;
}

namespace {

void appendDescription(ZKString* description, const ZKArgument& argument) {
    switch (argument.getKind()) {
    case '@':
        if (ZKObject* object = argument.toObject())
            description->appendString(object->getShortDescription());
        else
            description->appendCString("NULL");
        break;
    case '^': description->appendCString("PTR"); break;
    case 'P': description->appendCString("ZKPoint"); break;
    case 'R': description->appendCString("ZKRect"); break;
    case 'C': description->appendCString("ZKCharacterRange"); break;
    case 'b':
    case 'c':
        // The values 0 and 1 may be truth values and show as 000 and 001; others show as the
        // character, so 65 becomes A.
        if (char value = argument.as<char>(); value == 0 || value == 1)
            description->appendFormat("%03i", value);
        else
            description->appendFormat("%c", value);
        break;
    case 's':
    case 'i': description->appendFormat("%i", argument.as<int32_t>()); break;
    case 'f':
    case 'd': description->appendFormat("%f", argument.as<double>()); break;
    // Kinds without a case above, such as 'l' and 'S', end up here.
    default: description->appendCString("?");
    }
}

} // namespace

// Leaves out slot 0, the result. With the signature "vif" and the values 3 and 0.5, the text ends
// in "(3, 0.500000);". Without a name, signature or target the inherited description has to do.
ZKString* ZKMethodInvocation::getObjectDescription() {
    if (!_methodName || !_signature || !_target)
        return Inherited::getObjectDescription();
    ZKRef<ZKString> description = ZKNew<ZKString>();
    description->appendFormat("%s->%s(", _target->getShortDescription(), _methodName);
    for (int32_t slot = 1; slot < _arguments.getCount(); ++slot) {
        if (slot > 1)
            description->appendCString(", ");
        appendDescription(description, _arguments[slot]);
    }
    description->appendCString(");");
    return description.autorelease();
}

// -- Archives hold the arguments as 32-byte records. Where an object's address once stood there is its number, from
// -- 1, in the list of objects that follows.

namespace {

// The layout is the archive format, so fields can't be moved or resized: 1 + 1 + 2 + 4 + 4 + 4
// bytes come before the value, which starts at byte 16. The zero defaults keep stray memory out of
// the archive.
struct ArchivedArgument {
    char kind = 0;
    char terminator = 0;
    char unused[2] = {};
    uint32_t size = 0;
    uint32_t location = 0;
    uint32_t alsoUnused = 0;
    unsigned char value[16] = {};
};
static_assert(sizeof(ArchivedArgument) == 32);

// Sizes are those in the record, not in memory: '@' takes 4 because a 32-bit number stands in for
// the pointer. A kind without a value, such as 'v', gives 0.
uint32_t archivedSizeOf(char kind) {
    switch (kind) {
    case 'b':
    case 'c': return 1;
    case 's': return 2;
    case 'i':
    case 'f':
    case '@':
    case '^': return 4;
    case 'l':
    case 'd':
    case 'P':
    case 'S':
    case 'C': return 8;
    case 'R': return 16;
    }
    return 0;
}

// The value may have at most the 16 bytes of the record, and take has to read it back as the same
// type.
template <class T>
void put(ArchivedArgument& record, T value) {
    std::memcpy(record.value, &value, sizeof value);
}

template <class T>
T take(const ArchivedArgument& record) {
    T value;
    std::memcpy(&value, record.value, sizeof value);
    return value;
}

ArchivedArgument archive(const ZKArgument& argument, ZKList* objects) {
    const char kind = argument.getKind();
    ArchivedArgument record{.kind = kind, .size = archivedSizeOf(kind)};
    // Kinds without a case, such as '^', keep a zeroed value, since an address means nothing once
    // it is loaded elsewhere.
    switch (kind) {
    case 'b':
    case 'c': put(record, argument.as<char>()); break;
    case 's': put(record, argument.as<int16_t>()); break;
    case 'i': put(record, argument.as<int32_t>()); break;
    case 'l': put(record, argument.as<int64_t>()); break;
    case 'f': put(record, argument.as<float>()); break;
    case 'd': put(record, argument.as<double>()); break;
    case 'P': put(record, argument.as<ZKPoint>()); break;
    case 'S': put(record, argument.as<ZKSize>()); break;
    case 'C': put(record, argument.as<ZKRange>()); break;
    case 'R': put(record, argument.as<ZKRect>()); break;
    case '@':
        if (ZKObject* object = argument.toObject()) {
            // Added before the count is read, so numbers start at 1 and 0 is left for no object.
            // The arguments a, null, b get the numbers 1, 0 and 2.
            objects->addObject(object);
            put(record, objects->getCount());
        }
        break;
    }
    return record;
}

ZKArgument restore(const ArchivedArgument& record, ZKList* objects, int32_t& nextObject) {
    switch (record.kind) {
    case 'b': return take<char>(record) != 0;
    case 'c': return take<char>(record);
    case 's': return take<int16_t>(record);
    case 'i': return take<int32_t>(record);
    case 'l': return take<int64_t>(record);
    case 'f': return take<float>(record);
    case 'd': return take<double>(record);
    case 'P': return take<ZKPoint>(record);
    case 'S': return take<ZKSize>(record);
    case 'C': return take<ZKRange>(record);
    case 'R': return take<ZKRect>(record);
    case '@': {
        // The number only tells whether there was an object; which one follows from the order, so
        // slots must be restored in the order they were archived. A missing or short list gives
        // null instead of a read past its end.
        const bool hasObject = take<uint32_t>(record) != 0 && objects && nextObject < objects->getCount();
        return hasObject ? objects->getObjectAtIndex(nextObject++) : nullptr;
    }
    }
    return ZKArgument::ofKind(record.kind);
}

// The text was written with its terminator, so "abc" comes as 4 bytes. strnlen stops there, or at
// the length when the terminator is missing. No bytes give an empty string.
std::string decodeText(ZKCoder* coder) {
    int32_t length = 0;
    const ZKOwnedMemory bytes(coder->decodeBytesWithReturnedLength(&length));
    const char* text = static_cast<const char*>(bytes.get());
    return text && length > 0 ? std::string(text, strnlen(text, static_cast<size_t>(length))) : std::string();
}

} // namespace

// The order of name, signature, target, records and objects is the format: initWithCoder reads
// them back in the same order.
void ZKMethodInvocation::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    const char* methodName = _methodName ? _methodName : "";
    const char* signature = _signature ? _signature : "";
    coder->encodeBytes(methodName, static_cast<int32_t>(std::strlen(methodName) + 1));
    coder->encodeBytes(signature, static_cast<int32_t>(std::strlen(signature) + 1));
    coder->encodeObject(_target);

    // The coder writes these objects when this method has returned.
    ZKStorage* records = ZKNew<ZKStorage>().autorelease();
    records->setElementSize(sizeof(ArchivedArgument));
    records->setRefersToElements(false);
    ZKList* objects = ZKNew<ZKList>().autorelease();
    // Starts at the result, so that there is one record for each character of the signature, as
    // decoding demands.
    for (int32_t slot = 0; slot < _arguments.getCount(); ++slot) {
        ArchivedArgument record = archive(_arguments[slot], objects);
        records->addElement(&record);
    }
    coder->encodeObject(records);
    coder->encodeObject(objects);
}

void ZKMethodInvocation::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    // Owns the texts, because the name and signature fields are bare pointers that need something
    // to point to.
    _archived = std::make_unique<Archived>();
    _archived->methodName = decodeText(coder);
    _archived->signature = decodeText(coder);
    _target = coder->decodeObject();
    _archived->arguments = coder->decodeObjectOfKind<ZKStorage>();
    _archived->objects = coder->decodeObjectOfKind<ZKList>();
}

void ZKMethodInvocation::finishDecodingWithCoder(ZKCoder* coder) {
    // Taken out of _archived, so the records and the list are let go when this returns, while the
    // strings stay behind for the pointers set below.
    const ZKRef<ZKStorage> records = std::exchange(_archived->arguments, nullptr);
    const ZKRef<ZKList> objects = std::exchange(_archived->objects, nullptr);
    const std::string& signature = _archived->signature;
    // All of this is checked before a slot is touched: the loop below copies whole records and
    // uses one index for both records and signature.
    const bool fits = records && records->getElementSize() == sizeof(ArchivedArgument) &&
                      records->getCount() == static_cast<int32_t>(signature.size()) &&
                      ZKMethodArguments::isSignature(signature);
    if (!fits)
        return coder->setFailureReason("Damaged data: a method invocation does not know its arguments."_zk);
    // Points into _archived, whose strings must stay unchanged for as long as the invocation
    // lives.
    _methodName = _archived->methodName.c_str();
    setMethodSignature(signature.c_str());
    int32_t nextObject = 0;
    for (int32_t slot = 0; slot < records->getCount(); ++slot) {
        ArchivedArgument record;
        std::memcpy(&record, records->getElementAtIndex(slot), sizeof record);
        // A record whose kind disagrees with the signature is passed over, and its slot stays as
        // setMethodSignature left it.
        if (record.kind == signature[static_cast<size_t>(slot)])
            _arguments.set(slot, restore(record, objects, nextObject));
    }
}
