/*
 * Walks once through the text of an XML property list and makes the objects on the way. The view
 * _rest is what is still to be read; each step removes from its front what it has understood.
 * Methods that read an element expect its start tag to be taken and go on past its end tag, so
 * that they can call each other for nested elements. A failure is kept once and empties _rest,
 * which lets all loops and recursions run out without checks of their own. Milder mistakes are
 * noted and raised at the end, unless the caller has asked to have them refused.
 */
#include "ZKFoundation/Archives/ZKXMLPropertyListReader.h"

#include "ZKFoundation/Archives/ZKPropertyListText.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKScanner.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKDate.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <tinyxml.h>

namespace {

// What TinyXML keeps for its own nodes.
struct TinyXML : TiXmlBase {
    using TiXmlBase::errorString;
    using TiXmlBase::IsAlpha;
    using TiXmlBase::ReadName;
    using TiXmlBase::ReadText;
    using TiXmlBase::SkipWhiteSpace;
};

constexpr TiXmlEncoding encoding = TIXML_ENCODING_UTF8;
constexpr std::string_view characterDataStart = "<![CDATA[";

// -- Objects from the text of their element

bool isASCII(std::string_view text) {
    // Empty text counts as ASCII, too.
    return std::ranges::all_of(text, [](char character) { return character > 0; });
}

ZKRef<ZKString> createString(std::string_view text) {
    ZKRef<ZKString> string = ZKNew<ZKString>();
    // ASCII bytes mean the same in both encodings, so the choice does not change the text.
    string->appendBytesInEncoding(text.data(), static_cast<int32_t>(text.size()),
                                  isASCII(text) ? ZKStringEncodingWindowsLatin1 : ZKStringEncodingUTF8);
    string->makeImmutable();
    return string;
}

ZKRef<ZKObject> createStringOrValue(std::string_view text) {
    ZKRef<ZKString> string = createString(text);
    // Without a parenthesis at the very start the text becomes a string as it stands.
    return text.starts_with('(') ? ZKReadPropertyListString(string) : string;
}

// The view has no NUL at its end, so a copy supplies one.
ZKRef<ZKObject> createInteger(std::string_view text) { return ZKReadPropertyListInteger(std::string(text).c_str()); }

ZKRef<ZKObject> createReal(std::string_view text) {
    double value = 0;
    const char* textEnd = text.data() + text.size();
    auto [end, error] = std::from_chars(text.data(), textEnd, value);
    // std::from_chars takes neither a leading blank nor a plus sign and stops at the first foreign
    // character. "1.5" is done here; "+1.5" and "1,5" go to the scanner.
    if (end != textEnd || error != std::errc() || !std::isfinite(value)) {
        // Not as we write numbers.
        value = 0;
        // The value was set back because "1,5" has already left 1 in it; a scan that finds nothing
        // then gives 0.
        ZKScanner::createWithString(createString(text))->scanDouble(&value);
    }
    ZKRef<ZKNumber> number = ZKNew<ZKNumber>();
    // The number keeps float precision, which checkNumber has to allow for.
    number->initWithFloat(static_cast<float>(value));
    return number;
}

template <bool value>
ZKRef<ZKObject> createBool(std::string_view) {
    // The element's name alone decides; its text is taken as an argument just to fit the table
    // below.
    return ZKNumber::createWithBool(value);
}

// Day, month, year, hour, minute and second. What is missing at the end is 0.
ZKRef<ZKObject> createDate(std::string_view text) {
    if (text.empty())
        return ZKNew<ZKDate>();
    ZKScanner* scanner = ZKScanner::createWithString(createString(text));
    // "24.12.2005 18:30" gives 24, 12, 2005, 18 and 30; the scan for the seconds fails and leaves
    // 0.
    scanner->setCharactersToBeSkipped(". :"_zk);
    int32_t fields[6] = {};
    for (int32_t& field : fields)
        if (!scanner->scanInt(&field))
            break;
    auto [day, month, year, hour, minute, second] = fields;
    // The text begins with the day, but this call wants the year first.
    return ZKDate::createWithYearMonthDayHourMinuteSecond(year, month, day, hour, minute, second);
}

ZKRef<ZKObject> createData(std::string_view text) {
    std::string characters(text);
    // Base64 text may be broken into lines and indented. std::strchr also finds the NUL that ends
    // its list, so a NUL would go as well.
    std::erase_if(characters, [](char character) { return std::strchr(" \t\r\n", character); });
    return ZKData::createWithBase64String(createString(characters));
}

// Elements made from their text alone. "dict" and "array" are missing because they read children,
// which readValue handles itself.
constexpr struct {
    std::string_view name;
    ZKRef<ZKObject> (*create)(std::string_view text);
} simpleElements[] = {
    {"string", createStringOrValue}, {"integer", createInteger}, {"real", createReal}, {"true", createBool<true>},
    {"false", createBool<false>},    {"date", createDate},       {"data", createData},
};

} // namespace

