/*
 * Runs an application with simple documents against a simulated desktop: it opens files, asks
 * about unsaved changes before quitting, keeps copies of unsaved documents when the process ends,
 * and tells of them at the next start. Ends of the process are tested with EXPECT_EXIT, which runs
 * its statement in a child process; the parent sees the exit code and the files, while its own
 * documents stay as they were. Flags in EmptyDocument make a document fail, end the process or
 * report a change late. Button presses are queued before the call that shows the alerts.
 */
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Application/ZKKeptCopies.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Documents/ZKDocument.h"
#include "ZKUserInterface/Windows/ZKViewController.h"
#include "tests/Platform/HangingFolder.h"
#include "tests/ZKUserInterface/Alerts.h"
#include "tests/ZKUserInterface/Bindings/SampleAlbum.h"
#include "tests/ZKUserInterface/UIDocuments/SampleUIDocument.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// A document with nothing in it that knows whether it was changed.
class EmptyDocument : public ZKDocument {
    ZK_OBJECT(EmptyDocument, ZKDocument)
public:
    void initObject() override {
        Inherited::initObject();
        ZKNotificationCenter::getDefaultCenter()->addObserver(this, getGatherChangesName(), this);
    }
    // The exchange stands to the left of the or, so the late change is used up even when the
    // document is edited already.
    void handleNotification(ZKNotification*) override { isEdited = std::exchange(hasLateChange, false) || isEdited; }
    bool readFromFile(ZKFilePath* path) override {
        setFilePath(path);
        return path->isFile();
    }
    bool writeToFile(ZKFilePath* path) override {
        // Ends the process at once, without destructors; code 3 tells the parent that writing was
        // reached.
        if (endsProcess)
            _exit(3);
        // An int, not an exception object, so a handler for exception classes would not catch it.
        if (isFailing)
            throw 5;
        isEdited = !ZKData::createWithBytes("saved", 5)->writeToFileAtomically(path, true);
        // Saving this one changes the other, which then has to be saved again.
        if (user)
            user->isEdited = true;
        return !isEdited;
    }
    void makeWindowControllers() override { addWindowControllerAndOpen(ZKNew<ZKViewController>()); }
    void performAction(ZKAction* action) override {
        if (action->getName()->isEqualToCString("rename"))
            isEdited = true;
        else
            Inherited::performAction(action);
    }
    bool isDocumentEdited() override {
        if (looksAtLostFile)
            _exit(4);
        return isEdited;
    }

    bool isEdited = false;
    bool hasLateChange = false; ///< known for one only when somebody must know
    bool isFailing = false;
    bool endsProcess = false;
    bool looksAtLostFile = false; ///< when it is asked for changes
    ZKRef<EmptyDocument> user;    ///< of what is saved with this one
};

ZK_DESCRIBE(EmptyDocument);

/// Knows which classes a window is for.
class PickyEditingContext : public ZKEditingContext {
    ZK_OBJECT(PickyEditingContext, ZKEditingContext)
public:
    // Called by its name for the entry namesOfEditableClasses of a UI document; the test of the
    // window reads what arrived.
    void setNamesOfEditableClasses(ZKList* names) { editableClasses = names; }

    ZKRef<ZKList> editableClasses;
};

ZK_DESCRIBE(PickyEditingContext).method<&PickyEditingContext::setNamesOfEditableClasses>("setNamesOfEditableClasses");

class ProductWithDocuments : public SampleProduct {
public:
    using SampleProduct::SampleProduct;
    ZKDocument* createNewDocument() override {
        ZKRef<EmptyDocument> document = ZKNew<EmptyDocument>();
        // The documents made here share one context, in which a test can look up what was
        // registered.
        document->setEditingContext(context);
        return document.autorelease();
    }

    ZKRef<PickyEditingContext> context = ZKNew<PickyEditingContext>();
};

class ZKApplicationDocumentsTest : public Test, protected UIDocumentFixture {
protected:
    ZKApplicationDocumentsTest() {
        product.application = nullptr;
        application = ZKNew<ProductWithDocuments>(product.folder.path());
        ZKPreferences::setPreferencesFilePath(product.pathOf("settings.xml"));
    }
    ~ZKApplicationDocumentsTest() override {
        // Closing must take the document off the list, or this loop would not end.
        while (auto* document = application->getDocuments()->getLastObject<ZKDocument>())
            document->closeWindows();
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications(); // stores the preferences
    }

