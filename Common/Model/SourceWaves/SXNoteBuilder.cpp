/*
 * Cuts a source wave into notes, from its beginning to its full duration, and writes them into the
 * caller's list. Chosen separations give the first cuts. In melodic mode, notes that begin nothing
 * new or have no voice then merge into the ones before them. Last, in every mode, silences are cut
 * out and tiny leftovers absorbed. The steps share the list and a map from notes to the
 * separations that they began with, so a note that is removed must leave both.
 */
#include "Common/Model/SourceWaves/SXNoteBuilder.h"

#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Detection/SXParameters.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "ZKFoundation/Collections/ZKList.h"

#include <algorithm>
#include <cmath>

namespace {

// A start with one of these flags is a border that joinSimilarNotes() leaves alone, however close
// the pitches are.
constexpr int32_t regionKinds = SXTonalRegionSeparation | SXLoudRegionSeparation | SXNoisyRegionSeparation;

} // namespace

// Mode and thresholds are read once here, so a later change of the detection parameters needs a
// new builder.
SXNoteBuilder::SXNoteBuilder(SXSourceWave* sourceWave)
    : _sourceWave(sourceWave),
      _mode(static_cast<SXNoteSeparationMode>(sourceWave->getDetectSoundfileParameters()->getNoteSeparationMode())),
      _thresholds(sourceWave->getDetectSoundfileParameters()->getSeparationPeakLimit()),
      _levels(sourceWave->getLevelCurve()), _vibrato(sourceWave->getVibratoCurve()),
      _soundFlags(sourceWave->getSilenceCurve()) {}

void SXNoteBuilder::buildNotes(ZKList* notes) {
    _notes = notes;
    _notes->removeAllObjects();
    makeNotes();
    if (_mode == SXNoteSeparationMode::Melodic) {
        joinSimilarNotes();
        joinUnvoicedNotes();
    }
    // Short notes can only be judged once the silences are marked. Joining silences comes last,
    // because a silence cut from the end of one note may be followed by a note that is silent as a
    // whole.
    separateSilences();
    removeShortNotesBeforeSilences();
    joinSilences();
}

// -- Notes from separations

void SXNoteBuilder::makeNotes() {
    const SXSeparations starts = chooseNoteStarts(getSeparationsOfList(_sourceWave->getNoteSeparations()),
                                                  getSeparationsOfList(_sourceWave->getOnsets()), _mode, _thresholds,
                                                  _sourceWave->getDuration());
    insertNote(ZKNew<SXMelodyNote>(), 0, 0);
    for (const ZKRef<SXRawNoteSeparation>& start : starts) {
        // When the first start is skipped, the note at 0 takes its place and reaches back to the
        // beginning of the sound.
        if (start == starts.front() && !isAfterNote(start->getBoundaryTime()))
            continue;
        _starts[insertNote(ZKNew<SXMelodyNote>(), start->getBoundaryTime(), _notes->getCount())] = start;
    }
    _notes->getLastObject<SXMelodyNote>()->_setEndInSourceWave(_sourceWave->getDuration());
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(_notes)) {
        note->findNoteAverages();
        note->findFinalPitchPosition();
    }
}

/// Whether the sound up to the first start is a note of its own. Where it is short it may be a silence, the attack of
/// the first note or, in a loop, what rings on of the last one; only a drum is as short as that.
bool SXNoteBuilder::isAfterNote(double firstStart) const {
    // A first start at 0.3 s always leaves a note before it. One at 0.15 s does so only in
    // percussive mode, and only with sound in the first 0.1 s, as the last 0.05 s may belong to
    // the next attack.
    constexpr double shortestTone = 0.2; // seconds
    constexpr double longestAttack = 0.05;
    return firstStart > shortestTone || (_mode == SXNoteSeparationMode::Percussive &&
                                         hasSound({0, _sourceWave->getFrameForTime(firstStart - longestAttack)}));
}

SXMelodyNote* SXNoteBuilder::insertNote(SXMelodyNote* note, double start, int32_t index) {
    note->setSourceWave(_sourceWave);
    note->resetStartInSourceWave(start);
    _notes->insertObjectAtIndex(note, index);
    return note;
}

SXMelodyNote* SXNoteBuilder::getNote(int32_t index) const { return _notes->getObjectAtIndex<SXMelodyNote>(index); }

