/*
 * Handles what touches the melodies of all tracks together. Play tempo, pitch and formant work
 * live as ratios, where 1 is neutral; applyGlobalChangesToNotes writes them into the notes and the
 * tempo map and sets the live values back to 1. Other methods pass bar positions between the
 * arrangement's time track and the sounds, in either direction, or save and restore them together
 * with the note times.
 */
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SXModelServices.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXTakeTimes.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"

#include <algorithm>

// What changes all tracks at once: play tempo, pitch and formant, the tempo map and the tone scale.

namespace {

/// A value so near to 1 changes nothing.
constexpr double smallestRatio = 0.9999;

/// In seconds: a shorter play range is none.
constexpr double shortestRange = 0.1;

bool isChanged(double factor) { return std::min(factor, 1 / factor) < smallestRatio; }

} // namespace

bool SXArrangement::isTempoChanged() const { return isChanged(getArrPlayTempo()); }

bool SXArrangement::isPitchChanged() const { return isChanged(getArrPitch()); }

bool SXArrangement::isFormantChanged() const { return isChanged(getArrFormant()); }

// -- Live

void SXArrangement::setPlayTempo(double playTempo) {
    _setArrPlayTempo(playTempo);
    for (SXMelody* melody : ZKEach<SXMelody>(getMelodies()))
        melody->playTempoDidChange();
}

void SXArrangement::updateTempoAdaptedMelodies() {
    constexpr double smallestDeviation = 0.0001;
    const bool isPlaying = ZKAudioTimeManager::getDefaultTimeManager()->isPlaying();
    for (SXMelody* melody : ZKEach<SXMelody>(getMelodies())) {
        // A melody fits when it is not flagged and its deviation is at most 0.0001. The others get
        // a new compensation, but not while the default time manager is playing.
        const bool fits = !melody->needsTempoAdaption() && melody->getTempoCompensationDeviation() <= smallestDeviation;
        if (!fits && !isPlaying)
            melody->updateTempoCompensation();
        melody->setNeedsTempoAdaption(false);
    }
}

void SXArrangement::applyGlobalOffsetsToMelodies() {
    for (SXMelody* melody : ZKEach<SXMelody>(getMelodies()))
        melody->applyGlobalPitchRatio();
}

// -- For good

void SXArrangement::applyGlobalChangesToNotes(bool inPlayRangeOnly) {
    // 0 to 0 stands for the whole song in the calls below.
    const double startTime = inPlayRangeOnly ? _arrPlayRangeStartPos : 0;
    const double endTime = inPlayRangeOnly ? _arrPlayRangeEndPos : 0;
    if (inPlayRangeOnly && endTime - startTime < shortestRange)
        return;
    // Read before the live values go back to 1, or the ratios would be lost. Without that reset
    // they would work twice, live and in the notes.
    const double playTempo = getArrPlayTempo();
    const float pitch = getArrPitch();
    const float formant = getArrFormant();
    const ZKRef<ZKList> melodies = getMelodies();
    for (SXMelody* melody : ZKEach<SXMelody>(melodies))
        melody->setSuppressesDisplayUpdates(true);
    setPlayTempo(1);
    updateTempoAdaptedMelodies();
    _setArrPitch(1);
    applyGlobalOffsetsToMelodies();
    _setArrFormant(1);
    for (SXMelody* melody : ZKEach<SXMelody>(melodies))
        melody->writeRatiosIntoNotes(pitch, formant, startTime, endTime); // before the notes leave the range
    if (isChanged(playTempo)) {
        _timeTrack->scaleTempo(playTempo, startTime, endTime);
        _keepPlaceInBars();
    }
    for (SXMelody* melody : ZKEach<SXMelody>(melodies)) {
        // The note times follow the time track, which has its new tempo by now. Display updates
        // are on again before the change is announced.
        melody->updateNoteTimesFromTimeTrack(nullptr);
        melody->setSuppressesDisplayUpdates(false);
        melody->notesDidChange(ZKList::createWithList(melody->getMelodyNotes()), SXWholeMelodyChange);
    }
    // The old flag is copied into the scope exit before the next line overwrites it; in the
    // reverse order it would stay true.
    const ZKScopeExit end([this, isMusical = _playRangeIsMusical] { _playRangeIsMusical = isMusical; });
    _playRangeIsMusical = true; // it keeps its bars in any case
    postTimeScaleChange(0);
}

void SXArrangement::_keepPlayRange(bool keepsBars) {
    // Registers itself, so that undo calls it again with the same answer. While undoing, it leaves
    // that answer in _playRangeKeptBars for postTimeScaleChange to find.
    registerUndoOnce<&SXArrangement::_keepPlayRange>(keepsBars);
    if (_isUndoing)
        _playRangeKeptBars = keepsBars;
}

void SXArrangement::_keepPlaceInBars() {
    registerUndoOnce<&SXArrangement::_keepPlaceInBars>();
    // True when undo calls it; the call that goes with the change itself leaves it false.
    _keepsPlaceInBars = _isUndoing;
}

// -- Tempo map

void SXArrangement::saveTimeScale() {
    _timeTrack->saveCopy();
    for (SXMelody* melody : ZKEach<SXMelody>(getMelodies()))
        melody->saveAllNoteTimeStates();
}

