/*
 * Makes trimmed, filtered and replaced versions of a text. Generic lambdas run through ZKWithTexts
 * on views of the units, and the appendText overloads let them write narrow or wide text alike.
 * Only replaceOccurrencesOfString changes the receiver; getStringByReplacingOccurrencesOfString
 * runs it on a fresh copy. Strings built step by step go through finish last, since it makes them
 * immutable.
 */
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKStringForms.h"

#include <algorithm>
#include <string>

namespace {

ZKString* finish(ZKRef<ZKString>&& string) {
    string->makeImmutable();
    return string.autorelease();
}

void appendText(ZKString* string, std::string_view text) {
    string->appendCStringWithLength(text.data(), static_cast<int32_t>(text.size()));
}
void appendText(ZKString* string, std::u16string_view text) {
    string->appendCharacters(text.data(), static_cast<int32_t>(text.size()));
}

} // namespace

// -- Trimming and removing

ZKString* ZKString::getTrimmedString(ZKString* characters, int32_t options) {
    ZKAssert(characters);
    auto trim = [&](auto text, auto set) {
        // When each unit is in the set, the search yields npos; the minimum turns that into the
        // whole length, as remove_prefix must not go beyond the end.
        if (options & TrimsLeading)
            text.remove_prefix(std::min(text.find_first_not_of(set), text.size()));
        // Here npos + 1 wraps to 0, so a text with nothing to keep loses all its units.
        if (options & TrimsTrailing)
            text.remove_suffix(text.size() - (text.find_last_not_of(set) + 1));
        return ZKStringWithText(text);
    };
    return ZKWithTexts(trim, this, characters);
}

ZKString* ZKString::getStringByTrimmingCharactersInString(ZKString* characters) {
    return getTrimmedString(characters, TrimsLeading | TrimsTrailing);
}

ZKString* ZKString::getStringByRemovingCharactersInString(ZKString* characters) {
    ZKAssert(characters);
    auto remove = [](auto text, auto set) {
        std::basic_string rest(text);
        std::erase_if(rest, [&](auto unit) { return set.find(unit) != set.npos; });
        return ZKStringWithText(rest);
    };
    return ZKWithTexts(remove, this, characters);
}

ZKString* ZKString::getStringWithoutLeadingZeros() {
    auto isDigit = [](auto unit) { return unit >= '0' && unit <= '9'; };
    auto copyWithoutZeros = [&](auto text) {
        std::basic_string<typename decltype(text)::value_type> result;
        bool isInNumber = false;
        for (size_t i = 0; i < text.size(); ++i) {
            // Zeros go only at the start of a run of digits, and only if another digit follows
            // them: "a007" becomes "a7". A run of zeros alone, as in "000", stays whole, because
            // its first zero is kept and marks the number as begun.
            if (text[i] == '0' && !isInNumber) {
                const size_t end = text.find_first_not_of('0', i);
                if (end != text.npos && isDigit(text[end]))
                    i = end;
            }
            result += text[i];
            isInNumber = isDigit(text[i]);
        }
        return ZKStringWithText(result);
    };
    return ZKWithTexts(copyWithoutZeros, this);
}

// -- Replacing

namespace {

template <class Text>
auto replaceFromLeftToRight(Text text, Text target, Text substitute) {
    std::basic_string<typename Text::value_type> result;
    // The target must not be empty, or it would be found at 0 for ever. Substitutes go straight to
    // the result and are not searched in this pass.
    for (size_t location; (location = text.find(target)) != text.npos;) {
        result.append(text.substr(0, location)).append(substitute);
        text.remove_prefix(location + target.size());
    }
    return result.append(text);
}

} // namespace

void ZKString::replaceOccurrencesOfString(ZKString* target, ZKString* substitute) {
    if (!target || target->getLength() == 0 || !substitute)
        return;
    if (!containsString(target) || !canChange())
        return;
    auto replace = [this](auto text, auto targetText, auto substituteText) {
        // This also keeps the loop below from running for ever, since the result would still hold
        // the target.
        if (targetText == substituteText)
            return;
        // Removing "ab" from "aabb" leaves "ab" after the first pass and nothing after the second.
        auto result = replaceFromLeftToRight(text, targetText, substituteText);
        // What has moved together may be the target again. A longer substitute could go on like that for ever.
        while (substituteText.size() <= targetText.size() && result.find(targetText) != result.npos)
            result = replaceFromLeftToRight(decltype(text)(result), targetText, substituteText);
        // The views may point into this string, so it is emptied only once the result holds its
        // own units.
        removeText();
        appendText(this, result);
    };
    ZKWithTexts(replace, this, target, substitute);
}

ZKString* ZKString::getStringByReplacingOccurrencesOfString(ZKString* target, ZKString* substitute) {
    ZKRef<ZKString> result = ZKNew<ZKString>();
    result->appendString(this);
    result->replaceOccurrencesOfString(target, substitute);
    return finish(std::move(result));
}

ZKString* ZKString::getStringByReplacingLineBreaks(ZKString* substitute) {
    ZKRef<ZKString> result = ZKNew<ZKString>();
    auto isLineBreak = [](char16_t unit) { return unit == '\r' || unit == '\n' || unit == 0x2028 || unit == 0x2029; };
    auto copyLines = [&](auto text) {
        while (!text.empty()) {
            const auto end = std::ranges::find_if(text, isLineBreak);
            const auto length = static_cast<size_t>(end - text.begin());
            appendText(result, text.substr(0, length));
            text.remove_prefix(length);
            if (text.empty())
                return;
            result->appendString(substitute);
            // A carriage return with a line feed behind it is one break and gives one substitute;
            // in the opposite order they give two.
            const bool isPair = text.size() > 1 && text[0] == '\r' && text[1] == '\n';
            text.remove_prefix(isPair ? 2 : 1);
        }
    };
    ZKWithTexts(copyLines, this);
    return finish(std::move(result));
}
