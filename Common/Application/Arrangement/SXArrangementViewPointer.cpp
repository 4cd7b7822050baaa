// Selecting notes, and dragging them to the next track or their whole melody in time.

#include "Common/Application/Arrangement/SXArrangementMelodyRep.h"
#include "Common/Application/Arrangement/SXArrangementNoteRep.h"
#include "Common/Application/Arrangement/SXArrangementView.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXBarSteps.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Gestures/SXTempoGesture.h"
#include "Common/UserInterface/Views/Melody/SXLocatorHold.h"
#include "Common/UserInterface/Views/SXNoteTools.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Views/ZKClipView.h"

#include <cmath>

namespace {

ZKString* getText(const char* key) { return ZKLocalizedString(key, "ArrangementWindow"); }

/// Alt and Shift together leave the notes where they are, and take copies along.
bool copiesNotes(int32_t flags) { return (flags & ZKEvent::ShiftKey) && (flags & ZKEvent::AltKey); }

} // namespace

SXNoteTool SXArrangementView::getContextTool(SXNoteTool tool, ZTDisplayRep* hit, ZKPoint point, int32_t keyFlags) {
    // Above empty space there is no note start to find, so the inherited choice stands.
    if (!hit)
        return Inherited::getContextTool(tool, hit, point, keyFlags);
    constexpr float widestStart = 20;
    const ZKRect bounds = hit->getBounds();
    // The start zone is a quarter of the note's width, but at most 20 pixels, so that short notes
    // can still be grabbed elsewhere. A note 40 pixels wide has a zone of 10, one of 200 pixels
    // has 20 and not 50.
    const bool isAtStart = point.x - bounds.x < std::min(widestStart, bounds.width / 4);
    return tool == SXSelectTool && isAtStart ? SXEditTimeTool : tool;
}

// -- The button is pressed

void SXArrangementView::mouseDown(ZKPoint point, int32_t flags, int32_t clickCount) {
    // What an earlier press left behind is cleared before any return below, so that mouseDragged
    // and mouseUp don't go on with an old gesture.
    _mouseDownLocation = point;
    _mouseRepresentation = nullptr;
    _selectionAtMouseDown = nullptr;
    _timeDragRemainder = 0;
    _gesture = Gesture::None;
    // With the command key the press only scrolls or zooms. It returns before a note is looked
    // for, with no gesture set and the selection untouched; mouseDragged does the rest.
    if (isCommandKeyDown(flags))
        return setCursor(getCursorForTool(isAltKeyDown(flags) ? SXZoomTool : SXScrollTool));

    suspendFollowing(true);
    SXTransportServices::get()->updateAutoscrollingMenuItem();
    _mouseRepresentation = findSelectableRepAtPoint(point);
    // The pressed note's track becomes current before pressNote runs, because that selects and
    // deselects in the current representation.
    const bool hasNewTrack = _mouseRepresentation && setCurrentRepresentation(_mouseRepresentation->getParentRep());
    _activeTool = getContextTool(_tool, _mouseRepresentation, point, flags);
    // While the notes adapt to the tempo, the tool that defines the score time acts as the one
    // that edits it. This also decides in toggleTempoChange whether notes keep their times.
    if (_editsTimeTrack && _activeTool == SXDefineScoreTimeTool && isNoteAdaptionToTempoActive())
        _activeTool = SXEditScoreTimeTool;
    setCursor(getCursorForTool(_activeTool));
    if (hasNewTrack)
        redrawVerticalRuler();

    // The second click on a note opens its melody. It leaves early, so it starts no drag.
    if (clickCount > 1 && _mouseRepresentation)
        return openMelodyInEditor(getCurrentMelody(), ZKCast<SXMelodyNote>(_mouseRepresentation->getDisplayedItem()));
    // With a tempo tool, a double click where no note lies sets or removes a tempo change there.
    // Alt turns off shifting what follows.
    if (clickCount > 1 && SXNoteTools::has(_activeTool, SXNoteTools::ChangesTempo))
        return toggleTempoChange(getTimeAtX(point.x), !isAltKeyDown(flags));
    // A second click on empty space does neither, so it doesn't clear the selection or start a
    // frame again.
    if (_mouseRepresentation)
        pressNote(flags);
    else if (clickCount == 1)
        pressEmptySpace(flags);
    selectionDidChange(hasNewTrack);
}

