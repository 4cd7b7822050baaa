/*
 * Drives the panels that open files, save them and choose folders, over a small folder tree that
 * is really on disk. Choosing returns when the panel is answered or cancelled, so a test queues
 * its clicks, keys and checks with desktop.later before it asks. Steps queued separately let the
 * panel deal with one before the next, for instance to enter a folder or to bring up a question.
 * Rows count from 0 with folders before files, so the unfiltered tree reads Loops, Vaults, A.aif,
 * b.wav, notes.txt. The answer is a list of paths, empty after a cancel.
 */
#include "ZKUserInterface/Panels/ZKFilePanel.h"

#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Tables/ZKTableColumn.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "tests/Platform/Child.h"
#include "tests/Platform/HangingFolder.h"
#include "tests/Platform/TestFolder.h"
#include "tests/ZKUserInterface/Answers.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// A folder with two folders and some files in it.
class ZKFilePanelTest : public Test, protected WindowFixture {
protected:
    ZKFilePanelTest() {
        // The folders come first because beat.wav is written into Loops. The file .hidden.wav is
        // there to be left out: no expected list of rows has it.
        for (const char* name : {"Vaults", "Loops/Old"})
            std::filesystem::create_directories(folder / name);
        for (const char* name : {"b.wav", "A.aif", "notes.txt", ".hidden.wav", "Loops/beat.wav"})
            folder.write(name, name);
    }

    // Searches depth first, beginning with the view itself, and returns the first match or null.
    template <class T>
    static T* findView(ZKView* view) {
        if (auto* found = ZKCast<T>(view))
            return found;
        for (ZKView* subview : ZKEach<ZKView>(view->getSubviews()))
            if (T* below = findView<T>(subview))
                return below;
        return nullptr;
    }
    // Takes the first open window to be the panel, so it is meant for steps that run while one is
    // shown.
    static ZKView* getContent() { return ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()->getRootView(); }

    // Puts a space after each name, the last one too, and folders bring their own slash: a folder
    // holding Old and beat.wav gives "Old/ beat.wav ".
    std::string getRows() {
        auto* table = findView<ZKTableView>(getContent());
        std::string names;
        for (int32_t row = 0; row < table->getNumberOfRows(); ++row)
            names += ZKCast<ZKString>(table->getValue(row, 0))->getUTF8String() + " ";
        return names;
    }
    // Clicks a little inside the first cell of the row, 20 to the right and 5 down from its
    // corner. A click count of 2 enters a folder.
    void clickRow(int32_t row, int clickCount = 1) {
        auto* table = findView<ZKTableView>(getContent());
        const ZKRect cell = table->getRectOfCell(row, 0);
        const ZKPoint point = table->convertPointToScreen({cell.x + 20, cell.y + 5});
        desktop.click({ZKTruncate(point.x), ZKTruncate(point.y)}, platform::PointerButton::Left, clickCount);
    }
    void keep(const char* name) {
        // Draws what is still pending, so that the picture shows the clicks just made.
        getContent()->getWindow()->displayIfNeeded();
        keepPicture(getContent()->getRootView()->getPlatformWindow()->picture(), name);
    }
    // Overwrites the folder of the question, so tests about where the panel begins call the
    // chooser themselves.
    std::vector<std::string> ask(ZKFileQuestion question) {
        question.folder = folder.path();
        return ZKFileChooser::getCurrent().chooseFiles(question);
    }

    // Declared first so that it is destroyed last, when the application is already gone.
    TestFolder folder;
    const ProductLook look;
    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
};

