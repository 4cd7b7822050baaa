/*
 * Draws the headers of a table's columns and turns presses on them into resizing, sorting,
 * selecting and moving. A press decides what the drag is about and records it in _drag; later
 * mouse events act on that record, and the release clears it. Column positions are not stored but
 * added up from the widths each time, so drawing and hit testing agree after any change. A right
 * click instead opens a menu for one column, which is remembered in _menuColumn until the menu's
 * action comes back through performAction.
 */
#include "ZKUserInterface/Tables/ZKTableHeaderView.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKControl.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"

#include <algorithm>
#include <array>

ZK_DESCRIBE(ZKTableHeaderView);

// Null when the client view is no table, so the entry points test it before they do anything with
// columns.
ZKTableView* ZKTableHeaderView::getTableView() { return ZKCast<ZKTableView>(getClientView()); }

void ZKTableHeaderView::breakResponderChain() {
    // The remembered column belongs to a menu whose action should no longer reach this view.
    _menuColumn = nullptr;
    Inherited::breakResponderChain();
}

// -- Places

float ZKTableHeaderView::getRightEdgeOfColumn(int32_t columnIndex) {
    ZKTableView* table = getTableView();
    float right = 0;
    // Each column takes its width plus the spacing: widths of 100 and 50 with a spacing of 2 give
    // the edges 102 and 154. Index -1 gives 0, which serves as the left edge of the first column.
    // The index must not exceed the last column, as there is no test for it.
    for (int32_t index = 0; table && index <= columnIndex; ++index)
        right += table->getColumnAtIndex(index)->getWidth() + table->getIntercellSpacing().width;
    return right;
}

ZKRect ZKTableHeaderView::getRectOfColumn(int32_t columnIndex) {
    // With the widths above, column 1 starts at 102 and is 52 wide, so the spacing counts as part
    // of the column and leaves no gap between headers.
    const float left = getRightEdgeOfColumn(columnIndex - 1);
    return {left, 0, getRightEdgeOfColumn(columnIndex) - left, getBounds().height};
}

bool ZKTableHeaderView::showsSortIndicatorForColumn(ZKTableColumn* column) {
    // The square takes the header's height from the width, so more than as much again is left for
    // the title and for starting a move. At a height of 17 a column needs more than 34.
    return column->isSortingAllowed() && column->getWidth() > 2 * getBounds().height;
}

ZKRect ZKTableHeaderView::getSortSquare(int32_t columnIndex) {
    const ZKRect rect = getRectOfColumn(columnIndex);
    // Has to match the square that drawColumn computes in the column's own coordinates, or clicks
    // would miss the indicator.
    return {rect.x + rect.width - rect.height, rect.y, rect.height, rect.height};
}

// -- Drawing

namespace {

/// A triangle that points where the smaller values are; one each way where the user may choose.
ZKRef<ZKImage> drawSortIndicator(int32_t direction, ZKColor* color) {
    const ZKRef<ZKImage> image = ZKNew<ZKImage>();
    image->initWithSize(12, 12);
    image->lockFocus();
    // Gives the focus back on leaving the function, after the last triangle is drawn.
    const ZKScopeExit end([&] { image->unlockFocus(); });
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(color);
    ZKAppearance* appearance = ZKAppearance::getCurrentAppearance();
    if (direction == ZKSortAscending)
        appearance->drawDirectionTriangle(context, ZKAppearance::Up, 6, 8, 3);
    else if (direction == ZKSortDescending)
        appearance->drawDirectionTriangle(context, ZKAppearance::Down, 6, 4, 4);
    else {
        appearance->drawDirectionTriangle(context, ZKAppearance::Up, 6, 4, 2);
        appearance->drawDirectionTriangle(context, ZKAppearance::Down, 6, 8, 2);
    }
    return image;
}

} // namespace

// Made once for each appearance.
ZKImage* ZKTableHeaderView::getSortIndicatorImage(int32_t direction) {
    // Allocated once and never freed, so that no image or colour is destroyed while the program
    // exits.
    static auto& images = *new std::array<ZKRef<ZKImage>, 3>;
    static auto& color = *new ZKRef<ZKColor>;
    // Directions -1, 0 and 1 become the indices 0, 1 and 2. A smaller direction turns into a huge
    // unsigned number, so the one comparison below catches both ends; setState may bring in any
    // integer.
    const auto index = static_cast<size_t>(direction + 1);
    if (index >= images.size())
        return nullptr;
    // The black colour object stands for the appearance: when another one comes, all images are
    // dropped and drawn again as they are needed. Holding a reference keeps the old object alive,
    // so a new one cannot have the same address.
    if (ZKColor* current = ZKAppearance::getCurrentAppearance()->getBlackColor(); current != color) {
        images = {};
        color = current;
    }
    if (!images[index])
        images[index] = drawSortIndicator(direction, color);
    return images[index];
}

