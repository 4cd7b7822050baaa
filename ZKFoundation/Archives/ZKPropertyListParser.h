#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// Reads the text form of property lists: { name = value; list = (a, b); data = <0fbd 7777>; }
class ZKPropertyListParser : public ZKObject {
    ZK_OBJECT(ZKPropertyListParser, ZKObject)
public:
    /// The object that the text describes, or null for a text that is not well-formed.
    static ZKObject* parseContentsOfFile(ZKFilePath* path);
    static ZKObject* parseData(ZKData* data);

private:
    ZKRef<ZKString> _string;
    uint32_t _position = 0;
};

/// Tell the text form from XML by the first character that means something.
bool ZKIsTextPropertyListFile(ZKFilePath* path);
bool ZKIsTextPropertyListData(const void* bytes, int32_t length);
