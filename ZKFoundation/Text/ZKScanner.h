#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <string_view>

/// Reads numbers, words and delimited runs from a text, from a location that moves on.
///
/// A scan that fails answers false and leaves the location where it was. Scans answer what they took through pointers,
/// any of which may be null. Only the scans of numbers pass over the characters to be skipped first.
class ZKScanner : public ZKObject {
    ZK_OBJECT(ZKScanner, ZKObject)
public:
    static ZKScanner* createWithString(ZKString* string);

    /// Begins again at location 0.
    virtual void setString(ZKString* string);
    virtual ZKString* getString();
    virtual void setScanLocation(uint32_t location);
    virtual uint32_t getScanLocation();
    virtual bool isAtEnd();
    virtual int32_t getStringLength();
    /// White space at first; null skips nothing.
    virtual void setCharactersToBeSkipped(ZKString* characters);
    virtual ZKString* getCharactersToBeSkipped();
    virtual void skipCharacters();

    /// Stops before the string. One that is all that is left of the text is not found.
    virtual bool scanUpToString(ZKString* string, ZKString** scannedString);
    /// Stops before the first occurrence of any of the strings.
    virtual bool scanUpToStrings(ZKList* strings, ZKString** scannedString);
    virtual bool scanUpToStringsReturningString(ZKList* strings, ZKString** scannedString, ZKString** foundString);
    /// Stops before the first of the characters, or at the end; what it took may be empty.
    virtual bool scanUpToCharactersInString(ZKString* characters, ZKString** scannedString);
    virtual bool scanCharacterCount(int32_t count, ZKString** scannedString);
    virtual bool scanUpToEnd(ZKString** scannedString);
    virtual bool scanCharactersInString(ZKString* characters, ZKString** scannedString);
    virtual bool scanString(ZKString* string, ZKString** scannedString);

    /// A number that does not fit becomes the nearest one that does.
    virtual bool scanInt(int32_t* value);
    /// Takes no more digits than the maximum, and leaves out those that no longer fit.
    virtual bool scanHexInt(uint32_t* value, int32_t maximumDigitCount);
    virtual bool scanOctalInt(uint32_t* value, int32_t maximumDigitCount);
    /// The decimal separator is a point.
    virtual bool scanDouble(double* value);
    virtual bool scanDoubleValue(double* value);

    void initObject() override;

private:
    std::u16string_view getRest();
    bool take(size_t count, ZKString** scannedString);
    bool goBackTo(uint32_t location);
    bool takeSign();
    bool takeExponent(int32_t* exponent);
    bool scanDigits(uint32_t base, int32_t maximumDigitCount, uint32_t* value);

    ZKRef<ZKString> _string;
    ZKRef<ZKString> _charactersToBeSkipped;
    uint32_t _scanLocation = 0;
};
