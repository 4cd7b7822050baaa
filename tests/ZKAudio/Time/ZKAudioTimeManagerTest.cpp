/*
 * Checks the time manager on a single thread: its states, ranges, buffers, request queue and its
 * behaviour under a leading host. The tests drive the default time manager by calling it directly,
 * by processing buffers by hand or by enqueuing requests and then firing the queued notifications
 * as an idle main loop would. They then compare its state and the list of events that the sample
 * partners have written down. As the default manager is shared by the tests, the fixture brings it
 * to a known state before each one and detaches its own objects afterwards.
 */
#include "SampleTransport.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class ZKAudioTimeManagerTest : public testing::Test {
protected:
    // The delegate comes first, since locating needs its beat conversion and reports to it. The
    // list is emptied last, so that a test doesn't see the events of this setup.
    ZKAudioTimeManagerTest() {
        timeManager->setDelegate(&application);
        timeManager->setCurrentTimeStamp(timeStamp);
        timeManager->setDevice(device);
        timeManager->locate(ZKAudioTimeStamp::createWithSongTime(0), nullptr);
        timeManager->_setCycleRange(nullptr, nullptr);
        timeManager->_setTempo(0);
        SampleApplication::takeHeard();
    }
    // Stand-alone mode comes before the stop, because a client's stop() may only ask the host and
    // leave the transport playing. The time stamp, device and delegate are taken away because the
    // fixture's members are destroyed right after this body, while the manager lives on.
    ~ZKAudioTimeManagerTest() override {
        timeManager->setClientMode(ZKAudioTimeManager::StandAlone);
        timeManager->stop();
        timeManager->_setCycleMode(0);
        timeManager->setTimeEnvironment(nullptr);
        timeManager->setDevice(nullptr);
        timeManager->forgetTimeStamp(timeStamp);
        timeManager->setDelegate(nullptr);
    }

    // Does what a device does for one buffer. Edits that were held back during the buffer take
    // effect in endBuffer().
    void processBuffer(int32_t frames) {
        timeManager->beginBuffer(frames);
        timeManager->endBuffer();
    }
    // Stands in for the main loop's idle time: enqueued requests wait until the queued
    // notifications are fired.
    static void becomeIdle() { ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications(); }

    // Declared first, so it is destroyed last, and autoreleased objects outlive the other members.
    ZKPoolScope pool;
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    SampleApplication application;
    const ZKRef<ZKAudioTimeStamp> timeStamp = ZKNew<ZKAudioTimeStamp>();
    const ZKRef<SampleClientDevice> device = ZKNew<SampleClientDevice>();
};

// Each of the four stages is told to the application first, then to the notification observers and
// then to the MIDI senders.
TEST_F(ZKAudioTimeManagerTest, TellsOfStartAndStopInOrder) {
    const ZKRef<SampleObserver> observer = ZKNew<SampleObserver>();
    const ZKRef<SampleSender> sender = ZKNew<SampleSender>();
    const ZKRef<ZKMidiComponent> receiver = ZKNew<ZKMidiComponent>();
    ZKMidiConnection::connect(sender, receiver);

    timeManager->play(ZKAudioTimeManager::Asynchronous);
    EXPECT_TRUE(timeManager->isPlaying());
    EXPECT_THAT(SampleApplication::takeHeard(),
                ElementsAre("application will start", "ZKAudioTimeManagerWillStartPlayingNotification",
                            "sender will start", "application did start",
                            "ZKAudioTimeManagerDidStartPlayingNotification", "sender did start"));
    // A play during playback is ignored. The sync mode stays as it was, and the next list holds
    // nothing but the stop, so nobody was told of a second start.
    timeManager->play(ZKAudioTimeManager::Scrubbing);
    EXPECT_EQ(timeManager->getSyncMode(), ZKAudioTimeManager::Asynchronous);

    timeManager->stop();
    EXPECT_FALSE(timeManager->isPlaying());
    EXPECT_THAT(SampleApplication::takeHeard(),
                ElementsAre("application will stop", "ZKAudioTimeManagerWillStopPlayingNotification",
                            "sender will stop", "application did stop", "ZKAudioTimeManagerDidStopPlayingNotification",
                            "sender did stop"));
    // Stopping a stopped transport tells nobody.
    timeManager->stopPlaying();
    EXPECT_THAT(SampleApplication::takeHeard(), IsEmpty());
    sender->disconnectAll();
}

