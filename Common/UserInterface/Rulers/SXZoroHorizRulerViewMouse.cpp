// How the pointer works in the time ruler.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Rulers/SXZoroHorizRulerView.h"
#include "Common/UserInterface/Views/Melody/SXLocatorHold.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Graphics/ZKCursor.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Views/ZKClipView.h"

#include <algorithm>
#include <cmath>

namespace {

/// From the lower edge up: the band of the play range, and above it that of the map's anchor.
constexpr float playRangeBand = 12;
// With the usual thickness of 32, the anchor can be grabbed at a y from 10 up to 20, and the play
// range below that.
constexpr float anchorBand = 22;

/// In pixels: how near the pointer must come, and how far it goes before it drags.
constexpr float handleReach = 6;
constexpr float barLineReach = 4;
constexpr float dragThreshold = 4;
// How near the first bar must come to the start of the sound to be put exactly there.
constexpr float soundStartReach = 5;

/// Seconds that the button is held before the phrase plays.
constexpr double scrubDelay = 0.3;

} // namespace

void SXZoroHorizRulerView::handleEvent(ZKEvent* event) {
    // Taken here, before the inherited handling, so that a double click on a title isn't also
    // taken as one on the ruler, which would start playing or change the play range.
    const bool isDoubleClick = event->getType() == ZKEvent::MouseDown &&
                               event->getMouseButton() == ZKEvent::LeftButton && event->getClickCount() == 2;
    SXTimeMarker* marker =
        isDoubleClick ? getMarkerAtPoint(convertPointFromScreen(event->getMouseLocation())) : nullptr;
    if (marker)
        beginEditingMarkerTitle(marker);
    else
        Inherited::handleEvent(event);
}

void SXZoroHorizRulerView::mouseMovedAt(ZKPoint point, int32_t) {
    static const ZKRef<ZKCursor> rangeCursor =
        ZKCursor::cursorWithImage(ZKImage::imageWithLegacyResourceId(1131), {7, 9});
    // The same limit as in mouseDown, so the cursor tells which band a press would meet.
    setCursor(point.y > getRuleThickness() - playRangeBand ? rangeCursor.get()
                                                           : SXZoroView::getCursorForTool(SXSelectTool));
}

// -- Pressing

void SXZoroHorizRulerView::grab(Drag drag, double seconds) {
    _drag = drag;
    // Keeps what is grabbed from jumping to the pointer: a locator at 10.0 s that is pressed at
    // 10.1 s gets -0.1, and comes to 12.0 s when the pointer is at 12.1 s. _mouseDownTime has to
    // be set before.
    _dragOffset = seconds - _mouseDownTime;
}

// The locators' pictures lie outside the play range.
bool SXZoroHorizRulerView::hitTestHandles(ZKPoint point) {
    SXZoroView* view = getZoroView();
    SXArrangement* arrangement = getShownArrangement();
    constexpr float pictureMiddle = 4;
    const auto isNear = [&](double seconds, float offset) {
        return std::abs(point.x - (view->getXForTime(seconds) + offset)) < handleReach;
    };
    const float fromBottom = getRuleThickness() - point.y;
    const double anchor = arrangement->getTimeTrack()->getFirstBarPosition()->getExternalTime();
    // The end comes first, which decides where the two reaches overlap. For an empty range at
    // pixel 100 the end is near between 98 and 110 and the start between 90 and 102, so what they
    // share goes to the end, and the range can be opened to the right.
    if (fromBottom <= playRangeBand) {
        if (isNear(arrangement->getArrPlayRangeEndPos(), pictureMiddle))
            grab(Drag::PlayRangeEnd, arrangement->getArrPlayRangeEndPos());
        else if (isNear(arrangement->getArrPlayRangeStartPos(), -pictureMiddle))
            grab(Drag::PlayRangeStart, arrangement->getArrPlayRangeStartPos());
    } else if (fromBottom <= anchorBand && view->allowsBarOriginDragInRuler() && !view->isNoteAdaptionToTempoActive() &&
               isNear(anchor, -pictureMiddle)) {
        grab(Drag::Anchor, anchor);
    }
    // Tells the result by the member that grab sets, so the caller has to set it to None before.
    return _drag != Drag::None;
}

