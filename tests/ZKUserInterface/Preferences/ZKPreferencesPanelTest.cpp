/*
 * Shows a preferences panel filled with controllers and checks its layout, the values it stores
 * and the changes it reports. Controllers are added to titled groups, the panel shows one group at
 * a time, and the tests look up the controls in its window. A change by the user goes from the
 * control into the shared default preferences and out as a queued notification, which the listener
 * collects until take is called. The fixture keeps the preferences in a file of its own test
 * folder, but the notification center, action pool and shortcut handler are shared, so tests tidy
 * up after themselves.
 */
#include "ZKUserInterface/Preferences/ZKPreferencesPanel.h"

#include "ZKUserInterface/Actions/ZKActionPool.h"
#include "ZKUserInterface/Actions/ZKShortCutHandler.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Controls/ZKColorWell.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Preferences/ZKBoolPrefCtrl.h"
#include "ZKUserInterface/Preferences/ZKColorPrefCtrl.h"
#include "ZKUserInterface/Preferences/ZKFilePathPrefCtrl.h"
#include "ZKUserInterface/Preferences/ZKFloatPrefCtrl.h"
#include "ZKUserInterface/Preferences/ZKPopUpPrefCtrl.h"
#include "ZKUserInterface/Preferences/ZKShortCutPrefCtrl.h"
#include "ZKUserInterface/Tables/ZKOutlineView.h"
#include "ZKUserInterface/Views/ZKBoxView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "tests/Platform/TestFolder.h"
#include "tests/ZKUserInterface/Answers.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gtest/gtest.h>

namespace {

/// Remembers where its row was.
class SampleRow : public ZKPreferenceController {
public:
    explicit SampleRow(float rowHeight) : height(rowHeight) {}
    // Asks for the same height at any width, so that the layout can be worked out in plain
    // numbers.
    ZKSize getSizeForWidth(float width, float) override { return {width, height}; }
    // The y given by the panel is the result of its stacking, and that is what the tests check.
    void createControls(ZKPreferencesPanel* panel, float x, float y, float width, float rowHeight) override {
        ZKPreferenceController::createControls(panel, x, y, width, rowHeight);
        top = y;
    }
    void removeControls() override {
        ZKPreferenceController::removeControls();
        // Shown rows begin at 38, so 0 can stand for a row that is not on the page.
        top = 0;
    }

    float height;
    float top = 0;
};

/// Writes down the keys of the preferences that the user changes.
class PreferenceListener : public ZKObject {
public:
    PreferenceListener() {
        ZKNotificationCenter::getDefaultCenter()->addObserver(this, "ZKPreferencesPanelDidChangeNotification"_zk);
    }
    // Expects user info with the key of the preference. Keys are joined with a space after each,
    // so two changes read "Confirm Quality ".
    void handleNotification(ZKNotification* notification) override {
        auto* userInfo = ZKCast<ZKDictionary>(notification->getUserInfo());
        keys += userInfo->getObjectForKey<ZKString>("key"_zk)->getUTF8String() + " ";
    }
    // Delivers what is still queued before reading, or changes just made would be missing. It also
    // empties the record, so the next call reports later changes alone.
    std::string take() {
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        return std::exchange(keys, {});
    }

    std::string keys;
};

class ZKPreferencesPanelTest : public testing::Test, protected WindowFixture {
protected:
    ZKPreferencesPanelTest() {
        // Set before a test adds rows or values, so that they end up in the test folder and not in
        // a user's settings.
        ZKPreferences::setPreferencesFilePath(
            ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder / "settings.xml")));
    }
    // Closes the panel and lets go of the listener, then empties the shared queue so that nothing
    // from this test is delivered during the next.
    ~ZKPreferencesPanelTest() override {
        panel->closeAndDetach();
        listener = nullptr;
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    }

    // Uses the key as the title too, so the name on the page is the one under which the value is
    // stored.
    template <class Controller>
    ZKRef<Controller> add(ZKString* group, ZKString* key) {
        ZKRef<Controller> controller = ZKNew<Controller>();
        controller->setKey(key);
        controller->setTitle(key);
        panel->addControllerToGroup(group, controller);
        return controller;
    }
    ZKRef<SampleRow> addRow(ZKString* group, float height) {
        ZKRef<SampleRow> row = ZKNew<SampleRow>(height);
        panel->addControllerToGroup(group, row);
        return row;
    }
    // Looks at the direct subviews of the root, not deeper, and returns null when there are too
    // few.
    template <class View>
    View* find(int32_t number = 0) {
        // The number goes down for views of the wanted type alone: with 1, the first match is
        // passed over and the second returned.
        for (ZKView* view : ZKEach<ZKView>(panel->getWindow()->getRootView()->getSubviews()))
            if (auto* found = ZKCast<View>(view); found && number-- == 0)
                return found;
        return nullptr;
    }
    // Selecting by code does not count as the user's choice, so the action is sent as well.
    void choose(ZKPopUpButton* button, int32_t index) {
        button->selectItemAtIndex(index);
        button->sendAction();
    }
    static ZKPreferences* getPreferences() { return ZKPreferences::getDefaultPreferences(); }

    TestFolder folder;
    const ProductLook look;
    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    ZKRef<PreferenceListener> listener = ZKNew<PreferenceListener>();
    // Declared last, so it is made after the application and destroyed before it.
    ZKRef<ZKPreferencesPanel> panel = ZKNew<ZKPreferencesPanel>();
};

