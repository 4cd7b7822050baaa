/*
 * Tests the whole note editor from the user's side: pointer, keyboard and controls go in, and the
 * notes of the phrase, the picture and the sound of the instrument are checked. The fixture gives
 * two keys a phrase each and shows the first one. Edits travel from the view into the phrase of
 * the shown key, which the instrument plays and whose undo manager records the steps. One button
 * takes a step back and then offers to redo it, so tests that go back further use the ZKUndo
 * action.
 */
#include "Common/Model/Time/ZTToneScale.h"
#include "Orvo/Engine/OVKeyMapping.h"
#include "SampleNoteEditor.h"
#include "tests/Common/Model/Playing/SampleMeasures.h"
#include "tests/Common/Model/UndoWatch.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// A key that plays eight notes at 120 quarter notes a minute, and one that plays two others.
struct OVEditorViewTest : SampleNoteEditor, Test {
    // Each note lasts a quarter note, 0.5 s, so note n starts at n / 2 s. Note 3, the E at 64, is
    // the highest one and starts at 1.5 s.
    OVEditorViewTest() {
        addPhrase(60, {57, 60, 59, 64, 62, 60, 57, 55});
        addPhrase(62, {50, 52});
        showKey(60);
    }

    /// Of what the key plays at that time after it has been pressed.
    double hearPitch(double time, double guess) {
        instrument.noteOn(60);
        const auto first = static_cast<int32_t>(time * SampleRecordings::sampleRate);
        // Plays from the start of the phrase and measures only frames 3000 to 9000 after the given
        // time. At 44100 frames a second that is 0.07 to 0.2 s, past the change of notes and well
        // within a note of half a second.
        const std::vector<float> sound = instrument.playLeft(first + 9000);
        instrument.noteOff(60);
        // Lets the release be played before another call presses the key again.
        instrument.play(4096);
        return findPitch(sound, {first + 3000, first + 9000}, guess);
    }
};

constexpr double semitone = 1.0594630943592953;

} // namespace

// -- The phrase

TEST_F(OVEditorViewTest, ShowsThePhraseOfAKey) {
    keepPicture("note-editor");
    // That is 48.25 pixels a beat and, with two beats a second, 96.5 pixels a second.
    EXPECT_NEAR(view->getPixelsPerBeat(), 772 / 16.0, 1);
    EXPECT_NEAR(view->getPixelsPerSecond(), 2 * view->getPixelsPerBeat(), 0.01);
    EXPECT_EQ(control("_nameField")->getStringValue()->getUTF8String(), "melody60");
    EXPECT_EQ(control("_toneKeyField")->getStringValue()->getUTF8String(), "A");
    EXPECT_NEAR(view->getVisibleRect().x, view->getXForTime(0) - 30, 1);
}

// -- Dragging

TEST_F(OVEditorViewTest, DragsThePitchByTheScaleAndTheSoundFollows) {
    const std::vector<int> pitches = getPitches();
    const float pixelsPerSemitone = 100 * view->getPixelsPerCent();
    EXPECT_NEAR(getCents(hearPitch(1.5, 330), 329.63), 0, 20);
    choose("_snapModePopUp", 0); // semitones
    // The places are relative to the press, and a negative y goes up. Two semitones turn the E of
    // 329.63 Hz into an F# of 369.99 Hz. The 2 pixels to the side must not matter.
    drag(onNote(3), {{0, -3}, {1, -7}, {2, static_cast<int>(-2 * pixelsPerSemitone)}});
    EXPECT_EQ(getPitches()[3], pitches[3] + 200);
    EXPECT_EQ(getPitches()[2], pitches[2]);
    EXPECT_THAT(getSelection(), ElementsAre(3));
    EXPECT_NEAR(getCents(hearPitch(1.5, 370), 369.99), 0, 20);
    keepPicture("note-editor-dragged");

    EXPECT_TRUE(control("_undoButton")->getIsEnabled());
    send("_undoButton");
    EXPECT_EQ(getPitches(), pitches);
    EXPECT_NEAR(getCents(hearPitch(1.5, 330), 329.63), 0, 20);
    EXPECT_EQ(control("_undoButton")->getTitle()->getUTF8String(), "Redo");
    // The same button now redoes, as its title says.
    send("_undoButton");
    EXPECT_EQ(getPitches()[3], pitches[3] + 200);
}

