/*
 * Runs the commands that detect, correct and save the pitch analysis of a recording, and checks
 * what this does to songs, to undo and to the .sxd file beside the sound. Two songs play Lead.wav,
 * and a definition editor can be opened to correct the same analysis from elsewhere. A test hands
 * in the answers first, then acts, then takes the questions that were asked and compares them in
 * order. An undo step has to be closed, by endAction or closeCurrentFrame, before it is taken
 * back. Songs and analysis are compared as text, made by UndoWatch and describeAnalysis.
 */
#include "Common/Application/Documents/SXDefArrangementDocument.h"
#include "Common/Application/ToneScales/ZTToneScaleController.h"
#include "Common/Application/Windows/SXEditorController.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "tests/Common/Application/Application/SampleStudio.h"
#include "tests/Common/Model/SamplePitches.h"
#include "tests/Common/Model/UndoWatch.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// Two tracks of a song play one recording, and so does a second song. The user edits the notes of the first track.
class SXDetectionActionsTest : public Test, protected SampleStudio {
protected:
    // The base class has made document and phrase, and otherDocument is initialised as a member,
    // before this body runs.
    SXDetectionActionsTest() {
        document->importSoundFile(pathOf("Lead.wav"));
        otherDocument->importSoundFile(pathOf("Lead.wav"));
        // The second note of each melody goes up by 300 cents. A melody thus differs from what was
        // detected, and a new detection that drops the edit shows in getPitches.
        for (SXArrangement* song : {phrase.get(), otherDocument->getArrangement()})
            for (SXMelody* melody : ZKEach<SXMelody>(song->getMelodiesWithNotes()))
                melody->moveNotesPitch(ZKList::createWithObjects(getNote(melody, 1)), 300, SXPitchModeFree, false,
                                       nullptr, 0);
        // Importing and moving are no steps of the test, so the first undo must not reach them.
        for (SXArrangementDocument* song : {document.get(), otherDocument.get()})
            song->clearUndoHistory();
        // The editor holds the melody of the first track alone, while the second track plays the
        // same recording.
        application->setCurrentController(document->createEditorController(ZKList::createWithObjects(getMelody(0))));
    }

    static SXMelodyNote* getNote(SXMelody* melody, int32_t index) {
        return melody->getMelodyNotes()->getObjectAtIndex<SXMelodyNote>(index);
    }
    SXMelody* getMelody(int32_t track) const { return phrase->getTrackAtIndex(track)->getMelody(); }
    // Asks the first note for its segment, so the melody of the first track must have notes.
    SXSourceWave* getWave() const { return getMelody(0)->getWaveSegmentOfFirstNote()->getSourceWave(); }
    // Gives pitches in tens of cents, so that differences of a few cents seldom count: a note at
    // 5304 cents becomes 530.
    static std::vector<float> getPitches(SXMelody* melody) {
        std::vector<float> pitches;
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(melody->getMelodyNotes()))
            pitches.push_back(std::round(note->getPitch() / 10));
        return pitches;
    }
    // Writes flat curves over the frames of the note straight into the source wave, which other
    // melodies share. It does not close the undo step; that is left to the caller.
    static void correctPitch(SXMelodyNote* note, float cents) {
        SXSourceWave* wave = note->getSourceWave();
        const int32_t start = wave->getFrameForTime(note->getStartInSourceWave());
        // The end frame is not part of the note: from frame 1000 to 1500 there are 500 values.
        const auto count = static_cast<size_t>(wave->getFrameForTime(note->getEndInSourceWave()) - start);
        const auto makeCurve = [&](double value) {
            return SamplePitches::makeData(std::vector<float>(count, static_cast<float>(value)));
        };
        // The first curve is the length of one period in frames, the second the pitch in cents. At
        // 44100 frames a second and 441 Hz, a period has 100 frames.
        wave->_setPitchDetectionValues(makeCurve(wave->getSampleRate() / ZTToneScale::centsToHertz(cents)),
                                       makeCurve(cents), makeCurve(1), start, static_cast<int32_t>(count));
    }
    /// The whole analysis, but for how often it was saved.
    std::string describeAnalysis() const {
        // Writing the file raises this count, so two analyses that are otherwise equal would
        // differ by it.
        constexpr ArchivedText::Omission saveCount[] = {{"SXSourceWave", -1}};
        return ArchivedText::of(getWave(), saveCount);
    }
    // Takes the last document of the application as the new editor. That editor is in front
    // afterwards, so a test that goes on in the song has to set the current controller again.
    SXDefArrangementDocument* openDefinitionEditor() {
        application->openDefinitionEditor(pathOf("Lead.wav"));
        return application->getDocuments()->getLastObject<SXDefArrangementDocument>();
    }
    /// In an editor of its own; the song is in front again afterwards.
    void correctPitchElsewhere(int32_t noteIndex, float cents, const char* button) {
        // Kept because opening the definition editor changes the current controller.
        SXZoroViewController* editor = application->getCurrentController();
        const ZKRef<SXDefArrangementDocument> definition = openDefinitionEditor();
        // A failed assertion leaves this helper, not the test that called it.
        ASSERT_TRUE(definition);
        correctPitch(
            getNote(definition->getArrangement()->getMelodiesWithNotes()->getFirstObject<SXMelody>(), noteIndex),
            cents);
        // Closes the correction as a step of the definition's own history before the window closes
        // and asks about it.
        definition->getUndoManager()->closeCurrentFrame();
        // Must come before closeWindows, which asks the question and needs the answer at once.
        answer(button);
        definition->closeWindows();
        EXPECT_THAT(takeQuestions(), ElementsAre("Save melody definition?"));
        application->setCurrentController(editor);
    }
    // Closes the step of the song and forgets the questions asked so far, so that later checks see
    // new ones alone.
    void endAction() {
        phrase->getUndoManager()->closeCurrentFrame();
        questions.clear();
    }

    const ZKRef<SXArrangementDocument> otherDocument = openNewDocument();
};

