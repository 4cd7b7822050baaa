/*
 * Drives the whole panel as a user and a host would: simulated pointer, keyboard and file
 * questions on one side, notes, tempo and sessions on the other. Tests change the program or the
 * panel, let panel.idle() bring the two together, and then read the program, the views, the sound
 * or the files written. Pointer tracking, drags and alerts run in loops of their own, so the steps
 * that are to happen inside them are queued with desktop.later before the call that starts the
 * loop. Sound and note changes take effect when panel.play() renders.
 */
#include "Orvo/UserInterface/Panel/OVProcessorController.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Orvo/UserInterface/Browser/OVBrowser.h"
#include "Orvo/UserInterface/Panel/OVKeyboardTableView.h"
#include "Orvo/UserInterface/Sheets/OVExportMidiSettings.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKComboBox.h"
#include "ZKUserInterface/Controls/ZKControlMatrix.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Controls/ZKScroller.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"
#include "ZKUserInterface/Views/ZKSplitView.h"
#include "tests/Orvo/UserInterface/SamplePanel.h"
#include "tests/Platform/OpenedElsewhere.h"
#include "tests/ZKUserInterface/Alerts.h"
#include "tests/ZKUserInterface/ColorAt.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <numeric>
#include <random>
#include <sanitizer/lsan_interface.h>
#include <set>
#include <span>

using namespace testing;

namespace {

// The peak, whatever its sign; 0 for no samples at all.
float getLevel(const std::vector<float>& sound) {
    return std::accumulate(sound.begin(), sound.end(), 0.0f,
                           [](float level, float sample) { return std::max(level, std::abs(sample)); });
}

class OVProcessorControllerTest : public Test {
protected:
    // -- Phrases

    ZKFilePath* getFile(const char* soundbank, const char* path) {
        for (OVSoundbank* bank : ZKEach<OVSoundbank>(controller()->getSoundbanks()))
            if (bank->getTitle()->isEqualToCString(soundbank))
                return bank->openFileArchive()->getFilePathForPosixPath(ZKString::createWithCString(path));
        return nullptr;
    }
    // Puts a phrase on a key without the pointer and without selecting the key. The table is
    // reloaded by hand because the program was changed behind the panel's back; tests that need a
    // selection call clickKey afterwards.
    void setPhrase(int32_t key, const char* path = "/Riffs/Deep.wav") {
        program()->setPhraseForKey(OVNewPhraseWithFilePath(getFile("Beats", path)), key);
        panel.idle();
        keys()->reloadData();
    }
    /// In alphabetical order.
    std::string getNames(int32_t firstKey, int32_t end) {
        std::set<std::string> names;
        for (int32_t key = firstKey; key < end; ++key)
            if (const OVKeyMapping* mapping = program()->getKeyMapping(key))
                names.insert(mapping->getName()->getUTF8String() + " ");
        return std::accumulate(names.begin(), names.end(), std::string());
    }
    /// "48 Deep, 50 High"
    std::string getKeys() {
        std::string text;
        for (int32_t key = 0; key < OVProgram::keyCount; ++key)
            if (const OVKeyMapping* mapping = program()->getKeyMapping(key))
                text += (text.empty() ? "" : ", ") + std::to_string(key) + " " + mapping->getName()->getUTF8String();
        return text;
    }

    // -- Places on the panel

    platform::PixelPoint placeOfKey(int32_t key, int32_t column = 1) {
        // The table begins with the highest key, 72, so key 40 is in row 32. Column 0 plays the
        // key, column 1 selects it and shows its name, and column 2 holds its outputs.
        const ZKRect cell = keys()->getRectOfCell(OVProcessorController::highestKey - key, column);
        return SamplePanel::placeOf(keys(), cell.x + 8, cell.y + 5);
    }
    void clickKey(int32_t key, int32_t column = 1, int clickCount = 1) {
        panel.desktop.click(placeOfKey(key, column), platform::PointerButton::Left, clickCount);
        panel.idle();
    }
    void perform(const char* name) {
        controller()->performAction(ZKAction::actionWithName(ZKString::createWithCString(name)));
        panel.idle();
    }

    /// In the last column of the browser, whatever the order there.
    platform::PixelPoint placeOfItem(std::string_view name) {
        ZKBrowserColumn* column = panel.find<OVBrowser>()->getLastColumn();
        int32_t row = 0;
        while (!column->getChildren()->getObjectAtIndex<ZKFilePath>(row)->getLastPathComponent()->isEqualToCString(
            std::string(name).c_str()))
            ++row;
        ZKTableView* table = column->getTableView();
        const ZKRect cell = table->getRectOfCell(row, 0);
        return SamplePanel::placeOf(table, cell.x + 8, cell.y + 5);
    }
    /// A little at first, as a hand does it.
    void drag(
        platform::PixelPoint from, platform::PixelPoint to, const std::function<void()>& beforeDrop = [] {}) {
        for (const int distance : {3, 5, 7})
            panel.desktop.later([=, this] { panel.desktop.movePointer({from.x + distance, from.y}); });
        for (int step = 0; step < 3; ++step)
            panel.desktop.later([=, this] { panel.desktop.movePointer(to); });
        panel.desktop.later(beforeDrop);
        panel.desktop.later([=, this] { panel.desktop.release(to); });
        panel.desktop.press(from);
        panel.idle();
    }
    // The modifiers are held from before the press until after the drop and then let go, so that
    // they do not reach the next step. The answer is the whole keyboard, which shows keys lost as
    // well as keys gained.
    std::string dragKey(int32_t from, int32_t to, uint8_t modifiers) {
        panel.desktop.holdModifiers(modifiers);
        drag(placeOfKey(from), placeOfKey(to));
        panel.desktop.holdModifiers(0);
        return getKeys();
    }
    void showFolder(const char* path) {
        // The browser's path starts with the soundbank, and going from the inner folder outwards,
        // each one is put in at index 1. For /Shakers/Soft this gives soundbank, Shakers, Soft.
        // The root has no directory and ends the loop, so "/" leaves the soundbank alone. The
        // first soundbank in the list has to be Beats, where getFile looks.
        ZKRef<ZKList> items = ZKList::createWithObjects(controller()->getSoundbanks()->getFirstObject());
        for (ZKFilePath* folder = getFile("Beats", path); folder->getDirectory(); folder = folder->getDirectory())
            items->insertObjectAtIndex(folder, 1);
        panel.find<OVBrowser>()->setPath(items);
        panel.idle();
    }

    OVProcessorController* controller() { return panel.controller; }
    OVProgram* program() { return panel.instrument.getProgram(); }
    OVKeyboardTableView* keys() { return panel.find<OVKeyboardTableView>(); }

