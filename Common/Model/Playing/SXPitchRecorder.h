#pragma once

#include <cstdint>
#include <vector>

/// Takes down the pitch and the level of what is rendered, so that an exported file need not be analysed again. The
/// tables have the form of a source wave's.
class SXPitchRecorder {
public:
    /// In slots a second. The tables have one slot more than the count.
    SXPitchRecorder(double slotRate, int32_t slotCount);

    // -- When nothing is rendered any more

    const std::vector<float>& getPeriods() const { return _periods; } ///< in samples of what is rendered
    const std::vector<float>& getLevels() const { return _levels; }   ///< below 0 where there is no pitch

    // -- Audio thread. Times are seconds of what is rendered.

    void reset() noexcept;
    /// A segment begins to sound: from the last value up to here was silence.
    void start(double time, float period, float level) noexcept;
    /// Draws lines from the last values to these.
    void follow(double time, float period, float level) noexcept;

private:
    struct Point {
        double position = 0; ///< in slots
        float period = 0;
        float level = 0;
    };

    int32_t findSlot(double position) const noexcept;

    double _slotRate;
    std::vector<float> _periods;
    std::vector<float> _levels;
    int32_t _lastSlot = -1;
    Point _last;
};
