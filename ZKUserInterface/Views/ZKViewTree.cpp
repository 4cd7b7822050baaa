/*
 * Keeps the tree of views: subviews are added, removed and reordered here, and questions about
 * root view, window and enclosing views are answered by walking up the superviews. The order in
 * the list is also the drawing order, with the first view at the back. A subtree is told when it
 * enters or leaves a root view, and the notice of leaving goes out while it is still attached.
 * Since a list may hold the last reference to a view, methods that take one out keep their own
 * until they are done.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "ZKUserInterface/Views/ZKView.h"
#include "ZKUserInterface/Windows/ZKViewController.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

// -- Adding and removing

void ZKView::addSubview(ZKView* view) {
    ZKAssert(view);
    ZKAssert(!_subviews->containsObject(view));
    // A view counts as its own ancestor, so this also rules out adding a view to itself. Either
    // case would make a loop that the walks up the tree never leave.
    ZKAssert(!view->isAncestorOf(this));
    _subviews.add(view);
    // The superview is set before the notice, because viewDidMoveToRootView asserts that a root
    // view can be reached.
    view->setSuperview(this);
    setNeedsDisplayInRect(view->getDrawingFrame());
    if (getRootView())
        view->viewDidMoveToRootView();
}

void ZKView::insertSubview(ZKView* view, int32_t position, ZKView* relativeView) {
    // Positions up to Below need relativeView to be a subview, or the assertion fails; the others
    // ignore it. In a list A, B, C, Above B gives index 2 and Below B gives 1.
    const int32_t relativeIndex = position <= Below ? _subviews.indexOf(relativeView) : 0;
    ZKAssert(relativeIndex != -1);
    const int32_t index = position == Above   ? relativeIndex + 1
                          : position == Below ? relativeIndex
                          : position == OnTop ? _subviews.getCount()
                                              : 0;
    _subviews.insert(view, index);
    view->setSuperview(this);
    setNeedsDisplayInRect(view->getDrawingFrame());
}

void ZKView::removeSubview(ZKView* view) {
    ZKAssert(view);
    ZKAssert(view->getSuperview() == this);
    ZKAssert(_subviews->containsObject(view));
    const ZKRef<ZKView> kept = view;
    // The redraw and the notice come before the superview is cleared: the view has to find its
    // root view to hand back the focus.
    setNeedsDisplayInRect(view->getDrawingFrame());
    if (getRootView())
        view->viewWillLeaveRootView();
    view->setSuperview(nullptr);
    _subviews.remove(view);
}

void ZKView::removeFromSuperview() {
    ZKAssert(_superview);
    _superview->removeSubview(this);
}

// Unlike removeFromSuperview, this accepts a view that has no superview.
void ZKView::detachFromSuperview() {
    if (_superview)
        _superview->removeSubview(this);
}

void ZKView::moveToSuperview(ZKView* view) {
    // Between the two calls no superview may be holding the view.
    const ZKRef<ZKView> self = this;
    detachFromSuperview();
    view->addSubview(this);
}

void ZKView::removeAllSubviews() {
    while (!_subviews.isEmpty())
        ZKRef<ZKView>(_subviews.getLast())->removeFromSuperview();
}

void ZKView::moveSubviewsToView(ZKView* view) {
    // Taking the first view each time keeps the order. The target must be another view, as
    // otherwise the list would never become empty.
    while (!_subviews.isEmpty())
        ZKRef<ZKView>(_subviews.getFirst())->moveToSuperview(view);
}

void ZKView::setSubviews(ZKList* subviews) {
    ZKAssert(subviews);
    // Only places in the list are filled anew; no superview is set and no notice goes out. The new
    // list therefore has to hold the same views in another order, of which just the count is
    // checked here.
    ZKAssert(subviews->getCount() == _subviews.getCount());
    const ZKRef<ZKList> kept = subviews;
    for (int32_t index = 0; index < subviews->getCount(); ++index)
        _subviews->setObjectAtIndex(subviews->getObjectAtIndex(index), index);
}

void ZKView::sendToBack() {
    const int32_t index = _superview ? _superview->_subviews.indexOf(this) : -1;
    // Both a missing superview and a view already at the back end here.
    if (index > 0) {
        const ZKRef<ZKView> self = this;
        // The list is changed directly, so the view keeps its superview and is not told that it
        // leaves.
        _superview->_subviews.removeAtIndex(index);
        _superview->_subviews.insert(this, 0);
        _superview->setNeedsDisplayInRect(getDrawingFrame());
    }
}

void ZKView::bringToFront() {
    const int32_t index = _superview ? _superview->_subviews.indexOf(this) : -1;
    if (index != -1 && index != _superview->_subviews.getCount() - 1) {
        const ZKRef<ZKView> self = this;
        _superview->_subviews.removeAtIndex(index);
        _superview->_subviews.add(this);
        _superview->setNeedsDisplayInRect(getDrawingFrame());
    }
}

// -- Coming into a window and leaving it

void ZKView::viewDidMoveToRootView() {
    ZKAssert(getRootView());
    const ZKRef<ZKView> self = this;
    for (int32_t index = _subviews.getCount(); index-- > 0;)
        if (index < _subviews.getCount())
            _subviews[index]->viewDidMoveToRootView();
    // Subviews hear first, so the controller finds everything below its view already installed.
    if (const ZKRef<ZKViewController> controller = ZKCast<ZKViewController>(_nextResponder))
        controller->viewWasInstalled();
}

void ZKView::viewWillLeaveRootView() {
    const ZKRef<ZKView> self = this;
    for (int32_t index = _subviews.getCount(); index-- > 0;)
        if (index < _subviews.getCount())
            _subviews[index]->viewWillLeaveRootView();
    // This has to precede the next call, which would otherwise leave the focus on this view as the
    // default one.
    if (ZKRootView* rootView = getRootView(); rootView && rootView->getDefaultFirstResponder() == this)
        rootView->setDefaultFirstResponder(nullptr); // keys are for views that are seen
    returnFirstResponderToDefault();
    if (const ZKRef<ZKViewController> controller = ZKCast<ZKViewController>(_nextResponder))
        controller->viewWillBeRemoved();
}

void ZKView::setWindow(ZKWindow* window) {
    ZKLog("ZKView::setWindow() is obsolete.");
    if (window)
        setNeedsDisplay();
    _window = window;
}

ZKWindow* ZKView::getWindow() {
    if (ZKRootView* rootView = getRootView())
        return rootView->getAssignedWindow();
    // Without a root view, the topmost view's own pointer decides, not the one stored in this
    // view.
    return _superview ? _superview->getWindow() : _window;
}

bool ZKView::isInActiveWindow() {
    ZKRootView* rootView = getRootView();
    ZKWindow* window = rootView ? rootView->getAssignedWindow() : nullptr;
    // A view without a window counts as active.
    return !window || window->isActive();
}

// -- Looking around

ZKRootView* ZKView::getRootView() {
    ZKView* top = this;
    while (top->_superview)
        top = top->_superview;
    // The topmost view may be an ordinary one that is not in a window yet; then there is no root
    // view.
    return top->isRootView() ? static_cast<ZKRootView*>(top) : nullptr;
}

// True for the view itself as well, and false for null.
bool ZKView::isAncestorOf(ZKView* view) {
    while (view && view != this)
        view = view->_superview;
    return view == this;
}

ZKView* ZKView::getSuperviewOfClass(ZKString* classname) {
    for (ZKView* view = _superview; view; view = view->_superview)
        if (view->isKindOfClassWithName(classname))
            return view;
    return nullptr;
}

ZKClipView* ZKView::getEnclosingClipView() {
    // The class table itself is compared, so a subclass of the clip view with its own table is
    // passed over.
    for (ZKView* view = _superview; view; view = view->_superview)
        if (&view->getClassTable() == ZKTableOfClass<ZKClipView>)
            return static_cast<ZKClipView*>(view);
    return nullptr;
}

ZKScrollView* ZKView::getEnclosingScrollView() {
    return static_cast<ZKScrollView*>(getSuperviewOfClass("ZKScrollView"_zk));
}

void ZKView::applyToSubviews(ZKLocale* locale, ZKString* table) {
    // Nothing is changed at this level; the call just travels down and ends at views without
    // subviews, unless an override does more.
    for (ZKView* view : _subviews)
        view->applyToSubviews(locale, table);
}
