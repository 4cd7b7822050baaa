/*
 * Translates a short text that describes a user interface into a property list of numbered
 * entries. Scanner cuts the text into tokens, and Parser reads them by recursive descent, adding a
 * dictionary to one flat list for each object, list and connection. Entries point to each other by
 * their number in that list. Names and bindings are only noted while reading and are resolved at
 * the end, so that an object may be mentioned before it is described. The first mistake is thrown
 * with its line and ends the translation in writeInterface.
 */
#include "tools/Interface.h"

#include "ZKFoundation/ZKFoundation.h"

#include <cctype>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <map>
#include <stdexcept>
#include <string>
#include <vector>

namespace {

// Carries the line from wherever the scanner or the parser gives up to the message in
// writeInterface.
struct Mistake : std::runtime_error {
    Mistake(int line, const std::string& reason) : runtime_error(reason), line(line) {}
    int line;
};

// -- Words, numbers, quoted texts and signs

struct Token {
    // A Name has lost its "@" and a Text its quotes. An End has the text "the end", so that
    // messages can say "} is missing before the end".
    enum Kind { Word, Number, Text, Name, Sign, End } kind;
    std::string text;
    int line;
    // The kind is checked too, so that a quoted "{" is never taken for a brace.
    bool is(const char* sign) const { return kind == Sign && text == sign; }
};

class Scanner {
public:
    explicit Scanner(std::string text) : _text(std::move(text)) {}

    std::vector<Token> readAll() {
        std::vector<Token> tokens;
        // The list has at least the End token, even for an empty text. The parser's peek and next
        // count on that last token.
        do
            tokens.push_back(read());
        while (tokens.back().kind != Token::End);
        return tokens;
    }

private:
    // Gives 0 behind the end, so that callers can look ahead without checking the size. A zero
    // byte within the text therefore ends it as well.
    char peek(size_t distance = 0) const { return _place + distance < _text.size() ? _text[_place + distance] : 0; }
    // The dot belongs to words, so that "1.5" and "@people.name" are read in one piece. The cast
    // is needed because isalnum isn't defined for negative values.
    static bool isPartOfWord(char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_' || c == '.'; }

    void skipSpace() {
        for (; std::isspace(static_cast<unsigned char>(peek())) || (peek() == '/' && peek(1) == '/'); ++_place) {
            // Stops on the last character before the line break. The outer loop then steps onto
            // the break itself and counts it, so that line numbers stay right after a remark.
            if (peek() == '/')
                while (peek(1) != '\n' && peek(1) != 0)
                    ++_place;
            _line += peek() == '\n';
        }
    }

    std::string readWord() {
        const size_t start = _place;
        while (isPartOfWord(peek()))
            ++_place;
        return _text.substr(start, _place - start);
    }

    Token read() {
        skipSpace();
        const char first = peek();
        if (first == 0)
            return {Token::End, "the end", _line};
        if (first == '"')
            return readText();
        if (first == '@') {
            ++_place;
            return {Token::Name, readWord(), _line};
        }
        const bool isNegative = first == '-';
        if (isNegative || std::isdigit(static_cast<unsigned char>(first))) {
            _place += isNegative;
            return {Token::Number, (isNegative ? "-" : "") + readWord(), _line};
        }
        if (isPartOfWord(first))
            return {Token::Word, readWord(), _line};
        // Any other character is a sign, even one that means nothing. The parser refuses it where
        // it expects something else, and can say what is missing there.
        ++_place;
        return {Token::Sign, std::string(1, first), _line};
    }

    Token readText() {
        // A text ends on its own line, so a forgotten quote is reported where it belongs and _line
        // needs no counting here. There is no escape: the next quote is the end.
        const size_t end = _text.find_first_of("\"\n", _place + 1);
        if (end == std::string::npos || _text[end] != '"')
            throw Mistake(_line, "the text has no end");
        Token token{Token::Text, _text.substr(_place + 1, end - _place - 1), _line};
        _place = end + 1;
        return token;
    }

    const std::string _text;
    size_t _place = 0;
    int _line = 1;
};

// -- Objects

ZKString* makeString(const std::string& text) { return ZKString::createWithUTF8String(text); }

class Parser {
public:
    explicit Parser(std::vector<Token> tokens) : _tokens(std::move(tokens)) {}

