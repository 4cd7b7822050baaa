/*
 * Keeps the song position, the loop state, the play range and the sound range of an arrangement.
 * The play range is held twice, in seconds and in quanta: setters and snaps end in
 * changePlayRange, which derives the quanta from the seconds through the time track. When the
 * tempo map changes, postTimeScaleChange decides which of the two stays and finds the other anew.
 * The sound range is in seconds, can be undone, and grows with the notes unless it is locked.
 */
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXBarSteps.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Model/ZKUndoManager.h"
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"

#include <algorithm>
#include <cmath>
#include <optional>

// What is played, what is repeated, and which part of the phrase holds sound.

namespace {

/// In seconds. A shorter range counts as empty, and is opened so far before its ends are snapped.
constexpr double emptyRange = 1e-5;
constexpr double openedRange = 0.0001;

/// Snapped ends that lie nearer to each other stand at the same place.
constexpr double shortestSnappedRange = 0.001;

/// A place in the song. Those beyond a day have no number in musical time.
double limitTime(double time) {
    constexpr double day = 24 * 60 * 60;
    return std::clamp(time, -day, day);
}

} // namespace

// -- Position and loop

void SXArrangement::_setArrCurrentPos(double time) {
    if (!std::isfinite(time))
        return;
    _arrCurrentPos = limitTime(time);
    didChangeWithKind(currentPositionDidChangeKind());
}

void SXArrangement::_setArrLoopMode(bool loops) {
    _arrLoopMode = loops;
    didChangeWithKind(loopStateDidChangeKind());
}

void SXArrangement::setLoopMode(bool loops) {
    _setArrLoopMode(loops);
    post("ArrangementLoopStateDidChangeNotification");
}

// -- Play range

void SXArrangement::_setArrPlayRangeStartPos(double time) {
    _arrPlayRangeStartPos = time;
    didChangeWithKind(playRangeDidChangeKind());
}

void SXArrangement::_setArrPlayRangeEndPos(double time) {
    _arrPlayRangeEndPos = time;
    didChangeWithKind(playRangeDidChangeKind());
}

void SXArrangement::_setArrPlayRangeStartQuanta(int32_t quanta) {
    _arrPlayRangeStartQuanta = quanta;
    didChangeWithKind(playRangeDidChangeKind());
}

void SXArrangement::_setArrPlayRangeEndQuanta(int32_t quanta) {
    _arrPlayRangeEndQuanta = quanta;
    didChangeWithKind(playRangeDidChangeKind());
}

void SXArrangement::changePlayRange(double startTime, double endTime) {
    if (!std::isfinite(startTime) || !std::isfinite(endTime))
        return;
    startTime = limitTime(startTime);
    endTime = limitTime(endTime);
    // Setting the same range again keeps the flag; a real move of either end drops it.
    if (startTime != _arrPlayRangeStartPos || endTime != _arrPlayRangeEndPos)
        _playRangeIsAroundSound = false;
    _arrPlayRangeStartPos = startTime;
    _arrPlayRangeEndPos = endTime;
    _arrPlayRangeStartQuanta = _timeTrack->getQuantaForTime(startTime);
    _arrPlayRangeEndQuanta = _timeTrack->getQuantaForTime(endTime);
    didChangeWithKind(playRangeDidChangeKind());
}

// An end that is passed comes along.

void SXArrangement::setPlayRangeStartTime(double time) {
    // With a range from 2 to 5, a start of 7 gives 7 to 7. With a reversed range from 5 to 2, a
    // start of 3 passes the end, and the old start becomes the end: 3 to 5.
    const double endTime = time > _arrPlayRangeEndPos ? std::max(time, _arrPlayRangeStartPos) : _arrPlayRangeEndPos;
    setPlayRangeUnsnapped(time, endTime, true);
}

void SXArrangement::setPlayRangeEndTime(double time) {
    const double startTime = time < _arrPlayRangeStartPos ? std::min(time, _arrPlayRangeEndPos) : _arrPlayRangeStartPos;
    setPlayRangeUnsnapped(startTime, time, true);
}

void SXArrangement::setPlayRangeUnsnapped(double startTime, double endTime, bool notifies) {
    changePlayRange(startTime, endTime);
    if (notifies)
        post("ArrangementPlayRangeDidChangeNotification");
}

