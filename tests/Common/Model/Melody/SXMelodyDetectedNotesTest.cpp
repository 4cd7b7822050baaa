#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "tests/Common/Model/Melody/SampleMelody.h"
#include "tests/Common/Model/SourceWaves/SampleAnalysis.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gtest/gtest.h>

namespace {

/// An empty melody, and a recording of two notes of half a second.
class SXMelodyDetectedNotes : public testing::Test {
protected:
    SXMelodyDetectedNotes() {
        analysis->write(folder, "Take 3.wav");
        sample.melody->setInitialName("Track 1"_zk);
    }

    bool take() { return sample.melody->takeNotesFromSoundFile(nullptr, pathOf(folder / "Take 3.wav"), nullptr); }
    std::vector<double> getTimes() {
        std::vector<double> times;
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(sample.melody->getMelodyNotes()))
            times.push_back(note->getTimeAnchorPlayTime());
        return times;
    }

    TestFolder folder;
    SampleMelody sample{0, 1};
    const ZKRef<SampleAnalysis> analysis = ZKNew<SampleAnalysis>();
};

TEST_F(SXMelodyDetectedNotes, NameTheMelodyAfterTheirSound) {
    EXPECT_TRUE(sample.melody->isMelodyNameInitial());
    ASSERT_TRUE(take());
    EXPECT_EQ(textOf(sample.melody->getMelodyName()), "Take 3");
    EXPECT_FALSE(sample.melody->isMelodyNameInitial());
    EXPECT_TRUE(sample.melody->tookDetectedNotes());
    EXPECT_EQ(getTimes(), std::vector({0.0, 0.5}));
}

TEST_F(SXMelodyDetectedNotes, LeaveTheMelodyAloneWhenThereAreNone) {
    std::filesystem::remove(folder / "Take 3.wav");
    EXPECT_FALSE(take());
    EXPECT_EQ(textOf(sample.melody->getMelodyName()), "Track 1");
    EXPECT_EQ(sample.melody->getAllWaveSegments()->getCount(), 0);
}

TEST_F(SXMelodyDetectedNotes, AreFoundAgainWhereTheOldOnesWere) {
    ASSERT_TRUE(take());
    sample.melody->moveInTime(2, 0);
    const std::vector<double> times = getTimes();
    const ZKRef<SXMelodyNote> oldNote = sample.getNote(0);
    ZKUndoManager* undoManager = sample.track->undoManager;
    undoManager->closeCurrentFrame();

    sample.melody->redetectNotes(oldNote->getSourceWave());
    undoManager->closeCurrentFrame();
    EXPECT_NE(sample.getNote(0), oldNote);
    EXPECT_EQ(getTimes(), times);
    EXPECT_EQ(sample.melody->getAllWaveSegments()->getCount(), 1);
    undoManager->undo();
    EXPECT_EQ(sample.getNote(0), oldNote);
    EXPECT_EQ(getTimes(), times);
}

TEST_F(SXMelodyDetectedNotes, BeginWhereTheOldOnesDidAtAnotherSpeed) {
    analysis->setDuration(8);
    analysis->notes = {{0, 2}, {2, 4}, {4, 6}, {6, 8}};
    analysis->write(folder, "Take 3.wav");
    ASSERT_TRUE(take());
    sample.melody->moveInTime(3, 0);
    sample.melody->scaleTimeByAction("SXReduceByTwoAction"_zk);
    const std::vector<double> times = getTimes();
    ASSERT_LT(times[3] - times[0], 4);
    sample.melody->redetectNotes(sample.getNote(0)->getSourceWave());
    ASSERT_EQ(getTimes().size(), 4U);
    EXPECT_NEAR(getTimes()[0], times[0], 0.01);
}

TEST_F(SXMelodyDetectedNotes, BringTheirPitchesWhereTheyReplaceATakeWithoutAny) {
    const ZKRef<SampleAnalysis> muted = ZKNew<SampleAnalysis>();
    muted->notes = {{0, 1, 6900, SXMelodyNote::Silence}};
    muted->isDetected = false;
    muted->write(folder, "Take 2.wav");
    const auto record = [this](const char* name) {
        return sample.melody->insertSoundFile({.path = pathOf(folder / name), .playTime = 2, .length = 1});
    };
    ASSERT_TRUE(record("Take 2.wav"));
    ASSERT_FALSE(sample.melody->notesHaveTonalMeaning());
    ASSERT_TRUE(record("Take 3.wav"));
    EXPECT_TRUE(sample.melody->notesHaveTonalMeaning());
    EXPECT_EQ(getTimes(), std::vector({2.0, 2.5}));
}

} // namespace