/// A selected note takes the others along.
void SXArrangementView::pressNote(int32_t flags) {
    // Taking a note out of the selection also forgets it as the pressed one and leaves the gesture
    // at None, so the same press can't drag the remaining notes.
    if (extendsSelection(flags) && _mouseRepresentation->isSelected()) {
        _currentRepresentation->deselectSubRepresentation(_mouseRepresentation);
        _mouseRepresentation = nullptr;
        return;
    }
    // A note that is already selected leaves the selection alone; otherwise pressing one of
    // several notes to drag them would drop the others.
    if (!_mouseRepresentation->isSelected()) {
        if (!extendsSelection(flags))
            _currentRepresentation->deselectAllSubRepresentations();
        _currentRepresentation->selectSubRepresentation(_mouseRepresentation);
    }
    if (shouldSelectNoteGroups())
        selectOnlyNotes(getCurrentMelody()->getNotesWithTheirGroups(getSelectedNotes()));
    if (_activeTool == SXSelectTool)
        _gesture = Gesture::MoveNotes;
    if (_activeTool != SXEditTimeTool)
        return;
    _gesture = Gesture::MoveMelody;
    // Zero means free movement in seconds. Other values are steps along the grid, and negative
    // ones mean whole bars, as takeDraggedQuanta reads them.
    _dragQuanta = isBeatSnapActiveForModifiers(flags) ? getQuantizeQuanta() : 0;
}

void SXArrangementView::pressEmptySpace(int32_t flags) {
    // Without a current track there is nothing to select in, and the gesture stays None.
    if (!_currentRepresentation)
        return;
    if (extendsSelection(flags)) {
        // The selection from before the drag is kept, because mouseDragged selects anew with every
        // move and needs it to add the framed notes to. Otherwise the list stays null.
        _selectionAtMouseDown = ZKNew<ZKList>();
        for (ZTDisplayRep* selected : _currentRepresentation->getSelectedSubRepresentations())
            _selectionAtMouseDown->addObject(selected);
    } else {
        _currentRepresentation->deselectAllSubRepresentations();
    }
    if (!SXNoteTools::has(_activeTool, SXNoteTools::ChangesTempo)) {
        // The frame is for tools that don't change the tempo. With a tempo tool the press starts a
        // drag only near a movable beat; elsewhere the gesture stays None.
        _gesture = Gesture::SelectNotes;
    } else if (canDragBeatAt(_mouseDownLocation.x)) {
        _gesture = Gesture::ChangeTempo;
        // Saved before the first move changes the time track, so that it is the state from before
        // the drag.
        _arrangement->saveTimeScale();
    }
}

// -- The tempo map

/// Notes can follow a beat, but not the one at which bars of another tempo or signature begin.
bool SXArrangementView::canDragBeatAt(float x) {
    constexpr float reach = 4;
    constexpr int32_t grid = SXQuantaPerWholeNote / 32;
    const SXTimeTrack* timeTrack = _arrangement->getTimeTrack();
    const double beatTime = timeTrack->getNearestBeatTime(getTimeAtX(x));
    const SXBarTimeDefinition* barPosition = timeTrack->getBarPositionForTime(beatTime);
    // The beat is a start if, rounded to the grid of 32nd notes, it falls on the first position of
    // its own tempo section.
    const bool isStart = barPosition->getQuantaForTime(beatTime, grid) == barPosition->getStartQuanta();
    // The pointer must be less than 4 pixels from the beat. At 100 pixels per second that is less
    // than 0.04 seconds, so zooming in makes the reach shorter in time.
    return std::abs(getXForTime(beatTime) - x) < reach && !(isStart && _activeTool == SXEditScoreTimeTool);
}

