/*
 * Drives the commands for bug reports, checklists and the tester's environment through a launched
 * application, and checks what ZKReportLastCrash makes of the previous run. Commands are performed
 * by name on a responder; where one asks for a file, the test puts the reply into chooser.answer
 * beforehand and then finds the result as the last document of the application. The crash tests
 * turn on the setting "applicationCrashed": it stays YES while a run goes on and becomes NO when
 * the run ends itself, so the order in which a test sets it, launches and ends the program decides
 * the outcome.
 */
#include "Common/Application/Reports/ZKReportCommands.h"

#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Reports/Checklists/ZKBetaChecklist.h"
#include "Common/Application/Reports/Checklists/ZKBetaChecklistChapter.h"
#include "Common/Application/Reports/Checklists/ZKBetaChecklistChapterTemplate.h"
#include "Common/Application/Reports/Checklists/ZKBetaChecklistController.h"
#include "Common/Application/Reports/Checklists/ZKBetaChecklistDocument.h"
#include "Common/Application/Reports/Checklists/ZKBetaChecklistLine.h"
#include "Common/Application/Reports/Checklists/ZKBetaChecklistLineTemplate.h"
#include "Common/Application/Reports/Checklists/ZKBetaChecklistState.h"
#include "Common/Application/Reports/ZKBetaChecklistEnvironment.h"
#include "Common/Application/Reports/ZKBugReport.h"
#include "Common/Application/Reports/ZKBugReportDocument.h"
#include "Common/Application/Reports/ZKBugReportWindowController.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"
#include "ZKUserInterface/Tables/ZKOutlineView.h"
#include "ZKUserInterface/Text/ZKTextView.h"
#include "tests/Common/Application/Application/SampleProgram.h"
#include "tests/ZKUserInterface/Pictures.h"

#include <gmock/gmock.h>

#include <csignal>

using namespace testing;

namespace {

class ZKReportCommandsTest : public Test, protected SampleProgram {
protected:
    // SampleProgram is a base, so its folder exists already. The variables have to be set before a
    // test calls launch(), so that what the program puts into its temporary and cache directories
    // lands in that folder; the test of the crash records relies on "caches" being the cache
    // directory.
    ZKReportCommandsTest() {
        setenv("TMPDIR", folder.path().c_str(), 1);
        setenv("XDG_RUNTIME_DIR", folder.path().c_str(), 1);
        setenv("XDG_CACHE_HOME", (folder / "caches").c_str(), 1);
    }
    // Runs before the destructor of SampleProgram, so the program and its folder are still there.
    // The program is null where a test has ended it itself.
    ~ZKReportCommandsTest() override {
        if (program)
            closeDocuments();
        // The log path is not a member of the fixture and would go on pointing into the folder of
        // a test that is over.
        ZKSetLogFilePath(nullptr);
        unsetenv("TMPDIR");
        unsetenv("XDG_CACHE_HOME");
    }