void ZKTableHeaderView::drawRect(ZKRect) {
    ZKTableView* table = getTableView();
    if (!table)
        return;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    for (int32_t index = 0; index < table->getNumberOfColumns(); ++index) {
        // Each column draws from its own origin. Restoring the state undoes the translation, which
        // would otherwise add up from column to column.
        context->saveGraphicsState();
        context->translate(getRightEdgeOfColumn(index - 1), 0);
        drawColumn(index);
        context->restoreGraphicsState();
    }
    // Drawn last, so that the picture of the dragged column lies above the others.
    if (_drag.movedColumn != -1 && _drag.image)
        _drag.image->drawAtPoint({_drag.imageX, 0});
}

void ZKTableHeaderView::drawColumn(int32_t columnIndex) {
    ZKTableView* table = getTableView();
    ZKTableColumn* column = table->getColumnAtIndex(columnIndex);
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const ZKRect bounds{0, 0, getRectOfColumn(columnIndex).width, getBounds().height};
    // The place of the dragged column stays empty, as its picture is drawn separately by drawRect.
    if (columnIndex == _drag.movedColumn) {
        context->setColor(getAppearance()->getDarkGrayColor());
        return context->fillRect(bounds);
    }
    const ZKRef<ZKControl> field = column->getHeaderPrototype();
    if (!field)
        return;
    // The prototype may still hold what was set for an earlier drawing, or serve several columns,
    // so title, value and frame are set each time.
    field->setTitle(column->getTitle());
    field->setIntValue(table->isColumnSelectionEnabled() && table->getSelectedColumns()->containsObject(column));
    field->setFrame(bounds);
    field->drawRect(bounds);
    if (!showsSortIndicatorForColumn(column))
        return;
    // A column that is not sorting asks for -1, whatever direction it still remembers.
    ZKImage* image = getSortIndicatorImage(column->isSorting() ? column->getSortOrderDirection() : -1);
    const ZKRect square{bounds.width - bounds.height, 0, bounds.height, bounds.height};
    if (image) {
        const ZKRect place = ZKCenterSizeInRect(square, image->getSize());
        image->drawAtPoint({place.x, place.y});
    }
}

// -- Resizing, sorting, selecting and moving columns with the pointer

void ZKTableHeaderView::mouseDown(ZKPoint point, int32_t, int32_t) {
    // Starts from a clean record, even if the release of an earlier press did not arrive here.
    _drag = {};
    _menuColumn = nullptr;
    const ZKRef<ZKTableView> table = getTableView();
    if (!table)
        return;
    constexpr float reach = 3;
    for (int32_t index = 0; index < table->getNumberOfColumns(); ++index) {
        // The edge is tested before the area of the column, and columns go from left to right.
        // With an edge at 100, presses from 97 to 103 resize the column on its left, although
        // those beyond 100 lie in the next one. Whether resizing is allowed is asked only when the
        // pointer moves.
        if (const float edge = getRightEdgeOfColumn(index); point.x >= edge - reach && point.x <= edge + reach) {
            _drag.resizedColumn = index;
            return;
        }
        if (ZKPointInRect(point, getRectOfColumn(index)))
            return pressColumn(index, point);
    }
}

void ZKTableHeaderView::pressColumn(int32_t columnIndex, ZKPoint point) {
    ZKTableView* table = getTableView();
    // Held, because selecting and sorting notify others, who might remove the column.
    const ZKRef<ZKTableColumn> column = table->getColumnAtIndex(columnIndex);
    if (table->isColumnSelectionEnabled()) {
        table->selectColumn(column);
        // Draws the selection now, since beginMove takes its picture from what this view shows.
        displayIfNeeded();
    }
    // A press on the square only sorts; it does not begin a move.
    if (showsSortIndicatorForColumn(column) && ZKPointInRect(point, getSortSquare(columnIndex)))
        clickSortSquare(column);
    else
        beginMove(columnIndex);
}

// Off, upwards, downwards, off.
void ZKTableHeaderView::clickSortSquare(ZKTableColumn* column) {
    if (!column->isSorting()) {
        // The direction is set while sorting is still off, so that the column has the right order
        // once it is switched on. Each setter notifies the table by itself.
        column->setSortOrderDirection(ZKSortAscending);
        column->setIsSorting(true);
    } else if (column->getSortOrderDirection() == ZKSortAscending) {
        column->setSortOrderDirection(ZKSortDescending);
    } else {
        column->setIsSorting(false);
    }
}