ZKXMLPropertyListReader::ZKXMLPropertyListReader(std::string text) : _text(std::move(text)) {
    // TinyXML takes a NUL for the end.
    _text.resize(std::strlen(_text.c_str()));
    // From here on _text must not change: _rest, the names of elements and most texts point into
    // it. As _rest is shortened only at its front, it also ends at the NUL of _text, which the
    // TinyXML functions need.
    _rest = _text;
}

void ZKXMLPropertyListReader::setKeepsWhiteSpace(bool keepsWhiteSpace) {
    TiXmlBase::SetCondenseWhiteSpace(!keepsWhiteSpace);
}

// -- Objects

ZKDictionary* ZKXMLPropertyListReader::createDictionary() {
    ZKRef<ZKDictionary> dictionary;
    bool hasPropertyList = false;
    skipWhiteSpace();
    // Later text outside the tags is no failure; it merely ends the loop below.
    if (!_rest.starts_with('<'))
        fail(TiXmlBase::TIXML_ERROR_DOCUMENT_EMPTY);
    for (; _rest.starts_with('<'); skipWhiteSpace()) {
        // Declarations, comments and stray end tags come here. skipMarkup takes at least one
        // character of them, so the loop moves on.
        if (!isAtElement()) {
            skipMarkup();
            continue;
        }
        Element element = takeStartTag();
        // The first "plist" counts, even if it holds no dictionary. Others are walked through, so
        // broken tags in them still fail.
        if (element.name == "plist" && !hasPropertyList) {
            hasPropertyList = true;
            dictionary = readPropertyList(element);
        } else {
            skipContent(element);
        }
    }
    // A failure goes before a noted mistake, for the dictionary is then incomplete and the caller
    // gets null instead of an exception.
    if (!_failure.empty())
        return nullptr;
    raiseForMistake();
    return dictionary.autorelease();
}

// Null unless the first element inside is a dictionary.
ZKRef<ZKDictionary> ZKXMLPropertyListReader::readPropertyList(const Element& element) {
    ZKRef<ZKDictionary> dictionary;
    // Children after the first are skipped rather than left, because the end tag lies behind them.
    for (bool isFirst = true; goToChild(element); isFirst = false) {
        Element child = takeStartTag();
        if (isFirst && child.name == "dict")
            dictionary = readDictionary(child);
        else
            skipContent(child);
    }
    return dictionary;
}

ZKRef<ZKObject> ZKXMLPropertyListReader::readValue(const Element& element) {
    for (const auto& simpleElement : simpleElements) {
        if (element.name != simpleElement.name)
            continue;
        // The text may lie in a buffer that the next readText overwrites, so the object has to be
        // made and checked before anything else is read.
        const std::string_view text = readText(element);
        ZKRef<ZKObject> value = simpleElement.create(text);
        if (_refusesMistakes && (element.name == "integer" || element.name == "real"))
            checkNumber(text, *ZKCast<ZKNumber>(value));
        return value;
    }
    if (element.name == "dict")
        return readDictionary(element);
    if (element.name == "array")
        return readList(element);
    notice(Mistake::UnknownElement);
    skipContent(element);
    return ZKString::getEmptyString();
}

