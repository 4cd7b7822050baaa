/*
 * Manages the buffers behind a string and the operations that read, cut and change its text.
 * Factories fill a new mutable string through the append methods and then freeze it. A change
 * checks that the string is mutable, obtains a writable form and writes there; a write to the
 * UTF-16 form ends by dropping the 8-bit one, which would still hold the old text. Const readers
 * may create the missing form and publish it atomically, so that threads sharing an immutable
 * string agree on one buffer.
 */
#include "ZKFoundation/Text/ZKString.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKStringForms.h"

#include <algorithm>
#include <cstring>
#include <utility>

ZK_DESCRIBE(ZKString)
    .method<&ZKString::getLastPathComponent>("getLastPathComponent")
    .unannouncedMethod<&ZKString::getCapitalizedString>("getCapitalizedString")
    .unannouncedMethod<&ZKString::getCapitalizedFirstCharacterString>("getCapitalizedFirstCharacterString")
    .unannouncedMethod<&ZKString::getSingularizedString>("getSingularizedString")
    .unannouncedMethod<&ZKString::getPluralizedString>("getPluralizedString");

ZKString::~ZKString() { removeText(); }

// -- Making strings

namespace {

// The string stays mutable while `fill` runs, because the append methods refuse an immutable one.
template <class Fill>
ZKString* createImmutable(Fill&& fill) {
    ZKRef<ZKString> string = ZKNew<ZKString>();
    fill(string.get());
    string->makeImmutable();
    return string.autorelease();
}

} // namespace

ZKString* ZKString::createWithCString(const char* chars) {
    if (!chars)
        return getEmptyString();
    return createImmutable([&](ZKString* string) { string->appendCString(chars); });
}

ZKString* ZKString::createWithCStringAndLength(const char* chars, int32_t length) {
    return createWithBytesAndEncoding(chars, length, ZKStringEncodingWindowsLatin1);
}

// The length comes from strlen, so this fits only encodings without zero bytes inside the text;
// UTF-16 needs the variant with a length.
ZKString* ZKString::createWithCStringAndEncoding(const char* bytes, int32_t encoding) {
    ZKAssert(bytes);
    return createWithBytesAndEncoding(bytes, checkedLength(std::strlen(bytes)), encoding);
}

ZKString* ZKString::createWithBytesAndEncoding(const void* bytes, int32_t length, int32_t encoding) {
    return createImmutable([&](ZKString* string) { string->appendBytesInEncoding(bytes, length, encoding); });
}

ZKString* ZKString::createWithCharacters(const char16_t* characters, int32_t count) {
    // Tested before the pointer, so null characters are allowed when the count is 0.
    if (count == 0)
        return getEmptyString();
    ZKAssert(characters);
    ZKAssert(count >= 1);
    return createImmutable([&](ZKString* string) { string->appendCharacters(characters, count); });
}

ZKString* ZKString::createWithString(ZKString* string) {
    return createImmutable([&](ZKString* copy) { copy->appendString(string); });
}

ZKString* ZKString::createWithUTF8String(std::string_view bytes) {
    return createWithBytesAndEncoding(bytes.data(), checkedLength(bytes.size()), ZKStringEncodingUTF8);
}

// The check precedes the cast, so a size beyond 32 bits cannot wrap round to a small length.
int32_t ZKString::checkedLength(size_t length) {
    ZKAssert(length <= size_t{maximumLength});
    return static_cast<int32_t>(length);
}

ZKString* ZKString::getImmutableString() { return _isMutable ? createWithString(this) : this; }

// -- The two forms

namespace {

// Another thread may have made the form in the meantime: then that one stays.
template <class Unit>
const Unit* publishForm(std::atomic<const Unit*>& form, const Unit* text) {
    // The exchange succeeds only while the form is still null. Release order makes the finished
    // text visible to threads that load the pointer with acquire; a thread that loses frees its
    // own buffer and uses the winner's.
    const Unit* present = nullptr;
    if (form.compare_exchange_strong(present, text, std::memory_order_acq_rel, std::memory_order_acquire))
        return text;
    delete[] text;
    return present;
}

} // namespace

// An empty text answers a constant and stores nothing, so a form can still be null after it was
// asked for. Otherwise the buffer has exactly `_length` units and a NUL, with no spare room.
const char* ZKString::convertUniCharsToChars() const {
    if (_length == 0)
        return "";
    char* chars = new char[static_cast<size_t>(_length) + 1];
    ZKConvertUniCharsToBytes(getUniChars(), chars, ZKStringEncodingWindowsLatin1, _length);
    return publishForm<char>(_chars, chars);
}

