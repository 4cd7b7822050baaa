#pragma once

#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <cstdint>
#include <unordered_map>

/// Finds views and menus of a document that lie within each other without an end, or in two places at once: whoever
/// walks through them would never come back. What it accepts has right superviews.
class ZKUIDTreeCheck {
public:
    bool accepts(ZKList* objects);

private:
    static constexpr int32_t deepestNesting = 512;

    bool add(ZKObject* child, ZKObject* parent);
    bool addChildren(ZKObject* object);
    bool hasEnd(ZKObject* object) const;

    std::unordered_map<ZKObject*, ZKObject*> _parents;
};
