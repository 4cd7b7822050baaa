/*
 * Takes sounds and folders away while a song is in use, and checks that the program says so, keeps
 * the user's work and goes on once they are back. LostFile stands for a file that is gone until
 * comeBack, and hangFolderWithItsFiles for a server that doesn't answer. The answers to the
 * program's questions are given before the action that asks them, and takeQuestions then tells
 * what was asked. Where a folder hangs, the work is done inside a Child, and the files are read
 * after it has succeeded.
 */
#include "Common/Application/Windows/SXEditorController.h"
#include "SampleStudio.h"
#include "tests/Common/Application/Documents/DescribePhrase.h"
#include "tests/Platform/Child.h"
#include "tests/Platform/HangingFolder.h"
#include "tests/Platform/LostFile.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// The disk with the sounds goes while the user works, and comes back.
class SXLostDiskTest : public Test, protected SampleStudio {
protected:
    SXLostDiskTest() {
        // The test's thread counts as the main one while the fixture lives; the destructor takes
        // this back.
        ZKThread::getCurrentThread()->setMainThread(true);
        editFirstTrack();
    }
    ~SXLostDiskTest() override { ZKThread::getCurrentThread()->setMainThread(false); }

    bool canReadSound() {
        float samples[10];
        return phrase->getSourceWaves()->getFirstObject<SXSourceWave>()->getSoundFile()->getSamplesOfChannelForRange(
            samples, 0, 1000, 10);
    }
};

// The file is lost while the song plays. Playing has to go on, and both the notes and the stored
// analysis must stay as they were.
TEST_F(SXLostDiskTest, LeavesTheNotesWhenTheyCannotBeDetectedAnew) {
    const std::string notes = describePhrase(phrase);
    const std::string analysis = folder.read("Lead.wav.sxd");
    application->startPlaying();
    LostFile disk(folder / "Lead.wav");
    EXPECT_FALSE(canReadSound());
    // "Yes" agrees to the detection, and "OK" closes the message that the file cannot be read, in
    // the order in which they are asked.
    answer("Yes");
    answer("OK");
    ZKEnter([&] { perform("SXRedetectWithCustomParametersAction"); });
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("Redetect File"), "Sound file Lead.wav cannot be read."));
    EXPECT_TRUE(timeManager->isPlaying());
    EXPECT_EQ(describePhrase(phrase), notes);
    EXPECT_EQ(folder.read("Lead.wav.sxd"), analysis);
    disk.comeBack();
    EXPECT_TRUE(canReadSound());
}

TEST_F(SXLostDiskTest, KeepsASongAtHomeThatIsSavedWhileItsServerDoesNotAnswer) {
    for (const char* name : {"Home", "Server"})
        std::filesystem::create_directory(folder / name);
    // Set before the song is saved as, since the copy is expected in this folder.
    setenv("HOME", (folder / "Home").c_str(), 1);
    ASSERT_TRUE(document->importSoundFile(writeMelody("Server/Bass.wav")));
    document->setFilePath(pathOf("Server/Song.sar"));
    ASSERT_TRUE(document->save());
    std::filesystem::copy(folder / "Server/Song.sar", folder / "Home/Former.sar");
    Child child([&] {
        hangFolderWithItsFiles(folder / "Server");
        // Two failed attempts, each after a change of its own. The second must replace the copy
        // made by the first, so "Solo" is found in it below and no "(unsaved changes 2)" exists.
        for (ZKString* name : {"Duo"_zk, "Solo"_zk}) {
            phrase->getTrackAtIndex(0)->setName(name);
            phrase->getUndoManager()->closeCurrentFrame();
            answer("OK");
            if (document->saveAs())
                return false;
        }
        // The document must still belong to its song on the server, and the older copy at home
        // must not have been opened in its place.
        return document->canRevert() && !application->getDocumentForFilePath(pathOf("Home/Former.sar"));
    });
    EXPECT_TRUE(child.succeeds());
    EXPECT_FALSE(std::filesystem::exists(folder / "Home/Song (unsaved changes 2).sar"));
    const ZKRef<SXArrangementDocument> copy = ZKNew<SXArrangementDocument>();
    ASSERT_TRUE(copy->readFromFile(pathOf("Home/Song (unsaved changes).sar")));
    EXPECT_EQ(copy->getArrangement()->getTrackAtIndex(0)->getName()->getUTF8String(), "Solo");
}

