/*
 * Hands the state of the segment to its play segment and holds the settings that decide how it is
 * played. Changes to it go through syncPlaySegment, which copies everything within one change
 * call; a segment that is not playable hands over nothing. The separations at the end come from
 * the source wave and depend on its detection mode.
 */
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"

// -- What the play segment knows

// All at once, from what is there now. Without tables the segment is silent.
void SXWaveSegment::syncPlaySegment() {
    if (!isPlayable())
        return;
    _playSegment->change([this](SXPlaySegment& segment) {
        segment.soundFile = _sourceWave->getSoundFile();
        segment.sampleRate = _sourceWave->getSampleRate();
        // Times become sample positions: an offset of 2 s at 44100 Hz is sample 88200.
        segment.fileStartSample = segment.sampleRate * _timeOffsetToSourceWave;
        segment.sampleCount = segment.sampleRate * _duration;
        segment.isStereo = _sourceWave->isStereo();
        segment.limitsOutput = !_sourceWave->isClipped();

        segment.activeStart = _playStartTime;
        segment.activeEnd = _playEndTime;
        // Twice the margin: a start at 10 s with a margin of 0.01 s is faded in by 10.02 s. With a
        // margin of 0 the fade has no length.
        segment.fadeInEnd = _playStartTime + 2 * _startMargin;
        segment.fadeOutStart = _playEndTime - 2 * _endMargin;
        segment.rate = _playRate;

        segment.timeMapCount = _frameCount;
        segment.timeMapRate = _framesPerSecond;
        segment.timeMap = _playToSourceTimeTable->share<double>();
        segment.segmentTableA = _amplitudeTable->share<float>();
        // The same flag picks the play mode below, so the table and the mode have to be changed
        // together.
        segment.segmentTableB = (_playsAssignedPitches ? _assignedFrequencyTable : _frequencyTable)->share<float>();
        segment.segmentTableC = _formantPeriodTable->share<float>();
        segment.segmentTableE = _onsetBinTable->share<uint8_t>();
        segment.timeList = _noteAnchorTable->share<double>();
        // The source curves belong to the whole sound, while the segment's own tables start at its
        // first frame.
        segment.curveOffset = _firstFrame;
        segment.sourceCurveA = _sourceWave->getPeriodTable();
        segment.sourceCurveB = _sourceWave->getPeriodCheckTable();
        segment.sourceCurveC = _sourceWave->getPitchWeightTable();

        segment.playMode = _playsAssignedPitches ? assignedPitchesPlayMode : _playAlgorithm->getPlayMode();
        segment.formantCorrection = _playAlgorithm->_formantCorrection;
        segment.periodMultiple = _playAlgorithm->_periodMultiple;
        segment.melodyValues = _melody ? _melody->getPlayValues() : nullptr;
        segment.isEnabled = true;
    });
}

bool SXWaveSegment::isPlayable() const {
    // The anchor table is asked last and without a null check, so it has to exist once the tables
    // are ready. calcNoteAnchorTables validates it when its rows are complete.
    return _tablesReady && _sourceWave && !_notes.isEmpty() && _noteAnchorTable->isValid();
}

void SXWaveSegment::_markAsChanged() {
    syncPlaySegment();
    registerUndo<&SXWaveSegment::changeNothing>(); // so that the document counts as edited
}

// -- Play parameters

void SXWaveSegment::applyPlayAlgorithm(SXPlayAlgorithmParams* params) {
    // What is set is a copy, so the caller's params stay apart from the segment; the algorithm in
    // use so far goes into it and has to be read before it is replaced.
    _setPlayAlgorithm(params->copyFilledFrom(_playAlgorithm));
}

void SXWaveSegment::setPlaysAssignedPitches(bool playsAssignedPitches) {
    if (playsAssignedPitches)
        calcAssignedFrequencyTable();
    // Stays off if the calculation has left no table, so the play segment goes on with
    // _frequencyTable. The sync has to follow, as it reads this flag.
    _playsAssignedPitches = playsAssignedPitches && _assignedFrequencyTable;
    syncPlaySegment();
}

float SXWaveSegment::getTransientWeight() const {
    if (_playAlgorithm->_playbackMode == 1 || _playAlgorithm->_timeMode == 1)
        return 0;
    // Rises in a straight line from 0 at 0.2 to 1 at 0.5: a value of 0.35 gives 0.5.
    return std::clamp((_playAlgorithm->_attackValue - 0.2f) / 0.3f, 0.0f, 1.0f);
}

// -- Separations

// Only melodic sounds are separated into notes where the detection says so.
ZKList* SXWaveSegment::getSeparations() const {
    // Needs a source wave, which is not checked here. The range queries below come through this
    // too, so they follow the detection mode at the time of the call.
    const bool isMelodic =
        _sourceWave->getDetectSoundfileParameters()->getNoteSeparationMode() == SXDetectSoundfileParameters::Melodic;
    return isMelodic ? _sourceWave->getNoteSeparations() : _sourceWave->getOnsets();
}

ZKList* SXWaveSegment::getSeparationsInTimeRange(double start, double end) {
    return SXSourceWave::getPosValuesInTimeRange(getSeparations(), start, end);
}

ZKList* SXWaveSegment::getSeparationsInSecondTimeRange(double start, double end) {
    return SXSourceWave::getPosValuesInSecondTimeRange(getSeparations(), start, end);
}