TEST_F(OVEditorViewTest, KeepsWhatCanBeRedoneWhereADraggedPitchStays) {
    choose("_snapModePopUp", 0); // semitones
    const int octave = static_cast<int>(1200 * view->getPixelsPerCent());
    drag(onNote(3), {{0, -3}, {0, -octave}});
    const std::vector<int> pitches = getPitches();
    send("_undoButton");
    // Neither drag may record a step, for a new step would discard the one to redo. The first
    // stays below a semitone, the second goes up an octave and returns to where it began.
    drag(onNote(3), {{0, -2}, {0, -3}});
    drag(onNote(3), {{0, -3}, {0, -octave}, {0, 0}});
    EXPECT_EQ(control("_undoButton")->getTitle()->getUTF8String(), "Redo");
    send("_undoButton");
    EXPECT_EQ(getPitches(), pitches);
}

TEST_F(OVEditorViewTest, KeepsWhatCanBeRedoneWhereNotesAreCopied) {
    choose("_snapModePopUp", 0); // semitones
    drag(onNote(3), {{0, -3}, {0, static_cast<int>(-200 * view->getPixelsPerCent())}});
    const std::vector<int> pitches = getPitches();
    send("_undoButton");
    desktop.click(onNote(3));
    view->performAction(ZKAction::actionWithName("ZKCopy"_zk));
    // The action is called directly here, so the frame is closed by hand. A step recorded by
    // copying would then replace the redo.
    getPhrase()->getUndoManager()->closeCurrentFrame();
    EXPECT_EQ(control("_undoButton")->getTitle()->getUTF8String(), "Redo");
    send("_undoButton");
    EXPECT_EQ(getPitches(), pitches);
}

TEST_F(OVEditorViewTest, DragsNotesThatAreOutOfSight) {
    const auto scrollToNote = [&](int32_t index) {
        const ZKRect bounds = getRep(index)->getBounds();
        scrollView->getClipView()->scrollToPointAndUpdateScrollers({bounds.x - 100, bounds.y - 200});
        draw();
    };
    const auto getPixels = [&] { return readPixels(window->getRootView()->getPlatformWindow()->picture()); };
    choose("_snapModePopUp", 0); // semitones
    // With the notes spread six times as wide, the last one is out of sight while note 1 is
    // dragged.
    view->zoomBy(6, 1, SXZoroView::ZoomsHorizontally);
    scrollToNote(1);
    view->selectAllNotes();
    const std::vector<int> pitches = getPitches();
    const platform::PixelPoint start = onNote(1);
    const platform::PixelPoint end{start.x, start.y - static_cast<int>(200 * view->getPixelsPerCent())};
    // The steps of the drag are queued before the press and have run when press() returns, which
    // is why the press comes last and the result is checked after it.
    desktop.later([&] { desktop.movePointer({start.x, start.y - 3}); });
    desktop.later([&] { desktop.movePointer(end); });
    desktop.later([&] {
        EXPECT_EQ(getPitches()[7], pitches[7] + 200);
        scrollToNote(7);
        // What was drawn while scrolling has to equal a picture that is drawn anew as a whole,
        // otherwise a note was left at its old place.
        const std::vector<platform::Color> pixels = getPixels();
        view->invalidateAllRepresentations();
        draw();
        EXPECT_TRUE(getPixels() == pixels);
        desktop.release(end);
    });
    desktop.press(start);
    // Note 7 was a G at 55; two semitones higher it is the A of 220 Hz.
    EXPECT_NEAR(getCents(hearPitch(3.5, 220), 220), 0, 20);
}

TEST_F(OVEditorViewTest, DragsFreelyWithAlt) {
    const float pitch = getNote(3)->getPitch();
    desktop.holdModifiers(platform::AltModifier);
    drag(onNote(3), {{0, -3}, {0, -4}});
    // With Alt there are no steps: 4 pixels are 40 cents at 0.1 pixels a cent.
    EXPECT_NEAR(getNote(3)->getPitch(), pitch + 4 / view->getPixelsPerCent(), 0.01);
    const double end = getNote(3)->getEndTime();
    // At nine tenths of its width the note is taken by its end, so its length changes and not its
    // pitch.
    drag(onNote(3, 0.9F), {{3, 0}, {7, 0}});
    EXPECT_NEAR(getNote(3)->getEndTime(), end + 7 / view->getPixelsPerSecond(), 0.001);
}

