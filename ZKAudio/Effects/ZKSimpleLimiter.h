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

    ZKString* getName() override;
    bool canProcessInPlace() override { return true; }
    bool supportsChannelFormats(int32_t input, int32_t output) override;

    int32_t getParameterCount() override { return ParameterCount; }
    void setParameterValue(float value, int32_t index) override;
    float getParameterValue(int32_t index) override;
    float getParameterMaxValue(int32_t index) override;
    ZKString* getParameterName(int32_t index) override;

    void process(float** in, float** out, int32_t frames) override;

private:
    float _knee = 0.95f;
    float _gain = 1;
};
