/*
 * Settles which list a typed member holds: the given one if it accepts the element class,
 * otherwise a new, empty one.
 */
#include "ZKFoundation/Collections/ZKListOf.h"

ZKRef<ZKList> ZKTakeListOfClass(ZKList* list, const ZKClassTable* elementClass) {
    ZKRef<ZKList> taken = list;
    if (taken && taken->setElementClass(elementClass))
        return taken;
    taken = ZKNew<ZKList>();
    taken->setElementClass(elementClass);
    return taken;
}
