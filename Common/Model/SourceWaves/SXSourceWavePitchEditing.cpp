/*
 * Changes the pitch of a sound and carries the change on to its notes and wave segments, in a way
 * that can be undone. Period, pitch and weight lie in three tables with one value per frame, which
 * are replaced together by changed copies; pitchDidChange then drops what was derived from them
 * and has notes analysed again. An undo step carries the number of the change it belongs to, and
 * isChangedByOthers refuses it once another document has changed the sound. Whole states go back
 * through an SXKeptAnalysis, which also serves changes that are only tried. noteChange must run
 * before a step is registered, or the step would carry an outdated number.
 */
#include "Common/Model/Detection/SXPeakEnvelope.h"
#include "Common/Model/Detection/SXPeriodTracking.h"
#include "Common/Model/Detection/SXSeparations.h"
#include "Common/Model/Detection/SXVoicing.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SXModelServices.h"
#include "Common/Model/SourceWaves/SXKeptAnalysis.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"
#include "ZKFoundation/Runtime/ZKMemory.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Values/ZKData.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <ranges>

// The pitch as the user corrects it: drawn frame by frame, or found again from a better start.

namespace {

using Table = std::shared_ptr<std::vector<float>>;

/// Floats as undo steps keep them.
ZKData* createData(const std::vector<float>& table, int32_t firstFrame, int32_t frameCount) {
    ZKData* data = ZKData::createWithBytes(table.data() + firstFrame, frameCount * static_cast<int32_t>(sizeof(float)));
    data->setUserValue(ZKSwapFloat);
    return data;
}

/// A new table with the data in it, as far as it reaches: others may be playing from the old one.
Table replaceValues(const Table& table, int32_t firstFrame, ZKData* data) {
    const ZKLockedBytes bytes(data);
    Table changed = std::make_shared<std::vector<float>>(*table);
    // Both limits keep the copy inside the table, whose length stays as it is. With 101 values in
    // the table, firstFrame 95 and data for 10 frames, first is 95 and count is min(10, 6) = 6, so
    // the last four values are dropped. A negative firstFrame writes from the start.
    const auto first = std::min(static_cast<size_t>(std::max(firstFrame, 0)), changed->size());
    const size_t count = std::min(bytes.size() / sizeof(float), changed->size() - first);
    std::memcpy(changed->data() + first, bytes.data(), count * sizeof(float));
    return changed;
}

// Gives the caller a table to write into while holders of the old pointer go on reading unchanged
// values.
Table copy(const Table& table) { return table ? std::make_shared<std::vector<float>>(*table) : nullptr; }

} // namespace

// -- Drawn pitches

void SXSourceWave::registerPitchDetectionValuesUndo(int32_t firstFrame, int32_t frameCount) {
    // Runs even without an undo manager: the change then gets a number of its own, which makes the
    // steps registered earlier outdated.
    noteChange(getUndoManager());
    if (!getUndoManager() || !_periodTable)
        return;
    // The tables are taken to hold _frameCount + 1 values, so the last valid index is _frameCount
    // itself. With a _frameCount of 100, a request for 10 frames from 98 is cut to 3: frames 98,
    // 99 and 100.
    const int32_t first = std::clamp(firstFrame, 0, _frameCount + 1);
    const int32_t count = std::clamp(frameCount, 0, _frameCount + 1 - first);
    // The values are copied out here, so this has to be called before the tables change.
    registerUndo<&SXSourceWave::_putBackPitch>(
        createData(*_periodTable, first, count), createData(*_pitchTable, first, count),
        createData(*_pitchWeightTable, first, count), first, count, _lastChange.number);
}

void SXSourceWave::_putBackPitch(ZKData* periods, ZKData* pitches, ZKData* pitchWeights, int32_t firstFrame,
                                 int32_t frameCount, int32_t changeNumber) {
    // A refused step still registers something through _keepAnalysis, so that the step in the
    // other direction exists too.
    if (isChangedByOthers(changeNumber))
        _keepAnalysis();
    else
        _setPitchDetectionValues(periods, pitches, pitchWeights, firstFrame, frameCount);
}