    // Returns a document that is marked as edited and has a path, though no file is written there.
    // A new document is the last in the list of the application, and the pointer is meant for use
    // while the document is open.
    EmptyDocument* openEdited(const std::string& name) {
        application->newDocument();
        auto* document = application->getDocuments()->getLastObject<EmptyDocument>();
        document->setFilePath(product.pathOf(name));
        document->isEdited = true;
        document->updateEditedState(); // as after each event
        return document;
    }
    // Queues one press for each alert in turn and then terminates. When the user cancels or saving
    // fails, terminate returns; otherwise the process ends with code 0, so such calls stand in
    // EXPECT_EXIT.
    void quit(std::initializer_list<const char*> buttons) {
        for (const char* title : buttons)
            desktop.later([this, title] { pressButton(desktop, title); });
        application->terminate();
    }

    ZKRef<ProductWithDocuments> application;
};

TEST_F(ZKApplicationDocumentsTest, OpensAFileOnce) {
    product.write("Song.sar", "");
    const ZKRef<ZKFilePath> path = product.pathOf("Song.sar");
    EXPECT_TRUE(application->openDocumentWithFilePath(path));
    EXPECT_TRUE(application->openDocumentWithFilePath(path));
    EXPECT_EQ(application->getDocuments()->getCount(), 1);
    EXPECT_EQ(application->getKeyDocument(), application->getDocuments()->getFirstObject());
    EXPECT_EQ(answerAlert(desktop, "OK", [&] { application->openDocumentWithFilePath(product.pathOf("Missing.sar")); }),
              "Missing.sar is not there any more.");
    EXPECT_EQ(application->getDocuments()->getCount(), 1);
    EXPECT_FALSE(application->isBusy());
    application->getKeyWindow()->performClose();
    EXPECT_EQ(application->getDocuments()->getCount(), 0);
}

// The menu with the recent ones has looked for it before.
TEST_F(ZKApplicationDocumentsTest, TellsThatAFileIsGone) {
    product.write("First.sar", "");
    ZKFilePath* path = product.pathOf("First.sar");
    // The same path object answers before and after the removal, so an answer that it remembered
    // would show.
    ASSERT_TRUE(path->isFile());
    std::filesystem::remove(product.folder / "First.sar");
    EXPECT_EQ(answerAlert(desktop, "OK", [&] { EXPECT_FALSE(application->openDocumentWithFilePath(path)); }),
              "First.sar is not there any more.");
}

TEST_F(ZKApplicationDocumentsTest, StaysWhenTheUserDoesNotWantToQuit) {
    EmptyDocument* first = openEdited("First.sar");
    // Its folder is missing, so this one cannot be written.
    openEdited("no such folder/Second.sar");
    quit({"Cancel"});
    quit({"Show", "Cancel"});
    EXPECT_TRUE(first->isEdited);
    // Goes through the documents one by one, saves the first, fails with the second and presses OK
    // on that alert; quitting is then called off.
    quit({"Show", "Save", "Save", "OK"}); // the second one can't be saved
    EXPECT_FALSE(first->isEdited);
    EXPECT_FALSE(desktop.hasStepsLeft());
    EXPECT_EQ(application->getDocuments()->getCount(), 2);
}

TEST_F(ZKApplicationDocumentsTest, AsksAboutWhatHasChangedWhileItAskedAboutOthers) {
    openEdited("First.sar");
    EmptyDocument* second = openEdited("Second.sar");
    second->isEdited = false;
    // This step is queued ahead of those in quit. The second document changes while the first
    // alert is up, so it has to be asked about after the first was discarded.
    desktop.later([&] {
        second->hasLateChange = true;
        pressButton(desktop, "Show");
    });
    EXPECT_EXIT(quit({"Discard", "Save"}), ExitedWithCode(0), "");
    EXPECT_TRUE(product.pathOf("Second.sar")->isFile());
}