void SXArrangementView::toggleTempoChange(double time, bool shiftsFollowing) {
    const ZKRef<SXArrangement> arrangement = _arrangement;
    // Must precede the toggle, or the saved state would already contain the change.
    arrangement->saveTimeScale();
    const ZKRef<ZKList> changed = arrangement->getTimeTrack()->toggleBarPositionAtTime(shiftsFollowing, time);
    setUndoActionName(getText("Setting Tempo Change"), false);
    // Two ways to treat the notes: with this tool they keep their times and are fitted to the new
    // bars, with others they follow the change in time. Only the second way can fail.
    const bool notesStay = _activeTool == SXDefineScoreTimeTool;
    // Lives until the function returns, so it spans the retiming, a possible taking back and the
    // updates of the view.
    const SXLocatorHold hold(arrangement, notesStay, true);
    bool canFollow = true;
    if (changed->getCount() > 0 && notesStay)
        retimeNotesForTimeChanges(changed);
    else if (changed->getCount() > 0)
        canFollow = applyTimeChangesToNotes(changed);
    // Taken back before the view hears of the time track, so that it is updated to the state that
    // remains.
    if (!canFollow)
        SXTempoGesture::takeChangeBack(arrangement);
    timeTrackDidChange();
    closeUndoStep();
    timeScaleDidChange(true);
    // The message comes last, when the undo step is closed and the view is up to date again.
    if (!canFollow)
        tellThatTimeCannotChange();
}

void SXArrangementView::tellThatTimeCannotChange() {
    // Tracking ends before the message appears, so that no drag is still running behind it.
    abortMouseTracking();
    Inherited::tellThatTimeCannotChange("ArrangementWindow");
}

// -- The pointer moves

void SXArrangementView::mouseDragged(ZKPoint point, ZKPoint previousPoint, int32_t flags) {
    // Measured from the press, for the selection frame and for moving notes between tracks. The
    // other gestures use the distance from the previous point.
    const ZKPoint distance{point.x - _mouseDownLocation.x, point.y - _mouseDownLocation.y};
    // The command key can be pressed in the middle of a drag. Scrolling leaves the gesture as it
    // is, so it goes on once the key is up; zooming ends it.
    if (isCommandKeyDown(flags)) {
        setCursor(getCursorForTool(isAltKeyDown(flags) ? SXZoomTool : SXScrollTool));
        // Autoscrolling would move the content as well as the hand does. mouseUp turns it on
        // again.
        if (ZKClipView* clipView = getEnclosingClipView())
            clipView->setAutoscrollingEnabled(false);
        return isAltKeyDown(flags) ? zoomByDrag(point, previousPoint)
                                   : scrollByDrag({point.x - previousPoint.x, point.y - previousPoint.y});
    }
    switch (_gesture) {
    case Gesture::None: return;
    case Gesture::SelectNotes: {
        const ZKRect rect = ZKMakeRect(_mouseDownLocation.x, _mouseDownLocation.y, distance.x, distance.y);
        // Passing the earlier selection each time lets notes that the shrinking frame leaves again
        // fall back to their former state.
        _currentRepresentation->selectSubRepresentationsInRect(_selectableRepresentationTypes, rect,
                                                               _selectionAtMouseDown);
        setSelectionFrame(rect);
        break;
    }
    case Gesture::ChangeTempo: dragBeat(point, previousPoint, flags); break;
    case Gesture::MoveNotes: dragNotes(distance.y, flags); break;
    case Gesture::MoveMelody: dragMelody(point.x - previousPoint.x); break;
    }
    selectionDidChange(false);
}

void SXArrangementView::scrollByDrag(ZKPoint distance) {
    const ZKRect visibleRect = getVisibleRect();
    // Subtracting makes the content go with the pointer: with the left edge at 300, a drag of 20
    // pixels to the right scrolls to 280.
    if (ZKClipView* clipView = getEnclosingClipView())
        clipView->scrollToPointAndUpdateScrollers(
            {std::trunc(visibleRect.x - distance.x), std::trunc(visibleRect.y - distance.y)});
}

