#pragma once

#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// Hears of items that are opened and closed, and decorates them.
class ZKOutlineViewDelegate {
public:
    virtual ~ZKOutlineViewDelegate() = default;

    virtual void outlineViewWillExpandItem(ZKOutlineView* outlineView, ZKObject* item) {}
    virtual void outlineViewWillCollapseItem(ZKOutlineView* outlineView, ZKObject* item) {}
    virtual void outlineViewDidExpandItem(ZKOutlineView* outlineView, ZKObject* item) {}
    virtual void outlineViewDidCollapseItem(ZKOutlineView* outlineView, ZKObject* item) {}
    /// Null leaves each of these as it is.
    virtual ZKColor* getBackgroundColorOfItem(ZKOutlineView* outlineView, ZKObject* item, ZKTableColumn* column) {
        return nullptr;
    }
    virtual ZKColor* getTextColorOfItem(ZKOutlineView* outlineView, ZKObject* item, ZKTableColumn* column) {
        return nullptr;
    }
    virtual ZKFont* getFontOfItem(ZKOutlineView* outlineView, ZKObject* item, ZKTableColumn* column) { return nullptr; }
    /// Stands where other items have their triangle.
    virtual ZKImage* getIconOfItem(ZKOutlineView* outlineView, ZKObject* item) { return nullptr; }
};
