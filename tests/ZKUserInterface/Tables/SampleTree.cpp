/*
 * Carries out moves in the tree and registers its two classes, with "select" as a method that can
 * be called by name.
 */
#include "tests/ZKUserInterface/Tables/SampleTree.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"

ZK_DESCRIBE(SampleNode);
ZK_DESCRIBE(SampleTree).method<&SampleTree::select>("select");

bool SampleTree::moveItems(ZKList* items, ZKObject* parent, int32_t index) {
    // Takes itself as a parameter in order to recurse. It goes through all folders, as the item's
    // parent is not known; files end the descent.
    const auto remove = [&](auto& self, SampleNode* node, ZKObject* item) -> void {
        if (!node->children)
            return;
        node->children->removeObjectIfPresent(item);
        for (SampleNode* child : ZKEach<SampleNode>(node->children))
            self(self, child, item);
    };
    // Everything is removed before anything is inserted, so the index counts without the moved
    // items: A B C D with A and C moved to 1 becomes B A C D, and the log ends with "to top 2",
    // the place of the last one.
    for (ZKObject* item : *items)
        remove(remove, root, item);
    for (ZKObject* item : *items) {
        note("move ", item);
        getChildren(parent)->insertObjectAtIndex(item, index++);
    }
    log += "to " + (parent ? static_cast<SampleNode*>(parent)->name : "top") + " " + std::to_string(index - 1) + "; ";
    return true;
}
