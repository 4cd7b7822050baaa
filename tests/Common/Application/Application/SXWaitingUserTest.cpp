/*
 * Tests what happens to documents, undo steps and the sound device while an import or a
 * redetection is still at work or has failed. These calls return only when the work is over, so
 * the user's steps and answers are queued before them and carried out meanwhile. Failures are
 * brought about by services that report little free memory, or by an observer that throws from
 * within a progress notification.
 */
#include "Common/Application/Application/SXApplicationServices.h"
#include "Common/Application/Windows/SXEditorController.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "SampleStudio.h"

#include <gmock/gmock.h>

#include <new>

using namespace testing;

namespace {

/// Whatever the application does after a question, or after work that shows its progress, is about what the user meant.
class SXWaitingUserTest : public Test, protected SampleStudio {
protected:
    // The editor is made before the arrangement's controller is closed, so that the document keeps
    // a window throughout.
    SXWaitingUserTest() {
        ZKThread::getCurrentThread()->setMainThread(true);
        editFirstTrack();
        document->getArrangementController()->closeAndDetach();
    }
    // The mark belongs to the thread, which outlives the fixture, and so it is taken back.
    ~SXWaitingUserTest() override { ZKThread::getCurrentThread()->setMainThread(false); }

    /// The only one.
    platform::Window& getSongWindow() {
        return *document->getEditorController()->getWindow()->getRootView()->getPlatformWindow();
    }
    // Drops the file on the middle of the window: a frame that starts at 100 and is 400 wide gives
    // 300.
    void dropSound(ZKFilePath* path) {
        const auto files = std::make_shared<platform::TransferData>();
        files->setFiles({path->getPosixPath()->getUTF8String()});
        const platform::PixelRect frame = getSongWindow().frame();
        desktop.dropFromOutside({frame.x + frame.width / 2, frame.y + frame.height / 2}, files);
    }
    // One count for each melody that has notes, so a further import shows as a further element.
    std::vector<int32_t> countNotes() {
        std::vector<int32_t> counts;
        for (SXMelody* melody : ZKEach<SXMelody>(phrase->getMelodiesWithNotes()))
            counts.push_back(melody->getMelodyNotes()->getCount());
        return counts;
    }
};

/// Tells whenever a detection has come further.
class DetectionWatcher : public ZKObject {
public:
    explicit DetectionWatcher(std::function<void()> tell) : _tell(std::move(tell)) {
        ZKNotificationCenter::getDefaultCenter()->addObserver(this, "ZKCodingProgressNotification"_zk);
    }
    // Needed before a detection that is to succeed, for the observer would go on throwing.
    void stop() { ZKNotificationCenter::getDefaultCenter()->removeObserver(this); }
    void handleNotification(ZKNotification*) override { _tell(); }

private:
    std::function<void()> _tell;
};

TEST_F(SXWaitingUserTest, KeepsItsSongWhileASoundIsDetected) {
    desktop.later([&] { desktop.pressCloseButton(getSongWindow()); });
    EXPECT_TRUE(document->importSoundFile(writeMelody("Second.wav")));
    // Proves that the close button was really pressed during the import, and not merely still
    // waiting.
    EXPECT_FALSE(desktop.hasStepsLeft());
    EXPECT_TRUE(application->getDocuments()->containsObjectIdenticalTo(document));
    EXPECT_EQ(application->getCurrentArrangement(), phrase);
    EXPECT_THAT(countNotes(), ElementsAre(4, 4));
}

TEST_F(SXWaitingUserTest, PlaysTheSongToWhichHeHasGoneWhileASoundWasDetectedForAnother) {
    SXArrangementDocument* other = openNewDocument();
    // Opening the other document has brought it to the front; this step returns to the first song
    // while the other one's import runs.
    desktop.later([&] {
        desktop.moveToWorkspace(getSongWindow(), 1);
        getSongWindow().takeKeyboard();
    });
    EXPECT_TRUE(other->importSoundFile(writeMelody("Second.wav")));
    EXPECT_EQ(application->getCurrentArrangement(), phrase);
    EXPECT_EQ(phrase->getAudioMixer()->getDevice(), device);
}

TEST_F(SXWaitingUserTest, RedetectsTheSoundThatTheQuestionWasAbout) {
    ZKFilePath* other = writeMelody("Other.wav");
    // All this happens while the question is open: another sound is dropped and the selection is
    // lost before the answer is given.
    desktop.later([&] {
        dropSound(other);
        application->getCurrentZoroView()->setCurrentRepresentation(nullptr);
        answer("Yes");
    });
    perform("SXRedetectWithCustomParametersAction");
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("Redetect File \"Lead.wav\"")));
    EXPECT_THAT(countNotes(), ElementsAre(4));
    // The dropped sound has not come in, neither as a source here nor as a second melody above.
    EXPECT_EQ(phrase->getSourceWaves()->getCount(), 1);
}

