/*
 * Plays the bytes of a desk to the surface and compares, mostly byte for byte, what comes back for
 * faders, rings, lamps, display and time, and what has changed in the mixer, the transport and the
 * undo steps. The surface sends differences only, so an expected answer depends on what was shown
 * before, and the rows of a table build on each other. The constructor starts the surface, lets
 * the first values vanish and clears the undo steps, so that each test begins from a quiet desk.
 * Fader movements are gathered for a moment and their step stays open until the fader rests, which
 * is why tests let time pass or close the frame before they undo.
 */
#include "Common/Application/Surfaces/SXRemoteMixerMackie.h"
#include "Common/Application/Export/SXAudioExport.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/UserInterface/Representations/Editor/SXEditorNoteRep.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "SampleSurface.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiControllerBank.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiControllerDevice.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiControllerMapping.h"
#include "ZKUserInterface/Actions/ZKShortCutHandler.h"
#include "ZKUserInterface/Application/ZKEvent.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// The message that writes characters to the display.
std::string writes(int32_t offset, std::string_view characters) {
    // A strip has seven characters in each of two rows. Titles begin at 7 * strip and values at
    // 0x38 + 7 * strip, as 0x38 is 56, the length of the first row; the second strip's value is
    // thus at 0x3F.
    std::vector<uint8_t> message{0xF0, 0x00, 0x00, 0x66, 0x14, 0x12, static_cast<uint8_t>(offset)};
    message.insert(message.end(), characters.begin(), characters.end());
    message.push_back(0xF7);
    return SampleSurface<SXRemoteMixerMackie>::describe(message);
}

class SXRemoteMixerMackieTest : public Test, protected SampleSurface<SXRemoteMixerMackie> {
protected:
    SXRemoteMixerMackieTest() {
        // Kept because a surface that is switched on later must get the same.
        firstPicture = start();
        passTime(2); // until the first values have gone from the display
        ZKUndoManager::setCurrentUndoManager(undoManager);
        undoManager->removeAllActions();
    }
    /// Which track the first strip is for.
    int32_t getFirstTrack() {
        // Mutes by the first strip, looks which track that was, and unmutes it again. No track may
        // be muted beforehand, or the search would stop there, and the strip must have a track.
        send({0x90, 16, 127});
        int32_t index = 0;
        while (!getTrack(index)->isMuted())
            ++index;
        send({0x90, 16, 127});
        return index;
    }

    /// F1 selects all notes, and F2 cuts them.
    void assignCutting() {
        // Slot n belongs to key 54 + n, so these are keys 54 and 55.
        surface->setUserAction("ZKSelectAll"_zk, 0);
        surface->setUserAction("ZKCut"_zk, 1);
    }
    /// On the screen, in the editor in front.
    platform::PixelPoint placeOfFirstNote() {
        // The editor must already be in front, as after editFirstTrack().
        auto* editor = ZKCast<SXEditorView>(application->getCurrentZoroView());
        auto* note = phrase->getTrackAtIndex(0)->getMelody()->getMelodyNotes()->getFirstObject<SXMelodyNote>();
        // The place where the note can be hit, not its pitch and time, decides where the pointer
        // has to go down.
        const ZKRect place =
            editor->getCurrentRepresentation()->findSubRepresentation(note, SXEditorNoteRepType)->getHitRect();
        const ZKPoint middle = editor->convertPointToScreen({place.x + place.width / 2, place.y + place.height / 2});
        return {ZKTruncate(middle.x), ZKTruncate(middle.y)};
    }
    int32_t countNotes() { return phrase->getTrackAtIndex(0)->getMelody()->getMelodyNotes()->getCount(); }

    // The phrase belongs to the base class, which is built before this member.
    ZKUndoManager* const undoManager = phrase->getUndoManager();
    std::string firstPicture;
};

