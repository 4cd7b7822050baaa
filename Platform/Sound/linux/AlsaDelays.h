#pragma once

#include <algorithm>

namespace platform {

/// How many frames really wait in a card, by what its streams have said in the last seconds. PulseAudio counts on while
/// the sound is held up, and for as long again: recorded frames seem to be older than they are, and played ones to be
/// heard sooner. So the shortest delay of the input is right, and the longest one of the output.
class AlsaDelays {
public:
    void add(int input, int output, double seconds);
    int input() const { return std::min(_latest.input, _before.input); }
    int output() const { return std::max(_latest.output, _before.output); }

private:
    struct Span {
        int input = 0; ///< in the first seconds nothing longer is believed
        int output = 0;
        double seconds = 0;
    };
    Span _latest;
    Span _before;
};

} // namespace platform
