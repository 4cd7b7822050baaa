/*
 * Converts between gain, decibels and fader travel, with an exponential curve above the knee and a
 * straight line below it.
 */
#include "ZKAudio/Processing/ZKAudioLevels.h"

#include <cmath>

namespace {

// Below the knee, a fader's law is a straight line.
constexpr float kneePosition = 0.15f;
constexpr float decadesPerTravel = 1.5f;

float getKneeGain() {
    static const float gain = static_cast<float>(std::pow(10.0, -1.275)); // (kneePosition - 1) * decadesPerTravel
    return gain;
}

float getDecades(float gain) { return static_cast<float>(std::log10(static_cast<double>(gain))); }

} // namespace

float ZKAudioGainToDecibels(float gain) { return 20 * getDecades(gain); }

float ZKAudioFaderPositionToGain(float position) {
    if (position <= kneePosition)
        return position * (getKneeGain() / kneePosition);
    // Position 0.5 gives -0.75 decades, a gain of about 0.178 or -15 dB.
    const float decades = (position - 1) * decadesPerTravel;
    return static_cast<float>(std::pow(10.0, static_cast<double>(decades)));
}

float ZKAudioGainToFaderPosition(float gain) {
    // The line meets the curve at the knee, and keeps a gain of 0 away from the logarithm.
    if (gain <= getKneeGain())
        return gain * (kneePosition / getKneeGain());
    return getDecades(gain) / decadesPerTravel + 1;
}