void SXSourceWave::_setPitchDetectionValues(ZKData* periods, ZKData* pitches, ZKData* pitchWeights, int32_t firstFrame,
                                            int32_t frameCount) {
    // Registered first, while the tables still hold the values about to be replaced. That is what
    // lets an undone change be made again.
    registerPitchDetectionValuesUndo(firstFrame, frameCount);
    _periodTable = replaceValues(_periodTable, firstFrame, periods);
    _pitchTable = replaceValues(_pitchTable, firstFrame, pitches);
    _pitchWeightTable = replaceValues(_pitchWeightTable, firstFrame, pitchWeights);
    // Frames become seconds here, because notes and segments are looked up by time in the sound.
    pitchDidChange(firstFrame / _frameRate, (firstFrame + frameCount) / _frameRate);
}

/// Lets everything that was derived from the pitch follow it.
void SXSourceWave::pitchDidChange(double startTime, double endTime) {
    // Computed from the former pitch, so it is dropped before anything below can read it.
    _derivedFrameTable = nullptr;
    if (SXModelServices::get()->isNoteEditorInFront()) {
        // While a document is undoing or redoing, the notes come back through their own step in
        // _setNotes. Making copies here as well would replace the very notes that are being
        // brought back.
        if (!findPerformingUndoManager())
            reanalyseNotes(startTime, endTime);
        SXSourceWavePool::getSharedPool()->writeSXDFileAfterStep(this);
    }
    // The segments are analysed again whether or not the note editor is in front; only the sound's
    // own notes and its file depend on that.
    for (SXWaveSegment* segment : ZKEach<SXWaveSegment>(_waveSegments))
        segment->reanalyseNotesInSourceRange(startTime, endTime);
}

/// Others take the notes' places, so that undo can bring them back with what the user had corrected by hand.
void SXSourceWave::reanalyseNotes(double startTime, double endTime) {
    // Work goes on in a copy of the list, so that _notes still holds the former notes when
    // _setNotes registers them for undo.
    const ZKRef<ZKList> notes = ZKList::createWithList(_notes);
    const ZKRef<ZKList> newNotes = ZKNew<ZKList>();
    for (int32_t index = 0; index < _notes.getCount(); ++index) {
        SXMelodyNote* note = _notes[index];
        // A note that merely touches the range is left alone. For a change from 2.0 to 3.0
        // seconds, a note from 1.5 to 2.0 is skipped, while one from 1.9 to 2.4 is replaced by a
        // copy.
        if (note->getStartInSourceWave() >= endTime || note->getEndInSourceWave() <= startTime)
            continue;
        SXMelodyNote* newNote = note->copy();
        newNote->setSourceWave(this);
        newNotes->addObject(newNote);
        notes->setObjectAtIndex(newNote, index);
    }
    _setNotes(notes, _lastChange.number);
    // Only the copies are analysed, and only after they have taken their places in _notes. The
    // former notes keep their values for undo.
    for (SXMelodyNote* note : SXGetNotesBackwards(newNotes))
        note->updateAnalysis();
}

void SXSourceWave::_setNotes(ZKList* notes, int32_t changeNumber) {
    if (isChangedByOthers(changeNumber))
        return _keepAnalysis();
    // Registers itself with the former notes, so the same method serves undo and redo. The list is
    // copied because setList below changes _notes in place. The number is passed on unchanged,
    // since undoing is not a new change.
    registerUndo<&SXSourceWave::_setNotes>(ZKList::createWithList(_notes), changeNumber);
    _notes->setList(notes);
    if (findPerformingUndoManager()) // after the pitch, or before it
        SXSourceWavePool::getSharedPool()->writeSXDFileAfterStep(this);
}

// -- The analysis as it was

void SXSourceWave::registerAnalysisUndo(SXKeptAnalysis* formerAnalysis) {
    // Callers that have already altered the sound pass the state from before. Without one, the
    // present state is kept, so the call must then come before the change.
    const ZKRef<SXKeptAnalysis> kept = formerAnalysis ? ZKRef(formerAnalysis) : ZKNew<SXKeptAnalysis>(this);
    noteChange(getUndoManager());
    registerUndoOnce<&SXSourceWave::_takeAnalysis>(kept, _lastChange.number);
}

