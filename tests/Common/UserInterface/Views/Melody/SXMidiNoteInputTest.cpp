/*
 * Checks what the keys of a MIDI keyboard do to the phrase in a note view. press() and release()
 * hand note events to the view, and the transport's public fields say which mode applies, whether
 * it plays and where. A key can transpose everything or one track, set the pitch of one note after
 * another while the transport stands, or give its pitch to the notes that sound while it is held.
 * What the view asks of the transport is read from its log, and passTime() lets the view catch up
 * with a changed time.
 */
#include "Common/UserInterface/Views/Melody/SXMidiNoteInput.h"

#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "tests/Common/UserInterface/Views/SampleNoteView.h"
#include "tests/Common/UserInterface/Views/SampleTransport.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

// The modes are plain fields read at each call, so that a test can change them between a key's
// press and its release.
struct KeyboardTransport : SampleTransport {
    int32_t getMidiInMode() const override { return mode; }
    int32_t getMidiChannelMode() const override { return channelMode; }

    int32_t mode = SXMidiNoteInput::EditMode;
    int32_t channelMode = 0;
};

struct SXMidiNoteInputTest : NoteViewFixture, testing::Test {
    void press(int32_t key, int32_t channel = 0) {
        view->handleMidiEvent(ZKMidiEvent::createNoteOn(channel, key, 100), ZKAudioTimeManager::getCurrentSystemTime());
    }
    void release(int32_t key, int32_t channel = 0) {
        view->handleMidiEvent(ZKMidiEvent::createNoteOff(channel, key, 0), ZKAudioTimeManager::getCurrentSystemTime());
    }
    // Moves the simulated clock on and then runs the main loop once. Setting transport.time alone
    // changes nothing in the notes until this or another event comes.
    void passTime() {
        desktop.passTime(0.06);
        ZKEventLoop::getMainLoop().runOnce(0);
    }

    KeyboardTransport transport;
};

} // namespace

TEST_F(SXMidiNoteInputTest, TransposesThePhraseOrOneTrack) {
    transport.mode = SXMidiNoteInput::TransposeAllMode;
    const double start = sample.getNote(1)->getStartTime();
    // Key 60 leaves the pitch alone and each octave doubles or halves it: 72 gives 2 to the power
    // of 12/12, which is 2, and 48 gives 0.5.
    press(72);
    EXPECT_FLOAT_EQ(sample.phrase->getArrPitch(), 2);
    EXPECT_NE(sample.getNote(1)->getStartTime(), start) << "its attack is played faster";
    // The ratio comes from the key alone and doesn't build on the one before, so 60 leads straight
    // back to 1.
    press(60);
    EXPECT_FLOAT_EQ(sample.phrase->getArrPitch(), 1);
    transport.mode = SXMidiNoteInput::TransposeTrackMode;
    transport.channelMode = SXMidiNoteInput::ChannelsToTracks;
    // Channels count from 0 and stand for tracks in this mode. The sample has a single track, so
    // channel 5 finds none.
    press(48, 5);
    EXPECT_FLOAT_EQ(sample.melody->getPitchRatio(), 1) << "there is no such track";
    press(48, 0);
    EXPECT_FLOAT_EQ(sample.melody->getPitchRatio(), 0.5F);
    EXPECT_FLOAT_EQ(sample.phrase->getArrPitch(), 1);
}

// The transport stands, so each key sets one note, plays it and moves on to the next. The position
// 0.5 is the start of the second note, and key 67 becomes 6700 cents.
TEST_F(SXMidiNoteInputTest, GoesFromNoteToNote) {
    sample.phrase->_setArrCurrentPos(0.5);
    press(67);
    EXPECT_NEAR(sample.getNote(1)->getPitch(), 6700, 0.1);
    EXPECT_EQ(transport.takeLog(), "close; range 0.5 1.0; play; ");
    press(69);
    EXPECT_NEAR(sample.getNote(2)->getPitch(), 6900, 0.1);
    // The first key is still down and its note was started, so the log begins with "stop". The
    // range reaches to 2.0 because the fourth note is a silence and is played along with the
    // third.
    EXPECT_EQ(transport.takeLog(), "stop; close; range 1.0 2.0; play; ") << "with the silence behind it";
}

TEST_F(SXMidiNoteInputTest, BeginsWithTheFirstNoteThatIsSung) {
    // The position is still at the beginning, where there is now nothing to sing, so the key has
    // to go to the note at 0.5.
    sample.getNote(0)->_setNoteType(SXMelodyNote::Silence);
    press(67);
    EXPECT_EQ(transport.takeLog(), "close; range 0.5 1.0; play; ");
    EXPECT_NEAR(sample.getNote(1)->getPitch(), 6700, 0.1);
}