TEST_F(SXRemoteMixerMackieTest, ShowsTheMixerWhenItStarts) {
    getMixer()->setMasterGainFloatValue(1);
    getTrack(0)->setIsSolo(true);
    getTrack(1)->setPanFloatValue(-1);
    getTrack(2)->setIsRecording(true);
    std::string picture = "f0 7e 00 06 01 f7"; // who is there?
    // All three tracks have a gain of 1, so the faders stand alike. The low seven bits come first:
    // 60 64 is 0x64 * 128 + 0x60 = 12896 of 16383.
    for (const char* fader : {"e0", "e1", "e2"})
        picture += '\n' + std::string(fader) + " 60 64\n" + writes(0x38 + 7 * (fader[1] - '0'), "0.0 db ");
    picture += "\ne8 60 64";
    // The ring's controller is 0x30 + strip. 16 is the middle, and 11 is the far left of the
    // second track.
    const char* rings[] = {"30 16", "31 11", "32 16", "33 16", "34 16", "35 16", "36 16", "37 16"};
    // The pan value replaces the level that was just written. After "0.0 db " the seventh
    // character is blank already, so six are sent; strips without a track had nothing there and
    // get all seven.
    for (int32_t encoder = 0; encoder < 8; ++encoder)
        picture += "\nb0 " + std::string(rings[encoder]) + '\n' +
                   (encoder == 1  ? writes(0x3F, " <100 ")
                    : encoder < 3 ? writes(0x38 + 7 * encoder, "  <0> ")
                                  : writes(0x38 + 7 * encoder, "  <0>  "));
    // Pairs of key and light under one status byte: for each strip solo from 08 and mute from 10,
    // then selection from 18 and recording from 00. 73 is lit because a track is solo.
    picture +=
        "\n90 08 7f, 10 00, 09 00, 11 00, 0a 00, 12 00, 0b 00, 13 00, 0c 00, 14 00, 0d 00, 15 00, 0e 00, 16 00, "
        "0f 00, 17 00, 73 7f, 18 00, 19 00, 1a 00, 1b 00, 1c 00, 1d 00, 1e 00, 1f 00, 00 00, 01 00, 02 7f, 03 00, "
        "04 00, 05 00, 06 00, 07 00";
    // "Pan" needs three characters where "<0>" stood, but four in the second strip, where "<100"
    // began one place further left.
    picture += '\n' + writes(0, "  T1   ") + '\n' + writes(0x3A, "Pan") + '\n' + writes(7, "  T2   ") + '\n' +
               writes(0x40, " Pan") + '\n' + writes(14, "  T3   ") + '\n' + writes(0x48, "Pan");
    for (const int32_t emptyStrip : {3, 4, 5, 6, 7})
        picture += '\n' + writes(7 * emptyStrip, "       ");
    picture += "\n90 5e 00, 65 00, 5f 00, 5b 00, 5c 00, 5d 00\nb0 49 ";
    // Starting again sends everything, while the changes above have already sent their own
    // differences.
    surface->start();
    const std::string sent = takeSent();
    // Cuts away those differences in front and the digits of the time behind.
    EXPECT_EQ(sent.substr(sent.find("f0 7e"), picture.size()), picture);
}

TEST_F(SXRemoteMixerMackieTest, MovesTheMixerAndShowsWhatHasChanged) {
    // The rows run in this order on one mixer. A ring sends ticks, with 0x40 added for the left,
    // and the values fit a 48th for each: 12 ticks make 0.25, one to the left shows 2, and five
    // more make 6/48, shown as 12.
    const struct {
        const char* what;
        std::vector<uint8_t> bytes;
        // Compared as a whole, so an empty text demands silence.
        std::string answer;
    } cases[] = {
        {"fader 2 up", {0xE1, 0x70, 0x7F}, "e1 70 7f\n" + writes(0x3F, "+8.1 d")},
        {"master fader down", {0xE8, 0x00, 0x00}, "e8 00 00"},
        {"pan 1 right", {0xB0, 16, 0x0C}, "b0 30 17\n" + writes(0x3A, "25>")},
        {"pan 2 left", {0xB0, 17, 0x41}, writes(0x3F, "  <2  ")},
        {"pan 2 further left", {0xB0, 17, 0x45}, "b0 31 15\n" + writes(0x42, "12")},
        {"pan 2 pushed", {0x90, 33, 127}, "b0 31 16\n" + writes(0x42, "0>")},
        {"mute 1", {0x90, 16, 127}, "90 10 7f"},
        {"solo 3", {0x90, 10, 127}, "90 0a 7f, 73 7f"},
        {"record 2", {0x90, 1, 127}, "90 01 7f"},
        {"buttons let go", {0x90, 16, 0, 10, 0, 1, 0, 25, 0, 33, 0}, ""},
        {"a fader touched", {0x90, 104, 127}, ""},
    };
    for (const auto& [what, bytes, answer] : cases)
        EXPECT_EQ(send(bytes), answer) << what;
    // 20 * log10(2.54) is about 8.1, as the display has shown.
    EXPECT_NEAR(getTrack(1)->getGainFloatValue(), 2.54, 0.01);
    EXPECT_EQ(getMixer()->getGainForOutputChannelAtIndex(1), 0);
    EXPECT_FLOAT_EQ(getTrack(0)->getPanFloatValue(), 0.25F);
    EXPECT_TRUE(getTrack(0)->isMuted() && getTrack(2)->isSolo() && getTrack(1)->isRecording());
    // Nothing may change before the second is over; together the two waits make 1.1.
    EXPECT_EQ(passTime(0.9), "");
    EXPECT_EQ(passTime(0.2), writes(0x3A, "Pan") + '\n' + writes(0x41, "Pan")) << "the values go after a second";
}