void SXZoroHorizRulerView::mouseDown(ZKPoint point, int32_t flags, int32_t clickCount) {
    // A timer from an earlier press must not start playing during this one.
    stopScrubTimer();
    _drag = Drag::None;
    _rangeDragStarted = false;
    if (!getShownArrangement())
        return;
    _mouseDownPoint = point;
    // This and the values around it are set before hitTestHandles, as grab works out its offset
    // from them.
    _mouseDownTime = getTimeForX(point.x);
    _anchorLastX = point.x;
    _anchorDragDelta = 0;
    // Handles go before the bands they lie in; otherwise a press on a locator would move the play
    // position.
    if (hitTestHandles(point)) {
        if (_drag == Drag::Anchor && clickCount == 2) {
            _drag = Drag::None;
            beginEditingAnchor();
        } else if (_drag == Drag::Anchor) {
            setAutoscrollingEnabled(false); // the first bar would go with the notes that pass below the pointer
        }
    } else if (point.y > getRuleThickness() - playRangeBand) {
        pressPlayRange(flags, clickCount);
    } else {
        pressBars(point, flags, clickCount);
    }
}

void SXZoroHorizRulerView::setAutoscrollingEnabled(bool isEnabled) {
    if (ZKClipView* clipView = getEnclosingClipView())
        clipView->setAutoscrollingEnabled(isEnabled);
}

void SXZoroHorizRulerView::pressPlayRange(int32_t flags, int32_t clickCount) {
    SXZoroView* view = getZoroView();
    SXArrangement* arrangement = getShownArrangement();
    if (clickCount > 1) {
        // The view changes the range in the arrangement, and that is then passed through
        // setPlayRange, which a subclass may override. No drag is set, so moving on after a double
        // click leaves the range alone.
        view->setLocatorsToEncloseSelection(view->isBeatSnapActiveForModifiers(flags));
        setPlayRange(arrangement->getArrPlayRangeStartPos(), arrangement->getArrPlayRangeEndPos());
    } else if (flags & ZKEvent::ShiftKey) {
        // The locator is set first and then read back, so that the offset is taken from where it
        // really lies.
        setPlayRangeStart(_mouseDownTime);
        grab(Drag::PlayRangeStart, arrangement->getArrPlayRangeStartPos());
    } else if (flags & ZKEvent::CommandKey) {
        setPlayRangeEnd(_mouseDownTime);
        grab(Drag::PlayRangeEnd, arrangement->getArrPlayRangeEndPos());
    } else {
        // A plain press only moves the play position. The range stays as it is until mouseDragged
        // has gone past the threshold.
        view->setCurrentPosition(_mouseDownTime);
        _drag = Drag::PlayRange;
    }
    setNeedsDisplay();
}

void SXZoroHorizRulerView::pressBars(ZKPoint point, int32_t flags, int32_t clickCount) {
    SXZoroView* view = getZoroView();
    // Alt grabs the nearest beat line to change the tempo. When none is within reach, the press
    // goes on as if without the key.
    if ((flags & ZKEvent::AltKey) && view->allowsBarOriginDragInRuler() && !view->isNoteAdaptionToTempoActive()) {
        const double beat = getShownArrangement()->getTimeTrack()->getNearestBeatTime(_mouseDownTime);
        if (std::abs(view->getXForTime(beat) - point.x) < barLineReach)
            return grab(Drag::BarLine, beat);
    }
    // When the map can't be edited no label is looked for, and a press on one acts like a press on
    // the bare ruler.
    const DefinitionHit label = view->editsTimeTrack() ? hitTestDefinitionLabels(point) : DefinitionHit();
    SXTransportServices* transport = SXTransportServices::get();
    // Asked before playing is stopped, as that may change the answer.
    const bool bringsTake = !label.definition && transport->awaitsTake();
    if (!label.definition && transport->isPlaying())
        transport->stopPlaying();
    if (bringsTake) // its analysis shows a panel, and takes the button's release
        return;
    // A single click on a label does nothing at all: playing goes on and the position stays, so
    // that the second click can open the field.
    if (clickCount > 1 && label.definition) {
        beginEditingDefinition(label);
    } else if (clickCount > 1) {
        transport->togglePlaying();
    } else if (!label.definition) {
        _drag = Drag::Scrub;
        _scrubStarted = false;
        // Playing starts after the delay or with the first drag, whichever comes first. The timer
        // gets a bare pointer to this ruler, so it has to be stopped before the ruler goes away.
        _scrubTimer = ZKTimer::scheduledTimerWithFunction(
            [](void* ruler) { static_cast<SXZoroHorizRulerView*>(ruler)->startScrubbing(); }, this, scrubDelay, false);
        view->setCurrentPosition(_mouseDownTime);
    }
}

