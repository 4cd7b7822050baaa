#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <array>
#include <string>
#include <string_view>

/// Makes the objects of an XML property list in one walk over its text.
///
/// TinyXML says what names and texts are. Its tree is left out: that takes several times as long as the objects,
/// recurses as deep as elements nest, and slows down with every attribute.
class ZKXMLPropertyListReader {
public:
    /// The text is well-formed UTF-8.
    explicit ZKXMLPropertyListReader(std::string text);

    /// Null for a text without a dictionary, and for one that is no XML, which the log tells. Raises an exception for
    /// XML that is no property list.
    ZKDictionary* createDictionary();

    /// For texts that people write by hand: what is no property list is refused like what is no XML, and so is a number
    /// that is one only in part, as "1,5".
    void refuseMistakes() { _refusesMistakes = true; }
    /// Why the text was refused, and in which row; empty where it wasn't.
    const std::string& getFailure() const { return _failure; }

    /// For the whole process: whether runs of white space in texts stay as they are.
    static void setKeepsWhiteSpace(bool keepsWhiteSpace);

private:
    struct Element {
        std::string_view name;
        bool isEmpty = false; ///< without content and end tag
    };
    enum class Mistake { None, KeyWithoutText, ValueBeforeKey, UnknownElement };

    // -- Objects. Each of these takes the whole element, whose start tag is taken already.

    ZKRef<ZKDictionary> readPropertyList(const Element& element);
    ZKRef<ZKObject> readValue(const Element& element);
    ZKRef<ZKDictionary> readDictionary(const Element& element);
    ZKRef<ZKList> readList(const Element& element);
    ZKRef<ZKString> readKey(const Element& element);
    void checkNumber(std::string_view text, const ZKNumber& number);
    void notice(Mistake mistake);
    void raiseForMistake() const;

    // -- XML

    bool isAtElement() const;
    Element takeStartTag();
    std::string_view takeName();
    bool takeAttribute();
    void takeEndTag(const Element& element);
    void skipMarkup();

    /// Goes to the next element inside this one. At the end, takes the end tag and answers false.
    bool goToChild(const Element& element);
    void skipContent(const Element& element);
    /// The answer stays until the next text is read.
    std::string_view readText(const Element& element);
    size_t getPlainTextLength() const;
    void collectText();
    void appendText();
    std::string_view takeCharacterData();

    void skipWhiteSpace();
    bool take(std::string_view text);
    bool takePast(std::string_view text);
    void takeUpTo(const char* position);
    /// Writes the error to the log and ends the reading.
    void fail(int error, const std::string& description = {});

    std::string _text;
    std::string_view _rest; ///< of the text; empty after a failure
    int32_t _depth = 0;
    std::string _failure;
    bool _refusesMistakes = false;
    Mistake _mistake = Mistake::None;
    std::string _textOfElement;
    /// The keys read last, by their hash: most dictionaries have the keys of the one before.
    std::array<ZKRef<ZKString>, 256> _keys;
};