SXNoteBuilder::Frames SXNoteBuilder::getFrames(SXMelodyNote* note) const {
    return {_sourceWave->getFrameForTime(note->getStartInSourceWave()),
            _sourceWave->getFrameForTime(note->getEndInSourceWave())};
}

bool SXNoteBuilder::hasVoice(Frames frames) const {
    // The end is exclusive. One that lies before the start gives an empty range, and so no voice.
    const std::vector<float>& weights = *_sourceWave->getPitchWeightTable();
    return std::any_of(weights.begin() + frames.start, weights.begin() + std::max(frames.start, frames.end),
                       [](float weight) { return weight > SXParameters::leastPitchWeight; });
}

bool SXNoteBuilder::hasSound(Frames frames) const {
    return std::any_of(_soundFlags.begin() + frames.start, _soundFlags.begin() + std::max(frames.start, frames.end),
                       [](int32_t flag) { return flag > 0; });
}

// -- Joining

/// The note before goes on to the end of this one.
void SXNoteBuilder::joinWithPrevious(int32_t index) {
    // The end is read and the map entry erased while the list still holds the note, as the map has
    // only a bare pointer to it. The index must be at least 1.
    const double end = getNote(index)->getEndInSourceWave();
    _starts.erase(getNote(index));
    _notes->removeObjectAtIndex(index);
    getNote(index - 1)->setEndInSourceWaveMovingTimeSegment(false, end);
}

/// Whether a note is only a part of the one before: an attack in two stages, a slide that leads nowhere, or a swing of
/// its vibrato.
bool SXNoteBuilder::continuesPrevious(SXMelodyNote* previous, SXMelodyNote* note) const {
    constexpr int32_t bothBands = SXLowBandSeparation | SXHighBandSeparation;
    constexpr double longestSwing = 0.125; // seconds: half a period of slow vibrato
    const auto start = _starts.find(note);
    if (start == _starts.end() || (start->second->getKindFlags() & regionKinds))
        return false;
    const SXRawNoteSeparation* separation = start->second;
    const float strength = separation->getStrength();
    const float pitchDistance = std::abs(previous->getPitch() - note->getPitch());
    if (pitchDistance < _thresholds.pitchDistance) {
        // A tone that is struck again is heard in both bands.
        const bool isStruck = (separation->getKindFlags() & bothBands) == bothBands;
        if (!isStruck || strength < 0.4f)
            return true;
    }
    // This is also reached by a struck note of similar pitch. The stronger the vibrato, the wider
    // the swing it may explain: 0.4 allows a pitch distance below 200. One of the two notes must
    // be shorter than half a period.
    const float vibrato = (*_vibrato)[static_cast<size_t>(_sourceWave->getFrameForTime(separation->getTime()))];
    const double duration = std::min(previous->getDurationInSourceWave(), note->getDurationInSourceWave());
    return duration < longestSwing && vibrato > 0.3f && 500 * vibrato > pitchDistance && strength < 1.5f;
}

void SXNoteBuilder::joinSimilarNotes() {
    for (int32_t i = 1; i < _notes->getCount();) {
        SXMelodyNote* previous = getNote(i - 1);
        if (continuesPrevious(previous, getNote(i))) {
            // The index stays, so the lengthened note is compared with its next neighbour too,
            // after its pitch position has been found anew.
            joinWithPrevious(i);
            previous->findFinalPitchPosition();
        } else {
            ++i;
        }
    }
}

void SXNoteBuilder::joinUnvoicedNotes() {
    constexpr float strongStart = 1.5f;
    for (int32_t i = 1; i < _notes->getCount();) {
        const auto start = _starts.find(getNote(i));
        // A strong start keeps its note even without voice. The first note is not tested, as it
        // has none before it to join.
        const bool isStrong = start != _starts.end() && start->second->getStrength() > strongStart;
        if (isStrong || hasVoice(getFrames(getNote(i)))) {
            ++i;
        } else {
            joinWithPrevious(i);
            getNote(i - 1)->findFinalPitchPosition();
        }
    }
}

// -- Silence

void SXNoteBuilder::separateSilences() {
    // The count is read anew each time, because the call may insert notes. What follows a cut-out
    // silence is visited next and may be cut again.
    for (int32_t i = 0; i < _notes->getCount(); ++i)
        i = separateSilence(i);
}

