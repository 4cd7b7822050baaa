/*
 * Turns note numbers into titles and written names back into note numbers. Titles come from a
 * localized list, and its last entry also decides whether names are read in the German way. Both
 * directions use the same octave offset, shared by all scales: with an offset of 2, note 60 is
 * written as "C 3" and read as 0 + (3 + 2) * 12 = 60. Whether a title has a sharp or a flat
 * follows from the accidentals of the key.
 */
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

// How notes are called, and which notes names mean.

namespace {

constexpr int32_t semitones = 12;
// The last index that the two tables below use, so a list of titles needs at least 19 entries.
constexpr int32_t titleOfB = 18;

// The titles of the 12 pitch classes in the list of tone titles, which has more than these.
constexpr int32_t titlesWithSharps[semitones] = {0, 1, 3, 4, 6, 9, 10, 12, 13, 15, 16, 18};
// Differs from the sharps at the five notes between the natural ones: pitch class 1 is entry 1,
// "C#", above and entry 2, "Db", here. Entries 7 and 8, "E#" and "Fb", are in neither table.
constexpr int32_t titlesWithFlats[semitones] = {0, 2, 3, 5, 6, 9, 11, 12, 14, 15, 17, 18};

/// That list in English, for a locale that has none.
constexpr const char* englishTitles[] = {"C",  "C#", "Db", "D",  "D#", "Eb", "E",  "E#", "Fb", "F",
                                         "F#", "Gb", "G",  "G#", "Ab", "A",  "A#", "Bb", "B"};

int32_t namedOctaveOffset = 2;

// A localized list that is missing or too short is passed over as a whole, so the titles never mix
// two languages. The index must be below 19.
ZKString* getToneTitle(int32_t index) {
    ZKLocale* locale = ZKLocale::getCurrentLocale();
    ZKList* titles = locale ? ZKCast<ZKList>(locale->getObjectForKey("ToneTitles"_zk)) : nullptr;
    return titles && titles->getCount() > titleOfB ? titles->getObjectAtIndex<ZKString>(index)
                                                   : ZKString::createStaticWithConstCString(englishTitles[index]);
}

// In German B is the note below the one that others call so, and that one is H.
bool isNamedInGerman() {
    ZKString* title = getToneTitle(titleOfB);
    return title && title->containsCharacter('H');
}

/// Reads a name from left to right.
class NoteNameReader {
public:
    void read(char16_t character) {
        constexpr char16_t flat = u'\u266D';
        constexpr char16_t sharp = u'\u266F';
        // Both signs are brought to the plain characters that readPlain knows.
        if (character == flat || character == sharp)
            return readPlain(character == flat ? 'b' : '#');
        // An 's' can only be an ending once there is a letter. Other characters beyond ASCII
        // become a space, because cutting them to 8 bits could turn them into letters: U+0141
        // would become 'A'.
        if (_hasLetter && character == 's')
            readEnding();
        else
            readPlain(character < 128 ? static_cast<char>(character) : ' ');
    }

    bool hasOctave() const { return _hasOctave; }
    // Gives -1 for a name without a letter and the bare pitch for one without an octave. "F#3"
    // makes 6 + (3 + 2) * 12 = 66 with an offset of 2, and "C-1" makes 12.
    int32_t getNote() const {
        if (!_hasLetter)
            return -1;
        return _hasOctave ? _pitch + ((_isNegative ? -_octave : _octave) + namedOctaveOffset) * semitones : _pitch;
    }

private:
    void readPlain(char character) {
        _previous = character;
        if (character >= '0' && character <= '9') {
            readDigit(character - '0');
            return;
        }
        // Stays true until a digit has been read, so the space in "C 3" does no harm, while the 4
        // in "C3 4" is ignored.
        _takesDigits = _takesDigits && !_hasOctave; // only the first number counts
        // Comes before the test for 'b', so in "Bb" the first character is the note and the second
        // lowers it, which gives 10.
        if (!_hasLetter && readLetter(ZKUppercaseCharacter(character)))
            return;
        if (_hasLetter && character == '#')
            ++_pitch;
        else if (_hasLetter && character == 'b')
            --_pitch;
        else if (character == '-')
            _isNegative = !_isNegative;
    }

