/*
 * Writes the values of a note to an archive and reads them back from the present version or an
 * earlier one. One template walks the fields in both directions, with a writer or a reader as its
 * stream, so that the two orders cannot drift apart. After reading, decode fills in what old
 * archives lack and then replaces musical values that cannot serve as divisors.
 */
#include "Common/Model/Melody/Notes/SXMelodyNoteValues.h"

#include "ZKFoundation/Archives/ZKCoder.h"

#include <cmath>

namespace {

/// Times in seconds, pitches in cents, and all the rest lie far below.
constexpr double greatestValue = 1e6;
/// By which the first versions counted times.
constexpr float oldSampleRate = 44100;

struct ValueWriter {
    void operator()(bool value) const { coder->encodeBool(value); }
    void operator()(int32_t value) const { coder->encodeInt(value); }
    void operator()(float value) const { coder->encodeFloat(value); }
    void operator()(double value) const { coder->encodeDouble(value); }
    // Needed so that the shared template compiles for writing. None of its skip branches applies
    // to version 30, the one that is written.
    template <class Value>
    void skip() const {}

    ZKCoder* coder;
};

struct ValueReader {
    void operator()(bool& value) const { value = coder->decodeBool(); }
    void operator()(int32_t& value) const { value = coder->decodeInt(); }
    void operator()(float& value) const { takeNumber(value, coder->decodeFloat()); }
    void operator()(double& value) const {
        takeNumber(value, version < 11 ? coder->decodeFloat() : coder->decodeDouble());
    }
    template <class Value>
    void skip() const {
        // Reads with the type of the dropped value, so that the coder moves past it and the next
        // field gets its own data.
        Value value{};
        (*this)(value);
    }

    template <class Value>
    void takeNumber(Value& value, Value read) const {
        // NaN and infinities fail this comparison too, and the field keeps what it had. Before
        // version 3 the bound is 4.41e10, because times were counted in samples: one minute is
        // 2,646,000, already more than 1e6.
        if (std::abs(read) <= (version < 3 ? greatestValue * oldSampleRate : greatestValue))
            value = read;
    }

    ZKCoder* coder;
    int32_t version;
};

} // namespace

/// The values in the order of their archive. Earlier versions lack some, and have others that are no longer used.
template <class Values, class Stream>
void SXMelodyNoteValues::code(Values& note, const Stream& stream, int32_t version) {
    // Only its position in this sequence identifies a value. A new field therefore needs a higher
    // archiveVersion and a check for it, and the existing lines must keep their order.
    stream(note._startInSourceWave);
    stream(note._endInSourceWave);
    if (version >= 16) {
        stream(note._forwardHandleLimit);
        stream(note._backwardHandleLimit);
    }
    if (version >= 17) {
        stream(note._forwardHandleRatio);
        stream(note._backwardHandleRatio);
    }

    stream(note._noteAssignedManually);
    stream(note._maximumEnergy);
    stream(note._averageEnergy);
    stream(note._averageQuality);
    stream(note._averageTonality);
    if (version < 27)
        stream.template skip<float>();
    stream(note._pitchHoldQuality);
    stream(note._pitchQuality);
    stream(note._assignCorrection);
    stream(note._pitchDetectCorrection);
    if (version < 24)
        stream.template skip<bool>();
    stream(note._origPitchCenterWasEditedManually);
    if (version >= 18)
        stream(note._beatAssignmentWasEditedManually);

    stream(note._origPitchCenter);
    stream(note._pitchOffset);
    stream(note._pitchCorrection);
    stream(note._amplitude);
    stream(note._formant);
    stream(note._pitchTransition);
    stream(note._ampTransition);
    stream(note._formantTransition);
    stream(note._noteCurveAlignRate);
    if (version >= 20)
        stream(note._noteCurveWideAlignRate);
    // Both bounds count: versions 19 to 28 have a float here, 18 and 29 have none.
    if (version >= 19 && version <= 28)
        stream.template skip<float>();
    if (version >= 13)
        stream(note._wantsPitchTransition);
    if (version < 3)
        stream.template skip<float>();
    // Archives from version 12 on lack these two, so encode does not write them and decode leaves
    // them as they are.
    if (version < 12) {
        stream(note._bestPitchPosition);
        stream(note._transitionIntegralScale);
    }
    stream(note._rhythmSeparationState);
    if (version >= 2)
        stream(note._isMuted);

    if (version >= 4) {
        stream(note._origScorePositionQuanta);
        stream(note._origScoreQuantaSourceWaveAnchor);
    }
    if (version == 4)
        stream.template skip<float>();
    if (version >= 5)
        stream(note._currentScorePositionQuanta);
    if (version >= 6) {
        stream(note._currentQuantaPositionInBar);
        stream(note._currentSignatureNum);
        stream(note._currentSignatureDenom);
    }
    if (version >= 5) {
        stream(note._origTempo);
        stream(note._quantizeRatio);
    }
    if (version >= 14)
        stream(note._offsetSetByQuantizeMaster);
    if (version >= 8) {
        stream(note._currentTempo);
        stream(note._currentScoreQuantaSourceWaveAnchor);
        stream(note._origQuantaPositionInBar);
        stream(note._origSignatureNum);
        stream(note._origSignatureDenom);
    }
    if (version >= 9 && version <= 14)
        stream.template skip<int32_t>();
    if (version >= 22)
        stream(note._unquantizedDistToQuantizedPosInQuarters);

    if (version >= 23)
        stream(note._maximumEnergyTime);
    if (version >= 24) {
        stream(note._isGroupedWithNextNote);
        stream(note._isNoteGroupMainNote);
    }
    if (version >= 25)
        stream(note._currentPitchDiffToAssignedPitch);
    if (version >= 26)
        stream(note._wantedTempoCompensation);
    if (version >= 28)
        stream(note._noteType);
    if (version >= 30)
        stream(note._origDisplayPitchCenter);
}