TEST_F(ZKPreferencesPanelTest, StacksTheRowsOfOneGroup) {
    const auto first = addRow("General"_zk, 40);
    const auto second = addRow("General"_zk, 50);
    const auto third = addRow("General"_zk, 60);
    const auto other = addRow("Sound"_zk, 30);
    panel->showPanel();
    // Rows start at 38 with 6 between them: 38 + 40 + 6 = 84 and 84 + 50 + 6 = 140. The last ends
    // at 200, the window adds 24 to make 224, and the box is 34 lower at 190.
    EXPECT_EQ(first->top, 38);
    EXPECT_EQ(second->top, 84);
    EXPECT_EQ(third->top, 140);
    EXPECT_EQ(panel->getWindow()->getContentSize().height, 224);
    EXPECT_EQ(find<ZKBoxView>()->getFrame().height, 190);

    choose(find<ZKPopUpButton>(), 1);
    EXPECT_EQ(first->top, 0);
    EXPECT_EQ(other->top, 38);
    // By the same sum one row of 30 would need 38 + 30 + 24 = 92, so 150 is a least height. The
    // box is again 34 less.
    EXPECT_EQ(panel->getWindow()->getContentSize().height, 150);
    EXPECT_EQ(find<ZKBoxView>()->getFrame().height, 116);
}

TEST_F(ZKPreferencesPanelTest, IsOpenedByAnAction) {
    EXPECT_TRUE(application->validateAction("ZKOpenPreferencesPanel"_zk));
    application->performAction(ZKAction::actionWithName("ZKOpenPreferencesPanel"_zk));
    const ZKRef<ZKPreferencesPanel> shared = ZKPreferencesPanel::getSharedPreferencesPanel();
    ASSERT_TRUE(shared->getWindow());
    EXPECT_TRUE(shared->getWindow()->isVisible());
    // This is the shared panel and not the one of the fixture, so the destructor does not close
    // it.
    shared->closeAndDetach();
}

TEST_F(ZKPreferencesPanelTest, ShowsExpertsMore) {
    addRow("General"_zk, 30);
    const auto row = addRow("Expert"_zk, 30);
    panel->showPanel();
    EXPECT_EQ(find<ZKPopUpButton>()->getNumberOfItems(), 1);
    // The keys may come in pieces, and a wrong one before them does no harm. The Expert group is
    // still not listed after mi, and appears with the l.
    for (const char* text : {"x", "bra", "mi"})
        panel->handleKeySequence(ZKString::createWithCString(text), 0);
    EXPECT_EQ(find<ZKPopUpButton>()->getNumberOfItems(), 1);
    EXPECT_TRUE(panel->handleKeySequence("l"_zk, 0));
    EXPECT_EQ(find<ZKPopUpButton>()->getNumberOfItems(), 2);
    // The row has a place, so the panel has also turned to the Expert group and not just listed
    // it.
    EXPECT_EQ(row->top, 38);
}

