#pragma once

#include "ZKAudio/Processing/ZKAudioTimeStamp.h"

/// A change of the transport that came up on a thread that must not make it. Only the members of its kind are used.
class ZKAudioTimeManagerRequest : public ZKObject {
    ZK_OBJECT(ZKAudioTimeManagerRequest, ZKObject)
public:
    enum Kind : int32_t {
        Play = 1,
        Stop,
        SetCycle,
        SetPlayRange,
        SetTempo,
        SetTimeSignature,
        SetBridgeTrackMasks,
        SetExclusiveProcessor,
        SetSampleRate,
    };

    Kind kind{};
    int32_t syncMode = 0;
    int32_t cycleMode = 0;
    ZKRef<ZKAudioTimeStamp> start; ///< of the cycle or of the play range
    ZKRef<ZKAudioTimeStamp> end;
    ZKRef<ZKList> tempoMap;
    int32_t activeMask = 0;
    int32_t stereoMask = 0;
    int32_t recordMask = 0;
    double tempo = 0;
    double sampleRate = 0;
    int32_t numerator = 0;
    int32_t denominator = 0;
};