TEST_F(SXDetectionActionsTest, ChangeOnlyTheMelodyThatTheyAreAbout) {
    // These snapshots are taken once for all four actions. Each round therefore has to end with an
    // undo that leads back to them.
    const std::vector<float> edited = getPitches(getMelody(0));
    const std::string before = UndoWatch::describe(phrase);
    const std::string analysis = describeAnalysis();
    const std::string otherSong = UndoWatch::describe(otherDocument->getArrangement());
    for (const auto& [action, step] : {std::pair{"SXRedetectWithCustomParametersAction", "Redetect Audio File"},
                                       {"SXResetDetectionToPercussiveModeAction", "Reset Detection to Percussive Mode"},
                                       {"SXResetDetectionToMelodicModeAction", "Reset Detection to Melodic Mode"},
                                       {"SXDecreaseSeparationSensitivityAction", "Changing Note Separation"}}) {
        SCOPED_TRACE(action);
        answer("Yes");
        perform(action);
        EXPECT_EQ(takeUndoTitle(), step);
        endAction();
        EXPECT_TRUE(document->isDocumentEdited());
        EXPECT_NE(getPitches(getMelody(0)), edited);
        // The second track plays the same recording but is not in the editor, so it keeps its
        // moved note.
        EXPECT_EQ(getPitches(getMelody(1)), edited);
        EXPECT_EQ(UndoWatch::compare("Other song", otherSong, UndoWatch::describe(otherDocument->getArrangement())),
                  "");
        EXPECT_FALSE(otherDocument->isDocumentEdited());

        const std::string after = UndoWatch::describe(phrase);
        const std::string newAnalysis = describeAnalysis();
        // The second round shows that redo has left everything in a state from which undo works
        // again.
        for (int round = 0; round < 2; ++round) {
            phrase->getUndoManager()->undo();
            EXPECT_EQ(UndoWatch::compare("Undo", before, UndoWatch::describe(phrase)), "");
            EXPECT_EQ(UndoWatch::compare("Undo", analysis, describeAnalysis()), "");
            EXPECT_FALSE(document->isDocumentEdited());
            phrase->getUndoManager()->redo();
            EXPECT_EQ(UndoWatch::compare("Redo", after, UndoWatch::describe(phrase)), "");
            EXPECT_EQ(UndoWatch::compare("Redo", newAnalysis, describeAnalysis()), "");
        }
        // Back to the snapshots taken before the loop, for the next action.
        phrase->getUndoManager()->undo();
    }
}

// As the whole song may be. Who wants a new detection gets the pitches that it finds.
TEST_F(SXDetectionActionsTest, KeepAMelodyTransposedOnlyWhereItsNotesAreSeparatedInAnotherWay) {
    SXMelody* melody = getMelody(0);
    // How far the first note lies from the pitch that was detected for it: 5900 cents with a
    // centre of 5700 gives 200.
    const auto getMove = [&] { return getNote(melody, 0)->getPitch() - getNote(melody, 0)->getOrigPitchCenter(); };
    // Changing the separation keeps the 200 cents; a new detection puts the notes on the pitches
    // it finds, which gives 0.
    for (const auto& [action, move] : {std::pair{"SXDecreaseSeparationSensitivityAction", 200.0F},
                                       {"SXIncreaseSeparationSensitivityAction", 200.0F},
                                       {"SXResetDetectionToMelodicModeAction", 0.0F},
                                       {"SXRedetectWithCustomParametersAction", 0.0F}}) {
        SCOPED_TRACE(action);
        // Takes away what the round before has left, and the 300 cents of the fixture, so that
        // each action starts from exactly 200.
        melody->resetNotesPitch(melody->getMelodyNotes(), 0);
        melody->moveNotesPitch(melody->getMelodyNotes(), 200, SXPitchModeFree, false, nullptr, 0);
        answer("Yes");
        perform(action);
        EXPECT_NEAR(getMove(), move, 0.1);
        endAction();
    }
}

TEST_F(SXDetectionActionsTest, AreTakenBackWithoutWhatOthersHaveCorrectedSince) {
    constexpr int32_t corrected = 2;
    const float heard = getNote(getMelody(0), corrected)->getOrigPitchCenter();
    // "Save" has to come last: it leaves the correction in the analysis, and then the first case
    // could no longer expect the pitch that was heard.
    for (const auto& [button, center] : {std::pair{"Don't save", heard}, {"Save", heard + 1200}}) {
        SCOPED_TRACE(button);
        answer("Yes");
        perform("SXRedetectWithCustomParametersAction");
        endAction();
        // The correction, an octave up, comes from another document after the detection and is not
        // a step of the song's history.
        correctPitchElsewhere(corrected, heard + 1200, button);
        const std::string analysis = describeAnalysis();
        // Held by a reference, because undo takes this note out of the melody and the checks below
        // compare its address.
        const ZKRef<SXMelodyNote> newNote = getNote(getMelody(0), corrected);
        for (int round = 0; round < 2; ++round) {
            phrase->getUndoManager()->undo();
            // Undo brings back other note objects, yet with the pitch that the analysis has now,
            // not the one from before the correction.
            EXPECT_NE(getNote(getMelody(0), corrected), newNote);
            EXPECT_NEAR(getNote(getMelody(0), corrected)->getOrigPitchCenter(), center, 5);
            phrase->getUndoManager()->redo();
            EXPECT_EQ(getNote(getMelody(0), corrected), newNote);
            EXPECT_NEAR(newNote->getOrigPitchCenter(), center, 5);
            // Undo and redo together have to leave the analysis as it was after the correction.
            EXPECT_EQ(UndoWatch::compare("Analysis", analysis, describeAnalysis()), "");
        }
    }
}

