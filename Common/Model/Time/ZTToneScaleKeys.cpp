/*
 * Builds tone scales and works out the tuning and the used notes of a key from them. Scale lists
 * are indexed by step from the scale's base note, key lists by pitch class, so a value passes from
 * one to the other by adding a base note and wrapping. setNotesPerOctave sizes the four lists and
 * fills them with equal temperament, which is why the factory methods call it before they set
 * single notes. Tuning then reaches the key through applyScaleBaseNote, and used notes reach it
 * through setMode, which the other mode changes also go through.
 */
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <cmath>

// Making scales, and how the key follows from the scale.

namespace {

constexpr int32_t semitones = 12;

/// Cents that count as equal.
constexpr float tuningTolerance = 0.01f;

// Even steps up to 4, odd ones from 5 on: 0, 2, 4, 5, 7, 9 and 11 within twelve.
bool isInMajorPattern(int32_t step) { return step < 5 ? step % 2 == 0 : step % 2 == 1; }

} // namespace

// -- Making scales

ZTToneScale* ZTToneScale::getDefaultToneScale() {
    // Made on the first call and shared from then on, so a change through the returned pointer is
    // seen by everyone who uses the default scale.
    static ZTToneScale* const toneScale = ZKNew<ZTToneScale>().detach()->setNotesPerOctave(semitones);
    return toneScale;
}

ZTToneScale* ZTToneScale::setNotesPerOctave(int32_t notesPerOctave) {
    ZKAssert(notesPerOctave > 0);
    const auto count = static_cast<size_t>(notesPerOctave);
    _notesPerOctave = notesPerOctave;
    // The lists get their new size before setEqualTemperament runs, as that writes to each index
    // below _notesPerOctave. Earlier tuning and used notes are lost.
    _scaleNoteCent.assign(count, 0);
    _keyNoteCent.assign(count, 0);
    _scaleUsedNotes.assign(count, false);
    _keyUsedNotes.assign(count, false);
    const Silence silence;
    setEqualTemperament();
    return this;
}

void ZTToneScale::setEqualTemperament() {
    // 100 cents for 12 notes, about 63.16 for 19.
    const float step = 1200.0f / static_cast<float>(_notesPerOctave);
    for (int32_t i = 0; i < _notesPerOctave; ++i) {
        _setScaleNoteCentAtIndex(static_cast<float>(i) * step, i);
        _setKeyNoteCentAtIndex(static_cast<float>(i) * step, i);
    }
    setMajorUsedNotes();
    _setScaleBaseNote(0);
    _setKeyBaseNote(0);
    _setTuningOffset(0);
    _setShouldChangeKeyNotes(true);
    _setScaleName(ZKLocalizedString("Equal Temperament", "ToneScale"));
}

// With more than 12 notes the odd steps simply go on, so 19 notes also use 13, 15 and 17.
void ZTToneScale::setMajorUsedNotes() {
    for (int32_t i = 0; i < _notesPerOctave; ++i) {
        _setScaleUsedNotesAtIndex(isInMajorPattern(i), i);
        _setKeyUsedNotesAtIndex(isInMajorPattern(i), i);
    }
}

// Expects one character for each of the 12 semitones, where '0' leaves a step out and any other
// character uses it: "101011010101" is major. With null or another length the result is still a
// scale with the given name, equally tempered and with the major steps that setNotesPerOctave has
// set.
ZTToneScale* ZTToneScale::createWithNameAndScaleSteps(ZKString* name, ZKString* usedSteps) {
    const Silence silence;
    ZKRef<ZTToneScale> toneScale = ZKNew<ZTToneScale>();
    toneScale->setNotesPerOctave(semitones);
    toneScale->_setScaleName(ZKString::createWithString(name));
    if (!usedSteps || usedSteps->getLength() != semitones) {
        ZKLog("ZTToneScale::createWithNameAndScaleSteps : usedSteps string has incompatible length");
        return toneScale.autorelease();
    }
    for (int32_t i = 0; i < semitones; ++i) {
        // Scale and key take the same index because both base notes are still 0 here.
        toneScale->_setScaleUsedNotesAtIndex(usedSteps->getCharAtIndex(i) != '0', i);
        toneScale->_setKeyUsedNotesAtIndex(usedSteps->getCharAtIndex(i) != '0', i);
    }
    return toneScale.autorelease();
}