    // Goes over a copy of the list, because a document whose windows close may leave the
    // application's own list during the loop. The program must not be null.
    void closeDocuments() {
        for (ZKDocument* document :
             ZKEach<ZKDocument>(ZKList::createWithList(program->getApplication()->getDocuments())))
            document->closeWindows();
    }
    void writeLog(const std::string& text) {
        folder.write("Sonoptic.log", text);
        ZKSetLogFilePath(pathOf("Sonoptic.log"));
    }
    /// With the settings as they come from the disk. Answers the first line of the crash report that opens, if one
    /// does.
    std::string startAgain() {
        // The old run has to end before the settings are saved, because an ending run still
        // changes "applicationCrashed". On the first call there is no program, and the settings
        // are saved as the test left them.
        if (program)
            closeDocuments();
        program = nullptr;
        ZKPreferences* settings = ZKPreferences::getDefaultPreferences();
        settings->save();
        // The results are dropped: the call is made for its effect on the settings, which then
        // hold what the file says. The keys are copied first, since the settings may change under
        // the loop.
        for (ZKString* key : ZKEach<ZKString>(ZKList::createWithList(settings->getSettings()->getKeys())))
            settings->getStoredObjectForKey(key);
        launch();
        ZKReportLastCrash();
        auto* document = getLastDocument<ZKBugReportDocument>();
        // Without a report the answer is "(none)". That has no carriage return, so find() gives
        // npos and substr() returns it whole; a crash log is cut before its first one.
        const std::string text = document ? document->getReport()->getCrashLog()->getUTF8String() : "(none)";
        return text.substr(0, text.find('\r'));
    }
    static void perform(ZKResponder* responder, const char* name) {
        responder->performAction(ZKAction::actionWithName(ZKString::createWithCString(name)));
    }
    // Does by hand what otherwise follows an event, then draws the first open window and keeps its
    // picture under the given name. At least one window has to be open.
    void finishEvent(const char* pictureName) {
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        ZKRunPostEventProcessing(nullptr);
        ZKWindow* window = ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>();
        window->display();
        keepPicture(window->getRootView()->getPlatformWindow()->picture(), pictureName);
    }
    // Null if the last document is of another type, which the tests use to find out that no report
    // was opened. A document that was just made or opened is expected at the end of the list.
    template <class Document>
    Document* getLastDocument() {
        return ZKCast<Document>(program->getApplication()->getDocuments()->getLastObject());
    }
    // Searches depth first and answers the view itself if it fits, otherwise the first match among
    // its subviews in their order, or null.
    static ZKTextView* findEditableText(ZKView* view) {
        if (auto* text = ZKCast<ZKTextView>(view); text && text->isEditable())
            return text;
        for (ZKView* subview : ZKEach<ZKView>(view->getSubviews()))
            if (ZKTextView* text = findEditableText(subview))
                return text;
        return nullptr;
    }
    static std::vector<std::string> getTitles(ZKMenu* menu) {
        std::vector<std::string> titles;
        for (ZKMenuItem* item : ZKEach<ZKMenuItem>(menu->getItems()))
            titles.push_back(item->getTitle()->getUTF8String());
        return titles;
    }
    /// One chapter in the other, with a line in each.
    void writeChecklistTemplate() {
        // The line goes in before the chapter is returned, so whatever is added later comes after
        // it: "All" holds "Starts" and then "Transport", which holds "Plays".
        // WorkThroughAChecklist counts on this order.
        const auto makeChapter = [](ZKString* title, ZKString* lineTitle) {
            ZKRef<ZKBetaChecklistChapterTemplate> chapter = ZKNew<ZKBetaChecklistChapterTemplate>();
            const ZKRef<ZKBetaChecklistLineTemplate> line = ZKNew<ZKBetaChecklistLineTemplate>();
            chapter->setTitle(title);
            line->setTitle(lineTitle);
            chapter->addSubitem(line);
            return chapter;
        };
        const auto all = makeChapter("All"_zk, "Starts"_zk);
        // This name comes back as the proposed file name "First Round.zkbc" when a checklist is
        // made from the template.
        all->setValueForKey("First Round"_zk, "defaultFileName"_zk);
        all->addSubitem(makeChapter("Transport"_zk, "Plays"_zk));
        ZKApplication* application = program->getApplication();
        // The template is found by the title of the application, so the program must have been
        // launched before. The folder becomes a resource directory only after the file is written;
        // if writing fails, ASSERT_TRUE leaves this function, but not the test that called it.
        const std::string name = application->getTitle()->getUTF8String() + ".bctemplate";
        ASSERT_TRUE(ZKNew<ZKKeyValueArchiver>()->writeRootObjectToFile(all, pathOf(name)));
        application->addResourceDirectory(
            ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder.path())));
    }
};

TEST_F(ZKReportCommandsTest, OfferChecklistsWhereThereIsATemplate) {
    launch();
    ZKMenuItem* reports = findMenuItem("?/Report");
    ASSERT_TRUE(reports);
    EXPECT_THAT(getTitles(reports->getSubmenu()),
                ElementsAre("New Report", "Open Report", "Environment...", "Autocreate Report"));
    EXPECT_TRUE(findMenuItem("?/Report/Autocreate Report")->isChecked());
    // The menu bar was made before there was a template. So a new Report item is created
    // afterwards, and its titles are compared with those above: the two check-list commands and
    // the autosave item are added.
    writeChecklistTemplate();
    EXPECT_THAT(getTitles(ZKBugReportWindowController::createReportMenuItem()->getSubmenu()),
                ElementsAre("New Report", "Open Report", "New Check-List", "Open Check-List", "Environment...",
                            "Autocreate Report", "Autosave CheckList"));
}

