// How a split view shares its room among its panes.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "ZKUserInterface/Views/ZKSplitView.h"

#include <algorithm>
#include <cmath>

// The rectangle is a copy, so the caller's own stays as it is. Panes side by side have their
// length in the width, stacked ones in the height.
ZKRect ZKSplitView::withLength(ZKRect rect, float length) const {
    (_isVertical ? rect.width : rect.height) = length;
    return rect;
}

ZKRect ZKSplitView::moveAlong(ZKRect rect, float distance) const {
    (_isVertical ? rect.x : rect.y) += distance;
    return rect;
}

void ZKSplitView::postNotification(const char* name) {
    // Posted for idle time and coalesced by sender, so observers cannot count on one notification
    // for each layout.
    ZKNotificationCenter::getDefaultCenter()->postNotification(
        ZKString::createStaticWithConstCString(name), this, nullptr, ZKPostWhenIdle, ZKNotificationCoalescingOnSender);
}

void ZKSplitView::updateSubviews() {
    // Brings the subviews in line with the collapsed flags. It has to run before the layout, as
    // setIsCollapsed changes the flag alone.
    for (ZKSplitViewItem* item : _items) {
        ZKView* view = item->getView();
        if (view && !item->isCollapsed() && !view->getSuperview())
            addSubview(view);
        else if (view && item->isCollapsed())
            view->detachFromSuperview();
    }
}

// -- One pane

bool ZKSplitView::canResizeItem(const ZKSplitViewItem* item, float delta) const {
    const float length = getLength(item->getView()->getFrame());
    // A pane that stands exactly at its limit cannot go further that way. The sign of delta alone
    // picks the limit that is tested.
    return delta > 0 ? length < getLength(item->getMaxSize()) : length > getLength(item->getMinSize());
}

namespace {

ZKScrollView* findScrollView(ZKView* view) {
    // Looks at the view itself and then at its direct subviews, no deeper.
    if (auto* scrollView = ZKCast<ZKScrollView>(view))
        return scrollView;
    return view->getSubviews()->getFirstObject<ZKScrollView>();
}

} // namespace

// Answers the change that really took place, which the limits may have cut. A pane of 100 with a
// minimum of 80 and a delta of -50 becomes 80 and answers -20, so the caller still has -30 to
// place.
float ZKSplitView::resizeItem(ZKSplitViewItem* item, float delta) {
    constexpr int32_t keepsFarEdge = 2;
    const ZKRef<ZKView> view = item->getView();
    const float length = getLength(view->getFrame());
    float newLength = length + delta;
    if (newLength > getLength(item->getMaxSize()))
        newLength = getLength(item->getMaxSize());
    else
        newLength = std::max(newLength, getLength(item->getMinSize()));
    ZKScrollView* scrollView = item->getAutoscrollingKind() == keepsFarEdge ? findScrollView(view) : nullptr;
    if (scrollView && newLength != length) {
        // What the pane gains is taken off the scroll position. At position 300 with length 100
        // the far edge shows 400; grown to 120 the position is 280, and the edge still shows 400.
        ZKPoint position = scrollView->getClipView()->getScrollPosition();
        (_isVertical ? position.x : position.y) -= newLength - length;
        scrollView->getClipView()->scrollToPoint(position);
    }
    view->changeFrame(withLength(view->getFrame(), newLength));
    return newLength - length;
}

// -- All of them

// Each takes a share of whole pixels, as large as itself. Answers what nobody has taken.
float ZKSplitView::distributeSize(float delta, const Items& items) {
    // Measured before any pane changes. Each pane's own length is read just before its turn, so
    // the shares refer to the old sizes throughout.
    float total = 0;
    for (const ZKSplitViewItem* item : items)
        total += getLength(item->getView()->getFrame());
    float rest = delta;
    for (ZKSplitViewItem* item : items) {
        if (rest == 0)
            break;
        // Panes that have no length at all share equally, which also avoids a division by zero.
        const float part =
            total > 0 ? getLength(item->getView()->getFrame()) / total : 1 / static_cast<float>(items.size());
        const float share = std::abs(part * delta);
        // Halves are rounded down, but a share below 1 counts as a whole pixel, so that small
        // rests find a taker. Panes of 100 and 300 with a delta of 10 have shares of 2.5 and 7.5,
        // take 2 and 7 and leave 1 for the next round.
        const float whole = share > 0 && share < 1 ? 1 : std::trunc(share + 0.499999f);
        // The share is capped by the rest, so that rounding cannot hand out more than there is;
        // copysign gives it back the direction of delta.
        rest -= resizeItem(item, std::copysign(std::min(whole, std::abs(rest)), delta));
    }
    return rest;
}

void ZKSplitView::adjustSubviews() {
    // While turn resizes the window, a layout would squeeze the panes to a size that is only
    // passing.
    if (_isTurning)
        return;
    updateSubviews();
    const Items items = findVisibleItems();
    if (items.empty())
        return;
    // What remains after dividers and panes: above zero the panes have to grow, below zero they
    // have to shrink.
    float delta = getLength(getBounds()) - dividerThickness * static_cast<float>(items.size() - 1);
    for (const ZKSplitViewItem* item : items)
        delta -= getLength(item->getView()->getFrame());

    // Takes delta by reference, so each call tests the limits against what is left at that moment.
    const auto findResizable = [&](bool onlyPreferred) {
        Items resizable;
        std::ranges::copy_if(items, std::back_inserter(resizable), [&](const ZKSplitViewItem* item) {
            return canResizeItem(item, delta) && (item->preferesResizing() || !onlyPreferred);
        });
        return resizable;
    };
    // The panes that prefer resizing get the first go. The others are drawn in below only if
    // something is left.
    if (delta != 0)
        delta = distributeSize(delta, findResizable(true));
    // Repeats because panes that reach their limits leave a rest for those that still have room.
    // It ends when nothing is left, when a round changes nothing, or when delta is not finite.
    for (float before = 0; delta != 0 && delta != before && std::isfinite(delta);) {
        const Items resizable = findResizable(false);
        // Every visible pane is at its limit. The layout still goes on, with the rest left over.
        if (resizable.empty()) {
            ZKLog("Split-View Resize Error");
            break;
        }
        before = delta; // a rest that is too small for anybody stays
        delta = distributeSize(delta, resizable);
    }
    fillAcross(items);
    layoutItems(items);
    postNotification("ZKSplitViewDidResizeNotification");
}

