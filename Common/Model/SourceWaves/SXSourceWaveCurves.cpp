/*
 * Answers questions about an analysed wave. Level, silence and vibrato curves are computed when
 * they are first asked for and kept until the analysis is released; the silence curve is built on
 * the level curve. The queries for separations share collectInTimeRange, which finds its start by
 * a binary search, walks on to the end of the range, and turns what fits into copies or position
 * values.
 */
#include "Common/Model/Curves/ZTPosValue.h"
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Detection/SXFrameRegions.h"
#include "Common/Model/Detection/SXLevelEstimates.h"
#include "Common/Model/Detection/SXVibrato.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <ranges>

// What others ask of an analysed sound: values of frames, and separations in a stretch of time.

namespace {

/// The first separation that may lie there or behind. They are in order, and a long recording has too many to walk past
/// them for each of its notes.
int32_t findFirstFrom(ZKList* separations, int32_t count, double time) {
    // A separation is passed over only if both its times lie before the given one, since either
    // may be the time the caller goes by. With separations at 1, 2, 3 and 4 seconds and a time of
    // 2.5, the result is index 2. If all lie before, it is the count, and the caller's loop does
    // not run.
    const auto indices = std::views::iota(0, count);
    const auto first = std::ranges::partition_point(indices, [=](int32_t index) {
        auto* separation = separations->getObjectAtIndex<SXRawNoteSeparation>(index);
        return separation && separation->getTime() < time && separation->getBoundaryTime() < time;
    });
    return static_cast<int32_t>(first - indices.begin());
}

/// What `make` makes of each separation whose time, as `getTime` tells it, lies in the range.
template <class GetTime, class Make>
ZKList* collectInTimeRange(ZKList* separations, double startTime, double endTime, GetTime&& getTime, Make&& make) {
    const ZKRef<ZKList> result = ZKNew<ZKList>();
    // A null list counts as empty, and the search then never touches it.
    const int32_t count = separations ? separations->getCount() : 0;
    for (int32_t index = findFirstFrom(separations, count, startTime); index < count; ++index) {
        auto* separation = separations->getObjectAtIndex<SXRawNoteSeparation>(index);
        if (!separation)
            continue;
        // One time beyond the end is not enough to stop, as the other may still be inside.
        if (separation->getTime() > endTime && separation->getBoundaryTime() > endTime)
            break;
        const double time = getTime(separation);
        // Both ends belong to the range. For a range from 2 to 3, a separation at 3.4 with its
        // boundary at 2.9 is taken by boundary time but not by time.
        if (startTime <= time && time <= endTime)
            result->addObject(make(separation, time));
    }
    return ZKRef(result).autorelease();
}

double getTime(const SXRawNoteSeparation* separation) { return separation->getTime(); }
double getBoundaryTime(const SXRawNoteSeparation* separation) { return separation->getBoundaryTime(); }
// The time goes unused. It is there because collectInTimeRange calls every maker with both
// arguments.
SXRawNoteSeparation* copy(SXRawNoteSeparation* separation, double time) { return separation->copy(); }
ZTPosValue* makePosValue(SXRawNoteSeparation* separation, double time) {
    return ZTPosValue::create(time, separation->getStrength());
}

} // namespace

// -- Frames

int32_t SXSourceWave::getFrameForTime(double time) {
    // Rounds to the nearest frame: at 100 frames a second, 0.126 seconds give 12.6, then 13.1, and
    // so frame 13. _frameCount itself is a valid result, because the tables have one entry more
    // than that.
    return std::clamp(ZKTruncate(time * _frameRate + 0.5), 0, _frameCount);
}

const float* SXSourceWave::getPeriodCheckTableBytes() {
    // The pointer belongs to the table, so it must not be kept beyond the life of that table.
    return _periodCheckTable ? _periodCheckTable->data() : nullptr;
}

SXFrameTable SXSourceWave::getLevelCurve() {
    // A table alone proves nothing, since allocateFrameTables makes one of zeros. The flag tells
    // whether levels have been measured. If not, the whole sound is read, which is slow, but
    // happens once.
    if (!_energyTable || !_hasEnergyTable) {
        constexpr float smoothing = 5; // frames
        const std::vector<float> samples = readSamples(0, 0, _sampleCount);
        _energyTable = std::make_shared<std::vector<float>>(
            computeRmsEnvelope({samples, _sampleRate}, _frameCount + 1, smoothing, _frameRate));
        _hasEnergyTable = true;
    }
    return _energyTable;
}

const std::vector<int32_t>& SXSourceWave::getSilenceCurve() {
    if (_frameMask.empty()) {
        // The limit is relative to the loudness of the sound: 0.02 with a reference of 0.5 gives a
        // threshold of 0.01. A limit that is changed later takes effect only after the mask has
        // been emptied, as releaseAnalysisData does.
        const float threshold = _detectSoundfileParameters->getSilenceNoteLimit() * _energyReference;
        findSilentRegions(*getLevelCurve(), _frameMask, threshold, _frameRate);
    }
    return _frameMask;
}

SXFrameTable SXSourceWave::getVibratoCurve() {
    // Needs the pitch and weight tables, so the wave must have been analysed or completely
    // decoded.
    if (!_derivedFrameTable)
        _derivedFrameTable =
            std::make_shared<std::vector<float>>(computeVibratoCurve(*_pitchTable, *_pitchWeightTable, _frameRate));
    return _derivedFrameTable;
}

// -- Separations

ZKList* SXSourceWave::copyNoteSeparationsInTimeRange(double startTime, double endTime) {
    return collectInTimeRange(_noteSeparations, startTime, endTime, getTime, copy);
}

ZKList* SXSourceWave::copyOnsetsInTimeRange(double startTime, double endTime) {
    return collectInTimeRange(_onsets, startTime, endTime, getTime, copy);
}

ZKList* SXSourceWave::getPosValuesInTimeRange(ZKList* separations, double startTime, double endTime) {
    // The list comes from the caller and must be in order of time, as the search relies on it.
    return collectInTimeRange(separations, startTime, endTime, getTime, makePosValue);
}

ZKList* SXSourceWave::getPosValuesInSecondTimeRange(ZKList* separations, double startTime, double endTime) {
    // Selects by the boundary time, and the position values carry that time as well.
    return collectInTimeRange(separations, startTime, endTime, getBoundaryTime, makePosValue);
}
