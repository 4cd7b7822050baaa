/*
 * Converts between numbers and note names, or signed intervals when the formatter is relative. The
 * absolute mode remembers the last note, which supplies a missing octave, is the start for typed
 * intervals and stands in for what can't be used. Reading a text therefore changes the state: with
 * 60 as the last note "+5" gives 65, and read again it gives 70.
 */
#include "Common/UserInterface/Formatters/SXNoteNameFormatter.h"

#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"

#include <algorithm>

ZK_DESCRIBE(SXNoteNameFormatter);

namespace {

constexpr int32_t greatestNote = 127;
constexpr int32_t greatestInterval = 60;
constexpr const char* noInterval = "---";

bool isNote(int32_t value) { return value >= 0 && value <= greatestNote; }

bool isInterval(ZKString* string) {
    int32_t interval = 0;
    return string->isEqualToCString(noInterval) || ZKScanner::createWithString(string)->scanInt(&interval);
}

} // namespace

void SXNoteNameFormatter::initObject() {
    Inherited::initObject();
    _toneScale = ZTToneScale::getDefaultToneScale();
}

ZKString* SXNoteNameFormatter::getStringForIntValue(int32_t value) {
    if (!_isRelative) {
        // A value outside 0 to 127 shows the last note instead.
        ZKString* name = ZTToneScale::getNoteNameWithOctave(_toneScale, isNote(value) ? value : _lastNote);
        return name ? name : ""_zk; // scales of other than twelve steps have none
    }
    // The sign is always written for intervals: 7 is "+7", and 0 is dashes.
    return value == 0 ? ZKString::createStaticWithConstCString(noInterval) : ZKString::createWithFormat("%+d", value);
}

int32_t SXNoteNameFormatter::getIntValueForString(ZKString* string) {
    // Limits what is typed to 60 steps either way, so 72 becomes 60. The last note isn't touched
    // in this mode.
    if (_isRelative)
        return std::clamp(string->getIntValue(), -greatestInterval, greatestInterval);
    _lastNote = readNote(string);
    return _lastNote;
}

// A name, in the octave of the last note unless it tells another one; or else an interval from that note on.
int32_t SXNoteNameFormatter::readNote(ZKString* string) {
    constexpr int32_t notesWithNames = 12;
    bool hasOctave = false;
    // Names count twelve steps to an octave. For other scales -1 stands for no name, and the text
    // is read as an interval.
    const int32_t named =
        _toneScale->getNotesPerOctave() == notesWithNames ? ZTToneScale::getNoteNumberForName(string, &hasOctave) : -1;
    // Rounds the last note down to its octave: 64 gives 60, and a name with number 2 becomes 62.
    // From 127 the octave starts at 120, where number 9 would be 129; that is no note, so the text
    // goes on to be read as an interval.
    const int32_t octave = hasOctave ? 0 : _lastNote - _lastNote % notesWithNames;
    if (isNote(named) && isNote(named + octave))
        return named + octave;
    // Clamped before the addition, so that a huge number can't overflow. From 60, "100" would lead
    // to 160, and the note stays 60.
    const int32_t note = _lastNote + std::clamp(string->getIntValue(), -greatestNote, greatestNote);
    return isNote(note) ? note : _lastNote;
}

ZKString* SXNoteNameFormatter::getStringForObjectValue(ZKObject* value) {
    auto* number = ZKCast<ZKNumber>(value);
    return number ? getStringForIntValue(number->getIntValue()) : ""_zk;
}

ZKObject* SXNoteNameFormatter::getObjectValueForString(ZKString* string) {
    // Goes through the reading above, so it moves the last note, too.
    return ZKNumber::createWithInt(getIntValueForString(string));
}

ZKString* SXNoteNameFormatter::getSteppedString(ZKString* string, int32_t steps) {
    const bool isDragging = ZKEvent::getCurrentEventType() == ZKEvent::MouseMoved;
    // Dragging is slowed down: with a divisor of 4, 8 steps change the value by 2. Other events
    // use the steps as they are.
    const int32_t value = getIntValueForString(string) + (isDragging ? steps / _dragDivisor : steps);
    if (_isRelative)
        return getStringForIntValue(value);
    // Reading has just set the last note to the value before the step. It has to follow to the new
    // one, or the next text without an octave would start from the wrong place. 126 and 5 steps
    // stop at 127.
    _lastNote = std::clamp(value, 0, greatestNote);
    return getStringForIntValue(_lastNote);
}

bool SXNoteNameFormatter::isValidString(ZKString* string, ZKDictionary** errorInfo) {
    if (_isRelative)
        return isInterval(string);
    // The text of the last note counts as a name, so that what the formatter shows itself is
    // accepted back. This test leaves the last note alone.
    const bool isName =
        ZTToneScale::getNoteNumberForName(string) != -1 || string->isEqual(getStringForIntValue(_lastNote));
    // A number of 0 is refused here, since it can't be told from a text without a number.
    return isName || string->getIntValue() != 0;
}