// The steps of a start and a stop have a fixed order, and a step taken out of turn raises.
// Exceptions are thrown as pointers, hence ZKException* in the expectations.
TEST_F(ZKAudioTimeManagerTest, RefusesStepsInTheWrongState) {
    EXPECT_THROW(timeManager->_didStartPlaying(), ZKException*);
    EXPECT_THROW(timeManager->_willStopPlaying(), ZKException*);
    // A refused step must leave no trace, or the regular start below would be refused too.
    EXPECT_FALSE(timeManager->isPlaying() || timeManager->isGoingToStop());
    timeManager->_willStartPlaying(ZKAudioTimeManager::Asynchronous);
    // A start that is already under way can't begin again, but it can still be completed.
    EXPECT_THROW(timeManager->_willStartPlaying(ZKAudioTimeManager::Asynchronous), ZKException*);
    timeManager->_didStartPlaying();
    EXPECT_TRUE(timeManager->isPlaying());
}

TEST_F(ZKAudioTimeManagerTest, StartsAndStopsAfterSomebodyHasRaised) {
    // Raises at the first start and the first stop only, so the second attempt shows whether the
    // failure has left the manager usable.
    class RaisingApplication : public SampleApplication {
    public:
        void audioTimeManagerWillStartPlaying(ZKAudioTimeManager*) override { raiseOnce(_raisesAtStart); }
        void audioTimeManagerWillStopPlaying(ZKAudioTimeManager*) override { raiseOnce(_raisesAtStop); }

    private:
        static void raiseOnce(bool& raises) {
            // The flag is cleared before the exception leaves, since nothing after the raise would
            // run.
            if (std::exchange(raises, false))
                ZKRaiseException("SampleException", "No disk to record on.");
        }
        bool _raisesAtStart = true;
        bool _raisesAtStop = true;
    } raisingApplication;
    timeManager->setDelegate(&raisingApplication);
    EXPECT_THROW(timeManager->play(ZKAudioTimeManager::Asynchronous), ZKException*);
    // The failed start is taken back completely. If the manager still counted as going to play,
    // the next play() could not begin.
    EXPECT_FALSE(timeManager->isGoingToPlay());
    timeManager->play(ZKAudioTimeManager::Asynchronous);
    EXPECT_THROW(timeManager->stop(), ZKException*);
    // A failed stop leaves the transport playing, so that stop() can be tried again.
    EXPECT_TRUE(timeManager->isPlaying());
    timeManager->stop();
    EXPECT_FALSE(timeManager->isPlaying());
}

TEST_F(ZKAudioTimeManagerTest, DescribesItsState) {
    // The two spaces are right: the name of the sync mode goes between them and is empty before
    // the first play.
    EXPECT_EQ(timeManager->getStateDescription()->getUTF8String(), "Stand alone application is  doing nothing.");
    timeManager->play(ZKAudioTimeManager::Scrubbing);
    EXPECT_EQ(timeManager->getStateDescription()->getUTF8String(), "Stand alone application is scrubbing playing.");
    timeManager->setClientMode(ZKAudioTimeManager::ReWire2Client);
    EXPECT_EQ(timeManager->getStateDescription()->getUTF8String(), "ReWire2 client is scrubbing playing.");
}

// -- Ranges and tempo

TEST_F(ZKAudioTimeManagerTest, FindsTheSongTimesOfItsRanges) {
    const ZKRef<SampleObserver> observer = ZKNew<SampleObserver>();
    ZKAudioTimeStamp* start = sampleBeat(6);
    // Beat 6 lies after the tempo change, so its song time is 6 - 2 = 4 seconds.
    timeManager->locate(start, nullptr);
    start->setBeat(100); // the caller may use it again
    // The manager keeps its own copy, so the caller's change to beat 100 doesn't reach the range.
    EXPECT_EQ(timeManager->getPlayRangeStart()->getBeat(), 6);
    EXPECT_EQ(timeManager->getPlayRangeStart()->getSongTime(), 4);
    timeManager->setPlayRangeEnd(sampleBeat(8));
    // The argument is the manager's own time stamp, so the setter must cope with a source inside
    // the range it is changing. Beat 8 is second 6, and start and end now coincide.
    timeManager->setPlayRangeStart(timeManager->getPlayRangeEnd());
    EXPECT_EQ(timeManager->getPlayRangeStart()->getSongTime(), 6);
    EXPECT_EQ(timeManager->getPlayRangeEnd()->getSongTime(), 6);
    // The cycle spans the tempo change: beat 2 is 2 / 2 = 1 second and beat 5 is 5 - 2 = 3
    // seconds.
    timeManager->setCycleRange(sampleBeat(2), sampleBeat(5));
    EXPECT_EQ(timeManager->getCycleStart()->getSongTime(), 1);
    EXPECT_EQ(timeManager->getCycleEnd()->getSongTime(), 3);
    timeManager->setCycleMode(1);
    // Setting the same mode again is no change, so the list below has just one pair of events for
    // it.
    timeManager->setCycleMode(1);
    // Of the three play range changes, setting the end alone tells the application but posts no
    // notification. The other changes do both, the application first.
    EXPECT_THAT(SampleApplication::takeHeard(),
                ElementsAre("application play range", "ZKAudioTimePlayRangeChangedNotification",
                            "application play range", //
                            "application play range", "ZKAudioTimePlayRangeChangedNotification",
                            "application cycle range", "ZKAudioTimeCycleChangedNotification", //
                            "application cycle mode", "ZKAudioTimeCycleChangedNotification"));
}

