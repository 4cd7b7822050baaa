/*
 * Drives the window that configures a MIDI controller device as a user would, with clicks, typed
 * text and menus on a simulated desktop, and compares the table's rows with text. The fixture
 * loads a device, lets it name the class of its window controller and opens that window on it.
 * What play sends is learned by the selected row, or performed if no row is selected and the
 * device is enabled. Changes go both ways: edits in cells reach the mappings, and learned events
 * and bank switches show up in the table. The last two tests cover small classes without a window.
 */
#include "ZKAudio/UserInterface/Midi/ZKMidiCtrlDevConfigCtrl.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiControllerBank.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiControllerMapping.h"
#include "ZKUserInterface/Actions/ZKActionPool.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "tests/ZKAudio/Midi/SampleMidiDevices.h"
#include "tests/ZKAudio/UserInterface/Mixer/SampleMixerWindow.h"
#include "tests/ZKUserInterface/Pictures.h"

#include <gtest/gtest.h>

namespace {

// As the application does, once.
void registerActions() {
    // The pool is shared by the tests of a process, so the group serves as a mark that the actions
    // are there already.
    ZKActionPool* pool = ZKActionPool::getSharedActionPool();
    if (pool->getGroupWithIdentifier("SampleMixer"_zk))
        return;
    // The keys decide which cells a chosen action fills: these have a channel and a range but no
    // index, so that cell stays blank. An action without info, such as Play, leaves them all
    // blank.
    const auto info = [](float minimum, float maximum) {
        ZKNumber* none = ZKNumber::createWithInt(0);
        return ZKDictionary::createWithObjectsAndKeys(none, "value"_zk, none, "channel"_zk,
                                                      ZKNumber::createWithFloat(minimum), "minValue"_zk,
                                                      ZKNumber::createWithFloat(maximum), "maxValue"_zk, nullptr);
    };
    pool->addGroup("SampleMixer"_zk, "Mixer"_zk, nullptr);
    pool->addActionWithInfo("ZKMixerSetTrackGainAction"_zk, "Track Volume"_zk, nullptr, info(0, 1.2f));
    pool->addActionWithInfo("ZKMixerSetTrackPanoramaAction"_zk, "Track Panorama"_zk, nullptr, info(-1, 1));
    // For a knob: 64 of 127 gives -24 + 47.625 * 64 / 127 = 0.
    ZKDictionary* pitchInfo = info(-24, 23.625f);
    // A wheel rests in the exact middle of its range, so it needs -24 to 24 to give 0 there.
    pitchInfo->setObjectForKey(ZKNumber::createWithFloat(24), "maxWheelValue"_zk);
    pool->addActionWithInfo("SamplePitchAction"_zk, "Pitch"_zk, nullptr, pitchInfo);
    pool->addGroup("SampleTransport"_zk, "Transport"_zk, nullptr);
    pool->addAction("SamplePlayAction"_zk, "Play"_zk, ""_zk);
}

class ZKMidiCtrlDevConfigCtrlTest : public testing::Test {
protected:
    ZKMidiCtrlDevConfigCtrlTest() {
        registerActions();
        devices.plugInInput("Launch Desk");
        devices.plugInInput("Pads");
        device->setTitle("Desk"_zk);
        // The list of loaded devices is global; the destructor takes the device out again.
        ZKMidiDevice::addLoadedDevice(device);
        // Made by way of the class name the device gives, so that the name is tested along with
        // the window.
        ZKObject* made =
            ZKClassDescription::getClassDescriptionForClassname(device->getConfigurationControllerClassName())
                ->createNewObject();
        window = ZKRef<ZKMidiCtrlDevConfigCtrl>::adopt(ZKCast<ZKMidiCtrlDevConfigCtrl>(made));
        window->init();
        // The controller has no device until now and throws when asked for one, so this comes
        // before the window is shown.
        window->setDevice(device);
        window->showWindow();
        studio.finishEvent();
    }
    ~ZKMidiCtrlDevConfigCtrlTest() override {
        // Some tests close the window themselves, and then there is none left to close.
        if (window->getWindow())
            window->closeAndDetach();
        ZKMidiDevice::removeLoadedDevice(device);
    }