TEST_F(ZKApplicationDocumentsTest, AsksAboutWhatChangesWhenAnotherIsSaved) {
    EmptyDocument* first = openEdited("First.sar");
    openEdited("Second.sar")->user = first;
    // Saving the second marks the first as edited again, so it takes three saves: first, second,
    // first.
    EXPECT_EXIT(quit({"Show", "Save", "Save", "Save"}), ExitedWithCode(0), "");
    // The saves happened in the child, so both are still edited here. Now only the second is, and
    // saving it makes the first come up as well, which its new file proves.
    first->isEdited = false;
    std::filesystem::remove(product.folder / "First.sar");
    EXPECT_EXIT(quit({"Show", "Save", "Save"}), ExitedWithCode(0), "");
    EXPECT_TRUE(product.pathOf("First.sar")->isFile());
}

TEST_F(ZKApplicationDocumentsTest, SavesWhatTheUserWantsBeforeItQuits) {
    openEdited("First.sar");
    openEdited("Second.sar");
    ZKPreferences::getDefaultPreferences()->setObjectForKey("yes"_zk, "isKept"_zk);
    EXPECT_EXIT(quit({"Show", "Save", "Discard"}), ExitedWithCode(0), "");
    EXPECT_TRUE(product.pathOf("First.sar")->isFile());
    EXPECT_FALSE(product.pathOf("Second.sar")->isFile());
    EXPECT_TRUE(ZKNew<ZKPreferences>()->getObjectForKey("isKept"_zk)); // from the file
    // The default preferences live on in this process, so the entry is taken out again.
    ZKPreferences::getDefaultPreferences()->setObjectForKey(nullptr, "isKept"_zk);
}

TEST_F(ZKApplicationDocumentsTest, KeepsEverythingWhenTheDesktopGoes) {
    openEdited("First.sar");
    openEdited("Second.sar")->isEdited = false;
    EmptyDocument* third = openEdited("Third.sar");
    third->isEdited = false;
    third->hasLateChange = true;
    ZKPreferences::getDefaultPreferences()->setObjectForKey("yes"_zk, "isKept"_zk);
    ZKSetLogFilePath(product.pathOf("log.txt"));
    // The desktop vanishes while the alert waits for an answer, so the handler runs during that
    // wait and has to end the process with code 0 by itself.
    const auto loseDesktop = [&] {
        ZKEventLoop::getMainLoop().setDesktopLossHandler([&] { application->terminateWithoutUser(); });
        desktop.later([&] { desktop.goAway(); });
        application->runAlertPanel(nullptr, "Nobody answers this any more."_zk);
    };
    EXPECT_EXIT(loseDesktop(), ExitedWithCode(0), "");
    ZKSetLogFilePath(nullptr);
    EXPECT_EQ(product.folder.read("First (unsaved changes).sar"), "saved");
    EXPECT_FALSE(product.pathOf("First.sar")->isFile());
    EXPECT_FALSE(product.pathOf("Second (unsaved changes).sar")->isFile());
    EXPECT_EQ(product.folder.read("Third (unsaved changes).sar"), "saved");
    EXPECT_THAT(product.folder.read("log.txt"), HasSubstr("First (unsaved changes).sar"));
    EXPECT_TRUE(ZKNew<ZKPreferences>()->getObjectForKey("isKept"_zk));
    ZKPreferences::getDefaultPreferences()->setObjectForKey(nullptr, "isKept"_zk);
}

TEST_F(ZKApplicationDocumentsTest, KeepsEverythingAlsoWhenAnEffectEndsTheProcessMeanwhile) {
    openEdited("First.sar");
    const auto loseDesktop = [&] {
        bool isBusy = false; // with a take
        ZKEventLoop::getMainLoop().setDesktopLossHandler([&] {
            // The first call finds false, sets true and reports the loss again from within; the
            // second, nested call finds true and terminates with code 0. Code 4 comes out only if
            // that nested report returns.
            if (std::exchange(isBusy, true))
                application->terminateWithoutUser();
            ZKEventLoop::getMainLoop().tellOfDesktopLoss();
            _exit(4);
        });
        desktop.later([&] { desktop.goAway(); });
        application->runAlertPanel(nullptr, "Nobody answers this any more."_zk);
    };
    EXPECT_EXIT(loseDesktop(), ExitedWithCode(0), "");
    EXPECT_EQ(product.folder.read("First (unsaved changes).sar"), "saved");
}

