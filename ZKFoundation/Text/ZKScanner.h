#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// Reads numbers, words and delimited runs from a text, from a location that moves on.
///
/// A scan that fails answers false and leaves the location where it was. Scans answer what they took through pointers,
/// any of which may be null. Only the scans of numbers pass over the characters to be skipped first.
class ZKScanner : public ZKObject {
    ZK_OBJECT(ZKScanner, ZKObject)
public:
    static ZKScanner* createWithString(ZKString* string);

    void initObject() override;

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

    /// Stops before the string, which something must follow or precede: a string that is all that is left is not found.
    virtual bool scanUpToString(ZKString* string, ZKString** scannedString);
    /// Stops before the first occurrence of any of the strings.
    virtual bool scanUpToStrings(ZKList* strings, ZKString** scannedString);
    virtual bool scanUpToStringsReturningString(ZKList* strings, ZKString** scannedString, ZKString** foundString);
    /// Succeeds with an empty text right before such a character; fails only at the end.
    virtual bool scanUpToCharactersInString(ZKString* characters, ZKString** scannedString);
    virtual bool scanCharacterCount(int32_t count, ZKString** scannedString);
    virtual bool scanUpToEnd(ZKString** scannedString);
    virtual bool scanCharactersInString(ZKString* characters, ZKString** scannedString);
    virtual bool scanString(ZKString* string, ZKString** scannedString);

    /// A number that does not fit becomes the nearest one that does.
    virtual bool scanInt(int32_t* value);
    virtual bool scanHexInt(uint32_t* value, int32_t maximumDigitCount);
    virtual bool scanOctalInt(uint32_t* value, int32_t maximumDigitCount);
    /// Takes a point as decimal separator and an exponent.
    virtual bool scanDouble(double* value);
    virtual bool scanDoubleValue(double* value);

private:
    ZKRef<ZKString> _string;
    ZKRef<ZKString> _charactersToBeSkipped;
    uint32_t _scanLocation = 0;
};