void SXArrangement::restoreTimeScale() {
    // The copy serves once. Without one the bars stay as they are, while the melodies are still
    // asked to restore their note times.
    if (_timeTrack->getSavedCopy()) {
        _timeTrack->takeBarPositionsFrom(_timeTrack->getSavedCopy());
        _timeTrack->releaseSavedCopy();
    }
    for (SXMelody* melody : ZKEach<SXMelody>(getMelodies()))
        melody->restoreNoteTimeStates(melody->getMelodyNotes());
}

namespace {

/// Where the first track that has the sound begins to play it.
const SXWaveSegment* findFirstWaveSegment(ZKList* melodies, SXSourceWave* sourceWave) {
    for (SXMelody* melody : ZKEach<SXMelody>(melodies))
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(melody->getMelodyNotes()))
            if (note->getSourceWave() == sourceWave)
                return note->getWaveSegment();
    return nullptr;
}

} // namespace

// Each sound gets the bars that it has in the song.
void SXArrangement::writeTimeScaleToSourceWaves() {
    const int32_t gridQuanta = SXModelServices::get()->getQuantizeGrid(this);
    for (SXSourceWave* sourceWave : ZKEach<SXSourceWave>(getSourceWaves())) {
        ZKWorkWithoutUndo(sourceWave->getUndoManager(), [&] {
            SXTimeTrack* timeTrack = sourceWave->getTimeTrack();
            // The first note found that uses the sound decides where the sound lies in the song. A
            // sound without such a note gets the plain take times ({0, 0}, 1).
            const SXWaveSegment* waveSegment = findFirstWaveSegment(getMelodies(), sourceWave);
            const double duration = sourceWave->getDuration();
            const SXTakeTimes times = waveSegment ? waveSegment->findTimesOfSound(duration) : SXTakeTimes({0, 0}, 1);
            timeTrack->takeBarPositionsForSound(_timeTrack, times, duration);
            // Comes after the bars are taken over, as the score positions are found from this time
            // track.
            sourceWave->findScoreNotePositionsForNotes(sourceWave->getNotes(), nullptr, timeTrack, gridQuanta, true);
            sourceWave->getToneScale()->takeValuesFromToneScale(_toneScale);
        });
        sourceWave->didChangeForGood();
    }
}

namespace {

/// From a moment of the melody's sound to its place in the song. In a stretched sound each note has an offset of its
/// own, and it is the beginning that stays on its beat.
double findTimeOffset(SXMelody* melody, const SXWaveSegment* waveSegment) {
    const SXTakeTimes times = waveSegment->findTimesOfSound(waveSegment->getSourceWave()->getDuration());
    if (times.isAsRecorded())
        return melody->getMedianTimeOffset();
    const double start = melody->getFirstNote()->getTimeAnchorInSourceWave();
    // If the first note's anchor lies at 1.5 s in the sound and plays at 4 s, the offset is 2.5 s.
    return times.getPlayTime(start) - start;
}

} // namespace

void SXArrangement::adoptSourceWaveTimeScale(SXMelody* melody, bool aligns) {
    const SXWaveSegment* waveSegment = melody ? melody->getWaveSegmentOfFirstNote() : nullptr;
    const SXSourceWave* sourceWave = waveSegment ? waveSegment->getSourceWave() : nullptr;
    if (!sourceWave)
        return;
    const double offset = aligns ? findTimeOffset(melody, waveSegment) : 0;
    _timeTrack->takeBarPositionsFrom(sourceWave->getTimeTrack());
    // Moves the bars from the sound's own time to its place in the song; without aligns they keep
    // the times they have in the sound.
    if (aligns)
        _timeTrack->shiftBarPositions(offset);
    postTimeScaleChange(0);
}

bool SXArrangement::rebuildTimeScaleFromTimingEvents(ZKList* events, int32_t source, double averageTolerance,
                                                     double spreadTolerance, int32_t mode) {
    constexpr int32_t eighthNote = SXQuantaPerQuarterNote / 2;
    if (!_timeTrack->makeBarPositionsFromTimingEvents(events, source, averageTolerance, spreadTolerance))
        return false;
    // The bars are new by now. MoveNotes lets the note times follow them, while FindScorePositions
    // looks for new score positions on a grid of eighths. In another mode the notes are left
    // alone. postTimeScaleChange is not called here.
    for (SXMelody* melody : ZKEach<SXMelody>(getMelodiesWithNotes()))
        if (mode == MoveNotes)
            melody->updateNoteTimesFromTimeTrack(nullptr);
        else if (mode == FindScorePositions)
            melody->findScorePositions(nullptr, eighthNote);
    return true;
}

void SXArrangement::takeScaleFromToneScale(ZTToneScale* toneScale) {
    // The flags are copied index by index, which needs as many notes per octave on both sides;
    // otherwise nothing changes.
    if (!toneScale || toneScale->getNotesPerOctave() != _toneScale->getNotesPerOctave())
        return;
    for (int32_t i = 0; i < _toneScale->getNotesPerOctave(); ++i)
        _toneScale->_setScaleUsedNotesAtIndex(toneScale->isScaleNoteUsedAtIndex(i), i);
    // The base note is handed back as it was, and the key is set from the flags just copied.
    _toneScale->setKeyFromScale(_toneScale->getKeyBaseNote());
}