void SXSourceWave::_takeAnalysis(SXKeptAnalysis* analysis, int32_t changeNumber) {
    if (isChangedByOthers(changeNumber) || !analysis->fitsSound(this))
        return _keepAnalysis();
    // Has to be taken before putBackAnalysis overwrites the state; it becomes the step in the
    // other direction.
    const ZKRef<SXKeptAnalysis> present = ZKNew<SXKeptAnalysis>(this);
    // Also decided before the state is put back, as both questions compare the kept analysis with
    // the present one. While changes are only tried, differing pitches alone are no reason to
    // write, because the file still holds the saved state.
    const bool isFileChanged = (!isOnlyTried() && !analysis->hasSamePitches(this)) || analysis->isOlderThanFile(this);
    putBackAnalysis(*analysis);
    if (isFileChanged)
        SXSourceWavePool::getSharedPool()->writeEditedSXDFile(this);
    registerUndoOnce<&SXSourceWave::_takeAnalysis>(present, _lastChange.number);
}

// -- What others have changed meanwhile

/// That of a document which takes back, or makes again, what was done to its notes of this sound; null otherwise.
ZKUndoManager* SXSourceWave::findPerformingUndoManager() {
    // The first segment whose melody is being brought back decides; segments without a melody are
    // passed over.
    for (SXWaveSegment* segment : _waveSegments)
        if (segment->getMelody() && segment->getMelody()->isBeingBroughtBack())
            return segment->getMelody()->getUndoManager();
    return nullptr;
}

/// All that one document changes can be taken back by it, in the order of its steps.
void SXSourceWave::noteChange(const ZKUndoManager* undoManager) {
    // Successive changes by one document share a number. If the count stands at 4, document A gets
    // 5 and keeps it for further changes; a change by B gets 6, and from then on A's steps with 5
    // are refused. Without an undo manager each call takes a new number, since nobody could take
    // such a change back.
    if (!undoManager || undoManager != _lastChange.undoManager)
        _lastChange = {undoManager, ++_changeCount};
}

void SXSourceWave::didChangeForGood() {
    // The new number belongs to no undo manager, so the steps registered up to now no longer match
    // and will be refused.
    noteChange(nullptr);
    _needsSXDWrite = true;
}

bool SXSourceWave::isChangedByOthers(int32_t changeNumber) {
    const bool isEdited = _editedWaveSegment && _editedWaveSegment->getMelody();
    // Besides an outdated number, an open editor refuses the step: when the segment being edited
    // belongs to a melody with another undo manager than this sound, changing the analysis would
    // pull it away under that editor.
    return changeNumber != _lastChange.number || (isEdited && _editedWaveSegment->getUndoManager() != getUndoManager());
}

/// In place of a change that would take back what somebody else did. The notes are whole only at the end of the step.
void SXSourceWave::_keepAnalysis() {
    // Registers itself again, so undo and redo keep their number of steps although nothing is
    // changed.
    registerUndoOnce<&SXSourceWave::_keepAnalysis>();
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, getEndOfUndoNotificationName(), getUndoManager());
}

ZKString* SXSourceWave::getEndOfUndoNotificationName() { return "ZKUndoManagerWillFinishPerformingNotification"_zk; }

void SXSourceWave::letNotesFollowThatComeBack() {
    // The observation lasts for one undo step only; _keepAnalysis adds it anew when it is needed.
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this, getEndOfUndoNotificationName());
    // A copy of the list keeps the loop valid even if segments come or go while notes are
    // followed.
    const ZKRef<ZKList> segments = ZKList::createWithList(_waveSegments);
    // The refused step left the sound as it is, while the notes of the document came back as they
    // were earlier. They are therefore adapted to the pitch that the sound really has now.
    for (SXWaveSegment* segment : ZKEach<SXWaveSegment>(segments))
        if (segment->getMelody() && segment->getMelody()->isBeingBroughtBack())
            for (SXMelodyNote* note : SXGetNotesBackwards(segment->getNotes()))
                note->followAnalysedPitch();
}

// -- An editor whose changes may be refused

void SXSourceWave::putBackAnalysis(const SXKeptAnalysis& analysis) {
    // Must be asked before the analysis is put in, since afterwards the two would agree and the
    // segments would not be told.
    const bool hasSamePitches = analysis.hasSamePitches(this);
    // Without undo, because the callers register a step for the whole state themselves or want
    // none at all.
    ZKWorkWithoutUndo(getUndoManager(), [&] { analysis.putInto(this); });
    _derivedFrameTable = nullptr;
    _frameMask.clear();
    if (!hasSamePitches)
        letSegmentsFollowPitch();
}

