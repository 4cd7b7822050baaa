// What a press of the pointer's button hits and selects. The gesture that it begins does the rest.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/UserInterface/Representations/Editor/SXEditorSeparatorRep.h"
#include "Common/UserInterface/Views/Gestures/SXDoubleClick.h"
#include "Common/UserInterface/Views/Gestures/SXSelectionGesture.h"
#include "Common/UserInterface/Views/Gestures/SXTempoGesture.h"
#include "Common/UserInterface/Views/Gestures/SXValueGesture.h"
#include "Common/UserInterface/Views/SXMelodyViewHost.h"
#include "Common/UserInterface/Views/SXNoteTools.h"
#include "Common/UserInterface/Views/SXSecondaryView.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Views/ZKClipView.h"

#include <cmath>

namespace {

bool changesTime(SXNoteTool tool) { return tool == SXEditTimeTool || tool == SXEditTimeStretchTool; }

} // namespace

// -- The button is pressed

void SXEditorView::mouseDown(ZKPoint point, int32_t flags, int32_t clickCount) {
    // What the last press left is dropped before Command is tested. A press with Command returns
    // early, and mouseDragged must then find no gesture if the key is let go while the button is
    // still down.
    _mouseDownLocation = point;
    _gesture = nullptr;
    _selectionAtMouseDown = nullptr;
    _isPreviewPlaying = false;
    _playsNotesWhileEditing = SXSettings::playsEditedNotes.get() && !getTimeManager()->isPlaying();
    if (isCommandKeyDown(flags))
        return showScrollCursor(isAltKeyDown(flags));

    beginDrag();
    // The reference keeps the hit alive through the calls below, which take it as a bare pointer.
    const ZKRef<ZTDisplayRep> hit = findSelectableRepAtPoint(point);
    chooseSnapping(flags);
    chooseActiveTool(hit, point, flags);
    forgetChangedBarPositions();
    suspendFollowing(true);
    SXTransportServices::get()->updateAutoscrollingMenuItem();
    // A second click keeps the _mouseRepresentation of the first one, since doubleClick chooses
    // its tool by it. That is why it is cleared only after this return.
    if (clickCount > 1)
        return doubleClick(point, flags);
    _mouseRepresentation = nullptr;
    const bool hasNewMelody = hit && pressRep(hit, point, flags);
    if (!hit)
        pressEmptySpace(flags);
    // Must come after the selection: pressRep may still change _activeTool and clear
    // _mouseRepresentation, and the choice of the gesture reads both.
    _gesture = createGesture(point);
    selectionDidChange(hasNewMelody);
}

/// Alt frees notes from grid and scale. With Shift, it copies them to another track, where they still snap.
void SXEditorView::chooseSnapping(int32_t flags) {
    const bool isFree = isAltKeyDown(flags);
    const bool copiesNotes = isFree && (flags & ZKEvent::ShiftKey) && allowsTrackMoves();
    // Alt alone gives 0 quanta and free pitch. Alt with Shift also gives 0 quanta, but the pitch
    // keeps its snap mode. Where allowsTrackMoves answers false, Shift makes no difference to the
    // pitch and it is free again.
    _mouseQuantizeQuanta = isFree ? 0 : getMouseSnapQuanta(flags);
    _mousePitchSnapMode = isFree && !copiesNotes ? int32_t(SXPitchModeFree) : _pitchSnapMode;
}

// Sets the tool of this press, which may differ from the chosen _tool until mouseUp sets it back.
// What is hit counts here only for a view that edits the time track. For tools with context
// cursors, useContextTool chooses again once the selection is made.
void SXEditorView::chooseActiveTool(ZTDisplayRep* hit, ZKPoint point, int32_t flags) {
    _activeTool = _editsTimeTrack ? getContextTool(_tool, hit, point, flags) : _tool;
    SXMelodyViewHost* host = getWindowController();
    if (_editsTimeTrack && _activeTool == SXDefineScoreTimeTool && host && host->isNoteAdaptionToTempoActive())
        _activeTool = SXEditScoreTimeTool;
}

