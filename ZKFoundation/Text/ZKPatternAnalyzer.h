#pragma once

#include "ZKFoundation/Text/ZKStringAnalyzer.h"

/// The cursor over a pattern with wildcards: it drops a backslash and answers the unit behind it.
class ZKPatternAnalyzer : public ZKStringAnalyzer {
    ZK_OBJECT(ZKPatternAnalyzer, ZKStringAnalyzer)
public:
    char16_t getNextCharacter() override;
    /// Reads on from behind a "[" to its "]" and answers the class in the form that ZKIsCharacterInClass reads: a range
    /// such as a-z stands there as a, "-", a, z.
    virtual ZKString* getCharacterClass();
};

bool ZKIsCharacterInClass(ZKString* characterClass, char16_t character);
/// True for "*", "?", "[" and "]".
bool ZKIsWildcardCharacter(char16_t character);