    SamplePanel panel;
};

TEST_F(OVProcessorControllerTest, ShowsTheKeysThatAreHeldWhileItOpens) {
    // The note begins while no panel is there to hear of it, so the panel has to ask for the held
    // keys when it opens. Key 45 has no phrase: a row is lit for being held, not for sounding.
    panel.close();
    panel.instrument.noteOn(45);
    panel.play();
    panel.open();
    EXPECT_TRUE(keys()->isRowHighlighted(OVProcessorController::highestKey - 45));
    EXPECT_FALSE(keys()->isRowHighlighted(OVProcessorController::highestKey - 46));
}

TEST_F(OVProcessorControllerTest, ShowsTheInstrument) {
    program()->setName("Slow Air in A"_zk);
    setPhrase(36);
    setPhrase(40, "/Riffs/High.wav");
    setPhrase(47, "/Shakers/Soft/One.wav");
    // The name was set directly on the program, so the controls are told to read it again before
    // the picture is taken.
    controller()->updateAllControls();
    clickKey(40);
    showFolder("/Riffs");
    panel.instrument.noteOn(47);
    panel.play();
    panel.keep("panel-sounds");
    // Looks at the middle of the name cell. Key 36 has a phrase as well, so its plain ground shows
    // that the colour marks the selection and not merely a key in use.
    const auto getRowColor = [&](int32_t key) {
        const ZKRect cell = keys()->getRectOfCell(OVProcessorController::highestKey - key, 1);
        return colorAt(keys(), {cell.x + cell.width / 2, cell.y + cell.height / 2});
    };
    EXPECT_EQ(getRowColor(40), skin::accent) << "the key that was clicked";
    EXPECT_EQ(getRowColor(36), skin::ground);
    panel.selectTab(1);
    panel.keep("panel-editor");
    panel.selectTab(2);
    panel.keep("panel-automation");
}

TEST_F(OVProcessorControllerTest, BeginsWithAnEditorOfKeysThatThereAre) {
    panel.selectTab(1);
    panel.keep("panel-editor-empty");
    auto* notes = panel.find<OVEditorView>();
    EXPECT_GE(notes->getOriginY(), notes->getFrame().height); // where the lowest key is
}

// -- Keys

TEST_F(OVProcessorControllerTest, PlaysTheKeyThatIsPressed) {
    setPhrase(48);
    const platform::PixelPoint place = placeOfKey(48, 0);
    // Both steps run inside the press below. While the button is down the key has to be heard and
    // its row lit.
    panel.desktop.later([&] {
        EXPECT_GT(getLevel(panel.play(20480)), 0.05f);
        EXPECT_TRUE(keys()->isRowHighlighted(OVProcessorController::highestKey - 48));
    });
    panel.desktop.later([&] { panel.desktop.release(place); });
    panel.desktop.press(place);
    // This block takes in the release and whatever still fades out. Only the next one has to be
    // silent.
    panel.play();
    EXPECT_EQ(getLevel(panel.play(20480)), 0);
    EXPECT_FALSE(keys()->isRowHighlighted(OVProcessorController::highestKey - 48));
}

TEST_F(OVProcessorControllerTest, LetsGoOfAPressedKeyThatHasLostItsPhrase) {
    setPhrase(48);
    const platform::PixelPoint place = placeOfKey(48, 0);
    panel.desktop.later([&] { panel.play(); });
    // The phrase goes between press and release. The release must still lift the key, although
    // there is no longer a mapping on it.
    panel.desktop.later([&] { perform("init"); });
    panel.desktop.later([&] { panel.desktop.release(place); });
    panel.desktop.press(place);
    panel.play();
    EXPECT_FALSE(panel.instrument->isAnyKeyDown());
}

TEST_F(OVProcessorControllerTest, ClosesWhileAKeyIsPressed) {
    setPhrase(48);
    const platform::PixelPoint place = placeOfKey(48, 0);
    panel.desktop.later([&] { panel.play(); });
    // No release is queued: closing the panel has to end both the tracking and the note. The
    // remaining sound is then rendered without a panel.
    panel.desktop.later([&] { panel.close(); });
    panel.desktop.press(place);
    panel.instrument.playLeft(4096);
    EXPECT_FALSE(panel.instrument->isAnyKeyDown());
}

TEST_F(OVProcessorControllerTest, TakesPhrasesAndFoldersFromTheBrowser) {
    showFolder("/Riffs");
    drag(placeOfItem("High.wav"), placeOfKey(50));
    EXPECT_EQ(getKeys(), "50 High");
    EXPECT_EQ(controller()->getSelectedKeyMapping(), program()->getKeyMapping(50));
    // Set to see later that a new phrase on a used key leaves the settings of that key alone.
    program()->getKeyMapping(50)->setPan(-1);

    showFolder("/"); // whose folders are to be seen
    // A folder dropped on key 49 fills the keys upwards, one for each of its three phrases: 49, 50
    // and 51. The first of them becomes the selected key.
    drag(placeOfItem("Riffs"), placeOfKey(49));
    EXPECT_EQ(getNames(49, 52), "Deep High Middle ");
    EXPECT_EQ(program()->getKeyMapping(50)->getPan(), -1); // the key keeps its settings
    EXPECT_EQ(controller()->getSelectedKeyMapping(), program()->getKeyMapping(49));
    showFolder("/");
    drag(placeOfItem("Shakers"), placeOfKey(40)); // there is a folder in it
    EXPECT_FALSE(program()->getKeyMapping(40));
}

TEST_F(OVProcessorControllerTest, TellsThatADamagedPhraseCannotBeDragged) {
    const TestFolder folder;
    const std::string soundbank = folder / "Beats.vaspen";
    // A copy is damaged, as the sample soundbanks are shared with other tests. The registry is
    // then made to list this copy alone.
    std::filesystem::copy(SampleSoundbanks::get().pathOf("Beats")->getPosixPath()->getUTF8String(), soundbank);
    OVSoundbankRegistry* registry = OVSoundbankRegistry::getSharedRegistry();
    registry->getSoundbanks()->setList(ZKList::createWithObjects(OVSoundbank::createSoundbankWithPath(
        ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(soundbank)))));
    registry->mountSoundbanks();
    controller()->reloadSoundbanks();
    // The folder is shown while the file is still whole, so that there is an item to drag. Cutting
    // the file to nothing and growing it again leaves its length as it was but fills it with
    // zeros.
    showFolder("/Riffs");
    const auto size = std::filesystem::file_size(soundbank);
    std::filesystem::resize_file(soundbank, 0);
    std::filesystem::resize_file(soundbank, size); // all zeros
    std::string message;
    // The step that answers the alert is queued from within beforeDrop, so it runs after the
    // release. The text is kept and compared later, once the alert is gone.
    drag(placeOfItem("High.wav"), placeOfKey(50), [&] {
        panel.desktop.later([&] {
            message = findText(ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()->getRootView());
            pressButton(panel.desktop, "OK");
        });
    });
    EXPECT_EQ(message, "High.wav can't be read: it is damaged, or no file of this kind.");
    EXPECT_EQ(getKeys(), "");
}

TEST_F(OVProcessorControllerTest, TakesPhrasesInTheTempoToWhichTheSongHasGoneMeanwhile) {
    panel.instrument.setTempo(120);
    panel.play();
    showFolder("/Riffs");
    // The song goes from 120 to 100 while the phrase hangs over the key. A factor of 1 shows that
    // the phrase is fitted to the tempo at the drop and not to the one at the start of the drag.
    drag(placeOfItem("High.wav"), placeOfKey(50), [this] {
        panel.instrument.setTempo(100);
        panel.play();
    });
    EXPECT_DOUBLE_EQ(program()->getKeyMapping(50)->getTempoFactor(), 1);
}

TEST_F(OVProcessorControllerTest, ScrollsTheBrowserAsFarAsItIsSeen) {
    auto* browser = panel.find<OVBrowser>();
    auto* split = panel.find<ZKSplitView>();
    // The scroller is the last view beside the split view. Should the layout put another view
    // there, the assertion stops the test before its frame is read.
    ZKView* scroller = split->getSuperview()->getSubviews()->getLastObject<ZKScroller>();
    ASSERT_TRUE(scroller);
    EXPECT_EQ(scroller->getFrame().width, 512);
    // The divider is pulled 100 pixels to the left, and browser and scroller both shrink from 512
    // to 412. The scroller lies outside the split view and has to be moved along with it.
    panel.desktop.dragPointer(SamplePanel::placeOf(split, 518, 200), SamplePanel::placeOf(split, 418, 200));
    panel.idle();
    EXPECT_EQ(browser->getFrame().width, 412);
    EXPECT_EQ(scroller->getFrame().width, 412);
}

TEST_F(OVProcessorControllerTest, ClosesWhileAPhraseIsDragged) {
    showFolder("/Riffs");
    // The panel goes away with the pointer over key 50, so the release that follows finds no
    // table. Nothing may land on the key, and the panel must open again afterwards.
    drag(placeOfItem("High.wav"), placeOfKey(50), [this] { panel.close(); });
    EXPECT_EQ(getKeys(), "");
    panel.open();
    EXPECT_TRUE(keys());
}