// -- Playing while the button is held

void SXZoroHorizRulerView::stopScrubTimer() {
    // Empties the member first and keeps the timer alive until it is invalidated. Calling this
    // without a timer does nothing.
    if (const ZKRef<ZKTimer> timer = std::exchange(_scrubTimer, nullptr))
        timer->invalidate();
}

void SXZoroHorizRulerView::startScrubbing() {
    stopScrubTimer();
    SXZoroView* view = getZoroView();
    // The timer and mouseDragged both come here, and the flag lets only the first of them through
    // for each press.
    if (_drag != Drag::Scrub || _scrubStarted || !view)
        return;
    _scrubStarted = true;
    SXTransportServices* transport = SXTransportServices::get();
    if (transport->isPlaying()) {
        view->stopPlayPositionTimer();
        transport->stopPlaying();
    }
    // The target is set before the start, so that the sound begins at the pressed place; later
    // drags only move it.
    transport->setScrubTarget(view->getCurrentPosition());
    transport->startScrubbing();
}

// -- Dragging

void SXZoroHorizRulerView::mouseDragged(ZKPoint point, ZKPoint previousPoint, int32_t flags) {
    SXZoroView* view = getZoroView();
    if (!getShownArrangement())
        return;
    const double time = getTimeForX(point.x);
    switch (_drag) {
    case Drag::None: break;
    case Drag::Scrub:
        startScrubbing();
        SXTransportServices::get()->setScrubTarget(time);
        break;
    case Drag::PlayRangeStart: setPlayRangeStart(time + _dragOffset); break;
    case Drag::PlayRangeEnd: setPlayRangeEnd(time + _dragOffset); break;
    case Drag::PlayRange:
        // Once the threshold is passed this stays true, so the range still follows when the
        // pointer comes back close to the press.
        _rangeDragStarted = _rangeDragStarted || std::abs(point.x - _mouseDownPoint.x) > dragThreshold;
        // The pointer may go to either side: from a press at 8 s back to 5 s, the range is 5 to 8.
        if (_rangeDragStarted)
            setPlayRange(std::min(time, _mouseDownTime), std::max(time, _mouseDownTime));
        break;
    case Drag::Anchor:
        dragAnchor(point, flags);
        view->setUndoActionName(ZKLocalizedString("Moving First Bar", "Melody"), false);
        break;
    case Drag::BarLine:
        // Goes from the last pointer position to this one, so the tempo changes a little with each
        // event. Alt was held to grab the line, so the last argument is true only after the key
        // has been let go.
        view->editTimeTrack(static_cast<float>(getTimeForX(previousPoint.x)), static_cast<float>(time),
                            !(flags & ZKEvent::AltKey));
        view->setUndoActionName(ZKLocalizedString("Changing Tempo", "Melody"), false);
        break;
    }
}

void SXZoroHorizRulerView::dragAnchor(ZKPoint point, int32_t flags) {
    SXZoroView* view = getZoroView();
    const ZKRef<SXArrangement> arrangement = getShownArrangement();
    SXTimeTrack* timeTrack = arrangement->getTimeTrack();
    // With a grid the map moves in steps; without one it follows the pointer directly.
    if (view->isBeatSnapActiveForModifiers(flags) && view->getQuantizeQuanta() != SXArrangement::SXDoNotSnap)
        return dragAnchorByGrid(point);
    const bool snaps = !(flags & ZKEvent::AltKey);
    const double anchor = timeTrack->getFirstBarPosition()->getExternalTime();
    // From the line itself: beside it, the pointer may be nearer to another beat.
    view->editTimeTrack(static_cast<float>(anchor), static_cast<float>(getTimeForX(point.x) + _dragOffset), snaps);
    // Measured after the edit, as that may have put the bar elsewhere than at the pointer. At 100
    // pixels per second, a first bar less than 0.05 s from the start of the sound is moved onto
    // it, unless Alt is held.
    const double distance = timeTrack->getFirstBarPosition()->getExternalTime() - arrangement->getSoundStartTime();
    if (snaps && std::abs(distance) * view->getPixelsPerSecond() < soundStartReach)
        timeTrack->setStartTime(arrangement->getSoundStartTime());
}

