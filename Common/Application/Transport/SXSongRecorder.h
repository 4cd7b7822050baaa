#pragma once

#include "Common/Application/Transport/SXSongTransport.h"

#include <optional>

class ZKAction;
class ZKMenuItem;

/// The transport with all that can be recorded while it plays: sounds, into the tracks of the current arrangement, and
/// the tempo map, from another machine, from a host or from the user's taps. Other machines may lead it, or follow.
class SXSongRecorder : public SXSongTransport {
public:
    /// That of the application; null where another kind of application runs.
    static SXSongRecorder* get();

    // -- Sounds

    void setRecording(bool records);
    bool isRecording() override;
    /// Whether nothing would be recorded so far. A track may be armed while the song plays.
    bool awaitsArmedTrack();
    bool canRecord();
    /// Whether a take goes on in the current arrangement once the time code is back that it has followed, though the
    /// user has been looking at this other one.
    bool awaitsTimeCodeBeside(const SXArrangement* seenSong) const;
    void toggleRecording();
    void toggleSixTracksRecording();
    void setPunchIn(bool isPunchIn);
    bool isPunchIn() const { return _isPunchIn; }
    void setPunchOut(bool isPunchOut);
    bool isPunchOut() const { return _isPunchOut; }
    /// Whether the transport bar shows the level of what is recorded.
    void setRecordingLevelFlag(bool showsLevel) { _showsRecordingLevel = showsLevel; }
    bool getRecordingLevelFlag() const { return _showsRecordingLevel; }
    ZKFilePath* getRecordingFolderForDocument(ZKFilePath* documentPath);
    ZKFilePath* getRecordingFolder();

    // -- Other machines

    void setSyncMaster(bool isMaster);
    bool isSyncMaster() const { return _isSyncMaster; }
    void setSyncSlave(bool isSlave);
    bool isSyncSlave() const { return _isSyncSlave; }
    /// By the ports that are chosen now. A song that follows another machine goes on when others are to follow it.
    void updateLeading();
    void updateFollowing();
    /// For ports that were chosen before they were there. Who leads or follows already goes on.
    void connectSyncPorts();
    void setSmpteType(int32_t type);
    int32_t getSmpteType();
    void setSmpteIgnoresHours(bool ignoresHours);
    bool smpteIgnoresHours() const;

    // -- The tempo map from outside

    bool isExternalTempoActive();
    bool isExternalTempoRecording();
    bool isRecordingExternalTempo() override { return isExternalTempoRecording(); }
    void stopExternalTempo();
    void stopRecordingExternalTempo() override { stopExternalTempo(); }
    /// The menu item may be null.
    void toggleTempoRecording(ZKMenuItem* item, bool stretches);
    void toggleTempoTapping();
    bool isTempoTapping() const { return _tempoRecording.isTapping; }
    void handleTempoTapping(int32_t quanta, double systemTime, int32_t kind);
    /// When the user did it, for taps.
    double getActionSystemTime(ZKAction* action);
    void setTempoSource(int32_t source) { _tempoRecording.source = source; }
    int32_t getTempoSource() const { return _tempoRecording.source; }
    void setAutostretchRecording(bool stretches) { _tempoRecording.stretches = stretches; }
    void setTempoEditingByMovingBackground(bool edits);
    ZKList* getTimeMap() override { return _tempoRecording.lastAppliedBeats; }
    /// Gives the current arrangement the tempo of such beats. Its notes stay where they are, or stretch to follow.
    /// False where they give no tempo map: then the song stays as it is.
    bool takeTempoFromBeats(ZKList* beats, int32_t source, bool stretches);

    // -- What the time manager asks and tells

    ZKFilePath* audioTimeManagerGetRecordingDirectory(ZKAudioTimeManager* timeManager) override;
    void audioTimeManagerWillStartPlaying(ZKAudioTimeManager* timeManager) override;
    void audioTimeManagerDidStopPlaying(ZKAudioTimeManager* timeManager) override;

protected:
    using SXSongTransport::SXSongTransport;

    /// Puts into the song what was recorded, once everybody knows that it has stopped.
    void finishPlaying();

    // For menus, which show what is switched on.
    virtual void synchronisationDidChange() {}
    virtual void uncheckTempoRecordingItems() {}

private:
    /// What was recorded when the time code was lost that the song has followed. It goes on if that soon comes again.
    struct InterruptedTake {
        ZKRef<ZKAudioTimeStamp> end;
        ZKRef<SXArrangement> song;
        ZKRef<SXArrangement> songInFront; ///< the same, or another one that the user was looking at
    };

    void pauseCycleForRecording(ZKAudioTimeManager* timeManager);
    void resumeCycleAfterRecording(ZKAudioTimeManager* timeManager);
    void setPunchRange(ZKAudioTimeManager* timeManager);
    void setPunchFlag(bool& flag, bool value);
    void rememberLostTimeCode(ZKAudioTimeManager* timeManager);
    void goOnAfterLostTimeCode(ZKAudioTimeManager* timeManager);
    void takeRecordedFiles();
    void insertRecordedFiles();
    void tellWhyNothingWasRecorded();
    void tellOfGap();
    bool canRecordingDetermineTempo();

    void startTempoRecording(ZKAudioTimeManager* timeManager);
    void finishTempoRecording(ZKAudioTimeManager* timeManager);
    void beginTapping();
    ZKRef<ZKList> endTapping();
    void finishRecordingFromClock();
    void finishTempoTapping();
    void tellThatTapsDoNotFit();
    void tellThatTapsHaveNoKey();

    bool _isPunchIn = false;
    bool _isPunchOut = false;
    bool _showsRecordingLevel = false;
    bool _isCyclePaused = false;            ///< while sounds are recorded
    bool _wasRecording = false;             ///< when the transport has stopped
    bool _hasBegunBehindPunchRange = false; ///< so that nothing is recorded
    bool _hasGap = false;                   ///< before what is recorded now
    std::optional<InterruptedTake> _interruptedTake;
    bool _isSyncMaster = false;
    bool _isSyncSlave = false;
    SXTempoRecording _tempoRecording;
};