TEST_F(ZKAudioTimeManagerTest, ConvertsBeatsWithoutAnApplication) {
    // Without a delegate the manager falls back to 120 beats a minute, where beat 2 is second 1.
    timeManager->setDelegate(nullptr);
    EXPECT_EQ(timeManager->getTimeForBeat(2), 1);
    EXPECT_EQ(timeManager->getBeatForTime(1), 2);
    const ZKRef<ZKAudioTimeEnvironment> timeEnvironment = ZKNew<ZKAudioTimeEnvironment>();
    timeManager->setTimeEnvironment(timeEnvironment);
    // A fresh time environment also gives 120 beats a minute until its tempo is set. At 60, a beat
    // lasts one second.
    EXPECT_EQ(timeManager->getTimeForBeat(2), 1);
    timeEnvironment->setTempo(60);
    EXPECT_EQ(timeManager->getTimeForBeat(2), 2);
    EXPECT_EQ(timeManager->getBeatForTime(1), 1);
    timeManager->setPlayRangeStart(sampleBeat(2));
    // A range's song time is not filled in without a delegate, although getTimeForBeat() still
    // gives an answer.
    EXPECT_FALSE(timeManager->getPlayRangeStart()->isSongTimeValid());
}

// -- Buffers

TEST_F(ZKAudioTimeManagerTest, AsksForAStopAtTheEndOfThePlayRange) {
    // Beat 4 is second 2. With buffers of one second, those beginning at 0 and 1 lie before the
    // end, while those at 2 and 3 ask for the stop.
    timeManager->setPlayRangeEnd(sampleBeat(4));
    timeManager->play(ZKAudioTimeManager::Asynchronous);
    std::vector<bool> isStopNeeded;
    for (int32_t second = 0; second < 4; ++second) {
        processBuffer(44100);
        EXPECT_EQ(timeManager->getLastBufferTimeStamp()->getSongTime(), second);
        isStopNeeded.push_back(timeManager->isStopNeeded());
    }
    EXPECT_THAT(isStopNeeded, ElementsAre(false, false, true, true));
    // Reaching the end only raises the flag. The manager goes on playing until somebody calls
    // stop().
    EXPECT_TRUE(timeManager->isPlaying());
    EXPECT_FALSE(timeManager->isUnderrun());

    timeManager->stop();
    timeManager->setPlayRangeEnd(nullptr);
    timeManager->play(ZKAudioTimeManager::Asynchronous);
    processBuffer(44100);
    // A new playback forgets the last buffer of the previous one, so the application begins at the
    // start of the play range again and not at second 4. The stop flag is cleared as well.
    EXPECT_EQ(timeManager->getLastBufferTimeStamp()->getSongTime(), 0);
    EXPECT_FALSE(timeManager->isStopNeeded());
    // The device's own wish to stop raises the same flag, and it also counts as an underrun,
    // unlike the end of the play range.
    device->_isLate = true;
    processBuffer(44100);
    EXPECT_TRUE(timeManager->isStopNeeded() && timeManager->isUnderrun());
}

