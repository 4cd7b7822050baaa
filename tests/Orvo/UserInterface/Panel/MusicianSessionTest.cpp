/*
 * Plays through whole sessions with the panel on a simulated desktop and judges them mainly by the
 * sound the instrument renders. Clicks, keys and pointer moves are queued before the press or
 * click that needs them, because menus, dialogs and drags run loops of their own that take the
 * queued steps. The sound of a held key is then measured for pitch and level, or compared with an
 * earlier rendering. One test follows a phrase from soundbank to edited, saved and restored state;
 * the others end a dialog or a drag from within, by closing the panel or cancelling the tracking.
 */
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Orvo/Engine/OVAuxVoice.h"
#include "Orvo/Engine/OVSoundbankWriter.h"
#include "Orvo/UserInterface/Application/OVWindowServices.h"
#include "Orvo/UserInterface/Browser/OVBrowser.h"
#include "Orvo/UserInterface/Panel/OVKeyboardTableView.h"
#include "Orvo/UserInterface/Sheets/OVAgreementController.h"
#include "ZKUserInterface/Controls/ZKComboBox.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "tests/Common/Model/Playing/SampleMeasures.h"
#include "tests/Orvo/UserInterface/SamplePanel.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// Half a second in samples, which is the length of one recorded note; times and ranges below are
// counted in it.
constexpr int32_t noteLength = SampleRecordings::sampleRate / 2;
constexpr int32_t key = 60;
constexpr const char* rise = "02"; // phrases have numbers in the browser

/// What a musician does with the instrument, by the pointer and the keyboard alone.
class MusicianSessionTest : public Test {
protected:
    MusicianSessionTest() { SXModelServices::install(&services); }
    ~MusicianSessionTest() override {
        // The panel has to close while the services are still installed. It would not happen by
        // itself in time, since services is declared after panel and so is destroyed before it.
        panel.close();
        SXModelServices::install(nullptr);
    }

    // -- Hands

    void press(const char* title) {
        panel.click(panel.find(title));
        panel.idle();
    }
    void chooseFromFileMenu(int32_t index, const std::function<void()>& whileItAsks = nullptr) {
        // Takes index + 1 presses, as the first Down reaches item 0; item 5 needs six.
        for (int32_t step = 0; step <= index; ++step)
            panel.desktop.later([this] { panel.desktop.pressKey(platform::Key::Down); });
        panel.desktop.later([this] { panel.desktop.pressKey(platform::Key::Enter, u"\r"); });
        panel.desktop.later([] {}); // the host's own loop may take one step more
        // Queued after Enter, so it runs once the chosen item has opened its dialog and is waiting
        // there.
        if (whileItAsks)
            panel.desktop.later(whileItAsks);
        panel.click(panel.find<ZKPullDownButton>("File"));
        panel.idle();
    }
    /// From step to step, and lets go at the last one.
    void drag(platform::PixelPoint from, const std::vector<platform::PixelPoint>& places) {
        // These are places on the screen, not offsets, and there must be at least one, since the
        // release happens at the last.
        for (const platform::PixelPoint place : places)
            panel.desktop.later([=, this] { panel.desktop.movePointer(place); });
        panel.desktop.later([=, this] { panel.desktop.release(places.back()); });
        panel.desktop.press(from);
        // Steps that the press did not use up itself are worked off here, so that none leaks into
        // the next action.
        while (panel.desktop.hasStepsLeft())
            panel.desktop.processInput(platform::Milliseconds(0));
        panel.idle();
    }
    void dragNote(int32_t index, float part, int dx, int dy) {
        const platform::PixelPoint from = onNote(index, part);
        // Goes by way of a third of the distance, in whole pixels: a dx of -20 passes through -6.
        drag(from, {{from.x + dx / 3, from.y + dy / 3}, {from.x + dx, from.y + dy}});
    }

    // Puts the rising phrase straight on the key, without browser or pointer, for tests that are
    // about something else. It relies on a second soundbank being in the list.
    void setPhrase() {
        auto* melodies = panel.controller->getSoundbanks()->getObjectAtIndex<OVSoundbank>(1);
        panel.instrument.getProgram()->setPhraseForKey(
            OVNewPhraseWithFilePath(melodies->openFileArchive()->getFilePathForPosixPath("/Rise.wav"_zk)), key);
    }

    // -- Places

