/*
 * Tests saving, reverting, copies of unsaved changes, undo and closing with a document whose file
 * holds nothing but a title, so that a short string tells what was read or saved. Switches make
 * its reading or writing fail, and a hook lets a test change the disk in the middle of a save.
 * Alerts block the call that raises them, so the presses that answer them are queued beforehand.
 * Where a disk has to stop answering, the work is done in a child process, and its exit code and
 * files tell the parent what happened.
 */
#include "ZKUserInterface/Documents/ZKDocument.h"

#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Documents/ZKWindowController.h"
#include "tests/Platform/Child.h"
#include "tests/Platform/HangingFolder.h"
#include "tests/ZKUserInterface/Alerts.h"
#include "tests/ZKUserInterface/Application/SampleProduct.h"
#include "tests/ZKUserInterface/Bindings/SampleAlbum.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gmock/gmock.h>
#include <sys/stat.h>

using namespace testing;

namespace {

/// Its content is the title of one piece.
class SampleDocument : public ZKDocument {
    ZK_OBJECT(SampleDocument, ZKDocument)
public:
    // The piece belongs to the editing context and is changed through the display group, so that a
    // new title makes the document edited and can be undone.
    void initObject() override {
        Inherited::initObject();
        const ZKRef<ZKEditingContext> context = ZKNew<ZKEditingContext>();
        context->insertObject(piece);
        setEditingContext(context);
        getDisplayGroup()->setObject(piece);
    }
    // The text is read and checked before anything is changed, so a failed read leaves the title
    // and the path as they were.
    bool readFromFile(ZKFilePath* path) override {
        ZKString* text = ZKString::createWithContentsOfPath(path);
        if (!text || !canRead)
            return false;
        getDisplayGroup()->setValueForKeyPathOfObject(text, piece, "title"_zk);
        setFilePath(path);
        return true;
    }
    bool allowsUndo() override { return !isRecording; }
    // canWrite is asked first, so a refused write does not touch the path at all.
    bool writeToFile(ZKFilePath* path) override { return canWrite && piece->_title->writeToFile(path); }
    // Two windows, so that closing one of them can be told from closing the last.
    void makeWindowControllers() override {
        for (int32_t count = 0; count < 2; ++count)
            addWindowControllerAndOpen(ZKNew<ZKWindowController>());
    }

    // Closes the undo frame as well, so that each call is one step of the history.
    void edit(ZKString* title) {
        getDisplayGroup()->setValueForKeyPathOfObject(title, piece, "title"_zk);
        getUndoManager()->closeCurrentFrame();
    }
    std::string text() const { return piece->_title->getUTF8String(); }

    ZKRef<SamplePiece> piece = SamplePiece::newWithTitle("Air");
    bool canRead = true;
    bool canWrite = true;
    bool isRecording = false;
    std::function<void()> meanwhile = [] {}; ///< happens while it asks something else, or copies
    ZKRef<ZKList> usedFilePaths = ZKNew<ZKList>();

protected:
    // Runs in the middle of a save. The hook is swapped for an empty one before it is called, so
    // it happens once and does not disturb a later save.
    bool writeReferredFiles(ZKFilePath*) override {
        std::exchange(meanwhile, [] {})();
        return true;
    }
    ZKList* getUsedFilePaths() override { return usedFilePaths; }
};

ZK_DESCRIBE(SampleDocument);

/// Counts the notices of documents, and keeps them from saving when it is told to.
class DocumentListener : public ZKObject {
public:
    DocumentListener() {
        for (ZKString* name : {"ZKDocumentWillSaveNotification"_zk, "ZKDocumentSaveStateChangedNotification"_zk})
            ZKNotificationCenter::getDefaultCenter()->addObserver(this, name);
    }
    // Stops observing before the rest is released, so that no notice reaches an object that is
    // being taken apart.
    void releaseObjects() override {
        ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
        ZKObject::releaseObjects();
    }
    // A save is denied by putting a key into the user info that came with the notice, where the
    // sender can find it afterwards. Since two names are observed, a name other than the first is
    // that of a changed save state.
    void handleNotification(ZKNotification* notification) override {
        if (!notification->getName()->isEqual("ZKDocumentWillSaveNotification"_zk))
            ++saveCount;
        else if (deniesSaving)
            ZKCast<ZKDictionary>(notification->getUserInfo())->setObjectForKey("busy"_zk, "ZKDocumentSaveDeniedKey"_zk);
    }

