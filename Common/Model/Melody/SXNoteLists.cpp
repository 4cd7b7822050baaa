#include "Common/Model/Melody/SXNoteLists.h"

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

ZKRef<ZKList> SXNewLooseList() {
    ZKRef<ZKList> list = ZKNew<ZKList>();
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
    while (notes->getCount() > smallestCount && notes->getLastObject<SXMelodyNote>()->isNonTonal())
        notes->removeLastObject();
}

void SXRemoveNonTonalNotesFromStart(ZKList* notes, int32_t smallestCount) {
    while (notes->getCount() > smallestCount && notes->getFirstObject<SXMelodyNote>()->isNonTonal())
        notes->removeObjectAtIndex(0);
}
