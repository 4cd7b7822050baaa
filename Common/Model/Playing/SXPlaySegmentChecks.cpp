/*
 * Decides whether a description can be played, and mends what can be mended. Missing or short
 * tables and impossible rates or times make it fail, while single values out of range are limited.
 * The order matters: table lengths follow from the time map count and the curve offset, so these
 * are tested first, and the onsets need a note count that checkNotes has accepted. The segment may
 * have been changed even when the answer is false.
 */
#include "Common/Model/Playing/SXPlaySegmentChecks.h"

#include "Common/Model/Playing/SXClickTable.h"
#include "Common/Model/Playing/SXPlaySegment.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <limits>

namespace {

// Of periods in samples and of pitches in hertz. In noise the analysis finds periods of less than a sample, and the
// pitches that belong to them. Were only one of both limited, the sound would be transposed.
constexpr float leastPitchValue = 1e-3f;
constexpr float greatestPitchValue = 1e9f;
constexpr float highestGain = 1000;
// In seconds, and for the rates beside them: what lies beyond has no place among samples.
constexpr double greatestTime = 1e7;

constexpr size_t notesHead = SXPlaySegment::noteListHead;
constexpr size_t numbersPerNote = SXPlaySegment::numbersPerNote;

// No number at all fails this comparison too, and so does infinity.
bool isTime(double value) { return std::abs(value) <= greatestTime; }

bool isStretch(double start, double sampleCount) {
    // The end must fit into 32 bits, and a start or count that is no number is refused by the
    // comparisons.
    return start >= 0 && sampleCount >= 1 && start + sampleCount <= std::numeric_limits<int32_t>::max();
}

bool areTimes(std::initializer_list<double> values) { return std::all_of(values.begin(), values.end(), isTime); }

template <class T>
bool checkTable(SXPlayTable<T>& table, const SXPlayTable<T>& checked, size_t count, T least, T greatest) {
    // The length is tested even for a table that has not changed, since a greater time map count
    // or curve offset can ask more of it.
    if (!table || table->size() < count)
        return false;
    const auto isRight = [=](T value) { return value >= least && value <= greatest; };
    if (table == checked || std::all_of(table->begin(), table->end(), isRight))
        return true;
    // Tables are shared and must not change under other holders, so the mending is done in a copy.
    // A gain of 2000 becomes 1000 there, and one of -1 becomes 0.
    auto mended = std::make_shared<std::vector<T>>(*table);
    for (T& value : *mended)
        value = value > least ? std::min(value, greatest) : least; // so is what is no number
    table = std::move(mended);
    return true;
}

bool checkNotes(SXPlaySegment& segment, const SXPlaySegment& checked) {
    const std::vector<double>& list = *segment.timeList;
    if (segment.timeList == checked.timeList)
        return true;
    // The least list has the head, one note and the closing entry: 14 numbers.
    if (list.size() < notesHead + 2 * numbersPerNote || !(list[0] >= 1))
        return false;
    // Two notes are stored as 2.5, which gives 3 entries with the closing one, and 3 * 6 + 2 = 20
    // numbers. Reckoned in doubles, so that a huge count fails here before it is turned into an
    // integer.
    if (std::floor(list[0] + 1) * numbersPerNote + notesHead > static_cast<double>(list.size()))
        return false;
    auto mended = std::make_shared<std::vector<double>>(list);
    double lastStart = segment.activeStart;
    for (int32_t i = 0; i <= segment.getNoteCount(); ++i) {
        double* note = mended->data() + notesHead + numbersPerNote * static_cast<size_t>(i);
        double& pitch = note[4];
        double& start = note[5];
        pitch = pitch > leastPitchValue ? std::min<double>(pitch, greatestPitchValue) : leastPitchValue;
        // Starts are made to run forwards from the segment's start: 1, 3, 2 become 1, 3, 3. One
        // that is no number takes the start before it.
        lastStart = start = start > lastStart ? start : lastStart;
        // The three times and the rate factor become 0 when out of bounds, not the nearest limit.
        for (size_t k = 0; k < 4; ++k)
            note[k] = isTime(note[k]) ? note[k] : 0;
    }
    segment.timeList = std::move(mended);
    return true;
}

// The vocoder does without what begins with a note, until that is known.
void completeOnsets(SXPlaySegment& segment) {
    const size_t byteCount = size_t{SXPlaySegment::onsetBinCount} * static_cast<size_t>(segment.getNoteCount());
    // A table that is too short is replaced as a whole by zeros, with which hasSharpAttack answers
    // false for each note. Two notes need 2048 bytes.
    if (!segment.segmentTableE || segment.segmentTableE->size() < byteCount)
        segment.segmentTableE = std::make_shared<const std::vector<uint8_t>>(byteCount);
}

} // namespace

bool SXCheckPlaySegment(SXPlaySegment& segment, const SXPlaySegment& checked) {
    if (!segment.timeList)
        return false;
    if (segment.playMode == SXPlaySegment::Click)
        return SXClickTable(*segment.timeList).isWhole();

    // The rates are tested as not above 0, because a test for 0 or less would let through what is
    // no number.
    if (!segment.soundFile || !isStretch(segment.fileStartSample, segment.sampleCount) || segment.timeMapCount < 1 ||
        segment.curveOffset < 0 || !(segment.sampleRate > 0) || !(segment.timeMapRate > 0) || !(segment.rate > 0) ||
        !areTimes({segment.sampleRate, segment.timeMapRate, segment.rate, segment.activeStart, segment.activeEnd,
                   segment.fadeInEnd, segment.fadeOutStart}))
        return false;
    segment.formantCorrection = segment.formantCorrection > 0 ? std::min(segment.formantCorrection, 1.0f) : 0;
    segment.periodMultiple = std::clamp(segment.periodMultiple, 1, 16);

    const size_t count = static_cast<size_t>(segment.timeMapCount) + 1;
    // The source curves are read from the offset on, so they must be longer by it: a count of 500
    // and an offset of 200 need 501 and 701 entries.
    const size_t curveCount = count + static_cast<size_t>(segment.curveOffset);
    const bool areTablesThere =
        checkTable(segment.timeMap, checked.timeMap, count, 0.0, 1.0) &&
        checkTable(segment.segmentTableA, checked.segmentTableA, count, 0.0f, highestGain) &&
        checkTable(segment.segmentTableB, checked.segmentTableB, count, leastPitchValue, greatestPitchValue) &&
        checkTable(segment.segmentTableC, checked.segmentTableC, count, leastPitchValue, greatestPitchValue) &&
        checkTable(segment.sourceCurveA, checked.sourceCurveA, curveCount, leastPitchValue, greatestPitchValue) &&
        checkTable(segment.sourceCurveB, checked.sourceCurveB, curveCount, 0.0f, highestGain) &&
        checkTable(segment.sourceCurveC, checked.sourceCurveC, curveCount, -highestGain, highestGain);
    if (!areTablesThere || !checkNotes(segment, checked))
        return false;
    completeOnsets(segment);
    return true;
}