TEST_F(SXRemoteMixerMackieTest, FollowsTheMixer) {
    getTrack(0)->setGainFloatValue(0);
    EXPECT_EQ(takeSent(), "e0 00 00\n" + writes(0x3A, "Off"));
    getTrack(0)->setGainFloatValue(0.5F);
    EXPECT_THAT(takeSent(), EndsWith(writes(0x38, "-6.0 d")));
    getTrack(0)->setGainFloatValue(0.50001F);
    EXPECT_EQ(takeSent(), "") << "the fader stands there already";
    passTime(2);
    getTrack(1)->setTitle("Tx"_zk);
    // The title is centred and only its second letter differs, at place 3 of the strip that begins
    // at 7.
    EXPECT_EQ(takeSent(), writes(0x0A, "x"));
    getTrack(1)->setTitle(ZKString::createWithUTF8String("Flügelhorn"));
    // The letter that the display lacks becomes one blank, and the title is cut to six characters.
    EXPECT_EQ(takeSent(), writes(0x07, "Fl gel"));
    // Selects the third track, whose lamp is 1a, before it is removed.
    send({0x90, 26, 127});
    phrase->removeTrack(phrase->getTrackAtIndex(2));
    EXPECT_THAT(takeSent(), HasSubstr("90 1a 00")) << "the selected track has gone";
}

// Of what comes in quick succession, the last position counts.
TEST_F(SXRemoteMixerMackieTest, AppliesFaderMovementsNowAndThen) {
    // Sets the time of the message and returns the gain at once, before a value that is held back
    // can be applied.
    const auto move = [this](double time, uint8_t position) {
        devices.setTime(time);
        send({0xE0, 0, position});
        return getTrack(0)->getGainFloatValue();
    };
    // The first movement works immediately. Those 0.03 and 0.04 seconds later are held back, and
    // only the last of them is applied in the end.
    const float first = move(10, 10);
    EXPECT_EQ(move(10.03, 20), first);
    EXPECT_EQ(move(10.04, 30), first);
    passTime(0.05);
    EXPECT_EQ(getTrack(0)->getGainFloatValue(), first);
    passTime(0.1);
    const float last = getTrack(0)->getGainFloatValue();
    // The position 30 is the upper seven bits: 30 * 128 = 3840, which is 240 in steps of 16, out
    // of 1023.
    EXPECT_FLOAT_EQ(last, ZKAudioFaderPositionToGain(240 / 1023.0F * 1.27F));
    EXPECT_NE(move(10.1, 40), last);
    EXPECT_EQ(passTime(0.5).find("e0"), std::string::npos) << "nothing is left to do";

    // A movement that is still held back must reach the track it was made for, although the strip
    // shows another by then.
    setTrackCount(20);
    move(20, 50);
    move(20.01, 60);
    send({0x90, 47, 127}); // the next bank
    passTime(0.5);
    EXPECT_FLOAT_EQ(getTrack(0)->getGainFloatValue(), ZKAudioFaderPositionToGain(480 / 1023.0F * 1.27F));
    EXPECT_EQ(getTrack(8)->getGainFloatValue(), 1) << "it was not for this one";
}

TEST_F(SXRemoteMixerMackieTest, TakesBackWhatFollowsACommandByItself) {
    assignCutting();
    const int32_t noteCount = countNotes();
    send({0x90, 54, 127, 54, 0, 55, 127, 55, 0}); // F1 and F2
    ASSERT_EQ(countNotes(), 0);
    send({0xE0, 0, 10});
    ASSERT_NE(getTrack(0)->getGainFloatValue(), 1);
    // Closes the fader's step, which would otherwise stay open until it rests.
    undoManager->closeCurrentFrame();
    undoManager->undo();
    EXPECT_EQ(getTrack(0)->getGainFloatValue(), 1);
    EXPECT_EQ(countNotes(), 0);
    undoManager->undo();
    EXPECT_EQ(countNotes(), noteCount);
}

// The device may be quicker than the program, which still draws what the user has done on the screen.
TEST_F(SXRemoteMixerMackieTest, TakesBackWhatComesBeforeTheEndOfAnEdit) {
    assignCutting();
    const int32_t noteCount = countNotes();
    undoManager->disableUndoRegistration(); // as who closes his step
    // Moved while registration is off; the last undo below must still bring the level back.
    send({0xE0, 0, 10});
    undoManager->closeCurrentFrame();
    undoManager->disableUndoRegistration();
    send({0x90, 54, 127, 54, 0, 55, 127, 55, 0});
    ASSERT_EQ(countNotes(), 0);
    // The cut is newer, so it returns first and the fader stays where it is.
    undoManager->undo();
    EXPECT_EQ(countNotes(), noteCount);
    undoManager->undo();
    EXPECT_EQ(getTrack(0)->getGainFloatValue(), 1);
}

