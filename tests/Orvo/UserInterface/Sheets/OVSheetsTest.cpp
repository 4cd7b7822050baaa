/*
 * Drives the sheets of the panel (setup, agreement, MIDI export and info) as a user would, and
 * checks what the registry, the preferences and the instrument hold afterwards. Soundbanks are
 * written to a folder of the test, and file choosers and alerts get answers that were laid out
 * beforehand. Whatever opens a loop of its own, such as a drag, a menu or a question, must have
 * its next steps queued on the desktop before the click that starts it. The registry, the
 * preferences and the pool of source waves are shared by the process, so the fixture empties the
 * first two, and some tests reset entries of the pool to act as a fresh launch.
 */
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Orvo/Engine/OVSoundbankWriter.h"
#include "Orvo/UserInterface/Application/OVWindowServices.h"
#include "Orvo/UserInterface/Browser/OVBrowser.h"
#include "Orvo/UserInterface/Sheets/OVAgreementController.h"
#include "Orvo/UserInterface/Sheets/OVExportMidiSettings.h"
#include "Orvo/UserInterface/Sheets/OVExportMidiSheet.h"
#include "Orvo/UserInterface/Sheets/OVInfoPanelController.h"
#include "Orvo/UserInterface/Sheets/OVSetupController.h"
#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Controls/ZKComboBox.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Text/ZKTextView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "tests/Orvo/UserInterface/SamplePanel.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// One phrase, which all soundbanks hold: it is analysed once.
struct SamplePhrases : SampleRecordings {
    // Tests look this file up as "/Rise.wav" in the finished soundbanks, so its name must stay the
    // same.
    SamplePhrases() { write("Rise.wav", {57, 60, 62}); }
    static const SamplePhrases& get() {
        static const SamplePhrases phrases;
        return phrases;
    }
};

// The agreement sheet is expected to show this text unchanged, empty lines included. Inside
// writeSoundbank() a parameter of the same name hides it.
constexpr const char* agreement = R"(Bowed Cellos Rustic: terms of use

The recordings in this soundbank were made for musicians. When you accept these terms you may use them in your own music, on stage, on records, in film, in games and in broadcasts, without further payment and without naming the players, for as long as you like.

You may not pass the soundbank on, sell or rent it, or publish its phrases on their own or as part of another sound library, whether they have been changed or not.

You may install the soundbank on every computer that you work on yourself. A studio needs one licence for each person who works with it at a time.

The players keep their rights in their performances. If you change a phrase so far that it no longer sounds like the player, please do not name them.

The soundbank is delivered as it is.)";

// Starts each test with a panel, no soundbanks and empty preferences. The folder is declared
// before the panel and so outlives it. The services are declared after the panel and would be
// destroyed first, which is why the destructor closes the panel itself.
class OVSheetsTest : public Test {
protected:
    OVSheetsTest() {
        SXModelServices::install(&services);
        // The panel is a member and was built before this body runs; its constructor has
        // registered Beats and Melodies.
        registry()->getSoundbanks()->removeAllObjects();
        ZKPreferences::getDefaultPreferences()->getSettings()->removeAllObjects();
    }
    ~OVSheetsTest() override {
        // The panel goes while the services are still installed, and the preferences are emptied
        // after it, so that nothing written on closing stays for the next test.
        panel.close();
        ZKPreferences::getDefaultPreferences()->getSettings()->removeAllObjects(); // also the color
        SXModelServices::install(nullptr);
    }

    // -- Soundbanks