TEST_F(ZKPreferencesPanelTest, ChangesWhatThePreferencesHold) {
    add<ZKBoolPrefCtrl>("General"_zk, "Confirm"_zk);
    const auto quality = add<ZKPopUpPrefCtrl>("General"_zk, "Quality"_zk);
    // The value low is there twice on purpose: the stored low is shown as index 2, the later of
    // the two.
    quality->setValues(ZKList::createWithObjects("low"_zk, "high"_zk, "low"_zk));
    const auto zoom = add<ZKPopUpPrefCtrl>("General"_zk, "Zoom"_zk);
    zoom->setValues(ZKList::createWithObjects(ZKNumber::createWithFloat(0.5f), ZKNumber::createWithFloat(1)));
    zoom->setFormatter(ZKNew<ZKNumberFormatter>());
    addRow("Empty"_zk, 30);
    getPreferences()->setObjectForKey("low"_zk, "Quality"_zk);
    panel->showPanel();
    keepPicture(panel->getWindow()->getRootView()->getPlatformWindow()->picture(), "preferences");
    // Number 0 is the button that chooses the group, so Quality is 1 and Zoom is 2.
    EXPECT_EQ(find<ZKPopUpButton>(1)->getIntValue(), 2);
    // Nothing was stored for Zoom, yet after showing the panel it holds the first of its values.
    // The listener hears nothing, as the user has changed nothing.
    EXPECT_EQ(getPreferences()->getFloatForKey("Zoom"_zk), 0.5f);
    EXPECT_EQ(listener->take(), "");

    auto* button = find<ZKSwitchButton>();
    EXPECT_EQ(button->getIntValue(), 0);
    const ZKPoint place = button->convertPointToScreen({8, 8});
    desktop.click({static_cast<int>(place.x), static_cast<int>(place.y)});
    EXPECT_TRUE(getPreferences()->getBoolForKey("Confirm"_zk));
    choose(find<ZKPopUpButton>(1), 1);
    choose(find<ZKPopUpButton>(2), 1);
    // Index -1 must neither alter the stored 1 nor be reported, which is why Zoom is listed once
    // below.
    choose(find<ZKPopUpButton>(2), -1); // which is no choice
    EXPECT_TRUE(getPreferences()->getObjectForKey("Quality"_zk)->isEqual("high"_zk));
    EXPECT_EQ(getPreferences()->getFloatForKey("Zoom"_zk), 1);
    EXPECT_EQ(listener->take(), "Confirm Quality Zoom ");

    panel->selectGroupWithTitle("Empty"_zk);
    // The switch is gone with its page. Coming back makes the control show 1 again, the value that
    // was stored.
    EXPECT_EQ(find<ZKSwitchButton>(), nullptr);
    panel->selectGroupWithTitle("General"_zk);
    EXPECT_EQ(find<ZKSwitchButton>()->getIntValue(), 1);
}

TEST_F(ZKPreferencesPanelTest, KeepsFoldersNumbersAndColors) {
    // Answers in place of a file panel. Its answer is empty at first, which stands for a cancelled
    // choice.
    SampleFileChooser chooser;
    add<ZKFilePathPrefCtrl>("General"_zk, "Recordings"_zk);
    const auto level = add<ZKFloatPrefCtrl>("General"_zk, "Level"_zk);
    level->setShowsTextField(true);
    level->setFormatter(ZKNew<ZKPerCentFormatter>());
    add<ZKColorPrefCtrl>("General"_zk, "Grid"_zk);
    // Stored directly and not through the panel, so Grid is not among the reported keys.
    getPreferences()->setObjectForKey(ZKColor::colorWithRGB(0.2F, 0.6F, 0.5F), "Grid"_zk);
    panel->showPanel();
    pressButton(desktop, "Set"); // and nothing is chosen
    EXPECT_FALSE(getPreferences()->getObjectForKey("Recordings"_zk));
    chooser.answer = {folder / ""};
    pressButton(desktop, "Set");
    EXPECT_TRUE(ZKCast<ZKFilePath>(getPreferences()->getObjectForKey("Recordings"_zk)));
    find<ZKSlider>()->setFloatValue(0.5F);
    find<ZKSlider>()->sendAction();
    EXPECT_EQ(getPreferences()->getFloatForKey("Level"_zk), 0.5F);
    // The second text field belongs to Level and shows its value through the formatter, 0.5 as 50
    // %.
    EXPECT_EQ(find<ZKTextField>(1)->getStringValue()->getUTF8String(), "50 %");
    panel->getWindow()->displayIfNeeded();
    keepPicture(panel->getWindow()->getRootView()->getPlatformWindow()->picture(), "preferences-values");
    pressButton(desktop, "Reset");
    EXPECT_FALSE(getPreferences()->getObjectForKey("Recordings"_zk));
    // The cancelled Set reports nothing. The first Recordings comes from the Set with an answer,
    // the last from Reset, which removes the value.
    EXPECT_EQ(listener->take(), "Recordings Level Recordings ");
}

