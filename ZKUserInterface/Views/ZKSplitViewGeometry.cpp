// Turning a split view, and keeping the sizes of its panes.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Views/ZKSplitView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>
#include <cmath>

// -- Turning

void ZKSplitView::makeVertical() { turn(true); }
void ZKSplitView::makeHorizontal() { turn(false); }

// What stood in a column stands in a row then: the window becomes wider and lower, and its limits with it.
void ZKSplitView::turn(bool isVertical) {
    // Turning to the direction already in force changes nothing, so the window is not resized
    // twice.
    if (isVertical == _isVertical)
        return;
    // Frames and minimum sizes are added up along both axes at once; the direction decides only
    // further down which sums count and which maxima.
    ZKSize sum, largest, smallestSum, largestOfSmallest;
    const auto addUp = [](ZKSize& total, ZKSize& most, ZKSize size) {
        total = {total.width + size.width, total.height + size.height};
        most = {std::max(most.width, size.width), std::max(most.height, size.height)};
    };
    const Items items = findVisibleItems();
    for (const ZKSplitViewItem* item : items) {
        const ZKRect frame = item->getView()->getFrame();
        addUp(sum, largest, {frame.width, frame.height});
        addUp(smallestSum, largestOfSmallest, item->getMinSize());
    }
    // There is one divider fewer than there are panes. The max keeps the unsigned subtraction from
    // wrapping when no pane is visible: no pane and one pane both give 0.
    const float dividers = dividerThickness * static_cast<float>(std::max<size_t>(1, items.size()) - 1);
    constexpr float extraWidth = 10;
    smallestSum = {smallestSum.width + dividers + (isVertical ? extraWidth : 0), smallestSum.height + dividers};
    // Panes of 200 x 100 and 300 x 150 need 500 x 150 as a row and 300 x 250 as a column, plus one
    // divider along the direction.
    const ZKSize row{sum.width + dividers, largest.height};
    const ZKSize column{largest.width, sum.height + dividers};
    const ZKSize size = isVertical ? row : column;
    const float sign = isVertical ? 1 : -1;
    const ZKSize limitChange{sign * (smallestSum.width - largestOfSmallest.width),
                             sign * (largestOfSmallest.height - smallestSum.height)};
    {
        _isTurning = true; // the panes keep their sizes meanwhile
        const ZKScopeExit end([this] { _isTurning = false; });
        // Without a visible pane there is nothing to measure, so only the direction changes.
        if (ZKWindow* window = items.empty() ? nullptr : getWindow()) {
            const ZKRect frame = getFrame();
            const ZKSize content = window->getContentSize();
            // The window changes by the difference between the wanted size and the present frame.
            // With a content of 800 x 600, a frame of 500 x 400 and a wanted size of 700 x 300 it
            // becomes 1000 x 500.
            window->setContentSize(
                {content.width + size.width - frame.width, content.height + size.height - frame.height});
            const ZKSize limit = window->getMinContentSize();
            window->setMinContentSize({limit.width + limitChange.width, limit.height + limitChange.height});
        }
    }
    // Comes after the block, so that _isTurning is false again and adjustSubviews no longer
    // returns early.
    setIsVertical(isVertical);
}

// -- Sizes that are kept

ZKObject* ZKSplitView::getGeometryValue() {
    const ZKRef<ZKList> lengths = ZKNew<ZKList>();
    for (ZKSplitViewItem* item : _items) {
        // The list has one entry for each item, in order, because setGeometryValue matches them by
        // index. A collapsed pane or one without a view gets -1, which is skipped on the way back.
        const bool isVisible = !item->isCollapsed() && item->getView();
        lengths->addObject(
            ZKNumber::createWithInt(isVisible ? ZKTruncate(getLength(item->getView()->getFrame())) : -1));
    }
    ZKRef<ZKDictionary> geometry = ZKNew<ZKDictionary>();
    geometry->setObjectForKey(lengths, "items"_zk);
    geometry->setObjectForKey(ZKNumber::createWithBool(_isVertical), "isVertical"_zk);
    return geometry.autorelease();
}

// Without regard to limits: the panes are made to fit afterwards.
void ZKSplitView::setGeometryValue(ZKObject* value) {
    auto* geometry = ZKCast<ZKDictionary>(value);
    if (!geometry)
        return;
    // Set before the lengths, since withLength chooses width or height by it. It goes straight to
    // the field and not through turn, which would resize the window.
    if (auto* isVertical = geometry->getObjectForKey<ZKNumber>("isVertical"_zk))
        _isVertical = isVertical->getBoolValue();
    auto* lengths = geometry->getObjectForKey<ZKList>("items"_zk);
    if (!lengths || lengths->getCount() != _items.getCount())
        return;
    // The whole list is checked before the first frame is touched, and the static_cast below
    // relies on that.
    for (ZKObject* length : *lengths)
        if (!ZKCast<ZKNumber>(length))
            return;
    for (int32_t index = 0; index < _items.getCount(); ++index) {
        const float length = static_cast<ZKNumber*>(lengths->getObjectAtIndex(index))->getFloatValue();
        ZKView* view = _items[index]->getView();
        if (view && std::isfinite(length) && length >= 0)
            view->setFrame(withLength(view->getFrame(), length));
    }
    adjustSubviews();
}

void ZKSplitView::saveGeometryToPreferences() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    if (_geometryPreferencesKey && preferences)
        preferences->setObjectForKey(getGeometryValue(), _geometryPreferencesKey);
}

void ZKSplitView::restoreGeometryFromPreferences() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    ZKObject* value =
        _geometryPreferencesKey && preferences ? preferences->getObjectForKey(_geometryPreferencesKey) : nullptr;
    if (!ZKCast<ZKList>(value))
        return setGeometryValue(value);
    const ZKRef<ZKDictionary> geometry = ZKNew<ZKDictionary>(); // as the sizes were kept before
    // No direction is given here, so setGeometryValue leaves the present one alone.
    geometry->setObjectForKey(value, "items"_zk);
    setGeometryValue(geometry);
}