TEST_F(ZKFilePanelTest, FindsFilesInFolders) {
    desktop.later([&] {
        // The filter leaves out notes.txt, while .hidden.wav is missing although its extension
        // fits.
        EXPECT_EQ(getRows(), "Loops/ Vaults/ A.aif b.wav ");
        EXPECT_GE(findView<ZKTableView>(getContent())->getColumnAtIndex(1)->getWidth(), 120) << "for a date";
        clickRow(1);
        keep("open-panel");
        clickRow(0, 2);
    });
    desktop.later([&] {
        EXPECT_EQ(getRows(), "Old/ beat.wav ");
        clickRow(1);
        pressButton(desktop, "Open");
    });
    EXPECT_THAT(ask({.kind = ZKFileQuestion::OpenFile, .extensions = {"wav", "aif"}}),
                ElementsAre(folder / "Loops/beat.wav"));

    desktop.later([&] {
        clickRow(2);
        // Modifiers stay down until they are set again, so they are released before Return is
        // pressed.
        desktop.holdModifiers(platform::ShiftModifier);
        clickRow(3);
        desktop.holdModifiers(0);
        desktop.pressKey(platform::Key::Enter, u"\r");
    });
    EXPECT_THAT(ask({.kind = ZKFileQuestion::OpenFiles}), ElementsAre(folder / "A.aif", folder / "b.wav"));
}

TEST_F(ZKFilePanelTest, SavesUnderTheTypedNameAlsoWhereTheKeyThatHasOpenedItIsHeld) {
    desktop.later([&] {
        // Stands for the Return that opened the panel and is still held. Had a repeat been taken,
        // the answer would be Cello.
        desktop.repeatKey({.kind = platform::InputEvent::Kind::KeyDown, .key = platform::Key::Enter, .text = u"\r"}, 5);
        desktop.type(u"Mine");
        desktop.pressKey(platform::Key::Enter, u"\r");
    });
    EXPECT_THAT(ask({.kind = ZKFileQuestion::SaveFile, .fileName = "Cello"}), ElementsAre(folder / "Mine"));
}

TEST_F(ZKFilePanelTest, ChoosesRangesAndSingleFilesWithTheirKeys) {
    // Lets the modifier go after the click, so that a plain clickRow afterwards is really plain.
    const auto clickWith = [&](int modifiers, int32_t row) {
        desktop.holdModifiers(modifiers);
        clickRow(row);
        desktop.holdModifiers(0);
    };
    for (const char* name : {"c.wav", "d.wav", "e.wav"})
        folder.write(name, name);
    desktop.later([&] { // 0 Loops, 1 Vaults, 2 A, 3 b, 4 c, 5 d, 6 e, 7 notes
        // Shift selects from the last plain click: 3 to 7, then 3 to 6 as row 3 stays the fixed
        // end. Control toggles one row, so 4 goes out and 2 comes in, which leaves 2, 3, 5 and 6:
        // A, b, d and e.
        clickRow(3);
        clickWith(platform::ShiftModifier, 7);
        clickWith(platform::ShiftModifier, 6);
        clickWith(platform::ControlModifier, 4);
        clickWith(platform::ControlModifier, 2);
        pressButton(desktop, "Open");
    });
    EXPECT_THAT(ask({.kind = ZKFileQuestion::OpenFiles}),
                UnorderedElementsAre(folder / "A.aif", folder / "b.wav", folder / "d.wav", folder / "e.wav"));
    desktop.later([&] {
        clickRow(2);
        clickWith(platform::ShiftModifier, 6);
        clickRow(4); // this one alone
        pressButton(desktop, "Open");
    });
    EXPECT_THAT(ask({.kind = ZKFileQuestion::OpenFiles}), ElementsAre(folder / "c.wav"));
    desktop.later([&] {
        clickRow(2);
        clickWith(platform::ShiftModifier, 4);
        // The plain click moves the fixed end from 2 to 4, so the next Shift click selects 4 and
        // 5. With the old end it would select 2 to 5.
        clickRow(4);
        clickWith(platform::ShiftModifier, 5);
        pressButton(desktop, "Open");
    });
    EXPECT_THAT(ask({.kind = ZKFileQuestion::OpenFiles}), ElementsAre(folder / "c.wav", folder / "d.wav"));
}