TEST_F(OVProcessorControllerTest, LetsGoOfAKeyThatAnotherInstrumentTakes) {
    setPhrase(40);
    setPhrase(41);
    // Declared before its panel, so that the panel is destroyed first.
    SampleInstrument other;
    const ZKRef<OVProcessorController> otherPanel = ZKNew<OVProcessorController>();
    otherPanel->setProcessor(other.get());
    // Does what a drag from this panel to the other one would leave on the pasteboard: the
    // mapping, both as a key to be taken away and as a key to be read, and its phrase. The drop is
    // then handed straight to the other panel, on the row of the same key.
    const auto take = [&](int32_t key) {
        OVKeyMapping* mapping = program()->getKeyMapping(key);
        ZKPasteboard* pasteboard = ZKPasteboard::getDragPasteboard();
        pasteboard->clearContents();
        pasteboard->setObjectReferenceForType(mapping, "OVRemovedKeyMappingReferencePboardType"_zk);
        pasteboard->setObjectReferenceForType(mapping, "OVKeyMappingReferencePboardType"_zk);
        pasteboard->setObjectReferenceForType(mapping->getPhrase(), "OVArrangementPboardType"_zk);
        EXPECT_TRUE(otherPanel->acceptDrop(nullptr, pasteboard, OVProcessorController::highestKey - key));
        panel.idle();
    };
    clickKey(40);
    // Key 41 is not the selected one, so the selection stays. Only when key 40 itself is taken
    // does the panel let go of it.
    take(41);
    EXPECT_TRUE(controller()->getSelectedKeyMapping());
    take(40);
    EXPECT_FALSE(controller()->getSelectedKeyMapping());
    EXPECT_EQ(getKeys(), "");
    EXPECT_TRUE(other.getKeyMapping(40));
}

TEST_F(OVProcessorControllerTest, MovesAndCopiesKeys) {
    setPhrase(40);
    program()->getKeyMapping(40)->setGain(0.5f);
    program()->getKeyMapping(40)->setQuantizeRatio(0.75f);
    program()->getKeyMapping(40)->setName("Kick"_zk);
    // Without a modifier nothing changes. Alt copies and Control moves, and the name, gain and
    // quantizing go along both times.
    EXPECT_EQ(dragKey(40, 45, 0), "40 Kick");
    EXPECT_EQ(dragKey(40, 45, platform::AltModifier), "40 Kick, 45 Kick");
    EXPECT_EQ(dragKey(45, 47, platform::ControlModifier), "40 Kick, 47 Kick");
    EXPECT_EQ(program()->getKeyMapping(47)->getGain(), 0.5f);
    EXPECT_EQ(program()->getKeyMapping(47)->getQuantizeRatio(), 0.75f);
    // A key that is moved onto itself must survive; removing the source after the drop would lose
    // it.
    EXPECT_EQ(dragKey(40, 40, platform::ControlModifier), "40 Kick, 47 Kick");
    panel.instrument.noteOn(40);
    panel.play();
    // A held key is not taken away, so the move becomes a copy and key 40 stays beside key 42.
    EXPECT_EQ(dragKey(40, 42, platform::ControlModifier), "40 Kick, 42 Kick, 47 Kick"); // it is held
}

TEST_F(OVProcessorControllerTest, KeepsPhrasesWithoutTheirSoundsWhenKeysAreMovedAndCopied) {
    const SampleBeats recordings;
    const std::string path = recordings.writeBeats("Beats.wav", 120)->getPosixPath()->getUTF8String();
    program()->setPhraseForKey(OVNewPhraseWithFilePath(recordings.pathOf("Beats.wav")), 40);
    // The session is kept while the recording exists and loaded again after it has been renamed.
    // The program then has a phrase whose sounds cannot be found.
    const ZKRef<ZKData> session = panel.instrument->getParameterState();
    std::filesystem::rename(path, path + ".away");
    panel.instrument->setParameterState(session);
    panel.idle();
    EXPECT_EQ(dragKey(40, 45, platform::AltModifier), "40 Beats, 45 Beats");
    EXPECT_EQ(dragKey(40, 47, platform::ControlModifier), "45 Beats, 47 Beats");
    controller()->selectKey(45);
    EXPECT_EQ(answerAlert(panel.desktop, "OK", [this] { perform("exportSound"); }),
              "The sounds of this phrase are missing.");
    // After the moves the session is saved again, the file gets its name back, and the session is
    // loaded. Keys 45 and 47 can sound only if the moved and copied phrases still knew which
    // recording they belong to.
    const ZKRef<ZKData> moved = panel.instrument->getParameterState();
    std::filesystem::rename(path + ".away", path);
    panel.instrument->setParameterState(moved);
    for (const int32_t key : {45, 47}) {
        panel.instrument.noteOn(key);
        EXPECT_GT(getLevel(panel.play(20480)), 0.05f) << key;
        panel.instrument.noteOff(key);
        // Lets the key fade out, so that the level measured for the next key is its own.
        panel.play(20480);
    }
}

TEST_F(OVProcessorControllerTest, NamesKeysAndChoosesTheirOutputs) {
    setPhrase(40);
    const auto getText = [this](int32_t row, int32_t column) {
        return ZKCast<ZKString>(keys()->getValue(row, column))->getUTF8String();
    };
    // Row 0 is key 72 and row 36 is key 36, the two ends of the table.
    EXPECT_EQ(getText(0, 0) + getText(36, 0), "7236");
    // Row 32 is key 40 and has a name and outputs. Row 31 is key 41, has no phrase and adds
    // nothing to the text.
    EXPECT_EQ(getText(32, 1) + getText(32, 2) + getText(31, 1) + getText(31, 2), "Deep1-2");
    keys()->setValue("Kick"_zk, 32, 1);
    // Outputs are stored as the first channel of a pair, counted from 0: the text "3-4" gives 2,
    // and the number 7 is the index of a pair and gives 14, shown as "15-16". A pair of -1 is
    // refused, and the channel stays at 14.
    for (const auto& [value, channel] : std::initializer_list<std::pair<ZKObject*, int32_t>>{
             {"3-4"_zk, 2}, {ZKNumber::createWithInt(7), 14}, {""_zk, 14}, {ZKNumber::createWithInt(-1), 14}}) {
        keys()->setValue(value, 32, 2);
        EXPECT_EQ(program()->getKeyMapping(40)->getOutputChannel(), channel);
    }
    EXPECT_EQ(getText(32, 1) + getText(32, 2), "Kick15-16");
}

TEST_F(OVProcessorControllerTest, RemovesTheSelectedKeyUnlessItIsHeld) {
    setPhrase(40);
    clickKey(40);
    panel.instrument.noteOn(40);
    panel.play();
    // The key is selected but sounding, so Delete has no effect until the note has ended and a
    // block has been played.
    panel.desktop.pressKey(platform::Key::Delete);
    EXPECT_EQ(getKeys(), "40 Deep");
    panel.instrument.noteOff(40);
    panel.play();
    panel.desktop.pressKey(platform::Key::Delete);
    EXPECT_EQ(getKeys(), "");
    EXPECT_FALSE(controller()->getSelectedKeyMapping());
}

// Delete would else remove a phrase that nobody sees as selected.
TEST_F(OVProcessorControllerTest, ShowsWhichKeyIsSelected) {
    // Compares the row that the table shows with the mapping that the controller would act upon.
    // For a key without a phrase both mappings are null, so the row may stay selected while there
    // is nothing to delete.
    const auto expectSelection = [this](int32_t key, const char* after) {
        EXPECT_EQ(OVProcessorController::highestKey - keys()->getSelectedRow(), key) << after;
        EXPECT_EQ(controller()->getSelectedKeyMapping(), program()->getKeyMapping(key)) << after;
    };
    setPhrase(40);
    setPhrase(50);
    clickKey(40);
    showFolder("/Riffs");
    const platform::PixelPoint phrase = placeOfItem("High.wav");
    // These steps are queued ahead of those of drag(), so the pointer passes over key 50 and then
    // goes back to drop the phrase where it came from. The selection that was shown during the
    // passage has to return to key 40.
    for (int step = 0; step < 3; ++step)
        panel.desktop.later([&] { panel.desktop.movePointer(placeOfKey(50)); });
    drag(phrase, phrase);
    expectSelection(40, "a drag that went elsewhere");
    controller()->selectKey(50);
    expectSelection(50, "a key that was played");
    panel.desktop.pressKey(platform::Key::Delete);
    expectSelection(50, "its phrase was removed");
    EXPECT_EQ(getKeys(), "40 Deep");
    perform("init");
    expectSelection(50, "all phrases were removed");
    // The same state is loaded again. To the panel that is a new program from the host, and the
    // selection of the former one no longer holds.
    panel.instrument->setParameterState(panel.instrument->getParameterState());
    panel.idle();
    EXPECT_EQ(keys()->getSelectedRow(), -1) << "the host's program came";
}