/// For changes that never counted. Only what has reached the file is written once more.
void SXSourceWave::takeBackChanges(const SXKeptAnalysis& analysis) {
    // Asked while the tried state is still in place. In contrast to _takeAnalysis, no undo step is
    // registered here.
    const bool isFileChanged = analysis.isOlderThanFile(this);
    putBackAnalysis(analysis);
    if (isFileChanged)
        SXSourceWavePool::getSharedPool()->writeEditedSXDFile(this);
}

void SXSourceWave::letSegmentsFollowPitch() {
    const ZKRef<ZKList> segments = ZKList::createWithList(_waveSegments);
    for (SXWaveSegment* segment : ZKEach<SXWaveSegment>(segments))
        segment->followPitchOfSourceWave(0, _duration);
}

/// The other one is let go afterwards. Nobody did this, and nobody can take it back.
void SXSourceWave::takeAnalysisOf(SXSourceWave* other) {
    // The state is captured first, since the next line empties the other wave's list of notes.
    const ZKRef<SXKeptAnalysis> analysis = ZKNew<SXKeptAnalysis>(other);
    other->_notes->removeAllObjects(); // they are this one's
    ZKWorkWithoutUndo(getUndoManager(), [&] { analysis->putInto(this); });
    // The notes still point to the wave they were made for, which is about to go.
    for (SXMelodyNote* note : _notes)
        note->setSourceWave(this);
    _derivedFrameTable = nullptr;
    _frameMask.clear();
    _saveCount = other->_saveCount;
    // A checksum of 0 counts as none; this wave then keeps the content it knows of.
    if (other->_soundContent.checksum != 0)
        _soundContent = other->_soundContent;
    // Steps registered for the former analysis would put values into an analysis they do not
    // belong to, so they are made outdated.
    didChangeForGood();
    const ZKRef<ZKList> segments = ZKList::createWithList(_waveSegments);
    // Segments may belong to different documents, so undo is held off for each one's own manager
    // in turn.
    for (SXWaveSegment* segment : ZKEach<SXWaveSegment>(segments))
        ZKWorkWithoutUndo(segment->getUndoManager(), [&] { segment->followPitchOfSourceWave(0, _duration); });
}

bool SXSourceWave::mayHaveChangedSince(int32_t saveCount) const {
    // A count of -1 always gives false, even with changes pending. Otherwise a differing count, a
    // saved analysis or a pending write is enough: at a _saveCount of 7, asking with 7 and nothing
    // pending gives false, asking with 6 gives true.
    return saveCount != -1 && (saveCount != _saveCount || _savedAnalysis || _needsSXDWrite);
}

int32_t SXSourceWave::getSaveCountForDocuments() const {
    // Passed back to mayHaveChangedSince, -2 is not the -1 that means no answer, and it differs
    // from a save count such as 7. The document is thus told that the analysis may have changed.
    constexpr int32_t countOfNoFile = -2;
    return _savedAnalysis ? countOfNoFile : _saveCount;
}

/// Its file holds what the user has saved, however the program ends. None can hold the notes of a sound that is gone.
bool SXSourceWave::isOnlyTried() { return _savedAnalysis && _savedAnalysis->fitsSound(this); }

bool SXSourceWave::hasUnsavedPitches() { return _savedAnalysis && !_savedAnalysis->hasSamePitches(this); }

// Holding a saved analysis is what marks the changes after it as only tried, until
// releaseSavedPitchValues is called.
void SXSourceWave::savePitchValues() { _savedAnalysis = ZKNew<SXKeptAnalysis>(this); }

void SXSourceWave::refreshSavedPitchValues() {
    // Moves the saved state up to the present one, but does not begin a trial where there is none.
    if (_savedAnalysis)
        savePitchValues();
}

void SXSourceWave::restorePitchValues() {
    // The local reference keeps the analysis alive while it is put back. _savedAnalysis stays set,
    // so the trial goes on from the restored state.
    if (const ZKRef<SXKeptAnalysis> analysis = _savedAnalysis)
        takeBackChanges(*analysis);
}

void SXSourceWave::releaseSavedPitchValues() { _savedAnalysis = nullptr; }

// -- Pitches found again