// The picture follows the pointer, and the map when a step of the grid is reached.
void SXZoroHorizRulerView::dragAnchorByGrid(ZKPoint point) {
    constexpr float earliness = 3;
    SXZoroView* view = getZoroView();
    SXTimeTrack* timeTrack = getShownArrangement()->getTimeTrack();
    const float pixelsPerSecond = view->getPixelsPerSecond();
    const SXBarTimeDefinition* first = timeTrack->getFirstBarPosition();
    const double anchor = first->getExternalTime();
    const int32_t quantizeQuanta = view->getQuantizeQuanta();
    // A grid without a positive length gives no step of its own, so the map then moves by whole
    // bars.
    const int32_t gridQuanta = quantizeQuanta > 0 ? quantizeQuanta : timeTrack->getQuantaPerBarAtTime(anchor);
    _anchorDragDelta = point.x - _anchorLastX;
    // All of the map moves by beats of its first tempo, however far that is.
    const auto getShift = [&](int32_t quanta) {
        return static_cast<float>(quanta * first->getSecondsPerQuantum()) * pixelsPerSecond;
    };
    int32_t quanta = first->getQuantaForTime(anchor + _anchorDragDelta / pixelsPerSecond, gridQuanta);
    // To the right a step counts a little early: one of 20 pixels is reached when the pointer has
    // gone more than 17. At 35 pixels, two steps would need more than 37, so one of them is taken
    // back and the map moves by 20.
    const bool isReached = std::abs(getShift(quanta) - earliness) < std::abs(_anchorDragDelta);
    if (!isReached && quanta != 0) // then the one before it is, as the pointer may have come far at once
        quanta -= quanta > 0 ? gridQuanta : -gridQuanta;
    if (std::abs(quanta) >= gridQuanta) {
        // Worked out before shiftMap, which changes the map that these values are read from.
        const float shift = getShift(quanta);
        shiftMap(quanta);
        // Moves on by the step and not to the pointer, so the rest is kept: of 35 pixels, 15
        // remain as the delta, and the picture stays under the pointer.
        _anchorLastX += shift;
        _anchorDragDelta -= shift;
    }
    setNeedsDisplay();
}

void SXZoroHorizRulerView::shiftMap(int32_t quanta) {
    // Lives until the end of the method, and so spans both the adding and the applying of the
    // change.
    const SXLocatorHold hold(getShownArrangement());
    getZoroView()->addChangedBarPositions(quanta);
    getZoroView()->applyChangedBarPositions();
}

// -- Letting go

void SXZoroHorizRulerView::stopScrubbing() {
    stopScrubTimer();
    // The transport is told only if playing had really started, and only once, as both the release
    // and the loss of the pointer come here.
    if (std::exchange(_scrubStarted, false))
        SXTransportServices::get()->stopScrubbing();
}

void SXZoroHorizRulerView::mouseUp(ZKPoint point, int32_t flags) {
    stopScrubTimer();
    // The state of the drag is reset before the arrangement is looked at, so that none is left
    // over when there is no phrase any more.
    const Drag drag = std::exchange(_drag, Drag::None);
    _anchorDragDelta = 0;
    setAutoscrollingEnabled(true);
    SXZoroView* view = getZoroView();
    SXArrangement* arrangement = getShownArrangement();
    if (!arrangement)
        return;
    stopScrubbing();
    // A click that hardly moved leaves the range where it is, even off the grid.
    if (std::abs(point.x - _mouseDownPoint.x) > 1 && snapsPlayRangeAtRelease() &&
        view->isBeatSnapActiveForModifiers(flags))
        snapPlayRange(drag);
    if (drag == Drag::Anchor || drag == Drag::BarLine) {
        // The changes of the drag are applied first, so that the frame is then fitted to the map
        // as it has become.
        view->applyChangedBarPositions();
        view->updateFrameToContent();
        setNeedsDisplay();
    }
}

void SXZoroHorizRulerView::snapPlayRange(Drag drag) {
    SXArrangement* arrangement = getShownArrangement();
    const int32_t snap = getZoroView()->getQuantizeQuanta();
    // A new range is snapped only if it was really drawn: a move of 3 pixels gets past the test in
    // mouseUp but not past the drag threshold, and the old range has to stay untouched.
    if (drag == Drag::PlayRangeStart)
        arrangement->snapPlayRangeStart(snap);
    else if (drag == Drag::PlayRangeEnd)
        arrangement->snapPlayRangeEnd(snap);
    else if (drag == Drag::PlayRange && _rangeDragStarted)
        arrangement->snapPlayRange(snap);
}
