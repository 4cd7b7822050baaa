/*
 * Builds a segment that plays a stretch of a source wave, either from the notes detected in the
 * sound or from notes of another segment, which are copied or taken over. The builders take the
 * sound first and then its frame rate, since updateTimeRange turns seconds into frames with it.
 * updateTimeRange derives the stretch from the first and the last note, and the follow methods
 * come back to it when the sound or an outer note has changed. An initializer that finds no notes
 * returns null.
 */
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyTrack.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>

namespace {

bool isSongTimeValid(ZKAudioTimeStamp* timeStamp) { return timeStamp && timeStamp->isSongTimeValid(); }

} // namespace

// -- The stretch of the sound file

void SXWaveSegment::takeFrameRate() {
    _frameRate = _sourceWave->getFrameRate();
    _framesPerSecond = _frameRate;
    _frameDuration = 1 / _frameRate;
}

void SXWaveSegment::updateTimeRange(ZKList* notes, double startMargin, double endMargin) {
    auto* firstNote = notes->getFirstObject<SXMelodyNote>();
    auto* lastNote = notes->getLastObject<SXMelodyNote>();
    if (!firstNote)
        return;
    const double duration = _sourceWave->getDuration();
    const double notesStart = std::clamp(firstNote->getStartInSourceWave(), 0.0, duration);
    const double notesEnd = std::min(lastNote->getEndInSourceWave(), duration);

    startMargin = std::min({startMargin, 0.5 * firstNote->getDurationInSourceWave(), notesStart});
    endMargin = std::min({endMargin, 0.5 * lastNote->getDurationInSourceWave(), duration - notesEnd});
    const double start = notesStart - startMargin;
    const double end = notesEnd + endMargin;
    if (!(start < end)) // the notes lie beyond the sound
        return;

    const int32_t firstFrame = ZKTruncate(start * _frameRate);
    // Limited to the frames from firstFrame on, so the stretch cannot run past the last frame of
    // the sound.
    const int32_t frameCount =
        std::min(ZKTruncate((end - start) * _frameRate), _sourceWave->getFrameCount() - firstFrame);
    // The margins handed on are the shrunk ones, not those the caller wished for.
    _setTimeOffsetToSourceWaveAndDuration(start, end - start, firstFrame, frameCount, startMargin, endMargin);
}

void SXWaveSegment::followEndOfSourceWave() {
    auto* lastNote = _notes->getLastObject<SXMelodyNote>();
    const double notesEnd = lastNote ? std::min(lastNote->getEndInSourceWave(), _sourceWave->getDuration()) : 0;
    const bool isTooLong = _firstFrame + _frameCount > _sourceWave->getFrameCount();
    // A gap of up to one frame still counts as long enough, so small rounding differences do not
    // lead to a new range.
    const bool isTooShort = _timeOffsetToSourceWave + _duration < notesEnd - _frameDuration;
    if (isTooLong || isTooShort)
        updateTimeRange(_notes, _startMargin, _endMargin);
}

void SXWaveSegment::followOuterNote(SXMelodyNote* note) {
    updateTimeRange(_notes, defaultMargin, defaultMargin); // the note may have left an end of the sound
    buildTimeModifierIfInvalid();                          // the analysis may move the time anchor along the curve
    note->updateAnalysis();
    updateTables(); // they are made of what was found
}

// -- Notes of a sound

SXWaveSegment* SXWaveSegment::initFromDetectedSourceWave(SXSourceWave* sourceWave, ZKAudioTimeStamp* startStamp,
                                                         ZKAudioTimeStamp* endStamp) {
    if (!sourceWave)
        return nullptr;
    // Both stamps have to be valid; with only one of them the whole sound is taken.
    const bool isPart = isSongTimeValid(startStamp) && isSongTimeValid(endStamp);
    const SourceRange range = isPart ? SourceRange{startStamp->getSongTime(), endStamp->getSongTime()}
                                     : SourceRange{0, sourceWave->getDuration()};

    _setSourceWave(sourceWave);
    takeFrameRate();
    // To touch the range is not enough: for 2 to 4 s, a note that ends at exactly 2 s stays out.
    // Copies are added, so the cuts below leave the notes of the source wave as they are.
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(sourceWave->getNotes()))
        if (note->getEndInSourceWave() > range.start && note->getStartInSourceWave() < range.end)
            _addNote(note->copy());
    if (_notes.isEmpty())
        return nullptr;

    // This comes before updateTimeRange, which reads the outer notes as they are after the cut.
    if (isPart)
        endNotesAtRange(range);
    updateTimeRange(_notes, defaultMargin, defaultMargin);
    applyPlayAlgorithm(sourceWave->getPlayAlgorithmParams());
    letDetectedNotesFollowPitch();
    if (isPart) {
        // The outer notes may have been cut, so they are analysed again once the range is set.
        getFirstNote()->updateAnalysis();
        getLastNote()->updateAnalysis();
        // Takes the part ahead of the range out of the play time: a range from 2 s on moves
        // everything 2 s earlier.
        if (range.start > 0)
            moveInPlayTime(-range.start);
    }
    awaitTableUpdate(); // most segments go to their place in a melody first, which changes their times
    return this;
}

