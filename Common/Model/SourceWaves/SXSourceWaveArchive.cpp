/*
 * Writes the analysis of a wave to an archive and reads it back, whatever version wrote it. Values
 * carry no names, so they are told apart by their order alone: encodeWithCoder writes one fixed
 * sequence, and initWithCoder walks the same sequence with branches for what earlier versions had
 * more or less of. The frame tables are only put aside in _storedTables while reading.
 * awakeFromCoder then hands over to completeDecoding, which holds them against the sound before
 * they become tables.
 */
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/SourceWaves/SXFrameTables.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

// The archive of an analysis. Tables travel as data of floats.

namespace {

/// What every archive has an object for. One that lacks it leaves the object that a new wave has.
template <class T>
void decodeInto(ZKRef<T>& member, ZKCoder* coder) {
    if (T* object = coder->decodeObjectOfKind<T>())
        member = object;
}
template <class T>
void decodeInto(ZKListOf<T>& member, ZKCoder* coder) {
    member = coder->decodeObjectOfKind<ZKList>();
}

/// Earlier versions stored objects that are of no use any more.
void skipObjects(ZKCoder* coder, int32_t count) {
    // Decoding is what moves the coder on. Without it the next read would begin at an object that
    // nobody wants.
    for (int32_t index = 0; index < count; ++index)
        coder->decodeObject();
}

} // namespace

void SXSourceWave::encodeWithCoder(ZKCoder* coder) {
    // The reader asks for this number before anything else, because each of its branches depends
    // on it.
    coder->setVersionForClassname("SXSourceWave"_zk, currentVersion);
    coder->encodeInt(_sampleCount);
    coder->encodeDouble(_sampleRate);
    coder->encodeDouble(_duration);
    coder->encodeDouble(_frameRate);
    coder->encodeInt(_frameCount);
    coder->encodeBool(_isDetected);
    // The pitch table is not written, since computePitchTable derives it from the periods and the
    // sample rate.
    coder->encodeObject(SXCreateDataOfTable(_periodTable));
    coder->encodeObject(SXCreateDataOfTable(_periodCheckTable));
    coder->encodeObject(SXCreateDataOfTable(_pitchWeightTable));
    coder->encodeObject(_notes);
    coder->encodeObject(_toneScale);
    coder->encodeObject(_timeTrack);
    coder->encodeObject(_detectSoundfileParameters);
    coder->encodeObject(_playAlgorithmParams);
    coder->encodeBool(_isClipped);
    coder->encodeBool(_isClipCheckDone);
    coder->encodeFloat(_formantFollowUp);
    coder->encodeFloat(_formantFollowDown);
    coder->encodeBool(_forbidsPitchCorrection);
    coder->encodeObject(_noteSeparations);
    coder->encodeObject(_onsets);
    coder->encodeBool(_isPercussive);
    coder->encodeFloat(_mainPitch);
    // The number of measures is not written, so the size of _materialMeasures is part of the
    // format.
    for (const float measure : _materialMeasures)
        coder->encodeFloat(measure);
    coder->encodeFloat(_separationStrength);
    coder->encodeFloat(_energyReference);
    coder->encodeObject(SXCreateDataOfTable(_energyTable));
    coder->encodeBool(_hasEnergyTable);
    coder->encodeFloat(_phaseMeasure);
    coder->encodeBool(_isPolyphonic);
    // Whoever adds a value needs a higher currentVersion and a branch in initWithCoder at the same
    // place of the sequence.
    coder->encodeInt(_saveCount);
}

