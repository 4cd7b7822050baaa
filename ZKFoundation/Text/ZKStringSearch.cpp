/*
 * Searches, counts, splits and joins texts. rangeOfString and containsString both end in
 * rangeOfStringFromIndex, which reports a miss as ZKInvalidCharacterRangeLocation, while the
 * searches for one unit answer -1. getComponentsSeparatedByString and getLines go through
 * splitByString. Lists and joined strings come back autoreleased, so a caller that keeps them must
 * hold its own reference.
 */
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKStringForms.h"

#include <algorithm>

// -- Finding

ZKRange ZKString::rangeOfString(ZKString* substring) {
    ZKAssert(substring != 0);
    return rangeOfStringFromIndex(substring, 0, _length);
}

ZKRange ZKString::rangeOfStringFromIndex(ZKString* substring, int32_t startIndex, int32_t windowLength) {
    ZKAssert(substring != 0);
    ZKAssert(startIndex >= 0);
    auto find = [&](auto text, auto searched) -> ZKRange {
        // Nothing is found in an empty text, not even an empty one. Testing the start first also
        // keeps substr from throwing when it lies behind the end.
        if (startIndex >= _length || windowLength <= 0)
            return {ZKInvalidCharacterRangeLocation, 0};
        const auto start = static_cast<size_t>(startIndex);
        // An occurrence begins in the window; it may end behind it.
        const size_t searchedLength = static_cast<size_t>(windowLength) + std::max<size_t>(searched.size(), 1) - 1;
        // For start 1, window 2 and "abc", 4 units are searched: in "xyabc" that is "yabc", with a
        // hit at 1, and adding the start gives 2.
        const size_t location = text.substr(start, searchedLength).find(searched);
        if (location == text.npos)
            return {ZKInvalidCharacterRangeLocation, 0};
        return {static_cast<int32_t>(start + location), substring->getLength()};
    };
    return ZKWithTexts(find, this, substring);
}

bool ZKString::containsString(ZKString* substring) {
    return rangeOfString(substring).location != ZKInvalidCharacterRangeLocation;
}

namespace {

template <class Text>
int32_t indexOfUnit(Text text, typename Text::value_type unit) {
    const size_t index = text.find(unit);
    return index == text.npos ? -1 : static_cast<int32_t>(index);
}

template <class Text>
bool isInSet(typename Text::value_type unit, Text set) {
    return set.find(unit) != set.npos;
}

} // namespace

int32_t ZKString::indexOfCharacter(char character) const { return indexOfUnit(getCStringView(), character); }

bool ZKString::containsCharacter(char c) const {
    ZKAssert(c != 0);
    return indexOfCharacter(c) != -1;
}

int32_t ZKString::indexOfUniChar(char16_t character) const { return indexOfUnit(getUniCharsView(), character); }

bool ZKString::containsUniChar(char16_t c) const {
    ZKAssert(c != 0);
    return indexOfUniChar(c) != -1;
}

bool ZKString::consistsOfCharactersInString(ZKString* characters) {
    ZKAssert(characters);
    // An empty text passes, as it has no unit outside the set.
    return ZKWithTexts([](auto text, auto set) { return text.find_first_not_of(set) == text.npos; }, this, characters);
}

float ZKString::getPercentageOfCharactersInString(ZKString* charSet) {
    ZKAssert(charSet);
    if (_length == 0)
        return 0;
    auto countMembers = [](auto text, auto set) {
        return std::ranges::count_if(text, [&](auto unit) { return isInSet(unit, set); });
    };
    // Repeated units count each time: "a1b2" against the digits gives 2 / 4 * 100 = 50.
    return static_cast<float>(ZKWithTexts(countMembers, this, charSet)) / static_cast<float>(_length) * 100;
}

// -- Splitting and joining

ZKList* ZKString::splitByString(ZKString* separator, bool skipsEmptyParts) {
    ZKAssert(separator);
    // An empty separator would be found at 0, and the text would never get shorter.
    ZKAssert(separator->getLength());
    ZKRef<ZKList> parts = ZKNew<ZKList>();
    auto split = [&](auto text, auto separatorText) {
        // A separator at the very end adds no empty part, whatever the flag: "a,,b," split at ","
        // gives "a", "" and "b", or just "a" and "b" with skipsEmptyParts.
        while (!text.empty()) {
            const size_t end = std::min(text.find(separatorText), text.size());
            if (end > 0 || !skipsEmptyParts)
                parts->addObject(ZKStringWithText(text.substr(0, end)));
            text.remove_prefix(std::min(end + separatorText.size(), text.size()));
        }
    };
    ZKWithTexts(split, this, separator);
    return parts.autorelease();
}

ZKList* ZKString::getComponentsSeparatedByString(ZKString* separator) { return splitByString(separator, true); }

ZKList* ZKString::getComponentsSeparatedByCharactersInString(ZKString* separatorChars) {
    ZKAssert(separatorChars);
    ZKAssert(separatorChars->getLength());
    ZKRef<ZKList> components = ZKNew<ZKList>();
    auto split = [&](auto text, auto separators) {
        // Each separator unit splits on its own, and a run of them counts as one: ",a;;b" split at
        // ",;" gives "a" and "b".
        for (size_t end = 0, start = 0; (start = text.find_first_not_of(separators, end)) != text.npos;) {
            end = std::min(text.find_first_of(separators, start), text.size());
            components->addObject(ZKStringWithText(text.substr(start, end - start)));
        }
    };
    ZKWithTexts(split, this, separatorChars);
    return components.autorelease();
}

// Unifying the breaks first lets a single separator do; blank lines are dropped.
ZKList* ZKString::getLines() { return getStringByReplacingLineBreaks("\n"_zk)->splitByString("\n"_zk, true); }

ZKString* ZKString::createByJoiningComponents(ZKList* components, ZKString* separator) {
    ZKRef<ZKString> result = ZKNew<ZKString>();
    bool isFirst = true;
    for (ZKString* component : ZKEach<ZKString>(components)) {
        // A flag, not the length of the result, tells the first component, so an empty one still
        // gets its separator: "" and "a" joined by "," give ",a".
        if (!isFirst)
            result->appendString(separator);
        result->appendString(component);
        isFirst = false;
    }
    result->makeImmutable();
    return result.autorelease();
}