int32_t SXSourceWave::redetectNotePitches(ZKList* notes, bool comb, bool halvesPitch, bool keepsPitch) {
    if (!notes || notes->getCount() == 0 || !_periodTable)
        return 0;
    // The notes have to come in order of time, as the first gives the start and the last gives the
    // end of everything handled below.
    const double startTime = notes->getFirstObject<SXMelodyNote>()->getStartInSourceWave();
    const double endTime = notes->getLastObject<SXMelodyNote>()->getEndInSourceWave();
    const int32_t firstFrame = std::clamp(ZKTruncate(startTime * _frameRate), 0, _frameCount);
    const int32_t lastFrame = ZKTruncate(endTime * _frameRate);
    // endFrame is exclusive. With a _frameCount of 250, an end at frame 260 gives 251, so that the
    // last value, at index 250, is included. An end before firstFrame gives an empty range.
    const int32_t endFrame = lastFrame > _frameCount ? _frameCount + 1 : std::max(lastFrame, firstFrame);
    registerPitchDetectionValuesUndo(firstFrame, endFrame - firstFrame);

    // The former tables are needed twice: others may still be reading them, and each note is
    // compared with them at the end. The lines below write into copies.
    const Table formerPeriods = _periodTable;
    const Table formerPitches = _pitchTable;
    const Table formerPitchWeights = _pitchWeightTable;
    _periodTable = copy(_periodTable);
    _pitchTable = copy(_pitchTable);
    _pitchWeightTable = copy(_pitchWeightTable);
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        // Centre and correction are in cents and are added before the conversion, so a correction
        // of 1200 starts the search an octave higher.
        const float pitch =
            SXParameters::getFrequencyOfCents(note->getOrigPitchCenter() + note->getPitchDetectCorrection());
        if (keepsPitch)
            fillNoteWithPitch(note, pitch);
        else
            trackPitchOfNote(note, pitch, {.halvesPitch = halvesPitch, .locksIn = true, .comb = comb});
    }
    // The order matters: tracking writes periods, so pitches are computed from them before voicing
    // is decided, then both are smoothed. The comparison with the former values comes last, so
    // that values put back are not smoothed a second time.
    if (!keepsPitch) {
        computePitchesOfFrames(firstFrame, endFrame);
        decideVoicing(*_pitchWeightTable, *_pitchTable, getSilenceCurve(), firstFrame, endFrame, _frameRate);
        smoothTrackedPitch(firstFrame, endFrame, startTime, endTime);
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
            keepPitchThatIsNotFoundAnew(note, *formerPeriods, *formerPitches, *formerPitchWeights);
    }
    pitchDidChange(startTime, endTime);
    return 3;
}

void SXSourceWave::fillNoteWithPitch(SXMelodyNote* note, float pitch) {
    constexpr float pitchWeight = 0.5f;
    // The period is counted in samples: 441 Hz at a sample rate of 44100 gives 100. The pitch is
    // computed back from this rounded period, so that both tables agree.
    const auto period = static_cast<float>(_sampleRate / pitch);
    const int32_t end = getFrameForTime(note->getEndInSourceWave());
    for (int32_t frame = getFrameForTime(note->getStartInSourceWave()); frame < end; ++frame) {
        const auto index = static_cast<size_t>(frame);
        (*_periodTable)[index] = period;
        (*_pitchTable)[index] = SXParameters::getCentsForFrequency(_sampleRate / period);
        (*_pitchWeightTable)[index] = pitchWeight;
    }
}

void SXSourceWave::trackPitchOfNote(SXMelodyNote* note, float pitch, const SXPeriodTrackingOptions& options) {
    // Only the sound around the note is read, from a second on: there frames and samples meet.
    const double start = note->getStartInSourceWave();
    const double end = note->getEndInSourceWave();
    // With a whole frame rate, such as 100 at 44100 samples per second, a note from 3.5 to 4.25
    // gives offset 3, first frame 300, first sample 132300 and 55126 samples; the tracker sees it
    // from 0.5 to 1.25. With any other frame rate the sound is read from its beginning.
    const double offset = _frameRate == std::floor(_frameRate) ? std::floor(start) : 0;
    const auto firstFrame = ZKTruncate<size_t>(offset * _frameRate);
    const std::vector<float> samples =
        readSamples(0, ZKTruncate(offset * _sampleRate), ZKTruncate((end - offset) * _sampleRate) + 1);
    // These are views into the member tables, so what the tracker writes lands there. The tables
    // must already be copies of one's own, as redetectNotePitches makes them.
    const SXPitchCurves curves = {std::span(*_periodTable).subspan(firstFrame),
                                  std::span(*_pitchWeightTable).subspan(firstFrame)};
    trackPeriod({samples, _sampleRate}, curves,
                {start - offset, end - offset, note->getEnergyCentreTime() - offset, pitch}, options, pitch,
                _frameRate);
}

