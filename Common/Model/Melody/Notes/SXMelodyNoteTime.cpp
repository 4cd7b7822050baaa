/*
 * Places a note on two clocks, the source time of the recording and the play time of the phrase.
 * The note's time segment ties them together: x is play time, y is source time, and its start
 * point is the time anchor. Start and end are stored in source time and turned into play time by
 * the wave segment. Moving an end goes through limits, then the stored time, then the time
 * segment, and finishes with shortening the handle arms where the note has become too small for
 * them.
 */
#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "ZKFoundation/Runtime/ZKLog.h"

#include <algorithm>

namespace {

constexpr double shortestNote = 0.03;
constexpr double newTimeSegmentLength = 100;
/// The diagonal of a square with sides of 1, as the stored limits have it.
constexpr double diagonal = 1.4142;

// Both coordinates are equal, so play time runs exactly as source time. A start of 2 gives a line
// from (2, 2) to (102, 102).
void makeTimeSegmentStraight(SXBezierTimeHandle* timeHandle, double start) {
    const double end = start + newTimeSegmentLength;
    timeHandle->getBezierSegment()->initLinear(start, start, end, end);
}

} // namespace

ZTBezierSegment* SXMelodyNote::getTimeSegment() const { return _timeHandle->getBezierSegment(); }

double SXMelodyNote::snapToZeroCrossing(double time) {
    SXSourceWave* const sourceWave = getSourceWave();
    return sourceWave ? sourceWave->snapTimeToZeroCrossing(time) : time;
}

// The start is snapped first because the anchor must not lie before the snapped value. Members are
// written directly, so creating a note registers no undo through the setters.
SXMelodyNote* SXMelodyNote::initWithTimesAndPitch(double start, double anchor, double end, float pitchCenter) {
    _startInSourceWave = snapToZeroCrossing(start);
    makeTimeSegmentStraight(_timeHandle, std::max(anchor, _startInSourceWave));
    _endInSourceWave = end;
    _origPitchCenter = pitchCenter;
    resetEdits();
    return this;
}

// Only stores the bounds; arms that are already too long stay so until limitHandleArms() runs.
void SXMelodyNote::setHandleRatiosAndLimits(float forwardRatio, float backwardRatio, float forwardLimit,
                                            float backwardLimit) {
    _forwardHandleRatio = forwardRatio;
    _backwardHandleRatio = backwardRatio;
    _forwardHandleLimit = forwardLimit;
    _backwardHandleLimit = backwardLimit;
}

// -- Where the note lies in the recording

void SXMelodyNote::resetStartInSourceWave(double time, int32_t flag) {
    // The line must be made from the member and not from the given time, since snapping may have
    // shifted it.
    setStartInSourceWave(time);
    makeTimeSegmentStraight(_timeHandle, _startInSourceWave);
}

void SXMelodyNote::setStartInSourceWave(double time) { _setStartInSourceWave(snapToZeroCrossing(time)); }

// Inside a segment notes lie without gaps: the next start is this end, and the stored end serves
// the last note.
double SXMelodyNote::getEndInSourceWave() {
    SXMelodyNote* const next = getNextNoteInSegment();
    return next ? next->_startInSourceWave : _endInSourceWave;
}

double SXMelodyNote::getTimeAnchorInSourceWave() {
    constexpr double tolerance = 5e-05;
    const double anchor = getTimeSegment()->getStartPoint().y;
    // Tiny negative values pass as rounding. Larger ones are logged but still returned.
    if (anchor < -tolerance)
        ZKLog("Note %d timeAnchorInSourceWave %f < 0, should never happen!", getIndexInContext(false), anchor);
    return anchor;
}

double SXMelodyNote::getTimeSegmentEndSourceTime() { return getTimeSegment()->getEndPoint().y; }

double SXMelodyNote::getTimeSegmentSourceSpan() {
    return getTimeSegment()->getEndPoint().y - getTimeSegment()->getStartPoint().y;
}