// Until the note reaches the next step, a frame goes with the pointer.
TEST_F(OVEditorViewTest, ShowsWhereTheNoteIsDragged) {
    const ZKRect bounds = getRep(4)->getBounds();
    const platform::PixelPoint place = onNote(4);
    // The band itself ends 4 pixels below this point. Only a frame that has gone up with the
    // pointer can colour it.
    const platform::PixelPoint corner = at(bounds.x, bounds.y - 4);
    desktop.later([&] { desktop.movePointer({place.x, place.y - 4}); });
    desktop.later([&] {
        EXPECT_EQ(getRep(4)->getBounds(), bounds);
        keepPicture("note-editor-dragging");
        EXPECT_EQ(pixelAt(corner), 0xFF7FFF7F);
        desktop.release({place.x, place.y - 4});
    });
    desktop.press(place);
    draw();
    EXPECT_NE(pixelAt(corner), 0xFF7FFF7F);
}

// The grid is one of sixteenths: 0.125 s.
TEST_F(OVEditorViewTest, StretchesNotesAlongTheGrid) {
    // Starts and ends take turns in the list: times[2 * n] is the start of note n and times[2 * n
    // + 1] its end.
    const auto getTimes = [&] {
        std::vector<double> times;
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(getMelody()->getMelodyNotes())) {
            times.push_back(note->getStartTime());
            times.push_back(note->getEndTime());
        }
        return times;
    };
    const std::vector<double> times = getTimes();
    // Rounded up, so that this many pixels are at least a whole step.
    const int sixteenth = static_cast<int>(std::ceil(view->getPixelsPerSecond() / 8));
    drag(onNote(7, 0.9F), {{sixteenth / 2, 0}, {sixteenth - 2, 0}});
    EXPECT_EQ(getTimes(), times) << "less than a step";
    drag(onNote(7, 0.9F), {{sixteenth / 2, 0}, {sixteenth, 0}, {2 * sixteenth + 1, 1}});
    EXPECT_NEAR(getNote(7)->getEndTime(), times[15] + 0.25, 0.01);
    EXPECT_NEAR(getNote(7)->getStartTime(), times[14], 0.001);

    // In between, the neighbours give way, and undo brings them back, too.
    drag(onNote(2, 0.1F), {{-3, 0}, {-sixteenth, 0}, {-2 * sixteenth, 0}});
    EXPECT_NEAR(getNote(2)->getStartTime(), times[4] - 0.25, 0.01);
    EXPECT_NEAR(getNote(1)->getEndTime(), times[3] - 0.25, 0.01);
    send("_undoButton");
    // A second press of the button would redo the first step, so the other drag is taken back by
    // the action.
    view->performAction(ZKAction::actionWithName("ZKUndo"_zk));
    EXPECT_THAT(getTimes(), Pointwise(DoubleNear(1e-6), times));
}

TEST_F(OVEditorViewTest, MovesANoteByTheBarThatItBeginsEarly) {
    SXTimeTrack* timeTrack = getPhrase()->getTimeTrack();
    // Seven quarter notes make a first bar of 3.5 s, and the bar from there on has three, 1.5 s.
    // Note 7 starts at 3.5 s and is then moved 0.02 s ahead of the bar line.
    timeTrack->setSignatureNumeratorAt(timeTrack->getFirstBarPosition(), 7);
    timeTrack->toggleBarPositionAtTime(false, 3.5);
    timeTrack->setSignatureNumeratorAt(timeTrack->getLastBarPosition(), 3);
    getMelody()->moveNotesTime(ZKList::createWithObjects(getNote(7)), 1536, -0.02);
    draw();
    const double start = getNote(7)->getStartTime();
    view->setTool(SXEditTimeTool, nullptr);
    view->setQuantizeQuanta(-1);
    // The note begins in the long bar by the clock but belongs to the short one, so it must move
    // by 1.5 s and not by 3.5 s.
    drag(onNote(7), {{5, 0}, {static_cast<int>(std::ceil(1.5F * view->getPixelsPerSecond())) + 1, 0}});
    EXPECT_NEAR(getNote(7)->getStartTime(), start + 1.5, 0.01);
}

