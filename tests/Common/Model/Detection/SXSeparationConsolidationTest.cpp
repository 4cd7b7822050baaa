/*
 * Gives two separations and three noisy regions to the consolidation, which changes the list in
 * place. The one at 1.99 s goes and the second noise, at 2.05 s, gets none, but the third must
 * still get its own at 2.6 s, though no separation was given there.
 */
#include "Common/Model/Detection/SXSeparationConsolidation.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

TEST(SXSeparationConsolidation, GoesOnBehindANoiseWhoseBeginningWentWithTheOneBefore) {
    const ZKPoolScope pool;
    constexpr double duration = 3;
    constexpr double frameRate = 441;
    SXSeparations separations;
    for (const double time : {1.0, 1.99}) {
        separations.push_back(SXRawNoteSeparation::create(time, 1, 0));
        separations.back()->getMeasures()[SXRawNoteSeparation::HighBandRise] = 1;
    }
    SXFoundRegions regions;
    regions.noisy = {
        {1, 2, SXDetectionRegion::Noisy}, {2.05, 2.2, SXDetectionRegion::Noisy}, {2.6, 2.8, SXDetectionRegion::Noisy}};
    const std::vector<float> unvoiced(static_cast<size_t>(duration * frameRate));
    consolidateSeparations(separations, regions, unvoiced, unvoiced, 0.7F, duration, frameRate);
    ASSERT_EQ(separations.size(), 2U);
    EXPECT_EQ(separations[0]->getTime(), 1);
    EXPECT_EQ(separations[1]->getTime(), 2.6);
}

} // namespace
