/*
 * Works the setup window of a control surface as a user would, with pointer and keys on a
 * simulated desktop, and checks what reaches the surface object. A test calls addSurface() first,
 * which fills in the surface and the window that the other steps use. Controls are found by their
 * type and their order in the view tree, so a changed layout of the window changes the indexes
 * here. Menus are worked by steps that are queued before the button is pressed.
 */
#include "Common/Application/Surfaces/SXRemoteMixerCtrl.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiDevicesPrefCtrl.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Preferences/ZKPreferencesPanel.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Views/ZKMenuView.h"
#include "tests/Common/Application/Application/SampleProgram.h"
#include "tests/ZKAudio/Midi/SampleMidiDevices.h"
#include "tests/ZKUserInterface/Pictures.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// Goes through the tree depth first, with the view itself before its subviews, and these in their
// own order. The tests count on that order: of the pop-up buttons, [0] is the input and [1] the
// output.
template <class T>
std::vector<T*> findAll(ZKView* view) {
    std::vector<T*> found;
    if (auto* match = ZKCast<T>(view))
        found.push_back(match);
    for (ZKView* subview : ZKEach<ZKView>(view->getSubviews()))
        for (T* below : findAll<T>(subview))
            found.push_back(below);
    return found;
}

// The middle of a rectangle of the view, in whole pixels of the screen, as the desktop's pointer
// needs it.
platform::PixelPoint placeOf(ZKView* view, ZKRect rect) {
    const ZKPoint middle = view->convertPointToScreen({rect.x + rect.width / 2, rect.y + rect.height / 2});
    return {ZKTruncate(middle.x), ZKTruncate(middle.y)};
}

/// The user adds a surface in the preferences and opens its window there.
class SXRemoteMixerSetupCtrlTest : public Test, protected SampleProgram {
protected:
    // The ports are there before the program starts. "Pads" is a second input, so the right one
    // really has to be chosen.
    SXRemoteMixerSetupCtrlTest() {
        devices.plugInInput("Desk In");
        devices.plugInInput("Pads");
        devices.plugInOutput("Desk Out");
        launch();
    }
    // The window and the panel go first, while the device they show is still loaded.
    ~SXRemoteMixerSetupCtrlTest() override {
        if (window)
            window->performClose();
        ZKPreferencesPanel::getSharedPreferencesPanel()->closeAndDetach();
        // A copy, because removing devices changes the loaded list while this loop goes through
        // it.
        const ZKRef<ZKList> loaded = ZKList::createWithList(ZKMidiDevice::getLoadedDevices());
        for (ZKMidiDevice* device : ZKEach<ZKMidiDevice>(loaded))
            ZKMidiDevice::removeLoadedDevice(device);
    }

    void addSurface(std::string_view kind) {
        ZKPreferencesPanel* panel = ZKPreferencesPanel::getSharedPreferencesPanel();
        SXSonopticApplication::getApplication()->showPreferences("MIDI Remote Control");
        finishEvent();
        const std::string path = "Add/" + std::string(kind);
        choose(findViewWithTitle<ZKPullDownButton>(panel->getWindow()->getRootView(), "Options"), path);
        // A new surface is added at the end of the list. If the last device is of another type,
        // this is null and the check below ends the method.
        surface = ZKMidiDevice::getLoadedDevices()->getLastObject<SXRemoteMixerCtrl>();
        ASSERT_TRUE(surface);
        auto* table = findAll<ZKTableView>(panel->getWindow()->getRootView()).front();
        // The first click selects the row; the double click in its second column opens the setup
        // window.
        desktop.click(placeOf(table, table->getRectOfCell(0, 0)));
        desktop.click(placeOf(table, table->getRectOfCell(0, 1)), platform::PointerButton::Left, 2);
        finishEvent();
        window = ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>();
    }
    // Delivers the notifications that wait in the queue and gives the program one round, so that a
    // test sees the results of what it has just done.
    void finishEvent() {
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        program->runOnce(0);
    }
    platform::PixelPoint findMenuItem(std::string_view title) {
        for (ZKWindow* open : ZKEach<ZKWindow>(ZKWindow::getOpenWindows()))
            for (ZKMenuView* view : findAll<ZKMenuView>(open->getRootView()))
                for (int32_t index = 0; index < view->getMenu()->getNumberOfItems(); ++index)
                    if (ZKString* itemTitle = view->getMenu()->getItemAtIndex(index)->getTitle();
                        itemTitle && itemTitle->getUTF8String() == title)
                        return placeOf(view, view->getItemRect(index));
        ADD_FAILURE() << "There is no " << title;
        return {-1, -1}; // outside of all menus, which closes them
    }
    // Takes a path such as "Transport and Navigation/Play": the pointer moves to each item before
    // a slash, and the last one is clicked. The items can be found only when their menu is open,
    // so each step looks for its own when it runs. The steps hold views into the path, whose text
    // must therefore live until this method returns.
    void choose(ZKView* button, std::string_view path) {
        desktop.later([this] { desktop.passTime(0.6); });
        for (size_t slash = path.find('/'); slash != path.npos; slash = path.find('/')) {
            desktop.later([this, title = path.substr(0, slash)] { desktop.movePointer(findMenuItem(title)); });
            path.remove_prefix(slash + 1);
        }
        desktop.later([this, path] { desktop.click(findMenuItem(path)); });
        // Comes after all steps are queued, since they have to act while the menu is open.
        desktop.press(placeOf(button, button->getBounds()));
        finishEvent();
    }
    void keep(const char* name) {
        // Draws what has changed, or the picture would show an older state.
        window->displayIfNeeded();
        keepPicture(window->getRootView()->getPlatformWindow()->picture(), name);
    }