TEST_F(SXRemoteMixerMackieTest, TakesBackEachMovementByItself) {
    surface->setUserAction("ZKUndo"_zk, 0);
    const auto pressUndo = [this] { send({0x90, 54, 127, 54, 0}); };
    // Three positions, 0.4 seconds apart, are close enough to count as one movement and are taken
    // back together.
    const auto moveFader = [this](uint8_t fader) {
        for (const uint8_t position : {90, 60, 30}) {
            send({static_cast<uint8_t>(0xE0 + fader), 0, position});
            passTime(0.4);
        }
    };
    const auto isMoved = [this](int32_t track) { return getTrack(track)->getGainFloatValue() != 1; };
    moveFader(0);
    moveFader(1);
    send({0x90, 16, 127, 16, 0, 17, 127, 17, 0}); // mute 1 and 2
    // Four presses go back through mute 2, mute 1, the second fader and the first.
    pressUndo();
    EXPECT_TRUE(getTrack(0)->isMuted() && !getTrack(1)->isMuted());
    pressUndo();
    EXPECT_TRUE(!getTrack(0)->isMuted() && isMoved(1));
    pressUndo();
    EXPECT_TRUE(!isMoved(1) && isMoved(0));
    pressUndo();
    EXPECT_FALSE(isMoved(0));

    moveFader(0);
    // The last position is only 0.4 seconds old, so the movement isn't a finished step yet.
    EXPECT_FALSE(undoManager->canUndo());
    passTime(1);
    EXPECT_TRUE(undoManager->canUndo()) << "it has come to rest";
}

TEST_F(SXRemoteMixerMackieTest, TakesAButtonBackByItselfThatWasPressedWhileAFaderMoves) {
    send({0xE0, 0, 100});
    send({0x90, 17, 127, 17, 0});
    // The button between them parts the movement in two, so that the steps are fader, mute, fader.
    // The first undo takes back only this last part.
    send({0xE0, 0, 50});
    passTime(1);
    const float gain = getTrack(0)->getGainFloatValue();
    undoManager->undo();
    EXPECT_NE(getTrack(0)->getGainFloatValue(), gain);
    EXPECT_TRUE(getTrack(1)->isMuted());
    undoManager->undo();
    EXPECT_FALSE(getTrack(1)->isMuted());
}

// The user stands at the desk, and answers when he is back.
TEST_F(SXRemoteMixerMackieTest, TakesBackEachThingByItselfThatWasDoneWhileAMessageStoodThere) {
    desktop.later([this] {
        send({0x90, 2, 127, 2, 0}); // arm track 3
        send({0xE0, 0, 100});
        answer("OK");
    });
    application->runAlertPanel("Recording"_zk, "Nothing was recorded."_zk);
    // Lets what is still waiting be finished before the steps are counted.
    application->processPendingUpdates();
    // One for arming the track and one for the fader, though both came while the same message
    // stood there.
    EXPECT_EQ(undoManager->getUndoMenuItemTitles()->getCount(), 2);
    undoManager->undo();
    EXPECT_EQ(getTrack(0)->getGainFloatValue(), 1);
    EXPECT_TRUE(getTrack(2)->isRecording());
}

TEST_F(SXRemoteMixerMackieTest, TakesBackByItselfWhatWasDoneBeforeTheSoundCardFailed) {
    send({0xE0, 0, 100});
    desktop.later([this] {
        send({0x90, 2, 127, 2, 0});
        answer("Reload device driver");
    });
    // Posted at once, so the message about the failure opens within this call and the queued work
    // runs inside it.
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKAudioDeviceProcessingExceptionNotification"_zk,
                                                               device, ZKNew<ZKDictionary>(), ZKPostNow);
    application->processPendingUpdates();
    // Takes back only the arming; the fader was moved before the message and keeps its new level.
    undoManager->undo();
    EXPECT_NE(getTrack(0)->getGainFloatValue(), 1);
    EXPECT_FALSE(getTrack(2)->isRecording());
}

TEST_F(SXRemoteMixerMackieTest, DoesNotPartAStepThatWaitsForAnAnswer) {
    // This begins a step that goes on with the mute after the question. What the desk does in
    // between must not split it, unlike above, where nothing had been begun when the message
    // opened.
    getTrack(1)->setIsSolo(true);
    desktop.later([this] {
        send({0x90, 2, 127, 2, 0});
        send({0xE0, 0, 100});
        answer("OK");
    });
    application->runAlertPanel("Tracks"_zk, "Shall the others be silent?"_zk);
    getTrack(2)->changeIsMuted(true);
    application->processPendingUpdates();
    EXPECT_EQ(undoManager->getUndoMenuItemTitles()->getCount(), 1);
}

