/*
 * Boxes a small plain value as an object: a one-character type code beside a buffer as large as a
 * ZKRect, zero at first. Getters check the code before they read the buffer; text, equality, hash
 * and archive work from the same pair. Text goes both ways: getTypedStringValue puts a prefix from
 * typePrefixes in front, and createWithString picks the factory by it. Text without a prefix is
 * told apart by its commas and points. The codes of numbers are left to ZKNumber.
 */
#include "ZKFoundation/Values/ZKValue.h"

#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKMemory.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <cstring>

ZK_DESCRIBE(ZKValue);

namespace {

// Differs from 0, which is the true size of the codes 0 and 'v'.
constexpr int32_t unknownSize = -1;

int32_t sizeOfType(char type) {
    switch (type) {
    case 0:
    case 'v': return 0;
    case 'b':
    case 'c': return 1;
    case 's': return 2;
    case 'f':
    case 'i': return 4;
    case 'd':
    case 'l': return 8;
    case '*':
    case '@':
    case '^': return sizeof(void*);
    case 'C': return sizeof(ZKRange);
    case 'P': return sizeof(ZKPoint);
    case 'S': return sizeof(ZKSize);
    case 'R': return sizeof(ZKRect);
    }
    return unknownSize;
}

// strchr also finds the zero that ends its text, so without the first test the code 0 would pass
// for a number.
bool isNumberType(char type) { return type && std::strchr("bilfd", type); }
bool isAddressType(char type) { return type && std::strchr("*@^", type); }

// What stands in front of a value's text.
struct TypePrefix {
    char type;
    std::string_view text;
};

// Case matters: 'S' is a size, while 's' is another code and has no prefix. The texts are literals
// and so end in a zero, which getTypedStringValue needs to print them with %s.
constexpr TypePrefix typePrefixes[] = {
    {'C', "(ZKRange)"}, {'P', "(ZKPoint)"}, {'R', "(ZKRect)"}, {'S', "(ZKSize)"}, {'c', "(ZKChar)"},
};

const TypePrefix* findPrefixOfType(char type) {
    for (const TypePrefix& prefix : typePrefixes)
        if (prefix.type == type)
            return &prefix;
    return nullptr;
}

const TypePrefix* findPrefixOfText(ZKString* text) {
    for (const TypePrefix& prefix : typePrefixes)
        if (text && text->getCStringView().starts_with(prefix.text))
            return &prefix;
    return nullptr;
}

} // namespace

// An unknown code ends in ZKNotImplemented here. initWithCoder calls sizeOfType instead, to report
// such a code through its coder.
int32_t ZKGetTypeSize(char type) {
    int32_t size = sizeOfType(type);
    if (size == unknownSize)
        ZKNotImplemented();
    return size;
}

int32_t ZKGetTypeStringSize(const char* typeString) {
    if (std::strlen(typeString) != 1)
        ZKNotImplemented();
    return ZKGetTypeSize(*typeString);
}

// -- New values

template <class T>
ZKValue* ZKValue::create(char type, T value) {
    ZKRef<ZKValue> boxed = ZKNew<ZKValue>();
    boxed->store(type, value);
    return boxed.autorelease();
}

ZKValue* ZKValue::createWithRect(ZKRect rect) { return create('R', rect); }
ZKValue* ZKValue::createWithPoint(ZKPoint point) { return create('P', point); }
ZKValue* ZKValue::createWithSize(ZKSize size) { return create('S', size); }
ZKValue* ZKValue::createWithRange(ZKRange range) { return create('C', range); }
ZKValue* ZKValue::createWithChar(char character) { return create('c', character); }

ZKValue* ZKValue::createWithRect(float x, float y, float width, float height) {
    return createWithRect(ZKRect{x, y, width, height});
}

ZKValue* ZKValue::createWithPoint(float x, float y) { return createWithPoint(ZKPoint{x, y}); }

ZKValue* ZKValue::createWithSize(float width, float height) { return createWithSize(ZKSize{width, height}); }

