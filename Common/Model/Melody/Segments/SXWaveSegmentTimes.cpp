/*
 * Converts between the time of the recording and the time of the melody, and finds which frames
 * belong to which notes. The source-to-play table is filled from the notes by the time modifier,
 * and the other table is its inversion. From the first note's anchor and the filled table follow
 * the play start, end and rate. The conversions that use the tables call updatePlayTimes() first,
 * which makes, fills and places whatever is out of date.
 */
#include "Common/Model/Melody/Notes/SXBezierTimeModifier.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Signal/SXStatistics.h"
#include "Common/Model/Time/SXTakeTimes.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <cmath>

// Both tables speak of the segment as a whole: a value of 1 is its duration. Entry i of the source-to-play table is the
// play time of source frame i; entry j of the play-to-source table divides the play time of the segment evenly.

namespace {

/// Between two entries. Before the first one the table goes on for a frame as it begins, and then stays.
double interpolate(const SXElements<double>& table, double position) {
    const int32_t last = table.getCount() - 1;
    // Written as a negation so that a position that is not a number ends here, too, and never
    // becomes an index.
    if (!(position > -1))
        return table[0];
    if (position >= last)
        return table[last];
    // Position 2.25 is entry 2 and a quarter of the way to entry 3. Between -1 and 0 the index is
    // 0 and the fraction negative, which continues the first step backwards.
    const int32_t index = ZKTruncate(position);
    return std::lerp(table[index], table[std::min(index + 1, last)], position - index);
}

// Rounds to the nearest frame and keeps to the table: 2.5 gives 3, -4 gives 0, and what lies
// behind the end gives frameCount.
int32_t snapToFrame(double position, int32_t frameCount) {
    return std::clamp(ZKTruncate(position + 0.5), 0, frameCount);
}

} // namespace

// -- Conversions

double SXWaveSegment::getSourceTimeForPlayTime(double playTime) {
    updatePlayTimes();
    const SXElements<double> table(_playToSourceTimeTable);
    // The play rate brings the play time to the even division of the table. If 2 seconds with 400
    // frames are played in 4, the rate is 0.5, and 1 second after the start gives 1 * 0.5 * 200 =
    // entry 100, a quarter of the way.
    const double position = (playTime - _playStartTime) * _playRate * _framesPerSecond;
    // Before its start the segment plays as if it were mirrored there.
    const double value = position < 0 ? -interpolate(table, -position) : interpolate(table, position);
    return value * _duration + _timeOffsetToSourceWave;
}

double SXWaveSegment::getPlayTimeForSourceTime(double sourceTime) {
    updatePlayTimes();
    const SXElements<double> table(_sourceToPlayTimeTable);
    // No play rate here: the entries are play times already, in units of the duration.
    return _duration * interpolate(table, (sourceTime - _timeOffsetToSourceWave) * _framesPerSecond) + _playStartTime;
}

// Takes the value of the nearest frame, whereas getPlayTimeForSourceTime() goes between two
// frames.
double SXWaveSegment::getPlayTimeForSourceFrame(double sourceTime) {
    updatePlayTimes();
    const SXElements<double> table(_sourceToPlayTimeTable);
    const double position = (sourceTime - _timeOffsetToSourceWave) * _framesPerSecond;
    return _duration * table[snapToFrame(position, _frameCount)] + _playStartTime;
}

int32_t SXWaveSegment::getFrameIndexForPlayTime(double playTime) {
    updatePlayTimes();
    const SXElements<double> table(_playToSourceTimeTable);
    const double position = (playTime - _playStartTime) * _playRate * _framesPerSecond;
    // Rounded twice: first to an entry of the table, then the source time found there to a frame
    // of the segment.
    return snapToFrame(table[snapToFrame(position, _frameCount)] * _duration * _frameRate, _frameCount);
}

// Needs no table, so it can be used while the tables are being marked or calculated.
int32_t SXWaveSegment::getFrameIndex(double sourceTime) const {
    return snapToFrame((sourceTime - _timeOffsetToSourceWave) * _frameRate, _frameCount);
}

double SXWaveSegment::getPlayStartTime() {
    updatePlayTimes();
    return _playStartTime;
}

double SXWaveSegment::getPlayEndTime() {
    updatePlayTimes();
    return _playEndTime;
}

double SXWaveSegment::getPlayRate() {
    updatePlayTimes();
    return _playRate;
}

float SXWaveSegment::getMedianTimeOffset() const {
    // A median hardly heeds single notes that were moved far: 0.1, 0.1 and 2.0 give 0.1.
    std::vector<float> offsets;
    for (SXMelodyNote* note : _notes)
        offsets.push_back(static_cast<float>(note->getTimeAnchorPlayTime() - note->getTimeAnchorInSourceWave()));
    return calcMedian(offsets);
}