// Slot 0 plays and stops, which is allowed while a question waits. Slot 1 changes a setting, so
// its key does nothing until the question is answered.
TEST_F(SXRemoteMixerMackieTest, PlaysAndStopsByFreeKeysWhileAQuestionWaits) {
    surface->setUserAction("SXTogglePlayingAction"_zk, 0);
    surface->setUserAction("SXTakeLoopModeAction"_zk, 1);
    desktop.later([this] {
        for (const bool plays : {true, false}) {
            send({0x90, 54, 127, 54, 0});
            EXPECT_EQ(application->isPlaying(), plays);
        }
        send({0x90, 55, 127, 55, 0});
        EXPECT_FALSE(application->getLoopMode());
        answer("OK");
    });
    application->runAlertPanel("Tracks"_zk, "Shall the others be silent?"_zk);
    // The same key works again, which shows that it was held off and not lost its action.
    send({0x90, 55, 127, 55, 0});
    EXPECT_TRUE(application->getLoopMode());
}

// Whoever drags a note has the other hand free.
TEST_F(SXRemoteMixerMackieTest, TakesBackWhatIsAskedForWhileANoteIsDragged) {
    surface->setUserAction("SXRemoveTrackAction"_zk, 0);
    editFirstTrack();
    const int32_t noteCount = countNotes();
    // Taken before the pointer goes down, as the drag moves the note.
    const platform::PixelPoint note = placeOfFirstNote();
    desktop.later([&] { desktop.movePointer({note.x, note.y - 60}); });
    desktop.later([&] {
        // The action asks before it removes the track, so the answer has to be ready before the
        // key is pressed.
        answer("Remove");
        send({0x90, 54, 127, 54, 0});
    });
    desktop.press(note);
    desktop.release(note);
    EXPECT_EQ(phrase->getTracks()->getCount(), 2);
    // One undo brings back the track and nothing else, so the drag hasn't become part of the same
    // step.
    undoManager->undo();
    EXPECT_EQ(phrase->getTracks()->getCount(), 3);
    EXPECT_EQ(countNotes(), noteCount);
}

TEST_F(SXRemoteMixerMackieTest, NamesItsStepsAsTheMixerDoes) {
    const std::pair<std::vector<uint8_t>, const char*> cases[] = {
        {{0x90, 16, 127, 16, 0}, "Undo Mute Track"},   {{0x90, 16, 127, 16, 0}, "Undo Unmute Track"},
        {{0x90, 8, 127, 8, 0}, "Undo Switch Solo On"}, {{0xE0, 0, 10}, "Undo Edit Track Level"},
        {{0xB0, 16, 5}, "Undo Edit Track Panorama"},
    };
    // The first two rows press the same key: it mutes, then unmutes, and the title has to tell
    // which.
    for (const auto& [bytes, title] : cases) {
        send(bytes);
        // Without this a fader's or ring's step would still be open when its title is read.
        undoManager->closeCurrentFrame();
        EXPECT_EQ(undoManager->getUndoMenuItemTitle()->getUTF8String(), title);
    }
}

TEST_F(SXRemoteMixerMackieTest, ShowsOtherTracksBankByBank) {
    setTrackCount(20);
    // Keys 46 and 47 go to the previous and next multiple of eight, 48 and 49 by one track. With
    // 20 tracks and eight strips the first can be 12 at most, so 8 is followed by 12, not 16. From
    // 12 the way back leads to 8, not 4, and from 7 forward to 8.
    const struct {
        uint8_t key;
        int32_t firstTrack;
    } steps[] = {{46, 0}, {48, 0}, {47, 8}, {47, 12}, {47, 12}, {46, 8}, {49, 9}, {46, 8}, {48, 7}, {47, 8}, {46, 0}};
    for (const auto& [key, firstTrack] : steps) {
        send({0x90, key, 127, key, 0});
        EXPECT_EQ(getFirstTrack(), firstTrack) << int(key);
    }
}

TEST_F(SXRemoteMixerMackieTest, ForgetsTracksThatHaveGone) {
    phrase->removeTrack(phrase->getTrackAtIndex(2));
    // Only what was visible is wiped: two letters of the title at 14 + 2 = 16, and "Pan" at 0x48.
    EXPECT_THAT(takeSent(), AllOf(HasSubstr(writes(16, "  ")), HasSubstr(writes(0x48, "   "))));
    setTrackCount(20);
    send({0x90, 47, 127, 47, 127}); // two banks further
    // Five tracks fit on the eight strips, so the view has to return to the first.
    setTrackCount(5);
    EXPECT_EQ(getFirstTrack(), 0);
}

