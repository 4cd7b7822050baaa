/*
 * Fills the note list of a detected sound, gives the sound a tempo and lays out the time handles
 * of its notes. separateNotes does this from the detection: it makes the notes, measures them,
 * defines and aligns the tempo if none is known, then sets handles and score positions.
 * takeAnalysisFromMelody takes notes, bars and tone scale from an edited melody instead and has
 * the result written. Both ways change _notes, _timeTrack and _detectSoundfileParameters, and in
 * both the handles come after the notes, because they are built from the notes' time anchors.
 */
#include "Common/Model/Curves/ZTBezierSegment.h"
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileAcidTimeAndScaleChunk.h"
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileAppleLoopTimeAndScaleChunk.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <cmath>
#include <limits>

// The notes of a detected sound, and its tempo.

void SXSourceWave::separateNotes() {
    const SXDetectSoundfileParameters& parameters = *_detectSoundfileParameters;
    _frameMask.clear(); // the user may have chosen another limit for silence
    _notes->removeAllObjects();
    if (parameters.getSeparationPeakLimit() < 1e-6f ||
        parameters.getNoteSeparationMode() == SXDetectSoundfileParameters::SingleNote) {
        // One note covers the sound from 0 to its full duration, so the passes below work on it as
        // on separated notes.
        const ZKRef<SXMelodyNote> note = ZKNew<SXMelodyNote>();
        _notes->addObject(note);
        note->setSourceWave(this);
        note->resetStartInSourceWave(0);
        note->_setEndInSourceWave(_duration);
    } else {
        buildNotesFromSeparations();
    }

    for (SXMelodyNote* note : _notes) {
        note->findNoteAverages();
        note->findFinalPitchPosition();
    }
    // All anchors must be found before setNoteTimeHandles runs, since a note's handle ends at the
    // anchor of the next note.
    for (SXMelodyNote* note : _notes)
        note->findTimeAnchor();
    for (SXMelodyNote* note : _notes)
        note->updateWantsPitchTransition(false);

    // A tempo that is known already stays.
    if (_timeTrack->getDetectionState() == SXTimeIsUndefined) {
        // The order matters: alignTimeTrack shifts the first bar that defineTempo leaves, and
        // reads a flag that defineTempo may change.
        defineTempo();
        alignTimeTrack();
    }
    setNoteTimeHandles(parameters.getForwardHandleRatio(), parameters.getBackwardHandleRatio(),
                       parameters.getForwardHandleLimit(), parameters.getBackwardHandleLimit());
    findScoreNotePositions(_notes);
}

// -- Tempo

namespace {

// Requiring more than 0 beats also protects the division by the beats in defineTempoFromSound.
bool isNamedLoop(ZKSoundFileTimeAndScaleChunk* chunk) { return chunk && chunk->isLoop() && chunk->getBeats() > 0; }

} // namespace

/// In a song a sound follows the song's tempo, unless it has one of its own, or that of a recording that it belongs to.
void SXSourceWave::defineTempo() {
    SXDetectSoundfileParameters& parameters = *_detectSoundfileParameters;
    SXTimeTrack* songTimeTrack = parameters.getReferenceTimeTrack();
    if (!songTimeTrack)
        return defineTempoAlone();
    SXTimeTrack* recording = parameters.getRecordingTimeTrack();
    if (parameters.letsSoundsKeepTheirTempo()) {
        // Remembered because defineTempoAlone may set this flag for a sound whose tempo is then
        // not kept. The tempo is first found as if there were no song. It stays if the file names
        // its beats or the sound has a tempo of its own, otherwise the bar positions taken below
        // replace it.
        const bool startsWithSound = parameters.shouldSetTempoZeroToSoundZero();
        defineTempoAlone();
        const bool hasOwnTempo = recording ? keepsTempoBeside(recording) : isInOtherTempo(songTimeTrack);
        if (isNamedLoop(getTimeAndScaleChunk()) || hasOwnTempo)
            return;
        parameters.setShouldSetTempoZeroToSoundZero(startsWithSound || isLoop());
    }
    _timeTrack->takeBarPositionsFrom(recording ? recording : songTimeTrack);
    const bool startsOnFirstBar = parameters.letsSoundsKeepTheirTempo() && !recording &&
                                  parameters.getStart() == SXDetectSoundfileParameters::AtFirstBar;
    // Moves the first bar to time 0: one that lies at 2.5 is shifted by -2.5, and the others move
    // with it.
    if (startsOnFirstBar)
        _timeTrack->shiftBarPositions(-_timeTrack->getFirstBarPosition()->getExternalTime());
}

