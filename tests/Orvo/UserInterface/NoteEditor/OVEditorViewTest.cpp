#include "SampleNoteEditor.h"
#include "tests/Common/Model/Playing/SampleMeasures.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// A key that plays eight notes at 120 quarter notes a minute, and one that plays two others.
struct OVEditorViewTest : SampleNoteEditor, Test {
    OVEditorViewTest() {
        addPhrase(60, {57, 60, 59, 64, 62, 60, 57, 55});
        addPhrase(62, {50, 52});
        showKey(60);
    }

    /// Of what the key plays at that time after it has been pressed.
    double hearPitch(double time, double guess) {
        instrument.noteOn(60);
        const auto first = static_cast<int32_t>(time * SampleRecordings::sampleRate);
        const std::vector<float> sound = instrument.playLeft(first + 9000);
        instrument.noteOff(60);
        instrument.play(4096);
        return findPitch(sound, {first + 3000, first + 9000}, guess);
    }
};

constexpr double semitone = 1.0594630943592953;

} // namespace

// -- The phrase

TEST_F(OVEditorViewTest, ShowsThePhraseOfAKey) {
    keepPicture("note-editor");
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
    drag(onNote(3), {{0, -3}, {1, -7}, {2, static_cast<int>(-2 * pixelsPerSemitone)}});
    EXPECT_EQ(getPitches()[3], pitches[3] + 200);
    EXPECT_EQ(getPitches()[2], pitches[2]);
    EXPECT_THAT(getSelection(), ElementsAre(3));
    EXPECT_NEAR(getCents(hearPitch(1.5, 370), 369.99), 0, 20);
    keepPicture("note-editor-dragged");

    EXPECT_TRUE(control("_undoButton")->getIsEnabled());
    control("_undoButton")->sendAction();
    EXPECT_EQ(getPitches(), pitches);
    EXPECT_NEAR(getCents(hearPitch(1.5, 330), 329.63), 0, 20);
    EXPECT_EQ(control("_undoButton")->getTitle()->getUTF8String(), "Redo");
    control("_undoButton")->sendAction();
    EXPECT_EQ(getPitches()[3], pitches[3] + 200);
}
