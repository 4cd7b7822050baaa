// How a table draws its rows.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Controls/ZKControl.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Tables/ZKTableBoolDataField.h"
#include "ZKUserInterface/Tables/ZKTableView.h"

#include <algorithm>

namespace {

// The table asks the appearance for background, text and selection colours as a data field would,
// so it changes together with the data fields.
constexpr int32_t kind = ZKAppearance::DataField;

// Called right before each grid line, since drawing cells and bands sets other colours in the same
// context. An appearance without a grid colour gets a medium grey.
void useGridLine(ZKGraphicsContext* context) {
    ZKColor* color = ZKAppearance::getCurrentAppearance()->getColorForKey("browserGidColor"_zk);
    context->setColor(color ? color : ZKColor::colorWithRGB(0.666f, 0.666f, 0.666f));
    context->setLineWidth(1);
}

} // namespace

void ZKTableView::setDrawsHorizontalGrid(bool draws) {
    _drawsHorizontalGrid = draws;
    setNeedsDisplay();
}

void ZKTableView::setDrawsVerticalGrid(bool draws) {
    _drawsVerticalGrid = draws;
    setNeedsDisplay();
}

// -- Colours

ZKColor* ZKTableView::getBackgroundColor() { return getAppearance()->getControlBackgroundColor(kind, true, false); }
ZKColor* ZKTableView::getTextColor() { return getAppearance()->getTextColor(kind, true, false); }

// The selection is paler or stronger depending on whether the table has the keyboard. A pass asks
// once at its start, so a change of first responder shows only after a redraw.
ZKColor* ZKTableView::getSelectionColor() {
    return isFirstResponder() ? getAppearance()->getSelectedTextBackgroundColor(kind, true)
                              : getAppearance()->getInactiveSelectedTextBackgroundColor(kind, true);
}

// A null result means that the cell has no background of its own. The column index is not checked
// here, so it has to be valid.
ZKColor* ZKTableView::getBackgroundColorOfCell(int32_t row, int32_t columnIndex) {
    ZKTableViewDelegate* delegate = getDelegate();
    return delegate ? delegate->getBackgroundColor(this, row, _columns[columnIndex]) : nullptr;
}

ZKColor* ZKTableView::getTextColorOfCell(int32_t row, int32_t columnIndex) {
    ZKTableViewDelegate* delegate = getDelegate();
    return delegate ? delegate->getTextColor(this, row, _columns[columnIndex]) : nullptr;
}

// -- A pass

/// What is the same for all cells of a pass.
struct ZKTableView::DrawingPass {
    ZKGraphicsContext* context;
    ZKRect rect;
    // Both ends belong to the range. When the rectangle lies below the last row, lastRow is
    // smaller than firstRow and the row loops do nothing.
    int32_t firstRow;
    int32_t lastRow;
    // The pass holds its own references to the colours, because data source and delegate are
    // called while it is in use.
    ZKRef<ZKColor> selectionColor;
    ZKRef<ZKColor> selectedTextColor;
    ZKRef<ZKColor> textColor;
    bool showsSelection;   ///< not while the user works in a single cell
    bool hasNarrowerBands; ///< leaves room for the ring around the table
};

// Settles colours and row range once, then lets drawRows paint the layers inside a clipped, saved
// graphics state. Without rows it returns at once, and not even the background is filled.
void ZKTableView::drawRect(ZKRect rect) {
    if (_numberOfRows == 0)
        return;
    // Values and colours come from callbacks that may let go of the table, so it is kept alive
    // until the end.
    const ZKRef<ZKTableView> self = this;
    const ZKRef<ZKGraphicsContext> context = ZKGraphicsContext::getCurrentContext();
    const bool showsSelection = !_editingField && _currentCellRow == -1;
    // With a row pitch of 20 and a rectangle from y 40 with height 40, firstRow is 40 / 20 = 2 and
    // lastRow is 79 / 20, cut to 3. Without the - 1, row 4, which merely touches the lower edge,
    // would be drawn as well.
    const DrawingPass pass = {
        .context = context,
        .rect = rect,
        .firstRow = std::max(0, ZKTruncate(rect.y / getRowPitch())),
        .lastRow = std::min(_numberOfRows - 1, ZKTruncate((rect.y + rect.height - 1) / getRowPitch())),
        .selectionColor = getSelectionColor(),
        .selectedTextColor = getAppearance()->getSelectedTextColor(kind, true),
        .textColor = getTextColor(),
        .showsSelection = showsSelection,
        .hasNarrowerBands = canBecomeKeyView() && isFirstResponder(),
    };
    {
        // Going back to a counted depth, instead of restoring once, also removes states that a
        // cell has saved and left behind.
        const int32_t stateCount = context->getGraphicsStateCount();
        context->saveGraphicsState();
        const ZKScopeExit end([&] { context->restoreGraphicsStateToCount(stateCount); });
        context->clipToRect(ZKIntersectionRect(rect, getVisibleRect()));
        drawRows(pass);
    }
    // The control in the tracked cell is drawn next.
    if (_trackingCell)
        context->setColor(showsSelection && isRowSelected(_trackedRow) ? pass.selectedTextColor : pass.textColor);
}