void SXSourceWave::defineTempoAlone() {
    const SXDetectSoundfileParameters& parameters = *_detectSoundfileParameters;
    const double userTempo = parameters.getUserDefinedTempo();
    // A tempo out of range, or one that is not a number, fails this test, and the length of the
    // sound decides instead.
    const bool isUserTempoUsable = userTempo >= SXLowestTempo && userTempo <= SXHighestTempo;
    switch (parameters.getTempoDefinitionMode()) {
    case SXDetectSoundfileParameters::TempoFromSound: return defineTempoFromSound();
    case SXDetectSoundfileParameters::TempoFromUser:
        return setTempo(isUserTempoUsable ? userTempo : getTempoFromLength());
    case SXDetectSoundfileParameters::TempoFromLength: return setTempo(getTempoFromLength());
    default: return;
    }
}

void SXSourceWave::setTempo(double tempo) {
    _timeTrack->setTempoOfBarPosition(_timeTrack->getFirstBarPosition(), tempo, false);
}

/// Null in a file that tells nothing of its beats.
ZKSoundFileTimeAndScaleChunk* SXSourceWave::getTimeAndScaleChunk() const {
    ZKDictionary* info = _soundFile->getInfoDictionary();
    auto* chunks = info ? info->getObjectForKey<ZKDictionary>("chunks"_zk) : nullptr;
    ZKObject* chunk = chunks ? chunks->getObjectForKey("ZKSoundFileTimeAndScaleChunk"_zk) : nullptr;
    // The cast below is unchecked, so only the two known kinds of chunk may reach it. Anything
    // else under this key counts as no chunk.
    const bool isKnown =
        ZKCast<ZKSoundFileAppleLoopTimeAndScaleChunk>(chunk) || ZKCast<ZKSoundFileAcidTimeAndScaleChunk>(chunk);
    return isKnown ? static_cast<ZKSoundFileTimeAndScaleChunk*>(chunk) : nullptr;
}

/// A loop says how many beats it has.
void SXSourceWave::defineTempoFromSound() {
    ZKSoundFileTimeAndScaleChunk* loop = getTimeAndScaleChunk();
    if (!loop) {
        detectTempoFromOnsets();
        return;
    }
    ZKLog(ZKCast<ZKSoundFileAppleLoopTimeAndScaleChunk>(loop) ? "APPLE LOOP" : "ACID FILE");
    if (!isNamedLoop(loop)) {
        // The chunk gives no usable beat count, so the onsets decide. With this flag
        // alignTimeTrack puts the first bar at the start of the sound, unless a reference offset
        // is in use.
        _detectSoundfileParameters->setShouldSetTempoZeroToSoundZero(true);
        detectTempoFromOnsets();
        return;
    }
    // 8 beats in 4 seconds make a beat of 0.5 seconds, thus a tempo of 120.
    setTempo(60 / (_duration / loop->getBeats()));
    if (loop->getNumerator() > 0 && loop->getDenominator() > 0)
        _timeTrack->setSignatureAt(_timeTrack->getFirstBarPosition(), loop->getNumerator(), loop->getDenominator());
}

void SXSourceWave::alignTimeTrack() {
    // A reference offset goes before the start of the sound. With the first bar at 1.5 and an
    // offset of 4, the bars move by 2.5; without the offset but with the flag they move by -1.5,
    // to 0. With neither they stay where they are.
    const double firstStart = _timeTrack->getFirstBarPosition()->getExternalTime();
    if (_detectSoundfileParameters->usesReferenceTimeOffset())
        _timeTrack->shiftBarPositions(_detectSoundfileParameters->getReferenceTimeOffset() - firstStart);
    else if (_detectSoundfileParameters->shouldSetTempoZeroToSoundZero())
        _timeTrack->shiftBarPositions(-firstStart);
}

float SXSourceWave::getTempoFromLength() {
    constexpr float longestBeat = 0.75f;
    auto beat = static_cast<float>(_duration);
    // Written as a negation so that a duration that is not a number ends here, too. An infinite
    // one would never leave the loop below.
    if (!(beat >= longestBeat) || !std::isfinite(beat))
        return 120;
    // Halving ends with a beat above 0.375 and up to 0.75 seconds, so the tempo lies from 80 to
    // below 160. A sound of 4 seconds goes over 2 and 1 to 0.5, which gives 120.
    while (beat > longestBeat)
        beat /= 2;
    return 60 / beat;
}

// -- Time handles

