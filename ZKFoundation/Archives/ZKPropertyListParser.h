#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <string_view>

/// Reads the text form of property lists: { name = value; list = (a, b); data = <0fbd 7777>; }
class ZKPropertyListParser : public ZKObject {
    ZK_OBJECT(ZKPropertyListParser, ZKObject)
public:
    /// The object that the text describes, or null when the text is not well-formed.
    static ZKObject* parseContentsOfFile(ZKFilePath* path);
    static ZKObject* parseData(ZKData* data);

private:
    void setString(ZKString* string);

    // These take what they read from the front of the rest. Null is for what is not well-formed.
    ZKRef<ZKObject> parseValue();
    ZKRef<ZKObject> parseContainer(char16_t opening);
    ZKRef<ZKObject> parseDictionary();
    ZKRef<ZKObject> parseList();
    ZKRef<ZKObject> parseBytes();
    ZKRef<ZKString> parseKey();
    ZKRef<ZKString> parseQuotedString(char16_t quote);
    char16_t parseEscape();
    std::u16string_view parseToken();
    char16_t takeCharacter();
    bool take(char16_t character);
    void skipWhiteSpace();

    ZKRef<ZKString> _string;
    std::u16string_view _rest;
    int32_t _depth = 0;
};

/// Tell the text form from XML by the first character that means something.
bool ZKIsTextPropertyListFile(ZKFilePath* path);
bool ZKIsTextPropertyListData(const void* bytes, int32_t length);
