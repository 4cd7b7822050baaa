/*
 * Runs a sample application with real menus in a temporary folder and checks that its menus and
 * built-in actions follow its state. Undo steps, open windows and noted paths go in on one side.
 * On the other, describe() turns a menu into one line of text to compare. The preferences are
 * shared by the whole process, so the fixture points them at its own folder and clears what a test
 * could inherit. Dialogs block their caller, so a test queues the button press on the desktop
 * before it triggers the dialog.
 */
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Documents/ZKDocument.h"
#include "ZKUserInterface/Windows/ZKViewController.h"
#include "tests/Platform/HangingFolder.h"
#include "tests/ZKUserInterface/Answers.h"
#include "tests/ZKUserInterface/Application/SampleProduct.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// A product whose menu has an undo history, recent documents and the windows.
class ProductWithMenus : public SampleProduct {
public:
    using SampleProduct::SampleProduct;
    // The order of these items matters to ListsTheWindowsOfDocuments, which cuts off the text of
    // the first four and expects the windows between the separator and About.
    void initObject() override {
        SampleProduct::initObject();
        undoItem = getMainMenu()->addItemWithTitle("Undo"_zk, "undo"_zk);
        historyItem = getMainMenu()->addItemWithTitle("History"_zk, nullptr);
        recentItem = getMainMenu()->addItemWithTitle("Open Recent"_zk, nullptr);
        getMainMenu()->addSeparatorItem();
        // The separator is fetched back as the last item, so this has to come before About is
        // added. It marks the place after which the windows are listed.
        windowLine = getMainMenu()->getLastItem();
        getMainMenu()->addItemWithTitle("About"_zk, "ZKShowInfoPanel"_zk);
    }
    ZKMenuItem* getUndoMenuItem() override { return undoItem; }
    ZKMenuItem* getUndoHistoryMenuItem() override { return historyItem; }
    ZKMenuItem* getOpenRecentMenuItem() override { return recentItem; }
    ZKMenuItem* getWindowMenuItem() override { return windowLine; }
    // Records the file name instead of opening anything, with a space after each, so that c.sar
    // gives "c.sar ".
    bool openDocumentWithFilePath(ZKFilePath* path) override {
        opened += path->getLastPathComponent()->getUTF8String() + " ";
        return true;
    }

    ZKRef<ZKMenuItem> undoItem, historyItem, recentItem, windowLine;
    std::string opened;
};

// The members are built in the order they are declared: the folder has to exist before the
// preferences and the application are given paths in it.
class ZKApplicationMenusTest : public Test, protected WindowFixture {
protected:
    // This body runs after the members are built, so the path is set once more, whatever the
    // creation of the application did to it.
    ZKApplicationMenusTest() {
        ZKPreferences::setPreferencesFilePath(pathOf("settings.xml"));
        // Setting null removes the entry. Without this, paths noted by an earlier test of the same
        // process would show up in the menu.
        preferences->setObjectForKey(nullptr, "RecentlyOpenedPosixPaths"_zk);
    }
    // The members are still alive here. The current undo manager is taken back before its last
    // reference may go, and the queued storing still finds the folder.
    ~ZKApplicationMenusTest() override {
        ZKUndoManager::setCurrentUndoManager(nullptr);
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications(); // stores the preferences
    }

    ZKFilePath* pathOf(const std::string& name) {
        return ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder / name));
    }
    // Writes each item as its title, its tag unless that is 0, an x if it is disabled, and a bar.
    // A disabled b.sar becomes "b.sarx|" and a separator "-x|".
    static std::string describe(ZKMenu* menu) {
        std::string text;
        for (ZKMenuItem* item : ZKEach<ZKMenuItem>(menu->getItems()))
            text += item->getTitle()->getUTF8String() + (item->getTag() ? std::to_string(item->getTag()) : "") +
                    (item->isEnabled() ? "|" : "x|");
        return text;
    }
    // Makes one complete undo step. The invocation itself is harmless, since only the name matters
    // here, and closing the frame keeps the next call from joining the same step.
    void act(const char* name) {
        undoManager->registerUndoInvocation(ZKMethodInvocation::createInvocation(window, "getTitle", "@"));
        undoManager->setActionName(ZKString::createWithUTF8String(name));
        undoManager->closeCurrentFrame();
    }

    TestFolder folder;
    // The comma sets the path before the default preferences are asked for, so that they don't
    // start with the settings of whoever runs the tests.
    ZKPreferences* preferences =
        (ZKPreferences::setPreferencesFilePath(pathOf("settings.xml")), ZKPreferences::getDefaultPreferences());
    ZKRef<ProductWithMenus> application = ZKNew<ProductWithMenus>(folder.path());
    ZKRef<ZKUndoManager> undoManager = ZKNew<ZKUndoManager>();
};