    ZKRootView* getRootView() const { return window->getWindow()->getRootView(); }
    ZKTableView* getTable() const { return studio.findAll<ZKTableView>(getRootView()).front(); }
    // When the title is missing the test fails but goes on with the root view, so that callers
    // have something to click.
    ZKView* findButton(std::string_view title) const {
        for (ZKButton* button : studio.findAll<ZKButton>(getRootView()))
            if (button->getTitle() && button->getTitle()->getUTF8String() == title)
                return button;
        ADD_FAILURE() << "There is no " << title;
        return getRootView();
    }
    void click(std::string_view title) { studio.click(findButton(title)); }
    platform::PixelPoint placeOfCell(int32_t row, int32_t column) const {
        const ZKRect cell = getTable()->getRectOfCell(row, column);
        return studio.placeOf(getTable(), cell.x + cell.width / 2, cell.y + cell.height / 2);
    }
    // A double click opens the cell for editing, and the event has to end before the text is
    // typed. Return at the end commits it.
    void type(int32_t row, int32_t column, const char16_t* text) {
        studio.desktop.click(placeOfCell(row, column), platform::PointerButton::Left, 2);
        studio.finishEvent();
        studio.desktop.type(text);
        studio.desktop.type(u"\r");
        studio.finishEvent();
    }
    void chooseInCell(int32_t row, int32_t column, std::string_view path) {
        studio.chooseAt(placeOfCell(row, column), path);
    }
    void play(const std::vector<uint8_t>& bytes) {
        devices.play("Launch Desk", bytes);
        // The window hears of the events through notifications, so they are fired before the event
        // is finished and the table read.
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        studio.finishEvent();
    }
    // Joins the nine columns, with a bar after each: title, kind, MIDI channel, number, action,
    // channel, index, minimum, maximum. Cells without a value stay empty, and numbers appear as
    // their description.
    std::string getRow(int32_t row) const {
        std::string text;
        for (int32_t column = 0; column < getTable()->getNumberOfColumns(); ++column) {
            ZKObject* value = getTable()->getValue(row, column);
            text += (value ? ZKCast<ZKString>(value) ? ZKCast<ZKString>(value)->getUTF8String()
                                                     : value->getObjectDescription()->getUTF8String()
                           : "") +
                    '|';
        }
        return text;
    }
    void keep(const std::string& name) const {
        // Draws what has changed first, as the picture is taken from the platform window.
        getRootView()->displayIfNeeded();
        keepPicture(getRootView()->getPlatformWindow()->picture(), name);
    }