    ZKDictionary* readDocument() {
        // The order gives the document the number 0, its root objects 1 and its connections 2. The
        // connections must exist before the first object is read, as its properties may add to
        // them.
        ZKDictionary* document = addEntry("ZKUIDesignerDoc");
        ZKDictionary* roots = addReference(document, "rootObjects", "ZKList");
        _connections = addReference(document, "connections", "ZKList");
        while (peek().kind != Token::End)
            addElement(roots, [this](const std::string& key, ZKDictionary* list) { readObject(list, key); });
        // Both wait until all tokens are read, when every name is known.
        connectNames();
        connectBindings();
        return ZKDictionary::createWithObjectsAndKeys(_entries, "objects"_zk, nullptr);
    }

private:
    // A place for a number that isn't known yet. The token is kept whole so that a missing name
    // can be reported with its line.
    struct Reference {
        ZKDictionary* entry;
        std::string key;
        Token name;
    };
    struct Binding {
        ZKDictionary* control;
        std::string association;
        std::string aspect;
        Token group;
        std::string key;
    };

    // Behind the last token there is always End again, so looking two tokens ahead needs no check.
    const Token& peek(size_t distance = 0) const { return _tokens[std::min(_place + distance, _tokens.size() - 1)]; }
    const Token& next() { return _tokens[std::min(_place++, _tokens.size() - 1)]; }
    const Token& expect(Token::Kind kind, const char* what) {
        const Token& token = next();
        if (token.kind != kind)
            throw Mistake(token.line, std::string(what) + " is missing before " + token.text);
        return token;
    }
    void expectSign(const char* sign) {
        if (!peek().is(sign))
            throw Mistake(peek().line, std::string(sign) + " is missing before " + peek().text);
        ++_place;
    }
    // An object is "Class {" or "Class name {". Only the brace tells it from a word that is a
    // plain value, so up to three tokens are looked at and none is taken.
    bool isAtObject() const {
        return peek().kind == Token::Word && (peek(1).is("{") || (peek(1).kind == Token::Word && peek(2).is("{")));
    }

    // -- The archive's entries

    static void set(ZKDictionary* entry, const std::string& key, const std::string& value) {
        entry->setObjectForKey(makeString(value), makeString(key));
    }
    // The number is the count before the entry is added, and so its index in _entries. getList
    // finds entries by it, which is why entries may only be appended, never moved or removed.
    ZKDictionary* addEntry(const std::string& classname) {
        const ZKRef<ZKDictionary> entry = ZKNew<ZKDictionary>();
        set(entry, "@id", std::to_string(_entries->getCount()));
        set(entry, "@isa", classname);
        _entries->addObject(entry);
        return entry;
    }
    // Notes the number that the next entry will get. Nothing may be added between this and
    // addEntry.
    ZKDictionary* addReference(ZKDictionary* entry, const std::string& key, const std::string& classname) {
        set(entry, "@" + key, std::to_string(_entries->getCount()));
        return addEntry(classname);
    }
    static void refer(ZKDictionary* entry, const std::string& key, ZKDictionary* other) {
        entry->setObjectForKey(other->getObjectForKey("@id"_zk), makeString("@" + key));
    }
    ZKDictionary* getList(ZKDictionary* entry, const std::string& key) {
        auto* number = entry->getObjectForKey<ZKString>(makeString("@" + key));
        return number ? _entries->getObjectAtIndex<ZKDictionary>(number->getIntValue())
                      : addReference(entry, key, "ZKList");
    }
    // Elements are keyed "0", "1" and so on, with "@" before the key if they are references. A
    // list without a count is still empty.
    template <class Read>
    void addElement(ZKDictionary* list, Read&& read) {
        auto* count = list->getObjectForKey<ZKString>("count"_zk);
        const int32_t index = count ? count->getIntValue() : 0;
        set(list, "count", std::to_string(index + 1)); // what is read may add to the same list
        read(std::to_string(index), list);
    }