ZTToneScale* ZTToneScale::copy() {
    const Silence silence;
    ZKRef<ZTToneScale> toneScale = ZKNew<ZTToneScale>();
    toneScale->setNotesPerOctave(_notesPerOctave);
    for (int32_t i = 0; i < _notesPerOctave; ++i) {
        toneScale->_setScaleNoteCentAtIndex(getScaleNoteCentAtIndex(i), i);
        toneScale->_setScaleUsedNotesAtIndex(isScaleNoteUsedAtIndex(i), i);
    }
    // The key's cents are not copied but worked out again from the scale's, so the scale cents
    // have to be in place first.
    toneScale->applyScaleBaseNote(_scaleBaseNote);
    toneScale->setKeyFromScale(_keyBaseNote);
    // setKeyFromScale has just filled the key's used notes from the scale. The source's own may
    // differ from those, so they are written last.
    for (int32_t i = 0; i < _notesPerOctave; ++i)
        toneScale->_setKeyUsedNotesAtIndex(isKeyNoteUsedAtIndex(i), i);
    toneScale->_setTuningOffset(_tuningOffset);
    toneScale->_setScaleName(_scaleName ? ZKString::createWithString(_scaleName) : nullptr);
    return toneScale.autorelease();
}

void ZTToneScale::takeValuesFromToneScale(ZTToneScale* other) {
    // Both scales are read and written with the same index, so they need the same number of notes.
    // Otherwise, and for null or the scale itself, nothing changes.
    if (!other || other == this || other->_notesPerOctave != _notesPerOctave)
        return;
    for (int32_t i = 0; i < _notesPerOctave; ++i) {
        _setScaleNoteCentAtIndex(other->getScaleNoteCentAtIndex(i), i);
        _setKeyNoteCentAtIndex(other->getKeyNoteCentAtIndex(i), i);
        _setScaleUsedNotesAtIndex(other->isScaleNoteUsedAtIndex(i), i);
        _setKeyUsedNotesAtIndex(other->isKeyNoteUsedAtIndex(i), i);
    }
    _setScaleBaseNote(other->_scaleBaseNote);
    _setKeyBaseNote(other->_keyBaseNote);
    _setTuningOffset(other->_tuningOffset);
    _setShouldChangeKeyNotes(other->_shouldChangeKeyNotes);
    _setDefinitionState(other->_definitionState);
    _setScaleName(other->_scaleName ? ZKString::createWithString(other->_scaleName) : nullptr);
}

// -- From the scale to the key

void ZTToneScale::applyScaleBaseNote(int32_t note) {
    // Step i of the scale belongs to pitch class base + i. With 12 equal steps and base note 2,
    // step 0 with 0 cents goes to pitch class 2, while steps 10 and 11 with 1000 and 1100 cents go
    // to pitch classes 0 and 1.
    _setScaleBaseNote(getPitchClass(note));
    std::vector<float> cents = _keyNoteCent;
    for (int32_t i = 0; i < _notesPerOctave; ++i)
        cents[static_cast<size_t>(getPitchClass(_scaleBaseNote + i))] = getScaleNoteCentAtIndex(i);
    // With base note 0 the steps are already in order, and a first step that is not at 0 cents
    // keeps its value.
    if (_scaleBaseNote > 0)
        countFromFirstNote(cents);
    for (int32_t i = 0; i < _notesPerOctave; ++i)
        _setKeyNoteCentAtIndex(cents[static_cast<size_t>(i)], i);
}

// Where the scale begins anew the cents jump by an octave: the notes after that follow the ones before.
void ZTToneScale::countFromFirstNote(std::vector<float>& cents) {
    // A copy, because the loop also changes cents[0]; through a reference the later notes would
    // have 0 subtracted.
    const float first = cents[0];
    for (float& cent : cents)
        cent -= first;
    // Goes upwards, since each note is compared with one that is already corrected. For base note
    // 2 the list starts as 0, 100, -1000, -900; the third is 1100 below its neighbour and becomes
    // 200, then the fourth is compared with 200 and becomes 300.
    for (size_t i = 1; i < cents.size(); ++i)
        if (std::abs(cents[i] - cents[i - 1]) > 600)
            cents[i] += cents[i - 1] <= cents[i] ? -1200 : 1200;
}

void ZTToneScale::setKeyFromScale(int32_t keyBaseNote) { setMode(_scaleUsedNotes, getPitchClass(keyBaseNote)); }

// Lays the steps of a mode out from the key's base note, and makes them the used notes of the
// scale as well. Major steps on base note 7 give the key notes 7, 9, 11, 0, 2, 4 and 6. The base
// note must already be a pitch class.
void ZTToneScale::setMode(const std::vector<uint8_t>& usedNotes, int32_t keyBaseNote) {
    // The argument can be _scaleUsedNotes itself, as it is from setKeyFromScale, and the loop may
    // write to that list.
    const std::vector<uint8_t> mode = usedNotes;
    for (int32_t i = 0; i < _notesPerOctave; ++i) {
        const bool isUsed = mode[static_cast<size_t>(i)];
        // The scale's setter is called just for steps that really change.
        if (isUsed != isScaleNoteUsedAtIndex(i))
            _setScaleUsedNotesAtIndex(isUsed, i);
        _setKeyUsedNotesAtIndex(isUsed, getPitchClass(keyBaseNote + i));
    }
    _setKeyBaseNote(keyBaseNote);
}

