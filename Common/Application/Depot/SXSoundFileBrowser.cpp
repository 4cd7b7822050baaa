/*
 * Lays out a file browser so that the last column fills the visible width and borrows the
 * controller's scroller, while the others have scrollers of their own. Layout goes through tile(),
 * which settles scroller, row height and width of each column before the base class does its part.
 * A new row height may be reached in animated steps, during which cells are prepared without
 * overviews. Selection and play state are read from the controller's preview whenever a cell is
 * about to be displayed. The controller is not retained, and the overrides that use it check for
 * null first.
 */
#include "Common/Application/Depot/SXSoundFileBrowser.h"

#include "Common/Application/Depot/SXFileBrowserController.h"
#include "Common/Application/Depot/SXFileBrowserDataField.h"
#include "Common/Application/Depot/SXFileBrowserOverView.h"
#include "Common/Model/Arrangements/SXArrangementPlayer.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Controls/ZKScroller.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"

#include <algorithm>

ZK_DESCRIBE(SXSoundFileBrowser);

// The same as that of the list beside it.
ZKColor* SXSoundFileBrowser::getBackgroundColor() {
    ZKColor* color = Inherited::getBackgroundColor();
    return color ? color : getAppearance()->getWhiteColor();
}

// Where the scrollers are, too.
void SXSoundFileBrowser::drawRect(ZKRect rect) {
    // The whole bounds are filled, not just rect, and before the base class draws, as the fill
    // would cover its work otherwise.
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(getBackgroundColor());
    context->fillRect(getBounds());
    Inherited::drawRect(rect);
}

// -- Rows

ZKControl* SXSoundFileBrowser::getDataFieldPrototype() {
    return _controller ? _controller->getPrototypeCell() : nullptr;
}

void SXSoundFileBrowser::willDisplayCellForItem(ZKObject* item, ZKControl* control, ZKBrowserColumn* column) {
    Inherited::willDisplayCellForItem(item, control, column);
    auto* cell = ZKCast<SXFileBrowserDataField>(control);
    auto* path = ZKCast<ZKFilePath>(item);
    if (!cell || !path || !_controller)
        return;
    // False while rows are animated, so the steps in between need no overviews. animateRowHeight()
    // has the table drawn again at its end, which brings them back.
    const bool isShowingSounds = column == getLastColumn() && !_isAnimatingRows;
    cell->setShowsOverview(isShowingSounds && _controller->columnShowsOverviews(column->getItem()));
    if (SXFileBrowserOverView* overView = cell->getOverView()) {
        const bool isDrawn = isShowingSounds && cell->isSoundFileCell();
        overView->setCell(cell);
        overView->setDrawsForeground(isDrawn);
        overView->setDrawsBackground(isDrawn);
    }
    showSelection(*cell, path);
    showPlayState(*cell, path);
}

void SXSoundFileBrowser::showSelection(SXFileBrowserDataField& cell, ZKFilePath* path) {
    SXFileBrowserOverView* overView = cell.getOverView();
    if (!overView)
        return;
    // Any other cell gets a default range instead of being skipped, so that it doesn't keep the
    // selection it was given before.
    const bool isSelected = path->isEqual(_controller->getSingleSelectedPath());
    const auto [time, pixels, showsNotes] =
        isSelected ? _controller->getPreview().getSelectedRange() : SXDepotPreview::SelectedRange();
    overView->setSelection(time.location, time.length, pixels.location, pixels.length);
}

void SXSoundFileBrowser::showPlayState(SXFileBrowserDataField& cell, ZKFilePath* path) {
    const bool isPlaying = _controller->getPreview().isPlayingPath(path);
    cell.setPlaying(isPlaying);
    SXFileBrowserOverView* overView = cell.getOverView();
    if (!overView)
        return;
    // Here -1 stands both for a path that isn't playing and for a player that reports no position;
    // either way the cursor is hidden. The player is only asked when this path plays.
    const int32_t position = isPlaying ? _controller->getPreview().getPreviewPlayer()->getPosition() : -1;
    if (position == -1)
        overView->hidePlayCursor();
    else
        overView->setPlayCursorSample(position);
}

// -- Columns

void SXSoundFileBrowser::columnWidthDidChange(float width, ZKBrowserColumn* column) {
    // For a column with overviews the controller alone learns of the new width; the base class is
    // not told.
    if (_controller && _controller->columnShowsOverviews(column->getItem()))
        _controller->setLastColumnWidth(width);
    else
        Inherited::columnWidthDidChange(width, column);
}

// Its scroller stays for the next one.
void SXSoundFileBrowser::removeLastColumn() {
    if (ZKBrowserColumn* column = getLastColumn(); column && _controller)
        if (column->getScrollView()->getVerticalScroller() == _controller->getScroller())
            column->getScrollView()->setVerticalScroller(nullptr);
    Inherited::removeLastColumn();
}

/// What the columns are scrolled in.
ZKView* SXSoundFileBrowser::getDocument() const { return getLastColumn()->getScrollView()->getSuperview(); }

