/*
 * Checks the objects of an archive by their class and by the nesting of their collections.
 * ZKAreCollectionsWithinReach sends the whole deque through one NestingGauge, whose measure goes
 * down by way of measureObjects for lists and measureLists for dictionaries and comes back with a
 * depth. The gauge keeps finished depths and the last class that was no collection, so later
 * objects profit from earlier ones.
 */
#include "ZKFoundation/Archives/ZKArchivedObjects.h"

#include "ZKFoundation/Archives/ZKObjectNumbers.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassDescription.h"

#include <algorithm>

bool ZKIsClassExpected(ZKClassDescription* description, ZKList* expectedClassnames) {
    if (!expectedClassnames)
        return true;
    // An empty list is not the same as none: it still limits the reader to these classes and their
    // subclasses.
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
    return !table || table->getFactory();
}

namespace {

constexpr int32_t deepestNesting = 512;

class NestingGauge {
public:
    explicit NestingGauge(bool allowsCircles) : _allowsCircles(allowsCircles) {}

    /// How many collections lie within each other here, this one included. Once that is more than `deepestNesting` the
    /// number means nothing else.
    int32_t measure(ZKObject* object, int32_t level = 1) {
        const ZKClassTable* table = object ? &object->getClassTable() : nullptr;
        if (!table || table == _lastOtherTable)
            return 0;
        // The static casts further down rest on this test and the next.
        const bool isList = table->isSubclassOf(_listTable);
        if (!isList && !table->isSubclassOf(_dictionaryTable)) {
            _lastOtherTable = table;
            return 0;
        }
        // With 513 lists inside each other the innermost returns 513 and the 512 around it add 1
        // each: the outermost gets 1025 and is refused.
        if (level > deepestNesting)
            return level;
        if (const int32_t* depth = _depths.find(object))
            return *depth == isOpen && !_allowsCircles ? deepestNesting + 1 : *depth;

        // Has to be entered before going down. Without it a list that holds itself would run on to
        // the level limit and be refused even where circles are allowed.
        _depths.add(object, isOpen);
        const int32_t depth = 1 + (isList ? measureObjects(static_cast<ZKList*>(object), level)
                                          : measureLists(static_cast<ZKDictionary*>(object), level));
        *_depths.find(object) = depth;
        return depth;
    }

private:
    static constexpr int32_t isOpen = 0; ///< its depth is just being measured

    int32_t measureObjects(ZKList* list, int32_t level) {
        int32_t depth = 0;
        for (ZKObject* object : *list) {
            depth = std::max(depth, measure(object, level + 1));
            if (depth > deepestNesting)
                break;
        }
        return depth;
    }

    // Keys and objects are lists themselves, so a dictionary that holds one text under one key
    // measures 2, not 1.
    int32_t measureLists(ZKDictionary* dictionary, int32_t level) {
        return std::max(measure(dictionary->getKeys(), level + 1), measure(dictionary->getObjects(), level + 1));
    }

    // Dereferenced at once: both classes need their tables before a gauge is made.
    const ZKClassTable& _listTable = *ZKClassTable::find("ZKList");
    const ZKClassTable& _dictionaryTable = *ZKClassTable::find("ZKDictionary");
    const ZKClassTable* _lastOtherTable = nullptr; ///< most objects are of the same class as the one before
    const bool _allowsCircles;
    ZKObjectNumbers _depths;
};

} // namespace

bool ZKAreCollectionsWithinReach(const ZKArchivedObjects& objects, bool allowsCircles) {
    NestingGauge gauge(allowsCircles);
    for (const ZKRef<ZKObject>& object : objects)
        if (gauge.measure(object) > deepestNesting)
            return false;
    return true;
}