    int saveCount = 0;
    bool deniesSaving = false;
};

class ZKDocumentTest : public Test, protected WindowFixture {
protected:
    // Notices that are still queued are delivered while the fixture stands, instead of being left
    // for the next test.
    ~ZKDocumentTest() override {
        document->closeWindows();
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    }
    // To be called before whatever raises the alert, as that call does not return until a button
    // is pressed.
    void answer(const char* title) {
        desktop.later([this, title] { pressButton(desktop, title); });
    }
    void perform(const char* name) {
        document->performAction(ZKAction::actionWithName(ZKString::createWithCString(name)));
    }
    bool isAble(const char* name) { return document->validateAction(ZKString::createWithCString(name)); }
    bool isOpen() const { return product.application->getDocuments()->containsObjectIdenticalTo(document); }
    // The application has to be given the document first, which makes its two windows; so the
    // index is 0 or 1.
    ZKWindow* getWindow(int32_t index) {
        return document->getWindowControllers()->getObjectAtIndex<ZKViewController>(index)->getWindow();
    }

    SampleProductFolder product;
    SampleFileChooser chooser;
    ZKRef<SampleDocument> document = ZKNew<SampleDocument>();
};

TEST_F(ZKDocumentTest, SavesAndRevertsItsFile) {
    const auto listener = ZKNew<DocumentListener>();
    EXPECT_FALSE(document->save()); // nobody says where
    // From now on the chooser answers with this path. Without an answer, as above, the save is
    // given up.
    chooser.answer = {product.folder / "Air.txt"};
    perform("ZKSaveDocument");
    EXPECT_EQ(product.folder.read("Air.txt"), "Air");
    EXPECT_FALSE(isAble("ZKSaveDocument"));

    document->edit("Hymn"_zk);
    EXPECT_TRUE(isAble("ZKSaveDocument"));
    // The listener refuses in the notice that goes out before the save, so the file keeps the old
    // text.
    listener->deniesSaving = true;
    EXPECT_FALSE(document->save());
    EXPECT_EQ(product.folder.read("Air.txt"), "Air");
    // The first save, the edit and the refused save add up to a single counted notice.
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_EQ(listener->saveCount, 1);

    answer("Revert");
    perform("performRevert");
    EXPECT_EQ(document->text(), "Air");
    EXPECT_FALSE(document->isDocumentEdited());
    // Reverting empties the undo history along with the edit.
    EXPECT_FALSE(isAble("ZKUndo"));
}

TEST_F(ZKDocumentTest, StaysEditedWhenItsFileFails) {
    chooser.answer = {product.folder / "Air.txt"};
    ASSERT_TRUE(document->save());
    document->edit("Hymn"_zk);
    document->canWrite = false;
    answer("OK");
    EXPECT_FALSE(document->save());
    EXPECT_TRUE(document->isDocumentEdited());

    // Two alerts follow each other: the queued press confirms the first, and answerAlert presses
    // OK in the second and returns its text.
    const auto revert = [&] {
        answer("Revert");
        return answerAlert(desktop, "OK", [&] { document->revert(); });
    };
    // Moved away and not deleted, so that it can be put back for the next case, in which the file
    // is there but cannot be read.
    std::filesystem::rename(product.folder / "Air.txt", product.folder / "Away.txt");
    EXPECT_EQ(revert(), "Air.txt is no longer where it was opened. Its disk may be missing.");
    EXPECT_TRUE(isAble("ZKUndo"));
    std::filesystem::rename(product.folder / "Away.txt", product.folder / "Air.txt");
    document->canRead = false;
    EXPECT_EQ(revert(), "Reading Air.txt failed.");
    // A revert that fails loses neither the edit nor the way back to what was before it.
    EXPECT_EQ(document->text(), "Hymn");
    EXPECT_TRUE(document->isDocumentEdited());
    EXPECT_TRUE(isAble("ZKUndo"));
}

TEST_F(ZKDocumentTest, AsksBeforeItReplacesWhatSomebodyElseHasSaved) {
    product.write("Air.txt", "Air");
    ASSERT_TRUE(document->openFile(product.pathOf("Air.txt")));
    document->edit("Hymn"_zk);
    // Ode is as long as Air, so the size of the file does not give the change away.
    product.write("Air.txt", "Ode");
    const std::string question =
        "Air.txt has been saved by somebody else since it was opened. Do you want to replace it? The other changes "
        "will be lost.";
    EXPECT_EQ(answerAlert(desktop, "Cancel", [&] { EXPECT_FALSE(document->save()); }), question);
    EXPECT_EQ(product.folder.read("Air.txt"), "Ode");
    EXPECT_TRUE(document->isDocumentEdited());
    EXPECT_EQ(answerAlert(desktop, "Replace", [&] { EXPECT_TRUE(document->save()); }), question);
    EXPECT_EQ(product.folder.read("Air.txt"), "Hymn");

    // What he has written himself needs no question.
    document->edit("March"_zk);
    EXPECT_TRUE(document->save());
    EXPECT_EQ(product.folder.read("Air.txt"), "March");
}

TEST_F(ZKDocumentTest, ShowsWhatSomebodyElseHasSavedUnlessItIsEdited) {
    product.write("Air.txt", "Air");
    ASSERT_TRUE(document->openFile(product.pathOf("Air.txt")));
    // Puts it among the open documents, so that opening its path again leads to this one.
    product.application->addDocument(document);
    const auto openAgain = [&] { return product.application->openDocumentWithFilePath(document->getFilePath()); };
    // Neither the document nor its file has changed, so there is nothing to go back to.
    EXPECT_FALSE(isAble("performRevert"));
    product.write("Air.txt", "Hymn");
    // During a take even a changed file is left alone: the action is disabled, and performing it
    // all the same does nothing.
    document->isRecording = true;
    EXPECT_FALSE(isAble("performRevert"));
    perform("performRevert");
    EXPECT_EQ(document->text(), "Air");
    document->isRecording = false;
    EXPECT_TRUE(isAble("performRevert"));
    perform("performRevert");
    EXPECT_EQ(document->text(), "Hymn");
    // Opening it again reads the new file without a question, as there are no changes to lose.
    product.write("Air.txt", "Ode");
    EXPECT_TRUE(openAgain());
    EXPECT_EQ(document->text(), "Ode");
    EXPECT_FALSE(document->isDocumentEdited());

    document->edit("March"_zk);
    // Now there are changes, so opening it again keeps them and does not read the file.
    product.write("Air.txt", "Psalm");
    EXPECT_TRUE(openAgain());
    EXPECT_EQ(document->text(), "March");
    document->undo();
}

TEST_F(ZKDocumentTest, AsksBeforeItIsSavedWhereItsFileIsGone) {
    product.write("Stick/Air.txt", "Air");
    ASSERT_TRUE(document->openFile(product.pathOf("Stick/Air.txt")));
    document->edit("Hymn"_zk);
    std::filesystem::remove(product.folder / "Stick/Air.txt"); // an empty folder is left of a disk that was taken out
    const std::string question = "Air.txt is no longer where it was opened. Its disk may be missing. Do you want to "
                                 "save it there all the same?";
    EXPECT_EQ(answerAlert(desktop, "Cancel", [&] { EXPECT_FALSE(document->save()); }), question);
    EXPECT_TRUE(document->isDocumentEdited());
    EXPECT_FALSE(std::filesystem::exists(product.folder / "Stick/Air.txt"));
    EXPECT_EQ(answerAlert(desktop, "Save", [&] { EXPECT_TRUE(document->save()); }), question);
    // Once it has been saved there after all, the file is known again and the next save asks
    // nothing.
    document->edit("March"_zk);
    EXPECT_TRUE(document->save());
    EXPECT_EQ(product.folder.read("Stick/Air.txt"), "March");
}

TEST_F(ZKDocumentTest, IsKeptElsewhereWhenItIsSavedWhileItsDiskDoesNotAnswer) {
    // The home folder takes the copy when the document's own folder cannot, so it is put where the
    // test can look.
    setenv("HOME", product.folder.path().c_str(), 1);
    product.write("Server/Air.txt", "Air");
    ASSERT_TRUE(document->openFile(product.pathOf("Server/Air.txt")));
    document->edit("Hymn"_zk);
    // Ends the process it runs in, with 3 if it went as expected and 4 if not. The second save has
    // to give the same message as the first: it writes the same copy again instead of starting
    // another with a number.
    const auto save = [&](const char* action) {
        hangFolderWithItsFiles(product.folder / "Server");
        const std::string message = answerAlert(desktop, "OK", [&] { perform(action); });
        document->edit("March"_zk);
        const std::string next = answerAlert(desktop, "OK", [&] { perform(action); });
        _exit(document->isDocumentEdited() && next == message &&
                      message.find("/Air (unsaved changes).txt.") != message.npos
                  ? 3
                  : 4);
    };
    for (const char* action : {"ZKSaveDocument", "ZKSaveDocumentAs"}) {
        // The call runs in a child process, so the hanging folder and the edits stay there, and
        // the document here still holds Hymn for the second action.
        EXPECT_EXIT(save(action), ExitedWithCode(3), "") << action;
        // March comes from the second save in the child; the first one had put Hymn there.
        EXPECT_EQ(product.folder.read("Air (unsaved changes).txt"), "March");
        std::filesystem::remove(product.folder / "Air (unsaved changes).txt");
    }
}

// Who goes back to what lies there may want to bring in his own changes from the copy.
TEST_F(ZKDocumentTest, KeepsACopyOnlyOfChangesThatAreNotSavedOnceTheirDiskAnswersAgain) {
    setenv("HOME", product.folder.path().c_str(), 1);
    // In the first round the kept changes are saved after all, and the copy goes. In the second
    // they are given up by a revert, so the copy is the last place that holds Hymn, and it stays.
    for (const bool isReverted : {false, true}) {
        SCOPED_TRACE(isReverted);
        product.write("Server/Air.txt", "Air");
        ASSERT_TRUE(document->openFile(product.pathOf("Server/Air.txt")));
        document->edit("Hymn"_zk);
        // What happens to the document in the child is lost with it, but the files remain for the
        // checks below.
        Child child([&] {
            hangFolderWithItsFiles(product.folder / "Server");
            answerAlert(desktop, "OK", [&] { document->save(); });
            const bool isKept = product.folder.read("Air (unsaved changes).txt") == "Hymn";
            letHangingFolderAnswer();
            if (isReverted) {
                answer("Revert");
                document->revert();
                document->edit("March"_zk);
            }
            // If no copy was kept, the save is not even tried and the child reports a failure.
            return isKept && document->save();
        });
        EXPECT_TRUE(child.succeeds());
        EXPECT_EQ(product.folder.read("Server/Air.txt"), isReverted ? "March" : "Hymn");
        EXPECT_EQ(std::filesystem::exists(product.folder / "Air (unsaved changes).txt"), isReverted);
    }
}

TEST_F(ZKDocumentTest, ReplacesNothingThatIsSavedWhileItPreparesItsFile) {
    product.write("Air.txt", "Air");
    ASSERT_TRUE(document->openFile(product.pathOf("Air.txt")));
    document->edit("Hymn"_zk);
    const auto save = [&](const char* name, const char* button) {
        chooser.answer = {product.folder / name};
        // The other file turns up when the save has already begun, so a look at the disk before
        // that is not enough: it takes another one right before the file is replaced.
        document->meanwhile = [this, name] { product.write(name, "Sonata"); };
        // Compared as a string, since two char pointers would be compared by their addresses.
        const bool isOwn = name == std::string("Air.txt");
        return answerAlert(desktop, button, [&] { isOwn ? document->save() : document->saveAs(); });
    };
    EXPECT_THAT(save("Air.txt", "Cancel"), HasSubstr("Air.txt has been saved by somebody else"));
    EXPECT_EQ(product.folder.read("Air.txt"), "Sonata");
    EXPECT_EQ(save("Song.txt", "Cancel"), "Song.txt exists already. Do you want to replace it?");
    EXPECT_EQ(product.folder.read("Song.txt"), "Sonata");
    EXPECT_TRUE(document->isDocumentEdited());
    // Cancelling the save under another name has not moved the document there.
    EXPECT_TRUE(document->getFilePath()->isEqual(product.pathOf("Air.txt")));
    save("Other.txt", "Replace");
    EXPECT_EQ(product.folder.read("Other.txt"), "Hymn");
}

// Also while it asks about what was saved before.
TEST_F(ZKDocumentTest, AsksAgainAboutWhatIsSavedWhileItAsks) {
    product.write("Air.txt", "Air");
    ASSERT_TRUE(document->openFile(product.pathOf("Air.txt")));
    document->edit("Hymn"_zk);
    std::filesystem::remove(product.folder / "Air.txt"); // with its disk, which comes back
    // Answers the first alert, about the missing file, but puts the file back before it does. The
    // text returned below is that of the second alert.
    desktop.later([this] {
        product.write("Air.txt", "Sonata");
        pressButton(desktop, "Save");
    });
    EXPECT_THAT(answerAlert(desktop, "Cancel", [&] { EXPECT_FALSE(document->save()); }), HasSubstr("exists already"));
    EXPECT_EQ(product.folder.read("Air.txt"), "Sonata");
}

TEST_F(ZKDocumentTest, StaysWithItsFileWhenItCanNotBeSavedElsewhere) {
    chooser.answer = {product.folder / "Air.txt"};
    ASSERT_TRUE(document->save());
    document->edit("Hymn"_zk);
    document->canWrite = false;
    chooser.answer = {product.folder / "Hymn.txt"};
    EXPECT_EQ(answerAlert(desktop, "OK", [&] { EXPECT_FALSE(document->saveAs()); }), "Saving Hymn.txt failed.");
    // The failed save has not changed the path, so the next one goes to Air.txt again.
    EXPECT_EQ(document->getFilePath()->getPosixPath()->getUTF8String(), product.folder / "Air.txt");
    document->canWrite = true;
    EXPECT_TRUE(document->save());
    EXPECT_EQ(product.folder.read("Air.txt"), "Hymn");
}

TEST_F(ZKDocumentTest, LetsThoseSaveANewFileWhoMayWriteBesideIt) {
    using std::filesystem::perms;
    // With this mask alone a new file would get 0666 less 022, that is 0644. The folder lets its
    // group write, so the file has to get 0664. The mask holds for the whole process.
    umask(022);
    std::filesystem::permissions(product.folder.path(), perms(0775));
    const auto getRights = [&] { return std::filesystem::status(product.folder / "Air.txt").permissions(); };
    chooser.answer = {product.folder / "Air.txt"};
    ASSERT_TRUE(document->save());
    EXPECT_EQ(getRights(), perms(0664));
    std::filesystem::permissions(product.folder / "Air.txt", perms(0644)); // as its owner wants it
    document->edit("Hymn"_zk);
    ASSERT_TRUE(document->save());
    // A file that exists keeps the rights it has, though the folder would allow more.
    EXPECT_EQ(getRights(), perms(0644));
    ASSERT_TRUE(document->keepCopy());
    // The copy is a new file and takes after the folder, although the document's own file has 0644
    // by now.
    EXPECT_EQ(std::filesystem::status(product.folder / "Air (unsaved changes).txt").permissions(), perms(0664));
}

TEST_F(ZKDocumentTest, KeepsCopiesOfWhatIsUnsaved) {
    // Gives the path as text, or an empty string if no copy could be made.
    const auto keepCopy = [&] {
        ZKFilePath* copy = document->keepCopy();
        return copy ? copy->getPosixPath()->getUTF8String() : "";
    };
    setenv("HOME", product.folder.path().c_str(), 1);
    // Without a file the document has no folder of its own, so the copy goes to the home.
    EXPECT_EQ(keepCopy(), product.folder / "Untitled (unsaved changes).txt");
    product.write("Songs/Air.txt", "Air");
    ASSERT_TRUE(document->openFile(product.pathOf("Songs/Air.txt")));
    document->edit("Hymn"_zk);
    EXPECT_EQ(keepCopy(), product.folder / "Songs/Air (unsaved changes).txt");
    // Asking again gives a second copy with a number and leaves the first in place.
    EXPECT_EQ(keepCopy(), product.folder / "Songs/Air (unsaved changes 2).txt");
    EXPECT_EQ(product.folder.read("Songs/Air (unsaved changes).txt"), "Hymn");
    EXPECT_EQ(product.folder.read("Songs/Air.txt"), "Air");

    ASSERT_TRUE(document->openFile(product.pathOf("Songs/Air (unsaved changes 2).txt")));
    // The document is itself a copy now: its number is counted on, from 2 to 3, instead of the
    // addition being put behind the name once more.
    EXPECT_EQ(keepCopy(), product.folder / "Songs/Air (unsaved changes 3).txt");
    ASSERT_TRUE(document->openFile(product.pathOf("Songs/Air.txt")));
    document->edit("Hymn"_zk);

    // With its folder gone the home is next. The name is still free there, so it has no number.
    std::filesystem::remove_all(product.folder / "Songs");
    EXPECT_EQ(keepCopy(), product.folder / "Air (unsaved changes).txt");
    document->canWrite = false;
    EXPECT_EQ(keepCopy(), "");
    // The attempt that failed must not leave a file behind.
    EXPECT_FALSE(std::filesystem::exists(product.folder / "Air (unsaved changes 2).txt"));
}

// Their folders are where disks were mounted: what is written there is hidden when these are back.
TEST_F(ZKDocumentTest, KeepsNoCopiesWhereDisksAreMissing) {
    setenv("HOME", product.folder.path().c_str(), 1);
    for (const char* name : {"Disk/Air.txt", "Disk/1.wav"})
        product.write(name, "Air");
    ASSERT_TRUE(document->openFile(product.pathOf("Disk/Air.txt")));
    document->usedFilePaths->addObject(product.pathOf("Disk/1.wav"));
    ASSERT_TRUE(document->usedFilePaths->getFirstObject<ZKFilePath>()->isFile());
    // The folder stays and could still be written to, so its existence alone is no reason to put a
    // copy there.
    for (const char* name : {"Disk/Air.txt", "Disk/1.wav"})
        std::filesystem::remove(product.folder / name);
    ASSERT_TRUE(document->keepCopy());
    EXPECT_EQ(product.folder.read("Air (unsaved changes).txt"), "Air");
    // Now the home takes nothing either, and no copy at all is better than one in the empty
    // folder.
    setenv("HOME", (product.folder / "missing").c_str(), 1);
    EXPECT_EQ(document->keepCopy(), nullptr);
    EXPECT_TRUE(std::filesystem::is_empty(product.folder / "Disk"));
}

TEST_F(ZKDocumentTest, KeepsCopiesOfWhatIsPrivateOrHasALongName) {
    // 251 + 4 makes 255 characters, the usual limit for a file name. The addition takes 18 more,
    // so the name has to be cut to make room for it.
    const std::string name = std::string(251, 'a') + ".txt";
    product.write(name, "Air");
    std::filesystem::permissions(product.folder / name, std::filesystem::perms(0600));
    ASSERT_TRUE(document->openFile(product.pathOf(name)));
    ZKFilePath* copy = document->keepCopy();
    ASSERT_TRUE(copy);
    const std::filesystem::path path = copy->getPosixPath()->getUTF8String();
    EXPECT_EQ(path.parent_path(), product.folder.path());
    // Dots stand for the brackets, which have a meaning of their own in a pattern.
    EXPECT_THAT(path.filename(), MatchesRegex("a+ .unsaved changes..txt"));
    // Others must not be able to read in the copy what they cannot read in the file.
    EXPECT_EQ(std::filesystem::status(path).permissions(), std::filesystem::perms(0600));
}

// So that others find it once it has come back to its disk.
TEST_F(ZKDocumentTest, GivesACopyTheRightsThatItsFileHadWhichCannotBeAskedAnyMore) {
    setenv("HOME", product.folder.path().c_str(), 1);
    const std::filesystem::path disk = product.folder / "Disk", copy = product.folder / "Air (unsaved changes).txt";
    // Runs in a child process. True becomes the exit code 1, so 1 means here that a copy was kept.
    const auto keepCopy = [&](const std::function<bool()>& loseDisk) { _exit(loseDisk() && document->keepCopy()); };
    // The folder either stops answering or is deleted; in both cases the rights can no longer be
    // read from the file.
    const std::function<bool()> losses[] = {[&] { return hangFolder(disk); },
                                            [&] { return std::filesystem::remove_all(disk) > 0; }};
    for (const auto& loseDisk : losses)
        for (const auto rights : {std::filesystem::perms(0600), std::filesystem::perms(0664)}) {
            // Needed again after a round that has deleted the folder; where it still exists this
            // does nothing.
            std::filesystem::create_directory(disk);
            product.write("Disk/Air.txt", "Air");
            std::filesystem::permissions(disk / "Air.txt", rights);
            // The rights have to be remembered by now, as the child loses the disk before it keeps
            // the copy.
            ASSERT_TRUE(document->openFile(product.pathOf("Disk/Air.txt")));
            EXPECT_EXIT(keepCopy(loseDisk), ExitedWithCode(1), "");
            EXPECT_EQ(std::filesystem::status(copy).permissions(), rights);
            std::filesystem::remove(copy);
        }
}

TEST_F(ZKDocumentTest, KeepsCopiesBesideWhatItUsesWhenTheHomeTakesNone) {
    setenv("HOME", (product.folder / "missing").c_str(), 1);
    product.write("Takes/1.wav", "");
    // Nothing was written to Elsewhere, so this one is passed over and the copy goes beside the
    // second.
    document->usedFilePaths->addObject(product.pathOf("Elsewhere/1.wav"));
    document->usedFilePaths->addObject(product.pathOf("Takes/1.wav"));
    ASSERT_TRUE(document->keepCopy());
    EXPECT_EQ(product.folder.read("Takes/Untitled (unsaved changes).txt"), "Air");
}

TEST_F(ZKDocumentTest, GoesBackSeveralSteps) {
    for (ZKString* title : {"1"_zk, "2"_zk, "3"_zk})
        document->edit(title);
    // Its tag says how many steps to go: back if it is positive, forward if it is negative.
    const ZKRef<ZKMenuItem> item = ZKNew<ZKMenuItem>();
    const auto go = [&](int32_t steps) {
        item->setTag(steps);
        ZKAction* action = ZKAction::actionWithName("ZKUndoHistory"_zk);
        action->setMenuItem(item);
        document->performAction(action);
        return document->text();
    };
    // From 3, two steps back lead over 2 to 1. Numbers beyond the history stop at its ends: 100
    // leads to Air, the title at the start, and -100 to the last edit.
    EXPECT_EQ(go(2), "1");
    EXPECT_EQ(go(0), "1");
    EXPECT_EQ(go(-1), "2");
    EXPECT_EQ(go(100), "Air");
    EXPECT_EQ(go(-100), "3");
}

TEST_F(ZKDocumentTest, GoesBackToNoStepDuringATake) {
    // A new document has no step in either direction; the title it starts with does not count as
    // one.
    EXPECT_FALSE(isAble("ZKUndoHistory"));
    document->edit("Hymn"_zk);
    EXPECT_TRUE(isAble("ZKUndoHistory"));
    document->isRecording = true;
    EXPECT_FALSE(isAble("ZKUndoHistory"));
    document->isRecording = false;
    // The one step back is used up, but a step forward is enough to keep the history enabled.
    document->undo();
    EXPECT_TRUE(isAble("ZKUndoHistory")) << "to do it again";
}

TEST_F(ZKDocumentTest, AsksBeforeItsLastWindowCloses) {
    product.application->addDocument(document);
    document->edit("Hymn"_zk);
    // The other window is still open, so this one closes without a question, although the document
    // is edited.
    getWindow(1)->performClose();
    EXPECT_EQ(document->getWindowControllers()->getCount(), 1);
    answer("Cancel");
    getWindow(0)->performClose();
    EXPECT_TRUE(isOpen());
    // The save is given up for want of a path, and that has to keep the window open just as Cancel
    // does.
    answer("Save"); // but nobody says where
    getWindow(0)->performClose();
    EXPECT_TRUE(isOpen());
    answer("Discard");
    getWindow(0)->performClose();
    EXPECT_FALSE(isOpen());
    // The window of the fixture is the one that is left.
    EXPECT_TRUE(desktop.visibleWindows().size() == 1);
}

TEST_F(ZKDocumentTest, UndoFollowsTheMainWindow) {
    product.application->addDocument(document);
    getWindow(0)->makeKeyAndOrderFront();
    EXPECT_EQ(ZKUndoManager::getCurrentUndoManager(), document->getUndoManager());
    // This window belongs to no document, so the document's undo manager must not stay the current
    // one.
    window->makeKeyAndOrderFront();
    EXPECT_NE(ZKUndoManager::getCurrentUndoManager(), document->getUndoManager());
}

TEST_F(ZKDocumentTest, MayGoBeforeItsWindows) {
    // Held by the test, so it outlives the document and shows what becomes of its way back to it.
    const ZKRef<ZKWindowController> controller = ZKNew<ZKWindowController>();
    document->addWindowControllerAndOpen(controller);
    document->breakResponderChain();
    document = nullptr;
    // References still waiting in the pool would keep the document alive, so they are dropped
    // before the check.
    pool->drain();
    // The controller does not keep its document alive, so it has to forget it in time; closing it
    // below must work without one.
    EXPECT_EQ(controller->getDocument(), nullptr);
    controller->closeAndDetach();
    // The destructor of the fixture calls the document, so there has to be one again.
    document = ZKNew<SampleDocument>();
}

} // namespace
