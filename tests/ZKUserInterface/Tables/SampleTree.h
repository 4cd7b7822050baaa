/*
 * Holds a tree of named nodes and offers it to outlines and browsers alike. Questions from either
 * end in getChildren and getName, so both kinds of view show the same nodes, and a null item
 * stands for the root. Renaming and moving change the nodes in place without telling the other
 * views, which have to be reloaded. Openings, closings, moves and selections go into one log.
 */
#pragma once

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKResponder.h"
#include "ZKUserInterface/Tables/ZKBrowserDataSource.h"
#include "ZKUserInterface/Tables/ZKOutlineView.h"

#include <memory>
#include <string>
#include <vector>

/// A folder or a file in a tree.
class SampleNode : public ZKObject {
    ZK_OBJECT(SampleNode, ZKObject)
public:
    // Only for folders, as a file has no list to add to. The result is a plain pointer; the
    // parent's list is what holds the child from here on.
    SampleNode* add(const char* childName, bool isFolder = false) {
        const ZKRef<SampleNode> child = ZKNew<SampleNode>();
        child->name = childName;
        // A new node begins with a list and so as a folder, which is why a file has to give it up.
        child->children = isFolder ? ZKNew<ZKList>() : nullptr;
        children->addObject(child);
        return child;
    }

    std::string name;
    ZKRef<ZKList> children = ZKNew<ZKList>(); ///< null for a file
};

/// Shows the tree in outlines and browsers, and writes down what it is told.
class SampleTree : public ZKResponder,
                   public ZKOutlineViewDataSource,
                   public ZKOutlineViewDelegate,
                   public ZKBrowserDataSource {
    ZK_OBJECT(SampleTree, ZKResponder)
public:
    // Null for a file, an empty list for an empty folder. The cast is unchecked, so items must be
    // nodes of this tree.
    ZKList* getChildren(ZKObject* item) { return (item ? static_cast<SampleNode*>(item) : root.get())->children; }
    static ZKString* getName(ZKObject* item) {
        return ZKString::createWithUTF8String(static_cast<SampleNode*>(item)->name);
    }

    ZKList* getChildrenOfItem(ZKOutlineView*, ZKObject* item) override { return getChildren(item); }
    ZKObject* getObjectValueOfItem(ZKOutlineView*, ZKObject* item, ZKTableColumn*) override { return getName(item); }
    void setObjectValueOfItem(ZKOutlineView*, ZKObject* value, ZKObject* item, ZKTableColumn*) override {
        // Expects a string; the cast does not check it.
        static_cast<SampleNode*>(item)->name = static_cast<ZKString*>(value)->getUTF8String();
    }
    bool moveItems(ZKList* items, ZKObject* parent, int32_t index) override;
    void outlineViewDidExpandItem(ZKOutlineView*, ZKObject* item) override { note("open ", item); }
    void outlineViewDidCollapseItem(ZKOutlineView*, ZKObject* item) override { note("close ", item); }

    ZKList* browserChildrenOfItem(ZKBrowser*, ZKObject* item) override {
        // Counts what browsers ask; outlines are left out.
        ++questions;
        return getChildren(item);
    }
    ZKString* browserTitleOfItem(ZKBrowser*, ZKObject* item) override { return getName(item); }
    // Tests whether there is a list, not whether it has entries: an empty folder can be expanded,
    // a file cannot.
    bool browserIsItemExpandable(ZKBrowser*, ZKObject* item) override { return getChildren(item); }
    void browserColumnWidthDidChange(ZKBrowser*, float width, ZKObject*) override { lastWidth = width; }

    void select(ZKAction*) { log += "select; "; }
    std::string takeLog() { return std::exchange(log, {}); }

    ZKRef<SampleNode> root = ZKNew<SampleNode>();
    std::string log;
    int questions = 0;
    float lastWidth = 0;

private:
    // For a node named Bass, "open " gives "open Bass; ". The item must not be null.
    void note(const char* what, ZKObject* item) { log += what + static_cast<SampleNode*>(item)->name + "; "; }
};
