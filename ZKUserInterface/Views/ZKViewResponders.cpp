/*
 * Links a view into the responder chain, moves the keyboard focus, and holds its tool tip, pointer
 * and menu. Events travel to an explicitly set next responder or else to the superview. Focus
 * changes go through the root view, so without one the requests have no effect. Tab follows
 * separate links between views, falling back on the superview's links where a view has none of its
 * own.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Graphics/ZKCursor.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <set>

// -- The chain

ZKResponder* ZKView::getNextResponder() { return _nextResponder ? _nextResponder.get() : _superview; }

ZKList* ZKView::getPreviousResponders() {
    // A subview whose next responder is some other object, such as a controller, is left out,
    // since it reaches this view only indirectly.
    ZKRef<ZKList> responders = ZKNew<ZKList>();
    for (ZKView* view : _subviews) {
        ZKResponder* next = view->getNextResponder();
        if (!next || next == this)
            responders->addObject(view);
    }
    responders->addObjectsFromList(_additionalPreviousResponders);
    // The list is autoreleased, so a caller that wants to keep it must retain it.
    return responders.autorelease();
}

void ZKView::breakResponderChain() {
    setContextMenu(nullptr);
    setNextKeyboardNavigationTarget(nullptr);
    setPreviousKeyboardNavigationTarget(nullptr);
    Inherited::breakResponderChain();
}

void ZKView::addAdditionalPreviousResponder(ZKResponder* responder) { _additionalPreviousResponders.add(responder); }

void ZKView::removeAdditionalPreviousResponder(ZKResponder* responder) {
    if (responder)
        _additionalPreviousResponders.remove(responder);
}

// -- The first responder

void ZKView::becomeFirstResponder() {
    if (canBecomeKeyView())
        setNeedsDisplay();
}

// The view always agrees to give up the focus here; a refusal has to come from an override.
bool ZKView::resignFirstResponder() {
    if (canBecomeKeyView())
        setNeedsDisplay();
    return true;
}

bool ZKView::isFirstResponder() {
    ZKRootView* rootView = getRootView();
    return rootView && rootView->getFirstResponder() == this;
}

bool ZKView::requestFirstResponder() {
    ZKRootView* rootView = getRootView();
    return rootView && rootView->makeFirstResponder(this);
}

void ZKView::returnFirstResponderToDefault() {
    // Being first responder implies that there is a root view, so the pointer below needs no
    // check.
    if (!isFirstResponder())
        return;
    ZKRootView* rootView = getRootView();
    // If this view is itself the default, the focus stays. A view about to leave must therefore
    // stop being the default before calling this.
    if (rootView->getDefaultFirstResponder() != this)
        rootView->makeFirstResponder(rootView->getDefaultFirstResponder());
}

// -- From view to view with the Tab key

namespace {

bool isFullKeyboardNavigationOn = false; // no part of the system switches it on

template <ZKView* (ZKView::*next)()>
ZKView* findValidKeyView(ZKView* start) {
    // The links may form a ring, even one that does not lead back to the start, such as A to B to
    // C to B. Remembering each visited view ends the walk at the second B. The start counts as
    // visited and is never the result.
    std::set<ZKView*> visited = {start};
    for (ZKView* view = (start->*next)(); view && visited.insert(view).second; view = (view->*next)())
        if (view->canBecomeKeyView())
            return view;
    return nullptr;
}

} // namespace

bool ZKView::canBecomeKeyView() { return isKeyboardNavigable() && isFullKeyboardNavigationOn; }

void ZKView::makeKeyView() {
    if (ZKRootView* rootView = getRootView())
        rootView->makeFirstResponder(this);
}

ZKView* ZKView::getNextKeyView() {
    if (_nextKeyboardNavigationTarget)
        return _nextKeyboardNavigationTarget;
    // A view without a link takes over the superview's target, not the superview itself. This
    // leads out of a group after its last linked view; at the top the answer is null.
    return _superview ? _superview->getNextKeyView() : nullptr;
}

ZKView* ZKView::getPreviousKeyView() {
    if (_previousKeyboardNavigationTarget)
        return _previousKeyboardNavigationTarget;
    return _superview ? _superview->getPreviousKeyView() : nullptr;
}

ZKView* ZKView::getNextValidKeyView() { return findValidKeyView<&ZKView::getNextKeyView>(this); }
ZKView* ZKView::getPreviousValidKeyView() { return findValidKeyView<&ZKView::getPreviousKeyView>(this); }

void ZKView::selectNextKeyView() {
    if (ZKView* view = getNextValidKeyView())
        view->makeKeyView();
}

void ZKView::selectPreviousKeyView() {
    if (ZKView* view = getPreviousValidKeyView())
        view->makeKeyView();
}

void ZKView::chainKeyViews(ZKList* views, bool closesRing) {
    // Both directions are set together, so that Shift-Tab retraces the way of Tab.
    const auto link = [](ZKView* from, ZKView* to) {
        from->setNextKeyboardNavigationTarget(to);
        to->setPreviousKeyboardNavigationTarget(from);
    };
    ZKView* first = nullptr;
    ZKView* last = nullptr;
    for (ZKView* view : ZKEach<ZKView>(views)) {
        if (last)
            link(last, view);
        else
            first = view;
        last = view;
    }
    // With A, B and C, closing the ring adds C to A. An empty list leaves both pointers null and a
    // single view leaves them equal, so neither gets a link to itself.
    if (closesRing && first != last)
        link(last, first);
}

void ZKView::chainSubviewsAsKeyViews() { chainKeyViews(getSubviews(), true); }

// -- Tool tip, pointer and menu

namespace {

// One switch for all views, not a setting of each.
bool areToolTipsShown = true;

} // namespace

void ZKView::setShowsToolTips(bool shows) { areToolTipsShown = shows; }
bool ZKView::showsToolTips() { return areToolTipsShown; }

void ZKView::setToolTip(ZKString* toolTip) { _toolTip = toolTip; }
ZKString* ZKView::getToolTip() { return _toolTip; }

void ZKView::showToolTip(ZKString* text, int32_t location, ZKRect rect) {
    ZKRootView* rootView = getRootView();
    if (!rootView)
        return;
    // Only the corner is converted, because views are shifted against each other but not scaled.
    const ZKPoint origin = convertPointToRootView({rect.x, rect.y});
    rootView->showToolTip(text, location, {origin.x, origin.y, rect.width, rect.height});
}

void ZKView::hideToolTip() {
    // A root view that inherits this method would otherwise call itself forever.
    if (ZKRootView* rootView = getRootView(); rootView && rootView != this)
        rootView->hideToolTip();
}

void ZKView::setCursor(ZKCursor* cursor) { _cursor = cursor; }
// The same pointer shape applies to the whole view; the point matters only to overrides.
ZKCursor* ZKView::getCursorAtPoint(ZKPoint point) { return _cursor; }
void ZKView::setContextMenu(ZKMenu* menu) { _contextMenu = menu; }
ZKMenu* ZKView::getContextMenu() { return _contextMenu; }
