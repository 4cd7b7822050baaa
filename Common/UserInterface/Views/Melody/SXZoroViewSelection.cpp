// Which notes are selected, and who hears of it.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Inspectors/SXInspector.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "Common/UserInterface/Views/SXMelodyViewHost.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKTimer.h"

#include <unordered_set>

namespace {

constexpr double selectionRectInterval = 0.07; ///< while the view may scroll below the pointer

/// All notes after the last one that have no pitch, and so belong to it.
void addFollowingNonTonalNotes(ZKList* notes) {
    SXMelodyNote* note = notes->getLastObject<SXMelodyNote>()->getNextNote();
    for (; note && note->isNonTonal(); note = note->getNextNote())
        notes->addObject(note);
}

} // namespace

void SXZoroView::selectionDidChange(bool forced) {
    if (SXMelodyViewHost* host = getWindowController())
        host->selectionDidChange(forced);
    if (const ZKRef<SXInspector> inspector = ZKCast<SXInspector>(_inspectorPanel))
        inspector->updateFromSelection(forced);
}

bool SXZoroView::hasNotes() const {
    SXMelody* melody = getCurrentMelody();
    return melody && melody->getMelodyNotes()->getCount() > 0;
}

ZKList* SXZoroView::getSelectedNotes() {
    const ZKRef<ZKList> notes = ZKNew<ZKList>();
    if (SXMelody* melody = getCurrentMelody()) {
        std::unordered_set<const ZKObject*> selected;
        for (const ZTDisplayRep* representation : _currentRepresentation->getSelectedSubRepresentations())
            selected.insert(representation->getDisplayedItem());
        for (ZKObject* note : *melody->getMelodyNotes())
            if (selected.contains(note))
                notes->addObject(note);
    }
    return ZKRef<ZKList>(notes).autorelease();
}

void SXZoroView::selectOnlyNotes(ZKList* notes) {
    _currentRepresentation->deselectAllSubRepresentations();
    _currentRepresentation->selectRepresentationsOfItems(_selectableRepresentationTypes, notes);
}

bool SXZoroView::areNotesConsecutive(ZKList* notes) {
    for (int32_t index = 1; index < notes->getCount(); ++index)
        if (notes->getObjectAtIndex<SXMelodyNote>(index - 1)->getNextNote() != notes->getObjectAtIndex(index))
            return false;
    return notes->getCount() > 1;
}

void SXZoroView::selectNote(SXMelodyNote* note) {
    if (!_currentRepresentation)
        return;
    ZKList* notes = shouldSelectNoteGroups() ? note->getNoteGroup() : ZKList::createWithObjects(note);
    selectOnlyNotes(notes);
    selectionDidChange(false);
}

// -- From note to note

SXMelodyNote* SXZoroView::findAdjacentNote(ZKList* selectedNotes, bool backwards) {
    SXMelody* melody = getCurrentMelody();
    SXMelodyNote* note = nullptr;
    if (selectedNotes->getCount() > 0 && backwards) {
        note = selectedNotes->getFirstObject<SXMelodyNote>()->getPreviousTonalNote();
    } else if (selectedNotes->getCount() > 0) {
        note = selectedNotes->getLastObject<SXMelodyNote>()->getNextNote();
    } else if (SXMelodyNote* nearestNote = melody->getNoteWithNearestEnd(getCurrentPosition())) {
        note = nearestNote->getNextNote();
        if (note && backwards)
            note = note->getPreviousTonalNote();
    }
    return note ? note : melody->getFirstNote();
}

double SXZoroView::selectAdjacentNote(bool backwards, bool plays, bool extends) {
    SXMelody* melody = getCurrentMelody();
    if (!melody || melody->getMelodyNotes()->getCount() == 0)
        return 0;
    const ZKRef<ZKList> formerNotes = getSelectedNotes();
    SXMelodyNote* note = findAdjacentNote(formerNotes, backwards);
    const ZKRef<ZKList> notes =
        ZKList::createWithList(shouldSelectNoteGroups() ? note->getNoteGroup() : ZKList::createWithObjects(note));
    addFollowingNonTonalNotes(notes);
    if (extends)
        notes->addObjectsFromList(formerNotes);
    selectOnlyNotes(notes);
    selectionDidChange(false);
    return plays ? playRange(melody->getSelectionTimeRange()) : 0;
}

// -- A rectangle that the user draws

void SXZoroView::updateSelectionRect(bool repeats) {
    if (_selectionRect != _previousSelectionRect) {
        if (_currentRepresentation)
            _currentRepresentation->selectSubRepresentationsInRect(_selectableRepresentationTypes, _selectionRect,
                                                                   _selectionAtMouseDown);
        invalidateFrameRect(_selectionRect);
    }
    _previousSelectionRect = _selectionRect;
    if (const ZKRef<ZKTimer> timer = std::exchange(_selectionRectTimer, nullptr))
        timer->invalidate();
    if (repeats)
        _selectionRectTimer = ZKTimer::scheduledTimerWithFunction(
            [](void* view) { static_cast<SXZoroView*>(view)->updateSelectionRect(true); }, this, selectionRectInterval,
            true);
}

void SXZoroView::dragSelectionRect(ZKRect rect) {
    setSelectionFrame(rect);
    if (!_selectionRectTimer)
        updateSelectionRect(true);
}

void SXZoroView::endSelectionRect() {
    updateSelectionRect(false);
    setSelectionFrame({});
    _previousSelectionRect = {};
    _selectionAtMouseDown = nullptr;
}
