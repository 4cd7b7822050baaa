/*
 * Edits wave segments by inserting, fitting, trimming, splitting and joining them, and checks the
 * notes and times that result. SampleMelody supplies a sound of half-second notes; some tests
 * build a free segment from the notes detected in that sound, others take the one that is already
 * in the melody. Notes are identified by their starts in seconds of the source wave, as getStarts
 * lists them. The last test takes each edit through undo and redo and compares whole archives of
 * the melody.
 */
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "tests/Common/Model/Melody/SampleMelody.h"

#include <gmock/gmock.h>

#include <functional>
#include <numeric>

using namespace testing;

namespace {

// Keeps the order of the list, so comparing the result also checks the order of the notes.
std::vector<double> getStarts(ZKList* notes) {
    std::vector<double> starts;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        starts.push_back(note->getStartInSourceWave());
    return starts;
}

TEST(SXWaveSegmentEdits, KeepTwoNotesOnOneBeatApart) {
    SampleMelody sample(1, 4);
    const ZKRef<SXWaveSegment> segment = ZKNew<SXWaveSegment>();
    segment->initFromDetectedSourceWave(sample.sourceWave);
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(segment->getNotes()))
        note->_setUnquantizedDistToQuantizedPosInQuarters(0);
    SXMelodyNote* first = segment->getFirstNote();
    // Both notes now share one score position. Inserting must still leave the first its half
    // second and give the second more than 0.1 s.
    first->getNextNoteInSegment()->_setCurrentScorePositionQuanta(first->getCurrentScorePositionQuanta());
    segment->insertIntoMelodyAtQuanta(sample.melody, sample.getNote(3), 16 * SXQuantaPerQuarterNote);
    EXPECT_NEAR(first->getDuration(), SampleSourceWave::noteLength, 0.01);
    EXPECT_GT(first->getNextNoteInSegment()->getDuration(), 0.1);
}

TEST(SXWaveSegmentEdits, FitTheSoundAroundTheNotes) {
    SampleMelody sample(1, 4);
    SXWaveSegment* segment = sample.melody->getWaveSegmentOfFirstNote();
    // The sound is 2 s long. In the first case the offset is 0.1 - 0.002 = 0.098 and the duration
    // 1.9 + 0.004 - 0.098 = 1.806. A margin shrinks to the sound that is there: a start at 0.001
    // leaves 0.001, and so does an end at 1.999. It also takes no more than half of the note: from
    // 0.497 to the next note at 0.5 there are 0.003 s, so 0.0015 remain. An end at 7 is cut to 2
    // and has no margin.
    struct {
        double firstStart, lastEnd;
        double startMargin, endMargin;
        double offset, duration;
        double expectedStartMargin, expectedEndMargin;
    } const cases[] = {
        {0.1, 1.9, 0.002, 0.004, 0.098, 1.806, 0.002, 0.004},
        {0.001, 1.9, 0.002, 0.002, 0, 1.902, 0.001, 0.002}, // from the start of the sound
        {0.1, 1.999, 0.002, 0.002, 0.098, 1.902, 0.002, 0.001},
        {0.497, 1.503, 0.002, 0.002, 0.4955, 1.009, 0.0015, 0.0015}, // half of a short note
        {0.1, 7, 0.002, 0.002, 0.098, 1.902, 0.002, 0},              // beyond the sound
    };
    for (const auto& values : cases) {
        SCOPED_TRACE(values.firstStart);
        sample.getNote(0)->_setStartInSourceWave(values.firstStart);
        sample.getNote(3)->_setEndInSourceWave(values.lastEnd);
        segment->updateTimeRange(segment->getNotes(), values.startMargin, values.endMargin);
        EXPECT_NEAR(segment->getTimeOffsetToSourceWave(), values.offset, 1e-9);
        EXPECT_NEAR(segment->getDuration(), values.duration, 1e-9);
        EXPECT_NEAR(segment->getStartMargin(), values.expectedStartMargin, 1e-9);
        EXPECT_NEAR(segment->getEndMargin(), values.expectedEndMargin, 1e-9);
        // There are 441 frames to a second, and a part of a frame is dropped: 1.806 s give 796.4,
        // so 796 frames. The small addend keeps a rounding error from costing a frame when the
        // product is whole.
        EXPECT_EQ(segment->getFrameCount(), static_cast<int32_t>(values.duration * 441 + 1e-6));
        SXWaveSegment::flushPendingTableUpdates();
    }
}

