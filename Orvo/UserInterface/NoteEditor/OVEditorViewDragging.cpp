// Selecting notes and dragging them: upwards and downwards their pitch, sideways their time.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXBarSteps.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Orvo/UserInterface/NoteEditor/OVEditorView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"

#include <algorithm>
#include <cmath>

namespace {

// Turns a press, its movements and the release into a selection or an edit of the selected notes.
// mouseDown sets up _drag, which holds all that lasts for one drag, and decides between a
// selection rectangle and a grabbed note. mouseDragged waits until the direction is clear, stores
// it as _tool, and from then on passes each movement to dragPitch or dragTime. mouseUp completes
// the undo data, drops _drag and catches up on what had to wait.
constexpr float shortestMove = 0.5F;   // in pixels; less changes nothing
constexpr double shortestStep = 0.001; // in seconds; a finer grid is none

ZKString* getText(const char* key) { return ZKLocalizedString(key, "EditorWindow"); }

} // namespace

void OVEditorView::updateRepresentationTypes() {
    // Off while the types are replaced, and on again as the last step.
    _tracksRepresentationBounds = false;
    _displayedRepresentationTypes.clear();
    if (_currentRepresentation) {
        _displayedRepresentationTypes = {OVEditorNoteRepType};
        _currentRepresentation->setRepTypes(_displayedRepresentationTypes);
    }
    _selectableRepresentationTypes = {OVEditorNoteRepType};
    _showsDetailRepresentations = false;
    _tracksRepresentationBounds = true;
}

// -- The button is pressed

void OVEditorView::mouseDown(ZKPoint point, int32_t flags, int32_t clickCount) {
    beginDrag();
    _drag.emplace();
    _mouseDownLocation = point;
    suspendFollowing(true);
    // With Alt down, the defaults of Drag stay: free pitch and a quantize size of 0.
    if (!isAltKeyDown(flags)) {
        _drag->pitchSnapMode = _pitchSnapOfDrags;
        // The qualified call passes by this class's override, which returns the grid of the
        // background instead.
        _drag->quanta = SXEditorView::getQuantizeQuanta();
    }
    _mouseRepresentation = findSelectableRepAtPoint(point);
    // Must be settled before selectPressedNote, which may clear _mouseRepresentation. A press that
    // deselects a note then starts neither a rectangle nor a drag of notes.
    _drag->isSelectingByRectangle = !_mouseRepresentation;
    if (_mouseRepresentation)
        selectPressedNote(flags & ZKEvent::ShiftKey);
    else if (clickCount == 2)
        selectAllNotes();
    else if (_currentRepresentation)
        _currentRepresentation->deselectAllSubRepresentations();
    if (getGrabbedNote()) {
        // Stretching uses this step for the whole drag, while moving asks for a new one at each
        // step.
        _drag->stepDuration = getGridStep(1);
        // A press on the left half of the note stretches its start, one on the right half its end.
        _drag->stretchMovesStart = _mouseRepresentation->getHitFraction().x < 0.5F;
        _drag->grabbedRect = _mouseRepresentation->getBounds();
    }
    invalidateChangedRepresentations();
}

/// Nothing is dragged with a note that is no longer selected.
void OVEditorView::selectPressedNote(bool extends) {
    ZTDisplayRep* melody = _mouseRepresentation->getParentRep();
    setCurrentRepresentation(melody);
    // A selected note pressed without Shift leaves the selection alone, so that several notes can
    // be dragged together.
    if (!_mouseRepresentation->isSelected()) {
        if (!extends)
            melody->deselectAllSubRepresentations();
        melody->selectSubRepresentation(_mouseRepresentation);
    } else if (extends) {
        melody->deselectSubRepresentation(_mouseRepresentation);
        _mouseRepresentation = nullptr;
    }
}

SXMelodyNote* OVEditorView::getGrabbedNote() const {
    return _mouseRepresentation ? ZKCast<SXMelodyNote>(_mouseRepresentation->getDisplayedItem()) : nullptr;
}

// -- The pointer moves