// -- The selected key

TEST_F(OVProcessorControllerTest, ControlsTheSelectedKey) {
    setPhrase(40);
    EXPECT_FALSE(controller()->validateAction("makeHalfTempo"_zk));
    // The order of the sliders is that of the subviews. The assertion on their number guards the
    // indices used below.
    std::vector<ZKSlider*> sliders; // volume, panorama, quantize, pitch, formant
    for (ZKSlider* slider : ZKEach<ZKSlider>(controller()->getView()->getSubviews()))
        sliders.push_back(slider);
    ASSERT_EQ(sliders.size(), 5);
    EXPECT_FALSE(sliders[0]->getIsEnabled());
    clickKey(40);
    EXPECT_TRUE(sliders[0]->getIsEnabled());
    EXPECT_TRUE(controller()->validateAction("makeHalfTempo"_zk));

    const OVKeyMapping* mapping = program()->getKeyMapping(40);
    // Every slider is clicked 4 pixels from its right end, 21 times in all, since the expectations
    // are about where it finally stands and not about a single click.
    for (ZKSlider* slider : sliders)
        panel.desktop.click(SamplePanel::placeOf(slider, slider->getBounds().width - 4, 8));
    for (int32_t step = 0; step < 20; ++step)
        for (ZKSlider* slider : sliders)
            panel.desktop.click(SamplePanel::placeOf(slider, slider->getBounds().width - 4, 8));
    // 1.995 is 6 dB as a factor, ten to the power of 6/20.
    EXPECT_NEAR(mapping->getGain(), 1.995f, 0.01f);
    EXPECT_NEAR(mapping->getPan(), 1, 0.05f);
    EXPECT_NEAR(mapping->getQuantizeRatio(), 1, 0.05f);
    EXPECT_NEAR(mapping->getPitchOffset(), 1, 0.05f);
    EXPECT_NEAR(mapping->getFormantOffset(), 1, 0.05f);

    perform("makeHalfTempo");
    EXPECT_EQ(mapping->getTempoFactor(), 0.5);
    perform("makeDoubleTempo");
    EXPECT_EQ(mapping->getTempoFactor(), 1);
}

TEST_F(OVProcessorControllerTest, FollowsTheKeysWhenItIsAskedTo) {
    setPhrase(40);
    setPhrase(41);
    panel.selectTab(1);
    // Plays a key and lets it go, then tells which key is selected, or -1 for none. The blocks
    // between are needed for the panel to hear of the note.
    const auto play = [this](int32_t key) {
        panel.instrument.noteOn(key);
        panel.play();
        panel.instrument.noteOff(key);
        panel.play();
        const OVKeyMapping* selected = controller()->getSelectedKeyMapping();
        return selected ? selected->getKey() : -1;
    };
    EXPECT_EQ(play(40), -1);
    panel.click(panel.find<ZKSwitchButton>("Autoselect"));
    EXPECT_TRUE(ZKPreferences::getDefaultPreferences()->getBoolForKey("OVAutoselectArrangements"_zk));
    EXPECT_EQ(play(41), 41);
    EXPECT_EQ(play(60), 41); // which has no phrase
    // With the switch still on, notes select keys only while the editor tab is shown: on the first
    // tab key 40 is played and 41 stays selected.
    panel.selectTab(0);
    EXPECT_EQ(play(40), 41);
    panel.selectTab(1);
}

TEST_F(OVProcessorControllerTest, ShowsWhereThePhraseOfAKeyComesFrom) {
    setPhrase(40, "/Shakers/Soft/Two.wav");
    clickKey(40);
    // A plain click selects the key and leaves the browser as it is. With Shift, the browser goes
    // to the file of the phrase.
    EXPECT_EQ(panel.find<OVBrowser>()->getPath()->getCount(), 0);
    panel.desktop.holdModifiers(platform::ShiftModifier);
    clickKey(40);
    panel.desktop.holdModifiers(0);
    auto* file = panel.find<OVBrowser>()->getPath()->getLastObject<ZKFilePath>();
    ASSERT_TRUE(file);
    EXPECT_EQ(file->getPosixPath()->getUTF8String(), "/Shakers/Soft/Two.wav");
    // A double click on the name turns to the editor, the tab with index 1.
    clickKey(40, 1, 2);
    EXPECT_EQ(panel.find<ZKTabView>()->getSelectedItemIndex(), 1);
}

// -- The program

TEST_F(OVProcessorControllerTest, OffersWhatCanBeDone) {
    setPhrase(40);
    clickKey(50);
    // Opens the menu and chooses the item with the given index by keyboard; the answer is the
    // titles of the disabled items. They are collected in the first step, while the menu is open,
    // and the first Down reaches item 0, so index + 1 presses are queued.
    const auto choose = [this](const char* menu, int32_t index) {
        auto* button = panel.find<ZKPullDownButton>(menu);
        const platform::PixelPoint place = SamplePanel::placeOf(button, 5, 5);
        std::string disabled;
        panel.desktop.later([&] {
            for (ZKMenuItem* item : ZKEach<ZKMenuItem>(button->getMenu()->getItems()))
                disabled += item->isEnabled() ? "" : item->getTitle()->getUTF8String() + "; ";
        });
        for (int32_t step = 0; step <= index; ++step)
            panel.desktop.later([&] { panel.desktop.pressKey(platform::Key::Down); });
        panel.desktop.later([&] { panel.desktop.pressKey(platform::Key::Enter, u"\r"); });
        panel.desktop.click(place);
        panel.idle();
        return disabled;
    };
    // The selected key 50 has no phrase whose tempo could be changed. Once key 40 is selected,
    // nothing in the menu is disabled.
    EXPECT_EQ(choose("Actions", 5), "Double Tempo; Half Tempo; ");
    clickKey(40);
    EXPECT_EQ(choose("Actions", 0), "");
    EXPECT_EQ(program()->getKeyMapping(40)->getTempoFactor(), 2);
    EXPECT_EQ(choose("File", 2), "");
    EXPECT_EQ(getKeys(), "");
    EXPECT_EQ(program()->getName()->getUTF8String(), "New Program");
    EXPECT_EQ(choose("File", 0), "Save Key; ");
}

TEST_F(OVProcessorControllerTest, RemembersHowLoudPhrasesAreAuditioned) {
    EXPECT_EQ(OVAuxVoice::getAuditionLevel(), 1);
    auto* gain = panel.find<ZKPopUpButton>("0 db");
    // Sets the choice and sends the action as the menu would do it. Index 5 is "+6 db", a factor
    // of about 1.995.
    gain->setIntValue(5);
    gain->sendAction();
    EXPECT_NEAR(OVAuxVoice::getAuditionLevel(), 1.995f, 0.001f);
    panel.close();
    // The level is static and outlives the panel, so it is put back to 1 to show that the new
    // panel brings the stored choice back. The last line resets it again for the tests that
    // follow.
    OVAuxVoice::setAuditionLevel(1);
    panel.open();
    EXPECT_TRUE(panel.find<ZKPopUpButton>("+6 db"));
    EXPECT_NEAR(OVAuxVoice::getAuditionLevel(), 1.995f, 0.001f);
    OVAuxVoice::setAuditionLevel(1);
}

TEST_F(OVProcessorControllerTest, ChangesTheTempo) {
    setPhrase(40);
    // Clicks the button and returns the tempo that the instrument has afterwards.
    const auto press = [this](const char* title) {
        panel.click(panel.find<ZKButton>(title));
        return panel.instrument->getHostTempo();
    };
    // From 359.5 a press leads to 360, and a second one stays there: 360 is the upper limit. The
    // change reaches the mappings and the text field too.
    panel.instrument->setHostTempo(359.5);
    EXPECT_EQ(press("+"), 360);
    EXPECT_EQ(press("+"), 360);
    panel.instrument->setHostTempo(10.5);
    EXPECT_EQ(press("-"), 10);
    EXPECT_EQ(program()->getKeyMapping(40)->getHostTempo(), 10);
    EXPECT_TRUE(panel.find<ZKTextField>("10.00 bpm"));
    // The host's tempo reaches the field only after a block has been played.
    panel.instrument.setTempo(96);
    panel.play();
    EXPECT_TRUE(panel.find<ZKTextField>("96.00 bpm"));
}

