/*
 * Changes the length of the selected notes. The drag of SXTimeGesture turns the way of the pointer
 * into calls of changeTime, which either warps the notes around an anchor or stretches them as a
 * whole. Which end moves, and whether there is an anchor, is settled at the press.
 */
#include "Common/UserInterface/Views/Gestures/SXStretchGesture.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>

SXStretchGesture::SXStretchGesture(SXEditorView* view)
    : SXTimeGesture(view), _notes(view->getSelectedNotes()),
      _movesStart(getGrabbedRep() && getGrabbedRep()->getHitFraction().x < 0.5F) {
    // Not in the initialiser list: findAnchorNote reads _movesStart, which is declared after
    // _anchorNote and so is initialised later.
    _anchorNote = findAnchorNote();
}

/// The one whose start is moved.
SXMelodyNote* SXStretchGesture::findAnchorNote() const {
    SXMelodyNote* note = getGrabbedNote();
    if (!note || _notes->getCount() < 2)
        return nullptr;
    if (_movesStart)
        return note == _notes->getFirstObject() ? nullptr : note;
    SXMelodyNote* next = note->getNextNote();
    const bool isInside =
        next && _notes->containsObjectIdenticalTo(next) && (!next->isNonTonal() || next->getNextNote());
    return isInside ? next : nullptr;
}

void SXStretchGesture::drag(const Movement& movement) {
    // Added first, since the drag of the base class calls changeTime, which reads it.
    _distance += getCents(movement);
    SXTimeGesture::drag(movement);
}

bool SXStretchGesture::changeTime(double seconds, int32_t direction) {
    constexpr float bendPerCent = 0.002F;
    // Bends without a grid alone: 50 cents upwards give 0.1.
    const float bend = direction == 0 ? _distance * bendPerCent : 0;
    const int32_t grid = _view->getEffectiveQuantizeQuanta();
    return edit("Stretching Note Time", [=, this](SXMelody* melody) {
        const ZKRef<ZKList> notes = ZKList::createWithList(_notes);
        return _anchorNote ? melody->warpNotesAroundNote(notes, _anchorNote, bend, grid, seconds)
                           : melody->stretchNotesTime(notes, _movesStart, grid, seconds);
    });
}

ZKRect SXStretchGesture::getRectAtPointer(ZKRect noteRect, float distance) {
    constexpr float smallestWidth = 5;
    // The opposite edge stays, even when the width stops at 5.
    const float width = std::max(noteRect.width + (_movesStart ? -distance : distance), smallestWidth);
    const float x = _movesStart ? noteRect.x + noteRect.width - width : noteRect.x;
    return {x, noteRect.y, width, noteRect.height};
}