// The last tonal note of the segment measures up to its own end instead.
double SXMelodyNote::getSourceDistanceToNextTonalNote() {
    SXMelodyNote* const next = getNextTonalNoteInSegment();
    return (next ? next->getTimeAnchorInSourceWave() : getEndInSourceWave()) - getTimeAnchorInSourceWave();
}

// -- ... and in the phrase

double SXMelodyNote::getTimeAnchorPlayTime() { return getTimeSegment()->getStartPoint().x; }
double SXMelodyNote::getTimeSegmentEndPlayTime() { return getTimeSegment()->getEndPoint().x; }
double SXMelodyNote::getTimeSegmentPlaySpan() { return getTimeSegmentEndPlayTime() - getTimeAnchorPlayTime(); }
double SXMelodyNote::getStartTime() { return _waveSegment->getPlayTimeForSourceTime(_startInSourceWave); }
double SXMelodyNote::getEndTime() { return _waveSegment->getPlayTimeForSourceTime(getEndInSourceWave()); }

// Unlike the distance in source time, this asks for a next tonal note without the bound to the
// segment, and falls back on the end of the time segment.
double SXMelodyNote::getPlayDistanceToNextTonalNote() {
    SXMelodyNote* const next = getNextTonalNote();
    return (next ? next->getTimeAnchorPlayTime() : getTimeSegmentEndPlayTime()) - getTimeAnchorPlayTime();
}

// -- Moving the ends

void SXMelodyNote::setEndInSourceWaveMovingTimeSegment(bool moveTimeSegment, double end) {
    // Measured from the end of the time segment, not from the old end of the note. An end point at
    // (5, 4) and a new end of 4.5 give 0.5, which moves it to (5.5, 4.5).
    const double delta = end - getTimeSegmentEndSourceTime();
    _setEndInSourceWave(end);
    if (moveTimeSegment && !getTimeSegment()->moveHandle(ZTBezierSegment::EndPoint, delta, delta))
        ZKLog("SXMelodyNote::setEndInSourceWave  Bezier Point not moved!  %f", delta);
}

// Keeps 30 ms of note: with an end at 1.0, a start of 0.99 becomes 0.97.
double SXMelodyNote::limitStart(double start) {
    return std::min(std::max(start, 0.0), getEndInSourceWave() - shortestNote);
}

void SXMelodyNote::moveStartByPlayTime(double delta) {
    const double playTime = getStartTime();
    // The step is in play time and the clocks may run differently, so it is taken as the
    // difference of two converted times. Where the sound plays at half speed, 0.1 becomes 0.05.
    const double sourceDelta =
        _waveSegment->getSourceTimeForPlayTime(playTime + delta) - _waveSegment->getSourceTimeForPlayTime(playTime);
    setStartInSourceWave(limitStart(_startInSourceWave + sourceDelta));
}

bool SXMelodyNote::moveStartInSourceWave(double delta) {
    const double oldStart = _startInSourceWave;
    double start = oldStart + delta;
    SXMelodyNote* const previous = getPreviousNote();
    if (previous && previous->_waveSegment != _waveSegment) {
        // A note in another wave segment bounds this one in play time. If that segment ends at 10
        // with a margin of 0.2, the border is 9.8.
        const double border = previous->_waveSegment->getPlayEndTime() - previous->_waveSegment->getEndMargin();
        if (border > getStartTime() + delta)
            start = _waveSegment->getSourceTimeForPlayTime(border);
    }
    setStartInSourceWave(limitStart(start));

    // The anchor stays where it is as long as it lies within the note.
    if (delta == 0 || (delta > 0 && getTimeAnchorInSourceWave() >= _startInSourceWave))
        return true;
    // A start moved earlier takes the anchor with it; one moved later does so only when it has
    // passed the anchor. If the way along the curve fails, the anchor goes along the chord by the
    // distance the start really moved after limits and snapping.
    const bool hasMoved = getTimeSegment()->moveStartPointAlongCurveToY(_startInSourceWave, curveTolerance) ||
                          _timeHandle->moveStartAlongChordBy(_startInSourceWave - oldStart);
    limitHandleArms(true);
    return hasMoved;
}