// The tone scale, too, belongs to the analysis that somebody else has saved.
TEST_F(SXDetectionActionsTest, LeaveTheWholeAnalysisToWhoeverHasSavedItSince) {
    for (const char* action : {"SXResetDetectionToPercussiveModeAction", "SXResetDetectionToMelodicModeAction"}) {
        SCOPED_TRACE(action);
        perform(action);
        endAction();
        // Saved after the action has closed its step, so undo finds an analysis that is no longer
        // the one the action has made.
        correctPitchElsewhere(2, 7500, "Save");
        const std::string analysis = describeAnalysis();
        phrase->getUndoManager()->undo();
        // Neither undo nor redo may change the analysis now, not even the parts that the
        // correction did not touch.
        EXPECT_EQ(UndoWatch::compare("Undo", analysis, describeAnalysis()), "");
        phrase->getUndoManager()->redo();
        EXPECT_EQ(UndoWatch::compare("Redo", analysis, describeAnalysis()), "");
    }
}

TEST_F(SXDetectionActionsTest, SaveNothingWhileTheAnalysisIsCorrectedElsewhere) {
    SXZoroViewController* editor = application->getCurrentController();
    const ZKRef<SXDefArrangementDocument> definition = openDefinitionEditor();
    ASSERT_TRUE(definition);
    // The song is in front again, but the definition editor stays open. That alone makes both
    // actions refuse.
    application->setCurrentController(editor);
    const std::string analysis = describeAnalysis();
    for (const char* action :
         {"SXResetBaseSourceWaveToCurrentMelodyStateAction", "SXSetAllToArrangementPropertiesAction"}) {
        // The refusal is a message that has to be answered, too.
        answer("OK");
        perform(action);
        EXPECT_THAT(takeQuestions(), ElementsAre("The SXD File for Lead.wav is already open in a Definition Editor!"));
        EXPECT_EQ(UndoWatch::compare(action, analysis, describeAnalysis()), "");
    }
}

TEST_F(SXDetectionActionsTest, AreTakenBackOnlyOnceTheAnalysisIsNoLongerCorrectedElsewhere) {
    // The state before both steps that follow, to which the undo at the end has to lead.
    const std::string former = describeAnalysis();
    // The first of two steps in the song's history: a corrected note, closed by itself. The
    // detection below is the second.
    correctPitch(getNote(getMelody(0), 2), 7500);
    endAction();
    perform("SXResetDetectionToPercussiveModeAction");
    endAction();
    SXZoroViewController* editor = application->getCurrentController();
    const ZKRef<SXDefArrangementDocument> definition = openDefinitionEditor();
    ASSERT_TRUE(definition);
    application->setCurrentController(editor);
    const ZKRef<ZKMenuItem> bothSteps = ZKNew<ZKMenuItem>();
    // The tag tells the undo action how many steps to take back in one go.
    bothSteps->setTag(2);
    ZKAction* undoBoth = ZKAction::actionWithName("ZKUndoHistory"_zk);
    undoBoth->setMenuItem(bothSteps);
    // First the definition is merely open, then it has a correction of its own. Undo is refused in
    // both cases.
    for (const bool isCorrected : {false, true}) {
        SCOPED_TRACE(isCorrected);
        if (isCorrected) {
            correctPitch(getNote(definition->getArrangement()->getMelodiesWithNotes()->getFirstObject<SXMelody>(), 1),
                         7000);
            definition->getUndoManager()->closeCurrentFrame();
        }
        // Taken anew in each round, because the correction above changes the analysis that the
        // song plays.
        const std::string song = UndoWatch::describe(phrase);
        const std::string analysis = describeAnalysis();
        answer("OK");
        document->performAction(undoBoth);
        EXPECT_THAT(takeQuestions(), ElementsAre("The SXD File for Lead.wav is already open in a Definition Editor!"));
        // A refused undo must not have taken back one of the two steps before it stopped.
        EXPECT_EQ(UndoWatch::compare("Song", song, UndoWatch::describe(phrase)), "");
        EXPECT_EQ(UndoWatch::compare("Analysis", analysis, describeAnalysis()), "");
    }
    // Closing without saving drops the correction made in the definition, and after that nothing
    // stands in the way of the same undo action.
    answer("Don't save");
    definition->closeWindows();
    // Removes the question about the definition, which is not what this test is about.
    takeQuestions();
    document->performAction(undoBoth);
    EXPECT_EQ(UndoWatch::compare("Undo", former, describeAnalysis()), "");
}

TEST_F(SXDetectionActionsTest, TakeBackTheWholeAnalysisThatWasMadeOfTheNotes) {
    // Makes the song differ from the analysis in its tone scale as well. It is closed as a step of
    // its own, so that the undo below takes back the saving alone.
    phrase->getToneScale()->_setKeyBaseNote(5);
    endAction();
    const std::string before = describeAnalysis();
    answer("Save SXD");
    perform("SXResetBaseSourceWaveToCurrentMelodyStateAction");
    EXPECT_EQ(takeUndoTitle(), "Save SXD from Current Edit State");
    endAction();
    const std::string after = describeAnalysis();
    // Without a difference here, the comparisons after undo and redo would prove nothing.
    EXPECT_NE(after, before);
    phrase->getUndoManager()->undo();
    EXPECT_EQ(UndoWatch::compare("Undo", before, describeAnalysis()), "");
    phrase->getUndoManager()->redo();
    EXPECT_EQ(UndoWatch::compare("Redo", after, describeAnalysis()), "");
}

TEST_F(SXDetectionActionsTest, AreSavedWithoutLosingTheSongThatOthersSaveMeanwhile) {
    // The file that the save dialog gives back, as the document has no path yet.
    chooser.answer = {folder / "Song.sar"};
    ASSERT_TRUE(document->save());
    // Leaves the analysis with something to save, so that saving the song first asks about the
    // melody definition.
    getWave()->didChangeForGood();
    // The song's file is replaced while that first question is open. A check made before the
    // question would miss it.
    desktop.later([this] { folder.write("Song.sar", "theirs"); });
    // The answers are used in order: "Save" for the melody definition, "Cancel" for the song that
    // somebody else has saved.
    answer("Save");
    answer("Cancel");
    EXPECT_FALSE(document->save());
    EXPECT_THAT(takeQuestions(), ElementsAre("Save melody definition of Lead.wav?",
                                             HasSubstr("Song.sar has been saved by somebody else")));
    EXPECT_EQ(folder.read("Song.sar"), "theirs");
}