    std::string writeSoundbank(const std::string& name, const char* agreement = nullptr) {
        // "Free" becomes Free.vaspen with the identifier "org.Free". A copy or a renamed file
        // keeps that identifier, on which several tests rely. Without an agreement the soundbank
        // is added at once, with one the agreement sheet comes first.
        const std::string path = folder / (name + ".vaspen");
        OVSoundbankWriter(ZKString::createWithUTF8String("org." + name), ZKString::createWithUTF8String(name),
                          agreement ? ZKString::createWithUTF8String(agreement) : nullptr)
            .write(SamplePhrases::get().pathOf(), pathOf(path));
        return path;
    }
    static OVSoundbankRegistry* registry() { return OVSoundbankRegistry::getSharedRegistry(); }
    // The names stand in the order of the list, each with a space behind it, and a "?" marks a
    // soundbank whose archive does not open: "Here.vaspen ?Moved.vaspen ". Asking for the names
    // therefore opens the archives.
    static std::string getNames(ZKList* soundbanks) {
        std::string names;
        for (OVSoundbank* soundbank : ZKEach<OVSoundbank>(soundbanks))
            names += std::string(soundbank->openFileArchive() ? "" : "?") +
                     soundbank->getSourceFilePosixPath()->getLastPathComponent()->getUTF8String() + " ";
        return names;
    }
    std::string getNames() { return getNames(registry()->getSoundbanks()); }
    /// As the preferences have them.
    static std::string readNames() {
        // Reads the stored list and not the registry, so that a test can tell the two apart. The
        // result is empty as long as nothing has been stored.
        std::string names;
        auto* entries =
            ZKCast<ZKList>(ZKPreferences::getDefaultPreferences()->getObjectForKey("registeredSoundbanks"_zk));
        for (ZKDictionary* entry : ZKEach<ZKDictionary>(entries))
            names += textOf(entry->getObjectForKey<ZKString>("path"_zk)->getLastPathComponent()) + " ";
        return names;
    }
    // Needs a sheet with a table, as find() starts at the sheet's view without asking whether
    // there is one.
    std::string getSelectedNames() { return getNames(find<ZKTableView>()->getSelectedObjects()); }

    // -- On the screen

    ZKViewController* getSheet() { return panel.editor.getRootView()->getSheetController(); }
    // Leaves a sheet alone that is already open, so a test may call this merely to be sure of the
    // setup sheet.
    void showSetup() {
        if (!getSheet())
            panel.click(panel.find("Setup"));
        panel.idle();
    }
    // The title is looked up from the root view of the panel, so this reaches buttons of the panel
    // as well as those of a sheet.
    void press(const char* title) {
        panel.click(panel.find(title));
        panel.idle();
    }
    void add(std::vector<std::string> files) {
        // The answer has to be there before the click, because the chooser asks for it while "Add"
        // is being handled.
        panel.files.answer = std::move(files);
        press("Add");
    }
    template <class T>
    T* find() {
        return SamplePanel::findView<T>(getSheet()->getView());
    }
    void clickRow(int32_t row, int clickCount = 1) {
        panel.desktop.click(placeOfRow(row), platform::PointerButton::Left, clickCount);
        panel.idle();
    }
    // A row at y = 40 with a height of 20 is hit at y = 50 of the table. The result is a place on
    // the screen, valid until the table scrolls or the window moves.
    platform::PixelPoint placeOfRow(int32_t row) {
        const ZKRect rect = find<ZKTableView>()->getRectOfRow(row);
        return SamplePanel::placeOf(find<ZKTableView>(), 60, rect.y + rect.height / 2);
    }
    /// Sideways at first, and then above the middle of the other one.
    void dragRow(int32_t row, int32_t otherRow) {
        // Both places are worked out before anything moves. Seven pixels above the middle lies in
        // the upper part of the other row, so the dragged row lands in front of it: dragRow(2, 0)
        // turns B, a, c into c, B, a.
        const platform::PixelPoint from = placeOfRow(row);
        const platform::PixelPoint to{from.x, placeOfRow(otherRow).y - 7};
        for (const int distance : {3, 5, 7})
            panel.desktop.later([=, this] { panel.desktop.movePointer({from.x + distance, from.y}); });
        for (int step = 0; step < 3; ++step)
            panel.desktop.later([=, this] { panel.desktop.movePointer(to); });
        panel.desktop.later([=, this] { panel.desktop.release(to); });
        // The moves and the release are queued by now. They can run while this press is still
        // being handled, which a drag with its own event loop needs.
        panel.desktop.press(from);
        panel.idle();
    }
    void chooseFromContextMenu(int32_t item) {
        platform::MemoryWindowSystem& desktop = panel.desktop;
        // The menu is the window that was opened last. The height is divided for four items: with
        // 80 pixels, items 0 to 3 are hit at 10, 30, 50 and 70. Another number of items needs
        // another divisor.
        desktop.later([&desktop, item] {
            const platform::PixelRect menu = desktop.visibleWindows().back()->frame();
            desktop.movePointer({menu.x + 20, menu.y + menu.height * (2 * item + 1) / 8});
        });
        // The picture is taken before the press, since the menu may be gone after it.
        desktop.later([&desktop] {
            keepPicture(desktop.visibleWindows().back()->picture(), "sheet-setup-menu");
            desktop.press(desktop.pointerPosition());
        });
        desktop.later([&desktop] { desktop.release(desktop.pointerPosition()); });
        // This opens the menu on the second row, whichever item is wanted; the steps above then
        // run from the queue.
        desktop.press(placeOfRow(1), platform::PointerButton::Right);
        panel.idle();
    }
    /// The next questions get these answers, whenever they come.
    void answerLater(std::vector<const char*> buttons) {
        // Tries again later while no window is open or while the first one is still the alert
        // answered last. A new alert has its text noted and its button pressed, and the remaining
        // answers are queued for the alerts after it: {"OK", "Cancel"} goes on as {"Cancel"}. The
        // list must not be empty, as its front is taken.
        panel.desktop.later([=, this] {
            auto* alert = ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>();
            if (!alert || alert == answeredAlert)
                return answerLater(buttons);
            answeredAlert = alert;
            // The text is read before the button is pressed, as the alert is closed by that.
            questions.push_back(textOf(SamplePanel::findView<ZKTextView>(alert->getRootView())->getString()));
            if (closesPanelBeforeAnswer)
                panel.close();
            pressButton(panel.desktop, buttons.front());
            if (buttons.size() > 1)
                answerLater({buttons.begin() + 1, buttons.end()});
        });
    }

