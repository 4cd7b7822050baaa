#include "ZKUserInterface/Views/ZKMenuView.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKWholePixels.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(ZKMenuView);

namespace {

constexpr float arrowHeight = 16;

/// What stands between two lines of the menu may be missing: no window is open. Then they are one.
bool repeatsLine(ZKMenu* menu, int32_t index) {
    return index > 0 && menu->getItemAtIndex(index)->isSeparatorItem() &&
           menu->getItemAtIndex(index - 1)->isSeparatorItem();
}

} // namespace

void ZKMenuView::setMenu(ZKMenu* menu, ZKFont* font, int32_t textAlignment, bool showsKeys) {
    _menu = menu;
    _font = font ? font : getAppearance()->getSystemFont();
    _textAlignment = textAlignment;
    _hasCheckMarkColumn = false;
    for (ZKMenuItem* item : ZKEach<ZKMenuItem>(menu->getItems()))
        _hasCheckMarkColumn = _hasCheckMarkColumn || item->isChecked();
    _keyColumnWidth = 0;
    for (ZKMenuItem* item : ZKEach<ZKMenuItem>(showsKeys ? menu->getItems() : nullptr))
        if (ZKString* key = item->getKeyText())
            _keyColumnWidth = std::max(_keyColumnWidth, getAppearance()->getMenuItemSize(key, _font, false).width);
}

// -- Places

ZKSize ZKMenuView::getItemSize(ZKMenuItem* item) const {
    constexpr float distanceFromArrow = 4; // the other looks keep it free beside every title
    ZKAppearance* appearance = ZKAppearance::getCurrentAppearance();
    const ZKSize size = appearance->getMenuItemSize(item->getShownTitle(), _font, _hasCheckMarkColumn);
    const bool isTight = item->hasSubmenu() && appearance->isFlat();
    return {isTight ? size.width + distanceFromArrow : size.width, size.height};
}

ZKSize ZKMenuView::getContentSize() {
    ZKSize size{0, 2 * getAppearance()->getControlContentInset(ZKAppearance::MenuItem).height};
    for (int32_t index = 0; index < _menu->getNumberOfItems(); ++index) {
        if (repeatsLine(_menu, index))
            continue;
        const ZKSize itemSize = getItemSize(_menu->getItemAtIndex(index));
        size.width = std::max(size.width, ZKWholePixels(itemSize.width + 0.99));
        size.height += itemSize.height;
    }
    size.width += std::ceil(_keyColumnWidth);
    return size;
}

void ZKMenuView::layoutItems() {
    _itemRects.clear();
    const float inset = getAppearance()->getControlContentInset(ZKAppearance::MenuItem).height;
    float y = inset - _hiddenAbove;
    for (int32_t index = 0; index < _menu->getNumberOfItems(); ++index) {
        const float height = repeatsLine(_menu, index) ? 0 : getItemSize(_menu->getItemAtIndex(index)).height;
        _itemRects.push_back({0, y, getBounds().width, height});
        y += height;
    }
    _contentHeight = y + inset + _hiddenAbove;
}

int32_t ZKMenuView::getItemIndexAtPoint(ZKPoint point) const {
    if (!ZKPointInRect(point, getItemArea()))
        return -1;
    const auto place = std::ranges::find_if(_itemRects, [=](ZKRect rect) { return ZKPointInRect(point, rect); });
    return place == _itemRects.end() ? -1 : static_cast<int32_t>(place - _itemRects.begin());
}

// -- The part that is seen

bool ZKMenuView::hasArrow(int32_t direction) const {
    const float hiddenBelow = _contentHeight - getBounds().height - _hiddenAbove;
    return (direction == ZKAppearance::Up ? _hiddenAbove : hiddenBelow) >= 1;
}

ZKRect ZKMenuView::getItemArea() const {
    const ZKRect bounds = getBounds();
    const float top = hasArrow(ZKAppearance::Up) ? arrowHeight : 0;
    const float bottom = hasArrow(ZKAppearance::Down) ? arrowHeight : 0;
    return {bounds.x, bounds.y + top, bounds.width, bounds.height - top - bottom};
}

int32_t ZKMenuView::getArrowAtPoint(ZKPoint point) const {
    const ZKRect items = getItemArea();
    if (!ZKPointInRect(point, getBounds()) || ZKPointInRect(point, items))
        return -1;
    return point.y < items.y ? ZKAppearance::Up : ZKAppearance::Down;
}

