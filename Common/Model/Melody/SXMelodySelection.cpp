/*
 * Turns the selected items of the current representation into ordered lists of this melody's
 * notes, and derives other note sets from them. Most queries start from one private method that
 * filters, sorts and removes duplicates; the public ones then decide what happens to silences at
 * the ends. Two member lists are emptied and filled again on later calls, so a result that has to
 * outlast the next query must be copied. The queries for related notes return new lists instead.
 */
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <unordered_set>

// Which notes the user means. Views know the selected items; the melody knows their order, and what to do with the
// silences between them.

namespace {

/// The notes with the same number as the selected one, as the function counts them.
template <class Function>
ZKList* getNotesLikeSelection(SXMelody* melody, Function getNumber) {
    // The result is null unless exactly one note is selected, which is different from an empty
    // list. Non-tonal notes are left out of the result even if their number would match.
    ZKList* selection = melody->getSelectedNotes();
    if (selection->getCount() != 1)
        return nullptr;
    const int32_t wanted = getNumber(selection->getFirstObject<SXMelodyNote>());
    ZKRef<ZKList> notes = ZKNew<ZKList>();
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(melody->getMelodyNotes()))
        if (!note->isNonTonal() && getNumber(note) == wanted)
            notes->addObject(note);
    return notes.autorelease();
}

} // namespace

// -- Selected notes

ZKList* SXMelody::_getSelectedMelodyNotes() {
    // The same list object is returned each time, so a list handed out earlier changes its content
    // here.
    _selectedNotes->removeAllObjects();
    ZKList* items = getCurrentRepresentation() ? getCurrentRepresentation()->getSelectedItems() : nullptr;
    std::vector<std::pair<int32_t, SXMelodyNote*>> notes;
    // The items may belong to several melodies; notes of another one are passed over.
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(items))
        if (note->getMelody() == this)
            notes.emplace_back(note->getIndexInContext(false), note);
    // Pairs compare by index first, which puts the notes in melody order. Sorting also brings
    // equal pairs together, as std::unique needs: items with the indices 5, 2, 5 become 2, 5.
    std::sort(notes.begin(), notes.end());
    notes.erase(std::unique(notes.begin(), notes.end()), notes.end());
    for (auto [index, note] : notes)
        _selectedNotes->addObject(note);
    return _selectedNotes;
}

// A silence at the start of the selection goes if its wave segment has a note before it. One that
// begins its segment stays, and ends the search.
ZKList* SXMelody::getSelectedNotes(bool includesFollowingNonTonalNotes) {
    _selectionRangeNotes->removeAllObjects();
    ZKList* notes = _getSelectedMelodyNotes();
    while (SXMelodyNote* first = notes->getFirstObject<SXMelodyNote>()) {
        if (!first->isNonTonal() || !first->getPreviousNoteInSegment())
            break;
        notes->removeObjectAtIndex(0);
    }
    if (includesFollowingNonTonalNotes && notes->getCount() > 0) {
        // Only silences behind the last selected note are added, not those in gaps: with notes 1
        // and 4 selected and silences at 2 and 5, the result is 1, 4, 5. As the list is sorted,
        // none of the added notes can be in it already.
        SXMelodyNote* next = notes->getLastObject<SXMelodyNote>()->getNextNote();
        for (; next && next->isNonTonal(); next = next->getNextNote())
            notes->addObject(next);
    }
    return notes;
}

ZKList* SXMelody::getSelectedNotesToDelete() {
    _selectionRangeNotes->removeAllObjects();
    ZKList* notes = _getSelectedMelodyNotes();
    SXRemoveNonTonalNotesFromStart(notes, 1);
    return notes;
}

// Without a selection the melody's first note stands in, which may be null in an empty melody.
SXMelodyNote* SXMelody::getFirstSelectedNote() {
    SXMelodyNote* note = getSelectedNotes()->getFirstObject<SXMelodyNote>();
    return note ? note : getFirstNote();
}

// -- From the first note to the last

ZKList* SXMelody::_getMelodyNotesInSelectionRange(bool keepsNonTonalEnds) {
    _selectionRangeNotes->removeAllObjects();
    // The enclosed notes arrive in a new list and go into a member list of their own, so trimming
    // the ends below leaves the selected notes as they are.
    _selectionRangeNotes->addObjectsFromList(getAllNotesEnclosedByNotes(_getSelectedMelodyNotes()));
    if (!keepsNonTonalEnds) {
        SXRemoveNonTonalNotesFromStart(_selectionRangeNotes);
        SXRemoveNonTonalNotesFromEnd(_selectionRangeNotes);
    }
    return _selectionRangeNotes;
}