ZKRef<ZKDictionary> ZKXMLPropertyListReader::readDictionary(const Element& element) {
    ZKRef<ZKDictionary> dictionary = ZKNew<ZKDictionary>();
    while (goToChild(element)) {
        // The key is read in a statement of its own, since C++ does not fix the order in which
        // arguments are evaluated.
        ZKRef<ZKString> key = readKey(takeStartTag());
        // A key at the end without a value is no entry.
        if (!goToChild(element))
            break;
        // Key "a", integer 1, key "b" gives one entry. The failed goToChild has then taken the end
        // tag of the dictionary, so nothing more may be read for this element.
        ZKAddPropertyListEntry(dictionary, readValue(takeStartTag()), key);
    }
    return dictionary;
}

ZKRef<ZKList> ZKXMLPropertyListReader::readList(const Element& element) {
    ZKRef<ZKList> list = ZKNew<ZKList>();
    while (goToChild(element))
        list->addObject(readValue(takeStartTag()));
    return list;
}

ZKRef<ZKString> ZKXMLPropertyListReader::readKey(const Element& element) {
    std::string_view text = readText(element);
    // This comes before the check of the name, so an empty element of another name is noted as a
    // key without text.
    if (text.empty())
        notice(Mistake::KeyWithoutText);
    if (element.name != "key")
        notice(Mistake::ValueBeforeKey);
    if (!isASCII(text))
        return createString(text);
    // The slot is the hash modulo 256, and a key with another text simply takes it over. Being a
    // reference, the variable changes the table itself. Sharing is possible because createString
    // makes its strings immutable.
    ZKRef<ZKString>& key = _keys[ZKString::hashOfCString(text) % _keys.size()];
    if (!key || !key->isEqualToCString(text))
        key = createString(text);
    return key;
}

