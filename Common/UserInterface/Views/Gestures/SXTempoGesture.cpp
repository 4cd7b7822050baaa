/*
 * Moves a beat of the time track while the pointer is dragged, and lets the notes follow on
 * release. The constructor saves the time scale, so that finish can go back to it when the view
 * can't apply the changed bar positions. That failure is kept in a flag until tellFailure is
 * called.
 */
#include "Common/UserInterface/Views/Gestures/SXTempoGesture.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKDeviceSteps.h"

#include <cmath>

namespace {

/// Its notes would have to follow it, but the map before it can't.
bool startsBarPosition(SXTimeTrack* timeTrack, double beatTime) {
    constexpr int32_t grid = SXQuantaPerWholeNote / 32;
    const SXBarTimeDefinition* barPosition = timeTrack->getBarPositionForTime(beatTime);
    return barPosition->getQuantaForTime(beatTime, grid) == barPosition->getStartQuanta();
}

} // namespace

std::shared_ptr<SXNoteGesture> SXTempoGesture::createAtPoint(SXEditorView* view, ZKPoint point, SXNoteTool tool) {
    constexpr float reach = 4;
    SXArrangement* arrangement = view->getArrangement();
    if (!arrangement)
        return nullptr;
    SXTimeTrack* timeTrack = arrangement->getTimeTrack();
    const double beatTime = timeTrack->getNearestBeatTime(view->getTimeAtX(point.x));
    // With the beat at x = 100, a press at 103 grabs it and one at 104 does not.
    if (std::abs(view->getXForTime(beatTime) - point.x) >= reach ||
        (tool == SXEditScoreTimeTool && startsBarPosition(timeTrack, beatTime)))
        return nullptr;
    return std::make_shared<SXTempoGesture>(view);
}

SXTempoGesture::SXTempoGesture(SXEditorView* view) : SXNoteGesture(view), _arrangement(view->getArrangement()) {
    // Has to happen before the first drag: this is the state that takeChangeBack restores.
    _arrangement->saveTimeScale();
}

void SXTempoGesture::takeChangeBack(SXArrangement* arrangement) {
    arrangement->restoreTimeScale();
    ZKTakeOpenStepBack(arrangement->getUndoManager());
}

void SXTempoGesture::drag(const Movement& movement) {
    if (_beatHasStopped)
        return;
    const auto getTime = [this](ZKPoint point) { return static_cast<float>(_view->getTimeAtX(point.x)); };
    // Once the view reports that the beat could not go on, the rest of the drag is ignored, even
    // if the pointer comes back.
    _beatHasStopped = !_view->editTimeTrack(getTime(movement.previousPoint), getTime(movement.point),
                                            !_view->isAltKeyDown(movement.keyFlags));
    nameStep("Changing Tempo");
}

void SXTempoGesture::finish() {
    if (_view->applyChangedBarPositions())
        return;
    _notesCannotFollow = true;
    takeChangeBack(_arrangement);
    // The time scale has changed once more by being restored, so the view has to hear of it.
    _view->timeTrackDidChange();
}

void SXTempoGesture::tellFailure() {
    if (_notesCannotFollow)
        tellThatTimeCannotChange();
}
