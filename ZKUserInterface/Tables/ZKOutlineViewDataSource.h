#pragma once

#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <cstdint>

/// Knows the items of an outline. Items are objects of its own, told apart by identity.
class ZKOutlineViewDataSource {
public:
    virtual ~ZKOutlineViewDataSource() = default;

    /// Null for an item that has no children; null stands for the top level.
    virtual ZKList* getChildrenOfItem(ZKOutlineView* outlineView, ZKObject* item) { return nullptr; }
    virtual ZKObject* getObjectValueOfItem(ZKOutlineView* outlineView, ZKObject* item, ZKTableColumn* column) {
        return nullptr;
    }
    virtual void setObjectValueOfItem(ZKOutlineView* outlineView, ZKObject* value, ZKObject* item,
                                      ZKTableColumn* column) {}
    /// The user has dragged items to another place: among the children of the new parent, where the index counts those
    /// that stay. Answers whether they were moved.
    virtual bool moveItems(ZKList* items, ZKObject* parent, int32_t index) { return false; }
    virtual ZKObject* getObjectForItem(ZKOutlineView* outlineView, ZKObject* item) { return item; }
};
