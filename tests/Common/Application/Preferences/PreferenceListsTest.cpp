/*
 * Drives single pages of the preferences through their actions and reads the outcome from their
 * tables and from the stored settings. Each test hands one controller to show(), which puts it in
 * a panel of its own; perform() then sends actions to that controller, and getRows() turns the
 * table into one line of text to compare. File choosers and modal windows are answered by what a
 * test has prepared beforehand, so the answer has to be in place before the action that asks for
 * it.
 */
#include "Common/Application/Preferences/SXDetectParametersPrefCtrl.h"
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Preferences/SXPreferences.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiDevicesPrefCtrl.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiPortPrefCtrl.h"
#include "ZKAudio/UserInterface/Mixer/ZKAudioMixerController.h"
#include "ZKAudio/UserInterface/ZKAudioPlugInPrefCtrl.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Preferences/ZKPreferencesPanel.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "tests/Common/Application/Application/SampleProgram.h"
#include "tests/ZKAudio/Midi/SampleMidiDevices.h"
#include "tests/ZKAudio/libraries/TestLibrary.h"
#include "tests/ZKUserInterface/FindView.h"
#include "tests/ZKUserInterface/Pictures.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// A page of the preferences in a panel of its own.
class PreferenceListsTest : public Test, protected SampleProgram {
protected:
    PreferenceListsTest() {
        // Plugged in before launch(), so that the port is there when the program starts. It is the
        // one input the port test can count.
        devices.plugInInput("Pads");
        launch();
        panel->setLabelWidth(170);
        panel->setPanelWidth(450);
    }
    // The body of the destructor runs before the members and the SampleProgram base are torn down,
    // so the panel closes while the program still exists.
    ~PreferenceListsTest() override { panel->closeAndDetach(); }

    /// Behind the panel.
    void openSong() {
        program->open({});
        program->runOnce(0);
    }
    void show(ZKPreferenceController* controller, const char* pictureName) {
        // The reference keeps the page for perform(), and it lets callers pass a controller they
        // have just made and do not hold themselves.
        page = controller;
        panel->addControllerToGroup("Page"_zk, controller);
        panel->showPanel();
        // Draws at once; the picture on the next line would otherwise be taken of a window that
        // may not be painted yet.
        panel->getWindow()->displayIfNeeded();
        keepPicture(getRootView()->getPlatformWindow()->picture(), pictureName);
    }
    ZKRootView* getRootView() { return panel->getWindow()->getRootView(); }
    ZKTableView* getTable() { return findView<ZKTableView>(getRootView()); }
    void perform(ZKString* actionName) { page->performAction(ZKAction::actionWithName(actionName)); }
    /// Titles, with a star where a row is marked.
    std::string getRows() {
        std::string rows;
        for (int32_t row = 0; row < getTable()->getNumberOfRows(); ++row) {
            rows += ZKBoolFromObject(getTable()->getValue(row, 0)) ? "*" : "";
            // Column 1 is meant by its position. Once the plug-in test has moved the makers to
            // that place, the same call returns makers instead of titles.
            rows += ZKCast<ZKString>(getTable()->getValue(row, 1))->getUTF8String() + "; ";
        }
        return rows;
    }

    SampleMidiDevices devices;
    ZKRef<ZKPreferencesPanel> panel = ZKNew<ZKPreferencesPanel>();
    ZKRef<ZKPreferenceController> page;
};

TEST_F(PreferenceListsTest, AnUnpluggedPortStaysChosen) {
    // Stored before the page exists, and naming a port that is not plugged in, as the fixture
    // provides just "Pads". Showing the page must not replace the choice.
    ZKPreferences::getDefaultPreferences()->setObjectForKey("Piano"_zk, "SXMidiClockMaster"_zk);
    const ZKRef<ZKMidiPortPrefCtrl> port = ZKNew<ZKMidiPortPrefCtrl>();
    port->setTitle("MIDI Clock In:"_zk);
    port->setKey("SXMidiClockMaster"_zk);
    port->showInputPorts();
    show(port, "preferences-midi-port");
    EXPECT_EQ(getSetting("SXMidiClockMaster"), "Piano");
    // Three results have to be told apart: an empty list for a chosen port that is absent, a list
    // with the one port "Pads" for "All", and a null pointer for "None".
    EXPECT_EQ(SXPreferences::getMidiInputPortsForKey("SXMidiClockMaster"_zk)->getCount(), 0);
    port->setValue("All"_zk);
    EXPECT_EQ(SXPreferences::getMidiInputPortsForKey("SXMidiClockMaster"_zk)->getCount(), 1);
    port->setValue("None"_zk);
    EXPECT_EQ(SXPreferences::getMidiInputPortsForKey("SXMidiClockMaster"_zk), nullptr);
}

