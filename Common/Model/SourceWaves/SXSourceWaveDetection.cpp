/*
 * Analyses a sound file and keeps the wave consistent while it does so. detect opens the file,
 * empties the wave, lets analyse do the work and storeAnalysis save it, between a notification for
 * the start and one for the finish. analyse reads the signal into tables and separations first,
 * then makes the notes, then finds the key from the notes. changeMaterialMode repeats only the
 * part from the notes on. When a run fails, detect goes back to the former file, and detectAgain
 * also brings back the former analysis.
 */
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Detection/SXDetection.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Signal/SXStatistics.h"
#include "Common/Model/SourceWaves/SXDetectionMemory.h"
#include "Common/Model/SourceWaves/SXKeptAnalysis.h"
#include "Common/Model/SourceWaves/SXNoteBuilder.h"
#include "Common/Model/SourceWaves/SXSoundChecksum.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>
#include <tuple>

// A sound file is analysed: its signal, its notes, its tempo and its key.

namespace {

// No and Yes have the values of false and true, so a setting that has been decided can be tested
// like a bool.
enum Automatic : int8_t { No, Yes, Decide };

SXDetectSoundfileParameters::NoteSeparationMode chooseSeparationMode(bool isMelodic, bool isPercussive) {
    // Melodic wins if both are true, and Polyphonic is what remains if neither is.
    return isMelodic      ? SXDetectSoundfileParameters::Melodic
           : isPercussive ? SXDetectSoundfileParameters::Percussive
                          : SXDetectSoundfileParameters::Polyphonic;
}

void post(ZKString* name, SXSourceWave* sourceWave, ZKObject* userInfo = nullptr) {
    ZKNotificationCenter::getDefaultCenter()->postNotification(name, sourceWave, userInfo, ZKPostNow);
}

void postProgress(SXSourceWave* sourceWave, float progress) {
    const ZKRef<ZKDictionary> userInfo = ZKNew<ZKDictionary>();
    userInfo->setObjectForKey(ZKNumber::createWithFloat(progress), "progress"_zk);
    post("ZKCodingProgressNotification"_zk, sourceWave, userInfo);
}

std::shared_ptr<std::vector<float>> makeTable(std::vector<float>&& values, int32_t frameCount) {
    // All tables need one entry more than there are frames, whatever length the detection
    // delivers. For 1000 frames, 999 values get their last one twice more, longer results are cut,
    // and an empty one becomes zeros.
    values.resize(static_cast<size_t>(frameCount) + 1, values.empty() ? 0 : values.back());
    return std::make_shared<std::vector<float>>(std::move(values));
}

} // namespace

// -- The whole run

SXSourceWave* SXSourceWave::detect(ZKFilePath* path, SXSourceWave* sourceWave, ZKString* fileArchiveIdentifier,
                                   SXDetectSoundfileParameters* parameters) {
    // It may have been written anew since it was opened.
    const ZKRef<ZKSoundFile> formerFile = sourceWave->_soundFile;
    ZKRef<ZKSoundFile> soundFile = openSoundFileAtPath(path);
    if (!soundFile)
        soundFile = formerFile;
    if (!soundFile) {
        ZKLog("Sound File reading failed!");
        return nullptr;
    }
    // Stands before the first change to the wave, so an exception from here leaves the wave as it
    // was, and no start is announced that has no finish.
    SXRequireMemoryForDetection(soundFile);
    // The tuple holds references to the members. Converted to the type below it becomes a copy of
    // their values, and assigning to it in the handler writes those values back.
    const auto getFindings = [sourceWave] {
        return std::tie(sourceWave->_soundChecksum, sourceWave->_soundContent, sourceWave->_isClipCheckDone,
                        sourceWave->_isClipped);
    };
    const std::tuple<uint32_t, SXSoundContent, bool, bool> formerFindings = getFindings();
    sourceWave->_soundFile = soundFile;
    // This also sets the parameters back to the automatic preset, which is why the caller's
    // parameters are taken only afterwards. Null leaves the choices to the detection.
    sourceWave->resetAnalysis();

    post("ZKSourceWaveWillStartDetectionNotification"_zk, sourceWave);
    bool isStored = false;
    try {
        sourceWave->_soundFilePath = path;
        sourceWave->_fileArchiveIdentifier = fileArchiveIdentifier;
        if (parameters)
            sourceWave->_detectSoundfileParameters->takeValuesFromParameters(parameters);
        sourceWave->analyse();
        isStored = sourceWave->storeAnalysis();
    } catch (...) {
        // After a run that succeeds, storeAnalysis clears this flag. When something is thrown,
        // nobody else here does.
        sourceWave->_isDetecting = false;
        if (formerFile) {
            sourceWave->_soundFile = formerFile;
            // Reads the checksums again and clears the clip check, so the former findings have to
            // be put back after it and not before.
            sourceWave->takePropertiesOfSoundFile();
            getFindings() = formerFindings; // it may not be there to be read
        }
        // Observers get their finish for every start, even when the run fails, and before the
        // exception leaves.
        post("ZKSourceWaveDidFinishDetectionNotification"_zk, sourceWave);
        SXRethrowFromDetection(path);
    }
    post("ZKSourceWaveDidFinishDetectionNotification"_zk, sourceWave);
    // Null does not mean that the wave is empty. The analysis is in it, but its file could not be
    // written.
    return isStored ? sourceWave : nullptr;
}

