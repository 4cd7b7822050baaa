/*
 * Turns a segment's melody values and the buffer's parameters into a pitch and a formant factor,
 * and lets a factor glide to its next value. Both results lie between 1/64 and 64, so a requested
 * pitch of 0 cannot reach a play mode as a zero. SXGlide divides by its targets and therefore
 * needs factors above 0.
 */
#include "Common/Model/Playing/SXPlayFactors.h"

#include "Common/Model/Playing/SXPlayBuffer.h"
#include "Common/Model/Playing/SXPlaySegment.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float smallestChange = 1.0005f;
constexpr float shortestPortamento = 0.0001f;
constexpr float greatestFactor = 64;

} // namespace

float SXPlayFactors::limitFactor(float factor) noexcept {
    constexpr float leastFactor = 1 / greatestFactor;
    return factor > leastFactor ? std::min(factor, greatestFactor) : leastFactor; // so is what is no number
}

SXPlayFactors SXPlayFactors::getPitchAndFormantFactors(const SXPlaySegment& segment, const SXPlayBuffer& buffer,
                                                       double notePitch) noexcept {
    if (!segment.melodyValues)
        return {1, 1};
    const SXMelodyPlayValues& melody = *segment.melodyValues;
    const float targetPitch = melody.melodyTargetPitch;
    float pitch = targetPitch > 0 ? static_cast<float>(targetPitch / notePitch) : 1;
    float formant = 1;
    if (melody.melodyTakesGlobalOffsets) {
        pitch *= buffer.parameters.pitch;
        formant /= limitFactor(buffer.parameters.formant);
    }
    pitch = limitFactor(pitch * melody.melodyPitchRatio);
    // The formant factor is a reciprocal: a melody ratio of 2 gives 0.5. A pitch factor of 2
    // halves it too if the correction is 0, and leaves it alone if the correction is 1.
    formant /= limitFactor(melody.melodyFormantRatio);
    // Formants that are not corrected go with the pitch.
    return {pitch, limitFactor(formant / std::pow(pitch, 1 - segment.formantCorrection))};
}

void SXGlide::set(float value) noexcept {
    _value = _target = value;
    _step = 0;
}

void SXGlide::glideFactor(float newTarget, int32_t frameCount, const SXPlayBuffer& buffer) noexcept {
    // Measured from the target, not from the current value, so that a glide under way keeps its
    // step. From 1 to 2 in 0.03 seconds at 44100 Hz the step is 1/1323.
    if (std::max(newTarget / _target, _target / newTarget) > smallestChange) {
        const float duration = std::max<float>(buffer.parameters.portamentoTime, shortestPortamento);
        _target = newTarget;
        _step = (newTarget - _value) / (duration * static_cast<float>(buffer.sampleRate));
    }
    _value += _step * static_cast<float>(frameCount);
    if ((_step > 0 && _value > _target) || (_step < 0 && _value < _target))
        set(_target);
}
