#pragma once

#include "ZKFoundation/ZKForward.h"

#include <cstdint>

class ZKAudioTimeManager;

/// What the transport asks and tells the application. Beats are quarter notes, times are seconds of the song.
class ZKAudioTimeManagerDelegate {
public:
    virtual ~ZKAudioTimeManagerDelegate() = default;

    /// Whether what comes in is recorded.
    virtual bool audioTimeManagerIsRecording(ZKAudioTimeManager* timeManager) { return false; }
    /// Where recordings go, or null.
    virtual ZKFilePath* audioTimeManagerGetRecordingDirectory(ZKAudioTimeManager* timeManager) { return nullptr; }

    // Any thread. Without an override the tempo is that of the transport's time environment, or 120, throughout.
    virtual double audioTimeManagerGetTimeForBeat(ZKAudioTimeManager* timeManager, double beats);
    virtual double audioTimeManagerGetBeatForTime(ZKAudioTimeManager* timeManager, double seconds);
    virtual double audioTimeManagerAddTimes(ZKAudioTimeManager* timeManager, double a, double b) { return a + b; }

    // Audio thread, for each buffer while the transport plays.

    /// Here the buffer gets its position: write song time and beat into the transport's time stamp.
    virtual void audioTimeManagerWillProcessBuffer(ZKAudioTimeManager* timeManager, int32_t frames) {}
    virtual void audioTimeManagerDidProcessBuffer(ZKAudioTimeManager* timeManager) {}

    // The thread that changes the transport.

    virtual void audioTimeManagerWillStartPlaying(ZKAudioTimeManager* timeManager) {}
    virtual void audioTimeManagerDidStartPlaying(ZKAudioTimeManager* timeManager) {}
    virtual void audioTimeManagerWillStopPlaying(ZKAudioTimeManager* timeManager) {}
    virtual void audioTimeManagerDidStopPlaying(ZKAudioTimeManager* timeManager) {}
    virtual void audioTimeManagerDidChangeCycleRange(ZKAudioTimeManager* timeManager) {}
    virtual void audioTimeManagerDidChangeCycleMode(ZKAudioTimeManager* timeManager) {}
    virtual void audioTimeManagerDidChangePlayRange(ZKAudioTimeManager* timeManager) {}

    /// In seconds: song time = time code + offset. Any thread.
    virtual double audioTimeManagerGetTimeCodeOffset() { return 0; }
};