void SXSourceWave::detectAgain(SXDetectSoundfileParameters* parameters) {
    const ZKRef<SXKeptAnalysis> former = ZKNew<SXKeptAnalysis>(this);
    // resetAnalysis drops the wave's reference to this segment. Holding it here keeps it alive for
    // the way back.
    const ZKRef<SXWaveSegment> correctedSegment = _editedWaveSegment;
    try {
        detect(_soundFilePath, this, _fileArchiveIdentifier, parameters);
    } catch (...) {
        _editedWaveSegment = correctedSegment;
        takeBackChanges(*former);
        throw;
    }
    noteChange(nullptr);
    if (!isOnlyTried())
        refreshSavedPitchValues(); // nobody can go back to the analysis of a sound that is gone
}

void SXSourceWave::analyse() {
    // Has to be asked before the properties are taken, because those replace the checksums that
    // tell one sound from another.
    const SXSoundOfNotes former = getKnownSound();
    takePropertiesOfSoundFile();
    _isDetected = true;
    // Stays set until storeAnalysis or the handler in detect clears it, not until the end of this
    // method.
    _isDetecting = true;
    runDetectionCore();
    // Who wants to take it back keeps the whole analysis.
    ZKWorkWithoutUndo(getUndoManager(), [&] {
        // Each step needs the one before: the size of the spectrum depends on the lengths of the
        // notes, and the key is found from the notes.
        separateNotes();
        adaptFourierSizeToNotes();
        fitToneScale();
    });
    postProgress(this, 0.97f);
    letSegmentsFollowPitch();
    // The file may hold another sound than before. The segments then remember which sound their
    // present notes came from.
    if (!former.mayBe(getSoundIdentity()))
        for (SXWaveSegment* segment : _waveSegments)
            segment->keepSoundOfNotes(former);
    _analysisVersion = currentVersion;
    // Who knows the sound by one of them has other notes.
    _formerSampleCounts.clear();
    _formerSoundsOfNotes.clear();
}

/// Writes the analysis file, unless none is wanted yet, and lets the wave join the pool. That keeps an analysis which
/// cannot lie beside its sound: the disk may be read-only, or the name too long.
bool SXSourceWave::storeAnalysis() {
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    // A wave that is only tried needs no file, so it counts as stored and joins the pool without
    // one.
    const bool isFinal = !isOnlyTried();
    const bool needsFile = isFinal && _shouldWriteSXDFile;
    const bool canBeStored = !needsFile || pool->canWriteSXDFile(this);
    // Noted for a final analysis even if no file is written now.
    _needsSXDWrite = _needsSXDWrite || isFinal;
    if (needsFile && canBeStored)
        pool->writeSXDFile(this);
    _isDetecting = false; // what is written later may have been corrected
    if (canBeStored)
        pool->addSourceWave(this);
    return canBeStored;
}