    TestFolder folder;
    SamplePanel panel;
    OVWindowServices services;
    std::vector<std::string> questions;
    // Makes answerLater() close the panel while the alert is still open, just before its button is
    // pressed.
    bool closesPanelBeforeAnswer = false;
    // Holding the alert keeps its address from being used again, so a later alert cannot be
    // mistaken for this one when the pointers are compared.
    ZKRef<ZKWindow> answeredAlert;
};

TEST_F(OVSheetsTest, AddsSoundbanksWhenTheirAgreementsAreAccepted) {
    const std::string free = writeSoundbank("Free");
    const std::vector<std::string> bound = {writeSoundbank("First", agreement), writeSoundbank("Second", "Be quiet."),
                                            writeSoundbank("Third", "Be quick.")};
    folder.write("Broken.vaspen", "no archive");
    // The copy carries the identifier "org.First" under another file name.
    std::filesystem::copy(bound[0], folder / "Copy.vaspen");
    showSetup();
    answerLater({"OK", "OK"});
    // One choice with every case in it: Free is added at once, Broken and Copy lead to a question,
    // and the three others wait for their agreements. Copy counts as registered although First has
    // not been accepted yet.
    add({free, folder / "Broken.vaspen", bound[0], bound[1], folder / "Copy.vaspen", bound[2]});
    EXPECT_THAT(questions, ElementsAre("The soundbank '" + folder / "Broken.vaspen" + "' is not loadable !",
                                       "The soundbank '" + folder / "Copy.vaspen" + "' is already registered !"));
    EXPECT_EQ(getNames(), "Free.vaspen ");

    ASSERT_TRUE(ZKCast<OVAgreementController>(getSheet()));
    panel.keep("sheet-agreement");
    EXPECT_EQ(textOf(find<ZKTextView>()->getString()), agreement);
    press("Accept");
    EXPECT_EQ(textOf(find<ZKTextView>()->getString()), "Be quiet.");
    // A refusal leaves out this soundbank alone and goes on to the next agreement.
    press("Don't accept");
    EXPECT_EQ(textOf(find<ZKTextView>()->getString()), "Be quick.");
    press("Accept");
    ASSERT_TRUE(ZKCast<OVSetupController>(getSheet()));
    // Those just accepted are selected, but not Free, which was added without an agreement.
    EXPECT_EQ(getSelectedNames(), "First.vaspen Third.vaspen ");
    EXPECT_EQ(readNames(), "Free.vaspen First.vaspen Third.vaspen ");
    EXPECT_EQ(panel.controller->getSoundbanks()->getCount(), 3);

    answerLater({"OK"});
    add({free});
    // Two questions came from the first choice, and adding Free again brings the third.
    EXPECT_EQ(questions.size(), 3u);
    // Second was refused before, and that is not remembered: its agreement is shown again. Refused
    // as the only one, it leaves no sheet open and the stored list as it was.
    add({bound[1]});
    press("Don't accept");
    EXPECT_EQ(getSheet(), nullptr);
    EXPECT_EQ(readNames(), "Free.vaspen First.vaspen Third.vaspen ");
}