TEST_F(PreferenceListsTest, KeepsMidiControllers) {
    const ZKRef<ZKMidiDevicesPrefCtrl> list = ZKNew<ZKMidiDevicesPrefCtrl>();
    list->addDeviceClass("ZKMidiControllerDevice"_zk, "Generic Controller"_zk);
    show(list, "preferences-midi-devices-empty");
    perform("ZKAdd"_zk);
    // The rows are compared after the queued notifications have been delivered, so that the table
    // has heard of the change. The same holds after each later change to this list.
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_EQ(getRows(), "Generic Controller 1; ");
    getTable()->selectRow(0);
    perform("ZKToggleMidiDeviceActiveAction"_zk);
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_EQ(getRows(), "*Generic Controller 1; ");

    const std::string file = folder / "Desk.xml";
    // The answer is the path for the file chooser that the next action brings up; it is set again
    // before the import.
    chooser.answer = {file};
    perform("ZKExportAction"_zk);
    perform("ZKRemove"_zk);
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_EQ(getRows(), "");
    chooser.answer = {file};
    perform("ZKImportAction"_zk);
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    // The controller was active when it was exported, yet it comes back without its star: an
    // imported device has to be switched on again.
    EXPECT_EQ(getRows(), "Generic Controller 1; ");
    getTable()->selectRow(0);
    perform("ZKEditAction"_zk);
    // Counted while the editing window is open. Removing the device has to take that window along,
    // hence one window fewer.
    const int32_t openWindows = ZKWindow::getOpenWindows()->getCount();
    perform("ZKRemove"_zk);
    EXPECT_EQ(ZKWindow::getOpenWindows()->getCount(), openWindows - 1) << "the window that sets the controller up";
}

TEST_F(PreferenceListsTest, FindsTheEffectsInTheUsersFolder) {
    setenv("VST_PATH", "", 1); // this machine may have effects
    // Puts a song window behind the panel, so that the check after closing the log can tell which
    // of the two becomes active.
    openSong();
    for (const std::string name : {"Gain", "Crashing"})
        std::filesystem::copy_file(findTestLibrary(name), folder / (name + ".so"));
    show(ZKNew<ZKAudioPlugInPrefCtrl>(), "preferences-plug-ins-before");
    EXPECT_EQ(getRows(), "*Reverb; ");
    auto* vstSwitch = findView<ZKSwitchButton>(getRootView());
    // Setting the value changes the button; sendAction() is what tells the page about it, as a
    // click would.
    vstSwitch->setIntValue(1);
    vstSwitch->sendAction();
    EXPECT_EQ(getRows(), "*Reverb; "); // there is nothing where one would look first
    chooser.answer = {folder.path()};
    perform("ZKSetFolderPrefCtrlAction"_zk);
    // Gain.so is listed as Half-Gain, so the title does not come from the file name. Crashing is
    // listed too, but without a star, because it could not be loaded.
    EXPECT_EQ(getRows(), "Crashing; *Half-Gain; *Reverb; ");
    EXPECT_EQ(getSetting("ZKAudioVSTPlugInFolderName"), folder.path());
    getTable()->selectRow(0);
    perform("ZKSelectAudioPlugInAction"_zk);
    panel->getWindow()->displayIfNeeded();
    keepPicture(getRootView()->getPlatformWindow()->picture(), "preferences-plug-ins");

    perform("ZKTogglePlugInActiveAction"_zk); // one that fails stays off
    getTable()->selectRow(1);
    perform("ZKTogglePlugInActiveAction"_zk);
    // Row 0 was off and stays off when toggled; row 1 was on and goes off. Both toggles have run
    // by the time the rows are compared.
    EXPECT_EQ(getRows(), "Crashing; Half-Gain; *Reverb; ");
    perform("ZKRescanAudioPlugInAction"_zk);
    // Scanning again switches Half-Gain back on, although it had been switched off by hand, and
    // leaves Crashing off.
    EXPECT_EQ(getRows(), "Crashing; *Half-Gain; *Reverb; ");
    ZKAudioMixerController* mixer = ZKAudioMixerController::getSharedController();
    mixer->showMixer();
    // The insert menu nests by kind and then by maker, so the maker's name is looked up one level
    // below "VST".
    ZKMenuItem* maker = mixer->getInsertMenu(ZKAudioStereo)->getItemWithTitle("VST"_zk);
    ASSERT_TRUE(maker);
    EXPECT_TRUE(maker->getSubmenu()->getItemWithTitle("Sample Makers"_zk));

    // Makers are sorted first where their column stands first.
    ZKTableColumn* makers = getTable()->getColumnAtIndex(2);
    makers->setSortOrderDirection(ZKSortDescending);
    makers->setIsSorting(true);
    // The makers are set to sort, but their column is still at position 2, so the order of the
    // titles stands.
    EXPECT_EQ(getRows(), "Crashing; *Half-Gain; *Reverb; ");
    getTable()->moveColumn(2, 1);
    // Now the makers lead, in descending order: U, T, S. Position 1 holds their column, which is
    // why getRows() gives makers here.
    EXPECT_EQ(getRows(), "Unkown; *Tarvinox Software GmbH; *Sample Makers; ");
    // Puts the columns back, so that row 0 is Crashing again and getRows() gives titles for the
    // rest of the test.
    getTable()->moveColumn(1, 2);
    makers->setIsSorting(false);

    // Makes the panel the active window before the log opens, since it is the one that must be
    // active again when the log closes.
    panel->getWindow()->makeKeyAndOrderFront();
    getTable()->selectRow(0);
    perform("ZKShowAudioPlugInLogAction"_zk);
    // The open windows are listed with the frontmost first, so the log that has just opened is the
    // first object.
    ZKWindow* log = ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>();
    EXPECT_EQ(log->getTitle()->getUTF8String(), "Log for Crashing");
    log->displayIfNeeded();
    keepPicture(log->getRootView()->getPlatformWindow()->picture(), "plug-in-log");
    log->close();
    EXPECT_TRUE(panel->getWindow()->isActive()) << "not the song";

    // Switching the format off takes both of its effects out of the list and leaves Reverb, which
    // does not depend on it.
    vstSwitch->setIntValue(0);
    vstSwitch->sendAction();
    EXPECT_EQ(getRows(), "*Reverb; ");
}