/// The search leaves periods that the sound doesn't have. Cut into them, it would be heard at any pitch once the note
/// is moved. In a note that decays, the right one may be found only while it is loud.
void SXSourceWave::keepPitchThatIsNotFoundAnew(SXMelodyNote* note, const std::vector<float>& periods,
                                               const std::vector<float>& pitches,
                                               const std::vector<float>& pitchWeights) {
    constexpr float tolerance = 100; // cents
    constexpr int32_t leastPart = 10;
    const auto first = ZKTruncate(std::max(note->getStartInSourceWave(), 0.0) * _frameRate);
    const auto end = std::min(ZKTruncate(note->getEndInSourceWave() * _frameRate), _frameCount + 1);
    // A note shorter than a frame, or lying beyond the sound, has nothing to compare.
    if (first >= end)
        return;
    const auto countVoicedFrames = [=](const std::vector<float>& weights, const auto& isMeant) {
        const auto frames = std::views::iota(static_cast<size_t>(first), static_cast<size_t>(end));
        return std::ranges::count_if(frames, [&](size_t frame) { return weights[frame] > 0 && isMeant(frame); });
    };
    const auto all = [](size_t) { return true; };
    const float correction = note->getPitchDetectCorrection();
    const float wantedPitch = note->getOrigPitchCenter() + correction;
    const auto isFound = [&](size_t frame) { // and not the former pitch once more
        // With a correction below 100 cents any result counts as found. With a larger one, say
        // 1200 from a former 5700, a new pitch of 5720 is the old one again and does not count,
        // while 6880 does.
        return std::abs(correction) < tolerance || std::abs((*_pitchTable)[frame] - pitches[frame]) > tolerance;
    };
    const auto isWanted = [&](size_t frame) {
        return isFound(frame) && std::abs((*_pitchTable)[frame] - wantedPitch) < tolerance;
    };
    const auto formerCount = countVoicedFrames(pitchWeights, all);
    // The new pitch stays if more than half as many frames as were voiced before are found, or
    // more than a tenth lie near the wanted pitch. Of 60 former frames, 31 found or 7 wanted are
    // enough; 30 and 6 are not.
    if (2 * countVoicedFrames(*_pitchWeightTable, isFound) > formerCount ||
        leastPart * countVoicedFrames(*_pitchWeightTable, isWanted) > formerCount)
        return;
    // All three tables go back together over this note's frames only, so other notes keep what was
    // found for them.
    std::copy(periods.begin() + first, periods.begin() + end, _periodTable->begin() + first);
    std::copy(pitches.begin() + first, pitches.begin() + end, _pitchTable->begin() + first);
    std::copy(pitchWeights.begin() + first, pitchWeights.begin() + end, _pitchWeightTable->begin() + first);
}

void SXSourceWave::computePitchesOfFrames(int32_t firstFrame, int32_t endFrame) {
    const auto first = static_cast<size_t>(firstFrame);
    // endFrame must not lie before firstFrame, or the unsigned count would become huge.
    const auto count = static_cast<size_t>(endFrame - firstFrame);
    computePitches(std::span(*_periodTable).subspan(first, count), std::span(*_pitchTable).subspan(first, count),
                   _sampleRate);
}

void SXSourceWave::smoothTrackedPitch(int32_t firstFrame, int32_t endFrame, double startTime, double endTime) {
    // The least strength is three tenths of the setting but not below 1: a setting of 10 gives 3,
    // a setting of 2 gives 0.6 and thus 1.
    const SXSeparations strong = selectStrongSeparations(
        getSeparationsOfList(_onsets), std::max(_separationStrength * 0.3f, 1.0f), startTime, endTime, _duration);
    smoothPeriodsBetweenSeparations(*_periodTable, firstFrame, endFrame, strong, _frameRate);
    // Smoothing changed the periods, so the pitches have to be brought in step with them again.
    computePitchesOfFrames(firstFrame, endFrame);
}