TEST_F(OVSheetsTest, KeepsSoundbanksInTheUsersOrder) {
    showSetup();
    add({writeSoundbank("c"), writeSoundbank("B"), writeSoundbank("a")});
    // New soundbanks keep the order in which the files were chosen, and all of them are selected.
    EXPECT_EQ(getSelectedNames(), "c.vaspen B.vaspen a.vaspen ");
    chooseFromContextMenu(3);
    EXPECT_EQ(readNames(), "B.vaspen a.vaspen c.vaspen ");

    press("OK");
    showSetup();
    // A reopened sheet selects its first row, whatever was selected when it was left.
    EXPECT_EQ(getSelectedNames(), "B.vaspen ");
    dragRow(2, 0);
    EXPECT_EQ(readNames(), "c.vaspen B.vaspen a.vaspen ");

    press("OK");
    showSetup();
    EXPECT_EQ(getSelectedNames(), "c.vaspen ");
    // Row 1 is B. The cancelled question must leave it in the list, and the same steps with
    // "Delete" take it out.
    clickRow(1);
    answerLater({"Cancel"});
    press("Delete");
    EXPECT_EQ(readNames(), "c.vaspen B.vaspen a.vaspen ");
    press("OK");
    showSetup();
    clickRow(1);
    answerLater({"Delete"});
    press("Delete");
    EXPECT_EQ(readNames(), "c.vaspen a.vaspen ");
}

TEST_F(OVSheetsTest, KeepsSoundbanksThatAnotherProgramHasAddedWhenAFileIsRefused) {
    showSetup();
    add({writeSoundbank("Free")});
    // The registry is now empty while the preferences still name Free. If refusing a file stored
    // the registry's list, Free would be lost.
    registry()->getSoundbanks()->removeAllObjects(); // as in a program that was started before
    folder.write("Broken.vaspen", "no archive");
    answerLater({"OK"});
    add({folder / "Broken.vaspen"});
    EXPECT_EQ(readNames(), "Free.vaspen ");
}

TEST_F(OVSheetsTest, AddsNoSoundbankThatAnotherProgramHasAdded) {
    showSetup();
    const std::string path = writeSoundbank("Free");
    add({path});
    registry()->getSoundbanks()->removeAllObjects(); // as in a program that was started before
    answerLater({"OK"});
    // The registry knows nothing of this path, so the refusal has to come from the preferences.
    // Afterwards the soundbank is also in the registry, and in both lists once.
    add({path});
    EXPECT_THAT(questions, ElementsAre("The soundbank '" + path + "' is already registered !"));
    EXPECT_EQ(readNames(), "Free.vaspen ");
    EXPECT_EQ(getNames(), "Free.vaspen ");
}

TEST_F(OVSheetsTest, AddsNoSoundbankWhoseAgreementAnotherProgramHasAccepted) {
    showSetup();
    const std::string path = writeSoundbank("Bound", "Be quiet.");
    add({path});
    ASSERT_TRUE(ZKCast<OVAgreementController>(getSheet()));
    // A second preferences object saves an entry for the same path while the agreement is still on
    // the screen. Accepting must notice that entry, or the soundbank would be listed twice.
    const ZKRef<ZKPreferences> otherHost = ZKNew<ZKPreferences>(); // where it is accepted first
    const ZKRef<ZKList> entries = ZKNew<ZKList>();
    entries->addObject(ZKDictionary::createWithObjectsAndKeys(pathOf(path)->getPosixPath(), "path"_zk));
    otherHost->setObjectForKey(entries, "registeredSoundbanks"_zk);
    ASSERT_TRUE(otherHost->save());
    press("Accept");
    EXPECT_EQ(readNames(), "Bound.vaspen ");
    EXPECT_EQ(getNames(), "Bound.vaspen ");
}

TEST_F(OVSheetsTest, TakesSoundbanksFromOtherPrograms) {
    showSetup();
    // No paths stand for a drag of plain text, which the list refuses; files are offered as a
    // copy. The return value is the operation that the source of the drag is told.
    const auto drop = [&](const std::vector<std::string>& paths) {
        const auto data = std::make_shared<platform::TransferData>();
        paths.empty() ? data->setText("a text") : data->setFiles(paths);
        return panel.desktop.dropFromOutside(SamplePanel::placeOf(find<ZKScrollView>(), 100, 200), data);
    };
    EXPECT_EQ(drop({}), platform::NoDragOperation);
    EXPECT_EQ(drop({writeSoundbank("First"), writeSoundbank("Second")}), platform::CopyDragOperation);
    EXPECT_EQ(readNames(), ""); // not while the other program waits
    // The drop has merely been noted so far, and the files are added at this idle.
    panel.idle();
    EXPECT_EQ(readNames(), "First.vaspen Second.vaspen ");
}

