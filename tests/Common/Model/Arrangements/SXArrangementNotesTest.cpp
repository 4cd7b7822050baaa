#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyNote.h"
#include "Common/Model/Playing/SXSonopticProcessor.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "tests/Common/Model/SourceWaves/SampleAnalysis.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// A phrase whose first track has the notes of a recording, at 120 quarter notes a minute.
class SXArrangementNotes : public Test {
protected:
    SXArrangementNotes() {
        const ZKRef<SampleAnalysis> analysis = ZKNew<SampleAnalysis>();
        analysis->setDuration(4);
        analysis->notes = {{0, 1}, {1, 2}, {2, 3}, {3, 4}};
        analysis->write(folder, "Voice.wav");
        arrangement->createUndoManager();
        arrangement->addNewTrack();
        arrangement->addNewTrack();
        getMelody(0)->takeNotesFromSoundFile(nullptr, pathOf(folder / "Voice.wav"), nullptr);
        getMelody(0)->findScorePositions(nullptr, 0);
        arrangement->getUndoManager()->closeCurrentFrame();
    }
    ~SXArrangementNotes() override { arrangement->releaseResources(); }

    SXMelody* getMelody(int32_t index) const { return arrangement->getTrackAtIndex(index)->getMelody(); }
    std::vector<double> getNoteStarts() const {
        std::vector<double> starts;
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(getMelody(0)->getMelodyNotes()))
            starts.push_back(note->getStartTime());
        return starts;
    }

    ZKPoolScope pool;
    TestFolder folder;
    ZKRef<SXArrangement> arrangement = ZKNew<SXArrangement>();
};

TEST_F(SXArrangementNotes, AreFound) {
    EXPECT_EQ(arrangement->getNumberOfTracksWithNotes(), 1);
    EXPECT_EQ(arrangement->getFirstEmptyTrack(), arrangement->getTrackAtIndex(1));
    EXPECT_TRUE(arrangement->isUnedited());
    EXPECT_EQ(arrangement->getSourceWaves()->getCount(), 1);
    EXPECT_EQ(textOf(arrangement->getSoundFilePaths()->getFirstObject<ZKFilePath>()), folder / "Voice.wav");
    EXPECT_NEAR(arrangement->getFirstNoteStartTime(), 0, 0.01);
    EXPECT_NEAR(arrangement->getLastNoteEndTime(), 4, 0.01);
    EXPECT_EQ(arrangement->getTrackAtIndex(0)->getProcessor()->getSegments().size(), 1u);
}

TEST_F(SXArrangementNotes, ComeBackWhenATempoEditIsGivenUp) {
    const std::vector<double> starts = getNoteStarts();
    arrangement->saveTimeScale();
    arrangement->getTimeTrack()->setTempoOfBarPosition(arrangement->getTimeTrack()->getFirstBarPosition(), 90, true);
    getMelody(0)->updateNoteTimesFromTimeTrack(nullptr);
    EXPECT_NE(getNoteStarts(), starts);
    arrangement->restoreTimeScale();
    EXPECT_THAT(getNoteStarts(), Pointwise(DoubleNear(1e-9), starts));
    EXPECT_EQ(arrangement->getTimeTrack()->getFirstBarPosition()->getTempo(), 120);
}

} // namespace
