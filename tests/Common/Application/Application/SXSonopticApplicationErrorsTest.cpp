/*
 * Puts the application through exceptions and fatal errors and checks what it asks, which songs it
 * writes to disk and what its report says. The tests work on the song, application and folder they
 * inherit from the fixture. Where the answer ends the process, that part runs in a Child, and the
 * parent judges by how the child ended and by the files it left in the folder.
 */
#include "SampleStudio.h"
#include "tests/Platform/Child.h"
#include "tests/Platform/HangingFolder.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class SXSonopticApplicationErrorsTest : public Test, protected SampleStudio {};

TEST_F(SXSonopticApplicationErrorsTest, LetTheUserGoOn) {
    application->startPlaying();
    answer("Ignore");
    application->handleRunLoopException(ZKException::createWithNameAndReason("MixerException"_zk, nullptr));
    // The exception was created without a reason, so the question ends right after "reason: ".
    // Playing was started before, and going on with "Ignore" must still leave the transport
    // stopped.
    EXPECT_THAT(takeQuestions(), ElementsAre("Runloop exception MixerException, reason: "));
    EXPECT_FALSE(timeManager->isPlaying());
}

TEST_F(SXSonopticApplicationErrorsTest, KeepCopiesOfWhatTheUserDoesNotSaveWhenHeQuits) {
    phrase->getTrackAtIndex(0)->setName("Solo"_zk);
    phrase->getUndoManager()->closeCurrentFrame();
    document->setFilePath(pathOf("Air.sar"));
    // Quitting would take the test run with it, so it happens in the child. Getting as far as the
    // return would count as success, which is why the parent expects none.
    Child child([&] {
        answer("Quit");
        application->handleRunLoopException(ZKException::createWithNameAndReason("MixerException"_zk, nullptr));
        return true; // else the process has ended
    });
    EXPECT_FALSE(child.succeeds());
    EXPECT_TRUE(pathOf("Air (unsaved changes).sar")->isFile());
}

TEST_F(SXSonopticApplicationErrorsTest, SaveWhatCanBeSavedAndTellTheNextReport) {
    phrase->getTrackAtIndex(0)->setName("Solo"_zk);
    application->nameUndoStep("Change Name");
    phrase->getUndoManager()->closeCurrentFrame();
    Child child([&] {
        chooser.answer = {folder / "Rescued.sar"};
        answer("Try to Save");
        application->handleFatalErrorMessage("No more notes."_zk);
        return true; // else the process has ended
    });
    EXPECT_FALSE(child.succeeds());
    EXPECT_TRUE(pathOf("Rescued.sar")->isFile());
    // The child is gone by now, so the text kept for the next report is sought in the preferences
    // file that it left in the folder.
    EXPECT_THAT(folder.read("Preferences.plist"),
                AllOf(HasSubstr("detected in internal inconsistency"), HasSubstr("Last actions:")));
}

TEST_F(SXSonopticApplicationErrorsTest, KeepCopiesOfAllSongsBeforeTheUserAnswers) {
    phrase->getTrackAtIndex(0)->setName("Solo"_zk);
    phrase->getUndoManager()->closeCurrentFrame();
    document->setFilePath(pathOf("Air.sar"));
    Child child([&] {
        ZKThread::getCurrentThread()->setMainThread(true);
        // Queued before the error is raised, because the block has to run while the question is
        // still open. It ends the child with 0 only if the copy exists and the window names it; if
        // the error came back unasked, the return below would report failure.
        desktop.later([&] {
            const bool isKept = pathOf("Air (unsaved changes).sar")->isFile();
            const std::string text = findText(ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()->getRootView());
            _exit(isKept && text.find("Air (unsaved changes).sar") != std::string::npos ? 0 : 1);
        });
        ZKError("No more notes.");
        return false;
    });
    EXPECT_TRUE(child.succeeds());
}

TEST_F(SXSonopticApplicationErrorsTest, ReportTheDeviceTheLastErrorAndTheFiles) {
    SXSonopticApplication::storePreference("ZKAssertionDescription"_zk, "Error: one\n\nLast actions:"_zk);
    application->noteRecentDocument(pathOf("Lead.wav"));
    application->noteRecentDocument(pathOf("Lost.sar"));
    const std::string report = application->getInfoDictionaryDescription()->getUTF8String();
    EXPECT_THAT(report, HasSubstr("Audio:\n\n       Null Device\n       44100"));
    // The stored text has an empty line between its two lines. The report drops that line and
    // indents the others by four spaces.
    EXPECT_THAT(report, HasSubstr("Assertion:\n    Error: one\n    Last actions:\n"));
    EXPECT_THAT(report, HasSubstr("Lead.wav:\n    Size: "));
    EXPECT_THAT(report, HasSubstr("Lost.sar:\n"));
    // The order of the two files is left open. Only Lead.wav has a size, so a size found behind
    // Lost.sar must belong to Lead.wav, and that is possible only if Lost.sar is listed first.
    EXPECT_EQ(report.find("Size: ", report.find("Lost.sar")) != std::string::npos,
              report.find("Lost.sar") < report.find("Lead.wav"));
}

TEST_F(SXSonopticApplicationErrorsTest, ReportAlsoWhileTheDiskOfAFileDoesNotAnswer) {
    std::filesystem::create_directory(folder / "Server");
    Child child([&] {
        // The folder is made by the parent but hangs only for the child. The report has to come
        // back at all and to list the song, whatever it can't tell about it.
        hangFolderWithItsFiles(folder / "Server");
        application->noteRecentDocument(pathOf("Server/Song.sar"));
        const std::string report = application->getInfoDictionaryDescription()->getUTF8String();
        return report.find("Server/Song.sar:\n") != report.npos;
    });
    EXPECT_TRUE(child.succeeds());
}

} // namespace