TEST_F(ZKApplicationDocumentsTest, KeepsTheWordThatIsBeingTypedWhereNothingElseIsNew) {
    for (const bool isOtherEdited : {false, true}) {
        SCOPED_TRACE(isOtherEdited);
        openEdited("Other.sar")->isEdited = isOtherEdited;
        EmptyDocument* document = openEdited("Song.sar");
        document->isEdited = false;
        const ZKRef<ZKTextField> field = ZKNew<ZKTextField>();
        field->setFrame({0, 0, 100, 20});
        // Ending the editing sends rename to the document, which marks it as edited.
        field->setActionName("rename"_zk);
        field->setResponder(document);
        application->getKeyWindow()->addSubview(field);
        field->beginEditing();
        desktop.type(u"Lead");
        // The typed word is still in the field alone, so keepCopies has to fetch it before it
        // looks for changes.
        EXPECT_FALSE(document->isEdited);
        EXPECT_EQ(application->keepCopies()->getCount(), isOtherEdited ? 2 : 1);
        EXPECT_EQ(product.folder.read("Song (unsaved changes).sar"), "saved");
        std::filesystem::remove(product.folder / "Song (unsaved changes).sar");
    }
}

TEST_F(ZKApplicationDocumentsTest, KeepsThatLastWhoseDiskDoesNotAnswer) {
    std::filesystem::create_directory(product.folder / "Disk");
    openEdited("Disk/First.sar")->endsProcess = true; // no other one would be kept after it
    // Their folders do not exist. With the time limit below, twenty such documents show that the
    // wait does not add up for each one.
    for (int32_t song = 0; song < 20; ++song)
        openEdited("Disk/" + std::to_string(song) + "/Song.sar");
    openEdited("Second.sar");
    EmptyDocument* unchanged = openEdited("Disk/Third.sar");
    unchanged->isEdited = false;
    unchanged->updateEditedState();
    // Puts an unchanged document on the same disk first in the list, where it would be met before
    // the others.
    application->getDocuments()->moveObjectToFront(unchanged);
    const auto keepCopies = [&] {
        hangFolder(product.folder / "Disk");
        // Set this late because opening and updating may ask for changes too; from here on such a
        // question ends the process with code 4.
        unchanged->looksAtLostFile = true;
        application->keepCopies();
    };
    const double start = ZKGetTime();
    // Code 3 comes from writing First.sar, which was opened before Second.sar and must yet be
    // written after it.
    EXPECT_EXIT(keepCopies(), ExitedWithCode(3), "");
    EXPECT_LT(ZKGetTime() - start, 5) << "a crash is held for 10 seconds";
    EXPECT_EQ(product.folder.read("Second (unsaved changes).sar"), "saved");
}

TEST_F(ZKApplicationDocumentsTest, SaysSoWhenACopyCannotBeKept) {
    openEdited("First.sar")->isFailing = true;
    openEdited("Second.sar");
    const std::string message = application->keepCopiesAndNameThem("It ends."_zk)->getUTF8String();
    EXPECT_THAT(message, AllOf(HasSubstr("First.sar could not be kept."), HasSubstr("Second (unsaved changes).sar")));
    EXPECT_FALSE(product.pathOf("First (unsaved changes).sar")->isFile()) << "an empty one";
}

// A crash leaves some seconds, and a large song may need them all.
TEST_F(ZKApplicationDocumentsTest, TellsTheNextStartOfEachCopyThatWasKeptInTime) {
    openEdited("First.sar");
    // Ends the process while the second copy is written, so the first must be on record by then.
    openEdited("Second.sar")->endsProcess = true;
    EXPECT_EXIT(ZKKeepCopiesForNextStart(application, nullptr), ExitedWithCode(3), "");
    // The alert is up, but nobody presses OK before the desktop goes. The message counts as unread
    // and has to come again below.
    const auto loseDesktopBeforeItIsRead = [&] {
        ZKEventLoop::getMainLoop().setDesktopLossHandler([] { _exit(4); });
        desktop.later([&] { desktop.goAway(); });
        ZKTellOfKeptCopies(application);
    };
    EXPECT_EXIT(loseDesktopBeforeItIsRead(), ExitedWithCode(4), "");
    EXPECT_THAT(answerAlert(desktop, "OK", [&] { ZKTellOfKeptCopies(application); }),
                AllOf(StartsWith("The program has ended before everything was saved."),
                      HasSubstr("First (unsaved changes).sar")));
}

