/*
 * Lays out, draws and hit-tests a grid of pictures, and connects it to actions and to dragging.
 * tileCells derives the column count and cell size from the bounds; drawing, hit tests and drags
 * then find their cells through getRectOfItemAtIndex, so tiling has to follow a change of width. A
 * left press either sends the double click action or, if the pointer moves next, starts a drag
 * whose contents the delegate writes. Drops go the other way: the delegate judges the pasteboard
 * while the drag is over the view, which sets the highlight, and takes it in performDrop.
 */
#include "ZKUserInterface/Views/ZKIconsView.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Transfer/ZKDraggingInfo.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <algorithm>

ZK_DESCRIBE(ZKIconsViewItem)
    .field<&ZKIconsViewItem::_title>("_title")
    .toOne<&ZKIconsViewItem::_image>("_image", "ZKObject");

// The number of columns is not among these fields, so it has to be found again after loading, as
// awakeFromCoder does. tileCells also overwrites the loaded _cellSize.
ZK_DESCRIBE(ZKIconsView)
    .toOne<&ZKIconsView::_dataSource>("_dataSource", "ZKObject")
    .notOwned()
    .toOne<&ZKIconsView::_delegate>("_delegate", "ZKObject")
    .notOwned()
    .field<&ZKIconsView::_isDragEnabled>("_isDragEnabled")
    .field<&ZKIconsView::_isDropEnabled>("_isDropEnabled")
    .toMany<&ZKIconsView::_items>("_items", "ZKIconsViewItem")
    .field<&ZKIconsView::_minCellSize>("_minCellSize")
    .field<&ZKIconsView::_cellSize>("_cellSize")
    .field<&ZKIconsView::_intercellSpacing>("_intercellSpacing")
    .field<&ZKIconsView::_borderStyle>("_borderStyle")
    .field<&ZKIconsView::_showsTitles>("_showsTitles")
    .toOne<&ZKIconsView::_backgroundColor>("_backgroundColor", "ZKColor")
    .toOne<&ZKIconsView::_actionName>("_actionName", "ZKString")
    .toOne<&ZKIconsView::_responder>("_responder", "ZKResponder")
    .notOwned()
    .toOne<&ZKIconsView::_doubleClickActionName>("_doubleClickActionName", "ZKString")
    .toOne<&ZKIconsView::_doubleClickResponder>("_doubleClickResponder", "ZKResponder")
    .notOwned();

void ZKIconsView::initObject() {
    Inherited::initObject();
    tileCells();
}

void ZKIconsView::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    tileCells();
}

// The view holds these by reference, so a delegate or responder that holds the view in turn would
// form a cycle. Afterwards clicks send no action and drops are refused.
void ZKIconsView::breakResponderChain() {
    _delegate = nullptr;
    _dataSource = nullptr;
    _responder = nullptr;
    _doubleClickResponder = nullptr;
    Inherited::breakResponderChain();
}

void ZKIconsView::setDelegate(ZKObject* delegate) {
    _delegate = dynamic_cast<ZKIconsViewDelegate*>(delegate) ? delegate : nullptr;
}

ZKIconsViewDelegate* ZKIconsView::getDelegate() const { return dynamic_cast<ZKIconsViewDelegate*>(_delegate.get()); }

// Needs no new tiling: the title takes its strip out of the cell, whose size stays the same.
void ZKIconsView::setShowsTitles(bool shows) {
    _showsTitles = shows;
    setNeedsDisplay();
}

void ZKIconsView::setBackgroundColor(ZKColor* color) {
    _backgroundColor = color;
    setNeedsDisplay();
}

void ZKIconsView::setBorderStyle(int32_t style) {
    _borderStyle = style;
    setNeedsDisplay();
}

void ZKIconsView::showSingleItem(ZKIconsViewItem* item) {
    // The item may already be in the list, and removeAll could drop the last reference to it.
    const ZKRef<ZKIconsViewItem> shown = item;
    _items.removeAll();
    if (shown)
        _items.add(shown);
    // Must be set before tileCells, which chooses its layout by it.
    _showsSingleItem = true;
    tileCells();
    setNeedsDisplay();
}

// -- Places

// The cells share the width among them. A view that is too narrow for one has one nevertheless.
void ZKIconsView::tileCells() {
    const ZKRect bounds = getBounds();
    const ZKSize spacing = _intercellSpacing;
    if (_showsSingleItem) {
        _numberOfColumns = 1;
        _cellSize = {bounds.width - 2 * spacing.width, bounds.height - 2 * spacing.height};
        return;
    }
    // There is one gap more than there are columns, so one is taken off first and each column then
    // counts with its own. With the default sizes, a width of 454 leaves 450: 450 / 100 gives 4
    // columns, and the cells are 450 / 4 - 4 = 108.5 wide.
    const float width = bounds.width - spacing.width;
    // At least 1, because getRectOfItemAtIndex and sizeToFit divide by it.
    _numberOfColumns = std::max(1, ZKTruncate(width / (spacing.width + _minCellSize.width)));
    _cellSize = {width / static_cast<float>(_numberOfColumns) - spacing.width, _minCellSize.height};
}

