/*
 * Turns HTML into plain text with spans of style and named places. ZKHtmlText::read decodes the
 * bytes, and Reader then goes through the characters from front to back, with _place as the
 * position that its methods share and move on. Tags change _style and ask for lines or a space,
 * but write fulfils these wishes only when the next visible text comes. Blanks and block tags that
 * follow each other therefore do not pile up.
 */
#include "ZKUserInterface/Text/ZKHtmlText.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKImage.h"

#include <algorithm>
#include <charconv>
#include <optional>

namespace {

struct Entity {
    std::string_view name;
    char16_t character;
};

// Names are compared with case, so auml and Auml are different characters.
constexpr Entity entities[] = {
    {"amp", u'&'},        {"lt", u'<'},         {"gt", u'>'},         {"quot", u'"'},        {"apos", u'\''},
    {"nbsp", u'\u00A0'},  {"copy", u'\u00A9'},  {"reg", u'\u00AE'},   {"auml", u'\u00E4'},   {"ouml", u'\u00F6'},
    {"uuml", u'\u00FC'},  {"Auml", u'\u00C4'},  {"Ouml", u'\u00D6'},  {"Uuml", u'\u00DC'},   {"szlig", u'\u00DF'},
    {"ndash", u'\u2013'}, {"mdash", u'\u2014'}, {"lsquo", u'\u2018'}, {"rsquo", u'\u2019'},  {"ldquo", u'\u201C'},
    {"rdquo", u'\u201D'}, {"bdquo", u'\u201E'}, {"bull", u'\u2022'},  {"hellip", u'\u2026'}, {"trade", u'\u2122'},
};

/// What a tag does to the text around it.
struct Element {
    std::string_view name;
    int linesBefore = 0; ///< 1 begins a new line, 2 leaves one free
};

// The lines are asked for at the start tag and at the end tag alike.
constexpr Element blocks[] = {
    {"p", 2},  {"h1", 2}, {"h2", 2}, {"h3", 2},  {"h4", 2},    {"h5", 2},         {"h6", 2},
    {"ul", 2}, {"ol", 2}, {"dl", 2}, {"pre", 2}, {"table", 2}, {"blockquote", 2}, {"hr", 2},
    {"li", 1}, {"dt", 1}, {"dd", 1}, {"tr", 1},  {"div", 1},
};

constexpr std::string_view hiddenElements[] = {"script", "style", "title", "noscript", "svg"};

// The no-break space is not among them, so it is written like a letter and neither merged nor cut
// off at the end.
bool isSpace(char16_t character) { return character == ' ' || (character >= '\t' && character <= '\r'); }

bool isLetter(char16_t character) {
    return (character >= 'a' && character <= 'z') || (character >= 'A' && character <= 'Z');
}

std::string toLowercase(std::string_view text) {
    std::string lowercase(text);
    std::ranges::transform(lowercase, lowercase.begin(),
                           [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; });
    return lowercase;
}

/// Follows a page from tag to tag, and writes down its text.
class Reader {
public:
    // Keeps only a view of the characters and a reference to the loader; both must outlive the
    // reader.
    Reader(std::u16string_view html, const ZKHtmlText::PictureLoader& loadPicture)
        : _html(html), _loadPicture(loadPicture) {}

    ZKHtmlText read() {
        // Each round has to move _place on, or the loop would not end.
        while (_place < _html.size())
            _html[_place] == '<' ? readTag() : readCharacter();
        // Cuts blanks off the text only; anchors and spans are left as they are, so an anchor may
        // afterwards lie behind the end.
        while (!_page.text.empty() && isSpace(_page.text.back()))
            _page.text.pop_back();
        return std::move(_page);
    }

private:
    struct Tag {
        std::string name; ///< in small letters
        bool isEnd = false;
        std::vector<std::pair<std::string, std::string>> attributes;

        const std::string* find(std::string_view attribute) const {
            for (const auto& [name, value] : attributes)
                if (name == attribute)
                    return &value;
            return nullptr;
        }
    };

