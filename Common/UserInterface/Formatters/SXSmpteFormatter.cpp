/*
 * Converts song seconds to SMPTE text at the set rate and back, counting from the time track's
 * origin. The sign is handled apart from the SMPTE time, which is filled from the distance to the
 * origin.
 */
#include "Common/UserInterface/Formatters/SXSmpteFormatter.h"

#include "Common/UserInterface/Formatters/SXClockText.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cmath>

ZK_DESCRIBE(SXSmpteFormatter);

ZKString* SXSmpteFormatter::getStringForFloatValue(float seconds) {
    const double clockTime = seconds - SXClockText::getOrigin(_timeTrack);
    ZKSmpteTime time;
    ZKAudioSecondsToSmpte(&time, std::abs(clockTime), _smpteFormat);
    // A place so little before the origin that all its parts are zero gets no minus sign.
    const bool isBeforeStart = clockTime < 0 && time != ZKSmpteTime{.rateCode = _smpteFormat};
    return ZKString::createWithFormat(isBeforeStart ? "-%02d:%02d:%02d:%02d" : "%02d:%02d:%02d:%02d", time.hours,
                                      time.minutes, time.seconds, time.frames);
}

double SXSmpteFormatter::getTimeForString(ZKString* string) {
    const SXClockText text(string);
    ZKSmpteTime time{.rateCode = _smpteFormat};
    static constexpr int16_t ZKSmpteTime::*parts[] = {&ZKSmpteTime::hours, &ZKSmpteTime::minutes, &ZKSmpteTime::seconds,
                                                      &ZKSmpteTime::frames};
    const size_t count = std::min(text.numbers.size(), std::size(parts));
    // Picks the part that the first number fills: 1 and 12 become minutes and seconds, while a
    // single 12 becomes seconds. Without numbers the time stays zero, which gives the origin.
    const size_t first = count == 4 ? 0 : count >= 2 ? 1 : 2;
    for (size_t index = 0; index < count; ++index)
        time.*parts[first + index] = ZKTruncate<int16_t>(text.numbers[index]);
    return ZKAudioSmpteToSeconds(time) * text.sign + SXClockText::getOrigin(_timeTrack);
}
