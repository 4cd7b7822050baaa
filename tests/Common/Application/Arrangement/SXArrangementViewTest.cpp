#include "tests/Common/Application/Arrangement/SampleTracks.h"

#include <gmock/gmock.h>

TEST(SXArrangementView, ShowsATrackForEachMelody) {
    for (const int32_t count : {1, 8, 60}) {
        TracksFixture tracks(count);
        tracks.keepPicture("arrangement-" + std::to_string(count));
        EXPECT_EQ(tracks.view->getTrackReps().getCount(), count);
    }
}
