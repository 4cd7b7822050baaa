#pragma once

#include "ZKFoundation/Archives/ZKObjectNumbers.h"
#include "ZKFoundation/Runtime/ZKRef.h"

// What readers of both kinds ask before they trust an archive.

/// "ZKOA": begins a chunk file.
constexpr int32_t ZKChunkFileMagic = 0x5A4B4F41;

/// Whether a reader that expects objects of these classes and their subclasses may meet this one. Texts, numbers, data
/// and collections are always expected; without a list every class is.
bool ZKIsClassExpected(ZKClassDescription* description, ZKList* expectedClassnames);

/// False for a class without objects of its own, such as an abstract one.
bool ZKHasClassObjects(ZKClassDescription* description);

/// Finds lists and dictionaries that lie within each other so deeply that whoever follows them would fall.
class ZKNestingCheck {
public:
    /// Some programs make lists that hold themselves. A reader that knows what it expects does not expect those.
    explicit ZKNestingCheck(bool allowsCircles);

    bool accepts(ZKObject* object) { return measure(object, 1) <= deepestNesting; }

private:
    static constexpr int32_t deepestNesting = 512;
    static constexpr int32_t isOpen = 0; ///< its depth is just being measured

    /// How many collections lie within each other here, this one included. Once that is more than `deepestNesting` the
    /// number means nothing else.
    int32_t measure(ZKObject* object, int32_t level);
    int32_t measureObjects(ZKList* list, int32_t level);

    const ZKClassTable* _lastOtherTable = nullptr; ///< most objects are of the same class as the one before
    const bool _allowsCircles;
    ZKObjectNumbers _depths;
};
