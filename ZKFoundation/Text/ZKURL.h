#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// The text of a URL. Short forms are completed: file paths, network paths, drive paths and hosts that begin with
/// "www".
class ZKURL : public ZKObject {
    ZK_OBJECT(ZKURL, ZKObject)
public:
    /// Null for a text that is none of these.
    static ZKURL* createWithString(ZKString* string);
    /// Appends the parameters, percent-encoded, behind a "?".
    static ZKURL* createWithStringAndParameters(ZKString* string, ZKDictionary* parameters);
    /// Takes the parameters from behind the first "?". The text is percent-encoded.
    static ZKURL* createWithCString(const char* string);

    ZKURL* initWithString(ZKString* string);
    ZKURL* initWithStringAndParameters(ZKString* string, ZKDictionary* parameters);

    ZKString* getString() const;
    /// What follows the first "://".
    ZKString* getStringWithoutScheme() const;
    /// Decoded; null where it was made without.
    ZKDictionary* getParameters() const { return _parameters; }

private:
    ZKRef<ZKString> _string;
    ZKRef<ZKDictionary> _parameters;
};