    // -- What stands in the text

    void readObject(ZKDictionary* holder, const std::string& key) {
        ZKDictionary* entry = addReference(holder, key, expect(Token::Word, "a class").text);
        // Has to be found out before next() takes the name.
        const bool isOwner = peek().kind == Token::Word && peek().text == "owner";
        if (peek().kind == Token::Word) {
            const Token& name = next();
            // Names are unique in the whole text, not just within one object. The owner is kept as
            // "owner", so that "@owner" finds it.
            if (!_namedEntries.try_emplace(name.text, entry).second)
                throw Mistake(name.line, "there are two of the name " + name.text);
            set(entry, "UIDObjectName", isOwner ? "Files Owner" : name.text);
        }
        expectSign("{");
        // Ends also when the brace is missing: readProperty then meets End and throws.
        while (!peek().is("}"))
            readProperty(entry, isOwner);
        expectSign("}");
    }

    void readProperty(ZKDictionary* entry, bool isSet) {
        // "bind" and "set" are only special before another word, so that "set = 1" remains an
        // ordinary property.
        if (peek().text == "bind" && peek(1).kind == Token::Word)
            return readBinding(entry);
        if (peek().text == "set" && peek(1).kind == Token::Word) {
            ++_place;
            isSet = true;
        }
        const Token& key = expect(Token::Word, "a key");
        expectSign("=");
        if (!isSet) {
            // Objects and lists are kept under "@" and the key, plain values under the key alone,
            // so both are looked up.
            if (entry->containsKey(makeString(key.text)) || entry->containsKey(makeString("@" + key.text)))
                throw Mistake(key.line, key.text + " is there twice");
            return readValue(entry, key.text);
        }
        // The entry itself doesn't get this property. "set delegate = @owner" adds a connection
        // with the entry as its object, "delegate" as propertyName and the owner as target. For
        // the owner, all properties are handled like this, without the word "set".
        addElement(_connections, [&](const std::string& index, ZKDictionary* list) {
            ZKDictionary* connection = addReference(list, index, "ZKUIDObjectConnection");
            refer(connection, "object", entry);
            set(connection, "propertyName", key.text);
            set(connection, "needsToBeEstablished", "YES");
            readValue(connection, "target");
        });
    }

    void readBinding(ZKDictionary* control) {
        ++_place;
        const auto splitAtDot = [](const std::string& text) {
            // Only the first dot divides: "people.address.city" is the group "people" with the key
            // "address.city". Without a dot the second half is empty.
            const size_t dot = text.find('.');
            return dot == text.npos ? std::pair(text, std::string())
                                    : std::pair(text.substr(0, dot), text.substr(dot + 1));
        };
        const Token& aspect = expect(Token::Word, "an aspect");
        expectSign("=");
        const Token& place = expect(Token::Name, "a display group");
        const auto [association, aspectName] = splitAtDot(aspect.text);
        const auto [group, key] = splitAtDot(place.text);
        _bindings.push_back({control, association, aspectName, {Token::Name, group, place.line}, key});
    }