// The order makes the layers: the background lies under the cells, while horizontal lines, the
// ring around the current cell and the drop mark cover them.
void ZKTableView::drawRows(const DrawingPass& pass) {
    if (ZKColor* color = getBackgroundColor()) {
        pass.context->setColor(color);
        pass.context->fillRect(pass.rect);
    }
    drawColumns(pass);
    // The number of rows is looked up again, since drawing the columns may have reloaded the table
    // with fewer. Each line runs directly below its row: with pitch 21 and row height 20, that of
    // row 2 is at 2 * 21 + 20 = 62.
    for (int32_t row = pass.firstRow; _drawsHorizontalGrid && row <= std::min(pass.lastRow, _numberOfRows - 1); ++row)
        drawHorizontalGridLine(row, getRowPitch() * static_cast<float>(row) + _rowHeight);
    if (isCell(_currentCellRow, _currentCellColumn)) {
        // The ring reaches 2 units beyond the cell, but is cut where the cell touches the table's
        // edge.
        const ZKRect around = ZKGrowRect(getRectOfCell(_currentCellRow, _currentCellColumn), 2);
        getAppearance()->drawDraggingDestinationIndicator(pass.context, ZKIntersectionRect(around, getBounds()));
    }
    if (_showsDropHighlight)
        drawDropFeedback(pass.rect);
}

void ZKTableView::drawColumns(const DrawingPass& pass) {
    const float bottom = getBounds().height;
    float x = 0;
    // The count is read anew at each turn because drawColumn may change the columns. Columns
    // outside the rectangle are not drawn, yet they still move x: with widths 100 and 50 and a
    // spacing of 2, the second begins at 102.
    for (int32_t index = 0; index < _columns.getCount(); ++index) {
        const float width = _columns[index]->getWidth();
        if (x + width >= pass.rect.x && x <= pass.rect.x + pass.rect.width)
            drawColumn(pass, index, x);
        x += width;
        if (_drawsVerticalGrid) {
            useGridLine(pass.context);
            pass.context->drawLine(x, 0, x, bottom);
        }
        x += _intercellSpacing.width;
    }
}

void ZKTableView::drawColumn(const DrawingPass& pass, int32_t columnIndex, float x) {
    // Holds the column in case a reload during its rows drops it from the list.
    const ZKRef<ZKTableColumn> column = _columns[columnIndex];
    const float width = column->getWidth();
    const bool isColumnSelected = !_editingField && _selectedColumns.contains(column);
    // Whoever is asked for a value may reload the table.
    for (int32_t row = pass.firstRow; row <= std::min(pass.lastRow, _numberOfRows - 1); ++row) {
        // After a reload there may be fewer columns, and the index is used for lookups further
        // down.
        if (columnIndex >= getNumberOfColumns())
            return;
        const float y = getRowPitch() * static_cast<float>(row);
        const bool hasBand = pass.showsSelection && isRowSelected(row);
        // Moves the origin to the cell's corner, so that band and cell are drawn from 0, 0. The
        // opposite translation at the end of the turn must be reached, or the following rows would
        // be shifted.
        pass.context->translate(x, y);
        pass.context->setColor(pass.selectionColor);
        // A selected column is filled at full height and takes precedence over a row's band. The
        // narrower band of a row 20 high runs from 2 to 18.
        if (isColumnSelected)
            pass.context->fillRect({0, 0, width, _rowHeight});
        else if (hasBand && pass.hasNarrowerBands)
            pass.context->fillRect({0, 2, width, _rowHeight - 4});
        else if (hasBand)
            pass.context->fillRect({0, 0, width, _rowHeight});
        if (!isTrackedCell(row, columnIndex) || _drawsCellUnderTrackingPrototype) {
            pass.context->setColor(hasBand || isColumnSelected ? pass.selectedTextColor : pass.textColor);
            drawPrototype(column->getDataPrototype(), {0, 0, width, _rowHeight}, columnIndex, row);
        }
        pass.context->translate(-x, -y);
    }
}

