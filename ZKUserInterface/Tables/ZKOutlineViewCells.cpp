// The cells of an outline: values by item, and the triangles beside the first column.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Controls/ZKControl.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Tables/ZKOutlineView.h"

#include <algorithm>

// -- Values

ZKObject* ZKOutlineView::getValue(int32_t row, int32_t columnIndex) {
    // The data source is asked only for what is not cached. A null answer is not cached, so it is
    // asked again next time, and the caller gets the marker meanwhile.
    if (ZKObject* value = getCachedValue(row, columnIndex))
        return value;
    ZKOutlineViewDataSource* dataSource = getOutlineViewDataSource();
    ZKTableColumn* column = getColumnAtIndex(columnIndex);
    ZKObject* value = dataSource ? dataSource->getObjectValueOfItem(this, getItemAtRow(row), column) : nullptr;
    if (value)
        setCachedValue(value, row, columnIndex);
    return value ? value : getUnloadedValueMarker();
}

void ZKOutlineView::setValue(ZKObject* value, int32_t row, int32_t columnIndex) {
    ZKOutlineViewDataSource* dataSource = getOutlineViewDataSource();
    if (!dataSource)
        return;
    dataSource->setObjectValueOfItem(this, value, getItemAtRow(row), getColumnAtIndex(columnIndex));
    // Emptying the cache makes the next getValue ask the data source, which may have stored
    // something other than it was given.
    setCachedValue(nullptr, row, columnIndex);
}

// -- Looks

ZKColor* ZKOutlineView::getBackgroundColorOfCell(int32_t row, int32_t columnIndex) {
    // When there is a delegate its answer stands, even null, for which drawCell paints no
    // background. The inherited colour is used only without a delegate.
    ZKOutlineViewDelegate* delegate = getOutlineViewDelegate();
    return delegate ? delegate->getBackgroundColorOfItem(this, getItemAtRow(row), getColumnAtIndex(columnIndex))
                    : Inherited::getBackgroundColorOfCell(row, columnIndex);
}

ZKColor* ZKOutlineView::getTextColorOfCell(int32_t row, int32_t columnIndex) {
    ZKOutlineViewDelegate* delegate = getOutlineViewDelegate();
    return delegate ? delegate->getTextColorOfItem(this, getItemAtRow(row), getColumnAtIndex(columnIndex))
                    : Inherited::getTextColorOfCell(row, columnIndex);
}

ZKFont* ZKOutlineView::getFontOfCell(int32_t row, int32_t columnIndex) {
    ZKOutlineViewDelegate* delegate = getOutlineViewDelegate();
    // Unlike the colours, the font does not fall back to the inherited one.
    return delegate ? delegate->getFontOfItem(this, getItemAtRow(row), getColumnAtIndex(columnIndex)) : nullptr;
}

// -- Places

ZKRect ZKOutlineView::getRectOfCell(int32_t row, int32_t columnIndex) {
    // Only the first column is indented, so an editor or a hit test that uses this rectangle
    // leaves out the triangle.
    ZKRect rect = Inherited::getRectOfCell(row, columnIndex);
    if (columnIndex == 0)
        rect = indent(rect, getLevelOfRow(row));
    return rect;
}

ZKRect ZKOutlineView::indent(ZKRect rect, int32_t level) const {
    // Level 0 is indented too, by one row height, to make room for its triangle. With a row height
    // of 16, level 2 moves by 48: a width of 100 becomes 52, and one of 40 becomes 0 rather than
    // negative.
    const float distance = getIndentation(level);
    return {rect.x + distance, rect.y, std::max(0.0f, rect.width - distance), rect.height};
}

float ZKOutlineView::getMinWidthOfColumn(int32_t columnIndex) {
    // Adds the indentation of the deepest row, so that even there the inherited minimum is left
    // for the content. This dependence is why rowsDidChange sizes the columns when the maximum
    // level changes.
    return Inherited::getMinWidthOfColumn(columnIndex) + (columnIndex == 0 ? getIndentation(getMaximumLevel()) : 0);
}

float ZKOutlineView::getMaxWidthOfColumn(int32_t columnIndex) {
    // Raised by the same amount as the minimum, so the range between them stays as the table has
    // it.
    return Inherited::getMaxWidthOfColumn(columnIndex) + (columnIndex == 0 ? getIndentation(getMaximumLevel()) : 0);
}

ZKRect ZKOutlineView::getTriangleRectOfRow(int32_t row) const {
    // An empty rectangle stands for no triangle; clicks and drags find no point in it.
    if (!isRow(row) || !rowAt(row).isExpandable)
        return {};
    const ZKRect rect = getRectOfRow(row);
    // One row height wide, ending where the indentation does: with a row height of 16, level 2
    // spans 32 to 48.
    return {static_cast<float>(rowAt(row).level) * getRowHeight(), rect.y, getRowHeight(), rect.height};
}

// -- Drawing

void ZKOutlineView::drawCell(ZKControl* cell, ZKRect rect, int32_t columnIndex, int32_t row) {
    // Painted before the indentation is taken off, so the colour also lies behind the triangle.
    if (ZKColor* color = getBackgroundColorOfCell(row, columnIndex))
        drawCellBackground(rect, color);
    if (columnIndex == 0) {
        // The rectangle handed in is not indented yet, unlike that of getRectOfCell.
        rect = indent(rect, getLevelOfRow(row));
        rect.width = std::min(rect.width, getColumnAtIndex(0)->getMaxWidth());
        ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
        // Saved and restored so that the colour and line width of the ring do not reach the cell's
        // content.
        context->saveGraphicsState();
        drawTriangle(row, {rect.x - getRowHeight(), rect.y, getRowHeight(), rect.height});
        context->restoreGraphicsState();
    }
    // Background and triangle are drawn even for a cell that is edited or tracked; only its
    // content is left out.
    if (!isEditingCell(row, columnIndex) && !isTrackedCell(row, columnIndex))
        drawCellContent(cell, rect, columnIndex, row);
}

// An item that has none may have an icon.
void ZKOutlineView::drawTriangle(int32_t row, ZKRect square) {
    if (!isRow(row))
        return;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    if (!rowAt(row).isExpandable) {
        ZKOutlineViewDelegate* delegate = getOutlineViewDelegate();
        // Without a delegate or an icon the square stays empty.
        if (ZKImage* icon = delegate ? delegate->getIconOfItem(this, _items[row]) : nullptr) {
            const ZKRect place = ZKCenterSizeInRect(square, icon->getSize());
            icon->drawAtPoint({place.x, place.y});
        }
        return;
    }
    const bool isAutoexpanding = row == _autoexpandRow;
    getAppearance()->drawControl(context, ZKAppearance::Triangle, square, 0, rowAt(row).isExpanded, true,
                                 isAutoexpanding, false);
    if (!isAutoexpanding)
        return;
    context->setColor(getAppearance()->getBlackColor());
    context->setLineWidth(3);
    // With radius 8 and line width 3 the ring reaches 9.5 from the centre. getAutoexpandRingRect
    // allows 10 around the triangle, so the two must be changed together.
    context->strokeCircle({square.x + square.width / 2, square.y + square.height / 2}, 8);
}
