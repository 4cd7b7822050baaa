/*
 * Uses the note editor inside the whole panel, with pointer, keys and menus, while the instrument
 * plays. The fixture puts a phrase on each of two keys, selects the first and opens the editor's
 * tab. The tests then follow an edit or a playing key through undo, changes of tab, closing of the
 * panel and loading of another program. Time passes only when a test asks for it: by playing
 * frames, moving the clock or letting the panel idle.
 */
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "tests/Orvo/UserInterface/SamplePanel.h"
#include "tests/ZKFoundation/Files/Bytes.h"
#include "tests/ZKUserInterface/StalePicture.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// The editor as a musician has it: in the panel, behind the tab "Editor", with the key that is selected.
struct OVEditorInPanelTest : Test {
    OVEditorInPanelTest() {
        // Two keys with different phrases, so that a test can move from one to the other. Key 60
        // is the one that most tests edit and play.
        for (const auto& [key, name] : {std::pair{60, "/Rise.wav"}, {62, "/Fall.wav"}})
            panel.instrument.getProgram()->setPhraseForKey(OVNewPhraseWithFilePath(getFile(name)), key);
        panel.controller->selectKey(60);
        panel.selectTab(1);
    }

    // Looks for the file in the soundbank titled Melodies, and gives null if there is none with
    // that title.
    ZKFilePath* getFile(const char* path) const {
        for (OVSoundbank* bank : ZKEach<OVSoundbank>(panel.controller->getSoundbanks()))
            if (bank->getTitle()->isEqual("Melodies"_zk))
                return bank->openFileArchive()->getFilePathForPosixPath(ZKString::createWithCString(path));
        return nullptr;
    }
    SXMelodyNote* getNote(int32_t index) const {
        return view()->getFirstShownMelody()->getMelodyNotes()->getObjectAtIndex<SXMelodyNote>(index);
    }
    // Looked up anew on each call, since some tests close the panel and open it again.
    OVEditorView* view() const { return panel.find<OVEditorView>(); }
    // The middle of the note on the screen, as it is drawn now. After an edit the note may have
    // moved, so a place that was taken earlier must not be used to find it again.
    platform::PixelPoint onNote(int32_t index) const {
        const ZKRect bounds =
            view()->getCurrentRepresentation()->findSubRepresentation(getNote(index), OVEditorNoteRepType)->getBounds();
        return SamplePanel::placeOf(view(), bounds.x + bounds.width / 2, bounds.y + bounds.height / 2);
    }

    SamplePanel panel;
};

} // namespace

TEST_F(OVEditorInPanelTest, EditsTheSelectedKey) {
    const float pitch = getNote(1)->getPitch();
    const int32_t count = view()->getFirstShownMelody()->getMelodyNotes()->getCount();
    // Kept from before the drag, because the note itself moves with the pointer.
    const platform::PixelPoint place = onNote(1);
    // The press below returns only after the release, so the movements and the release are queued
    // first and run in this order. A smaller y is higher on the screen and raises the pitch.
    for (const int distance : {3, 12, 20})
        panel.desktop.later([=, this] { panel.desktop.movePointer({place.x, place.y - distance}); });
    panel.desktop.later([=, this] { panel.desktop.release({place.x, place.y - 20}); });
    panel.desktop.press(place);
    // 90 cents are a little less than a semitone, which leaves room for the exact place where the
    // note lands.
    EXPECT_GT(getNote(1)->getPitch(), pitch + 90);
    panel.click(panel.find("Undo"));
    EXPECT_EQ(getNote(1)->getPitch(), pitch);
    panel.click(panel.find("Redo"));
    EXPECT_GT(getNote(1)->getPitch(), pitch + 90);

    panel.desktop.click(onNote(2));
    panel.desktop.pressKey(platform::Key::Delete);
    EXPECT_EQ(view()->getFirstShownMelody()->getMelodyNotes()->getCount(), count - 1);
    EXPECT_TRUE(panel.instrument.getKeyMapping(60)) << "the key itself stays";
    panel.idle();
    panel.keep("panel-editor-edited");

    panel.controller->selectKey(62);
    panel.idle();
    EXPECT_EQ(view()->getKeyMapping(), panel.instrument.getKeyMapping(62));
    // Edits made on key 60 can't be undone from the editor of key 62.
    EXPECT_FALSE(panel.find("Undo")->getIsEnabled());
}