    /// Of a row in the browser's last column.
    platform::PixelPoint onItem(std::string_view name, bool isPlayButton = false) {
        ZKBrowserColumn* column = panel.find<OVBrowser>()->getLastColumn();
        // The name must be in the column, because nothing else ends the search.
        int32_t row = 0;
        while (panel.find<OVBrowser>()->getTitleOfItem(column->getChildren()->getObjectAtIndex(row))->getUTF8String() !=
               name)
            ++row;
        const ZKRect cell = column->getTableView()->getRectOfCell(row, 0);
        // The play button is aimed at 8 pixels from the right edge of the cell, the name 8 pixels
        // from the left.
        return SamplePanel::placeOf(column->getTableView(), cell.x + (isPlayButton ? cell.width - 8 : 8),
                                    cell.y + cell.height / 2);
    }
    platform::PixelPoint onKey() {
        auto* keys = panel.find<OVKeyboardTableView>();
        // Rows run from the highest key downwards, so the highest key is row 0.
        const ZKRect cell = keys->getRectOfCell(OVProcessorController::highestKey - key, 1);
        return SamplePanel::placeOf(keys, cell.x + 8, cell.y + 5);
    }
    platform::PixelPoint onNote(int32_t index, float part) {
        auto* view = panel.find<OVEditorView>();
        SXMelodyNote* note = view->getFirstShownMelody()->getMelodyNotes()->getObjectAtIndex<SXMelodyNote>(index);
        const ZKRect bounds =
            view->getCurrentRepresentation()->findSubRepresentation(note, OVEditorNoteRepType)->getBounds();
        return SamplePanel::placeOf(view, bounds.x + part * bounds.width, bounds.y + bounds.height / 2);
    }

    // -- Ears

    /// The key, held for three seconds.
    static std::vector<float> playKey(SampleInstrument& instrument) {
        instrument.play(noteLength); // what sounded before fades
        instrument.noteOn(key);
        std::vector<float> sound = instrument.playLeft(6 * noteLength);
        instrument.noteOff(key);
        // Half a second for the release, so that the key has died away when the next sound is
        // taken.
        instrument.play(noteLength);
        return sound;
    }
    std::vector<float> playKey() {
        std::vector<float> sound = playKey(panel.instrument);
        panel.idle();
        return sound;
    }
    /// In semitones above the A below middle C.
    static double getPitch(const std::vector<float>& sound, int32_t note, double guess) {
        // Only the stretch from a fifth to three fifths of the note is measured, away from its
        // onset and its end. At 44100 samples a second a note has 22050, and note 1 is read from
        // 26460 to 35280.
        const int32_t start = note * noteLength;
        constexpr double pitchOfA = 220;
        // The guess, in semitones, tells the search where to look: 3 gives about 261.6 Hz. The
        // cents above 220 Hz are then divided by 100, so the recorded notes 57, 60, 62 and 64 come
        // out as 0, 3, 5 and 7.
        return getCents(findPitch(sound, {start + noteLength / 5, start + noteLength * 3 / 5},
                                  pitchOfA * std::exp2(guess / 12)),
                        pitchOfA) /
               100;
    }
    // Each expected pitch is also the guess for its search and may be missed by a quarter of a
    // semitone. Notes past the end of the list are not looked at, so {0} checks the first one
    // alone.
    static void expectPitches(const std::vector<float>& sound, const std::vector<double>& pitches) {
        for (size_t note = 0; note < pitches.size(); ++note)
            EXPECT_NEAR(getPitch(sound, static_cast<int32_t>(note), pitches[note]), pitches[note], 0.25) << note;
    }
    // Covers the four notes of the phrase, the first two of the three seconds that playKey()
    // returns. The lower the result, the closer the sounds.
    static double compare(const std::vector<float>& sound, const std::vector<float>& other) {
        return getDifference(sound, other, {0, 4 * noteLength});
    }
    static constexpr double alike = -40; ///< decibels

    ZKFilePath* writeSoundbank() {
        const SampleRecordings recordings;
        // Both phrases use the same four pitches in opposite order, so taking the wrong one is
        // heard at the first note, as 7 in place of 0.
        recordings.write("Rise.wav", {57, 60, 62, 64});
        recordings.write("Fall.wav", {64, 62, 60, 57});
        ZKFilePath* path = panel.product.pathOf("Plucked.vaspen");
        OVSoundbankWriter("org.orvo.Plucked"_zk, "Plucked"_zk, "Play it in tune."_zk).write(recordings.pathOf(), path);
        return path;
    }

    SamplePanel panel;
    OVWindowServices services;
};