// The prototype keeps its own font where the cell has none.
void ZKTableView::drawPrototype(ZKControl* prototype, ZKRect rect, int32_t columnIndex, int32_t row) {
    if (!prototype)
        return;
    const ZKRef<ZKControl> cell = prototype;
    // One control serves all rows of its column, so the value has to be set anew before each cell.
    cell->setObjectValue(getValue(row, columnIndex));
    const ZKRef<ZKFont> font = getFontOfCell(row, columnIndex);
    const ZKRef<ZKFont> ownFont = cell->getFont();
    if (font)
        cell->setFont(font);
    // Without this the font of one cell would stay in the shared control and show up in the next.
    const ZKScopeExit end([&] {
        if (font)
            cell->setFont(ownFont);
    });
    drawCell(cell, rect, columnIndex, row);
}

bool ZKTableView::isEditingCell(int32_t row, int32_t columnIndex) const {
    return _editingField && row == _editedRow && columnIndex == _editedColumn;
}

bool ZKTableView::isTrackedCell(int32_t row, int32_t columnIndex) const {
    return _trackingCell && row == _trackedRow && columnIndex == _trackedColumn;
}

void ZKTableView::drawCell(ZKControl* cell, ZKRect rect, int32_t columnIndex, int32_t row) {
    if (isEditingCell(row, columnIndex) || isTrackedCell(row, columnIndex))
        return; // something else stands there
    if (ZKColor* color = getBackgroundColorOfCell(row, columnIndex))
        drawCellBackground(rect, color);
    drawCellContent(cell, rect, columnIndex, row);
}

// On the band of a selected row one colour can be read, whatever a text has elsewhere.
void ZKTableView::drawCellContent(ZKControl* cell, ZKRect rect, int32_t columnIndex, int32_t row) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    // Text on the band keeps the colour for selected text that drawColumn has set. Bool fields are
    // excepted, as are appearances that are not flat.
    const bool isOnBand = isRowSelected(row) && !_editingField && _currentCellRow == -1 && getAppearance()->isFlat() &&
                          !ZKCast<ZKTableBoolDataField>(cell);
    cell->setFrame(rect);
    context->saveGraphicsState();
    if (ZKColor* color = isOnBand ? nullptr : getTextColorOfCell(row, columnIndex))
        context->setColor(color);
    context->clipToRect(rect);
    context->translate(rect.x, rect.y);
    // The delegate comes after value, font, frame and text colour, so it can still change them for
    // this cell.
    if (ZKTableViewDelegate* delegate = getDelegate())
        delegate->willDisplayCell(this, row, _columns[columnIndex], cell);
    // Read after the delegate's call, so a state that the delegate sets is the one kept. On the
    // band even a disabled cell is drawn as enabled, then gets its state back.
    const bool isEnabled = cell->getIsEnabled();
    cell->setIsEnabled(isEnabled || isOnBand);
    const ZKScopeExit end([&] { cell->setIsEnabled(isEnabled); });
    const ZKRect bounds{0, 0, rect.width, rect.height};
    cell->drawRect(bounds);
    cell->drawSubviewsInRect(bounds);
    context->restoreGraphicsState();
}

void ZKTableView::drawCellBackground(ZKRect rect, ZKColor* color) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    // The cell's content is drawn in the context's current colour, which filling would otherwise
    // replace.
    const ZKRef<ZKColor> former = context->getColor();
    context->setColor(color);
    // In a row 20 high this fills 14 units, from 3 to 17, and leaves a strip of the selection band
    // visible above and below.
    context->fillRect({rect.x, rect.y + 3, rect.width, rect.height - 6});
    context->setColor(former);
}

void ZKTableView::drawHorizontalGridLine(int32_t, float y) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    useGridLine(context);
    context->drawLine(0, y, getBounds().width, y);
}
