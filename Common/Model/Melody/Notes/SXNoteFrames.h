#pragma once

#include "Common/Model/SourceWaves/SXSourceWave.h"

/// The frames of the analysis around a note, as far as its wave segment reaches, and what was measured in them.
///
/// False for a note without an analysed recording. The tables live as long as this.
class SXNoteFrames {
public:
    explicit SXNoteFrames(SXMelodyNote* note);
    explicit operator bool() const { return _lastFrame >= 0; }

    int32_t getFrame(double time) const;
    double getTime(int32_t frame) const;
    int32_t getLastFrame() const { return _lastFrame; }

    float getEnergy(int32_t frame) const { return getValue(_energies, frame); }
    /// Below 1e-6 where there is no pitch.
    float getPitchWeight(int32_t frame) const { return getValue(_pitchWeights, frame); }
    bool isVoiced(int32_t frame) const { return getPitchWeight(frame) >= smallestPitchWeight; }
    /// Cents.
    float getPitch(int32_t frame) const { return getValue(_pitches, frame); }
    /// The levels of some frames; empty when there are none.
    std::vector<float> copyLevels(int32_t firstFrame, int32_t endFrame) const;
    /// What is fainter counts as silence.
    float getSilenceLevel() const;

    static constexpr float smallestPitchWeight = 1e-6f;

private:
    float getValue(const SXFrameTable& table, int32_t frame) const {
        return (*table)[static_cast<size_t>(_firstFrame + frame)];
    }

    SXSourceWave* _sourceWave;
    SXFrameTable _energies;
    SXFrameTable _pitchWeights;
    SXFrameTable _pitches;
    int32_t _firstFrame = 0; ///< in the tables; frames are counted from here
    int32_t _lastFrame = -1;
    double _startTime = 0;
    double _duration = 0;
    double _frameRate = 0;
};
