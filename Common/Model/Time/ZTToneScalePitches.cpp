/*
 * Converts between notes, cents and hertz, and finds the key note nearest to a pitch. Cents count
 * from note 0, and a note's pitch is its octave times 1200 plus the key's cents for its pitch
 * class plus the tuning offset. Searches take the offset off again, split the pitch into octave
 * and rest, and look the rest up in a sorted list of candidates. There is one list for all notes
 * and one for the used ones, each built when it is found empty, so a change to the key's cents or
 * used notes has to empty them.
 */
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <cmath>
#include <limits>

// Pitches and the notes that they belong to.

namespace {

constexpr double hertzOfNoteZero = 8.1757989;
// Slightly less than 1 / 1200, so 6000 cents make just under 5 octaves and can be split into
// octave 4 and 1200 cents. The extra candidate at the end of each list catches this.
constexpr float octavesPerCent = 0.000833333f;

} // namespace

// Notes below note 0 go on downwards.
int32_t ZTToneScale::getPitchClass(int32_t note) const {
    // The remainder takes the sign of the note: -1 gives -1 and is moved up to 11.
    const int32_t remainder = note % _notesPerOctave;
    return remainder < 0 ? remainder + _notesPerOctave : remainder;
}

// 6900 cents are 5.75 octaves above note 0, about 440 Hz.
float ZTToneScale::centsToHertz(float cents) {
    return static_cast<float>(hertzOfNoteZero * std::exp2(cents * octavesPerCent));
}

float ZTToneScale::getCentsForNote(int32_t note) const {
    const int32_t pitchClass = getPitchClass(note);
    // Taking the pitch class off first makes the division exact below note 0 too: note -1 is
    // octave -1 and pitch class 11, in equal temperament -1200 + 1100 = -100 cents.
    const int32_t octave = (note - pitchClass) / _notesPerOctave;
    return static_cast<float>(octave) * 1200 + getKeyNoteCentAtIndex(pitchClass) + _tuningOffset;
}

void ZTToneScale::setTuningForReferenceFrequency(int32_t note, float hertz) {
    if (!std::isfinite(hertz) || hertz <= 0)
        return;
    const double cents = 1200 * std::log2(hertz / hertzOfNoteZero);
    // The remainder lies between -600 and 600, so it does not matter in which octave the frequency
    // was given. Note 69 at 442 Hz lies at about 6907.85 cents; less 900 for its pitch class that
    // is 5 octaves and an offset of 7.85.
    _setTuningOffset(static_cast<float>(std::remainder(cents - getKeyNoteCentAtIndex(getPitchClass(note)), 1200)));
}

// -- The nearest note. Scales are asked about thousands of pitches in a row, and so they keep their notes in order.

const ZTToneScale::Candidates& ZTToneScale::getKeyNotes() const {
    if (_keyNotes.empty())
        _keyNotes = makeCandidates(std::vector<uint8_t>(_keyUsedNotes.size(), true));
    return _keyNotes;
}

// All notes for a key that uses none.
const ZTToneScale::Candidates& ZTToneScale::getUsedKeyNotes() const {
    // makeCandidates needs at least one used note, hence the count before the call.
    if (_usedKeyNotes.empty())
        _usedKeyNotes = getNumberOfUsedKeyNotes() > 0 ? makeCandidates(_keyUsedNotes) : getKeyNotes();
    return _usedKeyNotes;
}

ZTToneScale::Candidates ZTToneScale::makeCandidates(const std::vector<uint8_t>& usedNotes) const {
    Candidates candidates;
    for (int32_t step = 0; step < _notesPerOctave; ++step)
        if (usedNotes[static_cast<size_t>(step)])
            candidates.push_back({getKeyNoteCentAtIndex(step), step, 0});
    // A copy, since push_back may move the elements and leave a reference dangling.
    const Candidate first = candidates.front();
    // The first note again, an octave higher, so that a pitch near the top of the octave can
    // belong to the next one: 1190 cents are nearer to 1200 than to 1100.
    candidates.push_back({first.cents + 1200, first.step + _notesPerOctave, 0});
    // A tuning need not rise from step to step, so the order of steps is not enough. The stable
    // sort keeps notes of equal pitch in step order, and unique then keeps the first of them.
    std::ranges::stable_sort(candidates, {}, &Candidate::cents);
    // Of notes with one pitch the lowest counts.
    const auto repeated = std::ranges::unique(candidates, {}, &Candidate::cents);
    candidates.erase(repeated.begin(), repeated.end());
    setBorders(candidates);
    return candidates;
}