void ZKXMLPropertyListReader::checkNumber(std::string_view text, const ZKNumber& number) {
    // Blanks and one plus sign are taken off, for std::from_chars accepts neither: " +1.5 "
    // becomes "1.5". A text of blanks alone ends up empty, as npos + 1 is 0.
    std::string_view rest = text.substr(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
    if (rest.starts_with('+'))
        rest.remove_prefix(1);
    rest = rest.substr(0, rest.find_last_not_of(" \t\r\n") + 1);
    if (rest.empty()) // which stands for 0
        return;
    double value = 0;
    const auto [end, error] = std::from_chars(rest.data(), rest.data() + rest.size(), value);
    // Both sides are compared as floats, or 0.1 would differ from the number made of it. "1,5"
    // fails because the parsing ends at the comma.
    if (end != rest.data() + rest.size() || error != std::errc() || static_cast<float>(value) != number.getFloatValue())
        fail(TiXmlBase::TIXML_ERROR, "\"" + std::string(text) + "\" is no number.");
}

// The first mistake is reported, but only for a text that is XML to its end.
void ZKXMLPropertyListReader::notice(Mistake mistake) {
    if (_refusesMistakes)
        return fail(TiXmlBase::TIXML_ERROR,
                    mistake == Mistake::UnknownElement ? "There is no such kind of value." : "There is no key.");
    if (_mistake == Mistake::None)
        _mistake = mistake;
}

void ZKXMLPropertyListReader::raiseForMistake() const {
    // When mistakes are refused, notice never sets _mistake, and nothing is raised here.
    ZKAssertNamed(_mistake != Mistake::KeyWithoutText, "node != 0");
    ZKAssertNamed(_mistake != Mistake::ValueBeforeKey, "::strcmp(\"key\", key->Value()) == 0");
    if (_mistake == Mistake::UnknownElement)
        ZKNotImplemented();
}

// -- Tags

bool ZKXMLPropertyListReader::isAtElement() const {
    // A name begins with a letter or an underscore.
    return _rest.size() > 1 && _rest[0] == '<' &&
           (TinyXML::IsAlpha(static_cast<unsigned char>(_rest[1]), encoding) || _rest[1] == '_');
}

ZKXMLPropertyListReader::Element ZKXMLPropertyListReader::takeStartTag() {
    _rest.remove_prefix(1);
    Element element{takeName()};
    for (skipWhiteSpace(); !take(">"); skipWhiteSpace()) {
        // An empty element returns before the depth is counted, since no end tag will count it
        // down again.
        element.isEmpty = take("/>");
        if (element.isEmpty)
            return element;
        // The end of the text comes here as well: there is no name to take, so the loop cannot run
        // on.
        if (!takeAttribute()) {
            fail(TiXmlBase::TIXML_ERROR_READING_ATTRIBUTES);
            return element;
        }
    }
    constexpr int32_t maximumDepth = ZKPropertyListMaximumDepth + 1; // with the "plist" around them
    // This also bounds the recursion of the methods for nested elements. After the failure _rest
    // is empty, and they return one by one.
    if (++_depth > maximumDepth)
        fail(TiXmlBase::TIXML_ERROR, "Elements are nested too deeply.");
    return element;
}

std::string_view ZKXMLPropertyListReader::takeName() {
    std::string name;
    const char* start = _rest.data();
    const char* end = TinyXML::ReadName(start, &name, encoding);
    if (!end)
        return {};
    takeUpTo(end);
    // The answer points into _text and so outlasts the string TinyXML filled, which is dropped.
    return {start, end};
}

// Attributes mean nothing in a property list.
bool ZKXMLPropertyListReader::takeAttribute() {
    if (takeName().empty())
        return false;
    skipWhiteSpace();
    if (!take("="))
        return false;
    skipWhiteSpace();
    // A value that begins with a quote must end with the same one; without it the attribute is
    // refused.
    for (std::string_view quote : {"\"", "'"})
        if (take(quote))
            return takePast(quote);
    _rest.remove_prefix(std::min(_rest.find_first_of(" \t\r\n/>\"'"), _rest.size()));
    return true;
}

void ZKXMLPropertyListReader::takeEndTag(const Element& element) {
    --_depth;
    // A longer name is caught by the check for ">": for "dict" and an end tag "dictionary",
    // "ionary" is left over.
    bool isExpected = take("</") && take(element.name);
    skipWhiteSpace();
    if (!isExpected || !take(">"))
        fail(TiXmlBase::TIXML_ERROR_READING_END_TAG);
}

// Takes a comment, a declaration or something else that says nothing here.
void ZKXMLPropertyListReader::skipMarkup() {
    // Comments and character data are looked for first, because a ">" inside them does not end
    // them.
    if (take("<!--")) {
        if (!takePast("-->"))
            fail(TiXmlBase::TIXML_ERROR_PARSING_COMMENT);
    } else if (_rest.starts_with(characterDataStart)) {
        takeCharacterData();
    } else if (!takePast(">")) {
        // No failure is told here. Inside an element goToChild or collectText meets the empty rest
        // and tells it.
        _rest.remove_prefix(_rest.size());
    }
}

// -- Content

bool ZKXMLPropertyListReader::goToChild(const Element& element) {
    while (!element.isEmpty) {
        // Text between the children of a dictionary or a list is passed over without notice.
        _rest.remove_prefix(std::min(_rest.find('<'), _rest.size()));
        if (isAtElement())
            return true;
        if (_rest.empty()) {
            fail(TiXmlBase::TIXML_ERROR_READING_ELEMENT_VALUE);
            return false;
        }
        if (_rest.starts_with("</")) {
            takeEndTag(element);
            return false;
        }
        skipMarkup();
    }
    return false;
}

void ZKXMLPropertyListReader::skipContent(const Element& element) {
    while (goToChild(element))
        skipContent(takeStartTag());
}

std::string_view ZKXMLPropertyListReader::readText(const Element& element) {
    if (element.isEmpty)
        return {};
    // Most texts stand there as they are meant.
    std::string_view text = _rest.substr(0, getPlainTextLength());
    // The plain text is good only if the end tag follows at once. Otherwise _rest has not moved
    // yet, and collectText starts again from the beginning of the text.
    if (_rest.substr(text.size()).starts_with("</")) {
        _rest.remove_prefix(text.size());
    } else {
        collectText();
        text = _textOfElement;
    }
    takeEndTag(element);
    return text;
}

// The length of the text before the next tag, or of a part of it that ends where TinyXML would change something.
size_t ZKXMLPropertyListReader::getPlainTextLength() const {
    if (!TiXmlBase::IsWhiteSpaceCondensed())
        return std::min(_rest.find_first_of("<&"), _rest.size());
    // Starting as if after a blank makes a text with a leading blank stop at length 0.
    bool isAfterBlank = true;
    size_t length = 0;
    for (; length < _rest.size() && _rest[length] != '<' && _rest[length] != '&'; ++length) {
        auto character = static_cast<unsigned char>(_rest[length]);
        if (character < ' ' || (character == ' ' && isAfterBlank))
            return length;
        isAfterBlank = character == ' ';
    }
    // A blank at the end is left out, so that the caller does not find the end tag there: "ab "
    // gives 2 and is read again by collectText.
    return isAfterBlank && length > 0 ? length - 1 : length;
}

// Joins the texts up to the end tag, without what comments and elements between them say.
void ZKXMLPropertyListReader::collectText() {
    _textOfElement.clear();
    while (!_rest.starts_with("</")) {
        if (_rest.empty()) {
            fail(TiXmlBase::TIXML_ERROR_READING_ELEMENT_VALUE);
            return;
        }
        // Nested elements are skipped and not read, for readText could clear the text gathered so
        // far.
        if (isAtElement())
            skipContent(takeStartTag());
        else if (_rest.starts_with(characterDataStart))
            _textOfElement += takeCharacterData();
        else if (_rest.starts_with('<'))
            skipMarkup();
        else
            appendText();
    }
}

void ZKXMLPropertyListReader::appendText() {
    std::string text;
    // ReadText resolves entities and, if so set, condenses white space. It gives null when no "<"
    // follows.
    const char* end = TinyXML::ReadText(_rest.data(), &text, true, "<", false, encoding);
    if (!end) {
        fail(TiXmlBase::TIXML_ERROR_READING_ELEMENT_VALUE);
        return;
    }
    _textOfElement += text;
    takeUpTo(end - 1); // it has passed the "<"
}

std::string_view ZKXMLPropertyListReader::takeCharacterData() {
    constexpr std::string_view characterDataEnd = "]]>";
    take(characterDataStart);
    std::string_view text = _rest;
    // With "ab]]>c", 6 characters were there and 1 is left; less the 3 of the end mark that makes
    // 2, the "ab".
    if (takePast(characterDataEnd))
        return text.substr(0, text.size() - _rest.size() - characterDataEnd.size());
    fail(TiXmlBase::TIXML_ERROR_PARSING_CDATA);
    return {};
}

// -- Characters

void ZKXMLPropertyListReader::skipWhiteSpace() {
    // At the end of the text SkipWhiteSpace answers null, from which no distance could be taken.
    if (!_rest.empty())
        takeUpTo(TinyXML::SkipWhiteSpace(_rest.data(), encoding));
}

bool ZKXMLPropertyListReader::take(std::string_view text) {
    bool isThere = _rest.starts_with(text);
    if (isThere)
        _rest.remove_prefix(text.size());
    return isThere;
}

// False, and nothing taken, when the text does not follow.
bool ZKXMLPropertyListReader::takePast(std::string_view text) {
    size_t position = _rest.find(text);
    if (position == std::string_view::npos)
        return false;
    _rest.remove_prefix(position + text.size());
    return true;
}

void ZKXMLPropertyListReader::takeUpTo(const char* position) {
    // The position must not lie before _rest or behind its end: a negative distance would become a
    // huge size.
    _rest.remove_prefix(static_cast<size_t>(position - _rest.data()));
}

void ZKXMLPropertyListReader::fail(int error, const std::string& description) {
    // Only the first failure is kept, for later ones merely follow from the emptied rest.
    if (_failure.empty()) {
        std::string_view textBefore(_text.data(), _rest.data());
        // Line feeds before the current position plus one: after two of them it is row 3. This has
        // to be counted before _rest is emptied.
        const auto row = std::ranges::count(textBefore, '\n') + 1;
        const std::string reason = description.empty() ? TinyXML::errorString[error] : description;
        ZKLog("XML Parser Error ID %d Row %d - %@", error, row, ZKString::createWithUTF8String(reason));
        _failure = "Row " + std::to_string(row) + ": " + reason;
    }
    _rest.remove_prefix(_rest.size());
}