void ZKTableHeaderView::beginMove(int32_t columnIndex) {
    const ZKRect rect = getRectOfColumn(columnIndex);
    // Without a root view there is nothing to focus, and an empty picture is of no use. The record
    // then stays empty, and dragging does nothing.
    if (!getRootView() || rect.width < 1 || rect.height < 1)
        return;
    const ZKRef<ZKImage> image = ZKNew<ZKImage>();
    lockFocus();
    const ZKScopeExit end([this] { unlockFocus(); });
    // Taken before movedColumn is set, while the column still shows its title; from then on
    // drawColumn fills its place with gray.
    image->initWithFocusedRect(rect);
    _drag = {.movedColumn = columnIndex, .image = image, .imageX = rect.x};
    setNeedsDisplay();
}

void ZKTableHeaderView::mouseDragged(ZKPoint point, ZKPoint previousPoint, int32_t) {
    const ZKRef<ZKTableView> table = getTableView();
    // Columns may have been removed since the press, so the recorded index is tested again at each
    // move.
    const auto isColumn = [&](int32_t index) { return index != -1 && table && index < table->getNumberOfColumns(); };
    if (isColumn(_drag.resizedColumn) && table->isColumnResizingAllowed())
        resizeColumn(point.x - previousPoint.x);
    if (isColumn(_drag.movedColumn) && table->isColumnReorderingAllowed() && _drag.image)
        moveColumn(point.x - previousPoint.x, point.x);
}

void ZKTableHeaderView::mouseUp(ZKPoint, int32_t) {
    _drag = {};
    setNeedsDisplay();
}

void ZKTableHeaderView::resizeColumn(float dx) {
    ZKTableView* table = getTableView();
    const int32_t index = _drag.resizedColumn;
    ZKTableColumn* column = table->getColumnAtIndex(index);
    // The upper limit is applied last and wins if the two contradict each other.
    const float width = std::min(std::max(column->getWidth() + dx, column->getMinWidth()), column->getMaxWidth());
    // makeRoomInClipView first narrows the columns at the right, then answers the width that this
    // column may have.
    column->setWidth(makeRoomInClipView(index, width));
    // Once this column has become narrower, those after it may grow into the gap. The last column
    // has none after it.
    if (index < table->getNumberOfColumns() - 1)
        fillClipView(index + 1);
    // The table becomes exactly as wide as its columns with their spacing, which setWidth does not
    // see to.
    table->setFrameSize({getRightEdgeOfColumn(table->getNumberOfColumns() - 1), table->getBounds().height});
    // The view around the clip view is redrawn as a whole, since a new width shifts everything at
    // the right.
    if (ZKClipView* clipView = table->getEnclosingClipView())
        clipView->getSuperview()->setNeedsDisplay();
    else if (getRootView())
        getRootView()->setNeedsDisplay();
}

// Where nobody can scroll sideways, the columns at the right stay in sight: they give way as far as they can, pixel by
// pixel. Answers which width there is room for.
float ZKTableHeaderView::makeRoomInClipView(int32_t columnIndex, float width) {
    ZKTableView* table = getTableView();
    ZKClipView* clipView = table->getEnclosingClipView();
    const auto* scrollView = clipView ? ZKCast<ZKScrollView>(clipView->getSuperview()) : nullptr;
    if (!scrollView || scrollView->hasHorizontalScroller())
        return width;
    // Say the columns are 100 each, the total is 300 and so is the clip view. Widening the first
    // to 130 gives an excess of 200 + 130 - 300 = 30.
    const float otherColumns = table->getTotalColumnWidth() - table->getColumnAtIndex(columnIndex)->getWidth();
    float excess = otherColumns + width - clipView->getBounds().width;
    for (bool hasShrunk = true; hasShrunk && excess > 0;) {
        hasShrunk = false;
        for (int32_t index = columnIndex + 1; index < table->getNumberOfColumns() && excess > 0; ++index) {
            ZKTableColumn* column = table->getColumnAtIndex(index);
            // In each round a column gives up one pixel at most, less if its minimum or the
            // remaining excess is nearer. The excess of 30 thus costs two columns 15 each, instead
            // of the first one all of it.
            const float step = std::min({column->getWidth() - table->getMinWidthOfColumn(index), excess, 1.0F});
            if (step <= 0)
                continue;
            column->setWidth(column->getWidth() - step);
            excess -= step;
            // A round in which no column could shrink ends the loop, which would otherwise run
            // forever with an excess left over.
            hasShrunk = true;
        }
    }
    // What the others could not give is taken from the wish: if they stop at 90 each, 10 remain
    // and 130 becomes 120. The column's own minimum still holds, even if the columns then do not
    // fit.
    return std::max(width - std::max(excess, 0.0F), table->getColumnAtIndex(columnIndex)->getMinWidth());
}