TEST(SXWaveSegmentEdits, TakeThePartOfASoundBetweenTwoTimes) {
    SampleMelody sample(0, 6);
    const ZKRef<SXWaveSegment> segment = ZKNew<SXWaveSegment>();
    ASSERT_EQ(segment->initFromDetectedSourceWave(sample.sourceWave, ZKAudioTimeStamp::createWithSongTime(0.4),
                                                  ZKAudioTimeStamp::createWithSongTime(2.1)),
              segment);
    const ZKRef<ZKList> notes = ZKList::createWithList(segment->getNotes());
    // The 0.1 s left of the note at 0 goes to its neighbour, which now begins at 0.4 instead of
    // 0.5. The note at 1.5 runs on to 2.1 in the same way.
    EXPECT_THAT(getStarts(notes), ElementsAre(0.4, 1, 1.5)); // too little is left of the first note and of the last one
    EXPECT_DOUBLE_EQ(segment->getLastNote()->getEndInSourceWave(), 2.1);
    EXPECT_NEAR(segment->getFirstNote()->getTimeAnchorPlayTime(), 0, 1e-9);

    const ZKRef<SXWaveSegment> empty = ZKNew<SXWaveSegment>();
    // A range past the end of the 3 s sound holds no notes, and initialising then returns null, as
    // it does without a source wave.
    EXPECT_EQ(empty->initFromDetectedSourceWave(sample.sourceWave, ZKAudioTimeStamp::createWithSongTime(50),
                                                ZKAudioTimeStamp::createWithSongTime(60)),
              nullptr);
    EXPECT_EQ(empty->initFromDetectedSourceWave(nullptr), nullptr);
}

TEST(SXWaveSegmentEdits, KeepWhatLiesMostlyInARange) {
    // A note stays if more than half of it is in the range. From 0.3 to 1.3 there are 0.2 s of the
    // note at 0, which goes, and 0.3 s of the one at 1, which stays; exactly half, as with a start
    // at 0.25, is not enough. The note at 1.5 is a silence: from 1.4 to 2.1 it would be the only
    // one left, so nothing is kept, and from 1.4 to 2.6 it is dropped from the front.
    struct {
        double start, end;
        std::vector<double> kept;
    } const cases[] = {
        {0.3, 1.3, {0.5, 1}},        {0.2, 1.2, {0, 0.5}}, {0.25, 1.2, {0.5}}, {0.6, 0.84, {}}, {0.6, 0.9, {0.5}},
        {0, 3, {0, 0.5, 1, 1.5, 2}}, {1.4, 2.1, {}},       {1.4, 2.6, {2}},    {5, 6, {}},
    };
    for (const auto& [start, end, kept] : cases) {
        SCOPED_TRACE(std::to_string(start) + " to " + std::to_string(end));
        // Trimming changes the segment in place, so each case starts from a fresh sample.
        SampleMelody sample(0, 5);
        const ZKRef<SXWaveSegment> segment = ZKNew<SXWaveSegment>();
        segment->initFromDetectedSourceWave(sample.sourceWave);
        const ZKRef<ZKList> notes = ZKList::createWithList(segment->getNotes());
        SXWaveSegment* result = segment->trimToSourceRange(start, end);
        EXPECT_EQ(result != nullptr, !kept.empty());
        if (result) {
            EXPECT_EQ(getStarts(segment->getNotes()), kept);
        }
    }
}