TEST_F(ZKAudioTimeManagerTest, KeepsTheTransportAsItIsForTheLengthOfABuffer) {
    // Between beginBuffer() and endBuffer() the edits are accepted but held back, so code that
    // runs within a buffer sees one unchanging transport.
    timeManager->beginBuffer(64);
    const ZKAudioTimeStamp* start = timeManager->getPlayRangeStart();
    timeManager->play(ZKAudioTimeManager::Asynchronous);
    timeManager->locate(sampleBeat(8), nullptr);
    timeManager->setCycleMode(1);
    EXPECT_TRUE(timeManager->isProcessingBuffer());
    EXPECT_FALSE(timeManager->isPlaying());
    EXPECT_EQ(timeManager->getCycleMode(), 0);
    // Both the pointer and the value behind it must stay as they were, since somebody processing
    // the buffer may hold on to the time stamp.
    EXPECT_EQ(timeManager->getPlayRangeStart(), start);
    EXPECT_EQ(start->getSongTime(), 0);
    timeManager->endBuffer();
    EXPECT_FALSE(timeManager->isProcessingBuffer());
    EXPECT_TRUE(timeManager->isPlaying());
    EXPECT_EQ(timeManager->getCycleMode(), 1);
    // The edits have taken effect by the time endBuffer() returns: beat 8 is second 8 - 2 = 6.
    EXPECT_EQ(timeManager->getPlayRangeStart()->getSongTime(), 6);
    timeManager->_setCycleMode(0);
}

TEST_F(ZKAudioTimeManagerTest, RemembersWhenAPlaybackHasBegunOnTheDevicesOwnClock) {
    const ZKRef<ZKAudioTimeStamp> reference = ZKNew<ZKAudioTimeStamp>();
    // The source is read as buffers are processed. The first buffer of a playback fixes the start
    // reference at 10, and the later readings of 11 and 12 leave it alone.
    timeManager->setStartReferenceSource(reference);
    timeManager->play(ZKAudioTimeManager::Asynchronous);
    for (const double time : {10, 11, 12}) {
        reference->setSystemTime(time);
        processBuffer(64);
        EXPECT_EQ(timeManager->getStartReferenceTimeStamp()->getSystemTime(), 10);
    }
    timeManager->setStartReferenceSource(nullptr);
    timeManager->stop();
    timeManager->play(ZKAudioTimeManager::Asynchronous);
    // The new playback has dropped the old value of 10, and without a source nothing takes its
    // place.
    EXPECT_FALSE(timeManager->getStartReferenceTimeStamp()->isSystemTimeValid());
}

// -- Requests

TEST_F(ZKAudioTimeManagerTest, CarriesOutRequestsInOrderAtTheIdleTime) {
    const ZKRef<SampleObserver> observer = ZKNew<SampleObserver>();
    const ZKRef<ZKList> tempoMap = ZKNew<ZKList>();
    timeManager->enqueueSetPlayRange(sampleBeat(8), nullptr);
    // One request sets both the range and the mode, which are reported as two separate changes
    // below.
    timeManager->enqueueSetCycle(sampleBeat(0), sampleBeat(4), 1);
    timeManager->enqueueSetTempo(90);
    // An empty list serves as the processor, since the test only compares its identity.
    timeManager->enqueueSetExclusiveProcessor(tempoMap);
    timeManager->enqueueSetSampleRate(48000);
    timeManager->enqueuePlay(ZKAudioTimeManager::Scrubbing);
    timeManager->enqueueStop();
    // Enqueuing does nothing at once. Even the notification about the request waits for the idle
    // time.
    EXPECT_THAT(SampleApplication::takeHeard(), IsEmpty());

    becomeIdle();
    // The events follow the order of the requests. The tempo and the exclusive processor leave no
    // entry, so they are checked by their values afterwards.
    EXPECT_THAT(SampleApplication::takeHeard(),
                ElementsAre("ZKAudioTimeManagerDidEnqueueRequestNotification", // one for all
                            "application play range", "ZKAudioTimePlayRangeChangedNotification",
                            "application cycle range", "ZKAudioTimeCycleChangedNotification", //
                            "application cycle mode", "ZKAudioTimeCycleChangedNotification",
                            "ZKAudioDeviceDidChangeConfigurationNotification", //
                            "application will start", "ZKAudioTimeManagerWillStartPlayingNotification",
                            "application did start", "ZKAudioTimeManagerDidStartPlayingNotification",
                            "application will stop", "ZKAudioTimeManagerWillStopPlayingNotification",
                            "application did stop", "ZKAudioTimeManagerDidStopPlayingNotification"));
    EXPECT_EQ(timeManager->getTempo(), 90);
    EXPECT_EQ(timeManager->getExclusiveProcessor(), tempoMap);
    EXPECT_EQ(device->getSampleRate(), 48000);
    // The stop doesn't reset the sync mode, so the mode of the last playback can still be read.
    EXPECT_EQ(timeManager->getSyncMode(), ZKAudioTimeManager::Scrubbing);
    timeManager->setExclusiveProcessing(false);
    EXPECT_EQ(timeManager->getExclusiveProcessor(), nullptr);
}