TEST_F(ZKApplicationMenusTest, ShowsWhatCanBeUndoneAndDoneAgain) {
    ZKUndoManager::setCurrentUndoManager(undoManager);
    for (const char* name : {"One", "Two", "Three"})
        act(name);
    application->processPendingUpdates();
    ZKMenu* history = application->historyItem->getSubmenu();
    // The latest step comes first, and the tags count from 1, so the tag of a step tells how many
    // steps lie between it and the present: "One" is the third one back.
    EXPECT_EQ(describe(history), "Undo Three1|Undo Two2|Undo One3|");
    EXPECT_EQ(application->undoItem->getTitle()->getUTF8String(), "Undo Three");
    // With the three from above there are now 28 steps, but the menu stops at 20. The submenu is
    // the same object as before, refilled in place.
    for (int i = 0; i < 25; ++i)
        act("More");
    application->processPendingUpdates();
    EXPECT_EQ(history->getNumberOfItems(), 20);
    // Without a current undo manager the history is emptied and the title falls back to the plain
    // "Undo".
    ZKUndoManager::setCurrentUndoManager(nullptr);
    application->updateUndoMenuItems();
    EXPECT_EQ(history->getNumberOfItems(), 0);
    EXPECT_EQ(application->undoItem->getTitle()->getUTF8String(), "Undo");
}

// A document that opens no windows by itself, so that the test can attach its own controllers, and
// that has an undo manager apart from those of other documents.
struct SampleDocument : ZKDocument {
    void makeWindowControllers() override {}
    ZKUndoManager* getUndoManager() override { return undoManager; }
    const ZKRef<ZKUndoManager> undoManager = ZKNew<ZKUndoManager>();
};

TEST_F(ZKApplicationMenusTest, NamesTheStepsOfTheDocumentThatIsBroughtToTheFront) {
    const ZKRef<SampleDocument> documents[] = {ZKNew<SampleDocument>(), ZKNew<SampleDocument>()};
    const ZKRef<ZKViewController> controllers[] = {ZKNew<ZKViewController>(), ZKNew<ZKViewController>()};
    for (const size_t index : {0, 1}) {
        // act() writes to the fixture's undo manager, so that is swapped for the one of the
        // document whose turn it is.
        undoManager = documents[index]->undoManager;
        act(index == 0 ? "Mute" : "Solo");
        controllers[index]->setDocument(documents[index]);
        controllers[index]->openWindowWithStyleMask(ZKWindow::DocumentStyle);
    }
    EXPECT_EQ(application->undoItem->getTitle()->getUTF8String(), "Undo Solo");
    // Only the keyboard focus moves here. No pending updates are processed, so the title has to
    // follow the change of window by itself.
    controllers[0]->getWindow()->getRootView()->getPlatformWindow()->takeKeyboard();
    EXPECT_EQ(application->undoItem->getTitle()->getUTF8String(), "Undo Mute");
    for (const ZKRef<ZKViewController>& controller : controllers)
        controller->getWindow()->close();
}

TEST_F(ZKApplicationMenusTest, EndsStepsAlsoBehindTheWindowInFront) {
    const ZKRef<SampleDocument> document = ZKNew<SampleDocument>();
    application->addDocument(document);
    // The document has no window and isn't the current one, yet the update has to reach its undo
    // manager and allow registration again.
    document->undoManager->disableUndoRegistration(); // as a view that has named its step
    application->processPendingUpdates();
    EXPECT_FALSE(document->undoManager->isUndoRegistrationDisabled());
    // The step is left open on purpose. The second update has to close it, since canUndo() is
    // expected right after.
    document->undoManager->registerUndoInvocation(ZKMethodInvocation::createInvocation(window, "getTitle", "@"));
    application->processPendingUpdates();
    EXPECT_TRUE(document->undoManager->canUndo()) << "as after a drop";
    application->removeDocument(document);
}