// Another program, or another user.
TEST_F(SXDetectionActionsTest, LeaveAnAnalysisAloneThatOthersHaveSavedMeanwhile) {
    const std::string question =
        "Lead.wav.sxd has been saved by somebody else since it was opened. Do you want to replace "
        "it? The other changes will be lost.";
    // The former content is read once, when the lambda is made, so each call writes the same text.
    // Removing the file first puts a new file in its place instead of writing into the old one.
    const auto saveAsOthers = [this, former = folder.read("Lead.wav.sxd")] {
        std::filesystem::remove(folder / "Lead.wav.sxd");
        folder.write("Lead.wav.sxd", former + "more");
        return former + "more";
    };
    std::string others = saveAsOthers();
    // The detection changes the analysis in the program but leaves the file of the others as it
    // is; the question comes when the song is saved.
    perform("SXResetDetectionToPercussiveModeAction");
    endAction();
    EXPECT_EQ(folder.read("Lead.wav.sxd"), others);
    // "Cancel" comes twice, to show that one refusal does not settle the question for a later
    // change. "Replace" comes last, because it ends the difference.
    for (const char* button : {"Cancel", "Cancel", "Replace"}) {
        answer(button);
        // The song itself is saved whichever button is chosen; the answer decides about the
        // analysis alone.
        ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
        EXPECT_THAT(takeQuestions(), ElementsAre(question));
        // Compares the text; two pointers to characters would be compared by address.
        const bool isLeft = button == std::string("Cancel");
        EXPECT_EQ(folder.read("Lead.wav.sxd") == others, isLeft);
        ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
        EXPECT_THAT(takeQuestions(), IsEmpty()) << "before one of both analyses has changed";
        if (isLeft) {
            // A new change to the analysis, so that the question is due again in the next round.
            perform("SXResetDetectionToPercussiveModeAction");
            endAction();
        }
    }

    getWave()->didChangeForGood();
    desktop.later([&] { others = saveAsOthers(); }); // while he is asked whether to save his own
    // One answer for each of two questions: he wants to save his own analysis, but then not in
    // place of the one that has appeared meanwhile.
    answer("Save");
    answer("Cancel");
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    EXPECT_THAT(takeQuestions(), ElementsAre("Save melody definition of Lead.wav?", question));
    EXPECT_EQ(folder.read("Lead.wav.sxd"), others);

    others = saveAsOthers();
    // "Cancel" leaves the file of the others in place, so the round with "Replace" starts from the
    // same conflict.
    for (const char* button : {"Cancel", "Replace"}) {
        answer("Save SXD");
        desktop.later([&] { answer(button); });
        perform("SXResetBaseSourceWaveToCurrentMelodyStateAction");
        EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("Do You Really Want to Set the SXD File"), question));
        EXPECT_EQ(folder.read("Lead.wav.sxd") == others, button == std::string("Cancel"));
    }

    others = saveAsOthers();
    const ZKRef<SXDefArrangementDocument> definition = openDefinitionEditor();
    // Read from the second track, which the definition editor does not show, to see that a
    // correction reaches the songs through the shared analysis.
    const float corrected = getNote(getMelody(1), 2)->getOrigPitchCenter() + 1200;
    correctPitch(getNote(definition->getArrangement()->getMelodiesWithNotes()->getFirstObject<SXMelody>(), 2),
                 corrected);
    definition->getUndoManager()->closeCurrentFrame();
    // Closing asks whether to save and then, as the file is no longer the one that was read,
    // whether to replace it.
    answer("Save");
    desktop.later([&] { answer("Cancel"); });
    definition->closeWindows();
    EXPECT_THAT(takeQuestions(), ElementsAre("Save melody definition?", question));
    EXPECT_EQ(folder.read("Lead.wav.sxd"), others);
    EXPECT_NEAR(getNote(getMelody(1), 2)->getOrigPitchCenter(), corrected, 5) << "for as long as the program runs";
}

TEST_F(SXDetectionActionsTest, LeaveNextSongsTheAnalysisOfOthersForWhichHeHasGivenUpHisOwn) {
    const ZKRef<SXDefArrangementDocument> definition = openDefinitionEditor();
    SXMelodyNote* note = getNote(definition->getArrangement()->getMelodiesWithNotes()->getFirstObject<SXMelody>(), 2);
    correctPitch(note, note->getOrigPitchCenter() + 1200);
    definition->getUndoManager()->closeCurrentFrame();
    // The file changes after the definition was opened, so saving the definition has to ask first.
    folder.write("Lead.wav.sxd", folder.read("Lead.wav.sxd") + "more");
    // "Cancel" gives up the saving, not yet the correction. That is given up when the window is
    // closed with "Don't save".
    answer("Cancel");
    definition->save();
    answer("Don't save");
    definition->closeWindows();
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("saved by somebody else"), "Save melody definition?"));
    // If the pool still kept the analysis that was given up, a song opened later would get that
    // instead of the one in the file.
    EXPECT_FALSE(SXSourceWavePool::getSharedPool()->hasUnwrittenAnalysis(pathOf("Lead.wav")));
}

TEST_F(SXDetectionActionsTest, GiveSongsTheNotesAsTheyAreBeingCorrectedElsewhere) {
    constexpr int32_t corrected = 2;
    const float heard = getNote(getMelody(0), corrected)->getOrigPitchCenter();
    const ZKRef<SXDefArrangementDocument> definition = openDefinitionEditor();
    ASSERT_TRUE(definition);
    correctPitch(getNote(definition->getArrangement()->getMelodiesWithNotes()->getFirstObject<SXMelody>(), corrected),
                 heard + 1200);
    definition->getUndoManager()->closeCurrentFrame();
    // Opened while the correction is neither saved nor given up. The song has to sound like those
    // that are open already.
    const ZKRef<SXArrangementDocument> newSong = openNewDocument();
    ASSERT_TRUE(newSong->importSoundFile(pathOf("Lead.wav")));
    SXMelody* melody = newSong->getArrangement()->getMelodiesWithNotes()->getFirstObject<SXMelody>();
    EXPECT_NEAR(getNote(melody, corrected)->getOrigPitchCenter(), heard + 1200, 5);
    // Making the notes anew from the wave has to give the corrected pitch as well, not the one in
    // the file.
    melody->redetectNotes(getWave());
    EXPECT_NEAR(getNote(melody, corrected)->getOrigPitchCenter(), heard + 1200, 5);
    answer("Don't save");
    definition->closeWindows();
    // Giving up the correction reaches this song too, although it was opened after the correction
    // was made.
    EXPECT_NEAR(getNote(melody, corrected)->getOrigPitchCenter(), heard, 5);
}

