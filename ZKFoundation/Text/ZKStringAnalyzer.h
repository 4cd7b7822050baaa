#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// A cursor over the UTF-16 units of a text. The unit at its end is 0.
class ZKStringAnalyzer : public ZKObject {
    ZK_OBJECT(ZKStringAnalyzer, ZKObject)
public:
    virtual void setString(ZKString* string);
    virtual ZKString* getString();
    /// Call `updateCurrentCharacter` afterwards.
    virtual void setIndex(int32_t index);
    virtual int32_t getIndex();
    virtual char16_t getCurrentCharacter();
    virtual bool isAtEnd();
    virtual void advance();
    /// The current unit; the cursor moves behind it.
    virtual char16_t getNextCharacter();
    virtual void updateCurrentCharacter();

private:
    ZKRef<ZKString> _string;
    int32_t _length = 0;
    int32_t _index = 0;
    char16_t _currentCharacter = 0;
};
