#pragma once

#include "ZKAudio/Processing/ZKAudioProcessor.h"

#include <cmath>

/// Leaves a sample up to the knee as it is, and bends what lies above smoothly towards 1.
inline float ZKAudioSoftLimit(float sample, float kneeLevel) {
    const double knee = kneeLevel;
    const double level = std::fabs(sample);
    const double room = 1 - knee;
    const double bent = knee + room * (1 - room / (level - knee + room));
    return std::copysign(static_cast<float>(level > knee ? bent : level), sample);
}

/// Amplifies, and keeps the result below full scale without a hard edge.
class ZKSimpleLimiter : public ZKAudioProcessor {
    ZK_OBJECT(ZKSimpleLimiter, ZKAudioProcessor)
public:
    enum Parameter : int32_t { Gain, Knee, ParameterCount };

    ZKSimpleLimiter();

    ZKString* getName() override;
    bool canProcessInPlace() override { return true; }
    bool supportsChannelFormats(int32_t input, int32_t output) override;

    void process(float** in, float** out, int32_t frames) override;

protected:
    float* getParameterField(int32_t index) override;

private:
    float _knee;
    float _gain;
};
