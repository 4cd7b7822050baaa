#pragma once

#include "Common/Model/Playing/SXResamplingMode.h"

/// The recording at its own speed, as it is. The song decides only where it begins and ends.
class SXSourceSpeedMode : public SXResamplingMode {
    double findLine(const SXPlayPassage& passage, double songTime) noexcept override;
    double followLine(const SXPlayPassage& passage, double songTime, double nextTime) noexcept override;
    void followMove(const SXPlaySegment& segment) noexcept;

    // The gain is looked up at the segment time. When the segment is moved while it sounds, that follows slowly.
    double _segmentTime = 0;
    double _activeStart = 0;
    double _positionJump = 0;
};
