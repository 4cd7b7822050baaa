#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <array>
#include <cstdint>
#include <optional>

class ZKList;
class ZKTimer;

/// How the current arrangement is played just now, beside what SXPlaySettings says.
struct SXPlayModes {
    bool playsSelection = false;
    ZKRef<ZKTimer> stepTimer;    ///< while notes are played one by one
    ZKRef<ZKTimer> segmentTimer; ///< keeps what sounds soon in memory
    bool wasPlayingBeforeWinding = false;
};

/// The song follows where the user turns the wheel of a control surface, or moves one of its controls. The last three
/// steps decide, so that a single odd one is not heard.
struct SXScrubbing {
    std::optional<double> takeWheelSteps(int32_t steps, double systemTime, double scale);

    int32_t lastControlValue = 0;
    double jogTime = 0;
    double jogSmoothing = 0;
    int32_t jogCount = 0;
    std::array<float, 3> jogSpeeds{};
    std::array<float, 3> jogSigns{};
    ZKRef<ZKTimer> jogTimer;
};

/// Guards against hearing of one's own changes of the time manager.
struct SXTransportGuards {
    bool isSettingPlayRange = false;
    bool isChangingCycle = false;
    bool isCycleLocked = false; ///< changes of the play range leave the cycle alone
};

/// What effects know of the song while it stands.
struct SXStandingTempo {
    double tempo = 0; ///< 0 while it plays
    int32_t signatureNum = 0;
    int32_t signatureDenom = 0;

    bool operator==(const SXStandingTempo&) const = default;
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