void SXSourceWave::takePropertiesOfSoundFile() {
    // What was found in former samples must not stand for new ones. runDetectionCore looks for
    // clipping only while this is false.
    _isClipCheckDone = false;
    takeChecksumsOfSound();
    _sampleRate = _soundFile->getSampleRate();
    _sampleCount = _soundFile->getSampleCount();
    _duration = _soundFile->getDuration();
    _frameRate = analysisFrameRate;
    // Cut, not rounded: 10.006 seconds at 100 frames a second are 1000 frames. Duration and frame
    // rate must be set by now, and the tables are sized by the result.
    _frameCount = ZKTruncate(_duration * _frameRate);
    allocateFrameTables();
}

/// Short chords need a shorter spectrum, or their attacks are smeared.
void SXSourceWave::adaptFourierSizeToNotes() {
    constexpr float shortNote = 0.22f; // seconds
    // One or two notes are left as they are, and so is any material but the polyphonic.
    if (_notes->getCount() <= 2 ||
        _detectSoundfileParameters->getNoteSeparationMode() != SXDetectSoundfileParameters::Polyphonic)
        return;
    std::vector<float> durations;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(_notes))
        durations.push_back(static_cast<float>(note->getDurationInSourceWave()));
    // Lengths of 0.1, 0.2 and 0.5 seconds have a median of 0.2, so the size falls from the 4096 of
    // setTransientsOfPlayAlgorithm to 2048. One long note among short ones does not prevent it.
    if (calcMedian(durations) < shortNote)
        _playAlgorithmParams->_fourierSize = 2048;
}

void SXSourceWave::fitToneScale() {
    constexpr float threshold = 20; // cents
    // Sounds without tonal notes keep the scale they have.
    if (!hasTonalNotes())
        return;
    // The scale must have the detected key before the notes are assigned, as they are fitted to
    // it.
    _toneScale->takeValuesFromToneScale(detectKey(_notes, nullptr));
    assignNotes(_notes, _toneScale, nullptr, threshold);
    _toneScale->_setDefinitionState(ZTToneScaleIsDetected);
}

void SXSourceWave::updateWaveSegmentTables(SXMelody* melody, bool keepsSharedEdits) {
    const ZKRef<SXWaveSegment> edited = _editedWaveSegment;
    // The edited segment takes its notes first and by another method, so the loop leaves it out.
    // Without a melody it is the only one to be updated.
    if (edited)
        edited->takeNotesFromDetectedSourceWave(false, false);
    // The walk goes over a list of its own, so segments may join or leave the wave meanwhile.
    const ZKRef<ZKList> segments = ZKList::createWithList(_waveSegments);
    for (SXWaveSegment* segment : ZKEach<SXWaveSegment>(segments))
        if (melody && segment->getMelody() == melody && segment != edited)
            segment->takeNotesOfNewDetection(false, keepsSharedEdits);
}

// -- The signal

namespace {

/// None where the lowest pitch is left to the detection. Whoever has typed them the wrong way round means what lies
/// between them, too.
std::optional<SXPitchLimits> getPitchLimits(const SXDetectSoundfileParameters& parameters) {
    constexpr double highestPitch = 20000;
    const double low = parameters.getLowPitchLimit();
    const double high = parameters.getHighPitchLimit();
    // -1 stands for a limit that was not given. Without a low limit the high one is ignored. 500
    // and 80 give the range from 80 to 500, and 80 without a high limit gives 80 to 20000.
    if (low == -1)
        return std::nullopt;
    return high == -1 ? SXPitchLimits{low, highestPitch} : SXPitchLimits{std::min(low, high), std::max(low, high)};
}

} // namespace