bool SXMelodyNote::moveEndInSourceWave(double delta) {
    const double oldEnd = _endInSourceWave;
    double end = oldEnd + delta;
    SXMelodyNote* const next = getNextNote();
    if (next && next->_waveSegment != _waveSegment) {
        const double border = next->_waveSegment->getPlayStartTime() + next->_waveSegment->getStartMargin();
        const double room = border - getEndTime();
        // Behind the end of the wave segment its times go on as the two clocks do.
        if (room < delta)
            end = room > 0 ? oldEnd + room : _waveSegment->getSourceTimeForPlayTime(border);
    }
    // The end stays within the recording, but the shortest length is applied last and so has the
    // final word. A start of 2.0 and an end of 1.5 give 2.03.
    end = std::max(std::min(end, _waveSegment->getSourceWave()->getDuration()), _startInSourceWave + shortestNote);
    _setEndInSourceWave(end);
    // Uses the distance left after the limits, not the one asked for, so the curve and the stored
    // end stay together.
    const bool hasMoved = _timeHandle->moveNextSegmentDiagonallyBy(end - oldEnd);
    limitHandleArms(true);
    return hasMoved;
}

// -- The anchor and the arms of the time handle

void SXMelodyNote::shiftTimeAnchor(double delta) {
    constexpr double partForAnchor = 0.7;
    // The anchor may lie in the first 70 percent of the note, for a note from 1.0 to 2.0 up to
    // 1.7. A step beyond that is dropped whole, not shortened.
    const double anchor = getTimeSegment()->getStartPoint().y + delta;
    if (anchor < _startInSourceWave || anchor > _startInSourceWave + partForAnchor * getDurationInSourceWave())
        return;
    _timeHandle->moveStartAlongChordBy(delta);
    _setUnquantizedDistToQuantizedPosInQuarters(getOrigDistanceToScorePosition());
    limitHandleArms(true);
}

void SXMelodyNote::updateTimeAnchor() {
    // Without a source wave there is nothing to snap to, so the mark stays set and a later call
    // does the work.
    if (!_timeAnchorNeedsUpdate || !getSourceWave())
        return;
    _startInSourceWave = snapToZeroCrossing(_startInSourceWave);
    // Snapping can carry the start past the anchor, which must not lie before it.
    if (_startInSourceWave > getTimeSegment()->getStartPoint().y)
        moveTimeAnchorToSourceTime(_startInSourceWave);
    _timeAnchorNeedsUpdate = false;
}

/// Along the curve, or along the line from end to end when there is none.
void SXMelodyNote::moveTimeAnchorToSourceTime(double time) {
    if (getTimeSegment()->getContainingBezierCurve())
        getTimeSegment()->moveStartPointAlongCurveToY(time, curveTolerance);
    else
        _timeHandle->moveStartAlongChordBy(time - getTimeSegment()->getStartPoint().y);
}

void SXMelodyNote::limitHandleArms(bool alsoPrevious) {
    const double anchor = getTimeSegment()->getStartPoint().y;
    // Arm lengths are measured in the plane of both clocks, so a span of 1 counts as 1.4142. A
    // ratio of 0.5 then allows 0.7071, unless the fixed limit is smaller.
    const auto span = static_cast<float>((getEndInSourceWave() - anchor) * diagonal);
    const float startArm = std::min(_forwardHandleRatio * span, _forwardHandleLimit);
    // Arms are only shortened here; a longer span does not lengthen them again.
    if (startArm < _timeHandle->getStartArmLength())
        _timeHandle->setStartArmLength(startArm);
    const double endArm =
        std::min<double>(_backwardHandleRatio * (getTimeSegmentSourceSpan() * diagonal), _backwardHandleLimit);
    if (endArm < _timeHandle->getEndArmLength())
        _timeHandle->setEndArmLength(endArm);

    // The previous note is called with false, so the walk ends after one neighbour.
    SXMelodyNote* const previous = alsoPrevious ? getPreviousNoteInSegment() : nullptr;
    if (previous)
        previous->limitHandleArms(false);
}
