/*
 * Describes the stored state of a split view's pane to the framework, each field under its own
 * name, with the view given as a relationship to one ZKView instead of a plain field.
 */
#include "ZKUserInterface/Views/ZKSplitViewItem.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Views/ZKView.h"

ZK_DESCRIBE(ZKSplitViewItem)
    .field<&ZKSplitViewItem::_canCollapse>("_canCollapse")
    .field<&ZKSplitViewItem::_isCollapsed>("_isCollapsed")
    .field<&ZKSplitViewItem::_minSize>("_minSize")
    .field<&ZKSplitViewItem::_maxSize>("_maxSize")
    .toOne<&ZKSplitViewItem::_view>("_view", "ZKView")
    .field<&ZKSplitViewItem::_deviderRect>("_deviderRect")
    .field<&ZKSplitViewItem::_autoscrollingKind>("_autoscrollingKind")
    .field<&ZKSplitViewItem::_preferesResizing>("_preferesResizing");
