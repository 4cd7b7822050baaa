#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <vector>

class ZKList;

/// Which beats of the song were heard while a recording was made, for songs that another machine leads. It changes its
/// tempo as it likes, and after a hitch of the sound the song is with it again at once: of what was sung meanwhile the
/// recording has nothing.
class ZKAudioRecordedBeats {
public:
    ZKAudioRecordedBeats();

    /// The audio thread: before a buffer is recorded that lasts so many seconds.
    void note(double duration) noexcept;

    /// When the audio thread is done: a time stamp for each beat that is known, whose "system time" is that in the
    /// recording. None where nobody has told the time.
    ZKRef<ZKList> makeTimeStamps() const;

private:
    struct Place {
        double recordedTime; ///< in the recording, the others on the system's clock
        double inputTime;    ///< when it came in, or later: buffers don't come evenly
        double beatTime;     ///< when the beat is heard
        double beat;
        double delaySum = 0; ///< of all buffers up to the next place
        int32_t bufferCount = 0;

        double getDelay() const { return inputTime - recordedTime; }
    };

    void add(Place place) noexcept;
    double findShortestDelay(size_t index) const;
    double findUsualLateness() const;
    double findBeat(double systemTime) const;

    std::vector<Place> _places; ///< made beforehand
    size_t _count = 0;
    double _interval; ///< between two places, in seconds
    double _intervalStart = 0;
    double _recordedTime = 0;
};
