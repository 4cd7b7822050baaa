#include "Common/Model/Detection/SXTempoDetection.h"
#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

/// Eighth notes of which every other one is stronger.
SXSeparations makeBeats(double tempo, double start, double duration) {
    SXSeparations onsets;
    const double eighth = 30 / tempo;
    for (int i = 0; start + i * eighth < duration; ++i) {
        SXRawNoteSeparation* onset =
            SXRawNoteSeparation::create(start + i * eighth, i % 2 == 0 ? 3 : 1, SXLowBandSeparation);
        onset->getMeasures()[SXRawNoteSeparation::PeakLevel] = 1;
        onsets.emplace_back(onset);
    }
    return onsets;
}

TEST(DetectTempo, FindsTheBeat) {
    ZKPoolScope pool;
    for (const double tempo : {84.0, 100.0, 120.0, 150.0}) {
        for (const double duration : {12.0, 70.0}) {
            SCOPED_TRACE(testing::Message() << tempo << " for " << duration << " s");
            const std::optional<SXDetectedTempo> detected =
                detectTempo(makeBeats(tempo, 0.1, duration), duration, static_cast<int32_t>(duration * 441), 441);
            ASSERT_TRUE(detected);
            EXPECT_NEAR(detected->quarterNotesPerMinute, tempo, tempo * 0.0005);
        }
    }
}

TEST(DetectTempo, FindsWhereTheBeatBegins) {
    ZKPoolScope pool;
    for (const int32_t duration : {8, 100})
        for (const double start : {0.0, 0.1, 0.2}) {
            SCOPED_TRACE(testing::Message() << start << " of " << duration << " s");
            const std::optional<SXDetectedTempo> detected =
                detectTempo(makeBeats(121.3, start, duration), duration, duration * 441, 441);
            ASSERT_TRUE(detected);
            EXPECT_NEAR(detected->firstBeat, start, 0.02);
        }
}

TEST(DetectTempo, FindsNoneWithoutRepetition) {
    ZKPoolScope pool;
    EXPECT_FALSE(detectTempo({}, 10, 4410, 441));
    EXPECT_FALSE(detectTempo({}, 0, 0, 441));
    EXPECT_FALSE(detectTempo(makeBeats(120, 4.9, 5), 5, 5 * 441, 441)); // one onset
}

} // namespace