TEST_F(SXLostDiskTest, SaysThatASongCannotBeOpenedWhileItsServerDoesNotAnswer) {
    std::filesystem::create_directory(folder / "Server");
    ASSERT_TRUE(document->writeToFile(pathOf("Server/Song.sar")));
    Child child([&] {
        hangFolderWithItsFiles(folder / "Server");
        answer("OK");
        return !application->openDocumentWithFilePath(pathOf("Server/Song.sar")) &&
               takeQuestions() == std::vector<std::string>{"Song.sar can't be opened. Its disk doesn't answer."};
    });
    EXPECT_TRUE(child.succeeds());
}

// The song lies outside the hanging folder and only its bass is inside, so both saving and saving
// under another name have to succeed.
TEST_F(SXLostDiskTest, LeavesASongAloneThatHasOnlyASoundThere) {
    for (const char* name : {"Server", "Elsewhere"})
        std::filesystem::create_directory(folder / name);
    ASSERT_TRUE(document->importSoundFile(writeMelody("Server/Bass.wav")));
    document->setFilePath(pathOf("Song.sar"));
    ASSERT_TRUE(document->save());
    Child child([&] {
        hangFolderWithItsFiles(folder / "Server");
        // Asked before the renaming: a server that doesn't answer must not by itself make the song
        // count as edited.
        const bool wasEdited = document->isDocumentEdited();
        phrase->getTrackAtIndex(0)->setName("Solo"_zk);
        phrase->getUndoManager()->closeCurrentFrame();
        chooser.answer = {folder / "Elsewhere/Song.sar"};
        return !wasEdited && document->save() && !document->isDocumentEdited() && document->saveAs();
    });
    EXPECT_TRUE(child.succeeds());
    // The track got this name only after the folder hung, so finding it shows that both files were
    // written since.
    for (const char* name : {"Song.sar", "Elsewhere/Song.sar"}) {
        const ZKRef<SXArrangementDocument> saved = ZKNew<SXArrangementDocument>();
        ASSERT_TRUE(saved->readFromFile(pathOf(name)));
        EXPECT_EQ(saved->getArrangement()->getTrackAtIndex(0)->getName()->getUTF8String(), "Solo");
    }
}

/// Loses a file as soon as its detection has begun.
class Accident : public ZKObject {
public:
    explicit Accident(std::string path) : _path(std::move(path)) {
        ZKNotificationCenter::getDefaultCenter()->addObserver(this, "ZKSourceWaveWillStartDetectionNotification"_zk);
    }
    void handleNotification(ZKNotification*) override {
        // Only the first detection loses the file. The later import in the test also starts one,
        // and has to be left alone.
        ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
        file.emplace(_path);
    }

    // Empty until a detection has begun; the test brings the file back through it.
    std::optional<LostFile> file;

private:
    const std::string _path;
};

// The file is there when the import starts and goes during detection. The failed import must leave
// neither a track with notes nor an analysis file, and the same import succeeds once the file is
// back, taking the count from 1 to 2.
TEST_F(SXLostDiskTest, SaysThatASoundCannotBeReadToItsEnd) {
    ZKFilePath* path = writeMelody("Solo.wav");
    const ZKRef<Accident> accident = ZKNew<Accident>(folder / "Solo.wav");
    answer("OK");
    EXPECT_FALSE(document->importSoundFile(path));
    EXPECT_THAT(takeQuestions(), ElementsAre("Sound file Solo.wav cannot be read."));
    EXPECT_EQ(phrase->getNumberOfTracksWithNotes(), 1);
    EXPECT_FALSE(std::filesystem::exists(folder / "Solo.wav.sxd"));
    accident->file->comeBack();
    EXPECT_TRUE(document->importSoundFile(path));
    EXPECT_EQ(phrase->getNumberOfTracksWithNotes(), 2);
}

} // namespace