void ZKSplitView::fillAcross(const Items& items) {
    for (const ZKSplitViewItem* item : items) {
        const ZKRef<ZKView> view = item->getView();
        ZKRect frame = view->getFrame();
        (_isVertical ? frame.height : frame.width) = _isVertical ? getBounds().height : getBounds().width;
        view->changeFrame(frame);
    }
}

void ZKSplitView::layoutItems(const Items& items) {
    float place = 0;
    for (ZKSplitViewItem* item : items) {
        const ZKRef<ZKView> view = item->getView();
        const ZKRect size = view->getBounds();
        // Places the pane behind those before it: with lengths of 100 and 200 the second starts at
        // 100 plus one divider. The last pane gets a divider rectangle too, although
        // adjustSubviews reserves no room for one there.
        view->changeFrame(moveAlong(size, place));
        place += getLength(size);
        item->setDividerRect(withLength(moveAlong(size, place), dividerThickness));
        place += dividerThickness;
    }
}

void ZKSplitView::sizeToFit() {
    const Items items = findVisibleItems();
    if (items.empty())
        return;
    ZKSize all;
    for (const ZKSplitViewItem* item : items) {
        item->getView()->setFrameSize(item->getMinSize());
        // Read back after setting, so the sum goes by the size that the view really has.
        const ZKRect frame = item->getView()->getFrame();
        all = _isVertical ? ZKSize{all.width + frame.width, std::max(all.height, frame.height)}
                          : ZKSize{std::max(all.width, frame.width), all.height + frame.height};
    }
    (_isVertical ? all.width : all.height) += dividerThickness * static_cast<float>(items.size() - 1);
    setFrameSize(all);
}

// -- A pane that wants another size

// Null when the others cannot make up for it.
ZKSplitViewItem* ZKSplitView::findItemToResize(ZKView* subview, float dh) const {
    // Only stacked panes and changes of height are handled here; in other cases the callers turn
    // to the superview.
    ZKSplitViewItem* item = getItemForView(subview);
    if (_isVertical || dh == 0 || !item)
        return nullptr;
    float total = 0;
    float smallest = 0;
    float largest = 0;
    for (const ZKSplitViewItem* other : findVisibleItems())
        if (other != item) {
            total += other->getView()->getFrame().height;
            smallest += other->getMinSize().height;
            largest += other->getMaxSize().height;
        }
    const float height = subview->getFrame().height + dh;
    // Growth must be covered by what the others can give up, shrinking by what they can still
    // take. If the others total 300 with minimums of 250, a dh of 40 fits and one of 50 does not,
    // as the comparison is strict.
    const bool fits = dh > 0 ? total - smallest > dh && height < item->getMaxSize().height
                             : largest > total - dh && height > item->getMinSize().height;
    return fits ? item : nullptr;
}

bool ZKSplitView::canResizeSubview(ZKView* subview, float dw, float dh, ZKView* originView) {
    // The panes can settle it among themselves, so neither the superview nor the autoresizing mask
    // is asked.
    if (findItemToResize(subview, dh))
        return true;
    if (getSuperview() && !getSuperview()->canResizeSubview(this, dw, dh, originView))
        return false;
    return (dh == 0 || getAutoresizingMask() & ZKViewHeightSizable) &&
           (dw == 0 || getAutoresizingMask() & ZKViewWidthSizable);
}

void ZKSplitView::resizeToFitSubview(ZKView* subview, float dw, float dh, ZKView* originView) {
    if (_isVertical && dw != 0)
        ZKLog("Autoresizing due to setFrameSize() not fully implemented for vertical split views yet.");
    if (const ZKRef<ZKSplitViewItem> item = findItemToResize(subview, dh)) {
        const ZKRect frame = subview->getFrame();
        // The pane gets its new height first and is then pinned by equal limits. From 100 with a
        // dh of 20 it stands at 120, canResizeItem refuses it both ways, and adjustSubviews takes
        // the 20 from the others.
        subview->changeFrame({frame.x, frame.y, frame.width, frame.height + dh});
        const ZKSize smallest = item->getMinSize();
        const ZKSize largest = item->getMaxSize();
        // The real limits come back when the block is left, after adjustSubviews has run with the
        // pinned ones.
        const ZKScopeExit restore([&] {
            item->setMinSize(smallest);
            item->setMaxSize(largest);
        });
        const ZKSize held{frame.width + dw, frame.height + dh};
        item->setMinSize(held);
        item->setMaxSize(held);
        adjustSubviews();
        return;
    }
    if (getSuperview())
        getSuperview()->resizeToFitSubview(this, dw, dh, originView);
    // Read only after the superview has made room, since that may already have changed this frame.
    const ZKRect frame = getFrame();
    changeFrame({frame.x, frame.y, frame.width + dw, frame.height + dh});
}