/// Whether the notes still lie there. The end of the last one may have given way to the next segment.
static bool explainPlaces(const SXTakeTimes& times, const std::vector<SXTakeTimes::Place>& places) {
    constexpr double rounding = 1e-6; // seconds
    constexpr double overlap = 0.002;
    return std::ranges::all_of(places, [&](const SXTakeTimes::Place& place) {
        // The place is compared by address, which works because the lambda gets a reference into
        // the vector itself.
        const double tolerance = &place == &places.back() ? overlap : rounding;
        return std::abs(times.getPlayTime(place.sourceTime) - place.playTime) < tolerance;
    });
}

SXTakeTimes SXWaveSegment::findTimesOfSound(double sourceEnd) const {
    std::vector<SXTakeTimes::Place> places;
    const auto add = [&](SXTakeTimes::Place place) {
        // Times must rise on both sides. After a place with source 1.0 and play 1.0, one with
        // source 0.5 and play 1.5 is passed over.
        if (places.empty() || (place.sourceTime > places.back().sourceTime && place.playTime > places.back().playTime))
            places.push_back(place);
    };
    for (SXMelodyNote* note : _notes)
        add({note->getTimeAnchorInSourceWave(), note->getTimeAnchorPlayTime()});
    if (SXMelodyNote* last = getLastNote())
        add({last->getTimeSegmentEndSourceTime(), last->getTimeSegmentEndPlayTime()});
    // Times that were taken over are preferred as long as they still fit the notes; only otherwise
    // are new ones derived from the places.
    if (_takenTimes && explainPlaces(*_takenTimes, places))
        return *_takenTimes;
    return SXTakeTimes::findForNotes(places, sourceEnd, _melody ? _melody->getTimeTrack() : nullptr);
}

// -- Notes and frames

ZKRange SXWaveSegment::getFrameRangeOfNotes(ZKList* notes) {
    if (!notes || notes->getCount() == 0)
        return {ZKInvalidCharacterRangeLocation, 0};
    bool hasFirstNote = false;
    bool hasLastNote = false;
    int32_t first = _frameCount;
    int32_t last = 0;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        ZKAssertNamed(note->getWaveSegment() == this, "_notes->containsObject(note)");
        hasFirstNote = hasFirstNote || note == getFirstNote();
        hasLastNote = hasLastNote || note == getLastNote();
        first = std::min(first, getFrameIndex(note->getStartInSourceWave()));
        last = std::max(last, getFrameIndex(note->getEndInSourceWave()));
    }
    // Exactly this range stands for the whole segment, and getNotesInFrameRange() recognises it.
    if (hasFirstNote && hasLastNote)
        return {0, _frameCount};
    // What lies before the first note or behind the last belongs to that note. With 400 frames, a
    // last note from frame 300 gives location 300 and length 100.
    if (hasFirstNote)
        first = 0;
    if (hasLastNote)
        last = std::max(_frameCount - 1, first);
    // Both borders are included: a note from frame 100 to 150 gives location 100 and length 51.
    return {first, last - first + 1};
}

ZKList* SXWaveSegment::getNotesInFrameRange(ZKRange range) {
    if (range.location == ZKInvalidCharacterRangeLocation)
        return nullptr;
    if (range == ZKRange{0, _frameCount})
        return ZKList::createWithList(_notes);
    ZKList* notes = ZKNew<ZKList>().autorelease();
    const int32_t end = range.location + range.length - 1;
    for (int32_t index = findNoteEndingAfterFrame(range.location); index < _notes.getCount(); ++index) {
        SXMelodyNote* note = _notes[index];
        // Neighbours share a border frame. A range from 100 to 150 does not include the note that
        // starts at 150, so the range of a note leads back to that note alone.
        if (getFrameIndex(note->getStartInSourceWave()) >= end)
            break;
        notes->addObject(note);
    }
    return notes;
}

// Halves the list at each step, which requires that the ends of the notes rise. Gives the number
// of notes when none ends behind the frame.
int32_t SXWaveSegment::findNoteEndingAfterFrame(int32_t frame) {
    int32_t first = 0;
    int32_t end = _notes.getCount();
    while (first < end) {
        const int32_t middle = first + (end - first) / 2;
        SXMelodyNote* note = _notes[middle];
        if (getFrameIndex(note->getEndInSourceWave()) > frame)
            end = middle;
        else
            first = middle + 1;
    }
    return first;
}

// -- Tables

void SXWaveSegment::updatePlayTimes() {
    makeTablesIfMissing();
    if (!isDetected() || _notes.isEmpty())
        fillIdentityTimes();
    else
        updateTimeTablesIfInvalid();
    // After the tables, because the play range is read from them. If calcTimeTable() has just run,
    // it has already done this.
    if (!_playRangeValid)
        updatePlayRange();
}

void SXWaveSegment::fillIdentityTimes() {
    // The two tables are declared valid together, so one answers for both.
    if (_playToSourceTimeTable->isValid())
        return;
    for (SXData* table : {_playToSourceTimeTable.get(), _sourceToPlayTimeTable.get()}) {
        const SXElements<double> times(table);
        // Time passes evenly from 0 to 1, the same in both directions. The lower limit of 1 avoids
        // a division by zero in a segment without frames.
        for (int32_t frame = 0; frame <= _frameCount; ++frame)
            times[frame] = frame / static_cast<double>(std::max(_frameCount, 1));
        table->validate();
    }
}