// The columns at the right take what the resized one has left, pixel by pixel.
void ZKTableHeaderView::fillClipView(int32_t firstColumnIndex) {
    ZKTableView* table = getTableView();
    ZKClipView* clipView = table->getEnclosingClipView();
    // Without a clip view there is no width to fill, and the loop does not start.
    for (bool hasGrown = clipView; hasGrown;) {
        hasGrown = false;
        for (int32_t index = firstColumnIndex; index < table->getNumberOfColumns(); ++index) {
            // Asked before each single pixel, so that growth stops in the middle of a round once
            // the width is reached. A round in which all columns are at their maximum ends it too,
            // and a gap remains.
            if (table->getTotalColumnWidth() >= clipView->getBounds().width)
                return;
            ZKTableColumn* column = table->getColumnAtIndex(index);
            if (column->getWidth() >= table->getMaxWidthOfColumn(index))
                continue;
            column->setWidth(column->getWidth() + 1);
            hasGrown = true;
        }
    }
}

// A narrow column that is dragged over a wide one would change places with it again and again: it moves only when it
// then lies below the pointer.
void ZKTableHeaderView::moveColumn(float dx, float x) {
    constexpr float visiblePart = 10;
    const ZKRef<ZKTableView> table = getTableView();
    const float width = getBounds().width;
    _drag.imageX =
        std::min(std::max(_drag.imageX + dx, visiblePart - _drag.image->getSize().width), width - visiblePart);
    // Keeps the pointer within the header, so that dragging beyond an end still finds the column
    // there, if one reaches that far.
    const float probe = std::min(std::max(x, 0.0f), width - 1);
    const int32_t target = table->getColumnIndexAtX(probe);
    const int32_t moved = _drag.movedColumn;
    if (target != -1 && target != moved) {
        // A trial move. Take a column 40 wide before one of 200, without spacing. With the pointer
        // at 60 the move would put the narrow one at 200 to 240, away from the pointer, so it is
        // undone; with the pointer at 210 it stays.
        table->moveColumn(moved, target);
        if (table->getColumnIndexAtX(probe) == target) {
            // The record follows the column to its new index, so that the next drag event moves
            // the same one.
            _drag.movedColumn = target;
            table->notifySortingDidChange();
        } else {
            // Moving it back with the indices exchanged restores the order, and no notification is
            // sent from here.
            table->moveColumn(target, moved);
        }
    }
    setNeedsDisplay();
}

// -- Menu

void ZKTableHeaderView::handleEvent(ZKEvent* event) {
    const ZKRef<ZKTableView> table = event->getType() == ZKEvent::MouseDown ? getTableView() : nullptr;
    // Any event that arrives here forgets the column of the last menu, so that an old one is not
    // acted upon later.
    _menuColumn = nullptr;
    if (table && event->getMouseButton() == ZKEvent::RightButton) {
        const ZKPoint point = convertPointFromScreen(event->getMouseLocation());
        for (int32_t index = 0; index < table->getNumberOfColumns(); ++index) {
            const ZKRect rect = getRectOfColumn(index);
            // At most one column contains the pointer. If it has no menu to offer, the loop runs
            // out and the event takes the usual way.
            const ZKRef<ZKMenu> menu = ZKPointInRect(point, rect) ? createMenuForColumn(index) : nullptr;
            if (!menu)
                continue;
            // Set before the menu opens, because the menu's actions carry no column of their own.
            _menuColumn = table->getColumnAtIndex(index);
            // Opens at the lower left corner of the header field and at least as wide as the
            // column.
            menu->popUp(convertPointToScreen({rect.x, rect.y + rect.height}),
                        {.minimumSize = {rect.width, 10}, .view = this});
            return;
        }
    }
    Inherited::handleEvent(event);
}

