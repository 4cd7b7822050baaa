/*
 * Sets the reading line on the sample that the time map gives for a song time, then renews its
 * step each control period so that it heads for the map's next place.
 */
#include "Common/Model/Playing/SXTimeMapMode.h"

#include "Common/Model/Playing/SXSegmentCurves.h"

double SXTimeMapMode::findLine(const SXPlayPassage& passage, double songTime) noexcept {
    const SXSegmentPlace place = passage.findPlace(songTime);
    _line = {place.sample, 1};
    return place.entry;
}

double SXTimeMapMode::followLine(const SXPlayPassage& passage, double songTime, double nextTime) noexcept {
    // The step counts from where the line stands, not from the map's place at songTime, so small
    // deviations don't add up.
    const SXSegmentPlace next = passage.findPlace(nextTime);
    if (nextTime <= passage.segment.activeEnd) // what fades beyond the end goes on as it came
        _line.step = (next.sample - _line.position) / controlPeriod;
    return next.entry;
}
