#pragma once

#include "ZKFoundation/ZKForward.h"

#include <cstdint>

/// All that a note knows of itself and not of its place: what a copy takes along. SXMelodyNote says what the values
/// mean.
struct SXMelodyNoteValues {
    enum NoteType : int32_t {
        Tonal,
        Silence,
        Noise,
        Grace,
        UnpitchedPercussive,
        PitchedPercussive,
        SpeechSyllable,
        Trill,
        Slide
    };

    static constexpr float noDisplayPitchCenter = -12000;

    static constexpr int32_t archiveVersion = 30;
    void encode(ZKCoder* coder) const;
    /// Reads what any earlier version has written. A number that is none leaves the value as it is.
    void decode(ZKCoder* coder, int32_t version);

    double _startInSourceWave = 0;
    double _endInSourceWave = 0;
    double _maximumEnergyTime = 0;
    double _bestPitchPosition = 0;
    double _origScoreQuantaSourceWaveAnchor = 0;
    double _origTempo = 60;
    double _currentScoreQuantaSourceWaveAnchor = 0;
    double _currentTempo = 60;
    double _quantizeRatio = 0;
    double _offsetSetByQuantizeMaster = 0;
    double _unquantizedDistToQuantizedPosInQuarters = 0;
    double _wantedTempoCompensation = 1;

    // The limits are those of the detection, 0.2 and 0.1 s, on the diagonal of the two times.
    float _forwardHandleLimit = 0.28284f;
    float _backwardHandleLimit = 0.14142f;
    float _forwardHandleRatio = 0.3f;
    float _backwardHandleRatio = 0.2f;
    float _maximumEnergy = 1;
    float _averageEnergy = 0;
    float _averageQuality = 0;
    float _averageTonality = 1;
    float _pitchHoldQuality = 1;
    float _pitchQuality = 0;
    float _assignCorrection = 0;
    float _pitchDetectCorrection = 0;
    float _origPitchCenter = 4335;
    float _origDisplayPitchCenter = noDisplayPitchCenter;
    float _pitchOffset = 0;
    float _pitchCorrection = 0;
    float _currentPitchDiffToAssignedPitch = 0;
    float _amplitude = 1;
    float _formant = 1;
    float _pitchTransition = 1;
    float _ampTransition = 0.05f;
    float _formantTransition = 0.05f;
    float _noteCurveAlignRate = 1;
    float _noteCurveWideAlignRate = 0;
    float _transitionIntegralScale = 0;

    int32_t _noteType = Tonal;
    int32_t _rhythmSeparationState = 0;
    int32_t _origScorePositionQuanta = 0;
    int32_t _origQuantaPositionInBar = 0;
    int32_t _origSignatureNum = 4;
    int32_t _origSignatureDenom = 4;
    int32_t _currentScorePositionQuanta = 0;
    int32_t _currentQuantaPositionInBar = 0;
    int32_t _currentSignatureNum = 4;
    int32_t _currentSignatureDenom = 4;

    bool _noteAssignedManually = false;
    bool _origPitchCenterWasEditedManually = false;
    bool _beatAssignmentWasEditedManually = false;
    bool _wantsPitchTransition = true;
    bool _isMuted = false;
    bool _isGroupedWithNextNote = false;
    bool _isNoteGroupMainNote = false;

private:
    template <class Values, class Stream>
    static void code(Values& note, const Stream& stream, int32_t version);
    void completeOldValues(int32_t version);
    void mendMusicalTime();
};