TEST_F(SXWaitingUserTest, GoesOnWhenASoundIsTooLongForTheMemory) {
    class SmallMachine : public SXApplicationServices {
    public:
        using SXApplicationServices::SXApplicationServices;
        uint64_t getFreeMemory() override { return 400'000; }
    };
    ZKFilePath* path = writeMelody("Long.wav");
    {
        // The block limits the life of the small machine. The next import therefore gets past the
        // check made beforehand and fails in the midst of its work, which has a message of its
        // own.
        const SmallMachine machine(*application);
        answer("OK");
        EXPECT_FALSE(document->importSoundFile(path));
    }
    const ZKRef<DetectionWatcher> watcher = ZKNew<DetectionWatcher>([] { throw std::bad_alloc(); });
    answer("OK");
    EXPECT_FALSE(document->importSoundFile(path));
    // Also where nobody has thought of it.
    answer("Yes");
    answer("OK");
    ZKEnter([&] { perform("SXRedetectWithCustomParametersAction"); });
    watcher->stop();
    // Both amounts are shown as 0 MB, as 400,000 bytes are less than half a megabyte.
    EXPECT_THAT(takeQuestions(),
                ElementsAre("The sound file Long.wav is too long: its detection needs 0 MB of memory, and only 0 MB "
                            "are free.",
                            "There is not enough memory for the detection of Long.wav.", HasSubstr("Lead.wav"),
                            "There is not enough memory for the detection of Lead.wav."));
    EXPECT_TRUE(document->importSoundFile(path));
}

TEST_F(SXWaitingUserTest, KnowsThatSlowSamplesNeedMemoryToo) {
    class SmallMachine : public SXApplicationServices {
    public:
        using SXApplicationServices::SXApplicationServices;
        uint64_t getFreeMemory() override { return 5'000'000; }
    };
    // A million samples of two bytes make a file of some 2 MB, which would fit into the 5 MB that
    // are free. The detection needs 10 MB all the same, so the size of the file is no measure.
    std::vector<float> samples(1'000'000);
    float* channels[] = {samples.data()};
    ZKSoundFile* file =
        ZKSoundFile::soundFileForWriting(pathOf("Slow.wav"), ZKSoundFileWAVE, ZKAudioMono, 2000, ZKAudioInt16);
    file->appendSamples(channels, 1'000'000);
    file->close();
    const SmallMachine machine(*application);
    answer("OK");
    EXPECT_FALSE(document->importSoundFile(pathOf("Slow.wav")));
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("needs 10 MB of memory")));
}

TEST_F(SXWaitingUserTest, HasNothingToUndoWhenADetectionHasFailed) {
    // From a clean start, whatever can be undone at the end could only come from the failed
    // detection.
    document->clearUndoHistory();
    ASSERT_FALSE(document->isDocumentEdited());
    const ZKRef<DetectionWatcher> watcher = ZKNew<DetectionWatcher>([] { throw std::bad_alloc(); });
    answer("Yes");
    answer("OK");
    ZKEnter([&] { perform("SXRedetectWithCustomParametersAction"); });
    watcher->stop();
    // Closes the step first, so that anything the action had registered would count.
    phrase->getUndoManager()->closeCurrentFrame();
    EXPECT_FALSE(phrase->getUndoManager()->canUndo());
    EXPECT_FALSE(document->isDocumentEdited());
}

TEST_F(SXWaitingUserTest, StopsTheSoundDeviceOnceForAllSounds) {
    class CountingDevice : public SampleClockDevice {
    public:
        void run() override {
            SampleClockDevice::run();
            ++startCount;
        }
        int startCount = 0;
    };
    const ZKRef<CountingDevice> counter = ZKNew<CountingDevice>();
    // The device has to be running before the import, or there would be nothing to stop and start
    // again.
    ZKAudioDevice::makeDefaultDevice(counter);
    counter->open();
    counter->run();
    document->importSoundFiles(ZKList::createWithObjects(writeMelody("One.wav"), writeMelody("Two.wav")));
    EXPECT_THAT(countNotes(), ElementsAre(4, 4, 4));
    // One start is the test's own, the other follows the import. A stop for each of the two sounds
    // would make it 3.
    EXPECT_EQ(counter->startCount, 2);
    EXPECT_TRUE(counter->isRunning());
}

} // namespace