TEST_F(OVEditorInPanelTest, LetsTheKeyGoWhenItIsClosedWhilePlaying) {
    // Closes the panel once with the editor in front and once with another tab over it.
    for (const int32_t tab : {1, 2}) {
        panel.click(panel.find("Play"));
        panel.selectTab(tab);
        panel.close(); // before the host has asked for sound
        // The panel is gone, so the instrument is played directly. It has to get sound to make, or
        // the release of the key would not be carried out yet.
        panel.instrument.play(4096);
        EXPECT_FALSE(panel.instrument->isAnyKeyDown()) << tab;
        // Puts everything back as the fixture left it, for the next round.
        panel.open();
        panel.controller->selectKey(60);
        panel.selectTab(1);
    }
}

TEST_F(OVEditorInPanelTest, PlaysOnBehindTheOtherTabs) {
    panel.click(panel.find("Play"));
    panel.selectTab(2);
    panel.play(4096);
    // Tab 2 covers the editor, but the key it plays stays down. Back in the editor, the same
    // button has to stop it.
    EXPECT_TRUE(panel.instrument->isKeyDown(60));
    panel.selectTab(1);
    panel.click(panel.find("Play"));
    panel.play(4096);
    EXPECT_FALSE(panel.instrument->isKeyDown(60));
}

TEST_F(OVEditorInPanelTest, StaysOutOfTheWayOfTheOtherTabsWhileItPlays) {
    panel.click(panel.find("Play"));
    panel.selectTab(2);
    // A click into the field with the range makes it listen to the keys that are played.
    panel.click(panel.find<ZKTextField>("36-72"));
    panel.play();
    panel.instrument.noteOn(40);
    panel.play();
    panel.instrument.noteOn(50);
    panel.play();
    // Key 60, held by the editor, sounds all the while, yet the range becomes 40-50, from the two
    // keys played by hand.
    EXPECT_TRUE(panel.instrument->isKeyDown(60));
    panel.desktop.pressKey(platform::Key::Enter, u"\r");
    EXPECT_TRUE(panel.find<ZKTextField>("40-50"));

    // Unlike tab 2, this one ends the editor's playing.
    panel.selectTab(0);
    panel.play();
    EXPECT_FALSE(panel.instrument->isKeyDown(60));
}

TEST_F(OVEditorInPanelTest, LeavesTheKeyToTheFingersThatHaveLetItGo) {
    panel.click(panel.find("Play"));
    panel.play();
    // The host lets go of the key that the editor had pressed. From here on the key no longer
    // belongs to the editor.
    panel.instrument.noteOff(60);
    panel.play();
    panel.selectTab(2);
    panel.click(panel.find<ZKTextField>("36-72"));
    panel.play();
    // The same key 60, now pressed by a musician, does count for the range, which becomes 60-70.
    for (const int32_t key : {60, 70}) {
        panel.instrument.noteOn(key);
        panel.play();
    }
    panel.desktop.pressKey(platform::Key::Enter, u"\r");
    EXPECT_TRUE(panel.find<ZKTextField>("60-70"));

    panel.selectTab(0);
    panel.play();
    // Leaving for tab 0 would release a key that the editor holds, but this one is held by
    // somebody else.
    EXPECT_TRUE(panel.instrument->isKeyDown(60));
}

TEST_F(OVEditorInPanelTest, LetsTheKeyGoWhenTheHostHasLoadedAnotherProgram) {
    // Taken before anything plays, and loaded again while the key is down.
    const ZKRef<ZKData> program = panel.instrument->getParameterState();
    panel.click(panel.find("Play"));
    panel.play(4096);
    EXPECT_TRUE(panel.instrument->isAnyKeyDown());
    panel.instrument->setParameterState(program);
    // The panel notices the new program while idle, and the instrument then needs a stretch of
    // sound to release the key.
    panel.idle();
    panel.instrument.play(4096);
    EXPECT_FALSE(panel.instrument->isAnyKeyDown());
}

