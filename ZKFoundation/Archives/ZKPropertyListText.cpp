#include "ZKFoundation/Archives/ZKPropertyListText.h"

#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <limits>

namespace {

bool isASCII(char character) { return static_cast<uint8_t>(character) < 0x80; }

// Takes one character from the front of the bytes, which is not ASCII, and appends it.
void repairCharacter(std::string_view& bytes, std::string& text) {
    // The leading ones of the first byte tell how long a sequence is.
    auto length = std::min<size_t>(std::countl_one(static_cast<uint8_t>(bytes.front())), bytes.size());
    char16_t units[9];
    if (ZKConvertBytesToUniChars(bytes.data(), units, ZKStringEncodingUTF8, static_cast<int32_t>(length)) > 0) {
        text += bytes.substr(0, length);
    } else {
        length = 1;
        char sequence[8];
        ZKConvertBytesToUniChars(bytes.data(), units, ZKStringEncodingWindowsLatin1, 1);
        ZKConvertUniCharsToBytes(units, sequence, ZKStringEncodingUTF8, 1);
        text += sequence;
    }
    bytes.remove_prefix(length);
}

std::string repairText(std::string_view bytes) {
    std::string text;
    text.reserve(bytes.size());
    while (!bytes.empty()) {
        auto plainEnd = std::ranges::find_if_not(bytes, isASCII);
        text.append(bytes.begin(), plainEnd);
        bytes.remove_prefix(static_cast<size_t>(plainEnd - bytes.begin()));
        if (!bytes.empty())
            repairCharacter(bytes, text);
    }
    return text;
}

} // namespace

std::string ZKGetPropertyListText(ZKData* data) {
    ZKLockedBytes bytes(data);
    if (bytes.size() == 0)
        return {};
    if (ZKDetectUnicodeByteOrderMark(bytes.data(), static_cast<int32_t>(bytes.size()), nullptr, nullptr))
        return repairText(ZKString::createWithDataAndEncoding(data, ZKStringEncodingUnicode)->getUTF8String());
    return repairText({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

ZKRef<ZKNumber> ZKReadPropertyListInteger(const char* text) {
    constexpr int64_t limit = std::numeric_limits<int32_t>::max();
    int64_t value = std::strtoll(text, nullptr, 10);
    ZKRef<ZKNumber> number = ZKNew<ZKNumber>();
    if (value >= -limit && value <= limit)
        number->initWithInt(static_cast<int32_t>(value));
    else
        number->initWithInt64(value);
    return number;
}

ZKRef<ZKObject> ZKReadPropertyListString(ZKString* string) {
    if (ZKIsTypedValueString(string))
        return ZKValue::createWithString(string);
    return string;
}

void ZKAddPropertyListEntry(ZKDictionary* dictionary, ZKObject* object, ZKString* key) {
    constexpr int32_t smallestLargeCount = 32;
    if (dictionary->getCount() == smallestLargeCount)
        dictionary->setUsesHashIndex(true);
    dictionary->setObjectForKey(object, key);
}
