/*
 * Decides how two strings relate: their order, their equality, the beginnings and ends they share,
 * and whether one fits a wildcard pattern. Order and equality are read from the 16-bit forms when
 * both strings have one, and otherwise from the 8-bit forms; the wildcard matcher reads its text
 * as UTF-16 units. Methods that take a plain object pass it through `checkedString`, except
 * `isEqual`, which answers false for an object of another class.
 */
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKPatternAnalyzer.h"
#include "ZKFoundation/Text/ZKStringForms.h"

#include <algorithm>

// -- Order and equality

namespace {

// Bytes have the order of signed numbers: in the 8-bit form accented letters stand before all of ASCII.
int32_t getOrder(char character) { return static_cast<signed char>(character); }
int32_t getOrder(char16_t character) { return character; }

// The first pair of units that differs decides; without one the shorter text comes first, so "ab"
// stands before "abc". Case is ignored by folding to capitals, which also moves letters against
// signs: 'a' (97) stands behind '_' (95), but folded to 'A' (65) before it.
template <class Text>
int32_t compareTexts(Text a, Text b, bool ignoresCase) {
    const size_t sharedLength = std::min(a.size(), b.size());
    for (size_t i = 0; i < sharedLength; ++i) {
        const int32_t orderOfA = getOrder(ignoresCase ? ZKUppercaseCharacter(a[i]) : a[i]);
        const int32_t orderOfB = getOrder(ignoresCase ? ZKUppercaseCharacter(b[i]) : b[i]);
        if (orderOfA != orderOfB)
            return orderOfA < orderOfB ? -1 : 1;
    }
    return a.size() == b.size() ? 0 : a.size() < b.size() ? -1 : 1;
}

// The other object as a string; raises when it is something else.
ZKString* checkedString(ZKObject* otherObject, const char* operation) {
    ZKAssert(otherObject);
    auto* string = ZKCast<ZKString>(otherObject);
    if (!string)
        ZKRaiseException("ZKInternalInconsistencyException", "it is only allowed to send %s() to a string for a string",
                         operation);
    return string;
}

} // namespace

int32_t ZKString::compareWithOptions(ZKString* string, int32_t options) {
    ZKAssert(string);
    const bool ignoresCase = options & IgnoresCase;
    // The form settles the order too: é is -23 as a signed byte and precedes 'z' (122), but as a
    // UTF-16 unit it is 233 and follows it.
    if (hasUniChars() && string->hasUniChars())
        return compareTexts(getUniCharsView(), string->getUniCharsView(), ignoresCase);
    return compareTexts(getCStringView(), string->getCStringView(), ignoresCase);
}

int32_t ZKString::compare(ZKObject* object) { return compareWithOptions(checkedString(object, "compare"), 0); }

bool ZKString::isEqual(ZKObject* object) {
    if (object == this)
        return true;
    // Class tables are compared by address, so both objects must be of the very same class. The
    // cast below relies on this.
    if (!object || &object->getClassTable() != &getClassTable())
        return false;
    auto* string = static_cast<ZKString*>(object);
    // Texts of different length cannot be equal, which spares reading them.
    if (string->_length != _length)
        return false;
    if (hasUniChars() && string->hasUniChars())
        return getUniCharsView() == string->getUniCharsView();
    return getCStringView() == string->getCStringView();
}

bool ZKString::isCaseInsensitiveEqualTo(ZKObject* object) {
    return compareWithOptions(checkedString(object, "isCaseInsensitiveEqualTo"), IgnoresCase) == 0;
}

bool ZKString::isEqualToCString(std::string_view chars) const { return getCStringView() == chars; }

// -- Shared beginnings and ends

bool ZKString::hasPrefix(ZKString* string) {
    // Null is answered with false before the texts are touched. An empty prefix fits any text.
    return string && ZKWithTexts([](auto text, auto prefix) { return text.starts_with(prefix); }, this, string);
}

bool ZKString::hasSuffix(ZKString* string) {
    return string && ZKWithTexts([](auto text, auto suffix) { return text.ends_with(suffix); }, this, string);
}

int32_t ZKString::getCommonPrefixLength(ZKString* string2) {
    ZKAssert(string2);
    auto countSharedUnits = [](auto text, auto other) {
        // Given both ends, `mismatch` stops at the shorter text. "abcd" and "abxy" part at index
        // 2, which is the result.
        const auto end = std::mismatch(text.begin(), text.end(), other.begin(), other.end()).first;
        return static_cast<int32_t>(end - text.begin());
    };
    return ZKWithTexts(countSharedUnits, this, string2);
}