TEST_F(ZKReportCommandsTest, WriteAReportAndOpenItAgain) {
    perform(launch(), "newBugReport");
    finishEvent("BugReport");
    // The reference keeps the document alive after its windows have closed, since its window
    // controllers are counted once more then.
    const ZKRef<ZKBugReportDocument> document = getLastDocument<ZKBugReportDocument>();
    ASSERT_TRUE(document);
    EXPECT_THAT(document->getReport()->getBugReport()->getUTF8String(), StartsWith("ENTER DETAILS HERE...\n\n"));
    EXPECT_THAT(
        findText(document->getWindowControllers()->getFirstObject<ZKViewController>()->getWindow()->getRootView()),
        HasSubstr("send the file to"));

    document->getReport()->setValueForKey("It is out of tune."_zk, "bugReport"_zk);
    EXPECT_TRUE(document->isDocumentEdited());
    // With no file chosen, the save is given up and the window has to stay open, because the
    // document has unsaved text. The second press, with an answer, saves and closes.
    pressButton(desktop, "Save and Close"); // nothing is chosen
    EXPECT_FALSE(document->getWindowControllers()->getCount() == 0) << "the text would be lost";
    EXPECT_THAT(chooser.lastQuestion.fileName, MatchesRegex(".+_[0-9]{8}_[0-9]{4}\\.zkbr"));
    chooser.answer = {folder / "Tuning.zkbr"};
    pressButton(desktop, "Save and Close");
    EXPECT_EQ(document->getWindowControllers()->getCount(), 0);
    EXPECT_EQ(getSetting("lastSavedBugReport"), folder / "Tuning.zkbr");

    // The chooser is expected to start in the folder of the report that was saved last, and the
    // text has to come back from the file.
    chooser.answer = {folder / "Tuning.zkbr"};
    perform(program->getApplication(), "openBugReport");
    EXPECT_EQ(chooser.lastQuestion.folder, folder.path());
    ASSERT_TRUE(getLastDocument<ZKBugReportDocument>());
    EXPECT_EQ(getLastDocument<ZKBugReportDocument>()->getReport()->getBugReport()->getUTF8String(),
              "It is out of tune.");
}

TEST_F(ZKReportCommandsTest, KeepTheWordsThatAreBeingTypedInACrash) {
    // A new document has no file to lay the copy beside, and the copy is expected in the home
    // directory. So that has to be the test's folder before the program is launched.
    setenv("HOME", folder.path().c_str(), 1);
    perform(launch(), "newBugReport");
    auto* document = getLastDocument<ZKBugReportDocument>();
    ZKWindow* window = ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>();
    // The window is displayed first so that the views have their places before one of them is
    // converted to screen coordinates. The point lies 5 inside the text view's corner, and the
    // click gives it the keyboard.
    window->displayIfNeeded();
    const ZKPoint place = findEditableText(window->getRootView())->convertPointToScreen({5, 5});
    desktop.click({ZKTruncate(place.x), ZKTruncate(place.y)});
    desktop.type(u"It is out of tune.");
    // Nothing has ended the typing yet, so the words may still be in the text view alone. Keeping
    // copies must fetch them from there, yet leave the document edited and without a file path, as
    // the copy is not its file.
    ZKList* sentences = program->getApplication()->keepCopies();
    EXPECT_EQ(sentences->getFirstObject<ZKString>()->getUTF8String(),
              "The unsaved changes of a new document are in " + folder / "Untitled (unsaved changes).zkbr" + ".");
    EXPECT_TRUE(document->isDocumentEdited());
    EXPECT_EQ(document->getFilePath(), nullptr);
    // A second document reads the copy, so the words can come from nowhere but the file. HasSubstr
    // is used because a new report begins with a text of its own.
    const ZKRef<ZKBugReportDocument> copy = ZKNew<ZKBugReportDocument>();
    ASSERT_TRUE(copy->readFromFile(pathOf("Untitled (unsaved changes).zkbr")));
    EXPECT_THAT(copy->getReport()->getBugReport()->getUTF8String(), HasSubstr("It is out of tune."));
}

TEST_F(ZKReportCommandsTest, KeepWhatTheTesterSaysOfHisComputer) {
    perform(launch(), "openBetaCheckListEnvironment");
    finishEvent("TestEnvironment");
    ZKBetaChecklistEnvironment* environment = ZKBetaChecklistEnvironment::getSharedEnvironment();
    environment->setValueForKey("Studio"_zk, "computer"_zk);
    set("environment", nullptr);
    ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()->performClose();
    // The setting was cleared just before, while the window was open, so a value can only have
    // been written by closing it.
    EXPECT_THAT(getSetting("environment"), Ne("(none)"));
    perform(program->getApplication(), "openBetaCheckListEnvironment");
    EXPECT_EQ(ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()->getTitle()->getUTF8String(), "Test Environment");
    ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()->performClose();
}

