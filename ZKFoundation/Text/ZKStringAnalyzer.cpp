/*
 * Walks a string one UTF-16 unit at a time and keeps the unit under the cursor in a field.
 * `setString` reads the length once and puts the cursor on the first unit. `advance` and
 * `getNextCharacter` move the cursor and reload the unit, whereas `setIndex` moves the index alone
 * and leaves the old unit in place.
 */
#include "ZKFoundation/Text/ZKStringAnalyzer.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKStringAnalyzer);

void ZKStringAnalyzer::setString(ZKString* string) {
    ZKAssertNamed(string, "this != 0");
    _string = string;
    _length = string->getLength();
    _index = 0;
    _currentCharacter = 0;
    updateCurrentCharacter();
}

ZKString* ZKStringAnalyzer::getString() { return _string; }

void ZKStringAnalyzer::setIndex(int32_t index) { _index = index; }

int32_t ZKStringAnalyzer::getIndex() { return _index; }

char16_t ZKStringAnalyzer::getCurrentCharacter() { return _currentCharacter; }

bool ZKStringAnalyzer::isAtEnd() { return _index >= _length; }

void ZKStringAnalyzer::advance() {
    if (isAtEnd())
        return;
    ++_index;
    // Cleared first, since the update leaves the field alone when the cursor has reached the end.
    _currentCharacter = 0;
    updateCurrentCharacter();
}

char16_t ZKStringAnalyzer::getNextCharacter() {
    if (isAtEnd())
        return 0;
    char16_t character = _currentCharacter;
    advance();
    return character;
}

void ZKStringAnalyzer::updateCurrentCharacter() {
    if (!isAtEnd())
        _currentCharacter = _string->getCharacterAtIndex(_index);
}
