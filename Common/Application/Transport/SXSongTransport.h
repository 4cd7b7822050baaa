#pragma once

#include "Common/Application/Transport/SXSongClock.h"
#include "Common/Application/Transport/SXTransportState.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKAudio/Time/ZKAudioTimeManagerDelegate.h"

#include <functional>

class SXCurrentWork;
class ZKAudioTimeStamp;

/// Plays the song that the user works on: the current arrangement. Without one, getters answer false or 0 and the other
/// operations do nothing. Times are in seconds of the song.
///
/// Who presses Play comes to `startPlaying`, which wakes the audio device and starts the time manager. That tells this
/// class before it plays, when all is made ready; asks for the position of each buffer, which the song clock knows; and
/// tells when it has stopped. Where a host leads, the time manager asks the host first.
class SXSongTransport : public SXTransportServices, public ZKAudioTimeManagerDelegate {
public:
    /// That of the application; null where another kind of application runs.
    static SXSongTransport* get();

    // -- Playing

    void startPlaying() override;
    void startPlayingFor(ZKAction* command) override;
    /// Asks for the notes of recordings that would be silent.
    void startPlayingOnScreen();
    void goOnPlaying() override;
    /// Also where the song has played by itself meanwhile, as for an export.
    void goOnAlongMachine();
    void startTransport();
    /// A sync mode of the time manager.
    void startPlayingWithMode(int32_t mode);
    /// As the user wants it who follows a link.
    void setPlaying(bool plays);
    /// Where it stands already, it goes to the beginning of the play range, and then of the notes.
    void stopPlaying() override;
    void togglePlaying() override;
    bool isPlaying() override;
    bool isExporting() override;
    /// Whether what comes in is recorded while it plays.
    virtual bool isRecording() = 0;
    bool isRecordingSound() override { return isRecording() && isPlaying(); }
    bool awaitsTake() override;
    void playSingleNoteStep();
    void setPlaysOriginal(bool playsOriginal) override;
    bool playsOriginal() const;
    void setPlaysDetectedPitch(bool playsDetectedPitch = true) override;
    bool playsDetectedPitch() const;
    void playSelection();
    bool playsSelection() const { return _playModes.playsSelection; }
    void startNotePreview() override;
    void setNotePreviewTime(double seconds) override;

    // -- Where it is

    double getCurrentPosition() const;
    void setCurrentPosition(double time);
    void setCurrentPositionAndScroll(double time, bool scrolls);
    void moveCurrentPosition(double difference);
    void setPositionFromTimeTrackStart(double offset);
    bool canLocate() override;
    void locateToTime(double seconds) override;
    /// What is heard.
    double getTransportTime() override;
    double getNextSongTime() override;
    /// Where the last buffer has begun, or null while nothing plays.
    ZKAudioTimeStamp* getPlayingTimeStamp();
    double getPlayingSongTime();

    // -- Winding, and going from bar to bar

    // Refused while it records, as is going to markers and locators.
    void setFastForward(bool winds);
    void setFastRewind(bool winds);
    void goToNextBar();
    void goToPreviousBar();
    double getPlaybackSpeed();
    double getVarispeed() const { return _songClock.getVarispeed(); }
    void setVarispeed(double varispeed) { _songClock.setVarispeed(varispeed); }

    // -- Play range, loop and click

    double getPlayRangeStart();
    double getPlayRangeEnd();
    /// Of the arrangement, as its ruler shows it. The other two operations of this name leave that alone.
    void setPlayRange(double start, double end, bool snaps);
    void setPlayRangeStart(double time);
    void setPlayRangeEnd(double time);
    bool getLoopMode();
    void setLoopMode(bool loops);
    void updateCycleFromPlayRange();
    void resyncPlaybackIfPlaying();
    bool isClickActive();
    void setClickActive(bool isActive);

