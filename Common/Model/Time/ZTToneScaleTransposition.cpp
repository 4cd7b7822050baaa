/*
 * Works out by how many semitones each pitch class moves when one key replaces another.
 * createTranspositionTable checks both scales and lets Transposition fill the table in its
 * constructor. That takes a direction from the places of the two keys on the circle of fifths,
 * finds a first pair of notes and walks up both keys together. Notes outside the old key come
 * last, because their offsets depend on the direction and on the offsets of the key notes.
 */
#include "Common/Model/Signal/SXSmoothing.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/Collections/ZKStorage.h"
#include "ZKFoundation/Runtime/ZKMemory.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

// How notes move when the key changes: the used notes of both keys are paired in their order around the octave.

namespace {

constexpr int32_t semitones = 12;

// Takes neighbours across the octave as well: -1 becomes 11 and 12 becomes 0.
int32_t wrap(int32_t pitchClass) {
    const int32_t remainder = pitchClass % semitones;
    return remainder < 0 ? remainder + semitones : remainder;
}

/// The short way around the octave.
int32_t getOffset(int32_t from, int32_t to) {
    // From 11 to 0 the difference of -11 becomes 1, and from 0 to 11 it becomes -1. A distance of
    // exactly 6 keeps its sign.
    const int32_t offset = to - from;
    return offset > 6 ? offset - semitones : offset < -6 ? offset + semitones : offset;
}

class Transposition {
public:
    using Table = std::array<int32_t, semitones>;

    Transposition(ZTToneScale& from, ZTToneScale& to, int32_t mode) : _from(from), _to(to) {
        // With the same key notes the offsets stay 0 and the direction matters only for notes of
        // neither key: up if the scale has step 4 but not step 3, otherwise down.
        if (from.hasSameKeyUsedNotes(&to))
            _direction = from.isScaleNoteUsedAtIndex(4) && !from.isScaleNoteUsedAtIndex(3) ? 1 : -1;
        else
            moveKeyNotes(mode);
        if (mode == ZTToneScale::TransposeNotesBetween)
            moveNotesBetween();
        if (mode == ZTToneScale::TransposeAllNotes)
            moveNotesOfNeitherKey();
    }

    const Table& getTable() const { return _table; }

private:
    void moveKeyNotes(int32_t mode) {
        const int32_t fromCentre = ZTToneScale::getKeyCentreOnCircleOfFifths(&_from);
        // Places from the old key to the new one, 0 to 11. A semitone up is 7 places and a
        // semitone down is 5, and between equal scales the whole key can then move in parallel.
        const int32_t fifths = wrap(ZTToneScale::getKeyCentreOnCircleOfFifths(&_to) - fromCentre);
        if (_from.hasSameScaleUsedNotes(&_to) && (fifths == 5 || fifths == 7)) {
            _direction = fifths == 5 ? -1 : 1;
            moveAllBySemitone(mode);
            return;
        }
        // Half way around the circle, and at the same place on it, the key's own place decides.
        const bool isOnFarSide = wrap(fromCentre + 10) >= 6;
        // For old centres 2 to 7 isOnFarSide is false, for 8 to 11, 0 and 1 it is true. Otherwise
        // 1 to 5 places go up and 7 to 11 go down.
        const bool goesUp = fifths == 6 ? !isOnFarSide : fifths == 0 ? isOnFarSide : fifths < 6;
        _direction = goesUp ? 1 : -1;
        pairNotes();
    }

    void moveAllBySemitone(int32_t mode) {
        // With TransposeAllNotes the other notes are left at 0 here, as moveNotesOfNeitherKey
        // deals with them afterwards.
        for (int32_t note = 0; note < semitones; ++note)
            if (mode != ZTToneScale::TransposeAllNotes || _from.isKeyNoteUsedAtIndex(note))
                at(note) = _direction;
    }

    void pairNotes() {
        // From C major to G major the first pair is 5 and 6. The walk goes on with 7 and 7, 9 and
        // 9 up to 4 and 4, so only pitch class 5 gets an offset, namely 1. Both keys need the same
        // number of used notes, or the pairs would drift apart.
        auto [from, to] = findFirstPair();
        for (int32_t i = _from.getNumberOfUsedKeyNotes(); i > 0; --i) {
            at(from) = getOffset(from, to);
            from = wrap(_from.nextUsedKeyNoteAbove(from));
            to = wrap(_to.nextUsedKeyNoteAbove(to));
        }
    }

