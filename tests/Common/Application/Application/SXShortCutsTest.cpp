/*
 * Checks that short cuts edited in the preferences reach the menus. The fixture works the
 * preferences as a user would: it selects the row of an action, presses a key with Control held,
 * or chooses an entry of the options menu. The tests then ask the menus, either by trying a key
 * event on them or by reading the key equivalents of their items.
 */
#include "ZKUserInterface/Actions/ZKActionPool.h"
#include "ZKUserInterface/Actions/ZKActionRegistration.h"
#include "ZKUserInterface/Application/ZKAccelerators.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Documents/ZKDocument.h"
#include "ZKUserInterface/Preferences/ZKPreferencesPanel.h"
#include "ZKUserInterface/Tables/ZKOutlineView.h"
#include "tests/Common/Application/Application/SampleProgram.h"

#include <gtest/gtest.h>

namespace {

/// Two songs are open, and the preferences beside them show the short cuts.
class SXShortCutsTest : public testing::Test, protected SampleProgram {
protected:
    SXShortCutsTest() {
        launch();
        program->open({});
        program->getApplication()->newDocument();
        program->getApplication()->showPreferences("Short Cuts");
        ZKWindow* window = ZKPreferencesPanel::getSharedPreferencesPanel()->getWindow();
        // The table must have the keyboard when the panel opens, because it is found as the first
        // responder. Its rows are expanded so that giveKey() can also find actions in nested rows.
        table = ZKCast<ZKOutlineView>(window->getFirstResponder());
        table->expandAllRows();
        options = findViewWithTitle<ZKPullDownButton>(window->getRootView(), "Options")->getMenu();
    }
    ~SXShortCutsTest() override {
        ZKPreferencesPanel::getSharedPreferencesPanel()->closeAndDetach();
        // The loop walks a separate list, since closing windows may change the application's own
        // list of documents.
        const ZKRef<ZKList> songs = ZKList::createWithList(program->getApplication()->getDocuments());
        for (ZKDocument* song : ZKEach<ZKDocument>(songs))
            song->closeWindows();
    }

    void giveKey(const char* actionName, char16_t key) {
        ZKString* name = ZKString::createWithUTF8String(actionName);
        table->selectRow(table->getRowForItem(ZKActionPool::getSharedActionPool()->getRegistrationForAction(name)));
        // Control on this desktop stands for Command in the short cuts: Control with u'J' is found
        // as "Command-j" afterwards. The modifier is let go at the end, or it would colour later
        // input.
        desktop.holdModifiers(platform::ControlModifier);
        desktop.pressKey(static_cast<platform::Key>(key), std::u16string(1, key));
        desktop.holdModifiers(0);
    }
    void chooseOption(const char* title) {
        for (ZKMenuItem* item : ZKEach<ZKMenuItem>(options->getItems()))
            if (item->getTitle()->isEqualToCString(title))
                return item->performAction();
    }
    /// The preferences stay open.
    bool isKeyOfMenu(ZKString* key) {
        // The main window takes the keyboard first, so that the key is tried as if typed in a song
        // and not in the table of short cuts.
        program->getApplication()->getMainWindow()->getRootView()->getPlatformWindow()->takeKeyboard();
        return ZKPerformAccelerator(ZKEvent::createKeyEventWithKeyDescription(key));
    }
    static std::string getKeysOfWindows() {
        std::string keys;
        // Other items of the menu are skipped. Each window adds its key or "none" and a space,
        // hence the space at the end of the expected texts.
        for (ZKMenuItem* item : ZKEach<ZKMenuItem>(findMenuItem("Window")->getSubmenu()->getItems()))
            if (item->getActionName() && item->getActionName()->isEqualToCString("ZKChooseWindowAction"))
                keys += (item->getKeyEquivalent() ? item->getKeyEquivalent()->getUTF8String() : "none") + " ";
        return keys;
    }

    ZKOutlineView* table;
    ZKMenu* options;
};

TEST_F(SXShortCutsTest, EndWhenTheyAreTakenAway) {
    giveKey("SXResetMelodyToDefinitionAction", u'J'); // which has none by itself
    EXPECT_TRUE(isKeyOfMenu("Command-j"_zk));
    chooseOption("Clear Selected Short Cut");
    EXPECT_FALSE(isKeyOfMenu("Command-j"_zk));
    EXPECT_FALSE(findMenuItem("Edit/Revert to Audio File/Revert")->getKeyEquivalent());
}

TEST_F(SXShortCutsTest, MayBeTheKeysOfWindows) {
    EXPECT_EQ(getKeysOfWindows(), "Command-1 Command-2 ");
    // The second window holds Command-2 until now and loses it to the action, without getting
    // another key.
    giveKey("SXResetMelodyToDefinitionAction", u'2');
    EXPECT_EQ(getKeysOfWindows(), "Command-1 none ");
    // The reset asks first, so the answer has to be arranged around the choice.
    answerAlert(desktop, "Yes", [this] { chooseOption("Reset to Factory Defaults"); });
    EXPECT_EQ(getKeysOfWindows(), "Command-1 Command-2 ");
}

} // namespace
