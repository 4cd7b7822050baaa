#pragma once

#include "Common/Model/Playing/SXPlayParameters.h"
#include "Common/Model/Playing/SXPlayRange.h"

#include <cstdint>

class SXPitchRecorder;
struct SXVocoderWork;

/// One buffer, as all segments of a track see it.
struct SXPlayBuffer {
    float* left;
    float* right; ///< null for one channel
    int32_t frameCount;
    double sampleRate;

    double songTime;     ///< of the first frame
    double songTimeStep; ///< from frame to frame: below 0 backwards
    float playbackSpeed; ///< seconds of the song in one second
    int32_t direction;   ///< 1, -1 or 0
    bool isSlow;         ///< too slow for a mode that runs freely; so is everything backwards
    bool hasJumped;      ///< back to the beginning of a cycle
    SXPlayRange playRange;
    SXPlayRange cycle; ///< that is repeated; of no length for none

    bool usesBestQuality;
    bool processesStereoChannelsSeparately;
    bool isTimeDrivenExternally;
    bool playsOriginal;
    bool playsDetectedPitch;

    SXPlayParameters parameters;
    SXPitchRecorder* recorder; ///< may be null
    double recordingTime;      ///< how much the recorder has taken down before this buffer, in seconds
    SXVocoderWork* vocoderWork;

    /// Some frames of it.
    SXPlayBuffer getPart(int32_t start, int32_t count) const noexcept {
        SXPlayBuffer part = *this;
        part.left += start;
        part.right += right ? start : 0;
        part.frameCount = count;
        part.songTime += start * songTimeStep;
        part.hasJumped = hasJumped && start == 0;
        part.recordingTime += start / sampleRate;
        return part;
    }
};
