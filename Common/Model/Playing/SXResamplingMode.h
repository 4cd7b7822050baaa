#pragma once

#include "Common/Model/Playing/SXPlayMode.h"

/// The recording as from a tape, whose pitch goes with its speed. Subclasses say where it is read.
class SXResamplingMode : public SXPlayMode {
protected:
    bool begin(const SXPlayPassage& passage, int32_t frame) noexcept override;
    int32_t update(const SXPlayPassage& passage, int32_t frame) noexcept override;
    int32_t play(const SXPlayPassage& passage, int32_t frame, int32_t count) noexcept override;

    /// Finds the line, and where the curves tell of its beginning.
    virtual double findLine(const SXPlayPassage& passage, double songTime) noexcept = 0;
    /// Finds how the line goes on, and where the curves tell of its end.
    virtual double followLine(const SXPlayPassage& passage, double songTime, double nextTime) noexcept = 0;

    SXSegmentSource::Line _line{0, 1};

private:
    float findPeriod(const SXPlaySegment& segment, double entry) const noexcept;

    SXRamp _level;
};
