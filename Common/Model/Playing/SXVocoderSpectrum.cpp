#include "Common/Model/Playing/SXVocoderSpectrum.h"

#include <algorithm>
#include <cmath>

namespace {

// A bin without sound has no phase.
constexpr float silence = 1e-15f;

} // namespace

SXVocoderSpectrum::Phase SXVocoderSpectrum::turn(Phase phase, Phase angle) noexcept {
    return {phase.real * angle.real - phase.imaginary * angle.imaginary,
            phase.real * angle.imaginary + phase.imaginary * angle.real};
}

void SXVocoderSpectrum::measure(const float* spectrum) noexcept {
    for (size_t i = 0; i < binCount; ++i) {
        const float real = spectrum[2 * i];
        const float imaginary = spectrum[2 * i + 1];
        const float magnitude = std::sqrt(real * real + imaginary * imaginary);
        const float scale = 1 / std::max(magnitude, silence);
        const Phase phase = magnitude > silence ? Phase{real * scale, imaginary * scale} : Phase{1, 0};
        _advances[i] = turn(phase, {_measuredPhases[i].real, -_measuredPhases[i].imaginary});
        _measuredPhases[i] = phase;
        _magnitudes[i] = magnitude;
    }
    // The first bin has no phase but a sign.
    _measuredPhases[0] = _advances[0] = {1, 0};
    _magnitudes[0] = spectrum[0];
}

void SXVocoderSpectrum::hold() noexcept {
    _heldAdvances = _advances;
    _heldMagnitudes = _magnitudes;
}

void SXVocoderSpectrum::synthesize(float* spectrum, int32_t end, const uint8_t* heldBins) noexcept {
    for (size_t i = 0; i < binCount; ++i) {
        const bool isHeld = heldBins && heldBins[i] != 0;
        const float magnitude = isHeld ? _heldMagnitudes[i] : _magnitudes[i];
        _phases[i] = turn(_phases[i], isHeld ? _heldAdvances[i] : _advances[i]);
        spectrum[2 * i] = _phases[i].real * magnitude;
        spectrum[2 * i + 1] = _phases[i].imaginary * magnitude;
    }
    std::fill(spectrum + 2 * end, spectrum + 2 * SXVocoderWork::binCount, 0.0f);
}
