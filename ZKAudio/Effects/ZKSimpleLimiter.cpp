/*
 * Multiplies samples by the gain and passes them through ZKAudioSoftLimit, which bends what
 * exceeds the knee. No state is carried from one sample to the next, so buffers and channels do
 * not affect one another.
 */
#include "ZKAudio/Effects/ZKSimpleLimiter.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKSimpleLimiter).field<&ZKSimpleLimiter::_knee>("_knee").field<&ZKSimpleLimiter::_gain>("_gain");

namespace {

constexpr ZKAudioParameter parameters[] = {
    {.name = "Gain", .defaultValue = 1, .maxValue = 10},
    {.name = "Knee", .defaultValue = 0.95f, .maxValue = 0.99f},
};
static_assert(std::size(parameters) == ZKSimpleLimiter::ParameterCount);

} // namespace

ZKSimpleLimiter::ZKSimpleLimiter()
    : ZKAudioProcessor(parameters), _knee(parameters[Knee].defaultValue), _gain(parameters[Gain].defaultValue) {}

float* ZKSimpleLimiter::getParameterField(int32_t index) {
    switch (index) {
    case Gain: return &_gain;
    case Knee: return &_knee;
    default: return nullptr;
    }
}

ZKString* ZKSimpleLimiter::getName() { return "Limiter"_zk; }

bool ZKSimpleLimiter::supportsChannelFormats(int32_t input, int32_t output) {
    return ZKAudioGetChannelCount(input) == ZKAudioGetChannelCount(output);
}

void ZKSimpleLimiter::process(float** in, float** out, int32_t frames) {
    // Both values are read once, so a change made meanwhile is heard from the next buffer on.
    const float gain = getParameterValue(Gain);
    const float knee = getParameterValue(Knee);
    for (int32_t channel = 0; channel < getOutputChannelCount(); ++channel) {
        const float* source = in[channel];
        float* target = out[channel];
        // With a knee of 0.95, an amplified sample of 2 becomes 0.95 + 0.05 * (1 - 0.05 / 1.1),
        // about 0.998.
        for (int32_t i = 0; i < frames; ++i)
            target[i] = ZKAudioSoftLimit(source[i] * gain, knee);
    }
}
