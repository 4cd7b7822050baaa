/*
 * Turns song seconds into clock text and back. Printing takes the time track's origin off and
 * reading adds it again, so both must run with the same track set.
 */
#include "Common/UserInterface/Formatters/SXSecondsFormatter.h"

#include "Common/UserInterface/Formatters/SXClockText.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cmath>

ZK_DESCRIBE(SXSecondsFormatter);

ZKString* SXSecondsFormatter::getStringForFloatValue(float seconds) {
    const double clockTime = seconds - SXClockText::getOrigin(_timeTrack);
    // Rounding comes before the split so that it carries: 59.9996 s becomes 60000 ms and prints as
    // "00:01:00.000".
    const int64_t milliseconds = ZKTruncate<int64_t>(std::abs(clockTime) * 1000 + 0.5);
    const auto wholeSeconds = ZKSaturate<int32_t>(milliseconds / 1000);
    return ZKString::createWithFormat(
        clockTime < 0 && milliseconds > 0 ? "-%02d:%02d:%02d.%03d" : "%02d:%02d:%02d.%03d", wholeSeconds / 3600,
        wholeSeconds / 60 % 60, wholeSeconds % 60, static_cast<int32_t>(milliseconds % 1000));
}

double SXSecondsFormatter::getTimeForString(ZKString* string) {
    constexpr size_t partCount = 3;
    const SXClockText text(string);
    const size_t count = std::min(text.numbers.size(), partCount);
    double seconds = 0;
    // The numbers 1 and 12.5 give 60 * 1 + 12.5 = 72.5; numbers after the third are ignored.
    for (size_t index = 0; index < count; ++index)
        seconds = 60 * std::trunc(seconds) + text.numbers[index]; // only seconds have a fraction
    return seconds * text.sign + SXClockText::getOrigin(_timeTrack);
}
