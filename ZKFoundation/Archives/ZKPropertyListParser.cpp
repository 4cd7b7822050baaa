#include "ZKFoundation/Archives/ZKPropertyListParser.h"

#include "ZKFoundation/Archives/ZKPropertyListText.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKScanner.h"
#include "ZKFoundation/Text/ZKStringForms.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>

ZK_DESCRIBE(ZKPropertyListParser);

namespace {

constexpr auto notFound = std::u16string_view::npos;
constexpr std::u16string_view whiteSpace = u"\t\n\v\f\r ";
constexpr std::u16string_view numberCharacters = u"-+.0123456789";

bool isTokenCharacter(char16_t character) {
    // "-", ".", "/" and ":" stand around the digits.
    return (character >= u'A' && character <= u'Z') || (character >= u'a' && character <= u'z') ||
           (character >= u'-' && character <= u':') || character == u'_' || character == u'$' || character == u'+';
}

bool isHexDigit(char16_t character) { return ZKGetDigitValue(character) < 16; }

ZKRef<ZKString> createString(std::u16string_view text) {
    return ZKString::createWithCharacters(text.data(), static_cast<int32_t>(text.size()));
}

ZKRef<ZKObject> createNumber(ZKString* token) {
    if (!token->containsCharacter('.'))
        return ZKReadPropertyListInteger(token->getCString());
    double value = 0;
    ZKScanner::createWithString(token)->scanDouble(&value);
    return ZKNumber::createWithFloat(static_cast<float>(value));
}

} // namespace

ZKObject* ZKPropertyListParser::parseContentsOfFile(ZKFilePath* path) {
    ZKData* data = ZKData::createWithContentsOfFile(path);
    return data ? parseData(data) : nullptr;
}

ZKObject* ZKPropertyListParser::parseData(ZKData* data) {
    ZKAssert(data);
    ZKRef<ZKPropertyListParser> parser = ZKNew<ZKPropertyListParser>();
    parser->setString(ZKString::createWithUTF8String(ZKGetPropertyListText(data)));
    return parser->parseValue().autorelease();
}

void ZKPropertyListParser::setString(ZKString* string) {
    _string = string;
    _rest = string->getUniCharsView();
}

// -- Values

ZKRef<ZKObject> ZKPropertyListParser::parseValue() {
    skipWhiteSpace();
    if (_rest.empty())
        return nullptr;
    switch (_rest.front()) {
    case u'{':
    case u'(': return parseContainer(takeCharacter());
    case u'<': takeCharacter(); return parseBytes();
    case u'"':
    case u'\'': return ZKReadPropertyListString(parseQuotedString(takeCharacter()));
    }
    std::u16string_view token = parseToken();
    if (token.empty())
        return nullptr;
    ZKRef<ZKString> string = createString(token);
    bool isNumber = token.find_first_not_of(numberCharacters) == notFound;
    return isNumber ? createNumber(string) : string;
}

ZKRef<ZKObject> ZKPropertyListParser::parseContainer(char16_t opening) {
    if (_depth == ZKPropertyListMaximumDepth)
        return nullptr;
    ++_depth;
    bool isDictionary = opening == u'{';
    ZKRef<ZKObject> container = isDictionary ? parseDictionary() : parseList();
    --_depth;
    skipWhiteSpace();
    return take(isDictionary ? u'}' : u')') ? container : nullptr;
}

ZKRef<ZKObject> ZKPropertyListParser::parseDictionary() {
    ZKRef<ZKDictionary> dictionary = ZKNew<ZKDictionary>();
    do {
        ZKRef<ZKString> key = parseKey();
        if (!key)
            break;
        skipWhiteSpace();
        // A key alone is its own value.
        bool standsAlone = !_rest.empty() && _rest.front() == u';';
        ZKRef<ZKObject> value = standsAlone ? ZKRef<ZKObject>(key) : take(u'=') ? parseValue() : nullptr;
        if (!value)
            return nullptr;
        ZKAddPropertyListEntry(dictionary, value, key);
        skipWhiteSpace();
    } while (take(u';'));
    return dictionary;
}

ZKRef<ZKObject> ZKPropertyListParser::parseList() {
    ZKRef<ZKList> list = ZKNew<ZKList>();
    do {
        ZKRef<ZKObject> value = parseValue();
        if (!value)
            break;
        list->addObject(value);
        skipWhiteSpace();
    } while (take(u','));
    return list;
}

