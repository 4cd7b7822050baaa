// The pointer's shape tells what a click would do: the tool's work, or that of another tool over some part of a note.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Representations/SXNoteDisplayRep.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "Common/UserInterface/Views/SXNoteTools.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKCursor.h"
#include "ZKUserInterface/Graphics/ZKImage.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace {

// -- Cursors

/// One for all note views, until the process ends. Each is made when it is first shown.
using Cursors = std::map<SXNoteTool, ZKRef<ZKCursor>>;

Cursors& getCursors() {
    static Cursors& cursors = *[] {
        auto* made = new Cursors;
        ZKTask::getCurrentTask()->addExitHandler([](void* list) { static_cast<Cursors*>(list)->clear(); }, made);
        return made;
    }();
    return cursors;
}

// -- Parts of notes

constexpr float leastWidthWithFullMargin = 80;
constexpr float fullMargin = 20; ///< beside a note's end
constexpr float marginOfSmallNotes = 0.25F;

float getEndMargin(ZKRect frame) {
    return frame.width >= leastWidthWithFullMargin ? fullMargin : frame.width * marginOfSmallNotes;
}

ZKRect withoutEnd(ZKRect frame) {
    frame.width -= getEndMargin(frame);
    return frame;
}

/// Where notes can be left for their transition to the next one: the smallest have no room for it.
ZKRect withoutTransition(ZKRect frame) {
    constexpr float smallestMargin = 4;
    return getEndMargin(frame) > smallestMargin ? withoutEnd(frame) : frame;
}

/// Between its upper and its lower edge.
ZKRect getMiddleBand(ZKRect frame) {
    constexpr float edges = 22;
    constexpr float leastHeight = 10;
    const float height = std::max(frame.height - edges, leastHeight);
    return {frame.x, frame.y + frame.height * 0.5F - height * 0.5F, frame.width, height};
}

/// What the pointer is over.
struct Spot {
    ZKRect frame;
    ZKPoint point;
    ZTRepresentationType type;
    bool hasAltKey;

    bool isIn(ZKRect rect) const { return ZKPointInRect(point, rect); }
    bool isOnNoteIn(ZKRect rect) const { return type == SXEditorNoteRepType && isIn(rect); }
    /// The answer where it is on the frame, but not on its inner part.
    SXNoteTool choose(bool isInside, SXNoteTool inside, SXNoteTool around, SXNoteTool outside) const {
        return isInside ? inside : isIn(frame) ? around : outside;
    }
    SXNoteTool getSeparationTool() const { return hasAltKey ? SXSegmentSeparationTool : SXNoteSeparationTool; }
};

// Notes are moved by their beginning, stretched by their end, and their pitch is changed between.
SXNoteTool getToolOfSelection(const Spot& spot) {
    constexpr float leastWidthWithEnds = 16;
    if (!spot.isOnNoteIn(getMiddleBand(spot.frame)))
        return spot.isIn(spot.frame) ? spot.getSeparationTool() : SXSelectTool;
    if (spot.frame.width < leastWidthWithEnds)
        return SXEditPitchTool;
    const float fraction = (spot.point.x - spot.frame.x) / spot.frame.width;
    const float endFraction = getEndMargin(spot.frame) / spot.frame.width;
    if (fraction < endFraction)
        return SXEditTimeTool;
    return fraction > 1 - endFraction ? SXEditTimeStretchTool : SXEditPitchTool;
}

/// Only notes that differ by more have a transition between them.
template <class GetValue>
bool differsFromNextNote(ZTDisplayRep* hit, float threshold, GetValue getValue) {
    auto* representation = ZKCast<SXNoteDisplayRep>(hit);
    SXMelodyNote* note = representation ? representation->getNote() : nullptr;
    SXMelodyNote* nextNote = note ? note->getNextNote() : nullptr;
    return nextNote && std::abs(getValue(nextNote) - getValue(note)) > threshold;
}

} // namespace