// Here another program has saved the analysis, too: nobody is there to say whether that may be replaced.
TEST_F(SXDetectionActionsTest, KeepWhatWasOnlyTriedBesideTheAnalysisInACrash) {
    const ZKRef<SXDefArrangementDocument> definition = openDefinitionEditor();
    ASSERT_TRUE(definition);
    const ZKRef<SXMelody> melody = definition->getArrangement()->getMelodiesWithNotes()->getFirstObject<SXMelody>();
    const float corrected = getNote(melody, 2)->getOrigPitchCenter() + 1200;
    correctPitch(getNote(melody, 2), corrected);
    definition->getUndoManager()->closeCurrentFrame();
    // A second document with unsaved changes: it has a path but was not written there, and the new
    // track gives it something to keep.
    const ZKRef<SXArrangementDocument> newSong = openNewDocument();
    newSong->setFilePath(pathOf("New.sar"));
    newSong->getArrangement()->addNewTrack();
    newSong->getUndoManager()->closeCurrentFrame();
    const std::string before = describeAnalysis();
    // The file of the others differs from the one that was opened, so the program must neither
    // replace it nor ask.
    const std::string others = folder.read("Lead.wav.sxd") + "more";
    std::filesystem::remove(folder / "Lead.wav.sxd");
    folder.write("Lead.wav.sxd", others);

    const std::string copy = folder / "Lead.wav (unsaved changes).sxd";
    std::string told;
    // The callback gets one sentence for each copy. They are joined with line breaks, so that
    // their number and order are checked, too.
    application->keepCopies(
        [&](ZKString* sentence, ZKFilePath*) { told += sentence->getUTF8String() + std::string("\n"); });
    EXPECT_THAT(takeQuestions(), IsEmpty());
    EXPECT_EQ(told, "The unsaved changes of " + folder / "Lead.wav.sxd" + " are in " + copy +
                        ". To go on with them, rename that file to Lead.wav.sxd.\nThe unsaved changes of " +
                        folder / "New.sar" + " are in " + folder / "New (unsaved changes).sar" + ".\n");
    // The copy lies beside the analysis. File and analysis stay as they were, and the definition
    // still counts as edited.
    EXPECT_EQ(folder.read("Lead.wav.sxd"), others);
    EXPECT_EQ(UndoWatch::compare("Crash", before, describeAnalysis()), "");
    EXPECT_TRUE(definition->isDocumentEdited());

    // Where the sound's disk is missing, a copy would be hidden when that is back.
    std::filesystem::rename(folder / "Lead.wav", folder / "Away.wav");
    std::filesystem::create_directory(folder / "Home");
    // Sends the copy into the folder of the test instead of the user's real home directory.
    setenv("HOME", (folder / "Home").c_str(), 1);
    told.clear();
    application->keepCopies([&](ZKString* sentence, ZKFilePath*) { told += sentence->getUTF8String(); });
    EXPECT_TRUE(pathOf("Home/Lead.wav (unsaved changes).sxd")->isFile());
    EXPECT_THAT(told, HasSubstr("To go on with them, move that file to " + folder / "Lead.wav.sxd" + "."));
    // The sound is needed at its place again to read the first copy, the one that was written
    // beside it.
    std::filesystem::rename(folder / "Away.wav", folder / "Lead.wav");

    definition->clearUndoHistory();
    newSong->clearUndoHistory();

    // The wave being decoded needs to know which file it belongs to. The path is shared by the
    // class, so it is reset even if the assertion below leaves the test.
    SXSourceWave::setCurrentReadPath(pathOf("Lead.wav"));
    const ZKScopeExit end([] { SXSourceWave::setCurrentReadPath(nullptr); });
    const ZKRef<SXSourceWave> kept = ZKCast<SXSourceWave>(
        ZKNew<ZKUnarchiver>()->decodeObjectForChunk("DATA"_zk, pathOf("Lead.wav (unsaved changes).sxd")));
    ASSERT_TRUE(kept);
    SXMelodyNote* note = getNote(melody, 2);
    // The middle of the note, away from its borders: for a note from 1.0 to 1.5 seconds, the frame
    // at 1.25.
    const int32_t frame = kept->getFrameForTime((note->getStartInSourceWave() + note->getEndInSourceWave()) / 2);
    EXPECT_NEAR((*kept->getPitchTable())[static_cast<size_t>(frame)], corrected, 5);
}

// The program may end before he does: by "Discard", with the session or in a crash.
TEST_F(SXDetectionActionsTest, ReplaceTheSavedAnalysisOnlyOnceTheUserSavesTheDefinition) {
    // Puts an analysis into the file that differs from what a detection finds, so that writing too
    // early would show.
    correctPitchElsewhere(2, 7500, "Save");
    for (const auto& [action, asks] :
         {std::pair{"SXRedetectWithCustomParametersAction", true}, {"SXResetDetectionToPercussiveModeAction", false}}) {
        SCOPED_TRACE(action);
        // Read in each round, because the round before has ended by saving a new analysis.
        const std::string saved = folder.read("Lead.wav.sxd");
        const auto expectSaved = [&](const char* moment) {
            // Compared inside EXPECT_TRUE, so that a failure does not print two whole files.
            EXPECT_TRUE(folder.read("Lead.wav.sxd") == saved) << moment;
        };
        const ZKRef<SXDefArrangementDocument> definition = openDefinitionEditor();
        ASSERT_TRUE(definition);
        // An answer that no question takes could be used up by a later one.
        if (asks)
            answer("Yes");
        perform(action);
        definition->getUndoManager()->closeCurrentFrame();
        expectSaved("done");
        definition->getUndoManager()->undo();
        expectSaved("undone");
        definition->getUndoManager()->redo();
        expectSaved("redone");
        // Removes the questions of the action, so that the next check sees what saving the song
        // has asked.
        takeQuestions();
        // This song plays the same sound, but saving it must not write an analysis that is still
        // being tried in the definition editor.
        ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
        EXPECT_THAT(takeQuestions(), IsEmpty());
        expectSaved("while a song was saved");
        EXPECT_TRUE(definition->save());
        EXPECT_FALSE(folder.read("Lead.wav.sxd") == saved);
        definition->closeWindows();
    }
}