TEST_F(ZKReportCommandsTest, WorkThroughAChecklist) {
    launch();
    writeChecklistTemplate();
    // A new checklist asks for its file at once, which is why the document counts as unedited
    // right after the command.
    chooser.answer = {folder / "Round.zkbc"};
    perform(program->getApplication(), "newBetaCheckList");
    EXPECT_EQ(chooser.lastQuestion.fileName, "First Round.zkbc");
    auto* document = getLastDocument<ZKBetaChecklistDocument>();
    ASSERT_TRUE(document);
    EXPECT_FALSE(document->isDocumentEdited());

    auto* controller = document->getWindowControllers()->getFirstObject<ZKBetaChecklistController>();
    auto* outline = ZKCast<ZKOutlineView>(controller->getValueForKey("outlineView"_zk));
    outline->expandAllRows();
    // The root chapter has no row of its own: row 0 is "Starts", row 1 the chapter "Transport" and
    // row 2 its line "Plays".
    ASSERT_EQ(outline->getNumberOfRows(), 3);
    // The values go into column 1. The line in row 2 gets its state first and the chapter above it
    // is given another one last, so the check for "crash" below also shows that the chapter's
    // value doesn't reach its line.
    outline->selectRow(2);
    outline->sendActionForClickCount(1);
    outline->setValue("crash"_zk, 2, 1);
    outline->setValue("not set"_zk, 0, 1);
    outline->setValue("ok"_zk, 1, 1); // a chapter
    finishEvent("Checklist");
    EXPECT_TRUE(document->isDocumentEdited());
    auto* line = ZKCast<ZKBetaChecklistLine>(outline->getItemAtRow(2));
    ASSERT_TRUE(line);
    EXPECT_EQ(line->getReportTitle()->getUTF8String(), "crash");
    EXPECT_EQ(line->getCheckList(), document->getChecklist());
    line->getBugReport()->setBugReport("It stops."_zk);

    set("autoSaveBugReport", ZKNumber::createWithBool(true));
    // Called directly, as if the user had gone to another window. With the autosave setting just
    // turned on, this has to save the checklist, so it is no longer edited.
    controller->windowDidResignKey();
    EXPECT_FALSE(document->isDocumentEdited());

    chooser.answer = {folder / "Round.zkbc"};
    perform(program->getApplication(), "openBetaCheckList");
    // If the open document were merely brought forward, the checks below would see its values in
    // memory and prove nothing about the file.
    ASSERT_NE(getLastDocument<ZKBetaChecklistDocument>(), document);
    // Follows the order of the template: the last item of the root is "Transport" and its first
    // item is "Plays", the line that was in row 2.
    ZKBetaChecklistChapter* root = getLastDocument<ZKBetaChecklistDocument>()->getChecklist()->getRootChapter();
    auto* chapter = ZKCast<ZKBetaChecklistChapter>(root->getSubitems()->getLastObject());
    line = ZKCast<ZKBetaChecklistLine>(chapter->getSubitems()->getFirstObject());
    ASSERT_TRUE(line);
    ASSERT_TRUE(line->getState());
    EXPECT_EQ(line->getState()->getTitle()->getUTF8String(), "crash");
    EXPECT_EQ(line->getBugReport()->getBugReport()->getUTF8String(), "It stops.");
    // The way back from a report to its line has to be restored when the file is read.
    EXPECT_EQ(line->getBugReport()->getOwner(), line);
}

TEST_F(ZKReportCommandsTest, ReportTheLastCrash) {
    // Log and setting are in place before the launch, as a run that did not end itself would have
    // left them.
    writeLog("-- begin callstack ---\r\nWriting succeeded\r\n-- end callstack ---\r\n");
    set("applicationCrashed", ZKNumber::createWithBool(true));
    launch();
    ZKReportLastCrash();
    finishEvent("CrashReport");
    auto* document = getLastDocument<ZKBugReportDocument>();
    ASSERT_TRUE(document);
    EXPECT_THAT(document->getReport()->getCrashLog()->getUTF8String(), HasSubstr("Writing succeeded\r"));
    // The present run counts as crashed until it ends, so that a sudden end needs no action of its
    // own to be noticed.
    EXPECT_EQ(getSetting("applicationCrashed"), "YES");
    closeDocuments();
    // Ending with a failure status is still an end of its own accord, so the setting must become
    // NO.
    ZKTask::getCurrentTask()->setTerminationStatus(EXIT_FAILURE); // a script has failed
    program = nullptr;
    EXPECT_EQ(getSetting("applicationCrashed"), "NO");
}

