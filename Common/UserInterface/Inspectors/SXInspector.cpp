/*
 * Gives inspectors a plain strip as their view and updates them after an undo. They observe undo
 * managers from the moment the view is installed; removing the view, breaking the responder chain
 * and releasing each end that.
 */
#include "Common/UserInterface/Inspectors/SXInspector.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Views/ZKView.h"

#include <cmath>

ZK_DESCRIBE(SXInspector);

namespace {

ZKNotificationCenter* getCenter() { return ZKNotificationCenter::getDefaultCenter(); }

} // namespace

void SXInspector::loadView() {
    const ZKRef<ZKView> view = ZKNew<ZKView>();
    view->setFrame({0, 0, 500, 20});
    view->setAutoresizesSubviews(true);
    view->setAutoresizingMask(ZKViewWidthSizable);
    setView(view);
}

void SXInspector::installViewInView(ZKView* superview, ZKRect rect) {
    const float height = getView()->getFrame().height;
    // A rectangle at y 30 that is 10 high becomes one at 25 that is 20 high, for a strip of 20.
    // The shift is cut to whole pixels.
    if (rect.height < height) {
        rect.y -= std::trunc((height - rect.height) / 2);
        rect.height = height;
    }
    Inherited::installViewInView(superview, rect);
    // Only a name is given, and handleNotification looks at no sender either, so any undo manager
    // that posts it causes an update.
    getCenter()->addObserver(this, "ZKUndoManagerDidPerformNotification"_zk);
    superview->setNeedsDisplay();
}

void SXInspector::removeViewFromSuperview() {
    getCenter()->removeObserver(this);
    Inherited::removeViewFromSuperview();
}

void SXInspector::breakResponderChain() {
    getCenter()->removeObserver(this);
    Inherited::breakResponderChain();
}

void SXInspector::handleNotification(ZKNotification* notification) {
    if (notification->getName()->isEqual("ZKUndoManagerDidPerformNotification"_zk))
        updateFromSelection(true);
}

void SXInspector::releaseObjects() {
    getCenter()->removeObserver(this);
    Inherited::releaseObjects();
}
