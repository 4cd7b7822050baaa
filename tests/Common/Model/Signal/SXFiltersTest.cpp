/*
 * Checks the shelving filter with sines far below and far above its corner, with an impulse and
 * with no gain at all. Levels are compared in the middle of one second of sound, where the ends
 * have no influence.
 */
#include "Common/Model/Signal/SXFilters.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <vector>

using namespace testing;

namespace {

std::vector<float> makeSine(double frequency) {
    std::vector<float> samples(44100);
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = static_cast<float>(std::sin(2 * M_PI * frequency * static_cast<double>(i) / 44100));
    return samples;
}

/// The level in the middle of a sound, away from what happens at its ends.
float getPeak(std::span<const float> samples) {
    // A quarter of the sound from its middle on: 11025 of 44100 samples, which is 7.5 periods of
    // 30 Hz and so has full peaks.
    const std::span<const float> middle = samples.subspan(samples.size() / 2, samples.size() / 4);
    return *std::max_element(middle.begin(), middle.end());
}

TEST(FilterShelving, ChangesOneSideOfItsCorner) {
    // 6 dB a run, forward and back.
    const float gain = static_cast<float>(std::pow(10.0, 12.0 / 20));
    const std::vector<float> bass = makeSine(30);
    const std::vector<float> treble = makeSine(15000);
    std::vector<float> result(bass.size());
    std::vector<float> rest(bass.size());

    // Bass lies below the corner and is raised by 12 dB, to 3.98 times its level.
    filterShelving(bass, {.low = result}, 6, 1000, 0.7, 44100);
    EXPECT_NEAR(getPeak(result), gain, 0.02);
    // With both outputs, treble passes unchanged into low and leaves high empty; with high alone,
    // as below, it is raised there.
    filterShelving(treble, {.low = result, .high = rest}, 6, 1000, 0.7, 44100);
    EXPECT_NEAR(getPeak(result), 1, 0.02);
    EXPECT_NEAR(getPeak(rest), 0, 0.02);
    filterShelving(treble, {.high = result}, 6, 1000, 0.7, 44100);
    EXPECT_NEAR(getPeak(result), gain, 0.05);
    filterShelving(bass, {.high = result}, 6, 1000, 0.7, 44100);
    EXPECT_NEAR(getPeak(result), 1, 0.02);
}

TEST(FilterShelving, DoesNotMoveSoundInTime) {
    std::vector<float> impulse(1001);
    impulse[500] = 1;
    std::vector<float> result(impulse.size());
    filterShelving(impulse, {.low = result}, -18, 2000, 0.7, 44100);
    // The result must be the same on both sides of the impulse, as a filter that delays would
    // spread it to one side.
    for (size_t i = 1; i <= 400; ++i)
        EXPECT_NEAR(result[500 - i], result[500 + i], 1e-5);
}

TEST(FilterShelving, LeavesSoundAloneWithoutGain) {
    const std::vector<float> sound = makeSine(440);
    std::vector<float> low(sound.size());
    std::vector<float> high(sound.size());
    // The corner is far above half the sample rate, which must do no harm when the gain is 0.
    filterShelving(sound, {.low = low, .high = high}, 0, 1e6, 0.7, 44100);
    EXPECT_THAT(low, Pointwise(FloatNear(1e-6f), sound));
    EXPECT_THAT(high, Each(FloatNear(0, 1e-6f)));
    // Empty input without outputs has to return quietly.
    filterShelving({}, {}, 6, 1000, 0.7, 44100);
}

} // namespace