TEST_F(OVSheetsTest, FindsSoundbanksThatHaveMoved) {
    showSetup();
    add({writeSoundbank("Here"), writeSoundbank("Moved"), writeSoundbank("Lost"), writeSoundbank("R\u00EAve"),
         writeSoundbank("T\u00F4t")});
    press("OK");
    // Key 40 plays a phrase of Moved (index 1) and key 50 one of Lost (index 2). The session is
    // saved while both are in place, so it refers to them by their old places.
    for (const auto& [key, index] : {std::pair{40, 1}, {50, 2}}) {
        ZKFileArchive* archive = registry()->getSoundbanks()->getObjectAtIndex<OVSoundbank>(index)->openFileArchive();
        panel.instrument.getProgram()->setPhraseForKey(
            OVNewPhraseWithFilePath(archive->getFilePathForPosixPath("/Rise.wav"_zk)), key);
    }
    const ZKRef<ZKData> session = panel.instrument->getParameterState();
    std::filesystem::create_directories(folder / "New");
    std::filesystem::rename(folder / "Moved.vaspen", folder / "New/Moved.vaspen");
    std::filesystem::rename(folder / "Lost.vaspen", folder / "New/Other.vaspen");
    std::filesystem::rename(folder / "R\u00EAve.vaspen", folder / "New/Re\u0302ve.vaspen");
    std::filesystem::rename(folder / "T\u00F4t.vaspen", folder / "New/T\u00F4t.vaspen");
    // Its name only looks alike.
    std::filesystem::copy(folder / "New/Moved.vaspen", folder / "New/To\u0302t.vaspen");
    registry()->setUpSoundbanks(); // as the next launch does
    EXPECT_EQ(getNames(), "Here.vaspen ?Moved.vaspen ?Lost.vaspen ?R\u00EAve.vaspen ?T\u00F4t.vaspen ");
    // The pool is shared by the process and has seen these archives opened. An archive without a
    // file takes their place, so that the restored session really lacks its sounds.
    const ZKRef<ZKFileArchive> nothing = ZKNew<ZKFileArchive>();
    for (const char* identifier : {"org.Moved", "org.Lost"})
        SXSourceWavePool::getSharedPool()->resetArchiveEntry(nothing, ZKString::createWithCString(identifier));
    panel.instrument->setParameterState(session);
    panel.idle();
    panel.controller->selectKey(40);
    EXPECT_TRUE(panel.instrument.getKeyMapping(40)->hasMissingSounds());
    // A value of the user's, set while the sounds are missing; it must still be there once they
    // are found.
    panel.instrument.getKeyMapping(40)->setGain(0.5f);

    showSetup();
    panel.keep("sheet-setup-missing");
    EXPECT_TRUE(getSheet()->validateAction("performReassignSoundbanks"_zk));
    folder.write("New/Damaged.vaspen", "no archive");
    // The chosen file is damaged and brings a question, yet its folder is where the missing
    // soundbanks are looked for. Double-clicking row 1 starts this.
    panel.files.answer = {folder / "New/Damaged.vaspen"};
    answerLater({"OK"});
    clickRow(1, 2);
    EXPECT_THAT(questions, ElementsAre("The soundbank '" + folder / "New/Damaged.vaspen" + "' is not loadable !"));
    panel.idle(); // the panel hears of its new phrase
    EXPECT_EQ(getNames(), "Here.vaspen Moved.vaspen ?Lost.vaspen Re\u0302ve.vaspen T\u00F4t.vaspen ");
    EXPECT_EQ(textOf(registry()->getSoundbanks()->getObjectAtIndex<OVSoundbank>(1)->getSourceFilePosixPath()),
              folder / "New/Moved.vaspen");
    EXPECT_FALSE(panel.instrument.getKeyMapping(40)->hasMissingSounds());
    EXPECT_TRUE(panel.instrument.getKeyMapping(50)->hasMissingSounds());
    EXPECT_EQ(panel.instrument.getKeyMapping(40)->getGain(), 0.5f);
    // The controller must show the mapping that the instrument has now, and not one from before
    // the soundbanks were found.
    EXPECT_EQ(panel.controller->getSelectedKeyMapping(), panel.instrument.getKeyMapping(40));
    panel.instrument.noteOn(40);
    // Played for 20480 frames, the found phrase has to be heard and not just reported as present.
    EXPECT_GT(std::ranges::max(panel.play(20480)), 0.05f);
}