// It can lie in songs only, in all that play the sound.
TEST_F(SXDetectionActionsTest, GiveOtherSongsSomethingToSaveWhereNoFileTakesTheAnalysis) {
    std::filesystem::remove(folder / "Lead.wav.sxd");
    // A directory at the path of the file makes writing fail, whatever rights the user has.
    std::filesystem::create_directory(folder / "Lead.wav.sxd");
    perform("SXResetDetectionToPercussiveModeAction");
    endAction();
    EXPECT_TRUE(document->isDocumentEdited());
    // The other song was not touched, yet it plays the sound and now has to carry the analysis
    // itself.
    EXPECT_TRUE(otherDocument->isDocumentEdited());
    phrase->getUndoManager()->undo();
    EXPECT_FALSE(document->isDocumentEdited());
    answer("OK");
    // The failed write is reported with the queued notifications, so they have to be fired before
    // the question can be taken.
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_THAT(takeQuestions(), ElementsAre("Saving melody definition of Lead.wav failed.\n\nIs a directory"));
}

TEST_F(SXDetectionActionsTest, HearAFileThatWasWrittenAnew) {
    const std::vector<float> former = getPitches(getMelody(0));
    // The first sound has two tones in one second, the second five tones in five seconds, so that
    // number of notes and length both change.
    for (const std::vector<SampleTone>& tones : {std::vector<SampleTone>{{0, 0.5, 50}, {0.5, 1, 53}},
                                                 {{0, 1, 50}, {1, 2, 53}, {2, 3, 57}, {3, 4, 60}, {4, 5, 62}}}) {
        writeMelody("Lead.wav", ZKSoundFileWAVE, tones);
        answer("Yes");
        perform("SXRedetectWithCustomParametersAction");
        endAction();
        const std::vector<float> pitches = getPitches(getMelody(0));
        ASSERT_EQ(pitches.size(), tones.size());
        // The tones are given in semitones and getPitches in tens of cents: a tone of 53 has to
        // give 530.
        EXPECT_NEAR(pitches.back(), tones.back().pitch * 10, 1);
        // The written sound goes on for 0.1 seconds after the last tone: 1.1 seconds for the first
        // one, 5.1 for the second.
        EXPECT_NEAR(getWave()->getDuration(), tones.back().end + 0.1, 0.01);
        phrase->getUndoManager()->undo();
        EXPECT_NE(getPitches(getMelody(0)), pitches);
        // Undo brings back the former notes but not the former length, since the file now holds
        // the new sound.
        EXPECT_NEAR(getWave()->getDuration(), tones.back().end + 0.1, 0.01);
        phrase->getUndoManager()->redo();
        EXPECT_EQ(getPitches(getMelody(0)), pitches);
    }
}

// As when its disk has gone.
TEST_F(SXDetectionActionsTest, LeaveNotesAndUndoAloneWhereTheSoundCannotBeRead) {
    endAction();
    // Held by a reference and compared by identity below: a failed action must not leave a step
    // behind, not even an empty one.
    const ZKRef<ZKUndoStackFrame> lastStep = phrase->getUndoManager()->getLastUndoFrame();
    const std::string before = UndoWatch::describe(phrase);
    const std::string analysis = describeAnalysis();
    // The file still exists but has no content, so opening it cannot succeed.
    std::filesystem::resize_file(folder / "Lead.wav", 0);
    // Trying again shows that the first failure has left nothing behind that changes the second.
    for (int round = 0; round < 2; ++round) {
        answer("Yes");
        // The exception is thrown as a pointer, so the expected type has to be one, too.
        EXPECT_THROW(perform("SXRedetectWithCustomParametersAction"), ZKException*);
        endAction();
        EXPECT_EQ(UndoWatch::compare("Failed", before, UndoWatch::describe(phrase)), "");
        EXPECT_EQ(UndoWatch::compare("Failed", analysis, describeAnalysis()), "");
        EXPECT_EQ(phrase->getUndoManager()->getLastUndoFrame(), lastStep);
        EXPECT_FALSE(document->isDocumentEdited());
    }
}

// The former notes belong to a sound that is gone.
TEST_F(SXDetectionActionsTest, KeepTheNotesOfAFileThatWasWrittenAnewThoughNothingIsSaved) {
    const ZKRef<SXSourceWave> wave = getWave();
    // Two tones in each round, but first one second and then five, so that the file is written
    // anew with another length.
    for (const double end : {1.0, 5.0}) {
        const ZKRef<SXDefArrangementDocument> definition = openDefinitionEditor();
        ASSERT_TRUE(definition);
        writeMelody("Lead.wav", ZKSoundFileWAVE, {{0, 0.5, 50}, {0.5, end, 53}});
        answer("Yes");
        perform("SXRedetectWithCustomParametersAction");
        definition->getUndoManager()->closeCurrentFrame();
        const SXFrameTable pitches = wave->getPitchTable();
        // Drops the question of the detection. The check after closing then sees the one about
        // saving alone.
        questions.clear();
        answer("Don't save");
        definition->closeWindows();
        EXPECT_THAT(takeQuestions(), ElementsAre("Save melody definition?"));
        // "Don't save" does not bring back the former analysis here, unlike for a mere correction:
        // pitches, notes and length stay those of the new sound.
        EXPECT_EQ(wave->getPitchTable(), pitches);
        EXPECT_EQ(wave->getNotes()->getCount(), 2);
        EXPECT_NEAR(wave->getDuration(), end + 0.1, 0.01);
    }
}