TEST_F(OVProcessorControllerTest, SavesAndLoadsProgramsAndKeys) {
    setPhrase(40);
    setPhrase(41, "/Riffs/High.wav");
    program()->setName("Two/Keys"_zk);
    program()->getKeyMapping(41)->setGain(0.25f);
    clickKey(41);
    // The answers have no extension, but the files are loaded further down as Two.vspd and
    // High.vspk, so saving has to add it.
    panel.files.answer = {panel.product.folder / "Two"};
    perform("save");
    // The slash in "Two/Keys" would be read as a folder, so it must not be in the proposed file
    // name. The program itself keeps it, as the loading below shows.
    EXPECT_EQ(panel.files.lastQuestion.fileName.find('/'), std::string::npos);
    panel.files.answer = {panel.product.folder / "High"};
    perform("saveKey");

    perform("init");
    EXPECT_EQ(getKeys(), "");
    EXPECT_FALSE(controller()->getSelectedArrangement());
    panel.files.answer = {panel.product.folder / "Two.vspd"};
    perform("load");
    EXPECT_EQ(getKeys(), "40 Deep, 41 High");
    EXPECT_EQ(program()->getName()->getUTF8String(), "Two/Keys");
    // The key was saved from 41 and is loaded into 50, the one selected now, and brings its gain
    // of 0.25 along.
    clickKey(50);
    panel.files.answer = {panel.product.folder / "High.vspk"};
    perform("loadKey");
    EXPECT_EQ(getKeys(), "40 Deep, 41 High, 50 High");
    EXPECT_EQ(program()->getKeyMapping(50)->getGain(), 0.25f);

    panel.product.write("Bad.vspd", "no program");
    for (const char* action : {"load", "loadKey"}) {
        panel.files.answer = {panel.product.folder / "Bad.vspd"};
        // The step is used up only if an alert is there to be answered, so an empty queue
        // afterwards proves that the user was told. The keys must be as they were before the
        // failed loading.
        panel.desktop.later([this] { pressButton(panel.desktop, "OK"); });
        perform(action);
        EXPECT_FALSE(panel.desktop.hasStepsLeft()) << "the user was told";
    }
    EXPECT_EQ(getKeys(), "40 Deep, 41 High, 50 High");
    panel.files.answer = {"/nowhere/Two.vspd"};
    panel.desktop.later([this] { pressButton(panel.desktop, "OK"); });
    perform("save");
    EXPECT_FALSE(panel.desktop.hasStepsLeft()); // the user was told
}

TEST_F(OVProcessorControllerTest, ProposesFileNamesThatAreSeen) {
    const auto getProposal = [this](const char* action) {
        // No answer means that the user cancels. The question has been recorded by then, so the
        // proposed name can be read without writing a file.
        panel.files.answer = {};
        perform(action);
        return panel.files.lastQuestion.fileName;
    };
    panel.find<ZKComboBox>()->createMenu()->getItemWithTitle("Melodies"_zk)->performAction();
    EXPECT_EQ(program()->getName()->getUTF8String(), "Melodies") << "which lie in no folder";
    EXPECT_EQ(getProposal("save"), "Melodies.vspd");
    // A leading dot would hide the file on Unix systems, so the proposal begins behind it.
    program()->setName(".5 Tempo"_zk);
    EXPECT_EQ(getProposal("save"), "5 Tempo.vspd");
    // When nothing usable is left of a name, a fixed one is proposed. The loop can rename the
    // selected mapping because making a program from the menu has selected its first key.
    for (ZKString* name : {static_cast<ZKString*>(nullptr), ""_zk, "/"_zk}) {
        program()->setName(name);
        EXPECT_EQ(getProposal("save"), "Vaspen Program.vspd");
        controller()->getSelectedKeyMapping()->setName(name);
        EXPECT_EQ(getProposal("saveKey"), "Vaspen Key Mapping.vspk");
    }
}

TEST_F(OVProcessorControllerTest, TellsOnceThatItsSessionIsDamaged) {
    panel.idle();
    // The seven bytes are no session. The alert comes with the next idle, not from within the
    // call, and the idle after that must bring none, as no step is queued to answer it.
    panel.instrument->setParameterState(ZKData::createWithBytes("damaged", 7));
    EXPECT_THAT(answerAlert(panel.desktop, "OK", [this] { panel.idle(); }), HasSubstr("can't be read"));
    panel.idle();
    // The unreadable state is handed back at its full length instead of being replaced by a new
    // program.
    EXPECT_EQ(panel.instrument->getParameterState()->getLength(), 7) << "somebody may mend it";
}

TEST_F(OVProcessorControllerTest, MakesProgramsOfFolders) {
    auto* names = panel.find<ZKComboBox>();
    const ZKRef<ZKMenu> menu = names->createMenu();
    // One item for each of the two soundbanks. Melodies has no folders and is chosen directly;
    // Beats opens a submenu with Riffs and Shakers, and Shakers has another one.
    ASSERT_EQ(menu->getNumberOfItems(), 2);
    EXPECT_FALSE(menu->getItemWithTitle("Melodies"_zk)->hasSubmenu());
    ZKMenu* beats = menu->getItemWithTitle("Beats"_zk)->getSubmenu();
    EXPECT_EQ(beats->getNumberOfItems(), 2);
    EXPECT_TRUE(beats->getItemWithTitle("Shakers"_zk)->getSubmenu()->getItemWithTitle("Soft"_zk));
    // A phrase outside the range that the folder fills. The new program replaces the old one as a
    // whole, so it has to be gone afterwards.
    setPhrase(60);
    clickKey(60);
    beats->getItemWithTitle("Riffs"_zk)->performAction();
    // The three phrases of the folder lie on the keys from 36 upwards, and key 36 is selected both
    // in the controller and in the table.
    EXPECT_EQ(getNames(36, 39), "Deep High Middle ");
    EXPECT_FALSE(program()->getKeyMapping(60));
    EXPECT_EQ(program()->getName()->getUTF8String(), "Riffs");
    EXPECT_EQ(controller()->getSelectedKeyMapping(), program()->getKeyMapping(36));
    EXPECT_EQ(keys()->getSelectedRow(), OVProcessorController::highestKey - 36);
}

TEST_F(OVProcessorControllerTest, ListsASoundbankThatHasComeBackOnceAnyInstrumentOpensASong) {
    setPhrase(40);
    const ZKRef<ZKData> song = panel.instrument->getParameterState();
    const std::string path = SampleSoundbanks::get().pathOf("Beats")->getPosixPath()->getUTF8String();
    // The file is moved away before the registry hears of the soundbank, so there is nothing to
    // list at first. It gets its name back below, which the other tests with these samples need as
    // well.
    std::filesystem::rename(path, path + ".away");
    const ZKRef<OVSoundbank> soundbank = ZKNew<OVSoundbank>();
    soundbank->setSourceFilePosixPath(ZKString::createWithUTF8String(path));
    OVSoundbankRegistry* registry = OVSoundbankRegistry::getSharedRegistry();
    registry->getSoundbanks()->setList(ZKList::createWithObjects(soundbank.get()));
    registry->soundbanksDidChange(soundbank);
    // The registry's change arrives as a queued notification, so the queue is fired before the
    // soundbanks are counted.
    const auto countSoundbanks = [this] {
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        return controller()->getSoundbanks()->getCount();
    };
    EXPECT_EQ(countSoundbanks(), 0);
    std::filesystem::rename(path + ".away", path);
    SampleInstrument other;
    // A different instrument opens the song, yet this panel's list has to grow, since both share
    // the registry.
    other->setParameterState(song);
    EXPECT_EQ(countSoundbanks(), 1);
}