// Keeps the notes of the key and changes the mode: from C major to base note 9 the steps become 0,
// 2, 3, 5, 7, 8 and 10, which is minor. A base note outside the key is ignored, so step 0 stays a
// used note.
void ZTToneScale::moveKeyBaseNoteWithinKey(int32_t keyBaseNote) {
    const int32_t newBaseNote = getPitchClass(keyBaseNote);
    if (newBaseNote != _keyBaseNote && isKeyNoteUsedAtIndex(newBaseNote))
        setMode(rotate(_keyUsedNotes, newBaseNote), newBaseNote);
}

// The entry at step becomes the first one. The step must lie between 0 and the size of the list.
std::vector<uint8_t> ZTToneScale::rotate(std::vector<uint8_t> usedNotes, int32_t step) {
    std::rotate(usedNotes.begin(), usedNotes.begin() + step, usedNotes.end());
    return usedNotes;
}

// -- Major and minor

bool ZTToneScale::hasScaleSteps(int32_t used, int32_t unused) const {
    return _notesPerOctave == semitones && isScaleNoteUsedAtIndex(used) && !isScaleNoteUsedAtIndex(unused);
}

bool ZTToneScale::isMinorPattern() const { return hasScaleSteps(3, 4); }

// Step 9 is required because toggleMajorMinor makes it the new first step.
bool ZTToneScale::isMajorPattern() const { return hasScaleSteps(4, 3) && isScaleNoteUsedAtIndex(9); }

bool ZTToneScale::isMinorPatternWithFifth() const { return isMinorPattern() && isScaleNoteUsedAtIndex(7); }

// Changes the mode on an unchanged base note, so C major becomes C minor and not A minor. Rotating
// by 9 and then by 3 makes a full turn of 12, so toggling a major scale twice brings its steps
// back.
void ZTToneScale::toggleMajorMinor() {
    if (isMajorPattern())
        setMode(rotate(_scaleUsedNotes, 9), _keyBaseNote);
    else if (isMinorPatternWithFifth())
        setMode(rotate(_scaleUsedNotes, 3), _keyBaseNote);
}

// -- Comparison

bool ZTToneScale::hasSameTuningAs(ZTToneScale* other) const {
    const auto isNear = [](float a, float b) { return std::abs(a - b) <= tuningTolerance; };
    // Lists of different length are not equal, so scales with different numbers of notes never
    // have the same tuning.
    return other && _scaleBaseNote == other->_scaleBaseNote && isNear(_tuningOffset, other->_tuningOffset) &&
           std::ranges::equal(_scaleNoteCent, other->_scaleNoteCent, isNear);
}

// Tells whether pitches of this key would be taken for different notes in the other one. If a note
// is 60 cents higher than in an equally tempered key, the nearest note there is the next one, 100
// cents from the expected one, and the result is true. The other scale must not be null.
bool ZTToneScale::isTunedApartFrom(const ZTToneScale* other) const {
    if (_notesPerOctave != other->_notesPerOctave)
        return false;
    const auto isTakenFor = [other](float cents, int32_t note) {
        const int32_t nearest = other->getNearestKeyNote(cents);
        // Compares cents and not note numbers: of several notes with one pitch the search knows
        // just the lowest, which would otherwise look like a different note.
        return std::abs(other->getCentsForNote(nearest) - other->getCentsForNote(note)) <= tuningTolerance;
    };
    const int32_t first = 5 * _notesPerOctave; // somewhere among the notes that are sung
    // One octave is enough, as the cents repeat with a distance of 1200. Each pitch is tried a
    // little lower and a little higher, so that one lying on the border between two notes counts
    // as apart.
    for (int32_t note = first; note < first + _notesPerOctave; ++note)
        if (const float cents = getCentsForNote(note);
            !isTakenFor(cents - tuningTolerance, note) || !isTakenFor(cents + tuningTolerance, note))
            return true;
    return false;
}

bool ZTToneScale::hasSameScaleUsedNotes(ZTToneScale* other) const {
    return other && _scaleUsedNotes == other->_scaleUsedNotes;
}

bool ZTToneScale::hasSameKeyUsedNotes(ZTToneScale* other) const {
    return other && _keyUsedNotes == other->_keyUsedNotes;
}