void SXWaveSegment::calcTimeTable(ZKList* notes) {
    if (notes->getCount() == 0) {
        ZKLog("SXWaveSegment::calcTimeTable: hier stimmt was nicht!!");
        return;
    }
    // The steps build on each other: the modifier fills the source-to-play table and reports which
    // frames it wrote, these are inverted, and the play range is read from the result.
    buildTimeModifierIfInvalid();
    int32_t firstFrame = 0;
    int32_t lastFrame = 0;
    _timeModifier->fillSourceToPlayTable(notes, &firstFrame, &lastFrame);
    invertTimeTable(firstFrame, lastFrame);
    updatePlayRange();
}

// Only a range of source frames has changed, and with it the play frames on which they lie.
void SXWaveSegment::invertTimeTable(int32_t firstFrame, int32_t lastFrame) {
    const SXElements<double> playTimes(_sourceToPlayTimeTable);
    const SXElements<double> sourceTimes(_playToSourceTimeTable);
    const int32_t frameCount = _frameCount;
    const double span = playTimes[frameCount] - playTimes[0];
    // Without a rising span nothing can be inverted, so the time passes evenly in the whole table.
    // The negation also catches a span that is not a number.
    if (!(span > 0)) {
        ZKLog("SXWaveSegment::invertTimeTable: play times do not rise.");
        for (int32_t frame = 0; frame <= frameCount; ++frame)
            sourceTimes[frame] = frame / static_cast<double>(std::max(frameCount, 1));
        return;
    }

    // Turns play times into entries of the other table: with 400 frames and a span of 2 it is 200,
    // so a play time 1.0 after the first lies at entry 200.
    const double scale = frameCount / span;
    const auto getPosition = [&](int32_t frame) { return (playTimes[frame] - playTimes[0]) * scale; };
    const auto getSourceTime = [&](int32_t frame) { return frame / static_cast<double>(frameCount); };
    // Begins one frame before the range, since the entries between that frame and the first
    // changed one depend on both.
    double previousPosition = firstFrame > 0 ? getPosition(firstFrame - 1) : 0;
    double previousTime = firstFrame > 0 ? getSourceTime(firstFrame - 1) : 0;
    int32_t written = std::max(ZKTruncate(previousPosition), 0);
    sourceTimes[0] = 0;
    // The frame behind the range has not moved, but the way to it has.
    for (int32_t frame = firstFrame; frame <= std::min(lastFrame + 1, frameCount); ++frame) {
        const double position = getPosition(frame);
        const double time = getSourceTime(frame);
        // The last entry is left out here; it is set to 1 at the end.
        const int32_t reached = std::min(ZKTruncate(position), frameCount - 1);
        // Several entries may lie between two source frames, or none. With 400 frames, if frame 8
        // lies at 10.5 and frame 9 at 12.5, entries 11 and 12 get 0.25 and 0.75 of the way from
        // 0.02 to 0.0225. The loop runs only if the position has risen beyond an entry, so the
        // divisor is never 0.
        while (written < reached) {
            ++written;
            const double part = (written - previousPosition) / (position - previousPosition);
            sourceTimes[written] = previousTime + part * (time - previousTime);
        }
        previousPosition = position;
        previousTime = time;
    }
    sourceTimes[frameCount] = 1;
}

// The first note's anchor sounds at its play time; the rest follows from the table.
void SXWaveSegment::updatePlayRange() {
    _playRangeValid = true;
    // These values remain for a segment without notes.
    _playStartTime = 0;
    _playEndTime = _duration;
    _playRate = 1;
    SXMelodyNote* note = getFirstNote();
    if (!note)
        return;

    const SXElements<double> playTimes(_sourceToPlayTimeTable);
    const double anchor = note->getTimeAnchorInSourceWave();
    // The segment begins a margin before its first note. An anchor 0.1 seconds into the note with
    // a margin of 0.05 lies at 0.15, which is frame 30 at 200 frames per second.
    const double anchorInSegment = anchor - note->getStartInSourceWave() + _startMargin;
    const double position = anchorInSegment * _framesPerSecond;
    const int32_t frame = std::clamp(ZKTruncate(position), 0, std::max(_frameCount - 1, 0));
    const int32_t nextFrame = std::min(frame + 1, _frameCount);
    // The position is not clamped, only the frame: an anchor outside the table is reached by
    // continuing the outermost step.
    const double value = playTimes[frame] + (playTimes[nextFrame] - playTimes[frame]) * (position - frame);
    const double span = playTimes[_frameCount] - playTimes[0];

    // If the anchor has the value 0.1 in a segment of 2 seconds and sounds at 5.0, the segment
    // starts at 4.8. Without a melody the anchor keeps its time in the recording.
    _playStartTime = (_melody ? note->getTimeAnchorPlayTime() : anchor) - value * _duration;
    _playEndTime = _playStartTime + _duration * playTimes[_frameCount];
    // A segment that is stretched to twice its length has a span of 2 and a rate of 0.5. Without a
    // positive span the rate stays 1.
    if (span > 0)
        _playRate = 1 / span;
}