void OVEditorView::mouseDragged(ZKPoint point, ZKPoint previousPoint, int32_t) {
    if (!_drag || !getArrangement() || !getCurrentMelody())
        return;
    // The first drag of notes counts from the press, not from the previous point, so the movement
    // that settled the direction is not lost. Pressed at x = 100, a move to 101 is still
    // undecided; one to 104 drags by all 4 pixels.
    if (_drag->isSelectingByRectangle)
        dragSelectionRect(point);
    else if (_mouseRepresentation && _drag->directionIsFixed)
        dragNotes(point, previousPoint);
    else if (_mouseRepresentation && chooseDragDirection(point))
        dragNotes(point, _mouseDownLocation);
    invalidateChangedRepresentations();
}

void OVEditorView::dragSelectionRect(ZKPoint point) {
    const ZKRect rect = ZKMakeRect(_mouseDownLocation.x, _mouseDownLocation.y, point.x - _mouseDownLocation.x,
                                   point.y - _mouseDownLocation.y);
    _currentRepresentation->selectSubRepresentationsInRect(_selectableRepresentationTypes, rect);
    setSelectionFrame(rect);
}

/// By the first movement that is more one than the other. Somebody may have chosen that notes are moved, not stretched.
bool OVEditorView::chooseDragDirection(ZKPoint point) {
    const float dx = std::abs(point.x - _mouseDownLocation.x);
    const float dy = std::abs(point.y - _mouseDownLocation.y);
    // A movement of 3 by 3 pixels decides nothing, 4 by 3 is sideways, and 3 by 4 changes the
    // pitch.
    if (std::max(dx, dy) <= 1 || dx == dy)
        return false;
    if (dy > dx)
        _tool = SXEditPitchTool;
    else if (_tool != SXEditTimeTool)
        _tool = SXEditTimeStretchTool;
    _drag->directionIsFixed = true;
    return true;
}

void OVEditorView::dragNotes(ZKPoint point, ZKPoint previousPoint) {
    const bool changesPitch = _tool == SXEditPitchTool;
    // Only notes that snap lag behind the pointer and need the frame; free ones follow it
    // directly.
    if (changesPitch ? _drag->pitchSnapMode != SXPitchModeFree : isTimeQuantized())
        showDragImage(point);
    // y grows downwards, so the difference is turned round to make upwards positive. At 0.05
    // pixels per cent, 3 pixels up are 60 cents.
    if (changesPitch && std::abs(point.y - previousPoint.y) >= shortestMove)
        dragPitch((previousPoint.y - point.y) / _pixelsPerCent);
    else if (!changesPitch && std::abs(point.x - previousPoint.x) >= shortestMove)
        dragTime((point.x - previousPoint.x) / _pixelsPerSecond);
}

// Goes by the step measured at the press, so a drag stays free or quantized to its end.
bool OVEditorView::isTimeQuantized() const { return _drag->stepDuration >= shortestStep; }

// Until the notes reach the next step, a frame shows where the pointer has the grabbed one.
void OVEditorView::showDragImage(ZKPoint point) {
    constexpr float smallestWidth = 5;
    const float dx = point.x - _mouseDownLocation.x;
    ZKRect rect = _drag->grabbedRect;
    if (_tool == SXEditPitchTool)
        rect.y += point.y - _mouseDownLocation.y;
    else if (_tool == SXEditTimeTool)
        rect.x += dx;
    else if (_drag->stretchMovesStart) {
        // The right edge stays in place. A frame at 100 with a width of 40, dragged by 10, becomes
        // 30 wide at 110; dragged by 38, it stops at a width of 5, at 135.
        const float width = std::max(rect.width - dx, smallestWidth);
        rect = {rect.x + rect.width - width, rect.y, width, rect.height};
    } else
        rect.width = std::max(rect.width + dx, smallestWidth);
    setDragImageRect(rect);
}

// The note under the pointer goes first, and the others follow it into the key.
void OVEditorView::dragPitch(float cents) {
    SXMelody* melody = getCurrentMelody();
    const ZKRef<ZKList> notes = getSelectedNotes();
    // Taken once, before the first change of the drag; mouseUp calls finish on it.
    if (!_drag->formerPitches)
        _drag->formerPitches.emplace(notes, melody->getUndoManager());
    if (_drag->pitchSnapMode == SXPitchModeFree) {
        melody->moveNotesPitch(notes, cents, SXPitchModeFree, false, nullptr, 0);
    } else {
        SXMelodyNote* grabbed = getGrabbedNote();
        melody->moveNotesPitch(ZKList::createWithObjects(grabbed), cents, _drag->pitchSnapMode, false,
                               getSnapToneScale(), 0);
        // The grabbed note has already moved, and would move twice if it stayed in the list.
        notes->removeObjectIdenticalTo(grabbed);
        if (notes->getCount() > 0)
            melody->moveNotesPitch(notes, cents, _drag->pitchSnapMode, true, getSnapToneScale(), 0);
        // Makes mouseUp fold the pitch correction into the offset; a free drag does not set it
        // here.
        _notesWereEdited = true;
    }
    setUndoActionName(getText("Changing Note Pitch"), false);
    notesDidChange();
}

