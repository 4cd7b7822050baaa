#pragma once

#include "Common/Model/Playing/SXPlayFactors.h"

struct SXPlayPassage;
struct SXPlaySegment;

/// The note of a segment that counts just now, and how far it is moved from its own pitch and formants.
class SXPlayedNote {
public:
    /// Finds the last note that has begun before the time, or the first one, and begins without a glide.
    void begin(const SXPlayPassage& passage, double songTime) noexcept;
    /// The same for another description of the segment that sounds: what glides goes on.
    void find(const SXPlaySegment& segment, double songTime) noexcept;

    /// Goes one note on or, backwards, one note back, when the time has come; and lets the factors glide by the frames
    /// that have passed.
    void follow(const SXPlayPassage& passage, int32_t frame) noexcept;
    void advance(int32_t frameCount) noexcept { _passedCount += frameCount; }

    float getPitchFactor() const noexcept { return _pitchFactor.getValue(); }
    float getFormantFactor() const noexcept { return _formantFactor.getValue(); }
    /// That with which a place of the curves sounds, in frames.
    float findPeriod(const SXPlayPassage& passage, double entry) const noexcept;

    /// How many frames after this one the note changes, at least 1; no more than the limit.
    int32_t countFramesToChange(const SXPlayPassage& passage, int32_t frame, int32_t limit) const noexcept;

private:
    SXPlayFactors findFactors(const SXPlayPassage& passage) const noexcept;
    void moveTo(const SXPlaySegment& segment, int32_t index) noexcept;

    int32_t _index = 0;
    int32_t _passedCount = 0; ///< frames since the last look
    double _start = 0;
    double _end = 0;
    SXGlide _pitchFactor;
    SXGlide _formantFactor;
};