void ZKMenuView::scrollBy(float distance) {
    const float hiddenHeight = std::max(0.0f, _contentHeight - getBounds().height);
    const float hiddenAbove = std::clamp(_hiddenAbove + std::round(distance), 0.0f, hiddenHeight);
    if (hiddenAbove == _hiddenAbove)
        return;
    _hiddenAbove = hiddenAbove;
    layoutItems();
    setNeedsDisplay();
}

// With the room for both arrows, so that it stays in sight when one comes.
void ZKMenuView::scrollToItem(int32_t index) {
    const ZKRect bounds = getBounds();
    if (index < 0 || index >= std::ssize(_itemRects) || _contentHeight <= bounds.height)
        return;
    const ZKRect item = getItemRect(index);
    const float above = item.y - arrowHeight;
    const float below = item.y + item.height + arrowHeight - bounds.height;
    if (above < 0)
        scrollBy(above);
    else if (below > 0)
        scrollBy(below);
}

// As the arrow of a submenu, but in the middle.
void ZKMenuView::drawArrow(ZKGraphicsContext* context, int32_t direction) {
    constexpr float distanceFromEnd = 9;
    const ZKRect bounds = getBounds();
    const float y = direction == ZKAppearance::Up ? 0 : bounds.height - arrowHeight;
    getAppearance()->drawMenuItem(context, {0, y, std::floor(bounds.width / 2) + distanceFromEnd, arrowHeight}, ""_zk,
                                  _font, _textAlignment, true, true, false, false, false, direction);
}

// -- The highlighted item

void ZKMenuView::highlightItem(int32_t index) {
    if (index == _highlightedIndex)
        return;
    for (const int32_t changed : {std::exchange(_highlightedIndex, index), index})
        if (changed >= 0)
            setNeedsDisplayInRect(getItemRect(changed));
}

void ZKMenuView::highlightNextItem(int32_t direction) {
    const int32_t count = _menu->getNumberOfItems();
    const bool beginsAtEnd = _highlightedIndex < 0 && direction < 0;
    int32_t index = (beginsAtEnd ? count : _highlightedIndex) + direction;
    while (index >= 0 && index < count && !_menu->getItemAtIndex(index)->isEnabled())
        index += direction;
    if (index >= 0 && index < count)
        highlightItem(index);
}

ZKMenuItem* ZKMenuView::getHighlightedItem() const {
    if (_highlightedIndex < 0 || _highlightedIndex >= _menu->getNumberOfItems())
        return nullptr;
    ZKMenuItem* item = _menu->getItemAtIndex(_highlightedIndex);
    return item->isEnabled() ? item : nullptr;
}

void ZKMenuView::drawRect(ZKRect rect) {
    const ZKRef<ZKGraphicsContext> context = ZKGraphicsContext::getCurrentContext();
    const ZKRef<ZKAppearance> appearance = getAppearance();
    context->saveGraphicsState();
    context->clipToRect(rect);
    appearance->drawTextFieldBackground(context, getBounds());
    context->clipToRect(ZKGrowRect(getBounds(), -2));
    for (const int32_t direction : {ZKAppearance::Up, ZKAppearance::Down})
        if (hasArrow(direction))
            drawArrow(context, direction);
    context->clipToRect(getItemArea());
    for (int32_t index = 0;
         index < std::min<int32_t>(_menu->getNumberOfItems(), static_cast<int32_t>(_itemRects.size())); ++index) {
        if (getItemRect(index).height == 0 || !ZKRectsIntersect(getItemRect(index), rect))
            continue;
        ZKMenuItem* item = _menu->getItemAtIndex(index);
        ZKFont* font = index == _markedIndex ? _font->fontWithStyle(ZKFont::Bold) : _font.get();
        appearance->drawMenuItem(context, getItemRect(index), item->getShownTitle(), font, _textAlignment,
                                 item->hasSubmenu(), item->isEnabled(), item->isEnabled() && index == _highlightedIndex,
                                 item->isChecked(), _hasCheckMarkColumn, _direction);
        if (ZKString* key = _keyColumnWidth > 0 ? item->getKeyText() : nullptr) {
            const ZKRect row = getItemRect(index);
            const bool isChosen = item->isEnabled() && index == _highlightedIndex;
            appearance->drawMenuItem(context, {row.x + row.width - _keyColumnWidth, row.y, _keyColumnWidth, row.height},
                                     key, font, ZKGraphicsContext::AlignRight, false, isChosen, isChosen, false, false,
                                     _direction); // quiet, so that the titles can be read at a glance
        }
    }
    context->restoreGraphicsState();
}