TEST_F(PreferenceListsTest, ChoosesHowNotesAreDetected) {
    // Registers the two sets, Melodic and Percussive, before the page is made; the rows below
    // depend on them.
    SXPreferences::getSharedPreferences()->registerDetectionDefaults();
    show(ZKNew<SXDetectParametersPrefCtrl>(), "preferences-detection");
    EXPECT_EQ(getRows(), "Melodic; Percussive; ");
    const float listWidth = getTable()->getEnclosingScrollView()->getBounds().width;
    EXPECT_NEAR(getTable()->getBounds().width, listWidth, 2) << "nothing is kept free for a scroller";
    getTable()->selectRow(1);
    perform("SXChooseDetectParameterAction"_zk);
    EXPECT_EQ(getRows(), "Melodic; *Percussive; ");

    const std::string file = folder / "Drums.xml";
    chooser.answer = {file};
    perform("ZKExportAction"_zk);
    perform("ZKRemove"_zk);
    EXPECT_EQ(getRows(), "Melodic; ");
    // The removed set was the chosen one. No other set takes its place, so the selection is null
    // until something is chosen or imported.
    EXPECT_EQ(SXPreferences::getSharedPreferences()->getSelectedDetectionParameterSet(), nullptr);
    chooser.answer = {file};
    perform("ZKImportAction"_zk);
    // Unlike an imported MIDI controller, an imported set is marked at once.
    EXPECT_EQ(getRows(), "Melodic; *Percussive; ");

    // A file with something else in it.
    ZKNew<ZKKeyValueArchiver>()->writeRootObjectToFile(
        ZKNew<ZKMidiDevice>(), ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(file)));
    chooser.answer = {file};
    // The file is a well-formed archive whose root is a MIDI device. The import must report that
    // in an alert and leave the list as it was; answerAlert() runs the action, presses the button
    // and returns the message.
    EXPECT_EQ(answerAlert(desktop, "OK", [&] { perform("ZKImportAction"_zk); }),
              "The file does not contain a detection parameter set.");
    EXPECT_EQ(getRows(), "Melodic; *Percussive; ");
}