TEST_F(SXMidiNoteInputTest, IsUndoneWhateverTheUserIsInTheMiddleOf) {
    const float pitch = sample.getNote(1)->getPitch();
    sample.phrase->_setArrCurrentPos(0.5);
    // A change that belongs to the unfinished "Dragging" step. The key must open a step of its
    // own, so that undoing it brings back the pitch but leaves this amplitude.
    sample.getNote(4)->_setAmplitude(0.5F);
    view->setUndoActionName("Dragging"_zk, true); // and still holding the button
    press(67);
    ZKUndoManager* undoManager = sample.phrase->getUndoManager();
    EXPECT_EQ(undoManager->getUndoMenuItemTitle()->getUTF8String(), "Undo Changing Note Pitch");
    undoManager->undo();
    EXPECT_FLOAT_EQ(sample.getNote(1)->getPitch(), pitch);
    EXPECT_EQ(sample.getNote(4)->getAmplitude(), 0.5F);
}

TEST_F(SXMidiNoteInputTest, GivesThePlayedPitchesToTheNotesThatSound) {
    transport.plays = true;
    transport.time = 0;
    press(67, 9);
    // Key 67 is about 392 Hz. The frequency is above 0 while a key is held and below 0 when none
    // is.
    EXPECT_GT(sample.melody->getStepFrequency(), 300);
    transport.time = 0.7; // in the second note
    passTime();
    // Only the key that is held can end the step, so letting go of 60 changes nothing.
    release(60); // another one
    EXPECT_GT(sample.melody->getStepFrequency(), 300);
    // Still in the second note, so the third is never reached with the key down.
    transport.time = 0.9;
    release(67, 9);
    transport.plays = false;
    // Throws away what was logged so far, so that the next check sees only what happens after the
    // stop.
    transport.takeLog();
    passTime();
    EXPECT_EQ(transport.takeLog(), "close; ") << "what follows is another step";
    EXPECT_NEAR(sample.getNote(0)->getPitch(), 6700, 0.1);
    EXPECT_NEAR(sample.getNote(1)->getPitch(), 6700, 0.1);
    // The sample's notes begin at 6000 and rise by 100 each, so 6400 is the fifth note's own
    // pitch.
    EXPECT_NEAR(sample.getNote(4)->getPitch(), 6400, 0.1) << "nobody played there";
}

// The key goes up where nobody hears it, or after it was told to do something else.
TEST_F(SXMidiNoteInputTest, HoldsNoKeyThatTheUserHasLetGo) {
    struct Case {
        const char* name;
        int32_t mode;
        std::function<void()> letGo;
    };
    const Case cases[] = {
        {"another window is clicked", SXMidiNoteInput::EditMode, [this] { view->deactivate(); }},
        {"keys do nothing any more", SXMidiNoteInput::EditMode,
         [this] {
             // The mode changes before the release, so the release arrives at a time when keys are
             // otherwise ignored. It must still end the held key.
             transport.mode = SXMidiNoteInput::NothingMode;
             release(67);
         }},
        {"keys play another track", SXMidiNoteInput::PlayMode,
         [this] {
             transport.channelMode = SXMidiNoteInput::ChannelsToTracks;
             release(67);
         }},
    };
    // Taken before the first case, since no case may change the second note.
    const float pitch = sample.getNote(1)->getPitch();
    for (const Case& example : cases) {
        SCOPED_TRACE(example.name);
        transport.mode = example.mode;
        transport.channelMode = SXMidiNoteInput::AllChannelsToCurrentMelody;
        transport.plays = true;
        transport.time = 0;
        // Needed because the first case leaves the view deactivated.
        view->activate();
        press(67);
        EXPECT_GT(sample.melody->getStepFrequency(), 0);
        transport.time = 0.4;
        example.letGo();
        // The step isn't over at the moment of the release, because another key might follow. Real
        // time has to pass before the frequency falls below 0.
        std::this_thread::sleep_for(std::chrono::milliseconds(110));
        passTime();
        EXPECT_LT(sample.melody->getStepFrequency(), 0);
        // Going from 0.4 to 1.2 passes over the whole second note. A key that was still held would
        // give it 6700 here.
        transport.time = 1.2; // in the third note
        passTime();
        EXPECT_EQ(sample.getNote(1)->getPitch(), pitch);
    }
    EXPECT_NEAR(sample.getNote(0)->getPitch(), 6700, 0.1);
}

// The release comes after another melody has become the current one. It has to reach the melody
// that got the press, or the key would stay down there.
TEST_F(SXMidiNoteInputTest, LetsAKeyGoInTheTrackWhereItWentDown) {
    transport.plays = true;
    press(67);
    sample.phrase->addNewTrack();
    const ZKRef<SampleMelodyRep> other = ZKNew<SampleMelodyRep>();
    view->addRepresentation(other);
    other->setDisplayedItem(sample.phrase->getTrackAtIndex(1)->getMelody());
    view->setCurrentRepresentation(other); // the user clicks there
    transport.time = 0.4;
    release(67);
    std::this_thread::sleep_for(std::chrono::milliseconds(110)); // or else another key might follow
    passTime();
    EXPECT_LT(sample.melody->getStepFrequency(), 0);
    EXPECT_NEAR(sample.getNote(0)->getPitch(), 6700, 0.1);
    other->removeRepresentation();
}