void SXSourceWave::setNoteTimeHandles(float forwardRatio, float backwardRatio, float forwardLimit,
                                      float backwardLimit) {
    setNoteTimeHandles(_notes, forwardRatio, backwardRatio, forwardLimit, backwardLimit);
}

void SXSourceWave::setNoteTimeHandles(ZKList* notes, float forwardRatio, float backwardRatio, float forwardLimit,
                                      float backwardLimit) {
    constexpr float diagonal = 1.4142f; // limits of the arms, which run along the diagonal
    auto* firstNote = notes->getFirstObject<SXMelodyNote>();
    // Each handle starts where the former one ended, so the notes must come in the order of their
    // time. Both coordinates of a point are equal, which makes the curve a straight line that
    // leaves time as it is.
    double start = firstNote ? firstNote->getTimeAnchorInSourceWave() : 0;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        SXMelodyNote* next = note->getNextNoteInSegment();
        const double end = next ? next->getTimeAnchorInSourceWave() : note->getEndInSourceWave();
        // The arm is a share of the note's length up to a limit. With a ratio of 0.3 and a limit
        // of 0.2, a length of 0.5 gives 0.15, and a length of 1 gives 0.2 instead of 0.3.
        const double forwardArm = std::min<double>(forwardRatio * (end - start), forwardLimit);
        const double backwardArm = std::min<double>(backwardRatio * (end - start), backwardLimit);
        ZTBezierSegment* segment = note->getTimeHandle()->getBezierSegment();
        segment->_setStartPoint(start, start);
        segment->_setStartControlPoint(start + forwardArm, start + forwardArm);
        segment->_setEndControlPoint(end - backwardArm, end - backwardArm);
        segment->_setEndPoint(end, end);
        // The limits above hold along one axis, those kept in the note along the arm itself: 0.2
        // becomes about 0.283.
        note->setHandleRatiosAndLimits(forwardRatio, backwardRatio, diagonal * forwardLimit, diagonal * backwardLimit);
        start = end;
    }
}

// -- An analysis that was edited in a melody

void SXSourceWave::takeAnalysisFromMelody(SXPlayAlgorithmParams* params, ZTToneScale* toneScale, SXTimeTrack* timeTrack,
                                          bool notesHaveTonalMeaning, ZKList* notes) {
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    // Asked before anything is changed: an analysis that can't be written leaves the wave as it
    // was.
    if (!pool->canWriteSXDFile(this))
        return;
    // Has to come before the first change below, while the wave still holds its former analysis.
    registerAnalysisUndo();
    ZKWorkWithoutUndo(getUndoManager(), [&] { _toneScale->takeValuesFromToneScale(toneScale); });
    _timeTrack->takeBarPositionsFrom(timeTrack);
    _playAlgorithmParams = params->copy();
    _detectSoundfileParameters->setNotesHaveTonalMeaning(notesHaveTonalMeaning);
    setNotesFromList(notes);
    setNoteTimeHandles(0.3f, 0.2f, 0.2f, 0.1f);
    // Cleared before the file is written, so that the parameters show no open check meanwhile. If
    // the writing fails, the flag is set again.
    _detectSoundfileParameters->setNeedsChecking(false);
    _detectSoundfileParameters->setNeedsChecking(!pool->writeEditedSXDFile(this));
}

void SXSourceWave::setNotesFromList(ZKList* notes) {
    if (!notes)
        return;
    const ZKRef<ZKList> copies = ZKNew<ZKList>(); // the notes may be the wave's own
    // Without a sound file there is no end to cut at, and all notes are taken.
    const double endOfSound = _soundFile ? _duration : std::numeric_limits<double>::infinity();
    double end = 0;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        // Stopping here drops all later notes as well, which relies on their being sorted by
        // start.
        if (note->getStartInSourceWave() >= endOfSound)
            break; // it was detected in a longer sound, whose place this one has taken
        SXMelodyNote* copy = note->copy();
        copy->setSourceWave(this);
        // Edits are reset on the copy alone, so the melody's own notes keep theirs.
        copy->resetEdits();
        copies->addObject(copy);
        end = note->getEndInSourceWave();
    }
    // The last note kept must not reach beyond the sound: in one of 10 seconds, a note that ends
    // at 12 is cut to 10. If no note was kept, there is nothing to cut and the list becomes empty.
    if (end > endOfSound || copies->getCount() < notes->getCount())
        if (auto* last = copies->getLastObject<SXMelodyNote>())
            last->_setEndInSourceWave(std::min(end, endOfSound));
    _notes->setList(copies);
}