void SXSourceWave::initWithCoder(ZKCoder* coder) {
    const int32_t version = coder->getVersionForClassname("SXSourceWave"_zk);
    _analysisVersion = version;
    _isAnalysisCurrent = version >= 17;
    _storedTables = std::make_shared<StoredTables>();

    // Later archives name no sound file. The path is then null, and findSoundFile goes by the path
    // that is being read.
    _soundFilePath = version < 8 ? coder->decodeObjectOfKind<ZKFilePath>() : nullptr;
    _sampleCount = coder->decodeInt();
    // Read only to get past it.
    if (version < 5)
        coder->decodeInt();
    if (version >= 2) {
        _sampleRate = coder->decodeDouble();
        _duration = coder->decodeDouble();
        _frameRate = coder->decodeDouble();
    } else {
        // The first version stored no rates. The sample rate has to be set before the duration is
        // divided by it: 441000 samples make 10 seconds.
        _sampleRate = 44100;
        _duration = _sampleCount / _sampleRate;
        _frameRate = analysisFrameRate;
        coder->decodeFloat();
    }
    _frameCount = coder->decodeInt();
    _isDetected = coder->decodeBool();
    // Versions 10 and 11 stored the flag, for all others it follows from whether the sound was
    // analysed. It matters below version 12 only, where decodeParametersFromFlags takes it.
    const bool needsChecking = version >= 10 && version < 12 ? coder->decodeBool() : !_isDetected;

    // Nothing is known yet of the lengths of these data. hasSoundTables checks them before
    // takeStoredTables reads a frame.
    _storedTables->periods = coder->decodeObjectOfKind<ZKData>();
    _storedTables->periodChecks = coder->decodeObjectOfKind<ZKData>();
    _storedTables->pitchWeights = coder->decodeObjectOfKind<ZKData>();
    // Both of these tell which frames have a pitch. takeStoredTables turns them into the signs of
    // the weights.
    if (version < 22)
        _storedTables->voicing = coder->decodeObjectOfKind<ZKData>();
    if (version < 19) {
        _storedTables->voicedFlags = coder->decodeObjectOfKind<ZKData>();
        skipObjects(coder, 2);
    }
    decodeInto(_notes, coder);
    decodeInto(_toneScale, coder);
    if (version >= 4)
        decodeInto(_timeTrack, coder);

    // Version 3 stores this flag too, but the call below takes its notes as tonal whatever it
    // says.
    const bool isTonal = version > 2 && version < 12 ? coder->decodeBool() : true;
    // The ranges from here on overlap. An archive of version 13, for example, has two objects to
    // skip, one more, a bool, then the parameters and one last object to skip.
    if (version > 2 && version < 24)
        skipObjects(coder, 2);
    if (version >= 9 && version <= 22)
        skipObjects(coder, 1);
    if (version >= 7 && version <= 13)
        coder->decodeBool();
    if (version >= 12)
        decodeInto(_detectSoundfileParameters, coder);
    else
        decodeParametersFromFlags(version < 4 || isTonal, needsChecking);
    if (version >= 13 && version <= 21)
        skipObjects(coder, 1);
    if (version >= 16)
        decodeInto(_playAlgorithmParams, coder);

    if (version >= 18) {
        _isClipped = coder->decodeBool();
        _isClipCheckDone = coder->decodeBool();
    }
    // Version 20 knew one value for both directions. From 21 on a second one follows, which
    // replaces the value for down.
    if (version >= 20)
        _formantFollowUp = _formantFollowDown = coder->decodeFloat();
    if (version >= 21)
        _formantFollowDown = coder->decodeFloat();
    if (version >= 25)
        _forbidsPitchCorrection = coder->decodeBool();
    if (version >= 22)
        decodeInto(_noteSeparations, coder);
    // Earlier archives have no main pitch. completeDecoding fills it in from the mean of the pitch
    // table.
    if (version >= 24) {
        decodeInto(_onsets, coder);
        _isPercussive = coder->decodeBool();
        _mainPitch = coder->decodeFloat();
        for (float& measure : _materialMeasures)
            measure = coder->decodeFloat();
        _separationStrength = coder->decodeFloat();
        _energyReference = coder->decodeFloat();
    }
    // Earlier archives leave the energies null, which hasSoundTables accepts.
    if (version >= 26) {
        _storedTables->energies = coder->decodeObjectOfKind<ZKData>();
        _hasEnergyTable = coder->decodeBool();
        _phaseMeasure = coder->decodeFloat();
        _isPolyphonic = coder->decodeBool();
    }
    if (version >= 27)
        _saveCount = coder->decodeInt();
    // Analyses as old as this are marked to be written again.
    _needsSXDWrite = version < 6;
}

/// Early versions told no more than this of how a sound was analysed.
void SXSourceWave::decodeParametersFromFlags(bool notesHaveTonalMeaning, bool needsChecking) {
    // Fills the parameters that the wave already has. Tonal notes become Melodic with a
    // sensitivity of 0.4, others Percussive with 1.0 and the event based algorithm. The peak limit
    // is set to 1 and not left at -1, which resolveAutomaticParameters reads as undecided.
    SXDetectSoundfileParameters* parameters = _detectSoundfileParameters;
    parameters->setNotesHaveTonalMeaning(notesHaveTonalMeaning);
    parameters->setWantsEventBasedPlayAlgorithm(!notesHaveTonalMeaning);
    parameters->setSeparationPeakLimit(1.0f);
    parameters->setNoteSeparationMode(notesHaveTonalMeaning ? SXDetectSoundfileParameters::Melodic
                                                            : SXDetectSoundfileParameters::Percussive);
    parameters->setPitchDetectionSensitivity(notesHaveTonalMeaning ? 0.4f : 1.0f);
    parameters->setNeedsChecking(needsChecking);
}

// The coder goes along so that a missing or unfit sound file can be reported as the reason of the
// failure.
void SXSourceWave::awakeFromCoder(ZKCoder* coder) { completeDecoding(coder); }