// The first string is the candidate, and the others cut it down: "abcd", "abxy" and "a" leave
// "abcd", then "ab", then "a". The result is null when the list is empty or nothing is shared.
ZKString* ZKString::getCommonPrefixOfStrings(ZKList* strings) {
    ZKString* prefix = nullptr;
    for (ZKString* string : ZKEach<ZKString>(strings)) {
        if (!prefix)
            prefix = string;
        const int32_t length = prefix->getCommonPrefixLength(string);
        if (length < prefix->getLength())
            prefix = prefix->getSubstringToIndex(length);
    }
    return prefix && prefix->getLength() > 0 ? prefix : nullptr;
}

// -- Wildcards

namespace {

// Walks a text beside a pattern. When they part behind a "*", the star takes one unit more of the text; a star further
// left need not be tried again, since it would only find what this one did.
class WildcardMatch {
public:
    // The view does not own its units, so the text must outlive the match.
    WildcardMatch(ZKString* text, ZKString* pattern) : _text(text->getUniCharsView()) { _pattern->setString(pattern); }

    // A unit of 0 stands for the end on either side, and the match succeeds when both get there
    // together. With "*ab" on "aab", the star first stops at index 0; 'b' then meets the second
    // 'a', the star moves on to index 1, and "ab" fits.
    bool matches() {
        readBoth();
        while (_patternUnit || _textUnit) {
            if (_patternUnit == u'*') {
                // Several stars in a row count as one. If nothing follows them the unit becomes 0,
                // and the star takes the rest of the text.
                while (_patternUnit == u'*')
                    _patternUnit = _pattern->getNextCharacter();
                if (!extendStar())
                    return false;
            } else if (_patternUnit == u'[' && _textUnit) {
                if (!ZKIsCharacterInClass(_pattern->getCharacterClass(), _textUnit))
                    return false;
                readBoth();
            } else if (_patternUnit == _textUnit || (_patternUnit == u'?' && _textUnit)) {
                readBoth();
            } else if (!_hasStar || !returnToStar()) {
                return false;
            }
        }
        return true;
    }

private:
    void readBoth() {
        _patternUnit = _pattern->getNextCharacter();
        readText();
    }
    // The index already points behind the unit that is held. At the end it stays put and the unit
    // is 0.
    void readText() { _textUnit = _textIndex < _text.size() ? _text[_textIndex++] : u'\0'; }

    // Lets the star take units up to one that the pattern goes on with. False when the text ends before.
    bool extendStar() {
        // A "?" fits any unit, so the star need not look further for it.
        while (_textUnit && _patternUnit != u'?' && _patternUnit != _textUnit)
            readText();
        _hasStar = true;
        _unitBehindStar = _patternUnit;
        _patternIndex = _pattern->getIndex();
        // This is the place behind the unit at which the star stopped. Reading from here on a
        // return therefore makes the star one unit longer.
        _textIndexBehindStar = _textIndex;
        return _textUnit || !_patternUnit;
    }

    bool returnToStar() {
        _patternUnit = _unitBehindStar;
        _pattern->setIndex(_patternIndex);
        // `setIndex` leaves the old unit in the analyzer, and `getNextCharacter` would hand that
        // one out next.
        _pattern->updateCurrentCharacter();
        _textIndex = _textIndexBehindStar;
        readText();
        return extendStar();
    }

    std::u16string_view _text;
    size_t _textIndex = 0;
    char16_t _textUnit = 0;
    ZKRef<ZKPatternAnalyzer> _pattern = ZKNew<ZKPatternAnalyzer>();
    char16_t _patternUnit = 0;

    bool _hasStar = false;
    char16_t _unitBehindStar = 0;
    int32_t _patternIndex = 0;
    size_t _textIndexBehindStar = 0;
};

} // namespace

bool ZKString::matchWildcardPattern(ZKString* pattern, bool ignoresCase) {
    // Text and pattern are both lowered, so the matcher itself knows nothing of case.
    if (ignoresCase)
        return WildcardMatch(getLowercaseString(), pattern->getLowercaseString()).matches();
    return WildcardMatch(this, pattern).matches();
}

bool ZKString::isLike(ZKObject* pattern) { return matchWildcardPattern(checkedString(pattern, "isLike"), false); }

bool ZKString::isCaseInsensitiveLike(ZKObject* pattern) {
    return matchWildcardPattern(checkedString(pattern, "isCaseInsensitiveLike"), true);
}
