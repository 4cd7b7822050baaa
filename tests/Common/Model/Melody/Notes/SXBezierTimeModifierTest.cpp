/*
 * Checks how a wave segment's table from recording time to play time is filled again after an
 * edit. The table is first flooded with a marker, then filled for some of the notes, so that what
 * was left alone can be told from what was written. The range reported by the modifier is compared
 * with the places that really changed.
 */
#include "Common/Model/Melody/Notes/SXBezierTimeModifier.h"
#include "tests/Common/Model/Melody/SampleMelody.h"

namespace {

/// Twelve notes of half a second, played as recorded.
class SXBezierTimeModifierTest : public testing::Test {
protected:
    SXBezierTimeModifierTest() { waveSegment->getPlayStartTime(); } // makes the table

    // Gives back a copy of the table and leaves the range written, with both ends included, in
    // first and last. A later call overwrites these, so a test that needs both ranges must save
    // the earlier one.
    std::vector<double> fill(ZKList* notes, double valueBefore) {
        const SXElements<double> table = waveSegment->lockSourceToPlayTimeTable();
        std::fill(table.begin(), table.end(), valueBefore);
        waveSegment->getTimeModifier()->fillSourceToPlayTable(notes, &first, &last);
        return {table.begin(), table.end()};
    }

    SampleMelody sample{1, 12};
    SXWaveSegment* waveSegment = sample.getNote(0)->getWaveSegment();
    int32_t first = -1;
    int32_t last = -1;
};

TEST_F(SXBezierTimeModifierTest, FillsNoMoreThanAnEditTouches) {
    constexpr double untouched = -7;
    sample.getNote(6)->shiftTimeAnchorPlayTime(0.1);
    const std::vector<double> part = fill(sample.getNotes({6}), untouched);
    const int32_t firstOfPart = first;
    const int32_t lastOfPart = last;
    const std::vector<double> whole = fill(waveSegment->getNotes(), untouched);
    const int32_t frameCount = waveSegment->getFrameCount();
    EXPECT_EQ(first, 0);
    EXPECT_EQ(last, frameCount);

    // From the note before to the one behind.
    EXPECT_NEAR(firstOfPart, frameCount * 5 / 12, 2);
    // Note 6 was moved, so notes 5 to 7 are filled. Note 7 ends at 8/12 of the recording.
    EXPECT_NEAR(lastOfPart, frameCount * 8 / 12, 2);
    for (int32_t index = 0; index <= frameCount; ++index) {
        const auto place = static_cast<size_t>(index);
        const bool isTouched = index >= firstOfPart && index <= lastOfPart;
        ASSERT_NEAR(part[place], isTouched ? whole[place] : untouched, 1e-6) << index;
        ASSERT_TRUE(index == 0 || whole[place] > whole[place - 1]) << index;
    }
    const size_t anchor = static_cast<size_t>(frameCount) / 2;
    // The table holds fractions of the duration. Note 6 starts at 3 s in the middle of the
    // recording and was moved by 0.1 s.
    EXPECT_NEAR((whole[anchor] - whole[0]) * waveSegment->getDuration(), 3.1, 0.003);
}

TEST_F(SXBezierTimeModifierTest, FillsTheWholeTableForNotesAtTheEnds) {
    // For the two outermost notes at either end the whole table is filled. Without an edit each
    // entry is simply its own place as a fraction.
    for (const int32_t index : {0, 1, 10, 11}) {
        const std::vector<double> table = fill(sample.getNotes({index}), -7);
        EXPECT_EQ(first, 0);
        EXPECT_EQ(last, waveSegment->getFrameCount());
        for (size_t place = 0; place < table.size(); ++place)
            ASSERT_NEAR(table[place], static_cast<double>(place) / waveSegment->getFrameCount(), 1e-4);
    }
}

} // namespace