/// Answers whether another melody has become the current one.
bool SXEditorView::pressRep(ZTDisplayRep* hit, ZKPoint point, int32_t flags) {
    // The root of the hit becomes current first, because selectPressedRep selects and deselects
    // within _currentRepresentation.
    const bool hasNewMelody = setCurrentRepresentation(hit->getRootRepresentation());
    _mouseRepresentation = hit;
    // Clears _mouseRepresentation when an extending click takes the pressed note out of the
    // selection, hence the tests below. Such a press goes on like one on empty space: no view is
    // paused, and createGesture makes a selection or tempo gesture.
    selectPressedRep(extendsSelection(flags));
    useContextTool(point, flags);
    if (_mouseRepresentation && shouldSelectNoteGroups() && !SXNoteTools::has(_activeTool, SXNoteTools::SeparatesNotes))
        selectWholeGroups();
    if (_mouseRepresentation)
        pauseOtherViews();
    return hasNewMelody;
}

/// A selected note takes the others along. One that is deselected takes none. A line between notes is changed alone,
/// and may be selected only because its note is.
void SXEditorView::selectPressedRep(bool extends) {
    const bool isLine = ZKCast<SXEditorSeparatorRep>(_mouseRepresentation);
    // With notes A and B selected, a plain press on A changes nothing, so both can be dragged. A
    // plain press on C leaves C alone, an extending one gives A, B and C. An extending press on A
    // leaves B.
    if ((isLine && !extends) || !_mouseRepresentation->isSelected()) {
        if (!extends)
            _currentRepresentation->deselectAllSubRepresentations();
        _currentRepresentation->selectSubRepresentation(_mouseRepresentation);
        if (isLine) // what is done to the selected notes is done to its note, which must be seen
            _currentRepresentation->selectRepresentationsOfItems(
                {SXEditorNoteRepType}, ZKList::createWithObjects(_mouseRepresentation->getDisplayedItem()));
    } else if (extends) {
        _currentRepresentation->deselectSubRepresentation(_mouseRepresentation);
        _mouseRepresentation = nullptr;
    }
}

// Callers set or clear _mouseRepresentation first, as it is what the context tool is chosen by.
// Tools without context cursors keep the tool that chooseActiveTool has set.
void SXEditorView::useContextTool(ZKPoint point, int32_t flags) {
    if (!usesContextCursors())
        return;
    _activeTool = getContextTool(_tool, _mouseRepresentation, point, flags);
    setCursor(getCursorForTool(_activeTool));
}

void SXEditorView::selectWholeGroups() {
    const ZKRef<ZKList> notes = getSelectedNotes();
    const int32_t count = notes->getCount();
    const ZKRef<ZKList> withGroups = getCurrentMelody()->getNotesWithTheirGroups(notes);
    // The selection is replaced only if the groups add notes. With 2 notes selected out of a group
    // of 3, all 3 are selected; if the list is null or has no more than the 2, nothing changes.
    if (withGroups && withGroups->getCount() > count)
        selectOnlyNotes(withGroups);
}

void SXEditorView::pressEmptySpace(int32_t flags) {
    if (!_currentRepresentation)
        return;
    if (!extendsSelection(flags))
        return _currentRepresentation->deselectAllSubRepresentations();
    // Copied one by one into a list of its own, which stays as it was at the press while the
    // selection changes during the drag. After a plain press it remains null.
    _selectionAtMouseDown = ZKNew<ZKList>();
    for (ZTDisplayRep* selected : _currentRepresentation->getSelectedSubRepresentations())
        _selectionAtMouseDown->addObject(selected);
}

