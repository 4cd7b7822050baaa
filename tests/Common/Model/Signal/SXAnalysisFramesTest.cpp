/*
 * Checks how frames are read from rings of samples at different decimations, and how buffers are
 * interpolated between two samples. One small ring of odd numbers serves for reading a single
 * ring, a mix and no ring at all, with results that can be worked out by hand.
 */
#include "Common/Model/Signal/SXAnalysisFrames.h"
#include "ZKAudio/Processing/ZKAudioSampleRing.h"
#include "ZKFoundation/ZKFoundation.h"

#include <gmock/gmock.h>

#include <vector>

using namespace testing;

namespace {

/// A ring of 8 whose sample i is the i-th odd number, up to sample 11.
ZKAudioSampleRing makeOddNumbers() {
    ZKAudioSampleRing ring(8);
    ring.start = 4;
    // The mask wraps the index, so sample 8 lies in slot 0 and sample 11 in slot 3.
    for (int64_t i = 4; i < 12; ++i)
        ring.storage[static_cast<size_t>(i & ring.mask)] = static_cast<float>(2 * i + 1);
    return ring;
}

TEST(SXAnalysisFrames, ReadRingsAtThreeKindsOfRates) {
    ZKAudioSampleRing ring = makeOddNumbers();
    ZKAudioSampleRing silence(8);
    // Reading starts at sample 6, which is 13. Decimation adds neighbours up without dividing: 13
    // + 15 = 28 for 2, 13 + 15 + 17 = 45 for 3. With 0 there are values halfway between, and the
    // last sample is repeated.
    const std::pair<SXDecimation, std::vector<float>> cases[] = {
        {1, {13, 15, 17, 19}}, {2, {28, 36, 44}}, {3, {45, 63}}, {0, {13, 14, 15, 16, 17, 18, 19, 19}}};
    for (const auto& [decimation, expected] : cases) {
        std::vector<float> frame(expected.size());
        const auto count = static_cast<int32_t>(frame.size());
        readRingFrame(count, &ring, frame.data(), 6, decimation);
        EXPECT_EQ(frame, expected) << decimation;

        ZKAudioSampleRing* rings[] = {&silence, &ring};
        // The mix is the mean of its rings, so with a silent one it is half as loud.
        readRingFrameMix(count, rings, frame.data(), 6, decimation);
        for (float& sample : frame)
            sample *= 2;
        EXPECT_EQ(frame, expected) << decimation;
        // Without a ring the frame stays as it was.
        readRingFrame(count, nullptr, frame.data(), 6, decimation);
        EXPECT_EQ(frame, expected);
    }
}

TEST(SXAnalysisFrames, HaveNothingWithoutRings) { EXPECT_FALSE(readAnalysisFrame({}, {.count = 4}, 0, nullptr)); }

TEST(SXInterpolation, RunsThroughStraightLinesAndCubes) {
    float cubes[6];
    for (int i = 0; i < 6; ++i)
        cubes[i] = static_cast<float>(i * i * i);
    const float line[] = {0, 2, 4, 6, 8, 10};
    const float* buffers[] = {cubes, line};
    float outputs[2];
    // The cubic meets 2.5³ = 15.625 exactly; the linear one below gives (8 + 27) / 2 = 17.5. Both
    // return the number of buffers.
    EXPECT_EQ(interpolateCubic(2.5, outputs, buffers, 2), 2);
    EXPECT_THAT(outputs, ElementsAre(FloatEq(15.625f), FloatEq(5)));
    EXPECT_EQ(interpolateLinear(2.5, outputs, buffers, 2), 2);
    EXPECT_THAT(outputs, ElementsAre(17.5f, 5));
}

} // namespace