TEST_F(OVSheetsTest, TakesSoundbanksAnewThatWereMovedSinceTheyWereOpened) {
    std::filesystem::create_directories(folder / "New");
    showSetup();
    // The cast gives both elements one type, without which the list could not be deduced. The
    // first round runs without an agreement, the second with one.
    for (const char* terms : {static_cast<const char*>(nullptr), "Be quiet."}) {
        const std::string name = terms ? "Bound" : "Free";
        const std::string path = writeSoundbank(name, terms);
        const std::string newPath = folder / ("New/" + name + ".vaspen");
        const auto addAndAccept = [&](const std::string& file) {
            add({file});
            if (terms)
                press("Accept");
        };
        addAndAccept(path);
        std::filesystem::rename(path, newPath);
        // The identifier is already known, but its old file no longer opens. The new place must be
        // accepted without a question, as no answer is laid out here.
        addAndAccept(newPath);
    }
    // The registry keeps the old entries, marked "?", beside the new ones, whereas the controller
    // offers just those that open.
    EXPECT_EQ(getNames(), "?Free.vaspen Free.vaspen ?Bound.vaspen Bound.vaspen ");
    EXPECT_EQ(getNames(panel.controller->getSoundbanks()), "Free.vaspen Bound.vaspen ");
}

// Its phrases would be silent once their session is opened again.
TEST_F(OVSheetsTest, ListsASoundbankOnceThatIsBackAtItsFormerPlaceAfterItWasAddedElsewhere) {
    std::filesystem::create_directories(folder / "New");
    showSetup();
    const std::string path = writeSoundbank("Mine");
    const std::string newPath = folder / "New/Mine.vaspen";
    add({path});
    std::filesystem::rename(path, newPath);
    add({newPath});
    // Now both places hold a file with the identifier "org.Mine", and both are known from the
    // steps above. Setting up must keep one of them, and it is the place added last that counts.
    std::filesystem::copy_file(newPath, path);
    OVSoundbankRegistry* registry = OVSoundbankRegistry::getSharedRegistry();
    registry->setUpSoundbanks();
    ASSERT_EQ(registry->getSoundbanks()->getCount(), 1);
    EXPECT_EQ(registry->getSoundbanks()->getFirstObject<OVSoundbank>()->getSourceFilePosixPath()->getUTF8String(),
              newPath);
}

TEST_F(OVSheetsTest, FindsSoundbanksWhoseDiskComesLate) {
    showSetup();
    add({writeSoundbank("Late")});
    press("OK");
    ZKFileArchive* archive = registry()->getSoundbanks()->getFirstObject<OVSoundbank>()->openFileArchive();
    panel.instrument.getProgram()->setPhraseForKey(
        OVNewPhraseWithFilePath(archive->getFilePathForPosixPath("/Rise.wav"_zk)), 40);
    const ZKRef<ZKData> session = panel.instrument->getParameterState();
    enum Way { OpeningSetup, LeavingSetup, ChoosingProgram };
    // In each round the file vanishes, the instrument is restored without it, and the file comes
    // back. The three ways differ in when the sheet is open, or whether there is one; a failure
    // names the way as 0, 1 or 2.
    for (const Way way : {OpeningSetup, LeavingSetup, ChoosingProgram}) {
        SCOPED_TRACE(way);
        std::filesystem::rename(folder / "Late.vaspen", folder / "away");
        registry()->setUpSoundbanks(); // as the next launch does
        // Otherwise the pool could still supply the archive opened earlier, and nothing would be
        // missing.
        SXSourceWavePool::getSharedPool()->resetArchiveEntry(ZKNew<ZKFileArchive>(), "org.Late"_zk);
        panel.instrument->setParameterState(session);
        panel.controller->reloadSoundbanks();
        // Here the sheet is opened while the file is away, so it is leaving the sheet that has to
        // find the soundbank.
        if (way == LeavingSetup)
            showSetup();
        EXPECT_EQ(getNames(panel.controller->getSoundbanks()), "");
        EXPECT_TRUE(panel.instrument.getKeyMapping(40)->hasMissingSounds());

        std::filesystem::rename(folder / "away", folder / "Late.vaspen");
        if (way == ChoosingProgram) {
            // Building the menu of programs is enough to look for the soundbank again, without any
            // sheet.
            panel.find<ZKComboBox>()->createMenu();
            panel.idle();
        } else {
            // When leaving is tested the sheet is already open, and this call does no more than
            // idle.
            showSetup();
            press("OK");
        }
        EXPECT_EQ(getNames(panel.controller->getSoundbanks()), "Late.vaspen ");
        EXPECT_FALSE(panel.instrument.getKeyMapping(40)->hasMissingSounds());
    }
}