// Each stage builds on the sound of the one before, so the order of the steps matters throughout.
TEST_F(MusicianSessionTest, IsHeardStepByStepAndFoundAgain) {
    panel.files.answer = {writeSoundbank()->getPosixPath()->getUTF8String()};
    press("Setup");
    press("Add");
    press("Accept");
    press("OK");
    // A sheet left open would stand in the way of the clicks that follow.
    EXPECT_EQ(panel.editor.getRootView()->getSheetController(), nullptr);

    // A phrase is found and heard, and comes to a key.
    press("Autosync Scale:");
    panel.desktop.click(onItem("Plucked"));
    panel.idle();
    std::vector<float> heard;
    // Sound is rendered between press and release, while the play button is held down.
    panel.desktop.later([&] { heard = panel.play(4 * noteLength); });
    panel.desktop.later([&] { panel.desktop.release(panel.desktop.pointerPosition()); });
    panel.desktop.press(onItem(rise, true));
    expectPitches(heard, {0, 3, 5, 7});
    const platform::PixelPoint phrase = onItem(rise);
    drag(phrase, {{phrase.x + 3, phrase.y}, {phrase.x + 9, phrase.y}, onKey(), onKey()});
    expectPitches(playKey(), {0, 3, 5, 7});

    // It is transposed, for a while.
    auto* pitchSlider = ZKCast<ZKSlider>(panel.controller->getValueForKey("pitchSlider"_zk));
    ASSERT_TRUE(pitchSlider);
    const platform::PixelPoint knob = SamplePanel::middleOf(pitchSlider);
    panel.desktop.dragPointer(knob, {knob.x + 30, knob.y});
    // The offset is in octaves, so 0.25 would be 3 semitones. It is read from the mapping because
    // the slider's travel of 30 pixels does not tell the amount; the next check makes sure that it
    // is large enough to hear.
    const double transposition = 12 * panel.instrument.getKeyMapping(key)->getPitchOffset();
    EXPECT_GT(transposition, 2);
    expectPitches(playKey(), {transposition, 3 + transposition, 5 + transposition, 7 + transposition});
    panel.desktop.dragPointer({knob.x + 30, knob.y}, knob);
    // Taken after the slider is back in place, as the reference for the last undo.
    const std::vector<float> original = playKey();
    expectPitches(original, {0, 3, 5, 7});

    // Its notes get other pitches, times and lengths.
    panel.desktop.click(onKey(), platform::PointerButton::Left, 2);
    panel.idle();
    auto* view = panel.find<OVEditorView>();
    ASSERT_TRUE(view->getRootView());
    // Alt stays down for all three note drags and is let go after the last.
    panel.desktop.holdModifiers(platform::AltModifier);
    // 200 cents are two semitones, and y grows downwards, so the distance is negative: -40 pixels
    // at 0.2 pixels per cent. Note 1 rises from 3 to 5.
    dragNote(1, 0.5f, 0, static_cast<int>(std::lround(-200 * view->getPixelsPerCent())));
    const std::vector<float> higher = playKey();
    EXPECT_NEAR(getPitch(higher, 1, 5), 5, 0.5);
    expectPitches(higher, {0});
    panel.keep("session-pitch");

    // A quarter of a second in pixels, half the length of a recorded note.
    const auto eighth = static_cast<int>(view->getPixelsPerSecond() / 4);
    dragNote(2, 0.2f, -eighth, 0);
    const std::vector<float> earlier = playKey();
    // Note 2 used to start after two note lengths and now starts after one and a half. Cutting the
    // sound there makes it note 0 for getPitch().
    EXPECT_NEAR(getPitch({earlier.begin() + noteLength * 3 / 2, earlier.end()}, 0, 5), 5, 0.3);
    // Grabbed near its end, the last note gets shorter instead of moving: it stops at 1.75 seconds
    // rather than 2.
    dragNote(3, 0.8f, -eighth, 0);
    const std::vector<float> shorter = playKey();
    // From 1.8 to 1.9 seconds, inside the last note before it was shortened and behind its end
    // afterwards.
    const SampleRange endOfBar{noteLength * 18 / 5, noteLength * 19 / 5};
    EXPECT_GT(getLevel(earlier, endOfBar), -45);
    EXPECT_LT(getLevel(shorter, endOfBar), -70);
    panel.desktop.holdModifiers(0);
    panel.keep("session-notes");

    // All steps are taken back, one by one, and done again.
    for (const std::vector<float>* before : {&earlier, &higher, &original}) {
        // The references go from the latest to the oldest, as each undo takes back one drag.
        press("Undo");
        EXPECT_LT(compare(playKey(), *before), alike);
    }
    for (int32_t step = 0; step < 3; ++step)
        press("Redo");
    // From here on this is the sound that every saved and restored state has to match.
    const std::vector<float> edited = playKey();
    EXPECT_LT(compare(edited, shorter), alike);

    // It is kept in files.
    panel.selectTab(0);
    // The names are given without an extension and saving adds it: the files are looked for below
    // as Song.vspd and Rise.wav.
    panel.files.answer = {panel.product.folder / "Song"};
    chooseFromFileMenu(1);
    panel.files.answer = {panel.product.folder / "Rise"};
    chooseFromFileMenu(5);
    // The export goes on while the host plays and the panel idles, and the limit of 20 rounds
    // keeps a stuck one from hanging the test.
    for (int32_t round = 0; round < 20 && panel.controller->isExportingSound(); ++round) {
        // Rounded down to whole blocks of 512 samples: 22050 become 22016.
        panel.play(noteLength / 512 * 512);
        panel.desktop.passTime(0.6);
        panel.idle();
    }
    const ZKRef<ZKSoundFile> soundFile = ZKSoundFile::soundFileWithPath(panel.product.pathOf("Rise.wav"));
    ASSERT_TRUE(soundFile);
    std::vector<float> written(static_cast<size_t>(soundFile->getSampleCount()));
    soundFile->getSamplesOfChannelForRange(written.data(), 0, 0, soundFile->getSampleCount());
    // A pitch of 5 rather than 3 shows that the export contains the edited note.
    EXPECT_NEAR(getPitch(written, 1, 5), 5, 0.5);
    panel.files.answer = {panel.product.folder / "Rise.mid"};
    chooseFromFileMenu(6);
    press("Export");
    EXPECT_TRUE(std::filesystem::exists(panel.product.folder / "Rise.mid"));

    // It is there again when the panel is, in another session, and in the file.
    const ZKRef<ZKData> session = panel.instrument->getParameterState();
    panel.close();
    // Played without the panel, which is closed; the instrument has to keep the edits on its own.
    EXPECT_LT(compare(playKey(panel.instrument), edited), alike);
    panel.open();
    EXPECT_LT(compare(playKey(), edited), alike);
    panel.desktop.click(onItem("Plucked"));
    panel.idle();
    // Both phrases are listed again, so the soundbank added at the start is still known.
    EXPECT_TRUE(panel.find<OVBrowser>()->getLastColumn()->getChildren()->getCount() == 2);

    // A second instrument has nothing but the saved state to go by.
    SampleInstrument other;
    other->setParameterState(session);
    EXPECT_LT(compare(playKey(other), edited), alike);
    chooseFromFileMenu(2);
    // The instrument is emptied first, so that what is heard after opening the file can only come
    // from the file.
    EXPECT_FALSE(panel.instrument.getKeyMapping(key));
    panel.files.answer = {panel.product.folder / "Song.vspd"};
    chooseFromFileMenu(0);
    EXPECT_LT(compare(playKey(), edited), alike);
}