    // A note that the new key has a semitone further in its place.
    std::pair<int32_t, int32_t> findFirstPair() const {
        for (int32_t from = semitones - 1; from >= 0; --from) {
            const int32_t to = wrap(from + _direction);
            if (_from.isKeyNoteUsedAtIndex(from) && !_to.isKeyNoteUsedAtIndex(from) && _to.isKeyNoteUsedAtIndex(to))
                return {from, to};
        }
        // No note gives way to its neighbour in this direction, so the walk begins at the lowest
        // used note of the old key, paired with itself if the new key has it too.
        const int32_t from = _from.isKeyNoteUsedAtIndex(0) ? 0 : wrap(_from.nextUsedKeyNoteAbove(0));
        return {from, _to.isKeyNoteUsedAtIndex(from) ? from : findNextNote(from)};
    }

    int32_t findNextNote(int32_t note) const {
        // The search downwards ends at note 0, so it starts an octave higher; from pitch class 0
        // it would otherwise find nothing.
        return wrap(_direction > 0 ? _to.nextUsedKeyNoteAbove(note) : _to.nextUsedKeyNoteBelow(note + semitones));
    }

    void moveNotesBetween() {
        // A note outside the old key goes along when both neighbours move equally. From C major to
        // E major 0 and 2 both move by 1, so 1 does too; 3 stays, because 2 moves and 4 does not.
        for (int32_t note = 0; note < semitones; ++note)
            if (!_from.isKeyNoteUsedAtIndex(note) && at(note - 1) == at(note + 1) && at(note - 1) != 0)
                at(note) = at(note - 1);
    }

    void moveNotesOfNeitherKey() {
        // From C major to G major, going up, pitch class 1 is in neither key and moves to 2. Pitch
        // class 6 is already in the new key and keeps its offset of 0.
        for (int32_t note = 0; note < semitones; ++note)
            if (!_from.isKeyNoteUsedAtIndex(note) && !_to.isKeyNoteUsedAtIndex(note))
                at(note) = getOffset(note, findNextNote(note));
    }

    int32_t& at(int32_t note) { return _table[static_cast<size_t>(wrap(note))]; }

    ZTToneScale& _from;
    ZTToneScale& _to;
    int32_t _direction = 1;
    Table _table{};
};

} // namespace

// Seven semitones are one place: 7 gives 49, which wraps to 1. As 7 * 7 wraps to 1, the same
// formula also leads from a place back to its pitch class.
int32_t ZTToneScale::getFifthsIndex(int32_t pitchClass) { return wrap(7 * wrap(pitchClass)); }

// Finds where the used notes lie most densely on the circle. C major takes up places 11 and 0 to
// 5, a run of seven with place 2 in the middle. Without a scale of 12 notes the result is -1.
int32_t ZTToneScale::getKeyCentreOnCircleOfFifths(ZTToneScale* toneScale) {
    if (!toneScale || toneScale->_notesPerOctave != semitones)
        return -1;
    // Several turns of the circle, so that the ones in the middle see no edge.
    constexpr int32_t turns = 4;
    std::array<float, turns * semitones> circle{};
    for (int32_t note = 0; note < semitones; ++note)
        if (toneScale->isKeyNoteUsedAtIndex(note))
            for (int32_t turn = 0; turn < turns; ++turn)
                circle[static_cast<size_t>(getFifthsIndex(note) + turn * semitones)] = 1;
    const float coefficient = std::exp(-2.5f / semitones);
    smoothExponential(circle, coefficient, SXEdgeMode::Zero, 1, 1);
    // Of equal maxima the first counts; the remainder removes the turn in which it was found.
    return static_cast<int32_t>(std::ranges::max_element(circle) - circle.begin()) % semitones;
}

// Returns null unless both scales have 12 notes and equally many used key notes, at least one. The
// 12 entries are ordered by pitch class and hold the semitones to add.
ZKStorage* ZTToneScale::createTranspositionTable(ZTToneScale* from, ZTToneScale* to, int32_t mode) {
    const int32_t usedNotes = from ? from->getNumberOfUsedKeyNotes() : 0;
    if (usedNotes == 0 || !to || from->_notesPerOctave != semitones || to->_notesPerOctave != semitones ||
        to->getNumberOfUsedKeyNotes() != usedNotes)
        return nullptr;
    const Transposition transposition(*from, *to, mode);
    ZKRef<ZKStorage> table = ZKNew<ZKStorage>();
    table->setRefersToElements(false);
    table->setElementSize(sizeof(int32_t));
    table->setEncoding(ZKSwapInt32);
    for (const int32_t offset : transposition.getTable())
        table->addElement(&offset);
    return table.autorelease();
}