// Step by step along the grid, so that notes stay below the pointer however fast that is.
void OVEditorView::dragTime(double seconds) {
    if (!isTimeQuantized()) {
        changeTime(seconds, 0);
        return;
    }
    // Collects movements too small for a step. With steps of 0.25 seconds, three movements of 0.1
    // make 0.3: one step is taken and 0.05 remains.
    _drag->timeRemainder += seconds;
    const int32_t direction = _drag->timeRemainder < 0 ? -1 : 1;
    while (getGrabbedNote()) {
        // A note that is moved may come to bars of another length.
        const double step = _tool == SXEditTimeStretchTool ? direction * _drag->stepDuration : getGridStep(direction);
        // When the notes can't follow, the remainder is kept. The pointer then has to come back
        // over that distance before the notes turn round.
        if (std::abs(_drag->timeRemainder) < std::abs(step) || !changeTime(step, direction))
            return;
        _drag->timeRemainder -= step;
    }
}

/// In seconds, where the note is; 0 for free drags.
double OVEditorView::getGridStep(int32_t direction) {
    // Needs a grabbed note; the callers check for one first.
    return SXGetStepDuration(getArrangement()->getTimeTrack(), getGrabbedNote()->getCurrentScorePositionQuanta(),
                             getDragStepQuanta(direction));
}

int32_t OVEditorView::getDragStepQuanta(int32_t direction) {
    // The sign carries the direction: a size of 768 gives -768 to the left. Negative sizes stand
    // for bars, whose length depends on where the note is.
    return _drag->quanta < 0 ? SXGetBarStep(getArrangement()->getTimeTrack(),
                                            getGrabbedNote()->getCurrentScorePositionQuanta(), direction)
                             : direction * _drag->quanta;
}

/// The direction is that of a step along the grid, or 0. False when the notes can't follow.
bool OVEditorView::changeTime(double seconds, int32_t direction) {
    SXMelody* melody = getCurrentMelody();
    const ZKRef<ZKList> notes = getSelectedNotes();
    bool hasChanged = false;
    if (_tool == SXEditTimeStretchTool) {
        hasChanged = melody->stretchNotesTime(notes, _drag->stretchMovesStart, 0, seconds);
        setUndoActionName(getText("Stretching Note Time"), false);
    } else {
        // A quantized move goes by quanta, and the seconds then serve only dragTime's remainder.
        // Stretching goes by seconds in either case.
        hasChanged = direction == 0 ? melody->moveNotesTime(notes, 0, seconds)
                                    : melody->moveNotesByQuanta(notes, getDragStepQuanta(direction), 0);
        setUndoActionName(getText("Moving Note Time"), false);
    }
    notesDidChange();
    return hasChanged;
}

// -- The button is released

void OVEditorView::mouseUp(ZKPoint, int32_t) {
    {
        // Runs at the end of this block, after the undo work that still needs _drag, and before
        // the updates below, for which isMouseDown is already false.
        const ZKScopeExit end([this] {
            _drag.reset();
            endDrag();
        });
        setSelectionFrame({});
        setDragImageRect({});
        if (_drag && _drag->formerPitches)
            _drag->formerPitches->finish();
        // The flag is cleared only if there is a melody, since the test stops before the exchange
        // otherwise.
        if (SXMelody* melody = getCurrentMelody(); melody && std::exchange(_notesWereEdited, false)) {
            closeUndoStep(); // what is folded in sounds the same
            melody->foldPitchCorrectionIntoOffset();
        }
    }
    notesDidChange();
    // Cleared before the call, so one release updates the frame at most once here.
    if (std::exchange(_frameIsOutdated, false))
        updateFrameToContent();
}
