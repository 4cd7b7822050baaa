/*
 * Holds one value together with a letter for its type: b, i, l, f or d. The init methods store the
 * pair, and the getters read it back by the letter and convert it to the type asked for. Text,
 * equality and archives switch on the same letter, so a new type would have to be added to each of
 * these places. Ordering ignores the letter and compares everything as doubles.
 */
#include "ZKFoundation/Values/ZKNumber.h"

#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKScanner.h"
#include "ZKFoundation/Text/ZKString.h"

#include <cstdlib>

ZK_DESCRIBE(ZKNumber);

namespace {

// The smallest 32-bit integer counts as a 64-bit one: texts and archives have always drawn the line there.
bool fitsInt(int64_t value) {
    constexpr int64_t limit = std::numeric_limits<int32_t>::max();
    return value >= -limit && value <= limit;
}

bool meansNo(ZKString* text) {
    for (const char* word : {"NO", "No", "no", "false"})
        if (text->isEqualToCString(word))
            return true;
    return false;
}

} // namespace

// -- New numbers

ZKNumber* ZKNumber::createWithBool(bool value) { return ZKNew<ZKNumber>().autorelease()->initWithBool(value); }
// The new object is already autoreleased when it is initialised; the init methods return it so
// that the calls can be chained.
ZKNumber* ZKNumber::createWithInt(int32_t value) { return ZKNew<ZKNumber>().autorelease()->initWithInt(value); }
ZKNumber* ZKNumber::createWithInt64(int64_t value) { return ZKNew<ZKNumber>().autorelease()->initWithInt64(value); }
ZKNumber* ZKNumber::createWithFloat(float value) { return ZKNew<ZKNumber>().autorelease()->initWithFloat(value); }
ZKNumber* ZKNumber::createWithDouble(double value) { return ZKNew<ZKNumber>().autorelease()->initWithDouble(value); }

ZKNumber* ZKNumber::initWithBool(bool value) {
    // The letter must match the type stored with it, since readAs chooses what to read by the
    // letter alone.
    store('b', value);
    return this;
}

ZKNumber* ZKNumber::initWithInt(int32_t value) {
    store('i', value);
    return this;
}

ZKNumber* ZKNumber::initWithInt64(int64_t value) {
    store('l', value);
    return this;
}

ZKNumber* ZKNumber::initWithFloat(float value) {
    store('f', value);
    return this;
}

ZKNumber* ZKNumber::initWithDouble(double value) {
    store('d', value);
    return this;
}

ZKNumber* ZKNumber::initWithString(ZKString* text) {
    ZKAssert(text);
    // A point decides first: any text that has one becomes a real number. Words for yes and no
    // come next, and the rest is read as an integer.
    int32_t point = text->indexOfCharacter('.');
    if (point >= 0) {
        constexpr int32_t longestFloat = 7; // the point and six decimals
        double value = 0;
        ZKScanner::createWithString(text)->scanDouble(&value);
        // Counts the point and what follows it. "0.123456" gives 8 - 1 = 7 and stays a float;
        // "0.1234567" gives 8 and becomes a double.
        bool needsDouble = text->getLength() - point > longestFloat;
        return needsDouble ? initWithDouble(value) : initWithFloat(static_cast<float>(value));
    }
    if (ZKBoolFromObject(text))
        return initWithBool(true);
    if (meansNo(text))
        return initWithBool(false);
    // Text without leading digits gives 0, and a number too large for 64 bits is held at the
    // nearest limit.
    int64_t value = std::strtoll(text->getCString(), nullptr, 10);
    // 2147483647 is stored as an int, 2147483648 as a 64-bit integer.
    return fitsInt(value) ? initWithInt(static_cast<int32_t>(value)) : initWithInt64(value);
}

// -- Reading

template <class T>
T ZKNumber::readAs() const {
    // Converts from the stored type to T; a number that was never set reads as 0. The integer
    // getters send real numbers through ZKTruncate instead, because a plain cast of a value that
    // does not fit is undefined.
    switch (getType()) {
    case 'b': return read<uint8_t>() != 0;
    case 'i': return static_cast<T>(read<int32_t>());
    case 'l': return static_cast<T>(read<int64_t>());
    case 'f': return static_cast<T>(read<float>());
    case 'd': return static_cast<T>(read<double>());
    }
    return 0;
}

bool ZKNumber::getBoolValue() const { return getFloatValue() != 0; }

int32_t ZKNumber::getIntValue() const {
    if (isReal())
        return ZKTruncate(getFloatValue());
    int64_t value = readAs<int64_t>();
    // Raises instead of losing the upper bits. The test of the type is needed because an 'i' may
    // hold the smallest 32-bit integer, which fitsInt turns down although it fits.
    if (getType() == 'l' && !fitsInt(value))
        ZKRaiseException("ZKInternalInconsistencyException", "cast from SInt64 to int failed because size");
    return static_cast<int32_t>(value);
}

int64_t ZKNumber::getInt64Value() const { return isReal() ? ZKTruncate<int64_t>(getDoubleValue()) : readAs<int64_t>(); }