TEST_F(OVEditorInPanelTest, TakesBackHalfTheTempo) {
    const OVKeyMapping* mapping = panel.instrument.getKeyMapping(60);
    const double playTempo = mapping->getPhrase()->getArrPlayTempo();
    // Reads the phrase from the mapping each time, so it doesn't matter whether a change of tempo
    // puts another one there.
    const auto expectFactor = [&](double factor) {
        panel.idle(); // the phrase follows the host
        EXPECT_EQ(mapping->getTempoFactor(), factor);
        EXPECT_DOUBLE_EQ(mapping->getPhrase()->getArrPlayTempo(), playTempo * factor);
    };
    // The click on the menu button doesn't return while the menu is open, so the keys that choose
    // the entry are queued before it.
    panel.desktop.later([this] { panel.desktop.pressKey(platform::Key::Down); });
    panel.desktop.later([this] { panel.desktop.pressKey(platform::Key::Down); });
    panel.desktop.later([this] { panel.desktop.pressKey(platform::Key::Enter, u"\r"); });
    panel.click(panel.find<ZKPullDownButton>("Actions"));
    expectFactor(0.5);
    panel.click(panel.find("Undo"));
    expectFactor(1);
    panel.click(panel.find("Redo"));
    expectFactor(0.5);
}

TEST_F(OVEditorInPanelTest, TakesBackTheSlidersOfTheKeyWithWhatTheyDidToThePhrase) {
    const OVKeyMapping* mapping = panel.instrument.getKeyMapping(60);
    const struct {
        const char* name;
        // Counts the sliders in the order of the panel's subviews, so a slider that is added
        // before these shifts the numbers.
        int32_t index; // volume, panorama, quantize, pitch, formant
        float (OVKeyMapping::*getSetting)() const;
    } cases[] = {{"quantize", 2, &OVKeyMapping::getQuantizeRatio}, {"formant", 4, &OVKeyMapping::getFormantOffset}};
    std::vector<ZKSlider*> sliders;
    for (ZKSlider* slider : ZKEach<ZKSlider>(panel.controller->getView()->getSubviews()))
        sliders.push_back(slider);
    for (const auto& [name, index, getSetting] : cases) {
        SCOPED_TRACE(name);
        ZKSlider* slider = sliders.at(static_cast<size_t>(index));
        // Four pixels from the right end, which sets a value well above the 0 from which both
        // settings start.
        panel.desktop.click(SamplePanel::placeOf(slider, slider->getBounds().width - 4, 8));
        const float value = (mapping->*getSetting)();
        EXPECT_GT(value, 0);
        panel.click(panel.find("Undo"));
        EXPECT_EQ((mapping->*getSetting)(), 0);
        // The slider has to go back together with the setting, not just the mapping behind it.
        EXPECT_EQ(slider->getFloatValue(), 0);
        panel.click(panel.find("Redo"));
        EXPECT_EQ((mapping->*getSetting)(), value);
        // Leaves the key unchanged for the next slider.
        panel.click(panel.find("Undo"));
    }
}

TEST_F(OVEditorInPanelTest, PlaysEditsAsTheNextSessionDoes) {
    auto* quantize = ZKCast<ZKSlider>(panel.controller->getValueForKey("quantizeSlider"_zk));
    // The order matters: each edit is made on top of the one before, and the paste needs what the
    // cut has put aside. The places are computed when an edit runs, so they fit the notes as they
    // are then.
    const std::pair<const char*, std::function<void()>> edits[] = {
        {"quantize", [&] { panel.desktop.click(SamplePanel::placeOf(quantize, quantize->getBounds().width - 4, 8)); }},
        {"cut",
         [&] {
             panel.desktop.click(onNote(1));
             panel.sendCommand("ZKCut");
         }},
        {"paste", [&] { panel.sendCommand("ZKPaste"); }},
    };
    for (const auto& [name, edit] : edits) {
        edit();
        panel.idle();
        // An empty text means that a session opened from the saved state sounds the same for this
        // key.
        EXPECT_EQ(panel.instrument.findDifferenceInReopenedSession(60), "") << name;
    }
}

