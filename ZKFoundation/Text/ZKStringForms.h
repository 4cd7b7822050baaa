#pragma once

#include "ZKFoundation/Text/ZKString.h"

#include <optional>
#include <string_view>

// How the operations on strings reach the text in the form that suits all strings they work with.

/// Calls the work with the texts as views: in the 8-bit form while no string has a UTF-16 form, else in UTF-16.
template <class Work, class... Strings>
decltype(auto) ZKWithTexts(Work&& work, const Strings*... strings) {
    if ((strings->hasUniChars() || ...))
        return work(strings->getUniCharsView()...);
    return work(strings->getCStringView()...);
}

/// The value of a digit in any base up to 16; 16 for what is no digit.
inline uint32_t ZKGetDigitValue(char16_t digit) {
    if (digit >= '0' && digit <= '9')
        return digit - '0';
    const char16_t letter = ZKUppercaseCharacter(digit);
    return letter >= 'A' && letter <= 'F' ? letter - 'A' + 10 : 16;
}

/// The byte that these two digits stand for behind a "%". Null where they are none: then that stands for itself.
inline std::optional<uint8_t> ZKDecodeEscape(char16_t first, char16_t second) {
    const uint32_t high = ZKGetDigitValue(first);
    const uint32_t low = ZKGetDigitValue(second);
    return high < 16 && low < 16 ? std::optional(static_cast<uint8_t>(high << 4 | low)) : std::nullopt;
}

inline ZKString* ZKStringWithText(std::string_view text) {
    if (text.empty())
        return ZKString::getEmptyString();
    return ZKString::createWithCStringAndLength(text.data(), static_cast<int32_t>(text.size()));
}
inline ZKString* ZKStringWithText(std::u16string_view text) {
    return ZKString::createWithCharacters(text.data(), static_cast<int32_t>(text.size()));
}