ZKCursor* SXZoroView::getCursorForTool(SXNoteTool tool) {
    ZKRef<ZKCursor>& cursor = getCursors()[tool];
    if (!cursor) {
        const auto& [imageNumber, hotSpot] = SXNoteTools::get(tool).cursor;
        cursor = ZKCursor::cursorWithImage(ZKImage::imageWithLegacyResourceId(imageNumber), hotSpot);
    }
    return cursor;
}

void SXZoroView::updateCursorAtPoint(ZKPoint point, int32_t keyFlags) {
    if (!usesContextCursors())
        return;
    if (isCommandKeyDown(keyFlags))
        return setCursor(getCursorForTool(isAltKeyDown(keyFlags) ? SXZoomTool : SXScrollTool));
    if (!_currentRepresentation)
        return;
    ZTDisplayRep* hit = shouldHitTest(point, _currentRepresentation)
                            ? _currentRepresentation->hitTestForTypes(_selectableRepresentationTypes, point)
                            : nullptr;
    const bool dependsOnPlace = hit || _editsTimeTrack;
    setCursor(getCursorForTool(dependsOnPlace ? getContextTool(_tool, hit, point, keyFlags) : _tool));
}

SXNoteTool SXZoroView::getContextTool(SXNoteTool tool, ZTDisplayRep* hit, ZKPoint point, int32_t keyFlags) {
    if (!hit)
        return tool == SXSelectTool && isNearBeat(point.x) ? SXDefineScoreTimeTool : tool;
    const Spot spot{hit->getBounds(), point, hit->getRepType(), isAltKeyDown(keyFlags)};
    switch (tool) {
    case SXSelectTool: return getToolOfSelection(spot);
    case SXNoteSeparationTool: return spot.getSeparationTool();
    case SXEditPitchTool:
    case SXPitchAlignTool:
    case SXPitchWideAlignTool:
        return spot.choose(spot.isOnNoteIn(withoutTransition(spot.frame)), tool, SXEditPitchTransitionTool, tool);
    case SXEditTimeTool: return spot.choose(spot.isOnNoteIn(withoutEnd(spot.frame)), tool, SXEditTimeStretchTool, tool);
    case SXEditFormantTool: {
        if (!differsFromNextNote(hit, 0.001F, [](SXMelodyNote* note) { return note->getFormant(); }))
            return tool;
        const ZKRect inner = withoutTransition(spot.frame);
        const bool isInside = spot.isOnNoteIn(inner) || (spot.type == SXEditorNoteFormantRepType && spot.isIn(inner));
        return spot.choose(isInside, tool, SXEditFormantTransitionTool, tool);
    }
    case SXEditAmplitudeTool:
        if (!differsFromNextNote(hit, 0.01F, [](SXMelodyNote* note) { return note->getAmplitude(); }))
            return tool;
        return spot.choose(spot.isOnNoteIn(withoutTransition(spot.frame)), tool, SXEditAmpTransitionTool, tool);
    case SXCorrectDefinitionTool: {
        const SXNoteTool around = allowsSeparationEditing() ? SXNoteSeparationTool : tool;
        if (SXMelody* melody = getCurrentMelody(); !melody || !melody->notesHaveTonalMeaning())
            return spot.isIn(spot.frame) ? around : tool;
        const ZKRect inner = allowsSeparationEditing() ? getMiddleBand(spot.frame) : spot.frame;
        return spot.choose(spot.isOnNoteIn(inner), SXCorrectDetectedPitchTool, SXNoteSeparationTool, tool);
    }
    default: return tool;
    }
}

// Beats can be grabbed while the tempo map is edited.
bool SXZoroView::isNearBeat(float x) {
    constexpr float reach = 4;
    SXArrangement* arrangement = getArrangement();
    if (!_editsTimeTrack || !arrangement || !arrangement->getTimeTrack())
        return false;
    return std::abs(getXForTime(arrangement->getTimeTrack()->getNearestBeatTime(getTimeAtX(x))) - x) < reach;
}
