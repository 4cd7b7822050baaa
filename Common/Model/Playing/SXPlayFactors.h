#pragma once

#include <cstdint>

struct SXPlayBuffer;
struct SXPlaySegment;

/// By how much a note is moved from its own pitch, and its formants from theirs.
struct SXPlayFactors {
    float pitch;
    float formant;

    /// For a note of that pitch, in hertz.
    static SXPlayFactors getPitchAndFormantFactors(const SXPlaySegment& segment, const SXPlayBuffer& buffer,
                                                   double notePitch) noexcept;
    /// To what play modes can follow. A voice may ask for a pitch of 0.
    static float limitFactor(float factor) noexcept;
};

/// A factor that glides to each new value in the time of the portamento.
class SXGlide {
public:
    float getValue() const noexcept { return _value; }
    void set(float value) noexcept;
    /// Goes on by the frames that have passed since the last call. Changes too small to hear start no new glide.
    void glideFactor(float newTarget, int32_t frameCount, const SXPlayBuffer& buffer) noexcept;

private:
    float _value = 1;
    float _target = 1;
    float _step = 0; ///< for each frame
};