TEST_F(OVEditorViewTest, KeepsANoteBelowThePointerWhereBarsDiffer) {
    SXTimeTrack* timeTrack = getPhrase()->getTimeTrack();
    timeTrack->setSignatureNumeratorAt(timeTrack->getFirstBarPosition(), 7);
    // With the first bar of 3.5 s this puts bar lines at 0, 3.5, 5 and 7.5 s.
    for (const auto& [time, numerator] : {std::pair(3.5, 3), {5.0, 5}}) {
        timeTrack->toggleBarPositionAtTime(false, time);
        timeTrack->setSignatureNumeratorAt(timeTrack->getLastBarPosition(), numerator);
    }
    draw();
    const double start = getNote(7)->getStartTime();
    view->setTool(SXEditTimeTool, nullptr);
    view->setQuantizeQuanta(-1);
    const auto dragBy = [&](double seconds) {
        const int distance = static_cast<int>(std::lround(seconds * view->getPixelsPerSecond()));
        drag(onNote(7), {{distance / 2, 0}, {distance, 0}});
    };
    // Distances count from where the note was left, expected times from its first place. It goes
    // from 3.5 s to 5, on to 7.5 and back to 3.5 s. The first drag leads to 6.6 s, which is nearer
    // to 7.5, but the bar there begins at 5.
    for (const auto& [seconds, time] : {std::pair(3.1, 1.5), {2.6, 4.0}, {-4.1, 0.0}}) {
        dragBy(seconds);
        EXPECT_NEAR(getNote(7)->getStartTime(), start + time, 0.01) << "by " << seconds;
    }
}

TEST_F(OVEditorViewTest, ChoosesTheDirectionByTheFirstClearMovement) {
    const std::vector<int> pitches = getPitches();
    const double end = getNote(4)->getEndTime();
    desktop.holdModifiers(platform::AltModifier);
    // The first pixels leave the direction open, then the drag goes for time. The 40 pixels at the
    // end would change the pitch freely under Alt if the direction could still turn.
    drag(onNote(4, 0.9F), {{1, 0}, {3, 3}, {4, 3}, {4, 40}});
    EXPECT_EQ(getPitches(), pitches);
    EXPECT_NEAR(getNote(4)->getEndTime(), end + 4 / view->getPixelsPerSecond(), 0.001);
}

// The host keeps its tempo, whatever the user takes back.
TEST_F(OVEditorViewTest, BringsNotesBackAtTheTempoOfTheHost) {
    instrument->setHostTempo(80);
    // Described at 80, since the notes are compared at that tempo in the end. The two drags happen
    // at 120, so their steps hold times of another tempo than the one at which they are undone.
    const std::string slow = UndoWatch::describe(getPhrase());
    instrument->setHostTempo(120);
    choose("_snapModePopUp", 0); // semitones
    drag(onNote(3), {{0, -3}, {0, static_cast<int>(-200 * view->getPixelsPerCent())}});
    drag(onNote(2, 0.1F), {{-3, 0}, {static_cast<int>(-view->getPixelsPerSecond() / 4), 0}});
    instrument->setHostTempo(80);
    // One step for each of the two drags.
    for (int step = 0; step < 2; ++step)
        view->performAction(ZKAction::actionWithName("ZKUndo"_zk));
    EXPECT_EQ(UndoWatch::compare("Undo", slow, UndoWatch::describe(getPhrase())), "");
}

// -- Selecting

TEST_F(OVEditorViewTest, SelectsNotesByClicksAndRectangles) {
    desktop.click(onNote(1));
    EXPECT_THAT(getSelection(), ElementsAre(1));
    desktop.holdModifiers(platform::ShiftModifier);
    // Shift adds a note to the selection, and takes it out again if it was selected.
    desktop.click(onNote(3));
    EXPECT_THAT(getSelection(), ElementsAre(1, 3));
    const std::vector<int> pitches = getPitches();
    drag(onNote(1), {{0, -20}, {0, -40}});
    EXPECT_THAT(getSelection(), ElementsAre(3)) << "it is no longer selected, and not dragged";
    EXPECT_EQ(getPitches(), pitches);
    desktop.holdModifiers(0);

    // The corner is above the highest note, at 0.6 s and so within note 1. At 96.5 pixels a second
    // the 100 pixels reach to 1.64 s, into note 3, so notes that are only touched count as well.
    const platform::PixelPoint corner = at(view->getXForTime(0.6), getRep(3)->getBounds().y - 20);
    drag(corner, {{30, 10}, {100, 200}});
    EXPECT_THAT(getSelection(), ElementsAre(1, 2, 3));
    // A click on empty ground clears the selection, a double click there selects all notes.
    desktop.click(corner);
    EXPECT_THAT(getSelection(), IsEmpty());
    desktop.click(corner, platform::PointerButton::Left, 2);
    EXPECT_EQ(getSelection().size(), 8U);
}

