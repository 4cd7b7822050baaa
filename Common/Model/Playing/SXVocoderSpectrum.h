#pragma once

#include "Common/Model/Playing/SXVocoderWork.h"

/// The spectrum of one channel on its way from frame to frame: each bin goes on with the phase that it has, by as much
/// as the recording's goes on from one frame to the next.
class SXVocoderSpectrum {
public:
    /// Looks at the next frame of the recording.
    void measure(const float* spectrum) noexcept;
    /// Begins with the phases of the frame that was measured last.
    void begin() noexcept { _phases = _measuredPhases; }
    /// Keeps how the sound goes on, for the bins that `synthesize` is told to hold.
    void hold() noexcept;
    /// Puts the next frame of the sound into the place of the measured one. Bins from the end on are left out. Null
    /// holds none.
    void synthesize(float* spectrum, int32_t end, const uint8_t* heldBins) noexcept;

private:
    /// The ear does not hear the phases of the bins above.
    static constexpr int32_t binCount = SXVocoderWork::binCount / 2;

    /// A complex number of length 1, so that products are sums of angles.
    struct Phase {
        float real;
        float imaginary;
    };
    using Phases = std::array<Phase, binCount>;
    using Magnitudes = std::array<float, binCount>;

    static Phase turn(Phase phase, Phase angle) noexcept;

    Phases _phases;
    Phases _measuredPhases;
    Phases _advances;
    Magnitudes _magnitudes;
    Phases _heldAdvances;
    Magnitudes _heldMagnitudes;
};