/// Makes a silence of the note, or of a long gap behind its loudest moment. Answers the last note made of it that needs
/// no second look.
int32_t SXNoteBuilder::separateSilence(int32_t index) {
    SXMelodyNote* note = getNote(index);
    const double frameRate = _sourceWave->getFrameRate();
    const auto [start, end] = getFrames(note);
    const int32_t length = end - start;
    // The edges are left out, as neighbours may sound into them: 0.03 s on each side of a note of
    // 0.3 s, at most 0.05 s for longer ones.
    const int32_t margin = std::min(length / 10, static_cast<int32_t>(0.05 * frameRate));
    const int32_t attack = static_cast<int32_t>(0.02 * frameRate); // a closed hi-hat is hardly longer
    const Frames inner = {start + (_mode == SXNoteSeparationMode::Percussive ? std::min(margin, attack) : margin),
                          end - margin};
    if (!hasSound(inner)) {
        // A soundless note shorter than 0.2 s keeps its type, unless it is the first.
        if (index == 0 || length >= static_cast<int32_t>(0.2 * frameRate))
            note->_setNoteType(SXMelodyNote::Silence);
        return index;
    }

    // The range has at least one frame with sound here, so there is a loudest one. Searching from
    // it leaves a quiet beginning with the note.
    const auto loudest = std::max_element(_levels->begin() + inner.start, _levels->begin() + inner.end);
    const Frames silence = findSilence({static_cast<int32_t>(loudest - _levels->begin()), inner.end}, end);
    if (silence.start == silence.end)
        return index;
    SXMelodyNote* silentNote = insertNote(note->copy(), silence.start / frameRate, index + 1);
    silentNote->_setNoteType(SXMelodyNote::Silence);
    if (silence.end == end)
        return index + 1;
    // Being a copy, the rest has no entry in _starts, so removeShortNotesBeforeSilences() does not
    // take it for a hit.
    SXMelodyNote* rest = insertNote(note->copy(), silence.end / frameRate, index + 2);
    if (!hasVoice({silence.end, end}))
        rest->_setNoteType(SXMelodyNote::Noise);
    return index + 1;
}

/// The first long silence. One that reaches the end of the searched frames lasts until the note's end.
SXNoteBuilder::Frames SXNoteBuilder::findSilence(Frames searched, int32_t noteEnd) const {
    const auto shortest = static_cast<int32_t>(0.2 * _sourceWave->getFrameRate());
    int32_t start = searched.start;
    // The loop runs one step past the last frame to close a silence that is still open there. With
    // 20 frames as the shortest, a search from 30 to 95 and the last sound at 70, start is 71 and
    // 95 - 71 = 24 is enough; a note end of 100 then gives 71 to 100, which takes in the margin.
    for (int32_t i = searched.start; i <= searched.end; ++i) {
        const bool isAtEnd = i == searched.end;
        if (!isAtEnd && _soundFlags[static_cast<size_t>(i)] <= 0)
            continue;
        if (i - start >= shortest)
            return {start, isAtEnd ? noteEnd : i};
        start = i + 1;
    }
    return {0, 0};
}

void SXNoteBuilder::removeShortNotesBeforeSilences() {
    constexpr double shortestNote = 0.07; // seconds
    for (int32_t i = 1; i + 1 < _notes->getCount();) {
        const bool isShort = getNote(i)->getDurationInSourceWave() < shortestNote;
        const bool isAfterSilence = getNote(i - 1)->isSilence();
        // In percussive mode a note that began with a separation stays, however short it is.
        const bool isHit = _mode == SXNoteSeparationMode::Percussive && _starts.contains(getNote(i));
        if (isHit || !isShort || !getNote(i + 1)->isSilence() ||
            (!isAfterSilence && _mode != SXNoteSeparationMode::Melodic)) {
            ++i;
            continue;
        }
        joinWithPrevious(i);
        // The first join moved the following silence to this index. Now it goes too, so silence,
        // short note and silence become a single silence.
        if (isAfterSilence)
            joinWithPrevious(i);
    }
}

void SXNoteBuilder::joinSilences() {
    for (int32_t i = 1; i < _notes->getCount();) {
        if (getNote(i)->isSilence() && getNote(i - 1)->isSilence())
            joinWithPrevious(i);
        else
            ++i;
    }
}
