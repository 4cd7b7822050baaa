#pragma once

#include <cstddef>
#include <vector>

/// When the moments of a recording were played, in seconds of the phrase. The phrase may have passed faster or slower
/// than the recording, and at another speed from one place to the next.
class SXTakeTimes {
public:
    struct Place {
        double sourceTime; ///< in the recording
        double playTime;
    };

    /// At one speed: so many seconds of the phrase for each one of the recording.
    SXTakeTimes(Place place, double speed);
    /// At least two, in their order. Leaves out those that hardly matter, so that what was played at the phrase's own
    /// tempo stays as it was recorded.
    explicit SXTakeTimes(std::vector<Place> places);

    double getPlayTime(double sourceTime) const;
    double getSourceTime(double playTime) const;

    /// A place and the speed from there on.
    struct Stretch {
        Place start;
        double speed;
    };
    /// That in which most was recorded.
    Stretch getLongestStretch() const;
    bool isAsRecorded() const { return _places.size() == 2 && getLongestStretch().speed == 1; }

private:
    /// Its end.
    size_t findLongestStretch() const;
    void addCorners(const std::vector<Place>& places, size_t first, size_t last);
    void straighten();
    double convert(double time, double Place::*from, double Place::*to) const;

    std::vector<Place> _places; ///< where the speed changes, and both ends
};