    // -- Text

    void readCharacter() {
        // Usually one character, but two for an entity beyond U+FFFF.
        const std::u16string character = _html[_place] == '&' ? readEntity() : std::u16string(1, _html[_place++]);
        if (_isPreformatted && character == u"\n")
            _page.text += character;
        else if (character.size() == 1 && isSpace(character[0]) && !_isPreformatted)
            _hasPendingSpace = true;
        else
            write(character);
    }

    // The blanks between two words count as one, and those at the start of a line as none.
    void write(std::u16string_view text) {
        // Pending lines win over a pending space, and at the very start of the text neither is
        // written. Two lines are two breaks: one ends the current line, the other leaves one free.
        if (_pendingLines > 0 && !_page.text.empty()) {
            beginSpan({}); // a free line is as high as plain text, also behind a heading
            _page.text.append(static_cast<size_t>(_pendingLines), u'\n');
        } else if (_hasPendingSpace && !_page.text.empty() && _page.text.back() != '\n')
            _page.text += u' ';
        _pendingLines = 0;
        _hasPendingSpace = false;
        beginSpan(_style);
        _page.text += text;
    }

    // In a line of its own.
    void writePicture(const Tag& tag) {
        const std::string* source = tag.find("src");
        if (ZKImage* picture = source && _loadPicture ? _loadPicture(*source) : nullptr) {
            // The picture's style holds for this one blank. It keeps the link, so that a click on
            // the picture follows it, and drops bold, italic and heading.
            const ZKHtmlText::Span style = std::exchange(_style, {.link = _style.link, .picture = picture});
            _pendingLines = std::max(_pendingLines, 1);
            write(u"\u00A0");
            // Asks for a new line behind the picture as well, which is written only if more text
            // follows.
            _pendingLines = 1;
            _style = style;
        } else if (const std::string* words = tag.find("alt"); words && !words->empty())
            write(ZKString::createWithUTF8String(*words)->getUniCharsView());
    }

    void beginSpan(ZKHtmlText::Span span) {
        // Takes over the start of the last span so that the comparison sees only the style. The
        // same style carries on that span, and another one begins at the end of the text.
        span.start = _page.spans.empty() ? 0 : _page.spans.back().start;
        if (!_page.spans.empty() && _page.spans.back() == span)
            return;
        span.start = _page.text.size();
        _page.spans.push_back(std::move(span));
    }

    std::u16string readEntity() {
        constexpr size_t longest = 10;
        // The semicolon must be among the next ten characters. Otherwise the name is empty,
        // findEntity finds nothing, and the ampersand is returned as ordinary text.
        const std::u16string_view rest = _html.substr(_place + 1, longest);
        const size_t end = rest.find(u';');
        const std::string name(rest.begin(), rest.begin() + static_cast<ptrdiff_t>(end == rest.npos ? 0 : end));
        const std::optional<char32_t> character = findEntity(name);
        if (!character)
            return {_html[_place++]};
        // Passes the name together with the ampersand and the semicolon, 5 characters for "&amp;".
        _place += name.size() + 2;
        if (*character < 0x10000)
            return {static_cast<char16_t>(*character)};
        // Splits the character into a surrogate pair: 0x1F600 gives 0xD7C0 + 0x7D = 0xD83D and
        // 0xDC00 + 0x200 = 0xDE00.
        return {static_cast<char16_t>(0xD7C0 + (*character >> 10)),
                static_cast<char16_t>(0xDC00 + (*character & 0x3FF))};
    }