/// Null when a drag does nothing.
std::shared_ptr<SXNoteGesture> SXEditorView::createGesture(ZKPoint point) {
    if (!_currentRepresentation)
        return nullptr;
    if (!_mouseRepresentation) {
        if (SXNoteTools::has(_activeTool, SXNoteTools::ChangesTempo))
            return SXTempoGesture::createAtPoint(this, point, _activeTool);
        return std::make_shared<SXSelectionGesture>(this, point, changesTime(_activeTool));
    }
    // The active tool decides, not the chosen one, so that a context tool gets its own gesture.
    // Tools without a function of their own share the value gesture.
    const auto createOwnGesture = SXNoteTools::get(_activeTool).createGesture;
    return createOwnGesture ? createOwnGesture(this, point) : SXValueGesture::createForTool(this, _activeTool);
}

void SXEditorView::doubleClick(ZKPoint point, int32_t flags) {
    if (_mouseRepresentation)
        useContextTool(point, flags);
    const auto click = std::make_shared<SXDoubleClick>(this, _activeTool);
    // Stored before it is performed, so that drags and the release reach it like another gesture.
    // The local pointer keeps it alive until perform returns, even if _gesture is replaced
    // meanwhile.
    _gesture = click;
    click->perform(point, flags);
}

// -- The pointer moves

void SXEditorView::mouseDragged(ZKPoint point, ZKPoint previousPoint, int32_t flags) {
    // Command may also be pressed in mid-drag. The gesture is kept then and goes on when the key
    // is let go.
    if (isCommandKeyDown(flags)) {
        showScrollCursor(isAltKeyDown(flags));
        return isAltKeyDown(flags) ? zoomByDrag(point, previousPoint) : scrollByDrag(point, previousPoint);
    }
    if (std::exchange(_isScrollingOrZooming, false))
        setCursor(getCursorForTool(_tool));
    if (!_gesture)
        return;
    _gesture->drag({point, previousPoint, flags});
    selectionDidChange(false);
    if (_secondaryView)
        _secondaryView->displayIfNeeded();
}

void SXEditorView::showScrollCursor(bool zooms) {
    _isScrollingOrZooming = true;
    setCursor(getCursorForTool(zooms ? SXZoomTool : SXScrollTool));
    // Autoscrolling stays off until mouseUp turns it on again, even if Command is let go earlier.
    if (ZKClipView* clipView = getEnclosingClipView())
        clipView->setAutoscrollingEnabled(false);
}

/// What was below the pointer stays there.
void SXEditorView::zoomByDrag(ZKPoint point, ZKPoint previousPoint) {
    constexpr float factorPerPixel = 1.005F;
    if (_gesture)
        _gesture->viewDidZoom();
    // Time and pitch below the previous point must be read at the old scale, before zoomBy changes
    // it.
    const double time = getTimeAtX(previousPoint.x);
    const float cents = (_originY - previousPoint.y) / _pixelsPerCent;
    const ZKRect before = getVisibleRect();
    // Each axis zooms by its own distance: 10 pixels forward ask for 1.005^10, about 1.05 times,
    // and 10 back for about 0.95, so that there and back cancel out.
    zoomBy(std::pow(factorPerPixel, point.x - previousPoint.x), std::pow(factorPerPixel, point.y - previousPoint.y),
           ZoomsVertically | ZoomsHorizontally);
    const ZKRect after = getVisibleRect();
    // The pointer keeps its distance from the edge of the visible part. If that began at 1000 with
    // the pointer at 1200, and the time now lies at 1260, the visible part must begin at 1060.
    scrollRectToVisible({std::trunc(getXForTime(time) - (point.x - before.x)),
                         std::trunc(_originY - cents * _pixelsPerCent - (point.y - before.y)), after.width,
                         after.height});
}

void SXEditorView::scrollByDrag(ZKPoint point, ZKPoint previousPoint) {
    const ZKRect visibleRect = getVisibleRect();
    // The content follows the pointer, so the visible part moves the other way: 10 pixels to the
    // right take its left edge 10 back.
    const ZKPoint position{std::trunc(visibleRect.x - (point.x - previousPoint.x)),
                           std::trunc(visibleRect.y - (point.y - previousPoint.y))};
    if (ZKClipView* clipView = getEnclosingClipView())
        clipView->scrollToPointAndUpdateScrollers(position);
    else
        scrollRectToVisible({position.x, position.y, visibleRect.width, visibleRect.height});
}