TEST_F(ZKFilePanelTest, BeginsBesideTheLastDocument) {
    application->noteRecentDocument(
        ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder / "Loops/beat.wav")));
    desktop.later([&] {
        EXPECT_EQ(getRows(), "Old/ beat.wav ");
        pressButton(desktop, "Cancel");
    });
    // No folder is given, so the panel has to take that of the document noted above.
    ZKFileChooser::getCurrent().chooseFiles({.kind = ZKFileQuestion::OpenFile});
}

TEST_F(ZKFilePanelTest, BeginsAtHomeWhereTheLastFolderAndThatOfTheLastDocumentAreGone) {
    setenv("HOME", folder.path().c_str(), 1);
    application->noteRecentDocument(
        ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder / "Loops/beat.wav")));
    desktop.later([&] { pressButton(desktop, "Cancel"); });
    // This cancelled round leaves Loops/Old behind as the last folder used.
    ZKFileChooser::getCurrent().chooseFiles({.kind = ZKFileQuestion::OpenFile, .folder = folder / "Loops/Old"});
    // Renaming Loops takes away both the last folder and that of the last document, which leaves
    // HOME to begin in.
    std::filesystem::rename(folder / "Loops", folder / "Beats");
    desktop.later([&] {
        EXPECT_EQ(getRows(), "Beats/ Vaults/ A.aif b.wav notes.txt ");
        pressButton(desktop, "Cancel");
    });
    ZKFileChooser::getCurrent().chooseFiles({.kind = ZKFileQuestion::OpenFile});
}

TEST_F(ZKFilePanelTest, BeginsAtHomeWhereTheDiskOfTheLastDocumentDoesNotAnswer) {
    // Home is Vaults and not the top of the tree, so that showing it need not look at Loops, which
    // is made to hang below.
    setenv("HOME", (folder / "Vaults").c_str(), 1);
    folder.write("Vaults/Solo.wav", "");
    // The rows are compared inside the child, and the result comes out as its success or failure.
    Child child([&] {
        hangFolderWithItsFiles(folder / "Loops");
        application->noteRecentDocument(
            ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder / "Loops/beat.wav")));
        std::string rows;
        desktop.later([&] {
            rows = getRows();
            pressButton(desktop, "Cancel");
        });
        ZKFileChooser::getCurrent().chooseFiles({.kind = ZKFileQuestion::OpenFile});
        return rows == "Solo.wav ";
    });
    EXPECT_TRUE(child.succeeds());
}

TEST_F(ZKFilePanelTest, IsUsedWithKeysAlsoAfterAnotherWindowHadThem) {
    desktop.later([&] {
        // The song window takes the keyboard on the same workspace, and the panel still has to get
        // the keys that follow.
        window->getRootView()->getPlatformWindow()->takeKeyboard();
        // Nothing is selected at first, so three presses go to rows 0, 1 and 2, the last being
        // A.aif.
        for (int row = 0; row <= 2; ++row)
            desktop.pressKey(platform::Key::Down);
        desktop.pressKey(platform::Key::Enter, u"\r");
    });
    EXPECT_THAT(ask({.kind = ZKFileQuestion::OpenFile}), ElementsAre(folder / "A.aif"));
}

TEST_F(ZKFilePanelTest, LeavesAFolderWithAKey) {
    ZKFileQuestion question{.kind = ZKFileQuestion::OpenFile};
    question.folder = folder / "Loops/Old";
    desktop.later([&] {
        // Two presses lead from Loops/Old to Loops and from there to the top.
        for (int level = 0; level <= 1; ++level)
            desktop.pressKey(platform::Key::Backspace, u"\b");
        EXPECT_EQ(getRows(), "Loops/ Vaults/ A.aif b.wav notes.txt ");
        desktop.pressKey(platform::Key::Escape, u"\x1b");
    });
    ZKFileChooser::getCurrent().chooseFiles(question);
}