TEST_F(ZKApplicationDocumentsTest, TellsOfNoCopyThatTheUserHasTakenBack) {
    const std::string names[] = {"First", "Second"};
    for (const std::string& name : names)
        openEdited((name + ".sar").c_str());
    const auto takeBack = [&](const std::string& name) {
        std::filesystem::rename(product.folder / (name + " (unsaved changes).sar"), product.folder / (name + ".sar"));
    };
    const auto crash = [&] {
        ZKKeepCopiesForNextStart(application, nullptr);
        _exit(3);
    };
    EXPECT_EXIT(crash(), ExitedWithCode(3), "");
    takeBack("First");
    EXPECT_THAT(answerAlert(desktop, "OK", [&] { ZKTellOfKeptCopies(application); }),
                AllOf(HasSubstr("Second (unsaved changes).sar."), Not(HasSubstr("First")), Not(HasSubstr("\n/"))));

    takeBack("Second");
    // Both documents are still edited in this process, so another crash keeps both again.
    EXPECT_EXIT(crash(), ExitedWithCode(3), "");
    for (const std::string& name : names)
        takeBack(name);
    ZKTellOfKeptCopies(application); // there is nothing to tell
}

TEST_F(ZKApplicationDocumentsTest, TellsOfACopyWhoseDiskIsAway) {
    const std::filesystem::path stick = product.folder / "Stick";
    std::filesystem::create_directory(stick);
    openEdited("Stick/First.sar");
    const auto crash = [&] {
        ZKKeepCopiesForNextStart(application, nullptr);
        _exit(3);
    };
    // A disk that is away may leave an empty folder where it was, or none at all.
    for (const bool leavesEmptyFolder : {true, false}) {
        SCOPED_TRACE(leavesEmptyFolder);
        EXPECT_EXIT(crash(), ExitedWithCode(3), "");
        // Takes the copy away with the folder, and still the user must be told of it.
        std::filesystem::remove_all(stick);
        if (leavesEmptyFolder)
            std::filesystem::create_directory(stick);
        EXPECT_THAT(answerAlert(desktop, "OK", [&] { ZKTellOfKeptCopies(application); }),
                    HasSubstr("First (unsaved changes).sar"));
        ZKPreferences::getDefaultPreferences()->save();
        std::filesystem::create_directory(stick);
    }
}

TEST_F(ZKApplicationDocumentsTest, TellsOfACopyWhoseDiskDoesNotAnswer) {
    std::filesystem::create_directory(product.folder / "Server");
    openEdited("Server/First.sar");
    const auto crash = [&] {
        ZKKeepCopiesForNextStart(application, nullptr);
        _exit(3);
    };
    EXPECT_EXIT(crash(), ExitedWithCode(3), "");
    const auto startWithoutServer = [&] {
        // Runs in the child, as does the alert. The parent cannot see the text, so the exit code
        // says whether the copy was named: 3 for yes, 4 for no.
        hangFolderWithItsFiles(product.folder / "Server");
        const std::string message = answerAlert(desktop, "OK", [&] { ZKTellOfKeptCopies(application); });
        _exit(message.find("First (unsaved changes).sar") != message.npos ? 3 : 4);
    };
    EXPECT_EXIT(startWithoutServer(), ExitedWithCode(3), "");
}

