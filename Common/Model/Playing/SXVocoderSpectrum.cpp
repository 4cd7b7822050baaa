#include "Common/Model/Playing/SXVocoderSpectrum.h"

#include <algorithm>
#include <cmath>

namespace {

// A bin without sound has no phase.
constexpr float silence = 1e-15f;

} // namespace

void SXVocoderSpectrum::measure(const float* spectrum) noexcept {
    for (size_t i = 0; i < binCount; ++i) {
        const float real = spectrum[2 * i];
        const float imaginary = spectrum[2 * i + 1];
        const float magnitude = std::sqrt(real * real + imaginary * imaginary);
        const float scale = 1 / std::max(magnitude, silence);
        const Phase phase = magnitude > silence ? Phase{real * scale, imaginary * scale} : Phase{1, 0};
        _advances[i] = turn(phase, getOpposite(_measuredPhases[i]));
        _measuredPhases[i] = phase;
        _magnitudes[i] = magnitude;
    }
    // The first bin has no phase but a sign.
    _measuredPhases[0] = _advances[0] = {1, 0};
    _magnitudes[0] = spectrum[0];
}

// A partial of the sound reaches over several bins, which sound together only while their phases keep the distances
// that they have in the recording. So its loudest bin goes on by the advance and takes the others along.
void SXVocoderSpectrum::synthesize(float* spectrum, int32_t end) noexcept {
    for (size_t start = 0; start < binCount;) {
        const Partial partial = findPartial(start);
        const Phase phase = turn(_phases[partial.peak], _advances[partial.peak]);
        const Phase rotation = turn(phase, getOpposite(_measuredPhases[partial.peak]));
        for (size_t i = start; i < partial.end; ++i)
            _phases[i] = turn(_measuredPhases[i], rotation);
        start = partial.end;
    }
    for (size_t i = 0; i < binCount; ++i) {
        spectrum[2 * i] = _phases[i].real * _magnitudes[i];
        spectrum[2 * i + 1] = _phases[i].imaginary * _magnitudes[i];
    }
    std::fill(spectrum + 2 * end, spectrum + 2 * SXVocoderWork::binCount, 0.0f);
}

// Up to the peak and down to the next valley.
SXVocoderSpectrum::Partial SXVocoderSpectrum::findPartial(size_t start) const noexcept {
    size_t peak = start;
    while (peak + 1 < binCount && _magnitudes[peak + 1] >= _magnitudes[peak])
        ++peak;
    size_t end = peak + 1;
    while (end < binCount && _magnitudes[end] < _magnitudes[end - 1])
        ++end;
    return {peak, end};
}