void SXMelodyNoteValues::encode(ZKCoder* coder) const { code(*this, ValueWriter{coder}, archiveVersion); }

void SXMelodyNoteValues::decode(ZKCoder* coder, int32_t version) {
    // Before version 28 the type was a single flag ahead of all other values, so it must be read
    // before the shared sequence starts.
    if (version < 28)
        _noteType = coder->decodeBool() ? Silence : Tonal;
    if (version < 7)
        coder->decodeBool();
    code(*this, ValueReader{coder, version}, version);
    completeOldValues(version);
    // Comes last, because the step before may have copied a tempo or signature that cannot be
    // divided by.
    mendMusicalTime();
}

void SXMelodyNoteValues::completeOldValues(int32_t version) {
    if (version < 3) {
        // Samples become seconds: 22050 turns into 0.5.
        _startInSourceWave /= oldSampleRate;
        _endInSourceWave /= oldSampleRate;
        _ampTransition /= oldSampleRate;
        _formantTransition /= oldSampleRate;
    }
    if (version < 5)
        _currentScorePositionQuanta = _origScorePositionQuanta;
    // The copies run both ways. Versions 6 and 7 hold tempo and anchor only as original values,
    // but bar position and signature only as current ones.
    if (version < 8) {
        _currentTempo = _origTempo;
        _currentScoreQuantaSourceWaveAnchor = _origScoreQuantaSourceWaveAnchor;
        _origQuantaPositionInBar = _currentQuantaPositionInBar;
        _origSignatureNum = _currentSignatureNum;
        _origSignatureDenom = _currentSignatureDenom;
    }
    // Must follow the division above, so that the start is already in seconds.
    if (version < 23)
        _maximumEnergyTime = _startInSourceWave;
}

/// Musical times are divided by these.
void SXMelodyNoteValues::mendMusicalTime() {
    const SXMelodyNoteValues usual;
    // The negated test catches NaN as well as zero and negative tempos.
    for (double* const tempo : {&_origTempo, &_currentTempo})
        if (!(*tempo > 0))
            *tempo = usual._origTempo;
    // All four numbers have the default 4, so one of them serves for numerators and denominators
    // alike: 3/0 becomes 3/4.
    for (int32_t* const number :
         {&_origSignatureNum, &_origSignatureDenom, &_currentSignatureNum, &_currentSignatureDenom})
        if (*number <= 0)
            *number = usual._origSignatureNum;
}