TEST_F(PreferenceListsTest, EditsASetInAWindow) {
    openSong();
    SXPreferences::getSharedPreferences()->registerDetectionDefaults();
    show(ZKNew<SXDetectParametersPrefCtrl>(), "preferences-detection");
    // Queued first, because perform() does not return until the window is closed. Everything
    // inside runs while the window is open.
    desktop.later([&] {
        ZKWindow* window = ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>();
        window->displayIfNeeded();
        keepPicture(window->getRootView()->getPlatformWindow()->picture(), "detection-parameters");
        EXPECT_EQ(findViewWithTitle<ZKButton>(window->getRootView(), "Melodic")->getIntValue(), 1);
        EXPECT_GT(window->getFrameOrigin().x, 100) << "not in the corner";
        pressButton(desktop, "Percussive");
        pressButton(desktop, "OK");
    });
    perform("ZKAdd"_zk);
    EXPECT_TRUE(panel->getWindow()->isActive()) << "not the song";
    EXPECT_EQ(getRows(), "Melodic; Percussive; *New Parameter Set; ");
    // Percussive was pressed in the window and stands for mode 1; Melodic, which was on at first,
    // stands for 0, as the last test shows.
    EXPECT_EQ(SXPreferences::getSharedPreferences()->getSelectedDetectionParameterSet()->getNoteSeparationMode(), 1);

    const auto typeTitleAndConfirm = [&](const std::string& title) {
        // The title is captured by value: the queued function runs after typeTitleAndConfirm() has
        // returned, when a reference to its parameter would no longer be valid.
        desktop.later([this, title] {
            ZKRootView* rootView = ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()->getRootView();
            auto* field = findView<ZKTextField>(rootView);
            field->setStringValue(ZKString::createWithUTF8String(title));
            field->sendAction();
            pressButton(desktop, "OK");
        });
    };
    typeTitleAndConfirm("Choir");
    perform("ZKAdd"_zk);
    EXPECT_EQ(getRows(), "Melodic; Percussive; New Parameter Set; *Choir; ");
    // Rows count from 0, so 3 is Choir, the last of four. Editing renames it in place and adds no
    // row.
    getTable()->selectRow(3);
    typeTitleAndConfirm("Strings");
    perform("ZKEditAction"_zk);
    EXPECT_EQ(getRows(), "Melodic; Percussive; New Parameter Set; *Strings; ");
}

TEST_F(PreferenceListsTest, KeepsTheSetsThatAnotherProgramHasStored) {
    SXPreferences::getSharedPreferences()->registerDetectionDefaults();
    // Writes the two default sets to the store, because addElsewhere() reads its list from there
    // through another preferences object.
    ZKPreferences::getDefaultPreferences()->save();
    show(ZKNew<SXDetectParametersPrefCtrl>(), "preferences-detection");
    const auto addElsewhere = [](ZKString* title) {
        const ZKRef<ZKPreferences> other = ZKNew<ZKPreferences>();
        auto* stored = ZKCast<ZKList>(other->getObjectForKey("SXDetectSoundFileParameterSets"_zk));
        // Works on a copy, so that the list held by the other preferences object is replaced as a
        // whole and not altered in place.
        const ZKRef<ZKList> sets = ZKList::createWithList(stored);
        const ZKRef<SXDetectSoundfileParameters> set = ZKNew<SXDetectSoundfileParameters>();
        set->setTitle(title);
        // Inserting in front shifts the stored sets by one against the rows that the table still
        // shows. That makes a mix-up of row and stored index visible.
        sets->insertObjectAtIndex(set, 0);
        other->setObjectForKey(sets, "SXDetectSoundFileParameterSets"_zk);
        other->save();
    };
    addElsewhere("Choir"_zk);
    getTable()->selectRow(0);
    // Row 0 shows Melodic, while index 0 of the stored list is now Choir. Removing by index would
    // drop Choir; the expected rows show that Melodic went and that the foreign set was taken
    // over.
    perform("ZKRemove"_zk);
    EXPECT_EQ(getRows(), "Choir; Percussive; ");

    // Stores the list without Melodic before the other program adds to it again.
    ZKPreferences::getDefaultPreferences()->save();
    getTable()->selectRow(1);
    desktop.later([&] {
        // Brass arrives between opening the window and pressing OK, so Percussive moves from index
        // 1 to 2. The edit must still land on Percussive, and Brass must survive it.
        addElsewhere("Brass"_zk); // while the window is open
        pressButton(desktop, "Melodic");
        pressButton(desktop, "OK");
    });
    perform("ZKEditAction"_zk);
    EXPECT_EQ(getRows(), "Brass; Choir; *Percussive; ");
    EXPECT_EQ(SXPreferences::getSharedPreferences()->getSelectedDetectionParameterSet()->getNoteSeparationMode(), 0);
}

} // namespace
