/*
 * Tests how a wave segment converts between play time, source time and analysis frames, with six
 * notes half a second apart that begin to play at second 1. The conversions are tried on untouched
 * notes, around a shifted note, beyond both ends and on a segment without notes. Other cases turn
 * notes into frame ranges and back, or shift, restore and straighten the timing and read the
 * anchors afterwards.
 */
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "tests/Common/Model/Melody/SampleMelody.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// Seconds per analysis frame, the measure of tolerance below.
constexpr double frame = 1 / SXSourceWave::analysisFrameRate;

TEST(SXWaveSegmentTimes, LeadFromPlayTimeToTheSoundAndBack) {
    SampleMelody sample(1, 6);
    SXWaveSegment* segment = sample.melody->getWaveSegmentOfFirstNote();
    EXPECT_NEAR(segment->getPlayStartTime(), 1, 1e-4);
    EXPECT_NEAR(segment->getPlayRate(), 1, 1e-4);
    for (double time : {0.0, 0.4, 1.7, 2.99})
        EXPECT_NEAR(segment->getSourceTimeForPlayTime(1 + time), time, 1e-4);

    // The third note comes later, and what lies around it is bent.
    SXMelodyNote* note = sample.getNote(2);
    const double anchor = note->getTimeAnchorInSourceWave();
    ASSERT_TRUE(note->shiftTimeAnchorPlayTime(0.15));
    // The neighbours are reported too, because the stretches between their anchors and the moved
    // one are bent as well.
    segment->invalidateTablesForChange(SXTimingChange, sample.getNotes({1, 2, 3}));
    EXPECT_NEAR(segment->getPlayTimeForSourceTime(anchor), note->getTimeAnchorPlayTime(), frame);
    // The argument is a time in seconds, as in the line above, but the result may be two frames
    // off instead of one.
    EXPECT_NEAR(segment->getPlayTimeForSourceFrame(anchor), note->getTimeAnchorPlayTime(), 2 * frame);
    EXPECT_NEAR(segment->getFrameIndexForPlayTime(note->getTimeAnchorPlayTime()), segment->getFrameIndex(anchor), 1);
    // Below any source time expected here, so the first comparison holds. Source time has to rise
    // strictly, or the way back to play time would be ambiguous.
    double previous = -1;
    for (double time = 1; time < segment->getPlayEndTime(); time += 0.01) {
        const double sourceTime = segment->getSourceTimeForPlayTime(time);
        EXPECT_GT(sourceTime, previous);
        EXPECT_NEAR(segment->getPlayTimeForSourceTime(sourceTime), time, frame);
        previous = sourceTime;
    }
}

TEST(SXWaveSegmentTimes, GoOnBeyondTheSegment) {
    SampleMelody sample(1, 6);
    SXWaveSegment* segment = sample.melody->getWaveSegmentOfFirstNote();
    const double start = segment->getPlayStartTime();
    const double end = segment->getPlayEndTime();
    const double offset = segment->getTimeOffsetToSourceWave();
    // How far into the segment the sound is 0.3 seconds after its start. The same distance is
    // expected before the start, mirrored: at a rate of 1 that is about offset - 0.3.
    const double behind = segment->getSourceTimeForPlayTime(start + 0.3) - offset;
    EXPECT_NEAR(segment->getSourceTimeForPlayTime(start - 0.3), offset - behind, 1e-9);
    // Behind the end the source time stands still at the end of the segment, even when only half a
    // frame has passed.
    EXPECT_DOUBLE_EQ(segment->getSourceTimeForPlayTime(end + 5), offset + segment->getDuration());
    EXPECT_DOUBLE_EQ(segment->getSourceTimeForPlayTime(end + frame / 2), offset + segment->getDuration());
    // The way back is limited at both ends, so five seconds before the segment still give its
    // start.
    EXPECT_NEAR(segment->getPlayTimeForSourceTime(offset - 5), start, 1e-4);
    EXPECT_NEAR(segment->getPlayTimeForSourceTime(offset + 100), end, 1e-4);
    // Huge times must give finite results; only for NaN is any result accepted.
    for (double time : {-1e300, std::nan(""), 1e300})
        EXPECT_TRUE(std::isfinite(segment->getSourceTimeForPlayTime(time)) || std::isnan(time));

    const ZKRef<SXWaveSegment> empty = ZKNew<SXWaveSegment>();
    empty->_setTimeOffsetToSourceWaveAndDuration(3, 2, 1323, 882, 0, 0);
    // Without notes the play time simply runs along from 0: the end lies at the duration of 2, and
    // play time 1 is source time 3 + 1 = 4.
    EXPECT_DOUBLE_EQ(empty->getPlayEndTime(), 2);
    EXPECT_DOUBLE_EQ(empty->getSourceTimeForPlayTime(1), 4);
}

