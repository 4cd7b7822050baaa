#include "ZKAudio/Effects/ZKParametricEqualizer.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <limits>
#include <numbers>

ZK_DESCRIBE(ZKParametricEqualizer)
    .method<&ZKParametricEqualizer::setDbGain>("setDbGain")
    .method<&ZKParametricEqualizer::setFreq>("setFreq")
    .method<&ZKParametricEqualizer::setQ>("setQ")
    .method<&ZKParametricEqualizer::editParameterAtIndex>("editParameterAtIndex");

namespace {

constexpr float smallestNormal = std::numeric_limits<float>::min();
constexpr float referenceFrequency = 659.2551f; // E5

// The ranges are those in which there are filters; editors offer less.
constexpr ZKAudioParameter parameters[] = {
    {.name = "Gain", .unit = "dB", .minValue = -100, .maxValue = 100},
    {.name = "Frequency", .unit = "Hz", .defaultValue = referenceFrequency, .minValue = 1, .maxValue = 100000},
    {.name = "Q", .defaultValue = 1, .minValue = 0.01f, .maxValue = 100},
};
static_assert(std::size(parameters) == ZKParametricEqualizer::ParameterCount);

} // namespace

ZKParametricEqualizer::ZKParametricEqualizer(float q) : ZKAudioProcessor(parameters) { setQ(q); }

ZKString* ZKParametricEqualizer::getName() { return "Parametric Equalizer"_zk; }

bool ZKParametricEqualizer::supportsChannelFormats(int32_t input, int32_t output) {
    return input == output && (input == ZKAudioMono || input == ZKAudioStereo);
}

// -- Settings

float ZKParametricEqualizer::frequencyToOctaves(float hertz) { return std::log2(hertz / referenceFrequency); }

void ZKParametricEqualizer::setFrequencyOctaves(float octaves) { setFreq(referenceFrequency * std::exp2(octaves)); }

void ZKParametricEqualizer::setQOctaves(float octaves) { setQ(std::exp2(octaves)); }

float ZKParametricEqualizer::getQOctaves() { return std::log2(getQ()); }

void ZKParametricEqualizer::editParameterAtIndex(float value, int32_t index) {
    registerUndo<&ZKParametricEqualizer::editParameterAtIndex>(getParameterValue(index), index);
    setParameterValue(value, index); // the audio thread hears of it with its next buffer, if there is one
}

// -- Parameters

void ZKParametricEqualizer::setParameterValue(float value, int32_t index) {
    switch (index) {
    case Gain: setDbGain(value); break;
    case Frequency: setFrequencyOctaves(value); break;
    case Q: setQOctaves(value); break;
    }
}

float ZKParametricEqualizer::getParameterValue(int32_t index) {
    switch (index) {
    case Gain: return getDbGain();
    case Frequency: return getFrequencyOctaves();
    case Q: return getQOctaves();
    default: return 0;
    }
}

ZKString* ZKParametricEqualizer::getParameterValueText(int32_t index, float value) {
    return hasParameter(index) ? ZKString::createWithFormat("%f", value) : ""_zk;
}

// -- Coefficients
//
// Any thread may set gain, frequency and Q, one at a time. The coefficients are the audio thread's own: it computes
// them between two buffers, and never meets some that are half new.

ZKParametricEqualizer::Settings ZKParametricEqualizer::getSettings() {
    return {getDbGain(), getFreq(), getQ(), getSampleRate()};
}

// Whether the filter falls silent after its input.
bool ZKParametricEqualizer::Coefficients::areStable() const { return std::abs(a2) < 1 && std::abs(a1) < 1.0 + a2; }