const char16_t* ZKString::convertCharsToUniChars() const {
    if (_length == 0)
        return u"";
    char16_t* uniChars = new char16_t[static_cast<size_t>(_length) + 1];
    ZKConvertBytesToUniChars(getCString(), uniChars, ZKStringEncodingWindowsLatin1, _length);
    return publishForm<char16_t>(_uniChars, uniChars);
}

// -- Memory of the text

template <class Unit>
void ZKString::removeForm(std::atomic<const Unit*>& form) {
    const Unit* text = form.load(std::memory_order_relaxed);
    form.store(nullptr, std::memory_order_relaxed);
    // Only memory from new[] may be deleted. The inline buffer is part of the object, and a
    // literal belongs to the program. The literal flag concerns the 8-bit form alone, so removing
    // the UTF-16 form leaves it set.
    const bool isShortText = static_cast<const void*>(text) == &_shortText;
    const bool isLiteral = sizeof(Unit) == sizeof(char) && std::exchange(_isLiteral, false);
    if (!isShortText && !isLiteral)
        delete[] text;
}

void ZKString::removeText() {
    removeForm(_chars);
    removeForm(_uniChars);
    _length = 0;
    _capacity = 0;
}

template <class Unit>
Unit* ZKString::allocateText(int32_t length) {
    // Both forms share the one inline buffer, so it is handed out only when neither lives there.
    // Its 26 bytes hold 25 chars or 12 UTF-16 units, each with a NUL.
    const void* shortText = &_shortText;
    constexpr int32_t shortCapacity = sizeof _shortText / sizeof(Unit) - 1;
    if (length <= shortCapacity && _chars != shortText && _uniChars != shortText) {
        _capacity = shortCapacity;
        if constexpr (std::is_same_v<Unit, char>)
            return _shortText.chars;
        else
            return _shortText.uniChars;
    }
    // A text that has grown will grow again.
    _capacity = std::max(length, _capacity < maximumLength / 2 ? 2 * _capacity : maximumLength);
    // `_capacity` leaves out the NUL, hence the extra unit. A text that outgrows the inline 25
    // chars with a length of 30 gets a capacity of 50 and 51 units.
    return new Unit[static_cast<size_t>(_capacity) + 1];
}

template <class Unit>
void ZKString::appendToForm(std::atomic<const Unit*>& form, const Unit* text, int32_t length) {
    // Subtracting from the maximum keeps the check itself from overflowing.
    ZKAssert(length <= maximumLength - _length);
    const int32_t newLength = _length + length;
    const Unit* oldText = form.load(std::memory_order_relaxed);
    // A literal, and a form that is not there yet, have no capacity at all.
    const bool staysInPlace = _capacity > 0 && newLength <= _capacity;
    Unit* newText = staysInPlace ? const_cast<Unit*>(oldText) : allocateText<Unit>(newLength);
    if (!staysInPlace)
        std::copy_n(oldText, _length, newText);
    std::copy_n(text, length, newText + _length);
    newText[newLength] = 0;
    // The text may have been a part of the old one, which goes only now.
    if (!staysInPlace) {
        // Must follow both copies. For a literal it deletes nothing but clears the flag, so the
        // new buffer is later freed like any other.
        removeForm(form);
        form.store(newText, std::memory_order_relaxed);
    }
    _length = newLength;
}
// Also called where bytes are decoded.
template void ZKString::appendToForm(std::atomic<const char*>& form, const char* text, int32_t length);

// Makes the UTF-16 form the one that `_capacity` describes. With no 8-bit form there is nothing to
// do, as the text is already UTF-16 or empty.
void ZKString::prepareUniChars() {
    if (!_chars.load(std::memory_order_relaxed))
        return;
    // getUniChars stores no form for an empty text, so both forms go and the next append starts
    // afresh, with the inline buffer free.
    if (_length == 0) {
        removeText();
        return;
    }
    // Called for its effect: it stores the UTF-16 form if that is missing.
    getUniChars();
    // Either form may have been made from the other, and then it has no room to spare.
    _capacity = _length;
}

// The caller must remove the 8-bit form after writing. The answer may be null when the text is
// empty.
char16_t* ZKString::getWritableUniChars() {
    prepareUniChars();
    return const_cast<char16_t*>(_uniChars.load(std::memory_order_relaxed));
}

