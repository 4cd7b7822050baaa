#pragma once

#include "ZKFoundation/Model/ZKModelObject.h"

/// How a stretch of sound is played: which play mode, and the numbers that the mode uses.
///
/// A set is never changed once a wave segment or a source wave plays with it: an edit makes another one. The set of an
/// edit may leave fields out (`isUnset`); the wave segment fills them from the set that it has.
class SXPlayAlgorithmParams : public ZKModelObject {
    ZK_OBJECT(SXPlayAlgorithmParams, ZKModelObject)
public:
    /// Resampling: what every new wave segment and source wave begins with.
    static SXPlayAlgorithmParams* createPlain();
    /// Resynthesis of melodic material.
    static SXPlayAlgorithmParams* create();
    /// Resynthesis of percussive material.
    static SXPlayAlgorithmParams* createPercussive();
    /// The sets that scripts and old melodies name by a number.
    static SXPlayAlgorithmParams* createWithAlgorithmIndex(int32_t index);

    SXPlayAlgorithmParams* copy();
    /// A copy in which the fields that this set leaves out are those of the other one.
    SXPlayAlgorithmParams* copyFilledFrom(const SXPlayAlgorithmParams* other);
    /// For an inspector that shows several sets as one.
    void leaveOutWhatDiffersFrom(const SXPlayAlgorithmParams* other);

    /// SXPlaySegment::PlayMode, or one of the numbers up to 11 that some sets name although nobody renders them.
    int32_t getPlayMode() const;

    static bool isUnset(int32_t value) { return value == 0; }
    static bool isUnset(float value) { return value < -50.0f; }

    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

    // All are left out in a new set.
    int32_t _playbackMode = 0;       ///< 1 plain, 2 processed
    int32_t _timeMode = 0;           ///< of processed playback: 1 percussive, 2 melodic
    int32_t _plainVariation = 0;     ///< of plain playback: 2 at the speed of the song, else at its own
    int32_t _algorithmVariation = 0; ///< of melodic playback: which of its modes
    int32_t _setByUser = 0;          ///< 2 when an edit chose the set
    float _formantCorrection = unsetFloat;
    int32_t _periodMultiple = 0; ///< how many periods are treated as one
    float _stretchPositionRatio = unsetFloat;
    float _stretchScalePow = unsetFloat;
    float _overallDecayFactor = unsetFloat;
    float _releaseRampTime = unsetFloat;
    int32_t _processingFlag = 0; ///< on when 2
    int32_t _fourierSize = 0;
    float _attackValue = unsetFloat; ///< intensity of transients
    float _formantResolution = unsetFloat;

private:
    static constexpr float unsetFloat = -100.0f;
};
