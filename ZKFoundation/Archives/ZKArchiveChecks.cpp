/*
 * Decides whether objects from an archive are acceptable: by class, by whether that class can have
 * objects, and by how deeply lists and dictionaries are nested. measure and measureObjects call
 * each other down the graph, one level deeper each time, and note finished depths so that a shared
 * collection need not be walked again. These notes outlive a single check, so one ZKNestingCheck
 * can serve many objects.
 */
#include "ZKFoundation/Archives/ZKArchiveChecks.h"

#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassDescription.h"

#include <algorithm>

bool ZKIsClassExpected(ZKClassDescription* description, ZKList* expectedClassnames) {
    if (!expectedClassnames)
        return true;
    for (const char* always :
         {"ZKString", "ZKValue", "ZKData", "ZKDate", "ZKNull", "ZKList", "ZKDictionary", "ZKSet", "ZKStorage"})
        if (description->isKindOfClass(ZKString::createStaticWithConstCString(always)))
            return true;
    for (ZKString* classname : ZKEach<ZKString>(expectedClassnames))
        if (description->isKindOfClass(classname))
            return true;
    return false;
}

bool ZKHasClassObjects(ZKClassDescription* description) {
    const ZKClassTable* table = ZKClassTable::find(description->getClassname()->getCString());
    // A name without a class table passes; only a table without a factory gives false.
    return !table || table->getFactory();
}

ZKNestingCheck::ZKNestingCheck(bool allowsCircles) : _allowsCircles(allowsCircles) {}

int32_t ZKNestingCheck::measure(ZKObject* object, int32_t level) {
    const ZKClassTable* table = object ? &object->getClassTable() : nullptr;
    if (!table || table == _lastOtherTable)
        return 0;
    auto* list = ZKCast<ZKList>(object);
    auto* dictionary = ZKCast<ZKDictionary>(object);
    if (!list && !dictionary) {
        _lastOtherTable = table;
        return 0;
    }
    if (level > deepestNesting)
        return level;
    // An open entry means that the walk is back at a collection it is still inside. That counts 0
    // if circles are allowed, otherwise 513, one over the limit.
    if (const int32_t* depth = _depths.find(object))
        return *depth == isOpen && !_allowsCircles ? deepestNesting + 1 : *depth;

    _depths.add(object, isOpen);
    const int32_t depth =
        1 + (list ? measureObjects(list, level)
                  : std::max(measure(dictionary->getKeys(), level + 1), measure(dictionary->getObjects(), level + 1)));
    *_depths.find(object) = depth;
    return depth;
}

int32_t ZKNestingCheck::measureObjects(ZKList* list, int32_t level) {
    int32_t depth = 0;
    for (ZKObject* object : *list) {
        depth = std::max(depth, measure(object, level + 1));
        if (depth > deepestNesting)
            break;
    }
    return depth;
}