// Another program may have ended as it should meanwhile, and the clock may have been set back.
TEST_F(ZKReportCommandsTest, ReportEachCrashOnceWithItsRecord) {
    writeLog("hello");
    std::filesystem::create_directories(folder / "caches/orvo");
    const std::string record = folder.write("caches/orvo/zkminidump.dmp", "signal 11");
    // A record that is there at the first start, with nothing noted about it yet, is not reported.
    // The starts that follow compare with what this one has noted.
    EXPECT_EQ(startAgain(), "(none)") << "earlier versions have told of it";
    std::filesystem::remove(record);
    EXPECT_EQ(startAgain(), "(none)");
    folder.write("caches/orvo/zkminidump.dmp", "signal 11");
    // The second date is one second earlier than the first, so a record has to count as new when
    // its date differs, not when it is later. For either date the first start reports it and the
    // second one doesn't.
    for (const int64_t date : {1'000'000'001, 1'000'000'000}) {
        platform::setModificationTime(record, date);
        EXPECT_EQ(startAgain(), "minidump " + record + " added");
        EXPECT_EQ(startAgain(), "(none)");
    }
    // The run has to end before the setting is made, because its end would turn YES into NO. The
    // record is still the one already reported, so this time the report says that there is no
    // minidump.
    program = nullptr;
    set("applicationCrashed", ZKNumber::createWithBool(true)); // it was killed
    EXPECT_EQ(startAgain(), "no minidump @ " + record);
}

TEST_F(ZKReportCommandsTest, TakeARunThatEndsWhileTheNextOneStartsForNoCrash) {
    set("applicationCrashed", ZKNumber::createWithBool(true));
    ASSERT_TRUE(ZKPreferences::getDefaultPreferences()->save());
    launch();
    // A second ZKPreferences plays the previous run, which writes its NO to the file after this
    // run has read YES. ZKReportLastCrash has to notice the later value and open nothing.
    const auto preferencesOfLastRun = ZKNew<ZKPreferences>();
    preferencesOfLastRun->setObjectForKey(ZKNumber::createWithBool(false), "applicationCrashed"_zk);
    ASSERT_TRUE(preferencesOfLastRun->save());
    ZKReportLastCrash();
    EXPECT_FALSE(getLastDocument<ZKBugReportDocument>());
    EXPECT_EQ(getSetting("applicationCrashed"), "YES") << "until it ends itself";
}

// Who asks it to end may lose his patience while a question is open.
TEST_F(ZKReportCommandsTest, TakeARunThatWasAskedToEndForNoCrash) {
    SXSonopticApplication* application = launch();
    program->open({});
    auto* song = getLastDocument<SXArrangementDocument>();
    // Gives the song an unsaved change, so that ending the program leads to a question. Closing
    // the frame completes the change for the undo manager.
    song->getArrangement()->addNewTrack();
    song->getUndoManager()->closeCurrentFrame();
    ZKReportLastCrash();
    EXPECT_EQ(getSetting("applicationCrashed"), "YES");

    std::string hasCrashed;
    // Both wait for the alert that is opened below. The signal comes first, and the setting is
    // read while the question is still open, so NO must be written before anybody answers.
    desktop.later([] { std::raise(SIGTERM); });
    desktop.later([&] { hasCrashed = getSetting("applicationCrashed"); });
    answerAlert(desktop, "OK", [&] { application->runAlertPanel("Open"_zk, "It is damaged."_zk, "OK"_zk); });
    EXPECT_EQ(hasCrashed, "NO");

    // The empty task is there to give runOnce an event, after which the request to end is taken
    // up. Cancelling keeps the program running, so the setting has to return to YES.
    desktop.later([] {}); // with the next event he is asked
    EXPECT_EQ(answerAlert(desktop, "Cancel", [this] { program->runOnce(0); }),
              "At least one document has unsaved changes.");
    EXPECT_EQ(getSetting("applicationCrashed"), "YES") << "it goes on";
    song->clearUndoHistory();
}

} // namespace
