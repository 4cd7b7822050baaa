/*
 * Finds the average or the maximum of a level curve over a stretch of frames, for a caller that
 * asks for one piece after another. With continues set, a call starts where the last one of its
 * kind ended, whatever start it is given. That place is shared by all segments, so walks along two
 * of them must not be mixed.
 */
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>

namespace {

// Where the last call ended. One caller walks along one note at a time.
int32_t lastAverageFrame = 0;
int32_t lastMaximumFrame = 0;

/// A stretch of frames that has at least the first one.
struct Stretch {
    int32_t first;
    int32_t behind;
};

// The end is remembered as it was given: from 50 to 50, frame 50 alone is read, and a call that
// continues reads it again.
Stretch takeStretch(int32_t& lastFrame, bool continues, int32_t startFrame, int32_t endFrame, int32_t frameCount) {
    const int32_t first = std::clamp(continues ? lastFrame : startFrame, 0, frameCount);
    lastFrame = endFrame;
    return {first, std::max(endFrame, first + 1)};
}

} // namespace

float SXWaveSegment::getAverageCurveValue(bool continues, bool isWeighted, double startPlayTime, double endPlayTime) {
    makeTablesIfMissing();
    const Stretch stretch = takeStretch(lastAverageFrame, continues, getFrameIndexForPlayTime(startPlayTime),
                                        getFrameIndexForPlayTime(endPlayTime), _frameCount);
    const SourceTable levels = lockSourcePeriodChecks();
    if (!levels)
        return 0;
    if (isWeighted)
        updateAmplitudeTableIfInvalid();
    const SXElements<float> amplitudes(_amplitudeTable);
    float sum = 0;
    for (int32_t frame = stretch.first; frame < stretch.behind; ++frame)
        sum += isWeighted ? levels[frame] * amplitudes[frame] : levels[frame];
    return sum / static_cast<float>(stretch.behind - stretch.first);
}

float SXWaveSegment::getMaximumCurveValue(double startSourceTime, double endSourceTime, bool continues) {
    const auto getFrame = [this](double sourceTime) {
        // With an offset of 2 s and 100 frames per second, 2.5 s is frame 50.
        return std::clamp(ZKTruncate((sourceTime - _timeOffsetToSourceWave) * _frameRate), 0, _frameCount);
    };
    const Stretch stretch =
        takeStretch(lastMaximumFrame, continues, getFrame(startSourceTime), getFrame(endSourceTime), _frameCount);
    const SourceTable levels = lockSourcePeriodChecks();
    return levels ? *std::max_element(&levels[stretch.first], &levels[stretch.first] + (stretch.behind - stretch.first))
                  : 0;
}