ZKMenu* ZKTableHeaderView::createMenuForColumn(int32_t columnIndex) {
    ZKTableView* table = getTableView();
    ZKTableColumn* column = table->getColumnAtIndex(columnIndex);
    ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    menu->setAutoenablesItems(false);
    const auto addItem = [this](ZKMenu* to, ZKString* title, ZKString* actionName) {
        // An item without an action is the parent of a submenu and gets no responder. The others
        // come back to this view's performAction.
        return to->addItemWithResponder(title, actionName, nullptr, actionName ? this : nullptr);
    };
    const auto addSubmenu = [&](ZKString* title) {
        const ZKRef<ZKMenu> submenu = ZKNew<ZKMenu>();
        submenu->setAutoenablesItems(false);
        addItem(menu, title, nullptr)->setSubmenu(submenu);
        return submenu;
    };
    if (column->isSortingAllowed()) {
        const ZKRef<ZKMenu> submenu = addSubmenu(ZKLocalizedString("Sort", "Table"));
        const auto isSorting = [&](int32_t direction) {
            return column->isSorting() && column->getSortOrderDirection() == direction;
        };
        // These names are compared in performAction and have to agree with it letter for letter,
        // including their unusual spelling.
        addItem(submenu, ZKLocalizedString("Ascending", "Table"), "ZKTableHeaderViewOderColumnAscendingAction"_zk)
            ->setChecked(isSorting(ZKSortAscending));
        addItem(submenu, ZKLocalizedString("Descending", "Table"), "ZKTableHeaderViewOderColumnDescendingAction"_zk)
            ->setChecked(isSorting(ZKSortDescending));
    }
    // The last visible column cannot be hidden, as no header would be left on which to open the
    // menu.
    if (table->isColumnHidingAllowed() && table->getNumberOfColumns() > 1)
        addItem(menu, ZKLocalizedString("Hide", "Table"), "ZKTableHeaderViewHideColumnAction"_zk);
    if (table->isColumnHidingAllowed() && table->getHiddenColumns()->getCount() > 0) {
        const ZKRef<ZKMenu> submenu = addSubmenu(ZKLocalizedString("Show", "Table"));
        // The tag is the position in the list of hidden columns, by which showHiddenColumn finds
        // the column again.
        int32_t tag = 0;
        for (ZKTableColumn* hidden : ZKEach<ZKTableColumn>(table->getHiddenColumns()))
            addItem(submenu, hidden->getTitle(), "ZKTableHeaderViewShowColumnAction"_zk)->setTag(tag++);
    }
    // Null instead of an empty menu lets handleEvent pass the click on.
    return menu->getNumberOfItems() > 0 ? menu.autorelease() : nullptr;
}

void ZKTableHeaderView::performAction(ZKAction* action) {
    ZKString* name = action->getName();
    const auto isNamed = [&](ZKString* other) { return name && name->isEqual(other); };
    // Held, since hiding, showing or sorting a column may have effects beyond this view.
    const ZKRef<ZKTableView> table = getTableView();
    if (isNamed("ZKTableHeaderViewHideColumnAction"_zk)) {
        if (table && _menuColumn)
            table->hideColumn(_menuColumn);
    } else if (isNamed("ZKTableHeaderViewShowColumnAction"_zk)) {
        if (table)
            showHiddenColumn(action->getTag());
    } else if (isNamed("ZKTableHeaderViewOderColumnAscendingAction"_zk)) {
        sortMenuColumn(ZKSortAscending);
    } else if (isNamed("ZKTableHeaderViewOderColumnDescendingAction"_zk)) {
        sortMenuColumn(ZKSortDescending);
    } else {
        Inherited::performAction(action);
    }
}

void ZKTableHeaderView::showHiddenColumn(int32_t hiddenIndex) {
    ZKTableView* table = getTableView();
    // The tag was assigned when the menu was made, so it is tested against the list as it is now.
    if (hiddenIndex < 0 || hiddenIndex >= table->getHiddenColumns()->getCount())
        return;
    auto* column = table->getHiddenColumns()->getObjectAtIndex<ZKTableColumn>(hiddenIndex);
    // The column appears to the right of the one whose menu was used: from index 2 it goes to 3.
    // Without a remembered column it becomes the first.
    table->showColumn(column, _menuColumn ? table->getIndexOfColumn(_menuColumn) + 1 : 0);
}

// The order that a column has already is switched off.
void ZKTableHeaderView::sortMenuColumn(int32_t direction) {
    // Held for the whole method, as each setter notifies the table, which could lead to
    // _menuColumn being cleared.
    const ZKRef<ZKTableColumn> column = _menuColumn;
    if (!column)
        return;
    if (!column->isSorting()) {
        column->setIsSorting(true);
        column->setSortOrderDirection(direction);
    } else if (column->getSortOrderDirection() == direction) {
        // Only the sorting ends; the direction stays stored, and drawColumn ignores it from now
        // on.
        column->setIsSorting(false);
    } else {
        column->setSortOrderDirection(direction);
    }
}