/// Sideways it zooms the time, which stays below the pointer; up and down it changes the height of the pressed track.
void SXArrangementView::zoomByDrag(ZKPoint point, ZKPoint previousPoint) {
    constexpr float factorPerPixel = 1.005F;
    const ZKPoint distance{point.x - previousPoint.x, point.y - previousPoint.y};
    // After a zoom the distances from the press no longer fit the new scale, so the gesture ends
    // for good, even if the command key is let go.
    _gesture = Gesture::None;
    setSelectionFrame({});
    // The greater distance decides between the two, so one move never does both. If they are
    // equal, the track height changes.
    if (std::abs(distance.x) > std::abs(distance.y)) {
        // The time is read in the old scale and its place computed in the new one. Thus what lay
        // below the previous point ends up below the present one.
        const double time = getTimeAtX(previousPoint.x);
        const float pointerX = point.x - getVisibleRect().x;
        // Each pixel multiplies the scale by 1.005: 100 pixels to the right give about 1.65 times
        // as many pixels per second, 100 to the left about 0.61 times.
        zoomBy(std::pow(factorPerPixel, distance.x), 1, ZoomsHorizontally);
        scrollToNewContent({std::trunc(getXForTime(time) - pointerX), getVisibleRect().y});
    } else if (SXArrangementMelodyRep* track = getTrackRepresentationAt(_mouseDownLocation.y)) {
        resizeTrack(track, distance.y);
        redrawVerticalRuler();
    }
}

void SXArrangementView::dragBeat(ZKPoint point, ZKPoint previousPoint, int32_t flags) {
    // When the beat can't be moved, the gesture ends, and later moves of this drag change nothing
    // more.
    if (!editTimeTrack(static_cast<float>(getTimeAtX(previousPoint.x)), static_cast<float>(getTimeAtX(point.x)),
                       !isAltKeyDown(flags)))
        _gesture = Gesture::None;
    setUndoActionName(getText("Changing Tempo"), false);
}

/// Once they have gone half of a track's height; they keep their times. Others follow with the next drag.
void SXArrangementView::dragNotes(float distance, int32_t flags) {
    // As with cutting and copying, notes stay in their track until the melody is detected
    // completely, here without a message.
    if (!getCurrentMelody()->areAllSourceWavesDetected())
        return;
    // Up to this distance only an outline moves. With tracks 80 pixels high, 40 pixels still show
    // the outline and 41 move the notes.
    if (std::abs(distance) <= getUsualHeight() / 2)
        return showDragOutline(0, distance);
    setDragOutlineRect({});
    // Ends the gesture before the notes move, so that one drag takes them one track at most.
    _gesture = Gesture::None;
    const bool copies = copiesNotes(flags);
    // Downwards is the next track, upwards the previous one. Moving is a copy that cuts.
    copySelectionToParallelTrack(!copies, distance > 0 ? 1 : -1, false, false);
    setUndoActionName(ZKLocalizedString(copies ? "Copying Notes" : "Moving Notes", "Melody"), false);
}

/// The step of undo stays open: the pointer may first go up or down, which changes nothing.
void SXArrangementView::dragMelody(float distance) {
    const double seconds = distance / _pixelsPerSecond;
    // Without a grid each move is applied at once, so no remainder is kept and no outline is
    // needed.
    if (_dragQuanta == 0) {
        const Edit edit(this);
        getCurrentMelody()->moveInTime(seconds, SXMelody::limitScoreGrid(getEffectiveQuantizeQuanta()));
        return setUndoActionName(getText("Moving Melody"), false);
    }
    // Moves shorter than a step add up here until takeDraggedQuanta finds that a whole step is
    // reached.
    _timeDragRemainder += seconds;
    if (const int32_t quanta = takeDraggedQuanta()) {
        const Edit edit(this);
        getCurrentMelody()->shiftScorePositions(quanta);
        setUndoActionName(getText("Moving Melody"), false);
    }
    // The melody has already moved by the steps taken, so the outline stands off from the note
    // only by the part that is left over.
    showDragOutline(static_cast<float>(_timeDragRemainder) * _pixelsPerSecond, 0);
}

