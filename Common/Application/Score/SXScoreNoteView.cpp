/*
 * Shows one melody as a staff under an editor and lets its notes be dragged. showMelody() builds a
 * melody representation whose parts are the notes, while the editor supplies the time axis, the
 * arrangement, the selection and the tool. mouseDown() remembers the note that was hit,
 * mouseDragged() moves it in time or steps its pitch through the editor, and mouseUp() lets go of
 * it. The start point of a drag is moved along whenever a step has been taken, so what is left of
 * the way counts towards the next one.
 */
#include "Common/Application/Score/SXScoreNoteView.h"

#include "Common/Application/Score/SXScoreMelodyRep.h"
#include "Common/Application/Score/SXScoreNoteRep.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/SXTimeTrackClient.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKRulerView.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(SXScoreNoteView);

namespace {

constexpr float lineDistance = SXScoreNoteImages::largeStaffSize;

ZKColor* getLineColor() { return SXAppearance::getSharedAppearance()->getSeparationColor(0.6F); }

} // namespace

// -- What it shows

void SXScoreNoteView::showMelody(SXMelody* melody) {
    // A drag must not go on with a note of the melody shown before.
    _hitNote = nullptr;
    // The reference keeps the old representation alive while it is being removed.
    if (const ZKRef<ZTDisplayRep> previous = getCurrentRepresentation())
        previous->removeRepresentation();
    if (!melody) {
        setCurrentRepresentation(nullptr);
        return;
    }
    const ZKRef<SXScoreMelodyRep> representation = ZKNew<SXScoreMelodyRep>();
    representation->setDisplayedItem(melody);
    addRepresentation(representation);
    representation->addRepType(SXScoreNoteRepType);
    setCurrentRepresentation(representation);
    // The new representation has nothing worked out yet, so all of it is marked as out of date.
    representation->invalidate(ZTDisplayRep::Everything, ZTDisplayRep::All);
}

bool SXScoreNoteView::hasFiveLines() const {
    const ZTDisplayRep* representation = getCurrentRepresentation();
    const auto* melody = representation ? ZKCast<SXMelody>(representation->getDisplayedItem()) : nullptr;
    return melody && melody->notesHaveTonalMeaning();
}

ZKPoint SXScoreNoteView::getStaffOrigin() {
    // The height is not cut to a whole pixel here. SXScoreNoteRep::layout() does that, as
    // drawStaff() does, so that notes and lines meet.
    return getEditorView() ? ZKPoint{getEditorView()->getOriginX(), getFrame().height / 2} : ZKPoint{};
}

// How long a note is written depends on the next one.
void SXScoreNoteView::representationDidChange(ZTDisplayRep* representation, ZTDisplayRep* part) {
    Inherited::representationDidChange(representation, part);
    // A change to one note may alter how its neighbour is written, so redrawing the changed part
    // would not be enough.
    redrawAllLater();
}

// Whoever wants all of it drawn may have changed bars, scales or the key, which stands in the ruler.
void SXScoreNoteView::setNeedsDisplay() {
    // The places of the notes are stored in their representations, and drawing again without this
    // would show the old ones.
    invalidateRepresentations(ZTDisplayRep::Geometry, ZTDisplayRep::SilentlyAll);
    Inherited::setNeedsDisplay();
    const ZKClipView* clipView = getEnclosingClipView();
    if (ZKRulerView* ruler = clipView ? clipView->getVerticalRulerView() : nullptr)
        ruler->setNeedsDisplay();
}

// -- The staff

void SXScoreNoteView::drawBackground(ZKRect rect) {
    if (!getEditorView() || !getEditorView()->getArrangement())
        return;
    drawStaff(rect, getFrame().height, hasFiveLines());
    drawBarLines(rect);
}

// The ruler with the clef calls this as well, so its lines continue those of the score. It needs
// no view, but a current graphics context.
void SXScoreNoteView::drawStaff(ZKRect rect, float height, bool hasFiveLines) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const auto drawLine = [&](float y, ZKColor* color) {
        context->setColor(color);
        context->fillRect({rect.x, y, rect.width, 1});
    };
    context->setColor(SXAppearance::getSharedAppearance()->getCanvasColor());
    // The background has to come first, as it covers the whole rectangle.
    context->fillRect(rect);
    SXAppearance::getSharedAppearance()->drawRulerEdge(rect.x, height - 1, rect.x + rect.width, height - 1);
    // Two lines on either side of the middle one make five, from -2 to 2. With 0 the loop runs
    // once and draws the middle line alone.
    const int32_t linesAbove = hasFiveLines ? 2 : 0;
    for (int32_t line = -linesAbove; line <= linesAbove; ++line)
        drawLine(std::trunc(height / 2) + static_cast<float>(line) * lineDistance, getLineColor());
}

void SXScoreNoteView::drawBarLines(ZKRect rect) {
    // Looking a little beyond both sides finds bar lines that rounding brings into the rectangle.
    constexpr float margin = 10;
    const SXEditorView* editor = getEditorView();
    const double end = editor->getTimeAtX(rect.x + rect.width + margin);
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(getLineColor());
    const ZKRef<SXTimeTrack> timeTrack = getEditorView()->getArrangement()->getTimeTrack();
    const ZKRef<SXTimeTrackClient> client = timeTrack->createTimeTrackClient();
    // Removes the client on both ways out of the loop, at its end and by the return inside it.
    const ZKScopeExit cleanUp([&] { timeTrack->removeTimeTrackClient(client); });
    SXBar bar = client->getFirstBarAtTime(editor->getTimeAtX(rect.x - margin));
    while (bar.startTime < end) {
        context->fillRect({std::trunc(editor->getXForTime(bar.startTime) + 0.5F), 0, 1, getFrame().height - 1});
        // Kept to see that the next bar really begins later. If it did not, the time would never
        // reach the end and the loop would not stop.
        const double start = bar.startTime;
        bar = client->getNextBar();
        if (!(bar.startTime > start)) // a map may hold bars without length
            return;
    }
}