// With --gtest_shuffle and --gtest_repeat each round brings other damages.
TEST_F(OVProcessorControllerTest, ShowsWhateverTheHostsSessionHolds) {
    setPhrase(40);
    setPhrase(72, "/Riffs/High.wav");
    const ZKRef<ZKData> state = panel.instrument->getParameterState();
    const std::span whole(static_cast<const uint8_t*>(state->bytes()), static_cast<size_t>(state->getLength()));
    // Without shuffling the seed is 0, and each run makes the same damages.
    std::mt19937 random(static_cast<uint32_t>(UnitTest::GetInstance()->random_seed()));
    for (int32_t round = 0; round < 40; ++round) {
        // Temporary objects of a round are freed with it and do not pile up over forty rounds.
        const ZKPoolScope roundPool;
        std::vector<uint8_t> damaged(whole.begin(), whole.end());
        // Chosen again until the byte before it is i, f or d. It is at most the size minus 5, so
        // the four bytes written from there stay inside the state.
        size_t place; // of a number, behind the sign of its kind
        do
            place = 1 + random() % (whole.size() - 5);
        while (std::string_view("ifd").find(static_cast<char>(whole[place - 1])) == std::string_view::npos);
        // The edges of a 32-bit integer: 0, 1, the greatest, the least and -1, and one number by
        // chance. Read as a float, 0x7FFFFFFF is not a number.
        const uint32_t numbers[] = {0, 1, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF, static_cast<uint32_t>(random())};
        const uint32_t number = numbers[random() % std::size(numbers)];
        // Highest byte first: 0x7FFFFFFF is written as 7F FF FF FF.
        for (size_t byte = 0; byte < 4; ++byte)
            damaged[place + byte] = static_cast<uint8_t>(number >> (24 - 8 * byte));
        // Names the place and the number if something fails, so that the damage can be made again.
        SCOPED_TRACE(Message() << place << ": " << number);
        {
            const __lsan::ScopedDisabler circlesMayStay; // a damaged list can have the whole program in it
            panel.instrument->setParameterState(
                ZKData::createWithBytes(damaged.data(), static_cast<int32_t>(damaged.size())));
        }
        // Nothing is expected in so many words: a round passes if both keys can be selected, shown
        // on every tab and played without a crash. Tab 0 comes last, so each round begins there.
        for (const int32_t key : {40, 72}) {
            controller()->selectKey(key);
            for (const int32_t tab : {1, 2, 0}) {
                panel.selectTab(tab);
                panel.play();
            }
        }
    }
}

// -- Automation

TEST_F(OVProcessorControllerTest, TellsTheHostOfEachMovement) {
    panel.selectTab(2);
    auto* values = panel.find<ZKControlMatrix>();
    ZKControl* slider = values->getCellWithTag(2);
    // The movement has to reach the host as a whole: a beginning, at least one value between, and
    // an end. The texts start with the number of the parameter, and the last one with its value,
    // somewhat above 0.5.
    panel.desktop.dragPointer(SamplePanel::placeOf(slider, 7, 8), SamplePanel::placeOf(slider, 93, 8));
    ASSERT_GE(panel.gestures.size(), 3);
    EXPECT_THAT(panel.gestures.front(), AllOf(StartsWith("2 "), EndsWith("began")));
    EXPECT_THAT(panel.gestures.back(), AllOf(StartsWith("2 0.5"), EndsWith("ended")));
    EXPECT_NEAR(panel.instrument->getParameterValue(2), 0.5f, 0.05f);
    // The other direction: the host sets parameter 5, and the slider follows at the next idle.
    panel.instrument->setParameterValue(0.75f, 5);
    panel.idle();
    EXPECT_EQ(values->getCellWithTag(5)->getFloatValue(), 0.75f);
}

TEST_F(OVProcessorControllerTest, LearnsAKeyZoneFromTwoKeys) {
    panel.selectTab(2);
    auto* mapping = program()->getParameterMappings()->getObjectAtIndex<OVParameterMapping>(0);
    auto* field = panel.find<ZKTextField>("36-72");
    // Presses the keys together, plays a block, lets them go, and tells the zone as it is then.
    const auto hold = [&](std::initializer_list<int32_t> keys) {
        for (const int32_t key : keys)
            panel.instrument.noteOn(key);
        panel.play();
        for (const int32_t key : keys)
            panel.instrument.noteOff(key);
        panel.play();
        return std::to_string(mapping->getMinKey()) + " " + std::to_string(mapping->getMaxKey());
    };
    panel.click(field);
    // A click on the field starts the learning, and two keys held together end it. The pair that
    // comes next is not learned, as the field was not clicked again.
    EXPECT_EQ(hold({40, 50}), "40 50");
    EXPECT_EQ(hold({44, 45}), "40 50") << "is music";
    panel.click(field);
    // One key alone makes no zone, and the field goes on waiting. The pair 30 and 80 then counts,
    // with the lower end raised to 36.
    EXPECT_EQ(hold({41}), "40 50");
    EXPECT_EQ(hold({30, 80}), "36 80");
    // Each case starts from the zone that the one before has left. Text that makes no zone changes
    // nothing; "300-50" is put in order and cut to 127, and "50 - 40" is turned round in spite of
    // its spaces. The field then has to show the zone that holds and not the text that was typed.
    const std::pair<const char16_t*, const char*> typed[] = {
        {u"48", "36-80"},      {u"wk", "36-80"}, {u"c-e", "36-80"},    {u"48-60", "48-60"},
        {u"300-50", "50-127"}, {u"", "50-127"},  {u"50 - 40", "40-50"}};
    for (const auto& [text, zone] : typed) {
        panel.click(field);
        panel.desktop.type(text);
        panel.desktop.pressKey(platform::Key::Enter, u"\r");
        EXPECT_EQ(std::to_string(mapping->getMinKey()) + "-" + std::to_string(mapping->getMaxKey()), zone);
        EXPECT_EQ(field->getStringValue()->getUTF8String(), zone);
    }

    panel.click(field);
    const ZKRef<ZKAudioTimeStamp> timeStamp = ZKNew<ZKAudioTimeStamp>();
    timeStamp->setBeat(1);
    panel.instrument->setTimeStamp(timeStamp);
    panel.instrument.setTempo(120);
    // While the song is playing, the notes held are part of it and must not be learned. They also
    // come in the middle of the typing and must not disturb the text, so "50-" and "60" still make
    // one zone.
    panel.instrument->getTimeEnvironment()->setPlaying(true);
    hold({44, 45});
    panel.desktop.type(u"50-");
    hold({44, 45});
    panel.desktop.type(u"60");
    panel.desktop.pressKey(platform::Key::Enter, u"\r");
    EXPECT_EQ(mapping->getMinKey(), 50) << "as those were notes of the song";
    EXPECT_EQ(mapping->getMaxKey(), 60);
}

TEST_F(OVProcessorControllerTest, BeginsANewProgramAsAFreshInstrumentDoes) {
    // Puts into one text what a new program has to reset: whose tempo is followed, the voice mode,
    // and the target and keys of each parameter mapping. The two programs can then be compared at
    // once.
    const auto describe = [](OVProgram* described) {
        std::string text = described->isAutosyncTempo() ? "host's tempo, " : "own tempo, ";
        text += std::to_string(described->getVoiceMode());
        for (OVParameterMapping* mapping : ZKEach<OVParameterMapping>(described->getParameterMappings()))
            text += ", " + std::to_string(mapping->getTarget()) + " for " + std::to_string(mapping->getMinKey()) + "-" +
                    std::to_string(mapping->getMaxKey());
        return text;
    };
    panel.instrument.setTempo(96);
    panel.play();
    // The program is moved away from its defaults in every respect that describe() tells of, so
    // that each of them would show in the text if it were left behind.
    program()->setAutosyncTempo(false);
    panel.instrument->setHostTempo(150);
    program()->setVoiceMode(OVProgram::Solo);
    panel.instrument->applyVoiceMode();
    auto* mapping = program()->getParameterMappings()->getObjectAtIndex<OVParameterMapping>(7);
    mapping->setTarget(OVParameterMapping::Pitch);
    mapping->setMinKey(40);
    mapping->setMaxKey(50);
    controller()->updateAllControls();
    panel.selectTab(2);
    ASSERT_TRUE(panel.find<ZKTextField>("40-50"));

    perform("init");
    EXPECT_EQ(describe(program()), describe(ZKNew<OVProgram>()));
    panel.play();
    // The new program follows the host again, so the 150 set by hand gives way to the host's 96.
    EXPECT_EQ(panel.instrument->getHostTempo(), 96);
    panel.selectTab(2);
    EXPECT_FALSE(panel.find<ZKTextField>("40-50"));
}