TEST_F(ZKFilePanelTest, ChoosesFolders) {
    desktop.later([&] {
        // Files are not listed here. With no row selected, Choose answers with the folder that is
        // shown.
        EXPECT_EQ(getRows(), "Loops/ Vaults/ ");
        pressButton(desktop, "Choose");
    });
    EXPECT_THAT(ask({.kind = ZKFileQuestion::ChooseFolder}), ElementsAre(folder.path()));
    desktop.later([&] { clickRow(0, 2); });
    desktop.later([&] {
        // The double click has entered Loops, where row 0 is Old.
        clickRow(0);
        pressButton(desktop, "Choose");
    });
    EXPECT_THAT(ask({.kind = ZKFileQuestion::ChooseFolder}), ElementsAre(folder / "Loops/Old"));
}

TEST_F(ZKFilePanelTest, IsCancelledWithEscapeWhereverTheKeyboardIs) {
    for (const auto kind : {ZKFileQuestion::OpenFile, ZKFileQuestion::ChooseFolder, ZKFileQuestion::SaveFile}) {
        desktop.later([&] { desktop.pressKey(platform::Key::Escape, u"\x1b"); });
        EXPECT_THAT(ask({.kind = kind, .fileName = "notes"}), IsEmpty());
    }
}

TEST_F(ZKFilePanelTest, IsAnsweredByADevice) {
    // Selects A.aif, sends the named action, then presses Escape so that the panel ends in any
    // case. If performOK were ignored, the answer would be empty.
    const auto answerWith = [this](const char* actionName) {
        desktop.later([this] { clickRow(2); });
        desktop.later(
            [=, this] { application->sendAction(ZKAction::actionWithName(ZKString::createWithCString(actionName))); });
        desktop.later([this] { desktop.pressKey(platform::Key::Escape, u"\x1b"); });
        return ask({.kind = ZKFileQuestion::OpenFile});
    };
    EXPECT_THAT(answerWith("performOK"), ElementsAre(folder / "A.aif"));
    EXPECT_THAT(answerWith("performCancel"), IsEmpty());
}

TEST_F(ZKFilePanelTest, AsksBeforeItReplacesAFile) {
    ZKFileQuestion question{.kind = ZKFileQuestion::SaveFile, .fileName = "notes", .extensions = {"txt", "xml"}};
    // Gets the extension without its dot, so notes and txt become notes.txt, which exists and
    // brings up the question about replacing.
    question.completePath = [](const std::string& path, const std::string& extension) {
        return path + "." + extension;
    };
    desktop.later([&] { keep("save-panel"); });
    desktop.later([&] { pressButton(desktop, "Save"); });
    desktop.later([&] { desktop.pressKey(platform::Key::Enter, u"\r"); }); // it exists, and Return keeps it
    desktop.later([&] {
        desktop.type(u"ideas");
        desktop.pressKey(platform::Key::Enter, u"\r");
    });
    EXPECT_THAT(ask(question), ElementsAre(folder / "ideas.txt"));
    // The question is used again and starts from notes once more. Down moves the type from txt to
    // xml, and notes.xml does not exist, so Save answers without asking.
    desktop.later([&] { pressButton(desktop, "*.txt"); });
    desktop.later([&] { desktop.pressKey(platform::Key::Down); });
    desktop.later([&] { desktop.pressKey(platform::Key::Enter, u"\r"); });
    desktop.later([&] { pressButton(desktop, "Save"); });
    EXPECT_THAT(ask(question), ElementsAre(folder / "notes.xml"));
}

TEST_F(ZKFilePanelTest, WaitsOutOfSightWhileTheUserIsOnAnotherWorkspace) {
    desktop.later([&] {
        platform::Window* song = window->getRootView()->getPlatformWindow();
        // With the song on another workspace, the panel must neither take the keyboard back nor be
        // cancelled by Escape. Otherwise the check of hasKeyboard fails or the answer is empty.
        desktop.moveToWorkspace(*song, 1);
        song->takeKeyboard(); // as desktops give it to a window there
        EXPECT_TRUE(song->hasKeyboard());
        desktop.pressKey(platform::Key::Escape, u"\x1b");
    });
    desktop.later([&] {
        getContent()->getRootView()->getPlatformWindow()->takeKeyboard();
        clickRow(2);
        pressButton(desktop, "Open");
    });
    EXPECT_THAT(ask({.kind = ZKFileQuestion::OpenFile}), ElementsAre(folder / "A.aif"));
}

