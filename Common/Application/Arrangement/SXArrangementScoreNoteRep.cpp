/*
 * Writes a note on a staff near the lower border of its track, together with the piece of staff
 * that leads to the next written note. Layout has the base class write the note first, then
 * measures the staff from the result, and joins both into the bounds. Drawing puts the staff lines
 * down before the base class draws the note over them. Each note brings only its own piece, so the
 * staff of a track is whole only when these pieces meet.
 */
#include "Common/Application/Arrangement/SXArrangementScoreNoteRep.h"

#include "Common/Application/Arrangement/SXArrangementMelodyRep.h"
#include "Common/Application/Arrangement/SXArrangementView.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKWholePixels.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(SXArrangementScoreNoteRep);

namespace {

constexpr auto lineDistance = static_cast<float>(SXScoreNoteImages::largeStaffSize);

} // namespace

// A muted note is not written, and the staff goes on below it.
SXMelodyNote* SXArrangementScoreNoteRep::getNextWrittenNote() const {
    SXMelodyNote* note = getNote()->getNextTonalNote();
    while (note && note->isMuted())
        note = note->getNextTonalNote();
    return note;
}

void SXArrangementScoreNoteRep::layout() {
    constexpr float greatestHeight = 40; // from the middle line to the lower border of the track
    const auto* melodyRep = ZKCast<SXArrangementMelodyRep>(getParentRep());
    const SXArrangementView* view = melodyRep ? melodyRep->getArrangementView() : nullptr;
    if (!view)
        return;
    const auto trackHeight = static_cast<float>(melodyRep->getTrackHeight());
    const float bottom = static_cast<float>(melodyRep->getTrackTop()) + trackHeight;
    // The middle line is half a track above the lower border, but at most 40 pixels: a track of 80
    // and one of 200 both get 40. If the note cannot be written, the former bounds stay.
    if (!writeNote({.originX = view->getOriginX(), .pixelsPerSecond = view->getPixelsPerSecond()},
                   bottom - ZKWholePixels(std::min(trackHeight / 2, greatestHeight))))
        return;
    _hitRect = SXScoreNoteImages::getScoreNoteBounds(_scoreNote);
    // Needs the position that writeNote has just put into _scoreNote.
    _staff = getStaff(view);
    // The staff counts for the bounds, so that its lines are drawn again with the note, but not
    // for the hit rectangle.
    _bounds = _extendedBounds = ZKUnionRect(_hitRect, _staff);
}

/// Up to the next note, and a little beyond the first one and the last.
ZKRect SXArrangementScoreNoteRep::getStaff(const SXArrangementView* view) const {
    constexpr float freeStaff = 100;
    constexpr float height = 4 * lineDistance + 1;
    constexpr float aboveMiddleC = 5 * lineDistance;
    const SXTimeTrack* timeTrack = getNote()->getTimeTrack();
    const auto getX = [&](int32_t quanta) {
        return std::trunc(view->getXForTime(timeTrack->getTimeForQuanta(quanta)) + 0.5F);
    };
    SXMelodyNote* next = getNextWrittenNote();
    // Nothing is added in front of a note that follows another, since the staff of the earlier one
    // leads up to it.
    const float before = getNote()->getPreviousTonalNote() ? 0 : freeStaff;
    // Both places are rounded before they are subtracted, so the piece has a whole number of
    // pixels and ends where the next begins.
    const float after = next ? getX(next->getCurrentScorePositionQuanta()) - getX(_scoreNote.position) : freeStaff;
    // On a staff, y is that of middle C, one ledger line below the lowest of the five lines, so
    // the top line is five distances higher. Off a staff there is a single line at y itself.
    return {_scoreNote.x - before, _scoreNote.isOnStaff ? _scoreNote.y - aboveMiddleC : _scoreNote.y, before + after,
            _scoreNote.isOnStaff ? height : 1};
}

void SXArrangementScoreNoteRep::drawItem(ZKGraphicsContext* context, ZKRect rect) {
    SXAppearance* appearance = SXAppearance::getSharedAppearance();
    context->setColor(getRootRepresentation()->isSelected() ? appearance->getPencilColor(0.3F)
                                                            : appearance->getSeparationColor(0.6F));
    // The extra pixel in the height lets the last line through: 4 distances + 1 give five lines,
    // and a height of 1 gives one.
    for (float y = 0; y < _staff.height; y += lineDistance)
        context->fillRect({_staff.x, _staff.y + y, _staff.width, 1});
    Inherited::drawItem(context, rect);
}