TEST_F(OVProcessorControllerTest, TakesWhatIsBeingTypedWhenItCloses) {
    panel.selectTab(2);
    panel.click(panel.find<ZKTextField>("36-72"));
    panel.desktop.type(u"48-60");
    // Held by a reference of its own, so that it can still be read after the panel is closed. No
    // Enter is pressed: closing has to take over the text.
    const ZKRef<OVParameterMapping> mapping =
        program()->getParameterMappings()->getObjectAtIndex<OVParameterMapping>(0);
    panel.close();
    EXPECT_EQ(mapping->getMinKey(), 48);
    EXPECT_EQ(mapping->getMaxKey(), 60);
}

// -- Exports

/// Writes down the notes of a file.
class NoteList : public ZKMidiFileReaderDelegate {
public:
    // Reads the whole file at once, so the list is complete when the constructor is done.
    explicit NoteList(ZKFilePath* path) {
        const ZKRef<ZKMidiFileReader> reader = ZKNew<ZKMidiFileReader>();
        reader->setFile(path, this);
        reader->read();
    }
    void midiMessage(ZKMidiFileReader* reader, uint8_t status, uint8_t data1, uint8_t data2) override {
        // The mask takes the channel off the status byte. A note-on with velocity 0 means a
        // note-off in MIDI and is not counted.
        if ((status & 0xF0) == 0x90 && data2 > 0)
            quarters.push_back(double(reader->getTicks()) / reader->getDivision());
    }

    std::vector<double> quarters;
};

TEST_F(OVProcessorControllerTest, WritesTheNotesOfAKeyIntoAMidiFile) {
    setPhrase(40);
    // With no key selected the export must stop before it asks for a file, so no question has been
    // recorded.
    controller()->exportSelectedKeyAsMidi();
    EXPECT_EQ(panel.files.lastQuestion.extensions.size(), 0); // nothing is selected
    clickKey(40);
    controller()->getMidiExportSettings()->setQuantized(true);
    panel.files.answer = {panel.product.folder / "Deep.mid"};
    controller()->exportSelectedKeyAsMidi();
    // Exact whole numbers can be expected because the export is quantized.
    EXPECT_THAT(NoteList(panel.product.pathOf("Deep.mid")).quarters, ElementsAre(0, 1, 2, 3, 4, 5, 6, 7));
}

/// Does something while the user chooses a file.
class SlowFileChooser : public ZKFileChooser {
public:
    SlowFileChooser(std::string answer, std::function<void()> meanwhile)
        : _answer(std::move(answer)), _meanwhile(std::move(meanwhile)) {
        // Takes the place of the panel's own file chooser for as long as this object lives.
        install(this);
    }
    ~SlowFileChooser() override { install(nullptr); }
    std::vector<std::string> chooseFiles(const ZKFileQuestion&) override {
        // Runs before the answer is given, so the exporter finds a changed world when it goes on.
        _meanwhile();
        return {_answer};
    }

private:
    const std::string _answer;
    const std::function<void()> _meanwhile;
};

TEST_F(OVProcessorControllerTest, ExportsWhatTheHostHasPutOnTheKeyWhileTheUserWasAsked) {
    setPhrase(40);
    const ZKRef<ZKData> session = panel.instrument->getParameterState();
    clickKey(40);
    // Loading the session replaces the program while the question is open, and with it the mapping
    // that was selected when the export began. The eight notes show that the export looks the key
    // up again afterwards.
    const SlowFileChooser chooser(panel.product.folder / "Deep.mid",
                                  [&] { panel.instrument->setParameterState(session); });
    controller()->exportSelectedKeyAsMidi();
    EXPECT_EQ(NoteList(panel.product.pathOf("Deep.mid")).quarters.size(), 8);
}

// Keys are for the sheet as long as it is there.
TEST_F(OVProcessorControllerTest, IsDeafWhileASheetAsks) {
    setPhrase(40);
    clickKey(40);
    // Opens the sheet, tries Delete, which must not reach the table, and then closes the sheet
    // with the given key. The answer is whether a file has been written.
    const auto askAndPress = [this](platform::Key key, const char16_t* text) {
        perform("exportMidi");
        panel.desktop.pressKey(platform::Key::Delete);
        EXPECT_EQ(getKeys(), "40 Deep");
        panel.desktop.pressKey(key, text);
        panel.idle();
        EXPECT_FALSE(panel.editor.getRootView()->getSheetController());
        return platform::fileInfo(panel.product.folder / "Deep.mid").has_value();
    };
    panel.files.answer = {panel.product.folder / "Deep"};
    // Escape is tried first, while there is no file yet that could be mistaken for its result.
    EXPECT_FALSE(askAndPress(platform::Key::Escape, u"\x1B"));
    EXPECT_TRUE(askAndPress(platform::Key::Enter, u"\r"));
    panel.desktop.pressKey(platform::Key::Delete); // which the table has again
    EXPECT_EQ(getKeys(), "");
}

TEST_F(OVProcessorControllerTest, TellsWhenAnExportHasNoPlace) {
    setPhrase(40);
    clickKey(40);
    // The step reads the alert and presses OK from inside the export. If no alert came, the step
    // would be left over and the last expectation would fail.
    const auto expectAlert = [this](const char* path, const std::function<void()>& exportKey) {
        panel.files.answer = {path};
        panel.desktop.later([this, path] {
            ZKView* alert = ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()->getRootView();
            EXPECT_THAT(findText(alert), HasSubstr("No such file")) << path;
            pressButton(panel.desktop, "OK");
        });
        exportKey();
        EXPECT_FALSE(panel.desktop.hasStepsLeft()) << path;
    };
    expectAlert("/nowhere/Deep.mid", [this] { controller()->exportSelectedKeyAsMidi(); });
    expectAlert("/nowhere/Deep.wav", [this] { perform("exportSound"); });
    EXPECT_FALSE(controller()->isExportingSound());
}

TEST_F(OVProcessorControllerTest, LeavesTheSongItsKeysThatCouldNotBePressed) {
    setPhrase(40);
    // The instrument is offline when the pointer goes down, so the press does not sound the key.
    // Before the release the host plays the same key itself, and the release must not end that
    // note.
    panel.instrument->setOffline(true);
    panel.desktop.later([this] {
        panel.play(512);
        panel.instrument->setOffline(false);
        panel.instrument.noteOn(40);
        panel.play(512);
        panel.desktop.release(placeOfKey(40, 0));
    });
    panel.desktop.press(placeOfKey(40, 0));
    panel.idle();
    panel.play(512);
    EXPECT_TRUE(panel.instrument->isKeyDown(40));
}

class SoundExportTest : public OVProcessorControllerTest {
protected:
    // Each test of this class begins with the export of key 40 already running. Those that need
    // other conditions stop it with Escape and start it anew.
    SoundExportTest() {
        setPhrase(40);
        clickKey(40);
        panel.files.answer = {panel.product.folder / "Deep"};
        perform("exportSound");
    }
    ZKSoundFile* openFile() { return ZKSoundFile::soundFileWithPath(panel.product.pathOf("Deep.wav")); }
    // Lets the timer that watches the export come due and the panel act upon it. Blocks played
    // without this do not bring the export to its end here.
    void passTime(double seconds) {
        panel.desktop.passTime(seconds);
        panel.idle();
    }
};