TEST_F(ZKFilePanelTest, WaitsWhileTheUserLooksAtAnotherWindow) {
    const auto pressReturn = [this] { desktop.pressKey(platform::Key::Enter, u"\r"); };
    // The first Return tries to save notes.txt and brings up the question, which the second one
    // declines. The panel then has to live through losing the keyboard and take a new name.
    desktop.later(pressReturn);
    desktop.later(pressReturn); // the file exists, and is kept
    desktop.later([&] { window->getRootView()->getPlatformWindow()->takeKeyboard(); });
    desktop.later([&] {
        getContent()->getRootView()->getPlatformWindow()->takeKeyboard();
        desktop.type(u"ideas.txt");
        pressReturn();
    });
    EXPECT_THAT(ask({.kind = ZKFileQuestion::SaveFile, .fileName = "notes.txt"}), ElementsAre(folder / "ideas.txt"));
}

TEST_F(ZKFilePanelTest, GoesOnWithTheNameWhereTheUserHasLeftIt) {
    // Goes to the other window and back before typing, then moves the caret left by stepsLeft. The
    // text is a view that the queued step copies, so it must point to something that lasts, such
    // as a literal.
    const auto typeLater = [this](std::u16string_view text, int stepsLeft = 0) {
        desktop.later([this] {
            window->getRootView()->getPlatformWindow()->takeKeyboard();
            getContent()->getRootView()->getPlatformWindow()->takeKeyboard();
        });
        desktop.later([=, this] {
            desktop.type(text);
            for (int step = 0; step < stepsLeft; ++step)
                desktop.pressKey(platform::Key::Left);
        });
    };
    // My Hat replaces Song, and s makes it My Hats. Four steps left put the caret before Hats,
    // where Hi- goes in, giving My Hi-Hats. If coming back selected the name or moved the caret,
    // the result would differ.
    typeLater(u"My Hat"); // in place of the name that was there
    typeLater(u"s", 4);
    typeLater(u"Hi-");
    desktop.later([&] { desktop.pressKey(platform::Key::Enter, u"\r"); });
    EXPECT_THAT(ask({.kind = ZKFileQuestion::SaveFile, .fileName = "Song"}), ElementsAre(folder / "My Hi-Hats"));
}

TEST_F(ZKFilePanelTest, WaitsForANameAndGoesToAFolderOfThatName) {
    // Return without a name leaves the panel waiting. Loops is a folder and is entered, the second
    // empty Return waits there, and new becomes the file Loops/new.
    for (const char16_t* typed : {u"", u"Loops", u"", u"new"})
        desktop.later([&, typed] {
            if (*typed)
                desktop.type(typed);
            desktop.pressKey(platform::Key::Enter, u"\r");
        });
    EXPECT_THAT(ask({.kind = ZKFileQuestion::SaveFile}), ElementsAre(folder / "Loops/new"));
}

TEST_F(ZKFilePanelTest, GoesToAFolderThatIsTypedAsOneAlsoWhereNamesGetAnExtension) {
    // Entries written as folders are gone to, not given the extension. The absolute path leads to
    // Loops/Old, and the answer shows that the Air entry does not move the panel from there. The
    // last entry has no slash and is taken as a file name, which completePath turns into
    // Loops.sar.
    for (const std::string& typed :
         {std::string("Missing/"), std::string("Vaults/"), std::string("../.."), std::string("/"),
          folder / "Loops/Old/.", std::string("../../../../../../../../../Air"), std::string("Loops")})
        desktop.later([&, typed] {
            desktop.type(ZKString::createWithUTF8String(typed)->getUniCharsView());
            desktop.pressKey(platform::Key::Enter, u"\r");
        });
    EXPECT_THAT(ask({.kind = ZKFileQuestion::SaveFile,
                     .completePath = [](const std::string& path, const std::string&) { return path + ".sar"; }}),
                ElementsAre(folder / "Loops/Old/Loops.sar"));
}

} // namespace
