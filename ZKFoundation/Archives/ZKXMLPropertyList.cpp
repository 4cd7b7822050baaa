/*
 * Turns a dictionary into an XML property list and reads one back from XML or from the plain text
 * form. Writing goes through an XMLWriter, whose constructor puts down the whole text before
 * createData is asked for the bytes. Both reading paths meet in readDictionary, which looks at the
 * bytes to choose the parser. Whether the caller passes a failure string decides if a mistake in
 * XML raises an exception or is told in words.
 */
#include "ZKFoundation/Archives/ZKXMLPropertyList.h"

#include "ZKFoundation/Archives/ZKPropertyListParser.h"
#include "ZKFoundation/Archives/ZKPropertyListText.h"
#include "ZKFoundation/Archives/ZKPropertyListWriter.h"
#include "ZKFoundation/Archives/ZKXMLPropertyListReader.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <new>

// -- Writing

ZKString* ZKEscapeXMLText(ZKString* string) {
    // Null and empty text give the same empty string, so callers need no check of their own.
    if (!string || string->getLength() == 0)
        return ZKString::getEmptyString();
    ZKRef<ZKString> text = ZKNew<ZKString>();
    text->appendString(string);
    // The first one comes first, for the others bring new ones.
    text->replaceOccurrencesOfString("&"_zk, "&amp;"_zk);
    text->replaceOccurrencesOfString("<"_zk, "&lt;"_zk);
    text->replaceOccurrencesOfString(">"_zk, "&gt;"_zk);
    text->replaceOccurrencesOfString("\""_zk, "&quot;"_zk);
    text->replaceOccurrencesOfString("'"_zk, "&apos;"_zk);
    text->makeImmutable();
    return text.autorelease();
}

namespace {

// Readers make one blank of white space, and nothing where a text begins or ends. What stands there as a reference
// they keep: without it a text of several lines would come back as one.
std::string keepWhiteSpace(std::string_view text) {
    // Starting as if after a blank turns a leading blank into a reference. For "a", two blanks,
    // "b" and a line feed, the first blank stays, the second becomes &#32; because it follows a
    // kept one, and the line feed becomes &#10;.
    std::string result;
    bool isAfterBlank = true;
    for (const char& character : text) {
        // The address tells the last character from equal ones before it, so the loop must go by
        // reference and not by copy.
        const bool isLast = &character == &text.back();
        const bool isKept = character == ' ' ? !isAfterBlank && !isLast : character < '\t' || character > '\r';
        if (isKept)
            result += character;
        else
            result += "&#" + std::to_string(character) + ";";
        // A blank written as a reference does not count here: three blanks alone become a
        // reference, a plain blank and a reference.
        isAfterBlank = isKept && character == ' ';
    }
    return result;
}

// Writes an element a line, behind as many tabs as it stands deep. Data alone does not end its line.
class XMLWriter : public ZKPropertyListWriter {
public:
    // Virtual calls made from this constructor reach the overrides of XMLWriter, but would not
    // reach those of a class derived from it.
    explicit XMLWriter(ZKDictionary* dictionary) {
        write("<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<plist version=\"1.0\">\n");
        writeValue(dictionary, 0);
        write("</plist>\n");
    }

private:
    void writeElement(std::string_view name, std::string_view text) {
        write("<");
        write(name);
        write(">");
        write(text);
        write("</");
        write(name);
        write(">");
    }

    void writeTextElement(std::string_view name, ZKString* text) {
        // Escaping has to come first. The other way round, the "&" of each white space reference
        // would itself be escaped and the reference would come back as text.
        writeElement(name, keepWhiteSpace(getText(ZKEscapeXMLText(text))));
    }

    void writeString(ZKString* string) override {
        writeTextElement("string", string);
        write("\n");
    }

    void writeList(ZKList* list, int32_t depth) override {
        write("<array>\n");
        for (ZKObject* object : *list) {
            writeTabs(depth + 1);
            writeValue(object, depth + 1);
        }
        // The caller has put the tabs before the opening tag; the closing tag stands on a line of
        // its own and needs them again.
        writeTabs(depth);
        write("</array>\n");
    }

    void writeDictionary(ZKDictionary* dictionary, int32_t depth) override {
        write("<dict>\n");
        for (int32_t index = 0; index < dictionary->getCount(); ++index) {
            writeTabs(depth + 1);
            // Key and object belong together by their index in the two lists. The reader relies on
            // each key standing directly before its value.
            writeTextElement("key", getKeyText(dictionary->getKeys()->getObjectAtIndex(index)));
            write("\n");
            writeTabs(depth + 1);
            writeValue(dictionary->getObjects()->getObjectAtIndex(index), depth + 1);
        }
        writeTabs(depth);
        write("</dict>\n");
    }

    void writeData(ZKData* data) override { writeElement("data", getText(data->getBase64String())); }

    void writeNumber(ZKNumber* number, int32_t depth) override {
        const std::string text = getText(number->getObjectDescription());
        switch (number->getType()) {
        // Type 'b' goes out as a string element, so it comes back through createStringOrValue and
        // not through createBool.
        case 'b': writeElement("string", text); break;
        case 'i':
        case 'l': writeElement("integer", text); break;
        case 'f':
        case 'd': writeElement("real", text); break;
        default: ZKRaiseException("ZKInternalInconsistencyException", "ZKDictionary::_addObjectToXMLStream failed 1");
        }
        write("\n");
    }

    void writeDate(ZKString* date) override {
        writeElement("date", getText(date));
        write("\n");
    }
};

} // namespace

ZKData* ZKDictionary::getXMLPropertyListData() { return XMLWriter(this).createData(); }

// -- Reading either form

namespace {

/// With a failure to tell, mistakes are refused.
ZKDictionary* readDictionary(ZKData* data, std::string* failure) {
    ZKLockedBytes bytes(data);
    // A text form whose outermost object is no dictionary gives null through the cast.
    if (ZKIsTextPropertyListData(bytes.data(), static_cast<int32_t>(bytes.size())))
        return ZKCast<ZKDictionary>(ZKPropertyListParser::parseData(data));
    try {
        ZKXMLPropertyListReader reader(ZKGetPropertyListText(data));
        if (!failure)
            return reader.createDictionary();
        // This must come before createDictionary, which checks the setting while it reads.
        reader.refuseMistakes();
        ZKDictionary* dictionary = reader.createDictionary();
        *failure = reader.getFailure();
        // Null may come with an empty failure: XML that is well-formed but has no dictionary in it
        // is not refused.
        return dictionary;
    } catch (const std::bad_alloc&) {
        // Running out of memory ends in null. Other exceptions, such as those for XML that is no
        // property list, go on to the caller.
        ZKLog("XML Parser out of memory");
        return nullptr;
    }
}

} // namespace

ZKDictionary* ZKDictionary::createWithContentsOfFile(ZKFilePath* path) {
    ZKData* data = ZKData::createWithContentsOfFile(path);
    return data ? createWithPropertyListData(data) : nullptr;
}

ZKDictionary* ZKDictionary::createWithPropertyListData(ZKData* data) {
    ZKAssert(data);
    return readDictionary(data, nullptr);
}

ZKDictionary* ZKDictionary::createWithHandwrittenFile(ZKFilePath* path, std::string& failure) {
    ZKData* data = ZKData::createWithContentsOfFile(path);
    // When the file gives no data, failure keeps what it held before the call.
    return data ? readDictionary(data, &failure) : nullptr;
}

void ZKDictionary::setKeepsXMLWhiteSpace(bool keepsWhiteSpace) {
    ZKXMLPropertyListReader::setKeepsWhiteSpace(keepsWhiteSpace);
}