TEST_F(OVEditorViewTest, DeletesNotesWithTheKeyboard) {
    const std::vector<int> pitches = getPitches();
    desktop.click(onNote(0));
    desktop.pressKey(platform::Key::Delete);
    EXPECT_EQ(getPitches(), std::vector<int>(pitches.begin() + 1, pitches.end()));
    // Before the key is pressed there is no sound at all, whatever was deleted.
    EXPECT_EQ(instrument.playLeft(100), std::vector<float>(100));
    instrument.noteOn(60);
    const std::vector<float> sound = instrument.playLeft(44100);
    // The other notes keep their times: the second one still starts after 0.5 s, which is 22050
    // frames.
    EXPECT_NEAR(findOnset(sound, 0), 22050, 1000) << "the first note is silent";
    send("_undoButton");
    EXPECT_EQ(getPitches(), pitches);
}

TEST_F(OVEditorViewTest, CopiesNotesByActions) {
    const std::vector<int> pitches = getPitches();
    const auto perform = [&](const char* name) {
        view->performAction(ZKAction::actionWithName(ZKString::createWithCString(name)));
        // Closing the frame makes each action a step of its own, so that the undo at the end takes
        // back the deletion alone.
        getPhrase()->getUndoManager()->closeCurrentFrame();
        draw();
    };
    desktop.click(onNote(3));
    perform("ZKCopy");
    showKey(62); // two notes, which end after one second
    view->setCurrentPosition(1);
    perform("ZKPaste");
    ASSERT_EQ(getPitches().size(), 3U);
    EXPECT_EQ(getPitches()[2], pitches[3]) << "it keeps its pitch in another key";
    // The phrase was one second long, and the pasted note starts there. The range is widened to
    // include it, and the playback is reset before the key is pressed.
    getPhrase()->setPlayRange(0, 0, 4, true);
    view->getKeyMapping()->resetPlayback();
    instrument.noteOn(62);
    const std::vector<float> sound = instrument.playLeft(55000);
    // Frames 47000 to 53000 are 1.07 to 1.2 s, shortly after the pasted note has begun.
    EXPECT_NEAR(getCents(findPitch(sound, {47000, 53000}, 330), 329.63), 0, 20);
    instrument.noteOff(62);
    perform("ZKSelectAll");
    perform("ZKDelete");
    EXPECT_TRUE(getPitches().empty());
    // An empty phrase has to be playable, too.
    instrument.playLeft(4410);
    perform("ZKUndo");
    EXPECT_EQ(getPitches().size(), 3U);
}

// Where notes are small, a group looks like one note, and is one for the pointer.
TEST_F(OVEditorViewTest, TreatsGroupsAsOneNoteUntilTheyAreLarge) {
    getMelody()->makeNoteGroup(ZKList::createWithObjects(getNote(1), getNote(2)));
    draw();
    const std::vector<int> pitches = getPitches();
    // Which of the two becomes the main note is left to makeNoteGroup(). The group is taken by
    // that one, as its representation stands for both.
    const int32_t main = getNote(1)->isNoteGroupMainNote() ? 1 : 2;
    choose("_snapModePopUp", 0);
    const int semitone = static_cast<int>(100 * view->getPixelsPerCent());
    drag(onNote(main), {{0, -3}, {0, -semitone}});
    EXPECT_THAT(getSelection(), ElementsAre(1, 2));
    EXPECT_EQ(getPitches()[1], pitches[1] + 100);
    EXPECT_EQ(getPitches()[2], pitches[2] + 100);

    const float x = view->getXForTime(1) - view->getVisibleRect().x;
    // Goes from 0.1 to 0.2 pixels a cent. Groups are one note for the pointer below 0.12, so each
    // note can now be selected alone. The place of a time on the screen must not change, as only
    // the height is zoomed.
    view->zoomBy(1, 2, SXZoroView::ZoomsVertically);
    draw();
    EXPECT_NEAR(view->getXForTime(1) - view->getVisibleRect().x, x, 1);
    desktop.click(onNote(2));
    EXPECT_THAT(getSelection(), ElementsAre(2));
    keepPicture("note-editor-large");
    view->zoomBy(1, 0.5F, SXZoroView::ZoomsVertically);
    draw();
    desktop.click(onNote(main));
    desktop.pressKey(platform::Key::Delete);
    // Back at the small scale, deleting the main note removes the whole group: 8 - 2 = 6.
    EXPECT_EQ(getPitches().size(), 6U);
}

// -- Controls