ZKList* SXMelody::getAllNotesEnclosedByNotes(ZKList* notes) {
    // The limits start crossed over, so that the copying loop does not run if no note is found. In
    // a melody of 10 notes, the indices 6 and 3 give first 3 and last 6, and the result is notes 3
    // to 6. The order of the given notes does not matter.
    int32_t first = _melodyNotes.getCount();
    int32_t last = -1;
    int32_t number = 0;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        const int32_t index = note->getMelody() == this ? note->getIndexInContext(false) : -1;
        if (index < 0)
            ZKLog("SXMelody::getAllNotesEnclosedByNotes(): Note %d not in this Melody!! %s", number,
                  _melodyName ? _melodyName->getCString() : "");
        else {
            first = std::min(first, index);
            last = std::max(last, index);
        }
        // Counts the notes passed in, found or not, so that the log names the place in the
        // caller's list.
        ++number;
    }
    ZKRef<ZKList> result = ZKNew<ZKList>();
    for (int32_t index = first; index <= last; ++index)
        result->addObject(_melodyNotes->getObjectAtIndex(index));
    return result.autorelease();
}

SXTimeRange SXMelody::getSelectionTimeRange() {
    ZKList* items = getCurrentRepresentation() ? getCurrentRepresentation()->getSelectedItems() : nullptr;
    if (!items || items->getCount() == 0)
        return {};
    // One item that is no note, or that belongs to another melody, makes the whole range empty; a
    // range over a part of the selection is not given.
    for (ZKObject* item : *items) {
        auto* note = ZKCast<SXMelodyNote>(item);
        if (!note || note->getMelody() != this)
            return {};
    }
    ZKList* notes = getAllNotesEnclosedByNotes(items);
    return {notes->getFirstObject<SXMelodyNote>()->getStartTime(), notes->getLastObject<SXMelodyNote>()->getEndTime()};
}

// -- Notes that have to do with the selected ones

ZKList* SXMelody::getUnselectedNotes() {
    // Silences that follow the selection count as selected here, so they do not turn up among the
    // unselected notes.
    ZKList* selection = getSelectedNotes(true);
    std::unordered_set<ZKObject*> selected;
    for (ZKObject* note : *selection)
        selected.insert(note);
    ZKRef<ZKList> notes = ZKNew<ZKList>();
    for (ZKObject* note : *_melodyNotes)
        if (!selected.contains(note))
            notes->addObject(note);
    return notes.autorelease();
}

ZKList* SXMelody::getNotesWithSameNoteAsSelection() {
    ZTToneScale* toneScale = getToneScale();
    return getNotesLikeSelection(
        this, [=](SXMelodyNote* note) { return note->getAssignedNoteNumber(SXPitchModeFree, toneScale); });
}

// The remainder by 12 brings octaves together: 64 and 76 both give 4, so either finds the other.
ZKList* SXMelody::getNotesWithSamePitchClassAsSelection() {
    ZTToneScale* toneScale = getToneScale();
    return getNotesLikeSelection(
        this, [=](SXMelodyNote* note) { return note->getAssignedNoteNumber(SXPitchModeFree, toneScale) % 12; });
}

ZKList* SXMelody::getNotesOnSameBeatAsSelection() {
    ZKList* selection = getSelectedNotes();
    if (selection->getCount() == 0)
        return nullptr;
    // Positions count from the start of the bar, so a selected note at the start of one bar finds
    // the notes at the start of all bars. Several selected notes add up their positions. If only
    // silences are selected the result is empty, whereas no selection gives null.
    std::unordered_set<int32_t> positions;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(selection))
        if (!note->isNonTonal())
            positions.insert(note->getCurrentQuantaPositionInBar());
    ZKRef<ZKList> notes = ZKNew<ZKList>();
    for (SXMelodyNote* note : _melodyNotes)
        if (!note->isNonTonal() && positions.contains(note->getCurrentQuantaPositionInBar()))
            notes->addObject(note);
    return notes.autorelease();
}

// One note is enough to bring in all notes of its wave segment. Null means the selected notes,
// while an empty list is passed on as it is.
ZKList* SXMelody::getAllNotesOfWaveSegments(ZKList* notes) {
    ZKRef<ZKList> result = ZKNew<ZKList>();
    for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(getWaveSegmentsOfNotes(notes ? notes : getSelectedNotes())))
        result->addObjectsFromList(waveSegment->getNotes());
    return result.autorelease();
}