// Notes of which only a little lies in the range are left out.
void SXWaveSegment::endNotesAtRange(SourceRange range) {
    // The checks of the count keep at least one note, however short it is. When the first note
    // goes, the one behind it is made to start where the range does.
    if (range.start > 0 && _notes.getCount() > 1 &&
        getFirstNote()->getEndInSourceWave() < range.start + shortestCutNote) {
        _removeNote(getFirstNote());
        getFirstNote()->resetStartInSourceWave(range.start);
    }
    if (range.end < _sourceWave->getDuration() && _notes.getCount() > 1 &&
        getLastNote()->getStartInSourceWave() > range.end - shortestCutNote)
        _removeNote(getLastNote());
    getLastNote()->_setEndInSourceWave(range.end);
    // Set after the cuts, so that the handles fit the notes that remain.
    setNoteTimeHandles();
}

void SXWaveSegment::setNoteTimeHandles() {
    const SXDetectSoundfileParameters* params = _sourceWave->getDetectSoundfileParameters();
    SXSourceWave::setNoteTimeHandles(_notes, params->getForwardHandleRatio(), params->getBackwardHandleRatio(),
                                     params->getForwardHandleLimit(), params->getBackwardHandleLimit());
}

// -- Notes of other segments

SXWaveSegment* SXWaveSegment::createWithCopiesOfNotes(ZKList* notes) {
    return ZKNew<SXWaveSegment>().autorelease()->initWithCopiesOfNotes(notes);
}

// Unlike initTakingNotes, this leaves the other segment its notes and sets no melody.
SXWaveSegment* SXWaveSegment::initWithCopiesOfNotes(ZKList* notes) {
    if (notes->getCount() == 0)
        return nullptr;
    SXWaveSegment* waveSeg = notes->getFirstObject<SXMelodyNote>()->getWaveSegment();
    ZKAssert(waveSeg->_sourceWave);
    _setSourceWave(waveSeg->_sourceWave);
    _soundOfNotes = waveSeg->_soundOfNotes;
    takeFrameRate();

    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        _addNote(note->copy());
    const double end = notes->getLastObject<SXMelodyNote>()->getEndInSourceWave();
    getLastNote()->setEndInSourceWaveMovingTimeSegment(true, end);
    applyPlayAlgorithm(waveSeg->_playAlgorithm);
    return this;
}

SXWaveSegment* SXWaveSegment::initTakingNotes(ZKList* notes) {
    if (notes->getCount() == 0)
        return nullptr;
    // Held by a reference of its own, because the old segment might not outlive the removal of its
    // last note.
    const ZKRef<SXWaveSegment> waveSeg = notes->getFirstObject<SXMelodyNote>()->getWaveSegment();
    ZKAssert(waveSeg->_sourceWave);
    _setSourceWave(waveSeg->_sourceWave);
    _soundOfNotes = waveSeg->_soundOfNotes;
    _setMelody(waveSeg->_melody);
    takeFrameRate();
    // Works on the list passed in, as this segment has no notes yet. The old end margin is kept as
    // far as it fits.
    updateTimeRange(notes, defaultMargin, waveSeg->_endMargin);

    // Walks over a copy, since the list may be the old segment's own, which shrinks with each
    // removal.
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(ZKList::createWithList(notes))) {
        waveSeg->_removeNote(note);
        _addNote(note);
    }
    // This is the end of the last note, limited to the sound: a stretch from 1 s that lasts 2.05 s
    // with an end margin of 0.05 s gives 3 s.
    const double end = _timeOffsetToSourceWave + _duration - _endMargin;
    getLastNote()->setEndInSourceWaveMovingTimeSegment(true, end);
    applyPlayAlgorithm(waveSeg->_playAlgorithm);
    updateTables();
    joinWaveSegmentsOfMelody();
    return this;
}

void SXWaveSegment::joinWaveSegmentsOfMelody() {
    if (!_melody)
        return;
    // The list is made anew from the segments of the notes, so the notes must have moved to this
    // segment before.
    _melody->_setAllWaveSegments(ZKList::createWithList(_melody->getWaveSegmentsOfNotes(_melody->getMelodyNotes())));
    if (SXMelodyTrack* track = _melody->getTrack())
        track->_addWaveSegmentToPlayChain(this);
}