// The song, the home and the settings may lie on one disk.
TEST_F(ZKApplicationDocumentsTest, KeepsCopiesAmongTheTemporaryFilesWhereNoOtherDiskHasRoom) {
    openEdited("no such folder/First.sar");
    std::filesystem::create_directory(product.folder / "temporary");
    // Set in this process, since the child inherits it and the start below runs with it as well.
    setenv("TMPDIR", (product.folder / "temporary").c_str(), 1);
    const auto crashOnAFullDisk = [&] {
        // Neither the home nor the settings nor the folder of the song can be written, which
        // leaves the temporary folder.
        setenv("HOME", (product.folder / "no such folder").c_str(), 1);
        ZKPreferences::setPreferencesFilePath(product.pathOf("no such folder/settings.xml"));
        ZKKeepCopiesForNextStart(application, nullptr);
        _exit(3);
    };
    EXPECT_EXIT(crashOnAFullDisk(), ExitedWithCode(3), "");
    const std::string message = answerAlert(desktop, "OK", [&] { ZKTellOfKeptCopies(application); });
    // The path runs from here to the last dot of the message, which ends the sentence, so the dot
    // before sar stays in the path. Without a match substr would throw, hence the assertion.
    const size_t start = message.find(product.folder / "temporary/");
    ASSERT_NE(start, message.npos) << message;
    EXPECT_TRUE(std::filesystem::exists(message.substr(start, message.rfind('.') - start)));
    ZKTellOfKeptCopies(application); // once
    unsetenv("TMPDIR");
}

TEST_F(ZKApplicationDocumentsTest, ShowsObjectsInTheWindowOfAUIDocument) {
    // The list of root objects holds the owner, a window and a display group. The last argument
    // names the classes to be edited, which reach the context when the window is opened.
    write("Pieces", R"("@rootObjects" = 1;)", R"(
        {"@id" = 1; "@isa" = ZKList; count = 3; "@0" = 2; "@1" = 3; "@2" = 5;},
        {"@id" = 2; "@isa" = ZKObject; UIDObjectName = "Files Owner"; UIDCustomClassName = ZKViewController;},
        {"@id" = 3; "@isa" = ZKWindow; UIDObjectName = Window; styleMask = 54; "@rootView" = 4;
         contentSize = "(ZKSize)240,100";},
        {"@id" = 4; "@isa" = ZKRootView; frame = "(ZKRect)0,0,240,100";},
        {"@id" = 5; "@isa" = ZKDisplayGroup; UIDObjectName = DisplayGroup;})",
          "namesOfEditableClasses = (SamplePiece);");
    // Follows the first association of the document's own display group to the one in the window
    // and reads the titles there, so it proves that the two are connected.
    const auto getShownTitles = [](ZKDocument* document) {
        auto* association = document->getDisplayGroup()->getAssociations()->getFirstObject<ZKAssociation>();
        return titlesOf(ZKCast<ZKDisplayGroup>(association->getObject())->getDisplayedObjects());
    };
    const auto album = SampleAlbum::newWithTitles({"Air", "Bourree"});
    ZKDocument* document = application->openDocumentWithRootObjects(album->_pieces, "Pieces"_zk);
    ASSERT_TRUE(document);
    EXPECT_EQ(getShownTitles(document), "Air Bourree");
    EXPECT_TRUE(application->context->isRegistered(album->getPiece(0)));
    ASSERT_TRUE(application->context->editableClasses);
    EXPECT_TRUE(application->context->editableClasses->containsObject("SamplePiece"_zk));
    EXPECT_EQ(application->getKeyDocument(), document);
    EXPECT_TRUE(application->getKeyWindow()->getTitle()->isEqual("Pieces"_zk));

    // This time the objects are fetched and not handed over; a qualifier without conditions finds
    // both pieces.
    EXPECT_TRUE(
        application->openDocumentWithQualifier(SamplePiece::classDescription(), ZKNew<ZKQualifier>(), "Pieces"_zk));
    EXPECT_NE(application->getKeyDocument(), document);
    EXPECT_EQ(getShownTitles(application->getKeyDocument()), "Air Bourree");

    // A window without a document: the key document becomes null and the count stays 2.
    EXPECT_TRUE(application->openWindowWithQualifier(nullptr, "Pieces"_zk));
    EXPECT_EQ(application->getKeyDocument(), nullptr);
    EXPECT_EQ(application->getDocuments()->getCount(), 2);
    application->getKeyWindow()->performClose();
    EXPECT_FALSE(application->openDocument(SamplePiece::classDescription(), nullptr));
}

} // namespace