TEST_F(OVSheetsTest, RemembersWhatTheUserChooses) {
    // Sets the value and sends the action by hand in place of opening the menu; the idle lets the
    // panel take up the choice.
    const auto choose = [&](const char* key, int32_t index) {
        auto* popUp = ZKCast<ZKPopUpButton>(getSheet()->getValueForKey(ZKString::createWithCString(key)));
        popUp->setIntValue(index);
        popUp->sendAction();
        panel.idle();
    };
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    for (const char* color : {"blue", "pink"}) { // which nobody has drawn
        const ZKRef<ZKFileArchive> archive = ZKNew<ZKFileArchive>();
        const std::string path = folder / (std::string(color) + ".vaspen");
        archive->openForWriting(pathOf(path));
        // These archives hold nothing but an Info.plist that names a color, which is all that the
        // list of colors needs from them.
        archive->createFileData("/Info.plist"_zk, dataOf("{ color = " + std::string(color) + "; }"));
        archive->close();
        registry()->addSoundbank(OVSoundbank::createSoundbankWithPath(pathOf(path)));
    }
    showSetup();
    panel.keep("sheet-setup");
    auto* colors = ZKCast<ZKPopUpButton>(getSheet()->getValueForKey("colorPopUpButton"_zk));
    // Green and blue are offered; pink is not, although a soundbank names it.
    EXPECT_EQ(colors->getNumberOfItems(), 2);
    EXPECT_EQ(textOf(colors->getTitle()), "green");
    choose("colorPopUpButton", colors->getMenu()->getIndexOfItem(colors->getMenu()->getItemWithTitle("blue"_zk)));
    EXPECT_EQ(textOf(ZKAppearance::getCurrentAppearance()->getIdentifier()), "com.kestrelhorn.vaspen.blue");
    EXPECT_EQ(textOf(ZKCast<ZKString>(preferences->getObjectForKey("OVDefaultColorName"_zk))), "blue");
    panel.keep("sheet-setup-blue");
    press("Autosync Tempo to Host");
    // One press switches it off, so a new program starts with autosync.
    EXPECT_FALSE(panel.instrument.getProgram()->isAutosyncTempo());
    choose("displayModePopUpButton", OVBrowser::Waveforms);
    EXPECT_EQ(panel.controller->getBrowser()->getDisplayMode(), OVBrowser::Waveforms);
    EXPECT_EQ(preferences->getIntForKey("OVDefaultBrowserDisplayMode"_zk), 1);
}

TEST_F(OVSheetsTest, GoesBackToTheHostsTempoWithAutosync) {
    const auto getTempo = [&] {
        // A buffer has to be played before the tempo is read, since the host's tempo reaches the
        // instrument with the sound.
        panel.play();
        return panel.instrument->getHostTempo();
    };
    panel.instrument.setTempo(100);
    EXPECT_EQ(getTempo(), 100);
    showSetup();
    press("Autosync Tempo to Host");
    // Without autosync the 102 set here holds, although the host still runs at 100. The next press
    // brings back 100.
    panel.instrument->setHostTempo(102);
    EXPECT_EQ(getTempo(), 102);
    press("Autosync Tempo to Host");
    EXPECT_EQ(getTempo(), 100);
    // The host still says 100, as before. With no change on its side the 90 stays, even with
    // autosync on.
    panel.instrument->setHostTempo(90);
    EXPECT_EQ(getTempo(), 90) << "until the host changes its own";
}

