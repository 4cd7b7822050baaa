#pragma once

#include "Common/Model/Playing/SXPlayMode.h"

/// The recording as from a tape, whose pitch goes with its speed. Subclasses say where it is read.
class SXResamplingMode : public SXPlayMode {
public:
    void restart() noexcept override;
    int32_t render(const SXPlayPassage& passage) noexcept override;

protected:
    /// The song time at the beginning of a control period, and at its end.
    struct Period {
        int32_t frame;
        double songTime;
        double nextTime;
    };

    /// Finds the line for a segment that begins to sound.
    virtual void begin(const SXPlayPassage& passage, const Period& period) noexcept = 0;
    /// Finds how the line goes on. Answers the entry of the gain at the period's end.
    virtual double follow(const SXPlayPassage& passage, const Period& period) noexcept = 0;

    SXSegmentSource::Line _line{0, 1};

private:
    bool update(const SXPlayPassage& passage, int32_t frame) noexcept;

    bool _isRunning = false;
    int32_t _countdown = 0;
    SXRamp _level;
};
