#pragma once

/// Minus infinity for 0.
float ZKAudioGainToDecibels(float gain);

// How faders travel: 0 is silence, 1 leaves a signal as it is. A unit of travel is 30 dB, but the lowest part is a
// straight line down to silence.
float ZKAudioFaderPositionToGain(float position);
float ZKAudioGainToFaderPosition(float gain);