TEST_F(ZKApplicationMenusTest, RemembersRecentDocuments) {
    folder.write("a.sar", "");
    folder.write("c.sar", "");
    // a.sar is noted twice and moves to the front instead of being listed twice. b.sar was never
    // written, so it stays in the list but is disabled.
    for (const char* name : {"a.sar", "b.sar", "c.sar", "a.sar"})
        application->noteRecentDocument(pathOf(name));
    ZKMenu* menu = application->recentItem->getSubmenu();
    EXPECT_EQ(describe(menu), "a.sar|c.sar|b.sarx|-x|Clear|");
    // Index 1 is c.sar. Performing the item ends in openDocumentWithFilePath(), which records the
    // name.
    menu->getItemAtIndex(1)->performAction();
    EXPECT_EQ(application->opened, "c.sar ");

    // The old application goes first. A plain assignment would build the new one while the old one
    // still exists.
    application = nullptr; // as after the next start
    application = ZKNew<ProductWithMenus>(folder.path());
    // The new application has noted nothing itself, so what it shows can only come from the
    // preferences.
    application->updateOpenRecentMenu();
    menu = application->recentItem->getSubmenu();
    EXPECT_EQ(describe(menu), "a.sar|c.sar|b.sarx|-x|Clear|");
    // Clear removes all items, itself included, so the reference keeps the item alive until its
    // action has returned.
    ZKRef<ZKMenuItem>(menu->getLastItem())->performAction();
    EXPECT_EQ(menu->getNumberOfItems(), 0);
    // Of the 30 paths 20 are kept. The separator and Clear make that 22 items.
    for (int i = 0; i < 30; ++i)
        application->noteRecentDocument(pathOf(std::to_string(i)));
    EXPECT_EQ(menu->getNumberOfItems(), 22);
}

TEST_F(ZKApplicationMenusTest, KeepsTheRecentDocumentsOfAnotherProgram) {
    application->noteRecentDocument(pathOf("a.sar"));
    preferences->save();
    // A second object for the same file plays the other program: it saves its list while the
    // application still holds its own, older one.
    const ZKRef<ZKPreferences> other = ZKNew<ZKPreferences>();
    other->setObjectForKey(ZKList::createWithObjects(pathOf("b.sar")->getPosixPath(), pathOf("a.sar")->getPosixPath()),
                           "RecentlyOpenedPosixPaths"_zk);
    other->save();
    // Noting c.sar has to take up the stored list first, or b.sar would be lost. a.sar is in both
    // lists but appears once. None of the files exist, so all three are disabled.
    application->noteRecentDocument(pathOf("c.sar"));
    EXPECT_EQ(describe(application->recentItem->getSubmenu()), "c.sarx|b.sarx|a.sarx|-x|Clear|");
}

// As of a laptop away from its network. The file isn't asked for, so nobody knows that it is gone.
TEST_F(ZKApplicationMenusTest, OffersRecentDocumentsWhoseDiskDoesNotAnswer) {
    std::filesystem::create_directory(folder / "Disk");
    // This runs in the child process of EXPECT_EXIT, so the hanging folder can't block the other
    // tests. _exit() leaves without destructors, which could touch that folder, and the code tells
    // whether the menu was right: 3 for yes, 4 for no.
    const auto lookWhileDiskIsAway = [&] {
        hangFolderWithItsFiles(folder / "Disk");
        application->noteRecentDocument(pathOf("Disk/Song.sar"));
        _exit(describe(application->recentItem->getSubmenu()) == "Song.sar|-x|Clear|" ? 3 : 4);
    };
    EXPECT_EXIT(lookWhileDiskIsAway(), ExitedWithCode(3), "");
}

TEST_F(ZKApplicationMenusTest, ForgetsWhatLiesInArchives) {
    const ZKRef<ZKFileArchive> library = ZKNew<ZKFileArchive>();
    library->openForWriting(pathOf("Library"));
    library->createFileData("/Take.wav"_zk, ZKData::createWithLength(1));
    // The path leads into the archive and not to a file on the disk, so the list has to stay
    // empty.
    application->noteRecentDocument(library->getFilePathForPosixPath("/Take.wav"_zk));
    EXPECT_EQ(application->getRecentDocuments()->getCount(), 0);
    library->close();
}

TEST_F(ZKApplicationMenusTest, ListsTheWindowsOfDocuments) {
    // Cuts off the items before the windows, which are the same in each call here, and leaves the
    // windows and About.
    const auto getWindows = [&] {
        return describe(application->getMainMenu()).substr(strlen("Undo|History|Open Recent|-x|"));
    };
    const ZKRef<ZKDocument> document = ZKNew<ZKDocument>();
    std::vector<ZKRef<ZKWindow>> windows;
    for (const char* title : {"First", "Second"}) {
        const auto controller = ZKNew<ZKViewController>();
        document->addWindowControllerAndOpen(controller);
        windows.push_back(controller->getWindow());
        windows.back()->setTitle(ZKString::createWithUTF8String(title));
    }
    // The window opened last is in front and so is listed first.
    EXPECT_EQ(getWindows(), "Second|First|About|");
    desktop.holdModifiers(platform::ControlModifier);
    // Control-2 picks the second entry, which is First. It comes to the front, and the list
    // changes its order with it.
    desktop.pressKey(static_cast<platform::Key>('2'), u"2");
    desktop.holdModifiers(0);
    EXPECT_TRUE(windows[0]->isKeyWindow());
    EXPECT_EQ(getWindows(), "First|Second|About|");
    document->closeWindows();
    EXPECT_EQ(getWindows(), "About|");
}

