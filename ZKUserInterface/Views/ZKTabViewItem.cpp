/*
 * Describes the fields of a tab view's page to the runtime, and finds where the keyboard enters
 * that page. The search starts at the stored target and runs forwards from the first one,
 * backwards from the last.
 */
#include "ZKUserInterface/Views/ZKTabViewItem.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Views/ZKTabView.h"

ZK_DESCRIBE(ZKTabViewItem)
    .toOne<&ZKTabViewItem::_view>("_view", "ZKView")
    .toOne<&ZKTabViewItem::_identifier>("_identifier", "ZKObject")
    .toOne<&ZKTabViewItem::_tabView>("_tabView", "ZKTabView")
    .toOne<&ZKTabViewItem::_initialFirstResponder>("_initialFirstResponder", "ZKView")
    .field<&ZKTabViewItem::_title>("_title")
    .field<&ZKTabViewItem::_additionalTitle>("_additionalTitle")
    .toOne<&ZKTabViewItem::_firstKeyboardNavigationTarget>("_firstKeyboardNavigationTarget", "ZKView")
    .toOne<&ZKTabViewItem::_lastKeyboardNavigationTarget>("_lastKeyboardNavigationTarget", "ZKView");

ZKView* ZKTabViewItem::getFirstValidKeyboardNavigationTarget() {
    ZKView* view = getFirstKeyboardNavigationTarget();
    // A missing target gives null at once; the chain is followed only when the target itself
    // refuses the keyboard.
    return !view || view->canBecomeKeyView() ? view : view->getNextValidKeyView();
}

ZKView* ZKTabViewItem::getLastValidKeyboardNavigationTarget() {
    ZKView* view = getLastKeyboardNavigationTarget();
    return !view || view->canBecomeKeyView() ? view : view->getPreviousValidKeyView();
}