ZKRef<ZKObject> ZKPropertyListParser::parseBytes() {
    std::string bytes;
    for (skipWhiteSpace(); !take(u'>'); skipWhiteSpace()) {
        std::u16string_view digits = parseToken();
        if (digits.empty() || digits.size() % 2 != 0 || !std::ranges::all_of(digits, isHexDigit))
            return nullptr;
        for (size_t i = 0; i < digits.size(); i += 2)
            bytes += static_cast<char>(ZKGetDigitValue(digits[i]) << 4 | ZKGetDigitValue(digits[i + 1]));
    }
    return ZKData::createWithBytes(bytes.data(), static_cast<int32_t>(bytes.size()));
}

// -- Texts

ZKRef<ZKString> ZKPropertyListParser::parseKey() {
    skipWhiteSpace();
    if (!_rest.empty() && (_rest.front() == u'"' || _rest.front() == u'\''))
        return parseQuotedString(takeCharacter());
    std::u16string_view token = parseToken();
    return token.empty() ? nullptr : createString(token);
}

// A string that does not end takes the rest of the text.
ZKRef<ZKString> ZKPropertyListParser::parseQuotedString(char16_t quote) {
    const char16_t stops[] = {quote, u'\\', 0};
    std::u16string text;
    for (;;) {
        size_t length = std::min(_rest.find_first_of(stops), _rest.size());
        text += _rest.substr(0, length);
        _rest.remove_prefix(length);
        if (_rest.empty() || takeCharacter() == quote)
            return createString(text);
        if (!_rest.empty())
            text += parseEscape();
    }
}

// Reads on behind a backslash.
char16_t ZKPropertyListParser::parseEscape() {
    char16_t character = takeCharacter();
    switch (character) {
    case u'a': return u'\a';
    case u'b': return u'\b';
    case u'f': return u'\f';
    case u'n': return u'\n';
    case u'r': return u'\r';
    case u't': return u'\t';
    case u'v': return u'\v';
    case u'U': break;
    default:
        if (character >= u'0' && character <= u'7')
            ZKNotImplemented();
        return character;
    }
    uint32_t unit = 0;
    for (int digit = 0; digit < 4 && !_rest.empty() && isHexDigit(_rest.front()); ++digit)
        unit = unit << 4 | ZKGetDigitValue(takeCharacter());
    return static_cast<char16_t>(unit);
}

std::u16string_view ZKPropertyListParser::parseToken() {
    std::u16string_view token(_rest.begin(), std::ranges::find_if_not(_rest, isTokenCharacter));
    _rest.remove_prefix(token.size());
    return token;
}

// -- Characters

char16_t ZKPropertyListParser::takeCharacter() {
    char16_t character = _rest.front();
    _rest.remove_prefix(1);
    return character;
}

bool ZKPropertyListParser::take(char16_t character) {
    bool isThere = _rest.starts_with(character);
    if (isThere)
        _rest.remove_prefix(1);
    return isThere;
}

void ZKPropertyListParser::skipWhiteSpace() {
    auto skipPast = [&](std::u16string_view end) {
        size_t position = _rest.find(end, 2);
        _rest.remove_prefix(position == notFound ? _rest.size() : position + end.size());
    };
    for (;;) {
        _rest.remove_prefix(std::min(_rest.find_first_not_of(whiteSpace), _rest.size()));
        if (_rest.starts_with(u"//"))
            skipPast(u"\n");
        else if (_rest.starts_with(u"/*"))
            skipPast(u"*/");
        else
            return;
    }
}

// -- Which form

bool ZKIsTextPropertyListFile(ZKFilePath* path) {
    ZKData* data = ZKData::createWithContentsOfFile(path);
    if (!data)
        return false;
    ZKLockedBytes bytes(data);
    return ZKIsTextPropertyListData(bytes.data(), static_cast<int32_t>(bytes.size()));
}

bool ZKIsTextPropertyListData(const void* bytes, int32_t length) {
    using namespace std::string_view_literals;
    std::string_view text(static_cast<const char*>(bytes), static_cast<size_t>(length));
    auto skipPast = [&](std::string_view end) {
        size_t position = text.find(end, 2);
        text.remove_prefix(position == text.npos ? text.size() : position + end.size());
    };
    while (!text.empty()) {
        if ("\0 \r\t\n"sv.find(text.front()) != text.npos)
            text.remove_prefix(1);
        else if (text.starts_with("\xFF\xFE") || text.starts_with("\xFE\xFF"))
            text.remove_prefix(2);
        else if (text.starts_with("//"))
            skipPast("\n");
        else if (text.starts_with("/*"))
            skipPast("*/");
        else
            return text.front() == '{';
    }
    return false;
}