    /// As in "Fis", "Des" and "As".
    void readEnding() {
        // "Fis" is 5 + 1 = 6, "Des" is 2 - 1 = 1, and in "As" the letter itself is the character
        // before the 's', so 9 - 1 = 8.
        const char previous = ZKUppercaseCharacter(_previous);
        if (previous == 'I')
            ++_pitch;
        else if (previous == 'E' || previous == 'A')
            --_pitch;
        // The ending is used up: a second 's' right after it changes nothing, while "Cisis" raises
        // the note twice.
        _previous = 's';
    }

    void readDigit(int32_t digit) {
        if (!_takesDigits)
            return;
        _hasOctave = true;
        // The limit is applied after each digit, so neither the next multiplication by 10 nor the
        // later one by 12 can overflow, however long the number is.
        _octave = std::min(_octave * 10 + digit, highestOctave);
    }

    bool readLetter(char letter) {
        constexpr int32_t pitches[] = {9, 11, 0, 2, 4, 5, 7}; // from A to G
        if (letter >= 'A' && letter <= 'G')
            _pitch = letter == 'B' && _isGerman ? 10 : pitches[letter - 'A'];
        else if (letter == 'H' && _isGerman)
            _pitch = 11;
        else
            return false;
        return _hasLetter = true;
    }

    static constexpr int32_t highestOctave = 1000000;

    const bool _isGerman = isNamedInGerman();
    bool _hasLetter = false;
    bool _hasOctave = false;
    bool _takesDigits = true;
    bool _isNegative = false;
    int32_t _pitch = 0;
    int32_t _octave = 0;
    char _previous = ' ';
};

} // namespace

void ZTToneScale::setNamedOctaveOffset(int32_t offset) { namedOctaveOffset = offset; }

int32_t ZTToneScale::getNamedOctaveOffset() { return namedOctaveOffset; }

// Sharps count as positive, flats as negative, within -5 to 6. Base note 7 gives 1, and base note
// 5 gives 11, which becomes -1. For A minor 9 + 3 = 12 wraps to 0, as for C major.
int32_t ZTToneScale::getKeyAccidentals() const {
    // A minor key has the accidentals of the major key with the same notes.
    const int32_t majorBaseNote = _keyBaseNote + (isMinorPatternWithFifth() ? 3 : 0);
    const int32_t fifths = getFifthsIndex(majorBaseNote);
    return fifths > 6 ? fifths - semitones : fifths;
}

// Flats appear only in a key with a negative count and without a wish for sharps: pitch class 10
// is "Bb" in F major but "A#" in C major. Negative notes and scales without 12 notes have no name.
ZKString* ZTToneScale::getNoteName(int32_t note, bool prefersSharps) const {
    if (_notesPerOctave != semitones || note < 0)
        return nullptr;
    const bool hasSharps = prefersSharps || getKeyAccidentals() >= 0;
    const int32_t* titles = hasSharps ? titlesWithSharps : titlesWithFlats;
    return getToneTitle(titles[note % semitones]);
}

ZKString* ZTToneScale::getNoteNameWithOctave(ZTToneScale* toneScale, int32_t note) {
    ZKString* name = toneScale ? toneScale->getNoteName(note, false) : nullptr;
    // A name exists only for notes from 0 up, so the division never has to round a negative
    // number.
    return name ? ZKString::createWithFormat("%s %d", name, note / semitones - namedOctaveOffset) : nullptr;
}

// For null nothing is read, so the result is -1 and hasOctave is set to false. The caller needs
// hasOctave to tell a bare pitch class from a note number.
int32_t ZTToneScale::getNoteNumberForName(ZKString* name, bool* hasOctave) {
    NoteNameReader reader;
    if (name)
        for (const char16_t character : name->getUniCharsView())
            reader.read(character);
    if (hasOctave)
        *hasOctave = reader.hasOctave();
    return reader.getNote();
}