TEST(SXWaveSegmentEdits, AreTakenBackAndMadeAgain) {
    // Each edit is given the melody's first segment, whose six notes start at 0, 0.5 and so on up
    // to 2.5. An empty list of starts means that no segment is left in the melody.
    struct {
        const char* name;
        std::function<void(SampleMelody&, SXWaveSegment*)> edit;
        std::vector<std::vector<double>> starts; ///< of the notes of each segment
    } const edits[] = {
        {"split",
         [](SampleMelody& sample, SXWaveSegment* segment) {
             // The original keeps the notes before the split, and the returned segment holds the
             // others.
             SXWaveSegment* tail = segment->splitAtNotes(sample.getNotes({2}), false);
             EXPECT_EQ(tail, sample.getNote(2)->getWaveSegment());
             EXPECT_NE(tail, segment);
         },
         {{0, 0.5}, {1, 1.5, 2, 2.5}}},
        {"split at the first note",
         [](SampleMelody& sample, SXWaveSegment* segment) {
             EXPECT_EQ(segment->splitAtNotes(sample.getNotes({0}), false), segment);
         },
         {{0, 0.5, 1, 1.5, 2, 2.5}}},
        {"take notes out",
         [](SampleMelody& sample, SXWaveSegment* segment) {
             // With true the given notes leave the melody. They lay in the middle, so the rest
             // falls into two segments.
             segment->splitAtNotes(sample.getNotes({1, 2}), true);
         },
         {{0}, {1.5, 2, 2.5}}},
        {"take all out",
         [](SampleMelody& sample, SXWaveSegment* segment) {
             EXPECT_EQ(segment->splitAtNotes(segment->getNotes(), true), nullptr);
         },
         {}},
        {"split and join",
         [](SampleMelody& sample, SXWaveSegment* segment) {
             SXWaveSegment* tail = segment->splitAtNotes(sample.getNotes({2}), false);
             EXPECT_TRUE(segment->joinWithSegment(tail));
             // A segment refuses to be joined with itself.
             EXPECT_FALSE(segment->joinWithSegment(segment));
         },
         {{0, 0.5, 1, 1.5, 2, 2.5}}},
        {"take the detected notes",
         [](SampleMelody& sample, SXWaveSegment* segment) {
             // Only the tail takes the detected notes, so the first segment must keep its single
             // one.
             segment->splitAtNotes(sample.getNotes({1}), false)->takeNotesFromDetectedSourceWave(false, true);
         },
         {{0}, {0.5, 1, 1.5, 2, 2.5}}},
        {"play otherwise",
         [](SampleMelody& sample, SXWaveSegment* segment) {
             segment->applyPlayAlgorithm(SXPlayAlgorithmParams::createPercussive());
         },
         {{0, 0.5, 1, 1.5, 2, 2.5}}},
    };
    for (const auto& [name, edit, starts] : edits) {
        SCOPED_TRACE(name);
        SampleMelody sample(1, 6);
        const std::string before = getArchive(sample.melody);
        edit(sample, sample.melody->getWaveSegmentOfFirstNote());
        SXWaveSegment::flushPendingTableUpdates();
        const std::string after = getArchive(sample.melody);

        std::vector<std::vector<double>> foundStarts;
        for (SXWaveSegment* segment : ZKEach<SXWaveSegment>(sample.melody->getAllWaveSegments()))
            foundStarts.push_back(getStarts(segment->getNotes()));
        EXPECT_EQ(foundStarts, starts);
        EXPECT_EQ(sample.melody->getMelodyNotes()->getCount(),
                  std::accumulate(starts.begin(), starts.end(), 0, [](int32_t sum, const auto& notes) {
                      return sum + static_cast<int32_t>(notes.size());
                  }));

        ZKUndoManager* undoManager = sample.track->undoManager;
        // Closes the undo group, so that one undo takes back the whole edit, even a split and a
        // join together.
        undoManager->closeCurrentFrame();
        // The second round shows that a redone edit can be undone again.
        for (int32_t round = 0; round < 2; ++round) {
            undoManager->undo();
            undoManager->closeCurrentFrame();
            SXWaveSegment::flushPendingTableUpdates();
            // Compared outside the macro, so that a failure does not print two whole archives.
            EXPECT_TRUE(getArchive(sample.melody) == before);
            undoManager->redo();
            undoManager->closeCurrentFrame();
            SXWaveSegment::flushPendingTableUpdates();
            EXPECT_TRUE(getArchive(sample.melody) == after);
        }
    }
}

} // namespace
