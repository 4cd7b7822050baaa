#pragma once

#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// Knows the items of a column browser. Null stands for the root, whose children are in the first column.
class ZKBrowserDataSource {
public:
    virtual ~ZKBrowserDataSource() = default;

    /// Asked once for each item, until the browser reloads its data.
    virtual ZKList* browserChildrenOfItem(ZKBrowser* browser, ZKObject* item) { return nullptr; }
    virtual ZKString* browserTitleOfItem(ZKBrowser* browser, ZKObject* item);
    /// Whether it has children.
    virtual bool browserIsItemExpandable(ZKBrowser* browser, ZKObject* item);
    /// For a drag that is about to begin. False stops it.
    virtual bool browserWriteItemsToPasteboard(ZKBrowser* browser, ZKList* items, ZKPasteboard* pasteboard) {
        return false;
    }
    /// Of the column with the item's children, where columns can be resized.
    virtual float browserWidthOfColumnForItem(ZKBrowser* browser, ZKObject* item) { return 200; }
    virtual void browserColumnWidthDidChange(ZKBrowser* browser, float width, ZKObject* item) {}
    /// -1 is the browser's.
    virtual float browserRowHeightForItem(ZKBrowser* browser, ZKObject* item) { return -1; }
};
