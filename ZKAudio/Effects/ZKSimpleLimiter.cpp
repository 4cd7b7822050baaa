#include "ZKAudio/Effects/ZKSimpleLimiter.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKSimpleLimiter).field<&ZKSimpleLimiter::_knee>("_knee").field<&ZKSimpleLimiter::_gain>("_gain");

ZKString* ZKSimpleLimiter::getName() { return "Limiter"_zk; }

bool ZKSimpleLimiter::supportsChannelFormats(int32_t input, int32_t output) {
    return ZKAudioGetChannelCount(input) == ZKAudioGetChannelCount(output);
}

// -- Parameters: the audio thread sets them while editors read

void ZKSimpleLimiter::setParameterValue(float value, int32_t index) {
    if (index == Gain)
        std::atomic_ref(_gain).store(value, std::memory_order_relaxed);
    else if (index == Knee)
        std::atomic_ref(_knee).store(value, std::memory_order_relaxed);
    Inherited::setParameterValue(value, index);
}

float ZKSimpleLimiter::getParameterValue(int32_t index) {
    switch (index) {
    case Gain: return std::atomic_ref(_gain).load(std::memory_order_relaxed);
    case Knee: return std::atomic_ref(_knee).load(std::memory_order_relaxed);
    default: return 0;
    }
}

float ZKSimpleLimiter::getParameterMaxValue(int32_t index) {
    switch (index) {
    case Gain: return 10;
    case Knee: return 0.99f;
    default: return 0;
    }
}

ZKString* ZKSimpleLimiter::getParameterName(int32_t index) {
    switch (index) {
    case Gain: return "Gain"_zk;
    case Knee: return "Knee"_zk;
    default: return nullptr;
    }
}

// -- Processing

void ZKSimpleLimiter::process(float** in, float** out, int32_t frames) {
    const float gain = getParameterValue(Gain);
    const float knee = getParameterValue(Knee);
    for (int32_t channel = 0; channel < getOutputChannelCount(); ++channel) {
        const float* source = in[channel];
        float* target = out[channel];
        for (int32_t i = 0; i < frames; ++i)
            target[i] = ZKAudioSoftLimit(source[i] * gain, knee);
    }
}
