/*
 * Helpers for edits that work on lists of notes: they copy a list into a vector, find a note, test
 * whether notes are adjacent, and trim notes without pitch from either end. Finding and testing
 * rely on the index that a note reports for its context.
 */
#include "Common/Model/Melody/Notes/SXNoteLists.h"

#include <algorithm>

std::vector<SXMelodyNote*> SXGetNotes(const ZKList* notes) {
    std::vector<SXMelodyNote*> result;
    if (notes)
        result.reserve(static_cast<size_t>(notes->getCount()));
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        result.push_back(note);
    return result;
}

std::vector<SXMelodyNote*> SXGetNotesBackwards(const ZKList* notes) {
    std::vector<SXMelodyNote*> result = SXGetNotes(notes);
    std::reverse(result.begin(), result.end());
    return result;
}

int32_t SXFindNoteInList(const ZKList* notes, SXMelodyNote* note) {
    // Mostly it is the list that the note knows its place in.
    for (const bool inSource : {false, true}) {
        // The reported index is only a hint, as it may belong to another list. It counts only if
        // this list holds the very same note there; otherwise the whole list is searched.
        const int32_t index = note->getIndexInContext(inSource);
        if (index >= 0 && index < notes->getCount() && notes->getObjectAtIndex(index) == note)
            return index;
    }
    return notes->getIndexOfObjectIdenticalTo(note);
}

bool SXFollowEachOther(const ZKList* notes) {
    if (!notes || notes->getCount() == 0)
        return false;
    const int32_t first = notes->getFirstObject<SXMelodyNote>()->getIndexInContext(false);
    const int32_t last = notes->getLastObject<SXMelodyNote>()->getIndexInContext(false);
    // Expects the notes in melody order. Indices 4 to 7 span four places, so four notes have no
    // other between them, but three notes leave one out.
    return first >= 0 && last - first + 1 == notes->getCount();
}

ZKRef<ZKList> SXNewLooseList() {
    ZKRef<ZKList> list = ZKNew<ZKList>();
    // Something else must keep the objects alive for as long as the list is used.
    list->setDoesNotRetainObjects();
    return list;
}

ZKRef<ZKList> SXNewLooseList(const ZKList* objects) {
    ZKRef<ZKList> list = SXNewLooseList();
    if (objects)
        for (ZKObject* object : *objects)
            list->addObject(object);
    return list;
}

void SXRemoveNonTonalNotesFromEnd(ZKList* notes, int32_t smallestCount) {
    // The count is tested first, so with a smallest count of 0 an emptied list is never asked for
    // its last note.
    while (notes->getCount() > smallestCount && notes->getLastObject<SXMelodyNote>()->isNonTonal())
        notes->removeLastObject();
}

void SXRemoveNonTonalNotesFromStart(ZKList* notes, int32_t smallestCount) {
    while (notes->getCount() > smallestCount && notes->getFirstObject<SXMelodyNote>()->isNonTonal())
        notes->removeObjectAtIndex(0);
}