    static std::optional<char32_t> findEntity(std::string_view name) {
        for (const Entity& entity : entities)
            if (entity.name == name)
                return entity.character;
        if (!name.starts_with('#'))
            return std::nullopt;
        const bool isHexadecimal = name.size() > 1 && (name[1] == 'x' || name[1] == 'X');
        const std::string_view digits = name.substr(isHexadecimal ? 2 : 1);
        uint32_t number = 0;
        const auto [end, error] =
            std::from_chars(digits.data(), digits.data() + digits.size(), number, isHexadecimal ? 16 : 10);
        // Control characters, lone surrogates and numbers above the Unicode range are refused, and
        // the entity then stays in the text as it was typed.
        const bool isCharacter = number >= ' ' && number <= 0x10FFFF && (number < 0xD800 || number > 0xDFFF);
        // The number must use up all the digits: "#x41" gives 65, while "#12a" and "#" give
        // nothing.
        return error == std::errc() && end == digits.data() + digits.size() && isCharacter
                   ? std::optional<char32_t>(number)
                   : std::nullopt;
    }

    // -- Tags

    void readTag() {
        const std::u16string_view rest = _html.substr(_place);
        // Comments are tested before tags, because a comment may contain ">" before its end.
        if (rest.starts_with(u"<!--"))
            return skipBehind(u"-->");
        // A "<" before anything else, as in "a < b", is text. At the end of the page a blank is
        // assumed to follow, which makes it text too.
        const char16_t next = rest.size() > 1 ? rest[1] : u' ';
        const bool isTag = next == '/' || next == '!' || next == '?' || isLetter(next);
        if (!isTag) {
            ++_place;
            return write(u"<");
        }
        const Tag tag = parseTag();
        if (!tag.isEnd && std::ranges::find(hiddenElements, tag.name) != std::end(hiddenElements))
            return skipElement(tag.name);
        apply(tag);
    }

    void skipBehind(std::u16string_view end) {
        const size_t found = _html.find(end, _place);
        // If the end never comes, the rest of the page is passed over.
        _place = found == _html.npos ? _html.size() : found + end.size();
    }

    void skipElement(const std::string& name) {
        while (_place < _html.size()) {
            // The content is not read as tags, so a "<" in a script does no harm. Only "</" with
            // the same name ends the element; after "</b>" in a script the search goes on.
            skipBehind(u"</");
            if (toLowercase(readName()) == name)
                return skipBehind(u">");
        }
    }

    // Stops without passing the character that ends the name, and returns an empty name when it
    // already stands on one.
    std::string readName() {
        std::string name;
        while (_place < _html.size() && !isSpace(_html[_place]) &&
               std::u16string_view(u"/>=").find(_html[_place]) == std::u16string_view::npos)
            name += static_cast<char>(_html[_place++]);
        return name;
    }

    void skipSpace() {
        // Slashes count as blanks between attributes, so "<br/>" has none.
        while (_place < _html.size() && (isSpace(_html[_place]) || _html[_place] == '/'))
            ++_place;
    }

    Tag parseTag() {
        Tag tag;
        ++_place;
        tag.isEnd = _place < _html.size() && _html[_place] == '/';
        _place += tag.isEnd;
        tag.name = toLowercase(readName());
        for (skipSpace(); _place < _html.size() && _html[_place] != '>'; skipSpace()) {
            const size_t start = _place;
            const std::string name = toLowercase(readName());
            tag.attributes.emplace_back(name, readValue());
            // Moves on by one if neither name nor value did, so that the loop is bound to end.
            _place += _place == start;
        }
        // In a tag cut off by the end of the page this goes one beyond the size, which is why the
        // loops compare with < and not with !=.
        ++_place;
        return tag;
    }

    std::string readValue() {
        while (_place < _html.size() && isSpace(_html[_place]))
            ++_place;
        // An attribute without "=" has an empty value but is still listed, so find returns a
        // pointer to an empty string for it and null only for a missing one.
        if (_place >= _html.size() || _html[_place] != '=')
            return {};
        ++_place;
        while (_place < _html.size() && isSpace(_html[_place]))
            ++_place;
        if (_place >= _html.size())
            return {};
        const char16_t quote = _html[_place];
        const bool isQuoted = quote == '"' || quote == '\'';
        _place += isQuoted;
        std::u16string value;
        // Without quotes a value ends at a blank or ">", but not at a slash, so paths stay whole.
        // Entities are decoded here too: "a=1&amp;b=2" becomes "a=1&b=2".
        while (_place < _html.size() &&
               (isQuoted ? _html[_place] != quote : !isSpace(_html[_place]) && _html[_place] != '>'))
            value += _html[_place] == '&' ? readEntity() : std::u16string(1, _html[_place++]);
        _place += isQuoted;
        return ZKString::createWithCharacters(value.data(), static_cast<int32_t>(value.size()))->getUTF8String();
    }