float ZKNumber::getFloatValue() const { return readAs<float>(); }

double ZKNumber::getDoubleValue() const { return readAs<double>(); }

ZKString* ZKNumber::getStringValue() {
    // Doubles get twelve decimals here but six in the description: 0.5 is "0.500000000000" against
    // "0.500000".
    return getType() == 'd' ? ZKString::createWithFormat("%0.12f", getDoubleValue()) : getObjectDescription();
}

ZKString* ZKNumber::getObjectDescription() {
    switch (getType()) {
    case 'b': return getBoolValue() ? "YES"_zk : "NO"_zk;
    case 'l': return ZKString::createWithFormat("%lld", getInt64Value());
    case 'f':
    case 'd': return ZKString::createWithFormat("%f", getDoubleValue());
    }
    // Covers 'i' and a number that was never set, which shows as "0".
    return ZKString::createWithFormat("%i", getIntValue());
}

// -- Comparing

bool ZKNumber::isEqual(ZKObject* object) {
    if (object == this)
        return true;
    if (!isMemberOfClassOfObject(object))
        return false;
    ZKNumber* number = static_cast<ZKNumber*>(object);
    // The type of this number, not of the other, chooses how both are read.
    switch (getType()) {
    case 'b': return getBoolValue() == number->getBoolValue();
    case 'd': return getDoubleValue() == number->getDoubleValue();
    case 'f': return getFloatValue() == number->getFloatValue();
    case 'l': return getInt64Value() == number->getInt64Value();
    }
    // A 64-bit number on the other side is compared in 64 bits, because its getIntValue would
    // raise for a value beyond the int range.
    return number->getType() == 'l' ? getInt64Value() == number->getInt64Value()
                                    : getIntValue() == number->getIntValue();
}

uint32_t ZKNumber::getHash() { return static_cast<uint32_t>(getIntValue()); }

int32_t ZKNumber::compare(ZKObject* otherNumber) {
    ZKAssert(otherNumber);
    if (!ZKCast<ZKNumber>(otherNumber))
        ZKRaiseException("ZKInternalInconsistencyException", "it is only allowed to compare ZKNumber with ZKNumber");
    return ZKNumberCompare(this, otherNumber, nullptr);
}

int32_t ZKNumberCompare(ZKObject* first, ZKObject* second, void* context) {
    // Also covers two null pointers.
    if (first == second)
        return 0;
    ZKNumber* firstNumber = ZKCast<ZKNumber>(first);
    ZKNumber* secondNumber = ZKCast<ZKNumber>(second);
    // What is not a number sorts behind the numbers.
    if (!firstNumber)
        return 1;
    if (!secondNumber)
        return -1;
    double difference = firstNumber->getDoubleValue() - secondNumber->getDoubleValue();
    // Reduces the difference to its sign: 5 against 7.5 is -2.5 and gives -1.
    return (difference > 0) - (difference < 0);
}

// -- Archiving

void ZKNumber::encodeWithCoder(ZKCoder* coder) {
    coder->setVersionForClassname("ZKNumber"_zk, 2);
    // The letter goes first, because initWithCoder needs it to choose how to read the value. A
    // number that was never set writes the letter 0 and no value.
    coder->encodeChar(getType());
    switch (getType()) {
    case 'b': coder->encodeBool(getBoolValue()); break;
    case 'i': coder->encodeInt(getIntValue()); break;
    case 'l': coder->encodeInt64(getInt64Value()); break;
    case 'f': coder->encodeFloat(getFloatValue()); break;
    case 'd': coder->encodeDouble(getDoubleValue()); break;
    }
}

// Before version 2 these values were archived as they lay in memory, least significant byte first.
template <class T>
void ZKNumber::decodeRawBytes(ZKCoder* coder, char type) {
    T value = 0;
    // Fills the value byte by byte without reordering, so it relies on a machine that also keeps
    // the least significant byte first.
    coder->decodeBytes(&value, sizeof value);
    store(type, value);
}

void ZKNumber::initWithCoder(ZKCoder* coder) {
    // Affects 'l', 'f' and 'd' alone; 'b' and 'i' are read the same way in every version.
    bool isRaw = coder->getVersionForClassname("ZKNumber"_zk) < 2;
    char type = coder->decodeChar();
    switch (type) {
    case 'b': initWithBool(coder->decodeBool()); break;
    case 'i': initWithInt(coder->decodeInt()); break;
    // The cast to void gives both branches of the conditional the same type, as decodeRawBytes
    // returns nothing.
    case 'l': isRaw ? decodeRawBytes<int64_t>(coder, type) : void(initWithInt64(coder->decodeInt64())); break;
    case 'f': isRaw ? decodeRawBytes<float>(coder, type) : void(initWithFloat(coder->decodeFloat())); break;
    case 'd': isRaw ? decodeRawBytes<double>(coder, type) : void(initWithDouble(coder->decodeDouble())); break;
    case 0: break; // never set, or the read failed
    // The failure is reported through the coder, and nothing is stored in the number.
    default: coder->setFailureReason("Damaged data: unknown type of number."_zk); break;
    }
}
