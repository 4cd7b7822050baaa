#pragma once

#include "Common/Model/Playing/SXVocoderWork.h"

/// The spectrum of one channel on its way from frame to frame: each part of it goes on with the phase that it has, by
/// as much as the recording's goes on.
class SXVocoderSpectrum {
public:
    /// Looks at the next frame of the recording.
    void measure(const float* spectrum) noexcept;
    /// Begins with the phases of the frame that was measured last.
    void begin() noexcept { _phases = _measuredPhases; }
    /// Makes the next frame of the sound. Bins from the end on are left out.
    void synthesize(float* spectrum, int32_t end) noexcept;

private:
    static constexpr int32_t binCount = SXVocoderWork::binCount;

    /// A complex number of length 1, so that products are sums of angles.
    struct Phase {
        float real;
        float imaginary;
    };
    using Phases = std::array<Phase, binCount>;

    /// A range of bins around a loud one.
    struct Partial {
        size_t peak;
        size_t end;
    };

    // Here, so that it becomes a part of the loops.
    static Phase turn(Phase phase, Phase angle) noexcept {
        return {phase.real * angle.real - phase.imaginary * angle.imaginary,
                phase.real * angle.imaginary + phase.imaginary * angle.real};
    }
    static Phase getOpposite(Phase phase) noexcept { return {phase.real, -phase.imaginary}; }
    Partial findPartial(size_t start) const noexcept;

    Phases _phases;
    Phases _measuredPhases;
    Phases _advances; ///< from one measured frame to the next
    std::array<float, binCount> _magnitudes;
};