TEST_F(OVEditorViewTest, TakesNotesAlongIntoAnotherKeyOrScale) {
    const std::vector<int> pitches = getPitches(); // A C B E D C A G
    // No key has this name, so the field returns to the old one and the notes stay.
    control("_toneKeyField")->setStringValue("X"_zk);
    send("_toneKeyField");
    EXPECT_EQ(control("_toneKeyField")->getStringValue()->getUTF8String(), "A");
    EXPECT_EQ(getPitches(), pitches);

    auto* scales = control<ZKPopUpButton>("_toneScalePopUp");
    EXPECT_GT(scales->getNumberOfItems(), 20);
    choose("_toneScalePopUp", 0); // major
    EXPECT_EQ(getPitches()[0], pitches[0]);
    EXPECT_EQ(getPitches()[1], pitches[1] + 100) << "C becomes C#";
    EXPECT_NEAR(getCents(hearPitch(0.5, 277), 277.18), 0, 20);
    EXPECT_EQ(scales->getIntValue(), 0);

    // Once a note is selected, a new key takes only the selection along. Note 0 moves because A
    // major and B major differ, note 1 keeps the C# from before.
    desktop.click(onNote(0));
    control("_toneKeyField")->setStringValue("B"_zk);
    send("_toneKeyField");
    EXPECT_NE(getPitches()[0], pitches[0]);
    EXPECT_EQ(getPitches()[1], pitches[1] + 100) << "it is not selected";
    keepPicture("note-editor-scale");
    // Two steps, the change of the scale and that of the key; they bring back the notes, the field
    // and the scale of the editor.
    for (int32_t step = 0; step < 2; ++step)
        view->performAction(ZKAction::actionWithName("ZKUndo"_zk));
    EXPECT_EQ(getPitches(), pitches);
    EXPECT_EQ(control("_toneKeyField")->getStringValue()->getUTF8String(), "A");
    EXPECT_TRUE(view->getEditorToneScale()->hasSameKeyUsedNotes(getPhrase()->getToneScale()));
}

TEST_F(OVEditorViewTest, PlaysTheKeyAndFollowsIt) {
    const float start = view->getPlayPositionX();
    send("play");
    instrument.play(22050);
    EXPECT_TRUE(instrument->isKeyDown(60));
    // 22050 frames are half a second, so the line has moved by half of what a second is wide.
    EXPECT_NEAR(view->getPlayPositionX(), start + view->getPixelsPerSecond() / 2, 2);
    view->startPlayPositionTimer();
    // Performed by hand, so that the line is at its new place in the picture without waiting for
    // the timer.
    view->performAction(ZKAction::actionWithName("SXShowPlayPositionAction"_zk));
    keepPicture("note-editor-playing");
    const auto hasLineAt = [&](float x) { return pixelAt(at(x, view->getVisibleRect().y + 5)) == 0xFFFFFFFF; };
    EXPECT_TRUE(hasLineAt(view->getPlayPositionX()));
    EXPECT_FALSE(hasLineAt(start));
    send("play");
    instrument.play(4410);
    EXPECT_FALSE(instrument->isKeyDown(60));
}

TEST_F(OVEditorViewTest, PlaysTheKeyBesideASongThatPlaysItToo) {
    const ZKRef<ZKAudioTimeStamp> songStart = ZKNew<ZKAudioTimeStamp>();
    songStart->setBeat(0);
    instrument.setTempo(120);
    instrument->setTimeStamp(songStart);
    instrument->getTimeEnvironment()->setPlaying(true);
    instrument.noteOn(60);
    instrument.play(512);
    // The first press starts the key in the editor, the second ends it. The key stays down both
    // times because the song holds it as well.
    for (const bool isPlayed : {true, false}) {
        send("play");
        instrument.play(512);
        EXPECT_EQ(instrument.getKeyMapping(60)->isPlayedInEditor(), isPlayed);
        EXPECT_TRUE(instrument->isKeyDown(60));
    }
    EXPECT_TRUE(instrument.getKeyMapping(60)->getPlayTime()) << "the song's note goes on";
    // The time stamp belongs to this test, so the instrument lets go of it before the test ends.
    instrument->setTimeStamp(nullptr);
}

TEST_F(OVEditorViewTest, HoldsNoKeyThatWasPressedWhileAFileWasRendered) {
    instrument->setOffline(true);
    // The editor asks for the key while the instrument is offline. Afterwards it must not believe
    // that it holds the key: on the change to key 62 it would release the note that the song has
    // pressed in the meantime.
    send("play");
    instrument.play(512);
    instrument->setOffline(false);
    instrument.noteOn(60); // the song
    instrument.play(512);
    view->keysDidChange();
    EXPECT_EQ(view->getHeldKey(), -1);
    showKey(62);
    instrument.play(512);
    EXPECT_TRUE(instrument->isKeyDown(60));
}