void SXArrangement::setPlayRange(int32_t snap, double startTime, double endTime, bool notifies) {
    double start = snapTime(startTime, snap);
    double end = snapTime(endTime, snap);
    // With a grid of one second, 4.1 and 4.3 both snap to 4. The end has moved by 0.3 and the
    // start by 0.1, so the end goes on to 5. On a tie the start goes back. Reversed ends have a
    // negative length and land here, too.
    if (snap != SXDoNotSnap && end - start < shortestSnappedRange) {
        // The end that has moved further goes on by one step.
        const auto goOn = [&](double time, int32_t direction) {
            const int32_t quanta = _timeTrack->getQuantaForTime(time);
            const int32_t step = snap == SXSnapToBars ? SXGetBarStep(_timeTrack, quanta, direction) : direction * snap;
            return _timeTrack->getTimeForQuanta(quanta + step);
        };
        if (std::abs(end - endTime) <= std::abs(start - startTime))
            start = goOn(start, -1);
        else
            end = goOn(end, 1);
    }
    setPlayRangeUnsnapped(start, end, notifies);
}

double SXArrangement::snapTime(double time, int32_t snap) const {
    if (snap == SXSnapToBars)
        return _timeTrack->getNearestBarTime(time);
    // The call writes the time of the grid point back into time. A snap value that is neither bars
    // nor positive leaves the time as it is.
    if (snap > 0)
        _timeTrack->getQuantaForTime(time, snap, &time);
    return time;
}

// An empty range is opened, so that its ends do not meet at one line.

void SXArrangement::snapPlayRangeStart(int32_t snap) {
    // std::minmax returns references, so start and end stand for the members themselves and change
    // with the range. Values must be worked out from them before the range is set, as the
    // arguments here are.
    const auto [start, end] = std::minmax(_arrPlayRangeStartPos, _arrPlayRangeEndPos);
    if (snap == SXDoNotSnap)
        return;
    // The step in setPlayRange opens the grid cell around the place. On a grid of one second, 4.1
    // gets an end of 4.1001, which moves further and goes on: 4 to 5. From 4.9 it is the start
    // that moves further and goes back, which gives 4 to 5 again.
    if (end - start < emptyRange)
        setPlayRange(snap, start, start + openedRange, true);
    else
        setPlayRangeUnsnapped(snapTime(start, snap), std::max(end, snapTime(start, snap)), true);
}

void SXArrangement::snapPlayRangeEnd(int32_t snap) {
    const auto [start, end] = std::minmax(_arrPlayRangeStartPos, _arrPlayRangeEndPos);
    if (snap == SXDoNotSnap)
        return;
    if (end - start < emptyRange)
        setPlayRange(snap, end - openedRange, end, true);
    else
        setPlayRangeUnsnapped(std::min(start, snapTime(end, snap)), snapTime(end, snap), true);
}

void SXArrangement::snapPlayRange(int32_t snap) {
    // Empty and reversed ranges stay as they are.
    if (snap != SXDoNotSnap && _arrPlayRangeEndPos - _arrPlayRangeStartPos >= emptyRange)
        setPlayRangeUnsnapped(snapTime(_arrPlayRangeStartPos, snap), snapTime(_arrPlayRangeEndPos, snap), true);
}

void SXArrangement::shiftPlayRange(int32_t direction) {
    // Measured in quanta, so the new range is as long in beats even where the tempo differs. From
    // 1536 to 3072, forward gives 3072 to 4608 and back gives 0 to 1536.
    const int32_t length = _arrPlayRangeEndQuanta - _arrPlayRangeStartQuanta;
    if (direction > 0)
        setPlayRangeUnsnapped(_arrPlayRangeEndPos, _timeTrack->getTimeForQuanta(_arrPlayRangeEndQuanta + length), true);
    else
        setPlayRangeUnsnapped(_timeTrack->getTimeForQuanta(_arrPlayRangeStartQuanta - length), _arrPlayRangeStartPos,
                              true);
}

void SXArrangement::setPlayRangeToNotes() {
    setPlayRangeUnsnapped(getFirstNoteStartTime(), getLastNoteEndTime(), true);
}

double SXArrangement::getFirstNoteStartTime() const {
    std::optional<double> first;
    for (SXMelody* melody : ZKEach<SXMelody>(getMelodiesWithNotes()))
        first = std::min(first.value_or(HUGE_VAL), melody->getFirstNoteStartTime());
    // Without notes the span runs from 0 here to 1 in getLastNoteEndTime, so it is not empty.
    return first.value_or(0);
}

double SXArrangement::getLastNoteEndTime() const {
    std::optional<double> last;
    for (SXMelody* melody : ZKEach<SXMelody>(getMelodiesWithNotes()))
        last = std::max(last.value_or(-HUGE_VAL), melody->getLastNoteEndTime());
    return last.value_or(1);
}