// Index 5 in 4 columns is column 1, row 1. With cells of 108.5 by 60 and gaps of 4, its corner is
// at {116.5, 68}.
ZKRect ZKIconsView::getRectOfItemAtIndex(int32_t index) const {
    const auto column = static_cast<float>(index % _numberOfColumns);
    const auto row = static_cast<float>(index / _numberOfColumns);
    return {_intercellSpacing.width + column * (_cellSize.width + _intercellSpacing.width),
            _intercellSpacing.height + row * (_cellSize.height + _intercellSpacing.height), _cellSize.width,
            _cellSize.height};
}

void ZKIconsView::sizeToFit() {
    // Rounds up, so a last row that is partly filled counts: 9 items in 4 columns make 3 rows. No
    // items make 0 rows, which leaves only the upper gap as height.
    const int32_t rows = (_items.getCount() + _numberOfColumns - 1) / _numberOfColumns;
    const float height =
        _intercellSpacing.height + (_cellSize.height + _intercellSpacing.height) * static_cast<float>(rows);
    setFrameSize({getBounds().width, height});
}

void ZKIconsView::updateLayout() {
    // The order matters: the width decides the columns, and the columns decide the height. A
    // single item takes the height as it is.
    if (getSuperview())
        setFrameSize({getSuperview()->getFrame().width, getBounds().height});
    tileCells();
    if (!_showsSingleItem)
        sizeToFit();
}

/// -1 beside the items.
int32_t ZKIconsView::getIndexAtPoint(ZKPoint point) const {
    for (int32_t index = 0; index < _items.getCount(); ++index)
        if (ZKPointInRect(point, getRectOfItemAtIndex(index)))
            return index;
    return -1;
}

// -- Drawing

void ZKIconsView::drawRect(ZKRect rect) {
    const ZKRef<ZKGraphicsContext> context = ZKGraphicsContext::getCurrentContext();
    context->saveGraphicsState();
    // Restores the state on the early return below as well.
    const ZKScopeExit end([&] { context->restoreGraphicsState(); });
    context->clipToRect(rect);
    if (_backgroundColor) {
        context->setColor(_backgroundColor);
        context->fillRect(getBounds());
    }
    if (_borderStyle != ZKAppearance::NoBorder)
        getAppearance()->drawBorder(context, _borderStyle, getBounds());
    for (int32_t index = 0; index < _items.getCount(); ++index)
        if (const ZKRect cell = getRectOfItemAtIndex(index); ZKRectsIntersect(cell, rect))
            drawItemInRect(_items[index], cell);
    if (!_showsDropHighlight)
        return;
    context->setColor(getAppearance()->getSelectedTextBackgroundColor(ZKAppearance::DataField, true));
    context->setLineWidth(3);
    // Drawn last so that it lies over the items, and around the visible part so that it can be
    // seen when the view is scrolled.
    context->strokeRect(getVisibleRect());
}

void ZKIconsView::drawItemInRect(ZKIconsViewItem* item, ZKRect rect) {
    const ZKRef<ZKFont> font = getAppearance()->getSystemFont();
    // The title's strip is at the bottom of the cell. With a font of size 12 it takes 14, leaving
    // 46 of a cell 60 high for the image.
    const float titleHeight = _showsTitles ? font->getSize() + 2 : 0;
    const ZKRect area{rect.x, rect.y, rect.width, rect.height - titleHeight};
    if (const ZKRef<ZKImage> image = item->getImage(); image && area.width >= 1 && area.height >= 1) {
        const ZKSize size = image->getSize();
        const bool isTooLarge = size.width > area.width || size.height > area.height;
        if (isTooLarge)
            image->scaleToFitSize(area.width, area.height);
        const ZKRect place = ZKCenterSizeInRect(area, image->getDrawingSize());
        image->drawAtPoint({place.x, place.y});
        // The drawing size belongs to the image, which may be shown elsewhere or in a larger cell
        // later. Images that fit are never enlarged.
        if (isTooLarge)
            image->resetDrawingSize();
    }
    if (!_showsTitles || !item->getTitle())
        return;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setFont(font);
    context->setColor(getAppearance()->getBlackColor());
    context->drawStringInRect(item->getTitle(), {rect.x, rect.y + rect.height - titleHeight, rect.width, titleHeight},
                              ZKGraphicsContext::AlignCenter);
}

