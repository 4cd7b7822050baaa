/*
 * Builds the text of a URL from short forms, parameters or a percent-encoded C string. Creation
 * passes through initWithString, which completes the text or gives null;
 * initWithStringAndParameters calls it first and then appends the encoded parameters.
 * createWithCString first splits and decodes its query into a dictionary. The finished text is
 * kept in _string, where getString and getStringWithoutScheme read it.
 */
#include "ZKFoundation/Text/ZKURL.h"

#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Text/ZKStringForms.h"
#include "ZKFoundation/Values/ZKData.h"

#include <string>
#include <string_view>

ZK_DESCRIBE(ZKURL);

namespace {

std::string decodeEscapes(std::string_view text) {
    std::string bytes;
    for (size_t i = 0; i < text.size(); ++i) {
        // An escape needs two more characters behind the "%". One that is cut short or cannot be
        // decoded stays as it stands; a good one skips its two digits, so "%41b" becomes "Ab".
        const bool mayBeEscape = text[i] == '%' && i + 2 < text.size();
        const std::optional<uint8_t> escaped = mayBeEscape ? ZKDecodeEscape(text[i + 1], text[i + 2]) : std::nullopt;
        bytes += escaped ? static_cast<char>(*escaped) : text[i];
        i += escaped ? 2 : 0;
    }
    return bytes;
}

// Pages are written in UTF-8. Older ones, and the URLs that are written here, have one byte for each character.
ZKString* decode(std::string_view text) {
    const std::string bytes = decodeEscapes(text);
    ZKString* string = ZKString::createWithUTF8String(bytes);
    // An empty string made from bytes that are not empty is taken as failed UTF-8. A text that is
    // really empty must not go on to the second encoding.
    const bool isUTF8 = string->getLength() > 0 || bytes.empty();
    return isUTF8 ? string
                  : ZKString::createWithBytesAndEncoding(bytes.data(), static_cast<int32_t>(bytes.size()),
                                                         ZKStringEncodingWindowsLatin1);
}

void appendEncoded(ZKString* url, ZKString* text) {
    ZKLockedBytes bytes(text->getDataInEncoding(ZKStringEncodingURL));
    url->appendCStringWithLength(reinterpret_cast<const char*>(bytes.data()), static_cast<int32_t>(bytes.size()));
}

// Reads key=value pairs between "&", up to a piece that is none.
ZKDictionary* createParameters(std::string_view query) {
    ZKRef<ZKDictionary> parameters = ZKNew<ZKDictionary>();
    while (!query.empty()) {
        // The query is split before it is decoded, so an escaped "&" or "=" stays part of its key
        // or value. "a=1&b=2&c&d=4" yields a and b and stops at c.
        std::string_view pair = query.substr(0, query.find('&'));
        size_t equalSign = pair.find('=');
        if (equalSign == std::string_view::npos)
            break;
        parameters->setObjectForKey(decode(pair.substr(equalSign + 1)), decode(pair.substr(0, equalSign)));
        query.remove_prefix(std::min(pair.size() + 1, query.size()));
    }
    return parameters.autorelease();
}

// The whole URL for a text that a user or a resource may have shortened, or null.
ZKString* createCompleteURL(ZKString* text) {
    std::u16string_view characters = text->getUniCharsView();
    if (characters.starts_with(u"//"))
        return ZKString::createWithFormat("file:%@", text);
    if (characters.starts_with(u'/'))
        return ZKString::createWithFormat("file://localhost%@", text);
    if (text->containsString("://"_zk))
        return text->getImmutableString();
    // Guards the look at the second unit below, and turns down a bare drive such as "C:".
    if (characters.size() <= 2)
        return nullptr;
    if (text->getLowercaseString()->hasPrefix("www"_zk))
        return ZKString::createWithFormat("http://%@", text);
    bool beginsWithDrive = characters[1] == u':';
    return beginsWithDrive ? ZKString::createWithFormat("file://localhost/%@", text) : nullptr;
}

} // namespace

// Autorelease comes before init, so the object does not leak when init returns null.
ZKURL* ZKURL::createWithString(ZKString* string) { return ZKNew<ZKURL>().autorelease()->initWithString(string); }

ZKURL* ZKURL::createWithStringAndParameters(ZKString* string, ZKDictionary* parameters) {
    return ZKNew<ZKURL>().autorelease()->initWithStringAndParameters(string, parameters);
}

ZKURL* ZKURL::createWithCString(const char* string) {
    ZKAssert(string);
    std::string_view text(string);
    size_t questionMark = text.find('?');
    // Without a "?" getParameters gives null; a "?" with nothing behind it gives an empty
    // dictionary.
    if (questionMark == std::string_view::npos)
        return createWithStringAndParameters(decode(text), nullptr);
    return createWithStringAndParameters(decode(text.substr(0, questionMark)),
                                         createParameters(text.substr(questionMark + 1)));
}

ZKURL* ZKURL::initWithString(ZKString* string) {
    ZKAssert(string && string->getLength() > 1);
    _string = createCompleteURL(string);
    return _string ? this : nullptr;
}

ZKURL* ZKURL::initWithStringAndParameters(ZKString* string, ZKDictionary* parameters) {
    if (!initWithString(string))
        return nullptr;
    _parameters = parameters;
    if (!parameters || parameters->getCount() == 0)
        return this;

    // The text is built once, here, so later changes to the dictionary do not reach it.
    ZKRef<ZKString> url = ZKNew<ZKString>();
    url->appendString(_string);
    const char* separator = "?";
    for (ZKString* key : ZKEach<ZKString>(parameters->getKeys())) {
        url->appendCString(separator);
        appendEncoded(url, key);
        url->appendCString("=");
        // A key for which no value is returned is still written, as "key=".
        if (auto* value = parameters->getObjectForKey<ZKString>(key))
            appendEncoded(url, value);
        separator = "&";
    }
    url->makeImmutable();
    _string = url;
    return this;
}

ZKString* ZKURL::getString() const { return _string; }

ZKString* ZKURL::getStringWithoutScheme() const {
    ZKAssertNamed(_string, "_string != NULL");
    ZKRange range = _string->rangeOfString("://"_zk);
    ZKAssert(range.location != ZKInvalidCharacterRangeLocation);
    return _string->getSubstringFromIndex(range.location + range.length);
}