TEST_F(SXRemoteMixerMackieTest, DrivesTheTransport) {
    SXSonopticApplication::storePreference("SXDefaultRecordingDirectory"_zk, pathOf(""));
    getMixer()->setDevice(device); // to record from
    takeSent();
    // Each row starts from the state that the one before has left. The lights are those that
    // change, in the order in which they are sent, so a lamp may go out and on again within one
    // answer when playback is begun anew.
    const struct {
        const char* what;
        std::vector<uint8_t> bytes;
        std::string lights;
    } cases[] = {
        {"play", {0x90, 94, 127, 94, 0}, "90 5e 7f"},
        {"stop", {0x90, 93, 127}, "90 5d 7f, 5e 00"},
        {"stop let go", {0x90, 93, 0}, "90 5d 00"},
        {"scrub", {0x90, 101, 127, 101, 0}, "90 5e 7f, 65 7f"},
        {"play", {0x90, 94, 127}, "90 5e 00, 65 00, 5e 7f"},
        {"scrub", {0x90, 101, 127}, "90 5e 00, 5e 7f, 65 7f"},
        {"scrub again", {0x90, 101, 127}, "90 5e 00, 65 00"},
        {"rewind", {0x90, 91, 127}, "90 5b 7f, 5e 7f"},
        {"rewind let go", {0x90, 91, 0}, "90 5b 00, 5e 00"},
        {"fast forward", {0x90, 92, 127}, "90 5c 7f, 5e 7f"},
        {"fast forward let go", {0x90, 92, 0}, "90 5c 00, 5e 00"},
        {"rewind", {0x90, 91, 127}, "90 5b 7f, 5e 7f"},
        {"rewind let go, as some drivers tell it", {0x80, 91, 64}, "90 5b 00, 5e 00"},
        {"record", {0x90, 95, 127, 95, 0}, "90 5f 7f"},
        {"record again", {0x90, 95, 127}, "90 5f 00"},
    };
    for (const auto& [what, bytes, lights] : cases) {
        std::string answer = send(bytes);
        EXPECT_EQ(answer.substr(0, answer.find("\nb0")), lights) << what; // after them, the time
    }
    const double position = phrase->getArrCurrentPos();
    devices.setTime(100);
    // The wheel sends ticks like a ring; three forward move the position on.
    send({0xB0, 60, 3});
    EXPECT_GT(phrase->getArrCurrentPos(), position);
}

// As the button on the screen does.
TEST_F(SXRemoteMixerMackieTest, RecordsWhereItCanAndBeyondTheCycle) {
    SXSonopticApplication::storePreference("SXDefaultRecordingDirectory"_zk, pathOf(""));
    // Prepared in advance, since the key opens a message when there is no device.
    answer("OK");
    send({0x90, 95, 127, 95, 0});
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("There is nothing to record from")));
    EXPECT_FALSE(application->isRecording());

    getMixer()->setDevice(device);
    phrase->setPlayRangeUnsnapped(1, 2, true);
    application->setLoopMode(true);
    application->startPlaying();
    send({0x90, 95, 127, 95, 0});
    EXPECT_TRUE(application->isRecording());
    // The loop is on, yet a recording isn't held within the range from 1 to 2.
    EXPECT_EQ(timeManager->getCycleMode(), 0);
    send({0x90, 94, 127, 94, 0}); // as on machines where both begin a recording
    EXPECT_TRUE(application->isRecording());
    send({0x90, 95, 127, 95, 0});
    EXPECT_FALSE(application->isRecording());
}

TEST_F(SXRemoteMixerMackieTest, ShowsTheTime) {
    // Carried from one reading to the next, because only digits that change are sent. A question
    // mark would remain where none has ever come.
    std::string digits(10, '?');
    const auto readDigits = [&digits](const std::string& sent) {
        for (int32_t digit = 0; digit < 10; ++digit) {
            char controller[8];
            // The digits run from controller 0x49 on the left down to 0x40.
            std::snprintf(controller, sizeof controller, " %02x ", 0x49 - digit);
            // Searches from the last time message on. Without one the search finds nothing and the
            // digits stay as they were.
            const size_t place = sent.find(controller, sent.rfind("\nb0"));
            // The two hexadecimal figures behind the controller are the code of a character, so a
            // minus sign can be read as well.
            if (place != std::string::npos)
                digits[digit] = static_cast<char>(std::stoi(sent.substr(place + 4, 2), nullptr, 16));
        }
        return digits;
    };
    const auto playAt = [&](double time) {
        application->setCurrentPosition(time);
        // The line break in front lets a message be found that comes first.
        return readDigits('\n' + takeSent());
    };
    readDigits(firstPicture);
    // A little past the bar line, so that rounding can't show the end of the bar before.
    constexpr double rounding = 1e-6;
    // Bars count from 1, so index 2 shows 003, followed by 01, 01 and 000. Index 1234 is bar 1235,
    // of which three digits fit.
    EXPECT_EQ(playAt(getTimeOfBar(2) + rounding), "0030101000");
    EXPECT_EQ(playAt(getTimeOfBar(1234) + rounding), "2350101000") << "the last digits of a long number";

    const double start = phrase->getTimeTrack()->getFirstBarPosition()->getExternalTime();
    application->setSmpteType(ZKSmpte25);
    // Changes the display from bars to time, and the two lamps tell which it is.
    const std::string answer = send({0x90, 53, 127});
    EXPECT_THAT(answer, StartsWith("90 71 7f, 72 00\nb0"));
    readDigits(answer);
    // 3661.5 seconds are 1 hour, 1 minute and 1 second, and the half second at 25 frames is 12.5,
    // cut to 12.
    EXPECT_EQ(playAt(start + 3661.5), "0010101012");
    EXPECT_EQ(playAt(start - 1.5), "-000001012");
    // So little before the start rounds to zero, and then there must be no minus sign.
    EXPECT_EQ(playAt(start - rounding), "0000000000");
}