TEST_F(OVEditorViewTest, SwitchesTheCycle) {
    // The editor's button both starts and stops, so isDown matters only for keys that the
    // instrument gets.
    const auto press = [&](bool isInEditor, bool isDown) {
        if (isInEditor)
            send("play");
        else if (isDown)
            instrument.noteOn(60);
        else
            instrument.noteOff(60);
    };
    for (const bool cycles : {true, false, true}) {
        choose("_cycleModeButton", cycles);
        EXPECT_EQ(getPhrase()->getArrLoopMode(), cycles);
        for (const bool isInEditor : {false, true}) {
            press(isInEditor, true);
            // Eight notes of 0.5 s are over after these 4 s. What sounds in the half second that
            // follows can only come from a cycle.
            instrument.play(4 * 44100);
            const std::vector<float> sound = instrument.playLeft(22050);
            EXPECT_EQ(*std::max_element(sound.begin(), sound.end()) > 0.05F, cycles) << isInEditor;
            press(isInEditor, false);
            instrument.play(4410);
        }
    }
}

TEST_F(OVEditorViewTest, TakesItsGridsFromTheirMenus) {
    // The values are 3072 divided by 1, 2, 3, 4 and 6; the item -1 gives the same as the first
    // one.
    const std::pair<int32_t, int32_t> cases[] = {{0, 3072}, {1, 1536}, {2, 1024}, {3, 768}, {4, 512}, {-1, 3072}};
    for (const auto& [item, quanta] : cases) {
        choose("_gridPopUp", item);
        EXPECT_EQ(view->getQuantizeQuanta(), quanta);
    }
    choose("_quantPopUp", 0); // a quarter is 0.5 s
    const double end = getNote(7)->getEndTime();
    const int quarter = static_cast<int>(std::ceil(view->getPixelsPerSecond() / 2));
    // Half a step leaves the end where it is; it moves only when a whole step is reached.
    drag(onNote(7, 0.9F), {{quarter / 2, 0}});
    EXPECT_EQ(getNote(7)->getEndTime(), end);
    drag(onNote(7, 0.9F), {{quarter / 2, 0}, {quarter + 1, 0}});
    EXPECT_NEAR(getNote(7)->getEndTime(), end + 0.5, 0.01);
}

// -- Place and size

TEST_F(OVEditorViewTest, IsAsWideAsTheBarsOfThePhrase) {
    view->zoomBy(2, 1, SXZoroView::ZoomsHorizontally);
    // A bar of four quarter notes lasts 2 s. The phrase fills two bars, and with a bar before and
    // one after it the frame is four bars wide, or wider if the visible part needs it.
    const float bar = 2 * view->getPixelsPerSecond();
    EXPECT_NEAR(view->getLeadInWidth(), bar, 1);
    EXPECT_NEAR(view->getOriginX(), bar, 1);
    EXPECT_NEAR(view->getFrame().width, std::max(4 * bar, view->getVisibleRect().width + 2 * bar), 3);
    // Notes 3 and 7 are the highest and the lowest, so together they span all the pitches, which
    // lie in the middle of the frame.
    const ZKRect notes = ZKUnionRect(getRep(3)->getBounds(), getRep(7)->getBounds());
    const float middle = notes.y + notes.height / 2;
    EXPECT_NEAR(middle, view->getFrame().height / 2, 2);

    // What is dragged away from the others changes the frame, and nothing jumps.
    const platform::PixelPoint others = onNote(5);
    desktop.holdModifiers(platform::AltModifier);
    // Takes note 3 far above the others, so that the frame has to grow upwards. The other notes
    // must stay at the same point of the screen, which needs the scroll position to follow.
    drag(onNote(3), {{0, -40}, {0, -100}});
    EXPECT_EQ(onNote(5).x, others.x);
    EXPECT_EQ(onNote(5).y, others.y);
    EXPECT_GT(getRep(3)->getBounds().y, 0);
}