// -- The pointer

double SXScoreNoteView::getScoreTime(SXMelodyNote* note) {
    // Passes false for grouping, so that this agrees with the position dragInTime() calculates
    // with.
    return getEditorView()->getArrangement()->getTimeTrack()->getTimeForQuanta(note->getGroupScorePosition(false));
}

void SXScoreNoteView::mouseDown(ZKPoint point, int32_t flags, int32_t clickCount) {
    _hitNote = nullptr;
    _mouseRepresentation = nullptr;
    if (!getEditorView() || !getEditorView()->getArrangement())
        return;
    _mouseDownLocation = point;
    // Goes backwards, so that of two representations under the pointer the one added later is hit.
    // The loop stops at the first hit.
    for (int32_t index = _representations.getCount() - 1; index >= 0 && !_mouseRepresentation; --index)
        _mouseRepresentation = _representations[index]->hitTestForTypes({SXScoreNoteRepType}, point);
    if (!_mouseRepresentation)
        return;
    // The cast holds because the hit test was asked for score notes alone.
    _hitNote = static_cast<SXScoreNoteRep*>(_mouseRepresentation)->getNote();
    getEditorView()->selectNote(_hitNote);
    getEditorView()->setCurrentPosition(getScoreTime(_hitNote));
}

void SXScoreNoteView::mouseDragged(ZKPoint point, ZKPoint previousPoint, int32_t flags) {
    SXEditorView* editor = getEditorView();
    // A hit note also means that mouseDown() has found an arrangement, on which dragInTime()
    // relies.
    if (!editor || !_hitNote)
        return;
    switch (editor->getTool()) {
    case SXEditQuantizeTool:
    case SXAssignScoreNoteTool: return dragInTime(point, flags);
    case SXEditPitchAssignmentTool:
        if (const int32_t steps = takePitchSteps(point))
            editor->assignSelectedNotesToScale(steps);
        break;
    case SXEditPitchTool:
        if (const int32_t steps = takePitchSteps(point))
            editor->stepSelectedNotesPitch(steps);
        break;
    default: break;
    }
}

// Gives at most one step for a call, however far the pointer has come: after three line distances
// at once it is still 1, because the start point then moves to the pointer.
int32_t SXScoreNoteView::takePitchSteps(ZKPoint point) {
    const float way = point.y - _mouseDownLocation.y;
    if (std::abs(way) < lineDistance)
        return 0;
    _mouseDownLocation.y = point.y;
    setNeedsDisplay();
    // Heights grow downwards, so a negative way is an upward one and raises the pitch.
    return way < 0 ? 1 : -1;
}

// The note waits until the pointer has come to the next place in the bar.
void SXScoreNoteView::dragInTime(ZKPoint point, int32_t flags) {
    constexpr int32_t finestGrid = 96;
    constexpr double secondsPerMinute = 60;
    SXEditorView* editor = getEditorView();
    const SXTimeTrack* timeTrack = editor->getArrangement()->getTimeTrack();
    double way = (point.x - _mouseDownLocation.x) / editor->getPixelsPerSecond();
    const double tempo = timeTrack->getBarPositionForTime(_hitNote->getTimeAnchorPlayTime())->getTempo();
    // Seconds become quanta by way of the tempo: at 120, half a second is 0.5 / 60 * 120 = 1
    // quarter note.
    const int32_t wayInQuanta = ZKTruncate(way * SXQuantaPerQuarterNote / secondsPerMinute * tempo);
    // The snap of the mouse may make the grid coarser, but not finer than this.
    const int32_t grid = std::max(finestGrid, editor->getMouseSnapQuanta(flags));
    const int32_t position = _hitNote->getGroupScorePosition(false);
    const double time = getScoreTime(_hitNote);
    const int32_t place = timeTrack->getBarPositionForTime(time)->getQuantaForTime(time, grid);
    // A note between two places can reach both. With a grid of 96, a note at 100 and place 96, the
    // places are 96 and 192; a note exactly at 96 has 0 and 192.
    const int32_t placeBefore = place < position ? place : place - grid;
    const int32_t placeBehind = place > position ? place : place + grid;

    const int32_t target = position + wayInQuanta;
    // In that example a way of 50 leads to 150 and leaves the note at 100, while a way of 100
    // leads to 200 and moves it by 92, onto 192.
    if (target >= placeBehind || target <= placeBefore) {
        editor->moveNoteBeat(_hitNote, (target >= placeBehind ? placeBehind : placeBefore) - position);
        // The way has been used up by the move. If it were kept, the next call would count it
        // again.
        _mouseDownLocation.x = point.x;
        way = 0;
    }
    // The editor's position follows the pointer smoothly even while the note waits.
    editor->setCurrentPosition(getScoreTime(_hitNote) + way);
    setNeedsDisplay();
}

void SXScoreNoteView::mouseUp(ZKPoint point, int32_t flags) {
    SXEditorView* editor = getEditorView();
    if (!editor || !editor->getArrangement())
        return;
    // Ends the drag before anything else happens, and keeps the note alive for its last use. After
    // a click on empty space there is none, and the position goes to the pointer.
    const ZKRef<SXMelodyNote> note = std::exchange(_hitNote, nullptr);
    editor->setCurrentPosition(note ? getScoreTime(note) : editor->getTimeAtX(point.x));
    setNeedsDisplay();
}
