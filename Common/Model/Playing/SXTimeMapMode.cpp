#include "Common/Model/Playing/SXTimeMapMode.h"

#include "Common/Model/Playing/SXSegmentCurves.h"

void SXTimeMapMode::begin(const SXPlayPassage& passage, const Period& period) noexcept {
    const SXSegmentPlace place = SXSegmentPlace::find(passage.segment, period.songTime);
    _line.position = place.sample;
    passage.startRecording(period.frame, SXReadSourceCurve(passage.segment, passage.segment.sourceCurveA, place.entry),
                           place.entry);
}

double SXTimeMapMode::follow(const SXPlayPassage& passage, const Period& period) noexcept {
    const SXPlaySegment& segment = passage.segment;
    const SXSegmentPlace next = SXSegmentPlace::find(segment, period.nextTime);
    _line.step = (next.sample - _line.position) / controlPeriod;
    // A sound that stands still has no pitch that could be told.
    const auto speed = static_cast<float>(std::max(std::abs(_line.step), 0.01));
    passage.record(period.frame + controlPeriod, SXReadSourceCurve(segment, segment.sourceCurveA, next.entry) / speed,
                   next.entry);
    return next.entry;
}
