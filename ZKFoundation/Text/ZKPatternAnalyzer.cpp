/*
 * Reads a character class from a pattern and tests characters against it. getCharacterClass puts
 * the "-" in front of both ends of its range, so "a-z]" turns into "a-az", and
 * ZKIsCharacterInClass depends on that form. Classes are read through getNextCharacter, which
 * drops a backslash there too.
 */
#include "ZKFoundation/Text/ZKPatternAnalyzer.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKPatternAnalyzer);

char16_t ZKPatternAnalyzer::getNextCharacter() {
    if (getCurrentCharacter() == u'\\')
        advance();
    return Inherited::getNextCharacter();
}

ZKString* ZKPatternAnalyzer::getCharacterClass() {
    ZKRef<ZKString> characterClass = ZKNew<ZKString>();
    for (char16_t character = getNextCharacter(); character != u']'; character = getNextCharacter()) {
        if (!character)
            ZKRaiseException("ZKInternalInconsistencyException", "Bad pattern %s for qualifier", getString());
        // A range begins with the character before its "-", which must exist.
        char16_t first = character == u'-' ? characterClass->getCharacterAtIndex(characterClass->getLength() - 1) : 0;
        // After "a", the "-" is stored first and then "a" again, so that the "z" that follows
        // completes the range.
        characterClass->appendCharacters(&character, 1);
        if (first)
            characterClass->appendCharacters(&first, 1);
    }
    characterClass->makeImmutable();
    return characterClass.autorelease();
}

bool ZKIsCharacterInClass(ZKString* characterClass, char16_t character) {
    std::u16string_view characters = characterClass->getUniCharsView();
    while (!characters.empty()) {
        if (characters.front() != u'-') {
            if (characters.front() == character)
                return true;
            characters.remove_prefix(1);
            continue;
        }
        // A range left open, as from "a-]", matches nothing itself, but the "a" in front of it has
        // been compared already.
        if (characters.size() < 3)
            return false;
        if (characters[1] <= character && character <= characters[2])
            return true;
        characters.remove_prefix(3);
    }
    return false;
}

bool ZKIsWildcardCharacter(char16_t character) {
    return character == u'*' || character == u'?' || character == u'[' || character == u']';
}