TEST_F(OVEditorInPanelTest, ShowsNotesThatComeBack) {
    const ZKRect visible = view()->getVisibleRect();
    // A double click in the corner of the visible part, beside the notes, selects what the next
    // key deletes.
    panel.desktop.click(SamplePanel::placeOf(view(), visible.x + 5, visible.y + 5), platform::PointerButton::Left, 2);
    panel.desktop.pressKey(platform::Key::Delete);
    panel.idle();
    panel.click(panel.find("Undo"));
    panel.idle();
    // Coming back isn't enough: the note must also lie within the window, where it can be seen.
    EXPECT_TRUE(panel.editor.getRootView()->getPlatformWindow()->frame().contains(onNote(1)));
    EXPECT_EQ(findStalePicture(panel.editor.getRootView()), "");
    panel.keep("panel-editor-undone");
}

// The field of the key is less high than a line of text with its insertion point.
TEST_F(OVEditorInPanelTest, LeavesNoTraceOfTheInsertionPoint) {
    panel.click(ZKCast<ZKView>(view()->getValueForKey("toneKeyField"_zk)));
    panel.desktop.pressKey(platform::Key::Backspace, u"\b");
    for (const char* moment : {"empty", "blinking", "blinking again"}) {
        EXPECT_EQ(findStalePicture(panel.editor.getRootView()), "") << moment;
        // Long enough for the insertion point to change between shown and hidden, so the picture
        // is checked in both states.
        panel.desktop.passTime(0.6);
        panel.idle();
    }
}

TEST_F(OVEditorInPanelTest, LeavesTheSessionAsItIs) {
    // An instrument that never had a panel, so its state holds nothing that a panel might have
    // added.
    SampleInstrument unseen;
    unseen.getProgram()->setPhraseForKey(OVNewPhraseWithFilePath(getFile("/Rise.wav")), 60);
    panel.close();
    panel.instrument->setParameterState(unseen->getParameterState());
    // Read back after loading rather than taken from the other instrument, so the comparison shows
    // only what the panel changes.
    const std::string state = bytesOf(panel.instrument->getParameterState());
    panel.open();
    panel.controller->selectKey(60);
    for (const int32_t tab : {1, 2, 0}) {
        panel.selectTab(tab);
        // Drawing is part of the test, as a view may change something when it is first shown.
        panel.editor.getRootView()->displayIfNeeded();
    }
    panel.close();
    // Compared by hand, because EXPECT_EQ would print all the bytes when they differ.
    EXPECT_TRUE(bytesOf(panel.instrument->getParameterState()) == state);
}

TEST_F(OVEditorInPanelTest, ShowsWhereTheKeyIsPlaying) {
    // Looks for an opaque white pixel near the upper edge of the visible part. The picture begins
    // at the window's corner, so the window's place on the screen is subtracted.
    const auto hasLineAt = [&](float x) {
        const platform::PixelPoint place = SamplePanel::placeOf(view(), x, view()->getVisibleRect().y + 5);
        const ZKPoint origin = panel.editor.getRootView()->getScreenOrigin();
        return panel.editor.getRootView()->getPlatformWindow()->picture().pixel(
                   place.x - static_cast<int>(origin.x), place.y - static_cast<int>(origin.y)) == 0xFFFFFFFF;
    };
    panel.click(panel.find("Play"));
    for (int32_t step = 0; step < 3; ++step) {
        // The sound moves the position, but the line is redrawn by a timer. The clock must be
        // moved on and the input processed before the picture can show the new place.
        panel.play(20480);
        panel.desktop.passTime(0.1);
        panel.desktop.processInput(platform::Milliseconds(0));
        panel.idle();
        EXPECT_TRUE(hasLineAt(view()->getPlayPositionX())) << step;
    }
    // The line has to leave its first place as it moves, not just appear at the new one.
    EXPECT_FALSE(hasLineAt(view()->getXForTime(0)));
    panel.click(panel.find("Play"));
    panel.play();
    EXPECT_FALSE(panel.instrument->isKeyDown(60));
    panel.desktop.passTime(0.1);
    panel.desktop.processInput(platform::Milliseconds(0));
    panel.idle();
    EXPECT_TRUE(hasLineAt(view()->getXForTime(0))) << "where the next note begins";
    EXPECT_EQ(findStalePicture(panel.editor.getRootView()), "");
    // Going to another tab and back must not turn mere playing into a step that can be undone.
    panel.selectTab(0);
    panel.selectTab(1);
    EXPECT_FALSE(panel.find("Undo")->getIsEnabled()) << "nothing was edited";
    panel.keep("panel-editor-played");
}