// What lies half way between two notes belongs to the lower step.
void ZTToneScale::setBorders(Candidates& candidates) {
    constexpr float infinity = std::numeric_limits<float>::infinity();
    candidates.back().border = infinity;
    for (size_t i = 0; i + 1 < candidates.size(); ++i) {
        const float middle = (candidates[i].cents + candidates[i + 1].cents) / 2;
        // findNearestNote moves on only when the pitch is above the border. Between 0 and 100
        // cents the border is 50, and exactly 50 stays with the lower note. If the next candidate
        // has the lower step, the border lies just under the middle, so that the middle goes to
        // that one.
        candidates[i].border = candidates[i].step < candidates[i + 1].step ? middle : std::nextafter(middle, -infinity);
    }
}

ZTToneScale::OctaveAndCents ZTToneScale::splitCents(float cents) const {
    const float tunedCents = cents - _tuningOffset;
    constexpr int32_t furthestOctave = 1000; // of damaged pitches
    // The limit keeps the later product of octave and notes per octave small. What exceeds it
    // stays in the cents, where the infinite last border still ends the search.
    const int32_t octave = std::clamp(ZKTruncate(tunedCents * octavesPerCent), -furthestOctave, furthestOctave);
    return {.octave = octave, .cents = tunedCents - static_cast<float>(octave) * 1200};
}

// In equal temperament 6170 cents are octave 5 and 170 cents. That is above the borders 50 and 150
// but not above 250, so the step is 2 and the note 62.
int32_t ZTToneScale::findNearestNote(const Candidates& candidates, float cents) const {
    const OctaveAndCents pitch = splitCents(cents);
    auto nearest = candidates.begin();
    while (pitch.cents > nearest->border) // the last one has none
        ++nearest;
    return pitch.octave * _notesPerOctave + nearest->step;
}

int32_t ZTToneScale::getNearestKeyNote(float cents) const { return findNearestNote(getKeyNotes(), cents); }

int32_t ZTToneScale::getNearestUsedKeyNote(float cents) const { return findNearestNote(getUsedKeyNotes(), cents); }

int32_t ZTToneScale::getNearestUsedKeyNoteAbove(float cents) const {
    const Candidates& candidates = getUsedKeyNotes();
    // The note found lies strictly above: a pitch exactly on a used note gives the next one. In C
    // major 6000 cents, split as octave 4 and 1200, are past all candidates, become octave 5 and
    // 0, and lead to note 62.
    OctaveAndCents pitch = splitCents(cents);
    auto above = std::ranges::upper_bound(candidates, pitch.cents, {}, &Candidate::cents);
    if (above == candidates.end()) {
        // The pitch is that of the last candidate, which is the first note of the next octave, or lies above it.
        pitch = {.octave = pitch.octave + 1, .cents = pitch.cents - 1200};
        above = std::ranges::upper_bound(candidates, pitch.cents, {}, &Candidate::cents);
    }
    return pitch.octave * _notesPerOctave + (above == candidates.end() ? candidates.back() : *above).step;
}

int32_t ZTToneScale::getNearestUsedKeyNoteBelow(float cents) const {
    const Candidates& candidates = getUsedKeyNotes();
    const OctaveAndCents pitch = splitCents(cents);
    // lower_bound stops at a candidate of the same pitch, so the one before it is strictly lower:
    // 6200 cents in C major give note 60.
    const auto above = std::ranges::lower_bound(candidates, pitch.cents, {}, &Candidate::cents);
    return pitch.octave * _notesPerOctave + (above == candidates.begin() ? 0 : (above - 1)->step);
}

// -- From note to note

int32_t ZTToneScale::nextUsedKeyNoteAbove(int32_t note) const {
    // The range includes the same pitch class an octave higher, which is the answer if the key has
    // no other note. In a key without used notes the given note comes back.
    for (int32_t next = note + 1; next <= note + _notesPerOctave; ++next)
        if (isNoteInKey(next))
            return next;
    return note;
}

int32_t ZTToneScale::nextUsedKeyNoteBelow(int32_t note) const {
    // Does not go below note 0, so the note itself comes back when nothing is found down to there.
    // Callers that work with pitch classes have to start an octave higher.
    for (int32_t next = note - 1; next >= std::max(note - _notesPerOctave, 0); --next)
        if (isNoteInKey(next))
            return next;
    return note;
}

int32_t ZTToneScale::getNextUsedKeyNoteInDirection(int32_t note, int32_t direction) const {
    return direction >= 0 ? nextUsedKeyNoteAbove(note) : nextUsedKeyNoteBelow(note);
}

int32_t ZTToneScale::getNumberOfUsedKeyNotes() const {
    return static_cast<int32_t>(std::ranges::count_if(_keyUsedNotes, [](uint8_t isUsed) { return isUsed != 0; }));
}