TEST_F(OVSheetsTest, WritesMidiAsTheUserLikesIt) {
    // Each call makes a new sheet with the settings that the controller has at that moment.
    const auto open = [&] {
        OVExportMidiSheet* sheet = OVExportMidiSheet::createSheet();
        sheet->setProcessorController(panel.controller);
        sheet->setSettings(panel.controller->getMidiExportSettings());
        panel.editor.getRootView()->beginSheet(sheet);
        panel.idle();
    };
    open();
    panel.keep("sheet-midi");
    EXPECT_EQ(textOf(find<ZKTextField>()->getStringValue()), "2");
    press("Quantized Positions");
    press("Cancel");
    // Cancelling must not store anything, not even the switch that was pressed.
    EXPECT_EQ(ZKPreferences::getDefaultPreferences()->getObjectForKey("midiExportQuantized"_zk), nullptr);

    open();
    press("Pitch Bend");
    // The double click selects the "2", so that the typed digits replace it. The 99 is beyond what
    // is allowed and is stored as 24.
    panel.click(find<ZKTextField>(), 2);
    panel.desktop.type(u"99");
    press("Export");
    // A new object reads the settings back, so the checks see what was stored and not what the
    // sheet still holds.
    const ZKRef<OVExportMidiSettings> stored = ZKNew<OVExportMidiSettings>();
    stored->readFromPreferences();
    EXPECT_TRUE(stored->isQuantized());
    EXPECT_TRUE(stored->usesPitchBend());
    EXPECT_EQ(stored->getPitchBendRange(), 24);
}

TEST_F(OVSheetsTest, SaysWhichVersionItIs) {
    const ZKRef<ZKAudioPlugInDescription> description = ZKNew<ZKAudioPlugInDescription>();
    // The kind given here is what the label must show between the name and the version.
    description->setKind(ZKAudioPlugInBinary::RTAS);
    panel.instrument->setPlugInDescription(description);
    panel.controller->runInfoSheet();
    panel.idle();
    panel.keep("sheet-info");
    EXPECT_TRUE(findViewWithTitle<ZKLabel>(getSheet()->getView(), "VASPEN INSTRUMENTS RTAS 1.5.1.2"));
    press("OK");
    EXPECT_EQ(getSheet(), nullptr);
}

TEST_F(OVSheetsTest, AreLeftByReturnAndEscape) {
    const std::string path = writeSoundbank("Bound", "Be kind.");
    // Key and text are both sent, as a keyboard would do, and the idle gives the sheet time to
    // close before it is looked for.
    const auto isLeftBy = [&](platform::Key key, const char16_t* text) {
        panel.desktop.pressKey(key, text);
        panel.idle();
        return getSheet() == nullptr;
    };
    showSetup();
    EXPECT_TRUE(isLeftBy(platform::Key::Escape, u"\x1B"));
    panel.controller->runInfoSheet();
    EXPECT_TRUE(isLeftBy(platform::Key::Enter, u"\r"));
    panel.controller->showAgreementForSoundbank(OVSoundbank::createSoundbankWithPath(pathOf(path)));
    // Return must neither accept nor close an agreement. Escape closes it, and the soundbank stays
    // unregistered.
    EXPECT_FALSE(isLeftBy(platform::Key::Enter, u"\r")) << "who agrees says so";
    EXPECT_TRUE(isLeftBy(platform::Key::Escape, u"\x1B"));
    EXPECT_EQ(getNames(), "");
}

// Sheets and the panel hold each other while they are shown.
TEST_F(OVSheetsTest, GoWithThePanel) {
    const std::string path = writeSoundbank("Bound", "Be kind.");
    const std::function<void()> sheets[] = {
        [&] { showSetup(); },
        [&] { panel.controller->runInfoSheet(); },
        [&] { panel.controller->showAgreementForSoundbank(OVSoundbank::createSoundbankWithPath(pathOf(path))); },
    };
    for (const auto& show : sheets) {
        show();
        panel.idle();
        // The sheet has to be fetched before the panel closes, because it is found through the
        // editor's root view.
        const ZKRef<ZKViewController> sheet = getSheet();
        const ZKRef<OVProcessorController> controller = panel.controller;
        panel.close();
        panel.pool->drain();
        // The pool has let go of its references, so the one left is the local variable. A higher
        // count would mean that sheet and controller still hold each other.
        EXPECT_EQ(sheet->getRetainCount(), 1);
        EXPECT_EQ(controller->getRetainCount(), 1);
        // The next round needs an open panel again.
        panel.open();
    }
}

TEST_F(OVSheetsTest, GoWithAPanelThatIsClosedDuringAQuestion) {
    showSetup();
    const ZKRef<OVProcessorController> controller = panel.controller;
    closesPanelBeforeAnswer = true;
    answerLater({"OK"});
    // The question appears while "Add" is still being handled, and the panel is closed before its
    // answer. The code after the question and the idle that follows then run without a panel, and
    // nothing may hold on to the controller.
    add({folder.write("Broken.vaspen", "no archive")});
    EXPECT_EQ(questions.size(), 1u);
    panel.pool->drain();
    EXPECT_EQ(controller->getRetainCount(), 1);
}

} // namespace