TEST_F(SXDetectionActionsTest, ShowTheirToneScaleInItsPanel) {
    const ZKRef<SXDefArrangementDocument> definition = openDefinitionEditor();
    ASSERT_TRUE(definition);
    ZTToneScaleController* panel = ZTToneScaleController::getSharedController();
    // An offset that a new detection replaces, so that the panel has to change from 40 to 0.
    definition->getArrangement()->getToneScale()->_setTuningOffset(40);
    application->showToneScalePanel();
    panel->updateDisplay();
    const auto showsOffset = [&](const char* cents) {
        // Searches the whole window for a text field with these cents, so the test does not depend
        // on where the field lies.
        return findViewWithTitle<ZKTextField>(panel->getWindow()->getRootView(), cents) != nullptr;
    };
    EXPECT_TRUE(showsOffset("40"));
    answer("Yes");
    perform("SXRedetectWithCustomParametersAction");
    // The panel hears of the new tone scale through queued notifications and would still show 40
    // before they are fired.
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_TRUE(showsOffset("0"));
    questions.clear();
    answer("Don't save");
    definition->closeWindows();
    // The panel is shared and outlives this test, so it has to let go of the tone scale of the
    // document.
    panel->closeAndDetach();
    panel->setToneScale(nullptr);
}

TEST_F(SXDetectionActionsTest, GiveSongsSomethingToSaveOnlyForCorrectionsThatAreWanted) {
    constexpr int32_t corrected = 2;
    const float heard = getNote(getMelody(0), corrected)->getOrigPitchCenter();
    // The writable case has to come first, because the other one puts a directory in place of the
    // file for good.
    for (const bool isWritable : {true, false}) {
        SCOPED_TRACE(isWritable);
        if (!isWritable) {
            std::filesystem::remove(folder / "Lead.wav.sxd");
            std::filesystem::create_directory(folder / "Lead.wav.sxd");
        }
        correctPitchElsewhere(corrected, heard + 1200, "Don't save");
        // Anything still waiting to be written would be tried now, and a failure would show up as
        // a question.
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        EXPECT_THAT(takeQuestions(), IsEmpty());
        EXPECT_NEAR(getNote(getMelody(0), corrected)->getOrigPitchCenter(), heard, 5);
        EXPECT_FALSE(document->isDocumentEdited());
        EXPECT_FALSE(otherDocument->isDocumentEdited());
        // Giving up the correction also has to take back the wish to write the file, or a later
        // save would bring it up again.
        EXPECT_FALSE(getWave()->needsSXDWrite());
    }

    // One that is saved can lie in the songs only.
    const ZKRef<SXDefArrangementDocument> definition = openDefinitionEditor();
    correctPitch(getNote(definition->getArrangement()->getMelodiesWithNotes()->getFirstObject<SXMelody>(), corrected),
                 heard + 1200);
    definition->getUndoManager()->closeCurrentFrame();
    answer("Save");
    // Answers the message that the file could not be written, which comes after the question about
    // saving.
    desktop.later([&] { answer("OK"); });
    definition->closeWindows();
    EXPECT_TRUE(document->isDocumentEdited());
    EXPECT_TRUE(otherDocument->isDocumentEdited());
}

// The editor shows the new tone scale, too, and saves what it shows.
TEST_F(SXDetectionActionsTest, GiveTheDefinitionEditorTheToneScaleThatTheyFind) {
    const ZKRef<SXDefArrangementDocument> definition = openDefinitionEditor();
    // These tones lie in D major, and 66 and 73 are not in C major, so that the detection finds a
    // key other than 0.
    writeMelody("Lead.wav", ZKSoundFileWAVE,
                {{0, 0.5, 62}, {0.5, 1, 66}, {1, 1.5, 69}, {1.5, 2, 73}, {2, 2.5, 74}, {2.5, 3, 71}});
    answer("Yes");
    perform("SXRedetectWithCustomParametersAction");
    definition->getUndoManager()->closeCurrentFrame();
    const int32_t key = getWave()->getToneScale()->getKeyBaseNote();
    // With a key of 0, the last check could not tell the detected scale from one that was merely
    // reset.
    EXPECT_NE(key, 0);
    answer("Save");
    definition->closeWindows();
    EXPECT_EQ(getWave()->getToneScale()->getKeyBaseNote(), key);
}

// Those of a longer sound would make a file that nobody can read.
TEST_F(SXDetectionActionsTest, LeaveOutNotesBehindTheEndOfTheSoundThatTheyBecomeTheAnalysisOf) {
    const ZKRef<SXDefArrangementDocument> definition = openDefinitionEditor();
    // The new sound lasts little more than a second. After the undo below, the definition again
    // has the notes of the former sound.
    writeMelody("Lead.wav", ZKSoundFileWAVE, {{0, 0.5, 62}, {0.5, 1, 66}});
    answer("Yes");
    perform("SXRedetectWithCustomParametersAction");
    definition->getUndoManager()->closeCurrentFrame();
    definition->getUndoManager()->undo();
    // Undo has left nothing new to save, so one changed note gives the definition a step of its
    // own and makes closing ask.
    getNote(definition->getArrangement()->getMelodiesWithNotes()->getFirstObject<SXMelody>(), 0)
        ->_setNoteType(SXMelodyNote::Slide);
    definition->getUndoManager()->closeCurrentFrame();
    answer("Save");
    definition->closeWindows();
    // The songs are made to count as unchanged and are closed, and the pool is drained, before the
    // file is read back.
    for (SXArrangementDocument* song : {document.get(), otherDocument.get()}) {
        song->clearUndoHistory();
        song->setDiffersFromFile(false);
        song->closeWindows();
    }
    ZKAutoreleasePool::getCurrentPool()->drain();
    EXPECT_TRUE(SXSourceWavePool::getSharedPool()->readSXDFile(nullptr, pathOf("Lead.wav.sxd"), pathOf("Lead.wav")));
}