TEST_F(ZKApplicationMenusTest, PerformsItsOwnActions) {
    EXPECT_TRUE(application->validateAction("ZKNewDocument"_zk));
    EXPECT_FALSE(application->validateAction("ZKOpenRecentDocument"_zk));
    EXPECT_FALSE(application->validateAction("performRevert"_zk));
    // Closing is refused as long as there is no key window. The same question gets a yes once one
    // is set.
    EXPECT_FALSE(application->validateAction("ZKCloseDocumentWindow"_zk));
    application->setKeyWindow(window);
    EXPECT_TRUE(application->validateAction("ZKCloseDocumentWindow"_zk));

    const ZKRef<ZKAction> create = ZKAction::actionWithName("_ create directoy"_zk);
    // Neither x nor x/y exists, so the action has to create the folders in between as well.
    create->getUserInfo()->setObjectForKey(pathOf("x/y/z")->getPosixPath(), "path"_zk);
    application->performAction(create);
    EXPECT_TRUE(pathOf("x/y/z")->isDirectory());
    application->performAction(ZKAction::actionWithName("ZKCloseDocumentWindow"_zk));
    EXPECT_FALSE(window->isVisible());
}

TEST_F(ZKApplicationMenusTest, ShowsAlertsThatOthersAskFor) {
    application->launch();
    // Posting with ZKPostNow returns only after the alert is answered, so the press is queued
    // first. If no alert came up, the step would be left over and the last check would fail.
    desktop.later([&] { pressButton(desktop, "OK"); });
    ZKNotificationCenter::getDefaultCenter()->postNotification(
        "ZKAlertMessageNotification"_zk, window,
        ZKDictionary::createWithObjectsAndKeys("The disk is full."_zk, "message"_zk), ZKPostNow);
    EXPECT_FALSE(desktop.hasStepsLeft());
}

TEST_F(ZKApplicationMenusTest, ShowsThatTheUserHasToWait) {
    application->setKeyWindow(window);
    // The calls are counted: after two beginnings the first end still leaves the waiting pointer,
    // and only the second brings the arrow back.
    application->beginBusyCursor();
    application->beginBusyCursor();
    desktop.movePointer({310, 210});
    EXPECT_EQ(desktop.pointerShape(), platform::PointerShape::Wait);
    application->endBusyCursor();
    EXPECT_EQ(desktop.pointerShape(), platform::PointerShape::Wait);
    application->endBusyCursor();
    EXPECT_EQ(desktop.pointerShape(), platform::PointerShape::Arrow);
}

/// Says where its version information is.
class ProductWithVersions : public SampleProduct {
public:
    using SampleProduct::SampleProduct;
    ZKURL* getVersionInfoAddress() override { return ZKURL::createWithString(address); }
    int32_t offerCount = 0;
    ZKRef<ZKString> address;
};

TEST_F(ZKApplicationMenusTest, OffersANewerVersion) {
    // The fixture's application is released first, so that the product is the only one.
    application = nullptr;
    const ZKRef<ProductWithVersions> product = ZKNew<ProductWithVersions>(folder.path());
    product->info = ZKDictionary::createWithObjectsAndKeys("1.5.1.2"_zk, "ZKVersionInfo"_zk);
    product->address = ZKString::createWithUTF8String("file://" + (folder / "version.plist"));
    // Writes the version information as a property list that the product reads through its file
    // address. The download address is relative to that file.
    const auto publish = [&](const std::string& version) {
        folder.write("version.plist", R"(<?xml version="1.0" encoding="UTF-8"?>
            <!DOCTYPE plist PUBLIC "-//Apple Computer//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
            <plist version="1.0"><dict><key>versionInfo</key><string>)" +
                                          version +
                                          R"(</string><key>downloadURLWindows</key><string>next.zip</string>
            </dict></plist>)");
    };
    publish("1.5.1.2");
    // The published version equals the product's own, so nothing may be offered. No button press
    // is queued that could answer a dialog.
    product->checkForNewerVersion();
    publish("1.5.1.3");
    desktop.later([&] { pressButton(desktop, "Skip"); });
    product->checkForNewerVersion();
    EXPECT_FALSE(desktop.hasStepsLeft());
    EXPECT_TRUE(product->getVersionInfoURL("downloadURLWindows"_zk)->getString()->hasSuffix("/next.zip"_zk));
    preferences->setObjectForKey(ZKNumber::createWithBool(false), "ZKVersionUpdateCheckEnabled"_zk);
    product->checkForNewerVersion();
    // The preferences outlive this test, so the switch is removed again and later tests find the
    // default.
    preferences->setObjectForKey(nullptr, "ZKVersionUpdateCheckEnabled"_zk);
}

} // namespace