ZKParametricEqualizer::Coefficients ZKParametricEqualizer::computeCoefficients(const Settings& settings) {
    // At half the sample rate a filter would ring for ever, and above it louder and louder.
    const double frequency = std::min<double>(settings.frequency, 0.499 * settings.sampleRate);
    const double phase = 2 * std::numbers::pi * frequency / settings.sampleRate;
    const TransferFunction function = computeTransferFunction({
        .amplitude = std::pow(10, settings.dbGain / 40.0),
        .cosine = std::cos(phase),
        .sine = std::sin(phase),
        .q = settings.q,
    });
    const float a0 = static_cast<float>(function.a0);
    const Coefficients coefficients = {
        .b0 = static_cast<float>(function.b0) / a0,
        .b1 = static_cast<float>(function.b1) / a0,
        .b2 = static_cast<float>(function.b2) / a0,
        .a1 = static_cast<float>(function.a1) / a0,
        .a2 = static_cast<float>(function.a2) / a0,
    };
    // Settings for which there is no filter, such as those of a damaged file, leave the sound as it is.
    return coefficients.areStable() ? coefficients : Coefficients();
}

void ZKParametricEqualizer::updateCoefficients() {
    const Settings settings = getSettings();
    if (settings == _settings)
        return;
    _settings = settings;
    _coefficients = computeCoefficients(settings);
}

float ZKParametricEqualizer::getMagnitudeAtFrequency(float hertz) {
    const Settings settings = getSettings();
    if (!(settings.sampleRate > 0))
        return 0;
    const auto [b0, b1, b2, a1, a2] = computeCoefficients(settings);
    const double phase = -2 * std::numbers::pi * hertz / settings.sampleRate;
    const float cosine = static_cast<float>(std::cos(phase));
    const float sine = static_cast<float>(std::sin(phase));
    const std::complex<float> z1(cosine, sine);
    const std::complex<float> z2(cosine * cosine - sine * sine, 2 * cosine * sine);
    const float numerator = std::norm(b0 + b1 * z1 + b2 * z2);
    const float denominator = std::norm(1.0f + a1 * z1 + a2 * z2);
    return 10 * std::log10(std::max(numerator, smallestNormal) / std::max(denominator, smallestNormal));
}

// -- Sound

void ZKParametricEqualizer::prepare() {
    Inherited::prepare();
    reset();
}

void ZKParametricEqualizer::unprepare() {
    reset();
    Inherited::unprepare();
}

void ZKParametricEqualizer::process(float** in, float** out, int32_t frames) {
    if (!supportsChannelFormats(getInputChannelFormat(), getOutputChannelFormat()))
        return;
    if (getDbGain() == 0)
        return Inherited::process(in, out, frames);
    updateCoefficients();
    if (getInputChannelFormat() == ZKAudioStereo)
        filterStereo(in, out, frames);
    else
        filterMono(in[0], out[0], frames);
    // An overflow, or somebody else's, would sound on for ever.
    for (Memory& memory : _memories)
        if (!memory.isFinite())
            memory = {};
}

// One sample through the filter.
inline float ZKParametricEqualizer::Memory::filter(const Coefficients& filter, double x) {
    const double sum = filter.b1 * x1 + filter.b0 * x + filter.b2 * x2 - filter.a1 * y1 - filter.a2 * y2;
    const float y = static_cast<float>(sum);
    x2 = std::exchange(x1, x);
    y2 = std::exchange(y1, y);
    return y;
}

bool ZKParametricEqualizer::Memory::isFinite() const { return std::isfinite(x1 + x2 + y1 + y2); }

void ZKParametricEqualizer::filterMono(const float* in, float* out, int32_t frames) {
    const Coefficients coefficients = _coefficients;
    Memory memory = _memories[0];
    for (int32_t i = 0; i < frames; ++i)
        out[i] = memory.filter(coefficients, in[i]);
    _memories[0] = memory;
}

// Both channels go side by side: while one waits for its last output, the other computes.
void ZKParametricEqualizer::filterStereo(float** in, float** out, int32_t frames) {
    const Coefficients coefficients = _coefficients;
    auto [left, right] = _memories;
    for (int32_t i = 0; i < frames; ++i) {
        out[0][i] = left.filter(coefficients, in[0][i]);
        out[1][i] = right.filter(coefficients, in[1][i]);
    }
    _memories = {left, right};
}
