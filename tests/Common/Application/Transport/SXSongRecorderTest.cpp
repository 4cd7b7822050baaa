#include "Common/Application/Arrangement/SXArrangementView.h"
#include "tests/Common/Application/Application/SampleStudio.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class SXSongRecorderTest : public Test, protected SampleStudio {
protected:
    ZKAudioMixer* getMixer() const { return phrase->getAudioMixer(); }
    bool save(const char* name) {
        chooser.answer = {folder / name};
        return document->save();
    }
};

TEST_F(SXSongRecorderTest, AsksOnceWhereToRecordWithoutAFile) {
    answer("Cancel");
    perform("SXToggleRecordingAction");
    EXPECT_FALSE(application->isRecording());

    std::filesystem::create_directory(folder / "Takes");
    chooser.answer = {folder / "Takes"};
    answer("Choose Folder");
    perform("SXToggleRecordingAction");
    EXPECT_TRUE(application->isRecording());
    EXPECT_TRUE(getMixer()->getRecordingDirectory()->isEqual(pathOf("Takes")));
    perform("SXToggleRecordingAction");
    EXPECT_FALSE(application->isRecording());
    perform("SXToggleRecordingAction");
    EXPECT_TRUE(application->isRecording());
    EXPECT_EQ(takeQuestions().size(), 2U);
}

TEST_F(SXSongRecorderTest, RecordsBesideTheFile) {
    ASSERT_TRUE(save("Song.sar"));
    folder.write("Song.sar Audio", "a letter");
    answer("OK");
    perform("SXToggleRecordingAction");
    EXPECT_FALSE(application->isRecording());
    EXPECT_THAT(takeQuestions(), ElementsAre(HasSubstr("We already have a file called Song.sar Audio")));

    std::filesystem::remove(folder / "Song.sar Audio");
    perform("SXToggleRecordingAction");
    EXPECT_TRUE(application->isRecording());
    EXPECT_TRUE(pathOf("Song.sar Audio")->isDirectory());
}

TEST_F(SXSongRecorderTest, RecordsOnBeyondTheCycle) {
    ASSERT_TRUE(save("Song.sar"));
    phrase->setPlayRangeUnsnapped(1, 2, true);
    application->setLoopMode(true);
    application->setCurrentPosition(1);
    phrase->getTrackAtIndex(1)->getMixerTrack()->setIsRecording(true);
    perform("SXToggleRecordingAction");
    perform("SXStartPlayingAction");
    device->render(1.51);
    EXPECT_NEAR(application->getPlayingSongTime(), 2.5, 1e-6);
    EXPECT_TRUE(application->getLoopMode()); // the user's choice stays
    perform("SXStopPlayingAction");
    EXPECT_EQ(timeManager->getCycleMode(), 1);

    perform("SXStartPlayingAction");
    perform("SXToggleRecordingAction");
    perform("SXStopPlayingAction");
    EXPECT_EQ(timeManager->getCycleMode(), 1) << "recording ended before the song did";
}

TEST_F(SXSongRecorderTest, KeepsTheTrackThatItRecords) {
    ASSERT_TRUE(save("Song.sar"));
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications(); // shows the tracks of the new song
    document->getArrangementController()->getArrangementView()->selectTrackAtIndex(0);
    phrase->getTrackAtIndex(0)->getMixerTrack()->setIsRecording(true);
    EXPECT_TRUE(document->validateAction("SXRemoveTrackAction"_zk));
    perform("SXToggleRecordingAction");
    perform("SXStartPlayingAction");
    device->render(0.5);
    EXPECT_FALSE(document->validateAction("SXRemoveTrackAction"_zk));
    perform("SXStopPlayingAction");
    EXPECT_TRUE(document->validateAction("SXRemoveTrackAction"_zk));
}

TEST_F(SXSongRecorderTest, DoesNotWindWhatItRecords) {
    ASSERT_TRUE(save("Song.sar"));
    phrase->getTrackAtIndex(1)->getMixerTrack()->setIsRecording(true);
    perform("SXPerformFastForewindAction");
    ASSERT_TRUE(timeManager->isPlaying());
    perform("SXToggleRecordingAction");
    EXPECT_FALSE(timeManager->isPlaying()) << "the take begins when the musician wants";
    application->setCurrentPosition(1);
    perform("SXStartPlayingAction");
    device->render(0.5);
    perform("SXPerformFastRewindAction");
    device->render(0.51);
    EXPECT_NEAR(application->getPlayingSongTime(), 2, 1e-6);
}

TEST_F(SXSongRecorderTest, RecordsBetweenTheLocators) {
    phrase->setPlayRangeUnsnapped(1, 2, true);
    perform("SXTogglePunchInAction");
    application->startPlaying();
    ASSERT_TRUE(getMixer()->getPunchInTimeStamp());
    EXPECT_EQ(getMixer()->getPunchInTimeStamp()->getSongTime(), 1);
    EXPECT_EQ(getMixer()->getPunchOutTimeStamp(), nullptr);
    application->stopPlaying();
    perform("SXTogglePunchInAction");
    application->startPlaying();
    EXPECT_EQ(getMixer()->getPunchInTimeStamp(), nullptr);
}

TEST_F(SXSongRecorderTest, SwitchesSixTracksAsTheFirstOne) {
    ASSERT_TRUE(save("Song.sar"));
    const auto getRecordingTracks = [&] {
        std::vector<int32_t> tracks;
        for (SXTrack* track : ZKEach<SXTrack>(phrase->getTracks()))
            if (track->getMixerTrack()->isRecording())
                tracks.push_back(track->getIndex());
        return tracks;
    };
    phrase->getTrackAtIndex(2)->getMixerTrack()->setIsRecording(true);
    perform("SXToggleSixTracksRecordingStateAction");
    EXPECT_THAT(getRecordingTracks(), ElementsAre(0, 1, 2, 3, 4, 5));
    EXPECT_TRUE(application->isRecording());
    EXPECT_EQ(takeUndoTitle(), "Activate Recording");
    phrase->getTrackAtIndex(2)->getMixerTrack()->setIsRecording(false);
    perform("SXToggleSixTracksRecordingStateAction");
    EXPECT_THAT(getRecordingTracks(), IsEmpty());
    EXPECT_FALSE(application->isRecording());
}

} // namespace