    SampleMixerWindow studio;
    SampleMidiDevices devices;
    const ZKRef<ZKMidiControllerDevice> device = ZKNew<ZKMidiControllerDevice>();
    ZKRef<ZKMidiCtrlDevConfigCtrl> window;
};

TEST_F(ZKMidiCtrlDevConfigCtrlTest, SetsUpAController) {
    // The first pop-up button chooses the port, the second, used below, the bank.
    studio.choose(studio.findAll<ZKPopUpButton>(getRootView())[0], "Launch Desk");
    EXPECT_STREQ(device->getMidiSourceIdentifier()->getCString(), "Launch Desk");
    for (int32_t row = 0; row < 4; ++row)
        click("Add Row");
    // Channels are shown from 1 on, so the default channel 0 reads 1.
    EXPECT_EQ(getRow(0), "|Controller|1|0||||||");
    click("Add Bank");
    EXPECT_EQ(device->getCurrentBankIndex(), 1);

    type(0, 0, u"Fader 1");
    type(0, 2, u"16");
    type(0, 3, u"7");
    // Choosing the action fills in channel, minimum and maximum from its info.
    chooseInCell(0, 4, "Mixer/Track Panorama");
    EXPECT_EQ(getRow(0), "Fader 1|Controller|16|7|Track Panorama|1||-1.000000|1.000000|");
    type(0, 5, u"3");
    type(0, 7, u"-0.5");
    EXPECT_EQ(getRow(0), "Fader 1|Controller|16|7|Track Panorama|3||-0.500000|1.000000|");
    chooseInCell(1, 1, "Pitch Bend");
    chooseInCell(1, 4, "Transport/Play");
    type(1, 3, u"5"); // a pitch bend has no number
    EXPECT_EQ(getRow(1), "|Pitch Bend|1||Play|||||");
    keep("MidiController");
    window->getWindow()->setContentSize({900, 300});
    studio.finishEvent();
    keep("MidiController-wide");

    // Title, kind, MIDI channel and number are common to the banks, while the action and its
    // values were set in Bank 2 only.
    studio.choose(studio.findAll<ZKPopUpButton>(getRootView())[1], "Bank 1");
    EXPECT_EQ(getRow(0), "Fader 1|Controller|16|7||||||") << "only what it does is different";
    click("Remove Row");
    EXPECT_EQ(getTable()->getNumberOfRows(), 3);
    // The first click removes Bank 1, which is shown, so Bank 2 with its panorama row remains. The
    // second finds a single bank and changes nothing.
    click("Remove Bank");
    click("Remove Bank");
    EXPECT_EQ(device->getBanks().getCount(), 1) << "the last one stays";
    EXPECT_EQ(getRow(0), "Fader 1|Controller|16|7|Track Panorama|3||-0.500000|1.000000|");
}

TEST_F(ZKMidiCtrlDevConfigCtrlTest, LearnsWhatIsUsedWhileARowIsSelected) {
    studio.choose(studio.findAll<ZKPopUpButton>(getRootView())[0], "Launch Desk");
    click("Add Row");
    click("Add Row");
    click("Add Bank");
    // Gives a sign if an event is performed instead of learned: the bank would go back to 0.
    device->getCurrentBank()->getMappings()[1]->setActionName("ZKMidiControllerSelectPreviousBankAction"_zk);
    getTable()->selectRow(1);
    // The order matters, since an event that can't be learned must leave the row of the case
    // before. Such are controller 123, one of the channel mode messages, a note off, channel
    // pressure and clock.
    const struct {
        std::vector<uint8_t> bytes;
        const char* row;
    } cases[] = {
        {{0xB2, 7, 100}, "|Controller|3|7|"}, {{0xB2, 123, 0}, "|Controller|3|7|"}, {{0x95, 60, 1}, "|Note|6|60|"},
        {{0x85, 61, 1}, "|Note|6|60|"},       {{0xC0, 9}, "|Program Change|1|9|"},  {{0xE1, 1, 2}, "|Pitch Bend|2||"},
        {{0xD1, 1, 0xF8}, "|Pitch Bend|2||"},
    };
    for (const auto& each : cases) {
        play(each.bytes);
        // Only the columns that are learned are compared.
        EXPECT_EQ(getRow(1).substr(0, std::string_view(each.row).size()), each.row);
    }
    EXPECT_EQ(device->getCurrentBankIndex(), 1) << "nothing was performed";
    // Typed titles, channels and numbers reach the other banks, but what is learned changes the
    // shown bank alone: its row there still has the 0 it began with.
    EXPECT_EQ(device->getBanks().getFirst()->getMappings()[1]->getMidiEventClass(), 0) << "the other bank stays";

    getTable()->deselectAll();
    play({0xE1, 1, 2});
    EXPECT_EQ(device->getCurrentBankIndex(), 1) << "it isn't enabled";
    ZKMidiDevice::setDeviceEnabled(device, true);
    // The row has learned the pitch bend of the second channel, so this event now performs its
    // action.
    play({0xE1, 1, 2});
    EXPECT_EQ(device->getCurrentBankIndex(), 0);
    EXPECT_EQ(getRow(1).substr(0, 16), "|Controller|1|0|") << "the window follows";
}

TEST_F(ZKMidiCtrlDevConfigCtrlTest, ProposesARangeInWhoseMiddleAWheelRests) {
    studio.choose(studio.findAll<ZKPopUpButton>(getRootView())[0], "Launch Desk");
    click("Add Row");
    getTable()->selectRow(0);
    ZKMidiControllerMapping* mapping = device->getCurrentBank()->getMappings()[0];
    const auto valueAtRest = [mapping] {
        // The wheel at rest: 64 in the high byte is 8192, half of 16384.
        ZKAction* action = mapping->createAction(ZKMidiEvent::createWithBytes(0xE0, 0, 64));
        return action->getUserInfo()->getObjectForKey<ZKNumber>("value"_zk)->getFloatValue();
    };
    play({0xE0, 0, 64});
    chooseInCell(0, 4, "Mixer/Pitch");
    EXPECT_EQ(valueAtRest(), 0);
    play({0xB0, 7, 64});
    // The range follows the kind of event as long as it is the proposed one: the maximum goes from
    // 24 to 23.625 and, for the wheel below, back again.
    EXPECT_EQ(mapping->getMaxValue(), 23.625f) << "a knob instead";
    chooseInCell(0, 1, "Pitch Bend");
    EXPECT_EQ(valueAtRest(), 0);
    // Column 8 is the maximum. Once typed, it no longer matches the proposal and must survive a
    // change of kind.
    type(0, 8, u"12");
    play({0xB0, 7, 64});
    EXPECT_EQ(mapping->getMaxValue(), 12) << "as the user wants it";
}

TEST_F(ZKMidiCtrlDevConfigCtrlTest, KeepsFromTheNotesWhatItLearnsOrPerforms) {
    // Fits a new row, which listens to controller 0 on the first channel. The key fits no row.
    ZKMidiEvent* knob = ZKMidiEvent::createWithBytes(0xB0, 0, 1);
    ZKMidiEvent* key = ZKMidiEvent::createNoteOn(0, 60, 1);
    click("Add Row");
    EXPECT_FALSE(device->handleMidiEvent(knob) || device->handleMidiEvent(key)) << "it isn't enabled";
    getTable()->selectRow(0);
    // A selected row takes both events, even though the device isn't enabled.
    EXPECT_TRUE(device->handleMidiEvent(knob) && device->handleMidiEvent(key));
    getTable()->deselectAll();
    ZKMidiDevice::setDeviceEnabled(device, true);
    // The row still answers to the knob and not to the key. It has no action, so a match alone is
    // enough to keep an event from the notes.
    EXPECT_TRUE(device->handleMidiEvent(knob) && !device->handleMidiEvent(key));
    window->getWindow()->performClose();
    studio.finishEvent();
    // An enabled device goes on performing after its window has closed.
    EXPECT_TRUE(device->handleMidiEvent(knob) && !device->handleMidiEvent(key));
}

TEST_F(ZKMidiCtrlDevConfigCtrlTest, RunsTheDeviceWhileItIsOpen) {
    // The window starts the device though it isn't enabled; otherwise nothing could be learned.
    EXPECT_TRUE(device->isRunning());
    ZKMidiDevice::setDevicesActive(true); // as the application does
    ZKMidiDevice::setDeviceEnabled(device, true);
    // Disabling would stop an active device, but the open window still needs it. Closing the
    // window is what stops it.
    ZKMidiDevice::setDeviceEnabled(device, false);
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_TRUE(device->isRunning());
    window->getWindow()->performClose();
    studio.finishEvent();
    EXPECT_FALSE(device->isRunning());
    // This setting is shared by the devices and would carry over into the next test.
    ZKMidiDevice::setDevicesActive(false);
}

TEST(ZKMidiDeviceConfigCtrl, NeedsADevice) {
    // There is no SampleMixerWindow here to provide a pool.
    ZKPoolScope pool;
    const ZKRef<ZKMidiDeviceConfigCtrl> controller = ZKNew<ZKMidiDeviceConfigCtrl>();
    // The exception is thrown as a pointer, so the expected type has to be one too.
    EXPECT_THROW(controller->getDevice(), ZKException*);
    const ZKRef<ZKMidiDevice> device = ZKNew<ZKMidiDevice>();
    controller->setDevice(device);
    EXPECT_EQ(controller->getDevice(), device);
}

TEST(ZKMidiDeviceConfigCtrlPupUpButton, IsKnownWhenItsMenuWasOpenedLast) {
    using Button = ZKMidiDeviceConfigCtrlPupUpButton;
    ZKPoolScope pool;
    const ZKRef<Button> first = ZKNew<Button>();
    ZKRef<Button> second = ZKNew<Button>();
    first->popUpMenu();
    second->popUpMenu();
    EXPECT_EQ(Button::getCurrentPullDownButton(), second);
    // Drops the button while it is the one remembered. The class must not keep it alive, nor hand
    // out a pointer to it afterwards.
    second = nullptr;
    EXPECT_FALSE(Button::getCurrentPullDownButton()) << "it has gone";
}

} // namespace
