/*
 * Checks the help of the application: finding pages, manuals and tutorials in the user's language,
 * following links in pages, and placing windows so that the tour stays readable. A test first
 * writes the pages it needs into the folder of the fixture, then opens them through the
 * application or an online help object, and follows links either by a click on the desktop or by
 * handing over the action directly. The online help is shared and outlives a test, so tests that
 * open its window close it at their end, and many also take the window from it.
 */
#include "Common/Application/Help/SXOnlineHelp.h"
#include "SampleStudio.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Text/ZKHtmlPageView.h"
#include "ZKUserInterface/Views/ZKMenuBar.h"
#include "ZKUserInterface/Windows/ZKWindowPlace.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"

#include <gmock/gmock.h>
#include <map>

using namespace testing;

namespace {

class SXSonopticApplicationHelpTest : public Test, protected SampleStudio {
protected:
    // Makes German the user's language. Locales that don't exist yet are created with an empty
    // dictionary, so that the lookup below finds one.
    SXSonopticApplicationHelpTest() {
        for (ZKString* name : {"English"_zk, "German"_zk})
            if (!ZKLocale::getLocaleWithName(name))
                ZKNew<ZKLocale>()->initWithNameAndDictionary(name, ZKNew<ZKDictionary>());
        ZKLocale::setCurrentLocale(ZKLocale::getLocaleWithName("German"_zk));
    }
    // The current locale is global, so the default one is put back for the tests that follow.
    ~SXSonopticApplicationHelpTest() override { ZKLocale::setCurrentLocale(ZKLocale::getDefaultLocale()); }