void SXSourceWave::runDetectionCore() {
    const SXDetectSoundfileParameters& parameters = *_detectSoundfileParameters;
    // Reading the samples fills the first twentieth of the progress. The detection then reports
    // its own values.
    std::vector<float> samples = readMonoSamples([this](float progress) { postProgress(this, 0.05f * progress); });
    if (!_isClipCheckDone) {
        const auto isBeyondFullScale = [](float sample) { return sample > 1 || sample < -1; };
        // A sample of exactly 1 or -1 does not count as clipped. This has to be done before the
        // samples are moved into the detection, as they are gone from here afterwards.
        _isClipped = needsClipCheck() && std::any_of(samples.begin(), samples.end(), isBeyondFullScale);
        _isClipCheckDone = true;
    }

    SXDetection detection(std::move(samples), _sampleRate, getPitchLimits(parameters),
                          [this](float progress) { postProgress(this, progress); });
    SXDetectionResult result = detection.run();

    _periodTable = makeTable(std::move(result.periods), _frameCount);
    _pitchTable = makeTable(std::move(result.pitches), _frameCount);
    _pitchWeightTable = makeTable(std::move(result.pitchWeights), _frameCount);
    // This table receives the peak envelope of the detection, whatever its name suggests.
    _periodCheckTable = makeTable(std::move(result.peakEnvelope), _frameCount);
    _energyTable = makeTable(std::move(result.levels), _frameCount);
    // The levels are measured now, so getLevelCurve need not read the sound again.
    _hasEnergyTable = true;
    _noteSeparations = makeListOfSeparations(result.separations);
    _onsets = makeListOfSeparations(result.onsets);
    _separationStrength = result.separationStrength;
    _energyReference = result.energyReference;
    _mainPitch = result.mainPitch;
    _materialMeasures = result.materialMeasures;
    _phaseMeasure = result.phaseMeasure;
    _isPercussive = result.isPercussive;
    _isPolyphonic = result.isPolyphonic;
    // Comes last because it goes by the percussive and polyphonic flags that were set just above.
    resolveAutomaticParameters();
}

/// Puts in what was left to the detection, and chooses how the sound is played.
void SXSourceWave::resolveAutomaticParameters() {
    // Only settings that were left open are filled in, those that somebody chose stay. A
    // polyphonic sound with everything open gets event based playing, notes without tonal meaning,
    // the Polyphonic mode, and a spectrum of 4096 with an attack of 0.5.
    SXDetectSoundfileParameters& parameters = *_detectSoundfileParameters;
    const bool isMelodic = !_isPercussive && !_isPolyphonic;
    if (parameters.wantsEventBasedPlayAlgorithm() == Decide)
        parameters.setWantsEventBasedPlayAlgorithm(isMelodic ? No : Yes);
    if (parameters.notesHaveTonalMeaning() == Decide)
        parameters.setNotesHaveTonalMeaning(isMelodic ? Yes : No);
    if (parameters.shouldAdaptPitchTransition() == Decide)
        parameters.setShouldAdaptPitchTransition(isMelodic ? Yes : No);
    if (parameters.getNoteSeparationMode() == SXDetectSoundfileParameters::Automatic)
        parameters.setNoteSeparationMode(chooseSeparationMode(isMelodic, _isPercussive));
    // -1 marks a limit as undecided. It must not remain, because getSilenceCurve multiplies the
    // silence limit by the reference and would get a negative threshold.
    if (parameters.getSeparationPeakLimit() == -1)
        parameters.setSeparationPeakLimit(1);
    if (parameters.getSilenceNoteLimit() == -1)
        parameters.setSilenceNoteLimit(0.02f);

    // The algorithm follows the setting, but its transients follow the material that was found. A
    // melodic sound that is set to event based playing therefore keeps the values of
    // createPercussive.
    _playAlgorithmParams = parameters.wantsEventBasedPlayAlgorithm() ? SXPlayAlgorithmParams::createPercussive()
                                                                     : SXPlayAlgorithmParams::create();
    if (!isMelodic)
        setTransientsOfPlayAlgorithm(_isPercussive);
}

void SXSourceWave::setTransientsOfPlayAlgorithm(bool isPercussive) {
    _playAlgorithmParams->_fourierSize = isPercussive ? 2048 : 4096;
    _playAlgorithmParams->_attackValue = isPercussive ? 1 : 0.5f;
}

