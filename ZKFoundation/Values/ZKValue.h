#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Values/ZKGeometry.h"

#include <cstring>

/// A point, a size, a rectangle, a range or a character as an object. Set once, then only read.
///
/// The type is the character that ZKKindOf gives for the C++ type.
class ZKValue : public ZKObject {
    ZK_OBJECT(ZKValue, ZKObject)
public:
    static ZKValue* createWithRect(float x, float y, float width, float height);
    static ZKValue* createWithRect(ZKRect rect);
    static ZKValue* createWithPoint(float x, float y);
    static ZKValue* createWithPoint(ZKPoint point);
    static ZKValue* createWithSize(float width, float height);
    static ZKValue* createWithSize(ZKSize size);
    static ZKValue* createWithRange(int32_t location, int32_t length);
    static ZKValue* createWithRange(ZKRange range);
    static ZKValue* createWithChar(char character);
    /// Reads what `getTypedStringValue` writes; text without a type goes to `createWithStringValue`.
    static ZKValue* createWithString(ZKString* text);
    /// A number, or a value when the text holds a comma.
    static ZKValue* createWithStringValue(ZKString* text);
    /// A number for the types of numbers. The answer belongs to the caller.
    static ZKValue* newWithTypeAndBytes(char type, const void* bytes);

    ZKValue* initWithTypeAndBytes(char type, const void* bytes);
    /// "x,y,width,height", "location,length", or "x,y" when one of the two has a point.
    virtual ZKValue* initWithString(ZKString* text);

    char getType() const { return _type; }
    // These raise ZKInvalidTypeException for a value of another type. Points and sizes stand in for each other.
    ZKRect getRect() const;
    ZKPoint getPoint() const;
    ZKSize getSize() const;
    ZKRange getRange() const;
    char getChar() const;

    virtual ZKString* getStringValue();
    /// The text with its type in front, such as "(ZKPoint)1.000000,2.000000"; numbers have none.
    virtual ZKString* getTypedStringValue();

    ZKString* getObjectDescription() override;
    bool isEqual(ZKObject* object) override;
    uint32_t getHash() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

protected:
    template <class T>
    T read() const {
        static_assert(sizeof(T) <= sizeof _bytes);
        T value;
        std::memcpy(&value, _bytes, sizeof value);
        return value;
    }
    template <class T>
    void store(char type, T value) {
        static_assert(sizeof(T) <= sizeof _bytes);
        _type = type;
        std::memcpy(_bytes, &value, sizeof value);
    }

private:
    template <class T>
    static ZKValue* create(char type, T value);

    char _type = 0;
    alignas(int32_t) unsigned char _bytes[sizeof(ZKRect)] = {};
};

/// The size in bytes of a value of that type.
int32_t ZKGetTypeSize(char type);
/// The same for a type that stands alone in a text, as "f".
int32_t ZKGetTypeStringSize(const char* typeString);
/// True for text that begins with the type of a value, such as "(ZKPoint)".
bool ZKIsTypedValueString(ZKString* text);

// What an object means where a plain value is wanted. Strings are read; an object that means nothing there, null
// included, raises ZKInvalidTypeException.
bool ZKBoolFromObject(ZKObject* object);
char ZKCharFromObject(ZKObject* object);
int32_t ZKIntFromObject(ZKObject* object);
float ZKFloatFromObject(ZKObject* object);
double ZKDoubleFromObject(ZKObject* object);
ZKPoint ZKPointFromObject(ZKObject* object);
ZKSize ZKSizeFromObject(ZKObject* object);
ZKRect ZKRectFromObject(ZKObject* object);
ZKRange ZKRangeFromObject(ZKObject* object);