/// How far the pressed note follows the pointer along the grid. Bars may differ in their length, and beats, too: they
/// are gone through one by one.
int32_t SXArrangementView::takeDraggedQuanta() {
    const auto* note = _mouseRepresentation ? ZKCast<SXMelodyNote>(_mouseRepresentation->getDisplayedItem()) : nullptr;
    if (!note)
        return 0;
    const SXTimeTrack* timeTrack = _arrangement->getTimeTrack();
    const int32_t position = note->getCurrentScorePositionQuanta();
    // Bars are counted from the start of the melody and not from the pressed note, because the
    // whole melody is shifted and its start is what goes from bar to bar.
    const int32_t melodyStart = SXGetScoreStart(getCurrentMelody()->getMelodyNotes());
    const int32_t direction = _timeDragRemainder < 0 ? -1 : 1;
    const auto getNext = [&](int32_t quanta) {
        return quanta +
               (_dragQuanta < 0 ? SXGetBarStep(timeTrack, melodyStart + quanta, direction) : direction * _dragQuanta);
    };
    // Durations are measured from the pressed note, since that is what the pointer holds. In
    // changing tempo the same quanta may last longer elsewhere in the melody.
    const auto getSeconds = [&](int32_t quanta) { return SXGetStepDuration(timeTrack, position, quanta); };
    int32_t taken = 0;
    // Goes on while the next step still fits in the dragged time. With steps of 0.5 seconds and
    // 1.2 seconds dragged, 0.5 and 1.0 fit and 1.5 doesn't, so two steps are taken.
    for (int32_t next = getNext(0); std::abs(getSeconds(next)) <= std::abs(_timeDragRemainder); next = getNext(next))
        taken = next;
    // The rest, 0.2 seconds in that example, counts for the next move. Dropping it would let the
    // melody fall behind the pointer.
    _timeDragRemainder -= getSeconds(taken);
    return taken;
}

// -- The outline of a note that is dragged

void SXArrangementView::showDragOutline(float dx, float dy) {
    // Without a pressed note the rectangle is empty, and its width of zero keeps it from being
    // drawn.
    const ZKRect bounds = _mouseRepresentation ? _mouseRepresentation->getBounds() : ZKRect{};
    setDragOutlineRect({bounds.x + dx, bounds.y + dy, bounds.width, bounds.height});
}

void SXArrangementView::setDragOutlineRect(ZKRect rect) {
    constexpr float lineWidth = 1;
    // The exchange returns the old outline while storing the new one, so both places are redrawn
    // and no trace stays behind. They grow by the line width because the line may reach beyond the
    // bounds.
    for (const ZKRect changed : {std::exchange(_dragFeedbackRect, rect), rect})
        if (changed.width > 0)
            setNeedsDisplayInRect(ZKGrowRect(changed, lineWidth));
}

void SXArrangementView::drawRect(ZKRect rect) {
    // The notes are drawn first, so that the outline lies on top of them.
    Inherited::drawRect(rect);
    auto* note = ZKCast<SXArrangementNoteRep>(_mouseRepresentation);
    if (note && _dragFeedbackRect.width > 0)
        note->drawDragOutline(_dragFeedbackRect.x, _dragFeedbackRect.y);
}

// -- The button is released

void SXArrangementView::mouseUp(ZKPoint point, int32_t flags) {
    const ZKRef<SXArrangementView> self = this; // an alert may close its window
    _gesture = Gesture::None;
    setSelectionFrame({});
    setDragOutlineRect({});
    // Asked at every release, whatever the gesture was. False means that the notes can't follow
    // the new tempo, and the change is taken back before the selection and the position are
    // updated.
    const bool canFollow = applyChangedBarPositions();
    if (!canFollow) {
        SXTempoGesture::takeChangeBack(_arrangement);
        timeTrackDidChange();
    }
    if (!isCommandKeyDown(flags)) {
        SXMelody* melody = getCurrentMelody();
        // The position goes to the first selected note. Only without one does it go to the time
        // below the pointer, so clicking inside a note jumps to its start.
        SXMelodyNote* note = melody ? melody->getSelectedNotes()->getFirstObject<SXMelodyNote>() : nullptr;
        setCurrentPosition(note ? note->getStartTime() : getTimeAtX(point.x));
    }
    // The press may have replaced the chosen tool by another for its own duration.
    _activeTool = _tool;
    setCursor(getCursorForTool(_tool));
    if (ZKClipView* clipView = getEnclosingClipView())
        clipView->setAutoscrollingEnabled(true);
    selectionDidChange(false);
    // Last, because the message may close the window; nothing of the view is touched after it.
    if (!canFollow)
        tellThatTimeCannotChange();
}
