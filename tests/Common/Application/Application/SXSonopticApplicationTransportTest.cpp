/*
 * Checks what stopping, locator, scrubbing and original playback actions leave behind in the
 * application. Actions are performed by name, and the position is read from the phrase; the
 * scrubbing test renders from the device itself to move the clock.
 */
#include "SampleStudio.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class SXSonopticApplicationTransportTest : public Test, protected SampleStudio {
protected:
    double getPosition() const { return phrase->getArrCurrentPos(); }
};

TEST_F(SXSonopticApplicationTransportTest, GoesBackStepByStepWhenItIsStoppedAgain) {
    phrase->setPlayRangeUnsnapped(1, 2, true);
    application->setCurrentPosition(1.7);
    // The position 1.7 lies within the range, so the first stop goes back to its start at 1, and
    // the second, from there, to the first note.
    perform("SXStopPlayingAction");
    EXPECT_EQ(getPosition(), 1);
    perform("SXStopPlayingAction");
    EXPECT_EQ(getPosition(), phrase->getFirstNoteStartTime());
}

TEST_F(SXSonopticApplicationTransportTest, GoesToTheLocatorsAndOnToTheEndsOfTheNotes) {
    phrase->setPlayRangeUnsnapped(1, 1.5, true);
    application->setCurrentPosition(1.2);
    // Each step starts where the one before has ended: 1.2, 1.5, the last note's end, which holds
    // on repetition, then back.
    const std::pair<const char*, double> steps[] = {
        {"SXGoToRightLocatorAction", 1.5},
        {"SXGoToRightLocatorAction", phrase->getLastNoteEndTime()},
        {"SXGoToRightLocatorAction", phrase->getLastNoteEndTime()},
        {"SXGoToLeftLocatorAction", 1},
        {"SXGoToLeftLocatorAction", phrase->getFirstNoteStartTime()},
    };
    for (const auto& [name, position] : steps) {
        perform(name);
        EXPECT_EQ(getPosition(), position) << name;
    }
}

TEST_F(SXSonopticApplicationTransportTest, FollowsTheHand) {
    application->setScrubTarget(7); // from an earlier time
    application->setCurrentPosition(1);
    perform("SXToggleScrubStateAction");
    EXPECT_EQ(timeManager->getSyncMode(), ZKAudioTimeManager::Scrubbing);
    device->render(0.1);
    EXPECT_NEAR(application->getPlayingSongTime(), 1, 1e-6);
    // The distance is relative: 1 and 0.5 make 1.5, and the old target 7 plays no part.
    application->moveScrubTarget(0.5);
    device->render(5);
    EXPECT_NEAR(application->getPlayingSongTime(), 1.5, 0.05);
    perform("SXToggleScrubStateAction");
    EXPECT_FALSE(timeManager->isPlaying());
    application->setScrubbing(true); // of what?
    EXPECT_FALSE(application->isScrubbing());
}

TEST_F(SXSonopticApplicationTransportTest, PlaysAsBeforeAfterTheOriginalWasHeard) {
    application->setPlaysOriginal(true);
    application->startPlaying();
    EXPECT_TRUE(application->playsOriginal());
    application->stopPlaying();
    EXPECT_FALSE(application->playsOriginal());
}

} // namespace
