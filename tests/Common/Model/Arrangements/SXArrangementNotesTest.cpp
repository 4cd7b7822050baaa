#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyNote.h"
#include "Common/Model/Playing/SXSonopticProcessor.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "tests/Common/Model/Melody/SampleEdits.h"
#include "tests/Common/Model/SourceWaves/SampleAnalysis.h"
#include "tests/ZKFoundation/Archives/SampleRecord.h"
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

// -- Undo

using Edit = void (*)(SXArrangement& arrangement, SampleChoice& choice);

SXTrack* chooseTrack(SXArrangement& arrangement, SampleChoice& choice) {
    return arrangement.getTrackAtIndex(choice.pick(arrangement.getTracks()->getCount()));
}

const Edit edits[] = {
    [](auto& a, auto& c) { a.insertTracks(c.pick(3), c.pick(4), chooseTrack(a, c)); },
    [](auto& a, auto& c) {
        const ZKRef<SXTrack> track = ZKNew<SXTrack>();
        track->createMelody();
        a.insertTrackAfterLastUsedTrack(track);
    },
    [](auto& a, auto& c) { a.removeTrack(chooseTrack(a, c)); },
    [](auto& a, auto& c) { a.moveTrackToIndex(chooseTrack(a, c), c.pick(a.getTracks()->getCount())); },
    [](auto& a, auto& c) {
        chooseTrack(a, c)->setName(c.oneOf({"Choir"_zk, "Bass"_zk}));
    },
    [](auto& a, auto& c) {
        SXTrack* track = chooseTrack(a, c);
        a.getAudioMixer()->_removeTrack(track->getMixerTrack());
        track->setMixerTrack(ZKNew<ZKAudioMixerTrack>());
        a.getAudioMixer()->_addTrack(track->getMixerTrack());
    },
    [](auto& a, auto& c) { a.setPlayTempo(c.between(0.5, 2)); },
    [](auto& a, auto& c) { a._setArrPitch(c.factor()); },
    [](auto& a, auto& c) { a._setArrFormant(c.factor()); },
    [](auto& a, auto& c) { a._setArrPortamentoTime(c.factor()); },
    [](auto& a, auto& c) { a.setSoundRange(c.seconds(), c.seconds()); },
    [](auto& a, auto& c) { a.getTimeTrack()->scaleTempo(c.between(0.5, 2), 0, 0); },
    [](auto& a, auto& c) { a.adoptSourceWaveTimeScale(chooseTrack(a, c)->getMelody(), c.flag()); },
    [](auto& a, auto& c) {
        a.takeScaleFromToneScale(ZTToneScale::createWithNameAndScaleSteps("C"_zk, "101101011010"_zk));
    },
    [](auto& a, auto& c) { a.getToneScale()->toggleMajorMinor(); },
};

TEST_F(SXArrangementNotes, AreThereAgainAfterEveryUndo) {
    arrangement->setPlayRangeIsMusical(false);
    arrangement->setCurrentTrack(arrangement->getTrackAtIndex(1));
    ZKUndoManager* undoManager = arrangement->getUndoManager();
    const auto getState = [&] {
        std::string state = archiveOf(arrangement);
        for (const SXTrack* track : ZKEach<SXTrack>(arrangement->getTracks()))
            state += std::to_string(track->getProcessor()->getSegments().size());
        return state + std::to_string(arrangement->getSoundStartTime()) +
               std::to_string(arrangement->getSoundEndTime());
    };
    for (uint32_t seed = 0; seed < 8; ++seed) {
        SampleChoice choice(seed);
        std::vector<std::string> states = {getState()};
        for (int32_t i = 0; i < 15; ++i) {
            ZKPoolScope editPool;
            edits[choice.pick(std::size(edits))](*arrangement, choice);
            if (undoManager->getCurrentFrameInvocationCount() == 0)
                continue;
            undoManager->closeCurrentFrame();
            states.push_back(getState());
        }
        for (size_t i = states.size() - 1; i > 0; --i) {
            undoManager->undo();
            ASSERT_TRUE(getState() == states[i - 1]) << seed << ", " << i;
        }
        for (size_t i = 1; i < states.size(); ++i) {
            undoManager->redo();
            ASSERT_TRUE(getState() == states[i]) << seed << ", " << i;
        }
    }
}

} // namespace
