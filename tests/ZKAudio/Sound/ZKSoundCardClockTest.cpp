#include "ZKAudio/Sound/ZKSoundCardClock.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace {

constexpr double duration = 512 / 44100.0;

/// How late the thread is woken for a buffer, in seconds.
using Lateness = double (*)(int buffer, std::mt19937& random);

double lateByChance(int /*buffer*/, std::mt19937& random) {
    return std::uniform_real_distribution<double>(0, 0.008)(random);
}
// PulseAudio gives three buffers at once: the first two are late when the last one is ready.
double inBlocks(int buffer, std::mt19937& /*random*/) { return (2 - buffer % 3) * duration; }

} // namespace

// Whoever follows another machine would hear uneven times as a rattle.
TEST(ZKSoundCardClock, GoesOnEvenlyThoughItsThreadIsWokenUnevenly) {
    const struct {
        const char* name;
        Lateness lateness;
        double speed; ///< of the card, by the machine's clock
    } rows[] = {
        {"by chance", lateByChance, 1},
        {"in blocks", inBlocks, 1},
        {"a fast card", lateByChance, 1.0001},
        {"a slow card", lateByChance, 0.9999},
    };
    for (const auto& [name, lateness, speed] : rows) {
        SCOPED_TRACE(name);
        std::mt19937 random(1);
        ZKSoundCardClock clock;
        double last = 0;
        double greatestUnevenness = 0;
        double greatestError = 0;
        for (int buffer = 0; buffer < 5000; ++buffer) {
            const double readyTime = 100 + buffer * duration / speed;
            const double time = clock.getTimeOfBuffer(readyTime + lateness(buffer, random), duration);
            if (buffer >= 200) {
                greatestUnevenness = std::max(greatestUnevenness, std::abs(time - last - duration));
                greatestError = std::max(greatestError, std::abs(time - readyTime));
            }
            last = time;
        }
        EXPECT_LT(greatestUnevenness, duration * 0.0011);
        EXPECT_LT(greatestError, 0.001);
    }
}

TEST(ZKSoundCardClock, DoesNotWaitForACardThatWasHeldUp) {
    ZKSoundCardClock clock;
    double wakeTime = 0;
    double time = 0;
    const auto run = [&](double seconds) {
        for (double end = wakeTime + seconds; wakeTime < end; wakeTime += duration)
            time = clock.getTimeOfBuffer(wakeTime, duration);
    };
    run(5);
    wakeTime += 3;
    run(5);
    EXPECT_NEAR(time, wakeTime - duration, 0.001);
}