void SXSourceWave::buildNotesFromSeparations() { SXNoteBuilder(this).buildNotes(_notes); }

// -- Another material

void SXSourceWave::changeMaterialMode(int32_t mode, SXMelody* melody) {
    // Must come before the change, as it is the former analysis that undo has to bring back.
    registerAnalysisUndo(); // of the whole: the tone scale needs no steps of its own
    ZKWorkWithoutUndo(getUndoManager(), [&] { analyseAsMaterial(mode); });
    // The segments follow only now, when the wave has its new notes.
    updateWaveSegmentTables(melody);
    if (!isOnlyTried())
        SXSourceWavePool::getSharedPool()->writeEditedSXDFile(this);
}

void SXSourceWave::analyseAsMaterial(int32_t mode) {
    // 0 is melodic and 1 percussive. Any other number is taken as polyphonic.
    const bool isMelodic = mode == 0;
    const bool isPercussive = mode == 1;
    _detectSoundfileParameters->setNoteSeparationMode(chooseSeparationMode(isMelodic, isPercussive));
    _detectSoundfileParameters->setNotesHaveTonalMeaning(isMelodic);
    _detectSoundfileParameters->setShouldAdaptPitchTransition(isMelodic);
    _playAlgorithmParams = isMelodic ? SXPlayAlgorithmParams::create() : SXPlayAlgorithmParams::createPercussive();
    if (!isMelodic)
        setTransientsOfPlayAlgorithm(isPercussive);

    // The signal is not analysed again: the tables and separations of the last detection stay, and
    // only the notes and what depends on them are made anew.
    separateNotes();
    adaptFourierSizeToNotes();
    if (hasTonalNotes()) {
        assignNotes(_notes, ZTToneScale::getDefaultToneScale(), nullptr, 0);
        fitToneScale();
    } else {
        // A key found for the former material would mean nothing for these notes, so the scale
        // goes back to twelve steps and counts as detected.
        _toneScale->setNotesPerOctave(12);
        _toneScale->_setDefinitionState(ZTToneScaleIsDetected);
    }
    _toneScale->didChangeWithKind(ZTToneScale::toneScaleDidChangeKind());
}

// -- Empty analyses

void SXSourceWave::resetAnalysis() {
    releaseAnalysisData();
    // The lists are emptied, not replaced. Whoever wants to keep the former contents needs a list
    // of his own.
    _noteSeparations->removeAllObjects();
    _onsets->removeAllObjects();
    _notes->removeAllObjects();
    ZKWorkWithoutUndo(getUndoManager(), [this] { _toneScale->setNotesPerOctave(12); });
    _timeTrack->takeBarPositionsFrom(SXTimeTrack::getDefaultTimeTrack());
    _detectSoundfileParameters->setAutomaticPreset();
    _playAlgorithmParams = SXPlayAlgorithmParams::createPlain();
    _editedWaveSegment = nullptr;
    _hasEnergyTable = false;
}

void SXSourceWave::allocateFrameTables() {
    // One more than the frame count, because getFrameForTime may return the count itself as a
    // frame.
    const auto count = static_cast<size_t>(_frameCount) + 1;
    for (Table* table : {&_periodTable, &_pitchTable, &_periodCheckTable, &_energyTable, &_pitchWeightTable})
        *table = std::make_shared<std::vector<float>>(count);
}

/// Who plays the sound keeps the tables that it has.
void SXSourceWave::releaseAnalysisData() {
    // The derived table is in this list but not in that of allocateFrameTables: it has to stay
    // null, as that is what makes getVibratoCurve compute it anew.
    for (Table* table :
         {&_periodTable, &_pitchTable, &_periodCheckTable, &_energyTable, &_pitchWeightTable, &_derivedFrameTable})
        *table = nullptr;
    _storedTables = nullptr;
    // An empty mask is the sign for getSilenceCurve to look for silent regions again.
    _frameMask.clear();
}