TEST_F(MusicianSessionTest, MayCloseThePanelWhileItAsksForAFile) {
    ZKFileChooser::install(nullptr); // which the panel itself asks
    for (const int32_t item : {0, 1, 3, 4, 5}) {
        SCOPED_TRACE(item);
        // Set anew in each round, as the items before may have changed what the key plays.
        setPhrase();
        panel.controller->selectKey(key);
        chooseFromFileMenu(item, [&] {
            EXPECT_TRUE(panel.product.application->getModalWindow());
            panel.close();
        });
        // Shows that the callback has run; otherwise its checks would have been passed over
        // unnoticed.
        EXPECT_FALSE(panel.desktop.hasStepsLeft());
        EXPECT_TRUE(panel.desktop.visibleWindows().empty());
        panel.open();
    }
}

// The pointer is beyond the edge, where the notes would scroll on by themselves.
TEST_F(MusicianSessionTest, MayLoseThePointerOrThePanelWhileNotesAreSelected) {
    setPhrase();
    // The two ways in which the drag is cut short, each tried in a round of its own.
    const std::function<void()> ends[] = {[&] { panel.editor.getRootView()->cancelTracking(); },
                                          [&] { panel.close(); }};
    for (const auto& end : ends) {
        panel.controller->selectKey(key);
        panel.selectTab(1);
        auto* view = panel.find<OVEditorView>();
        const ZKRect visible = view->getVisibleRect();
        const platform::PixelPoint place = SamplePanel::placeOf(view, visible.x + 300, visible.y + 20);
        panel.desktop.later([&] { panel.desktop.movePointer({place.x, place.y + 900}); });
        panel.desktop.later([] {}); // the editor sees that first
        // No release is queued, so this has to end the tracking, or press() would not come back.
        panel.desktop.later(end);
        panel.desktop.press(place);
        EXPECT_FALSE(panel.desktop.hasStepsLeft());
        // Every round starts with a newly opened panel. In the second one it is already closed
        // here, so closing twice must do no harm.
        panel.close();
        panel.open();
    }
}

} // namespace