TEST(SXWaveSegmentTimes, TellFramesOfNotes) {
    SampleMelody sample(1, 6);
    SXWaveSegment* segment = sample.melody->getWaveSegmentOfFirstNote();
    const int32_t count = segment->getFrameCount();
    const int32_t second = segment->getFrameIndex(0.5);
    const int32_t third = segment->getFrameIndex(1);
    // A location of -1 stands for no frames, and getNotesInFrameRange() below answers it with
    // nullptr.
    EXPECT_EQ(segment->getFrameRangeOfNotes(nullptr).location, -1);
    // The range spans from the first to the last of the given notes, with those between them.
    EXPECT_EQ(segment->getFrameRangeOfNotes(sample.getNotes({0, 5})), (ZKRange{0, count}));
    // The frame in which the next note begins is counted in, hence the + 1; neighbouring notes
    // share that frame.
    EXPECT_EQ(segment->getFrameRangeOfNotes(sample.getNotes({1})), (ZKRange{second, third - second + 1}));
    const ZKRange last = segment->getFrameRangeOfNotes(sample.getNotes({5}));
    EXPECT_EQ(last.location + last.length, count);

    const auto getNotes = [&](ZKRange range) {
        std::vector<ZKObject*> notes;
        for (ZKObject* note : ZKEach<ZKObject>(segment->getNotesInFrameRange(range)))
            notes.push_back(note);
        return notes;
    };
    EXPECT_EQ(segment->getNotesInFrameRange({-1, 0}), nullptr);
    EXPECT_EQ(getNotes({0, count}).size(), 6u);
    // The range ends on the first frame of the third note, but this one shared frame is not enough
    // to include it.
    EXPECT_THAT(getNotes({second, third - second + 1}), ElementsAre(sample.getNote(1)));
    EXPECT_THAT(getNotes({second - 1, 3}), ElementsAre(sample.getNote(0), sample.getNote(1)));
    EXPECT_THAT(getNotes({third + 1, 2}), ElementsAre(sample.getNote(2)));
}

TEST(SXWaveSegmentTimes, AreThoseOfTheRecordingAgain) {
    SampleMelody sample(1, 6);
    SXWaveSegment* segment = sample.melody->getWaveSegmentOfFirstNote();
    const auto getAnchors = [&] {
        std::vector<double> anchors;
        // Rounded to milliseconds, so that ElementsAre can compare exactly.
        for (int32_t index = 0; index < 6; ++index)
            anchors.push_back(std::round(sample.getNote(index)->getTimeAnchorPlayTime() * 1000) / 1000);
        return anchors;
    };
    // Five microseconds vanish in the rounding, so the anchors read as before.
    segment->shiftInPlayTime(1536, 0.000005);
    EXPECT_THAT(getAnchors(), ElementsAre(1, 1.5, 2, 2.5, 3, 3.5));
    segment->shiftInPlayTime(1536, 0.25);
    EXPECT_THAT(getAnchors(), ElementsAre(1.25, 1.75, 2.25, 2.75, 3.25, 3.75));
    EXPECT_NEAR(segment->getPlayEndTime() - segment->getPlayStartTime(), 3, 0.01);

    ASSERT_TRUE(sample.getNote(1)->shiftTimeAnchorPlayTime(0.1));
    ASSERT_TRUE(sample.getNote(2)->shiftTimeAnchorPlayTime(-0.1));
    segment->restoreSourceTimingOfNotes(sample.getNotes({1, 2}));
    // Note 1 keeps its shifted place at 1.85. Those behind it follow at their distance in the
    // recording, 0.5 seconds, up to note 3, which was not in the list: 2.35 and 2.85. Notes 4 and
    // 5 stay.
    EXPECT_THAT(getAnchors(), ElementsAre(1.25, 1.85, 2.35, 2.85, 3.25, 3.75));

    // From the anchor of the first note to the end of the third, behind which there is silence.
    segment->straightenTimingOfNotes(sample.getNotes({1, 2, 3}));
    // The 1.6 seconds from 1.25 to 2.85 are shared out evenly, 0.533 for each note.
    EXPECT_THAT(getAnchors(), ElementsAre(1.25, 1.783, 2.317, 2.85, 3.25, 3.75));
}

} // namespace
