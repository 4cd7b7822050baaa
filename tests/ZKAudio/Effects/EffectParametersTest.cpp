/*
 * Feeds a square wave through five effects while each of their parameters in turn takes NaN, both
 * infinities, the greatest float and 0.5. After each setting the stored value and the peak of the
 * output must be finite. The old value is put back before the next parameter has its turn, and at
 * the end the effect must still be heard.
 */
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cmath>
#include <gmock/gmock.h>
#include <limits>

using namespace testing;

namespace {

// The greatest level that comes out of an effect in a while; infinite when it breaks.
float getPeak(ZKAudioProcessor* effect) {
    float peak = 0;
    for (int32_t buffer = 0; buffer < 100; ++buffer) {
        float left[64], right[64];
        float* buffers[] = {left, right};
        for (int32_t i = 0; i < 64; ++i)
            left[i] = right[i] = i < 32 ? 0.5f : -0.5f;
        effect->process(buffers, buffers, 64);
        // A NaN or infinite sample makes the peak infinite, and std::max keeps it so through the
        // finite samples that follow.
        for (const float* samples : buffers)
            for (int32_t i = 0; i < 64; ++i)
                peak = std::isfinite(samples[i]) ? std::max(peak, std::abs(samples[i])) : INFINITY;
    }
    return peak;
}

// A host or a file may say anything.
TEST(EffectParameters, LeaveTheSoundAliveWhateverTheyAreSetTo) {
    ZKPoolScope pool;
    using Limits = std::numeric_limits<float>;
    const ZKRef<ZKAudioProcessor> effects[] = {ZKNew<ZKSimpleReverb>(), ZKNew<ZKSimpleLimiter>(),
                                               ZKNew<ZKPeakingEqualizer>(), ZKNew<ZKLoShelfEqualizer>(),
                                               ZKNew<ZKHiShelfEqualizer>()};
    for (ZKAudioProcessor* effect : effects) {
        effect->setInputChannelFormat(ZKAudioStereo);
        effect->setOutputChannelFormat(ZKAudioStereo);
        effect->setBufferSize(64);
        effect->setSampleRate(48000);
        effect->run();
        for (int32_t index = 0; index < effect->getParameterCount(); ++index) {
            const float before = effect->getParameterValue(index);
            // With 0.5 last, an ordinary value follows the extreme ones on the same running
            // effect, so inner state that they spoiled would show too.
            for (const float value :
                 {Limits::quiet_NaN(), Limits::infinity(), -Limits::infinity(), Limits::max(), 0.5f}) {
                effect->setParameterValue(value, index);
                EXPECT_TRUE(std::isfinite(effect->getParameterValue(index)));
                EXPECT_TRUE(std::isfinite(getPeak(effect))) << effect->getName()->getCString() << index << " " << value;
            }
            effect->setParameterValue(before, index);
        }
        // Rules out an effect that stays finite because it has fallen silent.
        EXPECT_GT(getPeak(effect), 0.1f);
        effect->stop();
    }
}

} // namespace