TEST_F(SoundExportTest, PlaysTheKeyIntoAFile) {
    EXPECT_TRUE(panel.find<ZKLabel>("Exporting ... please wait."));
    panel.keep("panel-export");
    std::vector<float> heard;
    // Ten rounds at most, so an export that never ends fails the assertion below instead of
    // hanging the test.
    for (int32_t round = 0; round < 10 && controller()->isExportingSound(); ++round) {
        const std::vector<float> sound = panel.play(40960);
        heard.insert(heard.end(), sound.begin(), sound.end());
        passTime(0.6);
    }
    ASSERT_FALSE(controller()->isExportingSound());
    EXPECT_FALSE(panel.find<ZKLabel>("Exporting ... please wait."));
    ZKSoundFile* file = openFile();
    ASSERT_TRUE(file);
    // Eight beats at 120 a minute take half a second each, four seconds together.
    EXPECT_EQ(file->getSampleCount(), 4 * SampleRecordings::sampleRate); // eight beats
    EXPECT_EQ(file->getChannelCount(), 2);
    std::vector<float> written(static_cast<size_t>(file->getSampleCount()));
    file->getSamplesOfChannelForRange(written.data(), 0, 0, file->getSampleCount());
    const std::vector<int32_t> beats = SampleBeats::findOnsets(written); // which are louder than what is heard
    // What was heard goes on beyond the phrase and is cut to the length of the file. Each onset
    // may lie less than 10 samples from the one in the file.
    EXPECT_THAT(
        SampleBeats::findOnsets({heard.begin(), heard.begin() + file->getSampleCount()}),
        Pointwise(Truly([](const auto& pair) { return std::abs(std::get<0>(pair) - std::get<1>(pair)) < 10; }), beats));
    EXPECT_EQ(beats.size(), 8);
    panel.play(4096);
    EXPECT_FALSE(panel.instrument->isAnyKeyDown());
}

TEST_F(SoundExportTest, LeavesTheSongTheKeyThatItPlaysMeanwhile) {
    const ZKRef<ZKAudioTimeStamp> songStart = ZKNew<ZKAudioTimeStamp>();
    songStart->setBeat(0);
    panel.instrument->setTimeStamp(songStart);
    panel.instrument.setTempo(120);
    panel.instrument->getTimeEnvironment()->setPlaying(true);
    // The song holds the very key that is being exported. The file must still have all eight
    // beats, and at its end the export may let go only of its own note.
    panel.instrument.noteOn(40);
    for (int32_t round = 0; round < 10 && controller()->isExportingSound(); ++round) {
        panel.play(40960);
        passTime(0.6);
    }
    ASSERT_TRUE(openFile());
    std::vector<float> written(static_cast<size_t>(openFile()->getSampleCount()));
    openFile()->getSamplesOfChannelForRange(written.data(), 0, 0, openFile()->getSampleCount());
    EXPECT_EQ(SampleBeats::findOnsets(written).size(), 8);
    panel.play(4096);
    EXPECT_TRUE(panel.instrument->isKeyDown(40));
    EXPECT_TRUE(controller()->getProgram()->getKeyMapping(40)->getPlayTime());
    panel.instrument->setTimeStamp(nullptr);
}

// What is heard is limited, too.
TEST_F(SoundExportTest, DoesNotClipALoudKey) {
    // Changed after the export has begun but before the first block is played, so the whole file
    // is loud.
    controller()->getProgram()->getKeyMapping(40)->setGain(2);
    // Twice two seconds are the full length of the phrase.
    panel.play(2 * SampleRecordings::sampleRate);
    panel.play(2 * SampleRecordings::sampleRate);
    passTime(0.6);
    ASSERT_TRUE(openFile());
    std::vector<float> written(static_cast<size_t>(openFile()->getSampleCount()));
    openFile()->getSamplesOfChannelForRange(written.data(), 0, 0, openFile()->getSampleCount());
    const float peak = std::ranges::max(written, {}, [](float sample) { return std::abs(sample); });
    // The maximum is searched by absolute value but is returned with its sign, hence the second
    // abs. Lying above the knee shows that the limiter had work to do; lying below 0.9999 shows
    // that nothing was cut off.
    EXPECT_GT(std::abs(peak), OVInstrument::kneeLevel);
    EXPECT_LT(std::abs(peak), 0.9999f);
}

TEST_F(SoundExportTest, EndsWhenTheHostPlaysNothing) {
    panel.desktop.later([] {}); // what the host does before the timer is due
    // No block is played after the start. When the timer comes due, the export gives up and says
    // so in an alert, which this step answers.
    panel.desktop.later([this] { pressButton(panel.desktop, "OK"); });
    passTime(0.6);
    EXPECT_FALSE(controller()->isExportingSound());
    EXPECT_FALSE(panel.desktop.hasStepsLeft());
}

TEST_F(SoundExportTest, EndsWhileTheHostRendersAFile) {
    // Ends the export from the constructor, so that the next one starts with the instrument
    // offline.
    panel.desktop.pressKey(platform::Key::Escape, u"\x1B");
    panel.instrument->setOffline(true);
    panel.files.answer = {panel.product.folder / "Deep"};
    perform("exportSound");
    panel.instrument.noteOn(40); // the song
    panel.play(4096);
    panel.desktop.later([] {}); // what the host does before the timer is due
    panel.desktop.later([this] { pressButton(panel.desktop, "OK"); });
    passTime(0.6);
    EXPECT_FALSE(controller()->isExportingSound());
    // Giving up the export must not lift the key that the song holds.
    EXPECT_TRUE(panel.instrument->isKeyDown(40));
}

TEST_F(SoundExportTest, EndsWithEscape) {
    panel.play(4096);
    passTime(0.6);
    EXPECT_FALSE(platform::fileInfo(panel.product.folder / "Deep.wav")) << "which a crash would leave";
    panel.desktop.pressKey(platform::Key::Escape, u"\x1B");
    EXPECT_FALSE(controller()->isExportingSound());
    EXPECT_FALSE(platform::fileInfo(panel.product.folder / "Deep.wav"));
}

TEST_F(SoundExportTest, LeavesTheFormerSoundWhenItIsStopped) {
    panel.desktop.pressKey(platform::Key::Escape, u"\x1B");
    // The recording exists before the second export starts. It has to keep its content when that
    // one is stopped halfway.
    panel.files.answer = {panel.product.folder.write("Deep.wav", "former")}; // he has been asked about it
    perform("exportSound");
    ASSERT_TRUE(controller()->isExportingSound());
    panel.play(4096);
    panel.desktop.pressKey(platform::Key::Escape, u"\x1B");
    EXPECT_EQ(panel.product.folder.read("Deep.wav"), "former");
}

TEST_F(SoundExportTest, ReplacesNoSoundThatASongPlays) {
    panel.desktop.pressKey(platform::Key::Escape, u"\x1B");
    const std::string recording = panel.product.folder.write("Deep.wav", "a recording");
    const std::string notes = panel.product.folder.write("Deep.wav.sxd", "and its notes");
    const auto startExport = [&] {
        panel.files.answer = {recording}; // he has been asked about it
        perform("exportSound");
    };
    // Ten blocks of half a second, one second more than the phrase needs. The timer has not run
    // yet, so the export still has to be completed.
    const auto playAll = [this] {
        for (int32_t beat = 0; beat < 10; ++beat)
            panel.play(SampleRecordings::sampleRate / 2);
    };
    {
        // The file counts as opened by a song until the end of this block. The export is refused
        // at the start, before anything is played.
        const OpenedElsewhere song(recording);
        EXPECT_THAT(answerAlert(panel.desktop, "OK", startExport), HasSubstr("Deep.wav cannot be replaced"));
        EXPECT_FALSE(controller()->isExportingSound());
    }
    // This time the file is free at the start and is opened only after all has been played. It has
    // to be checked again just before it is replaced, and recording and notes both stay.
    startExport();
    playAll();
    {
        const OpenedElsewhere song(recording);
        panel.desktop.later([] {}); // what the host does before the timer is due
        EXPECT_THAT(answerAlert(panel.desktop, "OK", [this] { passTime(0.6); }),
                    HasSubstr("Deep.wav cannot be replaced"));
    }
    EXPECT_EQ(panel.product.folder.read("Deep.wav"), "a recording");
    EXPECT_TRUE(platform::fileInfo(notes));

    // With nobody holding the file the export goes through. The notes beside it describe the
    // former recording and are removed with it.
    startExport();
    playAll();
    passTime(0.6);
    EXPECT_TRUE(openFile());
    EXPECT_FALSE(platform::fileInfo(notes)) << "which are not those of the new sound";
}

TEST_F(SoundExportTest, EndsWhenThePanelIsClosed) {
    panel.play(4096);
    // Closing stops the export as Escape does: no file is left, and the key is let go once the
    // rest has been rendered.
    panel.close();
    EXPECT_FALSE(platform::fileInfo(panel.product.folder / "Deep.wav"));
    panel.instrument.playLeft(4096);
    EXPECT_FALSE(panel.instrument->isAnyKeyDown());
}

} // namespace