char* ZKString::getWritableChars() {
    // A literal must not be written to. Its capacity is 0, so appending nothing forces a copy into
    // memory of the string's own.
    if (_isLiteral)
        appendToForm(_chars, "", 0);
    return const_cast<char*>(_chars.load(std::memory_order_relaxed));
}

// -- Reading

char ZKString::getCharAtIndex(int32_t index) const {
    ZKAssertNamed(index >= 0, "i >= 0");
    if (!_chars && !_uniChars)
        ZKError("ZKString::getCharAtIndex(). Index needs to be positive.");
    // At or past the end this answers NUL, where getCharacterAtIndex asserts.
    return index < _length ? getCString()[index] : '\0';
}

char16_t ZKString::getCharacterAtIndex(int32_t index) const {
    ZKAssertNamed(index >= 0, "i >= 0");
    ZKAssertNamed(index < _length, "i < _uniCharLength");
    return getUniChars()[index];
}

void ZKString::getPascalString(void* buffer, int32_t bufferSize) const {
    ZKAssert(buffer);
    ZKAssert(bufferSize > 0);
    // The length must fit one byte and leave room for itself. With a buffer of 10 and a text of 20
    // it is 9; the text then fills the buffer and no NUL follows.
    const int32_t length = std::min({_length, 255, bufferSize - 1});
    auto* bytes = static_cast<uint8_t*>(buffer);
    bytes[0] = static_cast<uint8_t>(length);
    std::memcpy(bytes + 1, getCString(), static_cast<size_t>(length));
    if (length > 0 && length + 1 < bufferSize)
        bytes[length + 1] = 0;
}

ZKString* ZKString::getSubstringWithRange(int32_t location, int32_t length) {
    ZKAssertNamed(location >= 0, "aRange.location >= 0");
    // Written so that no sum can overflow.
    ZKAssertNamed(location <= _length && length <= _length - location,
                  "aRange.location + aRange.length <= getLength()");
    ZKAssertNamed(length >= 0, "aRange.length >= 0");
    auto start = static_cast<size_t>(location);
    auto count = static_cast<size_t>(length);
    return ZKWithTexts([&](auto text) { return ZKStringWithText(text.substr(start, count)); }, this);
}

// An index equal to the length gives an empty string; a greater one fails the assertion on the
// location.
ZKString* ZKString::getSubstringFromIndex(int32_t index) { return getSubstringWithRange(index, _length - index); }

ZKString* ZKString::getSubstringToIndex(int32_t index) { return getSubstringWithRange(0, index); }

// -- Changing

bool ZKString::canChange() const {
    if (!_isMutable)
        ZKError("Cannot modify an immutable string %s", getCString());
    return _isMutable;
}

void ZKString::appendString(ZKString* string) {
    if (!string)
        return;
    // One UTF-16 side is enough to append in UTF-16, so that no character is forced into the 8-bit
    // code page. Null leaves the text as it is.
    if (hasUniChars() || string->hasUniChars())
        appendCharacters(string->getUniChars(), string->_length);
    else
        appendCStringWithLength(string->getCString(), string->_length);
}

void ZKString::appendCString(const char* chars) {
    ZKAssertNamed(chars, "c != 0");
    appendCStringWithLength(chars, checkedLength(std::strlen(chars)));
}

void ZKString::appendCStringWithLength(const char* chars, int32_t length) {
    appendBytesInEncoding(chars, length, ZKStringEncodingWindowsLatin1);
}

void ZKString::appendCharacters(const char16_t* characters, int32_t count) {
    if (!canChange() || count == 0)
        return;
    ZKAssert(characters);
    ZKAssertNamed(count >= 0, "numChars >= 0");
    // Brings the existing text into UTF-16 before anything is added behind it.
    prepareUniChars();
    appendToForm(_uniChars, characters, count);
    removeForm(_chars);
}

void ZKString::setString(ZKString* string) {
    // Setting a string to itself must stop here, since removeText would destroy the source. Null
    // empties the string.
    if (string == this || !canChange())
        return;
    removeText();
    appendString(string);
}

void ZKString::setCString(const char* chars) {
    ZKAssertNamed(chars, "c != 0");
    setCStringWithLength(chars, checkedLength(std::strlen(chars)));
}