    // Creates the folders on the way to the file first, so that a name such as
    // "Both/German.lproj/index.html" can be written at once.
    void write(const std::string& name, const std::string& content = "<p>Hello") {
        std::filesystem::create_directories(std::filesystem::path(folder / name).parent_path());
        folder.write(name, content);
    }
    // Searches depth first and returns the first page view at or below the given view, or null if
    // there is none.
    static ZKView* findPage(ZKView* view) {
        if (auto* page = ZKCast<ZKHtmlPageView>(view))
            return page;
        for (ZKView* subview : ZKEach<ZKView>(view->getSubviews()))
            if (ZKView* page = findPage(subview))
                return page;
        return nullptr;
    }
    static int64_t countWindowsOverTour() {
        const ZKWindow* tour = SXOnlineHelp::getSharedOnlineHelp()->getWindow();
        // The tour itself is left out, as it would otherwise count as a window over its own frame.
        return std::ranges::count_if(ZKEach<ZKWindow>(ZKWindow::getOpenWindows()), [tour](const ZKWindow* window) {
            return window != tour && ZKRectsIntersect(window->getFrame(), tour->getFrame());
        });
    }
    std::string findIndex(const char* name) {
        ZKFilePath* index = application->getLocalizedIndexFile(pathOf(name));
        // Cuts the folder's path and the slash behind it, so that results read like the names
        // given to write(). No index gives an empty string.
        return index ? index->getPosixPath()->getUTF8String().substr(folder.path().size() + 1) : "";
    }
};

TEST_F(SXSonopticApplicationHelpTest, ChoosesPagesInTheUsersLanguage) {
    write("Both/German.lproj/index.html");
    write("Both/English.lproj/index.html");
    write("Both/index.html");
    write("English/English.lproj/index.html");
    write("Plain/index.html");
    // The folder for the user's language is there but holds no index. The result is then none at
    // all: the English index beside it is not taken instead.
    write("Unfinished/German.lproj/notes.txt");
    write("Unfinished/English.lproj/index.html");
    EXPECT_EQ(findIndex("Both"), "Both/German.lproj/index.html");
    EXPECT_EQ(findIndex("English"), "English/English.lproj/index.html");
    EXPECT_EQ(findIndex("Plain"), "Plain/index.html");
    EXPECT_EQ(findIndex("Unfinished"), "");
    EXPECT_EQ(findIndex("Missing"), "");
}

TEST_F(SXSonopticApplicationHelpTest, ListsEachManualOnce) {
    // Quick Start exists in two languages and is listed once, in German. The manual exists only in
    // English and is listed as such. The French guide and the text file are left out. The titles
    // lose language and extension, and underscores become spaces, while the "2.5" keeps its dot.
    for (const char* name : {"Quick_Start.German.pdf", "Quick_Start.English.pdf", "Manual.2.5.English.pdf",
                             "Guide.French.pdf", "Letter.txt"})
        write(std::string("Documentation/") + name);
    const ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    application->fillDocumentationMenu(menu);
    // The map sorts by title, so the order of the items in the menu is not part of this test.
    std::map<std::string, std::string> manuals;
    for (int32_t index = 0; index < menu->getNumberOfItems(); ++index) {
        ZKMenuItem* item = menu->getItemAtIndex(index);
        manuals[item->getTitle()->getUTF8String()] =
            std::filesystem::path(item->getUserInfo()->getObjectForKey<ZKString>("posixPath"_zk)->getUTF8String())
                .filename();
    }
    EXPECT_THAT(manuals, ElementsAre(Pair("Manual 2.5", "Manual.2.5.English.pdf"),
                                     Pair("Quick Start", "Quick_Start.German.pdf")));
}

TEST_F(SXSonopticApplicationHelpTest, ShowsEachTutorialInOneWindow) {
    write("Tutorials/Second steps/index.html", "<h1>Second steps</h1><p>Press <b>Play</b>.");
    write("Tutorials/First steps/index.html");
    // Has no index.html and therefore doesn't count as a tutorial, which leaves two.
    write("Tutorials/Drafts/page.html");
    const ZKList* tutorials = application->getTutorials();
    ASSERT_EQ(tutorials->getCount(), 2);
    // Written second but listed first, so the order is not that of creation.
    EXPECT_EQ(tutorials->getFirstObject<ZKFilePath>()->getLastPathComponent()->getUTF8String(), "First steps");
    const int32_t windowCount = ZKWindow::getOpenWindows()->getCount();
    // The second round has to find the window of the first one, so that both together add a single
    // window.
    for (int32_t time = 0; time < 2; ++time)
        application->openTutorial(application->getTutorialWithTitle("Second steps"_zk));
    EXPECT_EQ(ZKWindow::getOpenWindows()->getCount(), windowCount + 1);
}

// Where the user reads, and then moves a fader and saves.
TEST_F(SXSonopticApplicationHelpTest, LeavesTheSongToPanelsAfterItWasInFront) {
    write("Tour/English.lproj/index.html");
    application->showOnlineHelp();
    SXOnlineHelp* help = SXOnlineHelp::getSharedOnlineHelp();
    // The help must be in front when the panel is opened, since the panel then has to reach the
    // song behind it.
    help->getWindow()->makeKeyAndOrderFront();
    perform("SXShowToneScalePanelAction");
    ZKWindow* panel = application->getKeyWindow();
    ASSERT_TRUE(panel && panel->isPanel());
    ZKResponder* responder = panel->getWindowController();
    // Follows the responder chain from the panel's controller up to the song. If the chain ends
    // before, the responder is null and the check below fails.
    while (responder && responder != document)
        responder = responder->getNextResponder();
    EXPECT_EQ(responder, document);
    help->closeWindow();
}

TEST_F(SXSonopticApplicationHelpTest, LetsLinksDriveTheApplication) {
    const ProductLook look;
    write("Tour/English.lproj/index.html",
          "<h1>Welcome</h1><p>Hear <a href='action://SXNullAction?playPosition=1&play=1'>the second bar</a>.");
    SXOnlineHelp* help = SXOnlineHelp::getSharedOnlineHelp();
    application->showOnlineHelp();
    EXPECT_TRUE(help->getHelpRootDirectory()->isEqual(pathOf("Tour")));
    help->getWindow()->displayIfNeeded();
    keepPicture(help->getWindow()->getRootView()->getPlatformWindow()->picture(), "SXOnlineHelp");

    // Builds the action that a link would stand for and hands it to the help without a click.
    // Values are strings, as they are in the address of a link.
    const auto follow = [&](const char* name, std::initializer_list<std::pair<ZKString*, ZKString*>> parameters) {
        ZKAction* action = ZKAction::actionWithName(ZKString::createWithCString(name));
        for (const auto& [key, value] : parameters)
            action->getUserInfo()->setObjectForKey(value, key);
        help->performLinkAction(action);
    };
    follow("SXNullAction", {{"playPosition"_zk, "1"_zk}, {"play"_zk, "1"_zk}});
    // The song time is read after a little sound has been rendered, so it may lie slightly past
    // the requested position 1; the tolerance of 0.1 allows for that.
    device->render(0.01);
    EXPECT_NEAR(application->getPlayingSongTime(), 1, 0.1);
    // Playing was started by the link before. The "play" parameter is obeyed and stops it,
    // although the action itself is not carried out and the melody stays.
    follow("SXEmptyAllTracksAction", {{"play"_zk, "0"_zk}}); // help may not do that
    EXPECT_FALSE(timeManager->isPlaying());
    EXPECT_EQ(phrase->getMelodiesWithNotes()->getCount(), 1);

    ASSERT_TRUE(document->writeToFile(pathOf("Tour/Demo.sar")));
    // The name leads out of the folder of the help. The link is then dropped as a whole, so
    // "cycle" has no effect either; with the plain name in the next link both take effect.
    follow("SXNullAction", {{"arrangementName"_zk, "../Demo.sar"_zk}, {"cycle"_zk, "1"_zk}});
    EXPECT_FALSE(application->getLoopMode());
    follow("SXNullAction", {{"arrangementName"_zk, "Demo.sar"_zk}, {"cycle"_zk, "1"_zk}});
    EXPECT_TRUE(application->getCurrentDocument()->getFilePath()->isEqual(pathOf("Tour/Demo.sar")));
    EXPECT_TRUE(application->getLoopMode());
    help->closeWindow();
}

TEST_F(SXSonopticApplicationHelpTest, OpensTheSongsThatLinksNameWhateverTheyAreCalled) {
    SXOnlineHelp* help = SXOnlineHelp::getSharedOnlineHelp();
    // Each pair is the name as written in the link and the file it has to open. Escapes are
    // decoded as UTF-8 bytes, so %C3%89 becomes É, and %23 and %25 become # and %. Plain spaces
    // are accepted as they are, and a plus sign stays a plus sign.
    const std::pair<const char*, const char*> cases[] = {
        {"My%20Song.sar", "My Song.sar"},
        {"My Other Song.sar", "My Other Song.sar"},
        {"%C3%89t%C3%A9%20n1.sar", "Été n1.sar"},
        {"C+F%23%20100%25.sar", "C+F# 100%.sar"},
    };
    int32_t pageCount = 0;
    for (const auto& [link, name] : cases) {
        // Numbered pages give each case a file of its own, from Tour/1.html to Tour/4.html.
        const std::string page = "Tour/" + std::to_string(++pageCount) + ".html";
        const std::string song = std::string("Tour/") + name;
        write(page,
              std::string("<a href='action://SXNullAction?arrangementName=") + link + "&cycle=1'>Open the song</a>");
        ASSERT_TRUE(document->writeToFile(pathOf(song)));
        help->setHomePath(pathOf(page));
        help->showWindowWithRect({0, 0, 400, 300});
        help->getWindow()->makeKeyAndOrderFront();
        // The case before has switched this on. Without the reset, the last check of this loop
        // would hold even if the link did nothing.
        application->setLoopMode(false);
        ZKView* view = help->getWindow()->getRootView()->getSubviews()->getLastObject<ZKView>();
        // The link is the first text on the page, so a point near the upper left corner hits it.
        // The desktop takes clicks in screen coordinates, hence the conversion.
        const ZKPoint place = view->convertPointToScreen({18, 19});
        desktop.click({static_cast<int>(place.x), static_cast<int>(place.y)});
        EXPECT_TRUE(application->getCurrentDocument()->getFilePath()->isEqual(pathOf(song))) << name;
        EXPECT_TRUE(application->getLoopMode()) << name;
    }
    help->closeWindow();
    help->setWindow(nullptr); // it was one of this desktop
}

TEST_F(SXSonopticApplicationHelpTest, OpensTheSongsAndSoundsBesideAPageButNoScript) {
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    writeMelody("My Voice.wav");
    write("next.xml", "{ actions = ({ action = SXEmptyAllTracksAction; }); }");
    SXOnlineHelp* help = SXOnlineHelp::getSharedOnlineHelp();
    // The studio starts with one document. The song makes it two and the sound three, while the
    // script must open nothing and leaves the count at three. The order of the cases therefore
    // matters.
    for (const auto& [link, documentCount] : {std::pair("Song.sar", 2), {"My%20Voice.wav", 3}, {"next.xml", 3}}) {
        const std::string page = std::string(link) + ".html";
        write(page, std::string("<a href='") + link + "'>Open it</a>");
        help->setHomePath(pathOf(page));
        help->showWindowWithRect({0, 0, 400, 300});
        help->getWindow()->makeKeyAndOrderFront();
        ZKView* view = help->getWindow()->getRootView()->getSubviews()->getLastObject<ZKView>();
        const ZKPoint place = view->convertPointToScreen({18, 19});
        desktop.click({static_cast<int>(place.x), static_cast<int>(place.y)});
        EXPECT_EQ(application->getDocuments()->getCount(), documentCount) << link;
    }
    // Looks at all open songs and not only the one in front, as the script could have run on
    // another.
    for (SXArrangementDocument* each : ZKEach<SXArrangementDocument>(application->getArrangementDocuments()))
        EXPECT_EQ(each->getArrangement()->getMelodiesWithNotes()->getCount(), 1) << "the script would have emptied one";
    help->closeWindow();
    help->setWindow(nullptr); // it was one of this desktop
}

// As after opening a recording, which has only an editor.
TEST_F(SXSonopticApplicationHelpTest, ChangesOnlyTheSongThatALinkNames) {
    write("Loops/index.html");
    ASSERT_TRUE(document->writeToFile(pathOf("Loops/Song.sar")));
    // Saving has not tied the studio's own document to this file, so this opens a further
    // document, which is the one the link will name.
    ASSERT_TRUE(application->openDocumentWithFilePath(pathOf("Loops/Song.sar")));
    const ZKRef<SXArrangementDocument> song = application->getCurrentDocument();
    const ZKRef<SXZoroViewController> arrangement = application->getCurrentController();
    ZKList* melodies = song->getArrangement()->getMelodiesWithNotes();
    // The editor is opened before the arrangement window is closed, so that the song keeps a
    // window and stays open.
    song->createEditorController(ZKList::createWithObjects(melodies->getFirstObject()))->showWindow();
    arrangement->closeAndDetach();
    // Puts another song in front, so that a link acting on the current document would hit the
    // wrong one.
    SXArrangementDocument* other = openNewDocument();
    ASSERT_EQ(application->getCurrentDocument(), other);

    // A help object apart from the shared one, as for a page opened from anywhere. Its home path
    // lies in Loops, which is where "Song.sar" is looked up.
    const ZKRef<SXOnlineHelp> page = ZKNew<SXOnlineHelp>();
    page->setHomePath(pathOf("Loops/index.html"));
    ZKAction* action = ZKAction::actionWithName("SXNullAction"_zk);
    action->getUserInfo()->setObjectForKey("Song.sar"_zk, "arrangementName"_zk);
    page->performLinkAction(action);
    EXPECT_EQ(application->getCurrentDocument(), song);
}

// Pages come from strangers, too.
TEST_F(SXSonopticApplicationHelpTest, LetsNoLinkRunAScriptOrLoseASong) {
    write("Loops/index.html");
    write("Loops/next.xml", "{ actions = ({ action = SXEmptyAllTracksAction; }); }");
    const ZKRef<SXOnlineHelp> page = ZKNew<SXOnlineHelp>();
    page->setHomePath(pathOf("Loops/index.html"));
    const auto follow = [&](ZKString* key, ZKString* value) {
        ZKAction* action = ZKAction::actionWithName("SXNullAction"_zk);
        action->getUserInfo()->setObjectForKey(value, key);
        page->performLinkAction(action);
    };
    // The name is that of an existing file beside the page, but of a script. Had it been run, the
    // melody would be gone.
    follow("arrangementName"_zk, "next.xml"_zk);
    EXPECT_EQ(phrase->getMelodiesWithNotes()->getCount(), 1);

    // Gives the song a change that is not saved, so that closing it has to raise a question.
    // "Cancel" must then keep it open, and the question must come once only.
    phrase->addNewTrack();
    phrase->getUndoManager()->closeCurrentFrame();
    answer("Cancel");
    follow("closeDocuments"_zk, "1"_zk);
    EXPECT_THAT(takeQuestions(), SizeIs(1));
    EXPECT_TRUE(application->getDocuments()->containsObjectIdenticalTo(document));
}

TEST_F(SXSonopticApplicationHelpTest, ScrollsByKeysAsSoonAsItIsOpen) {
    std::string page;
    // Makes the page much taller than the window of 500, so that there is something to scroll.
    for (int32_t line = 0; line < 200; ++line)
        page += "<p>One more thing";
    write("Tour/index.html", page);
    application->showOnlineHelpInFrame({40, 60, 300, 500});
    SXOnlineHelp* help = SXOnlineHelp::getSharedOnlineHelp();
    const auto getPlace = [help] { return findPage(help->getWindow()->getRootView())->getVisibleRect().y; };
    // Nothing is clicked before this key, so the page must have the keyboard focus from the moment
    // it opens.
    desktop.pressKey(platform::Key::Down);
    const float place = getPlace();
    EXPECT_GT(place, 0);
    // The keys of the keypad follow each other, so Keypad0 plus 2 is the 2 key, which scrolls
    // down, and plus 8 is the 8 key, which scrolls up. The text of the digit comes along and must
    // not prevent that.
    desktop.pressKey(static_cast<platform::Key>(static_cast<int>(platform::Key::Keypad0) + 2), u"2", true);
    EXPECT_GT(getPlace(), place);
    desktop.pressKey(static_cast<platform::Key>(static_cast<int>(platform::Key::Keypad0) + 8), u"8", true);
    desktop.pressKey(platform::Key::Up);
    // Two steps down and two steps up, one of each by the keypad, have to cancel out exactly.
    EXPECT_EQ(getPlace(), 0);
    help->closeWindow();
    help->setWindow(nullptr); // it was one of this desktop
}

TEST_F(SXSonopticApplicationHelpTest, OpensWhereItIsToldAndShowsItsMenus) {
    write("Tour/index.html");
    application->showOnlineHelpInFrame({40, 60, 300, 500});
    ZKWindow* window = SXOnlineHelp::getSharedOnlineHelp()->getWindow();
    EXPECT_EQ(window->getFrameOrigin(), (ZKPoint{40, 60}));
    // The height asked for is that of the content, without the frame. The width may exceed the 300
    // asked for, since the menu bar must fit in.
    EXPECT_EQ(window->getContentSize().height, 500);
    EXPECT_GE(window->getContentSize().width, ZKMenuBar::getMenuWidth(window));
    window->close();
    SXOnlineHelp::getSharedOnlineHelp()->setWindow(nullptr); // it was one of this desktop
}

TEST_F(SXSonopticApplicationHelpTest, LetsTheTourAndAPageBeReadBesideANewSong) {
    write("Tour/index.html");
    write("Page.html");
    application->showOnlineHelp();
    // A page opened like a document gets a help window of its own beside the tour, which makes the
    // two that are counted below.
    ASSERT_TRUE(application->openDocumentWithFilePath(pathOf("Page.html")));
    application->keepHelpReadable(ZKSharedList()); // as at the start
    application->newDocument();
    const auto getController = [](const ZKWindow* window) {
        return ZKCast<SXOnlineHelp>(window->getWindowController());
    };
    int32_t pageCount = 0;
    for (const ZKWindow* page : ZKEach<ZKWindow>(ZKWindow::getOpenWindows())) {
        // Only help windows are checked against all others; songs may overlap each other.
        if (!getController(page))
            continue;
        ++pageCount;
        for (const ZKWindow* other : ZKEach<ZKWindow>(ZKWindow::getOpenWindows()))
            EXPECT_TRUE(other == page || !ZKRectsIntersect(page->getFrame(), other->getFrame()));
    }
    // Without this count the test would also pass if no help window were open and nothing had been
    // compared.
    EXPECT_EQ(pageCount, 2);
    SXOnlineHelp::getSharedOnlineHelp()->closeWindow();
    SXOnlineHelp::getSharedOnlineHelp()->setWindow(nullptr); // it was one of this desktop
}

TEST_F(SXSonopticApplicationHelpTest, LetsTheTourBeReadBesideTheFirstSong) {
    write("Tour/index.html");
    application->showOnlineHelp();
    application->newDocument();
    SXOnlineHelp* help = SXOnlineHelp::getSharedOnlineHelp();
    // Some windows lie over the tour already. Those opened from here on must not add to them, and
    // those already there must not be moved.
    const auto formerCount = countWindowsOverTour();
    EXPECT_GT(formerCount, 0);
    ASSERT_TRUE(application->openDocumentWithFilePath(writeMelody("Song.wav")));
    const ZKPoint formerPlace = application->getCurrentController()->getWindow()->getFrameOrigin();
    ASSERT_TRUE(application->openDocumentWithFilePath(writeMelody("Next Song.wav")));
    // Two songs opened in turn must not end up exactly on top of each other while they avoid the
    // tour.
    EXPECT_FALSE(application->getCurrentController()->getWindow()->getFrameOrigin() == formerPlace);
    EXPECT_EQ(countWindowsOverTour(), formerCount) << "beside it, and what the user has left there stays";
    // With an empty list, the windows that were left over the tour until now give way, too.
    application->keepHelpReadable(ZKSharedList());
    EXPECT_EQ(countWindowsOverTour(), 0);

    // Later it may stand where it would without the tour, unless the user has moved it.
    ZKWindow* song = document->getArrangementController()->getWindow();
    // Saves the geometry and reads back the stored x. The preferences hold a dictionary under the
    // window's key, and the place lies in it under the same key; -1 means that no place is stored.
    const auto getStoredX = [song] {
        song->saveGeometry();
        auto* geometry =
            ZKCast<ZKDictionary>(ZKPreferences::getDefaultPreferences()->getObjectForKey(song->getGeometryKey()));
        ZKObject* place = geometry ? geometry->getObjectForKey(song->getGeometryKey()) : nullptr;
        return place ? ZKRectFromObject(place).x : -1;
    };
    // Moving aside for the tour is not remembered as the user's wish, but the move to 500 below
    // is.
    EXPECT_EQ(getStoredX(), -1);
    song->setFrameOrigin({500, 90});
    EXPECT_EQ(getStoredX(), 500);
    help->closeWindow();
    help->setWindow(nullptr); // it was one of this desktop
}

TEST_F(SXSonopticApplicationHelpTest, LetsTheTourBeReadBesideAWindowThatHasNoRoomWhereTheUserWantsIt) {
    write("Tour/index.html");
    application->showOnlineHelp();
    application->keepHelpReadable(ZKSharedList());
    SXOnlineHelp* help = SXOnlineHelp::getSharedOnlineHelp();
    // Opens a new song with its editor window. The reference keeps the window usable for the
    // caller even after it is closed.
    const auto openEditor = [this] {
        application->newDocument();
        SampleApplication::perform(application->getCurrentDocument(), "SXShowEditorWindowAction");
        return ZKRef<ZKWindow>(application->getCurrentController()->getWindow());
    };
    const ZKRef<ZKWindow> first = openEditor();
    const ZKRect area = first->getMonitorWorkArea();
    // The first editor fills the room beside the tour with a gap of 5 on either side. If the tour
    // ended at 600 and the work area at 1600, it would start at 605, be 990 wide and end at 1595.
    const float left = ZKGetEndX(help->getWindow()->getFrame()) + 5;
    first->setContentRect({left, area.y + 300, ZKGetEndX(area) - left - 5, 300}); // at the screen's right edge
    first->saveGeometry();
    const ZKRef<ZKWindow> second = openEditor();
    // The second editor would like the stored place, but the first one stands there. It has to
    // take another that is free of the tour as well.
    EXPECT_FALSE(second->getFrameOrigin() == first->getFrameOrigin());
    EXPECT_EQ(countWindowsOverTour(), 0);
    second->saveGeometry();
    EXPECT_TRUE(ZKIsWindowPlacedByUserOver(second, first->getFrame()));

    // Where he wants it over the tour, it comes up there.
    first->setFrameOrigin({left - 100, area.y + 300});
    first->saveGeometry();
    // Closing frees the stored place, so nothing but the tour could keep the next editor from it.
    first->close();
    EXPECT_LT(openEditor()->getFrameOrigin().x, left);
    help->closeWindow();
    help->setWindow(nullptr); // it was one of this desktop
}

// In the editor of a recording, a further one to be imported needs the window of the song.
TEST_F(SXSonopticApplicationHelpTest, LetsTheTourBeReadBesideTheWindowsThatItTellsOf) {
    write("Tour/index.html");
    application->showOnlineHelp();
    application->keepHelpReadable(ZKSharedList());
    SXOnlineHelp* help = SXOnlineHelp::getSharedOnlineHelp();
    // Carries out a step that must open exactly one window, clear of the tour. The place is saved
    // and must still not count as the user's choice, or it would be kept when the tour is no
    // longer there.
    const auto follow = [this](const char* step) {
        SCOPED_TRACE(step);
        const int32_t windowCount = ZKWindow::getOpenWindows()->getCount();
        SampleApplication::perform(application->getCurrentDocument(), step);
        EXPECT_EQ(ZKWindow::getOpenWindows()->getCount(), windowCount + 1);
        EXPECT_EQ(countWindowsOverTour(), 0);
        ZKWindow* window = application->getCurrentController()->getWindow();
        window->saveGeometry();
        EXPECT_FALSE(ZKIsWindowPlacedByUser(window)) << "it stands there at the next start, too";
    };
    follow("SXShowEditorWindowAction");
    ASSERT_TRUE(application->openDocumentWithFilePath(writeMelody("Whistling.wav")));
    // The sound has opened in an editor alone, so this step adds the window of its song.
    follow("SXShowArrangementWindowAction");
    help->closeWindow();
    help->setWindow(nullptr); // it was one of this desktop
}

} // namespace