    // What the transport plays next, without asking a host whose turn it is. No end plays on and on.
    void setPlayRange(ZKAudioTimeStamp* start, ZKAudioTimeStamp* end);
    void setPlayRange(double startTime, double endTime) override;
    void setTransportPlayRangeInSeconds(double start, double end);
    void setTransportStartToCurrentPosition();

    // -- Scrubbing: the song follows the user's hand

    void startScrubbing() override;
    void stopScrubbing() override;
    void setScrubbing(bool scrubs);
    bool isScrubbing() const;
    void setScrubTarget(double time) override;
    void moveScrubTarget(double difference);
    /// The wheel of a control surface has turned, by steps of either sign.
    void jogScrub(int32_t steps, double systemTime, double scale);
    void jogScrubTimeout();
    /// A control has been moved to that value, from 0 to 127.
    void scrubWithControlValue(int32_t value);
    /// Plays under the user's hand, or ends that.
    void toggleScrubPlayback();

    // -- Sounds and devices

    /// Keeps in memory what sounds soon.
    void syncPlaySegments(ZKAudioTimeStamp* timeStamp);
    /// False, after telling the user, when nothing can be opened while this plays.
    bool prepareForOpening();
    void resumeAudioDevice();
    void enterHostSyncedPlayback();
    void leaveHostSyncedPlayback();

    // -- What the time manager asks and tells

    double audioTimeManagerGetTimeForBeat(ZKAudioTimeManager* timeManager, double beats) override;
    double audioTimeManagerGetBeatForTime(ZKAudioTimeManager* timeManager, double seconds) override;
    double audioTimeManagerGetTimeCodeOffset() override;
    double audioTimeManagerGetTempo();
    bool audioTimeManagerIsRecording(ZKAudioTimeManager* timeManager) override { return isRecording(); }
    void audioTimeManagerWillStartPlaying(ZKAudioTimeManager* timeManager) override;
    void audioTimeManagerDidStartPlaying(ZKAudioTimeManager* timeManager) override;
    void audioTimeManagerWillProcessBuffer(ZKAudioTimeManager* timeManager, int32_t frames) override;
    void audioTimeManagerDidStopPlaying(ZKAudioTimeManager* timeManager) override;
    void audioTimeManagerDidChangeCycleRange(ZKAudioTimeManager* timeManager) override;
    void audioTimeManagerDidChangeCycleMode(ZKAudioTimeManager* timeManager) override;
    void audioTimeManagerDidChangePlayRange(ZKAudioTimeManager* timeManager) override;

protected:
    explicit SXSongTransport(SXCurrentWork& work) : _work(work) {}

    SXArrangement* getArrangement() const;
    const SXSongClock& getSongClock() const { return _songClock; }
    /// To be called after edits.
    void updateSongClock();
    /// The same: effects are heard also while the song stands, such as an echo in beats on a singer's own voice.
    void updateStandingTempo();
    /// When another arrangement is the current one. Where a host leads, the arrangement takes its ranges instead.
    void giveRangesToTimeManager();
    void giveCycleModeToTimeManager(bool loops);
    /// Before the application goes.
    void stopTimers();

    SXCurrentWork& _work;

private:
    void startTransport(const std::function<void(ZKAudioTimeManager*)>& start);
    /// What the user wanted to hear only once, in another way than the song is.
    void forgetPlayModes();
    void wind(bool winds, void (ZKAudioTimeManager::*setWinding)(bool), double direction);
    void stopAfterWinding(double direction);
    void moveByBars(int32_t count);
    void startPositionTimer();
    void stopPositionTimer();
    void followSongPosition();
    void startAtScrubTarget(ZKAudioTimeManager* timeManager);
    void endPlayRange(ZKAudioTimeManager* timeManager);
    void giveCycleRangeToTimeManager();

    SXSongClock _songClock;
    SXPlayModes _playModes;
    SXScrubbing _scrubbing;
    SXTransportGuards _guards;
    SXStandingTempo _standingTempo;
};
