#pragma once

#include <cstdint>

/// How film and video count frames. The first four are also the codes of MIDI time code.
enum ZKSmpteRate : int32_t {
    ZKSmpte24 = 0,
    ZKSmpte25 = 1,
    ZKSmpte2997Drop = 2, ///< leaves out frame numbers 0 and 1 of every minute but each tenth, and so keeps to the clock
    ZKSmpte30 = 3,
    ZKSmpte2997 = 4,
    ZKSmpte2997DropToo = 5,
};

/// A position as film and video tell it.
struct ZKSmpteTime {
    int32_t rateCode = ZKSmpte24;
    int16_t hours = 0;
    int16_t minutes = 0;
    int16_t seconds = 0;
    int16_t frames = 0;

    bool operator==(const ZKSmpteTime&) const = default;
};

/// 0 for an unknown rate.
double ZKAudioSmpteToSeconds(ZKSmpteTime time);
/// The frame in which the moment lies. For an unknown rate the frames stay as they are and all else is 0.
void ZKAudioSecondsToSmpte(ZKSmpteTime* time, double seconds, int32_t rateCode);
/// The beginning of the frame in which the moment lies.
double ZKAudioRoundToSmpteFrame(double seconds, int32_t rateCode);
/// How long MIDI time code takes for each of its messages, of which there are four a frame. 0 for an unknown rate.
double ZKAudioGetQuarterFrameDuration(int32_t rateCode);