TEST_F(ZKPreferencesPanelTest, TakesAColorThatWasChosenWhileThePageChanged) {
    add<ZKColorPrefCtrl>("General"_zk, "Grid"_zk);
    addRow("Sound"_zk, 30);
    // Starts without a color, so that one found at the end must come from the choice.
    getPreferences()->setObjectForKey(nullptr, "Grid"_zk);
    panel->showPanel();
    // Found before the click, since the well is on the page that the first step turns away from.
    const ZKPoint well = find<ZKColorWell>()->convertPointToScreen({8, 8});
    // Both steps are queued before the click because they have to run while the color is being
    // chosen. The page with the well goes first, and OK must still store the color.
    desktop.later([&] { panel->selectGroupWithTitle("Sound"_zk); });
    desktop.later([&] { pressButton(desktop, "OK"); });
    desktop.click({static_cast<int>(well.x), static_cast<int>(well.y)});
    EXPECT_TRUE(ZKCast<ZKColor>(getPreferences()->getObjectForKey("Grid"_zk)));
}

TEST_F(ZKPreferencesPanelTest, GivesActionsTheKeysThatArePressed) {
    ZKActionPool* pool = ZKActionPool::getSharedActionPool();
    pool->addGroup("Transport"_zk, "Transport"_zk, nullptr);
    pool->addAction("play"_zk, "Play"_zk, "p"_zk);
    pool->addAction("stop"_zk, "Stop"_zk, ""_zk);
    ZKShortCutHandler* handler = ZKShortCutHandler::getSharedShortCutHandler();
    handler->loadActionPoolShortCuts(pool);
    // Gives the key as it is displayed, or an empty string for an action without one.
    const auto keyOf = [&](ZKString* action) {
        ZKEvent* key = handler->getKeyForAction(action);
        return key ? key->getDisplayKeyDescription()->getUTF8String() : "";
    };
    add<ZKShortCutPrefCtrl>("Keys"_zk, "Keys"_zk);
    panel->showPanel();
    auto* scrollView = find<ZKScrollView>();
    ASSERT_TRUE(scrollView);
    auto* table = ZKCast<ZKOutlineView>(scrollView->getDocumentView());
    table->expandAllRows();
    // The group Transport takes row 0, play row 1 and stop row 2, once the rows are expanded.
    ASSERT_EQ(table->getNumberOfRows(), 3);
    EXPECT_GT(table->getColumnWithIdentifier("key"_zk)->getWidth(), 100) << "wide enough for a key with its modifiers";
    table->selectRow(2);
    desktop.type(u"s");
    EXPECT_EQ(keyOf("stop"_zk), "S");
    // The key p belongs to play, so typing it brings up a question. No leaves S with stop.
    desktop.later([&] { pressButton(desktop, "No"); });
    desktop.type(u"p");
    // After the question the panel has to be the key window again with the table as first
    // responder, or the second p would not reach the selected row.
    EXPECT_EQ(ZKApplication::getApplication()->getKeyWindow(), panel->getWindow());
    EXPECT_EQ(panel->getWindow()->getFirstResponder(), table);
    EXPECT_EQ(keyOf("stop"_zk), "S");
    desktop.later([&] { pressButton(desktop, "Yes"); });
    desktop.type(u"p");
    // Yes moves the key: stop gets P and play is left without one, so no key serves two actions.
    EXPECT_EQ(keyOf("stop"_zk), "P");
    EXPECT_EQ(keyOf("play"_zk), "");
    panel->getWindow()->displayIfNeeded();
    keepPicture(panel->getWindow()->getRootView()->getPlatformWindow()->picture(), "preferences-keys");
    // The handler is shared, and the changed keys would otherwise stay for later tests.
    handler->resetToFactoryDefaults();
}

TEST_F(ZKPreferencesPanelTest, ClosesAfterItHasShownTheKeys) {
    add<ZKShortCutPrefCtrl>("Keys"_zk, "Keys"_zk);
    addRow("Sound"_zk, 30);
    panel->showPanel();
    // Leaves the page with the keys before closing, so the window closes when the controls of that
    // page are already removed.
    panel->selectGroupWithTitle("Sound"_zk);
    desktop.pressCloseButton(*panel->getWindow()->getRootView()->getPlatformWindow());
    EXPECT_FALSE(panel->getWindow()->isVisible());
}

} // namespace
