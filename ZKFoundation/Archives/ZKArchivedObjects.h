#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <deque>

// What both kinds of readers ask of an archive before they trust it.

using ZKArchivedObjects = std::deque<ZKRef<ZKObject>>;

/// Whether a reader that expects objects of these classes and their subclasses may meet this one. Texts, numbers, data
/// and collections are always expected; without a list every class is.
bool ZKIsClassExpected(ZKClassDescription* description, ZKList* expectedClassnames);

/// False for a class without objects of its own, such as an abstract one.
bool ZKHasClassObjects(ZKClassDescription* description);

/// False when lists and dictionaries lie within each other so deeply that whoever follows them would fall. One that
/// comes back to itself is refused on request only: some programs make such lists.
bool ZKAreCollectionsWithinReach(const ZKArchivedObjects& objects, bool allowsCircles);
