/*
 * Builds the analysis of a rendered sound from the melody it was rendered from, instead of
 * detecting it. prepareEmptyAnalysis has to come first, as it allocates the frame tables that
 * takeRecordedPitch fills with the recorded periods and weights. takeAnalysisFromRenderedMelody
 * then opens the sound file, completes the tables, and takes over parameters, separations and
 * notes by way of SXRenderedAnalysis.
 */
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Detection/SXParameters.h"
#include "Common/Model/Detection/SXPeakEnvelope.h"
#include "Common/Model/Detection/SXSeparations.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyTrack.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Playing/SXPitchRecorder.h"
#include "Common/Model/SourceWaves/SXRenderedAnalysis.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>

// A sound that was rendered from a melody needs no detection.

SXSourceWave* SXSourceWave::prepareEmptyAnalysis(double duration) {
    _duration = duration;
    _frameRate = analysisFrameRate;
    // A part of a frame at the end is cut off: at a rate of 100, 2.345 seconds would give 234
    // frames. The count is set before the tables are allocated.
    _frameCount = ZKTruncate(_duration * _frameRate);
    allocateFrameTables();
    return this;
}

void SXSourceWave::takeRecordedPitch(const SXPitchRecorder& recorder) {
    const auto take = [](std::vector<float>& table, const std::vector<float>& recorded) {
        // Recording and table may differ in length, so the shorter one limits the copy. With 990
        // recorded values for 1000 frames the last ten stay as they were.
        std::copy_n(recorded.begin(), std::min(recorded.size(), table.size()), table.begin());
    };
    take(*_periodTable, recorder.getPeriods());
    take(*_pitchWeightTable, recorder.getPitchWeights());
}

bool SXSourceWave::takeAnalysisFromRenderedMelody(int32_t lastFrame, ZKFilePath* path, SXMelody* melody,
                                                  float pitchFactor, double startTime, double endTime,
                                                  double tempoFactor) {
    if (!path || !melody)
        return false;
    _soundFile = openSoundFileAtPath(path);
    if (!_soundFile)
        return false;
    _sampleRate = _soundFile->getSampleRate();
    _sampleCount = _soundFile->getSampleCount();
    _soundFilePath = path;
    _isDetected = true;
    _isRendered = true;
    // Comes before computePitchTable, so that the frames behind the rendered ones have their final
    // period and weight by then.
    fillUnrenderedFrames(std::min(lastFrame, _frameCount));
    const float meanPitch = computePitchTable();
    // Without a usable mean the main pitch stays as it was.
    if (meanPitch > 0)
        _mainPitch = meanPitch;

    ZTToneScale* toneScale = melody->getTrack() ? melody->getTrack()->getToneScale() : nullptr;
    _toneScale->takeValuesFromToneScale(toneScale ? toneScale : ZTToneScale::getDefaultToneScale());
    SXRenderedAnalysis analysis(this, melody, {startTime, endTime, tempoFactor, pitchFactor});
    // Has to be tested before findMainSegment, whose result is used without a test for null. The
    // sound and its tables are already set when this returns false.
    if (!analysis.hasNotes())
        return false;

    // The separation strength taken here and the onsets collected below both go into
    // measurePeakEnvelope, so these steps must come before it.
    takeMaterialFromSegment(analysis.findMainSegment());
    _detectSoundfileParameters->setNotesHaveTonalMeaning(melody->notesHaveTonalMeaning());
    analysis.collectSeparations(_noteSeparations, &SXSourceWave::copyNoteSeparationsInTimeRange);
    analysis.collectSeparations(_onsets, &SXSourceWave::copyOnsetsInTimeRange);
    measurePeakEnvelope();
    if (needsClipCheck())
        checkForClipping();

    analysis.makeNotes(_notes);
    analysis.makeTimeTrack(_timeTrack);
    analysis.placeNotes(_notes);
    const SXDetectSoundfileParameters& parameters = *_detectSoundfileParameters;
    // The handles go by the parameters that takeMaterialFromSegment has copied from the source,
    // and are set once the notes have their places.
    setNoteTimeHandles(parameters.getForwardHandleRatio(), parameters.getBackwardHandleRatio(),
                       parameters.getForwardHandleLimit(), parameters.getBackwardHandleLimit());
    analysis.placeClippedNotes(_notes);
    analysis.copyAssignments(_notes);
    return true;
}

/// What was not rendered has no pitch, and keeps the last period.
void SXSourceWave::fillUnrenderedFrames(int32_t lastFrame) {
    // If nothing was rendered there is no last period, and one of 100 Hz stands in: 441 samples at
    // a sample rate of 44100.
    const float period =
        lastFrame < 0 ? static_cast<float>(_sampleRate) / 100 : (*_periodTable)[static_cast<size_t>(lastFrame)];
    // With 9 as the last frame the filling starts at frame 10; with -1 it starts at 0 and covers
    // the whole table.
    const ptrdiff_t first = std::max(lastFrame + 1, 0);
    std::fill(_periodTable->begin() + first, _periodTable->end(), period);
    std::fill(_pitchWeightTable->begin() + first, _pitchWeightTable->end(), -SXParameters::leastPitchWeight);
}

void SXSourceWave::takeMaterialFromSegment(SXWaveSegment* segment) {
    constexpr int32_t processedPlayback = 2;
    const SXSourceWave& source = *segment->getSourceWave();
    // A copy, as the playback mode is changed next and the segment must keep its own.
    _playAlgorithmParams = segment->getPlayAlgorithm()->copy();
    _playAlgorithmParams->_playbackMode = processedPlayback;
    _detectSoundfileParameters->takeValuesFromParameters(source._detectSoundfileParameters);
    _isPercussive = source._isPercussive;
    _separationStrength = source._separationStrength;
    _energyReference = source._energyReference;
}

void SXSourceWave::measurePeakEnvelope() {
    // The threshold grows with the separation strength but doesn't fall below 0.7: a strength of 1
    // gives 0.7, one of 3 gives 0.9.
    const SXSeparations strong = selectStrongSeparations(
        getSeparationsOfList(_onsets), std::max(_separationStrength * 0.3f, 0.7f), 0, _duration, _duration);
    const std::vector<float> samples = readSamples(0, 0, _sampleCount);
    _periodCheckTable = std::make_shared<std::vector<float>>(
        computePeakEnvelope({samples, _sampleRate}, *_periodTable, strong, _frameRate));
    // The table now holds the peak envelope, so it must not be taken for one of energies.
    _hasEnergyTable = false;
}