    void readValue(ZKDictionary* entry, const std::string& key) {
        // Asked before a token is taken, because readObject needs the class itself.
        if (isAtObject())
            return readObject(entry, key);
        const Token& token = next();
        if (token.kind == Token::Name) {
            _references.push_back({entry, key, token});
        } else if (token.is("[")) {
            ZKDictionary* list = addReference(entry, key, "ZKList");
            while (!peek().is("]"))
                addElement(list, [this](const std::string& index, ZKDictionary* holder) { readValue(holder, index); });
            expectSign("]");
        } else if (token.kind == Token::Number) {
            std::string numbers = token.text;
            // Numbers in a row are one value: "frame = 10 20 300 40" gives "10,20,300,40".
            while (peek().kind == Token::Number)
                numbers += "," + next().text;
            set(entry, key, numbers);
        } else if (token.kind == Token::Word || token.kind == Token::Text) {
            set(entry, key, token.text);
        } else {
            throw Mistake(token.line, "a value is missing before " + token.text);
        }
    }

    ZKDictionary* findNamedEntry(const Token& name) const {
        const auto named = _namedEntries.find(name.text);
        if (named == _namedEntries.end())
            throw Mistake(name.line, "nothing has the name " + name.text);
        return named->second;
    }

    void connectNames() {
        for (const Reference& reference : _references)
            refer(reference.entry, reference.key, findNamedEntry(reference.name));
    }

    // A control has one association of a class, with a binding for each aspect. The display group knows it as often.
    void connectBindings() {
        // Keyed by control and class, so that bindings of the same control share an association
        // wherever they stand in the text.
        std::map<std::pair<ZKDictionary*, std::string>, ZKDictionary*> associations;
        for (const Binding& binding : _bindings) {
            ZKDictionary* group = findNamedEntry(binding.group);
            // A reference into the map, which holds null at first; what is assigned below is there
            // for the next binding of the pair.
            ZKDictionary*& association = associations[{binding.control, binding.association}];
            if (!association)
                association = addAssociation(binding, group);
            addElement(getList(association, "bindings"), [&](const std::string& index, ZKDictionary* list) {
                ZKDictionary* entry = addReference(list, index, "ZKAssociationBinding");
                set(entry, "aspect", binding.aspect);
                // A binding to the group as a whole, such as "@people", has no key.
                if (!binding.key.empty())
                    set(entry, "key", binding.key);
                refer(entry, "displayGroup", group);
            });
            addElement(getList(group, "associations"),
                       [&](const std::string& index, ZKDictionary* list) { refer(list, index, association); });
        }
    }

    ZKDictionary* addAssociation(const Binding& binding, ZKDictionary* group) {
        ZKDictionary* association = nullptr;
        // addElement calls the function at once, so association is set before it is returned.
        addElement(_connections, [&](const std::string& index, ZKDictionary* list) {
            ZKDictionary* connection = addReference(list, index, "ZKUIDAssocConnection");
            refer(connection, "object", group);
            refer(connection, "target", binding.control);
            association = addReference(connection, "association", binding.association);
            refer(association, "object", binding.control);
            set(connection, "needsToBeEstablished", "YES");
        });
        return association;
    }

    // Never changes, so that the references which peek, next and expect return stay valid while
    // parsing goes on.
    const std::vector<Token> _tokens;
    size_t _place = 0;
    const ZKRef<ZKList> _entries = ZKNew<ZKList>();
    ZKDictionary* _connections = nullptr;
    std::map<std::string, ZKDictionary*> _namedEntries;
    std::vector<Reference> _references;
    std::vector<Binding> _bindings;
};

} // namespace

bool writeInterface(const std::filesystem::path& text, const std::filesystem::path& document) {
    std::ifstream file(text, std::ios::binary);
    try {
        Scanner scanner({std::istreambuf_iterator(file), {}});
        // Everything is read and connected before the document is opened, so a mistake in the text
        // leaves an earlier document as it was.
        ZKData* data = Parser(scanner.readAll()).readDocument()->getTextPropertyListData();
        std::ofstream output(document, std::ios::binary);
        output.write(static_cast<const char*>(data->bytes()), data->getLength());
        return output.flush().good();
    } catch (const Mistake& mistake) {
        std::fprintf(stderr, "%s:%d: %s\n", text.c_str(), mistake.line, mistake.what());
        return false;
    }
}