ZKValue* ZKValue::createWithRange(int32_t location, int32_t length) {
    return createWithRange(ZKRange{location, length});
}

ZKValue* ZKValue::newWithTypeAndBytes(char type, const void* bytes) {
    // The class has to follow the code, since unbox looks for numbers in a ZKNumber only. detach()
    // then passes the reference to the caller.
    ZKRef<ZKValue> value = isNumberType(type) ? ZKNew<ZKNumber>() : ZKNew<ZKValue>();
    value->initWithTypeAndBytes(type, bytes);
    return value.detach();
}

ZKValue* ZKValue::initWithTypeAndBytes(char type, const void* data) {
    ZKAssert(data);
    // Copies as many bytes as the type has, so data must hold that many: 8 for 'd', 1 for 'c'. The
    // rest of the buffer keeps its zeros, on which isEqual relies. For '*', '@' and '^' the
    // address itself is stored and its target is not retained.
    std::memcpy(_bytes, data, static_cast<size_t>(ZKGetTypeSize(type)));
    _type = type;
    return this;
}

// -- Reading

ZKRect ZKValue::getRect() const {
    if (_type != 'R')
        ZKRaiseExceptionWithName("ZKInvalidTypeException");
    return read<ZKRect>();
}

ZKPoint ZKValue::getPoint() const {
    // Sizes pass too, because getSize reads through this method. It relies on ZKPoint and ZKSize
    // having the same layout.
    if (_type != 'P' && _type != 'S')
        ZKRaiseExceptionWithName("ZKInvalidTypeException");
    return read<ZKPoint>();
}

ZKSize ZKValue::getSize() const {
    ZKPoint point = getPoint();
    return {point.x, point.y};
}

ZKRange ZKValue::getRange() const {
    if (_type != 'C')
        ZKRaiseExceptionWithName("ZKInvalidTypeException");
    return read<ZKRange>();
}

char ZKValue::getChar() const {
    if (_type != 'c')
        ZKRaiseExceptionWithName("ZKInvalidTypeException");
    return read<char>();
}

// -- Text

ZKString* ZKValue::getStringValue() {
    switch (_type) {
    case 'C': return ZKStringFromRange(getRange());
    case 'P':
    case 'S': return ZKStringFromPoint(getPoint());
    case 'R': return ZKStringFromRect(getRect());
    case 'c': return ZKString::createWithFormat("%c", getChar());
    }
    // Addresses and a value that was never set end here, as they have no text.
    ZKRaiseException("ZKInternalInconsistencyException", "Cannot create string representation of type %c", _type);
}

ZKString* ZKValue::getTypedStringValue() {
    const TypePrefix* prefix = findPrefixOfType(_type);
    return ZKString::createWithFormat("%s%@", prefix ? prefix->text.data() : "", getStringValue());
}

ZKString* ZKValue::getObjectDescription() {
    // Asks the table first because getStringValue raises for a type without a text; such a value
    // gets the inherited description.
    const bool hasText = findPrefixOfType(_type);
    return hasText ? getStringValue() : Inherited::getObjectDescription();
}

bool ZKIsTypedValueString(ZKString* text) { return findPrefixOfText(text) != nullptr; }

ZKValue* ZKValue::createWithString(ZKString* text) {
    // Text without a leading '(' has no type, and null goes the same way, to the assertion there.
    // "(ZKPoint)1,2" loses its first nine characters and ZKPointFromString gets "1,2". An unknown
    // prefix, or "(ZKChar)" before more or less than one character, falls through to the
    // exception.
    if (!text || !text->getCStringView().starts_with('('))
        return createWithStringValue(text);
    if (const TypePrefix* prefix = findPrefixOfText(text)) {
        ZKString* rest = text->getSubstringFromIndex(static_cast<int32_t>(prefix->text.size()));
        switch (prefix->type) {
        case 'C': return createWithRange(ZKRangeFromString(rest));
        case 'P': return createWithPoint(ZKPointFromString(rest));
        case 'R': return createWithRect(ZKRectFromString(rest));
        case 'S': return createWithSize(ZKSizeFromString(rest));
        case 'c':
            if (rest->getLength() == 1)
                return createWithChar(rest->getCharAtIndex(0));
        }
    }
    ZKRaiseException("ZKInvalidArgumentException", "Cannot create value with typed string %@", text);
}

