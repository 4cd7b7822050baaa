#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <array>
#include <atomic>
#include <cstdint>

class SXTimeTrackClient;
class ZKAudioTimeStamp;
class ZKFilePath;
class ZKList;
class ZKTimer;

/// How the current arrangement is played just now. The audio thread reads what is atomic.
struct SXPlayModes {
    std::atomic<bool> playsOriginal{false};
    std::atomic<bool> playsDetectedPitch{false};
    std::atomic<bool> playsSelection{false};
    std::atomic<double> varispeed{1};

    bool isStepping = false; ///< starting plays one note
    double stepFactor = 1;
    ZKRef<ZKTimer> stepTimer;
    bool wasPlayingBeforeWinding = false;
};

/// The song follows where the user drags it: by the pointer, or by the wheel of a control surface.
struct SXScrubbing {
    std::atomic<bool> isActive{false};
    std::atomic<double> target{0}; ///< in seconds
    std::atomic<double> position{0};
    std::atomic<double> speed{0};
    double rate = 1;
    double lastRate = 1;
    int32_t lastControlValue = 0;

    // The wheel: the last three steps decide, so that a single odd one is not heard.
    double jogTime = 0;
    double jogSmoothing = 0;
    int32_t jogCount = 0;
    std::array<float, 3> jogSpeeds{};
    std::array<float, 3> jogSigns{};
    ZKRef<ZKTimer> jogTimer;
};

/// Where the song is, for the audio thread and for those who show it.
struct SXSongPosition {
    ZKRef<ZKAudioTimeStamp> timeStamp; ///< of the buffer in progress
    ZKRef<SXTimeTrackClient> timeTrackClient;
    std::atomic<double> heardTime{0}; ///< in seconds, without the device's latency
    ZKRef<ZKTimer> timer;             ///< keeps the play segments in step
    double playStartTime = 0;
    double lastPlayStartTime = 0;
};

/// Guards against hearing of one's own changes of the transport, and what recording has changed for a while.
struct SXTransportGuards {
    bool isSettingPlayRange = false;
    bool isChangingCycle = false;
    bool isReportingCycle = false;
    bool isCycleLocked = false; ///< changes of the play range leave the cycle alone
    bool isCyclePausedForRecording = false;
};

/// Other machines lead, or follow.
struct SXSynchronisation {
    bool isMaster = false;
    bool isSlave = false;
    int32_t smpteType = 0;
    bool ignoresHours = true;
};

/// The tempo map is taken from outside while the song plays.
struct SXTempoRecording {
    bool isTapping = false;
    bool stretches = false;
    int32_t source = 0;
    ZKRef<ZKList> tappedBeats;
    ZKRef<ZKList> lastAppliedBeats;
    int32_t tapQuanta = 0;
    int32_t savedCycleMode = 0;
};

/// What scripts have set, and where they wait for the user.
struct SXScriptingState {
    bool checksChangedDocuments = true;
    ZKRef<ZKList> definitionsToCheck;
    int32_t definitionIndex = -1;
    bool isEditingProcessedSoundfile = false;
};