TEST_F(SXRemoteMixerMackieTest, KeysPerformTheUsersActions) {
    surface->setUserAction("SXTakeLoopModeAction"_zk, 2);
    // Key 55 has no action here, so the loop mode is switched once, by key 56.
    send({0x90, 55, 127, 55, 0, 56, 127, 56, 0});
    EXPECT_TRUE(application->getLoopMode());
    surface->setUserAction(nullptr, 2);
    send({0x90, 56, 127});
    EXPECT_TRUE(application->getLoopMode()) << "there is no action any more";
    ZKShortCutHandler::getSharedShortCutHandler()->setKeyForAction(ZKEvent::createKeyEventWithKeyDescription("Down"_zk),
                                                                   "SXTakeLoopModeAction"_zk);
    send({0x90, 97, 127, 97, 0});
    EXPECT_FALSE(application->getLoopMode()) << "the cursor keys are those of the keyboard";
}

TEST_F(SXRemoteMixerMackieTest, ZoomsWhileTheZoomKeyIsHeld) {
    const auto getScale = [this] { return application->getCurrentZoroView()->getPixelsPerSecond(); };
    const float scale = getScale();
    // While this key is down, the cursor keys 98 and 99 zoom. Its lamp, 64 in hexadecimal, is lit
    // for as long.
    EXPECT_EQ(send({0x90, 100, 127}), "90 64 7f");
    send({0x90, 99, 127, 99, 0});
    EXPECT_GT(getScale(), scale);
    send({0x90, 98, 127, 98, 0});
    EXPECT_NEAR(getScale(), scale, 1e-3);
    EXPECT_EQ(send({0x90, 100, 0}), "90 64 00");
}

// A fader would be heard in the file, and nobody could take it back.
TEST_F(SXRemoteMixerMackieTest, ChangesNothingWhileTheSongIsExported) {
    devices.plugInInput("Knobs");
    const ZKRef<ZKMidiControllerDevice> knobs = ZKNew<ZKMidiControllerDevice>();
    knobs->addMappingRow();
    ZKMidiControllerMapping* knob = knobs->getCurrentBank()->getMappings().getFirst();
    knob->setMidiEventClass(ZKMidiControllerMapping::Controller);
    knob->setNoteOrControllerNumber(20);
    // The second track, so that the knob and the first fader can be told apart.
    knob->setChannelIndex(1);
    knob->setActionName("ZKMixerSetTrackGainAction"_zk);
    knobs->setMidiSourceIdentifier("Knobs"_zk);
    ZKMidiDevice::addLoadedDevice(knobs);
    // Runs even when an assertion leaves the test early, so the device can't stay loaded for the
    // tests that follow.
    const ZKScopeExit removeKnobs([&] { ZKMidiDevice::removeLoadedDevice(knobs); });
    ZKMidiDevice::setDeviceEnabled(knobs, true);
    // Touches a different thing with each control: the knob the second track's gain, then the
    // first fader, and the third strip's ring and mute key.
    const auto useDevices = [&] {
        devices.play("Knobs", {0xB0, 20, 0});
        return send({0xE0, 0, 10, 0xB0, 18, 5, 0x90, 18, 127, 18, 0});
    };

    getMixer()->setDevice(device);
    undoManager->removeAllActions();
    // Pressed before the export and let go during it. The releases must still count, or the
    // winding would never end.
    send({0x90, 93, 127, 92, 127}); // stop and fast forward, which are let go meanwhile
    ASSERT_TRUE(timeManager->isWindingForward());
    std::string answer;
    SXAudioExport song(phrase,
                       {.mixerTracks = getMixer()->getVisibleTracks(),
                        .path = pathOf("Song.wav"),
                        .fileFormat = ZKSoundFileWAVE,
                        .sampleFormat = ZKAudioFloat32,
                        .isMixdown = true,
                        .end = 1},
                       false, [&](float) {
                           // Called in the midst of the export, where the releases and all
                           // controls arrive.
                           send({0x90, 93, 0, 92, 0});
                           answer += useDevices();
                           return true;
                       });
    EXPECT_TRUE(song.run());
    // The faders aren't sent back while the export runs, only after it.
    EXPECT_EQ(answer.find("e0"), std::string::npos);
    EXPECT_THAT(takeSent(), AllOf(HasSubstr("5d 00"), HasSubstr("e0 60 64\ne1 60 64\ne2 60 64\n")))
        << "the faders go back";
    EXPECT_FALSE(timeManager->isWindingForward());
    // Time for any movement that was held back, which must not be applied afterwards.
    passTime(1);
    const auto isAsBefore = [this] {
        return getTrack(0)->getGainFloatValue() == 1 && getTrack(1)->getGainFloatValue() == 1 &&
               getTrack(2)->getPanFloatValue() == 0 && !getTrack(2)->isMuted();
    };
    EXPECT_TRUE(isAsBefore());
    // The same input works now, so it was the export that had kept it out.
    useDevices();
    EXPECT_TRUE(getTrack(0)->getGainFloatValue() < 1 && getTrack(1)->getGainFloatValue() < 1 && getTrack(2)->isMuted());
    // Lets the fader and the knob come to rest, so that their steps are closed and can be undone.
    passTime(2);
    while (undoManager->canUndo())
        undoManager->undo();
    EXPECT_TRUE(isAsBefore());
}

