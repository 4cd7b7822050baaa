#include "Common/Application/Windows/SXEditorController.h"
#include "Common/Model/Melody/SXMelodyNote.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "SampleStudio.h"

#include <gmock/gmock.h>
#include <map>

using namespace testing;

namespace {

class SXSonopticApplicationActionsTest : public Test, protected SampleStudio {
protected:
    SXMelody* getMelody() const { return phrase->getTrackAtIndex(0)->getMelody(); }
    void select(std::initializer_list<int32_t> notes) {
        const ZKRef<ZKList> selection = ZKNew<ZKList>();
        for (const int32_t index : notes)
            selection->addObject(getMelody()->getMelodyNotes()->getObjectAtIndex(index));
        application->getCurrentZoroView()->selectOnlyNotes(selection);
    }
    SXSonopticApplicationActionsTest() {
        application->setCurrentController(document->createEditorController(ZKList::createWithObjects(getMelody())));
    }
    /// Those of the names that are enabled, in one line.
    std::string getEnabled() {
        std::string enabled;
        for (const char* name : {"Double Tempo", "Equal Tempo", "Stretch", "Mute", "Reset Pitch", "Trill", "Beats"}) {
            static const std::map<std::string_view, const char*> actions = {
                {"Double Tempo", "SXArrTakeDoubleTempoAction"},
                {"Equal Tempo", "SXArrTakeEqualTempoAction"},
                {"Stretch", "SXStretchByTwoAction"},
                {"Mute", "SXMuteNotesAction"},
                {"Reset Pitch", "SXResetNotesPitchAction"},
                {"Trill", "SXSeparateTrillAction"},
                {"Beats", "SXSeparateNotesToBeatsAction"},
            };
            if (isEnabled(actions.at(name)))
                enabled += (enabled.empty() ? "" : ", ") + std::string(name);
        }
        return enabled;
    }
};

TEST_F(SXSonopticApplicationActionsTest, OffersWhatCanBeDone) {
    EXPECT_EQ(getEnabled(), "Double Tempo, Stretch");
    select({0});
    EXPECT_EQ(getEnabled(), "Double Tempo, Stretch, Mute, Trill, Beats");
    select({0, 1, 2});
    EXPECT_EQ(getEnabled(), "Double Tempo, Stretch, Mute, Beats");
    getMelody()->getFirstNote()->_setPitchOffset(100);
    EXPECT_EQ(getEnabled(), "Double Tempo, Stretch, Mute, Reset Pitch, Beats");
    application->setCurrentController(nullptr);
    EXPECT_EQ(getEnabled(), "");
}

TEST_F(SXSonopticApplicationActionsTest, KeepsQuietWithoutADocument) {
    application->setCurrentController(nullptr);
    testing::internal::CaptureStdout();
    for (const char* name : {"SXStartPlayingAction", "SXGotoNextBarAction", "SXToggleRecordingAction",
                             "SXEmptyAllTracksAction", "SXMuteNotesAction", "SXTempoTappingQuarterBeatAction",
                             "SXToggleScrubStateAction", "SXShowMixerAction", "SXRedetectWithCustomParametersAction"})
        perform(name);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
    EXPECT_FALSE(timeManager->isPlaying());
}

TEST_F(SXSonopticApplicationActionsTest, EmptiesAllTracksAfterAQuestion) {
    answer("Cancel");
    perform("SXEmptyAllTracksAction");
    EXPECT_EQ(phrase->getMelodiesWithNotes()->getCount(), 1);
    answer("Yes");
    perform("SXEmptyAllTracksAction");
    EXPECT_EQ(phrase->getMelodiesWithNotes()->getCount(), 0);
    EXPECT_EQ(takeUndoTitle(), "Cutting Notes");
    phrase->getUndoManager()->undo();
    EXPECT_EQ(phrase->getMelodiesWithNotes()->getCount(), 1);
}

} // namespace