TEST_F(OVEditorViewTest, ZoomsWithinItsLimits) {
    struct Case {
        float horizontal, vertical;
        float pixelsPerSecond, pixelsPerCent;
    };
    // Each case starts from the scales that the one before has left. The limits are 10 to 750
    // pixels a second and 0.05 to 1.5 pixels a cent: 10 * 5 gives 50, while 0.1 * 100 ends at 1.5.
    // The last case doubles 50 and 0.05.
    for (const Case& zoom : {Case{100, 1, 750, 0.1F}, Case{0.001F, 1, 10, 0.1F}, Case{5, 100, 50, 1.5F},
                             Case{1, 0.001F, 50, 0.05F}, Case{2, 2, 100, 0.1F}}) {
        const float pixelsPerBeat = view->getPixelsPerBeat() / view->getPixelsPerSecond();
        view->zoomBy(zoom.horizontal, zoom.vertical, SXZoroView::ZoomsVertically | SXZoroView::ZoomsHorizontally);
        draw();
        EXPECT_NEAR(view->getPixelsPerSecond(), zoom.pixelsPerSecond, 0.01);
        EXPECT_NEAR(view->getPixelsPerCent(), zoom.pixelsPerCent, 0.001);
        EXPECT_NEAR(view->getPixelsPerBeat() / view->getPixelsPerSecond(), pixelsPerBeat, 0.001);
        // Being small in one direction is enough. Exactly 50 pixels a second is no longer small.
        EXPECT_EQ(view->shouldSelectNoteGroups(), zoom.pixelsPerSecond < 50 || zoom.pixelsPerCent < 0.12F);
    }
}

// -- Other keys

TEST_F(OVEditorViewTest, ForgetsTheStepsOfThePhraseBefore) {
    desktop.click(onNote(0));
    desktop.pressKey(platform::Key::Delete);
    // Showing the same key again keeps its steps, while the change to another key drops them. Key
    // 60 then still lacks the deleted note, but this can't be undone any more.
    showKey(60); // once more
    EXPECT_TRUE(control("_undoButton")->getIsEnabled());
    showKey(62);
    EXPECT_FALSE(control("_undoButton")->getIsEnabled());
    EXPECT_EQ(control("_nameField")->getStringValue()->getUTF8String(), "melody62");
    showKey(60);
    EXPECT_EQ(getPitches().size(), 7U);
    EXPECT_FALSE(control("_undoButton")->getIsEnabled());
    view->setKeyMapping(nullptr);
    EXPECT_EQ(control("_nameField")->getStringValue()->getUTF8String(), "");
    // Drawing has to work without any key.
    draw();
}

TEST_F(OVEditorViewTest, ShowsKeysWithoutNotes) {
    for (const int32_t key : {70, 71}) {
        const ZKRef<SXArrangement> phrase = ZKNew<SXArrangement>();
        // The phrase has a track but no notes. Apart from the name and the cycle nothing is
        // expected of it, only that each gesture and control gets through without a note to work
        // on.
        phrase->addNewTrack();
        phrase->setLoopMode(key == 71);
        instrument.getProgram()->setPhraseForKey(phrase, key);
        instrument.getKeyMapping(key)->setName(ZKString::createWithFormat("empty%i", key));
        showKey(key);
        EXPECT_EQ(control("_nameField")->getStringValue()->getUTF8String(), "empty" + std::to_string(key));
        EXPECT_EQ(control("_cycleModeButton")->getIntValue(), key == 71);
        drag(at(100, 100), {{20, 20}, {50, 50}});
        desktop.pressKey(platform::Key::Delete);
        for (const char* outlet : {"play", "_toneKeyField", "_toneScalePopUp", "_cycleModeButton", "_gridPopUp"})
            send(outlet);
        view->zoomInHorizontally();
        instrument.play(4410);
        draw();
    }
}

TEST_F(OVEditorViewTest, EndsADragWhenAnotherKeyIsShown) {
    const std::vector<int> pitches = getPitches();
    const platform::PixelPoint place = onNote(3);
    desktop.later([&] { desktop.movePointer({place.x, place.y - 20}); });
    // Changes the key in the middle of the drag, which has to end there: press() returns with the
    // button no longer down for the view.
    desktop.later([&] { showKey(62); });
    desktop.press(place);
    EXPECT_FALSE(view->isMouseDown());
    // The rest of the gesture must neither select nor move notes of key 62.
    desktop.movePointer({place.x, place.y - 40});
    desktop.release({place.x, place.y - 40});
    EXPECT_EQ(getPitches().size(), 2U);
    EXPECT_THAT(getSelection(), IsEmpty());
    showKey(60);
    // What the drag had done up to the change stays in the phrase of key 60.
    EXPECT_GT(getPitches()[3], pitches[3]);
}
