/*
 * Moves notes in play time by shifting the start points of their time segments, and can take such
 * a move back. The start of a segment is the note's time anchor, while its end belongs to the
 * following note, or to the note's own time handle when none follows in the segment. A snapshot
 * has to be saved before the move, since restoring without one does nothing.
 */
#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"

#include <cmath>

// -- Taking a move back

void SXMelodyNote::saveMoveSnapshot() {
    getTimeSegment()->saveGeometry();
    _moveSnapshot = std::make_unique<MoveSnapshot>(MoveSnapshot{*this, getStartTime(), getEndTime()});
}

void SXMelodyNote::restoreMoveSnapshot() {
    if (!_moveSnapshot)
        return;
    getTimeSegment()->restoreGeometry();
    // Of the note's values, those that place it in the score and in time are put back; pitch edits
    // made since the snapshot stay.
    const SXMelodyNoteValues& saved = _moveSnapshot->values;
    _setStartInSourceWave(saved._startInSourceWave);
    _setEndInSourceWave(saved._endInSourceWave);
    _setCurrentScorePositionQuanta(saved._currentScorePositionQuanta);
    _setCurrentScoreQuantaSourceWaveAnchor(saved._currentScoreQuantaSourceWaveAnchor);
    _setCurrentQuantaPositionInBar(saved._currentQuantaPositionInBar);
    _setCurrentSignatureNum(saved._currentSignatureNum);
    _setCurrentSignatureDenom(saved._currentSignatureDenom);
    _setCurrentTempo(saved._currentTempo);
    _setQuantizeRatio(saved._quantizeRatio);
    _setOffsetSetByQuantizeMaster(saved._offsetSetByQuantizeMaster);
    _setUnquantizedDistToQuantizedPosInQuarters(saved._unquantizedDistToQuantizedPosInQuarters);
}

bool SXMelodyNote::hasPlayDurationChanged() {
    constexpr double tolerance = 1e-05;
    // Without a snapshot the saved duration counts as 0, so a note longer than the tolerance is
    // reported as changed.
    const double savedDuration = _moveSnapshot ? _moveSnapshot->endTime - _moveSnapshot->startTime : 0;
    return std::abs(getDuration() - savedDuration) > tolerance;
}

bool SXMelodyNote::checkMove(bool log) {
    if (_timeHandle->shortenArmsUntilIncreasing())
        return true;
    if (!log)
        return false;
    const char* const note = isNonTonal() ? "Silent note" : "Note";
    const int32_t index = getIndexInContext(false);
    if (_melody)
        ZKLog("%@: %s %d did not move properly!", _melody->getMelodyName() ? _melody->getMelodyName() : ""_zk, note,
              index);
    else
        ZKLog("%s %d did not move properly!", note, index);
    return false;
}

// -- The anchor and the end of the time segment, in play time

void SXMelodyNote::setTimeAnchorPlayTime(double time) { moveTimeAnchorToPlayTime(time); }

bool SXMelodyNote::moveTimeAnchorToPlayTime(double time) {
    return shiftTimeAnchorPlayTime(time - getTimeAnchorPlayTime());
}

bool SXMelodyNote::shiftTimeAnchorPlayTime(double delta) {
    return getTimeSegment()->moveHandle(ZTBezierSegment::StartPoint, delta, 0);
}

double SXMelodyNote::shiftTimeAnchorPlayTimeAsFarAsPossible(double delta) {
    if (shiftTimeAnchorPlayTime(delta))
        return delta;
    // When the whole shift is refused, the note goes as far as it can in twentieths of it. For a
    // delta of 2 each step is 0.1; if the fourth is refused, count is 3 and 0.3 is returned.
    constexpr int32_t stepCount = 20;
    constexpr double step = 0.05;
    for (int32_t count = 0; count < stepCount; ++count)
        if (!shiftTimeAnchorPlayTime(step * delta))
            return count * step * delta;
    return delta;
}

// The end of one time segment is the start of the next.

bool SXMelodyNote::moveTimeSegmentEndToPlayTime(double time) {
    // Moving the end therefore also changes where the next note starts and how long it lasts.
    SXMelodyNote* const next = getNextNoteInSegment();
    return next ? next->moveTimeAnchorToPlayTime(time) : _timeHandle->setEndX(time);
}

bool SXMelodyNote::shiftTimeSegmentEndPlayTime(double delta) {
    SXMelodyNote* const next = getNextNoteInSegment();
    return next ? next->shiftTimeAnchorPlayTime(delta) : _timeHandle->moveNextSegmentBy(delta);
}

bool SXMelodyNote::resetTimeToSource() {
    SXTimeTrack* const timeTrack = getTimeTrack();
    if (!timeTrack)
        return false;
    moveTimeAnchorToPlayTime(getTimeAnchorInSourceWave());
    if (!getNextNoteInSegment())
        _timeHandle->setEndX(getTimeSegmentEndSourceTime());
    setCurrentPlaceInBar(timeTrack);
    return true;
}

// -- Tempo

void SXMelodyNote::updateTempoCompensation() {
    constexpr double octavesPerCent = 0.000833333;
    // An octave has 1200 cents, so offset and correction that add up to 1200 give a ratio of 2.
    // The weight is an exponent: at 0 the compensation is 1 whatever the pitch, at 1 it applies in
    // full. Since the result depends on the pitch, it has to be worked out again after a pitch
    // edit.
    double pitchRatio = std::pow(2.0, (_pitchCorrection + _pitchOffset) * octavesPerCent);
    if (_melody)
        pitchRatio *= _melody->getEffectivePitchRatio();
    const double transientWeight = _waveSegment ? _waveSegment->getTransientWeight() : 1;
    _timeHandle->setTempoCompensationAndAdapt(std::pow(pitchRatio * _wantedTempoCompensation, transientWeight));
}