TEST_F(ZKAudioTimeManagerTest, LetsRequestsWaitForTheEndOfAnExport) {
    // During an export the idle time passes without touching the queue. The request isn't lost,
    // and executeRequests() carries it out once the mode is stand-alone again.
    timeManager->setClientMode(ZKAudioTimeManager::Exporting);
    timeManager->enqueuePlay(ZKAudioTimeManager::Asynchronous);
    becomeIdle();
    EXPECT_FALSE(timeManager->isPlaying());
    timeManager->setClientMode(ZKAudioTimeManager::StandAlone);
    timeManager->executeRequests();
    EXPECT_TRUE(timeManager->isPlaying());
}

TEST_F(ZKAudioTimeManagerTest, RendersOfflineAsItsDeviceDoes) {
    const ZKRef<ZKAudioProcessor> effect = ZKNew<ZKAudioProcessor>();
    EXPECT_TRUE(effect->isOffline());
    // The effect has no device of its own and follows the time manager's: it is offline with the
    // null device of the fixture and not with a plain ZKAudioDevice. The answer changes for an
    // effect that already exists.
    timeManager->setDevice(ZKNew<ZKAudioDevice>());
    EXPECT_FALSE(effect->isOffline());
}

// -- Hosts

TEST_F(ZKAudioTimeManagerTest, LetsAReWireHostLead) {
    timeManager->setClientMode(ZKAudioTimeManager::ReWireClient);
    // As a ReWire client the manager only asks the host and stays between the will and did steps
    // until the host has started.
    timeManager->play(ZKAudioTimeManager::Synchronous);
    EXPECT_TRUE(timeManager->isGoingToPlay() && !timeManager->isPlaying());
    timeManager->enqueuePlay(ZKAudioTimeManager::Synchronous); // the host has started
    becomeIdle();
    EXPECT_TRUE(timeManager->isPlaying());
    // A repeated start from the host is ignored, so "application did start" appears once below.
    timeManager->enqueuePlay(ZKAudioTimeManager::Synchronous);
    becomeIdle();
    EXPECT_THAT(SampleApplication::takeHeard(),
                ElementsAre("application will start", "host play", "application did start"));

    // The host is told beats, so the end at second 3 goes out as beat 3 + 2 = 5. The cycle is
    // reported as off because the mode is still 0.
    timeManager->setCycleRange(sampleBeat(4), ZKAudioTimeStamp::createWithSongTime(3));
    // The range above went to the host and was not kept here, so this request carries zeros as its
    // beats. The manager's own mode stays 0 until the host changes it.
    timeManager->setCycleMode(1);
    timeManager->setTempo(90);
    timeManager->locate(sampleBeat(8), nullptr);
    EXPECT_THAT(SampleApplication::takeHeard(),
                ElementsAre("host cycle 4.000000 5.000000 off", "host cycle 0.000000 0.000000 on",
                            "host tempo 90.000000", "application play range", "host locate 8.000000"));
    EXPECT_EQ(timeManager->getCycleMode(), 0);
    EXPECT_FALSE(timeManager->applicationCanControlTransport());

    // The request goes to the sample device, which answers by enqueuing a stop. Playback therefore
    // goes on until the idle time.
    timeManager->stop();
    EXPECT_TRUE(timeManager->isPlaying());
    becomeIdle();
    EXPECT_FALSE(timeManager->isPlaying());
}