// -- The pointer

void ZKIconsView::handleEvent(ZKEvent* event) {
    const bool isClick = event->getType() == ZKEvent::MouseDown && event->getMouseButton() == ZKEvent::LeftButton;
    if (isClick && event->getClickCount() == 2)
        return sendActionForClickCount(2);
    ZKRef<ZKEvent> last = event;
    if (isClick && _isDragEnabled) {
        const ZKPoint point = convertPointFromScreen(event->getMouseLocation());
        // A press alone does not tell a click from a drag; the next event does. The view may have
        // left its root view during the wait, hence the check after it.
        last = waitForNextEvent();
        if (!last || !getRootView())
            return;
        // The place of the press picks the item, not the place the pointer has moved to.
        if (last->getType() == ZKEvent::MouseMoved && dragItemAtIndex(getIndexAtPoint(point)))
            return;
    }
    Inherited::handleEvent(last);
}

bool ZKIconsView::dragItemAtIndex(int32_t index) {
    ZKIconsViewDelegate* delegate = getDelegate();
    if (index == -1 || !delegate)
        return false;
    const ZKRect cell = getRectOfItemAtIndex(index);
    const ZKRef<ZKImage> image = ZKNew<ZKImage>();
    image->initWithSize(cell.width, cell.height);
    {
        image->lockFocus();
        const ZKScopeExit end([&] { image->unlockFocus(); });
        // Drawn at the origin, since the image is just as large as the cell.
        drawItemInRect(_items[index], {0, 0, cell.width, cell.height});
    }
    ZKPasteboard* pasteboard = ZKPasteboard::getDragPasteboard();
    pasteboard->clearContents();
    // The delegate can refuse the drag, and its code may take the view out of the root view, so
    // that is asked anew.
    if (!delegate->writeItemToPasteboard(this, pasteboard, index) || !getRootView())
        return false;
    getRootView()->dragImage(image, convertPointToRootView({cell.x, cell.y}), pasteboard, ZKDraggingInfo::Generic);
    return true;
}

void ZKIconsView::sendActionForClickCount(int32_t clickCount) {
    const bool isDoubleClick = clickCount == 2 && _doubleClickActionName && _doubleClickResponder;
    // The local references keep both alive while the action runs, even if it sets others here.
    const ZKRef<ZKString> name = isDoubleClick ? _doubleClickActionName : _actionName;
    const ZKRef<ZKResponder> responder = isDoubleClick ? _doubleClickResponder : _responder;
    if (name && responder)
        responder->performAction(ZKAction::actionWithName(name));
}

// -- Drops. What they are worth is up to the delegate.

void ZKIconsView::setShowsDropHighlight(bool shows) {
    // dragUpdated calls this again and again during a drag; only a change causes a redraw.
    if (std::exchange(_showsDropHighlight, shows) != shows)
        setNeedsDisplay();
}

int32_t ZKIconsView::dragEntered(ZKDraggingInfo* info) {
    return _isDropEnabled ? dragUpdated(info) : Inherited::dragEntered(info);
}

int32_t ZKIconsView::dragUpdated(ZKDraggingInfo* info) {
    if (!_isDropEnabled)
        return Inherited::dragUpdated(info);
    ZKIconsViewDelegate* delegate = getDelegate();
    // Without a delegate the result is 0, which refuses the drop and shows no highlight.
    const int32_t operation = delegate ? delegate->validateDrop(this, info->getPasteboard(), 0) : 0;
    setShowsDropHighlight(operation != 0);
    return operation;
}

void ZKIconsView::dragExited(ZKDraggingInfo* info) {
    // Cleared even when drops are disabled, so that disabling them during a drag leaves no
    // highlight behind.
    setShowsDropHighlight(false);
    if (!_isDropEnabled)
        Inherited::dragExited(info);
}

// Agrees to whatever comes when drops are enabled; the delegate decides in performDrop.
bool ZKIconsView::prepareDrop(ZKDraggingInfo* info) { return _isDropEnabled || Inherited::prepareDrop(info); }

// Nobody is told of the end of a drop that fails.
bool ZKIconsView::performDrop(ZKDraggingInfo* info) {
    if (!_isDropEnabled)
        return Inherited::performDrop(info);
    // Cleared before the delegate is asked, so the highlight is gone even if it refuses.
    setShowsDropHighlight(false);
    ZKIconsViewDelegate* delegate = getDelegate();
    return delegate && delegate->acceptDrop(this, info->getPasteboard(), 0);
}

void ZKIconsView::concludeDrop(ZKDraggingInfo* info) {
    if (!_isDropEnabled)
        return Inherited::concludeDrop(info);
    setShowsDropHighlight(false);
}