// Whether they are open, were saved meanwhile, or come back later.
TEST_F(SXDetectionActionsTest, SongsHaveThePitchThatWasSavedForTheRecording) {
    const auto getCenter = [](SXArrangement* song) {
        return getNote(song->getMelodiesWithNotes()->getFirstObject<SXMelody>(), 2)->getOrigPitchCenter();
    };
    // Opens a saved song in a document of its own, reads the pitch and closes it again, so that no
    // further open song stays behind.
    const auto readCenter = [&](const char* name) {
        const ZKRef<SXArrangementDocument> song = openNewDocument();
        EXPECT_TRUE(song->readFromFile(pathOf(name)));
        const float center = getCenter(song->getArrangement());
        song->closeWindows();
        return center;
    };
    const ZKRef<SXSourceWave> wave = getWave();
    const float heard = getCenter(phrase);
    const float corrected = heard + 1200;
    // Saved before there was a correction, so this file holds the pitch that was heard.
    document->writeToFile(pathOf("Before.sar"));
    // "Don't save" first: after "Save", the pitch that was heard is no longer the one that counts.
    for (const auto& [button, center] : {std::pair{"Don't save", heard}, {"Save", corrected}}) {
        SCOPED_TRACE(button);
        const ZKRef<SXDefArrangementDocument> definition = openDefinitionEditor();
        ASSERT_TRUE(definition);
        correctPitch(getNote(definition->getArrangement()->getMelodiesWithNotes()->getFirstObject<SXMelody>(), 2),
                     corrected);
        definition->getUndoManager()->closeCurrentFrame();
        EXPECT_NEAR(getCenter(phrase), corrected, 5);
        // This file is written while the correction is being tried. With 5700 heard and 6900
        // corrected it is saved at 6900, yet must read as 5700 after "Don't save". After "Save",
        // Before.sar in turn must read as 6900.
        document->writeToFile(pathOf("Meanwhile.sar"));
        answer(button);
        definition->closeWindows();
        EXPECT_THAT(takeQuestions(), ElementsAre("Save melody definition?"));

        EXPECT_NEAR(getCenter(phrase), center, 5);
        // The correction is a step of the definition's history, so an undo in the song must not
        // take it back.
        phrase->getUndoManager()->undo();
        EXPECT_NEAR(getCenter(phrase), center, 5) << "another document knows how to take it back";
        EXPECT_NEAR(readCenter("Meanwhile.sar"), center, 5);
        EXPECT_NEAR(readCenter("Before.sar"), center, 5);
    }
}

// The sound may lie where only others write. What was corrected is known to the program alone then.
TEST_F(SXDetectionActionsTest, ReachSongsThatAreOpenedLaterAlsoWhereNoFileTakesTheAnalysis) {
    // Saved before the correction, so the song file cannot be where the corrected pitch comes from
    // later.
    ASSERT_TRUE(document->writeToFile(pathOf("Before.sar")));
    std::filesystem::remove(folder / "Lead.wav.sxd");
    std::filesystem::create_directory(folder / "Lead.wav.sxd");
    const float corrected = getNote(getMelody(0), 1)->getOrigPitchCenter() - 1200;
    correctPitch(getNote(getMelody(0), 1), corrected);
    answer("OK");
    // Makes the program try to write the analysis and fail, after which the correction is in no
    // file.
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_THAT(takeQuestions(), ElementsAre("Saving melody definition of Lead.wav failed.\n\nIs a directory"));

    const ZKRef<SXArrangementDocument> song = openNewDocument();
    ASSERT_TRUE(song->readFromFile(pathOf("Before.sar")));
    auto* melody = song->getArrangement()->getMelodiesWithNotes()->getFirstObject<SXMelody>();
    EXPECT_NEAR(getNote(melody, 1)->getOrigPitchCenter(), corrected, 5);
    // Both have the second note moved by 300 cents as well, so the correction has to be combined
    // with that edit in the same way.
    EXPECT_EQ(getPitches(melody), getPitches(getMelody(1))) << "as in a song that was open";
    // Taking over the corrected pitch while reading must not look like a change that the user has
    // made.
    EXPECT_FALSE(song->isDocumentEdited());
}

// That of a long recording is large.
TEST_F(SXDetectionActionsTest, WriteTheAnalysisOnceForAllNotesThatAStepCorrects) {
    auto* view = ZKCast<SXEditorView>(application->getCurrentZoroView());
    ASSERT_TRUE(view);
    const ZKRef<ZKList> notes = ZKList::createWithList(getMelody(0)->getMelodyNotes());
    // The count is kept inside the lambda and goes up by one with each call. Starting at 4, the
    // three moments must find 5, 6 and 7; a write for each note would go beyond that.
    auto expectOneWrite = [&, count = getWave()->getSaveCount()](const char* moment) mutable {
        EXPECT_EQ(getWave()->getSaveCount(), ++count) << moment;
        const ZKRef<SXSourceWave> wave = getWave();
        const ZKRef<ZKData> file = ZKData::createWithContentsOfFile(pathOf("Lead.wav.sxd"));
        // Writes the analysis as it is now into a second file. If the lengths differ, the one
        // write came before the step was complete.
        EXPECT_TRUE(SXSourceWavePool::getSharedPool()->writeCopyOfSXDFile(wave, pathOf("Copy.sxd")));
        EXPECT_EQ(file->getLength(), ZKData::createWithContentsOfFile(pathOf("Copy.sxd"))->getLength());
    };
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        note->_setPitchDetectCorrection(1200);
    // One call for the whole list. The corrections are set on the notes first, so that a single
    // detection can take them together.
    view->redetectNotePitches(notes);
    expectOneWrite("corrected");
    endAction();
    phrase->getUndoManager()->undo();
    expectOneWrite("undone");
    phrase->getUndoManager()->redo();
    expectOneWrite("redone");
}

} // namespace