void SXSoundFileBrowser::tile() {
    ZKBrowserDataSource* dataSource = getDataSource();
    // The scroller comes first, since setRowHeightOfColumn() may scroll the clip view and update
    // its scrollers. An animated change draws from within this loop.
    if (_controller && dataSource)
        for (ZKBrowserColumn* column : ZKEach<ZKBrowserColumn>(getColumns())) {
            const bool isLast = column == getLastColumn();
            giveScroller(column, isLast);
            setRowHeightOfColumn(column, isLast ? dataSource->browserRowHeightForItem(this, column->getItem())
                                                : _controller->getBrowserRowHeight());
            column->setWidth(isLast ? getDocument()->getEnclosingClipView()->getBounds().width
                                    : dataSource->browserWidthOfColumnForItem(this, column->getItem()));
        }
    Inherited::tile();
}

// A column whose rows all fit needs none, and they reach its edge.
void SXSoundFileBrowser::giveScroller(ZKBrowserColumn* column, bool isLast) {
    column->getTableView()->setFillsScrollView(true);
    ZKScrollView* scrollView = column->getScrollView();
    ZKScroller* shared = _controller->getScroller();
    // A column that has the right scroller already is left alone, so tile() can run as often as it
    // likes.
    const bool hasShared = scrollView->getVerticalScroller() == shared;
    if (isLast && !hasShared) {
        scrollView->setHasVerticalScroller(false);
        // Read before the handover and set again after it, so that the shared scroller resizes as
        // before, whatever the scroll view does to it.
        const int32_t mask = shared->getAutoresizingMask();
        scrollView->setVerticalScroller(shared);
        shared->setAutoresizingMask(mask);
        scrollView->getClipView()->updateScrollers();
    } else if (!isLast && (hasShared || !scrollView->hasVerticalScroller())) {
        // This column was the last one until now. The shared scroller is taken off before it gets
        // one of its own.
        if (hasShared)
            scrollView->setVerticalScroller(nullptr);
        scrollView->setHasVerticalScroller(true);
    }
}

void SXSoundFileBrowser::scrollLastColumnToVisible() {
    // Scrolls only when less than this, or less than the whole of a narrower column, can be seen.
    // Of a column 400 wide, 100 visible units lead to scrolling and 200 don't; one that is 120
    // wide must be visible entirely.
    constexpr float leastWidth = 150;
    if (!getLastColumn())
        return;
    ZKView* document = getDocument();
    const ZKRect rect = getRectOfColumnAtIndex(getColumns()->getCount() - 1);
    const ZKRect visible = ZKIntersectionRect(rect, document->getVisibleRect());
    if (visible.width < std::min(leastWidth, rect.width))
        document->scrollRectToVisible({rect.x, rect.y, std::min(leastWidth, rect.width), rect.height});
}

// -- Rows grow and shrink before the user's eyes

void SXSoundFileBrowser::setRowHeightOfColumn(ZKBrowserColumn* column, float height) {
    ZKTableView* table = column->getTableView();
    if (table->getRowHeight() == height)
        return;
    // Animated only in a window and while the selection stays. The flag keeps a tile() that is
    // called during an animation from starting another one inside it; the height is then set at
    // once.
    if (!_controller->isChangingSelection() && getRootView() && !_isAnimatingRows)
        return animateRowHeight(column, height);
    const int32_t row = table->getSelectedRow();
    // The selected row keeps its distance from the visible top. Without gaps, row 10 at height 20
    // lies at 200; with the top at 150 that makes 50. At height 60 the row lies at 600, so the
    // view scrolls to 550.
    const float y = row == -1 ? 0 : table->getRectOfRow(row).y - table->getVisibleRect().y;
    table->setRowHeight(height);
    if (row != -1)
        column->getScrollView()->getClipView()->scrollToPointAndUpdateScrollers({0, table->getRectOfRow(row).y - y});
}

int32_t SXSoundFileBrowser::getAnimationStepCount(int32_t drawnSteps, double seconds) {
    constexpr double duration = 0.2;
    constexpr double fewest = 4;
    constexpr double most = 25;
    // 5 steps in 0.1 seconds give 10 for the next time; 5 in 0.5 seconds would give 2, which is
    // raised to 4. When no time was measured, the most are taken, which also avoids dividing by
    // zero.
    return seconds > 0 ? static_cast<int32_t>(std::clamp(drawnSteps / seconds * duration, fewest, most)) : most;
}

void SXSoundFileBrowser::animateRowHeight(ZKBrowserColumn* column, float height) {
    // Shared by all browsers and kept between calls: each animation uses the count that the one
    // before it has measured.
    static int32_t stepCount = 5;
    // Drawing in the loop runs other code, so both objects are held. As self is declared before
    // the scope exit, it is let go after the flag has been reset.
    const ZKRef<SXSoundFileBrowser> self = this;
    const ZKRef<ZKTableView> table = column->getTableView();
    const float start = table->getRowHeight();
    const double startTime = ZKGetTime();
    _isAnimatingRows = true;
    const ZKScopeExit end([this] { _isAnimatingRows = false; });
    for (int32_t step = 1; step <= stepCount; ++step) {
        const float part = static_cast<float>(step) / static_cast<float>(stepCount);
        // From 20 to 60 in 5 steps: 28, 36, 44, 52, 60. The last step takes the height itself, as
        // setRowHeightOfColumn() compares exactly and a rounded value would set off another
        // animation.
        table->setRowHeight(step == stepCount ? height : start + part * (height - start));
        if (table->getSelectedRow() != -1)
            table->scrollRowToVisible(table->getSelectedRow());
        if (getRootView())
            getRootView()->displayIfNeeded();
    }
    stepCount = getAnimationStepCount(stepCount, ZKGetTime() - startTime);
    table->setNeedsDisplay();
}
