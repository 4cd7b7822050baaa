#pragma once

#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/Values/ZKValue.h"

/// A number as an object: a boolean ('b'), an integer of 32 ('i') or 64 bits ('l'), a float ('f') or a double ('d').
/// Every getter converts from every type.
class ZKNumber : public ZKValue {
    ZK_OBJECT(ZKNumber, ZKValue)
public:
    static ZKNumber* createWithBool(bool value);
    static ZKNumber* createWithInt(int32_t value);
    static ZKNumber* createWithInt64(int64_t value);
    static ZKNumber* createWithFloat(float value);
    static ZKNumber* createWithDouble(double value);

    ZKNumber* initWithBool(bool value);
    ZKNumber* initWithInt(int32_t value);
    ZKNumber* initWithInt64(int64_t value);
    ZKNumber* initWithFloat(float value);
    ZKNumber* initWithDouble(double value);
    /// A float or, with more than six decimals, a double where there is a point; "YES", "NO" and their like; else an
    /// integer.
    ZKNumber* initWithString(ZKString* text) override;

    bool getBoolValue() const;
    /// Raises ZKInternalInconsistencyException for a 64-bit integer that does not fit.
    int32_t getIntValue() const;
    int64_t getInt64Value() const;
    float getFloatValue() const;
    double getDoubleValue() const;
    ZKString* getStringValue() override;

    ZKString* getObjectDescription() override;
    /// Compares in this number's type: the integer 1 is equal to 1.5, but 1.5 is not equal to 1.
    bool isEqual(ZKObject* object) override;
    uint32_t getHash() override;
    int32_t compare(ZKObject* object) override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    bool isReal() const { return getType() == 'f' || getType() == 'd'; }
    template <class T>
    T readAs() const;
    template <class T>
    void decodeRawBytes(ZKCoder* coder, char type);
};

/// Orders numbers in ZKList::sortUsingFunction; the context is not used.
int32_t ZKNumberCompare(ZKObject* first, ZKObject* second, void* context);