// -- The connection

TEST_F(SXRemoteMixerMackieTest, SendsEverythingToASurfaceThatComesBack) {
    const std::string identityRequest = "f0 7e 00 06 01 f7";
    // The reply to the request brings the complete picture. Together with the request, it must be
    // what start() has sent.
    EXPECT_EQ(identityRequest + send({0xF0, 0x7E, 0x00, 0x06, 0x02, 0x00, 0x00, 0x66, 0xF7}).insert(0, "\n"),
              firstPicture)
        << "it was switched on";
    // This message brings only the request again; the picture has to wait for the reply.
    EXPECT_EQ(send({0xF0, 0x00, 0x00, 0x66, 0x14, 0x01, 0x00, 0xF7}), identityRequest);
    // Holds rewind, which also plays. The release can't arrive once the cable is out, so
    // unplugging has to end it.
    send({0x90, 91, 127});
    ASSERT_TRUE(timeManager->isPlaying());
    devices.unplug("Desk");
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_FALSE(timeManager->isPlaying()) << "nobody holds the button any more";
    // Changed while nobody is connected, so it can be seen only if everything is sent on return.
    getTrack(0)->setIsMuted(true);
    devices.plugInInput("Desk");
    devices.plugInOutput("Desk");
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_THAT(takeSent(), AllOf(StartsWith(identityRequest + "\ne0"), HasSubstr("10 7f"), HasSubstr("5b 00")))
        << "it may have kept its lights";
    // The surface still hears the desk, and the press takes back the mute.
    EXPECT_EQ(send({0x90, 16, 127}), "90 10 00");
}

TEST_F(SXRemoteMixerMackieTest, IgnoresWhatMeansNothing) {
    // The third row has controllers without a use, and the wheel with a direction but no ticks.
    // The fourth has keys without a use, a mute key that is only let go, and kinds of message that
    // the surface doesn't take. The fifth has exclusive messages that end too early.
    const std::vector<uint8_t> inputs[] = {
        {0xEA, 0x70, 0x7F},                                      // a fader that it does not have
        {0xE5, 0x70, 0x7F, 0xB0, 22, 1, 0x90, 22, 127, 37, 127}, // strips without a track
        {0xB0, 1, 1, 15, 1, 24, 1, 59, 1, 127, 127, 60, 0x40},
        {0x90, 50, 127, 102, 127, 127, 127, 0x80, 16, 127, 0xA0, 16, 127, 0xD0, 16, 0xF8},
        {0xF0, 0xF7, 0xF0, 0x7E, 0xF7, 0xF0, 0x00, 0x00, 0x66, 0x14, 0xF7},
        {0xF0, 0x00, 0x00, 0x66, 0x10, 0x01, 0x00, 0xF7}, // another kind of surface
        {0xF0, 0x00, 0x00, 0x66, 0x14, 0x90, 0x10},       // broken off
    };
    for (const std::vector<uint8_t>& input : inputs)
        EXPECT_EQ(send(input), "") << describe(input);
}

} // namespace