ZKValue* ZKValue::createWithStringValue(ZKString* text) {
    ZKAssert(text);
    ZKRef<ZKValue> value = text->containsCharacter(',') ? ZKNew<ZKValue>() : ZKNew<ZKNumber>();
    value->initWithString(text);
    return value.autorelease();
}

ZKValue* ZKValue::initWithString(ZKString* text) {
    ZKAssert(text);
    // "1,2" becomes a range, "1.0,2" a point and "1,2,3,4" a rectangle; other counts raise. A size
    // never comes out of this: "3.0,4.0" is stored as 'P', which getSize accepts as well.
    switch (text->getComponentsSeparatedByString(","_zk)->getCount()) {
    case 2:
        if (text->containsCharacter('.'))
            store('P', ZKPointFromString(text));
        else
            store('C', ZKRangeFromString(text));
        return this;
    case 4: store('R', ZKRectFromString(text)); return this;
    }
    ZKRaiseException("ZKInvalidArgumentException", "%@ can not be converted into an ZKValue.", text);
}

// -- As an object

bool ZKValue::isEqual(ZKObject* object) {
    // Type and raw bytes decide. A point and a size with the same numbers are therefore not equal,
    // although getPoint reads both, and neither are points that differ only in 0.0 and -0.0.
    if (object == this)
        return true;
    if (!isMemberOfClassOfObject(object))
        return false;
    ZKValue* value = static_cast<ZKValue*>(object);
    // Bytes that the type does not use are zero.
    return _type == value->_type && std::memcmp(_bytes, value->_bytes, sizeof _bytes) == 0;
}

// Covers the whole buffer, as isEqual does, so equal values have equal hashes. The type is left
// out: a point and a size with the same numbers share a hash.
uint32_t ZKValue::getHash() { return ZKString::hashOfCString({reinterpret_cast<const char*>(_bytes), sizeof _bytes}); }

namespace {

// An address takes four bytes in an archive, all zero: it would mean nothing to the reader.
constexpr unsigned char archivedAddress[4] = {};

// Geometry is archived as big-endian numbers of four bytes; other values as they lie in memory.
void swapBytesForArchive(char type, void* bytes) {
    // Swapping twice restores the bytes, so writing and reading share this function.
    if (type && std::strchr("CPSR", type))
        ZKSwapBytesArray(bytes, sizeOfType(type), ZKSwapInt32);
}

} // namespace

void ZKValue::encodeWithCoder(ZKCoder* coder) {
    coder->encodeChar(_type);
    if (isAddressType(_type)) {
        coder->encodeBytes(archivedAddress, sizeof archivedAddress);
        return;
    }
    // A copy, so that the swap leaves this object as it is. ZKRect is as large as the buffer and
    // thus takes any type.
    ZKRect bytes = read<ZKRect>();
    swapBytesForArchive(_type, &bytes);
    coder->encodeBytes(&bytes, sizeOfType(_type));
}

void ZKValue::initWithCoder(ZKCoder* coder) {
    char type = coder->decodeChar();
    int32_t size = isAddressType(type) ? static_cast<int32_t>(sizeof archivedAddress) : sizeOfType(type);
    // Checked before any bytes are asked for, as their number is not known. The object stays
    // unchanged.
    if (size == unknownSize) {
        coder->setFailureReason("Damaged data: unknown type of value."_zk);
        return;
    }
    // Zeroed, so that bytes beyond the size of the type stay zero for isEqual and getHash.
    unsigned char bytes[sizeof _bytes] = {};
    coder->decodeBytes(bytes, size);
    swapBytesForArchive(type, bytes);
    _type = type;
    // The archived zeros of an address are read but not stored, so a new object keeps a null
    // address.
    if (!isAddressType(type))
        std::memcpy(_bytes, bytes, sizeof _bytes);
}