TEST_F(ZKAudioTimeManagerTest, LetsAReWire2HostLead) {
    timeManager->setClientMode(ZKAudioTimeManager::ReWire2Client);
    // In this mode updating the sync mode is enough to make the host play, yet the manager doesn't
    // count as going to play.
    timeManager->updateSyncMode();
    timeManager->locate(sampleBeat(-4), nullptr);
    timeManager->setTempo(90);
    EXPECT_THAT(SampleApplication::takeHeard(),
                ElementsAre("host play", "application play range", "host locate -4.000000", "host tempo 90.000000"));
    EXPECT_FALSE(timeManager->isGoingToPlay());
    timeManager->setPlayRangeEnd(sampleBeat(8));
    SampleApplication::takeHeard();
    // The argument is the manager's own range end, while the same call replaces that end with
    // null. The beat must be read before that, or the host would not hear of beat 8.
    timeManager->locate(timeManager->getPlayRangeEnd(), nullptr);
    EXPECT_THAT(SampleApplication::takeHeard(), ElementsAre("application play range", "host locate 8.000000"));

    timeManager->enqueuePlay(ZKAudioTimeManager::Asynchronous);
    becomeIdle();
    EXPECT_TRUE(timeManager->isPlaying());
    // The request said asynchronous, but a client that syncs with its host plays synchronously.
    EXPECT_EQ(timeManager->getSyncMode(), ZKAudioTimeManager::Synchronous);
    timeManager->stop(); // waits for the host's answer
    EXPECT_FALSE(timeManager->isPlaying());

    // Once it no longer follows the host, the manager starts playing by itself, and
    // asynchronously. The setting is put back below because the fixture doesn't do it and the
    // manager is shared.
    timeManager->setSyncsHostTransport(false);
    timeManager->updateSyncMode();
    EXPECT_TRUE(timeManager->isPlaying());
    EXPECT_EQ(timeManager->getSyncMode(), ZKAudioTimeManager::Asynchronous);
    timeManager->setSyncsHostTransport(true);
}

TEST_F(ZKAudioTimeManagerTest, SetsUpTheMixerForTheTracksOfABridge) {
    const ZKRef<ZKAudioMixer> mixer = ZKNew<ZKAudioMixer>();
    // The mixer is attached to the manager's device, which is how the request for the tracks
    // reaches it.
    mixer->setDevice(device);
    const auto enqueueMasks = [&] {
        timeManager->enqueueSetBridgeTrackMasks(7, 3, 1);
        becomeIdle();
    };
    enqueueMasks();
    // Outside of bridge mode the masks are dropped and the device hears nothing.
    EXPECT_THAT(SampleApplication::takeHeard(), IsEmpty());
    timeManager->setClientMode(ZKAudioTimeManager::BridgeClient);
    enqueueMasks();
    EXPECT_THAT(SampleApplication::takeHeard(), ElementsAre("host tracks 7 3 1"));
    EXPECT_EQ(mixer->getRecordingDirectory(), nullptr);
    mixer->setRecordingMode(ZKAudioMixer::PunchRecording);
    // The recording directory is taken from the application when masks arrive while the mixer is
    // recording. The earlier masks left it null because recording was off.
    enqueueMasks();
    EXPECT_EQ(mixer->getRecordingDirectory(), application._recordingDirectory);
    mixer->setRecordingMode(ZKAudioMixer::NoRecording);
    mixer->setDevice(nullptr);
}

TEST_F(ZKAudioTimeManagerTest, PlaysThroughLocalHardwareBesideABridge) {
    timeManager->setClientMode(ZKAudioTimeManager::BridgeClient);
    device->_playsLocally = true;
    timeManager->play(ZKAudioTimeManager::Asynchronous);
    // An asynchronous play goes to the device's local playback alone, so the transport itself
    // stays idle.
    EXPECT_TRUE(device->_isPlayingLocally && timeManager->isIdle());
    timeManager->stop();
    EXPECT_FALSE(device->_isPlayingLocally);
    // A synchronous play concerns the host instead. Local playback stays off, and the application
    // can't set the play range while the transport is busy.
    timeManager->play(ZKAudioTimeManager::Synchronous);
    EXPECT_FALSE(device->_isPlayingLocally || timeManager->isIdle() || timeManager->applicationCanSetPlayRange());
}

TEST_F(ZKAudioTimeManagerTest, IsDrivenByHandBesideTheSong) {
    // A manager of its own, with no delegate or device. Its state is set directly, so it tells
    // nobody and leaves the default manager alone.
    const ZKRef<ZKAudioTimeManager> phrase = ZKNew<ZKAudioTimeManager>();
    phrase->setCurrentTimeStamp(ZKAudioTimeStamp::createWithSongTime(3));
    phrase->setReferenceTime(0.5);
    phrase->setIsPlaying(true);
    EXPECT_TRUE(phrase->isPlaying() && !timeManager->isPlaying());
    // The position is the time stamp plus the reference time: 3 + 0.5 = 3.5.
    EXPECT_EQ(phrase->getTimeStamp()->getSongTime() + phrase->getReferenceTime(), 3.5);
    EXPECT_THAT(SampleApplication::takeHeard(), IsEmpty());
}

} // namespace
