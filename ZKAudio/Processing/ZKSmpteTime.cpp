#include "ZKAudio/Processing/ZKSmpteTime.h"

#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>

namespace {

constexpr double ntscRate = 29.97;
constexpr int32_t framesPerTenDropMinutes = 10 * 60 * 30 - 9 * 2;
constexpr int32_t framesPerDropMinute = 60 * 30 - 2;

// Frames in a second, and the numbers they are counted with.
struct Counting {
    double rate;
    int32_t framesPerSecond;
    bool dropsFrames;
};

// With a rate of 0 for an unknown code.
Counting getCounting(int32_t rateCode) {
    switch (rateCode) {
    case ZKSmpte24: return {24, 24, false};
    case ZKSmpte25: return {25, 25, false};
    case ZKSmpte30: return {30, 30, false};
    case ZKSmpte2997: return {ntscRate, 30, false};
    case ZKSmpte2997Drop:
    case ZKSmpte2997DropToo: return {ntscRate, 30, true};
    default: return {0, 0, false};
    }
}

// Puts back the frame numbers that were left out.
int64_t getNumberOfDropFrame(int64_t frame) {
    const int64_t tenMinutes = frame / framesPerTenDropMinutes;
    const int64_t rest = frame % framesPerTenDropMinutes;
    const int64_t droppedMinutes = rest >= 2 ? (rest - 2) / framesPerDropMinute : 0;
    return frame + 18 * tenMinutes + 2 * droppedMinutes;
}

} // namespace

double ZKAudioSmpteToSeconds(ZKSmpteTime time) {
    const Counting counting = getCounting(time.rateCode);
    if (counting.rate == 0)
        return 0;
    const int32_t minutes = time.hours * 60 + time.minutes;
    const int32_t seconds = minutes * 60 + time.seconds;
    if (counting.rate == counting.framesPerSecond)
        return seconds + time.frames / counting.rate;
    const int32_t droppedFrames = counting.dropsFrames ? 2 * (minutes - minutes / 10) : 0;
    return (seconds * counting.framesPerSecond + time.frames - droppedFrames) / counting.rate;
}

void ZKAudioSecondsToSmpte(ZKSmpteTime* time, double seconds, int32_t rateCode) {
    *time = {.rateCode = rateCode, .frames = time->frames};
    const Counting counting = getCounting(rateCode);
    if (counting.rate == 0)
        return;
    // A moment that was computed from a frame number lies in that frame, also when rounding took it a little lower:
    // formatters keep it in single precision, which is so coarse in a film of four hours.
    constexpr double tolerance = 0.02;
    int64_t frame = ZKTruncate<int64_t>(seconds * counting.rate + tolerance);
    if (counting.dropsFrames)
        frame = getNumberOfDropFrame(frame);
    const int64_t wholeSeconds = frame / counting.framesPerSecond;
    time->frames = static_cast<int16_t>(frame % counting.framesPerSecond);
    time->seconds = static_cast<int16_t>(wholeSeconds % 60);
    time->minutes = static_cast<int16_t>(wholeSeconds / 60 % 60);
    time->hours = static_cast<int16_t>(wholeSeconds / 3600 % 24);
}

double ZKAudioRoundToSmpteFrame(double seconds, int32_t rateCode) {
    ZKSmpteTime time;
    ZKAudioSecondsToSmpte(&time, std::max(0.0, seconds), rateCode);
    return ZKAudioSmpteToSeconds(time);
}

double ZKAudioGetQuarterFrameDuration(int32_t rateCode) {
    const double rate = getCounting(rateCode).rate;
    return rate > 0 ? 1 / (4 * rate) : 0;
}
