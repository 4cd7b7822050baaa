/*
 * Checks what follows from a selection of notes: stepping to a neighbour, playing it and setting
 * the locators around it. SampleTransport writes down the playback requests as text, and takeLog
 * answers and empties that text, so each expectation covers only the calls since the last one. The
 * notes last half a second each, which gives the times expected here.
 */
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "tests/Common/UserInterface/Views/SampleNoteView.h"
#include "tests/Common/UserInterface/Views/SampleTransport.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

struct SXZoroViewSelection : NoteViewFixture, testing::Test {
    // Destroyed before ~NoteViewFixture runs, so the view is deactivated there without a
    // transport.
    SampleTransport transport;
};

} // namespace

TEST_F(SXZoroViewSelection, GoesFromNoteToNote) {
    struct Step {
        bool backwards;
        bool extends;
        std::vector<int32_t> selection; ///< every fourth note is a silence, which goes with the one before
    };
    // Each step starts from the selection the last one left, so their order matters. Notes 2 and 3
    // go together because 3 is a silence, and stepping back from note 0 stays there.
    for (const Step& step : std::initializer_list<Step>{{false, false, {0}},
                                                        {false, false, {1}},
                                                        {false, false, {2, 3}},
                                                        {false, false, {4}},
                                                        {true, false, {2, 3}},
                                                        {true, true, {1, 2, 3}},
                                                        {true, false, {0}},
                                                        {true, false, {0}}}) {
        view->selectAdjacentNote(step.backwards, false, step.extends);
        EXPECT_EQ(getSelection(), step.selection);
    }
    view->selectNote(sample.getNote(7));
    view->selectAdjacentNote(false, false, false);
    EXPECT_THAT(getSelection(), ElementsAre(0)) << "after the last one";
}

TEST_F(SXZoroViewSelection, IsPlayed) {
    ZKAction* command = ZKAction::actionWithName("SXPlaySelectionAction"_zk);
    view->selectNote(sample.getNote(1));
    view->playSelection(command);
    EXPECT_EQ(transport.takeLog(), "range 0.5 1.0; play; ");
    // The same command a second time stops what it started.
    view->playSelection(command);
    EXPECT_EQ(transport.takeLog(), "stop; ");
    view->playOriginal(command);
    EXPECT_EQ(transport.takeLog(), "original; range 0.5 1.0; play; ");
    // The second argument makes the step play its new selection. Note 2 brings the silence 3
    // along, hence a range from 1.0 to 2.0, after the original has been stopped and closed.
    EXPECT_DOUBLE_EQ(view->selectAdjacentNote(false, true, false), 1);
    EXPECT_EQ(transport.takeLog(), "stop; close; range 1.0 2.0; play; ");
}

TEST_F(SXZoroViewSelection, TakesTheLocatorsAlong) {
    view->selectNote(sample.getNote(1));
    view->setLocatorsToEncloseSelection(false);
    EXPECT_NEAR(sample.phrase->getArrPlayRangeStartPos(), 0.5, 1e-6);
    EXPECT_NEAR(sample.phrase->getArrPlayRangeEndPos(), 1, 1e-6);
    view->setQuantizeQuanta(-1);
    // With true, the range of 0.5 to 1 grows to the whole bar around it, 0 to 2 s.
    view->setLocatorsToEncloseSelection(true);
    EXPECT_NEAR(sample.phrase->getArrPlayRangeStartPos(), 0, 1e-6);
    EXPECT_NEAR(sample.phrase->getArrPlayRangeEndPos(), 2, 1e-6);
    melodyRep->deselectAllSubRepresentations();
    view->setLocatorsToEncloseSelection(false);
    // With nothing selected the range takes in all eight notes: 8 * 0.5 s = 4 s.
    EXPECT_NEAR(sample.phrase->getArrPlayRangeEndPos(), 4, 1e-6) << "all notes";
}