    SampleMidiDevices devices;
    // Null until addSurface() has run. The destructor takes the device off the loaded list, so
    // this is not to be used after that.
    SXRemoteMixerCtrl* surface = nullptr;
    ZKRef<ZKWindow> window;
};

TEST_F(SXRemoteMixerSetupCtrlTest, SetsUpAMackieControl) {
    addSurface("Mackie Control");
    EXPECT_STREQ(window->getTitle()->getCString(), "Mackie Control Setup");
    EXPECT_FALSE(surface->isRunning()) << "it has no ports";
    choose(findAll<ZKPopUpButton>(window->getRootView())[0], "Desk In");
    choose(findAll<ZKPopUpButton>(window->getRootView())[1], "Desk Out");
    EXPECT_TRUE(surface->isRunning());
    EXPECT_STREQ(surface->getMidiSourceIdentifier()->getCString(), "Desk In");
    EXPECT_STREQ(surface->getMidiDestinationIdentifier()->getCString(), "Desk Out");

    const std::vector<ZKPullDownButton*> keys = findAll<ZKPullDownButton>(window->getRootView());
    ASSERT_EQ(keys.size(), 8);
    choose(keys[2], "Transport and Navigation/Play");
    // The third button sets action 2, and its neighbour stays empty: the order of the buttons is
    // the index of the action.
    EXPECT_EQ(surface->getUserAction(1), nullptr);
    EXPECT_STREQ(surface->getUserAction(2)->getCString(), "SXStartPlayingAction");
    EXPECT_STREQ(keys[2]->getTitle()->getCString(), "Play");
    keep("surface-mackie");
    // Read afresh from the stored preferences, not from the surface in memory.
    const auto* stored = ZKDictionary::createWithRegistryPath(program->getApplication()->getPreferencesRegistryPath())
                             ->getObjectForKey<ZKList>("ZKLoadedMidiDevices"_zk);
    ASSERT_TRUE(stored && stored->getCount() == 1);
    EXPECT_STREQ(stored->getFirstObject<SXRemoteMixerCtrl>()->getUserAction(2)->getCString(), "SXStartPlayingAction")
        << "though the window is open";
    // Losing one of its two ports is enough to stop the surface.
    choose(findAll<ZKPopUpButton>(window->getRootView())[0], "None");
    EXPECT_FALSE(surface->isRunning());
}

TEST_F(SXRemoteMixerSetupCtrlTest, SetsUpALogicControl) {
    addSurface("Logic Control");
    EXPECT_STREQ(window->getTitle()->getCString(), "Logic Control Setup");
    keep("surface-logic");
}

TEST_F(SXRemoteMixerSetupCtrlTest, SetsUpARadikalSAC) {
    addSurface("Radikal SAC Control");
    EXPECT_STREQ(window->getTitle()->getCString(), "Radikal SAC Setup");
    EXPECT_EQ(findAll<ZKPullDownButton>(window->getRootView()).size(), 10);
    auto* channel = findAll<ZKTextField>(window->getRootView()).front();
    // The field counts channels from 1 and the surface from 0: 16 stands for 15, and the typed 3
    // becomes 2.
    EXPECT_EQ(channel->getIntValue(), 16);
    // The double click selects the old number, so that typing replaces it.
    desktop.click(placeOf(channel, channel->getBounds()), platform::PointerButton::Left, 2);
    desktop.type(u"3\r");
    finishEvent();
    EXPECT_EQ(surface->getMidiChannel(), 2);
    keep("surface-sac");
}

} // namespace