    void apply(const Tag& tag) {
        // The larger wish wins and they are not added up, so "</li></ul><p>" leaves one free line,
        // not several.
        for (const Element& block : blocks)
            if (block.name == tag.name)
                _pendingLines = std::max(_pendingLines, block.linesBefore);
        // Written at once instead of being asked for, so that two in a row give two breaks.
        if (tag.name == "br") {
            _pendingLines = 0;
            _page.text += u'\n';
        } else if (tag.name == "b" || tag.name == "strong" || tag.name == "th") {
            _style.isBold = !tag.isEnd;
        } else if (tag.name == "i" || tag.name == "em") {
            _style.isItalic = !tag.isEnd;
        } else if (tag.name.size() == 2 && tag.name[0] == 'h' && tag.name[1] >= '1' && tag.name[1] <= '6') {
            // Levels 4 to 6 are treated as 3, the last one that has a size of its own. The test
            // for a digit keeps "hr" out.
            _style.headingLevel = tag.isEnd ? 0 : std::min(tag.name[1] - '0', 3);
        } else if (tag.name == "pre") {
            _isPreformatted = !tag.isEnd;
        } else if (tag.name == "li" && !tag.isEnd) {
            // The line asked for above is written first, so the bullet stands at its start.
            write(u"\u2022 ");
        } else if (tag.name == "td" && !tag.isEnd) {
            _hasPendingSpace = true;
        } else if (tag.name == "img") {
            writePicture(tag);
        } else if (tag.name == "a") {
            // An end tag, or a start tag without "href", which merely marks a place, leaves the
            // following text without a link.
            _style.link = !tag.isEnd && tag.find("href") ? *tag.find("href") : std::string();
        }
        // The place is where the next text will begin: with 20 characters written and 2 lines
        // pending it is 22. emplace keeps the first place when a name occurs twice.
        for (const std::string_view attribute : {"id", "name"})
            if (const std::string* anchor = tag.find(attribute))
                _page.anchors.emplace(*anchor, _page.text.size() + static_cast<size_t>(_pendingLines));
    }

    std::u16string_view _html;
    const ZKHtmlText::PictureLoader& _loadPicture;
    size_t _place = 0;
    ZKHtmlText _page;
    // What the tags read so far ask of the next text; write turns it into a span.
    ZKHtmlText::Span _style;
    // 0, 1 or 2 breaks that write still has to put before the next text.
    int _pendingLines = 0;
    bool _hasPendingSpace = false;
    bool _isPreformatted = false;
};

} // namespace

ZKHtmlText ZKHtmlText::read(std::string_view html, const PictureLoader& loadPicture) {
    const ZKPoolScope pool;
    const ZKRef<ZKString> utf8 = ZKString::createWithUTF8String(html);
    // An empty string from a page that is not empty is taken to mean that the bytes are not UTF-8;
    // they are then read as Windows Latin 1.
    const ZKRef<ZKString> string =
        utf8->getLength() > 0 || html.empty()
            ? utf8
            : ZKRef<ZKString>(ZKString::createWithBytesAndEncoding(html.data(), static_cast<int32_t>(html.size()),
                                                                   ZKStringEncodingWindowsLatin1));
    // The string is held by a reference above, because the reader only looks at its characters;
    // the page that comes back has its own text.
    return Reader(string->getUniCharsView(), loadPicture).read();
}