void SXArrangement::postTimeScaleChange(int32_t kind) {
    // _playRangeKeptBars is set when _keepPlayRange is undone and wins over the present setting,
    // so that undo treats the range as the change did.
    const bool keepsBars = _playRangeKeptBars.value_or(_playRangeIsMusical);
    if (!_isUndoing && _undoManager && _undoManager->hasUncommittedChanges())
        _keepPlayRange(keepsBars);
    const bool isAroundSound = _playRangeIsAroundSound; // and still is, whatever its bars are now
    // If the tempo doubles from the song's start on, a range from 4 to 8 s goes to 2 to 4 s with
    // its bars, or else keeps its seconds and covers twice as many bars.
    if (keepsBars)
        setPlayRangeUnsnapped(_timeTrack->getTimeForQuanta(_arrPlayRangeStartQuanta),
                              _timeTrack->getTimeForQuanta(_arrPlayRangeEndQuanta), false);
    else
        setPlayRangeUnsnapped(_arrPlayRangeStartPos, _arrPlayRangeEndPos, false); // which finds its new bars
    _playRangeIsAroundSound = isAroundSound;
    post(kind == 1 ? "ArrangementTimeScaleDidTempChangeNotification" : "ArrangementTimeScaleDidChangeNotification");
}

// -- Sound range

template <auto Setter>
void SXArrangement::changeSoundRange(double& member, double time) {
    // The old value is registered before it is overwritten, and with the same setter, so that
    // undoing comes through here and registers the way back.
    registerUndo<Setter>(member);
    member = time;
    post("ArrangementTimeRangeDidChangeNotification");
}

void SXArrangement::_setSoundStartTime(double time) {
    changeSoundRange<&SXArrangement::_setSoundStartTime>(_soundStartTime, time);
}

void SXArrangement::_setSoundEndTime(double time) {
    changeSoundRange<&SXArrangement::_setSoundEndTime>(_soundEndTime, time);
}

// It follows the notes, and so it is taken back with them in any case.
void SXArrangement::setSoundRange(double startTime, double endTime) {
    if (startTime == _soundStartTime && endTime == _soundEndTime)
        return;
    // Set when registration is switched off; it is then switched on for this change, and the scope
    // exit switches it off again. Registration that was on is left alone.
    ZKUndoManager* undoManager =
        _undoManager && _undoManager->isUndoRegistrationDisabled() ? _undoManager.get() : nullptr;
    if (undoManager)
        undoManager->enableUndoRegistration();
    const ZKScopeExit endOfChange([&] {
        if (undoManager)
            undoManager->disableUndoRegistration();
    });
    _setSoundStartTime(startTime);
    _setSoundEndTime(std::max(startTime, endTime));
}

void SXArrangement::setSoundStartTime(double time) {
    // The other end moves first, so a range that is in order stays in order at each notification.
    if (time > _soundEndTime)
        _setSoundEndTime(time);
    _setSoundStartTime(time);
}

void SXArrangement::setSoundEndTime(double time) {
    if (time < _soundStartTime)
        _setSoundStartTime(time);
    _setSoundEndTime(time);
}

void SXArrangement::snapSoundStart(int32_t snap) {
    if (snap == SXDoNotSnap)
        return;
    if (_soundEndTime - _soundStartTime < emptyRange)
        setSoundEndTime(snapTime(_soundStartTime + openedRange, snap));
    setSoundStartTime(snapTime(_soundStartTime, snap));
}

void SXArrangement::snapSoundEnd(int32_t snap) {
    if (snap == SXDoNotSnap)
        return;
    if (_soundEndTime - _soundStartTime < emptyRange)
        setSoundStartTime(snapTime(_soundEndTime - openedRange, snap));
    setSoundEndTime(snapTime(_soundEndTime, snap));
}

void SXArrangement::growSoundRangeToNotes() {
    // Takes the wider of both spans, so the range grows and does not shrink. Without notes, 0 and
    // 1 take part as the notes' span.
    const double startTime = std::min(getFirstNoteStartTime(), _soundStartTime);
    const double endTime = std::max(getLastNoteEndTime(), _soundEndTime);
    if (startTime == _soundStartTime && endTime == _soundEndTime)
        return;
    setSoundRange(startTime, endTime);
    post("SXArrangementSoundRangeWasUpdatedNotification");
}

void SXArrangement::checkSoundRange() {
    // The tolerance lets tiny differences pass. Beyond it a locked range stays and is just
    // reported, while an unlocked one grows.
    if (getFirstNoteStartTime() >= _soundStartTime - emptyRange && getLastNoteEndTime() <= _soundEndTime + emptyRange)
        return;
    if (_soundRangeLocked)
        post("SXArrangementSoundRangeLockAppliedNotification");
    else
        growSoundRangeToNotes();
}
