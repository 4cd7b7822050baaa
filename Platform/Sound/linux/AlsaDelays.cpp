#include "Platform/Sound/linux/AlsaDelays.h"

namespace platform {

void AlsaDelays::add(int input, int output, double seconds) {
    constexpr double spanLength = 2; // PulseAudio is wrong for less, as a card that is silent for a second is given up
    if (_latest.seconds >= spanLength) {
        _before = _latest;
        _latest = {input, output};
    }
    _latest.input = std::min(_latest.input, input);
    _latest.output = std::max(_latest.output, output);
    _latest.seconds += seconds;
}

} // namespace platform
