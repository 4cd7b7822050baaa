#pragma once

#include <cstddef>
#include <vector>

class SXTimeTrack;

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
    /// As the notes of a sound tell them: at one speed, in the beats of the phrase, or else as they lie. What was done
    /// to single notes doesn't count. The places are where the notes begin and where the last one ends, and rise in
    /// both times; the sound may go on behind them.
    static SXTakeTimes findForNotes(const std::vector<Place>& places, double sourceEnd, const SXTimeTrack* timeTrack);

    double getPlayTime(double sourceTime) const;
    double getSourceTime(double playTime) const;

    /// A place and the speed from there on.
    struct Stretch {
        Place start;
        double speed;
    };
    /// That in which most was recorded.
    Stretch getLongestStretch() const;
    bool isAtOneSpeed() const { return _places.size() == 2; }
    bool isAsRecorded() const { return isAtOneSpeed() && getLongestStretch().speed == 1; }

private:
    /// Its end.
    size_t findLongestStretch() const;
    void addCorners(const std::vector<Place>& places, size_t first, size_t last);
    void straighten();
    double convert(double time, double Place::*from, double Place::*to) const;

    std::vector<Place> _places; ///< where the speed changes, and both ends
};