// -- The button is released

std::optional<float> SXEditorView::getDraggedCents() const {
    // No value means that there is no gesture, which is different from a gesture that has risen by
    // 0 cents.
    return _gesture ? std::optional(_gesture->getRisenCents()) : std::nullopt;
}

void SXEditorView::mouseUp(ZKPoint point, int32_t flags) {
    const ZKRef<SXEditorView> self = this; // an alert may close its window
    // From here on drawRect and getDraggedCents see no gesture, while the local pointer keeps it
    // for finish and tellFailure.
    const std::shared_ptr<SXNoteGesture> gesture = std::exchange(_gesture, nullptr);
    {
        // Ends the drag when this block is left, after the gesture has finished and before the
        // play position moves.
        const ZKScopeExit end([this] { endDrag(); });
        stopNotePreview();
        setDragImageRect({});
        resumeOtherViews();
        if (gesture)
            gesture->finish();
        foldPitchCorrections(getCurrentMelody());
    }
    // A release with Command belongs to scrolling or zooming and leaves the play position alone.
    if (!isCommandKeyDown(flags))
        movePlayPositionToSelection(point);

    _isScrollingOrZooming = false;
    _activeTool = _tool;
    // Something else may lie below the pointer now, so the cursor needs a new hit test.
    // _activeTool is not changed by it.
    ZTDisplayRep* hit = _currentRepresentation
                            ? _currentRepresentation->hitTestForTypes(_selectableRepresentationTypes, point)
                            : nullptr;
    setCursor(getCursorForTool(getContextTool(_tool, hit, point, flags)));
    if (ZKClipView* clipView = getEnclosingClipView())
        clipView->setAutoscrollingEnabled(true);
    selectionDidChange(false);
    if (_secondaryView)
        _secondaryView->displayIfNeeded();
    // Comes last, when drag, selection and cursor are settled.
    if (gesture)
        gesture->tellFailure();
}

void SXEditorView::movePlayPositionToSelection(ZKPoint point) {
    SXMelody* melody = getCurrentMelody();
    SXMelodyNote* note = melody ? melody->getSelectedNotes()->getFirstObject<SXMelodyNote>() : nullptr;
    setCurrentPosition(note ? note->getTimeAnchorPlayTime() : getTimeAtX(point.x));
}

// What is dragged would sound on behind the question.
void SXEditorView::pointerWasTaken() { stopNotePreview(); }

// -- Other views of the melody wait until the pointer is done

void SXEditorView::pauseOtherViews() {
    const ZKRef<ZKList> liveViews = ZKList::createWithObjects(this);
    if (_secondaryView)
        liveViews->addObject(_secondaryView);
    // Remembered, so that resumeOtherViews ends the edit on this same melody even if another one
    // has become current. The exchange there makes a second call harmless.
    _melodyPausedInOtherViews = getCurrentMelody();
    if (_melodyPausedInOtherViews)
        _melodyPausedInOtherViews->beginEditInViews(liveViews);
}

void SXEditorView::resumeOtherViews() {
    if (const ZKRef<SXMelody> melody = std::exchange(_melodyPausedInOtherViews, nullptr))
        melody->endEditInViews();
}

// -- What follows the pointer

void SXEditorView::setDragImageRect(ZKRect rect) {
    constexpr float margin = 2;
    // The old area is redrawn to wipe the last image, the new one to show the next. An empty
    // rectangle stands for no image and is skipped, as at the start and end of a drag.
    for (const ZKRect changed : {std::exchange(_dragFeedbackRect, rect), rect})
        if (changed != ZKRect{})
            setNeedsDisplayInRect(ZKGrowRect(changed, margin));
}

void SXEditorView::drawRect(ZKRect rect) {
    Inherited::drawRect(rect);
    // Drawn after the inherited content, so that the image lies over the notes.
    if (_gesture && _dragFeedbackRect != ZKRect{})
        _gesture->drawImage();
}
