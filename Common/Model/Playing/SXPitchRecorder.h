#pragma once

#include <cstdint>
#include <vector>

/// Takes down the pitch of what is rendered and how sure it is, so that an exported file need not be analysed again.
/// The tables have the form of a source wave's.
class SXPitchRecorder {
public:
    /// In slots a second. The tables have one slot more than the count.
    SXPitchRecorder(double slotRate, int32_t slotCount);

    // -- When nothing is rendered any more

    /// In samples of what is rendered.
    const std::vector<float>& getPeriods() const { return _periods; }
    /// Below 0 where there is no pitch.
    const std::vector<float>& getPitchWeights() const { return _pitchWeights; }

    // -- Audio thread. Times are seconds of what is rendered.

    void reset() noexcept;
    /// A segment begins to sound: from the last value up to here was silence.
    void start(double time, float period, float pitchWeight) noexcept;
    /// Draws lines from the last values to these.
    void follow(double time, float period, float pitchWeight) noexcept;

private:
    struct Point {
        double position = 0; ///< in slots
        float period = 0;
        float pitchWeight = 0;
    };

    int32_t findSlot(double position) const noexcept;

    double _slotRate;
    std::vector<float> _periods;
    std::vector<float> _pitchWeights;
    int32_t _lastSlot = -1;
    Point _last;
};
