#include "ZKFoundation/Archives/ZKPropertyListWriter.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKNumber.h"

namespace {

// Writes the form that ZKPropertyListParser reads.
class TextWriter : public ZKPropertyListWriter {
public:
    explicit TextWriter(ZKDictionary* dictionary) { writeValue(dictionary, 0); }

private:
    void writeString(ZKString* string) override {
        ZKString* wordCharacters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789_"_zk;
        bool isWord = string->getLength() > 0 && string->consistsOfCharactersInString(wordCharacters);
        // Digits alone would come back as a number, 007 as 7.
        bool isNumber = string->consistsOfCharactersInString("0123456789"_zk);
        if (isWord && !isNumber)
            write(string);
        else
            writeQuoted(string);
    }

    void writeQuoted(ZKString* string) {
        write("\"");
        write(string->getStringByReplacingOccurrencesOfString("\\"_zk, "\\\\"_zk)
                  ->getStringByReplacingOccurrencesOfString("\""_zk, "\\\""_zk));
        write("\"");
    }

    void writeList(ZKList* list, int32_t depth) override {
        write("(\n");
        for (int32_t index = 0; index < list->getCount(); ++index) {
            write(index > 0 ? ",\n" : "");
            writeTabs(depth + 1);
            writeValue(list->getObjectAtIndex(index), depth + 1);
        }
        write("\n");
        writeTabs(depth);
        write(")");
    }

    void writeDictionary(ZKDictionary* dictionary, int32_t depth) override {
        write("{\n");
        for (int32_t index = 0; index < dictionary->getCount(); ++index) {
            write(index > 0 ? "\n" : "");
            writeTabs(depth + 1);
            writeString(getKeyText(dictionary->getKeys()->getObjectAtIndex(index)));
            write(" = ");
            writeValue(dictionary->getObjects()->getObjectAtIndex(index), depth + 1);
            write(";");
        }
        write("\n");
        writeTabs(depth);
        write("}");
    }

    void writeData(ZKData* data) override {
        constexpr char digits[] = "0123456789abcdef";
        constexpr size_t bytesOfGroup = 4;
        ZKLockedBytes bytes(data);
        std::string text = "<";
        for (size_t i = 0; i < bytes.size(); ++i) {
            uint8_t byte = bytes.data()[i];
            if (i % bytesOfGroup == 0)
                text += ' ';
            text += {digits[byte >> 4], digits[byte & 0xF]};
        }
        write(text + ">");
    }

    void writeNumber(ZKNumber* number, int32_t depth) override {
        writeTabs(depth);
        write(number->getObjectDescription());
    }

    void writeDate(ZKString* date) override { writeQuoted(date); }
};

} // namespace

ZKData* ZKDictionary::getTextPropertyListData() { return TextWriter(this).createData(); }