void ZKString::setCStringWithLength(const char* chars, int32_t length) {
    ZKAssertNamed(chars, "c != 0");
    ZKAssert(length >= 0);
    if (!canChange())
        return;
    // The old text goes before `chars` is read, so `chars` must not point into it.
    removeText();
    appendCStringWithLength(chars, length);
}

void ZKString::setCharacters(const char16_t* characters, int32_t count) {
    ZKAssert(_isMutable);
    ZKAssertNamed(count >= 0, "numChars >= 0");
    removeText();
    appendCharacters(characters, count);
}

void ZKString::setCharacterAtIndex(char16_t character, int32_t index) {
    ZKAssertNamed(index >= 0, "i >= 0");
    ZKAssertNamed(index < _length, "i < getLength()");
    if (!canChange())
        return;
    getWritableUniChars()[index] = character;
    removeForm(_chars);
}

void ZKString::replaceCharacter(char from, char to) {
    ZKAssert(_isMutable);
    if (hasUniChars()) {
        char16_t* uniChars = getWritableUniChars();
        // Going through uint8_t avoids sign extension: byte 0xE9 becomes 0x00E9, not 0xFFE9.
        std::replace(uniChars, uniChars + _length, char16_t{static_cast<uint8_t>(from)},
                     char16_t{static_cast<uint8_t>(to)});
        removeForm(_chars);
    } else {
        char* chars = getWritableChars();
        std::replace(chars, chars + _length, from, to);
        // Replacing by NUL ends the text at the first one: "a,b" with the comma replaced has
        // length 1.
        _length = static_cast<int32_t>(std::find(chars, chars + _length, '\0') - chars);
    }
}

void ZKString::setLength(int32_t newLength) {
    ZKAssert(newLength >= 0);
    // Only shortens; even the present length is refused.
    ZKAssert(newLength < getLength());
    if (!canChange())
        return;
    if (hasUniChars()) {
        getWritableUniChars()[newLength] = 0;
        removeForm(_chars);
    } else {
        getWritableChars()[newLength] = '\0';
    }
    _length = newLength;
}

void ZKString::replaceCharactersInRange(int32_t location, int32_t length, ZKString* string) {
    ZKAssertNamed(location >= 0, "aRange.location >= 0");
    ZKAssertNamed(length >= 0, "aRange.length >= 0");
    ZKAssertNamed(location <= _length && length <= _length - location,
                  "aRange.location + aRange.length <= getLength()");
    if (!canChange())
        return;
    // The new text goes to the end, and from there before what follows the range.
    const int32_t oldLength = _length;
    appendString(string);
    // Nothing was there and nothing was added, so there may be no buffer to move within.
    if (_length == 0)
        return;
    const auto moveIntoPlace = [&](auto* text) {
        // Replacing 2 units at 1 of "abcdef" by "XYZ": the append gives "abcdefXYZ", the rotation
        // "abcXYZdef", and the copy closes the gap to "aXYZdef". The copy takes one unit more to
        // bring the NUL along, and the length falls from 9 to 7.
        std::rotate(text + location + length, text + oldLength, text + _length);
        std::copy(text + location + length, text + _length + 1, text + location);
    };
    // Asked only after the append, which may have switched the text to UTF-16.
    if (hasUniChars()) {
        moveIntoPlace(getWritableUniChars());
        removeForm(_chars);
    } else {
        moveIntoPlace(getWritableChars());
    }
    _length -= length;
}

// -- As an object

uint32_t ZKString::getHash() {
    const uint32_t cachedHash = _hash.load(std::memory_order_relaxed);
    if (cachedHash != noHash)
        return cachedHash;
    const uint32_t hash = hashOfCString(getCStringView());
    // A mutable text may still change, so its hash is computed at each call. Threads that race
    // here store the same value, which is why relaxed order is enough. A hash equal to `noHash` is
    // simply computed again.
    if (!_isMutable)
        _hash.store(hash, std::memory_order_relaxed);
    return hash;
}

ZKString* ZKString::getObjectDescription() {
    // Letters alone stand bare; anything else, the empty text included, is put in quotes. For a
    // word the answer is this very object, so a mutable one can still change afterwards.
    const bool isWord =
        _length > 0 && consistsOfCharactersInString("qwertzuiopasdfghjklyxcvbnmQWERTZUIOPASDFGHJKLYXCVBNM"_zk);
    return isWord ? this : createWithFormat("\"%@\"", this);
}
