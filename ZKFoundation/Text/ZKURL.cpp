#include "ZKFoundation/Text/ZKURL.h"

#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

#include <string>
#include <string_view>

ZK_DESCRIBE(ZKURL);

namespace {

ZKString* decode(std::string_view text) {
    std::string escaped;
    for (size_t i = 0; i < text.size(); ++i) {
        escaped += text[i];
        // A "%" without two characters behind it begins no escape: it stands for itself.
        if (text[i] == '%' && i + 2 >= text.size())
            escaped += "25";
    }
    return ZKString::createWithBytesAndEncoding(escaped.data(), static_cast<int32_t>(escaped.size()),
                                                ZKStringEncodingURL);
}

void appendEncoded(ZKString* url, ZKString* text) {
    ZKLockedBytes bytes(text->getDataInEncoding(ZKStringEncodingURL));
    url->appendCStringWithLength(reinterpret_cast<const char*>(bytes.data()), static_cast<int32_t>(bytes.size()));
}

// Reads key=value pairs between "&", up to a piece that is none.
ZKDictionary* createParameters(std::string_view query) {
    ZKRef<ZKDictionary> parameters = ZKNew<ZKDictionary>();
    while (!query.empty()) {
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
    if (characters.size() <= 2)
        return nullptr;
    if (text->getLowercaseString()->hasPrefix("www"_zk))
        return ZKString::createWithFormat("http://%@", text);
    bool beginsWithDrive = characters[1] == u':';
    return beginsWithDrive ? ZKString::createWithFormat("file://localhost/%@", text) : nullptr;
}

} // namespace

ZKURL* ZKURL::createWithString(ZKString* string) { return ZKNew<ZKURL>().autorelease()->initWithString(string); }

ZKURL* ZKURL::createWithStringAndParameters(ZKString* string, ZKDictionary* parameters) {
    return ZKNew<ZKURL>().autorelease()->initWithStringAndParameters(string, parameters);
}

ZKURL* ZKURL::createWithCString(const char* string) {
    ZKAssert(string);
    std::string_view text(string);
    size_t questionMark = text.find('?');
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

    ZKRef<ZKString> url = ZKNew<ZKString>();
    url->appendString(_string);
    const char* separator = "?";
    for (ZKString* key : ZKEach<ZKString>(parameters->getKeys())) {
        url->appendCString(separator);
        appendEncoded(url, key);
        url->appendCString("=");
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
